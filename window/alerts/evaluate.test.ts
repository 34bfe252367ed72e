/*
 * Checks how alerts are judged, from a single condition on given numbers, through levels and
 * readings taken from made-up candles, to whole passes of evaluateAlerts. Clock, bids and readings
 * are handed in as arguments, so nothing is mocked. What a pass has to remember is kept in the
 * alert it returns, so tests of several passes feed each result into the next, and keep the old
 * alert where `next` is null. In the candle lists, the last entry is the bar that is still open.
 */
import { expect, test } from "vitest";
import { candlesOf } from "../../core/studies/testing.ts";
import { timeOfSeconds } from "../base/chart/candle-time.ts";
import { barTimes } from "../base/chart/view/bar-times.ts";
import { unsavedDrawing } from "../drawings/record.ts";
import { conditionMet, evaluateAlerts } from "./evaluate.ts";
import { trendLineLevel } from "./line-level.ts";
import { alertReading } from "./readings.ts";
import { type AlertCondition, CHART_ALERT_NOTIFY, type PriceAlert } from "./records.ts";
import { alertWith, studySource } from "./testing.ts";

// Reaching 10 is a cross, but starting from 10 is none, while gt and lt are strict and need no
// previous value. Both edges belong to the channel, so 20 is inside and 20 to 21 leaves it. From 9
// to 21 the price jumps over the channel and never enters.
test.each<[AlertCondition["op"], number | null, number, boolean]>([
  ["cross_up", 9, 10, true],
  ["cross_up", 10, 11, false],
  ["cross_up", 11, 9, false],
  ["cross_down", 11, 10, true],
  ["cross", 10, 9, false],
  ["cross", null, 10, false],
  ["gt", null, 11, true],
  ["gt", 9, 10, false],
  ["lt", null, 9, true],
  ["inside", null, 20, true],
  ["outside", null, 10, false],
  ["enter", 9, 10, true],
  ["enter", 9, 21, false],
  ["enter", null, 15, false],
  ["exit", 20, 21, true],
])("%s at 10 (channel to 20), from %s to %s: %s", (op, prev, now, met) => {
  expect(conditionMet({ op, price: 10, price2: 20 }, { prev, now }, 2)).toBe(met);
});

test("a move of exactly the distance counts, and one that can't be looked back on doesn't", () => {
  const moved = (back: number | null, now: number) =>
    conditionMet({ op: "move_up", price: 0.0005 }, { prev: null, now, back }, 5);
  expect([moved(1.1, 1.1005), moved(1.1, 1.10049), moved(null, 2)]).toEqual([true, false, false]);
});

test("a line is straight in bars over a weekend, and only an extended one reaches behind its earlier point", () => {
  const candles = candlesOf([1, 1, 1, 1]);
  const times = barTimes([0, 3600, 180_000, 183_600].map((at, i) => ({ ...candles[i], time: timeOfSeconds(at) })));
  const points = [
    { t: 3600, p: 10 },
    { t: 180_000, p: 11 },
  ];
  // The points are 49 hours but only one bar apart, so the line rises 1 a bar and stands at 12 on
  // the next. Measured by time, it would be near 11.02.
  expect(trendLineLevel("trend", points, times, 3)).toBe(12);
  expect(["trend", "ray", "extended"].map((kind) => trendLineLevel(kind, points, times, 0))).toEqual([null, null, 9]);
  const leftwards = points.toReversed();
  expect([0, 3].map((bar) => trendLineLevel("trend", leftwards, times, bar))).toEqual([null, 12]);
  // A ray runs from its first point through its second, so one drawn leftwards reaches bar 0 and
  // has no level at bar 3. A trend line doesn't depend on the order of its points.
  expect([0, 3].map((bar) => trendLineLevel("ray", leftwards, times, bar))).toEqual([9, null]);
  expect(trendLineLevel("trend", [points[0], points[0]], times, 3)).toBeNull();
});

