/*
 * Puts into words what the expert in MetaTrader refuses or can't do, for an AI and for the user in
 * Indonesian and English. A broker's code runs through `meaning`, which looks it up in one table
 * in the language of `getLang()` and falls back on the broker's comment; the AI texts skip the
 * table and show code and comment as they are. The exports go from narrow to wide: known
 * sentences, then words recognised inside a longer sentence, then anything else, shown as it came.
 * That last one still uses the table when a code is known, through the same two sentence builders
 * as an ordinary refusal.
 */
import { getLang } from "../i18n/t.ts";
import { wording } from "./wording.ts";

/** What the broker's codes mean to the user. For any other one its own comment is shown. */
const RETCODES: Record<number, { id: string; en: string } | undefined> = {
  10004: { id: "harga berubah (requote), coba lagi", en: "the price has changed (requote), try again" },
  10006: { id: "permintaan ditolak", en: "the request was rejected" },
  10007: { id: "permintaan dibatalkan", en: "the request was cancelled" },
  10011: { id: "permintaan gagal diproses", en: "the request could not be processed" },
  10013: { id: "permintaan tidak valid", en: "the request is not valid" },
  10014: { id: "lot tidak valid", en: "the lot is not valid" },
  10015: { id: "harga tidak valid", en: "the price is not valid" },
  10016: {
    id: "SL atau TP tidak valid (terlalu dekat atau salah sisi)",
    en: "the SL or TP is not valid (too close, or on the wrong side)",
  },
  10017: { id: "trading dinonaktifkan untuk simbol ini", en: "trading is disabled for this symbol" },
  10018: { id: "pasar sedang tutup", en: "the market is closed" },
  10019: { id: "margin tidak cukup", en: "there is not enough margin" },
  10020: { id: "harga berubah, coba lagi", en: "the price has changed, try again" },
  10021: { id: "tidak ada harga dari broker saat ini", en: "the broker gives no prices now" },
  10022: { id: "masa berlaku order tidak valid", en: "the order's expiry is not valid" },
  10023: { id: "order sudah berubah, periksa lagi", en: "the order has changed meanwhile, look again" },
  10024: { id: "terlalu banyak permintaan, tunggu sebentar", en: "too many requests, wait a moment" },
  10025: { id: "tidak ada yang berubah", en: "nothing would change" },
  10026: { id: "Algo Trading dimatikan oleh broker", en: "the broker has switched Algo Trading off" },
  10027: { id: "Algo Trading mati", en: "Algo Trading is off" },
  10028: { id: "order sedang diproses broker", en: "the broker is processing the order" },
  10029: {
    id: "harga terlalu dekat, order atau posisi ini sedang dibekukan broker",
    en: "the price is too close, so the broker has frozen this order or position",
  },
  10030: {
    id: "cara pengisian order tidak didukung broker",
    en: "the broker doesn't support this way of filling orders",
  },
  10031: { id: "MT5 terputus dari server broker", en: "MT5 is not connected to the broker's server" },
  10032: { id: "hanya boleh di akun real", en: "only real accounts may do this" },
  10033: { id: "jumlah order pending sudah mencapai batas broker", en: "the broker allows no more pending orders" },
  10034: {
    id: "total lot simbol ini sudah mencapai batas broker",
    en: "the broker allows no more lots of this symbol",
  },
  10035: { id: "jenis order ini tidak diizinkan", en: "this type of order is not allowed" },
  10036: { id: "posisi sudah tertutup", en: "the position is closed already" },
  10038: { id: "lot lebih besar dari posisinya", en: "the lot is larger than the position" },
  10039: { id: "posisi ini sudah punya order penutup", en: "this position has an order that closes it already" },
  10040: { id: "jumlah posisi sudah mencapai batas broker", en: "the broker allows no more positions" },
  10041: {
    id: "aktivasi order pending ditolak, dan ordernya dibatalkan",
    en: "the pending order could not be activated and was cancelled",
  },
  10042: { id: "simbol ini hanya boleh dibeli (BUY)", en: "only BUY is allowed for this symbol" },
  10043: { id: "simbol ini hanya boleh dijual (SELL)", en: "only SELL is allowed for this symbol" },
  10044: { id: "simbol ini hanya boleh ditutup", en: "positions of this symbol can only be closed" },
  10045: { id: "posisi yang lebih lama harus ditutup dulu", en: "older positions must be closed first" },
  10046: { id: "posisi BUY dan SELL bersamaan tidak diizinkan", en: "BUY and SELL positions together are not allowed" },
};

