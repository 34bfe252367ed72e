/*
 * Measures how fast the studies are and whether their memory stays level. Each of the four checks
 * gives a figure to read and a verdict, and the list at the end puts them next to their
 * descriptions. Three work on 50,000 candles and judge by ratios or by two times taken side by
 * side, so that the speed of the machine matters less; the fourth compares memory readings while
 * bars close.
 */
import * as indicatorts from "indicatorts";
import { megabytesInUse } from "../../test/collect-garbage.ts";
import { STUDIES } from "./catalogue.ts";
import { cleanInputs } from "./inputs.ts";
import type { Candle, StudyInputs } from "./records.ts";
import type { Study } from "./study.ts";
import { inFull, tailable } from "./tail.ts";
import { realistic } from "./testing.ts";

const CANDLES = 50_000;

/**
 * Gives a new list and a new last candle, so the candles passed in stay as they were. Only the
 * close changes; high and low stay, even if the close lies beyond them.
 */
const withClose = (candles: Candle[], close: number) => candles.with(-1, { ...candles[candles.length - 1], close });

function timed(work: () => unknown): number {
  const started = performance.now();
  work();
  return performance.now() - started;
}

/**
 * Sorts the list that it is given, so callers lose the order of their times. For an even count it
 * takes the upper of the two in the middle: of 60 times, the 31st smallest.
 */
function median(times: number[]): number {
  return times.sort((a, b) => a - b)[times.length >> 1];
}

/** Milliseconds of each call, taken in turns, so that a busy machine slows all of them alike. */
function sideBySide(works: (() => unknown)[], rounds: number): number[] {
  const times: number[][] = works.map(() => []);
  // The three rounds below zero warm up the code and are not recorded: 15 rounds mean 18 calls and
  // 15 times.
  for (let round = -3; round < rounds; round++) {
    works.forEach((work, i) => {
      const time = timed(work);
      if (round >= 0) times[i].push(time);
    });
  }
  return times.map(median);
}

const study = (id: string): Study => STUDIES.find((one) => one.id === id)!;
/**
 * Prepares the calculation and its inputs beforehand, so that timing the returned function covers
 * the pass alone.
 */
const fullPass = (id: string, candles: Candle[], inputs: StudyInputs = {}) => {
  const calc = inFull(study(id));
  const clean = cleanInputs(study(id), inputs);
  return () => calc(candles, clean);
};

/** Whether two values agree to 1e-9 of their size. */
function same(a: number | null, b: number | null): boolean {
  // A missing value matches only another missing one, never a zero.
  if (a === null || b === null) return a === b;
  // The 1 keeps the tolerance from shrinking to nothing near zero: values below 1 may differ by
  // 1e-9 outright, while around 50,000 they may differ by 0.00005.
  return Math.abs(a - b) <= 1e-9 * Math.max(1, Math.abs(a), Math.abs(b));
}

function ticks(): { figure: string; ok: boolean } {
  const candles = realistic(CANDLES);
  // Sixty closes in even steps, from 0.3% below the last close to 0.29% above it.
  const quotes = Array.from({ length: 60 }, (_, i) => candles[CANDLES - 1].close * (1 + (i - 30) / 10_000));
  const shares: { id: string; share: number }[] = [];
  const wrong: string[] = [];
  for (const one of STUDIES.filter(({ updates }) => updates === "tail")) {
    const full = inFull(one);
    const live = tailable(one);
    const inputs = cleanInputs(one);
    const first = median(quotes.slice(0, 9).map((close) => timed(() => full(withClose(candles, close), inputs))));
    // This first call is not timed: it goes over all the candles, and the ticks after it are what
    // is measured.
    live(candles, inputs);
    // Each tick comes with a list of its own, as on a chart.
    const next = median(
      quotes.map((close) => {
        // The copy is made before the clock starts, so that copying 50,000 candles doesn't count
        // as part of the tick.
        const now = withClose(candles, close);
        return timed(() => live(now, inputs));
      }),
    );
    shares.push({ id: one.id, share: next / first });
    // The last tick was at quotes[59], so going back to an earlier quote shows whether anything of
    // the ticks between has stuck in the live values.
    const last = withClose(candles, quotes[7]);
    const [whole, tick] = [full(last, inputs), live(last, inputs)];
    const equal = Object.entries(whole.plots).every(([key, list]) =>
      list.every((value, bar) => same(value, tick.plots[key][bar])),
    );
    if (!equal) wrong.push(one.id);
  }
  // The worst study decides, not the average. A share of 0.04 reads as 1/25 and passes, as the
  // limit is 0.05.
  const slowest = shares.reduce((a, b) => (b.share > a.share ? b : a));
  const differ = wrong.length > 0 ? `, other values in ${wrong.join(", ")}` : "";
  return {
    figure: `${shares.length} studies, at most 1/${Math.floor(1 / slowest.share)} (${slowest.id})${differ}`,
    ok: slowest.share <= 1 / 20 && wrong.length === 0,
  };
}

