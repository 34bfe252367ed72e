import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../app-context.ts";
import { ErrorText } from "../widgets/error-text.tsx";
import "./wait.css";

/** Stands in a screen's place until the active account's expert is connected. `what` names what the screen would show. */
export function EaMissingState({ what }: { what: string }) {
  const error = useApp().status?.bridge.error;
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
