/*
 * Tests how studies are computed for a chart, on its own timeframe and on a higher one, and how
 * the higher candles are loaded. The window API is mocked, so a test decides what the candle
 * request answers, and the loading tests run on fake timers. They also use different symbols, so
 * that candles held for one can't answer for another.
 */
import { afterEach, expect, test, vi } from "vitest";
import { candlesOf, realistic } from "../../core/studies/testing.ts";
import { windowApi } from "../base/api.ts";
import { resampleCandles } from "../base/chart/resample.ts";
import { parseTimeframe } from "../base/chart/timeframes.ts";
import { computeChartStudy, computeStudy, computeStudyOnTimeframe } from "./compute.ts";
import { findStudy, offeredStudies } from "./definitions.ts";
import { loadHigherTfCandles } from "./higher-candles.ts";
import { newStudyInstance, type StudyChanges, settlingBars } from "./instance.ts";

// Vitest hoists this above the imports, so the modules under test receive the mocked API as well.
vi.mock("../base/api.ts", () => ({ windowApi: { tool: vi.fn() } }));
afterEach(() => void vi.useRealTimers().clearAllMocks());

/**
 * The type must exist, as the `!` assumes. Changes replace whole fields: giving `inputs` drops all
 * the default inputs, not just those named.
 */
const placed = (type: string, changes: StudyChanges = {}) => ({ ...newStudyInstance(findStudy(type)!), ...changes });
/**
 * Built from the numbers 1, 2, 3 and so on, so an expected value tells which candle it came from.
 */
const counting = (count: number, minutes: number) =>
  candlesOf(
    Array.from({ length: count }, (_, i) => i + 1),
    minutes,
  );

test("every offered study has words for all that the user sees of it", () => {
  const wordless = offeredStudies().flatMap(({ id, about, inputs, plots, events }) => {
    const choices = inputs.flatMap((input) => input.choices ?? []).map(({ value, label }) => ({ key: value, label }));
    const all = [{ key: "", label: about }, ...inputs, ...plots, ...events, ...choices];
    // A label equal to its key counts as missing words. The description is paired with an empty
    // key, so it fails when it is empty.
    return all.filter(({ key, label }) => key === label).map(({ key }) => `${id} ${key}`);
  });
  expect(wordless).toEqual([]);
  expect(offeredStudies().filter(({ help }) => help)).toHaveLength(11);
});

test("a view has the study's digits, shifts and band, and the user's style over the default", () => {
  const bars = realistic(200);
  // The length of 1e9 is cut to 500, as the name shows, and the upper line's colour carries over
  // to the fill.
  const bb = computeStudy(placed("bb", { inputs: { n: 1e9 }, style: { upper: { color: 2 } } }), bars, 5);
  expect(bb).toMatchObject({ name: "BB 500 2", digits: 5, fill: { color: 2 } });
  expect(bb?.plots[0]).toMatchObject({ color: 2, show: true });
  expect(computeStudy(placed("rsi"), bars, 5)).toMatchObject({ digits: 2, levels: [70, 50, 30] });
  // On 200 bars, two plots reach 26 bars past the last candle and one stops 26 short.
  expect(computeStudy(placed("ichimoku"), bars, 5)?.plots.map(({ values }) => values.length)).toEqual([
    200, 200, 226, 226, 174,
  ]);
  expect(computeStudy({ ...placed("sma"), type: "gone" }, bars, 5)).toBeUndefined();
});

test.each([
  ["ema", { n: 200 }],
  ["vwapb", { anchor: "week" }],
  ["pivots", { per: "week" }],
])("%s %j has the same newest value on as many bars as it is said to need as on all", (type, inputs) => {
  const study = placed(type, { inputs });
  const bars = realistic(4000);
  const newest = (count: number) => computeStudy(study, bars.slice(-count), 2)!.plots[0].values.at(-1)!;
  const range = Math.max(...bars.map(({ high }) => high)) - Math.min(...bars.map(({ low }) => low));
  // Not an exact match: an exponential average never wholly loses its start, so a thousandth of
  // the price range is allowed.
  expect(Math.abs(newest(settlingBars(study, 3600)) - newest(4000))).toBeLessThan(range / 1000);
});

