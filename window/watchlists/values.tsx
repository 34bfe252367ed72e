/*
 * Renders a watched row's price, change, RSI and rating as table cells. The quote decides first:
 * without a bid one wide cell replaces all four. The scan then fills the last two, or leaves a
 * placeholder there.
 */
import { t } from "../../shared/i18n/t.ts";
import { LeanWord } from "../analysis/lean-parts.tsx";
import { formatNumber } from "../base/format.ts";
import type { WatchRow } from "./order.ts";
import { errorOf, figuresOf } from "./scan.ts";

/** Less than this would be written as 0.00. */
const FLAT_PCT = 0.005;

function Change({ pct }: { pct: number | undefined }) {
  if (pct === undefined) return "–";
  // The sign is dropped because the arrow shows it: -1.234 becomes ▼ 1.23%.
  const size = `${formatNumber(Math.abs(pct), 2)}%`;
  if (Math.abs(pct) < FLAT_PCT) return <span data-tone="flat">{size}</span>;
  return (
    <span data-tone={pct > 0 ? "up" : "down"}>
      <small>{pct > 0 ? "▲" : "▼"}</small> {size}
    </span>
  );
}

/** The four cells of figures. `scanOver`: the scan has ended, so a value that is still missing won't come. */
export function Values({ row: { quote, scan }, scanOver }: { row: WatchRow; scanOver: boolean }) {
  // A bid of 0 still counts as a price; only a missing one ends here.
  if (quote?.bid === undefined) {
    return (
      <td colSpan={4} className="num muted" title={quote?.error}>
        {quote?.error ? t("Belum terbaca") : "…"}
      </td>
    );
  }
  const figures = figuresOf(scan);
  // Dots mean the figures may still come, a dash that this row's scan came without them or
  // scanning is over.
  const none = scan || scanOver ? "–" : "…";
  return (
    <>
      <td className="num" title={quote.error}>
        {formatNumber(quote.bid, quote.digits)}
      </td>
      <td className="num">
        <Change pct={quote.chg} />
      </td>
      <td className="num" title={errorOf(scan)}>
        {figures ? formatNumber(figures.rsi, 1) : none}
      </td>
      <td className="num" title={errorOf(scan)}>
        {figures ? <LeanWord lean={figures.rating_level} /> : none}
      </td>
    </>
  );
}
