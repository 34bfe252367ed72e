/*
 * Lists the risk limits that apply to orders. rowsOf turns the tool's answer into pairs of name
 * and value, with the stricter of the program's and the expert's figure for lots and entries, and
 * LimitsPanel renders them between an error and the warnings. These parts don't exclude each
 * other: an error can stand above limits that are still given.
 */
import { Fragment } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { problemLine } from "../../base/errors.ts";
import { clockDigits, formatWithUnit, lotText } from "../../base/format.ts";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { useDayBegins } from "../../candles/day-begins.ts";

type Limits = ToolAnswer<"get_trade_limits">;

/** The smaller of the program's limit and the expert's own, where that has one. */
export function lotCap({ server_limits: own, ea_limits: expert }: Limits): number {
  // The expert's side may be an error without this field, hence the check with in. Its 0 means no
  // limit: 0.5 against 0 gives 0.5, and 0.5 against 0.2 gives 0.2.
  return "max_lot" in expert && expert.max_lot > 0
    ? Math.min(own.max_lot_per_order, expert.max_lot)
    : own.max_lot_per_order;
}

/** The same for entries. */
function entriesCap({ server_limits: own, ea_limits: expert }: Limits): number {
  return "max_entries" in expert && expert.max_entries > 0
    ? Math.min(own.max_assistant_entries, expert.max_entries)
    : own.max_assistant_entries;
}

function expertText({ ea_limits: expert }: Limits): string {
  // Limits that couldn't be read say nothing of whether the expert trades.
  if ("error" in expert) return problemLine(expert);
  return expert.can_trade_now
    ? t("Diizinkan")
    : t("Diblokir: {reason}", { reason: problemLine({ error: expert.blocked_by, why: expert.why }) });
}

function rowsOf(limits: Limits, dayLeft: number | null | undefined): [string, string][] {
  const own = limits.server_limits;
  // An amount of 0 or null reads as unlimited. What is left of the day is treated otherwise: there
  // 0 is a real figure and gets its row, so it doesn't go through this helper.
  const usd = (amount: number | null) => (amount ? formatWithUnit(amount, "USD") : t("Tidak dibatasi"));
  // The limit's day is the broker's, so what is left can't be read from today's result above the screen.
  const left: [string, string][] =
    typeof dayLeft === "number" ? [[t("Sisa rugi harian"), formatWithUnit(dayLeft, "USD")]] : [];
  // A null drops the row further down, while a 0 is kept and shown. Hours are split at the hyphen
  // so that each end can be written as a clock; without hours the chain gives undefined, which
  // becomes null.
  const others: [string, string | number | null][] = [
    [t("Spread maks. (point)"), own.max_spread_points],
    [t("Jam order baru (WIB)"), own.trading_hours_wib?.split("-").map(clockDigits).join("–") ?? null],
    [t("Jeda sekitar berita besar (menit)"), own.news_block_minutes],
    [t("Order baru per jam maks."), own.max_orders_per_hour],
  ];
  // The names also serve as React keys in the panel, so no two rows may share one.
  return [
    [t("Lot per order"), lotText(lotCap(limits))],
    [t("Entry asisten"), t("{n} dari {total}", { n: limits.assistant_entries_now, total: entriesCap(limits) })],
    [t("Rugi harian maks."), usd(own.max_daily_loss_usd)],
    ...left,
    [t("Risiko per order maks."), usd(own.max_risk_per_trade_usd)],
    ...others.flatMap(([name, limit]): [string, string][] => (limit === null ? [] : [[name, String(limit)]])),
    [t("Simbol diizinkan"), own.allowed_symbols.join(", ")],
    [t("Trading di EA"), expertText(limits)],
  ];
}

interface LimitsPanelProps {
  /**
   * Without limits the list is left out, but heading, error and warnings still show.
   */
  limits: Limits | undefined;
  /** Of the limit on the day's loss, in USD. */
  dayLeft: number | null | undefined;
  /** What the limits don't hold back now. */
  warnings: readonly string[];
  error: string | undefined;
}

/**
 * Each warning is its own React key, so the list should hold no duplicates.
 */
export function LimitsPanel({ limits, dayLeft, warnings, error }: LimitsPanelProps) {
  // Called on each render because it is a hook, although its text is shown just when a figure for
  // the day is there.
  const dayBegins = useDayBegins();
  return (
    <section className="order-panel" aria-label={t("Batas risiko")}>
      <h2>{t("Batas risiko")}</h2>
      {error && <ErrorText>{error}</ErrorText>}
      {limits && (
        <dl>
          {rowsOf(limits, dayLeft).map(([name, value]) => (
            <Fragment key={name}>
              <dt>{name}</dt>
              <dd>{value}</dd>
            </Fragment>
          ))}
        </dl>
      )}
      {typeof dayLeft === "number" && (
        <p className="muted">
          {t(
            "Sisa rugi harian: dari posisi lewat aplikasi ini saja, dengan seluruh floating-nya, juga yang dibawa dari kemarin.",
          )}{" "}
          {dayBegins}
        </p>
      )}
      {warnings.map((warning) => (
        <p key={warning} className="warn">
          {warning}
        </p>
      ))}
    </section>
  );
}
