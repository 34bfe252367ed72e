/*
 * Builds price bars, oldest first, from an instrument's simulated prices. The timeframe picks the
 * way: bars of minutes up to a day are laid out over the open days and then filled, weeks and
 * months are merged from day bars, and second and tick bars are gathered backwards from now until
 * there are enough or the tick budget is spent. Prices are read in the clock's own ticks of a
 * tenth of a second, while days and bar times follow the broker's clock, so the shift is added or
 * taken off wherever the two meet.
 */
import type { BrokerCandle } from "../../core/bridge/records.ts";
import type { Instrument } from "./instrument.ts";
import { type Bar, DAY_TICKS, FIRST_DAY, PricePath } from "./path.ts";
import { type BrokerClock, weekday } from "./time.ts";

const MAX_BARS = 200_000;
const MAX_TICKS = 100_000;

const MINUTES: Record<string, number> = {
  M1: 1,
  M2: 2,
  M3: 3,
  M4: 4,
  M5: 5,
  M6: 6,
  M10: 10,
  M12: 12,
  M15: 15,
  M20: 20,
  M30: 30,
  H1: 60,
  H2: 120,
  H3: 180,
  H4: 240,
  H6: 360,
  H8: 480,
  H12: 720,
  D1: 1440,
};

/** Null for a timeframe that the terminal doesn't have. */
export function candles(
  instrument: Instrument,
  clock: BrokerClock,
  timeframe: string,
  count: number,
  start = 0,
): BrokerCandle[] | null {
  // Start and count share one limit: from start 199,990, a count of 100 is cut to 10.
  const wanted = Math.max(0, Math.min(count, MAX_BARS - start));
  const own = /^([ST])(\d+)$/.exec(timeframe);
  const size = own ? Number(own[2]) : 0;
  if (own?.[1] === "S") return size >= 1 && size <= 59 ? secondBars(instrument, clock, size, wanted) : null;
  if (own?.[1] === "T") return size >= 1 && size <= 10_000 ? tickBars(instrument, clock, size, wanted) : null;
  if (timeframe === "W1" || timeframe === "MN1") return longBars(instrument, clock, timeframe, wanted, start);
  const minutes = MINUTES[timeframe];
  return minutes ? dayBars(instrument, clock, minutes * 600, wanted, start) : null;
}

function record(instrument: Instrument, tick: number, bar: Bar): BrokerCandle {
  return {
    time: Math.floor(tick / 10),
    open: instrument.round(bar.open),
    high: instrument.round(bar.high),
    low: instrument.round(bar.low),
    close: instrument.round(bar.close),
    tick_volume: Math.max(1, bar.ticks),
    spread: bar.spread ?? instrument.facts.spread,
  };
}

/** Bars that divide a day, found by walking back over the open days. Times here are those of the broker's clock. */
function dayBars(
  instrument: Instrument,
  clock: BrokerClock,
  span: number,
  count: number,
  start: number,
): BrokerCandle[] {
  const now = clock.tick() + clock.shift;
  const perDay = DAY_TICKS / span;
  const parts: [from: number, to: number][] = [];
  let skip = start;
  let need = count;
  for (let day = Math.floor(now / DAY_TICKS); need > 0 && day >= FIRST_DAY; day--) {
    if (!clock.isOpen(day, instrument.spec.alwaysOpen)) continue;
    const dayStart = day * DAY_TICKS;
    // A past day has all its bars, today only those begun. For H1 at 10:20, 372,000 ticks over
    // 36,000 give 10 whole bars, plus the forming one.
    const bars = Math.min(perDay, Math.floor((now - dayStart) / span) + 1);
    const last = bars - skip;
    // What today can't skip is carried to the day before: start 15 with 11 bars today leaves 4, so
    // an H1 day before it ends at bar 20.
    skip = Math.max(0, skip - bars);
    if (last <= 0) continue;
    const first = Math.max(0, last - need);
    need -= last - first;
    parts.push([dayStart + first * span, dayStart + last * span]);
  }
  const out: BrokerCandle[] = [];
  for (const [from, to] of parts.reverse()) fill(instrument, clock, span, from, to, out);
  return out;
}

function fill(
  instrument: Instrument,
  clock: BrokerClock,
  span: number,
  from: number,
  to: number,
  out: BrokerCandle[],
): void {
  const now = clock.tick();
  // whole bars of the market come quickly; the forming one and those that a test has touched are looked up one by one
  const quick = Math.floor((Math.min(now, instrument.heldFrom, to - clock.shift) + clock.shift - from) / span);
  // The count is negative when a test touched prices before this stretch; every bar then goes
  // through the slow loop below.
  const end = from + Math.max(0, quick) * span;
  let bar: Bar | undefined;
  const unit = PricePath.unit(span, Math.abs(clock.shift));
  // Must be a whole number, and each piece must bring one call even if no price changed, because
  // bars are closed by counting pieces.
  const pieces = span / unit;
  let seen = 0;
  if (end > from)
    instrument.each(from - clock.shift, end - clock.shift, unit, (tick, open, high, low, close, ticks) => {
      if (!bar) bar = { open, high, low, close, ticks };
      else {
        if (high > bar.high) bar.high = high;
        if (low < bar.low) bar.low = low;
        bar.close = close;
        bar.ticks += ticks;
      }
      if (++seen % pieces === 0) {
        // The tick is the start of the bar's last piece, so adding a unit and taking off the span
        // gives the bar's own start.
        out.push(record(instrument, tick + unit + clock.shift - span, bar));
        bar = undefined;
      }
    });
  for (let at = end; at < to; at += span) {
    // The end is exclusive; one past now lets the forming bar include the current tick.
    const stop = Math.min(at + span - clock.shift, now + 1);
    out.push(record(instrument, at, instrument.range(at - clock.shift, stop)));
  }
}

