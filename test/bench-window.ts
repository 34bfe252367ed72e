/*
 * Runs the program on a new data folder with simulated terminals connected to it, and hands its
 * page to the caller's work. Settings are written before the start, with a free port that program
 * and terminals share. The work begins once the page itself reports that all accounts are online.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { WindowApi } from "../shared/api.ts";
import { type SimulatedTerminal, startTerminal } from "../sim/terminal/terminal.ts";
import { freePort } from "./e2e/data.ts";
import { startProgram, until } from "./harness.ts";

declare const zuv: WindowApi;

/** The built program's window with that many accounts connected. */
export async function withWindow<T>(
  accounts: number,
  work: (page: Page, terminals: SimulatedTerminal[]) => Promise<T>,
  settings: object = {},
  historyDays = 0,
  env?: NodeJS.ProcessEnv,
): Promise<T> {
  const dataDir = mkdtempSync(join(tmpdir(), "zuv-bench-"));
  const port = await freePort();
  // The caller's settings come last and win over these.
  writeFileSync(
    join(dataDir, "settings.json"),
    JSON.stringify({ bridgePort: port, onboardingDone: true, ...settings }),
  );
  const program = startProgram({ dataDir, env });
  const logins = Array.from({ length: accounts }, (_, i) => 1001 + i);
  const terminals = await Promise.all(logins.map((login) => startTerminal({ port, login, lively: true, historyDays })));
  try {
    const page = await program.page();
    const online = () => page.evaluate(async () => (await zuv.getStatus()).bridge.online);
    await until("every terminal", async () => (await online()) === accounts, 30_000);
    return await work(page, terminals);
  } finally {
    // Also after a failure. The folder goes last, when nothing should be writing to it any more,
    // with retries for files still held for a moment.
    await Promise.all(terminals.map((terminal) => terminal.stop()));
    await program.stop();
    rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 });
  }
}
