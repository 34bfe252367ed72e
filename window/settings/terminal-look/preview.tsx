/*
 * Draws a fixed sample of terminal output as plain HTML, without running a terminal. Colours, font
 * and cursor are derived from `prefs` on every render, so a changed preference shows at once.
 * `dark` picks which theme's colours are shown.
 */
import { t } from "../../../shared/i18n/t.ts";
import { schemeInUse, type TerminalPrefs, terminalOptions, terminalTheme } from "../../terminal/look/prefs.ts";
import type { TerminalTheme } from "../../terminal/look/schemes.ts";

/** A few lines as an AI program would print them. */
export function LookPreview({ prefs, dark }: { prefs: TerminalPrefs; dark: boolean }) {
  const theme = terminalTheme(prefs, dark);
  const { fontFamily, fontSize, lineHeight, fontWeight } = terminalOptions(prefs);
  // Takes a colour by its name in the theme, so the sample follows the scheme. Text outside `ink`
  // inherits the foreground set on the box.
  const ink = (colour: keyof TerminalTheme, text: string) => <span style={{ color: theme[colour] }}>{text}</span>;
  // As an image with a label, it is announced as one thing instead of line by line. `|| undefined`
  // drops `data-blink` when blinking is off; React would otherwise write it as "false", and the
  // attribute would still be present.
  return (
    <div
      className="tm-preview"
      role="img"
      aria-label={t("Contoh tampilan terminal")}
      data-scheme={schemeInUse(prefs, dark)}
      style={{ background: theme.background, color: theme.foreground, fontFamily, fontSize, lineHeight, fontWeight }}
    >
      <div>{ink("green", "❯")} claude</div>
      <div>
        {ink("magenta", "●")} <b>{t("Analisis top-down XAUUSD")}</b>
      </div>
      <div data-step>D1 {ink("green", t("tren naik, demand 3.240 – 3.252"))}</div>
      <div data-step>H4 {ink("red", t("supply 3.298 – 3.305"))}</div>
      <div data-step>{ink("yellow", t("⚠ NFP 19.30, dampak tinggi"))}</div>
      <div data-step>
        {ink("blue", "save_chart_drawing")} {ink("cyan", "zone H4")}
      </div>
      <div data-step>{ink("brightBlack", t("BUY 0,05 lot, SL 3.238, risiko 1%"))}</div>
      <div>
        {ink("green", "❯")}{" "}
        <span
          className="tm-preview-cursor"
          data-shape={prefs.cursor}
          data-blink={prefs.blink || undefined}
          style={{ color: theme.cursor }}
        />
      </div>
    </div>
  );
}
