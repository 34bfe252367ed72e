/*
 * Pins down which texts name a timeframe, their normal form, and the broker's timeframe that each
 * is built from. Stored ids, typed text and lists all go through the same parser, so a change to
 * it shows up in several of these tests.
 */
import { expect, test } from "vitest";
import {
  normalizeTimeframeList,
  parseTimeframe,
  parseTypedTimeframe,
  STANDARD_TIMEFRAMES,
  timeframeParts,
} from "./timeframes.ts";

// The base is the longest broker timeframe that divides the bar evenly: M90 lasts 5400 seconds,
// which H1 doesn't divide but M30 does, three times.
test.each([
  [" m05 ", "M5", "M5", 1, "Menit", "M5"],
  ["M60", "H1", "H1", 1, "Jam", "H1"],
  ["H24", "D1", "D1", 1, "Hari", "D1"],
  ["M7", "M7", "M1", 7, "Menit", "M7"],
  ["M90", "M90", "M30", 3, "Menit", "M90"],
  ["H5", "H5", "H1", 5, "Jam", "H5"],
  ["H18", "H18", "H6", 3, "Jam", "H18"],
  ["D7", "D7", "D1", 7, "Hari", "D7"],
  ["W2", "W2", "W1", 2, "Hari", "W2"],
  ["mn1", "MN1", "MN1", 1, "Hari", "MN"],
  ["S59", "S59", "S59", 1, "Detik", "S59"],
  ["T10000", "T10000", "T10000", 1, "Tick", "10000 tick"],
])("%j is %s, made of %s × %i", (text, id, base, factor, group, label) => {
  expect(parseTimeframe(text)).toMatchObject({ id, base, factor, group, label });
  expect(parseTimeframe(text)?.tick).toBe(/^[ST]/.test(id) || undefined);
});

// M000005 has more digits than the pattern takes, and M1440 is over the limit of 720 minutes
// although it would make a whole day.
test.each(["", "M", "5", "M0", "M000005", "M1440", "H25", "S60", "T10001", "X9", "M5x"])("%j is no timeframe", (text) =>
  expect(parseTimeframe(text)).toBeNull(),
);

test("the broker's own timeframes are never joined", () => {
  for (const id of STANDARD_TIMEFRAMES) expect(parseTimeframe(id)).toMatchObject({ id, base: id, factor: 1 });
});

test("the short forms that are typed on a chart", () => {
  const known = { 15: "M15", 240: "H4", "4h": "H4", d: "D1", m: "MN1", "3m": "MN3", "5s": "S5", "10000t": "T10000" };
  for (const [text, id] of Object.entries(known)) expect(parseTypedTimeframe(text)?.id).toBe(id);
  // "1440" fails as minutes, "00015" because five digits are only taken for ticks and seconds, and
  // "h4" because the letter has to come last.
  for (const text of ["", "0", "1440", "00015", "h4", "4hh"]) expect(parseTypedTimeframe(text)).toBeNull();
});

test("a list holds each timeframe once, shortest first", () => {
  const list = normalizeTimeframeList(["D1", "M5", "?", "M5", "T100", "S30", "M60", "H1"]);
  // M60 and H1 merge under one id. T100 leads because a tick counts as a millionth of a second
  // when sorting.
  expect(list).toEqual(["T100", "S30", "M5", "H1", "D1"]);
});

test("only joined timeframes have parts", () => {
  expect(["M45", "MN3", "H4", "T10", "?"].map(timeframeParts)).toEqual(["3 × M15", "3 × MN", "", "", ""]);
});
