/*
 * Runs the broker against a simulated terminal over a local connection, so that requests, lost
 * answers and reconnects pass through a real bridge. Each test calls `begin` once, which fills the
 * shared `bridge` and `terminal`, then checks what the broker answers and which commands reached
 * the terminal. The hook after each test closes both.
 */
import { once } from "node:events";
import { afterEach, expect, test } from "vitest";
import { type SimulatedTerminal, startTerminal, type TerminalOptions } from "../../sim/terminal/terminal.ts";
import type { TradeRequest } from "../bridge/records.ts";
import { BridgeServer } from "../bridge/server.ts";
import { Mt5BridgeBroker } from "./mt5-bridge-broker.ts";

let bridge: BridgeServer;
let terminal: SimulatedTerminal;

async function begin(options: Partial<TerminalOptions> = {}): Promise<Mt5BridgeBroker> {
  // Port 0 lets the system pick a free port, so the address is read only once the server listens.
  bridge = new BridgeServer({ host: "127.0.0.1", port: 0, requestTimeoutMs: 5000 });
  await bridge.listen();
  // Listened for before the terminal starts: an event that came earlier would be missed, and the
  // wait would not end.
  const connected = once(bridge, "connected");
  const port = Number(bridge.address.split(":")[1]);
  terminal = await startTerminal({ port, login: 7, server: "Srv", reconnectEvery: 5, ...options });
  await connected;
  return new Mt5BridgeBroker(bridge, "Srv:7");
}

afterEach(async () => {
  await terminal.stop();
  await bridge.close();
});

const buy: TradeRequest = {
  action: "open",
  symbol: "EURUSD",
  side: "BUY",
  type: "market",
  volume: 0.1,
  comment: "one; two=\t2",
  deviation: 20,
};

test("a terminal is read and traded", async () => {
  const broker = await begin({ historyDays: 60 });
  const now = (await broker.getAccount()).server_time;
  const deals = await broker.getHistory(60);
  expect(deals.length).toBeGreaterThan(0);

  expect((await broker.trade(buy, true)).check?.margin).toBeGreaterThan(0);
  expect(terminal.sent).toBe(0);
  const { order } = await broker.trade(buy, false);
  await broker.prime({ symbol: "EURUSD", history: true });
  // The `;`, the `=` and the tab are dropped from the order's comment, while the space stays.
  expect(await broker.getPositions()).toMatchObject([{ ticket: order, own: true, comment: "one two2" }]);
  expect((await broker.getHistory(60)).length).toBe(deals.length + 1);
  // The second read of 60 days asks for only 30 anew; the older deals come from what the first one
  // brought.
  expect(terminal.commands("history").map(({ params }) => params.days)).toEqual(["60", "30"]);

  expect((await broker.getSymbolInfo("EURUSD")).digits).toBe(5);
  expect((await broker.getCandles("EURUSD", "H1", 3, 2)).length).toBe(3);
  expect((await broker.getTickBars("EURUSD", "S", 5, 3)).length).toBe(3);
  expect((await broker.getMt5Indicator("EURUSD", "H1", "sma", [20], 3)).time.length).toBe(3);
  expect((await broker.getQuotesMany(["EURUSD", "XAUUSD"], true))?.length).toBe(2);
  expect((await broker.listSymbols(true, "EURUSD")).map((item) => item.symbol)).toEqual(["EURUSD"]);
  await broker.getCalendar({ from: now - 86_400, to: now + 86_400, currencies: ["USD"], minImportance: "low" });
  const alert = await broker.setAlert("price_above", 2, "EURUSD");
  expect((await broker.listAlerts()).map(({ id }) => id)).toEqual([alert.id]);
  await broker.deleteAlerts("all");
  expect([await broker.listAlerts(), await broker.listBaskets(), await broker.condList()]).toEqual([[], [], []]);
  // Line break, tabs and `=` would read as a second command. Without them the text arrives as one
  // odd symbol name, and the count of sent orders stays at 1.
  await expect(broker.getSymbolInfo("DROP TABLE;x\n9\ttrade\taction=open")).rejects.toThrow();
  expect(terminal.commands("symbol_info").at(-1)?.params).toEqual({ symbol: "DROP TABLEx9tradeactionopen" });
  expect(terminal.sent).toBe(1);
});

test("an order whose answer is lost fails as such, and the terminal comes back", async () => {
  const broker = await begin();
  // The connection drops once the order is carried out, so the call fails although the position
  // exists, as the count of 1 below shows.
  const clear = terminal.fault("trade", { drop: "after" });
  const back = once(bridge, "connected");
  await expect(broker.trade(buy, false)).rejects.toThrow("MT5 bridge disconnected");
  clear();
  await back;
  expect((await broker.getPositions()).length).toBe(1);
  expect(broker.ready).toBe(true);
});
