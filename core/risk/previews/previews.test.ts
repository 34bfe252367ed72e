/*
 * Previews trades through a guard on a paper account, and checks what is told, what is refused and
 * what leaves for the broker. A test gets `guard` and `paper` from paperGuard with the risk limits
 * it needs, puts positions, waiting orders, deals or news on the account, and then asks the guard.
 * The account is live: what a test changes between two calls shows in the next answer, so the
 * order of the steps matters. A preview gives a token, and confirming it puts the request into
 * `paper.sent`, as quickOpen and closeAll do without one. What runs inside
 * `begin(callerNamed("mcp"), …)` counts as asked by an AI.
 */
import { describe, expect, test } from "vitest";
import type { Reason } from "../../../shared/refusals/wording.ts";
import type { RiskLimits } from "../../../shared/risk.ts";
import type { CalendarEvent, Deal, PendingOrder, Position } from "../../bridge/records.ts";
import { begin, callerNamed } from "../../call/call.ts";
import { autoStops } from "../auto-stops.ts";
import { leftAtStops } from "../loss.ts";
import { paperGuard } from "../paper-account.ts";
import { insideHours } from "../timing.ts";
import type { NewOrder } from "./new-order.ts";
import "../../../test/owners-call.ts";

/**
 * Without a stop and at 0.1 lot, so that a price move of 1 is 10 USD. Other tests spread this
 * order and rely on both: a changed volume here would shift their expected losses.
 */
const buy: NewOrder = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1 };
const sell: NewOrder = { ...buy, side: "SELL" };

// Gold stands at 2000 / 2000.5, 0.1 lot moves 10 USD for each whole price, stops keep 0.1 away.
test.each<[string, NewOrder, Partial<RiskLimits>, string | undefined]>([
  [
    "several reasons",
    { ...buy, volume: 2 },
    { allowed_symbols: ["EURUSD"] },
    "Not allowed:\n- XAUUSD is not in the allowed symbols (EURUSD)\n- volume 2 is above the limit of 1 lot per order",
  ],
  ["no number", { ...buy, volume: Number.NaN }, {}, "volume NaN is above the limit of 1 lot per order"],
  [
    "more than the symbol takes",
    { ...buy, volume: 101 },
    { max_lot_per_order: 200 },
    "volume 101 is above the symbol maximum 100",
  ],
  ["off the step", { ...buy, volume: 0.015 }, {}, "volume must be a multiple of 0.01"],
  [
    "a market order that expires",
    { ...buy, expires_in_minutes: 5 },
    {},
    "expires_in_minutes only applies to pending orders",
  ],
  [
    "a stop whose thousands were parted, and read as decimals",
    { ...buy, sl: 1.95 },
    {},
    "sl takes a price, and 1.95 is none for XAUUSD at 2000.25. In price, 1.95 points are 0.02",
  ],
  ["a stop as far away as its user likes", { ...buy, sl: 20 }, {}, undefined],
  ["a pending order without price", { ...buy, type: "limit" }, {}, "price is required for a pending order"],
  [
    "a BUY LIMIT at the bid",
    { ...buy, type: "limit", price: 2000 },
    {},
    "a BUY LIMIT must be below the current bid 2000",
  ],
  [
    "a BUY STOP at the ask",
    { ...buy, type: "stop", price: 2000.5 },
    {},
    "a BUY STOP trigger must be above the current ask 2000.5",
  ],
  [
    "a stop-limit the wrong way",
    { ...buy, type: "stop_limit", price: 2010, limit_price: 2011 },
    {},
    "a BUY STOP LIMIT needs limit_price at or below the trigger price",
  ],
  [
    "a wrong and close stop",
    { ...sell, sl: 1999.95 },
    {},
    "Not allowed:\n- SL 1999.95 must be above 2000 for a SELL\n- SL is closer than the broker minimum distance (10 points, 0.1 in price)",
  ],
  ["a wide spread", buy, { max_spread_points: 49 }, "spread is 50 points; the limit is 49"],
  [
    "risk without a stop",
    buy,
    { max_risk_per_trade_usd: 100 },
    "a stop loss is required: the limit is 100 USD of risk per order",
  ],
  [
    "the spread, which a waiting order with a nearer stop loses",
    { ...buy, type: "limit", price: 1990, sl: 1989.8 },
    { max_risk_per_trade_usd: 4 },
    "loss at the stop is 5 USD; the limit is 4 USD per order",
  ],
  ["risk at its limit", { ...buy, sl: 1990.5 }, { max_risk_per_trade_usd: 100 }, undefined],
  [
    "risk above it",
    { ...buy, sl: 1990.4 },
    { max_risk_per_trade_usd: 100 },
    "loss at the stop is 101 USD; the limit is 100 USD per order",
  ],
  [
    "a stop on the wrong side, where nothing is lost",
    { ...buy, sl: 2020 },
    { max_risk_per_trade_usd: 100 },
    "SL 2020 must be below 2000.5 for a BUY",
  ],
  ["outside the hours", buy, { trading_hours_wib: "20:00-06:00" }, "new orders are only allowed 20:00-06:00 WIB"],
])("a new order with %s", async (_, order, limits, refusal) => {
  // Losses are worked out from the side at which the order fills: a BUY at 2000.5 with its stop at
  // 1990.4 loses 10.1 in price, 101 USD, and at 1990.5 exactly the 100 that are allowed. The
  // waiting order at 1990 with its stop at 1989.8 would lose 2 USD by distance, but the spread of
  // 0.5 alone costs 5.
  const { guard, rows, paper } = paperGuard(limits);
  const preview = guard.previewOpen(order);
  if (refusal === undefined) return expect((await preview).confirm_token).toBeTruthy();
  // The whole message is compared, not a part of it, so a second reason that slips in fails the
  // row. One reason stands alone; several come as a list under "Not allowed:".
  await expect(preview).rejects.toHaveProperty("message", refusal);
  expect(rows).toMatchObject([{ outcome: "rejected", action: "open", symbol: "XAUUSD" }]);
  // The limits are checked before the expert is asked: an order that breaks them costs no round
  // trip, yet it is still written down as rejected.
  expect(paper.asked).not.toContain("validate");
});

