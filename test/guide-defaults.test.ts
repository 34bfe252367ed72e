/*
 * Holds the code to what the guide tells in words: empty settings are parsed, and a risk file is
 * made and read back. toMatchObject compares just the fields named here, so another default may
 * change without a failure.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { ensureRiskFile, loadRiskFile } from "../core/risk/limits.ts";
import { schema } from "../main/settings/schema.ts";
import { freshFolder } from "./fresh-folder.ts";

// Its figures come from the defaults themselves. These it tells in words, which have to change with them.

test("the guide tells the settings of a new installation", () => {
  expect(schema.parse({})).toMatchObject({
    dryRun: true,
    quickBeast: true,
    instantClose: false,
    instantCloseAll: false,
    instantCloseEvery: false,
    closeSound: true,
    terminalOrders: "auto",
    aiUiControl: { terminal: "act", chat: "act", mcp: "act" },
  });
});

test("the guide tells the risk limits of a new installation", () => {
  const file = join(freshFolder(), "risk.json");
  // The folder is new, so no earlier risk.json can take the place of the defaults.
  ensureRiskFile(file, {});
  expect(loadRiskFile(file).default).toMatchObject({
    manage_foreign_positions: true,
    max_daily_loss_usd: null,
    max_risk_per_trade_usd: null,
    max_spread_points: null,
  });
});
