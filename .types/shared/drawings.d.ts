/** The kinds that are kept, with the points that each takes; freehand strokes take at least theirs. */
export declare const POINTS: {
  readonly hline: 1;
  readonly zone: 2;
  readonly trend: 2;
  readonly note: 1;
  readonly ray: 2;
  readonly extended: 2;
  readonly hray: 1;
  readonly vline: 1;
  readonly channel: 3;
  readonly fib: 2;
  readonly rect: 2;
  /** Entry, stop, target. */
  readonly long: 3;
  readonly short: 3;
  readonly fibext: 3;
  readonly arrow: 2;
  readonly pnote: 1;
  readonly pitchfork: 3;
  readonly brush: 2;
  readonly marker: 2;
  readonly xabcd: 5;
  readonly elliott: 6;
  readonly hs: 7;
  /** Its text is the icon's character. */
  readonly icon: 1;
  readonly avwap: 1;
};
export type DrawingKind = keyof typeof POINTS;
export declare const DRAWING_KINDS: DrawingKind[];
export declare const isFreehandKind: (kind: string) => boolean;
/** The user in the window, or an AI by the way that it came. */
export declare const DRAWING_SOURCES: readonly ["user", "ai-terminal", "ai-chat", "ai-mcp"];
export type DrawingSource = (typeof DRAWING_SOURCES)[number];
export declare const isAiSource: (source: DrawingSource) => boolean;
export declare const DRAWING_COLORS = 10;
export declare const DRAWING_MAX_WIDTH = 4;
/** Solid, dashed, dotted. */
export declare const DRAWING_STYLES = 3;
export declare const MAX_DRAWINGS_PER_SYMBOL = 200;
export declare const MAX_PATH_POINTS = 500;
export interface DrawingPoint {
  /** Whole unix seconds of the broker's server clock, as in candles. */
  t: number;
  p: number;
}
export interface ChartDrawing {
  id: number;
  account: string | null;
  symbol: string;
  kind: DrawingKind;
  points: DrawingPoint[];
  text: string | null;
  color: number;
  width: number;
  style: number;
  locked: boolean;
  hidden: boolean;
  /** The timeframes on which it shows; null for all. */
  tfs: string[] | null;
  z: number;
  source: DrawingSource;
  /** A named group that the program places and replaces as a whole. */
  set: string | null;
  layer: string | null;
  /** Drawn faded. */
  dim: boolean;
  created_at: string;
  updated_at: string;
}
