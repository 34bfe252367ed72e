/*
 * Checks which trade goes first, and which is refused, when several are under way at the guard
 * together. A delay or a silence put on the terminal's trades keeps one of them busy while others
 * are confirmed. Since a preview and its confirmation are separate steps, another change can come
 * between them and make the preview stale. The cases look at the order of sending, the refusals
 * and what the terminal holds in the end.
 */
import { expect, onTestFinished, test } from "vitest";
import { guardedTerminal } from "../../test/guarded-terminal.ts";
import { begin, callerNamed } from "../call/call.ts";
import "../../test/owners-call.ts";

const gold = { symbol: "XAUUSD", side: "BUY", volume: 0.01 } as const;
const grid = { ...gold, kind: "limit", orders: 10, step: 2 } as const;

test("what closes, cancels or protects goes between two orders of an AI's grid, a new order after it", async () => {
  const { guard, terminal, stop } = await guardedTerminal();
  onTestFinished(stop);
  const open = async () => (await guard.quickOpen(gold)).result.order!;
  const [closed, guarded] = [await open(), await open()];
  const level = (await guard.broker.getPositions())[0].price_open - 50;
  const sent: string[] = [];
  // Set after the two positions are open, so that `sent` starts without them. Dry runs are neither
  // delayed nor counted.
  terminal.fault("trade", {
    delay: 40,
    match: ({ dry, action }) => {
      if (dry === "0") sent.push(action);
      return dry === "0";
    },
  });

  const sending = begin(callerNamed("terminal"), async () =>
    guard.confirm((await guard.previewGrid(grid)).confirm_token),
  );
  // The grid must be under way before anything else is asked for, or the others would have nothing
  // to wait for or to overtake.
  await expect.poll(() => sent.length).toBeGreaterThan(1);
  // At 40 ms a trade, the rest of the grid takes far longer than the 0.1 seconds this order may
  // wait, so it has to give up unsent.
  const late = guard.quickOpen({ ...gold, within_seconds: 0.1 });
  const after = guard.quickOpen(gold);
  await Promise.all([
    guard.confirm((await guard.previewModify(guarded, level)).confirm_token),
    guard.confirm((await guard.previewClose(closed)).confirm_token),
  ]);
  // Both confirmations are through by now. Had they waited for the grid, its 10 orders would have
  // been sent already.
  expect(sent.filter((action) => action === "open").length).toBeLessThan(6);
  await expect(late).rejects.toThrow("waited longer than within_seconds");
  expect((await sending).result.comment).toBe("10 of 10 done");
  await after;
  // The last order of the grid, then the one that waited behind it. The 13 are 10 of the grid, a
  // moved stop, a close and this new order; the late one never went out.
  expect(sent.slice(-2)).toEqual(["open", "open"]);
  expect(sent).toHaveLength(13);
  expect(terminal.account.positions.get(guarded)).toMatchObject({ sl: level });
});

test("what protects or closes waits for no order that hangs", async () => {
  const { guard, terminal, stop } = await guardedTerminal();
  onTestFinished(stop);
  const ticket = (await guard.quickOpen(gold)).result.order!;
  const sl = (await guard.broker.getPositions())[0].price_open - 50;
  terminal.fault("trade", { silent: true, times: 1, match: ({ dry }) => dry === "0" });
  // Asked for before the order is sent, so that its request can't go by unnoticed.
  const out = terminal.next("trade");
  // The rejection is caught at once and kept as its message, since it comes long before `hanging`
  // is awaited at the end.
  const hanging = guard.quickOpen(gold).catch((error: Error) => error.message);
  await out;
  await guard.confirm((await guard.previewModify(ticket, sl)).confirm_token);
  await guard.confirm((await guard.previewAuto(ticket, { trail: 40 })).confirm_token);
  expect(terminal.account.positions.get(ticket)).toMatchObject({ sl });
  expect(await guard.autoRules()).toMatchObject([{ ticket, trail: 40 }]);
  expect(await guard.closeAll()).toMatchObject({ executed: true, fate: "sent" });
  // Ends the wait of the hanging order. It was sent and had no answer, so its message has to leave
  // open whether it was executed.
  terminal.drop();
  expect(await hanging).toContain("MAY have been executed");
});

