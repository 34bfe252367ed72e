import { renderToStaticMarkup } from "react-dom/server";
import { expect, onTestFinished, test, vi } from "vitest";
import type { ToolQuery } from "../base/data/use-tool.ts";
import { type NewsCalendar, useCountedDown } from "./news.ts";

const reading = { data: { events: [{ minutes_from_now: 3 }] } } as ToolQuery<NewsCalendar>;
const Minutes = () => useCountedDown(reading).data?.events[0].minutes_from_now;

test("a release that was three minutes away is out four minutes later, without a new reading", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  expect(renderToStaticMarkup(<Minutes />)).toBe("3");
  vi.advanceTimersByTime(4 * 60_000);
  expect(renderToStaticMarkup(<Minutes />)).toBe("-1");
});
