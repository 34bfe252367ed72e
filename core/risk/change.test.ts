/*
 * Drives changes of stops, prices and targets, and some openings, through a guard on a paper
 * account, in two steps: a preview hands out a token, and `confirm` redeems it. In between, most
 * tests alter the entry, the limits or the rules, because a confirmation has to judge things as
 * they are then. `hold` and `wait` return the live records, so a test edits them to act as another
 * hand and reads the outcome from them, while `paper.sent` tells what went out. Work inside
 * `begin(callerNamed(...))` is that caller's; outside it the user is acting. A held position opens
 * at 2000 unless told otherwise, which the sums below rely on.
 */
import { expect, test, vi } from "vitest";
import { isFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { begin, callerNamed } from "../call/call.ts";
import { PAPER_RULES, paperGuard } from "./paper-account.ts";
import "../../test/owners-call.ts";

// One unit of price moves 0.01 lots by 1 USD.
const limited = () => paperGuard({ max_risk_per_trade_usd: 10 });

test("two changes of a pending order that each fit don't pass the limit together", async () => {
  const { guard, paper } = limited();
  const order = paper.wait({ price_open: 1980, sl: 1979 });
  // Alone it risks 1989 - 1979 = 10 USD, and the new stop alone 1980 - 1970 = 10 USD. Both are
  // exactly at the limit, which still passes.
  const price = await guard.previewModifyOrder(order.ticket, { price: 1989 });
  const stop = await guard.previewModifyOrder(order.ticket, { sl: 1970 });
  await guard.confirm(price.confirm_token);
  // With the first change sent, the same stop now lies 1989 - 1970 = 19 below the price, so the
  // answer of the preview no longer holds.
  await expect(guard.confirm(stop.confirm_token)).rejects.toThrow("loss at the stop is 19 USD; the limit is 10 USD");
  expect(order).toMatchObject({ price_open: 1989, sl: 1979 });
});

test("a lock that holds an AI's orders also holds whatever raises the risk, and nothing that protects", async () => {
  // A copy, so that locking it further down doesn't reach the shared rules. The guard gets a
  // function that returns this same object and thus sees the lock as soon as it is set.
  const rules = { ...PAPER_RULES };
  const { guard, paper } = paperGuard({}, { rules: () => rules });
  const order = paper.wait({ price_open: 1900, sl: 1890 });
  const position = paper.hold({ sl: 1990, comment: "ZUV grid 1" });
  paper.autos = [{ ticket: position.ticket, symbol: "XAUUSD", be_trigger: 0, be_offset: 0, trail: 5 }];
  const byAi = <T>(work: () => Promise<T>) => begin(callerNamed("mcp"), work);
  type Preview = () => Promise<{ confirm_token: string }>;
  // Each of these adds risk: a price nearer to the market, a wider stop or none, a trail of 9 in
  // place of 5, no trail at all, and a wider stop for the whole grid.
  const raising: Preview[] = [
    () => guard.previewModifyOrder(order.ticket, { price: 1999 }),
    () => guard.previewModifyOrder(order.ticket, { sl: 1880 }),
    () => guard.previewModify(position.ticket, 1980),
    () => guard.previewModify(position.ticket, 0),
    () => guard.previewAuto(position.ticket, { trail: 9 }),
    () => guard.previewAuto(position.ticket, {}),
    () => guard.previewGridAction(1, "modify", 1980),
  ];
  const early: string[] = [];
  // These tokens have to be taken before the lock is set, since under it the previews themselves
  // are refused.
  for (const preview of raising) early.push((await byAi(preview)).confirm_token);
  const cleared = await byAi(() => guard.previewBulkAction({ action: "clear_sl" }));
  Object.assign(rules, { locked: true, holdsOrders: true });
  for (const preview of raising) await expect(byAi(preview)).rejects.toThrow("hold orders from AI");
  // The last token belongs to the grid and is left out here: an action on several entries doesn't
  // reject as a whole.
  for (const token of early.slice(0, -1)) {
    await expect(byAi(() => guard.confirm(token))).rejects.toThrow("hold orders from AI");
  }
  // Actions on several entries resolve and report how many they managed. Under the lock that must
  // be 0, so a caller can't take the missing error for success.
  for (const token of [early.at(-1)!, cleared.confirm_token]) {
    expect((await byAi(() => guard.confirm(token))).result.done).toBe(0);
  }
  expect(paper.sent).toEqual([]);

  // The same entries under the same lock: 1895 is tighter than 1890, 1995 tighter than 1990, a
  // trail of 4 closer than 5, and closing ends the risk.
  const protecting: Preview[] = [
    () => guard.previewModifyOrder(order.ticket, { sl: 1895 }),
    () => guard.previewModify(position.ticket, 1995, 2050),
    () => guard.previewAuto(position.ticket, { trail: 4 }),
    () => guard.previewClose(position.ticket),
  ];
  for (const preview of protecting) {
    const { confirm_token } = await byAi(preview);
    await byAi(() => guard.confirm(confirm_token));
  }
  expect(paper.sent).toHaveLength(4);
});

test("the target of a pending order can be changed whatever the order risks", async () => {
  const { guard, paper } = limited();
  // At 1980 - 1950 = 30 USD the order is far above the limit of 10. A change of the target alone
  // is let through before that is worked out, as long as the order has a stop.
  const order = paper.wait({ price_open: 1980, sl: 1950 });
  // 0 takes the target away, which must pass as freely as setting one.
  for (const tp of [2050, 0]) {
    const { confirm_token } = await guard.previewModifyOrder(order.ticket, { tp });
    await guard.confirm(confirm_token);
    expect(order).toMatchObject({ sl: 1950, tp });
  }
});

test("a stop that was the tighter one at its preview is not when a still tighter one went first", async () => {
  const { guard, paper } = limited();
  const { ticket } = paper.hold({ sl: 1950 });
  // Both previews see the stop at 1950, so 1970 counts as tighter and passes, though it still
  // risks 30 USD. Taking them both before either is confirmed is the point of the test.
  const [loose, tight] = [await guard.previewModify(ticket, 1970), await guard.previewModify(ticket, 1995)];
  await guard.confirm(tight.confirm_token);
  // After 1995 has been sent, 1970 would widen the stop, so the limit applies: 2000 - 1970 = 30
  // USD.
  await expect(guard.confirm(loose.confirm_token)).rejects.toThrow("loss at the new stop would be 30 USD");
});

// The numbers are the stop at the preview, the one at the confirmation and the one asked for. A
// late stop passes if nothing has moved, or if the stop was only tightened since and the new one
// is tighter still. Once somebody has widened or removed the stop, even a tighter one is refused,
// as it would undo that decision.
test.each([
  ["a first stop that would loosen the one that came since", 0, 1985, 1970, false],
  ["a stop that is tighter all the same", 1950, 1985, 1990, true],
  ["the stop that it saw, loosened knowingly", 1985, 1985, 1970, true],
  ["no stop", 1950, 1985, 0, false],
  ["a tighter stop than the one that was widened since", 1980, 1970, 1990, false],
  ["a tighter stop than the one that was removed since", 1980, 0, 1990, false],
])("%s is sent late: stop %d, meanwhile %d, then %d: %s", async (_, then, now, to, passes) => {
  const { guard, paper } = paperGuard();
  const [position, order] = [paper.hold({ sl: then }), paper.wait({ price_open: 1995, sl: then })];
  const previews = [
    await guard.previewModify(position.ticket, to),
    await guard.previewModifyOrder(order.ticket, { sl: to }),
  ];
  // Changes both records past the guard, as happens when somebody moves a stop elsewhere between
  // preview and confirmation.
  position.sl = order.sl = now;
  for (const { confirm_token } of previews) {
    const sent = guard.confirm(confirm_token);
    await (passes
      ? sent
      : expect(sent).rejects.toThrow(new RegExp(`the stop loss .*${now || "none"}.*nothing was sent`)));
  }
  // A refused change must leave the newer stop in place, not put back the one that the preview
  // saw.
  expect([position.sl, order.sl]).toEqual(Array(2).fill(passes ? to : now));
});

test("a yes to an older preview overwrites no newer price, target or stop, and does all the rest", async () => {
  const { guard, paper } = paperGuard();
  const order = paper.wait({ price_open: 1990, sl: 1980, tp: 2040 });
  const position = paper.hold({ sl: 1980, tp: 2040 });
  // Each case has the entry, the change that is previewed, what happens before the yes, and the
  // refusal, if any. In the second, 1985 is tighter than the newer 1984 and is refused all the
  // same, because the change carries a price too. The last two pass: a newer stop isn't touched by
  // a change of the target, and a target that already is 2060 overwrites nothing.
  const changes = [
    [order, { price: 1995 }, { price_open: 1985 }, "the price was changed since the preview (now 1985)"],
    [order, { price: 1995, sl: 1985 }, { sl: 1984 }, "the stop loss has moved to 1984"],
    [order, { tp: 2050 }, { tp: 0 }, "the take profit was changed since the preview (now none)"],
    [position, { tp: 0 }, { tp: 2020 }, "the take profit was changed since the preview (now 2020)"],
    [position, { tp: 2050 }, { sl: 1990 }, undefined],
    [position, { tp: 2060 }, { tp: 2060 }, undefined],
  ] as const;
  for (const [entry, change, meanwhile, refusal] of changes) {
    const before = { ...entry };
    // `previewModify` takes stop and target by position, so whatever a case leaves out has to be
    // there as undefined, which means "leave it", unlike 0, which removes it.
    const { sl, tp } = { sl: undefined, tp: undefined, ...change };
    const preview =
      entry === order
        ? await guard.previewModifyOrder(order.ticket, change)
        : await guard.previewModify(position.ticket, sl, tp);
    Object.assign(entry, meanwhile);
    const sent = guard.confirm(preview.confirm_token);
    await (refusal ? expect(sent).rejects.toThrow(refusal) : sent);
    // What came in between stays in any case, and the change is laid over it only if it passed.
    // Comparing the whole record also catches a level that was altered by the way. A passing case
    // with a `price` wouldn't match here, since the record calls it `price_open`.
    expect(entry).toEqual({ ...before, ...meanwhile, ...(!refusal && change) });
    // The cases share two records, so each has to hand them on as it found them.
    Object.assign(entry, before);
  }
});

test("a yes to an older preview cancels no order that was moved by hand since, and any other", async () => {
  const { guard, paper, clock } = paperGuard();
  // Moves the order through the guard under a caller of its own, even though it is called from
  // within another's. Such a move isn't one by hand and must not stop the cancellation.
  const byWatch = (ticket: number) =>
    begin(callerNamed("watch:1"), async () =>
      guard.confirm((await guard.previewModifyOrder(ticket, { price: 1985 })).confirm_token),
    );
  const moved = { price_open: 1985, sl: 1975 };
  // Only another price counts as a move: new levels don't, nor does a difference of 1e-12, which
  // is rounding. A stop-limit order that turns into a limit order at another price has been
  // triggered, not moved. For the caller `watch:1` even a real move is no obstacle.
  const cases = [
    ["owner", moved, "was moved from 1990 to 1985 since the preview"],
    ["mcp", moved, "was moved from 1990 to 1985 since the preview"],
    ["watch:1", moved, undefined],
    ["owner", { sl: 1984, tp: 2050 }, undefined],
    ["owner", { price_open: 1990 + 1e-12 }, undefined],
    ["owner", { type: "BUY_LIMIT", price_open: 1985 }, undefined, "BUY_STOP_LIMIT"],
    ["owner", byWatch, undefined],
  ] as const;
  for (const [by, meanwhile, refusal, type = "BUY_LIMIT"] of cases) {
    const order = paper.wait({ type, price_open: 1990, sl: 1980 });
    await begin(callerNamed(by === "owner" ? undefined : by), async () => {
      const { confirm_token } = await guard.previewCancel(order.ticket);
      clock.now += 4000;
      await (typeof meanwhile === "function" ? meanwhile(order.ticket) : Object.assign(order, meanwhile));
      const sent = guard.confirm(confirm_token);
      await (refusal ? expect(sent).rejects.toThrow(refusal) : sent);
    });
    // A refused cancellation has to leave the order waiting; in the other cases it must be gone.
    expect(paper.orders.includes(order)).toBe(refusal !== undefined);
  }
});

// All of these are above the limit of 10 USD: for the position, a stop at 1960 still risks 40 and
// a first one at 1900 risks 100. They pass because they don't raise the risk, whereas 1940 and no
// stop do.
test.each([
  ["a tighter stop", 1950, 1960, true],
  ["a first stop", 0, 1900, true],
  ["the same stop", 1950, 1950, true],
  ["a wider stop", 1950, 1940, false],
  ["no stop", 1950, 0, false],
])("above the limit, %s (%d to %d) passes: %s", async (_, from, to, passes) => {
  const { guard, paper } = limited();
  const [position, order] = [paper.hold({ sl: from }), paper.wait({ sl: from })];
  const previews = [guard.previewModify(position.ticket, to), guard.previewModifyOrder(order.ticket, { sl: to })];
  // A refusal may come at the preview or at the confirmation. Settling both alike leaves the
  // number of sent commands as the only measure.
  await Promise.allSettled(previews.map(async (preview) => guard.confirm((await preview).confirm_token)));
  expect(paper.sent).toHaveLength(passes ? 2 : 0);
});

test.each<[string, Parameters<typeof paperGuard>[0], string]>([
  ["the day's loss is reached", { max_daily_loss_usd: 50 }, "the assistant is 60 USD down today"],
  ["the hours are over", { trading_hours_wib: "20:00-20:01" }, "new orders are only allowed 20:00-20:01 WIB"],
  ["news is near", { news_block_minutes: 30 }, 'high-impact news for USD ("CPI") is 10 min away'],
  ["its symbol isn't allowed any more", { allowed_symbols: ["EURUSD"] }, "XAUUSD is not in the allowed symbols"],
  ["it is too large", { max_lot_per_order: 0.01 }, "volume 0.02 is above the limit of 0.01 lot per order"],
  ["the spread is wide", { max_spread_points: 20 }, "spread is 50 points"],
])("a waiting order doesn't come nearer once %s", async (_, strict, refusal) => {
  const { guard, paper, limits } = paperGuard();
  const order = paper.wait({ price_open: 1900, sl: 1890, volume: 0.02 });
  const move = async (change: Parameters<typeof guard.previewModifyOrder>[1]) =>
    guard.confirm((await guard.previewModifyOrder(order.ticket, change)).confirm_token);
  // Taken while the limits still allow it, to show that the confirmation asks them again.
  const early = await guard.previewModifyOrder(order.ticket, { price: 1999 });
  // The limit is as it was, and what it watches has changed since the preview.
  Object.assign(limits, strict, { max_orders_per_hour: 1, max_assistant_entries: 1 });
  // Brings the day to 60 USD down, past the 50 of the first case.
  paper.hold({ profit: -60 });
  // Server time counts in seconds, so 600 puts the news 10 minutes ahead, within the 30 of its
  // case.
  const time = paper.account.server_time + 600;
  paper.news = [
    { id: 1, time, currency: "USD", event: "CPI", importance: "high", actual: null, forecast: null, previous: null },
  ];
  // The confirmation words it as "is now" where the figure may have changed since the preview; the
  // previews below give the plain wording of the table.
  await expect(guard.confirm(early.confirm_token)).rejects.toThrow(
    refusal.replace(" is 60", " is now 60").replace("is 50", "is now 50"),
  );
  // One unit nearer to the market is enough to be held to the limits for new orders. Going further
  // away, tightening the stop and cancelling stay possible under every one of them.
  await expect(move({ price: 1901 })).rejects.toThrow(refusal);
  await move({ price: 1895 });
  await move({ sl: 1892 });
  expect(order).toMatchObject({ price_open: 1895, sl: 1892 });
  await guard.confirm((await guard.previewCancel(order.ticket)).confirm_token);
  expect(paper.orders).toEqual([]);
});

test("an AI doesn't take the stop off a position that its user opened, nor widen it past the limit", async () => {
  const { guard, paper } = limited();
  // `own: false` makes it a position that the program didn't open. Nothing is confirmed in this
  // test, so each preview starts from the stop at 1990.
  const { ticket } = paper.hold({ price_open: 1995, sl: 1990, own: false });
  const byAi = (sl: number) => begin(callerNamed("mcp"), () => guard.previewModify(ticket, sl));
  await expect(byAi(0)).rejects.toThrow("the stop loss cannot be removed");
  await expect(byAi(1980)).rejects.toThrow("loss at the new stop would be 15 USD");
  // For the AI, 1995 - 1986 = 9 USD is within the limit. The user may even remove the stop.
  for (const preview of [byAi(1986), guard.previewModify(ticket, 0)]) await preview;
  // For the user, the same 15 USD that refuse the AI are only a warning.
  expect(await guard.previewModify(ticket, 1980)).toMatchObject({
    warnings: [expect.stringContaining("loss at the new stop would be 15 USD; the limit is 10 USD per order")],
  });
});

test("an order that joins a grid by its comment counts against the limit together with it", async () => {
  const { guard, paper } = limited();
  const comment = "ZUV grid 1";
  const first = paper.wait({ price_open: 1990, sl: 1985, comment });
  const order = { symbol: "XAUUSD", side: "BUY", type: "limit", price: 1989, volume: 0.01, sl: 1986, comment } as const;
  // The grid has 1990 - 1985 = 5 USD at risk. These two add 3 and 2.5, so each fits beside the
  // first order while neither has been sent.
  const [one, other] = [await guard.previewOpen(order), await guard.previewOpen({ ...order, price: 1988.5 })];
  await guard.confirm(one.confirm_token);
  const refusal = (loss: number) => `would then lose ${loss} USD if every order hits its stop; the limit is 10 USD`;
  // Now the first of them counts as well: 5 + 3 + 2.5 = 10.5 USD.
  await expect(guard.confirm(other.confirm_token)).rejects.toThrow(refusal(10.5));
  await expect(guard.previewOpen({ ...order, price: 1989.1 })).rejects.toThrow(refusal(11.1));
  // Each of its orders would fit.
  const targets = { ...order, price: 1987.2, volume: 0.02, tps: [2010, 2020] };
  // The two halves risk 1.2 USD each. One would end at 9.2, both end at 5 + 3 + 2.4 = 10.4, so
  // they must be counted together.
  await expect(guard.bracket(targets)).rejects.toThrow(refusal(10.4));
  // Without the comment the order belongs to no grid, and its own 3.1 USD fit.
  await guard.previewOpen({ ...order, price: 1989.1, comment: undefined });
  first.sl = 0;
  // The order itself would risk just 1 USD, but a grid with one member that has no stop has no
  // loss that could be worked out.
  await expect(guard.previewOpen({ ...order, sl: 1988 })).rejects.toThrow("a stop loss on every order is required");
});

test.each([
  ["a position", "", "closed at a loss"],
  ["a grid", "ZUV grid 1", "a grid counts as one trade"],
])(
  "what the closed parts of %s have lost counts against its limit when a stop is widened",
  async (_, comment, told) => {
    const { guard, paper } = limited();
    const position = paper.hold({ price_open: 2000, sl: 1998, comment });
    // A grid's other positions have numbers of their own.
    const position_id = comment ? position.ticket + 1 : position.ticket;
    const deal = {
      ticket: 1,
      position_id,
      symbol: "XAUUSD",
      type: "BUY",
      entry: "IN",
      volume: 0.01,
      price: 2000,
    } as const;
    // Swap and commission are 0, so the closing deal's net loss is exactly 6 USD.
    const rest = { profit: 0, swap: 0, commission: 0, magic: position.magic, comment, time: paper.account.server_time };
    paper.deals = [
      { ...deal, ...rest },
      { ...deal, ...rest, ticket: 2, type: "SELL", entry: "OUT", profit: -6 },
    ];
    // 5 USD at the new stop would fit, but with the 6 already lost it makes 11. At 1997 it is 3 +
    // 6 = 9, which passes.
    await expect(guard.previewModify(position.ticket, 1995)).rejects.toThrow(told);
    await guard.previewModify(position.ticket, 1997);
  },
);

test("an AI doesn't send by itself what lets the day's loss pass its limit at the stops, and its user still may", async () => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50 });
  // With 0.1 lots one unit of price is 10 USD, so this position and the order below each stand to
  // lose 20 at their stops, and the two grid members 2 and 1. That leaves little of the 50.
  const position = paper.hold({ volume: 0.1, sl: 1998 });
  const order = paper.wait({ volume: 0.1, price_open: 1990, sl: 1988 });
  const members = [1998, 1999].map((sl) => paper.hold({ sl, comment: "ZUV grid 1" }));
  const byUser = paper.hold({ own: false, sl: 1998 });
  type Preview = () => Promise<{ confirm_token: string; why?: readonly Reason[] }>;
  const byAi = <T>(work: () => Promise<T>) => begin(callerNamed("mcp"), work);
  const loosening: Preview[] = [
    () => guard.previewModify(position.ticket, 0),
    () => guard.previewModify(position.ticket, 1990),
    () => guard.previewModifyOrder(order.ticket, { sl: 0 }),
    () => guard.previewModifyOrder(order.ticket, { sl: 1980 }),
    () => guard.previewModifyOrder(order.ticket, { price: 1996 }),
    () => guard.previewGridAction(1, "modify", 1900),
    () => guard.previewBulkAction({ action: "clear_sl" }),
  ];
  // The preview succeeds and gives the reason; only the AI's confirmation is refused. The token is
  // returned because the user can still redeem it.
  const refused = async (preview: Preview) => {
    const { confirm_token, why } = await byAi(preview);
    expect(isFor(why, "user_loosens_stop", "moves_users_level")).toBe(true);
    await expect(byAi(() => guard.confirm(confirm_token))).rejects.toThrow(/so only (the user|they) can/);
    return confirm_token;
  };
  for (const preview of loosening) await refused(preview);
  expect(paper.sent).toEqual([]);

  const send = async (preview: Preview) => guard.confirm((await preview()).confirm_token);
  // One tenth wider costs just 1 USD more and keeps the day within its limit, so the AI may send
  // it itself.
  await byAi(() => send(() => guard.previewModify(position.ticket, 1997.9)));
  // From here on the day would end beyond its limit.
  await send(loosening[1]);
  // None of these adds to what the program's entries can lose, so they pass although the day is
  // already beyond its limit. The grid's 2 + 1 become 1.5 + 1.5, the stop goes from 1990 to 1991,
  // and the order moves together with its stop, still 2 apart.
  const free: Preview[] = [
    () => guard.previewGridAction(1, "modify", 1998.5),
    () => guard.previewModify(position.ticket, 1991, 2050),
    () => guard.previewModifyOrder(order.ticket, { price: 1989, sl: 1987 }),
    () => guard.previewModify(byUser.ticket, 0),
  ];
  for (const preview of free) await byAi(() => send(preview));
  expect(members.map(({ sl }) => sl)).toEqual([1998.5, 1998.5]);

  // The AI asks and is refused, then the user confirms the very same token.
  for (const preview of [loosening[0], loosening.at(-1)!]) await guard.confirm(await refused(preview));
  expect([position, order, ...members].map(({ sl }) => sl)).toEqual([0, 0, 0, 0]);
});

