import { Fragment, useId, useLayoutEffect, useMemo, useRef, useState } from "react";
import type { ChartLayer } from "./layer.ts";
import { PaneGrips } from "./panes/grips.tsx";
import { Legends } from "./panes/legends.tsx";
import type { CandleChartProps } from "./props.ts";
import { ChartContext } from "./use-chart.ts";
import { ChartView } from "./view/chart-view.ts";
import { ViewControls } from "./view/controls.tsx";
import { HitAreas } from "./view/hit-areas.tsx";
import { AXIS_W } from "./view/layout.ts";
import { Surface } from "./view/surface.tsx";
import { useLastGiven } from "./view/use-last-given.ts";
import "./candle-chart.css";

const NO_LAYERS: readonly ChartLayer[] = [];

interface ShapesProps extends Required<Pick<ChartLayer, "id" | "shapes">> {
  view: ChartView;
}

/** Shapes that the canvas paints while the chart moves skip its frames, and stay hidden until the canvas stops. */
function Shapes({ view: { scene }, id, shapes }: ShapesProps) {
  const painted = scene.usePart(({ standIns }) => standIns.includes(id));
  const resting = scene.usePart(({ standIns, asleep, geo }) => (asleep && standIns.includes(id) ? undefined : geo));
  const geo = useLastGiven(resting, scene.get().geo);
  const drawn = useMemo(() => shapes(geo, AXIS_W), [shapes, geo]);
  return (
    <g className={resting ? undefined : "chart-asleep"} opacity={painted ? 0 : undefined}>
      {drawn}
    </g>
  );
}

/**
 * The price chart: a canvas, an SVG layer for what can be touched, and legends and cards over both. It renders when
 * its props change, and never for a gesture: the view paints by itself, and each part follows the view's scene.
 */
export function CandleChart(props: CandleChartProps) {
  const { layers = NO_LAYERS, onPaneHeight } = props;
  const clipId = useId();
  const [view] = useState(() => new ChartView(props, clipId));
  const box = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => view.mount(box.current!, canvas.current!), [view]);
  useLayoutEffect(() => view.update(props));
  const inHand = layers.find(({ hasPointer }) => hasPointer);

  return (
    <ChartContext value={view}>
      <div ref={box} className="chart" style={{ height: props.height }}>
        <canvas ref={canvas} />
        <Surface view={view} told={layers.map(({ told }) => told).join("")}>
          <HitAreas view={view} onMenu={props.onMenu} onAxisMenu={props.onAxisMenu} />
          {onPaneHeight && <PaneGrips view={view} onPaneHeight={onPaneHeight} />}
          {layers.map(({ id, shapes, handles }) => (
            <Fragment key={id}>
              {shapes && <Shapes {...{ view, id, shapes }} />}
              {(!inHand || inHand.id === id) && handles}
            </Fragment>
          ))}
        </Surface>
        <Legends
          view={view}
          onStudy={props.onStudy}
          pausedStudies={props.pausedStudies}
          onPausedStudy={props.onPausedStudy}
        />
        <ViewControls view={view} />
        {layers.map(({ id, cards }) => (
          <Fragment key={id}>{cards}</Fragment>
        ))}
      </div>
    </ChartContext>
  );
}
