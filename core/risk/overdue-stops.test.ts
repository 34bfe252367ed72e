/*
 * Checks what becomes of a stop whose rule came only after the price had been far enough and had
 * turned. The tests on a paper guard give moveOverdueStops made-up candles and compare the stop,
 * the request or the codes told. The last two run a whole core with a simulated terminal: there
 * the stop can't go where it belongs yet, stays owed under its rule in the log, and
 * lookForOwedStops has to bring it there later.
 */
import { expect, test, vi } from "vitest";
import type { Reason } from "../../shared/refusals/wording.ts";
import { startCore } from "../../test/core-runtime.ts";
import type { BrokerCandle, Deal } from "../bridge/records.ts";
import { LineError } from "../broker/line.ts";
import { asProgram } from "../call/call.ts";
import { lookForOwedStops, moveOverdueStops, noteRuledStop } from "./overdue-stops.ts";
import { paperGuard } from "./paper-account.ts";
import "../../test/owners-call.ts";

// Opened at 2000, with a break-even at +5 to +0.5. The ask is 0.5 above the bid, unless the candles tell more points.
test.each([
  ["a buy's price was there and turned", "BUY", 2002, [1999, 2005, 50], 2000.5, "auto_stop_made_up"],
  ["a buy's price was there and turned past its entry", "BUY", 1999, [1998, 2005, 50], 1990, "auto_stop_missed"],
  ["a buy's price wasn't there", "BUY", 2002, [1999, 2004.9, 50], 1990, undefined],
  ["a buy's price is there, and the expert moves the stop", "BUY", 2006, [1999, 2006, 50], 1990, undefined],
  ["a buy's price was there before it lacked the rule", "BUY", 2002, [1999, 2005, 50], 1990, undefined, 40],
  ["a sell's ask was there and turned", "SELL", 1998, [1994.5, 2000, 20], 1999.5, "auto_stop_made_up"],
  ["only a sell's bid was there", "SELL", 1998, [1995, 2000, 50], 2010, undefined],
  ["a sell's ask wasn't there, as the spread was wider then", "SELL", 1998, [1994.5, 2000, 100], 2010, undefined],
] as const)(
  "a rule that came late, while %s",
  async (_, type, bid, [low, high, spread], sl, told, lacking?: number) => {
    const codes: string[] = [];
    const onTrouble = ({ why }: { why: readonly Reason[] }) => void codes.push(...why.map(({ code }) => code));
    const { guard, paper } = paperGuard({}, { onTrouble });
    const time = paper.account.server_time - 60;
    Object.assign(paper.gold, { bid, ask: bid + 0.5 });
    // The price at which the position would close, the bid for a buy and the ask for a sell, is
    // the one that its rule goes by.
    const price_current = type === "BUY" ? bid : bid + 0.5;
    const held = paper.hold({ type, sl: type === "BUY" ? 1990 : 2010, price_current, time });
    // The price of the second in which it opened may have been there before it.
    const candles = [
      { time, low: 1900, high: 2100, spread: 0 },
      { time: time + 30, low, high, spread },
    ] as BrokerCandle[];
    paper.broker.getCandles = async () => candles;
    // For a buy, a high of 2005 reaches the trigger and the stop belongs at 2000.5: a bid of 2002
    // allows that, one of 1999 doesn't. For a sell, a low of 1994.5 plus 0.5 is an ask of 1995,
    // just enough, while a spread of 100 points makes it too high. With `lacking` at 40, the
    // candle at +30 began too early to count, so only the price of now is left, which asks for no
    // move.
    await moveOverdueStops(guard, [held.ticket], { be_trigger: 5, be_offset: 0.5 }, time + (lacking ?? 0));
    expect([held.sl, codes]).toEqual([sl, told ? [told] : []]);
  },
);

test("a late stop reaches a position that its user has opened in MT5, too", async () => {
  const { guard, paper } = paperGuard();
  const time = paper.account.server_time - 60;
  Object.assign(paper.gold, { bid: 2002, ask: 2002.5 });
  const { ticket } = paper.hold({ sl: 1990, price_current: 2002, time, own: false, magic: 0 });
  const candles = [time, time + 30].map((time) => ({ time, low: 1999, high: 2005, spread: 0 }));
  paper.broker.getCandles = async () => candles as BrokerCandle[];
  const trade = vi.spyOn(paper.broker, "trade");
  await moveOverdueStops(guard, [ticket], { be_trigger: 5, be_offset: 0.5 });
  // No order in the log tells with which stop this position began, so isStopMoved has nothing to
  // compare and lets the move go on. The request needs `foreign` since the position isn't the
  // program's own.
  expect(trade).toHaveBeenCalledWith({ action: "modify", ticket, sl: 2000.5, foreign: 1 }, false);
});

test("a late stop whose answer was lost, and that has closed its position by then, is told as set", async () => {
  const codes: string[] = [];
  const onTrouble = ({ why }: { why: readonly Reason[] }) => void codes.push(...why.map(({ code }) => code));
  const { guard, paper } = paperGuard({}, { onTrouble });
  const time = paper.account.server_time - 60;
  Object.assign(paper.gold, { bid: 2002, ask: 2002.5 });
  const { ticket } = paper.hold({ sl: 1990, price_current: 2002, time });
  const candles = [time, time + 30].map((time) => ({ time, low: 1999, high: 2005, spread: 0 }));
  paper.broker.getCandles = async () => candles as BrokerCandle[];
  // The broker takes the stop, the price falls to 2000 and closes the position at it, and only
  // then the answer is lost.
  paper.onAsk = (command) => {
    if (command !== "trade") return;
    Object.assign(paper.gold, { bid: 2000, ask: 2000.5 });
    paper.positions = [];
    // hasClosedAt finds the stop of 2000.5 in this deal. Without it the stop would count as
    // missed, though it was set.
    paper.deals = [{ position_id: ticket, type: "SELL", entry: "OUT", comment: "[sl 2000.50]" } as Deal];
    throw new LineError();
  };
  await moveOverdueStops(guard, [ticket], { be_trigger: 5, be_offset: 0.5 });
  expect(codes).toEqual(["auto_stop_made_up"]);
});