test("nor does it open by itself what could take the day there, whether it has a stop or is a grid", async () => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50 });
  const byAi = <T>(work: () => Promise<T>) => begin(callerNamed("mcp"), work);
  const buy = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1 } as const;
  const grid = {
    symbol: "XAUUSD",
    side: "BUY",
    kind: "limit",
    orders: 2,
    step: 2,
    volume: 0.1,
    sl_mode: "price",
    sl: 1990,
  } as const;
  type Preview = () => Promise<{ confirm_token: string }>;
  const beyond: Preview[] = [() => guard.previewOpen({ ...buy, sl: 1997 }), () => guard.previewGrid(grid)];
  // The first purchase still fits the day. Once it is sent, the same one again no longer does,
  // which is what the loop relies on.
  const first = await byAi(beyond[0]);
  await byAi(() => guard.confirm(first.confirm_token));
  for (const preview of beyond) {
    const { confirm_token } = await byAi(preview);
    const sent = paper.sent.length;
    await expect(byAi(() => guard.confirm(confirm_token))).rejects.toThrow("so only the user can send it, not an AI");
    expect(paper.sent).toHaveLength(sent);
    // The refusal hasn't used up the token: the user can send what the AI couldn't.
    await guard.confirm(confirm_token);
  }
  const sell = { ...buy, side: "SELL" } as const;
  for (const [order, why] of [
    [buy, "this one has no stop at all"],
    [sell, "needs something left of the daily limit"],
  ] as const) {
    const { confirm_token, warnings } = await byAi(() => guard.previewOpen(order));
    expect(warnings.join()).toContain(why);
    await expect(byAi(() => guard.confirm(confirm_token))).rejects.toThrow(why);
    // The way without a preview must not get round the refusal.
    await expect(byAi(() => guard.quickOpen(order))).rejects.toThrow(why);
  }
});

