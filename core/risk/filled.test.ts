/*
 * These tests run the whole way from a preview tool to `confirm_trade` against a simulated
 * terminal and compare the reasons in the answer, or in the audit, with what the terminal then
 * holds. Most of them fill an order only in part, so that a position and a waiting rest share one
 * ticket. Each test starts a core of its own, sets a price before it places anything, and stops
 * the core at its end. Prices and volumes are chosen so that the order of steps decides what is
 * told: a fill or a price jump falls between two of them.
 */
import { expect, test } from "vitest";
import type { ConfirmResult } from "../../shared/orders.ts";
import { startCore } from "../../test/core-runtime.ts";
import type { TradeReply } from "../bridge/records.ts";
import { asProgram, begin } from "../call/call.ts";
import { lookForMissing } from "./missing-levels.ts";
import "../../test/owners-call.ts";

test("whoever cancels or changes an order of which a part has filled meanwhile is told what they hold", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4900, 20);
  const gold = { symbol: "XAUUSD", own: true } as const;
  const place = () => terminal.place({ ...gold, type: "SELL_STOP", volume: 0.25, price: 4840, sl: 4950 }).ticket;
  const confirm = async (tool: string, args: Record<string, unknown>, ticket: number) => {
    const { confirm_token } = await core.call(tool, args);
    // The fill has to come after the preview and before the confirmation. Earlier, the preview
    // would already know of the position; later, there would be nothing to tell.
    terminal.fillPart(ticket, 0.2);
    return (await core.call("confirm_trade", { confirm_token })) as ConfirmResult<TradeReply>;
  };
  // The facts describe the position that was opened, so the type is SELL and the volume 0.2, not
  // the SELL_STOP of 0.25 that was placed.
  const facts = (ticket: number) => ({ ticket, type: "SELL", volume: 0.2, symbol: "XAUUSD" });

  const [changed, cancelled, ofMany, other] = [place(), place(), place(), place()];
  expect(await confirm("preview_modify_order", { ticket: changed, sl: 4945 }, changed)).toMatchObject({
    fate: "sent",
    result: { why: [{ code: "order_part_unchanged", facts: facts(changed) }] },
  });
  // The change to 4945 reached only the 0.05 lots still waiting; the 0.2 lots already open keep
  // the stop they were opened with.
  expect(terminal.account.positions.get(changed)).toMatchObject({ sl: 4950 });
  expect(await confirm("preview_cancel_order", { ticket: cancelled }, cancelled)).toMatchObject({
    fate: "sent",
    result: { why: [{ code: "order_part_filled", facts: facts(cancelled) }] },
  });
  // Only the first of the two has filled in part. Both cancellations count as done, and the list
  // of reasons must hold exactly one entry, for that ticket.
  const many = { action: "cancel_pending", tickets: [ofMany, other] };
  expect(await confirm("preview_bulk_action", many, ofMany)).toMatchObject({
    result: { done: 2, failed: 0, why: [{ code: "order_part_filled", facts: facts(ofMany) }] },
  });
  await core.stop();
});

