/*
 * Draws the executions as triangles at their candles and shows a tip for the one nearest the
 * pointer. The marks and the hit area each compute the shapes from the chart's scene. The hit area
 * writes to a tip store owned by the layer, and the card reads it, so moving the pointer needs no
 * new marks.
 */
import { type PointerEvent, useEffect, useMemo, useState } from "react";
import { type ChartGeometry, labelsClipId } from "../../base/chart/geometry.ts";
import type { ChartLayer } from "../../base/chart/layer.ts";
import { useChart } from "../../base/chart/use-chart.ts";
import { PLOT_TOP } from "../../base/chart/view/layout.ts";
import { within } from "../../base/chart/view/numbers.ts";
import { type Store, store } from "../../base/state/store.ts";
import { type ExecMark, execMarkTip } from "./exec-marks.ts";
import { type ExecShape, execShapes } from "./exec-shapes.ts";
import "./executions.css";

const TIP_W = 280;
/** Bars narrower than this have no room for a count. */
const COUNT_SLOT_PX = 16;

/**
 * Pixels in the plot; `x` is the middle of the card and `y` its top, before both are kept inside.
 */
interface OpenTip {
  x: number;
  y: number;
  text: string;
}

type ExecTipStore = Store<OpenTip | null>;

interface LayerProps {
  execs: readonly ExecMark[];
  tip: ExecTipStore;
}

/**
 * From the point to one end of the base, then across: x 50.5, tip 100, base 108 and half width 5
 * give "M50.5 100L45.5 108h10z".
 */
const triangle = ({ x, tip, base, halfWidth }: ExecShape) => `M${x} ${tip}L${x - halfWidth} ${base}h${2 * halfWidth}z`;

/**
 * Subscribes to the geometry alone, then reads the whole scene as it stands at that render.
 */
function useShapes(execs: readonly ExecMark[]): { geo: ChartGeometry; shapes: ExecShape[] } {
  const { scene } = useChart();
  const geo = scene.usePart((now) => now.geo);
  return { geo, shapes: execShapes(execs, scene.get()) };
}

/** One path a side, however many executions there are: a drag changes two attributes. */
function Marks({ execs }: Pick<LayerProps, "execs">) {
  const { geo, shapes } = useShapes(execs);
  // Joins the triangles of one side into a single path; a side without executions gives an empty
  // one.
  const side = (which: string) =>
    shapes.reduce((d, shape) => (shape.group.side === which ? d + triangle(shape) : d), "");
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
    </g>
  );
}

/** What of the marks takes the pointer. */
function HitArea({ execs, tip }: LayerProps) {
  // Read only so that the effect below runs its cleanup when the window of bars changes.
  const win = useChart().scene.usePart((now) => now.win);
  const { geo, shapes } = useShapes(execs);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the tip goes when its mark moves away under the pointer
  useEffect(() => () => tip.set(null), [tip, win]);

  // At least 6 px wide, so that marks on narrow bars can still be hit.
  const hitW = Math.max(6, geo.slot);
  const hitBox = ({ x, tip, base }: ExecShape) =>
    `M${x - hitW / 2} ${Math.min(tip, base) - 3}h${hitW}v${Math.abs(base - tip) + 6}h${-hitW}z`;

  function showTip(event: PointerEvent) {
    const { px, py } = geo.local(event);
    const away = (shape: ExecShape) => Math.hypot(shape.x - px, (shape.tip + shape.base) / 2 - py);
    // Boxes of neighbours may overlap, so the nearest middle wins. The reduce has no start value
    // and needs a shape, which holds because without shapes the path is empty and takes no
    // pointer.
    const { group, x, base, tip: point } = shapes.reduce((best, shape) => (away(shape) < away(best) ? shape : best));
    // The card starts 6 px past the base, on the side away from the point: tip 92 and base 100
    // give 106.
    tip.set({ x, y: base + Math.sign(base - point) * 6, text: execMarkTip(group, geo.digits) });
  }

  return (
    <path
      className="chart-hit"
      clipPath={`url(#${labelsClipId(geo)})`}
      d={shapes.map(hitBox).join("")}
      onPointerMove={showTip}
      onPointerLeave={() => tip.set(null)}
    />
  );
}

/**
 * While the chart moves there is no hit area, and unmounting it also clears the tip.
 */
function HitAreaAtRest(props: LayerProps) {
  const moving = useChart().scene.usePart((now) => now.moving);
  return moving ? null : <HitArea {...props} />;
}

function ExecTip({ tip }: Pick<LayerProps, "tip">) {
  const { scene } = useChart();
  const shown = tip.use();
  if (!shown) return null;
  const { plotW, plotBottom } = scene.get().layout;
  // Centred on the mark but kept in the plot: at a width of 600, x 20 gives 0 and x 590 gives 320.
  // A plot narrower than the card gives 0.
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

/** The account's executions, each pointing at its candle. */
export function useExecutionsLayer(execs: readonly ExecMark[] | null): ChartLayer {
  // Made once per mount, so the tip's store outlives a new list of executions.
  const [tip] = useState<ExecTipStore>(() => store<OpenTip | null>(null));
  return useMemo(() => {
    if (!execs?.length) return { id: "executions" };
    const marks = <Marks execs={execs} />;
    return {
      id: "executions",
      // Hands back the same element each time, so React can skip the marks unless the scene part
      // they subscribe to changes.
      shapes: () => marks,
      handles: <HitAreaAtRest {...{ execs, tip }} />,
      cards: <ExecTip tip={tip} />,
    };
  }, [execs, tip]);
}
