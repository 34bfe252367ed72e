/*
 * Works out from the props, the camera and the size what a chart shows and where. The layout comes
 * first, because the bar window needs its width and the price scale its height; the window then
 * picks the candles that the price range is fitted to, and the geometry joins the results. The
 * steps are remembered one by one, so that a part whose inputs stay the same remains the same
 * record and its readers can tell by identity.
 */
import { replaceEqualDeep } from "@tanstack/react-query";
import type { Candle } from "../../../../core/studies/records.ts";
import { onTick } from "../../../../shared/on-tick.ts";
import type { ChartGeometry } from "../geometry.ts";
import { LINE_LIKE_KINDS } from "../kinds/chart-kinds.ts";
import { heikinAshi, heikinAshiBar } from "../kinds/heikin-ashi.ts";
import { type PaneScale, paneScale } from "../panes/pane-scale.ts";
import type { CandleChartProps } from "../props.ts";
import { extremesOf, type PriceRange, type PriceScale, padded, priceScale } from "../scales/price-scale.ts";
import type { StudyView } from "../study-view.ts";
import type { BarTimes } from "./bar-times.ts";
import type { Camera } from "./camera.ts";
import { type ChartLayout, layOut, PLOT_TOP } from "./layout.ts";
import { remembered } from "./remembered.ts";
import { type BarWindow, barWindow } from "./viewport.ts";

const PAD_PERCENT = 6;
const MAGNET_PX = 9;
/**
 * One shared list: a fresh empty one on each call would look like changed studies to the
 * remembered steps.
 */
const NO_STUDIES: readonly StudyView[] = [];

/** What is seen and where. Each part stays the same record for as long as it doesn't change. */
export interface Plot {
  props: CandleChartProps;
  layout: ChartLayout;
  bars: BarTimes;
  /** The candles as they are drawn: Heikin Ashi on that kind. */
  shown: readonly Candle[];
  win: BarWindow;
  /** The lowest low and highest high in view. */
  extremes: PriceRange | null;
  scale: PriceScale;
  /** The user has set the range of prices. */
  manual: boolean;
  panes: PaneScale[];
  geo: ChartGeometry;
}

export const labelDigitsOf = ({ look, digits }: CandleChartProps): number => look?.labelDigits ?? digits;

type Surroundings = Pick<ChartGeometry, "clipId" | "local">;

function geometryOf(
  { clipId, local }: Surroundings,
  candles: readonly Candle[],
  { barAt, indexOfTime, timeOfIndex }: BarTimes,
  { slot, x, indexOfX }: BarWindow,
  { plotH, digits, tickSize, y, priceOfY }: PriceScale,
  plotW: number,
): ChartGeometry {
  // The index is held at 0 on the left but not on the right: past the newest bar there is no
  // candle to snap to, yet the point still gets a time.
  function snap(px: number, py: number, magnet: boolean) {
    const index = Math.max(0, Math.round(indexOfX(px)));
    const candle = magnet ? candles[index] : undefined;
    const away = (price: number) => Math.abs(y(price) - py);
    const prices = candle ? [candle.open, candle.high, candle.low, candle.close] : [];
    // With the pointer at 104 px, a high at 100 and a close at 106 are both within reach, and the
    // close wins by 2 px against 4.
    const [near] = prices.filter((price) => away(price) <= MAGNET_PX).sort((a, b) => away(a) - away(b));
    return { t: Math.round(timeOfIndex(index)), p: onTick(near ?? priceOfY(py), digits, tickSize) };
  }
  const mappings = { x, indexOfX, y, priceOfY, barAt, indexOfTime, timeOfIndex, snap, local };
  return { clipId, plotW, plotH, top: PLOT_TOP, slot, digits, tickSize, candles, ...mappings };
}

/**
 * The bid widens the range only while the newest bar is in view: candles of 100 to 110 with a bid
 * of 112 give 100 to 112 before padding. Without candles, 0 to 1 stands in, so that the scale
 * still has a height.
 */
function autoRange({ look, bid }: CandleChartProps, fitted: PriceRange | null, atNewest: boolean, log: boolean) {
  if (!fitted) return { lo: 0, hi: 1 };
  const range = bid && atNewest ? { lo: Math.min(fitted.lo, bid), hi: Math.max(fitted.hi, bid) } : fitted;
  return padded(range, look?.padTop ?? PAD_PERCENT, look?.padBottom ?? PAD_PERCENT, log);
}