test("a lot whose stop costs more than there is on the account is warned of", async () => {
  const { guard, paper } = paperGuard();
  const order = { ...buy, volume: 1, sl: 1900.5 };
  // One lot from 2000.5 to 1900.5 loses 100 in price at 100 USD each, so 10,000 USD. Equity of
  // just that much gives no warning; one dollar less does.
  paper.account.equity = 10_000;
  expect((await guard.previewOpen(order)).warnings).toEqual([]);
  paper.account.equity = 9999;
  expect((await guard.previewOpen(order)).warnings).toEqual([
    expect.stringContaining("stop-out comes before this stop"),
  ]);
});

test("a pending order keeps its price, its lifetime and its stop on the broker's clock", async () => {
  const { guard, paper } = paperGuard();
  const preview = await guard.previewOpen({
    ...buy,
    type: "stop_limit",
    price: 2010,
    limit_price: 2009,
    sl: 2000,
    expires_in_minutes: 60,
  });
  // The loss counts from the limit price, where the order fills, and not from its trigger: 2009 to
  // 2000 is 9 in price, 90 USD for 0.1 lot. From 2010 it would be 100.
  expect(preview).toMatchObject({
    order: "BUY STOP LIMIT 0.1 XAUUSD",
    trigger_price: 2010,
    entry_price: 2009,
    expires_at_server_time: "2026-01-06T15:05:09Z",
    loss_if_sl: -90,
  });
  await guard.confirm(preview.confirm_token);
  // The lifetime was given in minutes and leaves as a moment on the server's clock, in seconds: 60
  // minutes become 3600 on top of the server time.
  expect(paper.sent).toMatchObject([{ price: 2010, stoplimit: 2009, expiration: paper.account.server_time + 3600 }]);
});

test("a new order tells the commission of the last position that was closed whole", async () => {
  const { guard, paper } = paperGuard();
  const time = paper.account.server_time - 86_400;
  const deal = { symbol: "XAUUSD", type: "BUY", profit: 0, swap: 0, volume: 0.1, own: true, time } as Deal;
  // Position 1 is the one that counts: 0.7 on entry, 0.6 and a fee of 0.1 on exit make 1.4 for 0.1
  // lot, so 14 per lot. Position 2 has no exit yet, so its costs aren't complete, and position 3
  // is of another symbol.
  paper.deals = [
    { ...deal, position_id: 1, entry: "IN", commission: -0.7 },
    { ...deal, position_id: 1, entry: "OUT", commission: -0.6, fee: -0.1 },
    { ...deal, position_id: 2, entry: "IN", commission: -9 },
    { ...deal, position_id: 3, entry: "IN", commission: -9, symbol: "EURUSD" },
    { ...deal, position_id: 3, entry: "OUT", commission: 0, symbol: "EURUSD" },
  ];
  // Half the volume of the closed position, so half of its 1.4.
  expect(await guard.previewOpen({ ...buy, volume: 0.05 })).toMatchObject({ commission: 0.7 });
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 2, step: 2, volume: 0.05 } as const;
  // Two orders of 0.05 lot cost 1.4 together, which is all that the basket is to earn. The target
  // would leave nothing, and the preview says so.
  expect(await guard.previewGrid({ ...grid, tp_mode: "basket", basket_profit: 1.4 })).toMatchObject({
    commission: 1.4,
    why: expect.arrayContaining([{ code: "grid_target_in_commission", facts: expect.anything() }]),
  });

  // An AI that closes reads of which symbols nobody knows it.
  const tickets = ["XAUUSD", "GBPUSD"].map((symbol) => paper.hold({ symbol, volume: 0.1 }).ticket);
  // GBPUSD has no closed position to learn from. Its commission is named as unknown instead of
  // being counted as 0, so the 1.4 covers the gold position alone.
  expect(await begin(callerNamed("mcp"), () => guard.previewCloseMany(tickets))).toMatchObject({
    commission: 1.4,
    commission_not_known_for: ["GBPUSD"],
    commission_per_lot: { XAUUSD: 14 },
  });
});

test("the day's loss counts a position by its own deals, also when it was closed by hand", async () => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50 });
  const today = paper.account.server_time - 3600;
  const deal = { symbol: "XAUUSD", profit: 0, swap: 0, commission: 0, position_id: 7 } as Deal;
  // Yesterday's deal is there to mark position 7 as the assistant's own. Its exit by hand today
  // carries magic 0 and still counts, with 39 lost and 1 of commission. Position 8 has no such
  // mark, so its 500 stay out of the day.
  paper.deals = [
    { ...deal, time: today - 86_400, own: true } as Deal,
    { ...deal, time: today, magic: 0, profit: -39, commission: -1 },
    { ...deal, time: today, magic: 0, profit: -500, position_id: 8 },
  ];
  // With the 40 from closed trades, a floating loss of 9.99 leaves one cent and the order passes.
  // At 10 the sum is 50, and reaching the limit is enough for a refusal.
  const held = paper.hold({ profit: -9.99 });
  await guard.previewOpen(buy);
  paper.positions = [{ ...held, profit: -10 }];
  await expect(guard.previewOpen(buy)).rejects.toThrow(
    "the assistant is 50 USD down today (closed trades and charged costs -40, floating -10); the daily limit is 50 USD",
  );
  // The lost connection has to be the first blocker, ahead of the daily limit that holds at the
  // same time. It is restored before the next check, which expects the limit as the one blocker.
  paper.account.broker_connected = false;
  expect((await guard.budget()).blockers[0]).toContain("MT5 is not connected to the broker's server");
  paper.account.broker_connected = true;
  expect(await guard.budget()).toMatchObject({
    can_open_now: false,
    blockers: ["the daily loss limit is reached"],
    daily_loss: { result_today_usd: -50, left_usd: 0 },
  });
  // Once the day is at its limit, an order that already waits can still fill and lose more. Both
  // the refusal and the budget tell of it.
  paper.wait({});
  await expect(guard.previewOpen(buy)).rejects.toThrow("1 pending order(s) can still fill");
  expect(await guard.budget()).toMatchObject({ why: [{ code: "day_loss_waiting", facts: { orders: 1 } }] });
});

