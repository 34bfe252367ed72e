/*
 * Draws the tail of a candle list as a plain table, with one row for each candle and a column for
 * each price in `PRICES`, which feeds both the header and the cells so that their order can't
 * differ.
 */
import type { Candle } from "../../core/studies/records.ts";
import { t } from "../../shared/i18n/t.ts";
import { formatNumber, formatTime } from "../base/format.ts";
import "./recent-candles-table.css";

const ROWS = 15;
const PRICES = [
  ["open", "Buka"],
  ["high", "Tertinggi"],
  ["low", "Terendah"],
  ["close", "Tutup"],
] as const;

/** The last candles in figures, newest first. */
export function RecentCandlesTable({ candles, digits }: { candles: readonly Candle[]; digits: number }) {
  // `slice` copies before `reverse` turns the copy around, so the caller's list keeps its order.
  // Of 20 candles, indexes 19 down to 5 are shown; a shorter list is shown whole.
  return (
    <table className="recent-candles">
      <thead>
        <tr>
          <th>{t("Waktu server")}</th>
          {PRICES.map(([field, name]) => (
            <th key={field} className="num">
              {t(name)}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {candles
          .slice(-ROWS)
          .reverse()
          .map((candle, row) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: bars of ticks may share their second
            <tr key={row}>
              <td className="muted">{formatTime(candle.time)}</td>
              {PRICES.map(([field]) => (
                <td key={field} className="num">
                  {formatNumber(candle[field], digits)}
                </td>
              ))}
            </tr>
          ))}
      </tbody>
    </table>
  );
}