test("a falling line is crossed by a price that stands still", () => {
  const candles = candlesOf([10, 10, 10, 10]);
  const points = [12.5, 10.5].map((p, i) => ({ t: Date.parse(candles[i].time) / 1000, p }));
  const condition = { op: "cross_up", price: 0, line: { drawing: 7, name: "" } } as const;
  const read = (id: number) =>
    alertReading(condition, candles, 10, "a", { drawings: [unsavedDrawing(id, "", { kind: "ray", points })] });
  // The line falls by 2 a bar: at the last two closed bars it stands at 10.5 and then 8.5, so a
  // close of 10 goes from below it to above.
  expect(conditionMet(condition, read(7)!, 2)).toBe(true);
  expect(read(8)).toBeNull();
});

// With 4 bars asked for, only three closes stand before the open bar, so there is no start to
// measure from and `back` is null.
test.each([
  // Of the three closes back, the highest stands right before the fall.
  ["move_down", [4838, 4838, 4842, 4840], 3, 4839, 4842],
  ["move_up", [1.5, 1.2, 1.1, 1.4], 3, 1.4, 1.1],
  ["move_up", [1.5, 1.2, 1.1, 1.4], 1, 1.4, 1.1],
  ["move_up", [1.5, 1.2, 1.1, 1.4], 4, 1.4, null],
] as const)("%s of %j within %i bars begins wherever it is the farthest", (op, closes, bars, bid, back) => {
  expect(alertReading({ op, price: 1, bars }, candlesOf([...closes]), bid, "a")).toMatchObject({ now: bid, back });
});

test("a study is read on the last closed bar only", () => {
  const source = studySource("sma", "ma", { n: 2 });
  const event = (closes: number[]) =>
    alertReading({ op: "event", price: 0, event: "price_up", source }, candlesOf(closes), 1, "a")?.now;
  // In the first list the open bar's 9 would be a cross, but it isn't read. In the second, the
  // closes go from 7, under an average of 7.5, to 9, over one of 8. The third has only one
  // average, so nothing to compare it with.
  expect([event([9, 8, 7, 6, 9]), event([9, 8, 7, 9, 1]), event([8, 9, 1])]).toEqual([0, 1, undefined]);
  const candles = candlesOf([2, 4, 6, 8, 99]);
  const move = { op: "move_up", price: 1, bars: 2, source } as const;
  // The averages of the closed bars are 3, 5 and 7; two bars back from 7 is 3, and the open bar's
  // 99 has no part in it.
  expect(alertReading(move, candles, 1, "a")).toMatchObject({ prev: 5, now: 7, back: 3 });
  expect(alertReading({ ...move, source: studySource("gone", "ma") }, candles, 1, "a")).toBeNull();
});

const STUDY_CROSS = { op: "cross_up", price: 2, source: studySource("sma", "ma") } as const;

test("an alert that is set on a weekend waits for a bar of the next week", () => {
  const bids = new Map<string, number>();
  const pass = (alert: PriceAlert, stamp: number, over?: number) =>
    evaluateAlerts(
      [alert],
      bids,
      () => 1,
      60_000,
      () => ({ prev: 1, now: 3, stamp, over }),
    ).next?.[0] ?? alert;
  const counts: number[] = [];
  let alert = alertWith(STUDY_CROSS);
  // The first pass notes `over`, 5, rather than 4. When bar 5 then comes as the stamp itself, it
  // counts as seen, and only 6 can fire.
  for (const [stamp, over] of [[4, 5], [4, 5], [5], [6]]) {
    alert = pass(alert, stamp, over);
    counts.push(alert.count);
  }
  expect(counts).toEqual([0, 0, 0, 1]);
});

// Standing at 6, the value is 1 above the level, and the first bar to close is compared with that
// instead of the 4 before it. So a close at 6 is no move for cross, but cross_up still accepts the
// step from 4 to 6 as its confirmation.
test.each([
  ["cross", [4], 1],
  ["cross", [6], 0],
  ["cross", [6, 4], 1],
  ["cross_down", [4], 1],
  ["cross_up", [6], 1],
] as const)(
  "set at 6 while the last bar closed at 4, %s at 5 counts from there on closes at %j",
  (op, closes, count) => {
    const points = [0, 3600].map((after) => ({ t: Date.UTC(2024, 0, 1) / 1000 + after, p: 5 }));
    const drawings = [unsavedDrawing(7, "", { kind: "extended", points })];
    const level = { op, price: 5, source: studySource("sma", "ma", { n: 1 }) };
    let alerts = [alertWith({ op, price: 0, line: { drawing: 7, name: "" } }), alertWith(level)];
    // The round with no new close is the one in which the alerts are set: it only notes the bar
    // and the side they stand on.
    for (let closed = 0; closed <= closes.length; closed++) {
      const candles = candlesOf([4, 4, 4, ...closes.slice(0, closed), 6]);
      const read = (_: PriceAlert, condition: AlertCondition) => alertReading(condition, candles, 6, "a", { drawings });
      alerts = evaluateAlerts(alerts, new Map(), () => undefined, closed, read).next ?? alerts;
    }
    expect(alerts.map((alert) => alert.count)).toEqual([count, count]);
  },
);

