/*
 * Shows with a stub guard and fake timers that the interval of targetEarly gives the target by
 * itself, without a later order calling look.
 */
import { expect, test, vi } from "vitest";
import type { TradeGuard } from "../guard.ts";
import type { Bundle } from "./bundle.ts";
import { targetEarly } from "./early-target.ts";

// A timer may be due a millisecond before its time by this clock.
vi.mock("../../steady-clock.ts", () => ({ steadyNow: () => 0.999 * performance.now() }));
vi.useFakeTimers();

test("the expert gets the target of a grid whose first order hangs after a moment, whichever clock is ahead", async () => {
  const trade = vi.fn(async () => ({}));
  const listGrids = async () => [{ grid_id: 5, positions: [{ ticket: 7 }], orders: [] }];
  const guard = { listGrids, broker: { ready: true, trade }, audit: { rules: { keep() {} } }, opts: {} };
  const target = targetEarly(guard as unknown as TradeGuard, { grid_id: 5, basket: 20 } as Bundle);
  // Hardly any time has passed since targetEarly began, so this look asks for nothing.
  target.look();
  await vi.advanceTimersByTimeAsync(900);
  expect(trade).not.toHaveBeenCalled();
  // The mocked clock has moved by 999 ms, less than the 1000 that look requires; the interval
  // compares no times.
  await vi.advanceTimersByTimeAsync(100);
  expect(trade).toHaveBeenCalledExactlyOnceWith({ action: "basket", id: 5, target: 20, tickets: "7" }, false);
  target.end();
});
