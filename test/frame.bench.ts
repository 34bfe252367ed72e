/*
 * Measures two things on a live page: how soon after a reload the account's figures stand there,
 * and what share of thirty seconds the window is idle. Each run borrows a page from withWindow and
 * answers a figure with a verdict against its bound. The load is timed inside the page by an
 * observer and only collected afterwards, so the polling in until adds nothing to it.
 */
import type { Page } from "playwright-core";
import { idleShare } from "./bench-page.ts";
import { withWindow } from "./bench-window.ts";
import { until } from "./harness.ts";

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

async function loadTime(page: Page): Promise<number> {
  await page.reload();
  // Undefined counts as not yet there, so until goes on asking. A reload makes a new global
  // object, so the figure of an earlier round can't be read here.
  return until("the account's figures", () => page.evaluate<number | undefined>("globalThis.figuresAt"));
}

export const benches = [
  {
    // The quickest: the others tell what else this computer was doing.
    what: "the page's load to the frame with live figures, the quickest of nine",
    bound: `under ${LOAD_BOUND_MS} ms`,
    run: () =>
      withWindow(1, async (page) => {
        // Registered before the first reload: it then runs in every new document ahead of the
        // page's own scripts.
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
