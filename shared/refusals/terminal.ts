/*
 * Words what goes wrong between the app and the EA in MT5: LINE_REASONS when a request doesn't get
 * through, ANSWER_REASONS when what comes back can't be used. The model's texts tell close cases
 * apart and name the command or the account, while users often get one shared text for several of
 * them. Those shared pairs are the constants at the top, spread into the entries after their own
 * `ai`. They must therefore hold only `id` and `en`: an `ai` key in one would replace the text of
 * the entry.
 */
import { accountName, wording } from "./wording.ts";

/**
 * Shared by ea_busy and ea_held_up. In both the request never left the app, which is why the user
 * can be told that it was not sent and may be tried again.
 */
const busy = {
  id: "MT5 sedang sibuk, jadi permintaan ini tidak dikirim. Coba lagi sebentar lagi.",
  en: "MT5 is busy, so this request was not sent. Try again in a moment.",
};
/**
 * Shared by the answer that is not valid JSON and the one that lacks its list or record. Neither
 * text says that nothing was done, since the request had gone out by then.
 */
const unreadable = {
  id: "Jawaban MT5 tidak terbaca. Coba lagi sebentar lagi.",
  en: "MT5's answer can't be read. Try again in a moment.",
};
/**
 * The two functions stand outside a call of `wording`, so nothing infers their parameter and its
 * type is written out. It has to match the facts of ea_absent and ea_just_left, which both spread
 * it.
 */
const absent = {
  // Without an account, or with an empty one, the general sentence is used, so accountName is not
  // called without a value.
  id: ({ account }: { account?: string }) =>
    account
      ? `EA akun ${accountName(account)} belum terhubung. Pastikan MT5 akun itu terbuka dan EA ZUV terpasang di chart.`
      : "EA belum terhubung. Pastikan MT5 terbuka dan EA ZUV terpasang di chart.",
  en: ({ account }: { account?: string }) =>
    account
      ? `The EA of account ${accountName(account)} is not connected. Make sure that account's MT5 is open with the ZUV EA attached to a chart.`
      : "The EA is not connected. Make sure that MT5 is open with the ZUV EA attached to a chart.",
};
/**
 * Brings its own leading space and is empty without an account, so the text before it can be
 * followed by a full stop either way.
 */
const whose = (account?: string) => (account ? ` for account ${account}` : "");
/**
 * The end of a sentence that begins with "make sure", with its own full stop: a text that uses it
 * adds nothing after it.
 */
const ATTACHED =
  "MetaTrader 5 is running with the ZUV EA attached to a chart and that 127.0.0.1 is in the allowed WebRequest/socket list.";

