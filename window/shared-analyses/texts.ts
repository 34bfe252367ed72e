/*
 * Puts the values of an analysis into the words that its readers see: labels, results in R, ratios
 * and ages.
 */
import type { SharedAnalysis } from "../../shared/analyses.ts";
import { t } from "../../shared/i18n/t.ts";
import { decimalsOf, formatDate, formatNumber, formatSigned } from "../base/format.ts";
import { ANALYSIS_EXPIRY_DAYS, type AnalysisOutcome } from "./outcome.ts";

export const directionLabel = (direction: SharedAnalysis["direction"]): string =>
  ({ BUY: "Buy", SELL: "Sell", NONE: t("Tanpa arah") })[direction];

export const outcomeLabel = ({ state }: AnalysisOutcome): string =>
  ({
    waiting: t("Menunggu entry"),
    running: t("Berjalan"),
    tp: t("TP tercapai"),
    sl: t("SL kena"),
    missed: t("Lewat: TP lebih dulu"),
    expired: t("Entry tidak tersentuh {n} hari", { n: ANALYSIS_EXPIRY_DAYS }),
  })[state];

/**
 * Rounds before it looks at the sign, so that -0.04 becomes a plain zero instead of a signed one;
 * 1.26 becomes 1.3.
 */
export function formatR(r: number): string {
  const rounded = Math.round(r * 10) / 10;
  return `${rounded === 0 ? formatNumber(0, 1) : formatSigned(rounded, 1)} R`;
}

export const ratioText = (rr: number): string => `1 : ${formatNumber(rr)}`;

export function timeAgo(isoTime: string, now = Date.now()): string {
  const posted = new Date(isoTime);
  // Seconds are rounded first, so 59.6 s already counts as one minute. A posting time slightly
  // ahead of this clock gives negative minutes, which read as just now.
  const minutes = Math.floor(Math.round((now - posted.getTime()) / 1000) / 60);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  // The tests run from the smallest unit up, and each relies on the ones before: 90 minutes fail
  // the first two and read as 1 hour. From 7 days on, the date is shown.
  if (minutes < 1) return t("baru saja");
  if (hours < 1) return t("{n} menit lalu", { n: minutes });
  if (days < 1) return t("{n} jam lalu", { n: hours });
  if (days < 7) return t("{n} hari lalu", { n: days });
  return formatDate(isoTime);
}

/** A post doesn't carry its symbol's digits: its levels tell them. */
export const levelDigits = ({ entry, sl, tp, price }: Pick<SharedAnalysis, "entry" | "sl" | "tp" | "price">): number =>
  Math.min(5, Math.max(...[entry, sl, tp, price].map((level) => decimalsOf(level ?? 0))));
