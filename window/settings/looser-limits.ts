import { t } from "../../shared/i18n/t.ts";
import type { RiskLimits, RiskOverride } from "../../shared/risk.ts";
import { numberText } from "../base/numbers.ts";
import { limitNames } from "./risk-form.ts";

const DAY_MIN = 24 * 60;

/** From when, and for how long, new orders are allowed each day. Two equal hours close nothing. */
function allowedTime(hours: string | null) {
  const [from, to] = (hours ?? "00:00-00:00").split("-").map((time) => {
    const [hour, minute] = time.split(":").map(Number);
    return hour * 60 + minute;
  });
  return { from, length: (to - from + DAY_MIN) % DAY_MIN || DAY_MIN };
}

function opensHours(before: string | null, after: string | null): boolean {
  const [old, now] = [allowedTime(before), allowedTime(after)];
  const later = (now.from - old.from + DAY_MIN) % DAY_MIN;
  return old.length < DAY_MIN && later + now.length > old.length;
}

const more = (before: number | null, after: number | null) =>
  (after ?? Number.POSITIVE_INFINITY) > (before ?? Number.POSITIVE_INFINITY);

/** Whether a change of the limit lets orders through that it refused before. */
const LOOSENS: { [Limit in keyof RiskLimits]?: (before: RiskLimits[Limit], after: RiskLimits[Limit]) => boolean } = {
  max_lot_per_order: more,
  max_assistant_entries: more,
  max_daily_loss_usd: more,
  max_risk_per_trade_usd: more,
  max_spread_points: more,
  max_deviation_points: more,
  max_orders_per_hour: more,
  news_block_minutes: (before, after) => more(after ?? 0, before ?? 0),
  trading_hours_wib: opensHours,
  allowed_symbols: (before, after) => after.some((symbol) => !before.includes(symbol)),
  manage_foreign_positions: (before, after) => after && !before,
};

/** The limits that new default ones loosen for an account with these limits of its own. */
export function loosenedFor(own: RiskOverride, before: RiskLimits, after: RiskLimits): (keyof RiskLimits)[] {
  const loosens = <Limit extends keyof RiskLimits>(limit: Limit) =>
    !Object.hasOwn(own, limit) && LOOSENS[limit]?.(before[limit], after[limit]);
  return (Object.keys(LOOSENS) as (keyof RiskLimits)[]).filter(loosens);
}

export const loosensFor = (...change: Parameters<typeof loosenedFor>): boolean => loosenedFor(...change).length > 0;

const limitText = (value: unknown) =>
  typeof value === "number" ? numberText(value) : String(value ?? t("Tanpa batas"));

/** Names these limits, each with what it was and what it becomes. */
export function loosenedText(own: RiskOverride, before: RiskLimits, after: RiskLimits): string {
  const change = (limit: keyof RiskLimits) => {
    const name = limitNames((one) => one === limit);
    if (limit === "manage_foreign_positions") return name;
    if (limit !== "allowed_symbols") return `${name} ${limitText(before[limit])} → ${limitText(after[limit])}`;
    const added = after.allowed_symbols.filter((symbol) => !before.allowed_symbols.includes(symbol));
    return [name, ...added].join(" + ");
  };
  return loosenedFor(own, before, after).map(change).join(", ");
}
