import { useMemo } from "react";
import { clockOffsetOf } from "../base/clocks.ts";
import type { NewsCalendar } from "../news/news.ts";

/** The broker's clock minus UTC, worked out once, at the moment that an answer arrives. */
export function useServerOffset(answer: NewsCalendar | undefined): number | null {
  const serverTime = answer?.server_time;
  return useMemo(() => clockOffsetOf(serverTime, Date.now()), [serverTime]);
}
