import { locale, t } from "../../shared/i18n/t.ts";
import { formatNumber } from "../base/format.ts";

/** With as many decimals as the figures come with: rounding them again would turn 1.146 into 1.2. */
export const percentText = (value: number | null | undefined, decimals = 2): string =>
  Number.isFinite(value) ? `${formatNumber(value, decimals)}%` : "–";

export const winRateText = (wins: number, trades: number): string => percentText((100 * wins) / trades, 1);

/** In millions with the digits that tell apart amounts `step` apart: an account in rupiah has hundreds of them. */
export function compactAmount(value: number, step = 100_000): string {
  const size = Math.abs(value);
  if (size >= 1_000_000) {
    return t("{n} jt", { n: formatNumber(value / 1_000_000, Math.max(0, 6 - Math.floor(Math.log10(step)))) });
  }
  if (size >= 10_000) return t("{n} rb", { n: formatNumber(value / 1000, 0) });
  // Rounded to a whole unit, it would read as another zero line.
  return formatNumber(value, size > 0 && size < 1 ? 1 : 0);
}

/** With as few digits as still tell apart two lines that lie `step` apart. */
export const axisMoneyLabel = (value: number, step: number): string =>
  step >= 1000 ? compactAmount(value, step) : formatNumber(value, Math.max(0, -Math.floor(Math.log10(step))));

const MONTH = new Intl.DateTimeFormat(locale(), { month: "short", year: "numeric", timeZone: "UTC" });
const DAY = new Intl.DateTimeFormat(locale(), { day: "numeric", month: "short", year: "numeric", timeZone: "UTC" });

/** A month ("2026-03") or a day ("2026-03-09") of the broker's calendar. */
export const periodText = (period: string): string => (period.length > 7 ? DAY : MONTH).format(new Date(period));
