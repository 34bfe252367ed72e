/*
 * Checks with a fake clock when an open terminal asks for the PIN again: before any use, and once
 * two minutes have passed since the last.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fakeStorage } from "../base/state/testing.ts";
import { noteTerminalUse, openTerminal, terminalOpen } from "./open-terminal.ts";

const MINUTE = 60_000;
const { requireAiPin } = vi.hoisted(() => ({ requireAiPin: vi.fn() }));
// A PIN that is set, guards the AI and isn't granted leaves the time since last use to decide.
vi.mock("../pin/state.ts", () => ({
  requireAiPin,
  currentPinState: () => ({ set: true, granted: false, cfg: { ask: { ai: true } } }),
}));

beforeEach(() => {
  fakeStorage();
  vi.useFakeTimers();
  requireAiPin.mockResolvedValue(false);
});
afterEach(() => void vi.useRealTimers());

test("a terminal that was left open asks for the PIN again, but not while its user works in it", async () => {
  terminalOpen.set(true);
  expect(await openTerminal()).toBe(false);
  noteTerminalUse();
  vi.advanceTimersByTime(2 * MINUTE - 1);
  expect(await openTerminal()).toBe(true);
  vi.advanceTimersByTime(1);
  expect(await openTerminal()).toBe(false);
  // The middle call answered true without asking.
  expect(requireAiPin).toHaveBeenCalledTimes(2);
});
