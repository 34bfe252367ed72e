/*
 * Explains what quick orders without a slip do and asks which way to go on. It stores no choice
 * and doesn't close itself: each button just calls its callback, and the owner has to record the
 * answer and take the dialog away.
 */
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Dialog } from "../../base/widgets/dialog.tsx";
import { SINGLE_PRESS } from "../../base/widgets/single-press.ts";
import { useArmed } from "../../base/widgets/use-armed.ts";
import "./first-use.css";

interface BeastFirstUseProps {
  /**
   * In seconds. It is merely quoted in the text; the waiting limit isn't enforced here.
   */
  ageSec: number;
  onBeast(): void;
  onSlip(): void;
}

/** Stands before the first click that would send without a slip. Only its two buttons end it. */
export function BeastFirstUse({ ageSec, onBeast, onSlip }: BeastFirstUseProps) {
  // Until this is true the Beast button is disabled, so an early press can't choose it. The slip
  // can be chosen at once.
  const armed = useArmed();
  // The focus mark sits on the slip, the choice that sends nothing without a confirmation.
  const actions = (
    <>
      <Button data-autofocus onClick={onSlip} {...SINGLE_PRESS}>
        {t("Pakai slip konfirmasi")}
      </Button>
      <Button kind="main" disabled={!armed} onClick={onBeast}>
        {t("Pakai Beast")}
      </Button>
    </>
  );
  return (
    <Dialog title={t("Order cepat memakai mode Beast")} urgent className="beast-first-use" actions={actions}>
      <p>
        {t(
          "Setiap klik Sell atau Buy langsung mengirim order market, tanpa slip konfirmasi. Anda boleh mengklik berkali-kali.",
        )}
      </p>
      <ul>
        <li>{t("Di mode LIVE itu order sungguhan dengan uang asli; salah klik pun terkirim.")}</li>
        <li>{t("Order dikirim tanpa SL dan TP.")}</li>
        <li>{t("Batas risiko Anda tetap diperiksa di setiap klik.")}</li>
        <li>{t("Klik yang antre lebih dari {n} detik dibatalkan sendiri.", { n: ageSec })}</li>
      </ul>
      <p className="muted">
        {t(
          "Klik tadi belum mengirim apa pun. Beast berlaku untuk akun ini saja. Pilihan Anda bisa diubah di Setelan chart, tab Trading.",
        )}
      </p>
    </Dialog>
  );
}
