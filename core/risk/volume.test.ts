/*
 * Checks the lot arithmetic against tables of inputs and exact results, from the decimals of a
 * step to the parts that a broker's maximum makes necessary. `toBe` and `toEqual` allow no
 * tolerance, so a result that still carries the noise of a binary fraction fails its row.
 */
import { describe, expect, it } from "vitest";
import { floorToStep, lossBeyond, partsOf, splitLot, stepDecimals } from "./volume.ts";

describe("volumes", () => {
  it.each([
    [0.01, 2],
    [1, 0],
    [0.001, 3],
    [0.25, 2],
    [0, 2],
    [Number.NaN, 2],
  ])("a step of %d has %d decimals", (step, decimals) => expect(stepDecimals(step)).toBe(decimals));

  it.each([
    [0.29, 0.01, 0.29], // 0.29 / 0.01 is 28.999999999999996
    [0.299, 0.01, 0.29],
    [0.3, 0.1, 0.3],
    [7.9, 1, 7],
    [0.009, 0.01, 0],
    [-1, 0.01, 0],
    [Number.POSITIVE_INFINITY, 0.01, 0],
    [0.123, 0, 0.123],
  ])("%d in steps of %d is %d", (volume, step, floored) => expect(floorToStep(volume, step)).toBe(floored));

  // 0.0512 reads 0.051 because two decimals give 0.05, which isn't above the limit. 0.0500001
  // isn't above it at two to five decimals, so it is rounded to six and reads 0.05.
  it.each([
    [5, 12.3456, 12.35],
    [0.05, 0.0512, 0.051],
    [0.05, 0.0500001, 0.05],
    [5, 3.219, 3.22],
  ])("beyond a limit of %d USD, %d reads %d", (most, loss, read) => expect(lossBeyond(most, loss)).toBe(read));

  it.each([
    [0.1, 3, 0.01, [0.04, 0.03, 0.03]],
    [0.02, 3, 0.01, []],
    [0.03, 3, 0.01, [0.01, 0.01, 0.01]],
    [5, 2, 1, [3, 2]],
    [0.035, 1, 0.01, [0.03]],
    [1.1, 2, 0.25, [0.5, 0.5]],
    [0.1, 0, 0.01, []],
    [0.1, 1.5, 0.01, []],
  ])("%d over %d orders in steps of %d is %j", (total, n, step, lots) =>
    expect(splitLot(total, n, step)).toEqual(lots),
  );

  // Taking 5 from 5.05 would leave 0.05, less than the minimum of 0.1, so the first part is 5.05 -
  // 0.1 = 4.95.
  it.each([
    [5, [5]],
    [12, [5, 5, 2]],
    [5.05, [4.95, 0.1]],
  ])("%d lots go as %j where the broker takes from 0.1 to 5", (volume, parts) =>
    expect(partsOf(volume, { volume_min: 0.1, volume_max: 5, volume_step: 0.01 })).toEqual(parts),
  );
});
