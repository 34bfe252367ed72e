import { type ChartDrawing, type DrawingPoint, isFreehandKind } from "../../../shared/drawings.ts";
import type { ChartGeometry } from "../../base/chart/geometry.ts";
import { KINDS } from "../kinds/index.ts";
import type { Kind } from "../kinds/kind.ts";
import type { Label, Picture, Spot } from "../kinds/parts/picture.ts";
import type { DrawingTool } from "../record.ts";

/** A label or a note's box reaches at most this far from its point. */
const BESIDE_PX = 330;
const ABOVE_PX = 50;
const PILED_PX = 8;

/** All that a picture depends on. */
export type Sketch = Pick<ChartDrawing, "points" | "text" | "width" | "set"> & { kind: DrawingTool };

export interface Built {
  drawing: ChartDrawing;
  picture: Picture;
}

/** Searching the candles is the dear part of placing a point, and a pan or a zoom doesn't change its answer. */
const barsKept = new WeakMap<DrawingPoint[], { by: ChartGeometry["indexOfTime"]; bars: number[] }>();

/**
 * What lies within one candle's time stands at that candle's middle. Lines that lead on from there stay where an alert
 * reads them, and a stroke where the hand drew it.
 */
function barsOf(points: DrawingPoint[], tool: DrawingTool, { barAt, indexOfTime }: ChartGeometry): number[] {
  const bars = points.map(({ t }) => indexOfTime(t));
  const { reach, spans } = KINDS[tool];
  const staysThere = isFreehandKind(tool) || (reach === "anywhere" && spans);
  const candle = barAt(points[0].t);
  if (staysThere || points.some(({ t }) => barAt(t) !== candle)) return bars;
  const middle = (Math.min(...bars) + Math.max(...bars)) / 2;
  return bars.map((bar) => candle + bar - middle);
}

export function spotsOf(points: DrawingPoint[], tool: DrawingTool, geo: ChartGeometry): Spot[] {
  const { indexOfTime, x, y } = geo;
  let kept = barsKept.get(points);
  if (kept?.by !== indexOfTime) {
    kept = { by: indexOfTime, bars: barsOf(points, tool, geo) };
    barsKept.set(points, kept);
  }
  return kept.bars.map((bar, i) => ({ x: x(bar), y: y(points[i].p) }));
}

/** Answers whether a drawing can reach the plot, by its times and prices alone. */
function sight(geo: ChartGeometry): (points: DrawingPoint[], reach: Kind["reach"]) => boolean {
  const [from, to] = [-BESIDE_PX, geo.plotW + BESIDE_PX].map((x) => geo.timeOfIndex(geo.indexOfX(x)));
  const [low, high] = [-ABOVE_PX, geo.top + geo.plotH + ABOVE_PX].map(geo.priceOfY).sort((a, b) => a - b);
  return (points, reach) => {
    if (reach === "anywhere") return true;
    if (points.every(({ t }) => t > to)) return false;
    if (reach === "rightward") return true;
    if (points.every(({ t }) => t < from)) return false;
    return reach === "column" || !(points.every(({ p }) => p < low) || points.every(({ p }) => p > high));
  };
}

/** Seen from far out a drawing's labels fall on one another, and none could be read. The first of a pile stays. */
function legible(labels: Label[]): Label[] {
  const kept: Label[] = [];
  for (const label of labels) {
    const under = ({ x, y }: Label) => Math.abs(x - label.x) < PILED_PX && Math.abs(y - label.y) < PILED_PX;
    if (label.stack || !kept.some(under)) kept.push(label);
  }
  return kept;
}

/** For one geometry. Each record is built at most once, and not at all while it is out of sight. */
export function pictureMaker(geo: ChartGeometry, fibColors: boolean): (sketch: Sketch) => Picture | null {
  const inSight = sight(geo);
  const made = new WeakMap<Sketch, Picture | null>();
  return (sketch) => {
    const { points, text, width, set } = sketch;
    const kind = KINDS[sketch.kind];
    let picture = made.get(sketch);
    if (picture === undefined) {
      const shows = inSight(points, kind.reach);
      picture = shows
        ? kind.picture({ points, text, width, set, geo, fibColors, at: spotsOf(points, sketch.kind, geo) })
        : null;
      if (picture?.labels) picture.labels = legible(picture.labels);
      made.set(sketch, picture);
    }
    return picture;
  };
}

/** Those that have something to show, the topmost last. */
export const buildAll = (drawings: readonly ChartDrawing[], pictureOf: (sketch: Sketch) => Picture | null): Built[] =>
  stackLabels(
    drawings.flatMap((drawing) => {
      const picture = pictureOf(drawing);
      return picture ? { drawing, picture } : [];
    }),
  );

const STACKS = {
  right: { step: 12, tries: 6, apart: Infinity },
  box: { step: -12, tries: 4, apart: 70 },
};

/** The labels of sets give way to those drawn before them. Pictures whose labels stay are the same records. */
export function stackLabels(all: readonly Built[]): Built[] {
  const placed: Label[] = [];
  function place(label: Label): Label {
    if (!label.stack) return label;
    const { step, tries, apart } = STACKS[label.stack];
    let { y } = label;
    const inTheWay = (other: Label) =>
      other.stack === label.stack && Math.abs(other.x - label.x) < apart && Math.abs(other.y - y) < 12;
    for (let tried = 0; tried < tries && placed.some(inTheWay); tried++) y += step;
    const moved = y === label.y ? label : { ...label, y };
    placed.push(moved);
    return moved;
  }
  return all.map((built) => {
    const { drawing, picture } = built;
    const labels = drawing.set === null ? undefined : picture.labels?.map(place);
    return labels?.some((label, i) => label !== picture.labels?.[i])
      ? { drawing, picture: { ...picture, labels } }
      : built;
  });
}