// The time is 60,000: a firing at 1 is 59,999 ms old and still holds the alert back, one at 0
// doesn't. Without a lastStamp, a crossing is only noted on its bar, 5; with 4 it fires there.
test.each<[string, Partial<PriceAlert>, Partial<PriceAlert> | undefined]>([
  ["fires once", {}, { state: "fired", count: 1, lastFired: 60_000 }],
  ["is held for a minute", { trigger: "every", lastFired: 1 }, undefined],
  ["fires again after it", { trigger: "every", lastFired: 0, count: 1 }, { state: "active", count: 2 }],
  ["fires again after the clock was set back", { trigger: "every", lastFired: 3_600_000, count: 1 }, { count: 2 }],
  ["is another account's", { account: "other" }, undefined],
  ["waits for its extra condition", { and: [{ op: "gt", price: 2 }] }, undefined],
  ["notes its bar", { op: "move_up", lastStamp: 4 }, { lastStamp: 5 }],
  ["has fired on this bar", { op: "move_up", lastStamp: 5 }, undefined],
  ["was set after the bar's cross", STUDY_CROSS, { state: "active", count: 0, lastStamp: 5 }],
  ["was set on the bar before", { ...STUDY_CROSS, lastStamp: 4 }, { state: "fired", lastStamp: 5 }],
])("an alert whose condition holds %s", (_, fields, after) => {
  const bid = (value: number) => new Map([["EURUSD", value]]);
  const reading = () => ({ prev: 1, now: 3, back: 1, stamp: 5 });
  const isMine = ({ account }: PriceAlert) => account !== "other";
  const { next } = evaluateAlerts([alertWith(fields)], bid(1.2), () => 1, 60_000, reading, isMine);
  // A pass that changes nothing gives null, not an equal list.
  expect(next).toEqual(after ? [expect.objectContaining(after)] : null);
});

test("an alert that fires every time waits for the price to move, also when it comes back to where it was", () => {
  let alert = alertWith({ op: "gt", price: 1.1, trigger: "every" });
  // Passes are a full minute apart, so the hold between firings has run out and only the unmoved
  // price keeps the alert quiet. Just the price of the last firing is remembered, so 1.2 is news
  // again after 1.3.
  const counts = [1.2, 1.2, 1.2, 1.3, 1.3, 1.2].map((bid, minute) => {
    const at = minute * 60_000;
    const { next } = evaluateAlerts(
      [alert],
      new Map([["EURUSD", bid]]),
      () => bid,
      at,
      () => null,
    );
    alert = next?.[0] ?? alert;
    return alert.count;
  });
  expect(counts).toEqual([1, 1, 1, 2, 2, 3]);
});

test("an alert that may open one team case after another knows since when its condition holds", () => {
  const notify = { ...CHART_ALERT_NOTIFY, team: "Look" };
  const and = [{ op: "lt", price: 2 } as const];
  let alert = alertWith({ op: "gt", price: 1.1, trigger: "every", notify, and });
  // A missing bid leaves `since` as it was. At 1.1 the alert's own condition fails, at 2 the extra
  // one, and either ends the span, so the next starts at 4 and at 6. The times are milliseconds:
  // `held` is kept up even while the minute's hold stops a firing.
  const since = [1.2, 1.3, undefined, 1.1, 1.2, 2, 1.2].map((bid, at) => {
    const bids = new Map(bid === undefined ? [] : [["EURUSD", bid]]);
    const { next } = evaluateAlerts(
      [alert],
      bids,
      () => undefined,
      at,
      () => null,
    );
    alert = next?.[0] ?? alert;
    return alert.held?.since;
  });
  expect(since).toEqual([0, 0, 0, undefined, 4, undefined, 6]);
});
