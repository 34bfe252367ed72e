/*
 * Supplies the labels for studies that draw bands around price or mark price levels. Channels take
 * their line names and break events from `sharedWords` where these fit, and spell out their own
 * where they don't. The result is one group among those that `studyTexts` spreads into a single
 * record by study id.
 */
import { t } from "../../../shared/i18n/t.ts";
import { type StudyTexts, sharedWords } from "./words.ts";

/** Bands, channels and levels. */
export function levelTexts(): StudyTexts {
  // Fetched inside the function, so the shared labels are made in the same call as the ones
  // translated below.
  const { period, periodAndSource, band, bandBreaks } = sharedWords();
  // In donchian `mid` must follow `...band`, since the later key wins and replaces any shared
  // label for the middle line. The pivots use dotted keys for choices, so `kind.woodie` is an
  // option of `kind`; they have seven lines, but events for only R1, S1 and P.
  return {
    keltner: {
      name: "Keltner Channel",
      about: t("Pita EMA dan ATR"),
      inputs: { n: t("Periode EMA"), mult: t("Pengali"), atr: t("Periode ATR") },
      plots: band,
      events: bandBreaks,
    },
    donchian: {
      name: "Donchian Channel",
      about: t("High dan low tertinggi N candle"),
      inputs: period,
      plots: { ...band, mid: t("Tengah") },
      events: { new_high: t("High baru di atas kanal"), new_low: t("Low baru di bawah kanal") },
    },
    envelopes: {
      name: "Envelopes",
      about: t("Pita persen di sekitar rata-rata"),
      inputs: { ...periodAndSource, dev: t("Deviasi (%)") },
      plots: band,
      events: bandBreaks,
    },
    stddev: {
      name: "Standard Deviation",
      about: t("Seberapa jauh harga menyebar dari rata-ratanya"),
      inputs: periodAndSource,
      plots: { sd: "StdDev" },
    },
    pivots: {
      name: "Pivot Points",
      about: t("Level P, R, dan S dari periode sebelumnya"),
      inputs: {
        kind: t("Jenis"),
        "kind.classic": t("Klasik"),
        "kind.fibonacci": "Fibonacci",
        "kind.camarilla": "Camarilla",
        "kind.woodie": "Woodie",
        "kind.demark": "DeMark",
        per: t("Periode"),
        "per.day": t("Harian"),
        "per.week": t("Mingguan"),
        "per.month": t("Bulanan"),
      },
      plots: { r3: "R3", r2: "R2", r1: "R1", p: "P", s1: "S1", s2: "S2", s3: "S3" },
      events: {
        above_r1: t("Harga tutup di atas R1"),
        below_s1: t("Harga tutup di bawah S1"),
        above_p: t("Harga tutup di atas P"),
        below_p: t("Harga tutup di bawah P"),
      },
    },
    fractals: {
      name: "Fractals",
      about: t("Tanda high dan low lokal Bill Williams"),
      plots: { up: t("Fraktal atas"), down: t("Fraktal bawah") },
      events: { up_fractal: t("Fraktal atas terbentuk"), down_fractal: t("Fraktal bawah terbentuk") },
    },
  };
}
