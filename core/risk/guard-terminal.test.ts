/*
 * Drives a trade guard against a simulated MT5 terminal and checks what it sends, refuses, tells
 * and logs when answers get lost, prices move, the clock jumps or the program starts anew. The
 * usual path is a call to start with the limits, a preview that hands out a token, a fault armed
 * on the terminal, and then a confirm with that token or a one-click quickOpen; the terminal's
 * account, its count of sent trades and the audit log show the result. A start of the program is
 * played by a second TradeGuard over the same broker, limits, log and options. The running
 * terminal sits in one shared variable that is stopped after each test, so a test calls start
 * once.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { because, isFor } from "../../shared/refusals/refusals.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import type { TerminalOptions } from "../../sim/terminal/terminal.ts";
import { guardedTerminal } from "../../test/guarded-terminal.ts";
import { isOpening } from "../../test/team-plan.ts";
import { begin, callerNamed, OWNER } from "../call/call.ts";
import { AuditLog } from "../store/audit.ts";
import type { ConfirmResult } from "./confirm.ts";
import { TradeGuard } from "./guard.ts";
import { noteLostOrders } from "./lost-orders.ts";
import { outcomeOf } from "./outcome.ts";
import type { NewOrder } from "./previews/new-order.ts";
import "../../test/owners-call.ts";

/**
 * The base order of these tests. Tests spread it and change a field, so a guard that compares
 * orders sees two plain uses as alike, and one with another side, symbol or comment as different.
 */
const buy = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01 } as const;

/**
 * Holds what the current test started. A second start within one test would overwrite it, and the
 * first terminal would then never be stopped.
 */
let running: Awaited<ReturnType<typeof guardedTerminal>> | undefined;
afterEach(() => running?.stop());
const start = async (limits: Partial<RiskLimits>, options?: Partial<TerminalOptions>) => {
  running = await guardedTerminal(limits, options);
  return running;
};

// Both previews are taken before the first order leaves: with a limit of one order per hour, a
// preview after it would be refused and there would be no second token to try.
test("a line that is cut while an order is under way leaves it unknown, and counted", async () => {
  const { guard, terminal, audit, connected } = await start({ max_orders_per_hour: 1 });
  const [first, second] = [await guard.previewOpen(buy), await guard.previewOpen(buy)];
  // The cut comes after the terminal has carried out the trade, so the position exists though the
  // caller gets an error. Matching on dry "0" spares the validation runs, which are trade commands
  // as well and carry dry "1".
  terminal.fault("trade", { drop: "after", times: 1, match: (params) => params.dry === "0" });
  await expect(guard.confirm(first.confirm_token)).rejects.toThrow(
    "No answer from MT5 (MT5 bridge disconnected). The order MAY have been executed",
  );
  expect(terminal.account.positions).toHaveLength(1);
  expect(audit.recent(1)).toMatchObject([{ outcome: "unknown", token: first.confirm_token }]);

  await connected();
  // The lost order has to use up the hourly limit of 1. If unknown orders weren't counted, this
  // confirm would go out as a second one, and the count of sent trades below would be 2.
  await expect(guard.confirm(second.confirm_token)).rejects.toThrow("1 orders were sent in the last hour");
  expect(terminal.sent).toBe(1);
});

test("a click that the price has left for the worse isn't sent, whichever check notices", async () => {
  // A point is 0.01 here, so 500 points allow a move of 5.00 against the click. At 2000 a BUY
  // clicked at 1994 is 6 worse and refused, while one clicked at 1995 is exactly 5 worse and still
  // goes.
  const { guard, terminal } = await start({ max_deviation_points: 500 });
  const at = (bid: number) => terminal.setPrice("XAUUSD", bid, 0);
  const click = (side: "BUY" | "SELL", clicked_price: number) =>
    guard.quickOpen({ symbol: "XAUUSD", side, volume: 0.01, clicked_price });
  // The mock reads the variable at each call, so a later change of it moves the guard's clock.
  // Nothing may ask the guard for the time before the next line has run, since the variable can't
  // be read until it is initialised.
  vi.spyOn(guard, "now").mockImplementation(() => now);
  let now = 1_000_000;
  at(2000);
  await expect(click("BUY", 1994)).rejects.toThrow("has moved from 1994 to 2000 since the click");
  await expect(click("SELL", 2006)).rejects.toThrow("has moved from 2006 to 2000 since the click");
  expect(await click("BUY", 1995)).toMatchObject({ executed: true });
  // A move in the caller's favour has no bound: selling at 2000 after a click at 1900 is 100
  // better, far more than the 5.00 that is allowed the other way.
  expect(await click("SELL", 1900)).toMatchObject({ executed: true });
  // Shortly after an order its check is still good, but not for a click at the price of now.
  at(2010);
  expect(await click("SELL", 2010)).toMatchObject({ executed: true });

  // Here the clicked price travels with the preview, and the confirm must compare it with the
  // price of its own moment: 2016 against 2010 is 6 too high, though the two were equal at the
  // preview.
  const { confirm_token } = await guard.previewOpen({ ...buy, clicked_price: 2010 });
  now += 3000;
  at(2016);
  await expect(guard.confirm(confirm_token)).rejects.toThrow("has moved from 2010 to 2016");
  // Whoever reads a slip says yes to the price that they see there by then.
  const slip = async (clicked: number) =>
    guard.confirm((await guard.previewOpen(buy)).confirm_token, undefined, clicked);
  await expect(slip(2010)).rejects.toThrow("has moved from 2010 to 2016");
  expect(await slip(2015)).toMatchObject({ executed: true });
  // A spread that widens is a worse price, too.
  terminal.setPrice("XAUUSD", 2016, 1000);
  // The bid stays at 2016, but a spread of 1000 points puts the ask at 2026. A BUY pays the ask,
  // so this click is 10 worse than what was clicked.
  now += 3000;
  await expect(click("BUY", 2016)).rejects.toThrow("has moved from 2016 to 2026");
  // The four are the BUY from 1995, the SELLs from 1900 and 2010, and the slip confirmed at 2015.
  // Every refusal above has to come before the trade command leaves.
  expect(terminal.sent).toBe(4);
});

test("the broker gets what is left of the price deviation since the click", async () => {
  const { guard, terminal } = await start({ max_deviation_points: 500 });
  const at = (bid: number) => terminal.setPrice("XAUUSD", bid, 0);
  const gold = { symbol: "XAUUSD", volume: 0.01 };
  at(4804.2);
  await guard.quickOpen({ ...gold, side: "BUY", clicked_price: 4800.2 });
  // By the same check, but at another price.
  await guard.quickOpen({ ...gold, side: "SELL", clicked_price: 4809.2 });
  await guard.quickOpen({ ...gold, side: "SELL", clicked_price: 4800.2 });
  // One click, with a preview that nobody reads.
  const { confirm_token } = await guard.previewOpen({ ...buy, clicked_price: 4804.2 });
  at(4807.2);
  await guard.confirm(confirm_token);
  const sent = terminal.commands("trade").filter(({ params }) => params.dry === "0");
  // In the order sent: a BUY from 4800.2 at 4804.2 has used 400 of its 500 points and leaves 100;
  // a SELL from 4809.2 has used 500 and leaves 0; a SELL from 4800.2 got a better price and keeps
  // 500; the confirm at 4807.2 after a click at 4804.2 has used 300 and leaves 200. Passing the
  // full 500 each time would let the price slip twice.
  expect(sent.map(({ params }) => params.deviation)).toEqual(["100", "0", "500", "200"]);
});

