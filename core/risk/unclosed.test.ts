/*
 * Closes positions together through a guard on a test terminal and checks what is told of those
 * that don't simply go: refused, still open, closed in part, filled again or overtaken by another
 * close. Each test takes a preview, confirms its token, and compares the answer with what
 * `onTrouble` collected and, in some, with the audited outcome. All of them run on a hurried
 * clock, since a closing is watched for seconds before it is given up.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { guardedTerminal } from "../../test/guarded-terminal.ts";
import { outcomeOf } from "./outcome.ts";
import "../../test/owners-call.ts";

async function hastyTerminal() {
  const { guard, terminal, audit, stop } = await guardedTerminal();
  const told: unknown[] = [];
  Object.assign(guard.opts, { onTrouble: (trouble: unknown) => told.push(trouble) });
  // Only `Date` is faked, so the interval and the sleeps in the code still run in real time. Each
  // tick adds a second about every 20 ms: 6000 ms by `Date` pass in six ticks, some 120 ms.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() });
  const clock = setInterval(() => vi.setSystemTime(Date.now() + 1000), 20);
  // The interval has to end before the wait for `stop`, or a later tick would set a mocked date
  // again after the real one is back.
  onTestFinished(async () => {
    clearInterval(clock);
    vi.useRealTimers();
    await stop();
  });
  return { guard, terminal, audit, told };
}

// 10017 is among the codes in `NOT_TRADED`, so the symbol counts as untraded and its reason is
// passed on. 10021 isn't, which leaves the ticket unsure.
test.each([
  ["refused, with the reason", "retcode 10017 Trade disabled", "refused", "closes_refused"],
  ["open, if nobody knows why", "retcode 10021 No quotes", "open", "still_open"],
])("of positions that close together, one that stays is told as %s", async (_, refuse, reason, code) => {
  const { guard, terminal, audit, told } = await hastyTerminal();
  terminal.setSymbol("XAGUSD", { trade_allowed: false });
  const pair = ["XAUUSD", "XAGUSD"].map((symbol) =>
    terminal.open({ symbol, side: "BUY", volume: 0.01, own: true, comment: "ZUV grid 7" }),
  );
  const [gold, silver] = pair.map(({ ticket }) => ticket);
  const why = [{ code, facts: { tickets: [silver] } }];

  // Matches a single close but not `close_many`: the request itself gets through, and the refusal
  // meets the trial close that asks why silver is still there.
  terminal.fault("trade", { refuse, match: ({ action }) => action === "close" });
  const { confirm_token } = await guard.previewCloseMany([gold, silver]);
  expect(await guard.confirm(confirm_token)).toMatchObject({
    executed: true,
    fate: "unknown",
    result: { sent: [{ ticket: gold }], skipped: [{ ticket: silver, reason }], why },
  });
  expect(told).toMatchObject([{ event: "refused", symbol: "XAGUSD", why }]);
  expect(outcomeOf(audit, confirm_token)).toMatchObject({ ok: false, fate: "unknown", why });

  const more = { symbol: "XAUUSD", side: "BUY", volume: 0.01, own: true, comment: "ZUV grid 7" } as const;
  const closed = terminal.open(more).ticket;
  const order = terminal.place({ ...more, type: "BUY_LIMIT", price: 1 }).ticket;
  const grid = await guard.previewGridAction(7, "close_all");
  const steps = [
    { step: `positions ${silver}, ${closed}`, fate: "unknown", closed: 1, why: [{ code }] },
    { step: `order ${order}` },
  ];
  // Entries are counted here, not steps: one position and the order are done, silver has failed.
  const end = { fate: "unknown", result: { done: 2, failed: 1, steps } };
  expect(await guard.confirm(grid.confirm_token)).toMatchObject(end);
  expect(outcomeOf(audit, grid.confirm_token)).toMatchObject({ ok: true, data: end });
});

test("of positions that close together, those of which the broker closes a part are told with what is closed", async () => {
  const { guard, terminal, audit, told } = await hastyTerminal();
  const open = () =>
    [0.04, 0.02].map(
      (volume) => terminal.open({ symbol: "XAUUSD", side: "BUY", volume, own: true, comment: "ZUV grid 7" }).ticket,
    );
  terminal.account.filledPart = 0.5;
  const partsOf = ([large, small]: number[]) => [
    { code: "closed_in_part", facts: { ticket: large, filled: 0.02, volume: 0.04 } },
    { code: "closed_in_part", facts: { ticket: small, filled: 0.01, volume: 0.02 } },
  ];

  const pair = open();
  const why = partsOf(pair);
  const { confirm_token } = await guard.previewCloseMany(pair);
  const answer = await guard.confirm(confirm_token);
  const sent = [
    { ticket: pair[0], filled_volume: 0.02 },
    { ticket: pair[1], filled_volume: 0.01 },
  ];
  // Each position has lost some lots, so none counts as left whole, and the fate stays "sent"
  // although both are still open.
  expect(answer).toMatchObject({ fate: "sent", result: { sent, skipped: [], why } });
  expect(answer).not.toHaveProperty("note");
  expect(told).toEqual([{ event: "warning", symbol: "XAUUSD", why }]);
  expect(outcomeOf(audit, confirm_token)).toMatchObject({ ok: true, data: { result: { why } } });

  // Takes the rests away, so that the grid closes just the two positions opened next.
  for (const ticket of pair) terminal.close(ticket);
  const ofGrid = open();
  const grid = await guard.previewGridAction(7, "close_all");
  const end = { fate: "sent", result: { done: 2, failed: 0, why: partsOf(ofGrid) } };
  expect(await guard.confirm(grid.confirm_token)).toMatchObject(end);
  expect(outcomeOf(audit, grid.confirm_token)).toMatchObject({ ok: true, data: end });
});

test("a position that closes while its order fills further is told as closed, with what is open again", async () => {
  const { guard, terminal, told } = await hastyTerminal();
  const order = { symbol: "XAUUSD", type: "BUY_LIMIT", volume: 1, price: 1, own: true } as const;
  const { ticket } = terminal.place(order);
  terminal.fillPart(ticket, 0.4);
  const { confirm_token } = await guard.previewCloseMany([ticket]);
  terminal.fault("trade", { delay: 300, times: 1 });
  const answer = guard.confirm(confirm_token);
  await vi.waitUntil(() => !terminal.account.positions.has(ticket));
  // Opens 0.3 under the same ticket before the answer is there. Volumes alone would suggest that
  // 0.1 of 0.4 was closed; the deals show that all 0.4 were.
  terminal.fillPart(ticket, 0.3);
  const why = [{ code: "filled_again", facts: { ticket, volume: 0.3 } }];
  expect(await answer).toMatchObject({ fate: "sent", result: { sent: [{ ticket, filled_again: 0.3 }], why } });
  expect(told).toEqual([{ event: "warning", symbol: "XAUUSD", why }]);
});

test("what was closed of a position right before is no part of its close", async () => {
  const { guard, terminal } = await hastyTerminal();
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.04, own: true });
  // This deal may fall within the second that `closedSince` allows for. Only the later one leads
  // from the 0.02 held at the preview to the 0.01 still open, so 0.01 is reported, not 0.03.
  terminal.close(ticket, 0.02);
  const { confirm_token } = await guard.previewCloseMany([ticket]);
  terminal.account.filledPart = 0.5;
  const why = [{ code: "closed_in_part", facts: { ticket, filled: 0.01, volume: 0.02 } }];
  expect(await guard.confirm(confirm_token)).toMatchObject({
    result: { sent: [{ ticket, filled_volume: 0.01 }], why },
  });
});

test("a position whose rest another close takes meanwhile is told with the part that this one has closed", async () => {
  const { guard, terminal, told } = await hastyTerminal();
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.04, own: true });
  terminal.account.filledPart = 0.25;
  const { confirm_token } = await guard.previewCloseMany([ticket]);
  const takeRest = ({ action }: { action?: string }) => {
    // The broker is asked why some of it is still open.
    if (action === "close") terminal.close(ticket);
    // No match means no fault: the hook is there just to close the remaining 0.03 between the two
    // looks at what is open.
    return false;
  };
  terminal.fault("trade", { match: takeRest });
  const answer = await guard.confirm(confirm_token);
  // Skips the deal that opened the position; the next is the request's own close, ahead of the one
  // that took the rest.
  const [, { ticket: deal }] = terminal.account.deals.filter(({ position_id }) => position_id === ticket);
  const sent = [{ ticket, filled_volume: 0.01, deal }];
  const why = [{ code: "rest_closed", facts: { ticket, filled: 0.01, volume: 0.04 } }];
  expect(answer).toMatchObject({ fate: "sent", result: { sent, skipped: [], why } });
  // Nothing is left open, so the reason is in the answer alone.
  expect(told).toEqual([]);
});
