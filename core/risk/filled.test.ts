import { expect, test } from "vitest";
import type { ConfirmResult } from "../../shared/orders.ts";
import { startCore } from "../../test/core-runtime.ts";
import type { TradeReply } from "../bridge/records.ts";
import "../../test/owners-call.ts";

test("whoever cancels or changes an order of which a part has filled meanwhile is told what they hold", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 4900, 20);
  const gold = { symbol: "XAUUSD", own: true } as const;
  /** The position has its order's number, and the rest goes on waiting. */
  const fillPart = (ticket: number) => {
    const { orders, positions } = terminal.account;
    const order = orders.get(ticket)!;
    const { ticket: opened } = terminal.open({ ...gold, side: "SELL", volume: 0.2, sl: order.sl });
    positions.set(ticket, { ...positions.get(opened)!, ticket });
    positions.delete(opened);
    order.volume = 0.05;
  };
  const place = () => terminal.place({ ...gold, type: "SELL_STOP", volume: 0.25, price: 4840, sl: 4950 }).ticket;
  const confirm = async (tool: string, args: Record<string, unknown>, ticket: number) => {
    const { confirm_token } = await core.call(tool, args);
    fillPart(ticket);
    return (await core.call("confirm_trade", { confirm_token })) as ConfirmResult<TradeReply>;
  };
  const facts = (ticket: number) => ({ ticket, type: "SELL", volume: 0.2, symbol: "XAUUSD" });

  const [changed, cancelled, ofMany, other] = [place(), place(), place(), place()];
  expect(await confirm("preview_modify_order", { ticket: changed, sl: 4945 }, changed)).toMatchObject({
    fate: "sent",
    result: { why: [{ code: "order_part_unchanged", facts: facts(changed) }] },
  });
  expect(terminal.account.positions.get(changed)).toMatchObject({ sl: 4950 });
  expect(await confirm("preview_cancel_order", { ticket: cancelled }, cancelled)).toMatchObject({
    fate: "sent",
    result: { why: [{ code: "order_part_filled", facts: facts(cancelled) }] },
  });
  const many = { action: "cancel_pending", tickets: [ofMany, other] };
  expect(await confirm("preview_bulk_action", many, ofMany)).toMatchObject({
    result: { done: 2, failed: 0, why: [{ code: "order_part_filled", facts: facts(ofMany) }] },
  });
  await core.stop();
});
