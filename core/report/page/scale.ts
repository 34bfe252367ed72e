import { ct } from "../../text/ct.ts";
import { fmt } from "./format.ts";

const SLACK = 1e-9;

/** Round values at whole steps that cover lo to hi, in about `target` steps. */
export function ticks(lo: number, hi: number, target: number): number[] {
  if (lo === hi) return ticks(lo - 1, hi + 1, target);
  const raw = (hi - lo) / target;
  const magnitude = 10 ** Math.floor(Math.log10(raw));
  const norm = raw / magnitude;
  const step = magnitude * (norm >= 5 ? 10 : norm >= 2 ? 5 : 2);
  const [first, last] = [Math.floor(lo / step + SLACK), Math.ceil(hi / step - SLACK)];
  return Array.from({ length: last - first + 1 }, (_, k) => (first + k) * step + 0);
}

/** Charts are laid out in percent of their plot, so that they fit any window and any paper without being drawn anew. */
export type Scale = (value: number) => number;

export const percent = (value: number): number => Math.round(value * 1000) / 1000;

/** `from` lies at 0, `to` at 100; where they are one, everything lies in the middle. */
export const linear =
  (from: number, to: number): Scale =>
  (value) =>
    from === to ? 50 : percent(((value - from) / (to - from)) * 100);

export interface ValueScale {
  ticks: number[];
  /** From the top. */
  y: Scale;
}

export const extent = (values: readonly number[], start = values[0]): [number, number] => [
  values.reduce((a, b) => Math.min(a, b), start),
  values.reduce((a, b) => Math.max(a, b), start),
];

/** The scale always reaches to `base`. With a base of 0, a column's height stands for its amount. */
export function valueScale(values: readonly number[], base = 0): ValueScale {
  const steps = ticks(...extent(values, base), 6);
  return { ticks: steps, y: linear(steps[steps.length - 1], steps[0]) };
}

/** `max` is the largest tick without its sign. One axis has one unit, and none in which two ticks would read alike. */
export function axisLabel(value: number, max: number, step: number): string {
  const inUnits = (unit: number) => fmt(value / unit, value % unit === 0 ? 0 : 1);
  if (value === 0) return "0";
  if (max >= 1e6 && step >= 1e5) return inUnits(1e6) + ct(" jt");
  if (max >= 1e4 && step >= 1e3) return inUnits(1e3) + ct(" rb");
  return fmt(value, step < 1 ? 2 : 0);
}

/** Places for labels, top first, each at least `gap` below the one before and none below `floor`. */
export function spread(wanted: readonly number[], gap: number, floor: number): number[] {
  const places = [...wanted];
  for (let i = 1; i < places.length; i++) places[i] = Math.max(places[i], places[i - 1] + gap);
  for (let i = places.length - 1; i >= 0; i--) places[i] = Math.min(places[i], (places[i + 1] ?? floor + gap) - gap);
  return places.map(percent);
}
