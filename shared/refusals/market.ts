/*
 * Holds a table of texts for what the terminal or the broker failed to supply, or for how far a
 * computed figure can be trusted to hold. Under one key stand three versions of a message: `ai`
 * for an assistant, with the raw detail or the next step, and `id` and `en` for a person, in
 * Indonesian and English. `wording` takes them with the type of the values they need; a version is
 * either a text with {names} in it or a function of those values. Functions serve where a figure
 * needs `number` or `money`, or where a sentence depends on a value. Nothing here keeps state.
 */
import { quotable } from "../outside-ai.ts";
import { money, number, wording } from "./wording.ts";

/** What MT5 and the broker's figures don't tell. */
export const MARKET_REASONS = {
  /** For a call that sends no order: an AI may simply repeat it. `failure` is what the terminal's line reported. */
  read_unanswered: wording<{ failure: string }>({
    // The full stop after `failure` comes from here, so the value has to come without one. The
    // person's two texts stay the same whatever failed, and do not show the terminal's own
    // wording.
    ai: ({ failure }) => `${failure}. Nothing was sent: try again in a few seconds.`,
    id: "MT5 tidak menjawab tepat waktu. Tidak ada yang dikirim; coba lagi sebentar lagi.",
    en: "MT5 did not answer in time. Nothing was sent; try again in a moment.",
  }),
  /** An alert that was set all the same, and then once more, would ring twice. */
  write_unanswered: wording<{ failure: string }>({
    // Must not promise that nothing was sent, as read_unanswered does: only the answer is known to
    // be missing, not the deed. That is why it asks for a look first instead of a retry.
    ai: ({ failure }) =>
      `${failure}. This MAY have been done all the same: look first (list_alerts for an alert), and ask for it again only if it isn't there.`,
    id: "MT5 tidak menjawab, jadi ini MUNGKIN sudah dilakukan. Periksa dulu sebelum mencoba lagi.",
    en: "MT5 did not answer, so this MAY have been done. Look before you try again.",
  }),
  /** `found` says in English how much there is, and how much an analysis needs. */
  short_history: wording<{ found: string }>({
    // The caller's sentence goes out as it is, with nothing put before or after it, so it must
    // make sense alone and carry its own figures. The person's texts name no figures.
    ai: ({ found }) => found,
    id: "Riwayat harga dari broker belum cukup untuk ini. MT5 mungkin masih memuatnya; coba lagi sebentar lagi.",
    en: "The broker's price history is too short for this. MT5 may still be loading it; try again in a moment.",
  }),
  no_tick_value: wording<{ symbol: string; what: string }>({
    // `what` is a phrase that begins the second half: "the risk" gives "the risk cannot be worked
    // out".
    ai: ({ symbol, what }) => `the broker gave no tick value for ${symbol}: ${what} cannot be worked out`,
    // Takes only `symbol`, since `what` is worded for the English sentence of the AI.
    id: ({ symbol }) => `Broker belum memberi nilai tick ${symbol}, jadi nilai uangnya belum bisa dihitung.`,
    en: ({ symbol }) => `The broker gave no tick value for ${symbol}, so its money can't be worked out yet.`,
  }),
  no_margin_figures: wording<{ symbol: string; comment?: string }>({
    // The comment is text from outside the program, so it passes through `quotable` before it
    // reaches an AI. Without a comment, or with an empty one, the whole bracket goes and the text
    // ends after the symbol.
    ai: ({ symbol, comment }) =>
      `the broker gave no margin figures for ${symbol}${comment ? ` ("${quotable(comment)}")` : ""}`,
    id: ({ symbol }) => `Broker tidak memberi angka margin untuk ${symbol}.`,
    en: ({ symbol }) => `The broker gave no margin figures for ${symbol}.`,
  }),
  no_swap_figures: wording<{ symbol: string }>({
    ai: "this EA build does not report the swap of {symbol}; update the EA",
    id: "EA yang terpasang belum melaporkan swap {symbol}. Pasang EA terbaru di MetaTrader.",
    en: "The installed EA doesn't report the swap of {symbol}. Install the latest EA in MetaTrader.",
  }),
  nothing_open: wording<{ symbol: string }>({
    ai: "No open positions or pending orders on {symbol}",
    id: "Tidak ada posisi terbuka atau order pending di {symbol}.",
    en: "There are no open positions or pending orders on {symbol}.",
  }),

  // Of a grid's figures
  hedged: wording({
    ai: "both BUY and SELL are open (hedged): the combined break-even depends only on the net lots",
    id: "Ada posisi BUY dan SELL sekaligus (hedging): titik impas gabungan hanya bergantung pada lot bersih.",
    en: "There are BUY and SELL positions at once (hedging): the combined break-even only depends on the net lots.",
  }),
  breakeven_wont_hold: wording<{ price: number; closed: number; filled: number; result: number; currency: string }>({
    ai: "the combined break-even of {price} holds only if no position closes or opens until then. On the way there the price would close {closed} position(s), at their own stop loss or take profit, or with their grid, and fill {filled} waiting order(s): the result there would be {result} {currency}",
    // A count of 0 drops its sentence: with `closed` 2 and `filled` 0 a person reads of two
    // closing positions and nothing of orders. The AI's text names both counts even at 0.
    id: ({ price, closed, filled, result, currency }) =>
      `Titik impas ${number(price)} hanya berlaku kalau tidak ada posisi yang tertutup atau terbuka sampai di sana.${closed ? ` ${closed} posisi akan tertutup di jalan, di SL atau TP-nya sendiri atau bersama gridnya.` : ""}${filled ? ` ${filled} order yang menunggu akan terisi di jalan.` : ""} Hasilnya di harga itu ${money(result)} ${currency}.`,
    // The counts stand behind a colon, so the sentences read right for one as for several.
    en: ({ price, closed, filled, result, currency }) =>
      `The break-even of ${number(price)} only holds if no position closes or opens until then.${closed ? ` Positions that would close on the way, at their own SL or TP or with their grid: ${closed}.` : ""}${filled ? ` Waiting orders that would fill on the way: ${filled}.` : ""} The result at that price would be ${money(result)} ${currency}.`,
  }),
  figures_before_commission: wording<{ commission: number; currency: string }>({
    ai: "every break-even and result here leaves out the broker's commission: about {commission} {currency} for all open positions on the symbol, from opening to closing, as last charged. At the break-even they have lost that much",
    // A function because the amount goes through `money`.
    id: ({ commission, currency }) =>
      `Titik impas dan hasil di sini belum dipotong komisi: sekitar ${money(commission)} ${currency} untuk semua posisi ini dari buka sampai tutup, seperti terakhir kali.`,
    en: ({ commission, currency }) =>
      `The break-even and the results here are before commission: about ${money(commission)} ${currency} for all these positions from opening to closing, as last charged.`,
  }),
  positions_without_stop: wording<{ open: number; all: number }>({
    ai: "{open} of {all} positions have no stop loss",
    id: "{open} dari {all} posisi tidak memakai stop loss.",
    en: "Positions without a stop loss: {open} of {all}.",
  }),
};