test("whoever changes the stop of an order's filled part keeps it when the rest fills", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  const { positions, orders } = terminal.account;
  terminal.setPrice("GBPUSD", 1.3, 10);
  const place = () => {
    const order = { symbol: "GBPUSD", type: "BUY_LIMIT", volume: 0.05, price: 1.298, sl: 1.29, own: true } as const;
    const { ticket } = terminal.place(order);
    terminal.fillPart(ticket, 0.02);
    return ticket;
  };
  const change = async (ticket: number, sl: number) => {
    const { confirm_token } = await core.call("preview_modify_position", { ticket, sl });
    return ((await core.call("confirm_trade", { confirm_token })) as ConfirmResult<TradeReply>).result.why;
  };
  const rest = { volume: 0.03, symbol: "GBPUSD" };

  const [changed, refused] = [place(), place()];
  // A stop of 1.295 lies below the waiting price of 1.298, so the remaining 0.03 lots of this buy
  // order can take it as well.
  expect(await change(changed, 1.295)).toEqual([{ code: "order_rest_changed", facts: { ticket: changed, ...rest } }]);
  // Above the price at which the rest waits.
  expect(await change(refused, 1.299)).toMatchObject([
    { code: "order_rest_unchanged", facts: { ticket: refused, ...rest } },
  ]);
  // With the market at 1.3 the open part can have its stop at 1.299, but the rest can't, so the
  // two now differ.
  expect([positions.get(refused)?.sl, orders.get(refused)?.sl]).toEqual([1.299, 1.29]);
  // Clearing has no such limit: it must reach the position and its rest alike, and then there is
  // nothing to warn of.
  const { confirm_token } = await core.call("preview_bulk_action", { action: "clear_sl", tickets: [refused] });
  const { result } = (await core.call("confirm_trade", { confirm_token })) as ConfirmResult<TradeReply>;
  expect([result.why, positions.get(refused)?.sl, orders.get(refused)?.sl]).toEqual([undefined, 0, 0]);
  // Falling below 1.298 fills the rest. It joins the position, which must then have all 0.05 lots
  // and still the new stop, not the 1.29 of the order.
  terminal.setPrice("GBPUSD", 1.2978, 10);
  expect(positions.get(changed)).toMatchObject({ volume: 0.05, sl: 1.295 });
  await core.stop();
});

// The last column is the loss of the rest alone, or undefined where its stop stays. For 0.25 lots
// sold at 4801 with a stop at 4845 that is 44 x 0.25 x 100 = 1100; at 4820 it is 19 x 0.25 x 100 =
// 475.
test.each([
  // The rest had the position's old stop, so it goes along, with a loss of its own.
  [4830, 4845, 4845, 1100],
  // Its user has given it a tighter one.
  [4812, 4845, 4812, undefined],
  // The whole position would lose its tighter stop once the rest fills.
  [4840, 4820, 4820, 475],
])(
  "a rest with its stop at %d, whose position's goes from 4830 to %d, has it at %d after that, as was told before",
  async (own, sl, after, loss) => {
    const core = await startCore();
    const terminal = await core.terminal();
    terminal.setPrice("XAUUSD", 4799.9, 18);
    const order = { symbol: "XAUUSD", type: "SELL_LIMIT", volume: 0.4, price: 4801, sl: 4830, own: true } as const;
    const { ticket } = terminal.place(order);
    terminal.fillPart(ticket, 0.15);
    const rest = terminal.account.orders.get(ticket)!;
    // Changed directly at the terminal, so the core has to read the rest's stop there instead of
    // relying on what the order was placed with.
    rest.sl = own;
    const { confirm_token, why } = await core.call("preview_modify_position", { ticket, sl });
    const facts = { ticket, volume: 0.25, symbol: "XAUUSD" };
    const keeps = { code: "order_rest_keeps", facts: { ...facts, levels: [{ level: "SL", at: own }] } };
    const changes = [{ level: "SL", from: own, to: sl }];
    const moves = { code: "order_rest_moves", facts: { ...facts, changes, loss, currency: "USD" } };
    expect(why).toContainEqual(loss ? moves : keeps);
    const { result } = (await core.call("confirm_trade", { confirm_token })) as ConfirmResult<TradeReply>;
    // Once confirmed, a moved rest is reported as changed, while one that stays gets the same
    // reason as in the preview.
    expect(result.why).toEqual([loss ? { code: "order_rest_changed", facts } : keeps]);
    expect([terminal.account.positions.get(ticket)?.sl, rest.sl]).toEqual([sl, after]);
    await core.stop();
  },
);

