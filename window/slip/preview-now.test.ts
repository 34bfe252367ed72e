/*
 * Sets previews made earlier against one fixed picture of the broker and checks what the slip
 * shows by then: results, texts, levels and warnings follow the present, while what a yes sends
 * stays. A table covers changes to what already exists; the tests after it cover hedges, the
 * closed result of a grid, and new orders, whose loss at the stop comes from lostAtStop. The cases
 * share these fixtures and spread them into variants, so another price, volume or swap here shifts
 * the expected sums of many rows.
 */
import { expect, test } from "vitest";
import { because } from "../../shared/refusals/refusals.ts";
import type { SlipPreview } from "./preview.ts";
import { lostAtStop, previewNow, type Surroundings } from "./preview-now.ts";

/**
 * An sl of 0 means no stop. That is why a preview which still keeps a stop at 4788 has to show one
 * that stays at 0.
 */
const position = {
  ticket: 7,
  symbol: "XAUUSD",
  type: "BUY",
  volume: 0.1,
  price_open: 4800,
  price_current: 4790,
  sl: 0,
  tp: 4850,
};
/**
 * Profit and swap add up to -104, 20, 500 and 0. The sums in the table are made of these: tickets
 * 7 and 8 give -84, and with ticket 9 it is 416.
 */
const open = [
  { ...position, profit: -100, swap: -4 },
  { ...position, ticket: 8, profit: 20, swap: 0 },
  { ...position, ticket: 9, profit: 500, swap: 0 },
  { ...position, ticket: 3, symbol: "EURUSD", profit: 0, swap: 0 },
];
/**
 * Has no swap, and must not get one: previewNow takes an entry with that key for an open position
 * and would measure its levels as those of one.
 */
const order = { ...position, type: "BUY_LIMIT", ticket: 5, price_open: 4700, sl: 4690 };
/**
 * Its results count from the limit price 4812 and not from the trigger 4800: the stop at 4820
 * loses 8 in price, which is 80 for 0.1 lots.
 */
const stopLimit = { ...order, ticket: 4, type: "SELL_STOP_LIMIT", price_open: 4800, limit_price: 4812, sl: 4820 };
/**
 * One tick of 0.01 is worth 1 a lot, so a move of 1 in price brings 10 for 0.1 lots. A target at
 * 4830 for the buy at 4800 thus gives 300, and 296 with the swap of -4.
 */
const now = {
  positions: open,
  orders: [order, stopLimit],
  facts: { tick_value: 1, tick_size: 0.01, bid: 4790, ask: 4792 },
  grid: { positions: [], waiting: 1 },
} as unknown as Surroundings;
/**
 * At 14 a lot, 0.1 lots cost 1.4. EURUSD is left out on purpose, so that a close of it is named as
 * one whose commission isn't known.
 */
const charged = { commission_per_lot: { XAUUSD: 14 } };
/**
 * A level that the change leaves alone. Both its ends move to what the entry has now, while a
 * level that is changed keeps its `to` and has just its `from` renewed.
 */
const stays = (level: number) => ({ from: level, to: level, stays: true });

