import { t } from "../../shared/i18n/t.ts";
import { store } from "../base/state/store.ts";

/** What the next banner tells: nothing that may change while it stands there. */
export const bannerVersion = store("");

/** In cells. */
export const LOGO = { width: 8, height: 4 };
const INDENT = LOGO.width + 2;
const LEAST = { cols: 48, rows: 8 };

/** `dim` is the palette's grey: what the terminal calls faint is too pale to read. */
const STYLES = { bold: 1, dim: 90 };

export const styled = (style: keyof typeof STYLES, text: string): string => `\x1b[${STYLES[style]}m${text}\x1b[0m`;

/** What a new session begins with, beside the place of the logo; none where there is no room. */
export function terminalBanner(version: string, cols: number, rows: number): { text: string; width: number } | null {
  if (cols < LEAST.cols || rows < LEAST.rows) return null;
  const name = "Zuvara";
  const release = version && t("versi {v}", { v: version });
  const beside = `\x1b[${INDENT}C`;
  const below = "\r\n".repeat(LOGO.height);
  return {
    text: `${beside}${styled("bold", name)}\r\n${beside}${styled("dim", release)}${below}`,
    width: INDENT + Math.max(name.length, release.length),
  };
}
