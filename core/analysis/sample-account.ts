/*
 * Builds account, symbol, position, order and deal records from defaults. Where a builder takes
 * facts, they are spread last and so override any default. Positions, orders and deals draw their
 * tickets from one counter, so the numbers depend on the order of the calls.
 */
import type { AccountInfo, Deal, PendingOrder, PendingType, Position, Side, SymbolInfo } from "../bridge/records.ts";

/* Records for tests and benchmarks, with round figures: a move of 1.0 on one lot of gold is 100 USD. */

export const unix = (time: string): number => Date.parse(`${time}Z`) / 1000;

let tickets = 0;

export const gold = (facts: Partial<SymbolInfo> = {}): SymbolInfo => ({
  symbol: "XAUUSD",
  bid: 2000,
  ask: 2000.5,
  spread: 50,
  digits: 2,
  point: 0.01,
  tick_size: 0.01,
  tick_value: 1,
  volume_min: 0.01,
  volume_max: 100,
  volume_step: 0.01,
  contract_size: 100,
  currency_base: "XAU",
  currency_profit: "USD",
  stops_level: 10,
  trade_allowed: true,
  ...facts,
});

export const account = (facts: Partial<AccountInfo> = {}): AccountInfo => ({
  login: 1,
  name: "Trader",
  server: "Paper",
  company: "Paper",
  currency: "USD",
  leverage: 100,
  balance: 10_000,
  equity: 10_000,
  profit: 0,
  margin: 0,
  free_margin: 10_000,
  margin_level: 0,
  trade_allowed: true,
  server_time: unix("2026-03-31T12:00"),
  ...facts,
});

/**
 * The fields that positions and pending orders share; each call uses up a ticket.
 */
const entry = (volume: number, price_open: number) => {
  return { ticket: ++tickets, symbol: "XAUUSD", volume, price_open, sl: 0, tp: 0, magic: 0, comment: "" };
};

/**
 * The current price starts at the opening price, and the profit is not worked out from either: a
 * test that needs one passes it in.
 */
export function position(type: Side, volume: number, price: number, facts: Partial<Position> = {}): Position {
  return { ...entry(volume, price), type, price_current: price, profit: 0, swap: 0, time: 0, ...facts };
}

export function order(type: PendingType, volume: number, price: number, symbol = "XAUUSD"): PendingOrder {
  return { ...entry(volume, price), symbol, type, time_setup: 0, time_expiration: 0 };
}

/**
 * A text time is read as UTC, a number is taken as seconds. Types other than BUY and SELL get no
 * symbol.
 */
export function deal(time: string | number, type: string, facts: Partial<Deal> = {}): Deal {
  return {
    ticket: ++tickets,
    position_id: 0,
    symbol: type === "BUY" || type === "SELL" ? "XAUUSD" : "",
    type,
    entry: "IN",
    volume: 1,
    price: 0,
    profit: 0,
    swap: 0,
    commission: 0,
    magic: 0,
    comment: "",
    time: typeof time === "string" ? unix(time) : time,
    ...facts,
  };
}

/** The close of a bought position whose opening is not among the deals. */
export const won = (time: string | number, profit: number, facts: Partial<Deal> = {}): Deal =>
  deal(time, "SELL", { entry: "OUT", position_id: ++tickets + 1000, profit, ...facts });

export const paid = (time: string | number, profit: number): Deal => deal(time, "BALANCE", { profit });

/** 100,000 of them, on every day. */
export function tenYearsOfDeals(start: number): Deal[] {
  // Openings lie 6300 seconds apart, which over 50,000 trades makes about 3,646 days. Each trade
  // closes 9000 seconds after it opens, so after the next one has opened: the list is not in time
  // order. Profits run through 2001 values from -9.90 to 10.10, the same on every run, and average
  // 0.10, or 0.03 after commission.
  const trades = Array.from({ length: 50_000 }, (_, i) => [
    deal(start + i * 6300, "BUY", { position_id: i + 1, commission: -0.07 }),
    deal(start + i * 6300 + 9000, "SELL", {
      position_id: i + 1,
      entry: "OUT",
      profit: ((i * 7919) % 2001) / 100 - 9.9,
    }),
  ]);
  // As they come from a terminal.
  return JSON.parse(JSON.stringify([paid(start, 10_000), ...trades.flat()]));
}
