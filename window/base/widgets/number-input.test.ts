/*
 * Checks the number taken from a typed text: with `large`, "4.785,50" and "4,785.50" both give
 * 4785.5 but "4.785" gives undefined, as does a 5 above the `max` of 4.
 */
import { expect, test } from "vitest";
import { typedWithin } from "./number-input.tsx";

test.each<[string, Parameters<typeof typedWithin>[1], number | undefined]>([
  ["4785,5", { large: true }, 4785.5],
  ["4.785,50", { large: true }, 4785.5],
  ["4,785.50", { large: true }, 4785.5],
  ["4.785", { large: true }, undefined],
  ["0.125", { large: true }, 0.125],
  ["1.000", { int: true }, undefined],
  ["2.618", {}, 2.618],
  ["", { empty: true }, 0],
  ["5", { max: 4 }, undefined],
])("%j with %j is %s", (text, rules, value) => expect(typedWithin(text, rules)).toBe(value));
