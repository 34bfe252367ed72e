/*
 * Checks the chart's geometry, time mapping, gestures, navigation and reporting without a rendered
 * page. Many cases build a `bareChart`, act on its camera or hand it new candles through `update`,
 * and read the outcome from the viewport or from a fresh plot. The numbers rest on that chart's
 * defaults: 500 hourly bars, 120 in view at 10 pixels each, and an offset of -5, which is five
 * empty bars to the right of the newest. A larger offset looks further back. Time is passed in as
 * a number or faked, so throws and waiting periods run without real delays.
 */
import { describe, expect, it, vi } from "vitest";
import type { Candle } from "../../../../core/studies/records.ts";
import { createRangeBus } from "../buses.ts";
import type { CandleChartProps } from "../props.ts";
import { resampleCandles } from "../resample.ts";
import { parseTimeframe } from "../timeframes.ts";
import { barTimes, calendarOf } from "./bar-times.ts";
import { ChartView } from "./chart-view.ts";
import { type Key, panDrag, pressKey, priceAxisDrag, timeAxisDrag, turnWheel } from "./gestures.ts";
import { createGoto, type GotoRequest } from "./goto.ts";
import { layOut } from "./layout.ts";
import { mergedRepaint } from "./repaint.ts";
import { openReports } from "./reports.ts";
import { bareChart, HOUR, rising, START } from "./testing.ts";

/**
 * The least of a pointer event that the drags read. `timeStamp` matters where speed does: a throw
 * is judged by how far the hand came in how many milliseconds.
 */
const hand = (clientX: number, clientY = 0, timeStamp = 0) => ({ clientX, clientY, timeStamp });
const WHEEL = { deltaX: 0, deltaY: 0, deltaMode: 0, shiftKey: false, ctrlKey: false };
const KEY: Key = { key: "", code: "", shiftKey: false, altKey: false, ctrlKey: false, metaKey: false };

describe("layout", () => {
  const panes = ["a", "b", "c"].map((uid) => ({ uid, pane: true, collapsed: false, height: 130 }));
  it.each([
    ["panes shrink in proportion", 500, panes, null, [151, 105, 105, 105]],
    ["a maximised pane folds the others", 500, panes, "b", [150, 26, 264, 26]],
    ["a folded pane can't be maximised", 800, [{ ...panes[0], collapsed: true }, panes[1]], "a", [610, 26, 130]],
    ["too many panes never turn the plot over", 240, [...panes, panes[0]], null, [58, 48, 48, 26, 26]],
  ])("%s", (_, height, studies, maxPane, heights) => {
    // The plot and its panes share the height less 34: in the first row 151 + 3 × 105 = 466 = 500
    // - 34, and the other rows add up likewise. A folded pane keeps 26.
    const layout = layOut(800, height, studies, maxPane);
    expect([layout.plotH, ...layout.panes.map((pane) => pane.height)]).toEqual(heights);
  });
});

it("maps times across a gap, beyond both ends and among bars of one second", () => {
  // Five bars, opening at hours 0, 1, 1, 5 and 6. Indexes 1 and 2 share one second, and between 2
  // and 3 lies a gap of three hours in which nothing opens.
  const bars = barTimes([...rising(0, 2), ...rising(1, 2), ...rising(5, 7)]);
  expect(bars.spacing).toBe(HOUR);
  for (const [hours, index] of [
    [-2, -2],
    [0.5, 0.5],
    [1.5, 2.5],
    [6, 4],
    [9, 7],
  ]) {
    // Hour 1.5 is halfway through the later of the two bars at hour 1, hence 2.5. Beyond the ends
    // the index runs on by one per spacing: hour 9 is three past bar 4, hence 7.
    expect(bars.indexOfTime(START + hours * HOUR)).toBe(index);
    expect(bars.timeOfIndex(index)).toBe(START + hours * HOUR);
  }
  // Hour 3 lies in the gap, after bar 2 has run its hour, so it falls on the start of bar 3. It
  // stands apart from the loop because the way back can't return it: index 3 is hour 5.
  expect(bars.indexOfTime(START + 3 * HOUR)).toBe(3);
  // `barAt` answers whole bars and rounds down, also below zero: -1.5 gives -2. In the gap it
  // names the bar before, 2, where `indexOfTime` gives 3.
  expect([-1.5, 0.9, 3, 5.9, 8.9].map((hours) => bars.barAt(START + hours * HOUR))).toEqual([-2, 0, 2, 3, 6]);
});

