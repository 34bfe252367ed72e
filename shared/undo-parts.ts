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