test("an AI that closes what a part of an order has opened is told that its rest still waits", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4900, 20);
  const order = { symbol: "XAUUSD", type: "SELL_STOP", volume: 0.25, price: 4840, own: true } as const;
  // The second order stays untouched. It must not turn up among the reasons, although it waits at
  // the same price.
  const [{ ticket }] = [terminal.place(order), terminal.place(order)];
  terminal.fillPart(ticket, 0.2);
  const close = async (volume?: number) => {
    const { confirm_token } = await core.call("preview_close_position", { ticket, volume });
    return ((await core.call("confirm_trade", { confirm_token })) as ConfirmResult<TradeReply>).result.why;
  };
  // `noteConfirmed` looks for waiting rests only if the preview was made by an AI, so both calls
  // run as one.
  const byAi = <T>(work: () => T) => begin({ kind: "ai", client: "mcp" }, work);
  // Closing 0.1 of 0.2 lots leaves the position open, so nothing is said of the rest yet. The next
  // call closes what is left, and then the 0.05 lots still waiting matter.
  expect(await byAi(() => close(0.1))).toBeUndefined();
  const facts = { ticket, volume: 0.05, symbol: "XAUUSD", price: 4840 };
  expect(await byAi(() => close())).toEqual([{ code: "order_rest_waits", facts }]);
  await core.stop();
});

test.each([
  ["the program", ["closed_past_level"]],
  ["its user", []],
])(
  "whoever reads of an order whose position closed in parts isn't told that it is open once %s has closed the rest",
  async (by, left) => {
    const core = await startCore();
    const terminal = await core.terminal();
    const { account } = terminal;
    terminal.setPrice("XAUUSD", 2000, 0);
    account.takesLevels = false;
    const order = { symbol: "XAUUSD", side: "BUY", volume: 0.04, sl: 1990, tp: 2010 };
    const { confirm_token } = await core.call("preview_order", order);
    // The price is past the stop before that can be set, and the broker closes only a part.
    const jump = ({ action, dry }: { action?: unknown; dry?: unknown }) => {
      // Dry runs and other actions pass untouched. Only the real attempt to set the levels makes
      // the price jump from 2000 to 1980, past the stop at 1990, and is refused.
      if (action !== "modify" || dry !== "0") return false;
      account.filledPart = 0.5;
      terminal.setPrice("XAUUSD", 1980, 0);
      return true;
    };
    terminal.fault("trade", { refuse: "rejected: retcode 10016 Invalid stops", match: jump });
    await core.call("confirm_trade", { confirm_token });
    const online = core.rt.online()[0];
    const look = () => asProgram(() => lookForMissing(online), online);
    const told = () => online.guard.audit.troubleOf(confirm_token).map(({ code }) => code);
    // The confirmation may answer before this is known, so the audit is polled instead of read
    // once.
    await expect.poll(told, { timeout: 5000 }).toContain("closed_in_part");
    account.filledPart = 1;
    // If its user closes the rest, no trouble may remain on record. Otherwise the next look closes
    // it in full, now that the broker fills whole orders again.
    if (by === "its user") for (const ticket of account.positions.keys()) terminal.close(ticket);
    // Each poll looks again before it reads, as one look need not be enough.
    await expect.poll(() => look().then(told), { timeout: 9000 }).toEqual(left);
    await core.stop();
  },
);

test("the result of a close counts the commission of its entry, also of one on an earlier day", async () => {
  const core = await startCore();
  const terminal = await core.terminal({ commission: 7 });
  terminal.setPrice("XAUUSD", 2000, 0);
  const gold = { symbol: "XAUUSD", side: "BUY", volume: 1, own: true } as const;
  const tickets = [terminal.open(gold).ticket, terminal.open(gold).ticket];
  // Moves the entry deal of the second position back by ten days, so that its commission can't be
  // found among today's deals.
  terminal.account.deals.at(-1)!.time -= 10 * 86_400;
  await core.call("get_trade_history");
  terminal.setPrice("XAUUSD", 2000.1, 0);
  for (const ticket of tickets) {
    const { confirm_token } = await core.call("preview_close_position", { ticket });
    // One lot gains 0.1 x 100 = 10, less 7 for the entry and 7 for the exit: -4. Without the
    // entry's commission it would be 3.
    expect(await core.call("confirm_trade", { confirm_token })).toMatchObject({ result: { realized_result: -4 } });
  }
  await core.stop();
});
