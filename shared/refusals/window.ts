/*
 * Holds the sentences for refusals that concern the window, its chart, workspaces and app alerts,
 * each worded for an AI and for the user in two languages. `wording` hands an entry back unchanged
 * and only ties it to the type of its facts. `aiText` reads `ai`, while `userText` picks `id` or
 * `en` by `getLang()` at each call, so the same facts can be read in either language. A string
 * gets its facts filled in by their names in braces; a function is called with the facts and must
 * itself see to separators and absent ones.
 */
import { wording } from "./wording.ts";

/** What can't be had of the program's window, or of the desktop around it. */
export const WINDOW_REASONS = {
  /** `what`: the part of the window that was asked for. */
  window_closed: wording<{ what?: string }>({
    // Without `what`, or with an empty one, the shorter sentence is used, so the text never says
    // "its undefined". With "chart" it reads "so its chart cannot be reached".
    ai: ({ what }) =>
      what
        ? `The Zuvara window is closed, so its ${what} cannot be reached. Open the window and try again.`
        : "The Zuvara window is closed. Open it and try again.",
    id: "Jendela Zuvara tertutup. Buka jendelanya, lalu coba lagi.",
    en: "The Zuvara window is closed. Open it and try again.",
  }),
  window_silent: wording<{ what: string }>({
    ai: ({ what }) => `the app window did not answer the request for its ${what} in time; try again`,
    id: "Jendela Zuvara tidak menjawab tepat waktu. Coba lagi.",
    en: "The Zuvara window didn't answer in time. Try again.",
  }),
  window_gone_midway: wording({
    ai: "the app's window was closed or loaded anew before it answered. Ask again for what only reads; anything else MAY have been done, so look first",
    id: "Jendela Zuvara ditutup atau dimuat ulang sebelum menjawab, jadi ini MUNGKIN sudah dilakukan. Periksa dulu sebelum mencoba lagi.",
    en: "The Zuvara window was closed or loaded anew before it answered, so this MAY have been done. Look before you try again.",
  }),
  window_out_of_sight: wording({
    ai: "The Zuvara window is minimized or hidden, so there is nothing to capture. Ask the user to show the window.",
    id: "Jendela Zuvara diperkecil atau tersembunyi, jadi gambarnya tidak bisa diambil. Tampilkan jendelanya dulu.",
    en: "The Zuvara window is minimized or hidden, so no picture can be taken. Show the window first.",
  }),
  empty_picture: wording({
    ai: "the window gave an empty picture (it may be covered or off screen); try again",
    id: "Gambar jendela kosong: mungkin tertutup jendela lain atau di luar layar. Coba lagi.",
    en: "The window's picture is empty: it may be covered or off screen. Try again.",
  }),
  /** The system's own opener failed, and says why in `problem`. */
  not_opened: wording<{ target: string; problem: string }>({
    // The opener's message is the AI's whole text, so `problem` has to make sense alone. The
    // user's texts leave it out and name the target instead.
    ai: ({ problem }) => problem,
    id: ({ target }) => `Sistem tidak bisa membuka ${target}. Mungkin sudah dipindahkan atau dihapus.`,
    en: ({ target }) => `The system could not open ${target}. It may have been moved or deleted.`,
  }),

  // The chart
  no_chart_shown: wording<{ advice: string }>({
    // `advice` follows "shown" with nothing between, so it must bring its own punctuation and
    // blank; an empty string ends the sentence there.
    ai: ({ advice }) => `the user is not on the Market screen, so no chart is shown${advice}`,
    id: "Tidak ada chart yang tampil. Buka layar Pasar dulu.",
    en: "No chart is shown. Open the Market screen first.",
  }),
  chart_not_pictured: wording<{ why: string }>({
    // `why` is all that the AI gets, so it has to name the cause by itself. The user's texts don't
    // use it and list the possible causes instead.
    ai: ({ why }) => why,
    id: "Chart tidak terlihat, terlalu kecil, atau masih dimuat, jadi gambarnya tidak bisa diambil.",
    en: "The chart is out of sight, too small or still loading, so no picture of it can be taken.",
  }),
  indicator_gone: wording<{ id: string; advice?: string }>({
    // The default covers an absent `advice`, which would otherwise be written out as "undefined".
    // One that is given needs its own leading separator.
    ai: ({ id, advice = "" }) => `no indicator with id "${id}" on the chart${advice}`,
    id: "Indikator itu tidak ada di chart. Mungkin sudah dihapus.",
    en: "That indicator isn't on the chart. It may have been removed.",
  }),
  /** `names`: those of the account that is shown. `on`: another account that has one of this name. */
  workspace_gone: wording<{ name: string; names: string; on?: string }>({
    // `names` arrives as one finished text, and an empty one becomes "none yet". For name "Scalp",
    // no names and `on` "A", this gives: no workspace named "Scalp"; the workspaces are none yet.
    // Account "A" has one of that name.
    ai: ({ name, names, on }) =>
      `no workspace named "${name}"; the workspaces are ${names || "none yet"}${on ? `. Account "${on}" has one of that name` : ""}`,
    // `on` decides the advice: with it the workspace exists elsewhere and the user can switch
    // accounts, without it the workspace may be deleted. `names` is for the AI only.
    id: ({ name, on }) =>
      on
        ? `Workspace "${name}" tersimpan di akun ${on}, bukan di akun ini. Ganti ke akun itu, atau simpan satu dengan nama itu di sini.`
        : `Tidak ada workspace "${name}" di akun ini. Mungkin sudah dihapus.`,
    // Branches on `on` just as the Indonesian text does; the two conditions must stay alike, or
    // the advice would depend on the language.
    en: ({ name, on }) =>
      on
        ? `The workspace "${name}" is saved on account ${on}, not on this one. Switch to that account, or save one of that name here.`
        : `There is no workspace "${name}" on this account. It may have been deleted.`,
  }),

  // Its price alerts
  app_alert_gone: wording<{ id: string }>({
    // Points the AI to the call that lists the ids. The user's sentences leave the id out.
    ai: ({ id }) => `no app alert with id "${id}" (list_alerts with scope "all" shows them)`,
    id: "Alert itu sudah tidak ada.",
    en: "That alert is no longer there.",
  }),
  alert_elsewhere: wording<{ id: string; account: string }>({
    ai: 'app alert {id} belongs to account "{account}", not to the one that you named, so nothing was changed. list_alerts with scope "all" tells the account of each',
    id: "Alert itu milik akun {account}, jadi tidak ada yang diubah.",
    en: "That alert belongs to account {account}, so nothing was changed.",
  }),
  alert_opens_case: wording<{ id: string }>({
    // Names no next call, since the change is left to the user. This only words the refusal;
    // nothing here checks who asked.
    ai: ({ id }) => `alert ${id} opens a Tim Trading AI case when it fires: only the user may change or resume it`,
    id: "Alert itu membuka peluang Tim Trading AI saat berbunyi, jadi hanya Anda yang bisa mengubah atau melanjutkannya.",
    en: "That alert opens an AI Trading Team case when it fires, so only you can change or resume it.",
  }),
  alert_expired: wording<{ give: string }>({
    // `give` completes the sentence after the colon, so it should say what to supply. The user's
    // texts ask for a new expiry in fixed words.
    ai: ({ give }) => `this alert has expired: ${give}`,
    id: "Masa berlaku alert itu sudah habis. Beri masa berlaku baru.",
    en: "That alert has expired. Give it a new expiry.",
  }),
  alerts_not_stored: wording({
    ai: "nothing was changed: the computer's disk or the app window's storage is full; free some space or delete old alerts first",
    id: "Tidak ada yang diubah: disk atau ruang simpan ZUV penuh. Kosongkan ruang di disk atau hapus alert lama dulu.",
    en: "Nothing was changed: the disk or ZUV's storage is full. Free some disk space or delete old alerts first.",
  }),
};
