import { expect, test } from "vitest";
import type { Broker } from "../broker/broker.ts";
import { findOrder, foundTickets } from "./find-order.ts";

const position = (ticket: number, time = 5000) => ({ ticket, symbol: "XAUUSD", comment: "tim#4", time });
const DOWN = null;

test.each([
  ["shows at the sixth look", [[], [], [], [], [], [position(1)]], [1]],
  ["is absent at all six", [[], [], [], [], [], [], [position(1)]], []],
  ["has an older namesake", Array(6).fill([position(1, 1000)]), []],
  ["was not there yet when the line went", [[], DOWN, DOWN, DOWN, DOWN, DOWN], undefined],
])("an order that %s", async (_, looks, tickets) => {
  const left = [...looks];
  const broker = {
    getPendingOrders: async () => [],
    getHistory: async () => [],
    getPositions: async () => left.shift() ?? Promise.reject(new Error("not connected")),
  } as unknown as Broker;
  const found = await findOrder(broker, { symbol: "XAUUSD", comment: "tim#4", days: 1, since: 5000, pauseMs: 0 });
  expect(found && foundTickets(found)).toEqual(tickets);
});
