import type { ChartGeometry } from "../../../base/chart/geometry.ts";
import type { Spot } from "./picture.ts";

/** Lines are cut this far outside the plot, where their ends can't be seen. */
const MARGIN = 30;

/** A tenth of a pixel is finer than any screen. */
const n = (value: number) => Math.round(value * 10) / 10;

export const through = (spots: readonly Spot[]): string =>
  spots.map(({ x, y }, i) => `${i === 0 ? "M" : "L"}${n(x)} ${n(y)}`).join("");

export const polygon = (spots: readonly Spot[]): string => `${through(spots)}Z`;

export const across = (left: number, right: number, y: number): string => `M${n(left)} ${n(y)}H${n(right)}`;

export const disc = ({ x, y }: Spot, r: number): string =>
  `M${n(x - r)} ${n(y)}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0`;

export function rectangle(x: number, y: number, width: number, height: number, radius = 0): string {
  const r = Math.min(radius, n(width / 2), n(height / 2));
  const [w, h] = [n(width - 2 * r), n(height - 2 * r)];
  const corner = (dx: number, dy: number) => (r ? `a${r} ${r} 0 0 1 ${dx * r} ${dy * r}` : "");
  return `M${n(x + r)} ${n(y)}h${w}${corner(1, 1)}v${h}${corner(-1, 1)}h${-w}${corner(-1, -1)}v${-h}${corner(1, -1)}Z`;
}

export const middle = (a: Spot, b: Spot): Spot => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });

/**
 * The part of the line through `a` and `b` that lies over the plot; `from` and `to` count from a (0) to b (1) and may be
 * endless. A dashed line of a million pixels would be dashed along its whole length.
 */
export function line(geo: ChartGeometry, a: Spot, b: Spot, from = 0, to = 1): string {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  if (dx === 0 && dy === 0) return through([a, b]);
  let [first, last] = [from, to];
  for (const [start, step, size] of [
    [a.x, dx, geo.plotW],
    [a.y, dy, geo.top + geo.plotH],
  ]) {
    const [near, far] = [-MARGIN - start, size + MARGIN - start];
    if (step === 0 && (near > 0 || far < 0)) return "";
    if (step === 0) continue;
    first = Math.max(first, Math.min(near / step, far / step));
    last = Math.min(last, Math.max(near / step, far / step));
  }
  return first > last ? "" : through([first, last].map((share) => ({ x: a.x + dx * share, y: a.y + dy * share })));
}

/** Brings the edge of something level or upright to just outside the plot. */
export const nearX = ({ plotW }: ChartGeometry, x: number): number => Math.min(plotW + MARGIN, Math.max(-MARGIN, x));
export const nearY = ({ top, plotH }: ChartGeometry, y: number): number =>
  Math.min(top + plotH + MARGIN, Math.max(-MARGIN, y));

export const withinX = ({ plotW }: ChartGeometry, x: number, margin = 0): boolean =>
  x >= -margin && x <= plotW + margin;
export const withinY = ({ top, plotH }: ChartGeometry, y: number, margin = 0): boolean =>
  y >= top - margin && y <= top + plotH + margin;
