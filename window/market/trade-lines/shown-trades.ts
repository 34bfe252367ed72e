import { useLayoutEffect, useMemo, useState } from "react";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import type { Area } from "../../base/chart/layer.ts";
import { inPlot } from "../../base/chart/lines/price-lines.ts";
import type { PriceScale } from "../../base/chart/scales/price-scale.ts";
import { remembered } from "../../base/chart/view/remembered.ts";
import { arrangeLines } from "./arrange.ts";
import { crowdsAmong, labelledLines } from "./crowds.ts";
import type { ArrangedLines, TradeLineMode } from "./group-lines.ts";
import type { TradeLook } from "./line-style.ts";
import { leftBadge } from "./rows.ts";
import { type TouchableParts, touchableParts } from "./touchable.ts";
import { findLine, type HandState, TradeHand } from "./trade-hand.ts";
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
  arranged(scale: PriceScale, state: HandState): ArrangedLines;
  /** Those of the painted lines that have a label, the most important first. */
  labelled(scale: PriceScale, state: HandState): readonly TradeLine[];
  /** The badges of crowds that stand among the labels at the left edge. */
  badges(scale: PriceScale, state: HandState): readonly Area[];
  touchable(scale: PriceScale, plotW: number, state: HandState): TouchableParts;
}

/** `movable` and `closable`: what may be done with the lines. */
export function useShownTrades(input: TradesInput, movable: boolean, closable: boolean): ShownTrades {
  const { lines, mode, look } = input;
  const labels = mode === "compact" ? "compact" : look.labelSide === "left" ? "left" : "right";
  const [hand] = useState(() => new TradeHand());

  // If a position closes while its line is dragged, the line is gone and reports no release: end the drag.
  useLayoutEffect(() => {
    const { drag, picked } = hand.state.get();
    if (drag && !findLine(lines, drag.id)) hand.price.cancel();
    if (picked && !lines.some(({ owner }) => owner === picked)) hand.pick(undefined);
  }, [hand, lines]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what was touched is elsewhere in another mode
  useLayoutEffect(() => hand.state.set({}), [hand, mode]);

  return useMemo(() => {
    const arranged = remembered((scale: PriceScale, state: HandState) => arrangeLines(lines, mode, scale, state));
    const crowds = (scale: PriceScale, state: HandState) =>
      movable ? crowdsAmong(arranged(scale, state).draw, { y: scale.y, holds: (y) => inPlot(scale, y) }) : [];
    const labelled = (scale: PriceScale, state: HandState) =>
      labelledLines(arranged(scale, state).draw, crowds(scale, state), state);
    const badges = (scale: PriceScale, state: HandState) =>
      labels === "right"
        ? crowds(scale, state).map(({ members }) => leftBadge(members.map(({ price }) => scale.y(price))))
        : [];
    const touchable = remembered((scale: PriceScale, plotW: number, state: HandState) =>
      touchableParts(lines, arranged(scale, state), labelled(scale, state), crowds(scale, state), {
        ...{ scale, plotW, state, labels, movable, closable },
      }),
    );
    return { lines, hand, arranged, labelled, badges, touchable };
  }, [lines, mode, hand, labels, movable, closable]);
}
