/*
 * Checks how positions add up to net amounts for each symbol and currency. Each test overrides
 * fields of the sample records and passes positions, with a map of symbol data, to `exposure`. The
 * map's order matters: it sets the order in which currencies appear, while symbols are sorted by
 * the size of a 1% move.
 */
import { expect, test } from "vitest";
import { exposure } from "./exposure.ts";
import { gold, position } from "./sample-account.ts";

test("symbols by what a move does to them, currencies as they are met", () => {
  const forex = { contract_size: 100_000, tick_size: 0.00001, currency_base: "", currency_profit: "" };
  const infos = new Map([
    ["GBPUSD", gold({ ...forex, bid: 1.3, ask: 1.3 })],
    ["XAUUSD", gold({ bid: 1999, ask: 2001 })],
    ["EURUSD", gold({ ...forex, bid: 1.1, ask: 1.1 })],
  ]);
  // The GBPUSD lots cancel, 0.1 + 0.2 - 0.3, yet the row stays, with its floating -5 - 1 = -6.
  const positions = [
    position("BUY", 0.1, 1, { symbol: "GBPUSD", profit: -5, swap: -1 }),
    position("BUY", 0.2, 1, { symbol: "GBPUSD" }),
    position("SELL", 0.3, 1, { symbol: "GBPUSD" }),
    position("BUY", 0.1, 2000),
    position("SELL", 0.5, 1.1, { symbol: "EURUSD" }),
  ];
  const { per_symbol, per_currency } = exposure(positions, infos);
  expect(per_symbol.map(Object.values)).toEqual([
    ["EURUSD", 1, -0.5, "short", "EUR", "USD", -50_000, 55_000, -550, 0],
    ["XAUUSD", 1, 0.1, "long", "XAU", "USD", 10, 20_000, 200, 0],
    ["GBPUSD", 3, 0, "flat", "GBP", "USD", 0, 0, 0, -6],
  ]);
  // USD gets +55,000 from the sold euros and -20,000 from the bought gold, so 35,000.
  expect(per_currency.map(Object.values)).toEqual([
    ["GBP", 0, "flat"],
    ["USD", 35_000, "long"],
    ["XAU", 10, "long"],
    ["EUR", -50_000, "short"],
  ]);
});

test("a part of a coin isn't told as none", () => {
  const coin = gold({ contract_size: 1, currency_base: "BTC" });
  // Units are rounded to 4 places; with 2, 0.003 would read as 0.
  const { per_currency } = exposure([position("BUY", 0.003, 2000, { symbol: "BTCUSD" })], new Map([["BTCUSD", coin]]));
  expect(per_currency[0]).toEqual({ currency: "BTC", net_units: 0.003, direction: "long" });
});

test("on a cent account, pairs are counted in whole units of their currency", () => {
  const pair = { currency_base: "EUR", bid: 1, ask: 1 };
  const infos = new Map([
    ["EURUSDc", gold({ ...pair, contract_size: 100_000, currency_profit: "USC" })],
    ["EURJPYc", gold({ ...pair, contract_size: 1000, currency_profit: "JPY" })],
  ]);
  // -0.5 * 100,000 / 100 = -500 cancels 0.5 * 1000 = 500. Only the symbol priced in USC is
  // divided.
  const positions = [position("SELL", 0.5, 1, { symbol: "EURUSDc" }), position("BUY", 0.5, 1, { symbol: "EURJPYc" })];
  expect(exposure(positions, infos).per_currency[0]).toEqual({ currency: "EUR", net_units: 0, direction: "flat" });
});

test("an index is sold, not its currency", () => {
  const index = gold({ contract_size: 1, currency_base: "EUR", currency_profit: "EUR", bid: 24_000, ask: 24_000 });
  const { per_symbol, per_currency } = exposure(
    [position("SELL", 2, 24_000, { symbol: "DE40" })],
    new Map([["DE40", index]]),
  );
  // The notional still counts, 2 * 24,000, but nothing is added to EUR.
  expect(per_symbol[0]).toMatchObject({ base_currency: null, net_base_units: -2, notional_in_quote_currency: 48_000 });
  expect(per_currency).toEqual([]);
});