function againstPackage(): { figure: string; ok: boolean } {
  const candles = realistic(CANDLES);
  const column = (key: "high" | "low" | "close") => candles.map((candle) => candle[key]);
  // The keys are also the ids by which fullPass finds our studies. Ours run on their default
  // inputs, so the periods written here must agree with those defaults, or the two sides would do
  // different work.
  const theirs: Record<string, () => unknown> = {
    sma: () => indicatorts.sma(column("close"), { period: 20 }),
    ema: () => indicatorts.ema(column("close"), { period: 20 }),
    rsi: () => indicatorts.rsi(column("close"), { period: 14 }),
    macd: () => indicatorts.macd(column("close"), { fast: 12, slow: 26, signal: 9 }),
    bb: () => indicatorts.bb(column("close"), { period: 20 }),
    atr: () => indicatorts.atr(column("high"), column("low"), column("close"), { period: 14 }),
    stoch: () => indicatorts.stoch(column("high"), column("low"), column("close"), { kPeriod: 5, dPeriod: 3 }),
  };
  const rows = Object.entries(theirs).map(([id, their]) => {
    const [ours, other] = sideBySide([fullPass(id, candles), their], 15);
    return { text: `${id} ${ours.toFixed(1)}/${other.toFixed(1)}`, ok: ours <= other };
  });
  return { figure: `${rows.map((row) => row.text).join(", ")} ms`, ok: rows.every((row) => row.ok) };
}

/**
 * Shows whether the cost of a study grows with its period. Adding up each window anew would take
 * about fifty times the work at 500 as at 10; the limit is twice the time.
 */
function periods(): { figure: string; ok: boolean } {
  const candles = realistic(CANDLES);
  const rows = ["sma", "ema", "rsi", "bb", "atr", "stoch"].map((id) => {
    // The period of stoch goes by another key than that of the others.
    const key = id === "stoch" ? "k" : "n";
    const [short, long] = sideBySide(
      [10, 500].map((n) => fullPass(id, candles, { [key]: n })),
      15,
    );
    return { id, times: long / short };
  });
  const slowest = rows.reduce((a, b) => (b.times > a.times ? b : a));
  return { figure: `at most ${slowest.times.toFixed(2)} times (${slowest.id})`, ok: slowest.times <= 2 };
}

/** Sixteen charts of their own symbols, each with thirty studies, while a thousand bars close. */
function memory(): { figure: string; ok: boolean } {
  const live = STUDIES.filter(({ updates }) => updates === "tail").slice(0, 30);
  // One calculation for each study serves all sixteen charts in turn, so whatever it keeps between
  // calls has to cope with changing symbols.
  const calcs = live.map((one) => ({ calc: tailable(one), inputs: cleanInputs(one) }));
  // 1,400 candles are just enough for a window of 400 to move on 1,000 times.
  const charts = Array.from({ length: 16 }, (_, i) => realistic(1400, 1, i + 1));
  const held: number[] = [];
  for (let bar = 1; bar <= 1000; bar++) {
    for (const chart of charts) {
      // Every step drops the oldest candle and adds one at the end, in a new list.
      const candles = chart.slice(bar, 400 + bar);
      for (const { calc, inputs } of calcs) calc(candles, inputs);
    }
    if (bar % 250 !== 0) continue;
    held.push(megabytesInUse());
  }
  // Counts from the reading after 250 bars, so what is set up at the start is left out; only
  // growth over the next 750 bars counts.
  const grown = held[3] - held[0];
  return { figure: `${held.map((mb) => mb.toFixed(0)).join(", ")} MB after 250, 500, 750, 1,000 bars`, ok: grown < 50 };
}

/**
 * The bound is only text for the reader. The limits that decide stand in the functions, so a
 * change to one has to be made in both places.
 */
export const benches: { what: string; bound: string; run(): { figure: string; ok: boolean } }[] = [
  {
    what: "A tick of the forming bar, as a share of a first pass over 50,000 candles",
    bound: "1/20 for every study, the same values to 1e-9",
    run: ticks,
  },
  {
    what: "First pass over 50,000 candles, ours with events / indicatorts without",
    bound: "no study slower",
    run: againstPackage,
  },
  { what: "Period 500 against period 10", bound: "2 times", run: periods },
  { what: "Memory of 16 charts with 30 studies while 1,000 bars close", bound: "level (50 MB)", run: memory },
];
