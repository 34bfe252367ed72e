import { DEFAULT_TZ } from "../../core/automation/schedule-record.ts";
import { dayAndTime } from "../../shared/day-and-time.ts";
import { wibMoment } from "../../shared/wib.ts";

/** Which day and time it is, for an AI that works alone: the tools tell times in WIB, and "no trades on Friday" is its user's. */
export function nowLine(now: number): string {
  const [here, wib] = [dayAndTime(now), dayAndTime(now, undefined, DEFAULT_TZ)];
  const [weekday] = wib.split(/[ ,]/);
  const told = `It is ${wibMoment(now)} WIB, a ${weekday}.`;
  return here === wib
    ? told
    : `${told} On the user's own clock it is ${here}: the days and hours in their words go by that one.`;
}
