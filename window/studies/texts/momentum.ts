/*
 * Holds the names, descriptions and labels of the oscillators, which measure the speed or strength
 * of price moves. Period, source, MACD inputs and the events for extremes and stochastic crosses
 * are shared with other groups through `sharedWords`. Events that name the study in their sentence
 * are written out in each entry. `studyTexts` joins this group with the rest, so an id used here
 * must not occur in another group.
 */
import { t } from "../../../shared/i18n/t.ts";
import { type StudyTexts, sharedWords } from "./words.ts";

/**
 * Each call builds the whole record again with `t`, so a caller that keeps the result keeps the
 * wording of that moment.
 */
export function momentumTexts(): StudyTexts {
  // `macdInputs` is used as it is for osma, while the macd entry among the basic studies extends
  // it with the choice of signal average.
  const { period, periodAndSource, macdInputs, extremes, stochCrosses } = sharedWords();
  // Event keys count only within their study: `zero_up` appears in cci, ao, trix and others, each
  // time with that study's name in the text. Inputs and plots are separate maps too, so trix can
  // label both a setting and a line `signal`. In stochrsi two shared sets of events are spread
  // together; should they ever have a key in common, the one from `extremes` would win. Studies
  // with nothing to set, ao and ac, have no `inputs`.
  return {
    stochrsi: {
      name: "Stochastic RSI",
      about: t("Stochastic yang dihitung dari RSI"),
      inputs: { rsi: t("Periode RSI"), n: t("Periode Stochastic"), k: "%K", d: "%D", src: t("Sumber") },
      plots: { k: "%K", d: "%D" },
      events: { ...stochCrosses, ...extremes },
    },
    cci: {
      name: "Commodity Channel Index (CCI)",
      about: t("Jarak harga dari rata-ratanya"),
      inputs: period,
      plots: { cci: "CCI" },
      events: {
        above_100: t("CCI naik di atas 100"),
        below_minus_100: t("CCI turun di bawah -100"),
        zero_up: t("CCI naik di atas nol"),
        zero_down: t("CCI turun di bawah nol"),
      },
    },
    wpr: {
      name: "Williams %R",
      about: t("Posisi harga di rentang N candle, 0 sampai -100"),
      inputs: period,
      plots: { wpr: "%R" },
      events: extremes,
    },
    momentum: {
      name: "Momentum",
      about: t("Harga sekarang dibanding N candle lalu, 100 = sama"),
      inputs: periodAndSource,
      plots: { mom: t("Momentum") },
      events: { up_100: t("Momentum naik di atas 100"), down_100: t("Momentum turun di bawah 100") },
    },
    ao: {
      name: "Awesome Oscillator",
      about: t("Selisih rata-rata median 5 dan 34 candle"),
      plots: { ao: "AO" },
      events: { zero_up: t("AO naik di atas nol"), zero_down: t("AO turun di bawah nol") },
    },
    ac: {
      name: "Accelerator Oscillator",
      about: t("Percepatan Awesome Oscillator"),
      plots: { ac: "AC" },
      events: { zero_up: t("AC naik di atas nol"), zero_down: t("AC turun di bawah nol") },
    },
    osma: {
      name: "Moving Average of Oscillator (OsMA)",
      about: t("Histogram selisih MACD dan sinyalnya"),
      inputs: macdInputs,
      plots: { osma: "OsMA" },
      events: { zero_up: t("OsMA naik di atas nol"), zero_down: t("OsMA turun di bawah nol") },
    },
    demarker: {
      name: "DeMarker",
      about: t("Tekanan beli dan jual, 0 sampai 1"),
      inputs: period,
      plots: { dem: "DeMarker" },
      events: extremes,
    },
    rvi: {
      name: "Relative Vigor Index (RVI)",
      about: t("Kekuatan penutupan dibanding rentang candle"),
      inputs: period,
      plots: { rvi: "RVI", signal: t("Sinyal") },
      events: { bull_cross: t("RVI memotong sinyal ke atas"), bear_cross: t("RVI memotong sinyal ke bawah") },
    },
    trix: {
      name: "TRIX",
      about: t("Perubahan EMA tiga lapis dalam persen"),
      inputs: { ...periodAndSource, signal: t("Sinyal") },
      plots: { trix: "TRIX", signal: t("Sinyal") },
      events: {
        zero_up: t("TRIX naik di atas nol"),
        zero_down: t("TRIX turun di bawah nol"),
        bull_cross: t("TRIX memotong sinyal ke atas"),
        bear_cross: t("TRIX memotong sinyal ke bawah"),
      },
    },
    bulls: {
      name: "Bulls Power",
      about: t("Jarak high dari EMA: kekuatan pembeli"),
      inputs: period,
      plots: { bulls: "Bulls" },
      events: { zero_up: t("Bulls Power naik di atas nol"), zero_down: t("Bulls Power turun di bawah nol") },
    },
    bears: {
      name: "Bears Power",
      about: t("Jarak low dari EMA: kekuatan penjual"),
      inputs: period,
      plots: { bears: "Bears" },
      events: { zero_up: t("Bears Power naik di atas nol"), zero_down: t("Bears Power turun di bawah nol") },
    },
  };
}
