/*
 * Tells what the active chart shows, moves it, and finds the rectangle that a picture of it is cut
 * to. Moving and picturing both wait through `settled`, which polls the view until loading is over
 * and the range rests. They differ when that time runs out: a move still answers, marked as
 * settling, while a picture is refused, since it could show another symbol's candles.
 */
import { z } from "zod";
import type { ChartViewAnswer } from "../../../shared/chart-view.ts";
import { refuse } from "../../../shared/refusals/refusals.ts";
import { asItsDoing } from "../../ai-control/map/told.ts";
import { fieldsOf, type Ops, type WindowRequest } from "../../ai-control/op.ts";
import { until } from "../../ai-control/waits.ts";
import type { ChartViewHandle } from "../../market/handles/chart-view.ts";
import { chartView, marketFor, orThrow, requireControl } from "../../market/handles/reach.ts";
import { screenState } from "./screen.ts";
import { chartViewAnswer, SETTLING } from "./view-answer.ts";

const SETTLES_MS = 4500;
const STILL_MS = 250;
const LEAST_PICTURE_PX = 50;

const text = z.string().optional();
const number = z.number().optional();
const MOVE = {
  ...{ symbol: text, timeframe: text, label: text, by_user: z.boolean().optional() },
  ...{ at: number, from: number, to: number, back_seconds: number, chart: number },
};

/**
 * Reads the view without waiting, so the answer may carry `settling`. The advice goes into the
 * refusal and differs by caller, as each has another way out.
 */
function shownView(advice: string): ChartViewAnswer {
  const view = chartView();
  if (!view) throw refuse("no_chart_shown", { advice });
  return chartViewAnswer(view.get());
}

/** Its candles have come and its range stands still. The range need not be new: another symbol may show the same one. */
function settled(view: ChartViewHandle): Promise<boolean> {
  // The start counts as busy. Right after a move the view may still hold its old range, which
  // would otherwise pass as settled on the first look.
  let busyAt = Date.now();
  return until(() => {
    const { loading, range } = view.get();
    if (loading || !range) busyAt = Date.now();
    // Measured from the later of the two moments. If loading was last seen at 1000 and the range
    // was reported at 1200, this is true from 1451 on.
    return Date.now() - Math.max(busyAt, range?.at ?? 0) > STILL_MS;
  }, SETTLES_MS);
}

async function setView(request: WindowRequest): Promise<ChartViewAnswer> {
  requireControl(request, "Tell them what to open instead of moving the chart.");
  const move = fieldsOf(request, MOVE);
  const { view } = await marketFor(request);
  // The wait is inside the callback too, so `asItsDoing` spans the move and the loading that
  // follows it. A move that `orThrow` rejects ends here, before any waiting.
  const still = await asItsDoing(request, () => {
    orThrow(view.set(move));
    return settled(view);
  });
  // Read only after the wait, so that the answer gives the range that the move led to.
  const now = view.get();
  return {
    ...chartViewAnswer(now),
    ...(move.chart !== undefined && now.charts > 1 && { chart: move.chart }),
    ...(!still && SETTLING),
  };
}

/** What a picture is cut to; none is the whole window. Until the chart has loaded, it shows another one's candles. */
async function captureRect({ target }: WindowRequest) {
  const shown = chartView();
  // The result is not needed: `shownView` reads the view afresh below, and its `settling` decides.
  if (shown?.get().loading) await settled(shown);
  if (target === "window") return { rect: null, ...screenState() };
  const view = shownView(". Give a symbol or timeframe to open it, or use set_chart_view first.");
  if (view.settling) {
    const why = `the chart is still loading ${view.symbol} ${view.timeframe} and shows no candles of it yet; try again in a moment`;
    throw refuse("chart_not_pictured", { why });
  }
  const area = document.querySelector(".mk-charts")?.getBoundingClientRect();
  if (!area) throw refuse("chart_not_pictured", { why: "the chart is not on screen" });
  // The shorter side counts: an area of 800 by 40 is refused.
  if (Math.min(area.width, area.height) < LEAST_PICTURE_PX)
    throw refuse("chart_not_pictured", { why: "the chart is too small to capture" });
  const [x, y, width, height] = [area.x, area.y, area.width, area.height].map(Math.round);
  return { rect: { x, y, width, height }, ...view };
}

export const CHART_VIEW_OPS: Ops = {
  view_get: () => shownView("; set_chart_view opens it"),
  view_set: setView,
  rect: captureRect,
};
