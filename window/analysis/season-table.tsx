/*
 * Renders a season's result as a table with a row for each year, a column for each month and the
 * year's total at the end. SeasonCell draws the months of the years and of the average row alike,
 * tinting each by the size of its move. The footer compares full years, so it appears only when
 * there are at least two.
 */
import type { SeasonalityResult } from "../../core/analysis/seasonality.ts";
import { t } from "../../shared/i18n/t.ts";
import { monthShort } from "../base/format.ts";
import { toneOf } from "./lean.ts";
import { signedPercentText } from "./season-layout.ts";

/**
 * Zero-based, as the month arrays and the `month` prop are indexed.
 */
const MONTHS = Array.from({ length: 12 }, (_, month) => month);
/** A move of this many percent is tinted fully. */
const FULL_TINT_PCT = 10;
const FULL_TINT = 42;

function SeasonCell({ v, current }: { v: number | null; current?: boolean }) {
  if (v === null) return <td className="muted">–</td>;
  // Rounded before the tone is chosen, so that colour and printed figure agree: 0.04 becomes 0 for
  // both.
  const pct = Math.round(v * 10) / 10;
  const tone = toneOf(pct);
  // A move of 5 percent gets a tint of 21, and one of 10 or more stays at 42, so that a single
  // extreme month can't exceed the full tint.
  const tint = FULL_TINT * Math.min(1, Math.abs(pct) / FULL_TINT_PCT);
  return (
    <td
      className={tone === "flat" ? "muted" : undefined}
      aria-current={current ? "date" : undefined}
      style={tone === "flat" ? undefined : { background: `color-mix(in srgb, var(--${tone}) ${tint}%, transparent)` }}
    >
      {signedPercentText(pct)}
    </td>
  );
}

/**
 * `month` marks the present month only in the row of a year that isn't full; the same month in
 * finished years stays unmarked.
 */
export function SeasonTable({ season, range, month }: { season: SeasonalityResult; range: string; month: number }) {
  const { years, average, rose, fullYears } = season;
  return (
    <table className="season-table">
      <caption>{t("Persen per bulan")}</caption>
      <thead>
        <tr>
          <th aria-label={t("Tahun")} />
          {MONTHS.map((at) => (
            <th key={at}>{monthShort(at)}</th>
          ))}
          <th>{t("Setahun")}</th>
        </tr>
      </thead>
      <tbody>
        {years.map(({ year, full, months, total }) => (
          <tr key={year}>
            <th scope="row">
              {year} {!full && <small>{t("berjalan")}</small>}
            </th>
            {MONTHS.map((at) => (
              <SeasonCell key={at} v={months[at]} current={!full && at === month} />
            ))}
            <td data-tone={toneOf(total)}>
              <b>{signedPercentText(total)}</b>
            </td>
          </tr>
        ))}
      </tbody>
      {fullYears > 1 && (
        <tfoot>
          <tr>
            <th scope="row">
              {t("Rata-rata")} <small>{range}</small>
            </th>
            {MONTHS.map((at) => (
              <SeasonCell key={at} v={average[at]} />
            ))}
            <td />
          </tr>
          <tr>
            <th scope="row">{t("Bulan naik")}</th>
            {MONTHS.map((at) => (
              <td key={at} className="muted">
                {t("{n} dari {total}", { n: rose[at], total: fullYears })}
              </td>
            ))}
            <td />
          </tr>
        </tfoot>
      )}
    </table>
  );
}
