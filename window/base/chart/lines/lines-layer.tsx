/*
 * Lays pressable SVG shapes over the lines that the canvas paints. The outer layer reads the scene
 * and hands its values to a memoized inner part, which alone follows the hand's whole state, so a
 * drag renders the inner part and not the outer one. There `touchableParts` decides which shapes
 * exist for the given scale and state. Team lines go a separate way and take no part in dragging
 * or selection.
 */
import { memo, useRef } from "react";
import { t } from "../../../../shared/i18n/t.ts";
import { useLayer } from "../../widgets/layers.ts";
import type { ChartLine } from "../chart-line.ts";
import type { PriceScale } from "../scales/price-scale.ts";
import { useLastGiven } from "../view/use-last-given.ts";
import { usePressOutside } from "../view/use-press-outside.ts";
import { AlertLine } from "./alert-line.tsx";
import { labelWidth } from "./label-width.ts";
import type { LineActions } from "./line-props.ts";
import type { LineStage } from "./line-slider.tsx";
import { PlotBox, PlotButton } from "./plot-button.tsx";
import { isActive, type LineRow } from "./rows.ts";
import { TeamLines } from "./team-lines.tsx";
import { touchableParts } from "./touchable.ts";
import { CrowdBadge, TradeButtons, TradeLine } from "./trade-rows.tsx";
import type { ChartLines, LinePartProps } from "./use-chart-lines.ts";
import "./lines.css";

/** A press on one of these leaves the selection alone. */
const KEEPS_SELECTION = ".chart-lines [data-active], .line-badge, .line-list";

function GroupBox({ line, stage, open }: { line: ChartLine; stage: LineStage; open: boolean }) {
  const { plotW, scale, hand } = stage;
  // A text of 100 px gives 100 + 16 + 8 = 124, so in a plot of 800 the box starts at 676 and ends
  // at the plot's right edge. The cap keeps a long label's box from starting left of the plot.
  const width = Math.min(plotW, labelWidth(line.label) + 8);
  return (
    <PlotButton
      className="line-group"
      name={t("{label}. Buka daftar order di kelompok ini", { label: line.label })}
      tip={t("Klik untuk melihat tiap order di kelompok ini")}
      expanded={open}
      onPress={(_, anchor) => hand.toggleList({ id: line.id, anchor })}
    >
      <PlotBox x={plotW - width} y={scale.y(line.price) - 7} width={width} height={24} />
    </PlotButton>
  );
}

interface TouchedProps extends LineActions {
  lines: ChartLines;
  scale: PriceScale;
  plotW: number;
  labelLeft?: boolean;
}

/**
 * Memo compares the props one by one, so `lines` and the callbacks must keep their identity for a
 * render to be spared. The hand's state is read inside and so still gets through.
 */
const Touched = memo(function Touched({ lines, ...where }: TouchedProps) {
  const { hand, digits } = lines;
  const state = hand.state.use();
  const { rows, crowds, alerts, groupLines } = touchableParts(lines, state, where);
  const stage: LineStage = { ...where, hand, digits, drag: state.drag };
  // Keyed by the row objects themselves: the crowds must hold the very rows in `rows`, not copies.
  // A row in no crowd gives undefined.
  const crowdOf = new Map(crowds.flatMap((crowd) => crowd.rows.map((row) => [row, crowd])));
  const active = (row: LineRow) => isActive(row, crowdOf.get(row), state);
  const tradeLine = (row: LineRow) => <TradeLine key={row.line.id} row={row} stage={stage} active={active(row)} />;

  // From the bottom: what only listens, what is dragged, what is pressed. So no line ever covers a button.
  return (
    <>
      {rows.filter(({ line }) => !line.drag).map(tradeLine)}
      {rows.filter(({ line }) => line.drag).map(tradeLine)}
      {alerts.map((line) => (
        <AlertLine key={line.id} line={line} stage={stage} />
      ))}
      {groupLines.map((line) => (
        <GroupBox key={line.id} line={line} stage={stage} open={state.list?.id === line.id} />
      ))}
      {rows.map(
        (row) =>
          row.buttons && (
            <TradeButtons
              key={row.line.id}
              {...{ row, stage }}
              buttons={row.buttons}
              active={active(row)}
              crowded={crowdOf.has(row)}
            />
          ),
      )}
      {crowds.map((crowd) => (
        <CrowdBadge key={crowd.id} crowd={crowd} stage={stage} open={state.list?.id === crowd.id} />
      ))}
    </>
  );
});

/** The part of the SVG layer by which trade, alert and team lines are touched; the canvas paints them. */
export function LinesLayer({ view, lines, actions }: LinePartProps) {
  const { hand } = lines;
  // One by one: the chart's props are new at every quote.
  const { onLineMove, onLineClose, closeTitle, onLineMenu, onAlertAct, onTeamLine } = actions;
  const layer = useRef<SVGGElement>(null);
  const plotW = view.scene.usePart(({ layout }) => layout.plotW);
  const labelLeft = view.scene.usePart(({ props }) => props.look?.labelLeft);
  // While the chart is dragged or flung nothing can be touched, so a hundred rows needn't follow every frame.
  const resting = view.scene.usePart(({ scale, moving }) => (moving ? undefined : scale));
  // `resting` is undefined during a movement, even at the first render, so the scene's present
  // scale goes along as a second value.
  const scale = useLastGiven(resting, view.scene.get().scale);

  // Just whether something is selected: going from one owner to another leaves this true and
  // renders nothing here.
  const selecting = hand.state.usePart(({ selected }) => selected !== undefined);
  useLayer("beside", layer, () => hand.select(undefined), selecting);
  // Deselecting also closes an open list, so `.line-list` has to be among the exceptions, or a
  // press on a row's button could close the list before its click.
  usePressOutside(KEEPS_SELECTION, () => hand.select(undefined), selecting);

  // Team lines stay outside the group that falls asleep, and follow the scene's scale by
  // themselves. They come first and so lie beneath the other shapes.
  const team = lines.lines.filter((line) => line.team);
  return (
    <g ref={layer} className="chart-lines">
      {team.length > 0 && <TeamLines view={view} lines={team} digits={lines.digits} onTeamLine={onTeamLine} />}
      <g className={resting ? undefined : "chart-asleep"}>
        <Touched
          {...{ onLineMove, onLineClose, closeTitle, onLineMenu, onAlertAct }}
          {...{ lines, plotW, labelLeft, scale }}
        />
      </g>
    </g>
  );
}
