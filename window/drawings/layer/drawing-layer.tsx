// biome-ignore-all lint/a11y/noStaticElementInteractions: this is for the pointer; the keys are the surface's
import { type MouseEvent, type PointerEvent, useLayoutEffect, useMemo, useRef } from "react";
import type { ChartDrawing } from "../../../shared/drawings.ts";
import type { ChartGeometry, PagePoint } from "../../base/chart/geometry.ts";
import { capture } from "../../base/chart/view/pointer.ts";
import type { DrawingEditor } from "../editor.ts";
import { lockAll } from "../prefs.ts";
import { type DrawingLook, Drawn } from "./drawn.tsx";
import { at } from "./figure.tsx";
import { DrawingHand, type Stage } from "./hand.ts";
import { DrawingKeys } from "./keys.ts";
import { Preview } from "./preview.tsx";
import { useSurface } from "./use-surface.ts";

export interface DrawingLayerProps extends Stage, DrawingLook {
  editor: DrawingEditor;
  axisW: number;
  onMenu(id: number, at: PagePoint): void;
}

/** The number that a mark of the pressed element, or of one around it, holds. */
function marked({ target }: MouseEvent, name: "drawing" | "grip"): number | null {
  const text = target instanceof Element && target.closest(`[data-${name}]`)?.getAttribute(`data-${name}`);
  return text ? Number(text) : null;
}

/** The selection bar lies within this distance of the plot's foot, or of its head. */
const BAR_ROOM_PX = 110;

/** Whether the selection bar would cover a point of the drawing where it usually lies, and none at the plot's head. */
function liesLow(drawing: ChartDrawing | undefined, { y, top, plotH }: ChartGeometry): boolean {
  const near = (edge: number) => drawing?.points.some(({ p }) => Math.abs(y(p) - edge) < BAR_ROOM_PX) ?? false;
  return near(top + plotH) && !near(top);
}

function Pen({ keys }: { keys: DrawingKeys }) {
  const pen = keys.pen.use();
  return pen && <path className="dw-pen" d="M-10 0h7M3 0h7M0-10v7M0 3v7" transform={at(pen.x, pen.y)} />;
}

/** Draws a symbol's drawings over the plot, and lets the user make, select, move and reshape them. */
export function DrawingLayer(props: DrawingLayerProps) {
  const { editor, geo, axisW, drawings, aiMarks, fibColors, onMenu } = props;
  const layer = useRef<SVGGElement>(null);
  const stage = useRef(props);
  stage.current = props;
  const hand = useMemo(() => new DrawingHand(editor, () => stage.current), [editor]);
  const keys = useMemo(() => new DrawingKeys(hand), [hand]);
  useSurface(layer, hand, keys, geo, onMenu);

  const drafted = hand.draft.usePart((draft) => draft?.kind ?? null);
  const tool = editor.tool.use() ?? drafted;
  const selected = editor.selected.usePart((drawing) => drawing?.id);
  const drag = hand.drag.use();
  const inHand = hand.measurement.usePart(Boolean) || Boolean(tool || drag);
  useLayoutEffect(() => editor.inHand.set(inHand), [editor, inHand]);
  // Ask the store for the drawing: it may have been stored, and got its id, since it was taken.
  const held = drag?.points ? editor.drawings.find(drag.drawing.id) : undefined;
  const resting = useMemo(() => drawings.filter(({ id }) => id !== held?.id), [drawings, held]);
  const scene = { geo, axisW, selected, aiMarks, fibColors, lockAll: lockAll.use(), grip: keys.grip.use() };

  function spotOf(event: PagePoint) {
    const { px, py } = geo.local(event);
    return { x: px, y: py };
  }

  function onPointerDown(event: PointerEvent) {
    if (event.button !== 0) return;
    const drawing = editor.drawings.find(marked(event, "drawing") ?? 0);
    if (tool) hand.press(spotOf(event), tool);
    else if (drawing) hand.take(drawing, marked(event, "grip"), spotOf(event));
    // The layer captures the pointer, since the pressed element may be gone before the release.
    capture(event);
  }

  function onContextMenu(event: MouseEvent) {
    event.preventDefault();
    const id = marked(event, "drawing");
    hand.abandon();
    if (tool) editor.pick(null);
    else if (id !== null) {
      editor.select(id);
      onMenu(id, event);
    }
  }

  return (
    <g
      ref={layer}
      className="drawing-layer"
      data-busy={tool ? "drawing" : drag ? "moving" : undefined}
      data-low={
        liesLow(
          drawings.find(({ id }) => id === selected),
          geo,
        ) || undefined
      }
      onPointerDown={onPointerDown}
      onPointerMove={(event) => (hand.drag.get() || hand.draft.get()) && hand.move(spotOf(event))}
      onPointerUp={(event) => event.button === 0 && hand.release(spotOf(event))}
      onPointerCancel={() => (hand.drag.get() ? hand.drop() : hand.abandon())}
      onContextMenu={onContextMenu}
    >
      <Drawn {...scene} drawings={resting} />
      {held && drag?.points && <Drawn {...scene} drawings={[{ ...held, points: drag.points }]} />}
      <g className="drawn" clipPath={`url(#${geo.clipId})`}>
        <Preview hand={hand} geo={geo} fibColors={fibColors} />
        {tool && <Pen keys={keys} />}
      </g>
      {tool && <rect className="dw-capture" width={geo.plotW} height={geo.top + geo.plotH} />}
    </g>
  );
}
