/*
 * Lays out a finished technical rating: the overall verdict, the two families side by side, then a
 * table of oscillators and one of moving averages. Nothing is voted on or counted here; the
 * tallies, leans and votes come ready in the rating. Words and marks for them come from the shared
 * lean parts, so the verdict, groups and rows speak the same language.
 */
import { type Vote, valueDigits } from "../../core/analysis/oscillators.ts";
import type { TechnicalRating, VoteTally } from "../../core/analysis/rating.ts";
import { t } from "../../shared/i18n/t.ts";
import { formatNumber } from "../base/format.ts";
import { LeanMeter, LeanWord, VoteBadge } from "./lean-parts.tsx";

/**
 * One phrase with placeholders instead of joined pieces, so that a translation may order the words
 * its own way. For 3, 5 and 9 it reads "3 jual, 5 netral, 9 beli".
 */
const tallyText = ({ sell, neutral, buy }: VoteTally) =>
  t("{sell} jual, {neutral} netral, {buy} beli", { sell, neutral, buy });

/**
 * The three captions stand for the first, middle and last of the meter's five segments. They are
 * hidden from screen readers because the meter's own label already names the lean.
 */
const Verdict = ({ tally }: { tally: VoteTally }) => (
  <div className="summary-verdict">
    <div>
      <b>
        <LeanWord lean={tally.lean} />
      </b>
      <p>
        {t("Jual")} <b>{tally.sell}</b> {t("Netral")} <b>{tally.neutral}</b> {t("Beli")} <b>{tally.buy}</b>
      </p>
    </div>
    <LeanMeter lean={tally.lean} big />
    <div className="summary-note" aria-hidden="true">
      <span>{t("Jual kuat")}</span>
      <span>{t("Netral")}</span>
      <span>{t("Beli kuat")}</span>
    </div>
  </div>
);

/**
 * The same lean as word and meter, but with the counts as a sentence, where the verdict sets each
 * count in bold.
 */
const Group = ({ name, tally }: { name: string; tally: VoteTally }) => (
  <div>
    <span className="muted">{name}</span>
    <b>
      <LeanWord lean={tally.lean} />
    </b>
    <LeanMeter lean={tally.lean} />
    <span className="summary-note">{tallyText(tally)}</span>
  </div>
);

/**
 * Gives exactly two cells, value and vote, to match the paired columns in the table's head. An
 * average without a value keeps its second cell but leaves it empty: a badge there would show a
 * vote that rests on nothing, and a missing cell would shift the SMA under the wrong heading.
 */
const Average = ({ value, vote, digits }: { value: number | null; vote: Vote; digits: number }) => (
  <>
    <td className="num">{formatNumber(value, digits)}</td>
    <td className="num summary-mark">{value !== null && <VoteBadge vote={vote} short />}</td>
  </>
);

/** What the indicators say: all together, by family, and one by one. */
export function Rating({ rating, digits }: { rating: TechnicalRating; digits: number }) {
  // Oscillator values of 1000 or more, in either direction, lose their decimals: 1234.56 is
  // formatted with none, while 56.78 gets the digits that `valueDigits` gives for that indicator.
  // A null counts as 0 for this choice only, and is itself passed on to `formatNumber`. Rows are
  // keyed by `id` and by `period`, which must therefore be unique within their lists.
  return (
    <>
      <Verdict tally={rating.all} />
      <div className="summary-groups">
        <Group name={t("Osilator")} tally={rating.osc} />
        <Group name="Moving average" tally={rating.ma} />
      </div>
      <table>
        <caption>{t("Osilator")}</caption>
        <thead className="unseen">
          <tr>
            <th>{t("Indikator")}</th>
            <th>{t("Nilai")}</th>
            <th>{t("Sinyal")}</th>
          </tr>
        </thead>
        <tbody>
          {rating.oscillators.map(({ id, name, value, vote }) => (
            <tr key={id}>
              <td>{name}</td>
              <td className="num">{formatNumber(value, Math.abs(value ?? 0) >= 1000 ? 0 : valueDigits(id, digits))}</td>
              <td className="num">
                <VoteBadge vote={vote} />
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      <table>
        <caption>Moving average</caption>
        <thead>
          <tr>
            <th>{t("Periode")}</th>
            <th className="num">EMA</th>
            <th className="num" aria-label={t("Sinyal EMA")} />
            <th className="num">SMA</th>
            <th className="num" aria-label={t("Sinyal SMA")} />
          </tr>
        </thead>
        <tbody>
          {rating.averages.map(({ period, ema, emaVote, sma, smaVote }) => (
            <tr key={period}>
              <td>{period}</td>
              <Average value={ema} vote={emaVote} digits={digits} />
              <Average value={sma} vote={smaVote} digits={digits} />
            </tr>
          ))}
        </tbody>
      </table>
    </>
  );
}
