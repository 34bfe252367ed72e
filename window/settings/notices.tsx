/*
 * Two sections with a switch each, for desktop notifications and for the sound when a position is
 * closed. Both read and save through useSettings and keep no state of their own. Until the
 * settings have loaded, the switches show as on and are disabled.
 */
import { t } from "../../shared/i18n/t.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Toggle } from "../base/widgets/toggle.tsx";
import { playCloseSound } from "../closing/close-sound.ts";
import { SettingsSection } from "./section.tsx";
import { useSettings } from "./use-settings.ts";

export function DesktopNotifications() {
  const { view, save } = useSettings();
  // Truthy only when the settings are loaded, notifications are off and somebody is named for it.
  // The hint below leaves out "user", so it appears only when another source did it.
  const offBy = view && !view.notifications && view.notificationsBy;
  return (
    // An AI changes these with a tool, which asks the user.
    <SettingsSection title={t("Notifikasi desktop")} ai={AI_DENY}>
      <Toggle
        checked={view?.notifications ?? true}
        disabled={!view}
        onChange={(notifications) => void save({ notifications })}
        label={t("Tampilkan notifikasi desktop untuk alert, posisi yang kena SL atau TP, dan EA yang terputus")}
      />
      {offBy && offBy !== "user" && (
        <p className="settings-hint">{t("Dimatikan oleh AI ({from}), dengan izin Anda.", { from: offBy })}</p>
      )}
    </SettingsSection>
  );
}

export function CloseSound() {
  const { view, save } = useSettings();
  const on = view?.closeSound ?? true;
  // Turning the sound on plays the profit sound as a sample, without waiting for the save; turning
  // it off stays silent. The switch shows what view holds, not what was pressed.
  const change = (closeSound: boolean) => {
    if (closeSound) playCloseSound(true);
    void save({ closeSound });
  };
  return (
    <SettingsSection title={t("Suara tutup posisi")} tag={on ? t("Nyala") : t("Mati")} tone={on ? "on" : undefined}>
      <Toggle
        checked={on}
        disabled={!view}
        onChange={change}
        label={t(
          "Bunyikan suara saat posisi ditutup dari aplikasi: dua nada naik untuk untung, satu nada rendah untuk rugi",
        )}
      />
      <p className="settings-hint">{t("Kuitansi di kiri bawah tetap muncul, dengan atau tanpa suara.")}</p>
      <div className="settings-actions">
        <Button small onClick={() => playCloseSound(true)}>
          {t("Coba suara untung")}
        </Button>
        <Button small onClick={() => playCloseSound(false)}>
          {t("Coba suara rugi")}
        </Button>
      </div>
    </SettingsSection>
  );
}
