/*
 * Drives closes, cancels and changes whose answer gets lost, and checks what their user is told
 * once the broker's own state has been read. Two tests end one core and start a second on the same
 * folder, so that the notes kept on disk lead to `onRequestCut` or a corrected audit. The others
 * confirm through a guard, make the simulated terminal drop, silence or refuse the request, and
 * then poll `outcomeOf` until "unknown" has become "sent" or "refused". Faults must be set after
 * the preview and before the confirm, and short `lostMs` and `lateMs` values keep the looking
 * brief.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { because } from "../../shared/refusals/refusals.ts";
import { startTerminal } from "../../sim/terminal/terminal.ts";
import { startCore } from "../../test/core-runtime.ts";
import { guardedTerminal } from "../../test/guarded-terminal.ts";
import { begin, type Caller } from "../call/call.ts";
import type { CutRequest } from "./cut-requests.ts";
import { outcomeOf } from "./outcome.ts";
import "../../test/owners-call.ts";

// Seven of these requests leave the trade undone and one leaves it done but unanswered. What
// happens to the entries between the two cores then decides which of them are told, and with which
// numbers.
test("closes, cancels and changes that the program's end has cut short are told where they are still undone, or would add up", async () => {
  const first = await startCore();
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => first.rt.online().length).toBe(1);
  const account = first.rt.active!;
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.02 } as const;
  // Six equal positions: four with names of their own, and the last two in `many` for one close of
  // several.
  const [kept, gone, moved, bare, ...many] = Array.from({ length: 6 }, () => terminal.open(order).ticket);
  const waiting = terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.01, price: 1500 }).ticket;
  // Waits at 0.9 with a stop at 0.8, so that two prices are enough later to fill it and to close
  // its position again.
  const fills = terminal.place({ symbol: "EURUSD", type: "BUY_LIMIT", volume: 0.01, price: 0.9, sl: 0.8 }).ticket;

  const part = terminal.open({ ...order, volume: 0.05 }).ticket;

  // Confirms a request and loses its answer. `drop: "before"` leaves the trade undone, `"after"`
  // lets it happen first. The connection goes with it, so each call first waits until the terminal
  // is online again.
  const cut = async (tool: string, args: object, drop: "before" | "after" = "before"): Promise<string> => {
    await expect.poll(() => first.rt.online().length).toBe(1);
    const { confirm_token } = (await first.call(tool, { ...args })) as { confirm_token: string };
    // `dry` is "0" only for the request that really trades. Without this match a dry run could use
    // up the one fault, and the trade itself would be answered.
    terminal.fault("trade", { drop, times: 1, match: ({ dry }) => dry === "0" });
    await first.call("confirm_trade", { confirm_token }).catch(() => {});
    return confirm_token;
  };
  await cut("preview_close_position", { ticket: kept });
  await cut("preview_close_position", { ticket: gone });
  await cut("preview_modify_position", { ticket: moved, sl: 1500 });
  await cut("preview_auto_stop", { ticket: bare, trail: 8 });
  await cut("preview_close_positions", { tickets: many });
  await cut("preview_cancel_order", { ticket: waiting });
  await cut("preview_cancel_order", { ticket: fills });
  // Held 0.05 and asked to close 0.02, so 0.03 should stay. The broker does it, which makes this
  // the one case where closing once more would add up.
  const ofPart = await cut("preview_close_position", { ticket: part, volume: 0.02 }, "after");
  await first.stop();
  // From here the world moves on while no core runs. With `gone` closed nothing is left to tell of
  // it, and with one of `many` closed its request counts as asked 2, undone 1.
  terminal.close(gone);
  terminal.close(many[0]);
  // 0.85 is below the limit of 0.9 and fills the order; 0.75 is below its stop of 0.8 and closes
  // the position. The cancel then has nothing undone, but it can't pass for done either.
  for (const price of [0.85, 0.75]) terminal.setPrice("EURUSD", price);

  const told: CutRequest[] = [];
  const due: (() => Promise<boolean>)[] = [];
  // The same folder brings back the notes of the first core, and the same port lets the terminal
  // find the second one.
  const second = await startCore({
    folder: first.folder,
    cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
    hooks: {
      settledMs: 100,
      lostMs: 50,
      async onRequestCut(request, isDue) {
        told.push(request);
        due.push(isDue!);
      },
    },
  });
  // What most of the expected requests have in common; later keys override it. `gone` is missing
  // from the list on purpose, and `bare` has no `changed`, because a rule is noted as `ruled` and
  // not as levels.
  const one = (ticket: number) => ({ account, symbol: "XAUUSD", asked: 1, undone: 1, tickets: [ticket] });
  await expect
    .poll(() => told, { timeout: 20_000 })
    .toEqual([
      { ...one(kept), what: "close" },
      { ...one(moved), what: "change", changed: { sl: { from: 0, to: 1500 } } },
      { ...one(bare), what: "change" },
      { ...one(many[1]), what: "close", asked: 2 },
      { ...one(waiting), what: "cancel" },
      {
        ...one(fills),
        what: "cancel",
        symbol: "EURUSD",
        undone: 0,
        closed: expect.objectContaining({ code: "order_closed" }),
      },
      { ...one(part), what: "close", undone: 0, part: { closed: 0.02, left: 0.03 } },
    ]);
  // A note goes only after the hook has been awaited, so an empty list means that another start
  // won't tell the same again.
  await expect.poll(() => second.rt.audit.outgoing.cutRequests(account)).toEqual([]);
  const events = second.rt.events.recent({ kind: "warning", account }).flatMap(({ data }) => data.why);
  // The warning carries the levels that the position has now, not those that were asked for: its
  // stop is still 0, not 1500.
  expect(events).toContainEqual(because("lost_change_undone", { ticket: moved, sl: 0, tp: 0 }));
  // 0.03 is left, which is no more than the 0.03 that was to stay, so the close is written down as
  // done although its answer never came.
  expect(second.rt.outcomeOf(ofPart)).toMatchObject({ ok: true, data: { fate: "sent" } });
  // Whoever is asked for it once more is told.
  expect(await second.call("preview_close_position", { ticket: part, volume: 0.02 })).toMatchObject({
    why: [because("close_went_through", { ticket: part, volume: 0.02, held: 0.05, left: 0.03 })],
  });

  // Its user may see to it before they can read of it.
  const areDue = () => Promise.all(due.map((isDue) => isDue()));
  // Nothing has been touched since, so what was undone still is. The last two have no undone
  // entries and are due without a look at the broker.
  expect(await areDue()).toEqual(told.map(() => true));
  for (const ticket of [kept, many[1]]) terminal.close(ticket);
  // 1400 is neither the old stop of 0 nor the 1500 asked for. A level counts as undone only while
  // it equals the one before the change, so any other value settles it.
  terminal.account.positions.get(moved)!.sl = 1400;
  // Trails by 9 where 8 was asked for: here, too, a rule other than the earlier one is enough.
  terminal.expert.autos.set(bare, { ticket: bare, symbol: "XAUUSD", be_trigger: 0, be_offset: 0, trail: 9 });
  terminal.account.orders.delete(waiting);
  // The first five have been seen to by hand. The filled order and the closed part stay due, since
  // no later state of an entry can undo them.
  await expect.poll(areDue).toEqual([false, false, false, false, false, true, true]);
  await terminal.stop();
  await second.stop();
}, 40_000);

// The broker does each request before the line drops, so the answer is unknown at first and the
// look afterwards has to turn it into "sent".
test("a close, cancel or change whose answer was lost is told as done once the broker shows it", async () => {
  const { guard, terminal, audit, connected, stop } = await guardedTerminal({});
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.05 });
  const waiting = terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.01, price: 1500 });
  const told: string[] = [];
  // `lostMs` limits the wait for the line and for the entry to show as done; `lateMs` is the pause
  // before a second look. `onLookedFor` is called with the token once the user can know the
  // outcome.
  Object.assign(guard.opts, { lostMs: 50, lateMs: 100, onLookedFor: (token: string) => told.push(token) });
  // The order matters, as four of them use one position: its levels and rule are changed first,
  // then 0.02 of 0.05 is closed, and only then the rest of it.
  for (const preview of [
    () => guard.previewModify(ticket, 1500),
    () => guard.previewAuto(ticket, { trail: 8 }),
    () => guard.previewClose(ticket, 0.02),
    () => guard.previewCloseMany([ticket]),
    () => guard.previewCancel(waiting.ticket),
  ]) {
    const { confirm_token } = await preview();
    terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
    await expect(guard.confirm(confirm_token)).rejects.toThrow("MAY have been");
    expect(outcomeOf(audit, confirm_token)).toMatchObject({ ok: false, fate: "unknown" });
    // The look can't begin before the terminal is back, and the next preview needs the line as
    // well.
    await connected();
    await expect
      .poll(() => outcomeOf(audit, confirm_token), { timeout: 5000 })
      .toMatchObject({ data: { fate: "sent" } });
    // Told only after the audit has been written, so this is polled on its own.
    await expect.poll(() => told, { timeout: 5000 }).toContain(confirm_token);
    // The next start doesn't tell of it as cut short.
    expect(audit.outgoing.has(`request-${confirm_token}`)).toBe(false);
  }
  await stop();
}, 30_000);

// The order and the position that its filled part opened share one ticket, so a cancel that worked
// still leaves an entry with that number.
test("so is the cancel of an order that had filled in part, with what that part has opened", async () => {
  const { guard, terminal, audit, connected, stop } = await guardedTerminal({});
  Object.assign(guard.opts, { lostMs: 50, lateMs: 100 });
  // 0.02 of 0.05 has filled. If the part is still open, that alone shows the cancel as done; if it
  // has closed, the deals add up to 0.02, less than the whole 0.05, and so the rest was cancelled.
  // `before` chooses between the two.
  const cancelRest = async (before: (ticket: number) => void) => {
    const { ticket } = terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.05, price: 1500 });
    terminal.fillPart(ticket, 0.02);
    before(ticket);
    const { confirm_token } = await guard.previewCancel(ticket);
    terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
    await expect(guard.confirm(confirm_token)).rejects.toThrow("MAY have been");
    await connected();
    const became = () => outcomeOf(audit, confirm_token);
    await expect.poll(became, { timeout: 5000 }).toMatchObject({ data: { fate: "sent" } });
    return became();
  };
  const why = [{ code: "order_part_filled", facts: { volume: 0.02 } }];
  expect(await cancelRest(() => {})).toMatchObject({ data: { result: { why } } });
  // Once the part has closed again there is no position left to warn of, so the result has no
  // reasons.
  expect(await cancelRest((ticket) => terminal.close(ticket))).not.toHaveProperty("data.result.why");
  await stop();
}, 20_000);

// The stop goes from 1400 to 1500 and back to 1400, so the position alone looks as if the first
// change had never arrived.
test("a change whose answer was lost is told as done where its user has taken it back since", async () => {
  const { guard, terminal, audit, connected, stop } = await guardedTerminal({});
  const trouble: unknown[] = [];
  Object.assign(guard.opts, { lostMs: 10, lateMs: 500, onTrouble: (one: unknown) => trouble.push(one) });
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, sl: 1400 });
  const { confirm_token: first } = await guard.previewModify(ticket, 1500);
  // `silent` carries the trade out and keeps back the answer, while the line stays up for the
  // second change.
  terminal.fault("trade", { silent: true, times: 1, match: ({ dry }) => dry === "0" });
  // Not awaited yet, since it rejects only after the drop below. The expectation is attached now
  // so that the rejection finds a handler.
  const lost = expect(guard.confirm(first)).rejects.toThrow("MAY have been");
  // The second preview has to start from 1500. Its record, from 1500 to 1400, is what lets the
  // look rebuild the levels that the first change had left.
  await expect.poll(() => terminal.account.positions.get(ticket)?.sl).toBe(1500);
  const { confirm_token: back } = await guard.previewModify(ticket, 1400);
  await guard.confirm(back);
  terminal.drop();
  await lost;
  await connected();
  await expect.poll(() => outcomeOf(audit, first), { timeout: 5000 }).toMatchObject({ data: { fate: "sent" } });
  // Compared with the bare 1400, the first change would be taken for undone and its user warned.
  expect(trouble).toEqual([]);
  await stop();
}, 30_000);

// Each request is refused in a way that leaves its fate unknown, and the broker's state then shows
// that it wasn't done.
test("one that never came there is told as that, with what is left", async () => {
  const { guard, terminal, audit, stop } = await guardedTerminal({});
  const trouble: unknown[] = [];
  Object.assign(guard.opts, {
    lostMs: 10,
    lateMs: 500,
    onTrouble: ({ why }: { why: unknown[] }) => trouble.push(...why),
  });
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.02 });
  const [waits, fills] = [1500, 1600].map((price) =>
    terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.01, price }),
  );
  // Fills 0.01 of 0.03, so a position and a waiting order have the same ticket. A change of the
  // order must be judged by the order alone, though the position already has the stop of 1400.
  const { ticket: rest } = terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.03, price: 1500 });
  terminal.fillPart(rest, 0.01);
  // Its filled part has the stop already that the rest is to get.
  terminal.account.positions.get(rest)!.sl = 1400;
  // Gives the position a rule to lose. Without one, the empty rule below would change nothing, and
  // such a request isn't noted or followed.
  await guard.confirm((await guard.previewAuto(ticket, { trail: 800 })).confirm_token);
  const tokens: string[] = [];
  for (const preview of [
    () => guard.previewModify(ticket, 1500, 4900),
    () => guard.previewClose(ticket),
    () => guard.previewCancel(waits.ticket),
    () => guard.previewCancel(fills.ticket),
    () => guard.previewAuto(ticket, {}),
    () => guard.previewModifyOrder(rest, { sl: 1400 }),
  ]) {
    const { confirm_token } = await preview();
    tokens.push(confirm_token);
    terminal.fault("trade", { refuse: "rejected: retcode 10012", times: 1, match: ({ dry }) => dry === "0" });
    await expect(guard.confirm(confirm_token)).rejects.toThrow("MAY have been");
  }
  // Fills the buy limit at 1600 and leaves those at 1500 waiting, so the two lost cancels end
  // differently: one as "order", the other as "filled".
  terminal.setPrice("XAUUSD", 1550);
  // By its owner, in MT5.
  terminal.account.positions.get(ticket)!.sl = 1450;
  const code = "lost_request_undone";
  // The first change was for a stop of 1500 and a target of 4900. Its stop has since been moved to
  // 1450, but the target is still 0, and one level as it was is enough for undone.
  const why = [
    { code: "lost_change_undone", facts: { ticket, sl: 1450, tp: 0 } },
    { code, facts: { ticket, left: "position" } },
    { code, facts: { ticket: waits.ticket, left: "order" } },
    { code, facts: { ticket: fills.ticket, left: "filled" } },
    { code, facts: { ticket, left: "levels" } },
    { code: "lost_change_undone", facts: { ticket: rest, price: 1500, sl: 0, tp: 0 } },
  ];
  // They are looked for side by side.
  await expect.poll(() => trouble.length, { timeout: 15_000 }).toBe(why.length);
  expect(trouble).toEqual(expect.arrayContaining(why));
  // The reasons were listed in the order of the tokens, so each outcome can be compared with its
  // own, whatever order the looks ended in.
  expect(tokens.map((token) => outcomeOf(audit, token))).toMatchObject(
    why.map((reason) => ({ ok: false, fate: "refused", why: [reason] })),
  );
  // Nor is any of it taken for done later.
  const key = guard.opts.accountKey!;
  expect(audit.hasCancelled(key, waits.ticket)).toBe(false);
  expect(audit.closersOf(key, ticket)).toEqual([]);
  expect(audit.usersRule(key, ticket)).toMatchObject({ trail: 800 });
  // Closes half of the 0.02 by other means. The lost close must have been dropped from the guard's
  // memory, or the next preview would credit it with this.
  terminal.close(ticket, 0.01);
  expect((await guard.previewClose(ticket)).why ?? []).not.toContainEqual(
    expect.objectContaining({ code: "close_went_through" }),
  );
  await stop();
}, 30_000);

test("an order that has filled and hit its stop was never cancelled; until its deals can be read, nobody knows", async () => {
  const { guard, terminal, audit, stop } = await guardedTerminal({});
  Object.assign(guard.opts, { lostMs: 10, lateMs: 100 });
  const cancelLate = async (preview: (ticket: number) => Promise<{ confirm_token: string }>) => {
    terminal.setPrice("XAUUSD", 2400);
    const order = { symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.01, price: 2390, sl: 2380 } as const;
    const { confirm_token } = await preview(terminal.place(order).ticket);
    // The match also moves the market: as the real request arrives, 2385 fills the limit at 2390
    // and 2370 hits its stop at 2380. The order is thus gone before the refusal, without having
    // been cancelled.
    const match = ({ dry }: Record<string, string>) => {
      if (dry !== "0") return false;
      for (const price of [2385, 2370]) terminal.setPrice("XAUUSD", price);
      return true;
    };
    terminal.fault("trade", { refuse: "retcode 10012", times: 1, match });
    await guard.confirm(confirm_token).catch(() => {});
    return () => outcomeOf(audit, confirm_token);
  };
  const closed = { fate: "refused", why: [{ code: "order_closed" }] };
  const alone = await cancelLate((ticket) => guard.previewCancel(ticket));
  await expect.poll(alone, { timeout: 5000 }).toMatchObject(closed);
  // The same inside a bundle, where the outcome belongs to the step and not to the whole.
  const together = await cancelLate(() => guard.previewBulkAction({ action: "cancel_pending" }));
  await expect.poll(together, { timeout: 5000 }).toMatchObject({ data: { result: { steps: [closed] } } });

  // Its deals are listed later.
  vi.spyOn(guard.broker, "getHistory").mockResolvedValueOnce([]);
  const late = await cancelLate(() => guard.previewBulkAction({ action: "cancel_pending" }));
  // With no deals listed the order looks cancelled, so the step is "sent" at first. A cancel is
  // looked at again after `lateMs` even when it seemed done, and that look corrects it.
  expect(late()).toMatchObject({ data: { result: { steps: [{ fate: "sent" }] } } });
  await expect.poll(late, { timeout: 5000 }).toMatchObject({ data: { result: { steps: [closed] } } });

  terminal.fault("history", { refuse: "busy" });
  const unread = await cancelLate((ticket) => guard.previewCancel(ticket));
  // Longer than `lostMs` and `lateMs` together, so the look has ended; as the deals couldn't be
  // read, it must leave the fate unknown.
  await sleep(500);
  expect(unread()).toMatchObject({ fate: "unknown" });
  await stop();
}, 20_000);

test("so are positions that were to close together, by a slip or with their grid; of which some have closed, that is told, and which by their stops", async () => {
  const { guard, terminal, audit, stop } = await guardedTerminal({});
  const told: string[] = [];
  Object.assign(guard.opts, { lostMs: 10, onLookedFor: (token: string) => told.push(token) });
  const open = (comment = "", sl = 0) =>
    terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, own: true, comment, sl }).ticket;
  const lose = () => terminal.fault("trade", { refuse: "retcode 10012", times: 1, match: ({ dry }) => dry === "0" });
  terminal.setPrice("XAUUSD", 2400);
  const [first, ...others] = [open(), open(), open()];
  const ofGrid = [open("ZUV grid 7"), open("ZUV grid 7")];
  const stopped = open("", 2395);

  const { confirm_token: some } = await guard.previewCloseMany([first, ...others, stopped]);
  lose();
  await expect(guard.confirm(some)).rejects.toThrow("MAY have been closed");
  // Closed in the expert's name, so it counts as the lost request's own doing.
  terminal.close(first, undefined, "EXPERT");
  // Hits the stop at 2395. That position is gone as well, but not by the request, so it is listed
  // as skipped and not as sent.
  terminal.setPrice("XAUUSD", 2390);
  const { confirm_token: grid } = await guard.previewGridAction(7, "close_all");
  lose();
  expect(await guard.confirm(grid)).toMatchObject({ fate: "unknown", result: { done: 0, failed: 2 } });

  await expect.poll(() => told, { timeout: 20_000 }).toEqual([some, grid]);
  const still = { code: "still_open", facts: { tickets: others } };
  const skipped = [{ ticket: stopped, reason: "gone" }, ...others.map((ticket) => ({ ticket, reason: "open" }))];
  const result = { sent: [{ ticket: first }], skipped, why: [still] };
  expect(outcomeOf(audit, some)).toMatchObject({ data: { fate: "sent", result } });
  // Both positions of the grid were to close in one step, and neither did, so that step is refused
  // with the two tickets in a single reason.
  const undone = { fate: "refused", why: [{ code: "lost_closes_undone", facts: { tickets: ofGrid } }] };
  expect(outcomeOf(audit, grid)).toMatchObject({ data: { fate: "refused", result: { steps: [undone] } } });
  await stop();
}, 40_000);

test("a close whose answer was lost tells how much of its positions the broker has closed", async () => {
  const { guard, terminal, audit, connected, stop } = await guardedTerminal({});
  Object.assign(guard.opts, { lostMs: 10, lateMs: 100 });
  // The broker closes only half of what is asked: 0.02 of 0.04. Such a close is neither undone nor
  // whole, and is recorded as sent with what is left.
  terminal.account.filledPart = 0.5;
  const [one, ...many] = [1, 2, 3].map(() => terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.04 }).ticket);
  const parts = (tickets: number[]) =>
    tickets.map((ticket) => ({ code: "closed_in_part", facts: { ticket, filled: 0.02, volume: 0.04 } }));
  for (const [preview, result] of [
    [() => guard.previewClose(one), { filled_volume: 0.02, left_open: 0.02, why: parts([one]) }],
    [() => guard.previewCloseMany(many), { sent: [{}, {}], skipped: [], why: parts(many) }],
  ] as const) {
    const { confirm_token } = await preview();
    terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
    await expect(guard.confirm(confirm_token)).rejects.toThrow("MAY have been");
    await connected();
    await expect
      .poll(() => outcomeOf(audit, confirm_token), { timeout: 10_000 })
      .toMatchObject({ data: { fate: "sent", result } });
  }
  await stop();
}, 30_000);

test("what another request, a stop or its user has done isn't told as done by one that was lost", async () => {
  const { guard, terminal, audit, stop } = await guardedTerminal({});
  // `lateMs` also holds back the verdict on each lost request, so that the repeats and the closes
  // by hand below come before it.
  Object.assign(guard.opts, { lostMs: 10, lateMs: 300 });
  terminal.setPrice("XAUUSD", 2400);
  const open = (sl = 0) => terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.05, sl }).ticket;
  const [again, byHand, ruled, part, stopped, ...many] = [0, 0, 0, 0, 2395, 0, 0].map(open);
  const { ticket: waits } = terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.01, price: 1500 });
  // Wraps the answer in an object, as an async function that returned the bare promise would wait
  // for it. The caller gets the token first and awaits the answer when it wants to.
  const confirm = async (preview: () => Promise<{ confirm_token: string }>) => {
    const { confirm_token } = await preview();
    return { confirm_token, answer: guard.confirm(confirm_token) };
  };
  const repeated = [
    () => guard.previewClose(again),
    () => guard.previewCancel(waits),
    () => guard.previewAuto(ruled, { trail: 8 }),
    () => guard.previewCloseMany(many),
  ];
  const tokens: string[] = [];
  for (const preview of [
    ...repeated,
    () => guard.previewClose(byHand),
    () => guard.previewClose(stopped),
    () => guard.previewClose(part, 0.03),
  ]) {
    terminal.fault("trade", { refuse: "retcode 10012", times: 1, match: ({ dry }) => dry === "0" });
    const { confirm_token, answer } = await confirm(preview);
    await expect(answer).rejects.toThrow("MAY have been");
    tokens.push(confirm_token);
  }
  // The repeats do get through, so each of these entries ends as the lost request wanted it, but
  // by the doing of another.
  for (const preview of repeated) expect(await (await confirm(preview)).answer).toMatchObject({ fate: "sent" });
  terminal.close(byHand);
  // Takes as much as the lost close was for: 0.02 of 0.05 is left either way, so volume alone
  // can't tell whose close it was.
  terminal.close(part, 0.03);
  terminal.setPrice("XAUUSD", 2390);
  // Whoever closes more of it isn't told that the lost one went through, either.
  expect((await guard.previewClose(part)).why ?? []).not.toContainEqual(
    expect.objectContaining({ code: "close_went_through" }),
  );

  // `left` names the state found: "closed" or "cancelled" where others ended the entry, "position"
  // where a part is still open, and "levels" for a rule.
  const undone = (ticket: number, left: string) => ({ code: "lost_request_undone", facts: { ticket, left } });
  const became = () => tokens.map((token) => outcomeOf(audit, token));
  await expect
    .poll(became, { timeout: 10_000 })
    .toMatchObject(
      [
        undone(again, "closed"),
        undone(waits, "cancelled"),
        undone(ruled, "levels"),
        { code: "lost_closes_undone", facts: { tickets: [] } },
        undone(byHand, "closed"),
        undone(stopped, "closed"),
        undone(part, "position"),
      ].map((reason) => ({ ok: false, fate: "refused", why: [reason] })),
    );
  await stop();
}, 30_000);

test("so is one step of a grid that is cancelled, in the answer itself", async () => {
  const { guard, terminal, stop } = await guardedTerminal({});
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 5, volume: 0.01 } as const;
  const { confirm_token, grid_id } = await guard.previewGrid(grid);
  await guard.confirm(confirm_token);
  const cancel = await guard.previewGridAction(grid_id, "cancel");
  terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  // Counted before the confirm, which removes the orders. The step whose answer is lost must be
  // among the done ones, so the count has to match with none failed.
  const waiting = terminal.account.orders.size;
  const { fate, result } = await guard.confirm(cancel.confirm_token);
  expect([fate, result]).toEqual(["sent", expect.objectContaining({ done: waiting, failed: 0 })]);
  await stop();
});

test("an AI's change that the program's end has cut short stays that AI's once it is found to be done", async () => {
  const first = await startCore();
  const port = Number(first.rt.bridge.address.split(":")[1]);
  const terminal = await startTerminal({ port, reconnectEvery: 20 });
  await expect.poll(() => first.rt.online().length).toBe(1);
  const account = first.rt.active!;
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, sl: 4000 });
  const ai: Caller = { kind: "ai", client: "mcp", session: "one", name: "Claude" };
  terminal.fault("trade", { silent: true, times: 1, match: ({ dry }) => dry === "0" });
  // Runs in the AI's name and isn't awaited, since the silent terminal never answers it; the catch
  // takes the error that the stop brings.
  const lost = begin(ai, async () => {
    const { confirm_token } = await first.call("preview_modify_position", { ticket, sl: 4100 });
    await first.call("confirm_trade", { confirm_token });
  }).catch(() => {});
  // Makes sure that the broker has the change before the core ends. Otherwise the second core
  // could find it undone.
  await expect.poll(() => terminal.account.positions.get(ticket)?.sl).toBe(4100);
  await first.stop();
  await lost;

  const second = await startCore({
    folder: first.folder,
    cfg: { bridge: { host: "127.0.0.1", port, requestTimeoutMs: 5000 } },
    hooks: { settledMs: 100 },
  });
  const { audit } = second.rt;
  // The second core writes the change down as the program's own doing, yet the record must still
  // name the one who asked for it.
  await expect.poll(() => audit.lastChanger(account, [ticket]), { timeout: 10_000 }).toBe("mcp:Claude");
  expect(audit.levelsSet(account, ticket, "sl")).toMatchObject([{ from: 4000, to: 4100, ai: "mcp:Claude" }]);
  await terminal.stop();
  await second.stop();
}, 20_000);
