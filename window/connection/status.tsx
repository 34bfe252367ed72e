/*
 * Shows the state of the active account's terminal as a chip, and behind it a popover that
 * explains the state and, except on Linux, offers a check of the settings and a restart. The
 * bridge's status is reduced to one of five states, which picks both texts. The same status feeds
 * useMt5Restart, which is held by ConnectionStatus and not by the popover, so a restart goes on
 * being followed while the popover is closed. RestartSection only draws the step that it is
 * handed.
 */
import { useState } from "react";
import { type Phrase, t, tText } from "../../shared/i18n/t.ts";
import type { AppStatus } from "../../shared/status.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { isLinux } from "../base/platform.ts";
import { AI_DENY, AI_HARD_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Popover } from "../base/widgets/popover.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { Tip } from "../base/widgets/tip.tsx";
import { useMt5Restart } from "./mt5-restart.ts";
import "./status.css";

type ConnectionState = "ok" | "nobroker" | "warn" | "bad" | "idle";

/**
 * The first match wins, from the widest trouble to the narrowest: an error of the bridge hides
 * everything else, and the broker counts only once the expert is connected and healthy. Connected
 * but unhealthy with `brokerUp` false is therefore "warn", not "nobroker". Without a status yet
 * the state is "idle".
 */
function connectionState(bridge: AppStatus["bridge"] | undefined): ConnectionState {
  if (bridge?.error) return "bad";
  if (!bridge?.connected) return "idle";
  if (!bridge.healthy) return "warn";
  // Only an explicit false means that the broker is away; a value that isn't there leaves the
  // state at "ok".
  return bridge.brokerUp === false ? "nobroker" : "ok";
}

/** The terminal's own words, the same in every language; only the bridge's are ours. */
const CHIP: Record<ConnectionState, string> = {
  ok: "Connected",
  nobroker: "Not Connected",
  warn: "Not responding",
  bad: "Bridge berhenti",
  idle: "Disconnected",
};
/**
 * `satisfies` demands a known phrase for each state, yet keeps the literal texts as types, which
 * an annotation would widen.
 */
const MEANING = {
  ok: "EA ZUV akun ini terhubung ke MT5.",
  nobroker:
    "MT5 terputus dari server broker. Harga berhenti dan order tidak bisa dikirim sampai MT5 tersambung lagi. Ini biasa terjadi sesaat setelah VPN atau jaringan berganti.",
  warn: "EA terhubung tetapi tidak merespons. Periksa MT5.",
  bad: "Bridge berhenti",
  idle: "EA ZUV akun ini belum terhubung. Buka MT5 dan pasang EA di chart.",
} as const satisfies Record<ConnectionState, Phrase>;

/**
 * Taken from the hook's return value, so the two can't drift apart.
 */
type Restart = ReturnType<typeof useMt5Restart>;