test("whoever loses the answer to an automatic stop is sent to where it shows", async () => {
  const { guard, terminal } = await start({});
  const { ticket } = terminal.open({ ...buy, own: true });
  const { confirm_token } = await guard.previewAuto(ticket, { trail: 20 });
  terminal.fault("trade", { drop: "after", times: 1, match: (params) => params.dry === "0" });
  // A lost trailing stop shows in the list of automatic stops and opens no position, so the error
  // has to name that list and not the advice given for a lost order.
  await expect(guard.confirm(confirm_token)).rejects.toThrow("MAY have been changed: check list_auto_stops");
});

test("whoever closes a part again, since no answer came, reads that the first close went through", async () => {
  const { guard, terminal } = await start({});
  const { ticket } = terminal.open({ ...buy, volume: 0.1, own: true });
  const { confirm_token, warnings } = await guard.previewClose(ticket, 0.05);
  expect(warnings).toBeUndefined();
  terminal.fault("trade", { drop: "after", times: 1, match: (params) => params.dry === "0" });
  await expect(guard.confirm(confirm_token)).rejects.toThrow("MAY have been closed");
  // The line needs time to come back and the guard to see the position anew, hence the retries.
  // Repeating a preview is harmless, as it closes nothing. The text compares 0.1 lots before with
  // 0.05 after, which is how the first close shows.
  await vi.waitFor(async () =>
    expect((await guard.previewClose(ticket, 0.05)).warnings).toEqual([
      expect.stringContaining("did go through: it held 0.1 lots and holds 0.05 now"),
    ]),
  );
});

test("an AI that asks for a part again before the first close is answered is told, and asks once more; its user's press goes", async () => {
  const { guard, terminal, connected } = await start({});
  const { ticket } = terminal.open({ ...buy, volume: 0.04, own: true });
  // Runs the work as a call of an AI client. Calls without this wrapper stand for the user, and
  // the test rests on the two being treated differently at confirm.
  const byAi = <T>(work: () => Promise<T>) => begin(callerNamed("mcp", "Model"), work);
  const half = () => byAi(() => guard.previewClose(ticket, 0.02));
  const confirm = ({ confirm_token }: { confirm_token: string }) => byAi(() => guard.confirm(confirm_token));
  const lots = () => terminal.account.positions.get(ticket)?.volume;
  const first = await half();
  terminal.fault("trade", { silent: true, times: 1, match: ({ dry }) => dry === "0" });
  // The expectation is attached at once, before the line is dropped further down. A rejection that
  // nobody handles yet would otherwise fail the run.
  const lost = expect(confirm(first)).rejects.toThrow("MAY have been closed");
  // The terminal has closed 0.02 of the 0.04 lots but stays silent, so from here the close is done
  // while the guard still waits for its answer.
  await vi.waitFor(() => expect(lots()).toBe(0.02));

  const again = [await half(), await half(), await half()];
  for (const { warnings } of again) expect(warnings).toEqual([expect.stringContaining("had no answer yet")]);
  await expect(confirm(again[0])).rejects.toThrow("another close of 0.02 lots");
  terminal.drop();
  await lost;
  await connected();
  // This preview was made while the first close had no answer. That the fate can be known by now
  // doesn't make it good: its reader was never told that the first close went through, so the AI
  // has to ask anew.
  await expect(confirm(again[1])).rejects.toThrow("another close of 0.02 lots");
  expect(lots()).toBe(0.02);
  const [told, part] = [await half(), await byAi(() => guard.previewClose(ticket, 0.01))];
  expect(told.warnings).toEqual([expect.stringContaining("did go through")]);
  expect(await confirm(part)).toMatchObject({ executed: true });
  // The same kind of preview that was refused twice to the AI goes through when the user presses.
  // Of 0.04 lots the lost close took 0.02 and the part 0.01, so this request for 0.02 closes the
  // 0.01 that is left and the position is gone.
  expect(await guard.confirm(again[2].confirm_token)).toMatchObject({ executed: true });
  expect(lots()).toBeUndefined();
});

test("an order that timed out takes up an entry, until it shows or hasn't come for long", async () => {
  const { guard, terminal } = await start({ max_assistant_entries: 1 });
  const timeOut = () =>
    terminal.fault("trade", { refuse: "rejected: retcode 10012", times: 1, match: ({ dry }) => dry === "0" });
  vi.spyOn(guard, "now").mockImplementation(() => now);
  let now = 1_000_000;
  timeOut();
  await expect(guard.quickOpen(buy)).rejects.toThrow("MAY have been executed");
  await expect(guard.quickOpen(buy)).rejects.toThrow("already has 1 entries");
  // After 11 seconds without a trace the first lost order gives its entry back. With a limit of 1,
  // the next order could not even leave otherwise; that it ends as unknown, and not as one entry
  // too many, shows that it did.
  now += 11_000;
  timeOut();
  await expect(guard.quickOpen({ ...buy, comment: "late" })).rejects.toThrow("MAY have been executed");

  terminal.open({ ...buy, comment: "late", own: true });
  // The limits are changed on the running guard, which has to read them at each check. The
  // position with the comment "late" and the lost order of that comment are one entry, so 1 of 2
  // is left; counted twice, none would be.
  guard.limits.max_assistant_entries = 2;
  expect(await guard.status()).toMatchObject({ assistant_entries_now: 1, assistant_entries_left: 1 });
  await guard.confirm((await guard.previewOpen(buy)).confirm_token);
  await expect(guard.quickOpen(buy)).rejects.toThrow("already has 2 entries");
});

test.each([
  ["arrived", "after", "did go through"],
  ["may still arrive", "before", "had no answer yet"],
] as const)("after a lost order that %s, a click asks until its user has sent another", async (_, drop, said) => {
  const { guard, terminal } = await start({});
  terminal.fault("trade", { drop, times: 1, match: ({ dry }) => dry === "0" });
  await expect(guard.quickOpen(buy)).rejects.toThrow("MAY have been executed");
  await running!.connected();
  // Twice, since a refused click mustn't count as the user's answer. If the first refusal settled
  // the matter, the second click would go out and could double the lost order.
  for (const _ of [1, 2]) await expect(guard.quickOpen(buy)).rejects.toThrow(said);
  // The other side isn't alike, so the question about the lost BUY doesn't hold it up. It doesn't
  // settle that question either; the confirmed BUY after it does.
  expect(await guard.quickOpen({ ...buy, side: "SELL" })).toMatchObject({ executed: true });
  await guard.confirm((await guard.previewOpen(buy)).confirm_token);
  expect(await guard.quickOpen(buy)).toMatchObject({ executed: true });
});

test("a click asks about a lost order until its user has read what became of that, once it is known", async () => {
  const { guard, terminal } = await start({});
  terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  await expect(guard.quickOpen(buy)).rejects.toThrow("MAY have been executed");
  await running!.connected();
  const { token } = guard.audit.recent().find(({ outcome }) => outcome === "unknown")!;
  // At this point the log still calls the order unknown, so having read of it settles nothing yet.
  // The same call two lines later does, because by then the click has been told that the order
  // went through.
  guard.unsure.read(token!);
  await expect(guard.quickOpen(buy)).rejects.toThrow("did go through");
  guard.unsure.read(token!);
  expect(await guard.quickOpen(buy)).toMatchObject({ executed: true });
});