// A row holds its name, the preview as it was made and the fields that must have followed. Take
// the part of a position: 0.05 lots were asked of 0.2 and 0.1 are left, so the 0.05 stays and
// brings half of -104, which is -52. Of the overtaken stops, 4685 was a tightening from 4680 but
// would loosen the 4690 of now, so it is reported; 4695 is still tighter and isn't.
test.each<[string, object, object]>([
  [
    "a close shows what it would bring now, and only the lots that are left",
    { about: { action: "close", ticket: 7 }, order: "CLOSE 0.2 of BUY 0.2 XAUUSD (ticket 7)", volume: 0.2 },
    { order: "CLOSE 0.1 of BUY 0.1 XAUUSD (ticket 7)", estimated_result: -104, swap_included: -4, price_now: 4790 },
  ],
  [
    "a part of a position stays a part",
    { about: { action: "close", ticket: 7 }, order: "CLOSE 0.05 of BUY 0.2 XAUUSD (ticket 7)", volume: 0.05 },
    {
      order: "CLOSE 0.05 of BUY 0.1 XAUUSD (ticket 7)",
      estimated_result: -52,
      swap_included: -2,
      resized: [{ ticket: 7, from: 0.2, to: 0.1 }],
    },
  ],
  [
    "a close with the commission of the lots that are left",
    {
      about: { action: "close", ticket: 7 },
      ...{ order: "CLOSE 0.5 of BUY 0.5 XAUUSD (ticket 7)", volume: 0.5, commission: 7, ...charged },
    },
    { commission: 1.4 },
  ],
  [
    "many that close, one of them of a symbol whose commission nobody knows",
    { about: { action: "close_many" }, tickets: [7, 8, 3], commission: 12.6, ...charged },
    { commission: 2.8, commission_not_known_for: ["EURUSD"] },
  ],
  ["many that close", { about: { action: "close_many" }, tickets: [7, 8, 1] }, { estimated_result: -84, positions: 2 }],
  [
    "only the winners",
    { about: { action: "close_many" }, tickets: [7, 8], only_profit: true },
    { estimated_result: 20 },
  ],
  [
    "a grid, one of whose orders has filled since, and another only in part",
    {
      about: { action: "grid_close_all" },
      grid_action: "close_all",
      steps: ["order 9", "order 8", "positions 7, 8"],
      orders: 2,
    },
    { estimated_result: 416, positions: 3, orders: 1 },
  ],
  [
    "a new target, while the stop was removed by hand",
    {
      about: { action: "modify", ticket: 7 },
      ...{ order: "MODIFY BUY 0.2 XAUUSD (ticket 7)", opened_at: 4790 },
      ...{ sl: stays(4788), tp: { from: 4820, to: 4830 }, result_at_sl: -240 },
    },
    {
      ...{ order: "MODIFY BUY 0.1 XAUUSD (ticket 7)", opened_at: 4800 },
      sl: stays(0),
      tp: { from: 4850, to: 4830 },
      result_at_sl: null,
      result_at_tp: 296,
      overtaken: [{ name: "tp", from: 4820, to: 4850 }],
    },
  ],
  [
    "a break-even, with the swap that was charged since",
    {
      about: { action: "auto", ticket: 7 },
      ...{ order: "AUTOMATIC STOP for BUY 0.5 XAUUSD (ticket 7)", commission: 7, ...charged },
      ...{ break_even: { when_price_reaches: 4805, stop_moves_to: 4800.3 }, result_at_break_even: 3 },
    },
    {
      order: "AUTOMATIC STOP for BUY 0.1 XAUUSD (ticket 7)",
      ...{ price_now: 4790, result_at_break_even: -1, swap_included: -4, commission: 1.4 },
    },
  ],
  [
    "a cancel of what still waits of an order",
    { about: { action: "cancel", ticket: 5 }, order: "CANCEL BUY_LIMIT 0.5 XAUUSD at 4700 (ticket 5)" },
    { order: "CANCEL BUY_LIMIT 0.1 XAUUSD at 4700 (ticket 5)" },
  ],
  [
    "a new stop, while the old one was tightened by hand",
    { about: { action: "modify_order", ticket: 5 }, price: stays(4700), sl: { from: 4680, to: 4685 } },
    { overtaken: [{ name: "sl", from: 4680, to: 4690 }] },
  ],
  [
    "a new stop that is tighter all the same",
    { about: { action: "modify_order", ticket: 5 }, price: stays(4700), sl: { from: 4680, to: 4695 } },
    { sl: { from: 4690, to: 4695 }, overtaken: [] },
  ],
  [
    "a new stop of an order whose price was moved",
    {
      about: { action: "modify_order", ticket: 5 },
      ...{ price: stays(4720), sl: { from: 4690, to: 4680 }, tp: stays(0), result_at_sl: -400 },
    },
    { price: stays(4700), sl: { from: 4690, to: 4680 }, tp: stays(4850), result_at_sl: -200, result_at_tp: 1500 },
  ],
  [
    "a new target of a stop-limit order, from its limit price",
    { about: { action: "modify_order", ticket: 4 }, sl: stays(4820), tp: { from: 4780, to: 4779 } },
    { result_at_sl: -80, result_at_tp: 330 },
  ],
  [
    "a stop-limit order whose trigger was reached meanwhile, which is a limit order now",
    {
      about: { action: "modify_order", ticket: 5 },
      order: "MODIFY BUY STOP LIMIT 0.1 XAUUSD (order 5)",
      ...{ price: stays(4720), limit_price: 4700, sl: { from: 4690, to: 4680 } },
    },
    { order: "MODIFY BUY LIMIT 0.1 XAUUSD (order 5)", price: stays(4700), limit_price: undefined },
  ],
  [
    "a new stop that the price has passed",
    { about: { action: "modify", ticket: 7 }, sl: { from: 0, to: 4790 }, tp: stays(4850) },
    { passed: 4790 },
  ],
  [
    "a new target that the price has passed",
    { about: { action: "modify", ticket: 7 }, sl: stays(0), tp: { from: 4850, to: 4789 } },
    { passed: 4789 },
  ],
  [
    "a waiting order's new price that the price has passed",
    { about: { action: "modify_order", ticket: 5 }, price: { from: 4700, to: 4792 }, sl: stays(4690) },
    { passed: 4792 },
  ],
  [
    "a waiting order's new stop, which is its own price's affair",
    { about: { action: "modify_order", ticket: 5 }, price: stays(4700), sl: { from: 4690, to: 4695 } },
    { passed: undefined },
  ],
  [
    "many that lose their stop, by what they are",
    { about: { action: "bulk_clear_sl" }, bulk_action: "clear_sl", steps: ["position 8", "order 5"] },
    { entries: [order, open[1]] },
  ],
])("%s", (_, preview, shown) => {
  // The default estimate is there because a close without a numeric one gives undefined. Fields
  // that a row doesn't list go unchecked.
  expect(previewNow({ estimated_result: 576, ...preview } as unknown as SlipPreview, now)).toMatchObject(shown);
});

