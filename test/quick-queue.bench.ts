/*
 * Measures how soon the page shows a click on Buy during a long run of quick clicks, and checks
 * that as many real orders come out of it. The clicking and timing run inside the page, so no
 * round trip to the test counts in the times. The orders are counted at the terminal, after the
 * page's meter of the queue has gone.
 */
import { median } from "./bench-page.ts";
import { withWindow } from "./bench-window.ts";
import { until } from "./harness.ts";

const CLICKS = 500;
const APART_MS = 10;
const BOUND_MS = 16;

/** For each click the milliseconds until the page is laid out with it; none when the queue's strip didn't change. */
const CLICK_ON_BUY = `(async () => {
  const buy = document.querySelector('.quick-side[data-side="BUY"]');
  const shown = () => document.querySelector(".beast-strip")?.textContent;
  const start = performance.now();
  const times = [];
  for (let n = 1; n <= ${CLICKS}; n++) {
    const [before, at] = [shown(), performance.now()];
    buy.click();
    await null;
    document.body.getBoundingClientRect();
    times.push(shown() === before ? null : performance.now() - at);
    await new Promise((next) => setTimeout(next, start + n * ${APART_MS} - performance.now()));
  }
  return { times, seconds: (performance.now() - start) / 1000 };
})()`;

export const benches = [
  {
    what: `${CLICKS} clicks on Buy in five seconds, real orders in the queue: until a click shows`,
    bound: `99 in 100 under ${BOUND_MS} ms, each one order`,
    run: () =>
      withWindow(
        1,
        async (page, [terminal]) => {
          terminal.deposit(1_000_000);
          const before = terminal.account.positions.size;
          await page.evaluate('location.hash = "/pasar"');
          await page.locator(".quick-side:not([aria-disabled])").first().waitFor();
          await page.locator(".chart-surface").waitFor();
          const { times, seconds } = await page.evaluate<{ times: (number | null)[]; seconds: number }>(CLICK_ON_BUY);
          await until("an empty queue", async () => (await page.locator(".beast-meter").count()) === 0, 120_000);
          // A click that changed nothing counts as infinitely slow and sorts to the end. Five of
          // them can still pass the time bound, six can't.
          const sorted = times.map((time) => time ?? Number.POSITIVE_INFINITY).sort((a, b) => a - b);
          // With 500 clicks 0.99 * 500 - 1 is 494, the index of the 495th fastest, so five slower
          // ones remain outside the bound.
          const [usual, high, worst] = [median(sorted), sorted[0.99 * CLICKS - 1], sorted[CLICKS - 1]];
          const orders = terminal.account.positions.size - before;
          return {
            figure: `${usual.toFixed(1)}, ${high.toFixed(1)}, worst ${worst.toFixed(1)} ms; ${orders} orders, clicked in ${seconds.toFixed(1)} s`,
            ok: high < BOUND_MS && orders === CLICKS,
          };
        },
        { dryRun: false, beastSeen: true },
      ),
  },
];
