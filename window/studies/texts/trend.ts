/*
 * Builds the words for the trend studies, from moving averages to ZigZag, as a record from study
 * key to StudyText. Labels that recur come from `sharedWords`, and what is particular to a study
 * is written in its entry. Some entries spread a shared group and add to it, others use the group
 * as it is.
 */
import { t } from "../../../shared/i18n/t.ts";
import { type StudyTexts, sharedWords } from "./words.ts";

/**
 * Calls `sharedWords` and `t` anew each time, so two calls give separate records, each with the
 * wording of its own moment.
 */
export function trendTexts(): StudyTexts {
  // `period` labels the input `n` alone, `periodAndSource` labels `n` and `src`, and `lineCrosses`
  // has the events `price_up` and `price_down`.
  const { period, periodAndSource, lineCrosses } = sharedWords();
  // What WMA, DEMA and TEMA have in common. HMA doesn't spread it, since it adds two turns to the
  // crosses and so ends with four events. The maps are shared by reference and not copied:
  // changing `inputs` of one of these studies in place would change it for the others too.
  const average = { inputs: periodAndSource, events: lineCrosses };
  // Where `average` is spread, it comes first, so a field written after it in the entry would win
  // over the shared one.
  return {
    wma: {
      ...average,
      name: "Weighted Moving Average (WMA)",
      about: t("Rata-rata berbobot, candle terbaru paling berat"),
      plots: { wma: "WMA" },
    },
    hma: {
      name: "Hull Moving Average (HMA)",
      about: t("Rata-rata cepat dengan sedikit jeda, warnanya mengikuti arah"),
      inputs: periodAndSource,
      plots: { hma: "HMA" },
      events: { ...lineCrosses, turn_up: t("HMA berbalik naik"), turn_down: t("HMA berbalik turun") },
    },
    dema: {
      ...average,
      name: "Double EMA (DEMA)",
      about: t("EMA ganda, lebih cepat dari EMA biasa"),
      plots: { dema: "DEMA" },
    },
    tema: {
      ...average,
      name: "Triple EMA (TEMA)",
      about: t("EMA tiga lapis, jedanya paling kecil"),
      plots: { tema: "TEMA" },
    },
    ichimoku: {
      name: "Ichimoku Cloud",
      about: t("Tenkan, Kijun, dan awan yang digeser ke depan"),
      inputs: { tenkan: "Tenkan", kijun: "Kijun", senkou: "Senkou B" },
      plots: { tenkan: "Tenkan", kijun: "Kijun", spanA: "Senkou A", spanB: "Senkou B", chikou: "Chikou" },
      events: {
        tk_cross_up: t("Tenkan memotong Kijun ke atas"),
        tk_cross_down: t("Tenkan memotong Kijun ke bawah"),
        cloud_break_up: t("Harga tutup di atas awan"),
        cloud_break_down: t("Harga tutup di bawah awan"),
      },
    },
    supertrend: {
      name: "Supertrend",
      about: t("Garis ATR yang berganti warna saat tren berbalik"),
      inputs: { n: t("Periode ATR"), mult: t("Pengali") },
      plots: { st: "Supertrend", up: t("Naik"), down: t("Turun") },
      events: { flip_up: t("Supertrend berbalik naik"), flip_down: t("Supertrend berbalik turun") },
    },
    adx: {
      name: "Average Directional Index (ADX)",
      about: t("Kekuatan tren (ADX) dan arahnya (+DI, -DI)"),
      inputs: { ...period, lvl: t("Batas tren kuat") },
      plots: { adx: "ADX", pdi: "+DI", mdi: "-DI" },
      events: {
        di_cross_up: t("+DI memotong -DI ke atas"),
        di_cross_down: t("+DI memotong -DI ke bawah"),
        strong_trend: t("ADX naik di atas batas tren kuat"),
      },
    },
    alligator: {
      name: "Alligator",
      about: t("Tiga rata-rata Bill Williams yang digeser ke depan"),
      inputs: {
        jaw: t("Rahang"),
        jawShift: t("Geser rahang"),
        teeth: t("Gigi"),
        teethShift: t("Geser gigi"),
        lips: t("Bibir"),
        lipsShift: t("Geser bibir"),
      },
      plots: { jaw: t("Rahang"), teeth: t("Gigi"), lips: t("Bibir") },
      events: {
        lips_cross_up: t("Bibir memotong rahang ke atas"),
        lips_cross_down: t("Bibir memotong rahang ke bawah"),
      },
    },
    aroon: {
      name: "Aroon",
      about: t("Berapa lama sejak high dan low tertinggi terakhir"),
      inputs: period,
      plots: { up: "Aroon Up", down: "Aroon Down" },
      events: { up_cross: t("Aroon Up memotong Down ke atas"), down_cross: t("Aroon Up memotong Down ke bawah") },
    },
    zigzag: {
      name: "ZigZag",
      about: t("Garis yang menghubungkan swing high dan low"),
      inputs: { depth: t("Kedalaman"), dev: t("Gerak minimal (%)") },
      plots: { zz: "ZigZag" },
      events: { new_high: t("Swing high baru terbentuk"), new_low: t("Swing low baru terbentuk") },
    },
  };
}
