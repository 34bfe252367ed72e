/*
 * Draws the line of text that describes one bar: title, prices, change, volume and time. The bar's
 * index is settled first, and the candle, the close before it and the time label are then read
 * from the scene by that index. The look decides which pieces show, and the crosshair decides
 * whether the time is visible and whether changes are read aloud.
 */
import type { Candle } from "../../../../core/studies/records.ts";
import { t } from "../../../../shared/i18n/t.ts";
import { formatNumber } from "../../format.ts";
import type { ChartView, Scene } from "../view/chart-view.ts";
import { labelDigitsOf } from "../view/plot.ts";
import { useLastGiven } from "../view/use-last-given.ts";
import { longTimeLabel } from "./time-axis.ts";

/**
 * With no candles this gives -1, which finds no candle, so the legend draws nothing.
 */
const legendBar = ({ cross, bars }: Scene): number => cross?.candle ?? bars.n - 1;

/**
 * The bar that the legends describe: the one under the crosshair, else the newest. While a turn of the wheel moves the
 * candles under the crosshair, they stay with the one that they have.
 */
export function useLegendBar({ scene }: ChartView): number {
  // Moving without a crosshair still answers with the newest bar; undefined is given only when
  // both hold.
  const settled = scene.usePart((now) => (now.moving && now.cross ? undefined : legendBar(now)));
  return useLastGiven(settled, legendBar(scene.get()));
}

function Figure({ name, meaning, value }: { name: string; meaning: string; value: string }) {
  return (
    <span>
      <abbr title={meaning}>{name}</abbr> {value}
    </span>
  );
}

/**
 * The sign is put in front by hand and the numbers are formatted without theirs. From 100 to 98
 * gives −2 and −2 %. No change counts as up, and a start of 0 reads 0 % instead of dividing by it.
 */
function Change({ candle, from, digits }: { candle: Candle; from: number; digits: number }) {
  const change = candle.close - from;
  const percent = from === 0 ? 0 : (change / from) * 100;
  const [arrow, sign, tone] = change >= 0 ? ["▲", "+", "up"] : ["▼", "−", "down"];
  return (
    <span className="chart-change" data-tone={tone} title={t("Perubahan dari penutupan candle sebelumnya")}>
      <span aria-hidden="true">{arrow}</span>{" "}
      {`${sign}${formatNumber(Math.abs(change), digits)} (${sign}${formatNumber(Math.abs(percent), 2)}%)`}
    </span>
  );
}

export function MainLegend({ view }: { view: ChartView }) {
  const { scene } = view;
  const at = useLegendBar(view);
  const candle = scene.usePart((now): Candle | undefined => now.shown[at]);
  // The first candle has none before it; its change is then counted from its own open.
  const previous = scene.usePart((now): number | undefined => now.shown[at - 1]?.close);
  const time = scene.usePart((now) => longTimeLabel(now, at));
  // Tests for a number, not for truth, because the candle at index 0 counts too.
  const onCandle = scene.usePart(({ cross }) => typeof cross?.candle === "number");
  // A crosshair without a height comes from the keyboard. Only then is the legend a polite live
  // region, so that moving the pointer doesn't set a screen reader talking.
  const reading = scene.usePart(({ cross }) => cross?.y === null);
  const base = scene.usePart(({ scale }) => scale.base);
  const title = scene.usePart(({ props }) => props.title);
  // Title, prices and change show unless they are set to false, whereas volume has to be asked
  // for.
  const shows = scene.usePart(({ props }) => props.look?.legend) ?? {};
  const digits = scene.usePart(({ props }) => labelDigitsOf(props));
  // Stands below the hooks, since React needs them called in the same order on every render.
  if (!candle) return null;

  return (
    <p className="chart-legend" aria-live={reading ? "polite" : "off"} aria-atomic="true">
      {shows.title !== false && <b>{title}</b>}
      {shows.ohlc !== false && (
        <>
          <Figure name="O" meaning={t("Buka")} value={formatNumber(candle.open, digits)} />
          <Figure name="H" meaning={t("Tertinggi")} value={formatNumber(candle.high, digits)} />
          <Figure name="L" meaning={t("Terendah")} value={formatNumber(candle.low, digits)} />
          <Figure name="C" meaning={t("Tutup")} value={formatNumber(candle.close, digits)} />
        </>
      )}
      {shows.change !== false && <Change candle={candle} from={previous ?? candle.open} digits={digits} />}
      {base !== null && (
        <span className="muted" title={t("Skala persen dihitung dari penutupan candle pertama di layar")}>
          0% = {formatNumber(base, digits)}
        </span>
      )}
      {shows.volume && <Figure name="Vol" meaning="Tick volume" value={formatNumber(candle.tick_volume, 0)} />}
      {/* Hidden, but with its room kept: if the row wrapped only under the crosshair, the rows below would jump. */}
      <span className="muted" style={{ visibility: onCandle ? undefined : "hidden" }}>
        {time}
      </span>
    </p>
  );
}
