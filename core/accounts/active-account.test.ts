import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ActiveAccount, START_GRACE_MS } from "./active-account.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function accounts(lastActive?: string) {
  const online: string[] = [];
  const active = new ActiveAccount(
    lastActive,
    { accounts: online, isConnected: (account) => online.includes(account) },
    () => {},
  );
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
  vi.advanceTimersByTime(START_GRACE_MS - 5001);
  expect(active.current).toBe("A");
  vi.advanceTimersByTime(1);
  expect(active.current).toBe("B");
});

test("when it does come back, or the choice is not clear, nothing changes", () => {
  for (const third of ["A", "C"]) {
    const { active, connect } = accounts("A");
    connect("B");
    connect(third);
    vi.advanceTimersByTime(START_GRACE_MS);
    expect(active.current).toBe("A");
  }
});
