/*
 * Turns a chart's trades into two layers: one with the painted lines and the rows by which they
 * are taken, one with the buttons, badges and lists. Both share one record from useShownTrades and
 * so one hand: a press in either layer changes its state, and useTouched works out the parts again
 * from it. Rows and Buttons are memoized, but subscribe to the hand themselves. Leaving the rows'
 * layer resets the hand, which ends a drag, a selection and an open list together.
 */
import { memo, useLayoutEffect, useMemo, useRef } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { labelWidth } from "../../base/chart/lines/label-width.ts";
import { PlotBox, PlotButton } from "../../base/chart/lines/plot-button.tsx";
import type { PriceScale } from "../../base/chart/scales/price-scale.ts";
import { useChart, useRestingScale } from "../../base/chart/use-chart.ts";
import { usePressOutside } from "../../base/chart/view/use-press-outside.ts";
import { useLayer } from "../../base/widgets/layers.ts";
import type { TradeLineActions } from "./actions.ts";
import { LineLists } from "./line-lists.tsx";
import { tradePainting } from "./paint-lines.ts";
import { isActive, type LineRow } from "./rows.ts";
import { type ShownTrades, type TradesInput, useShownTrades } from "./shown-trades.ts";
import type { GroupLabel } from "./touchable.ts";
import { CrowdBadge, CrowdName, TradeButtons, TradeRow, type TradeStage } from "./trade-rows.tsx";
import "./trade-lines.css";

/** A press on one of these leaves the selection alone. */
const KEEPS_SELECTION = ".chart-lines [data-active], .line-badge, .line-list";

interface HandlesProps extends TradeLineActions {
  trades: ShownTrades;
}

/**
 * Width and scale come in as props, so that a change of either gets past the memo of Rows and
 * Buttons.
 */
type TouchedProps = HandlesProps & { scale: PriceScale; plotW: number };

/**
 * Used by both layers, so that they agree on which rows exist and which one is active. It must run
 * inside a chart, whose geometry it reads.
 */
function useTouched({ trades, scale, plotW, ...actions }: TouchedProps) {
  const { hand, touchable } = trades;
  const state = hand.state.use();
  const parts = touchable(scale, useChart().scene.get().geo, state);
  // The keys are the row objects themselves: a crowd holds the same objects as `rows`, and a
  // copied row would no longer find its crowd.
  const crowdOf = new Map(parts.crowds.flatMap((crowd) => crowd.rows.map((row) => [row, crowd])));
  // In the stage `trades` is the hand, not the record that the props call by this name, and `hand`
  // is the part that drags prices.
  const stage: TradeStage = { ...actions, trades: hand, hand: hand.price, drag: state.drag, scale, plotW };
  return { ...parts, state, stage, crowdOf, active: (row: LineRow) => isActive(row, crowdOf.get(row), state) };
}

/**
 * Each row is drawn in one of two passes, and what comes later in an SVG lies on top. The keys are
 * line ids, so a row keeps its element while its price changes.
 */
const Rows = memo(function Rows(props: TouchedProps) {
  const { rows, crowds, stage, crowdOf, active } = useTouched(props);
  return (
    <>
      {crowds.map((crowd) => (
        <CrowdName key={crowd.id} {...{ crowd, stage }} />
      ))}
      {/* Rows that can be dragged lie over those that can't. */}
      {[false, true].map((drag) =>
        rows
          .filter(({ line }) => Boolean(line.drag) === drag)
          .map((row) => (
            <TradeRow key={row.line.id} {...{ row, stage }} crowd={crowdOf.get(row)} active={active(row)} />
          )),
      )}
    </>
  );
});

/**
 * An invisible press area around a group's label, which opens or closes the group's list. The list
 * is known by the group line's id, the same that `open` is compared with.
 */
