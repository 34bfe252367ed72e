/*
 * Checks how `heldNow` brings the reasons of a preview up to date with the positions and orders
 * that exist by now. The first test covers positions against a new BUY, the second those it adds
 * to. Results are compared as whole lists, so the order of the reasons counts too.
 */
import { expect, test } from "vitest";
import { because } from "../../shared/refusals/refusals.ts";
import { heldNow } from "./held-now.ts";

const symbol = "USDJPY";
const about = { action: "open", symbol, side: "BUY", type: "market" };
const position = (ticket: number, type: "BUY" | "SELL", volume = 0.05) => ({ ticket, type, symbol, volume });
const waiting = { ticket: 3, type: "BUY_LIMIT", symbol, volume: 0.02, price_open: 140 } as const;
const against = (volume: number) => because("opposite_held", { symbol, held: "SELL", volume });

test("a new order tells of the positions against it that are open by now", () => {
  const other = { ...position(9, "SELL"), symbol: "GBPUSD" };
  expect(heldNow({ about }, [other, position(1, "BUY")], [])).toEqual([]);
  // The two SELL positions add up, 0.05 + 0.1 = 0.15, while the one in another symbol is left out.
  expect(heldNow({ about }, [other, position(1, "SELL"), position(2, "SELL", 0.1)], [])).toEqual([against(0.15)]);
  const why = [against(0.05), because("no_stop_loss")];
  const closed = (left: number) => because("opposite_closed", { symbol, held: "SELL", volume: 0.05, left });
  // The preview told of 0.05 lots and 0.02 are left, so both the closing and the remainder are
  // told. The reason about the stop loss has nothing to do with positions and stays last.
  expect(heldNow({ about, why }, [position(1, "SELL", 0.02)], [])).toEqual([closed(0.02), against(0.02), why[1]]);
  expect(heldNow({ about, why }, [other], [])).toEqual([closed(0), why[1]]);
  // The grid is of type limit, but its market leg makes it count like a market order here.
  const grid = { about: { ...about, action: "grid", type: "limit" }, legs: [{ type: "market" }], why } as never;
  expect(heldNow(grid, [], [])).toEqual([closed(0), why[1]]);
  const limit = { about: { ...about, type: "limit" } };
  const facts = { symbol, held: "SELL", volume: 0.05, level: "TP" } as const;
  // A limit order meets the opposite position only when it fills, so it gets a different reason.
  expect(heldNow(limit, [position(1, "SELL")], [])).toEqual([because("opposite_filled", facts)]);
  const untold = because("netting_untold", { symbol });
  const unsure = because("opposite_filled", { ...facts, untold: true });
  expect(heldNow({ ...limit, why: [untold] }, [position(1, "SELL")], [])).toEqual([untold, unsure]);
});

test("of the orders that it adds to, those are told that are still there", () => {
  const group = (type: string, volume: number, tickets: number[], prices: number[] = []) => ({
    ...{ type, volume, tickets, prices },
  });
  const adds = (...orders: ReturnType<typeof group>[]) => [because("adds_to_recent", { symbol, orders })];
  const why = adds(group("BUY", 0.1, [1, 2]), group("BUY_LIMIT", 0.02, [3], [140]));
  const closed = (volume: number, ...tickets: number[]) =>
    because("reopens_closed", { symbol, side: "BUY", volume, tickets });
  // Of tickets 1 and 2 with 0.1 lots, only 2 is open: its 0.05 stay in the group and the other
  // 0.05 are told as closed. Ticket 4 is open but was not in the preview's reason, so it isn't
  // added.
  expect(heldNow({ about, why }, [position(2, "BUY"), position(4, "BUY")], [waiting])).toEqual([
    ...adds(group("BUY", 0.05, [2]), group("BUY_LIMIT", 0.02, [3], [140])),
    closed(0.05, 1),
  ]);
  // Order 3 has filled and moves to a BUY group without a price.
  expect(heldNow({ about, why }, [position(3, "BUY", 0.02)], [])).toEqual([
    ...adds(group("BUY", 0.02, [3])),
    closed(0.1, 1, 2),
  ]);
  // Ticket 3 neither waits nor is open, yet it isn't listed as closed: it was an order, not a
  // position.
  expect(heldNow({ about, why }, [], [])).toEqual([closed(0.1, 1, 2)]);

  const [recent, before] = [[group("BUY", 0.05, [2])], [group("BUY", 0.05, [1])]];
  const both = [because("adds_to_recent", { symbol, orders: recent, before })];
  expect(heldNow({ about, why: both }, [position(1, "BUY"), position(2, "BUY")], [])).toEqual(both);
  expect(heldNow({ about, why: both }, [position(2, "BUY")], [])).toEqual([...adds(...recent), closed(0.05, 1)]);
  // With the recent group gone, the older one is told under a reason of its own.
  expect(heldNow({ about, why: both }, [position(1, "BUY")], [])).toEqual([
    because("adds_to_held", { symbol, orders: before }),
    closed(0.05, 2),
  ]);
});
