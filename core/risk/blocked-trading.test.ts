/*
 * Checks what is said while MT5 lets nothing be traded: the warning that the user hears, the
 * reason in an order's preview, and the warning that an AI reads beside a change or a close. The
 * first and the last test start a core and set the block on its terminal, while the one between
 * them works on the guard of a paper account. The first calls the looks by hand, as the warning
 * depends on how many in a row find a block.
 */
import { expect, test } from "vitest";
import { startCore } from "../../test/core-runtime.ts";
import { asProgram, begin } from "../call/call.ts";
import { lookForBlockedTrading } from "./blocked-trading.ts";
import { paperGuard } from "./paper-account.ts";
import "../../test/owners-call.ts";

test("each time that MT5 blocks trading for longer, its user hears once what doesn't work meanwhile", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  // Takes in the warnings since the start, so the expected lists below grow and don't begin anew
  // after a block.
  const told = () => core.rt.events.recent({ kind: "warning" }).flatMap(({ data }) => data.why);
  // The block stays set after the last look, until another call changes it. Three looks are just
  // enough for a warning.
  const look = async (blockedBy: string, times = 3) => {
    terminal.expert.blockedBy = blockedBy;
    for (let i = 0; i < times; i++) await asProgram(() => lookForBlockedTrading(core.rt, core.rt.online()[0]));
  };
  const off = "Algo Trading is switched off in the terminal toolbar";
  // Nothing counts on it.
  await look(off, 5);
  await look("");

  // The confirmed trailing stop is the rule that now needs the expert, and is what `stops: 1`
  // counts below.
  terminal.setPrice("XAUUSD", 2000, 0);
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 1990, own: true });
  const { confirm_token } = await core.call("preview_auto_stop", { ticket, trail: 5 });
  await core.call("confirm_trade", { confirm_token });
  // Two looks are one short of the warning, and the look after them sets the count back to zero.
  // Of the six that follow, the third tells and the last three stay silent.
  await look(off, 2);
  await look("");
  expect(told()).toEqual([]);
  await look(off, 6);
  const facts = { why: [expect.objectContaining({ code: "algo_trading_off" })], stops: 1, targets: 0, orders: 0 };
  expect(told()).toEqual([{ code: "trading_blocked", facts }]);
  expect(await core.call("list_auto_stops")).toMatchObject([{ ticket, blocked_by: [expect.any(String)] }]);
  await look("");
  expect((await core.call("list_auto_stops"))[0]).not.toHaveProperty("blocked_by");
  // The block was gone in between, so this one counts from zero and is told as a second warning.
  await look(off);
  expect(told()).toHaveLength(2);
  await core.stop();
});

test.each([true, false])(
  "an order that MT5 would send nowhere doesn't pass for a good one, in simulation: %s",
  async (dryRun) => {
    const { guard, paper } = paperGuard({}, { dryRun });
    Object.assign(paper.limits, { blocked_by: "Algo Trading is switched off in the terminal toolbar" });
    const blocked = expect.objectContaining({ code: "trading_blocked_now" });
    const order = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1, sl: 1990 } as const;
    // The preview names the block and still gives a token. In simulation that token is confirmed
    // too, and the block has to be the one reason in its result.
    const { why, confirm_token } = await guard.previewOpen(order);
    expect(why).toContainEqual(blocked);
    if (dryRun) expect((await guard.confirm(confirm_token)).result.why).toEqual([blocked]);
  },
);

test("an AI that closes or changes something meanwhile reads that nothing can be sent, and isn't refused", async () => {
  const core = await startCore();
  const terminal = await core.terminal();
  terminal.setPrice("XAUUSD", 2000, 0);
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, sl: 1990, own: true });
  const order = terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", price: 1980, volume: 0.1, sl: 1970, own: true });
  // Here the account doesn't allow trading, whereas in the tests above a text names what blocks
  // it.
  terminal.account.tradeAllowed = false;
  for (const [tool, input] of [
    ["preview_close_position", { ticket }],
    ["preview_close_positions", { tickets: [ticket] }],
    ["preview_modify_position", { ticket, sl: 1995 }],
    ["preview_auto_stop", { ticket, trail: 5 }],
    ["preview_modify_order", { ticket: order.ticket, price: 1985 }],
    ["preview_cancel_order", { ticket: order.ticket }],
    ["preview_bulk_action", { action: "cancel_pending" }],
  ] as const) {
    const { warnings } = await begin({ kind: "ai", client: "mcp" }, () => core.call(tool, input));
    expect(warnings, tool).toContainEqual(expect.stringContaining("nothing can be sent, changed or closed from here"));
  }
  await core.stop();
});
