import { useLayoutEffect, useMemo, useState } from "react";
import type { ChartLine } from "../chart-line.ts";
import type { PriceScale } from "../scales/price-scale.ts";
import type { ChartView } from "../view/chart-view.ts";
import { remembered } from "../view/remembered.ts";
import { arrangeLines } from "./arrange.ts";
import type { ArrangedLines, TradeLineMode } from "./group-lines.ts";
import { findLine, type HandState, LineHand } from "./line-hand.ts";
import type { LineActions, LineProps } from "./line-props.ts";

const NO_LINES: readonly ChartLine[] = [];

/** A chart's lines with the hand on them. A new record comes only with other lines, another mode or other digits. */
export interface ChartLines {
  lines: readonly ChartLine[];
  mode: TradeLineMode;
  digits: number;
  hand: LineHand;
  arranged(scale: PriceScale, state: HandState): ArrangedLines;
  /** For the painter. */
  painted: (scale: PriceScale) => readonly ChartLine[];
}

export interface LinePartProps {
  view: ChartView;
  lines: ChartLines;
  actions: LineActions;
}

/** `touchable`: no drawing tool has the pointer. */
export function useChartLines(props: LineProps, digits: number, touchable: boolean, repaint: () => void): ChartLines {
  const { lines = NO_LINES, tradeMode: mode = "all" } = props;
  const [hand] = useState(() => new LineHand());
  useLayoutEffect(() => hand.state.subscribe(repaint), [hand, repaint]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was touched is gone or elsewhere after either change
  useLayoutEffect(() => hand.state.set({}), [hand, mode, touchable]);

  // A position may be closed under the hand, and an element that goes tells of no release.
  useLayoutEffect(() => {
    const { drag, picked } = hand.state.get();
    if (drag && !findLine(lines, drag.id)) hand.cancel();
    if (picked && !lines.some(({ owner }) => owner === picked)) hand.pick(undefined);
  }, [hand, lines]);

  return useMemo(() => {
    const arranged = remembered(({ y }: PriceScale, state: HandState) =>
      arrangeLines(lines, mode, { y, digits }, state),
    );
    return { lines, mode, digits, hand, arranged, painted: (scale) => arranged(scale, hand.state.get()).draw };
  }, [lines, mode, digits, hand]);
}
