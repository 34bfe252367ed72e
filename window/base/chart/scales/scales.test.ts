/*
 * Tests price scales, pane scales, time labels, the countdown and the crosshair against charts
 * built without drawing anything. Most cases rest on the same hourly candles, whose closes rise by
 * one per bar from 1000, with bars 385 to 499 in view at ten pixels each. The expected pixels,
 * prices and dates follow from those numbers, so a change to the shared test chart shifts many of
 * them at once.
 */
import { describe, expect, it, vi } from "vitest";
import { paneScale } from "../panes/pane-scale.ts";
import type { StudyView, StudyViewPlot } from "../study-view.ts";
import { barTimes } from "../view/bar-times.ts";
import { bareChart, HOUR, rising, START } from "../view/testing.ts";
import { barCountdown } from "./countdown.ts";
import { crossOf, crossReadout, readOn } from "./crosshair.ts";
import { priceMarks } from "./price-marks.ts";
import { displayTime, longTimeLabel, sessionBreaks, startOfDate, timeTicks } from "./time-axis.ts";

const DAY = 24 * HOUR;
/**
 * Without padding the scale ends exactly on the candles' own prices, which keeps the expected
 * numbers plain.
 */
const TIGHT = { padTop: 0, padBottom: 0 };

/**
 * A study with one line plot. `plot` changes that plot, while `more` is spread last and can
 * replace any field of the study.
 */
function study(values: (number | null)[], more: Partial<StudyView> = {}, plot: Partial<StudyViewPlot> = {}): StudyView {
  const face = { uid: "s", type: "s", name: "S", pane: true, hidden: false, collapsed: false, height: 126, digits: 1 };
  const plots = [{ key: "v", kind: "line" as const, label: "", color: 0, show: true, values, ...plot }];
  return { ...face, levels: [], plots, ...more };
}

describe("the price scale", () => {
  // Opens, highs, lows and closes are all 50, so the range is zero and the scale has to make up
  // its own width.
  const flat = rising(0, 30).map((candle) => ({ ...candle, open: 50, high: 50, low: 50, close: 50 }));
  it.each([
    ["fits the visible wicks", { look: TIGHT }, 1384, 1500],
    ["fits the closes of a line", { look: TIGHT, kind: "line" as const }, 1385, 1499],
    ["takes in the bid", { look: TIGHT, bid: 1600 }, 1384, 1600],
    ["gives a flat series one unit", { candles: flat }, 49, 51],
    ["stands without candles", { candles: [] }, 0, 1],
  ])("%s", (_, props, lo, hi) => {
    expect(bareChart(props).plot().scale).toMatchObject({ lo: expect.closeTo(lo), hi: expect.closeTo(hi) });
  });

  it("has round ticks, in prices or in per cent from the first visible close", () => {
    // The padded range of about 130 in seven parts gives 18.6, which is rounded to a step of 20.
    expect(bareChart().plot().scale.ticks).toEqual([1380, 1400, 1420, 1440, 1460, 1480, 1500]);
    const { scale } = bareChart({ scale: { mode: "percent", invert: false } }).plot();
    expect(scale.ticks.slice(0, 3).map(scale.percentLabel!)).toEqual(["+0,00%", "+1,00%", "+2,00%"]);
    // The first visible close, 1385, is the zero of the percent scale.
    expect(scale.percentLabel!(1385 * 0.995)).toBe("−0,50%");
  });

  it("an inverted log scale gives equal ratios equal heights, and fills the plot with a wide range", () => {
    // Each candle is a single price: 10, 100 and 1000. Equal ratios land 179 pixels apart, with
    // the lowest price on top because the scale is inverted.
    const candles = rising(0, 3).map((candle, i) => ({ ...candle, low: 10 ** (i + 1), high: 10 ** (i + 1) }));
    const { scale } = bareChart({ candles, scale: { mode: "log", invert: true } }).plot();
    expect([10, 100, 1000].map((price) => Math.round(scale.y(price)))).toEqual([31, 210, 389]);
    expect(scale.priceOfY(210)).toBeCloseTo(100);
  });

  it("the magnet takes a price within 9 pixels", () => {
    const { geo } = bareChart().plot();
    expect(geo.snap(geo.x(400) + 4, geo.y(1401) - 8, true)).toEqual({ t: START + 400 * HOUR, p: 1401 });
    // The bar's high of 1401 is too far from this height to be taken, so the pointer's own price
    // stays, without its .004.
    expect(geo.snap(geo.x(400), geo.y(1410.004), true).p).toBe(1410);
  });
});

// Where room is added it is 8 % of the range: levels from 30 to 70 get 3.2 on both sides. A
// histogram stands on 0 and gets room only above. A fixed range stays as given, even with a value
// of 500 outside it, and a plot that is off has no say.
it.each([
  ["all zero", study([0, 0]), 0, 1.08],
  ["levels around the values", study([40, null, 60], { levels: [30, 70] }), 26.8, 73.2],
  ["a histogram", study([5, 10], {}, { kind: "hist" }), 0, 10.8],
  ["a fixed range", study([500], { range: [0, 100] }), 0, 100],
  ["a plot that is off", study([500], {}, { show: false }), 0, 1.08],
])("a pane's scale: %s", (_, view, lo, hi) => {
  const scale = paneScale({ uid: "s", top: 0, height: 126, folded: false, maxed: false }, view, 0, 5);
  expect(scale).toMatchObject({ lo: expect.closeTo(lo), hi: expect.closeTo(hi) });
});

