import type { ChartDrawing } from "../../../../shared/drawings.ts";
import { withDecimalSign } from "../../../base/format.ts";

const FIB_RETRACEMENT_LEVELS: readonly number[] = [0, 0.236, 0.382, 0.5, 0.618, 0.786, 1];
const FIB_EXTENSION_LEVELS: readonly number[] = [0, 0.618, 1, 1.618, 2.618];

/** The usual levels, by the slot of the palette that they have. */
const FIB_LEVEL_COLORS: readonly (readonly number[])[] = [
  [0, 1],
  [0.236, 2, 2.618],
  [0.382, 1.272],
  // biome-ignore lint/suspicious/noApproximativeNumericConstant: the level as traders write it
  [0.5, 1.414],
  [0.618, 0.65],
  [0.705, 0.786],
  [1.618],
  [3, 3.618],
  [4.236],
];

/** Levels as the user types them. A comma is a decimal mark, unless a blank follows it. */
export function parseFibLevels(text: string | null): number[] | null {
  const pieces = (text ?? "").split(/,?[\s;]+/).filter(Boolean);
  const levels = pieces.map((piece) => Number(piece.replace(",", ".")));
  if (levels.length < 2 || levels.length > 12 || !levels.every((level) => level >= -5 && level <= 10)) return null;
  return [...new Set(levels)].sort((a, b) => a - b);
}

/** Levels as the user may type them, with the decimal sign that the chart shows. */
export const typedFibLevels = (levels: readonly number[]): string =>
  levels.map((level) => withDecimalSign(String(level))).join(" ");

export const fibLevelsOf = ({ kind, text }: Pick<ChartDrawing, "kind" | "text">): readonly number[] =>
  parseFibLevels(text) ?? (kind === "fibext" ? FIB_EXTENSION_LEVELS : FIB_RETRACEMENT_LEVELS);

/** The palette's slot; `position` is the level's place among its drawing's. */
export function fibLevelColor(level: number, position: number): number {
  const slot = FIB_LEVEL_COLORS.findIndex((levels) => levels.includes(level));
  return slot < 0 ? 1 + (position % 8) : slot;
}

/** Its text is its levels, and no label. */
export const hasFibLevels = ({ kind }: ChartDrawing): boolean => kind === "fib" || kind === "fibext";
