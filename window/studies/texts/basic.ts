/*
 * Gives the wording of the common studies: name, short description, and labels for inputs, plotted
 * lines and alert events. Entries are keyed by study id, and the labels inside by the keys of that
 * study's inputs, plots and events. Words that several studies use come from `sharedWords`; the
 * rest is translated here. `studyTexts` merges the result with the other groups, where a later
 * group would replace an entry of the same id.
 */
import { t } from "../../../shared/i18n/t.ts";
import { type StudyTexts, sharedWords } from "./words.ts";

/**
 * A function and not a constant, so that `t` runs at each call and not once when the module loads.
 */
export function basicTexts(): StudyTexts {
  // Several entries hold the very same object, as sma and ema do with `periodAndSource`. To add a
  // label for one study, spread it into a new object as bb does with `dev`; changing it in place
  // would change the others too.
  const { period, periodAndSource, macdInputs, band, lineCrosses, bandBreaks, extremes, stochCrosses } = sharedWords();
  // A key with a dot labels one choice of an input: `sig` names the setting of the macd, `sig.sma`
  // and `sig.ema` its options. Studies without settings or events leave those parts out, as vwap
  // does.
  return {
    sma: {
      name: "Moving Average (MA)",
      about: t("Rata-rata sederhana harga"),
      inputs: periodAndSource,
      plots: { ma: "MA" },
      events: lineCrosses,
    },
    ema: {
      name: "Exponential Moving Average (EMA)",
      about: t("Rata-rata yang lebih berat ke harga terbaru"),
      inputs: periodAndSource,
      plots: { ema: "EMA" },
      events: lineCrosses,
    },
    bb: {
      name: "Bollinger Bands",
      about: t("Pita deviasi di sekitar rata-rata"),
      inputs: { ...periodAndSource, dev: t("Deviasi") },
      plots: band,
      events: bandBreaks,
    },
    vwap: {
      name: "VWAP",
      about: t("Harga rata-rata tertimbang volume tick, mulai ulang tiap hari server"),
      plots: { vwap: "VWAP" },
    },
    sar: {
      name: "Parabolic SAR",
      about: t("Titik berhenti dan berbalik arah"),
      inputs: { step: t("Langkah"), max: t("Maksimum") },
      plots: { sar: "SAR" },
      events: { flip_up: t("SAR berbalik naik"), flip_down: t("SAR berbalik turun") },
    },
    rsi: {
      name: "Relative Strength Index (RSI)",
      about: t("Kekuatan naik dibanding turun, 0 sampai 100"),
      inputs: { ...periodAndSource, hi: t("Batas atas"), lo: t("Batas bawah") },
      plots: { rsi: "RSI" },
      events: {
        ...extremes,
        leave_overbought: t("Keluar dari jenuh beli"),
        leave_oversold: t("Keluar dari jenuh jual"),
      },
    },
    macd: {
      name: "MACD",
      about: t("Selisih dua EMA dan garis sinyalnya"),
      inputs: {
        ...macdInputs,
        sig: t("Rata-rata sinyal"),
        "sig.sma": t("Sederhana (seperti MT5)"),
        "sig.ema": t("Eksponensial"),
      },
      plots: { hist: "Histogram", macd: "MACD", signal: t("Sinyal") },
      events: {
        bull_cross: t("MACD memotong sinyal ke atas"),
        bear_cross: t("MACD memotong sinyal ke bawah"),
        zero_up: t("MACD naik di atas nol"),
        zero_down: t("MACD turun di bawah nol"),
      },
    },
    stoch: {
      name: "Stochastic",
      about: t("Posisi harga penutupan di rentang beberapa candle terakhir"),
      inputs: { k: "%K", d: "%D", slow: t("Perlambatan") },
      plots: { k: "%K", d: "%D" },
      events: stochCrosses,
    },
    atr: {
      name: "Average True Range (ATR)",
      about: t("Rata-rata rentang gerak per candle"),
      inputs: period,
      plots: { atr: "ATR" },
    },
    volume: { name: "Volume", about: t("Volume tick per candle"), plots: { vol: t("Volume") } },
  };
}
