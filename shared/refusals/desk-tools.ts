/*
 * Holds the sentences with which a tool call of an AI desk is turned down, each under a key and in
 * three versions: `ai` for the model, `id` and `en` for the user in Indonesian and English. The
 * type argument of `wording` names the values that an entry needs, and a text takes them through
 * {name} slots or as a function, so a slot has to carry the name of a field. The code that refuses
 * picks the key and supplies the values; nothing here checks a limit or keeps state.
 */
import { wording } from "./wording.ts";

/** What the tools of the AI desks refuse before a desk is asked. */
export const DESK_TOOL_REASONS = {
  /** `rule` tells an AI in English whose work it is. */
  other_role: wording<{ rule: string }>({
    // The AI reads the caller's `rule` alone, with nothing put around it, so it has to be a
    // complete English sentence. The user's two texts leave it out.
    ai: ({ rule }) => rule,
    id: "Itu bukan bagian dari tugas AI ini.",
    en: "That is no part of this AI's work.",
  }),

  // Tim Trading AI
  team_held: wording<{ why: string }>({ ai: "{why}", id: "{why}", en: "{why}" }),
  team_symbol_unknown: wording<{ symbol: string }>({
    ai: 'no symbol "{symbol}" on this account',
    id: "Simbol {symbol} tidak ada di broker akun ini.",
    en: "This account's broker has no symbol {symbol}.",
  }),
  team_alert_price_left: wording<{ bid: number }>({
    ai: "MT5 was gone for a moment when the alert fired, and by now the price ({bid}) is back on the other side of the alert's level",
    id: "MT5 sempat terputus saat alert terpicu, dan sekarang harga ({bid}) sudah kembali ke sisi lain level alertnya.",
    en: "MT5 was disconnected for a moment when the alert fired, and by now the price ({bid}) is back on the other side of its level.",
  }),
  team_alert_holds_on: wording<{ number: number }>({
    ai: "team case {number}, which this alert opened, has had an order or was cancelled by the user, and the alert's condition has held ever since: the next case opens once it has been false",
    id: "Peluang Tim #{number} sudah punya order atau Anda batalkan. Yang berikutnya dibuka setelah kondisi alert ini sempat tidak terpenuhi.",
    en: "Team case #{number} has had an order, or you cancelled it. The next one opens after this alert's condition has been false.",
  }),
  team_daily_limit: wording<{ of: "cases" | "calls"; most: number }>({
    // The whole noun phrase is chosen here, as the two differ in more than one word: with `most`
    // 5, "cases" gives "the daily limit of 5 team cases" and "calls" gives "the team's daily limit
    // of 5 tool calls". Whatever isn't "cases" is worded as tool calls, so a third kind would need
    // its own branch in all three texts.
    ai: ({ of, most }) =>
      `${of === "cases" ? `the daily limit of ${most} team cases` : `the team's daily limit of ${most} tool calls`} on this account is reached (set by the user in Settings > AI > Tim Trading AI); try again tomorrow`,
    // Only the noun changes here, "peluang" or "panggilan alat"; the number stands before it in
    // both cases.
    id: ({ of, most }) =>
      `Batas ${most} ${of === "cases" ? "peluang" : "panggilan alat"} per hari untuk akun ini sudah tercapai. Coba lagi besok, atau ubah batasnya di Pengaturan > AI > Tim Trading AI.`,
    // With "calls" and 200 this begins "The limit of 200 tool calls per day on this account is
    // reached."
    en: ({ of, most }) =>
      `The limit of ${most} ${of === "cases" ? "cases" : "tool calls"} per day on this account is reached. Try again tomorrow, or change the limit in Settings > AI > AI Trading Team.`,
  }),

  // Watches
  watch_gone: wording<{ name: string }>({
    ai: 'no watch named "{name}" on this account; list_watches shows them',
    id: 'Pantauan "{name}" sudah tidak ada.',
    en: 'The watch "{name}" is no longer there.',
  }),
  /** Since its user read it. */
  watch_changed: wording<{ name: string }>({
    ai: 'the watch "{name}" has just been changed; read it again',
    id: "Pantauan “{name}” baru saja diubah. Baca lagi, lalu nyalakan.",
    en: "The watch “{name}” has just been changed. Read it again, then turn it on.",
  }),
  watch_symbol_unknown: wording<{ symbol: string }>({
    ai: "{symbol} is not a symbol of this account's broker; list_symbols finds the right name",
    id: "Simbol {symbol} tidak ada di broker akun ini. Pilih dari daftar.",
    en: "This account's broker has no symbol {symbol}. Choose one from the list.",
  }),
  watch_lot_below_least: wording<{ symbol: string; lot: number; least: number }>({
    ai: "the smallest lot of {symbol} is {least}, so with sizing lot {lot} each of its entries would be refused: ask the user for a larger lot, or leave {symbol} out",
    id: "Lot {lot} di bawah lot terkecil {symbol} ({least}), jadi tiap entry-nya akan ditolak. Naikkan lotnya, atau hapus simbol itu.",
    en: "{lot} lot is below the smallest lot of {symbol} ({least}), so each of its entries would be refused. Raise the lot, or remove that symbol.",
  }),
  no_lot_without_stop: wording({
    ai: 'exits "manual" sends orders without a stop loss, so a lot cannot be sized from a risk percent: use sizing {mode:"lot", lot:...}',
    id: "Tanpa stop loss, lot tidak bisa dihitung dari persen risiko. Pakai lot tetap.",
    en: "Without a stop loss, the lot can't be sized from a risk percent. Use a fixed lot.",
  }),
  round_over: wording<{ why: string }>({
    // Just as with `other_role`, the AI gets the caller's words unchanged, here the reason why its
    // round ended. The user is told no more than that it is over, so a detail put in `why` reaches
    // the AI only.
    ai: ({ why }) => why,
    id: "Putaran pantauan ini sudah selesai.",
    en: "This round of the watch is over.",
  }),
};
