/*
 * Gives the bench pages one shared drawing editor and the host settings for its layer.
 */
import { typedCalls } from "../../base/data/tools.ts";
import { DrawingEditor } from "../../drawings/editor.ts";
import { ChartDrawings } from "../../drawings/store/chart-drawings.ts";

const nothing = () => {};
/**
 * Calls stay pending for good: none succeeds, and none fails.
 */
const call = typedCalls(() => new Promise(nothing));

/** Of drawings that are stored nowhere. */
export const editor = new DrawingEditor(
  new ChartDrawings({ symbol: "XAUUSD", account: undefined, call, rested: nothing }),
);

export const HOST = { aiMarks: true, fibColors: true, onMenu: nothing, onGrid: nothing };
