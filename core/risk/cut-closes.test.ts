/*
 * Follows what presses in the window were to close, first through the loss of their page and then
 * through the end of the core. One core notes the presses, loses the page by `leaveCloses` and
 * tells what is still open. A second, on the same folder and port, tells it again, since the first
 * telling was never answered.
 */
import { expect, test } from "vitest";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { type CutCloses, closesUnderWay, leaveCloses, noteCloses, stillOpen, tellCutCloses } from "./cut-closes.ts";
import "../../test/owners-call.ts";

test("what presses were to close and is still open is told together once the window's page has gone, or by the next start", async () => {
  const told: CutCloses[] = [];
  let isRead = false;
  const hooks = {
    settledMs: 100,
    // Throwing leaves the note in place, because `tellCutCloses` records the end only after this
    // has been answered.
    async onClosesCut(closes: CutCloses) {
      told.push(closes);
      if (!isRead) throw new Error("the program was closed before this was answered");
    },
  };
  const first = await startCore({ hooks });
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => first.rt.online().length).toBe(1);
  const account = first.rt.active!;
  const { guard } = first.rt.accounts.get(account)!;
  const [closed, leaving, left, waiting, other] = Array.from(
    { length: 5 },
    () => terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.02 }).ticket,
  );
  noteCloses(guard, "several", [closed, leaving, left]);
  noteCloses(guard, "one", [waiting]);
  noteCloses(guard, "through", [other]);
  // An empty list ends this press, so `other` is open to the end but never told of.
  noteCloses(guard, "through", []);
  terminal.close(closed);
  // Nothing is told while the page still looks after its own note.
  await tellCutCloses(first.rt, account);
  expect(told).toEqual([]);

  // What has left before the page went is told by the next one's slip, and holds nothing up.
  const { confirm_token } = (await first.call("preview_close_position", { ticket: leaving })) as {
    confirm_token: string;
  };
  // The delay keeps this close under way while the page goes.
  terminal.fault("trade", { refuse: "no prices", delay: 1000, times: 1, match: ({ dry }) => dry === "0" });
  // Awaited further down, but attached now, so that the rejection doesn't go unhandled in between.
  const refused = expect(first.call("confirm_trade", { confirm_token })).rejects.toThrow();
  await expect.poll(() => first.rt.audit.outgoing.cutRequests(account).length).toBe(1);
  // Takes the tickets before `leaveCloses` empties the map and so ends the wait. Of the 4 noted,
  // one has closed, which leaves 3.
  const through = closesUnderWay(first.rt)!();
  leaveCloses();
  expect(await through).toBe(3);
  expect(closesUnderWay(first.rt)).toBeUndefined();
  await tellCutCloses(first.rt, account);
  const open = [left, waiting].map((ticket) =>
    expect.objectContaining({ ticket, symbol: "XAUUSD", type: "BUY", volume: 0.02 }),
  );
  expect(told).toEqual([{ account, open }]);
  await refused;
  // Its close was refused, so it is still open and the next start would tell of it too.
  terminal.close(leaving);
  await first.stop();

  isRead = true;
  const cfg = { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } };
  const second = await startCore({ folder: first.folder, cfg, hooks });
  await expect.poll(() => told.length, { timeout: 20_000 }).toBe(2);
  expect(told[1]).toEqual({ account, open });
  await expect.poll(() => second.rt.audit.outgoing.closes(account)).toEqual([]);
  terminal.close(left);
  await expect.poll(() => stillOpen(second.rt, told[1])).toEqual(open.slice(1));
  await terminal.stop();
  await second.stop();
}, 40_000);