it.each(["M15", "H1", "H4", "D1", "W1"])("a line from Friday's last hour on has the same price on %s", (tf) => {
  // START is a Monday midnight, so hour 119 of a week is Friday 23:00. The three times are that
  // hour in the fourth week, then Monday 09:00 and Wednesday 14:00 of the fifth.
  const plan = parseTimeframe(tf)!;
  // Closed on weekends, and from midnight to four. The newest day and week are under way.
  const [from, to, now] = [3 * 168 + 119, 4 * 168 + 9, 4 * 168 + 62];
  const traded = (seconds: number) =>
    rising(0, (now * HOUR) / seconds + 1, seconds).filter((_, bar) => {
      // The hour in which the bar opens, so that bars shorter than an hour pass or fail the
      // trading hours together.
      const hour = Math.floor((bar * seconds) / HOUR);
      return hour % 168 < 120 && hour % 24 >= 4;
    });
  const candles = resampleCandles(traded(Math.min(HOUR, plan.seconds)), { ...plan, factor: 2 });
  const { indexOfTime, timeOfIndex } = barTimes(candles, plan.seconds, calendarOf(traded(HOUR), HOUR));
  // The first two are the points of a line, the last is where its price is read. That price
  // depends on the ratio of the two distances, so the ratio must not change with the timeframe,
  // though the indexes do.
  const [first, second, last] = [from, to, now].map((hour) => indexOfTime(START + hour * HOUR));
  // By the hours traded from the first point to the second, and to now.
  expect((last - first) / (second - first)).toBeCloseTo((1 + 20 + 20 + 10) / (1 + 5), 6);
  // Friday 23:00 must come back exactly, even on D1 and W1, where it lies inside a bar and not at
  // its opening.
  expect(timeOfIndex(first)).toBe(START + from * HOUR);
});

it("passes over weekends beyond the candles, so that what is placed there stays with the candles that come", () => {
  const week = (monday: number, hours = 120) => rising(monday * 168, monday * 168 + hours);
  // Bar 0 of `some` is bar 120 of `all`, since `some` lacks the first week. That is the 120 added
  // in the loop.
  const all = barTimes([...week(0), ...week(1), ...week(2), ...week(3)]);
  // Only the two weeks in the middle, up to Friday evening.
  const some = barTimes([...week(1), ...week(2, 115)]);
  // These sit on both sides of each seam: -1 is the last hour before the first candle's weekend,
  // 234 the last candle, 235 to 239 the rest of its Friday, and 240 the Monday after.
  for (const bar of [-120, -60.5, -1, 0, 234, 235, 239, 240, 300.5, 359]) {
    expect(some.timeOfIndex(bar)).toBe(all.timeOfIndex(bar + 120));
    expect(some.indexOfTime(all.timeOfIndex(bar + 120))).toBeCloseTo(bar, 9);
  }
  // A week that ended two hours early must not move the next weekend: the 238 bars end on a Friday
  // evening, and the bar after them opens on Monday at hour 336.
  const afterShortWeek = barTimes([...week(0, 118), ...week(1)]);
  expect(afterShortWeek.timeOfIndex(238)).toBe(START + 336 * HOUR);
  // 400 hours without a break run through two weekends, so here no weekend is passed over and bar
  // 500 opens at hour 500.
  const always = barTimes(rising(0, 400));
  expect(always.timeOfIndex(500)).toBe(START + 500 * HOUR);
});