/** Weeks begin on Sunday, months on their first day; both are made of the open days in them. */
function longBars(
  instrument: Instrument,
  clock: BrokerClock,
  timeframe: "W1" | "MN1",
  count: number,
  start: number,
): BrokerCandle[] {
  // One period more than needed is read, since the oldest may be cut off at its beginning. Start
  // is applied after merging because it counts weeks or months, not days.
  const days = dayBars(instrument, clock, DAY_TICKS, (count + start + 1) * (timeframe === "W1" ? 7 : 31), 0);
  const out: BrokerCandle[] = [];
  for (const day of days) {
    const number = day.time / 86_400;
    const date = new Date(day.time * 1000);
    // A Wednesday (3) goes back three days to Sunday; the 15th goes back 14 days to the 1st. The
    // bar bears that date even if the market was closed then.
    const opening = timeframe === "W1" ? number - weekday(number) : number - date.getUTCDate() + 1;
    const bar = out.at(-1);
    if (bar?.time === opening * 86_400) {
      bar.high = Math.max(bar.high, day.high);
      bar.low = Math.min(bar.low, day.low);
      bar.close = day.close;
      bar.tick_volume += day.tick_volume;
    } else out.push({ ...day, time: opening * 86_400 });
  }
  const end = out.length - start;
  return out.slice(Math.max(0, end - count), Math.max(0, end));
}

function secondBars(instrument: Instrument, clock: BrokerClock, size: number, count: number): BrokerCandle[] {
  const span = size * 10;
  const now = clock.tick() + clock.shift;
  const out: BrokerCandle[] = [];
  let ticks = 0;
  for (let at = Math.floor(now / span) * span; out.length < count && ticks < MAX_TICKS; at -= span) {
    if (!clock.isOpen(Math.floor(at / DAY_TICKS), instrument.spec.alwaysOpen)) {
      // Jumps to the beginning of the closed day; the loop's own step then leads into the day
      // before.
      at = Math.floor((Math.floor(at / DAY_TICKS) * DAY_TICKS) / span) * span;
      continue;
    }
    const bar = instrument.range(at - clock.shift, Math.min(at + span, now + 1) - clock.shift);
    // Seconds without a price change give no bar, so neighbouring bars can lie further apart than
    // their size.
    if (bar.ticks === 0) continue;
    ticks += bar.ticks;
    out.push(record(instrument, at, bar));
  }
  return out.reverse();
}

/** Bars of so many price changes, counted from the start of each day so that they don't shift between two reads. */
function tickBars(instrument: Instrument, clock: BrokerClock, size: number, count: number): BrokerCandle[] {
  const now = clock.tick();
  let out: BrokerCandle[] = [];
  let ticks = 0;
  for (let day = Math.floor((now + clock.shift) / DAY_TICKS); out.length < count && ticks < MAX_TICKS; day--) {
    if (!clock.isOpen(day, instrument.spec.alwaysOpen)) continue;
    const start = day * DAY_TICKS - clock.shift;
    const end = Math.min(now + 1, start + DAY_TICKS);
    const total = instrument.range(start, end).ticks;
    // The first group still wanted: 1,050 changes in bars of 100 make 11 groups, and with 3 bars
    // missing the reading begins at group 8. The last bound keeps a very busy day within the tick
    // budget.
    const first = Math.max(0, Math.ceil(total / size) - (count - out.length), Math.ceil((total - MAX_TICKS) / size));
    let from = start;
    // Halving steps close in on the latest tick with no more than the unwanted changes before it,
    // so that only the rest is read tick by tick.
    for (let reach = end - start; first > 0 && reach >= 1; reach = reach === 1 ? 0 : Math.ceil(reach / 2))
      if (from + reach < end && instrument.range(start, from + reach).ticks <= first * size) from += reach;
    let counted = from > start ? instrument.range(start, from).ticks : 0;
    const bars: BrokerCandle[] = [];
    let group = -1;
    instrument.each(from, end, 1, (tick, open, high, low, close, changes) => {
      if (changes === 0) return;
      // Taken before adding: at size 100, a count of 99 still belongs to group 0 and 100 opens
      // group 1.
      const at = Math.floor(counted / size);
      counted += changes;
      if (at < first) return;
      if (at !== group) {
        group = at;
        bars.push(record(instrument, tick + clock.shift, { open, high, low, close, ticks: changes }));
        return;
      }
      const bar = bars[bars.length - 1];
      bar.high = Math.max(bar.high, instrument.round(high));
      bar.low = Math.min(bar.low, instrument.round(low));
      bar.close = instrument.round(close);
      bar.tick_volume += changes;
    });
    ticks += total;
    out = [...bars, ...out];
  }
  const newest = out.at(-1);
  // A price set by a test may not show among the counted changes, so the newest bar takes the
  // current bid and is stretched to contain it.
  if (newest && now >= instrument.heldFrom) {
    newest.close = instrument.bid(now);
    newest.high = Math.max(newest.high, newest.close);
    newest.low = Math.min(newest.low, newest.close);
  }
  // With a count of 0 the loop above never ran, so this slice, which would keep everything, finds
  // an empty list.
  return out.slice(-count);
}
