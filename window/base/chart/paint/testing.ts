/*
 * Supplies a theme, a frame and a canvas with which painters can be run and checked without a
 * browser. A painter draws into `ctx`, and `painted` then lists its fills, strokes and texts in
 * the order of the calls, each with the colour, dash and baseline that held at that moment.
 */
import type { ChartFrame } from "./frame.ts";
import type { Canvas } from "./pixels.ts";
import type { ChartTheme } from "./theme.ts";

/** Each colour is its own name. */
export const THEME: ChartTheme = {
  panel: "panel",
  grid: "grid",
  muted: "muted",
  axis: "axis",
  ink: "ink",
  up: "up",
  down: "down",
  accent: "accent",
  onAccent: "onAccent",
  wash: "wash",
  font: "font",
  draw: ["d0", "d1", "d2", "d3", "d4"],
};

/** A plot of 1000 by 400 in which price p stands at height 400 − p, and bar i in the middle of its slot. */
export function frameOf(changes: Partial<ChartFrame> = {}): ChartFrame {
  // Taken out first because `x` is built on it: with a slot of 20, bar 3 stands at 70. Other
  // changes are spread in last and carry nothing along, so a new `hi` or `plotH` leaves `y` at 400
  // − price unless `y` is given too.
  const slot = changes.slot ?? 10;
  return {
    ...{ width: 1072, height: 424, ratio: 1, axisW: 72, plotW: 1000, top: 0, plotH: 400, bottom: 400 },
    ...{ digits: 0, lo: 0, hi: 400, slot, x: (i) => (i + 0.5) * slot, y: (price) => 400 - price },
    ...{ ticks: [], series: [], panes: [], tags: [], look: {}, timeTicks: [] },
    ...changes,
  };
}

interface Painted {
  how: "fillRect" | "strokeRect" | "fill" | "stroke" | "fillText";
  color: string;
  /** The rectangle, the path's corners or the text's place. */
  at: number[];
  text?: string;
  dash: number[];
  baseline: string;
}

/** A canvas that notes what is painted on it. */
export function notingCanvas(): { ctx: Canvas; painted: Painted[] } {
  const painted: Painted[] = [];
  const state = { fillStyle: "", strokeStyle: "", globalAlpha: 1, textBaseline: "alphabetic", dash: [] as number[] };
  const saved: (typeof state)[] = [];
  let path: number[] = [];
  const note = (how: Painted["how"], at: number[], text?: string) => {
    const color = how.startsWith("fill") ? state.fillStyle : state.strokeStyle;
    painted.push({ how, color, at, text, dash: state.dash, baseline: state.textBaseline });
  };
  const corner = (x: number, y: number) => path.push(x, y);
  const methods = {
    save: () => saved.push({ ...state }),
    restore: () => Object.assign(state, saved.pop()),
    setLineDash: (dash: number[]) => Object.assign(state, { dash }),
    getLineDash: () => state.dash,
    // Six pixels a character whatever the font, so "1234" is 24 wide.
    measureText: (text: string) => ({ width: text.length * 6 }),
    // A new array, not the old one emptied: the notes already taken hold on to the old one.
    beginPath: () => {
      path = [];
    },
    moveTo: corner,
    lineTo: corner,
    fill: () => note("fill", path),
    // Stroking an empty path leaves no note, whereas `fill` notes even an empty one.
    stroke: () => path.length > 0 && note("stroke", path),
    fillRect: (...at: number[]) => note("fillRect", at),
    strokeRect: (...at: number[]) => note("strokeRect", at),
    fillText: (text: string, x: number, y: number) => note("fillText", [x, y], text),
  };
  // Reading looks among the methods, then in the state, and otherwise gives a function that does
  // nothing, so `ellipse` can be called but leaves no trace. There is no trap for setting, so
  // `ctx.fillStyle = …` lands in `state`, where `note` finds it.
  const ctx = new Proxy(state, { get: (_, key) => Reflect.get(methods, key) ?? Reflect.get(state, key) ?? (() => {}) });
  return { ctx: ctx as unknown as Canvas, painted };
}
