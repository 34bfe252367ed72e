import { t } from "../../../shared/i18n/t.ts";
import { formatNumber, formatSigned, lotText } from "../../base/format.ts";

type Side = "BUY" | "SELL";

/** What is read of a deal of the trade history. */
interface Deal {
  ticket: number;
  time: string | null;
  type: string;
  price: number;
  volume: number;
  /** What a close brought after all costs. */
  net?: number;
}

export interface ExecMark {
  ticket: number;
  /** Unix seconds of the broker's clock. */
  t: number;
  price: number;
  side: Side;
  /** It closed or reduced a position. */
  closing: boolean;
  volume: number;
  /** The result after all costs; null for an opening deal. */
  net: number | null;
}

/** The executions of one side within one candle. */
export interface ExecGroup {
  index: number;
  side: Side;
  execs: ExecMark[];
}

const TIP_LINES = 4;

/** Oldest first. A ticket that stands in both lists counts as opening. */
export function tradeExecMarks(closingDeals: readonly Deal[], openingDeals: readonly Deal[] = []): ExecMark[] {
  const marks = new Map<number, ExecMark>();
  const take = (deal: Deal, closing: boolean) => {
    const { ticket, type: side, price, volume } = deal;
    const seconds = Date.parse(deal.time ?? "") / 1000;
    if ((side !== "BUY" && side !== "SELL") || Number.isNaN(seconds) || !(price > 0) || marks.has(ticket)) return;
    marks.set(ticket, { ticket, t: seconds, price, side, closing, volume, net: closing ? (deal.net ?? null) : null });
  };
  for (const deal of openingDeals) take(deal, false);
  for (const deal of closingDeals) take(deal, true);
  return [...marks.values()].sort((a, b) => a.t - b.t || a.ticket - b.ticket);
}

/** In the order of the bars. `barOf` gives the last candle at or before a time, and less than 0 before the first. */
export function groupExecsByCandle(execs: readonly ExecMark[], barOf: (seconds: number) => number): ExecGroup[] {
  const groups = new Map<string, ExecGroup>();
  for (const exec of execs) {
    const index = barOf(exec.t);
    if (index < 0) continue;
    const key = `${index} ${exec.side}`;
    const group = groups.get(key) ?? { index, side: exec.side, execs: [] };
    group.execs.push(exec);
    groups.set(key, group);
  }
  return [...groups.values()];
}

export function execMarkTip({ execs }: ExecGroup, digits: number): string {
  const lines = execs.slice(0, TIP_LINES).map(({ side, volume, price, closing, net }) => {
    const deal = t("{side} {lot} lot di {price}", {
      side: side === "BUY" ? "Buy" : "Sell",
      lot: lotText(volume),
      price: formatNumber(price, digits),
    });
    if (!closing) return deal + t(", membuka posisi");
    return deal + t(", menutup posisi") + (net === null ? "" : ` (${net === 0 ? "+" : ""}${formatSigned(net)})`);
  });
  if (execs.length > TIP_LINES) lines.push(t("dan {n} lainnya", { n: execs.length - TIP_LINES }));
  return lines.join("\n");
}
