/*
 * Runs `CandleHistory` against a made-up broker whose minutes, forming candle and page arrivals
 * are moved by hand. `market` joins the two: `poll` hands the newest candles to `take`,
 * `needHistory` may queue a request, and `arrive` answers the oldest one waiting. `expectUnbroken`
 * then compares what is held with a fresh cut of the broker's candles, so a hole, a repeat or an
 * outdated bar shows. What the tests mainly vary is the order of these calls.
 */
import { expect, test } from "vitest";
import type { Candle } from "../../core/studies/records.ts";
import { timeOfSeconds } from "../base/chart/candle-time.ts";
import { resampleCandles } from "../base/chart/resample.ts";
import { parseTimeframe } from "../base/chart/timeframes.ts";
import { CandleHistory, firstWindow } from "./candle-history.ts";

/** A broker with one candle a minute, whose pages arrive when the test says so. */
function market({ tf = "M1", minutes = 3500, most = 50_000, knowsStart = true } = {}) {
  const plan = parseTimeframe(tf)!;
  const world = { minutes, ticks: 1 };
  const candle = (i: number): Candle => {
    // Only the newest candle takes `world.ticks`. It grows to 60 once another minute follows, so a
    // poll must replace the copy that was held.
    const ticks = i === world.minutes - 1 ? world.ticks : 60;
    return { time: timeOfSeconds(i * 60), open: i, high: i + ticks, low: i, close: i + ticks, tick_volume: ticks };
  };
  const newest = (count: number, start = 0) => {
    // Of 3500 candles, count 1000 and start 3000 give end 500 and from 0: the oldest 500. Start
    // 3500 gives none.
    const end = Math.max(0, world.minutes - start);
    const from = Math.max(0, end - count);
    return Array.from({ length: end - from }, (_, i) => candle(from + i));
  };
  const starts: number[] = [];
  const waiting: ((fails: boolean) => void)[] = [];
  const history = new CandleHistory(
    plan,
    ({ count, start }) => {
      starts.push(start);
      // Cut when it is asked for, not when it arrives, so minutes added in between are not in it.
      const page = newest(count, knowsStart ? start : 0);
      return new Promise((resolve) => waiting.push((fails) => resolve(fails ? [] : page)));
    },
    most,
  );
  const held = history.held.get;
  const poll = () => history.take("XAUUSDm", newest(held().moreHistory ? 1000 : 500));
  const arrive = async (fails = false) => waiting.shift()?.(fails);
  const page = async (fails = false) => {
    history.needHistory();
    await arrive(fails);
  };
  const expectUnbroken = (count = held().candles.length) => {
    expect(
      held()
        .candles.map(({ open }) => open)
        .join(),
    ).toBe(
      newest(count)
        .map(({ open }) => open)
        .join(),
    );
    // A poll works out only the last bars again; the result must equal resampling the whole run at
    // once.
    expect(JSON.stringify(held().bars)).toBe(JSON.stringify(resampleCandles(newest(count), plan)));
  };
  poll();
  const grow = () => {
    history.needHistory();
    poll();
  };
  return { world, history, held, starts, poll, grow, arrive, page, expectUnbroken };
}

test("the first window is small, and never more than one call gives", () => {
  // MN3 needs 120 × 3 = 360 candles, while 500 bars of M45 would need more than a page and are cut
  // to 1000.
  const counts = ["H1", "MN1", "W1", "MN3", "M45"].map((tf) => firstWindow(parseTimeframe(tf)!));
  expect(counts).toEqual([500, 120, 260, 360, 1000]);
});

