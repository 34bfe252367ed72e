import { locale, t } from "./i18n/t.ts";
import { number } from "./refusals/wording.ts";

/** What an order brings with it beside its levels, for whoever is asked about it in one line. */

/** Its prices aren't known before the fill, from which the rule counts. */
export function breakEvenText(side: "BUY" | "SELL", trigger: number, offset: number): string {
  const to = offset > 0 ? `entry ${side === "BUY" ? "+" : "−"} ${number(offset)}` : "entry";
  return t("SL pindah ke {to} begitu harga bergerak {distance} ke arah untung, selama MT5 terbuka", {
    to,
    distance: number(trigger),
  });
}

const UNITS = [
  ["day", 1440],
  ["hour", 60],
  ["minute", 1],
] as const;

/** How long an order waits for its condition. */
export function waitText(minutes: number): string {
  let left = minutes;
  const parts = UNITS.flatMap(([unit, size]) => {
    const count = Math.floor(left / size);
    left -= count * size;
    return count > 0 ? count.toLocaleString(locale(), { style: "unit", unit, unitDisplay: "long" }) : [];
  });
  return t("menunggu kondisinya paling lama {time}, selama MT5 terbuka", { time: parts.join(" ") });
}

/** Of a limit or stop order, which is sent without an end. */
export const staysText = (): string => t("di broker menunggu sampai terisi atau dibatalkan");
