/*
 * Two settings sections, for theme and for language, that save as soon as a choice is made.
 * Neither holds state of its own: the marked option comes from the view of `useSettings`. While
 * that view is missing, the theme's section renders nothing, but the language's stays and falls
 * back to "id".
 */
import { LANGUAGES, t } from "../../shared/i18n/t.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { SettingsSection } from "./section.tsx";
import { useSettings } from "./use-settings.ts";

export function ThemeSetting() {
  const { view, save } = useSettings();
  if (!view) return null;
  return (
    <SettingsSection title={t("Tampilan")}>
      <SegmentedChoice
        label={t("Tema")}
        value={view.theme}
        options={[
          { value: "light", label: t("Terang") },
          { value: "dark", label: t("Gelap") },
          { value: "system", label: t("Ikuti sistem") },
        ]}
        onChange={(theme) => void save({ theme })}
      />
      <p className="settings-hint">
        {t("Berlaku langsung. Tombol cepat (ikon bulan/matahari) juga ada di bawah menu kiri.")}
      </p>
    </SettingsSection>
  );
}

/** The window loads anew in the new language; see `NewLanguage`. */
export function LanguageSetting() {
  const { view, save } = useSettings();
  // `onChange` compares with this value, fallback included: with "id" marked, pressing "id" again
  // saves nothing, and "en" would be saved.
  const language = view?.language ?? "id";
  return (
    <SettingsSection title={t("Bahasa")} ai={aiConfirm("language")}>
      <SegmentedChoice
        label={t("Bahasa")}
        value={language}
        options={LANGUAGES}
        onChange={(chosen) => chosen !== language && void save({ language: chosen })}
      />
      <p className="settings-hint">{t("Bahasa aplikasi. Mengganti bahasa memuat ulang jendela.")}</p>
    </SettingsSection>
  );
}
