import { t } from "../../shared/i18n/t.ts";
import { store } from "../base/state/store.ts";

interface BannerInfo {
  version: string | null;
  /** Its kind and label. */
  account: string | null;
  connected: boolean;
}

/** What the next banner tells. */
export const terminalBannerInfo = store<BannerInfo>({ version: null, account: null, connected: false });

/** In cells. */
export const LOGO = { width: 8, height: 4 };
const INDENT = LOGO.width + 2;
const LEAST = { cols: 48, rows: 8, account: 6 };
const MOST = { account: 24, version: 20 };

/** `dim` is the palette's grey: what the terminal calls faint is too pale to read. */
const STYLES = { plain: 0, bold: 1, dim: 90, green: 32, yellow: 33 };
type Piece = [style: keyof typeof STYLES, text: string];

export const styled = (...[style, text]: Piece): string =>
  style === "plain" ? text : `\x1b[${STYLES[style]}m${text}\x1b[0m`;

/** An account's name is anybody's text, and the terminal would obey a control character in it. */
function cleaned(text: string, most: number): string {
  const plain = text.replace(/\p{Cc}/gu, "").trim();
  return plain.length > most ? `${plain.slice(0, most - 1)}…` : plain;
}

/** What a new session begins with, beside the place of the logo; none where there is no room. */
export function terminalBanner(info: BannerInfo, cols: number, rows: number): { text: string; width: number } | null {
  if (cols < LEAST.cols || rows < LEAST.rows) return null;
  const status: Piece = info.connected
    ? ["green", `● ${t("MT5 terhubung")}`]
    : ["yellow", `○ ${t("MT5 belum tersambung")}`];
  const word = t("Akun");
  const room = Math.min(MOST.account, cols - INDENT - 1 - status[1].length - word.length - 3);
  const account: Piece[] =
    info.account && room >= LEAST.account
      ? [
          ["dim", word],
          ["plain", ` ${cleaned(info.account, room)}  `],
        ]
      : [];
  const lines: Piece[][] = [
    [["bold", "Zuvara"]],
    info.version ? [["dim", t("versi {v}", { v: cleaned(info.version, MOST.version) })]] : [],
    [...account, status],
    [],
  ];
  const written = lines.map((line) => `\x1b[${INDENT}C${line.map((piece) => styled(...piece)).join("")}\r\n`);
  const lengths = lines.map((line) => line.reduce((sum, [, text]) => sum + text.length, 0));
  return { text: `${written.join("")}\r\n`, width: INDENT + Math.max(...lengths) };
}