/**
 * The values of `broker_refused` and `broker_check_failed`. Their AI texts print both fields,
 * while the user's texts always show the code and show the comment only when the code is not in
 * the table.
 */
export interface BrokersNo {
  /**
   * The key into `RETCODES`. It is also printed in the sentence, so the code can still be seen
   * after its meaning has replaced the comment.
   */
  retcode: number;
  /**
   * The fallback for a code without an entry. It is passed on as it is, so it may be in another
   * language than the sentence around it.
   */
  comment: string;
}

/**
 * The `?.` matters because the table covers only some codes: one that is missing gives undefined,
 * and `??` then takes the comment. 10019 in English gives "there is not enough margin", while
 * 10012 has no entry and gives the broker's own words. The language is read from `getLang()` at
 * each call and not passed in, so the sentence that calls this has to be the one for the language
 * now set.
 */
const meaning = ({ retcode, comment }: BrokersNo) => RETCODES[retcode]?.[getLang()] ?? comment;

/**
 * Named instead of written in place because two entries use it: `broker_refused` directly and
 * `as_it_came` by way of `orMeaning`. A change to this sentence shows in both.
 */
const refusedId = (no: BrokersNo) => `Order ditolak broker (kode ${no.retcode}): ${meaning(no)}`;
/**
 * The English twin of `refusedId`. Code 10018 gives "The broker refused the order (code 10018):
 * the market is closed". No full stop is added, since the end may be the broker's own comment.
 */
const refusedEn = (no: BrokersNo) => `The broker refused the order (code ${no.retcode}): ${meaning(no)}`;

/**
 * What the expert refuses. Its protocol has no codes, only sentences: the ones that it is known to say stand here as the
 * texts for AIs, letter for letter but for the quotes around others' words, and are recognised by them as they come in.
 */