test.each<[string, Partial<Position>, Partial<PendingOrder> | undefined, number?]>([
  ["an order", { profit: -25 }, undefined, 1],
  ["one that the day has room for", { profit: -24.9 }, undefined],
  ["one beside a position that may still lose more", { profit: 5, volume: 0.1, sl: 1997.5 }, undefined, 0],
  ["one beside a position whose stop leaves room", { profit: 5, volume: 0.1, sl: 1997.6 }, undefined],
  ["one beside a position without a stop", { volume: 0.1, price_open: 2000.5 }, undefined, 1],
  ["one beside another that waits", { sl: 2000 }, { volume: 0.1, sl: 1987.5 }, 0],
  ["one beside another that waits without a stop", { sl: 2000 }, { volume: 0.1, price_open: 2000.5 }, 1],
  ["one whose stop comes before another order", { sl: 2000 }, { volume: 1, price_open: 1997 }],
])("%s is told whether the stops would end the day", async (_, held, waits, unstopped) => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50 });
  paper.hold(held);
  if (waits) paper.wait(waits);
  // The new order loses 2.5 in price, 25 USD, so the rest of the account has to bring another 25
  // to reach the 50 of the day. A floating loss of 25 does, 24.9 doesn't. A stop at 1997.5 does as
  // well, even though the position shows a gain of 5 now; one at 1997.6 leaves a dollar.
  const { loss_if_sl, why = [] } = await guard.previewOpen({ ...buy, sl: 1998 });
  // `unstopped` counts the entries without a stop. Such an entry is valued where the new stop
  // lies: 0.1 lot from 2000.5 down to 1998 is another 25 USD. An order waiting at 1997 adds
  // nothing, since the price meets the stop at 1998 first.
  const facts = { limit: "max_daily_loss_usd", loss: 50, most: 50, unstopped };
  // Adding to a position of the same side is told as a reason of its own and has nothing to do
  // with the day's loss.
  const told = why.filter(({ code }) => code !== "adds_to_held");
  expect([loss_if_sl, told]).toEqual([-25, unstopped === undefined ? [] : [{ code: "day_loss_at_stops", facts }]]);
  // A slip that waits asks again.
  expect((await guard.budget({ symbol: buy.symbol, sl: 1998, loss: 25 })).why ?? []).toEqual(told);
});

test("the day loses the commission of a new order as well, and that of closing what is open", async () => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50 });
  const time = paper.account.server_time - 2 * 86_400;
  const closed = {
    symbol: "XAUUSD",
    type: "BUY",
    position_id: 7,
    volume: 1,
    magic: 0,
    profit: 0,
    swap: 0,
    time,
  } as Deal;
  // One lot cost 20 to open and 10 to close. The deals are two days old, so they give the rates
  // without counting as a loss of today.
  paper.deals = [
    { ...closed, entry: "IN", commission: -20 },
    { ...closed, entry: "OUT", commission: -10 },
  ];
  paper.hold({ profit: -21, volume: 0.1 });
  const { loss_if_sl, commission, why } = await guard.previewOpen({ ...buy, sl: 1998 });
  // The 50 are made up of 25 at the stop, 3 of commission for the new 0.1 lot, 21 that float, and
  // 1 for closing the open 0.1 lot at 10 per lot. Without any one of these parts the sum stays
  // below the limit.
  const facts = { limit: "max_daily_loss_usd", loss: 50, most: 50, unstopped: 1 };
  expect([loss_if_sl, commission]).toEqual([-25, 3]);
  expect(why).toContainEqual({ code: "day_loss_at_stops", facts });
  const perLot = { info: paper.symbols.get("XAUUSD")!, sl: 1998, loss: 270, volume: 1 };
  // Of the 50, the floating 21 and the 1 for closing are gone, which leaves 28. A lot loses 270 at
  // its stop and 30 in commission, so 270 of 300, or 0.9, of what is left may go to the price
  // move.
  expect(await leftAtStops(guard, perLot)).toEqual({ left: 28, part: 0.9 });
});

test.each([
  ["the other stops would end the day", -25, 1997.5, true],
  ["its spread alone does", -46, 2000, true],
  ["something is left", -44, 2000, false],
])("an order without a stop is told where %s", async (_, profit, sl, isTold) => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50 });
  const time = paper.account.server_time - 3600;
  paper.deals = [{ symbol: "XAUUSD", profit, swap: 0, commission: 0, position_id: 7, time, own: true } as Deal];
  // This order has no stop, so just its spread of 5 USD can be counted. Closed losses of 25 and 25
  // more at the stop at 1997.5 use up the 50 before that. With the stop at 2000 the position adds
  // nothing, and the spread decides: 46 and 5 pass the limit, 44 and 5 stay below it.
  paper.hold({ volume: 0.1, sl });
  const { spread_cost, why = [] } = await guard.previewOpen(buy);
  expect([spread_cost, why.some(({ code }) => code === "day_loss_none_left")]).toEqual([5, isTold]);
});

test("a gain that no stop holds makes no room for the day's losses", async () => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50 });
  const time = paper.account.server_time - 3600;
  paper.deals = [{ symbol: "XAUUSD", profit: -25, swap: 0, commission: 0, position_id: 7, time, own: true } as Deal];
  // A floating gain of 500 without a stop can be gone by the time the other stops are hit, so it
  // is counted as 0 and not set against the 25 lost today and the 25 at the new stop.
  paper.hold({ symbol: "EURUSD", profit: 500 });
  const { why } = await guard.previewOpen({ ...buy, sl: 1998 });
  const facts = { limit: "max_daily_loss_usd", loss: 50, most: 50, unstopped: 1 };
  expect(why).toEqual([{ code: "day_loss_at_stops", facts }]);
});

