/*
 * Lets the user set how far each of three AI surfaces may use the window, and how the AI's cursor
 * moves. The rows take their values from useSettings and write through useSave; no choice is kept
 * in local state, so a new one shows once `view` carries it. Until `view` is there, the level
 * selects are disabled and Permissions is left out. An error from saving a level or the cursor
 * shows once, below these rows.
 */
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import type { UiControl, UiSource } from "../../../shared/settings.ts";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { SettingRow, SettingsSection } from "../section.tsx";
import { useSave } from "../use-save.ts";
import { useSettings } from "../use-settings.ts";
import { Permissions } from "./permissions.tsx";
import "./control.css";

/**
 * The id is also the key into view.aiUiControl. `name` is a function because one name is shown as
 * it stands, while the others go through t.
 */
const SURFACES: { id: UiSource; name(): string; about: Phrase }[] = [
  {
    id: "terminal",
    // Runs at each render, not when the module loads, so t translates for the language in use at
    // that moment.
    name: () => t("AI di Terminal"),
    about: "Claude Code, Codex, Gemini, atau Qwen di panel Terminal ZUV",
  },
  { id: "chat", name: () => "AI Chat", about: "Panel AI Chat di sisi kanan" },
  { id: "mcp", name: () => t("Aplikasi luar"), about: "Claude Desktop atau Claude Code di luar ZUV" },
];

/** Each includes the one before it. */
const LEVELS: { id: UiControl; name: Phrase; about: Phrase }[] = [
  { id: "off", name: "Mati", about: "Tidak melihat dan tidak menyentuh jendela ZUV." },
  { id: "view", name: "Lihat saja", about: "Membaca layar dan mengambil tangkapan layar." },
  { id: "guide", name: "Tunjukkan", about: "Juga menyorot tombol dan membuka layar untuk memandu Anda." },
  { id: "act", name: "Kerjakan", about: "Juga mengubah chart dan tampilan, dan mengklik tombol yang diizinkan." },
];

/** How far each kind of AI may use the window. */
export function AiControlSection() {
  const { view } = useSettings();
  const { save, error } = useSave();
  // The cursor is a single value, so it is saved as a plain object with nothing to merge. It shows
  // "full" until `view` is there.
  return (
    <SettingsSection title={t("Kendali aplikasi oleh AI")} id="kendali">
      <p>
        {t(
          "Seberapa jauh AI boleh memakai jendela ZUV. Sakelar mode LIVE dan akun tidak pernah bisa diklik AI, apa pun pilihannya. Meski disetel “Mati”, AI tetap bisa membaca akun dan menyiapkan atau mengirim order lewat tool-nya.",
        )}
      </p>
      {SURFACES.map(({ id, name, about }) => {
        // Undefined before the settings are read: the select then shows "act" but is disabled, and
        // the hint under it is left out.
        const level = LEVELS.find((one) => one.id === view?.aiUiControl[id]);
        // The save gets a function, because the levels of all surfaces lie in one object. With
        // chat on "view" and mcp on "off", choosing "guide" for chat has to send mcp "off" along,
        // which the spread does. It builds on `now`, not on the rendered `view`, which may be
        // older.
        return (
          <SettingRow key={id} name={name()} help={t(about)}>
            <div className="ai-level">
              <Select<UiControl>
                label={name()}
                value={level?.id ?? "act"}
                disabled={!view}
                options={LEVELS.map((one) => ({ value: one.id, label: t(one.name) }))}
                onChange={(chosen) => void save((now) => ({ aiUiControl: { ...now.aiUiControl, [id]: chosen } }))}
              />
              {level && <p className="settings-hint">{t(level.about)}</p>}
            </div>
          </SettingRow>
        );
      })}
      <SettingRow
        name={t("Gerak kursor AI")}
        help={t("Kursor bernama yang meluncur ke tombol saat AI menunjuk atau mengklik.")}
      >
        <SegmentedChoice
          label={t("Gerak kursor AI")}
          value={view?.aiCursor ?? "full"}
          options={[
            { value: "full", label: t("Penuh") },
            { value: "fast", label: t("Cepat") },
            { value: "off", label: t("Mati") },
          ]}
          onChange={(aiCursor) => void save({ aiCursor })}
        />
      </SettingRow>
      {error && <ErrorText>{error}</ErrorText>}
      <p>
        {t(
          "AI tetap bisa mengubah alert, watchlist, gambar, dan jurnal lewat tool-nya, juga bila disetel “Mati”: izinnya diatur di bawah ini.",
        )}
      </p>
      {view && <Permissions view={view} />}
      <p className="settings-hint">
        {t(
          "Berlaku seketika. Saat AI menunjuk atau mengoperasikan, bilah di bawah topbar menyebut siapa dan apa; tekan Esc untuk menghentikannya.",
        )}
      </p>
    </SettingsSection>
  );
}
