import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { WindowApi } from "../shared/api.ts";
import { startTerminal } from "../sim/terminal/terminal.ts";
import { idleShare } from "./bench-page.ts";
import { freePort } from "./e2e/data.ts";
import { startProgram, until } from "./harness.ts";

declare const zuv: WindowApi;

const LOADS = 9;
const LOAD_BOUND_MS = 500;
const WATCHED_MS = 30_000;
const IDLE_BOUND = 98;

/** Notes when the account's equity first stands on the page, counted from the page's start. */
const NOTE_FIGURES = `
  new MutationObserver((_, observer) => {
    if (!/\\d/.test(document.querySelector(".overview-equity-amount")?.textContent ?? "")) return;
    globalThis.figuresAt = performance.now();
    observer.disconnect();
  }).observe(document, { subtree: true, childList: true, characterData: true });
`;

/** The built program's window with that many accounts connected. */
async function withWindow<T>(accounts: number, work: (page: Page) => Promise<T>): Promise<T> {
  const dataDir = mkdtempSync(join(tmpdir(), "zuv-bench-"));
  const port = await freePort();
  writeFileSync(join(dataDir, "settings.json"), JSON.stringify({ bridgePort: port, onboardingDone: true }));
  const program = startProgram({ dataDir });
  const logins = Array.from({ length: accounts }, (_, i) => 1001 + i);
  const terminals = await Promise.all(logins.map((login) => startTerminal({ port, login, lively: true })));
  try {
    const page = await program.page();
    const online = () => page.evaluate(async () => (await zuv.getStatus()).bridge.online);
    await until("every terminal", async () => (await online()) === accounts, 30_000);
    return await work(page);
  } finally {
    await Promise.all(terminals.map((terminal) => terminal.stop()));
    await program.stop();
    rmSync(dataDir, { recursive: true, force: true, maxRetries: 5 });
  }
}

async function loadTime(page: Page): Promise<number> {
  await page.reload();
  return until("the account's figures", () => page.evaluate<number | undefined>("globalThis.figuresAt"));
}

export const benches = [
  {
    // The quickest: the others tell what else this computer was doing.
    what: "the page's load to the frame with live figures, the quickest of nine",
    bound: `under ${LOAD_BOUND_MS} ms`,
    run: () =>
      withWindow(1, async (page) => {
        await page.addInitScript(NOTE_FIGURES);
        const times: number[] = [];
        while (times.length < LOADS) times.push(await loadTime(page));
        const quickest = Math.min(...times);
        return { figure: `${quickest.toFixed(0)} ms`, ok: quickest < LOAD_BOUND_MS };
      }),
  },
  {
    what: "the window's idle time, with ten accounts and a status every 5 s",
    bound: `over ${IDLE_BOUND} %`,
    run: () =>
      withWindow(10, async (page) => {
        const idle = await idleShare(page, () => page.waitForTimeout(WATCHED_MS));
        return { figure: `${idle.toFixed(1)} %`, ok: idle > IDLE_BOUND };
      }),
  },
];