test("positions without a stop that hold each other lose nothing more by the day's end", async () => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50 });
  // Equal volumes on both sides at one price: down at 1998 the BUY loses what the SELL gains.
  // Adding up the losing side alone would reach 50 with the new order and warn for no reason.
  for (const type of ["BUY", "SELL"] as const) paper.hold({ type, volume: 0.1, price_open: 2000.5 });
  expect((await guard.previewOpen({ ...buy, sl: 1998 })).why).not.toContainEqual(
    expect.objectContaining({ code: "day_loss_at_stops" }),
  );
});

test("a stop that moves away is told once the stops together would end the day, also that of a waiting order", async () => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50 });
  const { ticket } = paper.hold({ volume: 0.1, sl: 1998 });
  const waiting = paper.wait({ volume: 0.1, sl: 1988 });
  // Keeps the one reason that this test is about, as a preview may carry others.
  const ofDay = ({ why = [] }: { why?: readonly Reason[] }) => why.filter(({ code }) => code === "day_loss_at_stops");
  // From 2000 the stop at 1998 risks 20 USD, and the waiting order risks 20 from 1990 to 1988.
  // Moving the first to 1997.5 makes 45 together, which the day still bears; 1996 makes 60.
  expect(ofDay(await guard.previewModify(ticket, 1997.5))).toEqual([]);
  const told = [
    { code: "day_loss_at_stops", facts: { limit: "max_daily_loss_usd", loss: 60, most: 50, unstopped: 0 } },
  ];
  expect(ofDay(await guard.previewModify(ticket, 1996))).toEqual(told);
  expect(ofDay(await guard.previewModifyOrder(waiting.ticket, { sl: 1986 }))).toEqual(told);
  // An entry price that moves away from its stop raises the loss just as a moved stop does: 1992
  // to 1988 is 40 USD. Price and stop moved together keep the distance of 2, so nothing is told in
  // the last case.
  expect(ofDay(await guard.previewModifyOrder(waiting.ticket, { price: 1992 }))).toEqual(told);
  expect(ofDay(await guard.previewModifyOrder(waiting.ticket, { price: 1988, sl: 1986 }))).toEqual([]);
});

test("an order against what is open or waits says that it neither reduces nor ends it", async () => {
  const { guard, paper } = paperGuard();
  paper.hold({ type: "BUY", volume: 0.2 });
  paper.wait({ type: "SELL_STOP", price_open: 1990, sl: 2010 });
  const codes = async (order: NewOrder) => (await guard.previewOpen(order)).why?.map(({ code }) => code) ?? [];
  // The account holds a BUY, and a SELL opens a second position beside it. The reader is told,
  // because the order may have been meant as a close.
  expect(await codes({ ...sell, sl: 2010 })).toEqual(["opposite_held"]);
  // The waiting SELL STOP at 1990 lies between this entry at 2010 and its stop at 1980, so a price
  // that turns after the breakout can fill it while the BUY is still open.
  const above = { ...buy, price: 2010, sl: 1980 };
  for (const breakout of [{ type: "stop" }, { type: "stop_limit", limit_price: 2005 }] as const) {
    expect(await codes({ ...above, ...breakout })).toEqual(["opposite_waits"]);
  }
  // An order that fills later against the held BUY looks like one of its levels: a SELL LIMIT
  // above the price like a take profit, a SELL STOP below it like a stop loss. `level` names which
  // of them it resembles.
  const later = { code: "opposite_filled", facts: { symbol: "XAUUSD", held: "BUY", volume: 0.2 } };
  for (const [type, price, level] of [
    ["limit", 2010, "TP"],
    ["stop", 1980, "SL"],
  ] as const) {
    const { why } = await guard.previewOpen({ ...sell, type, price, sl: 2020 });
    expect(why).toEqual([{ ...later, facts: { ...later.facts, level } }]);
  }
  const grid = { symbol: "XAUUSD", side: "SELL", kind: "limit", orders: 2, step: 5, volume: 0.1 } as const;
  expect((await guard.previewGrid(grid)).why).toContainEqual(expect.objectContaining({ code: "opposite_held" }));
  // A market BUY goes the same way as the position that is held. The SELL STOP that waits brings
  // no reason here, unlike for the two breakouts above.
  expect(await codes({ ...buy, sl: 1980 })).toEqual([]);
});

test("high-impact news blocks new orders; a calendar that was never read doesn't, and is told", async () => {
  const { guard, paper } = paperGuard({ news_block_minutes: 30 });
  // The release is 10 minutes away, well inside the pause of 30, so each order that passes below
  // does so because the calendar wasn't known and not because of the time.
  paper.news = [
    {
      id: 1,
      time: paper.account.server_time + 600,
      currency: "USD",
      event: "CPI",
      importance: "high",
      actual: null,
      forecast: null,
      previous: null,
    },
  ];
  const failCalendar = (command: string) => {
    if (command === "calendar") throw new Error("calendar request failed: 5401");
  };
  // The hook runs on each command to the paper terminal and throws for the calendar alone, so
  // prices and positions can still be read.
  paper.onAsk = failCalendar;
  const unread = expect.stringContaining("so the pause of 30 min around news is not kept");
  expect((await guard.previewOpen({ ...buy, sl: 1990 })).warnings).toEqual([unread]);
  // Nobody has seen a preview of this one.
  expect((await guard.quickOpen(buy)).result.warning).toEqual(unread);
  paper.onAsk = () => {};
  // MT5 has never loaded it: an empty list doesn't mean that there is no news.
  const loaded = paper.news.splice(0);
  expect((await guard.previewOpen({ ...buy, sl: 1990 })).warnings).toEqual([unread]);
  expect(await guard.budget()).toMatchObject({ warnings: [unread], can_open_now: true });
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 2, step: 5, volume: 0.1 } as const;
  expect((await guard.previewGrid(grid)).warnings).toEqual([expect.stringContaining("no stop loss"), unread]);
  // From here on the calendar has been read, and the checks after this depend on it: the same
  // release now refuses the order, later also while the calendar fails or comes back empty.
  paper.news = loaded;
  const refusal = 'high-impact news for USD ("CPI") is 10 min away; no new orders within 30 min of it';
  await expect(guard.previewOpen(buy)).rejects.toThrow(refusal);
  // What was read before still holds, also after a new start of the terminal.
  paper.onAsk = failCalendar;
  await expect(guard.previewOpen(buy)).rejects.toThrow(refusal);
  paper.onAsk = () => {};
  const [release] = paper.news.splice(0);
  await expect(guard.previewOpen(buy)).rejects.toThrow(refusal);
  // The release comes back with the same id, a day later. The new time replaces the remembered
  // one, so the pause is over, and the warning is gone because the calendar is known.
  paper.news = [{ ...release, time: release.time + 86_400 }];
  expect(await guard.budget()).not.toHaveProperty("warnings");
});