test("a close tells what it leaves alone of a hedge as that is by now, and names what it still closes", () => {
  const sell = { ticket: 6, symbol: "XAUUSD", type: "SELL", volume: 0.3, sl: 0, profit: 1, swap: 0 };
  const buy = { ...sell, ticket: 5, type: "BUY" };
  // `volume` is the part of the buy that loses its cover, and `stops` tells whether that side has
  // a stop.
  const loosened = (volume: number, stops: string) =>
    because("hedge_loosened", { symbol: "XAUUSD", side: "BUY", volume, stops } as never);
  const shown = (preview: object, ...positions: object[]) =>
    previewNow({ estimated_result: 1, ...preview } as unknown as SlipPreview, {
      ...now,
      positions: positions as never,
    });

  const part = {
    about: { action: "close", ticket: 6 },
    ...{ order: "CLOSE 0.1 of SELL 0.3 XAUUSD (ticket 6)", volume: 0.1, why: [loosened(0.1, "none")] },
  };
  // The preview said "none", but the buy has a stop at 4700 by now. The old reason must be
  // replaced, not joined by a second one.
  expect(shown(part, sell, { ...buy, sl: 4700 })?.why).toEqual([loosened(0.1, "all")]);
  // With the buy gone there is no hedge left to loosen, so the old reason has to go as well.
  expect(shown(part, sell)?.why).toEqual([]);

  const many = { about: { action: "close_many" }, tickets: [6, 7, 8], order: "CLOSE 3 positions: XAUUSD, EURUSD" };
  // Ticket 7 is gone, and with it one of the three. The two sells of 0.3 lots together uncover 0.6
  // of the buy, and the symbols are listed from what is still open.
  expect(shown(many, sell, { ...sell, ticket: 8 }, { ...buy, volume: 0.6 })).toMatchObject({
    order: "CLOSE 2 positions: XAUUSD",
    why: [loosened(0.6, "none")],
  });
});

test("what closes of a grid is missing from neither figure: its closed result is unknown until it has followed", () => {
  const asked = { about: { action: "grid_close_all" }, grid_action: "close_all", steps: ["positions 7, 8"] };
  const preview = { ...asked, closed_result: -4, estimated_result: -84 } as unknown as SlipPreview;
  // Ticket 7 has left the open positions in both cases; what differs is whether the grid's own
  // list has followed.
  const closedWith = (positions: typeof open, closed_result: number) =>
    previewNow(preview, { ...now, positions: now.positions?.slice(1), grid: { positions, closed_result, waiting: 0 } })
      ?.closed_result;
  // The grid still lists ticket 7, so its -104 is in neither figure yet. NaN marks the sum as
  // unknown, where -4 would look like a final result.
  expect(closedWith(open.slice(0, 2), -4)).toBeNaN();
  // Once the grid has followed, the -104 of ticket 7 has joined the earlier -4.
  expect(closedWith(open.slice(1, 2), -108)).toBe(-108);
});

