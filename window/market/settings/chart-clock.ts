import { useMemo } from "react";
import { useServerClockOffset } from "../../account/server-clock.ts";
import { type ChartClock, displayTime } from "../../base/chart/scales/time-axis.ts";
import { shownSettings } from "./draft.ts";

/** The clock that every chart goes by. */
export function useChartClock(): ChartClock {
  const timeZone = shownSettings.usePart(({ tz }) => tz);
  const serverOffsetMs = useServerClockOffset();
  return useMemo(() => ({ timeZone, serverOffsetMs }), [timeZone, serverOffsetMs]);
}

/** A broker's time, "2024-06-03T10:45:00Z", on that clock. */
export function onChartClock(time: string, clock: ChartClock): string {
  const seconds = Date.parse(time) / 1000;
  return Number.isNaN(seconds) ? time : displayTime(seconds, clock);
}
