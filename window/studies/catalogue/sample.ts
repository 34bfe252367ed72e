/*
 * Turns a study's result into SVG path data for a thumbnail. sampleOf runs the study on all
 * candles, cuts the plots to the newest bars, fixes the scales and hands one shared Sample to a
 * list of layer functions, which paint into a Sketch from back to front. Studies with a pane of
 * their own leave the lower part of the picture to strip; the others end with marks over the
 * prices. What the result asks to be drawn is indexed over the whole candle list, so layers take
 * `from` into account when they place it.
 */
import { shiftPlot } from "../../../core/studies/catalogue.ts";
import { cleanInputs } from "../../../core/studies/inputs.ts";
import type { Candle, StudyEnv, StudyProfile, StudyResult } from "../../../core/studies/records.ts";
import type { LabelledPlot, StudyDefinition } from "../definitions.ts";
import { HEIGHT, type Point, pen, Sketch, toneColour, WIDTH, wash } from "./sketch.ts";

const PREVIEW_BARS = 72;
const FEWEST_BARS = 30;
const EDGE = 4;
/**
 * Heights within the picture: prices end at 94, the dividing line lies at 97 and the study's pane
 * runs from 102 to 152.
 */
const PANE = { prices: 94, line: 97, top: 102, bottom: 152 };

type Values = readonly (number | null)[];
type Scale = (value: number) => number;

/** What the layers share. Bars are counted from the first that is drawn; the result counts from `from` bars before. */
interface Sample {
  def: StudyDefinition;
  result: StudyResult;
  candles: readonly Candle[];
  /**
   * With 500 candles this is 428, so index 430 of the result is bar 2 here.
   */
  from: number;
  /**
   * By plot key, already shifted and cut, so index 0 is the first drawn bar, unlike the arrays in
   * `result`.
   */
  values: Record<string, Values>;
  step: number;
  height: number;
  x(bar: number): number;
  y: Scale;
}

const figures = (lists: readonly Values[]) => lists.flat().filter((value) => value !== null);
/**
 * Maps `high` to `top`, as y grows downwards in SVG: scale(0, 100, 102, 152) puts 75 at 114.5. The
 * two values must differ, or it divides by zero; both callers widen a flat range first.
 */
const scale =
  (low: number, high: number, top: number, bottom: number): Scale =>
  (value) =>
    top + ((high - value) / (high - low)) * (bottom - top);
/**
 * Nulls keep their place, so an index is still a bar number and lines break at the gaps.
 */
const pointsOf = (s: Sample, key: string, y = s.y) =>
  s.values[key].map((value, bar): Point | null => (value === null ? null : [s.x(bar), y(value)]));
/**
 * The left side of the bar's slot, not its centre. Whatever began before the first drawn bar
 * starts at bar 0.
 */
const leftEdge = (s: Sample, index: number) => s.x(Math.max(0, index - s.from)) - s.step / 2;
/**
 * Drops what ended before the first drawn bar; a null end is open and stays. The start needs no
 * test, because leftEdge clamps it.
 */
const inSight = <T extends { i2: number | null }>(s: Sample, items: readonly T[] = []) =>
  items.filter(({ i2 }) => i2 === null || i2 >= s.from);

function background(s: Sample, sketch: Sketch): void {
  s.result.draw?.bg?.slice(s.from).forEach((tone, bar) => {
    // Half a step to each side lets the tints of neighbouring bars meet without a gap.
    if (tone !== null) sketch.box(wash(tone, 0.12), [s.x(bar) - s.step / 2, 0], [s.x(bar) + s.step / 2, s.height]);
  });
}

function boxes(s: Sample, sketch: Sketch): void {
  for (const { i1, i2, top, bottom, tone, faded } of inSight(s, s.result.draw?.boxes)) {
    // An open box runs on into the six spare bars that `step` leaves at the right: with 72 candles
    // it ends after bar 76 of 78 slots.
    const right = s.x(i2 === null ? s.candles.length + 4 : i2 - s.from) + s.step / 2;
    const paint = { ...wash(tone, faded ? 0.06 : 0.16), ...pen(tone, 0.8), strokeOpacity: 0.5 };
    sketch.box(paint, [leftEdge(s, i1), s.y(top)], [right, s.y(bottom)], 2);
  }
}

function clouds(s: Sample, sketch: Sketch): void {
  for (const { a, b, up, down } of s.result.draw?.clouds ?? []) {
    const [first, second] = [pointsOf(s, a), pointsOf(s, b)];
    for (let bar = 1; bar < first.length; bar++) {
      const [p, q, r, u] = [first[bar - 1], first[bar], second[bar], second[bar - 1]];
      // One four-sided piece per pair of bars, toned by the right-hand one. A smaller y is higher
      // up, so `up` means that `a` is at or above `b`. A missing corner leaves a gap.
      if (p && q && r && u) sketch.shape(wash(q[1] <= r[1] ? up : down, 0.18), [p, q, r, u]);
    }
  }
}

