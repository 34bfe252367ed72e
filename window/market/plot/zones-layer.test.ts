/*
 * Checks placeZones on a scale whose y is the price itself, so higher prices lie lower.
 */
import { expect, test } from "vitest";
import { placeZones } from "./zones-layer.ts";

test("zones are cut to the prices in sight, also on an inverted scale, and share no label's place", () => {
  const zone = (low: number, high: number) => ({ low, high, kind: "entry" as const, label: "z" });
  // Cut to 0–400, the last zone has no height left; the second is 0.5 high and is raised to 2.
  const zones = [zone(-50, 100), zone(10, 10.5), zone(400, 500)];
  expect(placeZones(zones, { lo: 0, hi: 400, y: (price) => price }, 400)).toEqual([
    { entry: true, top: 0, height: 100, label: { text: "z", y: 9 } },
    { entry: true, top: 10, height: 2, label: undefined },
  ]);
});
