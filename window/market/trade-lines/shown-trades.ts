/*
 * Keeps one hand per chart and derives from its state what is painted and what can be touched.
 * Lines are arranged first, then crowds are found among them, then labels are placed, and the
 * touchable parts are built from all three. Painting and touching use the same `placed`, so a
 * label is taken where it is drawn. The functions take scale and state as arguments, so a drag or
 * a hover needs no new record.
 */
import { useLayoutEffect, useMemo, useState } from "react";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import type { Area } from "../../base/chart/layer.ts";
import { textWidth } from "../../base/chart/lines/label-width.ts";
import { inPlot } from "../../base/chart/lines/price-lines.ts";
import type { PriceScale } from "../../base/chart/scales/price-scale.ts";
import { remembered } from "../../base/chart/view/remembered.ts";
import { arrangeLines } from "./arrange.ts";
import { crowdsAmong, labelledLines } from "./crowds.ts";
import type { ArrangedLines, TradeLineMode } from "./group-lines.ts";
import type { TradeLook } from "./line-style.ts";
import { inSight, type PlacedLabel, placeLabels } from "./place-labels.ts";
import { leftBadge } from "./rows.ts";
import { type TouchableParts, touchableParts } from "./touchable.ts";
import { type HandState, TradeHand } from "./trade-hand.ts";
import type { TradeLine } from "./trade-line.ts";

/** What a chart shows of trades. */
export interface TradesInput {
  lines: readonly TradeLine[];
  mode: TradeLineMode;
  look: TradeLook;
  /** Where another layer writes at the left edge. */
  taken?: (geo: ChartGeometry) => readonly Area[];
}

/** A chart's trades with the hand on them. A new record comes only when something else is to be shown. */
export interface ShownTrades {
  lines: readonly TradeLine[];
  hand: TradeHand;
  /**
   * The lines to draw and their groups, before any label has a place.
   */
  arranged(scale: PriceScale, state: HandState): ArrangedLines;
  placed(scale: PriceScale, geo: ChartGeometry, state: HandState): readonly PlacedLabel[];
  touchable(scale: PriceScale, geo: ChartGeometry, state: HandState): TouchableParts;
}

/** `movable` and `closable`: what may be done with the lines. */
export function useShownTrades(input: TradesInput, movable: boolean, closable: boolean): ShownTrades {
  const { lines, mode, taken } = input;
  // Compact mode overrides the side from the look. For the buttons "split" counts as "right",
  // while placeLabels still gets the side as it was set.
  const labelSide = mode === "compact" ? "compact" : input.look.labelSide;
  const labels = labelSide === "split" ? "right" : (labelSide ?? "right");
  const [hand] = useState(() => new TradeHand());

  useLayoutEffect(() => {
    const { picked } = hand.state.get();
    // A trade that is gone can't stay picked; this also clears the selection and closes the list.
    if (picked && !lines.some(({ owner }) => owner === picked)) hand.pick(undefined);
  }, [hand, lines]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what was touched is elsewhere in another mode
  useLayoutEffect(() => hand.state.set({}), [hand, mode]);

  return useMemo(() => {
    const arranged = remembered((scale: PriceScale, state: HandState) => arrangeLines(lines, mode, scale, state));
    // Crowds serve only to choose a line to act on, so without movable lines there are none and
    // each label is placed for itself.
    const crowds = (scale: PriceScale, state: HandState) =>
      movable ? crowdsAmong(arranged(scale, state), { y: scale.y, holds: (y) => inPlot(scale, y) }) : [];
    const placed = (scale: PriceScale, geo: ChartGeometry, state: HandState) => {
      const near = crowds(scale, state);
      // With labels at the right the badges stand at the left edge, where labels must keep clear
      // of them.
      const badges =
        labels === "right" ? near.map(({ lines }) => leftBadge(lines.map((one) => scale.y(one.price)))) : [];
      const named = inSight(labelledLines(arranged(scale, state).draw, near, state), scale);
      return placeLabels(named, geo, labelSide, textWidth, [...badges, ...(taken?.(geo) ?? [])]);
    };
    const touchable = remembered((scale: PriceScale, geo: ChartGeometry, state: HandState) => {
      return touchableParts(lines, arranged(scale, state), placed(scale, geo, state), crowds(scale, state), {
        ...{ scale, plotW: geo.plotW, state, labels, movable, closable },
      });
    });
    // A caller that passes a new `taken` function on each render gets a new record each time, and
    // with it a new painting.
    return { lines, hand, arranged, placed, touchable };
  }, [lines, mode, hand, labels, labelSide, taken, movable, closable]);
}
