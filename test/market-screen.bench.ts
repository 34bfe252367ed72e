/*
 * Measures the time from a click to a drawn chart with a price, once by the menu and once by a
 * change of symbol. untilDrawn sets a trap in the page for the next click, timed springs it and
 * reads the result, and medianOf repeats that and holds the median to the bound. The clock is the
 * page's own, from the click's timestamp, so the test's round trips don't count.
 */
import type { Locator, Page } from "playwright-core";
import { median } from "./bench-page.ts";
import { withWindow } from "./bench-window.ts";

const ROUNDS = 7;
const OPEN_BOUND_MS = 300;
const CHANGE_BOUND_MS = 200;

/** From the next click to the frame that shows the symbol's candles, and its price on a Buy button that can be pressed. */
const untilDrawn = (symbol: string) => `void (globalThis.drawn = new Promise((done) => {
  addEventListener("click", ({ timeStamp }) => {
    const look = () => {
      const title = document.querySelector(".mk-plot .chart-legend b")?.textContent ?? "";
      const price = document.querySelector(".quick-side:not([aria-disabled]) + b")?.textContent ?? "";
      if (title.startsWith("${symbol}") && /\\d/.test(price)) setTimeout(() => done(performance.now() - timeStamp));
      else requestAnimationFrame(look);
    };
    requestAnimationFrame(look);
  }, { once: true, capture: true });
}))`;

async function timed(page: Page, control: Locator, symbol: string): Promise<number> {
  await control.waitFor();
  // This has to come before the click, since the listener takes just the next one. The void in the
  // script keeps evaluate from waiting for a promise that can't resolve until then.
  await page.evaluate(untilDrawn(symbol));
  await control.click();
  // The expression yields the promise, and evaluate waits until it resolves.
  return page.evaluate<number>("drawn");
}

async function medianOf(round: (i: number) => Promise<number>, bound: number) {
  const times: number[] = [];
  while (times.length < ROUNDS) times.push(await round(times.length));
  return { figure: `${median(times).toFixed(0)} ms`, ok: median(times) < bound };
}

const marketLink = (page: Page) => page.locator("a[href='#/pasar']");

export const benches = [
  {
    what: "from the menu to a drawn chart with its live price, the first time after the page's load",
    bound: `under ${OPEN_BOUND_MS} ms`,
    run: () =>
      withWindow(1, (page) =>
        medianOf(async () => {
          // The hash outlives a reload. Without this line the page would load on the market screen
          // that the last round left open.
          await page.evaluate("location.hash = '/ringkasan'");
          await page.reload();
          // The load must be over before the click, or part of it would be measured.
          await page.locator(".overview-equity-amount", { hasText: /\d/ }).waitFor();
          return timed(page, marketLink(page), "XAUUSD");
        }, OPEN_BOUND_MS),
      ),
  },
  {
    what: "a change of symbol to a drawn chart with its live price, the simulated terminal's time included",
    bound: `under ${CHANGE_BOUND_MS} ms`,
    run: () =>
      withWindow(1, async (page) => {
        // Opens the screen for the rounds below; its own time is dropped.
        await timed(page, marketLink(page), "XAUUSD");
        return medianOf(async (i) => {
          await page.locator(".symbol-picker-place > button").click();
          // Each round another, so that none is answered from what the window still holds.
          const names = await page.locator(".symbol-picker-option > b").allInnerTexts();
          // Doubles go and the rest is sorted, so each index from 0 to 6 gives another symbol. The
          // list therefore has to hold at least seven besides XAUUSD.
          const symbol = [...new Set(names)].filter((name) => name !== "XAUUSD").sort()[i];
          return timed(page, page.locator(".symbol-picker-option", { hasText: symbol }).first(), symbol);
        }, CHANGE_BOUND_MS);
      }),
  },
];
