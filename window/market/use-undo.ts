import { useDrawingEditor } from "./drawings/context.tsx";
import { note } from "./messages.ts";
import { useMarketStudies } from "./studies/context.tsx";
import { nextRedo, nextUndo, redoNewest } from "./undo-order.ts";

/** One way back through the changes of drawings and studies alike. */
export function useUndo() {
  const editor = useDrawingEditor();
  editor.drawings.state.use();
  const histories = [editor.drawings, useMarketStudies()];
  const step = (take: () => void) => () => {
    editor.select(null);
    note.set(null);
    take();
  };
  return {
    /** The stamp of the step that an undo would take back; 0 for none. */
    stamp: nextUndo(histories)?.peek().undo ?? 0,
    canRedo: nextRedo(histories) !== undefined,
    /** Whether the next step each way changes a drawing, and not a study. */
    ofDrawing: { undo: nextUndo(histories) === editor.drawings, redo: nextRedo(histories) === editor.drawings },
    undo: step(() => nextUndo(histories)?.undo()),
    redo: step(() => redoNewest(histories)),
  };
}
