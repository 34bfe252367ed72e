import { type ChartDrawing, type DrawingKind, type DrawingSource, isAiSource } from "../../shared/drawings.ts";
import { type Phrase, t } from "../../shared/i18n/t.ts";
import { outsideAiOf } from "../../shared/outside-ai.ts";

/** What can be taken in hand: the kinds that are kept, and two that only ask for a range. */
export type DrawingTool = DrawingKind | "ruler" | "grid";

export type DrawingPatch = Partial<
  Pick<ChartDrawing, "points" | "text" | "color" | "width" | "style" | "locked" | "hidden" | "tfs" | "z">
>;

export interface DrawingInput extends DrawingPatch, Partial<Pick<ChartDrawing, "source" | "dim">> {
  kind: DrawingKind;
  points: ChartDrawing["points"];
  set?: string;
  layer?: string;
}

/** A drawing as it will be once it is stored. Its id is the window's own, and not above 0. */
export function unsavedDrawing(id: number, symbol: string, input: DrawingInput): ChartDrawing {
  const look = { text: null, color: 0, width: 2, style: 0, locked: false, hidden: false, tfs: null, z: 0 };
  const origin = { account: null, set: null, layer: null, dim: false, created_at: "", updated_at: "" };
  return { id, symbol, source: "user", ...look, ...origin, ...input };
}

/** What brings a removed drawing back, with its author and its set. */
export function drawingRestoreInput(drawing: ChartDrawing): DrawingInput {
  const { kind, points, text, color, width, style, locked, hidden, tfs, z, source, set, layer, dim } = drawing;
  const ofSet = set !== null && { set, dim, ...(layer !== null && { layer }) };
  return { kind, points, text, color, width, style, locked, hidden, tfs, z, source, ...ofSet };
}

/** Its name with the number that is its alone: many drawings have one name. One that isn't stored yet has no number. */
export const numberedName = (name: string, id: number): string => (id > 0 ? `${name} #${id}` : name);

export const isAiDrawing = ({ source }: ChartDrawing): boolean => isAiSource(source);

/** The AI that has changed what is the user's own. */
export const changerOf = ({ ai_changed }: ChartDrawing): string | undefined =>
  ai_changed && (outsideAiOf(ai_changed.by) ?? "AI");

const MADE_BY: Partial<Record<DrawingSource, Phrase>> = {
  "ai-terminal": "Dibuat AI di Terminal",
  "ai-chat": "Dibuat AI Chat",
  "ai-mcp": "Dibuat AI lewat MCP (Claude Desktop atau Claude Code)",
};

export function aiSourceText(source: DrawingSource): string {
  const text = MADE_BY[source];
  return text ? t(text) : "";
}

/** Those that a chart of this timeframe shows, the topmost last. */
export const shownOn = (list: readonly ChartDrawing[], timeframe: string): ChartDrawing[] =>
  list.filter(({ hidden, tfs }) => !hidden && (!tfs || tfs.includes(timeframe))).sort((a, b) => a.z - b.z);
