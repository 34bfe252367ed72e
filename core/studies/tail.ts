import { Bars, type Series, withScratch } from "./bars.ts";
import { StudyCache } from "./cache.ts";
import { N } from "./inputs.ts";
import type { Candle, StudyInputs, StudyResult, StudySpec } from "./records.ts";
import { type ReplayContext, type ReplaySlot, withReplay } from "./replay.ts";
import type { Figures, Study } from "./study.ts";

/*
 * A live chart asks for every study again on every tick, over up to 50,000 candles of which only the last has changed.
 * These are the three ways of answering: in full, by renewing the forming bar alone, or from the closed bars.
 */

type Calc = StudySpec["calc"];

/** The main process, the window and its workers all have it. */
declare function structuredClone<Value>(value: Value): Value;

/** A first pass whose forming bar can be renewed. */
interface KeptResult {
  full: StudyResult;
  /** The last closed candle, as the list has it for which `full` was renewed: that tells the list from a like one. */
  of: Candle;
  slots: ReplaySlot[];
  /** How many of its events and marks stand on closed bars. */
  events: number;
  marks: number;
}

// Room for sixteen charts, with thirty extendable studies and all twelve on closed bars each. With less room nothing
// would be kept at all: every tick asks for all of them in turn, and each would be dropped just before its next turn.
const KEPT_MAX = 512;
const CACHE_MAX = 192;

/** Null marks a pass that cannot be replayed. */
const kept = new StudyCache<KeptResult | null>(KEPT_MAX);
const closed = new StudyCache<StudyResult>(CACHE_MAX);

/** Computes a study over all candles. */
export function inFull(study: Study): Calc {
  return (candles, inputs, env = {}) =>
    withScratch(() => resultOf(study.compute(new Bars(candles), inputs, env), candles.length));
}

/** Computes a study over all candles once a bar, and over the newest few on every further tick of that bar. */
export function tailable(study: Study): Calc {
  const full = inFull(study);
  return (candles, inputs, env = {}) => {
    const n = candles.length;
    const { len, back } = tailLength(study, inputs);
    if (n < len + 9) return full(candles, inputs, env);

    const name = `${study.id} ${JSON.stringify(inputs)} `;
    const key = name + stamp(candles, n);
    const known = kept.get(key);
    if (known === null) return full(candles, inputs, env);

    const context: ReplayContext = { tick: true, slots: [], k: 0, len, keep: len - 1, back, bad: false };
    if (known) {
      // An alert reads the same bars at another price. What the chart holds must not change with that.
      if (known.of !== candles[n - 2]) {
        known.full = structuredClone(known.full);
        known.of = candles[n - 2];
      }
      const replay = { ...context, slots: known.slots };
      const renewed = withScratch(() => {
        try {
          const part = withReplay(replay, () => study.compute(new Bars(candles.slice(n - len)), inputs, env));
          return replay.k === known.slots.length && renew(known, part, n, len);
        } catch {
          // Whatever went wrong here, the full pass below computes the study anew or throws its error.
          return false;
        }
      });
      if (renewed) return { ...known.full };
    }

    const record = { ...context, tick: false, len: n };
    const result = known ? full(candles, inputs, env) : withReplay(record, () => full(candles, inputs, env));
    const complete = Object.values(result.plots).every((plot) => plot.length === n);
    const value = known || record.bad || !complete ? null : keptOf(result, candles, record.slots);
    kept.set(key, value, name + barName(candles[n - 1]), name + barName(candles[n - 2]));
    return result;
  };
}

function keptOf(full: StudyResult, candles: readonly Candle[], slots: ReplaySlot[]): KeptResult {
  const forming = candles.length - 1;
  const [events, marks] = [full.events, full.draw?.marks].map((list) => before(forming, list));
  return { full, of: candles[forming - 1], slots, events, marks };
}

/** Computes a study over the closed bars, once a bar; the forming bar repeats the values of the one before it. */
export function onClosed(study: Study): Calc {
  return (candles, inputs, env = {}) => {
    const n = candles.length;
    const compute = () =>
      withScratch(() => resultOf(study.compute(new Bars(candles.slice(0, -1)), inputs, env), n, "repeat"));
    if (n < 2) return compute();

    const last = candles[n - 2];
    const name = `${study.id} ${JSON.stringify(inputs)} ${env.serverOffsetHours ?? ""} `;
    const figures = `${last.high} ${last.low} ${last.close} ${last.tick_volume}`;
    const key = `${name}${n} ${barName(candles[0])} ${barName(last)} ${figures}`;
    let result = closed.get(key);
    if (!result) {
      result = compute();
      closed.set(key, result, name + barName(last), n > 2 ? name + barName(candles[n - 3]) : "");
    }
    return result;
  };
}

