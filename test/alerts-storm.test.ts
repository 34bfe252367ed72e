/*
 * Draws a thousand random but repeatable alerts and walks a faked clock through ninety passes. In
 * each pass `look` reads the terminal's market, `judge` tells from it which conditions hold, and
 * the rules on repeats, expiry and pauses turn that into expected counts. Then the watcher makes
 * its own pass at the same faked time, and the counts in the store must be the same. `firings`,
 * `setOn` and `last` carry the second reading's memory from pass to pass.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { ALERT_OPS } from "../shared/app-alerts.ts";
import { failed } from "../shared/result.ts";
import { candles } from "../sim/terminal/candles.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { AlertWatcher } from "../window/alerts/monitor/watcher.ts";
import {
  type AlertCondition,
  LINE_ALERT_OPS,
  newAlertRecord,
  type PriceAlert,
  STATE_ALERT_OPS,
} from "../window/alerts/records.ts";
import { alertLog, priceAlerts } from "../window/alerts/store.ts";
import { fakeStorage } from "../window/base/state/testing.ts";
import { startCore } from "./core-runtime.ts";

/*
 * The window's watcher, through the real tools, against the simulated terminal. What ought to fire is worked out a
 * second time below: straight from the terminal's market, in whole points, with none of the window's code.
 * It runs window code, so its types are checked with the window's tests.
 */

const zuv = vi.hoisted(() => Object.assign(globalThis, { zuv: { tool: vi.fn() } }).zuv);

const SYMBOLS = ["EURUSD", "XAUUSD", "USDJPY"];
const TIMEFRAMES = ["M1", "M7", "S30", "T100"];
const START = Date.UTC(2026, 2, 4, 13);
const STEP_MS = 20_000;
/**
 * With the ten minutes away, the run covers 89 × 20 s + 600 s, a little under 40 minutes.
 */
const PASSES = 90;
/** Before this pass the watcher is away for ten minutes. */
const RESTART = 50;
const QUIET = { toast: false, sound: "", seconds: 0, system: false, telegram: false };

type Bar = { time: number; close: number };
type Line = { from: Bar; to: Bar };

/**
 * Reads one symbol as of the market's clock. The prices become whole points, so that levels
 * compare exactly, without the residue of fractions. The last bar of each list is the one still
 * forming.
 */
function look(terminal: SimulatedTerminal, symbol: string) {
  const { market } = terminal;
  const instrument = market.named(symbol);
  const points = (price: number) => Math.round(price / instrument.point);
  const barsOf = (tf: string): Bar[] => {
    // Bars of M7 are joined from those of M1. They count from the start of the day: a minute at
    // 900 s lies 60 s into its bar, which began at 840 s. 3,700 minutes make over 500 bars, enough
    // for the longest move.
    const joined = tf === "M7";
    const bars: Bar[] = [];
    for (const { time, close } of candles(instrument, market.clock, joined ? "M1" : tf, joined ? 3700 : 600)!) {
      const start = joined ? time - ((time % 86_400) % 420) : time;
      // A later minute of the same bar takes the place of the earlier one, so the close is that of
      // the last minute.
      if (joined && bars.at(-1)?.time === start) bars.pop();
      bars.push({ time: start, close: points(close) });
    }
    return bars;
  };
  const bars = Object.fromEntries(TIMEFRAMES.map((tf) => [tf, barsOf(tf)]));
  return { bid: points(market.quote(instrument).bid), bars, point: instrument.point, digits: instrument.spec.digits };
}
type Look = ReturnType<typeof look>;

/** The last closed bar when an alert was set, and how far above its level the value stood on the next one. */
type Start = { bar?: number; above?: number };

