/*
 * Lists the entry zones found for the chosen side and lets each be used for an order or kept as a
 * drawing. The side lives in a shared store, which the chooser sets and which the chart's key
 * reads too. A report flows from the hook through the list into each zone, which takes side and
 * digits from that report. Both actions read live data at the click: the order takes the current
 * quote, the drawing the current candles.
 */
import type { EntryZone, EntryZoneReport } from "../../../core/analysis/entry-zones.ts";
import { t } from "../../../shared/i18n/t.ts";
import { useApp } from "../../base/app-context.ts";
import { secondsOf } from "../../base/chart/view/bar-times.ts";
import { formatNumber } from "../../base/format.ts";
import { AI_ALLOW, AI_DENY } from "../../base/widgets/ai-marks.ts";
import { Button } from "../../base/widgets/button.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { Tip } from "../../base/widgets/tip.tsx";
import { quoteStore } from "../../candles/quote-store.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { useDrawingEditor } from "../drawings/context.tsx";
import { useEntryZones } from "../plot/zones-layer.ts";
import { zoneSide } from "../state.ts";
import { zoneToOrder } from "../trading/position-draft.ts";

/**
 * The const assertion keeps the values as the literals BUY and SELL instead of plain strings.
 */
const SIDES = [
  { value: "BUY", label: "Buy" },
  { value: "SELL", label: "Sell" },
] as const;

/**
 * How many of the latest candles a saved zone spans.
 */
const SAVED_BARS = 40;

function SaveButton({ zone, side }: { zone: EntryZone; side: EntryZoneReport["side"] }) {
  const { liveCandles: candles } = useMarketCandles();
  const editor = useDrawingEditor();
  const save = () => {
    // Two opposite corners: the high at the earlier time, the low at the last candle. With 100
    // candles the zone runs from index 60 to 99; with 25, the count less 40 would be -15, so it
    // starts at index 0. The button needs two candles, since with one both corners would share a
    // time and with none there would be no time to read.
    const points = [
      { t: secondsOf(candles[Math.max(0, candles.length - SAVED_BARS)]), p: zone.zone_high },
      { t: secondsOf(candles[candles.length - 1]), p: zone.zone_low },
    ];
    void editor.create({ kind: "zone", points, text: side === "BUY" ? t("Zona buy asisten") : t("Zona sell asisten") });
  };
  return (
    <Tip text={t("Simpan zona ini sebagai gambar milik Anda di chart")}>
      <Button kind="quiet" small disabled={candles.length < 2} onClick={save}>
        {t("Simpan ke chart")}
      </Button>
    </Tip>
  );
}

function Zone({ zone, report }: { zone: EntryZone; report: EntryZoneReport }) {
  // The side comes from the report, not from the chooser, so the wording and the order belong to
  // the side for which these prices were worked out.
  const { side, digits } = report;
  const { symbol, facts } = useMarket();
  const { draftOrder } = useApp();
  const toOrder = () => {
    // Not the report's price, which may be a minute old.
    const live = quoteStore.get(symbol);
    // Bid and ask stand after the spread facts, so the live quote wins over any prices among them.
    // Without facts or a quote no draft is made.
    if (facts && live) draftOrder({ symbol, ...zoneToOrder(zone, side, { ...facts, bid: live.bid, ask: live.ask }) });
  };
  const price = (value: number) => formatNumber(value, digits);
  // Prices take the digits of the report; the ratio has two decimals, and the distance has one,
  // counted in ATR.
  const figures = [
    ["Entry", price(zone.entry_price)],
    ["SL", price(zone.suggested_sl)],
    ["TP", price(zone.suggested_tp)],
    ["R:R", formatNumber(zone.rr, 2)],
    [t("Jarak"), `${formatNumber(zone.distance_atr, 1)} ATR`],
  ];
  return (
    <li className="mk-zone">
      <p className="mk-section-head">
        <b>{t("Zona {n}", { n: zone.rank })}</b>{" "}
        <span className="copyable">
          {price(zone.zone_low)} – {price(zone.zone_high)}
        </span>
      </p>
      <dl>
        {figures.map(([name, figure]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd className="copyable">{figure}</dd>
          </div>
        ))}
      </dl>
      {zone.rr_at_market !== undefined && (
        <p className="mk-hint warn">{t("Dengan order market: R:R {rr}", { rr: formatNumber(zone.rr_at_market, 2) })}</p>
      )}
      {zone.rr_to_nearest_opposing !== undefined && (
        <p className="mk-hint warn">
          {side === "BUY"
            ? t("Resisten terdekat ada sebelum TP, di R:R {rr}", { rr: formatNumber(zone.rr_to_nearest_opposing, 2) })
            : t("Support terdekat ada sebelum TP, di R:R {rr}", { rr: formatNumber(zone.rr_to_nearest_opposing, 2) })}
        </p>
      )}
      <p className="mk-hint">{zone.reasons.slice(0, 3).join("; ")}</p>
      <div className="mk-zone-actions" {...AI_DENY}>
        <Button small disabled={!facts} onClick={toOrder}>
          {t("Pakai di order")}
        </Button>
        <SaveButton zone={zone} side={side} />
      </div>
    </li>
  );
}

export function EntryZones() {
  const side = zoneSide.use();
  const { data, error, stale } = useEntryZones();
  // A stale report is dropped whole, with its warnings and zones. The text for no zones needs a
  // report whose list is empty: while there is no report, the length is undefined, not 0, and
  // nothing is claimed.
  const report = stale ? undefined : data;
  return (
    <section className="mk-section">
      <div className="mk-section-head" {...AI_ALLOW}>
        <h3>{t("Zona entry")}</h3>
        <SegmentedChoice label={t("Arah zona")} options={SIDES} value={side} onChange={zoneSide.set} />
      </div>
      {error && <ErrorText>{error}</ErrorText>}
      {report?.warnings.map((warning) => (
        <p key={warning} className="mk-hint warn">
          {warning}
        </p>
      ))}
      {report?.zones.length === 0 && (
        <p className="muted">
          {side === "BUY"
            ? t("Tidak ada zona buy yang memenuhi syarat saat ini.")
            : t("Tidak ada zona sell yang memenuhi syarat saat ini.")}
        </p>
      )}
      <ol>
        {report?.zones.map((zone) => (
          <Zone key={zone.rank} zone={zone} report={report} />
        ))}
      </ol>
    </section>
  );
}
