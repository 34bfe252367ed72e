/*
 * Asks the user to confirm an order before it is sent. The dialog sends nothing itself: it tells
 * what the order will be, from the finding and its watch's settings, and leaves the rest to
 * `onSend` and `onClose`. For a real account, the closing note becomes a warning and the sending
 * button is marked.
 */
import type { WatchBoardFinding, WatchBoardWatch } from "../../shared/desks.ts";
import { t } from "../../shared/i18n/t.ts";
import { orderName } from "../../shared/watch.ts";
import { dayClockText } from "../base/format.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { priceText, sideText, sizingText } from "./texts.ts";

interface SendDialogProps {
  finding: WatchBoardFinding;
  /**
   * Without its watch, the lot is told as a dash, and the levels are the finding's own, since
   * nothing says that exits are manual.
   */
  watch: WatchBoardWatch | undefined;
  /**
   * When false, the button gets undefined instead, because React would write a `data-real` of
   * "false" into the page, and a style that only looks for the attribute would match it.
   */
  real: boolean;
  /**
   * While a command runs, the sending button is disabled and says that it is sending. Cancelling
   * stays possible.
   */
  busy: boolean;
  onClose(): void;
  onSend(): void;
}

export function FindingSendDialog({ finding, watch, real, busy, onClose, onSend }: SendDialogProps) {
  const { symbol, side, order_type, entry } = finding;
  const kind = orderName(finding);
  // A watch with manual exits sends no SL or TP, whatever levels the AI gave.
  const level = (price: number | null) => (watch?.config.exits === "manual" ? t("tanpa SL/TP") : priceText(price));
  // Pairs of a name and its value. The name is also the React key, so no two rows may share one.
  const rows = [
    [
      t("Jenis"),
      // The AI may name a price with a market order too: it only tells where the chance was seen.
      order_type === "market" || entry === null
        ? t("{kind} di harga pasar", { kind })
        : t("{kind} di {price}", { kind, price: priceText(entry) }),
    ],
    [t("Stop loss"), level(finding.sl)],
    [t("Take profit"), level(finding.tp)],
    [t("Lot"), watch ? t("dihitung aplikasi: {rule}", { rule: sizingText(watch.config.sizing) }) : "–"],
    [t("Berlaku sampai"), dayClockText(finding.valid_until)],
  ];
  return (
    <Dialog
      className="finding-send"
      title={t("Kirim order {side} {symbol}?", { side: sideText(side), symbol })}
      light
      onClose={onClose}
      actions={
        <>
          <Button data-autofocus onClick={onClose}>
            {t("Batal")}
          </Button>
          <Button kind="main" data-real={real || undefined} disabled={busy} onClick={onSend} {...SINGLE_PRESS}>
            {t(busy ? "Mengirim…" : "Kirim order")}
          </Button>
        </>
      }
    >
      <dl>
        {rows.map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <p className={real ? "watch-warning" : "muted"}>
        {real
          ? t("Akun ini LIVE: order sungguhan. Batas risiko Anda tetap diperiksa sebelum order dikirim.")
          : t("Batas risiko Anda tetap diperiksa sebelum order dikirim.")}
      </p>
    </Dialog>
  );
}
