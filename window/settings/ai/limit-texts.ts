/*
 * Puts the server's trade limits into sentences: `limitsText` names those in force,
 * `unsetLimitsText` the money limits that are missing. Both take a money limit of 0 as not set.
 */
import { t } from "../../../shared/i18n/t.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { figureText, lotText } from "../../base/format.ts";

type Limits = Pick<
  ToolAnswer<"get_trade_limits">["server_limits"],
  "max_lot_per_order" | "max_assistant_entries" | "max_risk_per_trade_usd" | "max_daily_loss_usd"
>;

const usd = (amount: number) => `${figureText(amount)} USD`;

export function limitsText(limits: Limits): string {
  // Each money clause brings its own comma, so it can drop out: with risk 0 and loss 50 the daily
  // loss follows directly on the entries, and the full stop still ends the sentence.
  const { max_risk_per_trade_usd: risk, max_daily_loss_usd: loss } = limits;
  return [
    t("Batas yang menahan AI: lot maksimal {lot} per order, paling banyak {n} entry", {
      lot: lotText(limits.max_lot_per_order),
      n: limits.max_assistant_entries,
    }),
    risk ? t(", risiko per order {v}", { v: usd(risk) }) : "",
    loss ? t(", rugi harian {v}", { v: usd(loss) }) : "",
    ".",
  ].join("");
}

/** Nothing when money is bounded both by the day and by the order. */
export function unsetLimitsText(limits: Limits): string | undefined {
  const unset = [
    !limits.max_daily_loss_usd && t("rugi harian maksimal"),
    !limits.max_risk_per_trade_usd && t("risiko per order maksimal"),
  ].filter(Boolean);
  // One missing limit is only named; with both missing, the text adds what still holds the AI.
  if (unset.length === 0) return undefined;
  if (unset.length === 1) return t("Belum diatur: {what}.", { what: unset.join("") });
  return t("Belum diatur: {what}. Tanpa batas itu, AI hanya ditahan oleh lot dan jumlah entry.", {
    what: unset.join(", "),
  });
}
