import { z } from "zod";
import type { ChartDrawing } from "../../shared/drawings.ts";
import { stored } from "../base/state/stored.ts";

export const DRAWING_GLYPHS = ["▲", "▼", "★", "✓", "✕", "!", "?", "●", "⚑", "$"] as const;

/** Points snap to a nearby open, high, low or close. */
export const magnet = stored("zuv.magnet", z.boolean(), true);
export const hideDraw = stored("zuv.hideDrawings", z.boolean(), false);
/** The tool stays in hand after a drawing is done. */
export const keepTool = stored("zuv.keepTool", z.boolean(), false);
/** Of new icons. */
export const glyph = stored("zuv.glyph", z.enum(DRAWING_GLYPHS), DRAWING_GLYPHS[0]);
export const lockAll = stored("zuv.lockDrawings", z.boolean(), false);

/** A lock keeps a drawing from being moved, reshaped and deleted. Its colour, width, style and text may still change. */
export const isLocked = (drawing: ChartDrawing, all = lockAll.get()): boolean => all || drawing.locked;
