/*
 * Places orders at a test terminal whose comments carry desk numbers that the data hasn't given
 * out yet, then checks what the desks still send and what the user is told. Such orders must lead
 * to a pause in the user's name and reach the `onOlderData` hook, whose calls `toldUser` collects;
 * other cases show which orders hold nothing back.
 */
import { expect, test } from "vitest";
import { teamCore } from "../../test/team-core.ts";
import { watchCore } from "../../test/watch-core.ts";
import type { UnknownDeskOrders } from "./older-copy.ts";

// Against what the desks send: the same trade, made meanwhile, would hold that back as well.
const GOLD = { symbol: "XAUUSD", side: "SELL", volume: 0.01, own: true } as const;

/** Keeps what its user is told. */
function toldUser() {
  const told: UnknownDeskOrders[] = [];
  return { told, hooks: { onOlderData: async (unknown: UnknownDeskOrders) => void told.push(unknown) } };
}

test("the team sends nothing while the broker has its orders of a later time, until its user lifts the pause", async () => {
  const { told, hooks } = toldUser();
  const { rt, terminal, key, desk, approved, opens, team } = await teamCore({ hooks });
  const { ticket } = terminal.open({ ...GOLD, comment: "tim#3" });
  const closed = terminal.open({ ...GOLD, comment: "tim#2" });
  // Once closed, it can still be recognised by its entry deal, but `held` lists just what is open
  // or waiting.
  terminal.close(closed.ticket);

  const first = await approved();
  await desk.execute(first);
  expect([opens(), team.need(first).outcome, rt.aiPause()?.by]).toEqual([0, "failed", "user"]);
  const held = [{ ticket, symbol: "XAUUSD", type: "SELL", volume: 0.01, comment: "tim#3" }];
  expect(told).toEqual([{ account: key, held }]);

  rt.setAiPause(false);
  const next = await approved();
  await desk.execute(next);
  // The unknown `tim#3` has raised the last case number to 3, so the next case is 4 and can't
  // share its comment.
  expect([next, team.need(next).status, opens(), told.length]).toEqual([4, "active", 2, 1]);
});

test("a watch doesn't enter again what it has entered since, though that has closed", async () => {
  const { told, hooks } = toldUser();
  const { rt, terminal, watch, found, opens } = await watchCore({ hooks });
  // This data gives its first finding the same number.
  terminal.close(terminal.open({ ...GOLD, comment: "pantau#1:1" }).ticket);
  expect(await found(watch({ entry: "auto" }), {})).toMatchObject([{ status: "refused" }]);
  // `held` is empty because the order is known from its deal alone, which is enough for a pause.
  expect([opens(), rt.aiPause()?.by, told.map(({ held }) => held)]).toEqual([0, "user", [[]]]);
});

// Each row fails one condition: `own` is false, the time lies before the account was first seen,
// or the cut comment has no number after a colon and counts as 0.
test.each([
  ["another computer has sent", { comment: "tim#9", own: false }],
  ["were sent before this data knew the account", { comment: "tim#9", time: 1_700_000_000 }],
  ["a broker has cut the comment of", { comment: "pantau#9" }],
])("orders that %s hold nothing back", async (_, order) => {
  const { rt, terminal, desk, approved, opens } = await teamCore();
  terminal.open({ ...GOLD, ...order });
  await desk.execute(await approved());
  expect([opens(), rt.aiPause()]).toEqual([2, undefined]);
});

test("what its user has sent from a finding's card holds back nothing", async () => {
  const { rt, call, watch, found, opens } = await watchCore();
  const [{ id }] = await found(watch({ entry: "ask" }), {});
  // An order confirmed by the user leaves without the look for older data; the automatic entry
  // after it does look, and must recognise this ticket as sent from here.
  await call("confirm_trade", { confirm_token: (await rt.watchDesk.preview(id)).confirm_token });
  await found(watch({ entry: "auto" }), { symbol: "EURUSD", sl: 1, tp: 2 });
  expect([opens(), rt.aiPause()]).toEqual([2, undefined]);
});

test("each account's orders are told, whichever connects first", async () => {
  const { told, hooks } = toldUser();
  const { terminal, connect } = await teamCore({ hooks: { ...hooks, settledMs: 50 } });
  const other = await connect({ login: 50_012_346 });
  terminal.open({ ...GOLD, comment: "tim#3" });
  // An account's first look compares with the numbers from the program's start. Against a last
  // number already raised to 3 by the other account, `tim#2` would pass as known and go untold.
  other.open({ ...GOLD, comment: "tim#2" });
  await expect
    .poll(() => told.flatMap(({ held }) => held.map(({ comment }) => comment)).sort())
    .toEqual(["tim#2", "tim#3"]);
});