it("counts the hours of trading before a few short bars by the symbol's calendar, whatever bars were left out", () => {
  // Closed on weekends, and from 23:00 to midnight.
  const hours = rising(0, 4 * 168 + 60).filter((_, hour) => hour % 168 < 120 && hour % 24 < 23);
  // The last 345 traded hours of 518. The line's first point, 29 traded hours in, comes before
  // them, so the week's pattern has to be carried back beyond the calendar's own start.
  const calendar = calendarOf(hours.slice(-3 * 115), HOUR);
  const opened = 4 * 168 * HOUR;
  const minutes = rising(opened / 60, opened / 60 + 600, 60);
  const charts = [
    barTimes(minutes, 60, calendar),
    barTimes(minutes.slice(-90), 60, calendar),
    barTimes(
      minutes.filter((_, minute) => minute % 7 < 3 || minute === 599),
      undefined,
      calendar,
    ),
  ];
  // The share of the way from the first to the last of three times: the price of a line through two of them.
  const [from, to, now] = [30, 2 * 168 + 50, 4 * 168 + 599 / 60].map((hour) => START + hour * HOUR);
  for (const { indexOfTime } of charts) {
    const way = (indexOfTime(now) - indexOfTime(from)) / (indexOfTime(to) - indexOfTime(from));
    // A day has 23 traded hours and a week 115. Hour 30 is 23 + 6 = 29 traded hours in, and hour
    // 50 of the third week is 2 × 115 + 48. The three charts hold different minutes and must still
    // agree.
    expect(way).toBeCloseTo((4 * 115 + 599 / 60 - 29) / (2 * 115 + 48 - 29), 6);
  }
  const { timeOfIndex } = charts[0];
  expect([600, 601.5].map(timeOfIndex)).toEqual([600, 601.5].map((minute) => START + opened + minute * 60));
});

it("has room beyond the candles for as many bars as will come, where midnight cuts the day's last one short", () => {
  // Bars open at 0:00, 7:00, 14:00 and 21:00, so a day has four and the last is three hours long.
  // Dividing 24 by 7 would give about 17 bars for five days where 20 will come.
  const sevenHours = rising(0, 14 * 24).filter((_, hour) => (hour % 24) % 7 === 0);
  const bars = barTimes(sevenHours.slice(0, 16), 7 * HOUR);
  const at = (day: number) => bars.indexOfTime(START + day * 24 * HOUR);
  expect(at(10) - at(5)).toBeCloseTo(5 * 4);
});

describe("new candles", () => {
  it.each([
    ["are followed at the newest bar", -5, rising(0, 502), -5],
    ["leave the same bars in view when scrolled back", 30, rising(0, 502), 32],
    ["leave the same bars in view when the last ones are taken back", 30, rising(0, 498), 28],
    [
      "leave the same bars in view when a later one takes the last one's place",
      30,
      rising(0, 501).toSpliced(499, 1),
      30,
    ],
    ["change nothing when they are older", 30, rising(-200, 500), 30],
    ["of another timeframe keep the offset", 30, rising(29_600, 30_000, 60), 30],
  ])("%s", (_, offset, candles, after) => {
    const { camera, update } = bareChart();
    camera.move({ offset });
    // The offset counts from the newest bar, so to hold the same bars it grows by what is added at
    // the end: 30 becomes 32 with two more and 28 with two fewer. Bars added at the old end leave
    // it alone.
    update({ candles });
    expect(camera.viewport).toMatchObject({ span: 120, offset: after });
  });

  it("a new right room moves only a view that sat at the old one", () => {
    const { camera, update } = bareChart();
    update({ look: { padRight: 12 } });
    expect(camera.viewport.offset).toBe(-12);
    // At -3 the view no longer sits at the room of 12, so the next change of room must leave it
    // where the user put it.
    camera.move({ offset: -3 });
    update({ look: { padRight: 20 } });
    expect(camera.viewport.offset).toBe(-3);
  });

  it("a quote reads the visible candles and a handful more, of 50,000", () => {
    const list = rising(0, 50_000);
    const { plot, update } = bareChart({ candles: list, kind: "heikin" });
    const before = plot().shown[49_999].close;
    let reads = 0;
    const quoted = list.with(-1, { ...list[49_999], close: list[49_999].close + 4 });
    // Counts every property read on the list, including its length. `++reads` is never 0, so the
    // `&&` always goes on to the real value.
    update({ candles: new Proxy(quoted, { get: (target, key) => ++reads && Reflect.get(target, key) }) });
    // A Heikin-Ashi close is the mean of open, high, low and close, so 4 more on the close moves
    // it by 1.
    expect(plot().shown[49_999].close).toBe(before + 1);
    expect(reads).toBeLessThan(300);
  });
});

