/*
 * Carries out what is done to price alerts on the chart: dropping a moved line, the entries of its
 * menu, deleting, and setting or removing the alert of a drawing. A change goes to the alert
 * store, and the promise that tells whether it was stored goes through `tell`, which picks the
 * message. Where the user has to decide something first, such as a new expiry, the alert dialog is
 * opened with the changed values and nothing is stored here.
 */
import type { ChartDrawing } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { alertSwitch, switchAlert } from "../../alerts/alert-switch.ts";
import { caseGoesOnText } from "../../alerts/case-goes-on.ts";
import { mayLetWait } from "../../alerts/case-pin.ts";
import { deleteAlert } from "../../alerts/delete.ts";
import { copyLagsText } from "../../alerts/ea/copies.ts";
import { offerAlertBack } from "../../alerts/offer-back.ts";
import { hasExpired, newAlertId, newAlertRecord, type PriceAlert } from "../../alerts/records.ts";
import { addAlert, patchAlert, priceAlerts } from "../../alerts/store.ts";
import { isWatching } from "../../alerts/watching.ts";
import { willWaitText } from "../../alerts/will-wait.ts";
import { notStoredText } from "../../alerts/words.ts";
import { formatNumber } from "../../base/format.ts";
import { joined } from "../../base/joined.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { noteLastingDeed } from "../../base/state/lasting-deed.ts";
import type { MenuItem } from "../../base/widgets/menu.tsx";
import { offerTakeBack } from "../../base/widgets/take-back.tsx";
import { quoteStore } from "../../candles/quote-store.ts";
import { copyPriceItem } from "../menus/copy-price.ts";
import type { MenuScope } from "../menus/scope.ts";
import { sayBad, setNote } from "../messages.ts";
import { alertOfLine, movedAlert } from "./alert-lines.ts";
import { lineName } from "./choices.ts";
import { openAlertDraft } from "./open.ts";

/** A change is told as done only when it was stored. */
function tell(stored: Promise<boolean>, done: string | null): void {
  // Noted when the deed begins, whatever comes of storing it.
  noteLastingDeed("alert");
  void stored.then((ok) => (ok ? setNote(done) : sayBad(notStoredText())));
}

/**
 * Success brings no note from here; a delete that wasn't stored is told.
 */
export const dropAlert = (alert: PriceAlert): void => tell(deleteAlert(alert), null);

/** A pan of the chart that begins on an alert's line moves that: nobody remembers where it was. */
async function moveAlert(alert: PriceAlert, moved: Partial<PriceAlert>, to: number): Promise<boolean> {
  // The values from before the move, which the undo below writes back. If mayLetWait says no, the
  // result is still true: false would make `tell` report a failure to store.
  const { id, price, price2, state, digits } = alert;
  // Any other line stays where it is dropped, without a moment at its old place.
  if (alert.notify.team && !(await mayLetWait({ ...alert, ...moved }))) return true;
  const stored = await patchAlert(id, moved);
  // `to` is where the line was dropped, which may be either price of a channel. Only a fired alert
  // gets another state from movedAlert, so the second wording is for that one.
  const facts = { price: formatNumber(to, digits) };
  const text =
    moved.state === state
      ? t("Alert dipindah ke {price}.", facts)
      : t("Alert dipindah ke {price}. Alert ini aktif lagi.", facts);
  if (!stored) return false;
  const waits = willWaitText({ ...alert, ...moved }, quoteStore.get(alert.symbol)?.bid);
  // The undo writes both prices and the state together, because a move can change all of them. A
  // fired channel of 1.2 and 1.1 whose lower line is dropped at 1.3 becomes an active one of 1.3
  // and 1.2.
  offerAlertBack(joined(" ", text, waits, copyLagsText(id)), alert, async () => {
    if (!(await patchAlert(id, { price, price2, state }))) return false;
    // Reads the alert again, as the patch has changed it in the store; if it is gone by now, the
    // old record serves.
    const goesOn = await caseGoesOnText(priceAlerts.get().find((one) => one.id === id) ?? alert);
    if (goesOn) offerTakeBack({ text: goesOn });
    return true;
  });
  return true;
}