test("a looser stop waits for a bundle that still changes the same position, and then sees what that did", async () => {
  const { guard, terminal, stop } = await guardedTerminal();
  onTestFinished(stop);
  for (const _ of [1, 2, 3]) await guard.quickOpen(gold);
  const positions = await guard.broker.getPositions();
  const last = positions[2];
  // For a BUY, a stop 60 below the opening price risks more than one 50 below. Such a change
  // protects nothing, so it has no right to overtake.
  const [first, second] = [last.price_open - 50, last.price_open - 60];
  for (const { ticket } of positions) {
    await guard.confirm((await guard.previewModify(ticket, first)).confirm_token);
  }
  terminal.fault("trade", { delay: 40, match: ({ dry }) => dry === "0" });
  // Both previews are made while the stops still stand at `first`. The bundle is confirmed first,
  // and the delay keeps it busy when the looser stop arrives.
  const { confirm_token } = await guard.previewBulkAction({ action: "clear_sl" });
  const change = await guard.previewModify(last.ticket, second);
  const [cleared, changed] = await Promise.allSettled([
    guard.confirm(confirm_token),
    guard.confirm(change.confirm_token),
  ]);
  expect(cleared).toMatchObject({ status: "fulfilled" });
  expect(changed).toMatchObject({
    reason: { message: expect.stringContaining("changed since the preview (now none)") },
  });
  // A stop of 0 is none: the refused change has not put one back on the last position.
  expect([...terminal.account.positions.values()].map(({ sl }) => sl)).toEqual([0, 0, 0]);
});

test("an automatic stop that somebody has removed since isn't set again by an older preview", async () => {
  const { guard, stop } = await guardedTerminal();
  onTestFinished(stop);
  const ticket = (await guard.quickOpen(gold)).result.order!;
  await guard.confirm((await guard.previewAuto(ticket, { trail: 50 })).confirm_token);
  // This preview saw a trail of 50. The empty rule confirmed next removes that, so there is
  // nothing left of what the preview was to replace.
  const { confirm_token } = await guard.previewAuto(ticket, { trail: 40 });
  await guard.confirm((await guard.previewAuto(ticket, {})).confirm_token);
  await expect(guard.confirm(confirm_token)).rejects.toThrow(
    "the automatic stop was changed since the preview (now none)",
  );
  expect(await guard.autoRules()).toEqual([]);
});

test.each(["a part of one position", "its automatic stop"])(
  "of two AIs that change %s at the same instant, the second is told of the first",
  async (what) => {
    const { guard, terminal, stop } = await guardedTerminal();
    onTestFinished(stop);
    const ticket = (await guard.quickOpen({ ...gold, volume: 0.03 })).result.order!;
    const as = (name: string, trail: number) =>
      begin(callerNamed("mcp", name), async () => {
        const isPart = what === "a part of one position";
        const preview = isPart ? guard.previewClose(ticket, 0.01) : guard.previewAuto(ticket, { trail });
        const { confirm_token } = await preview;
        // Hands back the confirmation without starting it, under the same name as its preview.
        // That way both previews exist before either AI confirms.
        return () => begin(callerNamed("mcp", name), () => guard.confirm(confirm_token));
      });
    const confirms = [await as("night", 40), await as("hands", 50)];
    const [first, second] = await Promise.allSettled(confirms.map((confirm) => confirm()));
    expect(first).toMatchObject({ status: "fulfilled" });
    expect(second).toMatchObject({ reason: { message: expect.stringContaining("meanwhile") } });
    // One part closed leaves 0.03 - 0.01 = 0.02; 0.01 would mean that both went through. For the
    // automatic stop, the trail of 40 shows that the first AI's rule stands and the second's 50
    // did not replace it.
    expect(terminal.account.positions.get(ticket)?.volume).toBe(what === "its automatic stop" ? 0.03 : 0.02);
    expect((await guard.autoRules()).map(({ trail }) => trail)).toEqual(what === "its automatic stop" ? [40] : []);
  },
);
