/*
 * Draws the executions on the chart as triangles and shows a text for the one nearest to the
 * pointer. ExecLayer turns the executions into shapes and joins them into one path for each side,
 * with a wider hit path over them. Pointer moves on that path write into the tip store, and
 * ExecTip, which is rendered apart from the layer, reads the store and places the text. Without a
 * store, or while the chart is moving, there is no hit path.
 */
import { type PointerEvent, useEffect } from "react";
import type { Store } from "../../state/store.ts";
import { labelsClipId } from "../geometry.ts";
import type { ChartView } from "../view/chart-view.ts";
import { PLOT_TOP } from "../view/layout.ts";
import { within } from "../view/numbers.ts";
import { type ExecMark, execMarkTip } from "./exec-marks.ts";
import { type ExecShape, execShapes } from "./exec-shapes.ts";

const TIP_W = 280;
/** Bars narrower than this have no room for a count. */
const COUNT_SLOT_PX = 16;

export interface OpenTip {
  x: number;
  y: number;
  text: string;
}

type ExecTipStore = Store<OpenTip | null>;

interface LayerProps {
  view: ChartView;
  execs: readonly ExecMark[];
  /** Absent while the marks are only to be seen. */
  tip?: ExecTipStore;
}

/**
 * With x 100 and halfWidth 4 the point stands at 100 and the base runs from 96 to 104.
 */
const triangle = ({ x, tip, base, halfWidth }: ExecShape) => `M${x} ${tip}L${x - halfWidth} ${base}h${2 * halfWidth}z`;

/** One path a side, however many executions there are: a drag changes three attributes. */
export function ExecLayer({ view: { scene }, execs, tip }: LayerProps) {
  const geo = scene.usePart((now) => now.geo);
  const win = scene.usePart((now) => now.win);
  const moving = scene.usePart((now) => now.moving);
  const shapes = execShapes(execs, scene.get());
  const side = (which: string) =>
    shapes.reduce((d, shape) => (shape.group.side === which ? d + triangle(shape) : d), "");

  // biome-ignore lint/correctness/useExhaustiveDependencies: the tip goes when its mark moves away under the pointer
  useEffect(() => () => tip?.set(null), [tip, win]);

  const hitW = Math.max(6, geo.slot);
  // Three pixels are added at either end, whichever way the triangle points: a tip at 200 and a
  // base at 210 give a box from 197 to 213.
  const hitBox = ({ x, tip, base }: ExecShape) =>
    `M${x - hitW / 2} ${Math.min(tip, base) - 3}h${hitW}v${Math.abs(base - tip) + 6}h${-hitW}z`;

  function showTip(event: PointerEvent) {
    const { px, py } = geo.local(event);
    const away = (shape: ExecShape) => Math.hypot(shape.x - px, (shape.tip + shape.base) / 2 - py);
    // This reduce has no start value and would throw on an empty list, but with no shapes the hit
    // path is empty and gets no pointer events. Of two marks equally near, the earlier one wins.
    const { group, x, base, tip: point } = shapes.reduce((best, shape) => (away(shape) < away(best) ? shape : best));
    // Six pixels past the base, on the side away from the point.
    tip?.set({ x, y: base + Math.sign(base - point) * 6, text: execMarkTip(group, geo.digits) });
  }

  return (
    <g className="chart-execs" clipPath={`url(#${labelsClipId(geo)})`}>
      <path data-side="BUY" d={side("BUY")} />
      <path data-side="SELL" d={side("SELL")} />
      {geo.slot >= COUNT_SLOT_PX &&
        shapes.map(
          ({ group, x, tip, base }) =>
            group.execs.length > 1 && (
              <text key={`${group.index} ${group.side}`} x={x} y={base > tip ? base + 11 : base - 4}>
                {group.execs.length}
              </text>
            ),
        )}
      {tip && !moving && (
        <path
          className="chart-hit"
          d={shapes.map(hitBox).join("")}
          onPointerMove={showTip}
          onPointerLeave={() => tip.set(null)}
        />
      )}
    </g>
  );
}

export function ExecTip({ view, tip }: { view: ChartView; tip: ExecTipStore }) {
  const shown = tip.use();
  if (!shown) return null;
  const { plotW, plotBottom } = view.scene.get().layout;
  // In a plot 1000 wide, a mark at 100 gives 0 instead of -40, and one at 950 gives 720 instead of
  // 810. The inner max keeps the upper bound from going below 0 in a plot narrower than the tip.
  const left = within(shown.x - TIP_W / 2, 0, Math.max(0, plotW - TIP_W));
  return (
    <p
      className="chart-exec-tip chart-card"
      role="tooltip"
      style={{ left, top: within(shown.y, PLOT_TOP, plotBottom - 70), width: TIP_W }}
    >
      {shown.text}
    </p>
  );
}
