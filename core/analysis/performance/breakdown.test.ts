/*
 * Checks the way from deals to closed trades and on to groups of trades. Every test runs its deals
 * through closedTrades, and the grouping tests hand the result to breakdownTrades. DEALS serves
 * three tests, so a change to one of its deals moves sides, sums and order in all three.
 */
import { expect, test } from "vitest";
import type { Deal } from "../../bridge/records.ts";
import { deal, unix, won } from "../sample-account.ts";
import { atOnce } from "../steps.ts";
import { breakdownTrades } from "./breakdown.ts";
import { closedTradeSteps } from "./closed-trades.ts";

const closedTrades = (deals: readonly Deal[]) => atOnce(closedTradeSteps(deals));

/**
 * The first close takes all the lots and with them the commission: 13 - 3 = 10. The second finds
 * no cost left to bear, so its -4 stays.
 */
const DEALS = [
  deal("2026-03-02T02:00", "SELL", { position_id: 1, commission: -3, magic: 7 }),
  deal("2026-03-02T03:00", "BUY", { position_id: 1, entry: "OUT", profit: 13 }),
  deal("2026-03-02T05:00", "BUY", { position_id: 1, entry: "OUT_BY", profit: -4 }),
  won("2026-03-08T15:45", 20, { symbol: "EURUSD" }),
];

test("a close carries the opening's costs; without an opening it tells the side", () => {
  expect(closedTrades(DEALS)).toMatchObject([
    { side: "SELL", magic: 7, net: 10, open_time: unix("2026-03-02T02:00") },
    { side: "SELL", magic: 7, net: -4 },
    { side: "BUY", magic: 0, net: 20, open_time: unix("2026-03-08T15:45") },
  ]);
});

test("what opening has cost is shared by lots among the closes, to the cent", () => {
  const opened = deal(100, "BUY", { position_id: 1, volume: 0.03, commission: -0.1 });
  const parts = [200, 300, 400].map((time) =>
    deal(time, "SELL", { position_id: 1, entry: "OUT", volume: 0.01, profit: 0.05 }),
  );
  // The 0.10 is split into 0.03, 0.04 and 0.03: the last close takes what rounding left.
  expect(closedTrades([opened, ...parts]).map(({ net }) => net)).toEqual([0.02, 0.01, 0.02]);
});

test("a reversal closes what was open, and what closes later is the rest of its lots, held since then, with their costs", () => {
  const trades = closedTrades([
    deal(100, "BUY", { position_id: 1, volume: 0.4, commission: -1.2 }),
    deal(200, "SELL", { position_id: 1, entry: "INOUT", volume: 0.6, commission: -1.8, profit: 100 }),
    deal(250, "SELL", { position_id: 1, volume: 0.8, commission: -2.4 }),
    deal(300, "BUY", { position_id: 1, entry: "OUT", commission: -3 }),
  ]);
  // Of the reversal's 0.6 lots 0.2 are opened, so 0.6 of its 1.8 commission waits for their close:
  // 100 - 1.2 - 1.2 = 97.6. That close bears 0.6 + 2.4 + 3 = 6.
  expect(trades).toMatchObject([
    { side: "BUY", open_time: 100, volume: 0.4, net: 97.6 },
    { side: "SELL", open_time: 200, volume: 1, net: -6 },
  ]);
});

test("what is added to a position after a close is a cost of the next close", () => {
  const trades = closedTrades([
    deal(100, "BUY", { position_id: 1, commission: -1 }),
    deal(200, "SELL", { position_id: 1, entry: "OUT", profit: 10 }),
    deal(300, "BUY", { position_id: 1, commission: -2 }),
    deal(400, "SELL", { position_id: 1, entry: "OUT", profit: 10 }),
  ]);
  expect(trades.map(({ net }) => net)).toEqual([9, 8]);
});

test("a group's figures", () => {
  // Object.values makes the order of fields in groupOf part of this check. XAUUSD was held for 60
  // and 180 minutes, 120 on average.
  expect(breakdownTrades(closedTrades(DEALS), "symbol").map(Object.values)).toEqual([
    ["EURUSD", 1, 1, 0, 100, 20, 20, null, null],
    ["XAUUSD", 2, 1, 1, 50, 6, 3, 2.5, 120],
  ]);
});

// Only the session heeds the offset: 02:00 less 3 hours is 23:00 of the day before.
test.each([
  ["magic", 0, ["0", "7"]],
  ["side", 0, ["BUY", "SELL"]],
  ["hour", 3, ["02:00", "15:00"]],
  ["weekday", 0, ["Sunday", "Monday"]],
  ["session", 3, ["London + New York (12-16 UTC)", "Late (21-24 UTC)"]],
  ["session", 3.5, ["London + New York (12-16 UTC)", "Late (21-24 UTC)"]],
] as const)("by %s on a clock %d hours ahead", (by, offset, groups) => {
  expect(breakdownTrades(closedTrades(DEALS), by, offset).map(({ group }) => group)).toEqual(groups);
});
