import { useState } from "react";
import { flushSync } from "react-dom";
import { t } from "../../shared/i18n/t.ts";
import type { AccountView } from "../../shared/status.ts";
import type { Armed } from "../account/armed.ts";
import { useApp } from "../base/app-context.ts";
import { useTool } from "../base/data/use-tool.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { SettingsQuestion, SettingsSection } from "./section.tsx";
import { type Unreached, UnreachedOrders } from "./unreached-orders.tsx";
import { useSettings } from "./use-settings.ts";

const ARMED_MS = 5000;

/** An expert that is away doesn't hear of the simulation: what it keeps, it still really sends. */
export const outOfReach = (
  armed: readonly Pick<Armed, "account" | "kept_by_mt5">[],
  accounts: readonly Pick<AccountView, "key" | "online">[],
): Unreached[] =>
  armed
    .filter(
      ({ account, kept_by_mt5: kept }) => kept > 0 && !accounts.some(({ key, online }) => key === account && online),
    )
    .map(({ account, kept_by_mt5: orders }) => ({ account, orders }));

/** Whether orders really go out. The way to real money takes two clicks, the way back one. */
export function ExecutionMode() {
  const { mode, accounts } = useApp();
  const { view, save } = useSettings();
  /** What raised the question, while that stands. */
  const [opener, setOpener] = useState<HTMLElement>();
  const live = mode === "LIVE";
  const endAsking = () => {
    flushSync(() => setOpener(undefined));
    opener?.focus();
  };
  const armed = useTool("list_automations", { kind: "conditional" }, ARMED_MS, live).data?.armed ?? [];
  /** What was armed when the user went back to the simulation here. */
  const [leftArmed, setLeftArmed] = useState<readonly Armed[]>();
  const goLive = async () => {
    if (!(await save({ dryRun: false }))) return;
    endAsking();
    setLeftArmed(undefined);
  };
  const simulate = () => {
    setLeftArmed(armed);
    void save({ dryRun: true });
  };
  return (
    <SettingsSection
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
      </p>
      {/* One button for both ways, and hidden during the question: the keyboard finds it again. */}
      {view && (
        <Button
          hidden={view.dryRun && opener !== undefined}
          onClick={({ currentTarget }) => (view.dryRun ? setOpener(currentTarget) : simulate())}
          {...SINGLE_PRESS}
        >
          {view.dryRun ? t("Aktifkan LIVE") : t("Kembali ke simulasi")}
        </Button>
      )}
      {/* Also when simulation could not be saved: it holds all the same. */}
      {!live && leftArmed && (
        <>
          <p className="settings-hint">
            {t(
              "Yang dimulai di LIVE tetap berjalan di MT5: order pending masih bisa terisi, dan EA tetap menggeser stop otomatis yang dipasang AI dan menutup grid yang mencapai target totalnya. Di simulasi aplikasi tidak bisa menutup atau membatalkannya; lakukan di MT5.",
            )}
          </p>
          <UnreachedOrders unreached={outOfReach(leftArmed, accounts)} />
        </>
      )}
      {view?.dryRun && opener && (
        <SettingsQuestion yes={t("Aktifkan LIVE")} onYes={() => void goLive()} onCancel={endAsking}>
          <b>{t("Order akan dikirim sungguhan ke broker, dengan uang asli.")}</b>{" "}
          {t("Berlaku untuk semua akun, juga akun real yang baru terhubung nanti.")}{" "}
          {t("Bisa dikembalikan ke simulasi kapan saja.")}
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
