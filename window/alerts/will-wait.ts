import { conditionMet } from "./evaluate.ts";
import { alertConditions, alertNeedsCandles, opensCaseWhile, type PriceAlert } from "./records.ts";
import { holdsAlreadyText } from "./words.ts";

/** Whether an alert on the price would ring at this one. */
export function holdsAt(alert: PriceAlert, bid: number): boolean {
  const reading = { prev: null, now: bid };
  return (
    !alertNeedsCandles(alert) &&
    alertConditions(alert).every((condition) => conditionMet(condition, reading, alert.digits))
  );
}

/** For who has just set, changed or switched on an alert which now waits until its condition has been false. */
export function willWaitText(alert: PriceAlert, bid: number | undefined): string | undefined {
  if (bid === undefined || alert.state !== "active") return undefined;
  return opensCaseWhile(alert) && holdsAt(alert, bid) ? holdsAlreadyText() : undefined;
}
