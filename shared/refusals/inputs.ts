/*
 * Holds, per reason a tool's input was turned down, one text for the AI (`ai`) and two for the
 * user, Indonesian (`id`) and English (`en`). Nothing is checked here: the caller has already
 * found the problem and passes the facts that the texts are built from. The AI texts print numbers
 * raw and may name the field or add advice, while the user texts put them through `number` and
 * leave such extras out.
 */
import { number, wording } from "./wording.ts";

/**
 * Facts shared by the two reasons for a number in the wrong unit. `given` is what was typed;
 * `points` and `pips` are that same count converted to price. With a point of 0.01 and a pip of
 * 0.1, a `given` of 50 has `points` 0.5 and `pips` 5, which reads "50 points are 0.5, 50 pips 5".
 */
export interface Distance {
  field: string;
  given: number;
  symbol: string;
  price: number;
  points: number;
  /**
   * Left out where there is no pip figure to show. The texts compare with undefined, so a 0 would
   * still be printed.
   */
  pips?: number;
}

/** What a tool was called with. */
export const INPUT_REASONS = {
  /**
   * Inputs that are missing, or that don't go together. The window checks what its user fills in, so this meets AIs alone:
   * they are told in English what to give.
   */
  unfit_inputs: wording<{ give: string }>({
    // Passed on unchanged, so `give` has to be a complete English message by itself.
    ai: ({ give }) => give,
    id: "Isian untuk tindakan ini belum lengkap atau tidak cocok satu sama lain.",
    en: "What was given for this is incomplete, or doesn't go together.",
  }),
  not_offered: wording<{ symbols: string; advice: string }>({
    ai: ({ symbols, advice }) => `not offered by this broker: ${symbols}. ${advice}`,
    id: ({ symbols }) => `Simbol ini tidak ada di broker akun ini: ${symbols}.`,
    en: ({ symbols }) => `This account's broker doesn't offer: ${symbols}.`,
  }),
  not_convertible: wording<{ currency: string; advice?: string }>({
    // The "; " comes with the advice, so an absent or empty `advice` leaves no loose separator
    // behind.
    ai: ({ currency, advice }) =>
      `account currency ${currency} cannot be converted to USD${advice ? `; ${advice}` : ""}`,
    id: ({ currency }) => `Mata uang akun ini (${currency}) tidak bisa dihitung ke USD.`,
    en: ({ currency }) => `This account's currency (${currency}) can't be converted to USD.`,
  }),
  /** `points` and `pips`: what as many of them are in price. */
  distance_not_in_price: wording<Distance>({
    ai: ({ field, given, symbol, price, points, pips }) =>
      `${field} is a distance in price, and ${given} is too far for ${symbol} at ${price}. In price, ${given} points are ${points}${pips === undefined ? "" : `, ${given} pips ${pips}`}`,
    id: ({ given, symbol, price, points, pips }) =>
      `Jarak diisi dalam harga, dan ${number(given)} terlalu jauh untuk ${symbol} di ${number(price)}. Dalam harga, ${number(given)} point = ${number(points)}${pips === undefined ? "" : `, ${number(given)} pip = ${number(pips)}`}.`,
    en: ({ given, symbol, price, points, pips }) =>
      `A distance is given in price, and ${number(given)} is too far for ${symbol} at ${number(price)}. In price, ${number(given)} points are ${number(points)}${pips === undefined ? "" : `, ${number(given)} pips ${number(pips)}`}.`,
  }),
  level_not_a_price: wording<Distance>({
    // The conversion is added only when `points` is above 0, and the pips part sits inside that
    // condition: without points, no pips are shown either.
    ai: ({ field, given, symbol, price, points, pips }) =>
      `${field} takes a price, and ${given} is none for ${symbol} at ${price}${points > 0 ? `. In price, ${given} points are ${points}${pips === undefined ? "" : `, ${given} pips ${pips}`}` : ""}`,
    id: ({ given, symbol, price }) =>
      `Yang diisi di sini adalah harga, dan ${number(given)} terlalu jauh dari harga ${symbol} sekarang (${number(price)}).`,
    en: ({ given, symbol, price }) =>
      `What belongs here is a price, and ${number(given)} is too far from the one of ${symbol} now (${number(price)}).`,
  }),
  no_stop: wording({
    ai: "Give sl_price or sl_distance",
    id: "Isi stop loss dulu, pada harga yang berbeda dari harga entry.",
    en: "Give a stop loss first, at another price than the entry.",
  }),
  stop_on_wrong_side: wording<{ side: "BUY" | "SELL"; entry: number }>({
    // The stop belongs on the losing side: a BUY at 1.1 gets "below the entry 1.1", a SELL
    // "above".
    ai: ({ side, entry }) => `for a ${side} the stop must be ${side === "BUY" ? "below" : "above"} the entry ${entry}`,
    id: ({ side, entry }) =>
      `Stop loss untuk ${side.toLowerCase()} harus di ${side === "BUY" ? "bawah" : "atas"} harga entry (${number(entry)}).`,
    en: ({ side, entry }) =>
      `The stop loss of a ${side.toLowerCase()} must be ${side === "BUY" ? "below" : "above"} the entry (${number(entry)}).`,
  }),
};