function GroupBox({
  label: { line, x, width: text, y },
  stage,
  open,
}: {
  label: GroupLabel;
  stage: TradeStage;
  open: boolean;
}) {
  const { plotW, trades } = stage;
  // The box reaches 8 pixels past the label on both sides: a label of 100 that ends at 792 gives
  // 684 to 800. Without a label it ends at the plot's right end, with its width measured from the
  // text.
  const end = x === undefined ? plotW : x + 8;
  // Never wider than what is left of its end, or the box would start outside the plot.
  const width = Math.min(end, text === undefined ? labelWidth(line.label) + 8 : text + 16);
  return (
    <PlotButton
      className="line-group"
      name={t("{label}. Buka daftar order di kelompok ini", { label: line.label })}
      tip={t("Klik untuk melihat tiap order di kelompok ini")}
      expanded={open}
      onPress={(_, anchor) => trades.toggleList({ id: line.id, anchor })}
    >
      <PlotBox x={end - width} y={y + 2} width={width} height={24} />
    </PlotButton>
  );
}

/**
 * Group boxes come first, then the rows' buttons, then the crowds' badges, so a badge lies over
 * whatever it meets. A row in a crowd gets buttons only while it is active.
 */
const Buttons = memo(function Buttons(props: TouchedProps) {
  const { rows, crowds, groupLabels, state, stage, crowdOf, active } = useTouched(props);
  return (
    <>
      {groupLabels.map((label) => (
        <GroupBox key={label.line.id} label={label} stage={stage} open={state.list?.id === label.line.id} />
      ))}
      {rows.map(
        (row) =>
          row.buttons &&
          // Not even for the keyboard: a crowd's label doesn't tell whose button it would be.
          (active(row) || !crowdOf.has(row)) && (
            <TradeButtons
              key={row.line.id}
              {...{ row, stage }}
              buttons={row.buttons}
              active={active(row)}
              crowd={crowdOf.get(row)}
            />
          ),
      )}
      {crowds.map((crowd) => (
        <CrowdBadge key={crowd.id} crowd={crowd} stage={stage} open={state.list?.id === crowd.id} />
      ))}
    </>
  );
});

const usePlotWidth = (): number => useChart().scene.usePart(({ layout }) => layout.plotW);

function TradeRows(props: HandlesProps) {
  const { scale, className = "" } = useRestingScale();
  const { hand } = props.trades;
  // If another layer takes the pointer, or the last line is gone, no release is reported: end what was under way.
  useLayoutEffect(() => () => hand.state.set({}), [hand]);
  return (
    <g className={`chart-lines ${className}`}>
      <Rows {...props} scale={scale} plotW={usePlotWidth()} />
    </g>
  );
}

function TradeButtonsLayer(props: HandlesProps) {
  const { scale, className = "" } = useRestingScale();
  const { hand } = props.trades;
  const layer = useRef<SVGGElement>(null);
  // Selects a plain yes or no, as the layer has no use for which trade it is.
  const selecting = hand.state.usePart(({ selected }) => selected !== undefined);
  // Leaving the selection also closes the list, but a picked trade stays out of its group, since
  // select doesn't touch `picked`.
  useLayer("beside", layer, () => hand.select(undefined), selecting);
  usePressOutside(KEEPS_SELECTION, () => hand.select(undefined), selecting);
  return (
    <g ref={layer} className={`chart-lines ${className}`}>
      <Buttons {...props} scale={scale} plotW={usePlotWidth()} />
    </g>
  );
}

/**
 * The lines of trades, and their buttons. These are a layer of their own, so that no other line that can be dragged
 * covers a button.
 */
export function useTradeLayers(
  input: TradesInput,
  actions: TradeLineActions,
): [lines: ChartLayer, buttons: ChartLayer] {
  const { lines, look } = input;
  const { onMove, onClose } = actions;
  // An action that isn't given switches off its part: without onMove there are no rows, crowds or
  // buttons, without onClose no close button.
  const trades = useShownTrades(input, onMove !== undefined, onClose !== undefined);
  // The hand's state is read when the painting runs, not when it is made, so hovering or dragging
  // leaves this object the same.
  const painting = useMemo(
    () =>
      tradePainting(
        (scale) => trades.arranged(scale, trades.hand.state.get()).draw,
        (scale, geo) => trades.placed(scale, geo, trades.hand.state.get()),
        look,
      ),
    [trades, look],
  );
  // Without lines the handles are `false`, which React renders as nothing.
  const any = lines.length > 0;
  return [
    { id: "trades", painting, handles: any && <TradeRows {...actions} trades={trades} /> },
    {
      id: "trade-buttons",
      handles: any && <TradeButtonsLayer {...actions} trades={trades} />,
      cards: <LineLists trades={trades} />,
    },
  ];
}
