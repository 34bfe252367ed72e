import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { SettingsSection } from "./section.tsx";
import { useSettings } from "./use-settings.ts";

/** Whether orders really go out. The way to real money takes two clicks, the way back one. */
export function ExecutionMode() {
  const { mode } = useApp();
  const { view, save } = useSettings();
  const [asking, setAsking] = useState(false);
  const live = mode === "LIVE";
  const goLive = async () => {
    if (await save({ dryRun: false })) setAsking(false);
  };
  return (
    <SettingsSection
      title={t("Mode eksekusi")}
      tag={live ? "LIVE" : t("Simulasi")}
      tone={live ? "live" : "warn"}
      ai={AI_DENY}
    >
      <p>
        {live
          ? t(
              "LIVE: setiap order dikirim sungguhan ke broker, dari slip maupun dari One-click, Beast, otomasi, dan AI.",
            )
          : t("Simulasi: setiap order hanya divalidasi broker, tidak ada yang dikirim. Cocok untuk latihan.")}
      </p>
      {view && !view.dryRun && <Button onClick={() => void save({ dryRun: true })}>{t("Kembali ke simulasi")}</Button>}
      {view?.dryRun && !asking && <Button onClick={() => setAsking(true)}>{t("Aktifkan LIVE")}</Button>}
      {view?.dryRun && asking && (
        <div role="alert" className="settings-question">
          <p>
            <b>{t("Order akan dikirim sungguhan ke broker, dengan uang asli.")}</b>{" "}
            {t("Bisa dikembalikan ke simulasi kapan saja.")}
          </p>
          <div className="settings-actions">
            <Button onClick={() => setAsking(false)}>{t("Batal")}</Button>
            <Button kind="main" onClick={() => void goLive()}>
              {t("Aktifkan LIVE")}
            </Button>
          </div>
        </div>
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
