import { t } from "./i18n/t.ts";

const NAMES = {
  drawings: () => t("gambar"),
  journal: () => t("catatan jurnal"),
  watchlists: () => t("watchlist"),
  scripts: () => t("skrip chart"),
  routines: () => t("rutinitas"),
  tasks: () => t("tugas terjadwal"),
  watches: () => t("pantauan"),
  alerts: () => t("alert"),
};

/** What consists of records that an AI may have changed. */
export type PutBackPart = keyof typeof NAMES;

/** The user's data that went back, as they read it. */
export const partsText = (parts: readonly PutBackPart[]): string => parts.map((part) => NAMES[part]()).join(", ");

/** All that went back: the user's data, "chart", and settings by their names. */
export function putBackText(what: readonly string[]): string {
  const parts = what.filter((one): one is PutBackPart => Object.hasOwn(NAMES, one));
  const chart = what.includes("chart");
  const names = [chart && t("chart"), what.length > parts.length + Number(chart) && t("pengaturan"), partsText(parts)];
  return names.filter(Boolean).join(", ");
}
