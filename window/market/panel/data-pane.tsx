/*
 * Fills the data tab: a parity check of the candles, a key to the marks on the chart with a hint
 * on its controls, and a table of recent candles. The pane takes symbol, plan and digits from the
 * market context and decides which sections fit. The key is worked out anew on each render from
 * the stores and hooks that describe the chart, so a mark without a counterpart there gets no row.
 */
import { t } from "../../../shared/i18n/t.ts";
import { useDarkScheme } from "../../base/widgets/use-dark-scheme.ts";
import { RecentCandlesTable } from "../../candles/recent-candles-table.tsx";
import { Mt5ParityCheck } from "../../studies/parity/parity-check.tsx";
import { useMarket, useMarketCandles, useOrders, usePositions } from "../context.tsx";
import { useNewsMarkers } from "../plot/use-news-markers.ts";
import { useChartZones } from "../plot/zones-layer.ts";
import { useChartLook } from "../settings/look.ts";
import { zoneSide } from "../state.ts";
import { chartKindOf, tradeModeOf } from "../symbol-prefs.ts";

/** Only what is on the chart now. */
function ChartKey() {
  const { symbol, brokerSymbol, plan } = useMarket();
  const kind = chartKindOf(symbol).use();
  const { candle } = useChartLook(kind, plan.unit);
  const dark = useDarkScheme();
  // The list holds the light pair first and the dark pair after it: of [a, b, c, d], a light
  // scheme takes a and b, a dark one c and d. Without a list both are undefined, and the marks get
  // no colour of their own here.
  const [up, down] = candle?.slice(dark ? 2 : 0) ?? [];
  const hollow = kind === "hollow";
  const buy = zoneSide.use() === "BUY";
  const zones = useChartZones() ?? [];
  const news = useNewsMarkers() ?? [];
  const trades = [...(usePositions() ?? []), ...(useOrders() ?? [])];
  // The store is read left of &&, so that its hook runs on every render. Trades are matched by the
  // broker's symbol, not by the market's.
  const lined = tradeModeOf(symbol).use() !== "hidden" && trades.some((trade) => trade.symbol === brokerSymbol);
  const keys = [
    { mark: hollow ? "hollow" : "up", color: up, text: hollow ? t("Naik (berongga)") : t("Naik") },
    { mark: "down", color: down, text: hollow ? t("Turun (berisi)") : t("Turun") },
    zones.some(({ kind }) => kind === "entry") && {
      mark: "entry",
      text: buy ? t("Zona entry buy") : t("Zona entry sell"),
    },
    zones.some(({ kind }) => kind === "opposing") && {
      mark: "opposing",
      text: buy ? t("Resisten terdekat") : t("Support terdekat"),
    },
    news.length > 0 && { mark: "news", text: t("Berita besar") },
    lined && { mark: "stops", text: "SL / TP" },
  ].filter((key) => key !== false);
  return (
    <ul className="mk-key">
      {keys.map(({ mark, color, text }) => (
        <li key={mark}>
          <i data-mark={mark} style={{ color }} />
          {text}
        </li>
      ))}
    </ul>
  );
}

/**
 * The parity check is left out for tick plans. Its key joins symbol and base timeframe, so a
 * change of either mounts it afresh and no earlier result stays.
 */
export function DataPane() {
  const { symbol, plan, digits } = useMarket();
  const { liveCandles } = useMarketCandles();
  return (
    <>
      {!plan.tick && (
        <section className="mk-section">
          <Mt5ParityCheck key={`${symbol} ${plan.base}`} symbol={symbol} timeframe={plan.base} digits={digits} />
        </section>
      )}
      <section className="mk-section">
        <h3>{t("Keterangan chart")}</h3>
        <ChartKey />
        <p className="mk-hint">
          {t(
            "Geser: drag atau panah kiri/kanan. Zoom: scroll atau panah atas/bawah. Skala harga: tarik sumbu harga, dobel klik untuk otomatis. Dobel klik chart: ke candle terbaru. Klik kanan di chart: reset, salin harga, alert, order di harga itu. Gambar: klik untuk memilih, klik kanan untuk aksi.",
          )}
        </p>
      </section>
      {liveCandles.length > 0 && (
        <section className="mk-section">
          <h3>{t("15 candle terakhir")}</h3>
          <RecentCandlesTable candles={liveCandles} digits={digits} />
        </section>
      )}
    </>
  );
}