// The hours end in 60 minutes, and the pause of 30 minutes begins as long before its release.
test.each<[string, Partial<NewOrder>, Partial<RiskLimits>, number, string[]]>([
  ["without an end", {}, {}, 60, ["fills_outside_hours", "fills_in_news_pause"]],
  ["until the hours end", { expires_in_minutes: 59 }, {}, 90, []],
  ["for longer", { expires_in_minutes: 60 }, {}, 91, ["fills_outside_hours"]],
  ["while no hour is closed", {}, { trading_hours_wib: "08:00-08:00" }, 24 * 60 + 31, []],
  ["no minute", { type: "market", price: undefined }, {}, 31, []],
])("an order that waits %s is told of the limits that it can outlast", async (_, order, own, minutes, told) => {
  const { guard, paper } = paperGuard({ trading_hours_wib: "08:00-20:00", news_block_minutes: 30, ...own });
  // `minutes` is the time to the release, and the pause starts 30 before it. A release in 90
  // starts its pause in 60, which an order living 59 minutes doesn't reach. In the row with open
  // hours the pause begins one minute after a full day, and isn't told even of an order without an
  // end.
  const time = paper.account.server_time + minutes * 60;
  paper.news = [{ id: 1, time, currency: "USD", event: "CPI", importance: "high" } as CalendarEvent];
  const { why = [] } = await guard.previewOpen({ ...buy, type: "limit", price: 1990, sl: 1980, ...order });
  expect(why.map(({ code }) => code)).toEqual(told);
});

test.each([
  ["22:00-06:00", "23:30", true],
  ["22:00-06:00", "05:59", true],
  ["22:00-06:00", "06:00", false],
  ["08:00-17:00", "17:00", false],
  ["08:00-08:00", "03:00", true],
])("%s at %s WIB", (range, time, inside) => {
  // The end of a range is already outside, a range may run over midnight, and one that starts and
  // ends at the same time covers the whole day. The times are read at +07:00, so the time zone of
  // the machine doesn't matter.
  expect(insideHours(range, Date.parse(`2026-01-06T${time}:00+07:00`))).toBe(inside);
});

test("a part is closed in whole steps, all of a position whatever its volume is", async () => {
  const { guard, paper } = paperGuard();
  const { ticket } = paper.hold({ volume: 0.155 });
  // 0.055 is off the step of 0.01 and is refused as a part. The full 0.155 is off the step as
  // well, but refusing it would leave the position impossible to close, so naming all of it
  // passes.
  await expect(guard.previewClose(ticket, 0.055)).rejects.toThrow("volume must be a multiple of 0.01");
  expect(await guard.previewClose(ticket, 0.155)).toMatchObject({ order: expect.stringContaining("CLOSE 0.155") });
});

test("nobody waits for a check of what only closes or cancels, unless an AI or its user reads it first", async () => {
  const { guard, paper } = paperGuard();
  // Three previews in one run: one close, one close of several, one cancel. Two positions closed
  // together need a single validation, so a run that checks gives 3.
  const exits = async () => {
    const [one, two] = [paper.hold({}), paper.hold({})];
    const order = paper.wait({});
    await guard.previewClose(one.ticket);
    await guard.previewCloseMany([one.ticket, two.ticket]);
    await guard.previewCancel(order.ticket);
  };
  // Taking the commands out as they are counted makes each count cover what came since the one
  // before.
  const checks = () => paper.asked.splice(0).filter((command) => command === "validate").length;
  await exits();
  expect(checks()).toBe(0);
  await begin(callerNamed("mcp"), exits);
  expect(checks()).toBe(3);
  // closeAll sends at once, even for an AI, so no preview is read and a check beforehand would
  // only delay it.
  await begin(callerNamed("mcp"), () => guard.closeAll());
  expect([checks(), paper.positions]).toEqual([0, []]);
  // In a dry run exitCheck never skips, since the mode isn't LIVE: nothing is sent that could
  // bring the broker's answer, so the check is the one place to learn it.
  guard.setDryRun(true);
  await exits();
  expect(checks()).toBe(3);
});