describe("gestures", () => {
  it("a pan starts after 3 pixels, stops with five bars in view, and isn't thrown back by a new bar", () => {
    const { camera, stage, update, plot } = bareChart();
    const drag = panDrag(stage(), hand(0));
    expect(drag.move(hand(3))).toBe(false);
    drag.move(hand(200));
    expect(camera.viewport.offset).toBe(15);
    // The new bar lifts the offset from 15 to 16 in the middle of the drag. Ten more pixels then
    // make 17: a drag that reckoned from its start alone would fall back to 16.
    update({ candles: rising(0, 501) });
    drag.move(hand(210));
    expect(camera.viewport.offset).toBe(17);
    drag.move(hand(99_999));
    expect(plot().win).toMatchObject({ first: 0, last: 4 });
    drag.move(hand(-99_999));
    expect(plot().win).toMatchObject({ first: 496, last: 500 });
  });

  it.each([
    ["normal", false],
    ["normal", true],
    ["log", false],
  ] as const)("on a manual %s range (inverted: %s) candles follow the pointer", (mode, invert) => {
    const { camera, stage, plot } = bareChart({ scale: { mode, invert } });
    camera.move({ price: { lo: 500, hi: 3000 } });
    const before = plot().scale.y(1400);
    // The hand moves 50 pixels down, and a price must land 50 pixels lower whichever way the axis
    // runs and whether or not its steps are logarithmic.
    panDrag(stage(), hand(0)).move(hand(0, 50));
    expect(plot().scale.y(1400)).toBeCloseTo(before + 50);
  });

  it.each([
    ["a throw glides on and dies down", 2, 20, 20 + 60],
    ["a hand that rested throws nothing", 2, 100, 20],
    ["nor does a slow one", 0.1, 20, 1],
  ])("%s", (_, speed, rest, bars) => {
    const { camera, stage } = bareChart();
    const drag = panDrag(stage(), hand(0));
    // A sample every 10 ms. At 2 pixels per ms the hand covers 200 pixels, or 20 bars, before it
    // lets go.
    for (let ms = 10; ms <= 100; ms += 10) drag.move(hand(ms * speed, 0, ms));
    drag.end?.(hand(100 * speed, 0, 100 + rest));
    // Frames 16 ms apart until the glide ends by itself. The throw adds 60 bars, or 600 pixels,
    // which is its speed kept up for 300 ms.
    for (let ms = 100 + rest; camera.gliding; ms += 16) camera.glide(ms, 1200);
    expect(Math.abs(camera.viewport.offset + 5 - bars)).toBeLessThan(bars * 0.03);
  });

  it("a fling ends at once at the end of the data", () => {
    const { camera } = bareChart();
    // Infinity asks for the furthest place back. A throw on from there has nowhere to go, and if
    // it kept gliding, frames would be spent on a view that stands still.
    camera.move({ offset: Infinity });
    camera.fling({ speed: 4, at: 0 });
    camera.glide(16, 1200);
    expect(camera.gliding).toBe(false);
  });

  it("the wheel keeps the newest bar in place, or else the bar under the pointer", () => {
    const { camera, stage, plot } = bareChart();
    // A turn of 5000 zooms by no more than exp(0.36), so one wild event can't throw the view away.
    // The newest bar is in view, so it holds its place and not the bar under the pointer.
    turnWheel(stage(), { ...WHEEL, deltaY: 5000 }, 300);
    expect(camera.viewport).toMatchObject({ span: 120 * Math.exp(0.36), offset: -5 });
    // Mostly sideways, so it scrolls back and its small `deltaY` zooms nothing: the span below
    // counts the first and the last turn alone. Now the newest bar is out of view, and the pointer
    // becomes the anchor.
    turnWheel(stage(), { ...WHEEL, deltaY: -30, deltaX: -800 }, 300);
    const under = plot().win.left + 300 / plot().win.slot;
    turnWheel(stage(), { ...WHEEL, deltaY: -50, ctrlKey: true }, 300);
    expect(plot().win.span).toBeCloseTo(120 * Math.exp(0.36 - 0.5));
    expect(plot().win.left + 300 / plot().win.slot).toBeCloseTo(under);
  });

  it.each([300, -300])("no turning (%d) over a log price axis breaks the range or touches time", (deltaY) => {
    const { camera, stage, plot } = bareChart({ scale: { mode: "log", invert: false } });
    // At 1230 the pointer is right of the 1200 pixel plot, over the price axis. Turned 200 times
    // one way, the range would shrink to nothing or outgrow what a number holds if nothing bounded
    // it.
    for (let turn = 0; turn < 200; turn++) turnWheel(stage(), { ...WHEEL, deltaY }, 1230);
    expect(camera.viewport.span).toBe(120);
    expect(plot().scale.hi - plot().scale.lo).toBeGreaterThan(0.099);
    expect(plot().scale.y(1400)).not.toBeNaN();
  });

  it("the axes zoom from where they were pressed", () => {
    const { camera, stage, plot } = bareChart();
    const { lo, hi } = plot().scale;
    const drag = priceAxisDrag(stage(), hand(0));
    // Two moves of one drag. Each is measured from the press, so the result is exp(0.6) for 100
    // pixels, not exp(0.84) for 40 and 100 together.
    for (const y of [40, 100]) drag.move(hand(0, y));
    expect(plot().scale.hi - plot().scale.lo).toBeCloseTo((hi - lo) * Math.exp(0.6));
    timeAxisDrag(stage(), hand(0)).move(hand(100));
    expect(camera.viewport.span).toBeCloseTo(120 * Math.exp(-0.6));
  });

  it.each([
    [{ key: "ArrowLeft" }, 80, 12],
    [{ key: "ArrowRight" }, 80, 8],
    [{ key: "+" }, 64, 10],
    [{ key: "_" }, 100, 10],
    [{ key: "®", code: "KeyR", altKey: true }, 120, -5],
    [{ key: "R", code: "KeyR", altKey: true, shiftKey: true }, 80, 10],
    [{ key: "+", ctrlKey: true }, 80, 10],
  ])("key %o", (key, span, offset) => {
    const { camera } = bareChart();
    camera.move({ span: 80, offset: 10 });
    // Goes by whether the row names the modifier at all. Those two rows must answer false and
    // leave the view as it was, so that the key stays free for others. The ® row shows that Alt+R
    // is known by its `code`, as Alt can change the character typed.
    expect(pressKey(camera, { ...KEY, ...key })).toBe(!("ctrlKey" in key || "shiftKey" in key));
    expect(camera.viewport).toMatchObject({ span, offset });
  });
});