// The two delays cover a look right after the loss and one 20 seconds later, when an order without
// a trace may already be told as one that never arrived.
test.each([0, 20_000])(
  "a lost order that was closed again by the time of the next one, %i ms later, is told as that",
  async (later) => {
    const { guard, terminal } = await start({});
    // An ordinary order that is opened and closed first, as a decoy: it has the same symbol, side
    // and volume and is closed as well. The tickets expected below hold just the lost one, so the
    // guard has to tell the two apart.
    await guard.quickOpen(buy);
    terminal.close([...terminal.account.positions.keys()][0]);
    terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
    await expect(guard.quickOpen(buy)).rejects.toThrow("MAY have been executed");
    const [ticket] = terminal.account.positions.keys();
    terminal.close(ticket);
    await running!.connected();
    // The time is worked out once, before the mock is set, so the guard's clock then stands still
    // at that moment for the rest of the test.
    const now = guard.now() + later;
    vi.spyOn(guard, "now").mockImplementation(() => now);
    await expect(guard.quickOpen(buy)).rejects.toThrow("has been closed since");
    // An AI that sends another order beside it has read of it. Neither another one of its name nor its user has.
    const byItsAi = async () => {
      const { why, confirm_token } = await guard.previewOpen(buy);
      await guard.confirm(confirm_token);
      return isFor(why, "order_closed_since");
    };
    const asked = [];
    // Knowing is kept per session: "a" is told once, and sending an order with that knowledge ends
    // it, so its second round is false. "b" bears the same name but is another session, and is
    // told for itself.
    for (const session of ["a", "a", "b"]) {
      asked.push(await begin({ kind: "ai", client: "mcp", session, name: "Claude" }, byItsAi));
    }
    expect(asked).toEqual([true, false, true]);
    const { why, confirm_token } = await guard.previewOpen(buy);
    expect(why).toContainEqual(because("order_closed_since", { symbol: "XAUUSD", side: "BUY", tickets: [ticket] }));
    const lost = guard.audit.recent(10).find(({ outcome }) => outcome === "unknown")!;
    // The log still has its entry "unknown" for this token. The outcome is put together from that
    // and what was found later, so it gives the ticket although the position is closed already.
    expect(outcomeOf(guard.audit, lost.token!)).toMatchObject({ ok: true, data: { result: { order: ticket } } });
    await guard.confirm(confirm_token);
    expect(await guard.quickOpen(buy)).toMatchObject({ executed: true });
  },
);

test("one that was lost before the program's start is looked for from when it left", async () => {
  const { guard, terminal } = await start({});
  const { ticket, comment } = terminal.open({ ...buy, comment: "zuvara-test", own: true });
  terminal.close(ticket);
  // Deals count time in seconds and the log in milliseconds, so 600 here and 600_000 below are the
  // same ten minutes. The search has to reach back to when the order left; one that began at the
  // new guard's start would miss this deal.
  for (const deal of terminal.account.deals) deal.time -= 600;
  const request = { ...buy, action: "open", comment };
  const lost = { token: "lost", action: "open", symbol: "XAUUSD", request, at: Date.now() - 600_000 };
  guard.audit.record("unknown", lost);
  const anew = new TradeGuard(guard.broker, guard.limits, guard.audit, guard.opts);
  const now = anew.now();
  // By 20 seconds after the start an order without a trace may be told as absent. That makes the
  // second expectation mean something: the order is told as closed since, and not also as absent.
  vi.spyOn(anew, "now").mockImplementation(() => now + 20_000);
  const { why } = await anew.previewOpen(buy);
  expect([isFor(why, "order_closed_since"), isFor(why, "order_absent")]).toEqual([true, false]);
});

test("after a start only those are told of which their user doesn't know, and one that a kill cut short once", async () => {
  const { guard, terminal } = await start({});
  terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  await expect(guard.quickOpen(buy)).rejects.toThrow("MAY have been executed");
  await running!.connected();
  const [{ comment }] = terminal.account.positions.values();
  // Marks the first lost order as known to its user before the new guard is made. What is told
  // after the start must therefore leave it out, though its position is still open.
  guard.unsure.told([guard.audit.recent().find(({ outcome }) => outcome === "unknown")!.token!]);

  // This position has the same comment as the first one, so the comment alone can't decide which
  // of them belongs to the order noted as outgoing. The expected answer names the new ticket only.
  const { ticket } = terminal.open({ ...buy, comment, own: true });
  const request = { ...buy, action: "open", comment };
  guard.audit.outgoing.note({ token: "cut", action: "open", symbol: "XAUUSD", request, lone: true });
  const anew = new TradeGuard(guard.broker, guard.limits, guard.audit, guard.opts);
  const { why = [] } = await anew.previewOpen(buy);
  const told = why.filter((one) => isFor([one], "order_arrived", "order_still_out"));
  // Comparing the filtered list as a whole also shows that the cut order comes up once: it isn't
  // told both as arrived and as still out.
  expect(told).toEqual([because("order_arrived", { symbol: "XAUUSD", side: "BUY", tickets: [ticket] })]);
});

test("a lost order that was found, and cancelled since, is no lost one after a start", async () => {
  const { guard, terminal } = await start({});
  const order = { ...buy, type: "limit", price: 1500 } as const;
  terminal.fault("trade", { drop: "after", times: 1, match: ({ dry }) => dry === "0" });
  await expect(guard.confirm((await guard.previewOpen(order)).confirm_token)).rejects.toThrow("MAY have been executed");
  await running!.connected();
  const [ticket] = terminal.account.orders.keys();
  // Waits until the guard has found the order by itself and written its ticket down. Clearing the
  // orders before that would leave no trace of it, and the new guard could rightly call it lost.
  await expect.poll(() => guard.audit.knownTickets(guard.opts.accountKey!), { timeout: 8000 }).toContain(ticket);
  terminal.account.orders.clear();

  const anew = new TradeGuard(guard.broker, guard.limits, guard.audit, guard.opts);
  const preview = () => anew.previewOpen(buy);
  const { why, entries_after } = await preview();
  // The text beginning with "1 of" counts the previewed order alone. If the cancelled one still
  // held an entry after the start, it would begin with 2.
  expect([isFor(why, "order_still_out"), entries_after]).toEqual([false, expect.stringMatching(/^1 of/)]);
  const now = anew.now() + 20_000;
  vi.spyOn(anew, "now").mockImplementation(() => now);
  expect(isFor((await preview()).why, "order_absent")).toBe(false);
});

// Three ways to end the waiting order: closing the whole grid, cancelling what waits of it, and
// cancelling pending orders in bulk. The outcome has to be the same for each.
test.each(["close_all", "cancel", "cancel_pending"] as const)(
  "a grid's order that was listed and cancelled (%s) before its answer was given up did go through",
  async (end) => {
    const { guard, terminal } = await start({});
    const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 5, volume: 0.01 } as const;
    const { confirm_token, grid_id } = await guard.previewGrid(grid);
    // The grid's first order goes at market and the following ones as limits, so matching the type
    // makes the second order hang. The terminal places it but never answers.
    terminal.fault("trade", { silent: true, times: 1, match: ({ dry, type }) => dry === "0" && type === "limit" });
    const sending = guard.confirm(confirm_token);
    await expect.poll(() => terminal.account.orders.size).toBe(1);
    const [ticket] = terminal.account.orders.keys();
    const preview =
      end === "cancel_pending" ? guard.previewBulkAction({ action: end }) : guard.previewGridAction(grid_id, end);
    const ended = guard.confirm((await preview).confirm_token);
    // The order has to be gone before the line drops. Otherwise it would still be listed after the
    // reconnect and found in the simple way, and the case under test wouldn't arise.
    await expect.poll(() => terminal.account.orders.size).toBe(0);
    terminal.drop();
    await Promise.all([ended, sending]);
    await running!.connected();
    const now = guard.now() + 20_000;
    vi.spyOn(guard, "now").mockImplementation(() => now);
    expect(isFor((await guard.previewOpen(buy)).why, "order_absent", "order_still_out")).toBe(false);
    // The empty object matches whatever the first step holds. The second step has the ticket of
    // the order whose answer never came, and the third was never placed, which makes the grid as a
    // whole "sent" and not "unknown".
    const told = { fate: "sent", result: { steps: [{}, { order: ticket }, { fate: "refused" }] } };
    expect(outcomeOf(guard.audit, confirm_token)).toMatchObject({ data: told });
  },
);

