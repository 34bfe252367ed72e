/*
 * Lists the chart's drawings with the actions that delete them, followed by hints on the keys. The
 * list comes from the state of the editor's drawings, and deletions go back through the editor,
 * after which a note tells how to undo them.
 */
import { t } from "../../../shared/i18n/t.ts";
import { modifierName } from "../../base/widgets/keys.ts";
import { StructureSets } from "../../drawings/structure-sets/cards.tsx";
import { isStructureDrawing, type StructureSet } from "../../drawings/structure-sets/sets.ts";
import { AiDrawingsBar } from "../../drawings/tools/ai-bar.tsx";
import { DrawingsList } from "../../drawings/tools/list.tsx";
import { useMarket } from "../context.tsx";
import { setNote, setUndoableNote } from "../messages.ts";
import { useDrawingEditor } from "./context.tsx";

export const useDrawingCount = (): number => useDrawingEditor().drawings.state.usePart(({ list }) => list.length);

export function DrawingsPane() {
  const { plan, digits } = useMarket();
  const editor = useDrawingEditor();
  const { symbol, state } = editor.drawings;
  const list = state.usePart((now) => now.list);
  // Structure drawings have their own cards, grouped in sets, so they are kept out of the single
  // list.
  const single = list.filter((drawing) => !isStructureDrawing(drawing));
  const mod = modifierName();

  function deleteAiDrawings(ids: number[]) {
    editor.delete(ids);
    setNote(t("{n} gambar AI dihapus. {mod}+Z untuk membatalkan.", { n: ids.length, mod }));
  }

  // The whole set goes in one call, by the ids of its drawings.
  function removeSet({ tf, drawings }: StructureSet) {
    editor.delete(drawings.map(({ id }) => id));
    setUndoableNote(t("Set struktur {tf} dihapus.", { tf }));
  }

  // The single list is left out only when structure drawings are all there is; a chart without
  // drawings still gets it. The key gives the AI bar fresh state for another symbol.
  return (
    <>
      <AiDrawingsBar key={symbol} list={list} onDelete={deleteAiDrawings} />
      <StructureSets list={list} symbol={symbol} tf={plan.id} onMsg={setNote} onRemove={removeSet} />
      {(single.length > 0 || list.length === 0) && <DrawingsList editor={editor} list={single} digits={digits} />}
      <p className="mk-hint">
        {t(
          "Salin {mod}+C, tempel {mod}+V, gandakan {mod}+D, batalkan {mod}+Z, ulangi {mod}+Shift+Z. Alat: garis horizontal Alt+H, trend line Alt+T, ray horizontal Alt+J, garis vertikal Alt+V, Fibonacci Alt+F, persegi Alt+Shift+R.",
          { mod },
        )}
      </p>
      <p className="mk-hint">
        {t(
          "Tombol panah menggeser gambar yang dipilih (tambah Shift untuk lebih jauh); Enter memilih salah satu titiknya. Saat alat gambar aktif, tombol panah menggerakkan kursor dan Enter menaruh titik. Shift+tarik untuk mengukur.",
        )}
      </p>
    </>
  );
}
