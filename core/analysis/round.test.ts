/*
 * Pins down ties, which go upwards for either sign, and that -0.001 gives plain 0, since toBe
 * tells -0 apart.
 */
import { expect, it } from "vitest";
import { round } from "./round.ts";

it.each([
  [1.005, 2, 1.01],
  [-1.005, 2, -1],
  [1.0049999, 2, 1],
  [8.345, 2, 8.35],
  [0.1 + 0.2, 2, 0.3],
  [2.5, 0, 3],
  [-2.5, 0, -2],
  [1.5e-7, 7, 2e-7],
  [1234567890.125, 2, 1234567890.13],
  [-0.001, 2, 0],
])("%d with %d decimals is %d", (value, decimals, rounded) => expect(round(value, decimals)).toBe(rounded));
