import { Activity, type ReactNode, useEffect, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { refreshAll } from "../base/data/questions.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import "./wait.css";

/** Stands in a screen's place until the active account's expert is connected. `what` names what the screen would show. */
export function EaMissingState({ what }: { what: string }) {
  const { status, active, accounts } = useApp();
  const error = status?.bridge.error;
  // A terminal is connected, but no account is active: the window asks for one, and no expert is missing.
  if (!active && accounts.some(({ online }) => online)) return null;
  if (status?.startFailed) {
    return (
      <section className="connection-wait">
        <h2>{t("ZUV tidak bisa mulai")}</h2>
        <ErrorText>{error}</ErrorText>
        <p>{t("Tutup ZUV, perbaiki penyebabnya, lalu buka lagi. Sampai saat itu, tidak ada yang berjalan.")}</p>
      </section>
    );
  }
  return (
    <section className="connection-wait">
      <h2>{t("{what} muncul setelah EA terhubung", { what })}</h2>
      {error && <ErrorText>{error}</ErrorText>}
      <ol>
        <li>{t("Buka MetaTrader 5 dan login ke akun trading Anda.")}</li>
        <li>
          {t("Pasang EA")} <b>ZUV</b> {t("ke salah satu chart.")}
        </li>
        <li>
          {t("Di MT5, buka Tools, Options, Expert Advisors, lalu izinkan alamat")}{" "}
          <span className="connection-wait-address copyable">127.0.0.1</span>.
        </li>
      </ol>
      <p className="muted">{t("Status di bilah atas berubah menjadi “Connected” saat semuanya siap.")}</p>
    </section>
  );
}

/** An expert begins anew, and is gone for a moment, whenever the chart that it is on changes its timeframe. */
const GONE_MS = 3000;

/** Short breaks leave a screen as it is: where a chart was scrolled to, and what is half drawn or typed. */
export function useIsGone(): boolean {
  const { connected } = useApp();
  const [gone, setGone] = useState(!connected);
  if (connected && gone) setGone(false);
  const interrupted = useRef(false);
  useEffect(() => {
    if (connected) {
      if (interrupted.current) refreshAll();
      interrupted.current = false;
      return;
    }
    interrupted.current = true;
    const timer = setTimeout(setGone, GONE_MS, true);
    return () => clearTimeout(timer);
  }, [connected]);
  return gone && !connected;
}

/** A screen that needs the active account's terminal. Without one it stands aside, and comes back as it was left. */
export function WhileConnected({ what, children }: { what: string; children: ReactNode }) {
  const gone = useIsGone();
  return (
    <>
      {gone && <EaMissingState what={what} />}
      <Activity mode={gone ? "hidden" : "visible"}>{children}</Activity>
    </>
  );
}