describe("what others opened", () => {
  test("is closed only where that is allowed, with its mark, and never uses up entries", async () => {
    const { guard, paper, limits } = paperGuard({ max_assistant_entries: 1, manage_foreign_positions: false });
    const [foreign, own] = [paper.hold({ own: false, profit: 3 }), paper.hold({ profit: 5 })];
    await expect(guard.previewClose(foreign.ticket)).rejects.toThrow(
      `position ${foreign.ticket} was not opened by the assistant (magic 999001); managing other entries is switched off`,
    );
    // One ticket named twice closes once, which the result of 5 and not 10 shows. The foreign
    // position is left out and ticket 7 reported as not open, and neither makes the whole request
    // fail.
    expect(await guard.previewCloseMany([foreign.ticket, own.ticket, own.ticket, 7])).toMatchObject({
      order: "CLOSE 1 positions: XAUUSD",
      left_out: 1,
      left_out_tickets: [foreign.ticket],
      not_open_tickets: [7],
      estimated_result: 5,
    });
    // The guard reads this very object at each call, so the change holds for the next preview
    // without a new guard.
    limits.manage_foreign_positions = true;
    await guard.confirm((await guard.previewClose(foreign.ticket)).confirm_token);
    expect(paper.sent).toMatchObject([{ action: "close", ticket: foreign.ticket, volume: 0.01, foreign: 1 }]);
  });

  test.each([
    ["while the user manages their own", { manage_foreign_positions: false }, {}],
    ["by an older expert, which would refuse all of them", {}, { ownership: undefined }],
  ])("stays open, and is told, when everything is closed %s", async (_, limits, expert) => {
    const { guard, paper } = paperGuard(limits);
    Object.assign(paper.limits, expert);
    // With `own` undefined the terminal doesn't say who opened it, and the magic number has to
    // decide: 5 isn't the assistant's.
    const foreign = paper.hold({ own: undefined, magic: 5 });
    paper.hold({ own: undefined });
    expect(await guard.closeAll()).toMatchObject({ executed: true, positions: 1, left_out: 1 });
    expect(paper.positions).toEqual([foreign]);
    // A second call finds nothing that it may close and says why instead of reporting success.
    // This is expected where the limits forbid it, as the note speaks of that switch.
    if ("manage_foreign_positions" in limits) {
      const note = "none of these positions was opened by the assistant; managing other entries is switched off";
      expect(await guard.closeAll()).toMatchObject({ executed: false, positions: 0, left_out: 1, note });
    }
  });

  test("is left alone by an AI while the limits are lost, and not by the user", async () => {
    // `unseen` stands for limits that can't be read any more. An AI then gets the stricter answer,
    // while the user can still close everything, so a lost file never locks them in.
    const { guard, paper } = paperGuard({ unseen: true });
    const foreign = paper.hold({ own: false });
    paper.hold({});
    await begin(callerNamed("mcp"), async () => {
      await expect(guard.previewClose(foreign.ticket)).rejects.toThrow("the file of the risk limits was lost");
      expect(await guard.closeAll()).toMatchObject({ executed: true, positions: 1, left_out: 1 });
    });
    expect(paper.positions).toEqual([foreign]);
    expect(await guard.closeAll()).toMatchObject({ executed: true, positions: 1 });
    expect(paper.positions).toEqual([]);
  });

  test("loses the stop rule that it got from here, also once it may not be managed any more", async () => {
    const { guard, paper } = paperGuard({ manage_foreign_positions: false });
    const { ticket } = paper.hold({ own: false });
    await expect(guard.previewAuto(ticket, { trail: 5 })).rejects.toThrow("managing other entries is switched off");
    // An empty rule removes the old one. That stays possible with managing switched off, or the
    // rule would keep moving the stop with no way to end it. The request is still marked as
    // foreign.
    await guard.confirm((await guard.previewAuto(ticket, {})).confirm_token);
    expect(paper.sent).toMatchObject([{ action: "auto", ticket, trail: 0, foreign: 1 }]);
  });

  test("can't be told apart by an older expert whose magic number differs", async () => {
    const { guard, paper } = paperGuard();
    // An expert that reports no ownership is matched by its magic number alone. With 5 against
    // 999001 a new order would come back as somebody else's, so it is refused before it is sent.
    Object.assign(paper.limits, { ownership: undefined, magic: 5 });
    await expect(guard.previewOpen(buy)).rejects.toThrow(
      "magic number mismatch: server MAGIC_NUMBER=999001, EA InpMagic=5.",
    );
    const { ticket } = paper.hold({ own: undefined, magic: 0 });
    await expect(guard.previewClose(ticket)).rejects.toThrow("managing other entries needs ZUV EA 1.16 or later");
  });
});

test.each([
  ["a part that its slip shows as one of what is left is still a part", 0.04, 0.05, 0.04],
  ["what was to be a part never closes all that is left", 0.05, 0.05, undefined],
  ["a whole position closes with what is left of it", undefined, 0.05, 0.05],
])("after its user has closed some of a position in MT5, %s", async (_, part, left, sent) => {
  const { guard, paper, clock } = paperGuard();
  const position = paper.hold({ volume: 0.1 });
  const { confirm_token } = await guard.previewClose(position.ticket, part);
  // Stands for a close by hand in MT5 between the preview and the click. The last argument of
  // confirm tells which volume the slip showed by then.
  position.volume = left;
  clock.now += 2000;
  const confirmed = guard.confirm(confirm_token, undefined, undefined, { [position.ticket]: left });
  // Of 0.05 left, a part of 0.04 still leaves something and is sent as asked. A part of 0.05 would
  // now end the position, which nobody asked for, so it is refused and nothing is sent. Without a
  // named part the remaining 0.05 is closed.
  if (!sent) await expect(confirmed).rejects.toThrow("held 0.1 lots at the preview and holds 0.05 now");
  else await confirmed;
  expect(paper.sent).toMatchObject(sent ? [{ action: "close", volume: sent }] : []);
});

test("a whole position closes also when the terminal no longer lists any", async () => {
  const { guard, paper, clock } = paperGuard();
  const { ticket } = paper.hold({ volume: 0.1 });
  const { confirm_token } = await guard.previewClose(ticket);
  clock.now += 2000;
  paper.onAsk = (command) => {
    if (command === "positions") throw new Error("no list");
  };
  await guard.confirm(confirm_token);
  // No list can be read, so the volume comes from the preview. Refusing here would keep a position
  // open just because the terminal is slow to answer.
  expect(paper.sent).toMatchObject([{ action: "close", volume: 0.1 }]);
});

