/*
 * Checks the commission expected for a close, worked out from deals of the same symbol that are
 * already over. The cases cover closes in parts, positions still open, deals that turn a position
 * round, and accounts without a charge.
 */
import { expect, test } from "vitest";
import type { HistoryDeal } from "../account/closed-profit.ts";
import { closingCommission } from "./commission.ts";

const lots = (ticket: number, volume: number, symbol = "XAUUSD") => ({ ticket, symbol, volume });

/**
 * The cost sits in the net: 50 - 3 - (47 - cost) gives the cost back.
 */
const closed = (position_id: number, volume: number, cost: number, symbol = "XAUUSD") =>
  ({ position_id, symbol, volume, entry: "OUT", profit: 50, swap: -3, net: 47 - cost }) as HistoryDeal;

test("a close costs what the last position of its symbol did that was closed whole", () => {
  const deals = [
    closed(1, 1, 20),
    // In two parts.
    closed(2, 0.1, 1.4),
    closed(2, 0.9, 12.6),
    // The rest of it is still open.
    closed(3, 0.1, 1.5),
  ];
  // Position 3 is still open, so position 2 sets the rate: 14 for 1 lot, hence 7 for 0.5.
  const open = [lots(3, 0.9), lots(4, 0.5), lots(5, 1, "EURUSD")];
  expect(closingCommission(open.slice(1, 2), open, deals)).toEqual({ commission: 7 });
  // Of an account that is charged, nothing is left out in silence.
  expect(closingCommission(open.slice(1), open, deals)).toEqual({
    commission: 7,
    commission_not_known_for: ["EURUSD"],
  });
  // Only the closed lot of the two counts: 12 over 2 lots is 6 a lot.
  const turned = { ...closed(6, 2, 6), closed_volume: 1 };
  expect(closingCommission(open.slice(1, 2), open, [turned, closed(6, 1, 6)])).toEqual({ commission: 3 });
  expect(closingCommission(open, open, [])).toEqual({});
  expect(closingCommission(open, open, [closed(1, 1, 0)])).toEqual({});
});