/**
 * Does nothing for a line without an alert, for a price that isn't above 0, and for a channel line
 * that is dropped on the other one.
 */
export function moveAlertLine(lineId: string, price: number): void {
  const alert = alertOfLine(priceAlerts.get(), lineId);
  const moved = alert && movedAlert(alert, lineId, price);
  if (!moved) return;
  // If the alert has expired, it would expire again before it could fire: the dialog asks for a new expiry.
  if (alert.state === "fired" && hasExpired(alert, Date.now())) openAlertDraft(undefined, { ...alert, ...moved });
  else tell(moveAlert(alert, moved, price), null);
}

export function alertLineMenu(alert: PriceAlert): MenuItem[] {
  // `state` is the one that the switch leads to, hence the pause icon for "paused". It is missing
  // where a switch alone won't do, as for a paused alert whose time is over: the entry then opens
  // the dialog with the alert set to active.
  const { label, state } = alertSwitch(alert, Date.now());
  const edit = (edited: PriceAlert) => () => openAlertDraft(undefined, edited);
  return [
    {
      icon: state === "paused" ? "pause" : "play",
      label,
      run: state
        ? () => tell(switchAlert(alert, state, quoteStore.get(alert.symbol)?.bid), null)
        : edit({ ...alert, state: "active" }),
    },
    { icon: "edit", label: t("Ubah"), run: edit(alert) },
    copyPriceItem(alert.price, alert.digits),
    { icon: "trash", label: t("Hapus"), danger: true, sep: true, run: () => dropAlert(alert) },
  ];
}

/**
 * Only the label has the rounded price; the dialog gets the number as it came.
 */
export const alertAtPriceItem = ({ digits, bid }: Pick<MenuScope, "digits" | "bid">, price: number): MenuItem => ({
  icon: "alert",
  label: t("Pasang alert di {price}", { price: formatNumber(price, digits) }),
  when: bid !== undefined,
  run: () => openAlertDraft(price),
});

/** A drawing's id is the same under every name of its symbol, and no other drawing has it. */
export const lineAlertOf = (list: readonly PriceAlert[], drawing: ChartDrawing): PriceAlert | undefined =>
  list.find(({ state, line }) => state === "active" && line?.drawing === drawing.id);

/**
 * Only an active alert counts as set. If the drawing has a paused or fired one, that stays and a
 * new one is added beside it.
 */
export function toggleLineAlert(chart: Pick<MenuScope, "symbol" | "digits" | "plan">, drawing: ChartDrawing): void {
  const set = lineAlertOf(priceAlerts.get(), drawing);
  if (set) {
    dropAlert(set);
    return;
  }
  const { symbol, digits, plan } = chart;
  // The drawing is referred to by its id; the name is the one that it has at this moment.
  const cond = { op: "cross", price: 0, line: { drawing: drawing.id, name: lineName(drawing) } } as const;
  const account = currentAccountKey();
  const alert = newAlertRecord({ id: newAlertId(), symbol, tf: plan.id, digits, cond, account, now: Date.now() });
  // Still holds {tf}, which is filled in when the text is translated below.
  const note =
    drawing.kind === "extended"
      ? "Alert garis dipasang: berbunyi sekali saat candle {tf} tutup di seberang garis."
      : "Alert garis dipasang: berbunyi sekali saat candle {tf} tutup di seberang garis (dihitung dari titik pertama garis ke kanan).";
  const watched = isWatching(account)
    ? t("Dipantau selama aplikasi berjalan.")
    : t("Belum dipantau: MT5 belum terhubung.");
  tell(addAlert(alert), joined(" ", t(note, { tf: plan.label }), watched));
}
