/*
 * Draws the analysis tab of the market panel for the chart's symbol. AnalysisPane puts the
 * technical summary, seasonality, market direction, entry zones and indicator readings below one
 * another. Direction and Indicators each fetch their own data with useTool, so one can fail or
 * wait without holding up the other.
 */
import { t } from "../../../shared/i18n/t.ts";
import { TechnicalSummaryPanel } from "../../analysis/summary.tsx";
import { useApp } from "../../base/app-context.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { formatNumber } from "../../base/format.ts";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { useMarket } from "../context.tsx";
import { EntryZones } from "./entry-zones.tsx";
import { SeasonalityButton } from "./seasonality.tsx";
import { BIAS_LABELS, DIRECTION_LABELS, inWords, OSCILLATOR_ZONE_LABELS, REGIME_LABELS } from "./words.ts";

/**
 * An error takes the place of the table even if there is older data. Stale data counts as none, so
 * the waiting text stands there instead of a direction that may no longer hold.
 */
function Direction() {
  const { data, error, stale } = useTool("get_market_regime", { symbol: useMarket().symbol }, 60_000);
  if (error) return <ErrorText>{error}</ErrorText>;
  if (!data || stale) return <p className="muted">{t("Menghitung arah pasar…")}</p>;
  return (
    <>
      <p className="mk-bias" data-bias={data.bias}>
        <b>{inWords(BIAS_LABELS, data.bias)}</b>{" "}
        <span className="muted">{t("menurut {tf}", { tf: data.bias_timeframe })}</span>
      </p>
      <p className="mk-hint copyable">{data.summary}</p>
      <table>
        <thead>
          <tr>
            <th>Timeframe</th>
            <th>{t("Kondisi")}</th>
            <th>{t("Arah")}</th>
            <th className="num">ADX</th>
          </tr>
        </thead>
        <tbody>
          {data.timeframes.map(({ timeframe, regime, direction, adx }) => (
            <tr key={timeframe}>
              <td>{timeframe}</td>
              <td>{inWords(REGIME_LABELS, regime)}</td>
              <td>{inWords(DIRECTION_LABELS, direction)}</td>
              <td className="num">{formatNumber(adx, 1)}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </>
  );
}

/**
 * Unlike Direction it says nothing while it waits or after a failure: the section is simply left
 * out.
 */
function Indicators() {
  const { symbol, plan } = useMarket();
  // Tick-based charts have no timeframe that MetaTrader could calculate on, so M1 stands in.
  // Others ask for the base, from which a chart with a factor above 1 is put together; the hints
  // below tell the reader of both cases.
  const { data, stale } = useTool("get_indicators", { symbol, timeframe: plan.tick ? "M1" : plan.base }, 30_000);
  if (!data || stale) return null;
  const { rsi, stochastic, moving_averages: averages } = data;
  // Takes the first three averages and then drops those without a side, so fewer than three may be
  // left, and none shows a dash. A price above an average of type "ema" with period 20 ends as "di
  // atas EMA20".
  const sides = averages.values
    .slice(0, 3)
    .filter(({ price_is }) => price_is)
    .map(
      ({ price_is, period }) =>
        `${price_is === "above" ? t("di atas") : t("di bawah")} ${averages.type.toUpperCase()}${period}`,
    );
  // The heading names the timeframe of the answer, not of the chart, since the two differ on
  // tick-based and composed charts.
  return (
    <section className="mk-section">
      <h3>{t("Indikator {tf}", { tf: data.timeframe })}</h3>
      {plan.tick && (
        <p className="mk-hint">
          {t("MetaTrader tidak menghitung indikator di bawah satu menit; angka di bawah dihitung dari M1.")}
        </p>
      )}
      {plan.factor > 1 && (
        <p className="mk-hint">
          {t("{tf} dirangkai di aplikasi; angka di bawah dihitung dari {base}, timeframe MetaTrader penyusunnya.", {
            tf: plan.label,
            base: plan.base,
          })}
        </p>
      )}
      <dl className="mk-readings">
        <dt>RSI {rsi.period}</dt>
        <dd>
          {formatNumber(rsi.value, 1)} <span className="muted">{inWords(OSCILLATOR_ZONE_LABELS, rsi.zone)}</span>
        </dd>
        <dt>Stochastic</dt>
        <dd>
          %K {formatNumber(stochastic.k, 1)} · %D {formatNumber(stochastic.d, 1)}{" "}
          <span className="muted">{inWords(OSCILLATOR_ZONE_LABELS, stochastic.zone)}</span>
        </dd>
        <dt>Moving average</dt>
        <dd>{sides.length > 0 ? `${t("Harga")} ${sides.join(", ")}` : "–"}</dd>
      </dl>
    </section>
  );
}

export function AnalysisPane() {
  const { symbol, plan, digits } = useMarket();
  // Only the summary is told of the connection here; the other sections get their data by
  // themselves.
  const { connected } = useApp();
  return (
    <>
      <TechnicalSummaryPanel symbol={symbol} chartTf={plan.id} digits={digits} enabled={connected} />
      <SeasonalityButton />
      <section className="mk-section">
        <h3>{t("Arah pasar")}</h3>
        <Direction />
      </section>
      <EntryZones />
      <Indicators />
    </>
  );
}
