import type { ChartDrawing } from "../../../shared/drawings.ts";
import { t } from "../../../shared/i18n/t.ts";
import { alertSwitch, switchAlert } from "../../alerts/alert-switch.ts";
import { mayLetWait } from "../../alerts/case-pin.ts";
import { deleteAlert } from "../../alerts/delete.ts";
import { offerAlertBack } from "../../alerts/offer-back.ts";
import { hasExpired, newAlertId, newAlertRecord, type PriceAlert } from "../../alerts/records.ts";
import { addAlert, patchAlert, priceAlerts } from "../../alerts/store.ts";
import { notStoredText } from "../../alerts/words.ts";
import { formatNumber } from "../../base/format.ts";
import { currentAccountKey } from "../../base/state/account-key.ts";
import { noteLastingDeed } from "../../base/state/lasting-deed.ts";
import type { MenuItem } from "../../base/widgets/menu.tsx";
import { isLocked } from "../../drawings/prefs.ts";
import type { ChartDrawings } from "../../drawings/store/chart-drawings.ts";
import { copyPriceItem } from "../menus/copy-price.ts";
import type { MenuScope } from "../menus/scope.ts";
import { sayBad, setNote } from "../messages.ts";
import { type AlertLine, alertOfLine, movedAlert } from "./alert-lines.ts";
import { lineName } from "./choices.ts";
import { openAlertDraft } from "./open.ts";

/** A change is told as done only when it was stored. */
function tell(stored: Promise<boolean>, done: string | null): void {
  noteLastingDeed("alert");
  void stored.then((ok) => (ok ? setNote(done) : sayBad(notStoredText())));
}

export const dropAlert = (alert: PriceAlert): void => tell(deleteAlert(alert), null);

/** What is drawn on the chart, and what changes it. */
interface Drawn extends Pick<ChartDrawings, "change"> {
  shown: readonly ChartDrawing[];
}

/**
 * Takes the horizontal lines at a price to another one. The line of an alert that is set there covers them, so whoever drags
 * one of them has the alert in hand, and means both.
 */
function levelMover(price: number, digits: number, { shown, change }: Drawn): (to: number) => void {
  const isThere = ({ kind, points: [{ p }] }: ChartDrawing) =>
    (kind === "hline" || kind === "hray") && Math.abs(p - price) < 10 ** -digits / 2;
  const levels = shown.filter((drawing) => isThere(drawing) && !isLocked(drawing));
  return (to) => {
    for (const { id, points } of levels) change(id, { points: [{ ...points[0], p: to }] });
    // An undo that began with the lines would part them from the alert.
    if (levels.length > 0) noteLastingDeed("alert");
  };
}

/** A pan of the chart that begins on an alert's line moves that: nobody remembers where it was. */
async function moveAlert(
  alert: PriceAlert,
  moved: Partial<PriceAlert>,
  { from, to }: { from: number; to: number },
  moveLevels: (to: number) => void,
): Promise<boolean> {
  const { id, price, price2, state, digits } = alert;
  // Any other line stays where it is dropped, without a moment at its old place.
  if (alert.notify.team && !(await mayLetWait({ ...alert, ...moved }))) return true;
  const stored = await patchAlert(id, moved);
  const facts = { price: formatNumber(to, digits) };
  const text =
    moved.state === state
      ? t("Alert dipindah ke {price}.", facts)
      : t("Alert dipindah ke {price}. Alert ini aktif lagi.", facts);
  if (!stored) return false;
  moveLevels(to);
  offerAlertBack(text, alert, async () => {
    if (!(await patchAlert(id, { price, price2, state }))) return false;
    moveLevels(from);
    return true;
  });
  return true;
}

export function moveAlertLine({ id, price: from }: Pick<AlertLine, "id" | "price">, to: number, drawn: Drawn): void {
  const alert = alertOfLine(priceAlerts.get(), id);
  const moved = alert && movedAlert(alert, id, to);
  if (!moved) return;
  // If the alert has expired, it would expire again before it could fire: the dialog asks for a new expiry.
  if (alert.state === "fired" && hasExpired(alert, Date.now())) openAlertDraft(undefined, { ...alert, ...moved });
  else tell(moveAlert(alert, moved, { from, to }, levelMover(from, alert.digits, drawn)), null);
}

export function alertLineMenu(alert: PriceAlert): MenuItem[] {
  const { label, state } = alertSwitch(alert, Date.now());
  const edit = (edited: PriceAlert) => () => openAlertDraft(undefined, edited);
  return [
    {
      icon: state === "paused" ? "pause" : "play",
      label,
      run: state ? () => tell(switchAlert(alert, state), null) : edit({ ...alert, state: "active" }),
    },
    { icon: "edit", label: t("Ubah"), run: edit(alert) },
    copyPriceItem(alert.price, alert.digits),
    { icon: "trash", label: t("Hapus"), danger: true, sep: true, run: () => dropAlert(alert) },
  ];
}

export const alertAtPriceItem = ({ digits, bid }: Pick<MenuScope, "digits" | "bid">, price: number): MenuItem => ({
  icon: "alert",
  label: t("Pasang alert di {price}", { price: formatNumber(price, digits) }),
  when: bid !== undefined,
  run: () => openAlertDraft(price),
});

/** A drawing's id is the same under every name of its symbol, and no other drawing has it. */
export const lineAlertOf = (list: readonly PriceAlert[], drawing: ChartDrawing): PriceAlert | undefined =>
  list.find(({ state, line }) => state === "active" && line?.drawing === drawing.id);

export function toggleLineAlert(chart: Pick<MenuScope, "symbol" | "digits" | "plan">, drawing: ChartDrawing): void {
  const set = lineAlertOf(priceAlerts.get(), drawing);
  if (set) {
    dropAlert(set);
    return;
  }
  const { symbol, digits, plan } = chart;
  const cond = { op: "cross", price: 0, line: { drawing: drawing.id, name: lineName(drawing) } } as const;
  const account = currentAccountKey();
  const alert = newAlertRecord({ id: newAlertId(), symbol, tf: plan.id, digits, cond, account, now: Date.now() });
  const note =
    drawing.kind === "extended"
      ? "Alert garis dipasang: berbunyi sekali saat candle {tf} tutup di seberang garis. Dipantau selama aplikasi terbuka."
      : "Alert garis dipasang: berbunyi sekali saat candle {tf} tutup di seberang garis (dihitung dari titik pertama garis ke kanan). Dipantau selama aplikasi terbuka.";
  tell(addAlert(alert), t(note, { tf: plan.label }));
}