/** Whether the condition holds, and on which bar. */
function judge(
  cond: AlertCondition,
  tf: string,
  seen: Look,
  lastBid: number | undefined,
  lines: Map<number, Line>,
  start?: Start,
) {
  const bars = seen.bars[tf];
  const closed = bars.length - 2;
  // Keeps half points, since the levels for a mean lie between two points: 108000.5 stays as it
  // is.
  const points = (price: number) => Math.round((price / seen.point) * 2) / 2;
  const [level, lower] = [points(cond.price), points(cond.price2 ?? 0)];
  const period = Number(cond.source?.inputs.n);
  // The mean of the closes up to and including that bar: with a period of 3, bar 10 takes bars 8,
  // 9 and 10.
  const mean = (at: number) => bars.slice(at - period + 1, at + 1).reduce((sum, bar) => sum + bar.close, 0) / period;
  const moves = cond.op.startsWith("move");

  // Within so many bars a move may begin on any of them.
  const earlier = Array.from({ length: cond.bars ?? 1 }, (_, i) => closed - i);
  // These are the values for a plain price: the bid against the bid one pass earlier, or against
  // closes for a move. Without an earlier bid, NaN makes each comparison false, so nothing can
  // cross, enter or exit on that pass.
  let [last, now, past] = [lastBid ?? Number.NaN, seen.bid, earlier.map((at) => bars[at].close)];
  let forming: number | undefined;
  // For a line, the value is the close's distance above it, and the level is 0. The line rises
  // evenly by bars, not by time: from 100 at bar 10 to 110 at bar 20 it stands at 105 on bar 15,
  // so a close of 108 is 3 above.
  if (cond.line) {
    const { from, to } = lines.get(cond.line.drawing)!;
    const [a, b] = [from, to].map(({ time }) => bars.findIndex((bar) => bar.time === time));
    const above = (at: number) => bars[at].close - from.close - ((to.close - from.close) * (at - a)) / (b - a);
    [last, now, forming] = [closed - 1, closed, closed + 1].map(above);
  } else if (cond.event) [last, now] = [closed - 1, closed].map((at) => bars[at].close - mean(at));
  else if (cond.source) {
    // A study is judged on closed bars, so its moves start one bar further back than those of the
    // bid. Otherwise a move within one bar would compare the last closed mean with itself.
    [last, now, forming] = [closed - 1, closed, closed + 1].map(mean);
    past = earlier.map((at) => mean(at - 1));
  }

  const inside = (value: number) => value >= lower && value <= level;
  // Reaching the level counts as crossing it, leaving it doesn't: with a level of 100, 99 to 100
  // is a cross, and 100 to 101 is none.
  const holdsAfter = (before: number) => {
    const [up, down] = [before < level && now >= level, before > level && now <= level];
    return {
      ...{ cross: up || down, cross_up: up, cross_down: down, gt: now > level, lt: now < level },
      ...{ inside: inside(now), outside: !inside(now), exit: inside(before) && !inside(now) },
      enter: (before < lower || before > level) && inside(now),
      move_up: past.some((value) => Math.round(now - value) >= level),
      move_down: past.some((value) => Math.round(value - now) >= level),
      event: cond.event === "price_up" ? before <= 0 && now > 0 : before >= 0 && now < 0,
    }[cond.op];
  };
  // True on the first bar to close after the alert was set, if the value then forming stood off
  // the level.
  const isFirst = start?.above && start.bar === bars[closed - 1].time;
  // On that first bar the value at the time of setting counts as the one before. Say the level is
  // 100, the forming value was 103, the bar before had closed at 98 and this one closes at 99:
  // that is a cross down, though 98 to 99 is none. A plain cross is judged by this alone, the
  // other conditions also by the usual pair of bars.
  const holds =
    (isFirst && holdsAfter(level + start.above!)) || (!(isFirst && cond.op === "cross") && holdsAfter(last));
  // The bar that a firing belongs to. A price against a fixed level has none, and its repeats
  // depend on the bid instead.
  const bar = cond.source || cond.line ? bars[closed].time : moves ? bars[closed + 1].time : undefined;
  return { holds, bar, above: forming === undefined ? undefined : forming - level };
}

const kindOf = (alert: PriceAlert) => `${alert.line ? "line" : alert.source ? "study" : "price"} ${alert.op}`;