function band(s: Sample, sketch: Sketch): void {
  const { fill, pane, plots } = s.def;
  if (!fill || pane) return;
  const [upper, lower] = fill.map((key) => pointsOf(s, key).filter((point) => point !== null));
  // Along the upper line and back along the reversed lower one, so that the outline doesn't cross
  // itself.
  sketch.shape(wash(plots.find(({ key }) => key === fill[0])?.color ?? 0, 0.08), [...upper, ...lower.reverse()]);
}

function profiles(s: Sample, sketch: Sketch): void {
  /** A negative `room` draws leftwards. */
  const draw = ({ rows }: StudyProfile, start: number, room: number, gap: number) => {
    // The largest row fills all of `room` and the rest are in proportion: 50 of 200 in a room of
    // 80 is 20 wide. Rows without volume are dropped before the division.
    const most = Math.max(...rows.map(({ vol }) => vol));
    for (const { lo, hi, vol, tone } of rows.filter(({ vol }) => vol > 0)) {
      // The gap is taken off the lower end, but never so much that the bottom passes the top.
      const bottom = Math.max(s.y(hi), s.y(lo) - gap);
      sketch.box(wash(tone, 0.3), [start, s.y(hi)], [start + (vol / most) * room, bottom], 1);
    }
  };
  const { profile, profiles } = s.result.draw ?? {};
  // Hangs from the right margin and grows leftwards, whereas the profiles of spans start at their
  // own left edge.
  if (profile) draw(profile, WIDTH - EDGE, -WIDTH * profile.width, 1);
  for (const span of inSight(s, profiles)) {
    const left = leftEdge(s, span.i1);
    draw(span, left, Math.max(2, (s.x(span.i2 - s.from) + s.step / 2 - left) * span.width), 0.5);
  }
}

const toneOf = ({ open, close }: Candle) => (close >= open ? "up" : "down");

function wicks(s: Sample, sketch: Sketch): void {
  s.candles.forEach((candle, bar) => {
    sketch.line(pen(toneOf(candle), 0.8), [
      [s.x(bar), s.y(candle.high)],
      [s.x(bar), s.y(candle.low)],
    ]);
  });
}

function bodies(s: Sample, sketch: Sketch): void {
  // Six tenths of a step wide, but at least 1.
  const half = Math.max(1, s.step * 0.6) / 2;
  s.candles.forEach((candle, bar) => {
    const tone = toneOf(candle);
    // Rising candles are filled with the surface colour, so they look hollow and cover their wick.
    // That is why wicks are painted before bodies.
    const paint = { ...pen(tone, 0.7), fill: tone === "up" ? "var(--surface)" : toneColour(tone) };
    sketch.box(paint, [s.x(bar) - half, s.y(candle.open)], [s.x(bar) + half, s.y(candle.close)], 0.8);
  });
}

function curve(s: Sample, sketch: Sketch, plot: LabelledPlot, y: Scale, width: number): void {
  const points = pointsOf(s, plot.key, y);
  const tones = s.result.draw?.lineTones?.[plot.key];
  // An evenly coloured line is one path. Otherwise each bar adds its own dot or piece, since the
  // tone may change from bar to bar.
  if (plot.kind === "line" && !tones) {
    sketch.line(pen(plot.color, plot.width ?? width, plot.dash), points);
    return;
  }
  points.forEach((point, bar) => {
    // `lineTones` counts from the first candle of all, hence `from`; a bar without a tone takes
    // the plot's colour.
    const tone = tones?.[s.from + bar] ?? plot.color;
    if (point && plot.kind === "dots") sketch.dot(wash(tone, 1), point, 1.4);
    else if (point && points[bar - 1]) sketch.line(pen(tone, plot.width ?? width), [points[bar - 1], point]);
  });
}

/** A plot that begins hidden is no part of what the user is about to see. */
const shownPlots = (def: StudyDefinition) => def.plots.filter((plot) => !plot.hide);
/**
 * Used both for drawing and for the price range, so a plot that isn't drawn can't flatten the
 * candles.
 */
const overPrices = (def: StudyDefinition) => (def.pane ? [] : shownPlots(def).filter(({ kind }) => kind !== "hist"));

function plots(s: Sample, sketch: Sketch): void {
  for (const plot of overPrices(s.def)) curve(s, sketch, plot, s.y, 1.5);
}

function levelLines(s: Sample, sketch: Sketch): void {
  for (const { v, i1, i2, tone, dash } of inSight(s, s.result.draw?.hlines)) {
    const right = i2 === null ? WIDTH - EDGE : s.x(i2 - s.from);
    sketch.line({ ...pen(tone, 1, dash ? 1 : 0), strokeOpacity: 0.85 }, [
      [leftEdge(s, i1), s.y(v)],
      [right, s.y(v)],
    ]);
  }
}

