/*
 * Draws the small picture of each chart kind from SVG path data. A drawing has up to three layers,
 * painted from the back: a faint wash, the outline, then a solid shape. The drawings are a record
 * over ChartKindId, so a new kind doesn't compile until it has one here.
 */
import type { ChartKindId } from "../../base/chart/kinds/chart-kinds.ts";

interface Drawing {
  /**
   * Stroked and not filled. Required, but it may be empty, as for highlow, which its solid part
   * draws alone.
   */
  line: string;
  /** Filled. */
  solid?: string;
  /** Filled faintly. */
  wash?: string;
}

/**
 * Two wicked candles without the right one's body. That one's wicks end at 3.5 and start again at
 * 9.5, which is where RIGHT_BODY begins and ends.
 */
const CANDLES = "M4.5 3v2.5M4.5 11.5V14M2.5 5.5h4v6h-4zM11.5 1.5v2M11.5 9.5v3";
/**
 * Apart from CANDLES so that one kind can fill it and another only outline it.
 */
const RIGHT_BODY = "M9.5 3.5h4v6h-4z";
/**
 * Turns at (5.5, 6) and (9.5, 9.5), where the markers have their dots, and ends at x 14.5, from
 * which the area's wash goes 13 back to close at 1.5. Move these together.
 */
const ZIGZAG = "M1.5 11.5l4-5.5 4 3.5 5-6";
/**
 * A circle of radius 1 around the point, in two half arcs: a single arc that ends where it starts
 * paints nothing.
 */
const dot = (x: number, y: number) => `M${x - 1} ${y}a1 1 0 1 0 2 0a1 1 0 1 0-2 0`;

/* On a grid of 16 units. */
const CHART_KIND_ICONS: Record<ChartKindId, Drawing> = {
  bars: { line: "M4.5 4v10M2 11.5h2.5M4.5 6.5H7M11.5 2v10M9 4.5h2.5M11.5 9.5H14" },
  candles: { line: CANDLES, solid: RIGHT_BODY },
  hollow: { line: CANDLES + RIGHT_BODY },
  volume: { line: "M4.5 3v2.5M4.5 11.5V14M1.5 5.5h6v6h-6zM12.5 1.5v11", solid: "M11.5 3.5h2v6h-2z" },
  line: { line: ZIGZAG },
  markers: { line: ZIGZAG, solid: dot(5.5, 6) + dot(9.5, 9.5) + dot(14, 4) },
  step: { line: "M1.5 12.5h3v-6h4v3h3v-6h3" },
  area: { line: ZIGZAG, wash: `${ZIGZAG}V14h-13z` },
  hlc: { line: "M1.5 7l4-4 4 3 5-4M1.5 14l4-4 4 3 5-4", wash: "M1.5 7l4-4 4 3 5-4v7l-5 4-4-3-4 4z" },
  baseline: { line: "M1.5 11.5l3.5-8 5.5 9.5 4-8M1 8.5h1M5 8.5h1M10 8.5h1M14.5 8.5h1" },
  columns: { line: "M1.5 13.5v-5h3v5zM6.5 13.5v-11h3v11zM11.5 13.5v-8h3v8z" },
  highlow: { line: "", solid: "M2.5 6.5h1v7h-1zM7.5 2.5h1v8h-1zM12.5 4.5h1v8h-1z" },
  heikin: { line: "M4.5 4v3.5M2.5 7.5h4v6h-4zM11.5 1.5v2", solid: RIGHT_BODY },
  renko: { line: "M1.5 10.5h4v4h-4zM5.5 6.5h4v4h-4zM9.5 2.5h4v4h-4z" },
  linebreak: { line: "M1.5 8.5h3v5h-3zM6.5 2.5h3v6h-3z", solid: "M11.5 5.5h3v7h-3z" },
  kagi: { line: "M2.5 14V5.5h4v6h4v-9h3V9" },
  pnf: { line: "M2 2.5l4 4M6 2.5l-4 4M2 9.5l4 4M6 9.5l-4 4M9 8a2.5 2.5 0 1 0 5 0a2.5 2.5 0 1 0-5 0" },
  range: { line: "M3.5 7v7M1.5 12.5h2M8.5 4.5v7M6.5 9.5h2M13.5 2v7M11.5 6.5h2" },
};

export function ChartKindIcon({ kind }: { kind: ChartKindId }) {
  const { line, solid, wash } = CHART_KIND_ICONS[kind];
  return (
    <svg
      className="icon"
      width={16}
      height={16}
      viewBox="0 0 16 16"
      fill="none"
      stroke="currentColor"
      strokeWidth={1.2}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      {wash && <path d={wash} fill="currentColor" stroke="none" opacity={0.25} />}
      <path d={line} />
      {solid && <path d={solid} fill="currentColor" />}
    </svg>
  );
}
