/*
 * Pins down, on a fake clock with the layer check mocked, when Escape counts for the AI and when
 * for something the user has open. The mock treats one thing as opened at a chosen time; without a
 * `since` it always counts as taken.
 */
import { expect, test, vi } from "vitest";
import { keyboardTaken } from "../../base/widgets/layers.ts";
import { setGuide } from "./state.ts";
import { escapeStops, offersEscape } from "./user-stop.ts";

vi.mock("../../base/widgets/layers.ts");

test("an Escape that was on its way as a question came closes what was open, and declines nothing", () => {
  vi.useFakeTimers();
  const opened = Date.now();
  vi.mocked(keyboardTaken).mockImplementation((since = 0) => opened >= since);
  vi.advanceTimersByTime(5000);
  const at = Date.now();
  setGuide({ on: true, ask: { text: "Delete", kind: "alert", at, until: at + 45_000 } });
  vi.advanceTimersByTime(999);
  expect(escapeStops()).toBe(false);
  // At 999 ms any open layer still wins; at 1000 ms only one opened since `at` would, and this one
  // is 5000 ms older.
  vi.advanceTimersByTime(1);
  expect(escapeStops()).toBe(true);
});

test("an Escape right after the bar has ceased to name it still stops the AI, and closes only what has opened since", () => {
  vi.useFakeTimers();
  let opened = Date.now();
  vi.mocked(keyboardTaken).mockImplementation((since = 0) => opened >= since);
  setGuide({ on: true, ask: undefined });
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return [offersEscape(), escapeStops()];
  };
  expect([after(2999), after(1), after(999)]).toEqual([
    [true, true],
    [false, true],
    [false, true],
  ]);
  // Opened after the rest began, so it now takes the key even within that first second.
  opened = Date.now();
  expect([after(0), after(1)]).toEqual([
    [false, false],
    [false, false],
  ]);
});
