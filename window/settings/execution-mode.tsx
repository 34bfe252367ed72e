import { useState } from "react";
import { flushSync } from "react-dom";
import { EA_GOES_ON } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";
import { armedText } from "../account/armed.ts";
import { alertsForTeam } from "../alerts/store.ts";
import { useApp } from "../base/app-context.ts";
import { useToolForAll } from "../base/data/use-tool.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { closesAtOnce, noteNewlyLive, QUICK_MODES, sendsAtOnce } from "../slip/quick-settings.ts";
import { GoesOnInMt5, HeldBySimulation, SET_UP_MS, WithoutStop } from "./back-to-simulation.tsx";
import { SettingsQuestion, SettingsSection } from "./section.tsx";
import { UnreachedOrders, useArmed } from "./unreached-orders.tsx";
import { UnsavedHere } from "./unsaved-stop.tsx";
import { useSettings } from "./use-settings.ts";

/**
 * What practice has set up, and real money finds. It is read anew whenever this appears: an order that was set a moment
 * ago counts, too. Of the team's cases, only those that began in LIVE act for real.
 */
function SetUp() {
  const { accounts } = useApp();
  const { view } = useSettings();
  const armed = useArmed(SET_UP_MS).data?.armed ?? [];
  return accounts.flatMap(({ key, label }) => {
    const own = armed.find(({ account }) => account === key);
    const what = armedText({ ...own, team_cases: 0 }, alertsForTeam(key));
    const quick = view && sendsAtOnce(view, key);
    const mode = QUICK_MODES.find(({ id }) => id === quick)?.name();
    const closes = view && closesAtOnce(view, key).join(", ");
    return [
      mode &&
        t("Di akun {label}, satu klik Sell atau Buy langsung mengirim order tanpa slip ({mode}).", { label, mode }),
      closes &&
        t("Di akun {label}, satu klik langsung menutup posisi, tanpa popup ({buttons}).", { label, buttons: closes }),
      what && t("Yang sudah disetel di akun {label} ikut bisa mengirim order sungguhan: {what}.", { label, what }),
      own?.live_cases &&
        t(
          "Di akun {label} Tim melanjutkan peluang yang dimulai di LIVE ({cases}): ordernya bisa terkirim, dan posisi yang dijaganya bisa langsung ditutup.",
          { label, cases: `#${own.live_cases.join(", #")}` },
        ),
    ]
      .filter(Boolean)
      .map((text) => (
        <span key={text}>
          <br />
          {text}
        </span>
      ));
  });
}

/** Whether orders really go out. The way to real money takes two clicks, the way back one. */
export function ExecutionMode() {
  const { accounts, mode } = useApp();
  const { view, save } = useSettings();
  /** What raised the question, while that stands. */
  const [opener, setOpener] = useState<HTMLElement>();
  const live = mode === "LIVE";
  /** An expert may still have to hear of the simulation. */
  const simulated = view?.dryRun && !live;
  const endAsking = () => {
    flushSync(() => setOpener(undefined));
    opener?.focus();
  };
  /** The user has gone back to the simulation here. */
  const [wasLive, setWasLive] = useState(false);
  const summaries = useToolForAll("get_account_summary", 3000, !live).data?.accounts ?? [];
  const isAtBroker = summaries.some(({ result }) => result && result.open_positions + result.pending_orders > 0);
  /** They have gone LIVE here. */
  const [wasSimulated, setWasSimulated] = useState(false);
  const { refresh } = useArmed();
  const goLive = async () => {
    if (!(await save({ dryRun: false }))) return;
    noteNewlyLive(accounts.map(({ key }) => key).filter((key) => view && sendsAtOnce(view, key)));
    endAsking();
    setWasLive(false);
    setWasSimulated(true);
    refresh();
  };
  const simulate = async () => {
    setWasLive(true);
    noteNewlyLive([]);
    await save({ dryRun: true });
    refresh();
  };
  if (!mode) {
    return (
      <SettingsSection id="mode" title={t("Mode eksekusi")} ai={AI_DENY}>
        <p>
          {t("ZUV tidak bisa mulai")}. {t(EA_GOES_ON)}
        </p>
      </SettingsSection>
    );
  }
  return (
    <SettingsSection
      id="mode"
      title={t("Mode eksekusi")}
      tag={live ? "LIVE" : t("Simulasi")}
      tone={live ? "live" : "warn"}
      ai={AI_DENY}
    >
      <p role="status">
        {live
          ? t(
              "LIVE: setiap order dikirim sungguhan ke broker, dari slip maupun dari One-click, Beast, otomasi, dan AI.",
            )
          : t("Simulasi: setiap order hanya divalidasi broker, tidak ada yang dikirim. Cocok untuk latihan.")}
        {live && wasSimulated && <SetUp />}
      </p>
      {/* One button for both ways, and hidden during the question: the keyboard finds it again. */}
      {view && (
        <Button
          hidden={simulated && opener !== undefined}
          onClick={({ currentTarget }) => (simulated ? setOpener(currentTarget) : void simulate())}
          {...SINGLE_PRESS}
        >
          {simulated ? t("Aktifkan LIVE") : t("Kembali ke simulasi")}
        </Button>
      )}
      {(live || wasLive) && <HeldBySimulation live={live} />}
      <WithoutStop />
      {/* Also when simulation could not be saved: it holds all the same. */}
      {!live && (wasLive || isAtBroker) && <GoesOnInMt5 />}
      <UnreachedOrders />
      <UnsavedHere stop="simulation" />
      {view?.dryRun && opener && (
        <SettingsQuestion yes={t("Aktifkan LIVE")} onYes={() => void goLive()} onCancel={endAsking}>
          <b>{t("Order akan dikirim sungguhan ke broker, dengan uang asli.")}</b>{" "}
          {t("Berlaku untuk semua akun, juga akun real yang baru terhubung nanti.")}{" "}
          {t("Bisa dikembalikan ke simulasi kapan saja.")}
          <SetUp />
        </SettingsQuestion>
      )}
      {view?.dryRun && (
        <p className="settings-hint">
          {t(
            "Batas risiko tetap berlaku di LIVE, tetapi tidak semua order menunggu konfirmasi: One-click, Beast, otomasi, dan AI bisa mengirim tanpa slip.",
          )}
        </p>
      )}
    </SettingsSection>
  );
}