test("a new order is warned of the day's loss at the stops as that is by now, a grid with all its orders", () => {
  const ofDay = (loss: number) =>
    because("day_loss_at_stops", { limit: "max_daily_loss_usd", loss, most: 50, unstopped: 0 });
  const news = because("news_unread", { limit: "news_block_minutes", pause: 5 });
  const about = { action: "open", type: "market", side: "BUY", symbol: "EURUSD" };
  const preview = { about, sl: 1.1, loss_if_sl: -25, why: [ofDay(60), news] } as unknown as SlipPreview;
  const whyNow = (day: Surroundings["day"]) => previewNow(preview, { ...now, day })?.why;
  // Undefined means the day hasn't been read, so the preview's warning stays. An empty list is an
  // answer and removes it. A new warning goes behind the reasons that are kept.
  expect([undefined, [], [ofDay(70)]].map(whyNow)).toEqual([preview.why, [news], [news, ofDay(70)]]);

  // The commission adds to the loss: 7 and 25 make 32.
  expect(lostAtStop({ ...preview, commission: 7 })).toEqual({ symbol: "EURUSD", sl: 1.1, loss: 32 });
  // A loss at the moved price takes the place of the preview's 25.
  expect(lostAtStop(preview, { atStop: -45 })).toEqual({ symbol: "EURUSD", sl: 1.1, loss: 45 });
  const grid = { about: { ...about, action: "grid" }, legs: [{ sl: 1.1 }, { sl: 1.09 }], loss_if_all_sl: -40 };
  // For a buy, the farthest stop is the lowest, 1.09; a sell would take the highest.
  expect(lostAtStop(grid as unknown as SlipPreview)).toEqual({ symbol: "EURUSD", sl: 1.09, loss: 40 });
  expect(lostAtStop({ ...preview, sl: null, loss_if_sl: null } as unknown as SlipPreview)).toBeUndefined();
});

test("a new grid is warned of its margin at the price of now, also where its preview wasn't", () => {
  const legs = [
    { type: "market", price: 4780.2, volume: 0.1 },
    { type: "limit", price: 4778.2, volume: 0.1 },
  ];
  const news = because("news_unread", { limit: "news_block_minutes", pause: 5 });
  const near = (level: number) => because("near_margin_call", { level, call: 100 });
  const about = { action: "grid", side: "BUY", symbol: "XAUUSD" };
  const preview = { about, legs, margin: 955.84, why: [near(102), news] } as unknown as SlipPreview;
  const funds = { currency: "USD", equity: 1000, margin: 0, free_margin: 1000, margin_call_level: 100 };
  const whyAt = (ask: number, equity = 1000) => {
    // The first leg opens at the market and so takes this ask as its price, while the limit leg
    // keeps 4778.2.
    const facts = { ...now.facts, bid: ask - 0.2, ask } as Surroundings["facts"];
    const around = { positions: [], orders: [], facts, funds: { ...funds, equity, free_margin: equity } };
    return previewNow(preview, { ...now, ...around })?.why;
  };
  expect(whyAt(4780.2)).toEqual([news, near(102)]);
  // A first order that opens 1 higher has lost 10 more by the time the limit order fills, which
  // brings the level down from 102 to 101.
  expect(whyAt(4781.2)).toEqual([news, near(101)]);
  // Enough equity gives an empty answer, and that also removes the warning the preview came with.
  expect(whyAt(4780.2, 5000)).toEqual([news]);
  const short = because("grid_margin_short", { margin: 955.84, free: 916, currency: "USD" });
  // When the limit fills at 4778.2 the bid is 4778: the first order has lost 82 and the second 2.
  // Of 1000 that leaves 916, less than the margin of 955.84.
  expect(whyAt(4786.2)).toEqual([news, short]);
  // Without the account's funds no margin can be told anew, so the preview's reasons stay as they
  // were, in their order.
  expect(previewNow(preview, { ...now, positions: [], funds: undefined })?.why).toEqual(preview.why);
});
