/*
 * Tests the way from price levels to ranked entry zones, step by step and then as a whole. The
 * round numbers and the clustering are checked alone, the ranking with hand-made clusters for both
 * sides, and `findEntryZones` on generated candles, including its refusal of short histories.
 */
import { expect, test } from "vitest";
import { findEntryZones, rankZones } from "./entry-zones.ts";
import { clusterLevels, type PriceLevel, roundLevels, roundStep, summariseMembers } from "./levels.ts";
import { round } from "./round.ts";
import { walk } from "./testing.ts";

const level = (price: number, weight = 1, label = "swing"): PriceLevel => ({
  price,
  weight,
  label,
  source: label === "swing" ? "swing_low" : "pivot",
});

test.each([
  ["gold.m", 2, 4000, 10],
  ["XAGUSD", 3, 48, 0.5],
  ["EURUSD", 5, 1.085, 0.005],
  ["USDJPY", 3, 152, 0.5],
  ["US30", 2, 39_000, 250],
  ["US500", 2, 5200, 50],
  ["NEW", 2, 0, 0.5],
])("the round numbers of %s", (symbol, digits, price, step) => {
  expect(roundStep(symbol, 10 ** -digits, digits, price)).toBeCloseTo(step, 10);
});

test("a price on a round number has it as its base", () => {
  expect(roundLevels(1.085, 0.005, 2).map((price) => round(price, 5))).toEqual([1.08, 1.085, 1.09, 1.095]);
});

test("levels gather around their running centre, and tell what they are", () => {
  // The centre is weighted and moves with each level: 100 and 102 give (300 + 102) / 4 = 100.5, so
  // 104 is just within 3.5, though it is 4 from the first level. The final centre is 662 / 6.5 =
  // 101.85, too far from 110.
  const [zone, apart] = clusterLevels(
    [level(110, 2), level(104, 1.5), level(100, 3, "pivot"), level(102), level(104, 1)],
    3.5,
  );
  expect([zone.low, zone.high, round(zone.center), zone.score, zone.confluence, apart.low]).toEqual([
    100, 104, 101.85, 6.5, 2, 110,
  ]);
  expect(summariseMembers(zone, 1)).toEqual(["swing x3", "pivot", "total 4 level dalam 100,0-104,0"]);
});

test.each([
  ["BUY", 1],
  ["SELL", -1],
] as const)("zones for a %s, worked out by hand", (side, sign) => {
  // With an ATR of 10, and prices as distances from 1000 towards the trade's gain.
  const at = (distance: number) => 1000 + sign * distance;
  // The tolerance of 99 is wide enough to put all the given distances into one cluster.
  const zone = (...distances: number[]) =>
    clusterLevels(
      distances.map((distance) => level(at(distance))),
      99,
    )[0];
  // The zone at -41 is beyond the reach of 4 ATRs and drops out. The one around -21 scores 4 + 0.5
  // + 1.5 * 0.5 = 5.25, being 20 of 40 away. The one from -1 to 2 has its centre past the price,
  // so entry is at 1000, the stop at -11 and the risk 11; with 8 and 10.5 both too near, the
  // target is twice the risk, 22.
  const clusters = [zone(-41), zone(-22, -20, -21, -21), zone(-2), zone(-1, 2), zone(8), zone(10.5)];
  const info = { bid: 999.9, ask: 1000.1, digits: 1, point: 0.1, spread: 2 };
  const { zones, opposing_zones } = rankZones(clusters, side, info, 10, 5);
  expect(zones).toMatchObject([
    {
      score: 5.25,
      distance_points: 200,
      suggested_order: `${side} LIMIT ${at(-21)}.0`,
      suggested_sl: at(-32),
      suggested_tp: at(8),
      rr: 2.64,
    },
    // Neither zone in the way lies a whole risk ahead.
    {
      score: 4,
      entry_price: 1000,
      suggested_order: `harga sudah di zona: ${side} market`,
      suggested_tp: at(22),
      rr: 2,
      rr_at_market: 1.97,
    },
    {
      score: 3,
      at_price: true,
      entry_price: at(-2),
      suggested_order: `harga dekat zona: ${side} market atau ${side} LIMIT di tengah zona`,
      risk_points: 100,
      rr: 1,
      rr_at_market: 0.65,
      distance_points: 20,
    },
  ]);
  expect(opposing_zones.map(({ zone_low }) => zone_low)).toEqual([at(8), at(10.5)]);
  // Only the second zone aims beyond the nearest obstacle: 8 / 11 = 0.73. The other two have that
  // obstacle as their target, so the field is absent.
  expect(zones.map(({ rr_to_nearest_opposing }) => rr_to_nearest_opposing)).toEqual([undefined, 0.73, undefined]);
});

const h1 = walk(420, 3);
const { close } = h1[419];
const inputs = {
  info: { bid: close, ask: close + 0.02, digits: 2, point: 0.01, spread: 2 },
  h4: walk(300, 1003),
  h1,
  m15: walk(200, 2003),
  d1: walk(5, 3003),
};

test("from candles to zones, as a separate script finds them", () => {
  // A spread of 7 points is 0.07, more than a fifth of the ATR of about 0.3, which brings the
  // third warning. The 2 at the end caps `zones` but not `opposing_zones`.
  expect(findEntryZones("ABC", "SELL", { ...inputs, info: { ...inputs.info, spread: 7 } }, 2)).toMatchObject({
    atr_h1: 0.3,
    context: { bias: "bullish", bias_timeframe: "H4" },
    warnings: [
      "SELL melawan bias bullish H4: hanya untuk scalp pendek, perkecil lot",
      "H1 dalam squeeze: breakout bisa menembus zona tanpa reaksi",
      "Spread lebar (7 points) relatif terhadap ATR H1",
    ],
    zones: [
      {
        zone_low: 100.88,
        zone_high: 101.04,
        entry_price: 100.95,
        suggested_sl: 101.34,
        suggested_tp: 100.28,
        rr: 1.73,
        score: 9.31,
      },
      {
        zone_low: 101.07,
        zone_high: 101.14,
        entry_price: 101.08,
        suggested_sl: 101.44,
        suggested_tp: 100.58,
        rr: 1.41,
        score: 7.08,
      },
    ],
    opposing_zones: [
      { zone_low: 100.46, score: 9.5 },
      { zone_low: 100.16, score: 8 },
      { zone_low: 99.99, score: 9 },
    ],
  });
});

// The newest candle is dropped before counting, so 14 candles leave 13 for the ATR, and 31 leave
// the 30 of the message. H4 is analysed before M15, so the empty M15 history is not what gets
// reported.
test.each([
  [{ h1: h1.slice(0, 14) }, "not enough H1 data to compute ATR"],
  [{ h4: h1.slice(0, 31), m15: [] }, "H4: need at least 60 closed bars, got 30"],
])("too short a history is refused (%#)", (short, message) => {
  expect(() => findEntryZones("ABC", "BUY", { ...inputs, ...short })).toThrow(message);
});