describe("go to", () => {
  const at = (bar: number) => START + bar * HOUR;

  it.each<[Partial<GotoRequest>, number, number]>([
    [{ at: at(200) }, 188, 308],
    [{ at: at(200), to: at(249) }, 200, 250],
    [{ back: 24 * HOUR, spacing: HOUR }, 474, 505],
    [{ all: true }, 0, 505],
  ])("%o", (request, left, right) => {
    const { camera, plot } = bareChart();
    createGoto(camera)({ key: 1, ...request }, {}, 0);
    // A lone date lands a tenth of the way in: 200 - 12 = 188. A stretch fills the plot, with its
    // last bar whole. Going back 24 hours takes 31 bars: 24 and seven more, five of them the room
    // on the right.
    expect(plot().win).toMatchObject({ left, right });
  });

  it.each([
    [7000, 66],
    [9000, 120],
  ])("waits for its timeframe, but not for ever: %d ms", (ms, span) => {
    const { camera, update } = bareChart();
    const work = createGoto(camera);
    const request = { key: 1, back: 59 * 60, spacing: 60 };
    // The chart still has hourly bars and the request wants minutes, so this first call only
    // starts the wait. Seven seconds later it is carried out, with 59 + 7 = 66 bars. After nine it
    // has lapsed, and the span stays 120.
    work(request, {}, 0);
    update({ candles: rising(0, 500, 60) });
    work(request, {}, ms);
    expect(camera.viewport.span).toBe(span);
  });

  // What a chart gets in turn: its candles, then merely a new bar at the end, then two older pages
  // of 24 hours each.
  const pages = [rising(0, 500), rising(0, 501), rising(-24, 501), rising(-48, 501)];
  function goBack(request: Partial<GotoRequest>) {
    const { camera, update } = bareChart();
    const host = { canLoadMore: true, onNeedHistory: vi.fn(), onNote: vi.fn() };
    const work = createGoto(camera);
    const go = (candles: Candle[], now = 0) => {
      update({ candles });
      work({ key: 1, ...request }, host, now);
    };
    for (const candles of pages) go(candles);
    // `seen` is the time a tenth of the way into the plot, where a date that was gone to is
    // placed: 108 bars left of the right edge.
    return { camera, host, go, seen: () => camera.bars.timeOfIndex(camera.bars.n - camera.viewport.offset - 108) };
  }

  it("asks for older pages until they reach the date, and waits for each through new bars", () => {
    const { host, go, seen } = goBack({ at: at(-60) });
    // One call each for the first, third and fourth list. The second brought no older candles, so
    // the page asked for is still awaited and must not be asked for twice.
    expect(host.onNeedHistory).toHaveBeenCalledTimes(3);
    go(rising(-96, 501));
    expect(seen()).toBe(at(-60));
    expect(host.onNeedHistory).toHaveBeenCalledTimes(3);
    expect(host.onNote).not.toHaveBeenCalled();
  });

  it.each<[string, number, number | undefined]>([
    ["the history has ended", 0, undefined],
    ["older pages are long in coming", 6000, -72],
  ])("says where the candles start once %s", (_, now, older) => {
    const { host, go } = goBack({ at: at(-900) });
    // The same host object goes into each call of `work`, so this change counts from the next `go`
    // on.
    host.canLoadMore = older !== undefined;
    go(rising(older ?? -48, 501), now);
    go(rising(older ?? -48, 502), now);
    // Two calls of `go`, but one note. It names the oldest candle: 48 hours before START is 1
    // March, 72 hours before is 28 February.
    expect(host.onNote.mock.calls).toEqual([
      [expect.stringContaining(older ? "28 Feb 2025, 00.00" : "1 Mar 2025, 00.00")],
    ]);
  });

  it("leaves a user alone who has scrolled on meanwhile", () => {
    const { camera, host, go } = goBack({ at: at(-900) });
    // A move by the user ends the request: the next page neither pulls the view to the date nor
    // leads to a fourth call for history.
    camera.move({ offset: 100 });
    go(rising(-72, 501));
    expect(camera.viewport.offset).toBe(100);
    expect(host.onNeedHistory).toHaveBeenCalledTimes(3);
  });
});

