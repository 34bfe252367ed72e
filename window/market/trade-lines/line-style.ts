/*
 * Turns a trade line and the user's wishes into the pen it is stroked with. `lineStyle` puts
 * colour, width, opacity and dashes together, with a default for each wish that is missing.
 */
import type { LineStyle } from "../../base/chart/paint/look.ts";
import type { Pen } from "../../base/chart/paint/pixels.ts";
import type { TradeLine } from "./trade-line.ts";

/** How the user wants the lines of trades. An empty colour is as good as none. */
export interface TradeLook {
  buy?: string;
  sell?: string;
  pending?: string;
  sl?: string;
  tp?: string;
  avg?: string;
  alpha?: number;
  width?: number;
  /** Of entry and group lines. */
  dash?: LineStyle;
  /** "split": those of SL and TP on the left. */
  labelSide?: "right" | "left" | "split";
}

const OWN_DASHES: Record<LineStyle, readonly number[]> = { solid: [], dash: [6, 4], dot: [1, 3] };

export function kindColor({ kind, type }: TradeLine, look: TradeLook): string {
  if (kind === "sl") return look.sl || "var(--down)";
  if (kind === "tp") return look.tp || "var(--up)";
  if (kind === "avg") return look.avg || "var(--accent)";
  if (kind === "pending") return look.pending || "var(--ink)";
  // Matched by its beginning, so a group of "BUY LIMIT" orders takes the buy colour too, although
  // a single pending order has its own.
  return (type?.startsWith("BUY") && look.buy) || (type?.startsWith("SELL") && look.sell) || "var(--ink)";
}

function dashOf({ kind }: TradeLine, { dash = "solid" }: TradeLook): readonly number[] {
  if (kind === "pending") return [2, 3];
  if (kind === "avg") return [8, 3, 2, 3];
  return kind === "entry" || kind === "group" ? OWN_DASHES[dash] : [6, 4];
}

const KIND_ALPHA: Partial<Record<TradeLine["kind"], number>> = { pending: 0.6, avg: 0.85 };

/**
 * The user's opacity is held between 0.2 and 1 before the kind's factor applies, so a pending line
 * can be fainter than that: 0 gives 0.6 × 0.2 = 0.12.
 */
export const lineStyle = (line: TradeLine, look: TradeLook): Required<Pen> & { width: number } => ({
  color: kindColor(line, look),
  width: look.width ?? 1,
  alpha: (KIND_ALPHA[line.kind] ?? 1) * Math.min(1, Math.max(0.2, look.alpha ?? 1)),
  dash: dashOf(line, look),
});