test("a lost order that never arrived is told as that, until the next one", async () => {
  const { guard, terminal } = await start({});
  const isTold = async () => isFor((await guard.previewOpen(buy)).why, "order_absent");
  terminal.fault("trade", { drop: "before", times: 1, match: ({ dry }) => dry === "0" });
  await expect(guard.quickOpen(buy)).rejects.toThrow("MAY have been executed");
  await running!.connected();
  // Right after the reconnect the order could still turn up, so it isn't called absent yet. The
  // guard does that once enough time has passed, here 20 seconds.
  expect(await isTold()).toBe(false);
  const now = guard.now() + 20_000;
  vi.spyOn(guard, "now").mockImplementation(() => now);
  // Two previews in a row both tell it, since a preview by itself uses nothing up. Sending the
  // next order does, and that click needs no slip, because an order that never arrived can't be
  // doubled.
  expect([await isTold(), await isTold()]).toEqual([true, true]);
  await guard.quickOpen(buy);
  expect(await isTold()).toBe(false);
});

// Each case lists what became of the orders in turn: cut before the terminal got it, cut after, or
// carried out and closed again. The flag for others is true just where the last one arrived, as
// that one is told beside the absent ones.
test.each<[string, ("before" | "after" | "closed")[], absent: { count: number; others: boolean }]>([
  ["the first never arrived", ["before", "after"], { count: 1, others: true }],
  ["the second never arrived", ["after", "before"], { count: 1, others: false }],
  ["the last of three did arrive", ["before", "before", "after"], { count: 2, others: true }],
  ["neither arrived", ["before", "before"], { count: 2, others: false }],
  ["the second did arrive, and has closed since", ["before", "closed"], { count: 1, others: true }],
])(
  "of several lost orders alike it is told what came of which, as far as that is sure: %s",
  async (_, drops, absent) => {
    const { guard, terminal } = await start({});
    let unread: number[] = [];
    for (const drop of drops) {
      const { confirm_token } = await guard.previewOpen(buy);
      const before = [...terminal.account.positions.keys()];
      terminal.fault("trade", {
        ...{ drop: drop === "before" ? drop : "after", times: 1 },
        match: ({ dry }) => dry === "0",
      });
      await expect(guard.confirm(confirm_token)).rejects.toThrow("MAY have been executed");
      // Overwritten in every round, so it ends with what the last order left behind. With "after"
      // and then "before" it is empty: the second preview told of the first position, and its user
      // sent another order knowing that, so nothing is told of it again.
      unread = [...terminal.account.positions.keys()].filter((ticket) => !before.includes(ticket));
      if (drop === "closed") terminal.close(unread[0]);
      await running!.connected();
    }
    const now = guard.now() + 20_000;
    vi.spyOn(guard, "now").mockImplementation(() => now);
    const { why = [] } = await guard.previewOpen(buy);
    const facts = { symbol: "XAUUSD", side: "BUY" } as const;
    expect(
      why.filter((one) => isFor([one], "order_arrived", "order_closed_since", "order_still_out", "order_absent")),
    ).toEqual([
      ...(unread.length > 0
        ? [because(drops.includes("closed") ? "order_closed_since" : "order_arrived", { ...facts, tickets: unread })]
        : []),
      because("order_absent", { ...facts, ...absent }),
    ]);
    // No click goes without a slip while its user hasn't read of one that is open.
    const click = guard.quickOpen(buy);
    // Without a position to tell of, the click is simply awaited and has to succeed. Orders that
    // never arrived don't hold a click up.
    await (unread.length > 0 ? expect(click).rejects.toThrow("did go through") : click);
  },
);

test("of two lost orders alike, the one that left as the position came is told as sent", async () => {
  const { guard, terminal, audit } = await start({});
  const { ticket, comment } = terminal.open({ ...buy, comment: "zuvara-test", own: true });
  const now = Date.now();
  // The first hung until the second could leave, which then hung as well.
  for (const [token, left] of [["first", now - 25_000] as const, ["second", now] as const]) {
    const order = { token, action: "open", symbol: "XAUUSD", request: { ...buy, action: "open", comment } };
    // Each order is logged 25 seconds after it left, so the first one's entry falls on the moment
    // the position came, while its real start was 25 seconds earlier. Matching by the time of the
    // entry would give the ticket to the first; matching by left_at gives it to the second.
    audit.record("unknown", { ...order, at: left + 25_000, detail: { left_at: new Date(left).toISOString() } });
  }
  await noteLostOrders(guard, [...terminal.account.positions.values()]);
  const sent = audit.sentWith(["first", "second"], guard.opts.accountKey!);
  expect([sent.get("first"), sent.get("second")]).toEqual([null, ticket]);
});

test("a click that waited behind one whose order was lost, and is open, isn't sent", async () => {
  const { guard, terminal } = await start({});
  // Long enough for the second one to look again.
  const lost = { refuse: "rejected: retcode 10012", delay: 1700, times: 1 };
  terminal.fault("trade", { ...lost, match: ({ dry }) => dry === "0" });
  // Taken before the clicks, so that the wait can't miss the trade command. The position below
  // then appears while the first order is out, as if that order had filled in spite of its answer.
  const out = terminal.next("trade");
  const clicks = [guard.quickOpen(buy), guard.quickOpen(buy)];
  const ends = [expect(clicks[0]).rejects.toThrow("MAY"), expect(clicks[1]).rejects.toThrow("had no answer yet")];
  await out;
  terminal.open({ ...buy, comment: "zuvara-test", own: true });
  await Promise.all(ends);
  // The refused trade opened nothing and the position was put there by hand, so a second one could
  // only come from the click that waited.
  expect(terminal.account.positions.size).toBe(1);
});

test("until an order is answered or found, a preview of another like it says so", async () => {
  const { guard, terminal } = await start({ allowed_symbols: ["XAUUSD", "BTCUSD"] });
  const isAsked = async (order: Partial<NewOrder> = {}) =>
    isFor((await guard.previewOpen({ ...buy, ...order })).why, "order_still_out");
  // Both tokens are needed before the line hangs, so that two orders can be confirmed back to
  // back: one that is out and one that queues behind it.
  const { confirm_token } = await guard.previewOpen(buy);
  const { confirm_token: next } = await guard.previewOpen({ ...buy, symbol: "BTCUSD" });
  terminal.fault("trade", { silent: true, times: 1, match: ({ dry }) => dry === "0" });
  const out = terminal.next("trade");
  // Both promises are caught and their errors dropped, since how they end isn't the point here.
  // Without that, the drop below would leave rejections that nobody handles.
  const hanging = guard.confirm(confirm_token).catch(() => {});
  // Waits for its turn behind the one that hangs.
  const waiting = guard.confirm(next).catch(() => {});
  await out;
  const asked = [await isAsked(), await isAsked({ side: "SELL" }), await isAsked({ symbol: "BTCUSD" })];
  // The BTCUSD order is told as under way although it is still queued: confirmed is enough. The
  // SELL isn't, since an order on the other side isn't alike.
  expect(asked).toEqual([true, false, true]);
  terminal.drop();
  await Promise.all([hanging, waiting]);
  await running!.connected();
  expect(await isAsked()).toBe(false);

  // From then on it says that the first one is there, until its user has sent another all the same.
  const [ticket] = terminal.account.positions.keys();
  const again = await guard.previewOpen(buy);
  expect(again.why).toContainEqual(because("order_arrived", { symbol: "XAUUSD", side: "BUY", tickets: [ticket] }));
  await guard.confirm(again.confirm_token);
  expect(isFor((await guard.previewOpen(buy)).why, "order_arrived")).toBe(false);

  terminal.fault("trade", { refuse: "rejected: retcode 10012", times: 1, match: ({ dry }) => dry === "0" });
  await expect(guard.quickOpen({ ...buy, side: "SELL" })).rejects.toThrow("MAY have been executed");
  // The new lost order concerns the SELL side alone, and the BUY side, settled above, isn't
  // brought up again by it.
  expect([await isAsked(), await isAsked({ side: "SELL" })]).toEqual([false, true]);
});

