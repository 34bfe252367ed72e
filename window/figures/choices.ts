import type { Phrase } from "../../shared/i18n/t.ts";

export const ANALYTIC_PERIODS = [
  { key: "30", label: "30 hari", period: "daily" },
  { key: "90", label: "90 hari", period: "weekly" },
  { key: "ytd", label: "Tahun ini", period: "monthly" },
  { key: "all", label: "Semua", period: "monthly" },
] as const satisfies readonly { key: string; label: Phrase; period: string }[];

export type AnalyticPeriod = (typeof ANALYTIC_PERIODS)[number]["key"];

/** How far back the tools are to look; 0 is the whole history. */
export function analyticDays(key: AnalyticPeriod, now = new Date()): number {
  if (key !== "ytd") return key === "all" ? 0 : Number(key);
  const sinceNewYear = now.getTime() - new Date(now.getFullYear(), 0, 1).getTime();
  return Math.max(1, Math.ceil(sinceNewYear / 86_400_000));
}

export const BREAKDOWN_GROUPS = [
  { by: "symbol", label: "Simbol" },
  { by: "side", label: "Arah" },
  { by: "session", label: "Sesi" },
  { by: "weekday", label: "Hari{@weekday}" },
  { by: "hour", label: "Jam{@hour}" },
] as const satisfies readonly { by: string; label: Phrase }[];

export type BreakdownBy = (typeof BREAKDOWN_GROUPS)[number]["by"];