export const EXPERT_REASONS = {
  broker_refused: wording<BrokersNo>({
    ai: 'order rejected by the broker: retcode {retcode} "{comment}"',
    id: refusedId,
    en: refusedEn,
  }),
  broker_check_failed: wording<BrokersNo>({
    ai: 'broker check failed: retcode {retcode} "{comment}"',
    // Has a sentence of its own, as it was the check that failed, but takes the meaning from the
    // same table as a refusal. Code 10014 ends in "(kode 10014): lot tidak valid" when the
    // language is Indonesian.
    id: (no) => `Pemeriksaan broker gagal (kode ${no.retcode}): ${meaning(no)}`,
    // A code with no entry works here too: 10012 would show the code and then the broker's
    // comment. A new entry in `RETCODES` reaches this text and the refusals at once.
    en: (no) => `The broker's check failed (code ${no.retcode}): ${meaning(no)}`,
  }),

  // Whether it may trade at all
  ea_trading_off: wording({
    ai: "trading is disabled in the EA inputs (InpAllowTrading = false)",
    id: "Trading dimatikan di input EA (InpAllowTrading = false).",
    en: "Trading is switched off in the EA's inputs (InpAllowTrading = false).",
  }),
  algo_trading_off: wording({
    ai: "Algo Trading is switched off in the terminal toolbar",
    id: "Algo Trading mati. Nyalakan tombol Algo Trading di toolbar MetaTrader.",
    en: "Algo Trading is off. Switch on the Algo Trading button in MetaTrader's toolbar.",
  }),
  algo_trading_off_for_ea: wording({
    ai: "Algo Trading is not allowed for this EA (EA properties > Common)",
    id: "Algo Trading belum diizinkan untuk EA ini (properti EA, tab Common).",
    en: "Algo Trading is not allowed for this EA (EA properties, Common tab).",
  }),
  account_read_only: wording({
    ai: "trading is not allowed on this account",
    id: "Akun ini tidak diizinkan trading.",
    en: "Trading is not allowed on this account.",
  }),
  account_without_eas: wording({
    ai: "the broker does not allow Expert Advisors to trade on this account",
    id: "Broker tidak mengizinkan EA trading di akun ini.",
    en: "The broker does not allow EAs to trade on this account.",
  }),

  // Its own limits
  volume_above_ea_limit: wording<{ volume: number; most: number }>({
    ai: "volume {volume} exceeds the EA limit InpMaxLot = {most}",
    id: "Lot {volume} melebihi batas di EA (Max lot per order {most}).",
    en: "{volume} lot is above the limit in the EA (Max lot per order {most}).",
  }),
  ea_entries_full: wording<{ entries: number; most: number }>({
    ai: "the assistant already has {entries} entries; EA limit InpMaxEntries = {most}",
    id: "Asisten sudah punya {entries} entry; batas di EA {most} (Max open entries).",
    en: "The assistant already has {entries} entries; the limit in the EA is {most} (Max open entries).",
  }),

  // What it was asked about
  symbol_unknown: wording<{ symbol: string }>({
    ai: "unknown symbol: {symbol}",
    id: "Simbol {symbol} tidak dikenal.",
    en: "The symbol {symbol} is not known.",
  }),
  ea_position_gone: wording<{ ticket: number }>({
    ai: "position not found: {ticket}",
    id: "Posisi #{ticket} tidak ditemukan (mungkin sudah tertutup).",
    en: "Position #{ticket} was not found (it may be closed already).",
  }),
  ea_order_gone: wording<{ ticket: number }>({
    ai: "pending order not found: {ticket}",
    id: "Order pending #{ticket} tidak ditemukan (mungkin sudah terpicu atau dibatalkan).",
    en: "Pending order #{ticket} was not found (it may have been triggered or cancelled).",
  }),
  ea_distance_negative: wording({
    ai: "distances must not be negative",
    id: "Jarak tidak boleh negatif.",
    en: "Distances can't be negative.",
  }),
  ea_limit_price_missing: wording({
    ai: "stoplimit price is required for a stop-limit order",
    id: "Order stop limit butuh harga limit.",
    en: "A stop-limit order needs its limit price.",
  }),

  // A conditional order that came true
  conditional_paused: wording({
    ai: "trading by AI is paused",
    id: "Order dari AI sedang dijeda.",
    en: "Orders from AI are paused.",
  }),
  conditional_without_limits: wording({
    ai: "the limits of the app have not arrived; the order was not sent",
    id: "Batas risiko dari aplikasi belum sampai di EA, jadi order tidak dikirim.",
    en: "The app's risk limits had not reached the EA, so the order was not sent.",
  }),
  conditional_outside_hours: wording({
    ai: "outside the trading hours",
    id: "Syaratnya terpenuhi di luar jam order baru, jadi order tidak dikirim.",
    en: "Its condition came true outside the hours for new orders, so the order was not sent.",
  }),
  conditional_near_news: wording<{ currency: string; event: string }>({
    ai: 'high-impact news for {currency} ("{event}") is near',
    id: "Syaratnya terpenuhi di dekat berita besar {currency} ({event}), jadi order tidak dikirim.",
    en: "Its condition came true near high-impact {currency} news ({event}), so the order was not sent.",
  }),
  conditional_limit_unclear: wording<{ which: string }>({
    ai: "the {which} limit cannot be converted to the account currency",
    id: "Batas kerugian Anda tidak bisa dihitung ke mata uang akun ini, jadi order tidak dikirim.",
    en: "Your limit on losses can't be converted to this account's currency, so the order was not sent.",
  }),
};

/** What the expert was asked for and can't tell or doesn't know. */
export interface Unknown {
  /** The whole sentence, as it came. */
  words: string;
  /** The name of what was asked for, where the sentence gives it. */
  what?: string;
}