test("a 4-hour value shows from the hour in which its bar closed, and the forming bar's never", () => {
  const study = placed("sma", { inputs: { n: 1 }, tf: "H4" });
  const view = computeStudyOnTimeframe(study, counting(12, 60), counting(3, 240), 2, 3600);
  expect(view?.name).toBe("MA 1 (H4)");
  // With a length of 1 the average is the candle's own value. The first 4-hour bar closes with the
  // fourth hour, so 1 appears at index 3 and 2 at index 7. The third bar counts as still forming,
  // so index 11 stays at 2.
  expect(view?.plots[0].values).toEqual([null, null, null, 1, 1, 1, 1, 2, 2, 2, 2, 2]);
});

test.each(["ema", "bb", "macd", "supertrend", "atrts"])(
  "%s on another timeframe shows of the past what it showed then",
  (type) => {
    const hours = realistic(1200).map((candle, i) => ({
      ...candle,
      time: new Date(Date.UTC(2025, 0, 1, i)).toISOString().replace(".000", ""),
    }));
    const fourHours = { ...parseTimeframe("H5")!, id: "H4", n: 4, factor: 4, seconds: 14_400 };
    // Computes with only the first `end` hours known and returns the first `shown` bars. If that
    // equals the same cut of the run on all 1200 hours, no later candle has altered an earlier
    // value.
    const upTo = (end: number, shown: number) => {
      const bars = hours.slice(0, end);
      const view = computeStudyOnTimeframe(
        placed(type, { tf: "H4" }),
        bars,
        resampleCandles(bars, fourHours),
        2,
        3600,
      )!;
      return [view.plots.map(({ values }) => values.slice(0, shown)), view.events?.filter(({ i }) => i < shown)];
    };
    // These ends leave one, two and three hours in the last 4-hour bar, so each stops while it is
    // forming.
    for (const end of [801, 802, 803]) expect(upTo(end, end)).toEqual(upTo(1200, end));
  },
);

function brokerHas(count: number) {
  vi.useFakeTimers();
  const all = counting(count, 240);
  const asked: string[] = [];
  vi.mocked(windowApi.tool).mockImplementation(async (_, args) => {
    const [count, start] = [Number(args?.count), Number(args?.start)];
    asked.push(`${count}@${start}`);
    // `start` counts back from the newest candle. Of 2500 candles, a request for 1000 from 2000
    // gets the oldest 500, and one from 2500 gets none.
    return { ok: true, data: { candles: all.slice(0, Math.max(0, all.length - start)).slice(-count) } };
  });
  return { all, asked };
}

test("another timeframe's candles come in pages once, and then only the newest, every ten seconds", async () => {
  const { all, asked } = brokerHas(2500);
  const held = async (ms: number) => {
    loadHigherTfCandles("PAGED", "H4", 9000);
    await vi.advanceTimersByTimeAsync(ms);
    return loadHigherTfCandles("PAGED", "H4", 50).candles;
  };
  expect(await held(9000)).toEqual(all);
  // The first three pages hold all 2500 candles, and the empty fourth ends the loading.
  // `splice(0)` also clears the log for the next check.
  expect(asked.splice(0)).toEqual(["1000@0", "1000@1000", "1000@2000", "1000@2500"]);
  // This takes the clock to 11 seconds, past the ten-second mark, so one request for the newest
  // page follows.
  await held(2000);
  expect(await held(1)).toEqual(all);
  expect(asked).toEqual(["1000@0"]);
});

test("more charts than the cache has room for don't push each other out", async () => {
  const { asked } = brokerHas(60);
  for (let round = 0; round < 3; round++) {
    for (let chart = 0; chart < 32; chart++) loadHigherTfCandles(`S${chart}`, "H4", 50);
    await vi.advanceTimersByTimeAsync(100);
  }
  // One request per symbol over all three rounds; a symbol pushed out would have been asked for
  // again.
  expect(asked).toHaveLength(32);
});

test("until its candles have come a study says so, or why they don't", async () => {
  vi.useFakeTimers();
  vi.mocked(windowApi.tool).mockResolvedValue({ ok: false, error: "no history" });
  const on = (tf: string) => computeChartStudy(placed("sma", { tf: "H4" }), counting(30, 60), 2, "NEW", tf);
  // The chart is on the study's own timeframe, so its candles serve directly and the name has no
  // suffix. On H1 the H4 candles must be loaded first.
  expect(on("H4")).toMatchObject({ name: "MA 20", plots: [{ key: "ma" }] });
  expect(on("H1")).toMatchObject({ name: "MA 20 (H4)", plots: [], error: "Memuat candle H4…" });
  // Lets the mocked refusal arrive, after which its reason replaces the loading text.
  await vi.advanceTimersByTimeAsync(1);
  expect(on("H1")?.error).toBe("no history");
});
