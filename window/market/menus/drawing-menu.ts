/*
 * Builds the context menu of one drawing. drawingMenu finds the drawing by its id and puts alerts
 * and the entries of its kind first, followed by those for depth, timeframes, copies, lock, style
 * and deletion. Changes to the drawing go through the editor and its store, while order entries
 * fill in a draft through the scope's draftOrder. Prices and the drawing are read when the menu is
 * built, so an entry acts on what stood there at that moment.
 */
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { STANDARD_TIMEFRAMES } from "../../base/chart/timeframes.ts";
import { callTool } from "../../base/data/call-tool.ts";
import type { MenuItem } from "../../base/widgets/menu.tsx";
import { kindName } from "../../drawings/kinds/index.ts";
import { isLocked } from "../../drawings/prefs.ts";
import { changerOf, type DrawingPatch } from "../../drawings/record.ts";
import { drawingAlertEntries } from "../alerts/drawing-entries.ts";
import { copyDrawing, duplicateDrawing } from "../drawing-copies.ts";
import { setNote } from "../messages.ts";
import { draftPlanned, riskOf } from "../trading/planned-order.ts";
import { type PlannedPosition, plannedPosition } from "../trading/position-draft.ts";
import { canWaitAt, type MenuScope } from "./scope.ts";

/**
 * Leaves out the parts of the scope that these entries don't read, so a caller can do without
 * them.
 */
type DrawingScope = Omit<MenuScope, "studies" | "lot" | "orderAtPrice">;

/**
 * For kinds that are a single price, taken from the first point. Below the bid it offers a buy
 * limit, otherwise a sell limit: with a bid of 2310, a level at 2300 buys and one at 2320 sells.
 * Between bid and ask, or without a live price, canWaitAt keeps the entry from being run.
 */
function levelEntries(scope: DrawingScope, drawing: ChartDrawing): MenuItem[] {
  const { symbol, bid, draftOrder } = scope;
  const price = drawing.points[0].p;
  const changer = changerOf(drawing);
  const buy = bid === undefined || price < bid;
  return [
    {
      icon: buy ? "up" : "down",
      label: buy ? t("Buat buy limit di harga ini") : t("Buat sell limit di harga ini"),
      when: canWaitAt(scope, price),
      run: () => draftOrder({ symbol, side: buy ? "BUY" : "SELL", type: "limit", price, changer }),
    },
    {
      icon: "levels",
      label: t("Pakai sebagai SL di form order"),
      // Sets neither side nor type, and so needs no live price, unlike the limit order above.
      run: () => draftOrder({ symbol, sl: price, changer }),
    },
    {
      icon: "levels",
      label: t("Pakai sebagai TP di form order"),
      run: () => draftOrder({ symbol, tp: price, changer }),
    },
  ];
}

function positionEntries({ symbol, bid, draftOrder }: DrawingScope, id: number, planned: PlannedPosition): MenuItem[] {
  // The risk is looked up at the click, not when the menu opens, so a change in between counts.
  const run = () => void draftPlanned(draftOrder, symbol, planned, riskOf(id));
  return [{ icon: "order", label: t("Pakai di form order"), when: bid !== undefined, run }];
}

/**
 * Success and failure both end in a note on the chart, since the entry that starts this doesn't
 * wait for it.
 */
async function saveToJournal(symbol: string, note: string): Promise<void> {
  const answer = await callTool("add_journal_note", { note, symbol, tags: ["chart"] });
  setNote(
    answer.ok ? t("Catatan disimpan ke jurnal.") : t("Gagal menyimpan ke jurnal: {error}", { error: answer.error }),
  );
}

/**
 * A planned position is looked for first, whatever the kind is called. Kinds without entries of
 * their own give an empty list, which adds nothing to the menu.
 */
function entriesOfKind(scope: DrawingScope, drawing: ChartDrawing): MenuItem[] {
  const { kind, text } = drawing;
  const planned = plannedPosition(drawing);
  if (planned) return positionEntries(scope, drawing.id, planned);
  if (kind === "hline" || kind === "hray") return levelEntries(scope, drawing);
  if (kind === "note") {
    return [{ icon: "jurnal", label: t("Simpan ke jurnal"), run: () => void saveToJournal(scope.symbol, text ?? "") }];
  }
  return [];
}

/** None for a drawing that is gone. */
export function drawingMenu(scope: DrawingScope, id: number): MenuItem[] {
  const { editor, plan } = scope;
  const drawing = editor.drawings.find(id);
  if (!drawing) return [];
  const { tfs, locked } = drawing;
  const [name, tf] = [kindName(drawing.kind), plan.label];
  // The drawing itself is among these, so the list has at least one depth and Math.max and
  // Math.min stay finite. With depths 0, 2 and 5, the front becomes 6 and the back -1.
  const depths = editor.drawings.list.map(({ z }) => z);
  // Gives back a function, so that the patch is fixed now but applied when the entry is run.
  const change = (patch: DrawingPatch) => () => editor.drawings.change(id, patch);
  // For entries after which the drawing is out of sight here. The selection goes first, so that
  // nothing invisible stays selected, and the note tells where to get the drawing back.
  const putAway = (patch: DrawingPatch, note: string) => () => {
    editor.select(null);
    editor.drawings.change(id, patch);
    setNote(note);
  };
  // A drawing for H1 and H4 that is hidden on H1 keeps H4. Without a list of its own it starts
  // from the standard timeframes; if the chart's isn't one of them, nothing is filtered out, yet
  // the new list still excludes it.
  const elsewhere = (tfs ?? STANDARD_TIMEFRAMES).filter((one) => one !== plan.id);
  return [
    ...(scope.awaited ? [] : [...drawingAlertEntries(scope, drawing), ...entriesOfKind(scope, drawing)]),
    { icon: "front", label: t("Bawa ke depan"), sep: true, run: change({ z: Math.max(...depths) + 1 }) },
    { icon: "back", label: t("Kirim ke belakang"), run: change({ z: Math.min(...depths) - 1 }) },
    { label: t("Tampil di semua timeframe"), sep: true, checked: !tfs, run: change({ tfs: null }) },
    { label: t("Hanya tampil di {tf}", { tf }), checked: tfs?.join() === plan.id, run: change({ tfs: [plan.id] }) },
    {
      label: t("Sembunyikan di {tf}", { tf }),
      // An empty list would mean every timeframe.
      run: putAway(
        elsewhere.length > 0 ? { tfs: elsewhere } : { hidden: true },
        t("{name} tidak tampil di {tf}. Atur lagi dari tab Gambar atau dari timeframe lain.", { name, tf }),
      ),
    },
    { icon: "dup", label: t("Gandakan"), keys: "Mod+D", sep: true, run: () => duplicateDrawing(scope, drawing) },
    { icon: "copy", label: t("Salin"), keys: "Mod+C", run: () => copyDrawing(scope, drawing) },
    {
      icon: locked ? "unlock" : "t-lock",
      label: locked ? t("Buka kunci") : t("Kunci"),
      run: change({ locked: !locked }),
    },
    {
      icon: "eye-off",
      label: t("Sembunyikan"),
      run: putAway({ hidden: true }, t("{name} disembunyikan. Tampilkan lagi dari tab Gambar.", { name })),
    },
    { icon: "palette", label: t("Gaya dan warna"), run: () => editor.select(id) },
    {
      icon: "trash",
      label: t("Hapus {name}", { name: name.toLowerCase() }),
      keys: "Delete",
      danger: true,
      sep: true,
      when: !isLocked(drawing),
      // Deletion takes a list of ids, here of one.
      run: () => editor.delete([id]),
    },
  ];
}
