/*
 * Closes several positions at once through a trade guard that talks to a simulated terminal. Two
 * tests run against EA 1.19, below the 1.21 that closing several together needs, so positions go
 * one by one. The last uses the default terminal, loses an answer and expects the outcome to be
 * read from what is still open.
 */
import { expect, onTestFinished, test } from "vitest";
import { guardedTerminal } from "../../../test/guarded-terminal.ts";
import "../../../test/owners-call.ts";

const buy = { symbol: "XAUUSD", side: "BUY", volume: 0.02, own: true } as const;

async function start() {
  const running = await guardedTerminal({}, { ea: "1.19" });
  onTestFinished(running.stop);
  running.terminal.setPrice("XAUUSD", 2350, 20);
  return running;
}

test("an expert that can't close several together closes all one by one, past one that is refused", async () => {
  const { guard, terminal } = await start();
  const tickets = [1, 2, 3].map(() => terminal.open(buy).ticket);
  await expect(guard.previewCloseMany(tickets)).rejects.toThrow("needs ZUV EA 1.21 or later, and nothing was closed");
  expect(terminal.commands("trade")).toHaveLength(0);

  // One trade command is refused, and the position left open at the end is the first: the closing
  // went on past it, so 3 positions give 2 done and 1 failed.
  terminal.fault("trade", { refuse: "Off quotes", times: 1 });
  expect(await guard.closeAll()).toMatchObject({ executed: true, positions: 3, result: { done: 2, failed: 1 } });
  expect([...terminal.account.positions.keys()]).toEqual([tickets[0]]);
});

test("a grid closes with such an expert as well", async () => {
  const { guard, terminal } = await start();
  for (const _ of [1, 2]) terminal.open({ ...buy, comment: "ZUV grid 7" });
  terminal.place({ ...buy, type: "BUY_LIMIT", price: 2340, comment: "ZUV grid 7" });
  const { confirm_token } = await guard.previewGridAction(7, "close_all");
  // Two open positions and one waiting order make the 3: the grid's closing counts cancelled
  // orders too.
  expect(await guard.confirm(confirm_token)).toMatchObject({ executed: true, result: { done: 3, failed: 0 } });
  expect([terminal.account.positions.size, terminal.account.orders.size]).toEqual([0, 0]);
});

test.each([1, 4])("%i positions of a grid whose answer was lost count as closed once they are gone", async (n) => {
  const { guard, terminal, stop } = await guardedTerminal();
  onTestFinished(stop);
  for (let i = 0; i < n; i++) terminal.open({ ...buy, comment: "ZUV grid 7" });
  const { confirm_token } = await guard.previewGridAction(7, "close_all");
  // The drop comes after the terminal has acted, so the positions are gone though no answer says
  // so.
  terminal.fault("trade", { drop: "after", times: 1 });
  const answer = await guard.confirm(confirm_token);
  expect(answer).toMatchObject({ executed: true, fate: "sent", result: { failed: 0, steps: [{ closed: n }] } });
  expect(terminal.account.positions.size).toBe(0);
});