describe("another timeframe", () => {
  const HOURS = 2000;
  // Bars from hour `since` up to hour 2000. The end stays the same, so the timeframes differ in
  // spacing and in how far back they reach.
  const barsOf = (seconds: number, since = 0) => rising((since * HOUR) / seconds, (HOURS * HOUR) / seconds, seconds);
  function chart() {
    let props: CandleChartProps = { candles: barsOf(HOUR), digits: 2, title: "XAUUSD H1" };
    const view = new ChartView(props, "");
    const update = (change: Partial<CandleChartProps>) => {
      props = { ...props, ...change };
      view.update(props);
    };
    /** The hour at a tenth of the plot. */
    const seen = () => {
      const { bars, viewport } = view.camera;
      return (bars.timeOfIndex(bars.n - viewport.offset - 0.9 * viewport.span) - START) / HOUR;
    };
    return { view, update, seen };
  }

  it("stays at the date that was gone to, also past one that shows it beside the newest bar", () => {
    const { view, update, seen } = chart();
    update({ goto: { key: 1, at: START + 1700 * HOUR } });
    update({ title: "XAUUSD H4", candles: barsOf(4 * HOUR) });
    // On H4 the date is bar 425 of 500. A tenth of the way in, it would put the right edge at 533,
    // past the room of five bars, so the view stops at the newest bar. The date must still be
    // remembered for the timeframe that follows.
    expect(view.camera.viewport.offset).toBe(-5);
    const onNeedHistory = vi.fn();
    update({ title: "XAUUSD M15", candles: barsOf(HOUR / 4, 1900), canLoadMore: true, onNeedHistory });
    // Candles from hour 1900 and from 1800 both miss hour 1700, and each list asks for more. Those
    // from 1600 reach it, which makes two calls.
    for (const since of [1800, 1600]) update({ candles: barsOf(HOUR / 4, since) });
    expect(seen()).toBeCloseTo(1700);
    expect(onNeedHistory).toHaveBeenCalledTimes(2);
  });

  it("stays where the user has scrolled to, and at the newest bar", () => {
    const { view, update, seen } = chart();
    view.camera.move({ offset: 1000 });
    const before = seen();
    update({ title: "XAUUSD M30", candles: barsOf(HOUR / 2) });
    expect(seen()).toBeCloseTo(before);
    view.camera.reset();
    update({ title: "XAUUSD H1", candles: barsOf(HOUR) });
    expect(view.camera.viewport.offset).toBe(-5);
  });
});

