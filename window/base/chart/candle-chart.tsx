import { type ReactNode, useCallback, useId, useLayoutEffect, useMemo, useRef, useState } from "react";
import { store } from "../state/store.ts";
import type { ChartGeometry } from "./geometry.ts";
import { LineLists } from "./lines/line-lists.tsx";
import { LinesLayer } from "./lines/lines-layer.tsx";
import { useChartLines } from "./lines/use-chart-lines.ts";
import { BaselineHandle } from "./marks/baseline-handle.tsx";
import { ExecLayer, ExecTip, type OpenTip } from "./marks/exec-layer.tsx";
import { NewsLayer, type OpenCard, OpenNewsCard } from "./marks/news-layer.tsx";
import { NoteForm, type NotePlace } from "./marks/note-form.tsx";
import { PlusButton } from "./marks/plus-button.tsx";
import { PaneGrips } from "./panes/grips.tsx";
import { Legends } from "./panes/legends.tsx";
import type { AskNote, CandleChartProps } from "./props.ts";
import { ChartView } from "./view/chart-view.ts";
import { ViewControls } from "./view/controls.tsx";
import { HitAreas } from "./view/hit-areas.tsx";
import { AXIS_W } from "./view/layout.ts";
import { Surface } from "./view/surface.tsx";
import { useLastGiven } from "./view/use-last-given.ts";
import "./candle-chart.css";

interface LayerProps {
  view: ChartView;
  render: (geo: ChartGeometry) => ReactNode;
}

/** A layer of the caller's, rendered anew when the geometry moves. */
function OnGeometry({ view: { scene }, render }: LayerProps) {
  return render(scene.usePart((now) => now.geo));
}

/** The drawings' layer sits out the frames in which the chart moves, and stays unseen while the canvas shows them. */
function OnGeometryAtRest({ view: { scene }, render }: LayerProps) {
  const painted = scene.usePart((now) => now.drawingsPainted);
  const resting = scene.usePart((now) => (now.drawingsAsleep ? undefined : now.geo));
  const geo = useLastGiven(resting, scene.get().geo);
  const drawings = useMemo(() => render(geo), [render, geo]);
  return (
    <g className={resting ? undefined : "chart-asleep"} opacity={painted ? 0 : undefined}>
      {drawings}
    </g>
  );
}

/**
 * The price chart: a canvas, an SVG layer for what can be touched, and legends and cards over both. It renders when
 * its props change, and never for a gesture: the view paints by itself, and each layer follows the view's scene.
 */
export function CandleChart(props: CandleChartProps) {
  const { draw, overlay, execs, events, onPaneHeight, onBaseline, onPlus } = props;
  const clipId = useId();
  const [view] = useState(() => new ChartView(props, clipId));
  const box = useRef<HTMLDivElement>(null);
  const canvas = useRef<HTMLCanvasElement>(null);
  const idle = !draw?.tool;
  const lines = useChartLines(props, props.digits, idle, view.repaint);
  useLayoutEffect(() => view.mount(box.current!, canvas.current!), [view]);
  useLayoutEffect(() => view.update({ ...props, arrangeLines: lines.painted }));

  const [newsCard] = useState(() => store<OpenCard | null>(null));
  const [execTip] = useState(() => store<OpenTip | null>(null));
  const [note, setNote] = useState<NotePlace | null>(null);
  const askNote: AskNote = useCallback((point, x, y) => setNote({ point, x, y }), []);

  return (
    <div ref={box} className="chart" style={{ height: props.height }}>
      <canvas ref={canvas} />
      <Surface view={view} drawings={draw?.count ?? 0}>
        <HitAreas view={view} draw={draw} onMenu={props.onMenu} onAxisMenu={props.onAxisMenu} onAskNote={askNote} />
        {onPaneHeight && <PaneGrips view={view} onPaneHeight={onPaneHeight} />}
        {draw && <OnGeometryAtRest view={view} render={(geo) => draw.render(geo, AXIS_W, askNote)} />}
        {overlay && <OnGeometry view={view} render={(geo) => overlay(geo, AXIS_W)} />}
        {idle && onBaseline && props.kind === "baseline" && (
          <BaselineHandle view={view} baseline={props.baseline} onBaseline={onBaseline} />
        )}
        {idle && lines.lines.length > 0 && <LinesLayer view={view} lines={lines} actions={props} />}
        {idle && onPlus && <PlusButton view={view} onPlus={onPlus} />}
        {execs && execs.length > 0 && <ExecLayer view={view} execs={execs} tip={idle ? execTip : undefined} />}
        {idle && events && events.length > 0 && <NewsLayer view={view} events={events} card={newsCard} />}
      </Surface>
      <Legends
        view={view}
        onStudy={props.onStudy}
        pausedStudies={props.pausedStudies}
        onPausedStudy={props.onPausedStudy}
      />
      <ViewControls view={view} />
      <LineLists view={view} lines={lines} actions={props} />
      <ExecTip view={view} tip={execTip} />
      <OpenNewsCard view={view} card={newsCard} offsetMs={props.serverOffsetMs} />
      {draw && note && <NoteForm view={view} place={note} draw={draw} onClose={() => setNote(null)} />}
    </div>
  );
}
