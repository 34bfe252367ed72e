/*
 * Builds the words for the studies based on volume, as a record from study key to StudyText.
 * Shared labels come from `sharedWords`, and the two studies with the most inputs, `vp` and
 * `vwapb`, also carry a help text, taken from `HOW_TO_READ` and passed through `t`.
 */
import { HOW_TO_READ } from "../../../shared/i18n/passages.ts";
import { t } from "../../../shared/i18n/t.ts";
import { type StudyTexts, sharedWords } from "./words.ts";

/**
 * Inputs, plots and events are separate maps, so one key may stand in several of them: `signal`
 * labels both an input and a plot of `obv`.
 */
export function volumeTexts(): StudyTexts {
  // `period` serves both `mfi` and `force`, while `extremes` gives `mfi` its events `overbought`
  // and `oversold`.
  const { period, extremes } = sharedWords();
  // A choice takes one label for itself and one for each option. In `vp`, `mode` names the input,
  // and `mode.range`, `mode.day` and `mode.week` name its options; the dot is why those keys are
  // quoted.
  return {
    obv: {
      name: "On Balance Volume (OBV)",
      about: t("Tick volume yang dijumlah naik atau turun"),
      inputs: { signal: t("Sinyal") },
      plots: { obv: "OBV", signal: t("Sinyal") },
      events: { bull_cross: t("OBV memotong sinyal ke atas"), bear_cross: t("OBV memotong sinyal ke bawah") },
    },
    mfi: {
      name: "Money Flow Index (MFI)",
      about: t("RSI yang memakai tick volume, 0 sampai 100"),
      inputs: period,
      plots: { mfi: "MFI" },
      events: extremes,
    },
    force: {
      name: "Force Index",
      about: t("Perubahan harga dikali tick volume"),
      inputs: period,
      plots: { force: "Force" },
      events: { zero_up: t("Force naik di atas nol"), zero_down: t("Force turun di bawah nol") },
    },
    vp: {
      name: "Volume Profile",
      about: t("Tick volume per harga, dengan POC, VAH, dan VAL"),
      inputs: {
        mode: t("Rentang"),
        "mode.range": t("Candle terakhir"),
        "mode.day": t("Per hari"),
        "mode.week": t("Per minggu"),
        look: t("Jumlah candle (mode candle terakhir)"),
        rows: t("Baris harga"),
        va: t("Area nilai (%)"),
        max: t("Profil yang digambar (per hari / minggu)"),
      },
      plots: { poc: "POC", vah: "VAH", val: "VAL" },
      events: {
        above_vah: t("Harga tutup di atas VAH"),
        below_val: t("Harga tutup di bawah VAL"),
        poc_up: t("Harga tutup di atas POC"),
        poc_down: t("Harga tutup di bawah POC"),
      },
      help: t(HOW_TO_READ.vp),
    },
    vwapb: {
      name: t("VWAP dengan pita"),
      about: t("VWAP yang mulai ulang tiap hari, minggu, atau bulan, dengan pita deviasi"),
      inputs: {
        anchor: t("Mulai ulang"),
        "anchor.day": t("Harian"),
        "anchor.week": t("Mingguan"),
        "anchor.month": t("Bulanan"),
        bands: t("Jumlah pita"),
        mult: t("Jarak pita (deviasi)"),
      },
      plots: {
        vwap: "VWAP",
        u1: t("Pita atas 1"),
        l1: t("Pita bawah 1"),
        u2: t("Pita atas 2"),
        l2: t("Pita bawah 2"),
        u3: t("Pita atas 3"),
        l3: t("Pita bawah 3"),
      },
      events: {
        cross_up: t("Harga tutup di atas VWAP"),
        cross_down: t("Harga tutup di bawah VWAP"),
        above_band2: t("Harga tutup di atas pita atas 2"),
        below_band2: t("Harga tutup di bawah pita bawah 2"),
      },
      help: t(HOW_TO_READ.vwapb),
    },
  };
}