test.each([
  ["is made up for", 1990, 2000.5],
  ["stays where its user has moved it meanwhile", 1985, 1985],
  ["stays off where its user has removed it meanwhile", 0, 0],
])("a stop whose rule the expert had lost for a while %s", async (_, moved, sl) => {
  const { guard, paper } = paperGuard();
  const time = paper.account.server_time - 600;
  Object.assign(paper.gold, { bid: 2002, ask: 2002.5 });
  const held = paper.hold({ sl: 1990, price_current: 2002, time });
  const candles = [time, time + 30].map((time) => ({ time, low: 1999, high: 2005, spread: 0 }));
  paper.broker.getCandles = async () => candles as BrokerCandle[];
  // This notes 1990 as the stop last seen with the rule. Whatever differs from it afterwards, also
  // a stop of 0, counts as moved by somebody unless the rule can explain it.
  noteRuledStop(guard, held);
  held.sl = moved;
  // The last argument equals the opening time, so the same candles count as without it. But only
  // with a value above 0 does moveOverdueStops compare with the noted stop.
  await moveOverdueStops(guard, [held.ticket], { be_trigger: 5, be_offset: 0.5 }, time);
  expect(held.sl).toBe(sl);
});

test.each([
  ["goes there as soon as the price allows", undefined, 2000.5],
  ["stays where its user has moved it since", ["preview_modify_position", { sl: 1995 }], 1995],
  ["stays once its rule was removed", ["preview_auto_stop", {}], 1990],
] as const)("a stop that couldn't go where a late rule wants it %s", async (_, change, sl) => {
  const core = await startCore();
  let now = Date.now();
  const terminal = await core.terminal({ clock: () => now });
  const account = core.rt.online()[0];
  const trade = async (tool: string, args: object) => {
    const { confirm_token } = await core.call(tool, args as Record<string, unknown>);
    await core.call("confirm_trade", { confirm_token });
  };
  terminal.setPrice("XAUUSD", 2000, 0);
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 1990, own: true });
  // The clock moves on with each price, as prices of the second in which the position opened don't
  // count. 2005 reaches the trigger, and at 1999 a stop at 2000.5 would be above the price.
  for (const price of [2005, 1999]) {
    now += 2000;
    terminal.setPrice("XAUUSD", price, 0);
  }
  const rule = { be_trigger: 5, be_offset: 0.5 };
  // The rule has to be in the log before the stop is found overdue, since what is owed is kept
  // with the rule, and without one nothing would be owed.
  await trade("preview_auto_stop", { ticket, ...rule });
  const told = await moveOverdueStops(account.guard, [ticket], rule);
  expect(told).toMatchObject([{ reason: { code: "auto_stop_missed", facts: { sl: 1990, to: 2000.5 } } }]);
  // Either change ends what is owed: a stop at 1995 is no longer the 1990 at which it was stuck,
  // and a removed rule takes the owed stop with it.
  if (change) await trade(change[0], { ticket, ...change[1] });

  const stopAfterLook = async () => {
    await asProgram(() => lookForOwedStops(account));
    return terminal.account.positions.get(ticket)?.sl;
  };
  // At 1999 the move is still refused as too early. That isn't noted as a refusal by the broker,
  // so the next look tries again without a pause.
  expect(await stopAfterLook()).toBe(change ? sl : 1990);
  terminal.setPrice("XAUUSD", 2002, 0);
  // The second look makes sure that the stop stays once it has arrived.
  expect([await stopAfterLook(), await stopAfterLook()]).toEqual([sl, sl]);
  await core.stop();
});

test("a late trailing stop goes where it belongs, though the expert has moved it a part of the way", async () => {
  const core = await startCore();
  let now = Date.now();
  const terminal = await core.terminal({ clock: () => now });
  const account = core.rt.online()[0];
  const trade = async (tool: string, args: Record<string, unknown>) => {
    const { confirm_token } = await core.call(tool, args);
    await core.call("confirm_trade", { confirm_token });
  };
  const price = (at: number) => {
    now += 2000;
    terminal.setPrice("XAUUSD", at, 0);
  };
  price(2000);
  await trade("preview_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01, sl: 1990 });
  const [position] = terminal.account.positions.values();
  const { ticket } = position;
  // Both prices come before there is a rule, so the expert never sees the 2030 from which the stop
  // should trail.
  for (const at of [2030, 2021]) price(at);
  await trade("preview_auto_stop", { ticket, trail: 8 });
  // The expert trails from the price of now: 2021 less 8 is 2013. By the highest price it belongs
  // at 2030 less 8, or 2022, which is still above the price.
  await expect.poll(() => position.sl).toBe(2013);
  const told = await moveOverdueStops(account.guard, [ticket], { trail: 8 });
  expect(told).toMatchObject([{ reason: { code: "auto_stop_missed", facts: { to: 2022 } } }]);
  // At 2021.5 the expert itself moves the stop to 2013.5. That is explained by the rule and still
  // short of 2022, so the stop stays owed instead of counting as moved by its user. At 2024 the
  // expert alone would get to 2016, but 2022 is now below the price and the owed stop can go
  // there.
  for (const [at, sl] of [
    [2021.5, 2013.5],
    [2024, 2022],
  ]) {
    price(at);
    await asProgram(() => lookForOwedStops(account));
    expect(position.sl).toBe(sl);
  }
  await core.stop();
});
