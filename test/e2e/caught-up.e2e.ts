import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect } from "vitest";
import { AutomationStore } from "../../core/automation/store.ts";
import { RoutineStore } from "../../core/store/routines.ts";
import { findBrowser } from "../../desktop/browser.ts";
import { until } from "../harness.ts";
import { unixTest } from "../platform.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal } from "./opened.ts";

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
