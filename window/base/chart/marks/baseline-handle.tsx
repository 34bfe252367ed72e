/*
 * Lets the user move the chart's baseline, by dragging a strip 11 pixels high that is centred on
 * it or with the up and down arrow keys. No position is kept here: the share comes in by props, a
 * move goes out through onBaseline, and the strip follows once the new share is passed back in.
 * Both ways of moving clamp the share with baselineShare before they report it.
 */
import type { KeyboardEvent } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { formatNumber } from "../../format.ts";
import type { ChartLayer } from "../layer.ts";
import { useChart } from "../use-chart.ts";
import { PLOT_TOP } from "../view/layout.ts";
import { labelDigitsOf } from "../view/plot.ts";
import { claimKey } from "../view/pointer.ts";
import { useHeld } from "../view/use-held.ts";
import { baselineShare, baselineY } from "./baseline.ts";

const KEY_STEP = 0.02;

interface HandleProps {
  /** The chart's own `baseline`. */
  baseline?: number;
  onBaseline: (share: number) => void;
}

function BaselineHandle({ baseline, onBaseline }: HandleProps) {
  const { scene } = useChart();
  const { plotW, plotH } = scene.usePart((now) => now.layout);
  const share = baselineShare(baseline);
  const y = baselineY(share, plotH);
  const price = scene.usePart(({ scale, props }) => formatNumber(scale.priceOfY(y), labelDigitsOf(props)));
  const pct = Math.round(share * 100);

  // The reverse of baselineY: with a plotH of 400, a pointer 100 pixels below PLOT_TOP gives 1 -
  // 0.25 = 0.75.
  const held = useHeld(() => (event) => {
    onBaseline(baselineShare(1 - (scene.get().geo.local(event).py - PLOT_TOP) / plotH));
  });

  function step(event: KeyboardEvent) {
    if (event.key !== "ArrowUp" && event.key !== "ArrowDown") return;
    claimKey(event);
    // One press on 0.5 gives 0.52; on 0.94 it gives 0.95, since the clamp cuts 0.96.
    onBaseline(baselineShare(share + (event.key === "ArrowUp" ? KEY_STEP : -KEY_STEP)));
  }

  return (
    <rect
      className="chart-grip"
      y={y - 5.5}
      width={plotW}
      height={11}
      role="slider"
      tabIndex={0}
      aria-label={t("Garis dasar")}
      aria-orientation="vertical"
      aria-valuemin={5}
      aria-valuemax={95}
      aria-valuenow={pct}
      aria-valuetext={t("{pct}% dari tinggi chart, harga {price}", { pct, price })}
      onKeyDown={step}
      {...held}
    >
      <title>{t("Garis dasar: geser untuk memindahkan")}</title>
    </rect>
  );
}

/** For the chart kind of that name. */
export const baselineLayer = (props: HandleProps): ChartLayer => ({
  id: "baseline",
  handles: <BaselineHandle {...props} />,
});