/**
 * With `dir` 1 the triangle sits below the value and points up; with -1 it sits above and points
 * down. strip passes its own scale as `y`.
 */
function marks(s: Sample, sketch: Sketch, y = s.y): void {
  for (const { i, v, dir, tone } of s.result.draw?.marks?.filter(({ i }) => i >= s.from) ?? []) {
    const [x, tip] = [s.x(i - s.from), y(v) + 5 * dir];
    sketch.shape(wash(tone, 1), [
      [x, tip],
      [x + 3.5, tip + 6 * dir],
      [x - 3.5, tip + 6 * dir],
    ]);
  }
}

function strip(s: Sample, sketch: Sketch): void {
  const { def, result } = s;
  const levels = def.levels?.(cleanInputs(def)) ?? [];
  // The levels count towards the range, so without a fixed one their lines still fall inside the
  // pane.
  const all = figures([levels, ...shownPlots(def).map(({ key }) => s.values[key])]);
  const [least, most] = def.range ?? [Math.min(...all), Math.max(...all)];
  // A flat range is widened by one each way: 5 to 5 becomes 4 to 6.
  const [low, high] = least === most ? [least - 1, most + 1] : [least, most];
  const y = scale(low, high, PANE.top, PANE.bottom);
  // Where histogram bars stand. If zero is outside the range they start from the nearer edge: for
  // 20 to 80 that is 20.
  const zero = y(Math.min(high, Math.max(low, 0)));

  sketch.line({ stroke: "var(--line)" }, [
    [0, PANE.line],
    [WIDTH, PANE.line],
  ]);
  const faint = { stroke: "var(--ink-3)", strokeOpacity: 0.6, strokeDasharray: "2 3" };
  for (const level of levels)
    sketch.line(faint, [
      [EDGE, y(level)],
      [WIDTH - EDGE, y(level)],
    ]);
  for (const plot of shownPlots(def)) {
    if (plot.kind !== "hist") {
      curve(s, sketch, plot, y, 1.4);
      continue;
    }
    s.values[plot.key].forEach((value, bar) => {
      if (value === null) return;
      // The result's own tone, where there is one, decides over the sign of the value. It matters
      // only for signed plots.
      const up = result.tone ? result.tone[s.from + bar] > 0 : value >= 0;
      const paint = wash(plot.signed ? (up ? "up" : "down") : plot.color, 0.6);
      sketch.box(paint, [s.x(bar) - s.step * 0.3, zero], [s.x(bar) + s.step * 0.3, y(value)], 0.8);
    });
  }
  marks(s, sketch, y);
}

/**
 * The order is from back to front; sampleOf adds strip or marks as the last.
 */
const LAYERS = [background, boxes, clouds, band, profiles, wicks, bodies, plots, levelLines];

/** A study with its default inputs on the newest candles, as paths; none while there are too few candles. */
export function sampleOf(def: StudyDefinition, all: readonly Candle[], env: StudyEnv): Sketch["paths"] | undefined {
  if (all.length < FEWEST_BARS) return undefined;
  // Calculated on all candles and cut afterwards, so that long averages have their history by the
  // first drawn bar.
  const result = def.calc(all, cleanInputs(def), env);
  const from = Math.max(0, all.length - PREVIEW_BARS);
  const candles = all.slice(from);
  // Shifted before the cut, as a shift can move values across it. A negative shift counts as 0.
  const moved = (key: string) => shiftPlot(result.plots[key] ?? [], Math.max(0, result.draw?.shift?.[key] ?? 0));
  const values = Object.fromEntries(def.plots.map(({ key }) => [key, moved(key).slice(from)]));

  const prices = figures([
    ...candles.map(({ high, low }) => [high, low]),
    ...overPrices(def).map(({ key }) => values[key]),
  ]);
  const [low, high] = [Math.min(...prices), Math.max(...prices)];
  // Six percent of free space above and below; when all prices are equal it is 1, which keeps the
  // scale from dividing by zero.
  const margin = (high - low) * 0.06 || 1;
  const height = def.pane ? PANE.prices : HEIGHT;
  // Six bars more than there are candles leave room at the right: 72 candles give 260 / 78, about
  // 3.3 a bar.
  const step = (WIDTH - 2 * EDGE) / (candles.length + 6);
  const x = (bar: number) => EDGE + (bar + 0.5) * step;
  const y = scale(low - margin, high + margin, EDGE, height - EDGE);

  const sketch = new Sketch();
  for (const layer of [...LAYERS, def.pane ? strip : marks]) {
    sketch.nextLayer();
    layer({ def, result, candles, from, values, step, height, x, y }, sketch);
  }
  return sketch.paths;
}
