/** The kinds that are kept, with the points that each takes; freehand strokes take at least theirs. */
export const POINTS = {
  hline: 1,
  zone: 2,
  trend: 2,
  note: 1,
  ray: 2,
  extended: 2,
  hray: 1,
  vline: 1,
  channel: 3,
  fib: 2,
  rect: 2,
  /** Entry, stop, target. */
  long: 3,
  short: 3,
  fibext: 3,
  arrow: 2,
  pnote: 1,
  pitchfork: 3,
  brush: 2,
  marker: 2,
  xabcd: 5,
  elliott: 6,
  hs: 7,
  /** Its text is the icon's character. */
  icon: 1,
  avwap: 1,
} as const;

export type DrawingKind = keyof typeof POINTS;
export const DRAWING_KINDS = Object.keys(POINTS) as DrawingKind[];

export const isFreehandKind = (kind: string): boolean => kind === "brush" || kind === "marker";

/** The user in the window, or an AI by the way that it came. */
export const DRAWING_SOURCES = ["user", "ai-terminal", "ai-chat", "ai-mcp"] as const;
export type DrawingSource = (typeof DRAWING_SOURCES)[number];

export const isAiSource = (source: DrawingSource): boolean => source !== "user";

export const DRAWING_COLORS = 10;
export const DRAWING_MAX_WIDTH = 4;
/** Solid, dashed, dotted. */
export const DRAWING_STYLES = 3;
export const MAX_DRAWINGS_PER_SYMBOL = 200;
export const MAX_PATH_POINTS = 500;
export const MAX_DRAWING_TEXT = 200;

export interface DrawingPoint {
  /** Whole unix seconds of the broker's server clock, as in candles. */
  t: number;
  p: number;
}

/** What a hand changes that moves, names or restyles a drawing. */
export const HAND_FIELDS = ["points", "text", "color", "width", "style"] as const;

/** What its user trades or goes by. */
export const OWN_FIELDS = ["points", "text"] as const;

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
  /** What the outside AI calls itself that has drawn it. */
  client?: string;
  /** Of an AI's drawing that its user has changed by hand: what the AI had there. */
  user_changed_from?: Partial<Pick<ChartDrawing, (typeof HAND_FIELDS)[number]>>;
  /** Of the user's own: which AI has changed what it says or where it lies, and what the user had there. */
  ai_changed?: { by: string; from: Partial<Pick<ChartDrawing, (typeof OWN_FIELDS)[number]>> };
  /** A named group that the program places and replaces as a whole. */
  set: string | null;
  layer: string | null;
  /** Drawn faded. */
  dim: boolean;
  created_at: string;
  updated_at: string;
}

/** The user has drawn it, or changed by hand what an AI drew. */
export const isUsersOwn = ({ source, user_changed_from }: ChartDrawing): boolean =>
  !isAiSource(source) || user_changed_from !== undefined;
