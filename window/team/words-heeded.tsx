import { keepsClosing } from "../../shared/closing-words.ts";
import { speaksOfDemo } from "../../shared/demo-words.ts";
import { t } from "../../shared/i18n/t.ts";
import { forbidsSide, wantsNoOrder } from "../../shared/no-order.ts";
import { mayBeReal } from "../../shared/status.ts";
import { useApp } from "../base/app-context.ts";

interface WordsHeededProps {
  said: readonly string[];
  /** None stands for the one on the screen. */
  account?: string | null;
}

const SIDES = ["BUY", "SELL"] as const;

/** Stands wherever the team or a watch is told something in its user's words: what it is held to beside its settings. */
export function WordsHeeded({ said, account }: WordsHeededProps) {
  const { accounts, active } = useApp();
  const key = account ?? active?.key;
  const isReal = mayBeReal(accounts.find((one) => one.key === key));
  return (
    <>
      {isReal && said.some(speaksOfDemo) && (
        <p role="status">
          {t(
            "Kata-kata Anda menyebut akun demo, dan akun ini real: tidak ada order yang dikirim tanpa persetujuan Anda.",
          )}
        </p>
      )}
      {SIDES.filter((side) => said.some((text) => !wantsNoOrder(text) && forbidsSide(side, text))).map((side) => (
        <p key={side} role="status">
          {t("Order {side} yang ditolak kata-kata Anda menunggu persetujuan Anda.", { side: side.toLowerCase() })}
        </p>
      ))}
      {said.some(keepsClosing) && (
        <p role="status">{t("Sesuai kata-kata Anda, AI tidak menutup posisinya. Stop loss-nya tetap.")}</p>
      )}
    </>
  );
}