test("no new order goes out after a sleep of the computer that began while it was under way", async () => {
  const { guard, terminal } = await start({});
  const preview = await guard.previewOpen(buy);
  // Only Date is faked. Real timers have to keep running, because the connection and its waits
  // depend on them and would hang on a faked clock.
  vi.useFakeTimers({ toFake: ["Date"] });
  // Used for its side effect: the first command of whatever kind moves the clock 30 seconds on, as
  // a sleep would. The fault itself changes nothing in the answer, so the refusal can come from
  // the jump alone.
  const match = () => {
    vi.setSystemTime(Date.now() + 30_000);
    return true;
  };
  try {
    for (const send of [() => guard.confirm(preview.confirm_token), () => guard.quickOpen(buy)]) {
      terminal.fault("*", { times: 1, match });
      await expect(begin(OWNER, send)).rejects.toThrow("the computer slept while this order was under way");
    }
    expect(terminal.sent).toBe(0);
    // The same click without a jump goes through, which shows that the refusals above were due to
    // the gap and don't last.
    await begin(OWNER, () => guard.quickOpen(buy));
    expect(terminal.sent).toBe(1);
  } finally {
    vi.useRealTimers();
  }
});

test("a price that was read before the program stood still for some seconds is read anew before an order leaves", async () => {
  const { guard, terminal } = await start({ max_deviation_points: 500 });
  const previewed = async () => (await guard.previewOpen(buy)).confirm_token;
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 10, volume: 0.01 } as const;
  vi.useFakeTimers({ toFake: ["Date"] });
  const standStill = (data: unknown) => {
    // The snapshot was read at 2000, then 9 seconds pass and the price goes to 2050, and the old
    // data is handed on unchanged. Naming 2050 in the error is possible only for a guard that asks
    // the terminal again.
    vi.setSystemTime(Date.now() + 9000);
    terminal.setPrice("XAUUSD", 2050, 0);
    return data;
  };
  try {
    // Three ways to an order: a confirmed one, a confirmed grid, and a click, for which there is
    // nothing to prepare. The price is set back to 2000 each time because the round before left it
    // at 2050.
    for (const prepare of [previewed, async () => (await guard.previewGrid(grid)).confirm_token, undefined]) {
      terminal.setPrice("XAUUSD", 2000, 0);
      // Prepared before the fault is armed, since a preview takes a snapshot too and would use the
      // fault up.
      const token = await prepare?.();
      terminal.fault("snapshot", { times: 1, bend: standStill });
      const sending = () =>
        token ? guard.confirm(token, undefined, 2000) : guard.quickOpen({ ...buy, clicked_price: 2000 });
      await expect(begin(OWNER, sending)).rejects.toThrow("has moved from 2000 to 2050");
    }
    expect(terminal.sent).toBe(0);
  } finally {
    vi.useRealTimers();
  }
});

test("an order that is out at the program's end counts once at every later start, as unknown", async () => {
  const { guard, terminal, audit } = await start({ max_orders_per_hour: 2 });
  await guard.quickOpen(buy);
  terminal.fault("trade", { silent: true });
  const out = terminal.next("trade");
  guard.quickOpen(buy).catch(() => {});
  await out;
  // Two starts over the same log. Each has to count 2 orders, the answered one and the one that
  // was out; if every start logged the open order anew, the second would count 3 and the log would
  // hold two unknown entries.
  for (const _ of [1, 2]) {
    const next = new TradeGuard(guard.broker, guard.limits, audit, guard.opts);
    await expect(next.previewOpen(buy)).rejects.toThrow("2 orders were sent in the last hour");
  }
  expect(audit.recent().filter(({ outcome }) => outcome === "unknown")).toMatchObject([{ request: buy }]);
});

test("an hour whose log was lost is counted by what MT5 tells of it, and nothing twice", async () => {
  const { guard, terminal } = await start({ max_orders_per_hour: 4 });
  const { result } = await guard.quickOpen(buy);
  await guard.confirm((await guard.previewClose(result.order!)).confirm_token);
  await guard.quickOpen(buy);
  await guard.confirm((await guard.previewOpen({ ...buy, type: "limit", price: 1000 })).confirm_token);
  const { deals, positions, orders } = terminal.account;
  // Moves what MT5 knows a minute back, before the new and empty log began. These times are in
  // seconds.
  for (const one of [...deals, ...positions.values()]) one.time -= 60;
  for (const order of orders.values()) order.time_setup -= 60;
  const log = new AuditLog(":memory:", () => guard.opts.accountKey);
  onTestFinished(() => log.close());
  const restarted = () => new TradeGuard(guard.broker, guard.limits, log, guard.opts);
  // MT5 tells of two market orders and one pending one, which makes 3. The close isn't counted, or
  // this click would already be refused at the limit of 4. It becomes the fourth and then stands
  // both in the log and in MT5, yet the next guard must still count 4.
  await restarted().quickOpen(buy);
  await expect(restarted().previewOpen(buy)).rejects.toThrow("4 orders were sent in the last hour");
});

test("an order whose answer was lost with the program takes up an entry, until it hasn't come for long", async () => {
  const { guard, terminal, audit } = await start({ max_assistant_entries: 2 });
  await guard.quickOpen(buy);
  // Silent and refused at once: no position comes of it and no answer either, so the entry it
  // takes up rests on the log alone.
  terminal.fault("trade", { silent: true, refuse: "not yet", times: 1, match: ({ dry }) => dry === "0" });
  const out = terminal.next("trade");
  guard.quickOpen(buy).catch(() => {});
  await out;

  const next = new TradeGuard(guard.broker, guard.limits, audit, guard.opts);
  await expect(next.quickOpen(buy)).rejects.toThrow("already has 2 entries");
  const later = next.now() + 11_000;
  vi.spyOn(next, "now").mockReturnValue(later);
  // Its user hasn't been told yet what became of it.
  await expect(next.quickOpen(buy)).rejects.toThrow("had no answer yet");
  await next.confirm((await next.previewOpen(buy)).confirm_token);
  await expect(next.quickOpen(buy)).rejects.toThrow("already has 2 entries");
});

test("a grid is placed, found again and closed as one", async () => {
  const { guard, terminal } = await start({});
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 4, step: 5, volume: 0.01 } as const;
  const preview = await guard.previewGrid({ ...grid, tp_mode: "basket", basket_profit: 1000 });
  expect((await guard.confirm(preview.confirm_token)).result).toMatchObject({ comment: "4 of 4 done" });
  // One of the four went at market and is filled, three wait. The target isn't tied to a single
  // order and belongs to the grid.
  expect(await guard.listGrids()).toMatchObject([
    { grid_id: preview.grid_id, filled: 1, waiting: 3, basket_profit: 1000 },
  ]);
  const [ticket] = terminal.account.positions.keys();
  const stays = { why: [{ code: "grid_target_stays", facts: { target: 1000, currency: "USD" } }] };
  // A take-profit of 8000 doesn't lift the grid's total target of 1000 USD, so both ways of
  // setting it have to warn that the grid may still close earlier.
  expect(await guard.previewGridAction(preview.grid_id, "modify", undefined, 8000)).toMatchObject(stays);
  expect(await guard.previewModify(ticket, undefined, 8000)).toMatchObject(stays);
  await guard.confirm((await guard.previewGridAction(preview.grid_id, "close_all")).confirm_token);
  expect([...terminal.account.positions, ...terminal.account.orders]).toEqual([]);
});

