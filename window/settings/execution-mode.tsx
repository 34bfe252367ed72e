import { useState } from "react";
import { flushSync } from "react-dom";
import { t } from "../../shared/i18n/t.ts";
import { useApp } from "../base/app-context.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { SettingsQuestion, SettingsSection } from "./section.tsx";
import { useSettings } from "./use-settings.ts";

/** Whether orders really go out. The way to real money takes two clicks, the way back one. */
export function ExecutionMode() {
  const { mode } = useApp();
  const { view, save } = useSettings();
  /** What raised the question, while that stands. */
  const [opener, setOpener] = useState<HTMLElement>();
  const live = mode === "LIVE";
  const endAsking = () => {
    flushSync(() => setOpener(undefined));
    opener?.focus();
  };
  const goLive = async () => {
    if (await save({ dryRun: false })) endAsking();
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
          onClick={({ currentTarget }) => (view.dryRun ? setOpener(currentTarget) : void save({ dryRun: true }))}
          {...SINGLE_PRESS}
        >
          {view.dryRun ? t("Aktifkan LIVE") : t("Kembali ke simulasi")}
        </Button>
      )}
      {view?.dryRun && opener && (
        <SettingsQuestion yes={t("Aktifkan LIVE")} onYes={() => void goLive()} onCancel={endAsking}>
          <b>{t("Order akan dikirim sungguhan ke broker, dengan uang asli.")}</b>{" "}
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
