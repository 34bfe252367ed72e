/*
 * Measures how fast the analytic screen comes back once it has been opened before, with 365 days
 * of history. Each timing runs inside the page, from the change of route until both charts and the
 * breakdown are drawn, so the test's own round trips aren't counted.
 */
import { withWindow } from "./bench-window.ts";

/**
 * Odd, so that the median is one measured time: the sorted list's index 4 of 0 to 8.
 */
const VISITS = 9;
const HISTORY_DAYS = 365;
const BOUND_MS = 100;

/** From the change of route to the frame after the one that paints both charts and the breakdown. */
const REOPEN = `new Promise((done) => {
  const start = performance.now();
  const look = () => {
    const drawn = document.querySelectorAll(".analytic .plot").length === 2 && document.querySelector(".breakdown");
    if (drawn) setTimeout(() => done(performance.now() - start));
    else requestAnimationFrame(look);
  };
  location.hash = "/analytic";
  requestAnimationFrame(look);
})`;

export const benches = [
  {
    what: "the analytic screen reopens with its figures, the median of nine",
    bound: `under ${BOUND_MS} ms`,
    run: () =>
      withWindow(
        1,
        async (page) => {
          await page.locator(".overview").waitFor();
          // A first visit that isn't timed, so that the rounds below measure reopening only.
          await page.evaluate('location.hash = "/analytic"');
          await page.locator(".analytic-toolbar .button-main:enabled").waitFor();
          await page.locator(".breakdown").waitFor();
          const times: number[] = [];
          while (times.length < VISITS) {
            await page.evaluate('location.hash = "/ringkasan"');
            // Waits until the other screen is drawn, so its work doesn't run into the next timing.
            await page.locator(".overview .plot").waitFor();
            times.push(await page.evaluate<number>(REOPEN));
          }
          const median = times.sort((a, b) => a - b)[(VISITS - 1) / 2];
          return { figure: `${median.toFixed(0)} ms`, ok: median < BOUND_MS };
        },
        {},
        HISTORY_DAYS,
      ),
  },
];
