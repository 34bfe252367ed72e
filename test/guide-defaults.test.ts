import { join } from "node:path";
import { expect, test } from "vitest";
import { ensureRiskFile, loadRiskFile } from "../core/risk/limits.ts";
import { schema } from "../main/settings/schema.ts";
import { FIRST_LIMITS, FIRST_SETTINGS } from "../window/help/defaults.ts";
import { freshFolder } from "./fresh-folder.ts";

test("the guide tells the settings of a new installation", () => {
  expect(schema.parse({})).toMatchObject(FIRST_SETTINGS);
});

test("the guide tells the risk limits of a new installation", () => {
  const file = join(freshFolder(), "risk.json");
  ensureRiskFile(file, {});
  expect(loadRiskFile(file).default).toMatchObject(FIRST_LIMITS);
});
