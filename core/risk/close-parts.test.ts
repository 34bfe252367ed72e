/*
 * Tests closes whose volume lies outside what the broker takes in one order, on a test terminal
 * where XAUUSD takes 0.1 to 5 lots. Each test opens positions straight at the terminal, previews a
 * close and confirms it with the token of that preview. What counts then is the volumes sent, the
 * positions still open and the reasons told.
 */
import { expect, onTestFinished, test } from "vitest";
import { isFor } from "../../shared/refusals/refusals.ts";
import { guardedTerminal } from "../../test/guarded-terminal.ts";
import "../../test/owners-call.ts";

async function start(netting = false) {
  const running = await guardedTerminal({}, { netting });
  onTestFinished(running.stop);
  const { terminal, guard } = running;
  const gold = terminal.market.named("XAUUSD");
  Object.assign(gold, { spec: { ...gold.spec, volumeMin: 0.1, volumeMax: 5 } });
  terminal.setPrice("XAUUSD", 2350, 20);
  const open = (volume: number, symbol = "XAUUSD") => terminal.open({ symbol, side: "BUY", volume, own: true }).ticket;
  // Dry runs are left out, but a part that was refused or got no answer counts too, since its
  // command reached the terminal.
  const sent = () =>
    terminal.commands("trade").flatMap(({ params }) => (params.dry === "0" ? Number(params.volume) : []));
  const close = async (ticket: number) => guard.confirm((await guard.previewClose(ticket)).confirm_token);
  return { ...running, open, sent, close };
}

test("what is left of a position closes, however little that is, and whoever leaves so little is told", async () => {
  const { guard, terminal, open, close } = await start();
  const ticket = open(0.15);
  await expect(guard.previewClose(ticket, 0.05)).rejects.toThrow("volume 0.05 is below the symbol minimum 0.1");
  const { why, confirm_token } = await guard.previewClose(ticket, 0.1);
  expect(why).toEqual([{ code: "rest_below_minimum", facts: { rest: 0.05, least: 0.1 } }]);
  await guard.confirm(confirm_token);
  // The 0.05 lots left are below the minimum of 0.1, yet they go, because they are all that
  // remains.
  await close(ticket);
  expect(terminal.account.positions.size).toBe(0);
});

test("a position of more lots than the broker takes at once closes in parts", async () => {
  const { guard, terminal, open, sent } = await start(true);
  open(3);
  // Netting merges this with the 3 lots before into one position of 7, which closes as 5 and 2.
  const ticket = open(4);
  const { why, confirm_token } = await guard.previewClose(ticket);
  expect(why).toEqual([{ code: "closes_in_parts", facts: { most: 5, n: 2 } }]);
  const { result } = await guard.confirm(confirm_token);
  expect(result).toMatchObject({ filled_volume: 7, fill_price: 2350, deals: [expect.any(Number), expect.any(Number)] });
  expect(result.why).toBeUndefined();
  expect([sent(), terminal.account.positions.size]).toEqual([[5, 2], 0]);
});

test("a part that is refused leaves the rest open, and one whose answer is lost makes the whole unknown", async () => {
  const { terminal, open, sent, close } = await start();
  // The 2 lots are the last part of 12 (5, 5, 2) as well as of 7 (5, 2), so the parts before it
  // have closed by then.
  const failSecond = (refuse: string) =>
    terminal.fault("trade", { refuse, times: 1, match: ({ dry, volume }) => dry === "0" && volume === "2" });
  const ticket = open(12);
  failSecond("retcode 10018 Market closed");
  const { fate, result } = await close(ticket);
  expect([fate, result.filled_volume, isFor(result.why, "rest_not_closed")]).toEqual(["sent", 10, true]);
  expect(terminal.account.positions.get(ticket)?.volume).toBe(2);

  // This leaves it open whether the part was filled, so the close throws instead of answering with
  // 5 lots.
  failSecond("retcode 10012");
  await expect(close(open(7))).rejects.toThrow("MAY have been closed");
  expect(sent()).toEqual([5, 5, 2, 5, 2]);
});

test("of positions that close together, one that is too large for that closes in parts", async () => {
  const { guard, terminal, open } = await start();
  // Only the 6 lots exceed the maximum of 5.
  const tickets = [open(6), open(1), open(1, "EURUSD")];
  const { confirm_token } = await guard.previewCloseMany(tickets);
  expect(await guard.confirm(confirm_token)).toMatchObject({ fate: "sent", result: { skipped: [] } });
  expect(terminal.account.positions.size).toBe(0);
});
