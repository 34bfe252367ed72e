/*
 * Pins down when a press on a close button asks first instead of closing at once, because what
 * lies under the pointer has just changed. Most cases give a desk or its tracker a list before and
 * after, move a fake clock on and press. The request of a desk never comes back here, so a busy
 * desk means that the close went out without a question. The marks for own closes and held presses
 * are shared by the whole module, so the desks of a test all see them.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { holdPresses } from "../base/state/held-presses.ts";
import type { CloseAsk } from "./close-ask.ts";
import { type ChartNews, CloseDesk } from "./close-desk.ts";
import { noteOwnClose, othersMoved } from "./moved-rows.ts";

const rows = (...tickets: number[]) => tickets.map((ticket) => ({ ticket }));

/**
 * Runs each frame's callback on the spot, so that a change counts as painted the moment it is made
 * and the waits can be measured from there.
 */
function paintAtOnce(): void {
  vi.useFakeTimers();
  vi.stubGlobal("requestAnimationFrame", (paint: () => void) => paint());
  onTestFinished(() => {
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });
}

/** The module as it begins with a page of its own. */
function onPage() {
  paintAtOnce();
  // Has to be in place before the import, so that the fresh module finds this document and the
  // test can send it clicks and scrolls.
  vi.stubGlobal("document", new EventTarget());
  vi.resetModules();
  return import("./moved-rows.ts");
}

// What counts is whether a row that stays gets another place. Going or coming at the end shifts
// nothing, and a row that the user closed isn't the work of others.
test.each([
  ["one above was closed by another", rows(1, 2, 3), rows(2, 3), true],
  ["the last one was closed", rows(1, 2, 3), rows(1, 2), false],
  ["one came at the end", rows(1, 2), rows(1, 2, 3), false],
  ["one came at the top", rows(2, 1), rows(3, 2, 1), true],
  ["the user closed the one above", rows(9, 2, 3), rows(2, 3), false],
])("another has moved rows when %s: %o, %o, %s", (_, before, now, moved) => {
  noteOwnClose(9);
  expect(othersMoved(before, now)).toBe(moved);
});

function deskOf(follows?: ChartNews) {
  // Never settles, so a close that has begun leaves the desk busy for the test to see.
  const call = vi.fn(() => new Promise<never>(() => {}));
  const list = { account: "Real:1", positions: [], follows };
  const host = { ...list, factsOf: vi.fn(), onChanged: vi.fn(), onHold: vi.fn() };
  return new CloseDesk(() => host, {
    call,
    now: Date.now,
    sleep: async () => {},
    underWay() {},
    onKnown: () => () => {},
  });
}

