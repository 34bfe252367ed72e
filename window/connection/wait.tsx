import { Activity, type ReactNode, useEffect, useRef, useState } from "react";
import { EA_GOES_ON } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { answeredAt, refreshAll } from "../base/data/questions.ts";
import { dayClockText } from "../base/format.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import "./wait.css";

/** Where the active account's login is connected meanwhile: a broker that renames its server makes a new account of it. */
function useSameLogin(): string | undefined {
  const { active, accounts } = useApp();
  const now = accounts.find(({ key, login, online }) => online && login === active?.login && key !== active.key);
  return (
    now &&
    t(
      "Login yang sama sekarang terhubung di server lain: {now}. Kalau broker mengganti nama servernya, pilih akun itu di bilah atas.",
      { now: now.label },
    )
  );
}

/** Stands in a screen's place while it can show nothing of the active account. `what` names what it would show. */
export function EaMissingState({ what }: { what: string }) {
  const { status, active, accounts } = useApp();
  const sameLogin = useSameLogin();
  // A terminal is connected, but no account is active: the window asks for one, and no expert is missing.
  if (!status || (!active && accounts.some(({ online }) => online))) return null;
  const { error } = status.bridge;
  if (status.startFailed) {
    return (
      <section className="connection-wait">
        <h2>{t("ZUV tidak bisa mulai")}</h2>
        <ErrorText>{error}</ErrorText>
        <p>
          {t(
            "Tutup ZUV, perbaiki penyebabnya, lalu buka lagi. Sampai saat itu, ZUV sendiri tidak menjalankan apa pun.",
          )}
        </p>
        <p>{t(EA_GOES_ON)}</p>
      </section>
    );
  }
  return (
    <section className="connection-wait">
      <h2>{t("{what} muncul setelah EA terhubung", { what })}</h2>
      {error && <ErrorText>{error}</ErrorText>}
      {active ? (
        <p>
          {sameLogin
            ? `${t("EA akun {label} belum terhubung.", { label: active.label })} ${sameLogin}`
            : t(
                "EA akun {label} belum terhubung lagi sejak {time}. Buka MetaTrader 5 akun itu, dan EA tersambung sendiri.",
                { label: active.label, time: dayClockText(active.lastSeen) },
              )}
        </p>
      ) : (
        <InstallSteps />
      )}
      <p className="muted">{t("Status di bilah atas berubah menjadi “Connected” saat semuanya siap.")}</p>
    </section>
  );
}

const InstallSteps = () => (
  <ol>
    <li>{t("Buka MetaTrader 5 dan login ke akun trading Anda.")}</li>
    <li>
      {t("Di MT5, buka Tools, Options, Experts, lalu izinkan alamat")}{" "}
      <span className="connection-wait-address copyable">127.0.0.1</span>.
    </li>
    <li>
      {t("Pasang EA")} <b>ZUV</b> {t("ke salah satu chart.")}
    </li>
    <li>{t("Nyalakan tombol Algo Trading di toolbar MT5.")}</li>
  </ol>
);

/** An expert begins anew, and is gone for a moment, whenever the chart that it is on changes its timeframe. */
const GONE_MS = 3000;

/**
 * What becomes of a screen while the active account's terminal is away. Short breaks change nothing. After them it says
 * from when its figures are ("kept"), or stands aside where it has none ("missing"). `known` tells whether it has some.
 */
export function useAway(known: boolean): "kept" | "missing" | undefined {
  const { connected, active } = useApp();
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
  if (!gone || connected) return undefined;
  return active && known ? "kept" : "missing";
}

/**
 * Lies over the screen, so that it moves nothing under the hand when it comes and goes. Nothing is read while the window
 * is hidden: the figures may be older than the end of the connection.
 */
export function KeptMark() {
  const { active } = useApp();
  const sameLogin = useSameLogin();
  if (!active) return null;
  const left = Date.parse(active.lastSeen);
  const read = answeredAt({ name: "get_account_summary", args: "{}", account: active.key }) ?? left;
  return (
    <p className="kept-mark" role="status">
      {t("EA terputus. Data dari {time}; tidak ada yang bisa dikirim sampai EA terhubung lagi.", {
        time: dayClockText(Math.min(read, left)),
      })}{" "}
      {sameLogin}
    </p>
  );
}

interface WhileConnectedProps {
  what: string;
  /** It has something to show without the terminal. */
  known: boolean;
  children: ReactNode;
}

/** A screen of the active account's terminal. Without one it keeps what it knew, or stands aside until there is one. */
export function WhileConnected({ what, known, children }: WhileConnectedProps) {
  const away = useAway(known);
  return (
    <>
      {away === "missing" && <EaMissingState what={what} />}
      {away === "kept" && <KeptMark />}
      <Activity mode={away === "missing" ? "hidden" : "visible"}>{children}</Activity>
    </>
  );
}
