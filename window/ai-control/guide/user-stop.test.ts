import { expect, test, vi } from "vitest";
import { keyboardTaken } from "../../base/widgets/layers.ts";
import { setGuide } from "./state.ts";
import { escapeStops } from "./user-stop.ts";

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
  vi.advanceTimersByTime(1);
  expect(escapeStops()).toBe(true);
});
