import { z } from "zod";
import { keyOf, listOf } from "../base/state/schemas.ts";
import { stored } from "../base/state/stored.ts";

/** Thirty hours back hold all of today, in any zone. The last days are asked with those ahead, for the next release. */
export const CALENDAR_PERIODS = {
  "24h": { label: "Hari ini + 24 jam", hours_back: 30, hours_ahead: 24 },
  "3d": { label: "3 hari", hours_back: 30, hours_ahead: 72 },
  "7d": { label: "7 hari", hours_back: 30, hours_ahead: 168 },
  past7: { label: "7 hari terakhir", hours_back: 168, hours_ahead: 168 },
} as const;
export const PERIOD_KEYS = keyOf(CALENDAR_PERIODS).options;

export const CALENDAR_CURRENCIES = ["USD", "EUR", "GBP", "JPY", "AUD", "CAD", "CHF", "NZD", "CNY"];

export const IMPACT_RANK = { none: 0, low: 1, moderate: 2, high: 3 };

const impact = z.enum(["high", "moderate", "low"]);
/** The least importance that is listed. */
export type Impact = z.infer<typeof impact>;

export const calendarPeriod = stored("zuv.cal.period", keyOf(CALENDAR_PERIODS), "3d", { form: "json" });
export const calendarImpact = stored("zuv.cal.impact", impact, "moderate", { form: "json" });
/** An empty list stands for all. */
export const calendarCurrencies = stored("zuv.cal.cur", listOf(z.enum(CALENDAR_CURRENCIES), ["USD"]));
