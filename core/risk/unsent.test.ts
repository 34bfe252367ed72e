/*
 * Leaves four confirmed requests queued behind an order whose answer never comes, stops the core,
 * and starts a second one on the same folder. The notes of unsent requests on disk link the two
 * runs: the first half waits until they are written, the second checks that the hooks tell of each
 * and that the notes are gone afterwards.
 */
import { expect, onTestFinished, test } from "vitest";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { begin } from "../call/call.ts";
import "../../test/owners-call.ts";

test("what still waits for its turn when the program ends is told as unsent at the next start, without its terminal", async () => {
  const first = await startCore();
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  onTestFinished(() => terminal.stop());
  await expect.poll(() => first.rt.online().length).toBe(1);
  const account = first.rt.active!;
  terminal.setPrice("XAUUSD", 4000, 20);
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.02, sl: 3990 });
  const order = { symbol: "XAUUSD", side: "SELL", volume: 0.02 };
  const grid = { ...order, kind: "limit", orders: 3, step: 2 };
  const previews = [
    await first.call("preview_order", { ...order, side: "BUY" }),
    await first.call("preview_order", { ...order, type: "limit", price: 4100 }),
    await first.call("preview_grid", grid),
    await first.call("preview_modify_position", { ticket, sl: 3900 }),
  ];
  const confirm = ({ confirm_token }: (typeof previews)[number]) => first.call("confirm_trade", { confirm_token });
  // Nothing is ahead of this one, so it goes through and leaves no unsent note behind.
  await confirm(previews[0]);
  const { outgoing } = first.rt.audit;
  expect(outgoing.unsent(account)).toEqual([]);

  const hanging = await first.call("preview_order", { ...order, side: "BUY" });
  // Just one real trade goes unanswered; dry runs still get their answers, so the checks before
  // sending pass.
  terminal.fault("trade", { silent: true, times: 1, match: ({ dry }) => dry === "0" });
  const answers = [hanging, ...previews.slice(1)].map(confirm);
  // Awaiting these would block the test behind the silent trade; settling them keeps a rejection
  // at the stop from counting as unhandled.
  void Promise.allSettled(answers);
  // Four were confirmed, but the hanging one has already left, which makes 4 - 1 = 3.
  await expect.poll(() => outgoing.unsent(account).length).toBe(3);
  const ofAi = begin({ kind: "ai", client: "mcp" }, () => first.call("quick_order", { ...order, symbol: "EURUSD" }));
  void Promise.allSettled([ofAi]);
  await expect.poll(() => outgoing.unsent(account).length).toBe(4);
  await expect.poll(() => outgoing.has(hanging.confirm_token)).toBe(true);
  // As if the program had been killed here: nothing has its turn any more.
  outgoing.note = () => {};
  await first.stop();

  const told: unknown[] = [];
  const tell = async (cut: unknown) => void told.push(cut);
  const hooks = { onOrderCut: tell, onGridCut: tell, onRequestCut: tell };
  const second = await startCore({ folder: first.folder, hooks });
  onTestFinished(second.stop);
  await expect.poll(() => told).toHaveLength(4);
  expect(told).toMatchObject([
    { account, side: "SELL", type: "limit", price: 4100, volume: 0.02, hasArrived: false, neverLeft: true },
    { account, side: "SELL", orders: 3, filled: 0, waiting: 0 },
    { account, what: "change", symbol: "XAUUSD", undone: 1 },
    { account, side: "SELL", symbol: "EURUSD", type: "market", neverLeft: true },
  ]);
  // Each note is dropped only after its hook has finished, hence the polling.
  await expect.poll(() => second.rt.audit.outgoing.unsent(account)).toEqual([]);
  expect(second.rt.outcomeOf(previews[1].confirm_token)).toMatchObject({ ok: false, fate: "refused" });
});