describe("the time axis", () => {
  it("keeps its labels on the same bars while scrolling, also past the candles, and never too close", () => {
    const { camera, plot } = bareChart();
    // Steps of 0.7 bars stop the view between bars as well as on them.
    for (let offset = -90; offset < 20; offset += 0.7) {
      camera.move({ span: 130, offset });
      const inner = timeTicks(plot()).filter(({ x }) => x > 50 && x < 1000);
      const bars = inner.map(({ x }) => Math.round(plot().win.indexOfX(x)));
      // The labels come from right to left, so each bar is subtracted from the one before it; a
      // single distance of 12 means even spacing.
      expect(new Set(bars.slice(1).map((bar, k) => bars[k] - bar))).toEqual(new Set([12]));
      expect(inner.length).toBeGreaterThan(7);
      expect(inner.filter(({ label }) => !/ (00|12):00$/.test(label))).toEqual([]);
    }
  });

  it("marks where dates change and yesterday's close, on bars under a day only", () => {
    const hourly = bareChart({ look: { prevClose: true } }).plot();
    // Bar 408 is the first midnight in view, 23 bars from the left edge, hence 230; a day is 240
    // pixels wide.
    expect(sessionBreaks(hourly)).toEqual([230, 470, 710, 950]);
    // The newest bar, 499, belongs to the day that begins at bar 480, so yesterday closed on bar
    // 479.
    expect(priceMarks(hourly)).toMatchObject([{ price: 1479 }]);
    const daily = bareChart({ look: { prevClose: true }, candles: rising(0, 50, DAY) }).plot();
    expect([...sessionBreaks(daily), ...priceMarks(daily)]).toEqual([]);
  });

  it("shows local time by the broker's offset, rounded to half hours", ({ onTestFinished }) => {
    const zone = vi.spyOn(Date.prototype, "getTimezoneOffset").mockReturnValue(-420);
    onTestFinished(() => zone.mockRestore());
    // Minus 420 is seven hours east of UTC. The 179 minutes count as three hours, so the broker's
    // midnight is 21:00 UTC and 04:00 local. Without an offset, the next line keeps the broker's
    // time.
    expect(displayTime(START, { timeZone: "local", serverOffsetMs: 179 * 60_000 })).toBe("2025-03-03T04:00:00Z");
    expect(displayTime(START, { timeZone: "local" })).toBe("2025-03-03T00:00:00Z");
  });

  it.each(["server", "local"] as const)("begins a date that is read at its midnight as it is shown: %s", (timeZone) => {
    const clock = { timeZone, serverOffsetMs: 3 * HOUR * 1000 };
    // Turning a date into a time and showing it again has to lead back to the same midnight in
    // both zones.
    expect(displayTime(startOfDate("2025-03-03", clock), clock)).toBe("2025-03-03T00:00:00Z");
  });

  it("names days by the broker's date, also west of the broker", ({ onTestFinished }) => {
    // An hour west of UTC, four behind this broker: its midnight reads 20:00 of the day before,
    // but a daily bar must keep the broker's date.
    const zone = vi.spyOn(Date.prototype, "getTimezoneOffset").mockReturnValue(60);
    onTestFinished(() => zone.mockRestore());
    const labels = [HOUR, DAY].map((seconds) => {
      const candles = rising(0, 50, seconds);
      return longTimeLabel(bareChart({ candles, timeZone: "local", serverOffsetMs: 3 * HOUR * 1000 }).plot(), 0);
    });
    expect(labels).toEqual(["02/03 20:00", "3 Mar 2025"]);
  });
});

// The newest bar begins one spacing after the start. In the month case that is 2 April; with a day
// and a half gone, 27 and a half days remain until 1 May. At its very end a bar no longer counts
// as forming.
it.each([
  ["minutes", HOUR, HOUR + 65, undefined, "58:55"],
  ["hours to the given end", HOUR, HOUR, (start: number) => start + 5 * HOUR, "05:00:00"],
  ["to the first of the next month", 30 * DAY, 31.5 * DAY, undefined, "27h 12j"],
  ["none once the bar is over", HOUR, 2 * HOUR, undefined, null],
])("the countdown: %s", (_, seconds, now, barEnd, text) => {
  expect(barCountdown(barTimes(rising(0, 2, seconds)), START + now, barEnd)).toBe(text);
});

describe("the crosshair", () => {
  const studies = [study([], { range: [0, 100] }), study([], { uid: "folded", collapsed: true })];
  const plot = bareChart({ studies, look: TIGHT }).plot();

  // Height 10 is the top of the plot, so it reads the highest price. At x 1199 the crosshair is on
  // bar 504, beyond the last candle, and moves to that bar's middle at 1195.
  it.each([
    ["the price", { x: 5, y: 10 }, { x: 5, y: 10, price: "1.500,00", time: "19/03 01:00" }],
    ["a pane's value, past the candles", { x: 1199, y: 330 }, { x: 1195, y: 330, price: "50,0", time: "24/03 00:00" }],
    ["only the time over a folded pane", { x: 5, y: 400 }, { x: 5, time: "19/03 01:00" }],
  ])("reads %s", (_, aim, readout) => {
    expect(crossReadout(crossOf(aim, plot)!, plot)).toEqual(readout);
  });

  it("by keyboard starts at the last visible bar and stays in view", () => {
    expect(readOn(null, -1, plot)).toEqual({ bar: 499 });
    // The pointer is on bar 387, so a step back reads 386; bar 385 is the first in view and can't
    // be left.
    expect(readOn({ x: 25, y: 50 }, -1, plot)).toEqual({ bar: 386 });
    expect(readOn({ bar: 385 }, -1, plot)).toEqual({ bar: 385 });
  });
});