test("a close that leaves the rest of a grid at its total target says so, as does an order beside the grid", async () => {
  const { guard, terminal } = await start({});
  terminal.setPrice("XAUUSD", 2350, 20);
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 10, first_price: 2340 } as const;
  const { confirm_token } = await guard.previewGrid({ ...grid, volume: 0.02, tp_mode: "basket", basket_profit: 20 });
  await guard.confirm(confirm_token);
  // The orders wait at 2340, 2330 and 2320, and a spread of 20 points is 0.20, so each of the
  // first three bids puts the ask exactly on the next one. The last bid brings the price back to
  // 2330. The wait inside lets the guard's broker see each step before the next.
  for (const bid of [2339.8, 2329.8, 2319.8, 2330]) {
    terminal.setPrice("XAUUSD", bid, 20);
    await vi.waitFor(async () => expect((await guard.broker.getPositions())[0]?.price_current).toBe(bid));
  }
  // They stand at -20, 0 and +20.
  const [first, second, third] = [...terminal.account.positions.keys()];
  // The grid stands at 0 in all and its target is 20. Without the first position, or without the
  // first two, the rest stands at 20 and closes at once, which the one who closes may not expect.
  const ends = { why: [{ code: "grid_rest_closes", facts: { rest: 20, target: 20 } }] };
  expect(await guard.previewClose(first)).toMatchObject(ends);
  expect(await guard.previewCloseMany([first, second])).toMatchObject(ends);
  // Half of the first closed leaves -10, 0 and +20, which is 10 and below the target. Without the
  // third the rest is at -20, and with all three closed nothing is left that could close.
  for (const harmless of [
    guard.previewClose(first, 0.01),
    guard.previewClose(third),
    guard.previewCloseMany([first, second, third]),
  ]) {
    expect(await harmless).not.toHaveProperty("why");
  }

  const isOutside = async (order: NewOrder) => isFor((await guard.previewOpen(order)).why, "outside_grid");
  // A bare BUY beside the BUY grid is told to be outside it. With a stop of its own, or on the
  // other side, it can't be taken for one that the grid's target covers, and nothing is said.
  expect(await isOutside(buy)).toBe(true);
  expect(await isOutside({ ...buy, sl: 2300 })).toBe(false);
  expect(await isOutside({ ...buy, side: "SELL" })).toBe(false);

  const { comment } = [...terminal.account.positions.values()][0];
  expect(await guard.previewOpen({ ...buy, comment })).toMatchObject({
    why: expect.arrayContaining([{ code: "joins_grid", facts: { symbol: "XAUUSD", side: "BUY" } }]),
  });
  // The comment is what ties an order to a grid. A SELL with it would be counted into a BUY grid,
  // so it is refused, where the BUY is merely told that it joins.
  await expect(guard.previewOpen({ ...buy, side: "SELL", comment })).rejects.toThrow(
    "marks the orders of the BUY grid",
  );
});

test.each([2, 5])("a terminal that is gone at order %d of 5 leaves no half grid, and sends none twice", async (n) => {
  const { guard, terminal } = await start({});
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 5, step: 5, volume: 0.01 } as const;
  const preview = await guard.previewGrid({ ...grid, tp_mode: "basket", basket_profit: 1000 });
  // The match looks at the terminal's count of sent orders, so the cut follows the order with that
  // number. 2 is in the midst of the grid and 5 is its last order, where no later order is left to
  // notice the cut.
  terminal.fault("trade", { drop: "after", times: 1, match: () => terminal.sent === n });
  // The command that sets the grid's target is lost too, before it arrives. It has to be repeated,
  // or five orders would stand without the target that closes them together.
  terminal.fault("trade", { drop: "before", times: 1, match: ({ action }) => action === "basket" });
  const { fate, result } = await guard.confirm(preview.confirm_token);
  const members = [...terminal.account.positions.keys(), ...terminal.account.orders.keys()].sort();
  // The one whose answer was lost is found before its user reads of the grid.
  expect([fate, result]).toMatchObject([
    "sent",
    { comment: "5 of 5 done", steps: members.map((order) => ({ order })) },
  ]);
  expect(result.warning).toBeUndefined();
  // Five members could also come from a resend that failed. Counting the opening commands as well
  // rules out that any order was sent twice.
  expect([members.length, terminal.commands("trade").filter(({ params }) => isOpening(params)).length]).toEqual([5, 5]);
  expect(terminal.expert.baskets.get(preview.grid_id)?.tickets.sort()).toEqual(members);
});

test("a line that is cut while a bracket gets its break-even costs no position its rule", async () => {
  const { guard, terminal } = await start({});
  // Two legs and two cuts: one loses the rule before it is set, so it has to be sent again, and
  // one loses just the answer, where a repeat must do no harm.
  for (const drop of ["before", "after"] as const) {
    terminal.fault("trade", { drop, times: 1, match: ({ action, dry }) => action === "auto" && dry === "0" });
  }
  const { legs } = await guard.bracket({ ...buy, volume: 0.02, sl: 1000, tps: [8000, 9000], be_trigger: 5 });
  expect(legs.map(({ break_even }) => break_even?.be_trigger)).toEqual([5, 5]);
  expect([...terminal.expert.autos.keys()]).toEqual([...terminal.account.positions.keys()]);
});

test("a preview costs the terminal one snapshot and one validation, the second quick click one trade", async () => {
  const { guard, terminal } = await start({});
  // Runs the work and returns the commands it added, by comparing the length of the terminal's
  // list before and after.
  const cost = async (work: () => Promise<unknown>) => {
    const before = terminal.commands().length;
    await work();
    return (
      terminal
        .commands()
        .slice(before)
        .map(({ command }) => command)
        // The price for the next click, which waits for none.
        .filter((command) => command !== "symbol_info")
    );
  };
  // A first call whose cost isn't measured, so that what is fetched once doesn't count against the
  // second preview. The first quick click below serves the same end.
  await guard.previewOpen(buy);
  expect(await cost(() => guard.previewOpen(buy))).toEqual(["snapshot", "trade"]);
  await guard.quickOpen(buy);
  expect(await cost(() => guard.quickOpen(buy))).toEqual(["trade"]);
  // One for the bracket as a whole, then the preview of its first order.
  const bracket = await cost(() => guard.bracket({ ...buy, volume: 0.02, sl: 1000, tps: [8000, 9000] }));
  expect(bracket.slice(0, 2)).toEqual(["snapshot", "snapshot"]);
});

