/*
 * Fetches price zones and paints them as bands behind the chart. The hooks turn the reply into
 * zones with prices and labels, placeZones turns these into pixels for the present scale, and
 * paintZones draws the result. Placement runs anew at each painting, so the bands follow the scale
 * without a new reply.
 */
import { useMemo } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { ChartLayer, Easel } from "../../base/chart/layer.ts";
import { fillBetween, snap, withPen } from "../../base/chart/paint/pixels.ts";
import type { PriceScale } from "../../base/chart/scales/price-scale.ts";
import type { Plot } from "../../base/chart/view/plot.ts";
import { useTool } from "../../base/data/use-tool.ts";
import { useMarket, useMarketCandles } from "../context.tsx";
import { shownSettings } from "../settings/draft.ts";
import { zoneSide } from "../state.ts";

const MINUTE = 60_000;

interface PriceZone {
  low: number;
  high: number;
  kind: "entry" | "opposing";
  label: string;
}

interface PlacedZone {
  entry: boolean;
  top: number;
  height: number;
  /** None where an earlier zone's label stands. */
  label?: { text: string; y: number };
}

/**
 * Keeps the order of its input, which is also the order of claim to a label: entry zones come
 * before opposing ones in the list from useChartZones.
 */
export function placeZones(
  zones: readonly PriceZone[],
  { lo, hi, y }: Pick<PriceScale, "lo" | "hi" | "y">,
  plotBottom: number,
): PlacedZone[] {
  const placed: PlacedZone[] = [];
  for (const zone of zones) {
    const [high, low] = [Math.min(hi, zone.high), Math.max(lo, zone.low)];
    // Nothing in sight: a zone of 400–500 on a scale that ends at 400 is cut to 400–400.
    if (high <= low) continue;
    // On an inverted scale the high price has the larger y, so the top is whichever is smaller.
    const top = Math.min(y(high), y(low));
    // Normally 9 below the top, but never lower than 8 above the plot's bottom: with a top of 395
    // and a bottom of 400 it is 392.
    const labelY = Math.min(top + 13, plotBottom - 4) - 4;
    // Labels at 9 and 19 are 10 apart, so the later one is left out. Zones without a label take no
    // place.
    const crowded = placed.some(({ label }) => label && Math.abs(label.y - labelY) < 16);
    placed.push({
      entry: zone.kind === "entry",
      top,
      height: Math.max(2, Math.abs(y(high) - y(low))),
      label: crowded ? undefined : { text: zone.label, y: labelY },
    });
  }
  return placed;
}

function paintZones(zones: readonly PriceZone[], easel: Easel, { scale, layout }: Plot): void {
  const { ctx, ratio, font, color } = easel;
  ctx.textAlign = "left";
  for (const { entry, top, height, label } of placeZones(zones, scale, layout.plotBottom)) {
    const pen = entry ? { color: color("var(--accent-soft)") } : { color: color("var(--ink-3)"), alpha: 0.12 };
    withPen(ctx, ratio, pen, () => fillBetween(ctx, 0, layout.plotW, top, top + height, ratio));
    if (!label) continue;
    ctx.font = `${entry ? 600 : 400} 11px ${font}`;
    ctx.fillStyle = color(entry ? "var(--accent)" : "var(--ink-3)");
    ctx.fillText(label.text, 8, snap(label.y, ratio));
  }
}

export function useEntryZones(enabled = true) {
  const { symbol } = useMarket();
  return useTool("find_entry_zones", { symbol, side: zoneSide.use(), max_zones: 4 }, MINUTE, enabled);
}

/** Never those of another symbol than the candles'. */
export function useChartZones(): PriceZone[] | undefined {
  const wanted = shownSettings.usePart(({ aiZones }) => aiZones);
  const { candleSymbol } = useMarketCandles();
  const { data } = useEntryZones(wanted);
  return useMemo(() => {
    // Undefined, not an empty list, so that the layer gets no painting at all.
    if (!wanted || !data || data.symbol !== candleSymbol) return undefined;
    const against = data.side === "BUY" ? t("Resisten") : "Support";
    return [
      ...data.zones.map(
        ({ zone_low: low, zone_high: high, rank }): PriceZone => ({
          low,
          high,
          kind: "entry",
          label: t("Zona {n}", { n: rank }),
        }),
      ),
      ...data.opposing_zones
        .slice(0, 2)
        .map(({ zone_low: low, zone_high: high }): PriceZone => ({ low, high, kind: "opposing", label: against })),
    ];
  }, [wanted, data, candleSymbol]);
}

export function useZonesLayer(): ChartLayer {
  const zones = useChartZones();
  // The layer stays the same object until the zones change.
  return useMemo(
    () => ({ id: "zones", painting: zones && { behind: (easel, plot) => paintZones(zones, easel, plot) } }),
    [zones],
  );
}