test("a thousand alerts of every kind fire exactly when a second reading of the prices says so", async () => {
  fakeStorage();
  // Only the date is faked. Real timers keep running for the core and its connections.
  vi.useFakeTimers({ toFake: ["Date"], now: START });
  const core = await startCore();
  onTestFinished(async () => {
    vi.useRealTimers();
    await core.stop();
  });
  const terminal = await core.terminal({ clock: () => Date.now() });
  zuv.tool.mockImplementation((name, args) => core.call(name, args).then((data) => ({ ok: true, data }), failed));

  // A fixed seed makes each run draw the same alerts. One more draw anywhere changes all that
  // follow.
  let seed = 23;
  const below = (n: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % n;
  };
  const pick = <T>(list: readonly T[]) => list[below(list.length)];
  const lookAround = () => Object.fromEntries(SYMBOLS.map((symbol) => [symbol, look(terminal, symbol)]));
  const first = lookAround();
  const lines = new Map<number, Line>();

  // Draws one condition close to the first prices. For a line it also saves the drawing through
  // the core and keeps its ends in `lines` for `judge`.
  async function condition(symbol: string, tf: string, ops: readonly AlertCondition["op"][]): Promise<AlertCondition> {
    const { bid, bars, point, digits } = first[symbol];
    const price = (points: number) => Number((points * point).toFixed(digits + 1));
    // A two-thousandth of the bid, so that the market gets to many levels within the run: a bid of
    // 108,000 points gives 54 to either side.
    const reach = Math.round(bid / 2000);
    const near = () => bid - reach + below(2 * reach);
    const op = pick(ops);
    const kind = op === "event" ? "study" : pick(["price", "study", "line"]);
    // A line that doesn't suit the timeframe or the condition falls through and becomes a plain
    // price.
    if (kind === "line" && tf !== "T100" && op !== "event" && LINE_ALERT_OPS.includes(op)) {
      // Both ends lie on closed bars, 37 apart. The odd fraction keeps the line off whole points
      // at each bar, so no close lies exactly on it.
      const [from, to] = [-41, -4].map((back) => ({ time: bars[tf].at(back)!.time, close: near() + 0.318 }));
      const points = [from, to].map(({ time, close }) => ({ t: time, p: close * point }));
      const saved = await core.call("save_chart_drawing", { symbol, kind: pick(["trend", "ray", "extended"]), points });
      const drawing = saved.id ?? saved.drawing.id;
      lines.set(drawing, { from, to });
      return { op, price: 0, line: { drawing, name: "Line" } };
    }
    const source = kind === "study" ? { type: "sma", inputs: { n: pick([3, 7]) }, plot: "ma", name: "MA" } : undefined;
    if (source && op === "event") {
      return { op, price: 0, event: pick(["price_up", "price_down"]), source: { ...source, inputs: { n: 23 } } };
    }
    if (op.startsWith("move")) return { op, source, price: price(1 + below(reach)), bars: pick([1, 3, 20, 500]) };
    // The bid meets its levels exactly; a mean is a fraction, so its levels lie between two points.
    const level = near() + (source ? 0.5 : 0);
    return { op, source, price: price(level), price2: price(level - 1 - below(reach)) };
  }

  const alerts: PriceAlert[] = [];
  while (alerts.length < 1000) {
    const [symbol, tf] = [pick(SYMBOLS), pick(TIMEFRAMES)];
    const cond = await condition(symbol, tf, [...ALERT_OPS, "event"]);
    // About one in four needs a second condition too, one in eight expires during the run, and one
    // in twenty is paused and must never fire.
    alerts.push({
      ...newAlertRecord({
        id: `a${alerts.length}`,
        symbol,
        tf,
        digits: first[symbol].digits,
        cond,
        account: undefined,
        now: START,
      }),
      and: below(4) === 0 ? [await condition(symbol, tf, STATE_ALERT_OPS)] : undefined,
      trigger: pick(["once", "every"] as const),
      expires: below(8) === 0 ? START + below(PASSES) * STEP_MS : null,
      state: below(20) === 0 ? "paused" : "active",
      notify: QUIET,
    });
  }
  priceAlerts.set(alerts);

  const setOn = new Map<string, Start>();
  const firings = alerts.map((): { at: number; bar?: number; bid: number; moved?: boolean }[] => []);
  let watcher = new AlertWatcher(undefined);
  let last: Record<string, Look> | undefined;
  for (let pass = 0; pass < PASSES; pass++) {
    // The new watcher knows no earlier bid, so the second reading forgets its own too. What has
    // fired and what was set stays.
    if (pass === RESTART) [watcher, last] = [new AlertWatcher(undefined), undefined];
    const now = Date.now() + (pass === RESTART ? 600_000 : STEP_MS);
    vi.setSystemTime(now);
    const seen = lookAround();
    const expected = alerts.map((alert, i) => {
      const { id, symbol, tf, and = [], expires } = alert;
      const before = firings[i].at(-1);
      const { bid } = seen[symbol];
      if (before && bid !== before.bid) before.moved = true;
      // A price alert doesn't repeat while the bid stands where it was at the firing. One other
      // bid in between is enough, even if it comes back.
      const stands = before && before.bar === undefined && !before.moved;
      // With steps of 20 s, the two passes after a firing are too early, and the third, at exactly
      // 60 s, may fire again.
      const done = before && (alert.trigger === "once" || stands || now - before.at < 60_000);
      if (alert.state === "active" && !done && now < (expires ?? Infinity)) {
        const [main, ...extras] = [alert, ...and].map((one) =>
          judge(one, tf, seen[symbol], last?.[symbol].bid, lines, one === alert ? setOn.get(id) : undefined),
        );
        // What is judged on bars fires at most once on each, however many passes the bar lasts.
        const sameBar = main.bar !== undefined && main.bar === before?.bar;
        // What happened on the bar that was the last closed one when the alerts were set doesn't count.
        if (pass === 0 && /^(cross|enter|exit|event)/.test(alert.op)) setOn.set(id, main);
        const over = main.bar !== undefined && main.bar === setOn.get(id)?.bar;
        if (main.holds && !sameBar && !over && extras.every(({ holds }) => holds))
          firings[i].push({ at: now, bar: main.bar, bid });
      }
      return `${id} ${kindOf(alert)} ${tf}: ${firings[i].length}`;
    });
    await watcher.pass();
    const got = priceAlerts.get().map((alert) => `${alert.id} ${kindOf(alert)} ${alert.tf}: ${alert.count}`);
    expect(got, `pass ${pass}`).toEqual(expected);
    // Only now, as the pass above had to be judged against the bid before it.
    last = seen;
  }

  const fired = alerts.filter((_, i) => firings[i].length > 0);
  // Each kind must have fired at least once, or agreement on it would prove nothing. An event goes
  // only with a study.
  expect(new Set(fired.map(kindOf)).size).toBe(11 + 12 + 5);
  expect(new Set(fired.filter(({ bars }) => bars === 500).map(({ tf }) => tf))).toEqual(new Set(TIMEFRAMES));
  expect(alertLog.get()).toHaveLength(200);
}, 180_000);
