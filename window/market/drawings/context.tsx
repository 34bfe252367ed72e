import { createContext, type ReactNode, useContext, useMemo } from "react";
import { useApp } from "../../app-context.ts";
import { DrawingEditor } from "../../drawings/editor.ts";
import { useChartDrawings } from "../../drawings/store/use-chart-drawings.ts";
import { useMarket } from "../context.tsx";

const EditorContext = createContext<DrawingEditor | undefined>(undefined);

/** Another symbol or account has another editor: no tool in hand, nothing selected, nothing to undo. */
export function useDrawingEditor(): DrawingEditor {
  const editor = useContext(EditorContext);
  if (!editor) throw new Error("Used outside the market screen");
  return editor;
}

export function DrawingsProvider({ children }: { children: ReactNode }) {
  const drawings = useChartDrawings(useMarket().brokerSymbol, useApp().connected);
  const editor = useMemo(() => new DrawingEditor(drawings), [drawings]);
  return <EditorContext value={editor}>{children}</EditorContext>;
}
