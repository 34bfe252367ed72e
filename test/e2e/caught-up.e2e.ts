import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { AutomationStore } from "../../core/automation/store.ts";
import { RoutineStore } from "../../core/store/routines.ts";
import { findBrowser } from "../../desktop/browser.ts";
import type { WindowApi } from "../../shared/api.ts";
import { until } from "../harness.ts";
import { unixTest } from "../platform.ts";
import { freshData } from "./data.ts";
import { openConnected, openProgram, openTerminal } from "./opened.ts";

declare const zuv: WindowApi;

unixTest("a routine that was missed waits for a window that opens slowly, and works in it", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true });
  await openTerminal({ port });
  const file = join(dataDir, "data", "store.sqlite");
  const [routines, tasks] = [new RoutineStore(file), new AutomationStore(file)];
  routines.save({ name: "Morning", steps: [{ do: "chart", symbol: "XAUUSD", timeframe: "H4" }] }, "user");
  const missed = Date.now() - 60_000;
  const { id } = tasks.add("task", null, { prompt: "", routine: "Morning", repeat: "once", runs: 0 }, "user", missed);
  const browser = join(dataDir, "slow-browser");
  writeFileSync(browser, `#!/bin/sh\nsleep 5\nexec "${findBrowser()}" "$@"\n`, { mode: 0o755 });

  const { program } = await openProgram(dataDir, { ZUV_BROWSER: browser });
  await until("the routine", () => program.output().includes(`task ${id}: playing routine "Morning"`));
  await until("its end", () => new RoutineStore(file).get("Morning")?.last_run);
  expect(program.output()).not.toContain("did not finish");
});

test("a grid that was cut short by a kill is told, and its user led to what is left of it", async () => {
  const { page, terminal, dataDir, program } = await openConnected({ onboardingDone: true, dryRun: false });
  const { positions, orders } = terminal.account;
  const sent = () => positions.size + orders.size;
  terminal.fault("trade", { silent: true, match: ({ dry }) => dry === "0" && sent() === 1 });
  await page.evaluate(async () => {
    const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 2, volume: 0.01 };
    const preview = await zuv.tool("preview_grid", { ...grid, tp_mode: "basket", basket_profit: 50 });
    if (!preview.ok) throw new Error(preview.error);
    const { confirm_token } = preview.data as { confirm_token: string };
    void zuv.tool("confirm_trade", { confirm_token });
  });
  await until("the second order", () => sent() === 2);
  await program.stop("SIGKILL");

  const { page: next } = await openProgram(dataDir);
  const told = next.getByRole("alertdialog", { name: "Pengiriman grid XAUUSD terputus" });
  await told.getByText("Dari 3 order, 1 terisi dan 1 menunggu.").waitFor();
  await told.getByText("Target total 50,00 USD tidak terpasang").waitFor();
  await told.getByRole("button", { name: "Buka panel Grid" }).click();
  await next.getByText("1 dari 2 (0,01 lot)").waitFor();
});