/** The window in which a study's last bar comes out right: its periods three times over, and some. */
export function tailLength(study: Study, inputs: StudyInputs): { len: number; back: number } {
  let periods = 0;
  for (const input of study.inputs) if (input.type === "int") periods += N(inputs, input.key);
  return { len: 3 * periods + 60, back: periods + 20 };
}

const barName = (candle: Candle): string => `${candle.time} ${candle.open}`;

/** Tells one set of closed bars from another by the newest 48 and by every 16th before them. */
function stamp(candles: readonly Candle[], n: number): string {
  const forming = n - 1;
  const recent = Math.max(0, forming - 48);
  let sum = sumOfOld(candles, recent);
  for (let i = recent; i < forming; i++) sum += weighed(candles[i], i);
  return `${n} ${candles[0].time} ${candles[forming - 1].time} ${barName(candles[forming])} ${sum}`;
}

const weighed = ({ open, high, low, close, tick_volume }: Candle, i: number): number =>
  close * ((i % 8) + 1) + high * 3 + low * 7 + open * 11 + tick_volume;

/** The old candles last looked at: all studies of a chart ask for the same ones, tick after tick. */
let old: { candles: Candle[]; sum: number } = { candles: [], sum: 0 };

function sumOfOld(candles: readonly Candle[], end: number): number {
  const count = Math.ceil(end / 16);
  let same = old.candles.length === count;
  for (let k = 0; same && k < count; k++) same = old.candles[k] === candles[k * 16];
  if (!same) {
    old = { candles: [], sum: 0 };
    for (let i = 0; i < end; i += 16) {
      old.candles.push(candles[i]);
      old.sum += weighed(candles[i], i);
    }
  }
  return old.sum;
}

/** Writes the last bar of a replay into the kept lists; refuses, and changes nothing, when the two do not fit. */
function renew({ full, events, marks }: KeptResult, part: Figures, n: number, len: number): boolean {
  const tones = Object.entries(full.draw?.lineTones ?? {});
  const fits =
    Object.keys(full.plots).every((key) => part.plots[key]?.length === len) &&
    tones.every(([key]) => part.draw?.lineTones?.[key]?.length === len) &&
    (!full.tone || part.tone?.length === len) &&
    (!full.draw?.bg || part.draw?.bg?.length === len);
  if (!fits) return false;

  for (const [key, plot] of Object.entries(full.plots)) {
    const value = part.plots[key][len - 1];
    plot[n - 1] = Number.isNaN(value) ? null : value;
  }
  for (const [key, list] of tones) list[n - 1] = part.draw!.lineTones![key][len - 1];
  if (full.tone) full.tone[n - 1] = part.tone![len - 1];
  if (full.draw?.bg) full.draw.bg[n - 1] = part.draw!.bg![len - 1];
  renewLast(full.events, events, part.events, n, len);
  renewLast(full.draw?.marks, marks, part.draw?.marks, n, len);
  return true;
}

function renewLast<T extends { i: number }>(
  list: T[] | undefined,
  keep: number,
  part: T[] | undefined,
  n: number,
  len: number,
): void {
  if (!list) return;
  list.length = keep;
  for (const item of part ?? []) if (item.i === len - 1) list.push({ ...item, i: n - 1 });
}

/** How many items of a list in bar order stand before a bar. */
function before(bar: number, list: { i: number }[] = []): number {
  let count = list.length;
  while (count > 0 && list[count - 1].i >= bar) count--;
  return count;
}

function resultOf(figures: Figures, n: number, ending?: "repeat"): StudyResult {
  const plots: StudyResult["plots"] = {};
  for (const [key, values] of Object.entries(figures.plots)) plots[key] = listOf(values, ending ? n : values.length);
  const { events, draw } = figures;
  const tone = figures.tone && listOf(figures.tone, figures.tone.length);
  return { plots, ...(tone && { tone }), ...(events && { events }), ...(draw && { draw }) };
}

/** The values as a list of `length`, the last one repeated where they are fewer. */
function listOf(values: Int8Array, length: number): number[];
function listOf(values: Series, length: number): (number | null)[];
function listOf(values: Series | Int8Array, length: number): (number | null)[] {
  const list = new Array<number | null>(length);
  let last: number | null = null;
  for (let i = 0; i < length; i++) {
    if (i < values.length) last = Number.isNaN(values[i]) ? null : values[i];
    list[i] = last;
  }
  return list;
}
