/*
 * Checks placeAt on a candle, just off it, and at a bar without one.
 */
import { expect, it } from "vitest";
import { bareChart, HOUR, START } from "../view/testing.ts";
import { placeAt } from "./place-at.ts";

it("tells a menu what lies under the pointer", () => {
  const { geo } = bareChart().plot();
  expect(placeAt(geo, geo.x(400), geo.y(1401) - 2)).toMatchObject({ time: START + 400 * HOUR, candle: true });
  // Four pixels are past the slack of 3; the two above were within it.
  expect(placeAt(geo, geo.x(400), geo.y(1401) - 4).candle).toBe(false);
  expect(placeAt(geo, geo.x(503), geo.y(1450.004))).toEqual({ price: 1450, time: START + 503 * HOUR, candle: false });
});