/** MetaTrader 5 closed and opened again from here, with its dangers told first. */
function RestartSection({ restart }: { restart: Restart }) {
  const { step, ask, forget } = restart;
  // A failed request returns to the first offer with its error above the button. The button leads
  // to "ask" again, so a second try has to be confirmed like the first.
  if (step.at === "idle" || step.at === "failed")
    return (
      <>
        <b>{t("MT5 macet atau putus dari broker?")}</b>
        <p className="muted">{t("Tutup paksa MetaTrader 5 lalu buka lagi dari sini, tanpa mencarinya sendiri.")}</p>
        {step.at === "failed" && <ErrorText>{step.error}</ErrorText>}
        <Button onClick={ask}>{t("Mulai ulang MT5")}</Button>
      </>
    );
  // Only this view sends the request. Its promise can be dropped with `void`, because the hook
  // catches a rejection and turns it into the "failed" step.
  if (step.at === "ask")
    return (
      <>
        <b>{t("Mulai ulang MetaTrader 5 sekarang?")}</b>
        <ul className="conn-points">
          <li>{t("Posisi dan order Anda tetap aman di broker.")}</li>
          <li>
            {t(
              "Selama MT5 tertutup (biasanya di bawah satu menit), harga berhenti dan auto stop serta alert yang dijaga EA tidak berjalan.",
            )}
          </li>
          <li>{t("Semua jendela MT5 di komputer ini ikut ditutup dan dibuka lagi.")}</li>
        </ul>
        <div className="conn-buttons" {...SINGLE_PRESS}>
          <Button kind="main" onClick={() => void restart.restart(windowApi.mt5Restart)}>
            {t("Ya, mulai ulang")}
          </Button>
          <Button onClick={forget}>{t("Batal")}</Button>
        </div>
      </>
    );
  if (step.at === "closing") return <p>{t("Menutup MT5 dan membukanya lagi…")}</p>;
  if (step.at === "waiting") return <p>{t("MT5 sedang dibuka. Menunggu EA tersambung lagi…")}</p>;
  if (step.at === "done") return <p role="status">{t("MT5 sudah berjalan lagi dan EA tersambung.")}</p>;
  // What remains is "late", reached when 120 seconds have passed without a healthy expert. A step
  // newly added to Mt5RestartStep would also end up here, with no type error to tell of it.
  return (
    <>
      <ErrorText>{t("MT5 sudah dibuka, tetapi EA belum tersambung setelah dua menit.")}</ErrorText>
      <p className="muted">
        {t("Periksa di MT5: akun sudah login, dan EA ZUV terpasang di chart dengan Algo Trading menyala.")}
      </p>
      <Button onClick={ask}>{t("Coba mulai ulang lagi")}</Button>
    </>
  );
}

/**
 * Whether the active account's terminal answers; opens what can be done about it. `all`: the screen is about all accounts,
 * and tells of each one's terminal itself.
 */
export function ConnectionStatus({ all = false }: { all?: boolean }) {
  const { status, go } = useApp();
  const bridge = status?.bridge;
  // A missing status is read as not connected. During a wait that counts as having seen the
  // terminal go, after which the first healthy answer ends the wait.
  const restart = useMt5Restart({ connected: bridge?.connected ?? false, healthy: bridge?.healthy ?? false });
  const [open, setOpen] = useState(false);
  const state = connectionState(bridge);
  // Forgetting sets the step back to "idle", so an unanswered question, an error or a finished
  // restart is gone when the popover opens next.
  const close = () => {
    setOpen(false);
    // A restart under way is kept, so that it can be looked at again.
    if (!restart.busy) restart.forget();
  };
  const check = () => {
    close();
    go("pengaturan/app/mt5");
  };
  // On a screen about all accounts the chip appears only for a stopped bridge or a restart under
  // way: "warn" alone shows nothing there, but "warn" during a restart shows the chip. This has to
  // stay below the hooks, which React needs to run in the same order on each render.
  if (all && state !== "bad" && !restart.busy) return null;
  return (
    <div className="conn-wrap" {...AI_DENY}>
      <Tip text={open ? undefined : t(MEANING[state])}>
        <button
          type="button"
          className="conn-chip"
          data-state={state}
          data-busy={restart.busy || undefined}
          aria-expanded={open}
          onClick={() => (open ? close() : setOpen(true))}
        >
          <span className="conn-chip-text">{tText(CHIP[state])}</span>
        </button>
      </Tip>
      {/* That the expert has gone is told over the screen; without the broker only prices stand still. */}
      <p className="unseen" role="status">
        {state === "nobroker" && t(MEANING.nobroker)}
      </p>
      {open && (
        <Popover
          label={t("Sambungan MT5")}
          placement="bottom-end"
          className="conn-pop"
          onClose={close}
          ai={AI_HARD_DENY}
        >
          <p>{t(MEANING[state])}</p>
          {!isLinux() && (
            <>
              <Button onClick={check}>{t("Periksa pengaturan MT5")}</Button>
              <div className="conn-restart" aria-live="polite">
                <RestartSection restart={restart} />
              </div>
            </>
          )}
        </Popover>
      )}
    </div>
  );
}
