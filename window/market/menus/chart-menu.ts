/*
 * Builds the menus that open on the chart, on a candle and at the plus button of the price axis.
 * Each first brings the pointed price to the symbol's tick, and labels, checks and orders then use
 * that one price, so what an entry says is what it does. Sides follow from where the price stands
 * to the bid, and `canWaitAt` decides whether an order may be chosen there. Entries act through
 * the scope's functions or the shared stores. Deleting all drawings takes a second menu, which
 * asks first.
 */
import { t } from "../../../shared/i18n/t.ts";
import { onTick } from "../../../shared/on-tick.ts";
import type { ChartMenuEvent } from "../../base/chart/props.ts";
import { chartSettings } from "../../base/chart-settings.ts";
import { formatNumber, lotText } from "../../base/format.ts";
import { sideName } from "../../base/type-name.ts";
import { modifierName } from "../../base/widgets/keys.ts";
import type { MenuItem } from "../../base/widgets/menu.tsx";
import { kindName } from "../../drawings/kinds/index.ts";
import { noteDraft } from "../../drawings/layer/note-draft.ts";
import { hideDraw, isLocked, lockAll } from "../../drawings/prefs.ts";
import { alertAtPriceItem } from "../alerts/actions.ts";
import { openAlertDraft } from "../alerts/open.ts";
import { copiedDrawing, pasteDrawing } from "../drawing-copies.ts";
import { setNote } from "../messages.ts";
import { openChartSettings } from "../settings/open.ts";
import { lockedTime } from "../state.ts";
import { hideAllStudies, removeAllStudies } from "../studies/all-studies.ts";
import { copyPriceItem } from "./copy-price.ts";
import { showMenu } from "./open-menu.tsx";
import { canWaitAt, type MenuScope } from "./scope.ts";

/** Above the bid a limit order sells and a stop order buys. */
function sidesAt(price: number, bid = Number.POSITIVE_INFINITY) {
  // With a bid of 27,600, a price of 27,603 gives a sell limit and a buy stop, and 27,599 a buy
  // limit and a sell stop. A price equal to the bid counts as below it, and so does every finite
  // price while the bid is unknown.
  return price > bid ? ({ limit: "SELL", stop: "BUY" } as const) : ({ limit: "BUY", stop: "SELL" } as const);
}

function newOrderEntries(scope: MenuScope, price: number): MenuItem[] {
  const { symbol, digits, bid, draftOrder } = scope;
  const label = t("Order baru di {price}…", { price: formatNumber(price, digits) });
  // The draft starts as a limit order, so its side is the one that a limit order has at this
  // price.
  const run = () => draftOrder({ symbol, side: sidesAt(price, bid).limit, type: "limit", price });
  return [{ icon: "order", label, when: canWaitAt(scope, price), run }];
}

function orderEntries(scope: MenuScope, price: number): MenuItem[] {
  const { digits, bid, lot, orderAtPrice } = scope;
  return (["limit", "stop"] as const).map((type) => {
    const side = sidesAt(price, bid)[type];
    const words = {
      side: sideName(side),
      type,
      lot: lotText(lot),
      price: formatNumber(price, digits),
    };
    // The label names the scope's lot, but `orderAtPrice` is handed only side, type and price.
    return {
      icon: side === "BUY" ? "up" : "down",
      label: t("{side} {type} {lot} lot di {price}", words),
      when: canWaitAt(scope, price),
      run: () => orderAtPrice(side, type, price),
    };
  });
}

function pasteEntries(scope: MenuScope, price: number): MenuItem[] {
  const copied = copiedDrawing.get();
  if (!copied) return [];
  const words = { name: kindName(copied.drawing.kind).toLowerCase(), price: formatNumber(price, scope.digits) };
  // Here the drawing is pasted at the pointed price; Mod+V in keys.ts passes no price.
  const run = () => pasteDrawing(scope, copied, price);
  return [{ icon: "paste", label: t("Tempel {name} di {price}", words), keys: "Mod+V", run }];
}

function lockEntry({ time, timeText }: ChartMenuEvent): MenuItem {
  // Compared with null because 0 is a time too and would pass for unlocked in a plain truth test.
  if (lockedTime.get() !== null) {
    return { label: t("Lepas kunci garis kursor"), checked: true, sep: true, run: () => lockedTime.set(null) };
  }
  const label = t("Kunci garis kursor di {time}", { time: timeText });
  return { icon: "t-lock", label, sep: true, run: () => lockedTime.set(time) };
}

function studyEntries({ studies }: MenuScope): MenuItem[] {
  const count = studies.list.length;
  // Without this return an empty list would count as all hidden, since `every` is true of nothing,
  // and the menu would offer to show studies that don't exist.
  if (count === 0) return [];
  const allHidden = studies.list.every(({ hidden }) => hidden);
  const label = allHidden ? t("Tampilkan semua indikator") : t("Sembunyikan semua indikator");
  // One visible study is enough for the label to offer hiding. The call is the same for both
  // labels and isn't told which one was shown.
  return [
    { icon: allHidden ? "eye" : "eye-off", label, keys: "Shift+H", sep: true, run: () => hideAllStudies(studies) },
    {
      icon: "trash",
      label: t("Hapus {n} indikator", { n: count }),
      danger: true,
      run: () => removeAllStudies(studies),
    },
  ];
}

