/*
 * Checks what is read from a study at the last closed candle: its values, levels, events and plots
 * moved in time. The forming candle at the end of a list must never show through.
 */
import { expect, test } from "vitest";
import { builtinStudy, calcBuiltin, OFFERED_STUDIES, STUDIES } from "../studies/catalogue.ts";
import type { StudyInputs } from "../studies/records.ts";
import { candlesOf, realistic } from "../studies/testing.ts";
import { readStudy } from "./study-reading.ts";

/**
 * Candle 299 is still forming, so 298 is the one that is read.
 */
const CANDLES = realistic(300);
const read = (id: string, candles = CANDLES, inputs?: StudyInputs) =>
  readStudy(builtinStudy(id)!, inputs, candles, 2, {});

test("values and events of the last closed candle, the newest event first", () => {
  // Candle 6 is the last closed one: its average is (6 + 7) / 2 = 6.5, the one before (14 + 6) / 2
  // = 10. The close changes sides at candles 2, 3, 5 and 6, hence 4, 3, 1 and 0 bars ago.
  const candles = candlesOf([10, 10, 8, 12, 14, 6, 7, 999]);
  expect(read("sma", candles, { n: 2 })).toMatchObject({
    name: "MA 2",
    inputs: { n: 2 },
    recent_events: [{ bars_ago: 0, bar: candles[6].time }, { bars_ago: 1 }, { bars_ago: 3 }, { bars_ago: 4 }],
  });
  expect(Object.values(read("sma", candles, { n: 2 }).values)).toEqual([{ value: 6.5, previous: 10 }]);
  expect(read("rsi").levels).toEqual([70, 50, 30]);
});

test("plots that the chart moves in time are read as drawn", () => {
  const moved = Object.entries(read("ichimoku").values).filter(([, plot]) => plot.shifted_bars);
  expect(moved.map(([, plot]) => plot.shifted_bars).sort()).toEqual([-26, 26, 26]);
  const { plots } = calcBuiltin("ichimoku", CANDLES)!;
  // Moved 26 ahead, candle 298 shows what was worked out at 272. Moved 26 back, it would need
  // candle 324, which doesn't exist yet.
  for (const [key, { value, shifted_bars }] of moved) {
    if (shifted_bars === 26) expect(value).toBeCloseTo(plots[key][298 - 26]!, 1);
    else expect(value).toBeNull();
  }
});

test("the forming candle changes no reading", () => {
  const wild = CANDLES.with(-1, { ...CANDLES[299], high: 1e6, close: 1e6, tick_volume: 1e9 });
  for (const { id } of OFFERED_STUDIES) expect(read(id, wild), id).toEqual(read(id));
});

test("a study that works on closed candles tells what the last of them did", () => {
  const onClosed = STUDIES.filter(({ updates, events }) => updates === "closed" && events?.length);
  const found = onClosed.flatMap(
    ({ id }) =>
      calcBuiltin(id, CANDLES)
        ?.events?.slice(-1)
        .map(({ i }) => ({ id, i })) ?? [],
  );
  // Cut so that the event's candle is the last closed one, with a single forming candle after it.
  const fresh = found.filter(({ id, i }) => read(id, CANDLES.slice(0, i + 2)).recent_events?.[0]?.bars_ago === 0);
  // Without this, two empty lists would pass as equal.
  expect(found.length).toBeGreaterThan(3);
  expect(fresh).toEqual(found);
});
