/*
 * Plays a paper account on which something is closed, reduced or cancelled from outside while an
 * entry or a grid is being sent, and checks how many orders still leave and what is told. `during`
 * wraps the account's carryOut: it books deals for market orders and closes, and runs the test's
 * own act at a chosen order. The guard meets that change at its check before the next order, or
 * once the last has left. So `during` has to be set up before anything is sent.
 */
import { expect, test, vi } from "vitest";
import { because } from "../../../shared/refusals/refusals.ts";
import type { Deal, TradeRequest } from "../../bridge/records.ts";
import { begin, callerNamed } from "../../call/call.ts";
import { type PaperAccount, paperGuard } from "../paper-account.ts";
import "../../../test/owners-call.ts";

/**
 * The three targets share the 0.3 lots, so each order has 0.1, the volume that a booked deal has
 * by default.
 */
const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.3, sl: 1990, tps: [2010, 2020, 2030] } as const;
const waits = { type: "limit", price: 1999 } as const;

/** Has the account tell of its deals, and runs `act` as the broker has carried out the order with this number. */
function during(paper: PaperAccount, nth: number, act: (ticket: number) => void) {
  const { carryOut } = paper;
  const book = (position_id: number, fields: Partial<Deal>) =>
    paper.deals.push({
      ticket: paper.deals.length + 1,
      position_id,
      type: "BUY",
      volume: 0.1,
      time: 1,
      ...fields,
    } as Deal);
  // Takes the position off the list and books its closing deal together, as a missing position
  // without a deal is a case of its own. By default it counts as closed by hand.
  const close = (ticket: number, fields: Partial<Deal> = { reason: "MOBILE" }) => {
    paper.positions = paper.positions.filter((position) => position.ticket !== ticket);
    book(ticket, { type: "SELL", entry: "OUT", comment: "", ...fields });
  };
  const first = () => Math.min(...[...paper.positions, ...paper.orders].map(({ ticket }) => ticket));
  let orders = 0;
  paper.carryOut = (request: TradeRequest) => {
    // The guard's own closes are booked as a program's, so they aren't taken for a close by hand.
    if (request.action === "close") close(request.ticket, { reason: "EXPERT" });
    if (request.action !== "open") return carryOut.call(paper, request);
    orders += 1;
    // From the second order on, the act runs before this order is carried out, but after the guard
    // has let it go: it is on its way and can't be held back. For the first there is nothing
    // earlier to act on, so the act gets its own ticket afterwards.
    const before = orders === nth && nth > 1 ? first() : undefined;
    if (before) act(before);
    const reply = carryOut.call(paper, request);
    const ticket = Number(reply.order);
    // An order that waits gets no deal, which is how a cancelled one differs from a position that
    // is merely listed late.
    if (request.type === "market") book(ticket, { entry: "IN", comment: "" });
    if (orders === nth && nth === 1) act(ticket);
    return reply;
  };
  return { close };
}

type Close = ReturnType<typeof during>["close"];

/** Closes half of the position. */
function halve(paper: PaperAccount, ticket: number, close: Close, reason: string): void {
  // Read before the close takes it off the list, to be put back with the 0.05 that are left.
  const [position] = paper.positions;
  close(ticket, { reason, volume: 0.05 });
  paper.positions = [{ ...position, volume: 0.05 }];
}

/**
 * What the reason names beside the tickets; undefined for a full close by hand or a cancel.
 */
type By = "stop" | "part" | undefined;

