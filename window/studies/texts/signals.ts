/*
 * Provides the texts of studies that mostly give buy and sell signals, trend flips or warnings of
 * a turn. Besides the labels that other groups have, every entry here carries a `help` text, taken
 * from `HOW_TO_READ` under the study's own id and passed through `t`. Generic words come from
 * `sharedWords`, and the pair of buy and sell events is built once for the studies that need it.
 * The record ends up in `studyTexts` with those of the other groups.
 */
import { HOW_TO_READ } from "../../../shared/i18n/passages.ts";
import { t } from "../../../shared/i18n/t.ts";
import { type StudyTexts, sharedWords } from "./words.ts";

/**
 * A study added here needs its passage in `HOW_TO_READ` as well, if it is to have help like its
 * neighbours.
 */
export function signalTexts(): StudyTexts {
  // Of `band` only two words are used, and one by one: ssl calls its lines `up` and `down`, so
  // spreading the object would label keys that it doesn't have.
  const { period, band } = sharedWords();
  // One object for both atrts and chandelier, whose events have the same keys, `buy` and `sell`.
  // An event for just one of them belongs in a copy.
  const signals = { buy: t("Sinyal Buy"), sell: t("Sinyal Sell") };
  // The same short key can mean different things from study to study: `bb` is the Bollinger
  // deviation in squeeze but the Bollinger period in vixfix, whose deviation is `mult`. Labels
  // therefore can't be moved between entries by key alone. In wavetrend the plain crosses and
  // those in the overbought or oversold area are separate events with separate texts. The `ext` of
  // chandelier is a choice, with its options under `ext.hl` and `ext.close`.
  return {
    squeeze: {
      name: "Squeeze Momentum",
      about: t("Bollinger di dalam Keltner, dengan histogram momentum"),
      inputs: { ...period, bb: t("Deviasi Bollinger"), kc: t("Pengali Keltner") },
      plots: { mom: t("Momentum"), on: t("Menyempit"), off: t("Lepas") },
      events: {
        squeeze_on: t("Pasar mulai menyempit"),
        fired: t("Penyempitan lepas"),
        mom_up: t("Momentum naik di atas nol"),
        mom_down: t("Momentum turun di bawah nol"),
      },
      help: t(HOW_TO_READ.squeeze),
    },
    wavetrend: {
      name: "WaveTrend",
      about: t("Osilator dua garis dengan titik silang"),
      inputs: {
        ch: t("Panjang kanal"),
        avg: t("Panjang rata-rata"),
        ob: t("Batas jenuh beli"),
        os: t("Batas jenuh jual"),
      },
      plots: { wt1: "WT1", wt2: "WT2" },
      events: {
        bull_cross: t("WT1 memotong WT2 ke atas"),
        bear_cross: t("WT1 memotong WT2 ke bawah"),
        bull_cross_os: t("Persilangan naik di area jenuh jual"),
        bear_cross_ob: t("Persilangan turun di area jenuh beli"),
      },
      help: t(HOW_TO_READ.wavetrend),
    },
    atrts: {
      name: "ATR Trailing Stop",
      about: t("Stop ATR yang mengikuti harga, dengan sinyal Buy dan Sell"),
      inputs: { key: t("Pengali ATR"), n: t("Periode ATR") },
      plots: { stop: "Stop" },
      events: signals,
      help: t(HOW_TO_READ.atrts),
    },
    halftrend: {
      name: "HalfTrend",
      about: t("Garis tren yang berbalik hanya saat rata-rata high atau low melewati ekstremnya"),
      inputs: { amp: t("Amplitudo") },
      plots: { ht: "HalfTrend" },
      events: { flip_up: t("HalfTrend berbalik naik"), flip_down: t("HalfTrend berbalik turun") },
      help: t(HOW_TO_READ.halftrend),
    },
    ssl: {
      name: "SSL Channel",
      about: t("Dua rata-rata high dan low yang bertukar tempat saat tren berganti"),
      inputs: period,
      plots: { up: band.upper, down: band.lower },
      events: { cross_up: t("SSL berganti naik"), cross_down: t("SSL berganti turun") },
      help: t(HOW_TO_READ.ssl),
    },
    qqe: {
      name: "QQE",
      about: t("RSI yang dihaluskan dengan garis jejak dari volatilitas RSI"),
      inputs: { n: t("Periode RSI"), smooth: t("Penghalusan"), factor: t("Pengali") },
      plots: { rsi: t("RSI halus"), trail: t("Jejak") },
      events: {
        bull_cross: t("QQE memotong jejak ke atas"),
        bear_cross: t("QQE memotong jejak ke bawah"),
        above_50: t("QQE naik di atas 50"),
        below_50: t("QQE turun di bawah 50"),
      },
      help: t(HOW_TO_READ.qqe),
    },
    vixfix: {
      name: "Williams VIX Fix",
      about: t("Lonjakan rasa takut, seperti VIX, dihitung dari harga"),
      inputs: {
        n: t("Periode close tertinggi"),
        bb: t("Periode Bollinger"),
        mult: t("Deviasi Bollinger"),
        look: t("Rentang tertinggi"),
        pct: t("Persen dari tertinggi"),
      },
      plots: { wvf: "VIX Fix", upper: t("Batas lonjakan") },
      events: { spike: t("Lonjakan rasa takut") },
      help: t(HOW_TO_READ.vixfix),
    },
    tdi: {
      name: "Traders Dynamic Index (TDI)",
      about: t("RSI dengan pita Bollinger, garis harga, garis sinyal, dan market base"),
      inputs: { rsi: t("Periode RSI"), band: t("Periode pita"), fast: t("Garis harga"), slow: t("Garis sinyal") },
      plots: {
        price: t("Garis harga"),
        signal: t("Garis sinyal"),
        upper: t("Pita atas"),
        base: "Market base",
        lower: t("Pita bawah"),
      },
      events: {
        bull_cross: t("Garis harga memotong sinyal ke atas"),
        bear_cross: t("Garis harga memotong sinyal ke bawah"),
        above_base: t("Garis harga naik di atas market base"),
        below_base: t("Garis harga turun di bawah market base"),
      },
      help: t(HOW_TO_READ.tdi),
    },
    chandelier: {
      name: "Chandelier Exit",
      about: t("Stop keluar dari high tertinggi atau low terendah dikurangi ATR"),
      inputs: {
        ...period,
        mult: t("Pengali ATR"),
        ext: t("Diukur dari"),
        "ext.hl": t("High dan low"),
        "ext.close": t("Harga tutup"),
      },
      plots: { long: t("Stop buy"), short: t("Stop sell") },
      events: signals,
      help: t(HOW_TO_READ.chandelier),
    },
  };
}
