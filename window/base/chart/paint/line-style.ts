/*
 * Works out the pen for a chart line: colour, width, opacity and dashes. lineStyle puts it
 * together from the line's kind, its team and dim flags, the user's look and the theme, which
 * fills in where the look names no colour.
 */
import type { ChartLine } from "../chart-line.ts";
import type { LineStyle, LinesLook } from "./look.ts";
import type { Pen } from "./pixels.ts";
import type { ChartTheme } from "./theme.ts";

const OWN_DASHES: Record<LineStyle, readonly number[]> = { solid: [], dash: [6, 4], dot: [1, 3] };

export function kindColor({ kind, type }: ChartLine, look: LinesLook, theme: ChartTheme): string {
  if (kind === "sl") return look.sl || theme.down;
  if (kind === "tp") return look.tp || theme.up;
  if (kind === "avg") return look.avg || theme.accent;
  if (kind === "alert") return look.alert || theme.alert;
  if (kind === "pending") return look.pending || theme.ink;
  // Only the start of the type counts. A line with no type, or whose side has no colour in the
  // look, gets the ink.
  return (type?.startsWith("BUY") && look.buy) || (type?.startsWith("SELL") && look.sell) || theme.ink;
}

function dashOf({ kind, team }: ChartLine, look: LinesLook): readonly number[] {
  // Comes before the kinds, so a team line has these dots whatever it stands for.
  if (team) return [1, 3];
  if (kind === "alert") return [5, 4];
  if (kind === "pending") return [2, 3];
  if (kind === "avg") return [8, 3, 2, 3];
  return kind === "entry" || kind === "group" ? OWN_DASHES[look.dash ?? "solid"] : [6, 4];
}

/**
 * Pending and average lines keep their own opacity even when dim.
 */
function alphaOf({ kind, dim, team }: ChartLine): number {
  if (kind === "pending") return 0.6;
  if (kind === "avg") return 0.85;
  if (!dim) return 1;
  return team ? 0.55 : 0.4;
}

/** The look's width and opacity are for the lines of the user's own trades. */
export function lineStyle(line: ChartLine, look: LinesLook, theme: ChartTheme): Required<Pen> & { width: number } {
  // The look's opacity is held between 0.2 and 1 and multiplies the line's own: a pending line
  // under a look of 0.5 ends at 0.3.
  const own = line.kind !== "alert" && !line.team;
  return {
    color: line.team ? theme.accent : kindColor(line, look, theme),
    width: own ? (look.width ?? 1) : 1,
    alpha: alphaOf(line) * (own ? Math.min(1, Math.max(0.2, look.alpha ?? 1)) : 1),
    dash: dashOf(line, look),
  };
}