test("a click that brings the account close to a margin call asks first, also in a burst; its user's yes holds for the next ones", async () => {
  const { guard, terminal } = await start({}, { balance: 400, leverage: 500 });
  vi.spyOn(guard, "now").mockImplementation(() => now);
  let now = 1_000_000;
  terminal.setPrice("XAUUSD", 5000, 0);
  const click = (volume: number) => guard.quickOpen({ ...buy, volume, clicked_price: 5000 });
  const asks = "close to the broker's margin call";
  // Each 0.01 lot takes 10 USD of margin.
  for (let n = 1; n <= 19; n++) await click(0.01);
  // One validation served all 19 clicks. The margin therefore has to be reckoned along from click
  // to click, since no fresh check from the terminal would show the burst adding up.
  expect(terminal.commands().filter(({ params }) => params.dry === "1")).toHaveLength(1);
  await expect(click(0.01)).rejects.toThrow(asks);
  // Whoever gets out by the other button, or locks a loss, waits for no question.
  const sold = await guard.quickOpen({ ...buy, side: "SELL", clicked_price: 5000 });
  terminal.close(sold.result.order!);

  // One click reads a preview as well, but its user doesn't.
  const isAsked = async (more: object) => isFor((await guard.previewOpen({ ...buy, ...more })).why, "near_margin_call");
  expect(await isAsked({ clicked_price: 5000 })).toBe(true);
  await guard.confirm((await guard.previewOpen(buy)).confirm_token);
  // The user's yes came with a preview that they read. Clicks are quiet after it, while a preview
  // made for reading still shows the warning.
  expect([await isAsked({ clicked_price: 5000 }), await isAsked({})]).toEqual([false, true]);
  for (let n = 1; n <= 5; n++) await click(0.01);
  // The yes was given at 200 USD of margin and carries five more clicks to 250, but not on to 260.
  // It holds for a while further down, not without end.
  await expect(click(0.01)).rejects.toThrow(asks);
  terminal.close([...terminal.account.positions.keys()][0]);
  // One position less makes room that the yes covered a moment ago, so this click asks for another
  // reason: an hour has passed, and the yes no longer holds.
  now += 3_600_000;
  await expect(click(0.01)).rejects.toThrow(asks);
});

test("an order that the free margin can't carry is refused with what it takes", async () => {
  const { guard, terminal } = await start({}, { balance: 60, leverage: 1000 });
  terminal.setPrice("XAUUSD", 2350, 0);
  const preview = guard.previewOpen({ ...buy, volume: 0.33, sl: 2349 });
  // 0.33 lots of 100 units at 2350 are worth 77,550 USD, and a leverage of 1000 makes that 77.55
  // USD of margin against a balance of 60.
  await expect(preview).rejects.toThrow(/takes about 77.55 USD of margin, and only 60 USD is free/);
});

test("a position whose swap is more than its profit isn't closed as one in profit", async () => {
  const { guard, terminal } = await start({});
  terminal.setPrice("XAUUSD", 2000);
  const open = (swap: number) => Object.assign(terminal.open({ ...buy, price: 1990, own: true }), { swap }).ticket;
  // Both gain 10 USD by price, from 1990 to 2000 at 0.01 lot. With the swap the first stands at
  // -20 and the second at 9, together -11, which are the estimates expected below.
  const [eaten, kept] = [open(-30), open(-1)];
  expect(await guard.previewClose(eaten)).toMatchObject({ estimated_result: -20 });
  expect(await guard.previewCloseMany([eaten, kept])).toMatchObject({ positions: 2, estimated_result: -11 });
  await expect(guard.previewCloseMany([eaten], true)).rejects.toThrow("in profit once its swap is counted");
  expect(await guard.closeAll(true)).toMatchObject({ positions: 1, estimated_result: 9 });
  expect([...terminal.account.positions.keys()]).toEqual([eaten]);

  // The price may have fallen since an AI's preview.
  terminal.setPrice("XAUUSD", 2040);
  const other = open(-1);
  const asAi = <T>(work: () => T) => begin(callerNamed("mcp"), work);
  // At 2040 the price gain is 50 USD, so even the position with a swap of -30 is in profit and
  // both are part of the preview.
  const { confirm_token, positions } = await asAi(() => guard.previewCloseMany([eaten, other], true));
  expect(positions).toBe(2);
  terminal.setPrice("XAUUSD", 2000);
  // Back at 2000 the first one stands at -20 again. Profit is judged anew at confirm, position by
  // position, so it is skipped with its reason and the other still closes.
  expect(await asAi(() => guard.confirm(confirm_token))).toMatchObject({
    result: { sent: [{ ticket: other }], skipped: [{ ticket: eaten, reason: "not_profit" }] },
  });
  expect([...terminal.account.positions.keys()]).toEqual([eaten]);
});

test("in simulation no position is told as sent", async () => {
  const { guard, terminal } = await start({});
  const tickets = [1, 2].map(() => terminal.open({ ...buy, own: true }).ticket);
  guard.setDryRun(true);
  const { executed, result } = (await guard.closeAll()) as ConfirmResult;
  // Nothing left the program, so the result must not have a list of sent positions at all. The
  // same tickets stand under would_close.
  expect([executed, result.sent]).toEqual([false, undefined]);
  expect(result.would_close).toMatchObject(tickets.map((ticket) => ({ ticket })));
});

test("a position closes at one click, also when others have closed a part of it in that very second", async () => {
  const { guard, terminal, audit } = await start({});
  const { ticket } = terminal.open({ ...buy, volume: 0.04, own: true });
  const [whole, part] = [await guard.previewClose(ticket), await guard.previewClose(ticket, 0.03)];
  terminal.close(ticket, 0.02);
  // The position holds 0.02 lots now and the part was 0.03. Closing all of it would go beyond a
  // close that was meant to leave 0.01 open, so it is refused.
  await expect(guard.confirm(part.confirm_token)).rejects.toThrow("would leave nothing of it");
  expect(await guard.confirm(whole.confirm_token)).toMatchObject({ executed: true, fate: "sent" });
  expect(terminal.account.positions).toHaveLength(0);
  // The whole close was previewed at 0.04 lots and goes out with the 0.02 that are left. The
  // newest entry comes first, so the refused part follows it.
  expect(audit.recent(2)).toMatchObject([{ outcome: "executed", request: { volume: 0.02 } }, { outcome: "failed" }]);
});

test("a press closes a part only while the position holds what the slip shows, and a later press still can", async () => {
  const { guard, terminal, audit } = await start({});
  const { ticket } = terminal.open({ ...buy, volume: 0.07, own: true });
  const { confirm_token } = await guard.previewClose(ticket, 0.03);
  // The last argument tells what the slip showed when it was pressed, by ticket. A slip may have
  // been refreshed since the preview, so this can differ from the 0.07 of the preview.
  const press = (shown: number) => guard.confirm(confirm_token, undefined, undefined, { [ticket]: shown });
  terminal.close(ticket, 0.03);
  // 0.07 less 0.03 leaves 0.04, but this press was made on a slip that still showed 0.07. It is
  // turned down before the token is spent, which is why the same token works below.
  await expect(press(0.07)).rejects.toThrow("held 0.07 lots at the preview and holds 0.04 now");
  expect(terminal.account.positions.get(ticket)).toMatchObject({ volume: 0.04 });
  // Nothing has come of it yet.
  expect(audit.of(confirm_token)).toHaveLength(1);

  const pressed = await Promise.allSettled([press(0.04), press(0.04)]);
  // A double press closes once. Were both to go through, the 0.04 lots would be asked for 0.03
  // twice and nothing would be left instead of 0.01.
  expect(pressed.map(({ status }) => status)).toEqual(["fulfilled", "rejected"]);
  expect(terminal.account.positions.get(ticket)).toMatchObject({ volume: 0.01 });
});

test("previews tell as fields what they are about", async () => {
  const { guard } = await start({});
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 2, step: 2, volume: 0.01 } as const;
  const placed = await guard.previewGrid(grid);
  await guard.confirm(placed.confirm_token);
  const [{ ticket }] = await guard.broker.getPendingOrders();
  const { grid_id } = placed;
  const previews = [
    placed,
    await guard.previewCancel(ticket),
    await guard.previewGridAction(grid_id, "cancel"),
    await guard.previewBulkAction({ action: "cancel_pending", order_types: ["BUY_LIMIT"] }),
  ];
  expect(previews.map(({ about }) => about)).toEqual([
    { action: "grid", symbol: "XAUUSD", side: "BUY", type: "limit" },
    { action: "cancel", symbol: "XAUUSD", ticket },
    { action: "grid_cancel", symbol: "XAUUSD", grid_id },
    { action: "bulk_cancel_pending", symbol: "", order_types: ["BUY_LIMIT"] },
  ]);
});