test("what has no stop an AI sends while something of the day is left, unless it has only left out a stop that didn't fit", async () => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50 });
  const byAi = <T>(work: () => Promise<T>, name = "Claude") => begin(callerNamed("mcp", name), work);
  const send = async (order: object, name?: string) => {
    const asked = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1, ...order } as const;
    const { confirm_token } = await byAi(() => guard.previewOpen(asked), name);
    return byAi(() => guard.confirm(confirm_token), name);
  };
  const waiting = { type: "limit", price: 1900 } as const;
  await send(waiting);
  // Its preview has told it what a confirmation would.
  await byAi(() => guard.previewOpen({ symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1, sl: 1990 }));
  // The AI was just told that a stop at 1990 doesn't fit, so the same purchase without any stop is
  // refused, at the market and as a waiting order.
  for (const order of [{}, waiting]) await expect(send(order)).rejects.toThrow("this one has no stop at all");
  // What follows isn't that evasion: an order with a stop that fits, the other side, another
  // client's name, and the same order after 11 minutes.
  await send({ sl: 1999 });
  await send({ side: "SELL" });
  await send({}, "Codex");
  // Only `Date` is faked, so that real timers which the guard may wait for keep running.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 11 * 60_000 });
  await send({}).finally(() => vi.useRealTimers());
  expect(paper.sent).toHaveLength(5);
});

test("an entry with several targets that fits the day as a whole isn't cut short as the price moves on", async () => {
  const { guard, paper } = paperGuard({ max_daily_loss_usd: 50 });
  const { ask } = paper.gold;
  paper.onAsk = (command) => {
    if (command === "trade") paper.gold.ask += 1;
  };
  // 0.2 lots over 2.5 units are 50 USD, the whole of the day's limit. With the ask one higher, the
  // second half would stand to lose 35 in place of 25, and judged anew it would be refused,
  // leaving half an entry.
  const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.2, sl: ask - 2.5, tps: [2020, 2030] } as const;
  await begin(callerNamed("mcp"), () => guard.bracket(entry));
  expect(paper.sent).toHaveLength(2);
});
