/*
 * Checks the catalogue as a whole: unique ids and their order, the cleaning of raw inputs, and the
 * shifting of plots. It goes through the public functions, so inputs are tested both alone and as
 * `calcBuiltin` hands them back.
 */
import { expect, test } from "vitest";
import { BUILTIN_STUDIES, builtinStudy, calcBuiltin, OFFERED_STUDIES, plotsAsDrawn } from "./catalogue.ts";
import { cleanInputs, F, N } from "./inputs.ts";
import { realistic } from "./testing.ts";

test("every id is there once, the hidden check study last", () => {
  const ids = BUILTIN_STUDIES.map((study) => study.id);
  expect(new Set(ids).size).toBe(ids.length);
  expect(ids.at(-1)).toBe("drawcheck");
  expect(OFFERED_STUDIES.map((study) => study.id)).toEqual(ids.slice(0, -1));
  expect(builtinStudy("MA")).toBeUndefined();
  expect(calcBuiltin("MA", realistic(50))).toBeNull();
});

// Numbers are rounded and held within their limits, while text that is no number, an unknown
// option, null or infinity falls back to the default. Keys that the study doesn't have are
// dropped.
test.each([
  ["rsi", { n: "14.6", src: "EMA", hi: 120, extra: 1 }, { n: 15, src: "close", hi: 100, lo: 30 }],
  ["rsi", { n: 0, src: "hl2", hi: " 60 ", lo: null }, { n: 1, src: "hl2", hi: 60, lo: 30 }],
  ["atr", { n: "" }, { n: 14 }],
  ["atr", { n: "fast" }, { n: 14 }],
  ["atr", { n: 900 }, { n: 500 }],
  ["atr", { n: 2.5 }, { n: 3 }],
  ["atr", { n: Number.POSITIVE_INFINITY }, { n: 14 }],
])("%s with %j runs with %j", (id, raw, clean) => {
  expect(cleanInputs(builtinStudy(id)!, raw)).toEqual(clean);
  expect(calcBuiltin(id, [], raw)!.inputs).toEqual(clean);
});

// The readers know nothing of a study's defaults, so unusable text becomes 1 for a length and 0
// for a decimal.
test("readers make any value usable", () => {
  expect(["x", 0, -4, 2.5, "7"].map((n) => N({ n }, "n"))).toEqual([1, 1, 1, 3, 7]);
  expect(["x", "", -4, "2.5"].map((n) => F({ n }, "n"))).toEqual([0, 0, -4, 2.5]);
});

test("shifted plots are read where the chart draws them", () => {
  const values = Array.from({ length: 100 }, (_, i) => i);
  const plots = { a: values, b: values, c: values };
  // `toBe` asks for the same array: without a shift nothing is copied.
  expect(plotsAsDrawn({ plots })).toBe(plots);
  const drawn = plotsAsDrawn({ plots, draw: { shift: { a: 26, c: -26 } } });
  expect([drawn.a.length, drawn.a[25], drawn.a[26]]).toEqual([126, null, 0]);
  expect(drawn.b).toBe(values);
  expect([drawn.c.length, drawn.c[0]]).toEqual([74, 26]);
});
