/*
 * Turns short rows of market figures into the list of instruments that a simulated broker offers.
 * Two row lists are joined and mapped once, when the module loads. The name and the row's place
 * settle the folder and the currencies first, and the folder then settles contract size, tick
 * rate, volume ceiling, leverage and opening hours. The list describes a symbol as it starts; what
 * a test may change later has its own type at the end.
 */
import type { SymbolInfo } from "../../core/bridge/records.ts";

/** What a broker would write into a symbol's specification, and how its price behaves. */
export interface SymbolSpec {
  name: string;
  description: string;
  path: string;
  base: string;
  profit: string;
  digits: number;
  /**
   * Units in one lot: 0.1 lot of EURUSD is 10,000 euros, so a move of 0.01 is worth 100 dollars.
   */
  contract: number;
  price: number;
  /** Daily change, as a part of the price. */
  volatility: number;
  ticksPerDay: number;
  /** Points. */
  spread: number;
  swapLong: number;
  swapShort: number;
  volumeMin: number;
  volumeMax: number;
  volumeStep: number;
  /** Part of the usual leverage that it gets. */
  leverage: number;
  alwaysOpen: boolean;
  /** Shown in the Market Watch from the start. */
  watched: boolean;
}

/**
 * The fields go by position and six of them are plain numbers, so two swapped values still
 * compile. Keep the order in step with the destructuring in SYMBOLS.
 */
type Row = [
  name: string,
  description: string,
  price: number,
  digits: number,
  spread: number,
  volatility: number,
  swapLong: number,
  swapShort: number,
];

/**
 * A row belongs here only if its name is two three-letter codes, because SYMBOLS cuts it after the
 * third letter; gold and silver qualify.
 */
const forex: Row[] = [
  ["EURUSD", "Euro vs US Dollar", 1.1624, 5, 8, 0.0045, -7.1, 2.3],
  ["GBPUSD", "Great Britain Pound vs US Dollar", 1.3418, 5, 11, 0.005, -3.2, -1.9],
  ["USDJPY", "US Dollar vs Japanese Yen", 152.35, 3, 12, 0.0055, 9.4, -21.5],
  ["XAUUSD", "Gold vs US Dollar", 3984.2, 2, 18, 0.011, -52.3, 21.8],
  ["USDCHF", "US Dollar vs Swiss Franc", 0.8021, 5, 13, 0.0045, 5.2, -11.6],
  ["AUDUSD", "Australian Dollar vs US Dollar", 0.6552, 5, 10, 0.0055, -2.4, -0.8],
  ["NZDUSD", "New Zealand Dollar vs US Dollar", 0.5762, 5, 14, 0.0055, -1.6, -1.1],
  ["USDCAD", "US Dollar vs Canadian Dollar", 1.3987, 5, 14, 0.0035, 2.1, -8.9],
  ["EURGBP", "Euro vs Great Britain Pound", 0.8663, 5, 12, 0.003, -6.9, 1.8],
  ["EURJPY", "Euro vs Japanese Yen", 177.1, 3, 16, 0.005, 4.6, -15.2],
  ["GBPJPY", "Great Britain Pound vs Japanese Yen", 204.4, 3, 21, 0.006, 11.3, -27.4],
  ["AUDJPY", "Australian Dollar vs Japanese Yen", 99.8, 3, 17, 0.006, 5.4, -14.1],
  ["EURAUD", "Euro vs Australian Dollar", 1.7741, 5, 19, 0.0045, -11.8, 3.9],
  ["XAGUSD", "Silver vs US Dollar", 48.62, 3, 24, 0.018, -6.1, 1.2],
  ["USDIDR", "US Dollar vs Indonesian Rupiah", 16612, 0, 18, 0.0025, -42, -35],
];

const others: Row[] = [
  ["BTCUSD", "Bitcoin vs US Dollar", 104250, 2, 1450, 0.025, -4200, -1100],
  ["ETHUSD", "Ethereum vs US Dollar", 3480, 2, 180, 0.032, -160, -45],
  ["US30", "Wall Street 30 Index", 47120, 1, 24, 0.009, -95, 31],
  ["US500", "US SPX 500 Index", 6790, 1, 6, 0.009, -13.8, 4.4],
  ["USTEC", "US Tech 100 Index", 25480, 1, 15, 0.012, -52, 16.9],
  ["DE40", "Germany 40 Index", 24010, 1, 14, 0.01, -31, 8.2],
  ["USOIL", "Crude Oil WTI", 60.84, 2, 4, 0.018, -1.9, 0.4],
];

/**
 * Keyed by the first three letters: USOIL is found under USO, while USDJPY gives USD, finds
 * nothing and falls back to Forex.
 */
const FOLDERS: Record<string, string> = { BTC: "Crypto", ETH: "Crypto", XAU: "Metals", XAG: "Metals", USO: "Energies" };

export const SYMBOLS: readonly SymbolSpec[] = [...forex, ...others].map(
  ([name, description, price, digits, spread, volatility, swapLong, swapShort], index) => {
    // The index works only while the forex rows come first in the joined list. US30 among them
    // would get the base "US3" and the profit currency "0".
    const pair = index < forex.length || name === "BTCUSD" || name === "ETHUSD";
    const folder = FOLDERS[name.slice(0, 3)] ?? (pair ? "Forex" : "Indices");
    const crypto = folder === "Crypto";
    // Every folder name needs a key here, since the cast at the lookup hides a missing one from
    // the compiler.
    const contract = { Forex: 100_000, Crypto: 1, Indices: 1, Energies: 1000, Metals: name === "XAUUSD" ? 100 : 5000 };
    const profit = pair ? name.slice(3) : name === "DE40" ? "EUR" : "USD";
    return {
      name,
      description,
      path: `${folder}\\${name}`,
      base: pair ? name.slice(0, 3) : profit,
      profit,
      digits,
      contract: contract[folder as keyof typeof contract],
      price,
      volatility,
      ticksPerDay: folder === "Forex" ? 90_000 : 180_000,
      spread,
      swapLong,
      swapShort,
      volumeMin: 0.01,
      volumeMax: crypto ? 20 : 100,
      volumeStep: 0.01,
      leverage: folder === "Forex" || folder === "Metals" ? 1 : 0.2,
      alwaysOpen: crypto,
      watched: !["NZDUSD", "EURAUD", "USDIDR", "ETHUSD", "DE40", "AUDJPY"].includes(name),
    };
  },
);

/** Facts that a test may change while the terminal runs. */
export type SymbolFacts = Pick<SymbolInfo, "trade_allowed" | "stops_level" | "spread"> & {
  /** The step of its prices, where it is more than a point. */
  tickSize: number;
  /** The terminal has no price of it yet. */
  noTicks: boolean;
  watched: boolean;
};