test.each([
  ["just before the hand came", true, 500],
  ["under the hand, as the broker had closed the one above at last", false, 1000],
])("a press on a row that moved %s asks, until the move has been seen", (_, unwatched, seenMs) => {
  vi.useFakeTimers();
  // Holds the frame's callback back until the test calls it, as if the page had not painted yet.
  let paint = () => {};
  vi.stubGlobal("requestAnimationFrame", (painted: () => void) => (paint = painted));
  const list = deskOf();
  const asked = (ticket: number, desk = list) => {
    // Drops the question of the press before, which would otherwise be taken for the answer to
    // this one.
    desk.cancel();
    desk.ask({ kind: "one", ticket }, true);
    return desk.state.get().ask !== undefined;
  };
  noteOwnClose(9);
  list.moved.change(rows(1, 9, 2, 3), rows(1, 2, 3), unwatched);
  // Five seconds without a frame change nothing: the wait begins when the move is painted, not
  // when it happens.
  vi.advanceTimersByTime(5000);
  // Row 1 kept its place and closes at once. Row 2 went from third to second and asks.
  expect([asked(1), asked(2)]).toEqual([false, true]);
  // In another list the same position may have stood still.
  expect(asked(2, deskOf())).toBe(false);
  paint();
  // One millisecond short of the wait it still asks; the next one sets it free.
  vi.advanceTimersByTime(seenMs - 1);
  expect(asked(2)).toBe(true);
  vi.advanceTimersByTime(1);
  expect(asked(2)).toBe(false);
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test("a press on a row whose profit has just gone asks, as its button reads CLOSE by now", () => {
  paintAtOnce();
  vi.advanceTimersByTime(20_000);
  const desk = deskOf();
  // The place in the list serves as the ticket: the profits 5, 5, -1 belong to tickets 0, 1 and 2.
  const list = (...profits: number[]) => profits.map((profit, ticket) => ({ ticket, profit }));
  // Ticket 1 falls from 5 to -5 and is held. Ticket 2 turns from loss to profit, which holds
  // nothing.
  desk.moved.change(list(5, 5, -1), list(5, -5, 1));
  const isHeld = () => [0, 1, 2].map((ticket) => desk.moved.isHeld(ticket));
  expect(isHeld()).toEqual([false, true, false]);
  vi.advanceTimersByTime(1000);
  expect(isHeld()).toEqual([false, false, false]);
});

test.each([
  ["all", "goes on as one around its entry price comes back", false],
  ["close", "asks anew as one comes back", true],
] as const)("a press on %s asks until what has come can be seen there, and %s", (kind, _, again) => {
  paintAtOnce();
  vi.advanceTimersByTime(30_000);
  const desk = deskOf();
  // Offers the tickets, presses on the same ones and tells whether a question came. The desk is
  // cleared afterwards, so that one press doesn't block the next.
  const isAskedWith = (...tickets: number[]) => {
    desk.offered[kind].change(rows(...tickets));
    desk.ask(kind === "all" ? { kind, tickets } : { kind, tickets, locked: 0 }, true);
    const { busy } = desk.state.get();
    desk.putAway();
    desk.cancel();
    return !busy;
  };
  // Its answer isn't needed: this first offer only starts the wait for 1 and 2.
  isAskedWith(1, 2);
  vi.advanceTimersByTime(500);
  // After 500 ms 1 and 2 have been seen, and dropping 2 brings nothing new. 3 has just come, so
  // that press asks.
  expect([isAskedWith(1, 2), isAskedWith(1), isAskedWith(1, 3)]).toEqual([false, false, true]);
  vi.advanceTimersByTime(499);
  expect(isAskedWith(1, 3)).toBe(true);
  vi.advanceTimersByTime(1);
  // 3 has had its 500 ms by now. The second press takes it off the list again, for the return that
  // follows.
  expect([isAskedWith(1, 3), isAskedWith(1)]).toEqual([false, false]);
  // 3 has been away for 300 ms. Closing all accepts it straight away, while the other button
  // treats it as new.
  vi.advanceTimersByTime(300);
  expect(isAskedWith(1, 3)).toBe(again);
});

// A move 200 ms after the press is free at 1000, not at 1200. One at 800 ms has its own second, up
// to 1800.
test.each([
  ["at once, a second after that press", 200, 1000],
  ["later, a second after the row was seen to move", 800, 1800],
])("the next row can be closed again where the press before closed its own %s", async (_, movedAt, freeAt) => {
  const { MovedRows, noteOwnClose: noteClose } = await onPage();
  const begun = performance.now();
  const isHeldAt = (ms: number) => {
    // Takes a time since the start, not a step, and moves the clock by what is still lacking.
    vi.advanceTimersByTime(begun + ms - performance.now());
    // An event is stamped by the real clock, so the fake one's time is put in its place.
    document.dispatchEvent(Object.defineProperty(new Event("click"), "timeStamp", { value: performance.now() }));
    return moved.isHeld(2);
  };
  const moved = new MovedRows();
  // This click is the press that the close noted next belongs to.
  isHeldAt(0);
  noteClose(1);
  vi.advanceTimersByTime(movedAt);
  moved.change(rows(1, 2), rows(2));
  expect([isHeldAt(freeAt - 1), isHeldAt(freeAt)]).toEqual([true, false]);
});

test.each([
  ["has slid down as its list got shorter at its end", 300, true],
  ["was scrolled up to", 400, false],
])("a press on a row that %s may be meant for another (height %i): %o", async (_, scrollHeight, held) => {
  const { MovedRows } = await onPage();
  const row = { getAttribute: () => "2" };
  // Begins scrolled to its end: 300 + 100 is the full height of 400.
  const list = { scrollTop: 300, scrollHeight: 400, clientHeight: 100, querySelectorAll: () => [row] };
  const tell = (type: string, target: object) => {
    const event = Object.defineProperty(new Event(type), "timeStamp", { value: performance.now() });
    // Dispatching would make the document the target, so the event gets one of its own.
    document.dispatchEvent(Object.defineProperty(event, "target", { value: target }));
  };
  tell("scroll", list);
  // At height 300, 200 + 100 is the end again, so the shorter list has pulled its rows down. At
  // height 400 it isn't the end, and somebody must have scrolled.
  Object.assign(list, { scrollTop: 200, scrollHeight });
  // The page tells of a scroll only with its next frame.
  tell("click", { parentElement: list });
  const moved = new MovedRows();
  // Ticket 1 isn't among the rows of that list, so it is free in both cases.
  expect([moved.isHeld(1), moved.isHeld(2)]).toEqual([false, held]);
});

test("a press on a row that has just moved asks instead of closing at once", () => {
  // The page's own clock would hold the presses of the next test, whose clock begins anew.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const desk = deskOf();
  holdPresses("row");
  desk.ask({ kind: "one", ticket: 2 }, true);
  expect(desk.state.get()).toMatchObject({ ask: { kind: "one", ticket: 2 }, busy: false });
});

test.each<CloseAsk>([
  { kind: "one", ticket: 2 },
  { kind: "all", tickets: [2] },
  { kind: "close", tickets: [2], locked: 0 },
])("right after another chart became active, %o is asked in a list that follows the chart, and in no other", (ask) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  vi.advanceTimersByTime(10_000);
  // Says that nothing new was brought, so a question can come only from the held press.
  const isUnmet = vi.fn(() => false);
  const [following, other] = [deskOf({ isUnmet, meet() {} }), deskOf()];
  // Holds for both desks, yet only the one that was given news of the chart heeds it.
  holdPresses("chart");
  const isAsked = [following, other].map((desk) => {
    desk.ask(ask, true);
    const { ask: shown, busy } = desk.state.get();
    return shown !== undefined && !busy;
  });
  expect(isAsked).toEqual([true, false]);
  // What the user is asked about now is known by it, too.
  expect(isUnmet).toHaveBeenCalledOnce();
});

test("a list on a symbol that others have brought asks before its first close, however late, until that has a yes", () => {
  let isUnmet = true;
  // Meeting the symbol is what ends the asking here, so the test can tell whether the desk did so.
  const desk = deskOf({ isUnmet: () => isUnmet, meet: () => (isUnmet = false) });
  const ask = { kind: "all", tickets: [2] } as const;
  // The first question is cancelled and must leave the symbol unmet; the second round would
  // otherwise close without asking.
  for (const yes of [false, true]) {
    desk.ask(ask, true);
    expect(desk.state.get()).toMatchObject({ ask, busy: false });
    // Not awaited, as the request behind it never ends.
    if (yes) void desk.run(ask);
    else desk.cancel();
  }
  expect([isUnmet, desk.state.get().busy]).toEqual([false, true]);
});