test("prices that were worked out leave with the symbol's decimals, and none becomes no level", async () => {
  const { guard, paper } = paperGuard();
  const worked = { sl: 1980.123456, tp: 2020.987654 };
  const round = { sl: 1980.12, tp: 2020.99 };
  const [position, order] = [paper.hold({ price_open: 2000 }), paper.wait({ price_open: 1990 })];
  const previews = [
    await guard.previewOpen({ ...buy, type: "limit", price: 1995.4567, ...worked }),
    await guard.previewModify(position.ticket, worked.sl, worked.tp),
    await guard.previewModifyOrder(order.ticket, { price: 1995.4567, ...worked }),
  ];
  expect(previews[0]).toMatchObject({ entry_price: 1995.46, ...round });
  expect(previews[1]).toMatchObject({ sl: { to: round.sl }, tp: { to: round.tp } });
  for (const { confirm_token } of previews) await guard.confirm(confirm_token);
  // What is sent has to equal what the previews showed: gold has two decimals, so 1995.4567 leaves
  // as 1995.46 and 2020.987654 as 2020.99.
  expect(paper.sent).toMatchObject([{ price: 1995.46, ...round }, round, { price: 1995.46, ...round }]);
  // Rounding 0.001 to two decimals gives 0, and 0 means no level. It is kept as it is, or an order
  // with a stop would leave without one.
  expect(await guard.previewOpen({ ...buy, sl: 0.001 })).toMatchObject({ sl: 0.001 });
});

test("a stop can't be removed or widened past the risk limit, but follows a gain", async () => {
  const { guard, paper, limits } = paperGuard({ max_risk_per_trade_usd: 10 });
  const { ticket } = paper.hold({ price_open: 1900, volume: 0.1, sl: 1899, swap: -19.4 });
  await expect(guard.previewModify(ticket, 0)).rejects.toThrow(
    "the stop loss cannot be removed: the limit is 10 USD of risk per order",
  );
  // The risk is the price distance alone, 2 at 10 USD each. The swap of -19.4 that was already
  // charged isn't counted, or even the stop it has now would be over the limit.
  await expect(guard.previewModify(ticket, 1898)).rejects.toThrow(
    "loss at the new stop would be 20 USD; the limit is 10 USD per order",
  );
  limits.max_risk_per_trade_usd = null;
  const unlimited = { warnings: [expect.stringContaining("no stop loss")] };
  expect(await guard.previewModify(ticket, 0)).toMatchObject(unlimited);
  expect(await guard.previewModifyOrder(paper.wait({ price_open: 1990, sl: 1980 }).ticket, { sl: 0 })).toMatchObject(
    unlimited,
  );
  limits.max_risk_per_trade_usd = 10;
  // A stop beyond the entry locks in a gain and can't break the risk limit: 50 in price is 500
  // USD, less the swap of 19.4. There is no target, so its result is null and not 0.
  expect(await guard.previewModify(ticket, 1950)).toMatchObject({
    sl: { from: 1899, to: 1950 },
    result_at_sl: 480.6,
    swap_included: -19.4,
    result_at_tp: null,
  });
  const order = paper.wait({ price_open: 1990, sl: 0 });
  // Just the target was to change, but the order has no stop and the limit asks for one, so the
  // whole change is refused.
  await expect(guard.previewModifyOrder(order.ticket, { tp: 0 })).rejects.toThrow("a stop loss is required");
});

test("waiting orders whose stop lies inside the spread are told of, with all that they lose", async () => {
  // Gold's spread is 0.5, so 0.1 lot loses 5 USD as it fills.
  const { guard, paper } = paperGuard();
  const said = [expect.stringContaining("no farther from the order's price than the spread of now (0.5)")];
  const order: NewOrder = { ...buy, type: "limit", price: 1990, sl: 1989.5 };
  expect(await guard.previewOpen(order)).toMatchObject({ loss_if_sl: -5, warnings: said });
  // At a distance of 0.5, the spread itself, the order loses 5 USD and is warned of. At 0.6 the
  // distance is the larger of the two, 6 USD, and the warning goes.
  expect(await guard.previewOpen({ ...order, sl: 1989.4 })).toMatchObject({ loss_if_sl: -6, warnings: [] });
  const comment = "ZUV grid 1";
  const { ticket } = paper.wait({ price_open: 1990, sl: 1980, volume: 0.1, comment });
  expect(await guard.previewModifyOrder(ticket, { sl: 1989.8 })).toMatchObject({ result_at_sl: -5, warnings: said });
  paper.hold({ price_open: 1995, sl: 1980, volume: 0.1, comment });
  // The comment ties both entries to grid 1. The open one loses 5.2 in price, 52 USD. The waiting
  // one is 0.2 from the stop but loses the spread, 5, so 57 together.
  expect(await guard.previewGridAction(1, "modify", 1989.8)).toMatchObject({ result_at_sl: -57, warnings: said });
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 1, volume: 0.1 } as const;
  // Each of the three orders would lose 2 USD by its distance of 0.2 and loses 5 by the spread,
  // which makes 15.
  expect(await guard.previewGrid({ ...grid, first_price: 1990, sl_mode: "distance", sl: 0.2 })).toMatchObject({
    loss_if_all_sl: -15,
    warnings: said,
  });
});

