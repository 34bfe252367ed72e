/*
 * Times how soon a long alert list shows in the built window. The alerts go into the page's
 * storage once. Each round then reloads the page on another route, waits until it shows an amount,
 * and has the page itself measure the change to the list. The median of the rounds decides.
 */
import { median } from "./bench-page.ts";
import { withWindow } from "./bench-window.ts";

const ALERTS = 1000;
const ROUNDS = 5;
const BOUND_MS = 300;

const alerts = Array.from({ length: ALERTS }, (_, i) => ({
  ...{ id: `a${i}`, symbol: "XAUUSD", tf: "H1", digits: 2, op: "cross", price: 9000 + i, created: i },
  ...{ state: ["active", "paused", "fired"][i % 3], expires: Date.now() + 86_400_000, count: 2, lastFired: 1 },
}));

/** From the change of route to the end of the frame that shows the first row. */
const UNTIL_LISTED = `new Promise((done) => {
  const start = performance.now();
  location.hash = "/alert";
  const look = () =>
    document.querySelector(".al-row") ? setTimeout(() => done(performance.now() - start)) : requestAnimationFrame(look);
  requestAnimationFrame(look);
})`;

export const benches = [
  {
    what: "1,000 alerts listed, the first time after the page's load",
    bound: `under ${BOUND_MS} ms`,
    run: () =>
      withWindow(1, async (page) => {
        // Stringified twice: the inner text is what gets stored, the outer one makes it a literal
        // in the evaluated script.
        await page.evaluate(`localStorage.setItem("zuv.priceAlerts", ${JSON.stringify(JSON.stringify(alerts))})`);
        const times: number[] = [];
        while (times.length < ROUNDS) {
          // A round ends on the list's own route, and a reload there would list the alerts before
          // the clock starts.
          await page.evaluate("location.hash = '/ringkasan'");
          await page.reload();
          await page.locator(".overview-equity-amount", { hasText: /\d/ }).waitFor();
          times.push(await page.evaluate<number>(UNTIL_LISTED));
        }
        return { figure: `${median(times).toFixed(0)} ms`, ok: median(times) < BOUND_MS };
      }),
  },
];
