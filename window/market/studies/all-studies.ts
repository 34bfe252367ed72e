/*
 * Removes or hides the studies of the given state as a whole and tells the user in a note.
 */
import { t } from "../../../shared/i18n/t.ts";
import { setNote, setUndoableNote } from "../messages.ts";
import type { MarketStudies } from "./context.tsx";

export function removeAllStudies({ list, removeAll }: MarketStudies): void {
  if (list.length === 0) return;
  removeAll();
  setUndoableNote(t("{n} indikator dihapus.", { n: list.length }));
}

/** Hides all while any is shown, else shows all. */
export function hideAllStudies({ list, hideAll }: MarketStudies): void {
  // Taken before hideAll turns it round; if all were hidden, the note is cleared.
  const anyShown = list.some(({ hidden }) => !hidden);
  hideAll();
  setNote(anyShown ? t("{n} indikator disembunyikan. Shift+H menampilkannya lagi.", { n: list.length }) : null);
}
