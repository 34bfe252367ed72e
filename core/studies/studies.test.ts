/*
 * Runs the built-in catalogue through four checks: the shape of the results, very short inputs,
 * independence from the price scale, and agreement of live updates with a computation from
 * scratch. `realistic` gives the same candles on repeated calls, so a failure can be reproduced.
 * `ticked` makes the next quote, `fullPass` the reference result, and `expectSame` compares the
 * two with room for rounding.
 */
import { describe, expect, test } from "vitest";
import { BUILTIN_STUDIES, STUDIES } from "./catalogue.ts";
import { cleanInputs } from "./inputs.ts";
import type { Candle, StudyInputs, StudyResult } from "./records.ts";
import type { Study } from "./study.ts";
import { inFull } from "./tail.ts";
import { realistic } from "./testing.ts";

/** The forming bar after one more quote. */
function ticked(candles: Candle[], by: number): Candle[] {
  const last = candles[candles.length - 1];
  const close = last.close * (1 + by);
  const bar = { ...last, close, high: Math.max(last.high, close), low: Math.min(last.low, close) };
  return [...candles.slice(0, -1), { ...bar, tick_volume: last.tick_volume + 1 }];
}

/** Numbers to 1e-9 of their size, everything else exactly. */
function expectSame(actual: StudyResult, expected: StudyResult): void {
  const rounded = (result: StudyResult) =>
    JSON.parse(
      JSON.stringify(result, (_, value) => (typeof value === "number" ? Number(value.toPrecision(10)) : value)),
    );
  // Ten significant digits absorb the rounding differences of a replay. JSON also turns NaN into
  // null and drops undefined fields, so those count as equal.
  expect(rounded(actual)).toEqual(rounded(expected));
}

/** All of it worked out anew: by a study on closed bars over those alone, with its last values once more. */
function fullPass(source: Study, candles: Candle[], inputs: StudyInputs): StudyResult {
  if (source.updates !== "closed") return inFull(source)(candles, inputs);
  const result = inFull(source)(candles.slice(0, -1), inputs);
  const plots = Object.entries(result.plots).map(([key, values]) => [key, [...values, values.at(-1)]]);
  return { ...result, plots: Object.fromEntries(plots) };
}

// The index pairs a catalogue entry with its source, so both lists must keep the same order.
describe.each(BUILTIN_STUDIES.map((study, i) => ({ id: study.id, study, source: STUDIES[i] })))("$id", (entry) => {
  const { study, source } = entry;
  const inputs = cleanInputs(study);

  test("tells what it computes", () => {
    const candles = realistic(1500);
    const { plots, events = [], tone, draw } = study.calc(candles, inputs);
    expect(Object.keys(plots).sort()).toEqual(study.plots.map((plot) => plot.key).sort());
    for (const list of [...Object.values(plots), ...(tone ? [tone] : [])]) expect(list).toHaveLength(candles.length);
    for (const list of Object.values(plots))
      for (const value of list) expect(value === null || Number.isFinite(value)).toBe(true);
    expect(events.every((event) => study.events?.includes(event.key))).toBe(true);
    // `tailable` relies on this order: it finds the events on closed bars by counting back from
    // the end.
    expect(events.map((event) => event.i)).toEqual(events.map((event) => event.i).sort((a, b) => a - b));
    expect(Object.keys({ ...draw?.shift, ...draw?.lineTones }).every((key) => key in plots)).toBe(true);
  });

  test("takes any number of candles", () => {
    for (const count of [0, 1, 2, 3, 30]) {
      const { plots, events = [] } = study.calc(realistic(count), inputs);
      for (const list of Object.values(plots)) expect(list).toHaveLength(count);
      expect(events.every((event) => event.i < count)).toBe(true);
    }
  });

  test("gives the same picture at a million times the price", () => {
    const events = (scale: number) => study.calc(realistic(1500, scale), inputs).events;
    // Scaling by a power of two is exact in floating point, so rounding of the prices can't excuse
    // a different event.
    expect(events(2 ** 20)).toEqual(events(1));
  });

  test("follows the forming bar as a full pass would", () => {
    const candles = realistic(2500);
    // Bars on which something begins, ends or stands still matter most: take some from all over.
    for (const count of [1000, 1390, 1700, 1990, 2001, 2500]) {
      // A count of 1990 ends on bar 1989, and 1989 % 997 = 992 is above 930: a stretch without
      // movement.
      const bars = candles.slice(0, count);
      // The closed bars stay the same through these quotes, so under `tailable` the later ones can
      // renew what the first one left.
      for (const by of [0, 0.004, -0.004, 0.00001]) {
        const now = ticked(bars, by);
        expectSame(study.calc(now, inputs), fullPass(source, now, inputs));
      }
    }
  });
});
