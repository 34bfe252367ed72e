import { createContext, type ReactNode, useContext, useMemo } from "react";
import { useApp } from "../../base/app-context.ts";
import { DrawingEditor } from "../../drawings/editor.ts";
import { useChartDrawings } from "../../drawings/store/use-chart-drawings.ts";
import { useMarketCandles } from "../context.tsx";

const EditorContext = createContext<DrawingEditor | undefined>(undefined);

/** Another symbol or account has another editor: no tool in hand, and nothing selected. */
export function useDrawingEditor(): DrawingEditor {
  const editor = useContext(EditorContext);
  if (!editor) throw new Error("Used outside the market screen");
  return editor;
}

export function DrawingsProvider({ children }: { children: ReactNode }) {
  // What is drawn belongs to the candles under it, and those of another symbol may be long in coming.
  const drawings = useChartDrawings(useMarketCandles().candleSymbol, useApp().connected);
  const editor = useMemo(() => new DrawingEditor(drawings), [drawings]);
  return <EditorContext value={editor}>{children}</EditorContext>;
}
