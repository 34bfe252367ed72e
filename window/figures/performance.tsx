/*
 * Shows one performance answer in three parts: key figures, profit per period, and notes. Each
 * part takes the same answer and picks what it needs, so they agree on currency and period as long
 * as the caller passes one answer to all. The key figures also take what the account holds now,
 * which comes from another source. Only the choice to unfold the table is kept as state here.
 */
import { useState } from "react";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { Amount } from "../account/figures.tsx";
import type { ToolAnswer } from "../base/data/tools.ts";
import { remarkTexts } from "../base/errors.ts";
import { formatAmount, formatNumber, formatWithUnit } from "../base/format.ts";
import { EmptyLine } from "../base/widgets/empty-state.tsx";
import { Section } from "../base/widgets/section.tsx";
import type { AccountLine } from "./account-totals.ts";
import { KeyFigure } from "./key-figure.tsx";
import { isAboutMissing } from "./missing-history.tsx";
import { ProfitBars } from "./profit-bars.tsx";
import { TableLink } from "./table-link.tsx";
import { percentText, periodText, winRateText } from "./texts.ts";

type Performance = ToolAnswer<"get_performance">;

interface KeyFiguresProps {
  of: Performance;
  /** What the account holds now. */
  now: AccountLine["figures"];
}

/**
 * Net profit comes from the performance answer and floating profit from the account's present
 * state, so the floating part is named in a note and not added in. The note appears only while
 * positions are open.
 */
export function KeyFigures({ of: { overall, currency }, now }: KeyFiguresProps) {
  const { wins, losses, average_win: win, average_loss: loss } = overall;
  // Both averages are formatted up front, but the note that uses them is left out when average_win
  // is null.
  const averages = { win: formatAmount(win), loss: formatAmount(loss) };
  return (
    <section aria-label={t("Angka utama")}>
      <dl className="key-figures">
        <KeyFigure
          label={t("Profit bersih")}
          note={
            now &&
            now.open_positions > 0 && (
              <>
                {t("belum termasuk floating")} <Amount value={now.floating_profit} currency={currency} />
              </>
            )
          }
        >
          <Amount value={overall.net_profit} currency={currency} />
        </KeyFigure>
        <KeyFigure label="Return" note="time-weighted">
          {percentText(overall.time_weighted_return_pct)}
        </KeyFigure>
        <KeyFigure label="Win rate" note={t("{wins} menang, {losses} kalah", { wins, losses })}>
          {winRateText(wins, overall.closed_trades)}
        </KeyFigure>
        <KeyFigure label="Profit factor">{formatNumber(overall.profit_factor)}</KeyFigure>
        {/* Counts closed trades only; the drawdown of the equity chart below also counts open positions. */}
        <KeyFigure
          label={t("Drawdown maks.")}
          note={t("{amount}, hanya trade tertutup", { amount: formatWithUnit(overall.max_drawdown, currency) })}
        >
          {percentText(overall.max_drawdown_pct)}
        </KeyFigure>
        <KeyFigure
          label={t("Trade tertutup")}
          note={win === null ? undefined : t("rata-rata +{win} / {loss}", averages)}
        >
          {formatNumber(overall.closed_trades, 0)}
        </KeyFigure>
      </dl>
    </section>
  );
}

/**
 * `satisfies` makes the compiler demand an entry for every period the tool can answer with, and
 * `as const` keeps the texts literal so that they still count as known phrases. The words in
 * braces must match the names passed to t below.
 */
const PERIOD_WORDS = {
  daily: { title: "Profit per hari", lead: "Untung di {up} dari {n} hari." },
  weekly: { title: "Profit per minggu", lead: "Untung di {up} dari {n} minggu." },
  monthly: { title: "Profit per bulan", lead: "Untung di {up} dari {n} bulan." },
} as const satisfies Record<Performance["period"], Record<string, Phrase>>;

export function ProfitPerPeriod({ of: { period, rows, currency } }: { of: Performance }) {
  const [tableShown, showTable] = useState(false);
  // The words follow the period of the answer, not one chosen elsewhere, so title and rows can't
  // disagree while a new answer is loading.
  const { title, lead } = PERIOD_WORDS[period];
  // A deposit makes a row too, even if nothing was traded.
  const traded = rows.filter(({ profit, closed_trades }) => profit !== 0 || closed_trades > 0);
  // Rows may exist and still hold no trading, for instance a lone deposit, so the filtered list
  // decides whether there is anything to draw.
  if (traded.length === 0) {
    return (
      <Section title={t(title)}>
        <EmptyLine>{t("Belum ada trade tertutup di periode ini.")}</EmptyLine>
      </Section>
    );
  }
  // The lead counts gains against traded rows only: profits of 50 and -20 plus a row with just a
  // deposit give 1 of 2. The chart and the table still take all rows, so the deposit's row stays
  // visible there. The table runs in reverse through toReversed, which copies; reversing in place
  // would change the answer itself and turn the chart round too.
  return (
    <Section
      title={t(title)}
      lead={[
        t(lead, { up: rows.filter(({ profit }) => profit > 0).length, n: traded.length }),
        // The top bar's day is another one.
        ...(period === "daily" ? [t("Hari menurut jam server MT5.")] : []),
      ].join(" ")}
      control={<TableLink shown={tableShown} onChange={showTable} />}
    >
      <ProfitBars
        rows={rows.map((row) => ({ label: periodText(row.period), value: row.profit }))}
        currency={currency}
      />
      {tableShown && (
        <table className="figures-values copyable no-print">
          <thead>
            <tr>
              <th>{t("Periode")}</th>
              <th className="num">Profit</th>
              <th className="num">Return</th>
              <th className="num">Trade</th>
            </tr>
          </thead>
          <tbody>
            {rows.toReversed().map((row) => (
              <tr key={row.period}>
                <th scope="row">{periodText(row.period)}</th>
                <td className="num">
                  <Amount value={row.profit} />
                </td>
                <td className="num">{percentText(row.return_pct)}</td>
                <td className="num">{formatNumber(row.closed_trades, 0)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </Section>
  );
}

export function PerformanceNotes({ of: { warnings, why } }: { of: Performance }) {
  // Reasons about missing history are left out because MissingHistory shows exactly those, and
  // they would otherwise be read twice.
  const notes = remarkTexts(
    warnings,
    why?.filter((reason) => !isAboutMissing(reason)),
  );
  // Without this an answer that has nothing to remark on would leave a bare heading.
  if (notes.length === 0) return null;
  return (
    <Section title={t("Catatan")}>
      {notes.map((note) => (
        <p key={note} className="figures-note">
          {note}
        </p>
      ))}
    </Section>
  );
}
