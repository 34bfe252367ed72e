/*
 * Runs `findOrder` against a fake broker whose positions are scripted look by look. Each row lists
 * what the looks see, the tickets to be found (`undefined` where the fate stays unknown) and, if
 * not one, how many orders were expected.
 */
import { expect, test } from "vitest";
import type { Broker } from "../broker/broker.ts";
import { findOrder, foundTickets } from "./find-order.ts";

/**
 * 5000 equals `since`, so it counts; 1000 lies before 5000 - 120 = 4880 and is dropped as older.
 */
const position = (ticket: number, time = 5000) => ({ ticket, symbol: "XAUUSD", comment: "tim#4", time });
const others = (ticket: number, magic: number) => ({ ...position(ticket), own: false, magic });
const DOWN = null;

test.each([
  ["shows at the sixth look", [[], [], [], [], [], [position(1)]], [1]],
  ["is absent at all six", [[], [], [], [], [], [], [position(1)]], []],
  ["has an older namesake", Array(6).fill([position(1, 1000)]), []],
  ["a copier has copied, comment and all", Array(6).fill([others(1, 777)]), []],
  ["the expert has forgotten", [[others(1, 55)]], [1]],
  ["was not there yet when the line went", [[], DOWN, DOWN, DOWN, DOWN, DOWN], undefined],
  ["lacked its second leg when the line went", [[position(1)], DOWN, DOWN, DOWN, DOWN, DOWN], undefined, 2],
  ["lacks its second leg at all six", Array(6).fill([position(1)]), [1], 2],
])("an order that %s", async (_, looks, tickets, expected = 1) => {
  const left = [...looks];
  const broker = {
    getPendingOrders: async () => [],
    getAccount: async () => ({ broker_connected: true }),
    isLoading: () => false,
    getHistory: async () => [],
    // A null and a used-up list both make the look fail.
    getPositions: async () => left.shift() ?? Promise.reject(new Error("not connected")),
  } as unknown as Broker;
  const search = {
    symbol: "XAUUSD",
    comment: "tim#4",
    // 55 is listed, so ticket 1 counts although `own` is false; 777 isn't, which makes it a copy.
    magics: async () => [999_001, 55],
    days: 1,
    since: 5000,
    expected,
    pauseMs: 0,
  };
  const found = await findOrder(broker, search);
  expect(found && foundTickets(found)).toEqual(tickets);
});