describe("a chart goes on where another was left", () => {
  const [H1, price] = ["XAUUSD H1", { lo: 1100, hi: 1300 }];
  const { camera } = bareChart();
  camera.move({ offset: 200, price });
  const left = camera.leave(H1);
  // The date a tenth of the way into the view that was left: bar 500 - 200 - 108 = 192.
  const at = START + 192 * HOUR;

  it.each([
    ["with newer candles", H1, rising(0, 510), undefined, { span: 120, offset: 210, price }],
    ["with too few, once older ones have come", H1, rising(300, 510), { at, stays: { span: 120, price } }, {}],
    ["with another symbol's", "EURUSD H1", rising(0, 500), { at, stays: { span: 120, price: null } }, {}],
  ])("%s", (_, title, candles, stay, viewport) => {
    const next = bareChart({ candles });
    // `resume` answers what it could not do yet: the date still to go to and what to keep on the
    // way. With enough candles of the same chart nothing is owed. For another symbol the price
    // range is dropped, since it would not fit its prices.
    expect(next.camera.resume(left, title)).toEqual(stay);
    expect(next.camera.viewport).toMatchObject(viewport);
  });

  it("also where one between them was left before its older candles came", () => {
    const [between, next] = [bareChart({ candles: rising(300, 500) }), bareChart()];
    const { stays } = between.camera.resume(left, H1)!;
    // The chart between could not reach the date, so it hands on what it still owes by passing
    // `stays` to `leave`. Without that, the next chart would start from the stopgap view.
    const stay = next.camera.resume(between.camera.leave(H1, stays), H1);
    createGoto(next.camera)({ key: 1, ...stay }, {}, 0);
    expect(next.camera.viewport).toEqual({ span: 120, offset: expect.closeTo(200), price });
  });

  it("at the newest bar, whatever the candles", () => {
    const next = bareChart({ candles: rising(0, 100) });
    expect(next.camera.resume(bareChart().camera.leave(H1), "EURUSD M5")).toBeUndefined();
    expect(next.camera.viewport.offset).toBe(-5);
  });
});

describe("reports", () => {
  it("charts share a range without echo, and one that joins follows its own newest bar", () => {
    const rangeBus = createRangeBus();
    const heard = vi.fn();
    rangeBus.subscribe(heard);
    const lead = bareChart({ rangeBus, rangeLead: true });
    const other = bareChart({ rangeBus, candles: rising(0, 1000, HOUR / 2) });
    const both = [lead, other].map(({ camera, props }) => openReports(camera, props));
    for (const reports of both) reports.join();
    // The lead shows hours 385 to 505. In half hours that begins at bar 770, but the right edge is
    // 1005, five past the other's own newest bar, and not 1010.
    expect(other.plot().win).toMatchObject({ left: 770, right: 1005 });

    lead.camera.move({ offset: 100 });
    // Each chart tells twice, yet the bus hears two ranges in all: the lead's on joining and its
    // one move. The other moved because it was told to, so it sends nothing back.
    for (const reports of [...both, ...both]) reports.tell(null);
    expect(other.plot().win).toMatchObject({ left: 560, right: 800 });
    expect(heard).toHaveBeenCalledTimes(2);
  });

  it("history is asked for on coming near the start, and every second while there may be more", () => {
    const onNeedHistory = vi.fn();
    const { camera, props, update } = bareChart({ onNeedHistory });
    const reports = openReports(camera, props);
    // The left edge stands at bars 380, 10 and 9. The second is within 20 of the oldest and asks.
    // The third is as near, but the callback is the same and isn't called again.
    for (const offset of [0, 370, 371]) {
      camera.move({ offset });
      reports.tell(null);
    }
    reports.everySecond();
    update({ canLoadMore: false });
    reports.everySecond();
    expect(onNeedHistory).toHaveBeenCalledTimes(2);
  });
});

it("requests merge into one paint, which comes after 60 ms when frames are held back", ({ onTestFinished }) => {
  vi.useFakeTimers();
  // Frames are accepted but never run, as in a window that is held back, so the timer alone can
  // bring the paint.
  vi.stubGlobal("requestAnimationFrame", () => 1).stubGlobal("cancelAnimationFrame", () => {});
  onTestFinished(() => void vi.useRealTimers().unstubAllGlobals());
  const paint = vi.fn();
  const { request } = mergedRepaint(paint);
  request();
  vi.advanceTimersByTime(59);
  // Joins the request that waits and doesn't restart its 60 ms. The 500 ms that follow would also
  // show a second paint, had this one set a timer of its own.
  request();
  expect(paint).not.toHaveBeenCalled();
  vi.advanceTimersByTime(500);
  expect(paint).toHaveBeenCalledOnce();
});
