/*
 * Renders a component around `useCountedDown` under a faked clock.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, onTestFinished, test, vi } from "vitest";
import type { ToolQuery } from "../base/data/use-tool.ts";
import { type NewsCalendar, useCountedDown } from "./news.ts";

/**
 * The same object serves all renders: its arrival is remembered per `data`, so a new one would
 * start the count again.
 */
const reading = {
  data: {
    server_time: "2026-03-02T12:00:00Z",
    events: [{ time: "2026-03-02T12:02:40Z", minutes_from_now: 3 }],
  },
} as ToolQuery<NewsCalendar>;
const Minutes = () => useCountedDown(reading).data?.events[0].minutes_from_now;

test("the time to a release is counted on without a new reading, and rounded once", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  expect(renderToStaticMarkup(<Minutes />)).toBe("3");
  // 1 min 20 s are left.
  vi.advanceTimersByTime(80_000);
  expect(renderToStaticMarkup(<Minutes />)).toBe("1");
  // After 240 s in all the clock is at 12:04:00, 80 s past the release: -1.33 rounds to -1.
  vi.advanceTimersByTime(160_000);
  expect(renderToStaticMarkup(<Minutes />)).toBe("-1");
});
