import { type Phrase, t } from "../../shared/i18n/t.ts";
import { type LastingDeed, lastingDeed } from "../base/state/lasting-deed.ts";
import { notTaken } from "../base/state/untaken-presses.ts";
import { type AiMark, aiConfirm } from "../base/widgets/ai-marks.ts";
import { keysText } from "../base/widgets/keys.ts";
import { useOfferedBack } from "../base/widgets/take-back.tsx";
import { useDrawingEditor } from "./drawings/context.tsx";
import { askAgain, endUndoQuestion, note } from "./messages.ts";
import { useMarketStudies } from "./studies/context.tsx";
import { nextRedo, nextUndo, redoNewest } from "./undo-order.ts";

const LASTS: Record<LastingDeed, Phrase> = {
  order: "{keys} tidak mengembalikan order, SL, atau TP.",
  alert: "{keys} tidak bisa mengembalikan perubahan alert ini.",
  drawing: "{keys} tidak menghapus yang baru digambar AI.",
  return: "{keys} tidak membatalkan yang baru dikembalikan.",
};

function sayLasting(did: LastingDeed, canUndo: boolean): void {
  const says = [
    t(LASTS[did], { keys: keysText("Mod+Z") }),
    ...(canUndo ? [t("Tekan sekali lagi untuk membatalkan perubahan gambar atau indikator.")] : []),
  ];
  askAgain(says.join(" "), "undo");
  const last = did === "return" ? "what was put back last" : `the ${did} that was changed last`;
  notTaken(`no undo takes back ${last}; the next one goes on to the drawings and studies.`);
}

/**
 * One way back through the changes of drawings and studies alike. If an order, an alert, an AI's drawing or the return of its
 * changes was the last that was done, an undo leaves those alone: it takes that back where this is offered, else it says that
 * it can't, once.
 */
export function useUndo() {
  const editor = useDrawingEditor();
  editor.drawings.state.use();
  const histories = [editor.drawings, useMarketStudies()];
  const lasting = lastingDeed.use();
  const offered = useOfferedBack();
  const changed = nextUndo(histories)?.peek().undo ?? 0;
  const stamp = Math.max(changed, lasting?.stamp ?? 0, offered?.stamp ?? 0);
  const ofDrawing = (history: unknown): AiMark | undefined =>
    history === editor.drawings ? aiConfirm("drawing") : undefined;
  const step = (take: () => void) => () => {
    editor.select(null);
    note.set(null);
    // Whoever is still asked for one more press has just made it.
    endUndoQuestion();
    take();
  };
  function undo(): void {
    if (stamp > changed) lastingDeed.set(null);
    if (stamp === changed) nextUndo(histories)?.undo();
    else if (stamp === offered?.stamp) offered.take();
    else if (lasting) sayLasting(lasting.did, changed > 0);
  }
  return {
    /** Of the latest that was done, whether or not an undo would take it back; 0 for nothing. */
    stamp,
    canUndo: changed > 0,
    canRedo: nextRedo(histories) !== undefined,
    /** What the next step each way asks of an AI. */
    ai: {
      undo: stamp === offered?.stamp ? offered.ai : stamp === changed ? ofDrawing(nextUndo(histories)) : undefined,
      redo: ofDrawing(nextRedo(histories)),
    },
    undo: step(undo),
    redo: step(() => redoNewest(histories)),
  };
}
