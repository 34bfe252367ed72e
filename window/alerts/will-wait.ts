import { conditionMet } from "./evaluate.ts";
import { alertConditions, alertNeedsCandles, opensCaseWhile, type PriceAlert } from "./records.ts";
import { holdsAlreadyText } from "./words.ts";

/** For who has just set, changed or switched on an alert which now waits until its condition has been false. */
export function willWaitText(alert: PriceAlert, bid: number | undefined): string | undefined {
  if (bid === undefined || alert.state !== "active") return undefined;
  if (!opensCaseWhile(alert) || alertNeedsCandles(alert)) return undefined;
  const reading = { prev: null, now: bid };
  const holds = alertConditions(alert).every((condition) => conditionMet(condition, reading, alert.digits));
  return holds ? holdsAlreadyText() : undefined;
}
