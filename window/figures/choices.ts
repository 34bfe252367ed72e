import type { Phrase } from "../../shared/i18n/t.ts";

export const ANALYTIC_PERIODS = [
  { key: "30", label: "30 hari", period: "daily" },
  { key: "90", label: "90 hari", period: "weekly" },
  { key: "ytd", label: "Tahun ini", period: "monthly" },
  { key: "all", label: "Semua", period: "monthly" },
] as const satisfies readonly { key: string; label: Phrase; period: string }[];

export type AnalyticPeriod = (typeof ANALYTIC_PERIODS)[number]["key"];

/** So many days of the broker's calendar, today being one of them; 0 is the whole history. `clock`: the broker's, in ms. */
export function analyticDays(key: AnalyticPeriod, clock: number): number {
  if (key !== "ytd") return key === "all" ? 0 : Number(key);
  const newYear = Date.UTC(new Date(clock).getUTCFullYear(), 0, 1);
  return Math.floor((clock - newYear) / 86_400_000) + 1;
}

/** Which year "this year" is on the broker's clock: around New Year another than its reader's. */
export const analyticYear = (key: AnalyticPeriod, clock: number): number | undefined =>
  key === "ytd" ? new Date(clock).getUTCFullYear() : undefined;

export const BREAKDOWN_GROUPS = [
  { by: "symbol", label: "Simbol" },
  { by: "side", label: "Arah" },
  { by: "session", label: "Sesi" },
  { by: "weekday", label: "Hari{@weekday}" },
  { by: "hour", label: "Jam{@hour}" },
] as const satisfies readonly { by: string; label: Phrase }[];

export type BreakdownBy = (typeof BREAKDOWN_GROUPS)[number]["by"];