export function deleteAllMenu(editor: MenuScope["editor"]): MenuItem[] {
  const { list } = editor.drawings;
  // The ids are taken when the question is built, so the number in its label is the number that
  // goes: a drawing added while it stands open is spared.
  const ids = list.map(({ id }) => id);
  const n = ids.length;
  const locked = list.filter((drawing) => isLocked(drawing)).length;
  const remove = () => {
    editor.delete(ids);
    setNote(t("{n} gambar dihapus. {mod}+Z untuk mengembalikan.", { n, mod: modifierName() }));
  };
  return [
    {
      icon: "trash",
      label: locked ? t("Ya, hapus {n} gambar ({locked} terkunci)", { n, locked }) : t("Ya, hapus {n} gambar", { n }),
      danger: true,
      run: remove,
    },
    { icon: "t-no", label: t("Batal"), run: () => {} },
  ];
}

export function chartAreaMenu(scope: MenuScope, at: ChartMenuEvent): MenuItem[] {
  // A chart that has just become the active one is painted before the step of its prices is known.
  const price = onTick(at.price, scope.digits, scope.tickSize);
  const alert: MenuItem = { ...alertAtPriceItem(scope, price), keys: "Alt+A" };
  if (at.candle) {
    // Drawings are made visible first, or the new note could be hidden as soon as it is written.
    // Its point keeps the price as pointed, not the one brought to the tick.
    const note = () => {
      hideDraw.set(false);
      noteDraft.set({ editor: scope.editor, point: { t: at.time, p: at.price }, x: at.x, y: at.y });
    };
    return [
      alert,
      ...newOrderEntries(scope, price),
      { ...copyPriceItem(price, scope.digits), sep: true },
      { icon: "note", label: t("Catatan teks di sini"), sep: true, when: !lockAll.get(), run: note },
    ];
  }
  const drawings = scope.editor.drawings.list.length;
  const { aiZones } = chartSettings.get();
  return [
    { icon: "reset", label: t("Reset tampilan"), keys: "Alt+R", run: at.reset },
    copyPriceItem(price, scope.digits),
    ...pasteEntries(scope, price),
    { ...alert, sep: true },
    ...orderEntries(scope, price),
    ...newOrderEntries(scope, price),
    lockEntry(at),
    {
      icon: "trash",
      label: t("Hapus {n} gambar", { n: drawings }),
      danger: true,
      sep: true,
      when: drawings > 0 && !lockAll.get(),
      // The question is built at the click, from the drawings there are by then, and opens at the
      // same spot as this menu.
      run: () => showMenu(at, deleteAllMenu(scope.editor)),
    },
    ...studyEntries(scope),
    {
      label: t("Tampilkan zona asisten"),
      checked: aiZones,
      sep: true,
      run: () => chartSettings.patch({ aiZones: !aiZones }),
    },
    { icon: "pengaturan", label: t("Setelan chart…"), run: () => openChartSettings() },
  ];
}

/**
 * Picked by type and then side: above the bid, "limit" leads to SELL and so to "Buat sell limit di
 * {price}".
 */
const DRAFT_LABELS = {
  limit: { BUY: "Buat buy limit di {price}", SELL: "Buat sell limit di {price}" },
  stop: { BUY: "Buat buy stop di {price}", SELL: "Buat sell stop di {price}" },
} as const;

export function plusButtonMenu(scope: MenuScope, pointed: number): MenuItem[] {
  const { symbol, digits, tickSize, bid, editor, draftOrder } = scope;
  const price = onTick(pointed, digits, tickSize);
  const words = { price: formatNumber(price, digits) };
  const drafts = (["limit", "stop"] as const).map((type): MenuItem => {
    const side = sidesAt(price, bid)[type];
    const run = () => draftOrder({ symbol, side, type, price });
    return {
      icon: side === "BUY" ? "up" : "down",
      label: t(DRAFT_LABELS[type][side], words),
      sep: type === "limit",
      when: canWaitAt(scope, price),
      run,
    };
  });
  // A point needs a time as well as a price; the present one is given, in whole seconds, because
  // `Date.now()` counts milliseconds.
  const draw = () => void editor.create({ kind: "hline", points: [{ t: Math.floor(Date.now() / 1000), p: price }] });
  return [
    {
      icon: "alert",
      label: t("Pasang alert di {price} (Alt+A)", words),
      when: bid !== undefined,
      // Hands over the price of the label, whereas Alt+A in keys.ts opens the draft without one.
      run: () => openAlertDraft(price),
    },
    ...drafts,
    { icon: "hline", label: t("Garis horizontal di {price}", words), sep: true, when: !lockAll.get(), run: draw },
  ];
}