/** What some words of the expert mean wherever they stand; older ones say more or less around them. */
export const UNKNOWN_REASONS = {
  command_unknown: wording<Unknown>({
    ai: "{words}",
    // `what` is compared letter for letter with the name of the command. Any other name, and a
    // sentence that gave no name, gets the general text, so a missing `what` needs no check of its
    // own.
    id: ({ what }) =>
      what === "calendar"
        ? "EA yang terpasang belum punya kalender ekonomi. Pasang EA terbaru."
        : "EA yang terpasang belum bisa melakukan ini. Pasang EA terbaru.",
    // Has the same two branches as the Indonesian text. A command that gets its own sentence in
    // one language needs it in the other as well, or the users of the two are told different
    // things. The AI text has no branches: it is the expert's sentence itself.
    en: ({ what }) =>
      what === "calendar"
        ? "The installed EA has no economic calendar yet. Install the newest one."
        : "The installed EA can't do this yet. Install the newest one.",
  }),
  action_unknown: wording<Unknown>({
    ai: "{words} (the installed ZUV EA is too old for this: the user can install the newest one)",
    // Here `what` names an action and not a command, so the special case is "modify_order".
    // Everything else, a missing name included, is told in general that the installed EA can't do
    // it yet.
    id: ({ what }) =>
      what === "modify_order"
        ? "EA yang terpasang belum bisa mengubah order pending. Pasang EA terbaru."
        : "EA yang terpasang belum bisa melakukan ini. Pasang EA terbaru.",
    // For "modify_order" the user learns that it is pending orders that can't be changed; for
    // another action just that the EA is too old. The AI gets the expert's words with the same
    // advice added in brackets.
    en: ({ what }) =>
      what === "modify_order"
        ? "The installed EA can't change pending orders yet. Install the newest one."
        : "The installed EA can't do this yet. Install the newest one.",
  }),
  indicators_need_ea: wording({
    ai: "Reading MetaTrader indicators needs EA ZUV 1.15 or newer. Install the latest EA in MetaTrader.",
    id: "Membaca indikator MetaTrader butuh EA ZUV 1.15 atau lebih baru. Pasang EA terbaru di MetaTrader.",
    en: "Reading MetaTrader indicators needs EA ZUV 1.15 or newer. Install the latest EA in MetaTrader.",
  }),
  indicator_needs_ea: wording({
    ai: "This indicator can be compared from EA ZUV 1.26 on. Install the latest EA in MetaTrader.",
    id: "Indikator ini baru bisa dibandingkan dengan EA ZUV 1.26 atau lebih baru. Pasang EA terbaru di MetaTrader.",
    en: "This indicator can be compared from EA ZUV 1.26 on. Install the latest EA in MetaTrader.",
  }),
  tick_bars_need_ea: wording({
    ai: "Second and tick timeframes need EA ZUV 1.15 or newer. Install the latest EA in MetaTrader.",
    id: "Timeframe detik dan tick butuh EA ZUV 1.15 atau lebih baru. Pasang EA terbaru di MetaTrader.",
    en: "Second and tick timeframes need EA ZUV 1.15 or newer. Install the latest EA in MetaTrader.",
  }),
  timeframe_unknown: wording<Unknown>({
    ai: "{words}",
    id: "EA yang terpasang belum mengenal timeframe ini. Pasang EA terbaru.",
    en: "The installed EA doesn't know this timeframe yet. Install the newest one.",
  }),
  indicator_unknown: wording<Unknown>({
    ai: "{words}",
    id: "EA yang terpasang belum mengenal indikator ini. Pasang EA terbaru.",
    en: "The installed EA doesn't know this indicator yet. Install the newest one.",
  }),
  symbol_without_price: wording<Unknown>({
    ai: "{words}",
    // The default steps in only when `what` is undefined, that is when the expert's sentence named
    // no symbol: "Belum ada harga untuk simbol ini." An empty string would not trigger it.
    id: ({ what = "simbol ini" }) => `Belum ada harga untuk ${what}.`,
    // With `what` "EURUSD" this reads "There is no price for EURUSD yet.", without a name "There
    // is no price for this symbol yet."
    en: ({ what = "this symbol" }) => `There is no price for ${what} yet.`,
  }),
};

/**
 * The values of the last resort, `as_it_came`. In contrast to `BrokersNo`, the code is optional,
 * since these words need not have come from a broker at all.
 */
export interface AsItCame {
  /**
   * The whole sentence. The AI always reads exactly this; the user reads it too, unless `retcode`
   * has an entry in the table.
   */
  words: string;
  /** The broker's code, where the words hold one: its meaning is known all the same. */
  retcode?: number;
}

/**
 * Makes the user's text from one of the two refusal sentences. A code with an entry gives that
 * sentence: 10019 in English ends in "(code 10019): there is not enough margin", and the raw
 * words, passed as `comment`, go unused. Without the `in` test, an unknown code would wrap the
 * whole sentence in "The broker refused the order". A missing code becomes 0, which is no key of
 * the table, so the words are returned unchanged; 0 must never get an entry there, or every
 * sentence without a code would turn into a refusal.
 */
const orMeaning =
  (refused: (no: BrokersNo) => string) =>
  ({ words, retcode = 0 }: AsItCame) =>
    retcode in RETCODES ? refused({ retcode, comment: words }) : words;

/** Words that nobody here has put in two languages: an unknown sentence of the expert, or another system's. */
export const AS_IT_CAME = {
  as_it_came: wording<AsItCame>({ ai: "{words}", id: orMeaning(refusedId), en: orMeaning(refusedEn) }),
};