test("a change of a stop-limit order counts from its limit price, as far as that is known", async () => {
  const { guard, terminal } = await start({ max_risk_per_trade_usd: 100, max_daily_loss_usd: 190 });
  terminal.setPrice("XAUUSD", 4840);
  const order = { symbol: "XAUUSD", side: "SELL", type: "stop_limit", volume: 0.1, price: 4800 } as const;
  const sent = await guard.previewOpen({ ...order, limit_price: 4812, sl: 4820, tp: 4780 });
  await guard.confirm(sent.confirm_token);
  // From its limit price the waiting SELL risks 8 × 10 = 80 USD, and this BUY about 90, together
  // under the daily 190. Counted from 4800 the SELL alone would risk 200, and the preview would
  // warn.
  const besideIt = await guard.previewOpen({ symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1, sl: 4831 });
  expect(JSON.stringify(besideIt)).not.toContain("day_loss_at_stops");
  const [{ ticket }] = terminal.account.orders.values();
  // At 0.1 lot a move of 1 is 10 USD. From 4812 a stop at 4821 loses 90 and a target at 4779 gains
  // 330. A stop at 4823 loses 110 and is over the limit of 100 per trade.
  expect(await guard.previewModifyOrder(ticket, { tp: 4779, sl: 4821 })).toMatchObject({
    ...{ limit_price: 4812, result_at_sl: -90, result_at_tp: 330 },
  });
  await expect(guard.previewModifyOrder(ticket, { sl: 4823 })).rejects.toThrow("loss at the stop is 110 USD");

  // The order is placed but its answer can't be read, so it counts as unknown. Its limit price is
  // known again once the guard has matched the order to the one it sent, hence the polling.
  terminal.fault("trade", { garbage: "{", times: 1, match: ({ dry }) => dry === "0" });
  const lost = await guard.previewOpen({ ...order, limit_price: 4811, sl: 4815 });
  await expect(guard.confirm(lost.confirm_token)).rejects.toThrow("MAY");
  const found = [...terminal.account.orders.keys()].at(-1)!;
  await expect.poll(() => guard.previewModifyOrder(found, { tp: 4779 })).toMatchObject({ limit_price: 4811 });

  const byHand = { symbol: "XAUUSD", type: "SELL_STOP_LIMIT", volume: 0.1, price: 4800, sl: 4805, own: true } as const;
  const other = terminal.place(byHand).ticket;
  // For an order placed by hand the limit price isn't known, so no result is claimed. Reckoned
  // from 4800, a stop at 4809 loses 90 USD and one at 4815 loses 150, on either side of the 100
  // that are allowed.
  expect(await guard.previewModifyOrder(other, { sl: 4809 })).toMatchObject({ limit_price: null, result_at_sl: null });
  await expect(guard.previewModifyOrder(other, { sl: 4815 })).rejects.toThrow(
    "limit price of this stop-limit order is not",
  );
});

test("who cancels or changes an order that has filled meanwhile is told what they hold now", async () => {
  const { guard, terminal } = await start({});
  terminal.setPrice("XAUUSD", 2350, 20);
  const { ticket } = terminal.place({ ...buy, type: "BUY_LIMIT", price: 2340, own: true });
  const early = [await guard.previewCancel(ticket), await guard.previewModifyOrder(ticket, { sl: 2300 })];
  // The spread is 0.20, so the ask is 2339.2 and the BUY limit at 2340 fills. Both tokens were
  // made while the order was waiting and now aim at one that no longer exists.
  terminal.setPrice("XAUUSD", 2339, 20);
  const filled = `order ${ticket} has filled: it is the open position ${ticket} now, BUY 0.01 lots XAUUSD`;
  for (const { confirm_token } of early) await expect(guard.confirm(confirm_token)).rejects.toThrow(filled);
  await expect(guard.previewCancel(ticket)).rejects.toThrow(filled);

  terminal.close(ticket);
  // Bought at the ask of 2339.2 and closed at the bid of 2339, 0.01 lot loses 0.2 USD. The
  // position took over the order's ticket, which is how the order can be followed to its end.
  await expect(guard.previewCancel(ticket)).rejects.toThrow("its position has closed since with a result of -0.2 USD");
});

test("a grid that closes doesn't claim the position that its user has closed in MT5 meanwhile", async () => {
  const { guard, terminal } = await start({});
  // The shared comment makes the three positions members of grid 7; no grid was placed through the
  // guard here.
  const [first, ...rest] = [1, 2, 3].map(() => terminal.open({ ...buy, own: true, comment: "ZUV grid 7" }).ticket);
  const { confirm_token } = await guard.previewGridAction(7, "close");
  terminal.close(first);
  // The step names the two that the guard closed itself and puts the one that its user closed
  // under gone, so the account of what was sent stays true.
  const step = { step: `positions ${rest.join(", ")}`, sent: true, gone: [first] };
  expect(await guard.confirm(confirm_token)).toMatchObject({ result: { steps: [step] } });
});

test("a grid counts as closed where its stop was first", async () => {
  const { guard, terminal } = await start({});
  const tickets = [1, 2, 3].map(() => terminal.open({ ...buy, own: true, comment: "ZUV grid 7" }).ticket);
  const { confirm_token } = await guard.previewGridAction(7, "close_all");
  for (const ticket of tickets) terminal.close(ticket, undefined, "SL");
  const { result } = await guard.confirm(confirm_token);
  // The aim was to have them closed, and they are. Stops that came first count as done and not as
  // failures, though no position was closed by this confirm.
  expect(result).toMatchObject({ done: 3, failed: 0, steps: [{ gone: tickets }] });
});

test("a close that was surely refused doesn't read as sent when it is confirmed again", async () => {
  const { guard, terminal } = await start({});
  const { ticket } = terminal.open({ ...buy, own: true });
  const { confirm_token } = await guard.previewClose(ticket);
  terminal.fault("trade", { refuse: "rejected: retcode 10004 Requote", times: 1, match: ({ dry }) => dry === "0" });
  await expect(guard.confirm(confirm_token)).rejects.toThrow("Requote");
  // The end anchor matters: after a refusal that is certain, nothing may follow that hints at an
  // order having gone out. The token is spent all the same, so another try needs a new preview.
  await expect(guard.confirm(confirm_token)).rejects.toThrow(/already used confirm token; run the preview again$/);
});

test("a stop that stands there already is set, though the broker refuses to change nothing", async () => {
  const { guard, terminal, audit } = await start({});
  const { ticket, price_open } = terminal.open({ ...buy, own: true });
  const { confirm_token } = await guard.previewModify(ticket, Math.round(price_open - 20));
  terminal.fault("trade", { refuse: "rejected: retcode 10025 No changes", times: 1, match: ({ dry }) => dry === "0" });
  // This refusal means that the stop already has the wanted value, so the guard reports success
  // and logs it as executed. Passed on as an error, it would make its user doubt a stop that
  // stands.
  expect(await guard.confirm(confirm_token)).toMatchObject({ executed: true, fate: "sent" });
  expect(audit.of(confirm_token).at(-1)).toMatchObject({ outcome: "executed" });
});

test("the budget tells what keeps the terminal from trading", async () => {
  const { guard, terminal } = await start({});
  expect(await guard.budget()).toMatchObject({ can_open_now: true });
  // Set after the first budget, which was free to open, so the guard has to ask for the terminal's
  // state each time and can't rely on what it saw at the start.
  terminal.expert.blockedBy = "Algo Trading is switched off in MT5";
  const blockers = [expect.stringContaining("Algo Trading")];
  expect(await guard.budget()).toMatchObject({ can_open_now: false, blockers });
});