// The number is how many of the three orders leave: 1 where the act ends the entry, 3 where it
// doesn't. A volume of 0.05 instead of 0.1 ends it only with a closing deal by hand, so neither a
// partial fill nor a program's close does.
test.each<[string, object, (paper: PaperAccount, ticket: number, close: Close) => unknown, number, By?]>([
  ["closed by hand", {}, (_, ticket, close) => close(ticket), 1],
  ["stopped out", {}, (_, ticket, close) => close(ticket, { comment: "[sl 1990]" }), 1, "stop"],
  ["closed at its target", {}, (_, ticket, close) => close(ticket, { comment: "[tp 2010]" }), 3],
  ["closed in part by hand", {}, (paper, ticket, close) => halve(paper, ticket, close, "CLIENT"), 1, "part"],
  ["closed in part by a program", {}, (paper, ticket, close) => halve(paper, ticket, close, "EXPERT"), 3],
  ["filled in part", {}, (paper) => Object.assign(paper.positions[0], { volume: 0.05 }), 3],
  ["not listed before the last is sent", {}, (paper) => paper.positions.pop(), 3],
  ["cancelled", waits, (paper) => paper.orders.pop(), 1],
  [
    "filled, and listed a moment later,",
    waits,
    (paper, ticket) => {
      // For a moment it is neither an order nor a position, and no deal tells of it; the guard has
      // to look again before it takes it for cancelled.
      paper.orders = [];
      setTimeout(() => paper.hold({ ticket }), 3);
    },
    3,
  ],
])("an entry whose first order is %s in MT5 while the others are being sent", async (_, way, act, sent, by) => {
  const { guard, paper } = paperGuard();
  const { close } = during(paper, 1, (ticket) => act(paper, ticket, close));
  const { legs, why } = await guard.bracket({ ...entry, ...way });
  expect(legs.filter((leg) => leg.sent)).toHaveLength(sent);
  const ended = because("ended_in_mt5", { tickets: [legs[0].result!.order!], ...(by && { by }) });
  expect(why).toEqual(sent < 3 ? [because("targets_unsent", { n: 3, unsent: 2, why: [ended] })] : undefined);
});

test("a position that was listed and is gone has closed, though no deal tells so yet", async () => {
  const { guard, paper } = paperGuard();
  // The check before the second order has seen the first position listed. So its absence before
  // the third counts as a close, whereas one never seen would be taken for listed late.
  during(paper, 2, () => paper.positions.pop());
  const { legs } = await guard.bracket(entry);
  expect(legs.map(({ sent }) => sent)).toEqual([true, true, false]);
});

test("an AI whose entry was closed by hand in MT5 meanwhile has to ask before its next one", async () => {
  const { guard, paper } = paperGuard();
  const { close } = during(paper, 1, (ticket) => close(ticket));
  // Both go out under the same caller, as the guard notes for whom an entry was ended by hand.
  const send = () => begin(callerNamed("terminal"), () => guard.bracket(entry));
  expect(await send()).toMatchObject({ executed: true });
  await expect(send()).rejects.toThrow("Ask them first");
});

test.each([
  [2, 2],
  [3, 3],
])("what opens after all others were closed in MT5 is closed, too: order %d", async (nth, sent) => {
  const onTrouble = vi.fn();
  const { guard, paper } = paperGuard({}, { onTrouble });
  const { close } = during(paper, nth, () => {
    // Each close puts a new array in place of paper.positions, so the loop still runs through the
    // old one. With the third order, the deals read: 1 and 2 in, 1 and 2 out, 3 in. Nothing is
    // open after the second close, so 3 is late and gets closed.
    for (const { ticket } of paper.positions) close(ticket);
  });
  const { legs, why } = await guard.bracket(entry);
  expect([legs.filter((leg) => leg.sent).length, paper.positions]).toEqual([sent, []]);
  const told = because("closed_after_others", { ticket: legs[nth - 1].result!.order! });
  expect(why).toContainEqual(told);
  expect(onTrouble).toHaveBeenCalledWith({ event: "warning", symbol: "XAUUSD", why: [told] });
});

// A stop ends the grid only if the next order has the same one. With a distance of 5 and a step of
// 2, the first stops at 1995 and the next would at 1993, so all 4 leave.
test.each<[string, object, (paper: PaperAccount, ticket: number, close: Close) => unknown, number]>([
  ["cancelled", { first_price: 1998 }, (paper) => paper.orders.shift(), 1],
  ["closed by hand", {}, (_, ticket, close) => close(ticket), 1],
  ["closed in part by hand", {}, (paper, ticket, close) => halve(paper, ticket, close, "MOBILE"), 1],
  [
    "closed at a stop of its own",
    { sl_mode: "distance", sl: 5 },
    (_, ticket, close) => close(ticket, { comment: "[sl 1995]" }),
    4,
  ],
])("a grid whose first order is %s in MT5 while it is being sent", async (_, levels, act, sent) => {
  const { guard, paper } = paperGuard();
  const { close } = during(paper, 1, (ticket) => act(paper, ticket, close));
  const order = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 4, step: 2, volume: 0.1 } as const;
  const { confirm_token } = await guard.previewGrid({ ...order, ...levels });
  const { result } = await guard.confirm(confirm_token);
  expect(result.comment).toBe(`${sent} of 4 done`);
  // A grid that was sent in full may have no why at all.
  expect(result.why?.some(({ code }) => code === "ended_in_mt5") ?? false).toBe(sent < 4);
});