/** On a quote only the forming bar is renewed, within the same list: readers must compare its entries, not the list. */
function liveHeikinAshi(): (candles: readonly Candle[]) => readonly Candle[] {
  let source: readonly Candle[] = [];
  let bars: Candle[] = [];
  return (candles) => {
    const n = candles.length;
    // An added bar changes the length, and a window that slid on changes the first candle. The
    // last but one is compared too, because the forming bar is built on its Heikin Ashi bar.
    const onlyForming = n > 1 && n === source.length && candles[0] === source[0] && candles[n - 2] === source[n - 2];
    if (onlyForming) bars[n - 1] = heikinAshiBar(candles[n - 1], bars[n - 2]);
    else bars = heikinAshi(candles);
    source = candles;
    return bars;
  };
}

/** Gives the function that works out a chart's plot; its cost goes by the visible bars alone. */
export function createPlotter(surroundings: Surroundings) {
  let lastLayout: ChartLayout | undefined;
  // A new list of studies runs this again, but a layout with equal contents comes back as the old
  // record, so the steps after it needn't run.
  const layoutOf = remembered((...args: Parameters<typeof layOut>) => {
    lastLayout = replaceEqualDeep(lastLayout, layOut(...args));
    return lastLayout;
  });
  const heikinOf = remembered(liveHeikinAshi());
  const windowOf = remembered(barWindow);
  // Takes plain values, not a range, because `autoRange` makes a new object on each call even when
  // the numbers are the same.
  const scaleOf = remembered(
    (
      lo: number,
      hi: number,
      plotH: number,
      digits: number,
      tickSize: number | undefined,
      log: boolean,
      invert: boolean,
      base: number | null,
    ) => priceScale({ lo, hi, plotH, digits, tickSize, log, invert, base }),
  );
  const emptied = remembered((scale: PriceScale): PriceScale => ({ ...scale, ticks: [] }));
  // `k` counts only the studies with a pane, in list order. `layOut` filters the same way, and the
  // two must stay alike for a study to get its own box.
  const panesOf = remembered((layout: ChartLayout, studies: readonly StudyView[], first: number, last: number) =>
    studies.filter((study) => study.pane).map((study, k) => paneScale(layout.panes[k], study, first, last)),
  );
  const geoOf = remembered(geometryOf);

  return (props: CandleChartProps, { bars, viewport }: Camera, width: number, height: number): Plot => {
    const { candles, digits, tickSize, kind = "candles", studies = NO_STUDIES } = props;
    const layout = layoutOf(width, height, studies, props.maxPane);
    const shown = kind === "heikin" ? heikinOf(candles) : candles;
    const win = windowOf(viewport.span, viewport.offset, bars.n, layout.plotW);
    const { first, last } = win;

    // Read anew on each call: the Heikin Ashi list can stay the same list while its last bar
    // changes.
    const extremes = extremesOf(shown, first, last);
    const fitted = LINE_LIKE_KINDS.has(kind) ? extremesOf(shown, first, last, true) : extremes;
    const { mode = "normal", invert = false } = props.scale ?? {};
    // A range set by the user goes before the fitted one and gets no padding.
    const { lo, hi } = viewport.price ?? autoRange(props, fitted, last === bars.n - 1, mode === "log");
    // Percentages start from the close of the first bar in view, so scrolling moves their base.
    // Other modes, or a view without candles, give null.
    const base = (mode === "percent" && fitted && shown[first].close) || null;
    const ticked = scaleOf(lo, hi, layout.plotH, digits, tickSize, mode === "log", invert, base);
    const scale = fitted ? ticked : emptied(ticked);

    const panes = panesOf(layout, studies, first, last);
    // Gets the real candles, not the Heikin Ashi ones, so the magnet snaps to traded prices on
    // that kind too.
    const geo = geoOf(surroundings, candles, bars, win, scale, layout.plotW);
    return { props, layout, bars, shown, win, extremes, scale, manual: viewport.price !== null, panes, geo };
  };
}
