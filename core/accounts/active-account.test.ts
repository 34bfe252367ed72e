/*
 * Checks which account is active as terminals come and go, and whether it counts as the user's own
 * choice. A helper keeps the list of connected accounts that ActiveAccount reads live, so the
 * tests play out arrivals and losses by changing that list and then look at `current` and
 * `chosen`. Fake timers make the grace after a start exact to the millisecond.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ActiveAccount, START_GRACE_MS } from "./active-account.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function accounts(chosen?: string, known = 2, current = chosen) {
  const online: string[] = [];
  const isConnected = (account: string) => online.includes(account);
  const active = new ActiveAccount(
    { accounts: online, isConnected },
    { current, chosen, known: () => known, changed() {} },
  );
  // The account joins the list before `connected` runs, since ActiveAccount looks there to see who
  // is here. Leaving just shortens the list: no call reports a loss, so by itself it moves
  // nothing.
  const connect = (account: string) => {
    online.push(account);
    active.connected(account);
    return active.current;
  };
  return { active, connect, leave: (account: string) => online.splice(online.indexOf(account), 1) };
}

test("the first account to connect becomes active, and stays so beside others and while it is away", () => {
  const { active, connect, leave } = accounts();
  expect([connect("A"), connect("B")]).toEqual(["A", "A"]);
  leave("A");
  expect(active.current).toBe("A");
  expect(connect("C")).toBe("A");
});

test("one that was here and left gives way to the only one that connects", () => {
  const { connect, leave } = accounts("A");
  connect("A");
  leave("A");
  expect(connect("B")).toBe("B");
});

test("the last run's account has a moment to come back", () => {
  const { active, connect } = accounts("A");
  vi.advanceTimersByTime(5000);
  expect(connect("B")).toBe("A");
  // The grace counts from construction, not from B's arrival: 5000 + 9999 ms is 1 ms short of
  // 15000.
  vi.advanceTimersByTime(START_GRACE_MS - 5001);
  expect(active.current).toBe("A");
  vi.advanceTimersByTime(1);
  expect(active.current).toBe("B");
});

test("when it does come back, or the choice is not clear, nothing changes", () => {
  // With A, the awaited account is here when the timer ends; with C, two others are, so there is
  // no single candidate.
  for (const third of ["A", "C"]) {
    const { active, connect } = accounts("A");
    connect("B");
    connect(third);
    vi.advanceTimersByTime(START_GRACE_MS);
    expect(active.current).toBe("A");
  }
});

test("once it has come back, losing it again gives its place to nobody who was there before", () => {
  const { active, connect, leave } = accounts("A");
  connect("B");
  connect("A");
  // When the timer ends, B is alone here, but A has been seen since the start and is no longer
  // awaited.
  leave("A");
  vi.advanceTimersByTime(START_GRACE_MS);
  expect(active.current).toBe("A");
});

test("the user's choice is active again as soon as it is back, unless they have pressed something since", () => {
  for (const [used, now] of [
    [false, "A"],
    [true, "B"],
  ] as const) {
    const { active, connect, leave } = accounts("A");
    connect("A");
    active.used();
    // A press at the very moment of leaving counts as one after it. Without this tick, the press
    // above would block the way back in both cases.
    vi.advanceTimersByTime(1);
    leave("A");
    expect(connect("B")).toBe("B");
    if (used) active.used();
    expect([connect("A"), active.chosen]).toEqual([now, "A"]);
  }
});

test("what is at work on the screen keeps its account to its end", async () => {
  const { active, connect, leave } = accounts("A");
  connect("A");
  leave("A");
  connect("B");
  await active.staysFor(async () => expect(connect("A")).toBe("B"));
  expect([active.current, active.chosen]).toEqual(["A", "A"]);
});

test("one that took the place by itself is not the user's choice, until they choose it; nor is the way back", () => {
  const { active, connect, leave } = accounts("A");
  connect("A");
  leave("A");
  connect("B");
  active.used();
  expect([active.current, active.chosen]).toEqual(["B", "A"]);
  leave("B");
  // The press on B rules out a way back, so A takes the place as the only one here. As A was the
  // choice, the two swap: current B, chosen A becomes current A, chosen B.
  connect("A");
  expect([active.current, active.chosen]).toEqual(["A", "B"]);
  leave("A");
  connect("B");
  expect([active.current, active.chosen]).toEqual(["B", "A"]);
  active.choose("B");
  expect([active.current, active.chosen]).toEqual(["B", "B"]);
});

test("the only account that was ever here needs no choice; of several, the first to come after a removal does", () => {
  const first = accounts(undefined, 1);
  first.connect("A");
  expect(first.active.chosen).toBe("A");
  const { active, connect } = accounts("A");
  active.forget("A");
  expect([active.current, active.chosen]).toEqual([undefined, undefined]);
  connect("B");
  expect([active.current, active.chosen]).toEqual(["B", undefined]);
});

test("after a new start the same one is active, and still not the user's choice", () => {
  const { active, connect } = accounts("A", 2, "B");
  // After a start neither a press nor a leaving is known; both times are minus infinity, which
  // counts as pressed since. So A waits out the grace for B, then swaps with it.
  connect("A");
  expect([active.current, active.chosen]).toEqual(["B", "A"]);
  vi.advanceTimersByTime(START_GRACE_MS);
  expect([active.current, active.chosen]).toEqual(["A", "B"]);
});