/** The line to the terminal itself: a little later the same request may succeed. */
export const LINE_REASONS = {
  ea_absent: wording<{ account?: string }>({
    ai: ({ account }) => `MT5 bridge is not connected${whose(account)}. Make sure ${ATTACHED}`,
    ...absent,
  }),
  ea_just_left: wording<{ account?: string }>({
    // Tells the model to try again before it asks anything of the user, since a change of chart
    // takes the EA away for some seconds. The checks in ATTACHED come only if it stays away.
    ai: ({ account }) =>
      `MT5 bridge is not connected${whose(account)}. It was a moment ago, and an EA is gone for some seconds whenever its chart changes: try again in a few seconds. If it stays away, make sure ${ATTACHED}`,
    ...absent,
  }),
  ea_kept_out: wording<{ account: string; limit: number }>({
    // Trying again does not help here while the slots are full, so the text points to the setting
    // and gives its present limit. `account` is required, unlike in ea_absent, as a particular EA
    // was turned away.
    ai: ({ account, limit }) =>
      `MT5 bridge is not connected${whose(account)}. Its EA is turned away, since as many accounts are connected as the user's settings allow (${limit}): they can raise "Accounts that may be connected at once" in Settings, Account.`,
    id: ({ account, limit }) =>
      `EA akun ${accountName(account)} ditolak: slot akun penuh, batasnya ${limit}. Naikkan batas akun di Pengaturan, bagian Akun.`,
    en: ({ account, limit }) =>
      `The EA of account ${accountName(account)} is refused: the account slots are full, the limit is ${limit}. Raise the account limit in Settings, Account.`,
  }),
  ea_disconnected: wording({
    ai: "MT5 bridge disconnected",
    id: "Koneksi ke EA terputus.",
    en: "The connection to the EA was lost.",
  }),
  bridge_closing: wording({
    ai: "bridge server closing",
    id: "Aplikasi sedang ditutup.",
    en: "The app is closing.",
  }),
  ea_silent: wording<{ ms: number; command: string }>({
    ai: "Bridge timeout after {ms} ms for '{command}'",
    id: "MT5 tidak menjawab tepat waktu. Coba lagi sebentar lagi.",
    en: "MT5 did not answer in time. Try again in a moment.",
  }),
  ea_busy: wording<{ ms: number; command: string }>({
    ai: "Bridge timeout: the EA was busy for {ms} ms before '{command}' could be sent",
    ...busy,
  }),
  ea_held_up: wording<{ by: string; command: string }>({
    ai: "Bridge timeout: the EA did not answer '{by}', so '{command}' was not sent",
    ...busy,
  }),
  /** The `ai` text is also the expert's own sentence, letter for letter. */
  broker_absent: wording({
    ai: "MT5 is not connected to the broker's server",
    id: "MT5 tidak terhubung ke server broker.",
    en: "MT5 is not connected to the broker's server.",
  }),
  entries_untold: wording({
    ai: "MT5 is not connected to the broker's server, so what is open there can't be told now. That is not an empty list: send nothing again because of it, and ask again once MT5 is connected.",
    id: "MT5 tidak terhubung ke server broker, jadi posisi dan order di sana belum bisa diketahui. Tunggu sampai MT5 terhubung lagi.",
    en: "MT5 is not connected to the broker's server, so its positions and orders can't be told now. Wait until MT5 is connected again.",
  }),
};

/** Answers from the terminal that can't be right. */
export const ANSWER_REASONS = {
  answer_unreadable: wording<{ command: string; text: string }>({
    ai: "Invalid JSON from bridge for '{command}': {text}",
    ...unreadable,
  }),
  answer_incomplete: wording<{ command: string; missing: "list" | "record" }>({
    ai: "The EA answered '{command}' without a {missing}",
    ...unreadable,
  }),
  refused_silently: wording<{ command: string }>({
    ai: "bridge error for '{command}'",
    id: "EA menolak permintaan ini tanpa menyebut alasannya.",
    en: "The EA refused this request without a reason.",
  }),
  not_a_number: wording<{ name: string; command: string }>({
    ai: "'{name}' of '{command}' is not a number; nothing was sent",
    id: "{name} bukan angka, jadi tidak ada yang dikirim.",
    en: "{name} is not a number, so nothing was sent.",
  }),
  figure_unreadable: wording<{ figure: string; of?: string; value: string }>({
    // `of` is compared with undefined, so only a missing one is dropped. Figure "margin" of
    // "EURUSD" with value "NaN" starts "the terminal's figure margin of EURUSD cannot be read
    // (NaN)". The end names what still works, so that a model doesn't give up on closing a
    // position too.
    ai: ({ figure, of, value }) =>
      `the terminal's figure ${figure}${of === undefined ? "" : ` of ${of}`} cannot be read (${value}), so the risk limits cannot be checked; closing, cancelling and tightening stops still work`,
    // The unreadable value itself is left out for users; `figure` and `of` are enough to say which
    // number is meant.
    id: ({ figure, of }) =>
      `Angka ${figure}${of === undefined ? "" : ` (${of})`} dari MT5 tidak terbaca, jadi batas risiko tidak bisa diperiksa. Menutup, membatalkan, dan merapatkan stop tetap bisa.`,
    en: ({ figure, of }) =>
      `The figure ${figure}${of === undefined ? "" : ` (${of})`} from MT5 can't be read, so the risk limits can't be checked. Closing, cancelling and tightening stops still work.`,
  }),
};
