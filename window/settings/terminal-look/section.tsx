/*
 * Puts together the terminal's look settings: the choice of theme to edit, its colours, the text
 * controls and a preview. The preferences are shared and change at once, with no save step. Which
 * theme is being edited is local state, and it goes to both the colour controls and the preview so
 * that they show the same one.
 */
import { useEffect, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { useDarkScheme } from "../../base/widgets/use-dark-scheme.ts";
import { TERMINAL_PREFS_DEFAULT, terminalPrefs } from "../../terminal/look/prefs.ts";
import { SettingRow, SettingsSection } from "../section.tsx";
import { ColourControls } from "./colour-controls.tsx";
import { LookPreview } from "./preview.tsx";
import { TextControls } from "./text-controls.tsx";
import "./section.css";

export function TerminalLookSection() {
  const prefs = terminalPrefs.use();
  const darkInUse = useDarkScheme();
  // The theme being edited, not the one in use: choosing here never switches the program's theme.
  const [dark, setDark] = useState(darkInUse);
  // When the program's theme changes, the editor moves along with it, even if the user had picked
  // the other one.
  useEffect(() => setDark(darkInUse), [darkInUse]);
  // Compared as text, because the preferences hold nested objects that `!==` would compare by
  // identity. The order of the keys counts too.
  const changed = JSON.stringify(prefs) !== JSON.stringify(TERMINAL_PREFS_DEFAULT);
  return (
    <SettingsSection id="terminal-look" title={t("Terminal")}>
      {changed && (
        <Button className="tm-look-reset" small onClick={terminalPrefs.clear}>
          {t("Kembalikan bawaan")}
        </Button>
      )}
      <p>{t("Tampilan panel Terminal di bawah chart. Perubahan langsung terlihat di sesi yang sedang terbuka.")}</p>
      <SettingRow
        name={t("Warna untuk tema aplikasi")}
        help={
          dark === darkInUse
            ? t("Sedang dipakai. Terminal berganti sendiri ke warna tema lainnya saat tema aplikasi berganti.")
            : t("Dipakai saat aplikasi memakai tema {theme}.", { theme: dark ? t("gelap") : t("terang") })
        }
      >
        <SegmentedChoice<"light" | "dark">
          label={t("Warna untuk tema aplikasi")}
          value={dark ? "dark" : "light"}
          options={[
            { value: "light", label: t("Terang") },
            { value: "dark", label: t("Gelap") },
          ]}
          onChange={(theme) => setDark(theme === "dark")}
        />
      </SettingRow>
      <ColourControls prefs={prefs} dark={dark} />
      <TextControls prefs={prefs} />
      <LookPreview prefs={prefs} dark={dark} />
    </SettingsSection>
  );
}
