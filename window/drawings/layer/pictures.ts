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

/** Labels that stand over one another are at least so far apart. */
const ROW_PX = 12;
/** The foot of a name under its line. */
const UNDER_PX = 13;
/** From this distance on, another line is no nearer to a name than the name's own. */
const NAME_PX = 18;

const STACKS = {
  right: { step: ROW_PX, tries: 6, apart: Infinity },
  box: { step: -ROW_PX, tries: 4, apart: 70 },
};

/** Where labels have gone; none where one is left out. */
type Places = Map<Label, Label[]>;

/**
 * The name of a set's line stands over it, or under it where another line is too near above. Between two others it is left
 * out: it would be taken for the name of one of those.
 */
function nameLines(all: readonly Built[]): Places {
  const places: Places = new Map();
  const lines = all.flatMap(({ drawing, picture: { level, labels } }) =>
    level && !level.beyond ? { y: level.y, name: drawing.set === null ? undefined : labels?.[0] } : [],
  );
  lines.sort((a, b) => a.y - b.y);
  let last = -Infinity;
  for (const [i, { y, name }] of lines.entries()) {
    if (!name) continue;
    const isFar = (other: { y: number } | undefined) => !other || Math.abs(other.y - y) >= NAME_PX;
    const fitsOver = isFar(lines[i - 1]) && name.y - last >= ROW_PX;
    const place = fitsOver ? [name] : isFar(lines[i + 1]) ? [{ ...name, y: y + UNDER_PX }] : [];
    places.set(name, place);
    last = place[0]?.y ?? last;
  }
  return places;
}

/**
 * The labels of sets give way to the names of lines and to each other, and keep the order of what they stand for. Pictures
 * whose labels stay are the same records.
 */
export function stackLabels(all: readonly Built[]): Built[] {
  const places = nameLines(all);
  const placed = [...places.values()].flat();
  const others = all.flatMap(({ drawing, picture }) =>
    drawing.set === null ? [] : (picture.labels ?? []).filter((label) => !places.has(label)),
  );
  for (const [stack, { step, tries, apart }] of Object.entries(STACKS)) {
    const labels = others.filter((label) => label.stack === stack).sort((a, b) => step * (a.y - b.y));
    for (const label of labels) {
      let { y } = label;
      const inTheWay = (other: Label) =>
        other.stack === stack && Math.abs(other.x - label.x) < apart && Math.abs(other.y - y) < ROW_PX;
      for (let tried = 0; tried < tries && placed.some(inTheWay); tried++) y += step;
      const moved = y === label.y ? label : { ...label, y };
      placed.push(moved);
      places.set(label, [moved]);
    }
  }
  return all.map((built) => {
    const { drawing, picture } = built;
    const stays = (label: Label) => places.get(label)?.[0] === label || !places.has(label);
    if (!picture.labels || picture.labels.every(stays)) return built;
    return { drawing, picture: { ...picture, labels: picture.labels.flatMap((label) => places.get(label) ?? label) } };
  });
}
