import { t } from "../../../shared/i18n/t.ts";

type Labels = Record<string, string>;

/** What the user reads of one built-in study. */
export interface StudyText {
  /** The same in both languages. */
  name: string;
  about: string;
  /** By the input's key; an option of a choice stands under "key.value". */
  inputs?: Labels;
  plots: Labels;
  events?: Labels;
  /** How to read it. */
  help?: string;
}

export type StudyTexts = Record<string, StudyText>;

export const sourceLabels = (): Labels => ({
  close: t("Tutup"),
  open: t("Buka"),
  high: t("Tertinggi"),
  low: t("Terendah"),
  hl2: "(H+L)/2",
  hlc3: "(H+L+C)/3",
});

/** Labels that many studies share. */
export const sharedWords = () => ({
  period: { n: t("Periode") },
  periodAndSource: { n: t("Periode"), src: t("Sumber") },
  macdInputs: { fast: t("EMA cepat"), slow: t("EMA lambat"), signal: t("Sinyal"), src: t("Sumber") },
  band: { upper: t("Atas"), basis: t("Tengah"), lower: t("Bawah") },
  lineCrosses: { price_up: t("Harga tutup di atas garis"), price_down: t("Harga tutup di bawah garis") },
  bandBreaks: { break_up: t("Harga tutup di atas pita atas"), break_down: t("Harga tutup di bawah pita bawah") },
  extremes: { overbought: t("Masuk jenuh beli"), oversold: t("Masuk jenuh jual") },
  stochCrosses: { bull_cross: t("%K memotong %D ke atas"), bear_cross: t("%K memotong %D ke bawah") },
});