test("a stop that its automatic rule may move back is told, and what a new rule ends", async () => {
  const { guard, paper } = paperGuard();
  // Gold stands at 2000 / 2000.5.
  const { ticket } = paper.hold({ price_open: 1980, sl: 1990 });
  const short = paper.hold({ type: "SELL", price_open: 2010, sl: 2005 });
  const rule = { symbol: "XAUUSD", be_trigger: 15, be_offset: 1, trail: 10 };
  // The BUY gained 20 and its trailing of 10 holds the stop at 1990. The SELL from 2010 gained 9.5
  // at the ask, past its trigger of 9, so its break-even puts the stop at 2009, 1 below the entry.
  paper.autos = [
    { ...rule, ticket },
    { ...rule, ticket: short.ticket, be_trigger: 9, trail: 0 },
  ];
  const warned = async (position: number, sl: number) => {
    const { warnings = [] } = await guard.previewModify(position, sl);
    // Cuts each warning down to the phrase that matters. One that matches none of them leaves an
    // undefined in the list, so an unexpected warning still fails the comparison.
    return warnings.map((text) => /back to [\d.]+\d|no stop loss|moves this stop loss on/.exec(text)?.[0]);
  };
  expect(await warned(ticket, 1985)).toEqual(["back to 1990"]);
  expect(await warned(ticket, 0)).toEqual(["back to 1990"]);
  expect(await warned(ticket, 1995)).toEqual(["moves this stop loss on"]);
  expect(await warned(short.ticket, 2020)).toEqual(["back to 2009"]);
  // Beyond its break-even, which moves a stop only once.
  expect(await warned(short.ticket, 2004)).toEqual([]);
  // It has not gained so much yet.
  paper.autos = [{ ...rule, ticket, be_trigger: 21, trail: 21 }];
  // The gain of 20 is short of 21, so for now the position stands without a stop, and both facts
  // are told. Once the trigger is reached, the break-even sets it at 1980 and the offset of 1.
  expect(await warned(ticket, 0)).toEqual(["no stop loss", "back to 1981"]);
  // A new rule replaces the old one as a whole, so a trailing that isn't named again is lost. The
  // break-even at 5 would set the stop 4.6 from the entry, which leaves 0.4 to the price.
  expect((await guard.previewAuto(ticket, { be_trigger: 5, be_offset: 4.6 })).warnings).toEqual([
    "this changes the break-even that the position has from 21 to 5",
    "this ends the trailing of 21 that the position has. Leave it out to keep it",
    expect.stringContaining("only 0.4 from the price, less than the spread (0.5)"),
  ]);
  expect((await guard.previewAuto(ticket, {})).warnings).toBeUndefined();

  paper.autos = [{ ...rule, ticket }];
  // Two positions lose their stop, but the rule belongs to one of them, so the warning counts 1.
  expect(await guard.previewBulkAction({ action: "clear_sl" })).toMatchObject({
    positions: 2,
    warnings: [expect.stringMatching(/stop loss of 1 of these/)],
  });
  // A terminal that doesn't tell its rules keeps no stop where it is.
  paper.onAsk = (command) => {
    if (command === "autos") throw new Error("busy");
  };
  expect(await warned(ticket, 1985)).toEqual([]);

  paper.onAsk = () => undefined;
  const stuck = paper.hold({ price_open: 1980, sl: 1985, price_current: 2000 });
  paper.autos = [{ ...rule, ticket: stuck.ticket }];
  // At a price of 2000 the trailing of 10 should hold the stop at 1990, and it is at 1985. The
  // note makes that gap visible.
  expect(await autoStops(guard)).toMatchObject([{ trail: 10, sl: 1985, note: expect.stringContaining("at 1990") }]);
});

test("an automatic stop rule, and its removal", async () => {
  const { guard, paper } = paperGuard();
  const { ticket } = paper.hold({ type: "SELL", swap: -12.5 });
  const bare = "no stop loss: the loss on this position is not limited";
  // For a SELL from 2000 the trigger lies 5 below and the stop goes 1 below the entry. That 1 is
  // worth 1 USD at 0.01 lot, and with the swap of 12.5 the break-even still ends at -11.5.
  expect(await guard.previewAuto(ticket, { be_trigger: 5, be_offset: 1 })).toMatchObject({
    break_even: { when_price_reaches: 1995, stop_moves_to: 1999 },
    result_at_break_even: -11.5,
    swap_included: -12.5,
    trailing: "off",
    warnings: [bare],
  });
  paper.autos = [{ ticket, be_trigger: 5, be_offset: 1, trail: 0 } as never];
  // Removing a rule shows what it was under `replaces`, in prices, so that its reader sees what is
  // given up.
  expect(await guard.previewAuto(ticket, {})).toMatchObject({
    order: expect.stringMatching(/^REMOVE automatic stop rule of SELL/),
    break_even: "off",
    replaces: { break_even: { when_price_reaches: 1995, stop_moves_to: 1999 }, trailing: "off" },
  });
  paper.autos = [];
  await expect(guard.previewAuto(ticket, { be_offset: 1, trail: 0.05 })).rejects.toThrow(
    "Not allowed:\n- be_offset needs be_trigger\n- trail is closer than the broker minimum stop distance (0.1)",
  );
  // "Trail by 500 points"
  expect(await guard.previewAuto(ticket, { be_trigger: 10, trail: 500 })).toMatchObject({
    warnings: [bare, expect.stringMatching(/^the trailing sets in only at 1500, 25% away .*: 500 points are 5$/)],
  });
  // Neither case is without protection: the first has a stop, and the second has gained 10, more
  // than the trailing of 9, so its stop is set as soon as the rule arrives.
  for (const stopped of [{ sl: 2010 }, { price_current: 1990 }]) {
    const { ticket } = paper.hold({ type: "SELL", ...stopped });
    expect(await guard.previewAuto(ticket, { trail: 9 }), "with a stop now or at once").not.toHaveProperty("warnings");
  }
});

test.each([
  [10, 500],
  [800, 800],
])("with a price deviation of %i points for new orders, closes go with %i", async (own, deviation) => {
  const { guard, paper } = paperGuard({ max_deviation_points: own });
  await guard.quickOpen(buy);
  await guard.quickOpen(buy);
  const [first, second] = paper.positions;
  await guard.confirm((await guard.previewClose(first.ticket)).confirm_token);
  await guard.confirm((await guard.previewCloseMany([second.ticket])).confirm_token);
  // Closes take the larger of the user's own value and 500: 10 becomes 500, 800 stays. A request
  // without a deviation gives false here, which fails the comparison instead of passing unnoticed.
  const sent = paper.sent.map((request) => "deviation" in request && request.deviation);
  expect(sent).toEqual([own, own, deviation, deviation]);
});
