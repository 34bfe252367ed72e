/*
 * Binds the market screen's keyboard commands and draws nothing. It takes the market, the drawing
 * editor and the studies from their hooks, so it has to be rendered where those work. The list of
 * commands is built anew on each render, and the keys for copied or selected drawings are in it
 * only while there is such a drawing.
 */
import type { ScaleMode } from "../base/chart/scales/price-scale.ts";
import { useCommands } from "../base/widgets/commands.ts";
import { openAlertDraft } from "./alerts/open.ts";
import { useChartDigits, useMarket, useMarketCandles } from "./context.tsx";
import { copiedDrawing, copyDrawing, duplicateDrawing, pasteDrawing } from "./drawing-copies.ts";
import { useDrawingEditor } from "./drawings/context.tsx";
import { hideAllStudies } from "./studies/all-studies.ts";
import { useMarketStudies } from "./studies/context.tsx";
import { priceScaleOf } from "./symbol-prefs.ts";
import { useUndo } from "./use-undo.ts";

/**
 * While text is selected, Mod+C must not copy the drawing instead.
 */
const noTextSelected = () => !getSelection()?.toString();

/** The keys of the drawing tools and of the several charts stand with those. */
export function MarketKeys(): null {
  const { symbol, baseName, plan, facts } = useMarket();
  const lastClose = useMarketCandles().liveCandles.at(-1)?.close;
  const digits = useChartDigits();
  const editor = useDrawingEditor();
  const studies = useMarketStudies();
  const { undo, redo } = useUndo();
  const selected = editor.selected.use();
  const copied = copiedDrawing.use();
  const scale = priceScaleOf(symbol);
  // The mode is read at the key press, not at render. From "log", Alt+L goes back to "normal",
  // while Alt+P goes straight to "percent".
  const toggle = (mode: ScaleMode["mode"]) => () => scale.patch({ mode: scale.get().mode === mode ? "normal" : mode });
  // `lastClose` is undefined as long as there are no candles.
  const chart = { editor, digits, plan, baseName, lastClose };
  useCommands([
    { keys: "Mod+Z", run: undo },
    { keys: ["Mod+Shift+Z", "Mod+Y"], run: redo },
    { keys: "Shift+H", run: () => hideAllStudies(studies) },
    { keys: "Alt+A", when: facts !== undefined, run: () => openAlertDraft() },
    { keys: "Alt+I", run: () => scale.patch({ invert: !scale.get().invert }) },
    { keys: "Alt+P", run: toggle("percent") },
    { keys: "Alt+L", run: toggle("log") },
    ...(copied ? [{ keys: "Mod+V", run: () => pasteDrawing(chart, copied) }] : []),
    ...(selected
      ? [
          { keys: "Mod+C", when: noTextSelected, run: () => copyDrawing(chart, selected) },
          { keys: "Mod+D", run: () => duplicateDrawing(chart, selected) },
        ]
      : []),
  ]);
  return null;
}