test("the window grows first, then pages come one at a time, back to the oldest candle", async () => {
  const { history, starts, poll, page, expectUnbroken } = market();
  history.needHistory();
  // Asks for nothing yet: the polled window still has 500 candles, less than a page.
  history.needHistory();
  expect(starts).toEqual([]);
  poll();
  history.needHistory();
  // The first turn only delivers the page already on its way. The third brings the last 500
  // candles, the fourth an empty page that ends the history, and the other two ask for nothing.
  for (let i = 0; i < 6; i++) await page();
  expect(starts).toEqual([1000, 2000, 3000, 3500]);
  expect(history.canLoadMore).toBe(false);
  expectUnbroken(3500);
});

test.each([
  ["a failed page", {}, true, 1000],
  ["an expert that ignores where to start", { knowsStart: false }, false, 1000],
  ["the most that a chart holds", { most: 2500 }, false, 2500],
])("%s ends the history", async (_, options, fails, count) => {
  const { history, grow, page, expectUnbroken } = market(options);
  grow();
  await page(fails);
  await page();
  expect(history.canLoadMore).toBe(false);
  expectUnbroken(count);
});

test("once the terminal is back, a page that failed is asked for again", async () => {
  const { history, grow, page, expectUnbroken } = market();
  grow();
  await page(true);
  history.reopen();
  await page();
  expectUnbroken(2000);
});

test("an empty answer takes nothing away", () => {
  const { history, expectUnbroken } = market();
  history.take("XAUUSDm", []);
  expectUnbroken(500);
});

test("bars of ticks never page", async () => {
  const { history, held, starts, page } = market({ tf: "T100" });
  await page();
  await page();
  expect([starts, held().moreHistory, history.canLoadMore]).toEqual([[], false, false]);
});

test("after a long pause the pages are dropped, with the one on its way, and paging starts again", async () => {
  const { world, history, grow, poll, page, arrive, expectUnbroken } = market();
  grow();
  await page();
  history.needHistory();
  // The next window begins at candle 3700 but the newest held is 3499, so the run can't be joined
  // and the waiting page is ignored.
  world.minutes += 1200;
  poll();
  await arrive();
  expectUnbroken(1000);
  await page();
  expectUnbroken(2000);
});

test("a candle that slides out while the first page is on its way leaves no hole", async () => {
  const { world, history, grow, poll, arrive, expectUnbroken } = market();
  grow();
  history.needHistory();
  // The window moves from 2500 to 2502 while the page ends at 2499. Candles 2500 and 2501 must
  // stay held, which makes 1000 + 2 + 1000.
  world.minutes += 2;
  poll();
  await arrive();
  expectUnbroken(2002);
});

test.each(["M1", "M7"])("on %s a poll renews only the bars that changed", async (tf) => {
  const { world, held, grow, poll, page } = market({ tf });
  grow();
  await page();
  const before = held().bars;
  poll();
  expect(held().bars).toBe(before);
  for (let i = 0; i < 8; i++) {
    const { bars } = held();
    world.minutes++;
    poll();
    // The last bar may change, those before it must stay the same objects. Eight minutes outlast
    // an M7 bar, so a new one also opens on the way.
    expect(bars.slice(0, -1).every((bar, at) => bar === held().bars[at])).toBe(true);
  }
});

test.each(["M1", "M7"])("on %s no order of polls, pages and pauses breaks the run", async (tf) => {
  const { world, history, poll, arrive, expectUnbroken } = market({ tf, minutes: 6000, most: 3200 });
  let seed = 7;
  const below = (n: number) => {
    // A fixed seed repeats the same 120 steps on each run, so a failure can be reproduced.
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % n;
  };
  for (let step = 0; step < 120; step++) {
    if (below(2)) history.needHistory();
    // Against a window of 1000, 999 new candles still leave one shared with the held run, and 1000
    // leave none: the two sides of the overlap check.
    world.minutes += [0, 0, 0, 1, 1, 3, 9, 400, 999, 1000][below(10)];
    world.ticks = 1 + below(59);
    if (below(3) === 0) history.needHistory();
    if (below(3) === 0) await arrive();
    poll();
    if (below(2)) await arrive();
    expectUnbroken();
  }
});
