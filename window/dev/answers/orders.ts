/*
 * Makes up open positions, pending orders and events. The positions are laid out at load by
 * formulas on their index, without profit; each get_positions then calls move, which sets new
 * prices and works out the profits. The orders and events stay as built. The position at index i
 * belongs to SYMBOLS[i % 3] throughout, so the array must keep its order.
 */
import type { ListedOrder, ListedPosition } from "../../closing/position-rules.ts";
import type { ListedEvent } from "../../orders/event-text.ts";
import { scene, type ToolAnswers } from "../fake-api.ts";
import { serverTime } from "./frame.ts";

/*
 * Scenes: "flat" no position, order or event · "hundred" and "crowd" (500) positions · "still" prices that don't move
 * · "grid" a grid of which one order has filled
 */

const SYMBOLS = [
  ["XAUUSD", 2350.42, 2, 100],
  ["EURUSD", 1.08512, 5, 100_000],
  ["USDJPY", 156.204, 3, 640],
] as const;

/**
 * The first matching scene wins; without one there are three positions, one for each symbol.
 */
const count = scene("flat") ? 0 : scene("hundred") ? 100 : scene("crowd") ? 500 : 3;

let positions: ListedPosition[] = Array.from({ length: count }, (_, i) => {
  const [symbol, price, digits] = SYMBOLS[i % 3];
  // Spreads the opening prices from 0.09% above to 0.11% below the current one. For i = 0 it is
  // about -2.12, so XAUUSD opened at 2352.54 and the BUY starts at a loss.
  const away = ((((i * 7919) % 200) - 90) * price) / 100_000;
  const type = i % 4 === 1 ? "SELL" : "BUY";
  // The remainders mix the cases: a third have no stop, another third no target, and one in five
  // is not our own and has magic 0.
  return {
    ticket: 51_204_388 + i * 13,
    symbol,
    type,
    volume: [0.1, 0.25, 0.07][i % 3],
    price_open: Number((price - away).toFixed(digits)),
    price_current: price,
    sl: i % 3 === 1 ? 0 : Number((price * (type === "BUY" ? 0.995 : 1.005)).toFixed(digits)),
    tp: i % 3 === 2 ? 0 : Number((price * (type === "BUY" ? 1.01 : 0.99)).toFixed(digits)),
    profit: 0,
    swap: i % 2 ? -0.42 : 0,
    magic: i % 5 === 2 ? 0 : 770_077,
    own: i % 5 !== 2,
    comment: "",
    time: serverTime((i + 1) * 1_800_000),
  };
});

const order = (
  ticket: number,
  type: ListedOrder["type"],
  price_open: number,
  time_expiration: string,
): ListedOrder => ({
  ticket,
  symbol: "XAUUSD",
  type,
  volume: 0.1,
  price_open,
  sl: price_open - 12,
  tp: 0,
  magic: 770_077,
  own: true,
  comment: "",
  time_setup: serverTime(3_600_000),
  time_expiration,
});
/**
 * A negative ago lies ahead, so the second order expires in two hours, while "GTC" has no expiry.
 */
const orders = scene("flat")
  ? []
  : [order(51_205_001, "BUY_LIMIT", 2338.5, "GTC"), order(51_205_002, "SELL_STOP", 2331.25, serverTime(-7_200_000))];
// The filled position and the three waiting orders share one comment, which is what ties them
// together as a grid. It needs a first position to mark.
if (scene("grid")) {
  const comment = "ZUV grid 3153012";
  positions[0].comment = comment;
  orders.push(
    ...[2348.5, 2346, 2343.5].map((at, i) => ({ ...order(51_205_010 + i, "BUY_LIMIT", at, "GTC"), comment })),
  );
}

/**
 * Each id is 25 minutes older than the one before. received_at is real UTC, but data.time is in
 * seconds on the server's clock, three hours ahead.
 */
const event = (id: number, kind: string, data: Record<string, unknown>): ListedEvent => ({
  id,
  kind,
  source: "push",
  account: null,
  received_at: new Date(Date.now() - id * 1_500_000).toISOString(),
  data: { ...data, time: Math.floor(Date.parse(serverTime(id * 1_500_000)) / 1000) },
});
const deal = { symbol: "XAUUSD", type: "SELL", volume: 0.1, price: 2348.1 };
const events = scene("flat")
  ? []
  : [
      event(1, "deal", { ...deal, entry: "OUT", reason: "TP", profit: 84.2 }),
      event(2, "deal", { ...deal, entry: "OUT", reason: "EXPERT", own: true, closed_here: true, profit: -12.5 }),
      event(3, "deal", { ...deal, type: "BUY", entry: "IN", reason: "MOBILE" }),
      event(4, "auto_sl", { symbol: "XAUUSD", ticket: 51_204_388, sl: 2345.5 }),
      event(5, "alert", { kind: "price_above", symbol: "EURUSD", threshold: 1.0875 }),
    ];

/** Each look finds other prices. */
function move(): void {
  positions = positions.map((position, i) => {
    const [, price, digits, worth] = SYMBOLS[i % 3];
    // Moves around the fixed price and not the last one, so prices jitter but never drift; XAUUSD
    // stays within about 0.06.
    const shift = scene("still") ? 0 : ((Math.random() - 0.5) * price) / 20_000;
    const price_current = Number((price + shift).toFixed(digits));
    const gained = (price_current - position.price_open) * (position.type === "BUY" ? 1 : -1);
    // worth is the gain of one lot per 1.0 of price. A 0.1 lot BUY from 2352.54 at 2350.42 makes
    // -2.12 × 100 × 0.1 = -21.20.
    return { ...position, price_current, profit: Math.round(gained * worth * position.volume * 100) / 100 };
  });
}

export const tools: ToolAnswers = {
  get_positions: () => {
    // Must come before the sums, so that the totals match the positions returned with them.
    move();
    const total_lots = positions.reduce((sum, { volume }) => sum + volume, 0);
    const floating_profit = positions.reduce((sum, { profit }) => sum + profit, 0);
    return { positions, summary: { open_positions: positions.length, total_lots, floating_profit, per_symbol: {} } };
  },
  get_pending_orders: () => ({ count: orders.length, orders }),
  get_events: () => ({ stored_total: events.length, events }),
};

/** One position, changed from outside: `touch(0, { sl: 2341 })`. */
const touch = (i: number, fields: Partial<ListedPosition>) => {
  // Shows at the next get_positions. A changed price_current or profit is overwritten there, other
  // fields last.
  positions = positions.with(i, { ...positions[i], ...fields });
};
// Makes touch callable from the browser's console.
Object.assign(globalThis, { touch });
