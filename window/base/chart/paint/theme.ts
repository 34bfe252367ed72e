import type { StudyTone } from "../../../../core/studies/records.ts";
import type { ColorRef } from "./plot-item.ts";

export interface ChartTheme {
  panel: string;
  grid: string;
  muted: string;
  /** The figures of the axes. */
  axis: string;
  ink: string;
  up: string;
  down: string;
  accent: string;
  onAccent: string;
  wash: string;
  font: string;
  /** The five colours of studies. */
  draw: readonly string[];
}

/** Read from the canvas itself, so that a chart's box can give it a `--surface` and a `--grid` of its own. */
export function chartThemeFromStyle(canvas: Element): ChartTheme {
  const style = getComputedStyle(canvas);
  const token = (name: string) => style.getPropertyValue(name).trim();
  return {
    panel: token("--surface"),
    grid: token("--grid"),
    muted: token("--ink-3"),
    axis: token("--ink-2"),
    ink: token("--ink"),
    up: token("--up"),
    down: token("--down"),
    accent: token("--accent"),
    onAccent: token("--ink-inverse"),
    wash: token("--accent-soft"),
    font: token("--font") || "system-ui, sans-serif",
    draw: [0, 1, 2, 3, 4].map((n) => token(`--draw-${n}`)),
  };
}

export const toneRef = (tone: StudyTone): ColorRef => `@${tone}`;

export function themeColor(theme: ChartTheme, reference: ColorRef): string {
  if (reference === "@up") return theme.up;
  if (reference === "@down") return theme.down;
  if (!/^@\d+$/.test(reference)) return reference;
  return theme.draw[Number(reference.slice(1))] || theme.ink;
}

export const fontOf = (theme: ChartTheme, weight: 400 | 600 | 700, size: number): string =>
  `${weight} ${size}px ${theme.font}`;

/** Black or white, whichever reads better on a background written as "#rrggbb". */
export function contrastInk(color: string): string {
  const [r, g, b] = [1, 3, 5].map((at) => {
    const c = Number.parseInt(color.slice(at, at + 2), 16) / 255;
    return c <= 0.03928 ? c / 12.92 : ((c + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * r + 0.7152 * g + 0.0722 * b > 0.179 ? "#000000" : "#ffffff";
}
