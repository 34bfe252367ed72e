/*
 * Shows a technical rating and a pivot table for one symbol on a timeframe that the user picks.
 * The panel holds the chosen timeframe and pivot kind, while Readings asks for two sets of
 * candles: many of the chosen timeframe for the rating, and two of a longer period for the pivots.
 * Each set is polled at its own pace, and either part can appear before the other.
 */
import { useMemo, useState } from "react";
import { summarize } from "../../core/analysis/rating.ts";
import { t } from "../../shared/i18n/t.ts";
import { useTool } from "../base/data/use-tool.ts";
import { AI_ALLOW } from "../base/widgets/ai-marks.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { type PivotKind, PivotTable } from "./pivot-table.tsx";
import { Rating } from "./rating.tsx";
import "./summary.css";

const SUMMARY_TIMEFRAMES = ["M15", "H1", "H4", "D1"] as const;
/** Enough for the longest average, of 200, to settle. */
const SUMMARY_CANDLES = 700;
const CANDLES_MS = 60_000;
const PIVOT_MS = 300_000;

interface TechnicalSummaryProps {
  symbol: string;
  /** Only decides which timeframe the summary opens on. */
  chartTf: string;
  digits: number;
  enabled: boolean;
}

interface ReadingsProps extends Omit<TechnicalSummaryProps, "chartTf"> {
  timeframe: (typeof SUMMARY_TIMEFRAMES)[number];
  kind: PivotKind;
  onKind(kind: PivotKind): void;
}

function Readings({ symbol, timeframe, digits, enabled, kind, onKind }: ReadingsProps) {
  const { data, error } = useTool("get_candles", { symbol, timeframe, count: SUMMARY_CANDLES }, CANDLES_MS, enabled);
  // Pivots come from the period above the one rated: the week for D1, the day for M15, H1 and H4.
  const period = timeframe === "D1" ? "W1" : "D1";
  const { data: longer } = useTool("get_candles", { symbol, timeframe: period, count: 2 }, PIVOT_MS, enabled);
  // After a switch the data may still answer the earlier timeframe; without this check its rating
  // would stand under the new name.
  const candles = data?.timeframe === timeframe ? data.candles : undefined;
  // The last candle is still forming, so it is left out of the rating. Its close serves as the
  // current price for the pivot table below.
  const rating = useMemo(() => candles && summarize(candles.slice(0, -1)), [candles]);
  // Of the two candles the first is the finished one. With fewer than two there is none, and the
  // pivot table is left out.
  const finished = longer?.candles.at(-2);
  // Named after the timeframe of the answer, not of the request, so that the text fits the candle
  // in use while a new answer is awaited.
  const origin = longer?.timeframe === "W1" ? t("pivot dari minggu sebelumnya") : t("pivot dari hari sebelumnya");
  return (
    <>
      {rating && <Rating rating={rating} digits={digits} />}
      {!rating && error && <ErrorText>{error}</ErrorText>}
      {!rating && !error && (
        <p className="muted">
          {candles ? t("Riwayat candle belum cukup untuk dihitung.") : t("Menghitung indikator…")}
        </p>
      )}
      {finished && (
        <PivotTable candle={finished} price={candles?.at(-1)?.close} digits={digits} kind={kind} onKind={onKind} />
      )}
      {rating && (
        <p className="summary-note">
          {t("Dihitung dari {n} candle {tf} yang sudah tutup", { n: rating.bars, tf: timeframe })}
          {finished && `; ${origin}`}. {t("Hitungan indikator, bukan saran.")}
        </p>
      )}
    </>
  );
}

export function TechnicalSummaryPanel({ chartTf, ...subject }: TechnicalSummaryProps) {
  // Read only on the first render: a later change of the chart leaves the choice alone. A chart on
  // a timeframe outside the list opens on H1.
  const [timeframe, setTimeframe] = useState(SUMMARY_TIMEFRAMES.find((one) => one === chartTf) ?? "H1");
  const [kind, setKind] = useState<PivotKind>("classic");
  const options = SUMMARY_TIMEFRAMES.map((value) => ({ value, label: value }));
  return (
    <section className="summary" aria-label={t("Ringkasan teknikal")} {...AI_ALLOW}>
      <div className="summary-head">
        <h3>{t("Ringkasan teknikal")}</h3>
        <SegmentedChoice label={t("Timeframe ringkasan")} value={timeframe} options={options} onChange={setTimeframe} />
      </div>
      {/* Made anew for each symbol, so that one's verdict never stands under another's name. */}
      <Readings key={subject.symbol} {...subject} timeframe={timeframe} kind={kind} onKind={setKind} />
    </section>
  );
}
