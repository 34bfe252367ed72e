/*
 * Lists the indicators to be compared with MetaTrader, each with the inputs, plots and tolerance
 * the comparison needs. The order of keys carries meaning: inputs become a plain list of numbers
 * for MetaTrader, and plots are paired with its buffers by position. Reordering either would
 * compare the wrong things without any type error.
 */
import type { StudyInputs } from "../../../core/studies/records.ts";
import { t } from "../../../shared/i18n/t.ts";
import type { ToolArgs } from "../../base/data/tools.ts";

/** One indicator as both sides know it. */
export interface ParityIndicator {
  /** The study's id. */
  id: string;
  /**
   * Shown to the user as the row's title.
   */
  label: string;
  /**
   * The name sent with the tool call; it may differ from the study's id, as "env" does from
   * "envelopes".
   */
  mt5: ToolArgs<"get_mt5_indicator">["name"];
  /** In MetaTrader's order, which is the order of its parameters; texts are the study's alone. */
  inputs: StudyInputs;
  /** The study's plot keys with their labels, in the order of MetaTrader's buffers. */
  plots: Record<string, string>;
  /** "price": one and a half points. */
  tol: "price" | number;
  /** The share of MetaTrader's value by which ours may differ; such a difference counts as `tol`. */
  rel?: number;
}

/**
 * A tuple keeps the table below at one line per indicator; its order must match the destructuring
 * at the end of the function.
 */
type Row = [
  id: string,
  label: string,
  mt5: ParityIndicator["mt5"],
  inputs: StudyInputs,
  plots: ParityIndicator["plots"],
  tol: ParityIndicator["tol"],
  rel?: number,
];

/**
 * Built anew on each call, so that the translated labels follow the language at that moment.
 */
export function mt5ParityIndicators(): ParityIndicator[] {
  const [upper, lower, signal] = [t("Atas"), t("Bawah"), t("Sinyal")];
  // Shared by MACD and OsMA. MACD adds a text input, `sig`, which our study reads but which isn't
  // sent to MetaTrader.
  const macd = { fast: 12, slow: 26, signal: 9 };
  const ichimoku = { tenkan: 9, kijun: 26, senkou: 52 };
  // Lines left out of `plots` aren't compared: Ichimoku is judged by its first two buffers alone.
  // Tolerances given as numbers don't depend on the symbol's digits, unlike "price".
  const rows: Row[] = [
    ["sma", "MA 20", "sma", { n: 20 }, { ma: "MA" }, "price"],
    ["ema", "EMA 20", "ema", { n: 20 }, { ema: "EMA" }, "price"],
    ["bb", "Bollinger Bands 20, 2", "bb", { n: 20, dev: 2 }, { basis: t("Tengah"), upper, lower }, "price"],
    ["sar", t("Parabolic SAR 0,02, 0,2"), "sar", { step: 0.02, max: 0.2 }, { sar: "SAR" }, "price"],
    ["rsi", "RSI 14", "rsi", { n: 14 }, { rsi: "RSI" }, 0.01],
    ["macd", "MACD 12, 26, 9", "macd", { ...macd, sig: "sma" }, { macd: "MACD", signal }, "price"],
    ["stoch", "Stochastic 5, 3, 3", "stoch", { k: 5, d: 3, slow: 3 }, { k: "%K", d: "%D" }, 0.01],
    ["atr", "ATR 14", "atr", { n: 14 }, { atr: "ATR" }, "price"],
    ["wma", "WMA 20", "wma", { n: 20 }, { wma: "WMA" }, "price"],
    ["dema", "DEMA 14", "dema", { n: 14 }, { dema: "DEMA" }, "price"],
    ["tema", "TEMA 14", "tema", { n: 14 }, { tema: "TEMA" }, "price"],
    ["envelopes", t("Envelopes 14, 0,1"), "env", { n: 14, dev: 0.1 }, { upper, lower }, "price"],
    ["momentum", "Momentum 14", "mom", { n: 14 }, { mom: "Momentum" }, 0.01],
    ["stddev", "StdDev 20", "stddev", { n: 20 }, { sd: "StdDev" }, "price"],
    ["ao", "Awesome Oscillator", "ao", {}, { ao: "AO" }, "price"],
    ["ac", "Accelerator Oscillator", "ac", {}, { ac: "AC" }, "price"],
    ["osma", "OsMA 12, 26, 9", "osma", macd, { osma: "OsMA" }, "price"],
    ["demarker", "DeMarker 14", "dem", { n: 14 }, { dem: "DeMarker" }, 0.001],
    ["force", "Force Index 13", "force", { n: 13 }, { force: "Force" }, 0.01, 0.0001],
    ["bulls", "Bulls Power 13", "bulls", { n: 13 }, { bulls: "Bulls" }, "price"],
    ["bears", "Bears Power 13", "bears", { n: 13 }, { bears: "Bears" }, "price"],
    ["rvi", "RVI 10", "rvi", { n: 10 }, { rvi: "RVI", signal }, 0.001],
    ["cci", "CCI 14", "cci", { n: 14 }, { cci: "CCI" }, 0.01],
    ["wpr", "Williams %R 14", "wpr", { n: 14 }, { wpr: "%R" }, 0.01],
    ["mfi", "MFI 14", "mfi", { n: 14 }, { mfi: "MFI" }, 0.01],
    ["adx", "ADX Wilder 14", "adxw", { n: 14 }, { adx: "ADX", pdi: "+DI", mdi: "-DI" }, 0.01],
    ["ichimoku", "Ichimoku 9, 26, 52", "ichimoku", ichimoku, { tenkan: "Tenkan", kijun: "Kijun" }, "price"],
  ];
  // Where a row has no seventh element, `rel` is undefined and the difference is taken as it is.
  return rows.map(([id, label, mt5, inputs, plots, tol, rel]) => ({ id, label, mt5, inputs, plots, tol, rel }));
}

/**
 * Keeps the order of the keys and drops texts: MACD gives 12, 26, 9, and an indicator without
 * inputs, such as AO, gives an empty list.
 */
export const paramsOf = ({ inputs }: ParityIndicator): number[] =>
  Object.values(inputs).filter((value) => typeof value === "number");
