/*
 * Supplies the texts for when something kept for an account can't be found, saved, changed or
 * played, and notices about alerts that the EA lost, dropped or took back. A reason is either a
 * plain string with placeholders named after its facts, or a function where a word must be looked
 * up, a list joined or a fact left out for that reader. The lookups go through two small tables
 * keyed by the English word that AIs are given. Nothing is stored or checked here: callers detect
 * the case and hand over the facts, and the AI texts often add what to do next.
 */
import { type EaAlertWords, eaAlertText } from "../alert-kinds.ts";
import { type PutBackPart, partsText } from "../undo-parts.ts";
import { type Reason, wording } from "./wording.ts";

/** What is kept for an account, as AIs name it, and as its user does. */
const KEPT = {
  note: { id: "Catatan", en: "Note" },
  preference: { id: "Preferensi", en: "Preference" },
  strategy: { id: "Strategi", en: "Strategy" },
  attachment: { id: "Lampiran", en: "Attachment" },
  drawing: { id: "Gambar", en: "Drawing" },
  "trade plan": { id: "Rencana trade", en: "Trade plan" },
  finding: { id: "Peluang", en: "Finding" },
};

/**
 * Words for use in the middle of a sentence, hence lower case, and the English ones carry their
 * article: `routine` with a `most` of 40 gives "The name of a routine has 1 to 40 characters." The
 * keys themselves appear in the AI text after "a", so a new key has to read well there too.
 */
const NAMED = {
  routine: { id: "rutinitas", en: "a routine" },
  watchlist: { id: "watchlist", en: "a watchlist" },
};

/** What the user and AIs keep: drawings, lists, routines, scripts, plans and strategies. */
export const KEPT_REASONS = {
  /** Also for an item of another account: that one is as good as missing. */
  not_on_account: wording<{ what: keyof typeof KEPT; number: number }>({
    ai: "no {what} {number} on this account",
    // A function because the key is an English word and has to be translated: "trade plan" with
    // number 7 becomes "Rencana trade #7 tidak ada di akun ini". A placeholder would have put the
    // English key into the Indonesian sentence.
    id: ({ what, number }) => `${KEPT[what].id} #${number} tidak ada di akun ini. Mungkin sudah dihapus.`,
    // The table's English word is used rather than the key because it opens the sentence and needs
    // its capital.
    en: ({ what, number }) => `${KEPT[what].en} #${number} isn't on this account. It may have been deleted.`,
  }),
  /** A model whose first call was slow says it again. */
  kept_twin: wording<{ what: "strategy" | "trade plan"; number: number }>({
    ai: "the same {what} is there already (id {number}): nothing new was saved. To change that one, give its id",
    // Both kinds allowed here must stay keys of `KEPT`, or this lookup no longer compiles.
    id: ({ what, number }) => `${KEPT[what].id} yang sama sudah ada (#${number}), jadi tidak disimpan dua kali.`,
    // Here the key itself is printed, since it stands in mid-sentence and is already lower-case
    // English. Renaming a key therefore changes what English users read, not just what AIs are
    // told.
    en: ({ what, number }) => `The same ${what} is there already (#${number}), so it was not saved twice.`,
  }),
  ticket_of_other_symbol: wording<{ ticket: number; own: string; named: string }>({
    ai: "ticket {ticket} is of {own}, not of {named}, so nothing was noted. Give the right ticket, or leave out the symbol",
    id: "Ticket #{ticket} itu {own}, bukan {named}. Perbaiki salah satunya, atau kosongkan simbolnya.",
    en: "Ticket #{ticket} is {own}, not {named}. Correct one of them, or leave the symbol empty.",
  }),
  ticket_of_other_account: wording<{ ticket: number; account: string }>({
    ai: 'ticket {ticket} is not of this account but of "{account}", so nothing was noted. Call again with "account": "{account}"',
    id: "Ticket #{ticket} ada di akun {account}, bukan di akun ini. Tidak ada yang dicatat; AI harus menyebut akun itu.",
    en: "Ticket #{ticket} is on account {account}, not on this one. Nothing was noted; the AI must name that account.",
  }),
  name_length: wording<{ what: keyof typeof NAMED; most: number }>({
    ai: "a {what} name has 1 to {most} characters",
    id: ({ what, most }) => `Nama ${NAMED[what].id} harus 1 sampai ${most} karakter.`,
    en: ({ what, most }) => `The name of ${NAMED[what].en} has 1 to ${most} characters.`,
  }),

  put_back_from_elsewhere: wording<{ ai: string; what: readonly PutBackPart[] }>({
    ai: "while the app window showed another account, the user put back what {ai} had changed on this one: {what}. Read it again before you count on it.",
    // `ai` is a fact here, the name of the AI whose change was put back, and not the `ai` text
    // above. `partsText` takes the whole list in one call, so joining the parts is its job and no
    // separator is chosen here.
    id: ({ ai, what }) =>
      `Saat layar menampilkan akun lain, "Kembalikan" ditekan untuk yang diubah ${ai} di akun ini: ${partsText(what)}.`,
    // Gets the same `partsText(what)` as the Indonesian sentence, with no language passed along; a
    // change to that function shows in both.
    en: ({ ai, what }) =>
      `While the screen showed another account, "Put back" was pressed for what ${ai} had changed on this one: ${partsText(what)}.`,
  }),

  file_held: wording<{ file: string }>({
    ai: "another program holds {file}; try again in a moment",
    id: "{file} sedang dipakai program lain. Tutup program itu, lalu coba lagi.",
    en: "Another program is using {file}. Close that program, then try again.",
  }),

  // Drawings
  drawings_full: wording<{ symbol: string; most: number }>({
    ai: "too many drawings on {symbol} (max {most}); delete some first",
    id: "Gambar di {symbol} sudah penuh (paling banyak {most}). Hapus sebagian dulu.",
    en: "There is no room for more drawings on {symbol} (at most {most}). Delete some first.",
  }),

  // Alerts that the expert keeps
  alert_gone: wording<{ number: number }>({
    ai: "no EA alert {number} on this account. One that was changed or put back has a new id since: see list_alerts",
    id: "Alert #{number} sudah tidak ada di EA.",
    en: "The EA has no alert #{number} any more.",
  }),
  alerts_outdated: wording<{ alerts: readonly EaAlertWords[] }>({
    // The AI gets the raw fields rather than the user's phrasing. `filter(Boolean)` drops a field
    // that is empty or undefined before joining, so no double spaces arise: "EURUSD", "above" and
    // 1.1 give "EURUSD above 1.1", and without a threshold "EURUSD above". Alerts are separated by
    // "; " because spaces already separate the fields within one.
    ai: ({ alerts }) =>
      `the EA that is connected now still had alerts that had been deleted or had fired while another EA was on this account: the app has deleted them (${alerts.map(({ symbol, kind, threshold }) => [symbol, kind, threshold].filter(Boolean).join(" ")).join("; ")})`,
    // `map` also hands `eaAlertText` the index and the array. If that function ever gets a second
    // parameter, it would receive the index here and in the other alert texts, so wrap the call
    // then.
    id: ({ alerts }) =>
      `EA di MT5 ini masih menyimpan alert yang sudah dihapus atau sudah terpicu: ${alerts.map(eaAlertText).join("; ")}. ZUV sudah menghapusnya dari EA.`,
    // The list ends before the period written here, so `eaAlertText` should return a phrase
    // without closing punctuation.
    en: ({ alerts }) =>
      `The EA in this MT5 still had what was deleted or has fired already: ${alerts.map(eaAlertText).join("; ")}. ZUV has deleted it from the EA.`,
  }),
  alerts_wait: wording<{ alerts: readonly EaAlertWords[]; why: readonly Reason[] }>({
    // `why` holds whole reasons, not strings: `say`, received as the second argument, turns each
    // into text, so a refusal can be nested inside this one. They are joined with "; " and the
    // period after them is written here. Callers should pass at least one alert and one reason, as
    // an empty list would leave a colon with nothing behind it.
    ai: ({ alerts, why }, say) =>
      `WARNING: nobody watches these alerts now (${alerts.map(({ symbol, kind, threshold }) => [symbol, kind, threshold].filter(Boolean).join(" ")).join("; ")}): the EA has lost them, and refuses to take them back: ${why.map(say).join("; ")}. The app sets them again as soon as the EA takes them. Tell the user at once`,
    // Unlike in the AI text, the reasons are joined by a space and no period is added before
    // "ZUV". Each reason's user text must therefore end with its own, as the user texts in this
    // file do; one without it would run into the next sentence.
    id: ({ alerts, why }, say) =>
      `Alert di EA ini sedang tidak dipantau: ${alerts.map(eaAlertText).join("; ")}. MT5 menolak memasangnya lagi: ${why.map(say).join(" ")} ZUV memasangnya lagi begitu MT5 menerimanya.`,
    // The same punctuation rule holds as for the Indonesian text: two reasons "A." and "B." come
    // out as "A. B. ZUV sets them again".
    en: ({ alerts, why }, say) =>
      `Nobody watches these alerts of the EA now: ${alerts.map(eaAlertText).join("; ")}. MT5 refuses to set them again: ${why.map(say).join(" ")} ZUV sets them again as soon as MT5 accepts them.`,
  }),
  alerts_back: wording<{ alerts: readonly EaAlertWords[] }>({
    // Builds each alert from the same fields in the same order as the warning in `alerts_wait`.
    // Keep the two alike, so that an AI can match the alerts that are back with those it was
    // warned about.
    ai: ({ alerts }) =>
      `the EA watches these alerts again: ${alerts.map(({ symbol, kind, threshold }) => [symbol, kind, threshold].filter(Boolean).join(" ")).join("; ")}`,
    // Words each alert through `eaAlertText`, as the warning did, so the user can recognise it.
    id: ({ alerts }) => `Alert ini dipantau EA lagi: ${alerts.map(eaAlertText).join("; ")}.`,
    en: ({ alerts }) => `The EA watches these alerts again: ${alerts.map(eaAlertText).join("; ")}.`,
  }),

  // Watchlists
  watchlist_gone: wording<{ name: string; advice?: string }>({
    // The separator is supplied here, so `advice` comes without one: "make it first" gives "no
    // watchlist named "Majors" on this account; make it first". An empty or absent advice adds
    // nothing.
    ai: ({ name, advice }) => `no watchlist named "${name}" on this account${advice ? `; ${advice}` : ""}`,
    // `advice` is meant for the AI's next call, so neither user text takes it.
    id: ({ name }) => `Watchlist "${name}" tidak ada di akun ini.`,
    en: ({ name }) => `There is no watchlist "${name}" on this account.`,
  }),
  watchlist_exists: wording<{ name: string }>({
    ai: 'a watchlist named "{name}" already exists',
    id: 'Watchlist "{name}" sudah ada. Pilih nama lain.',
    en: 'There is already a watchlist "{name}". Choose another name.',
  }),
  watchlist_empty: wording({
    ai: "a watchlist needs at least one symbol",
    id: "Watchlist butuh paling sedikit satu simbol.",
    en: "A watchlist needs at least one symbol.",
  }),
  watchlist_full: wording<{ most: number }>({
    ai: "a watchlist holds at most {most} symbols",
    id: "Satu watchlist berisi paling banyak {most} simbol.",
    en: "A watchlist holds at most {most} symbols.",
  }),
  watchlists_full: wording<{ most: number }>({
    ai: "at most {most} watchlists per account: delete one first",
    id: "Akun ini sudah punya {most} watchlist. Hapus satu dulu.",
    en: "This account already has {most} watchlists. Delete one first.",
  }),

  // Routines
  routine_gone: wording<{ name: string; advice?: string }>({
    // Other than in `watchlist_gone`, nothing is put between the name and the advice, so the
    // caller's `advice` must begin with its own separator: "; list them first" gives "no routine
    // "Pagi"; list them first". The default keeps the word "undefined" out of the text when none
    // is passed.
    ai: ({ name, advice = "" }) => `no routine "${name}"${advice}`,
    // Takes only the name; a caller that passes advice can't count on the user seeing it.
    id: ({ name }) => `Rutinitas "${name}" tidak ada. Mungkin sudah dihapus.`,
    en: ({ name }) => `There is no routine "${name}". It may have been deleted.`,
  }),
  /** `give` is what its AI is told; the step's user reads which one it is beside this. */
  routine_step_unfit: wording<{ give: string }>({
    // Returned word for word with no routine or step name added, so `give` must itself say which
    // step is meant and what is wrong with it.
    ai: ({ give }) => give,
    id: "Langkah ini berisi sesuatu yang tidak dikenal Zuvara, misalnya nama layar, timeframe atau indikator. Ubah langkahnya di Otomasi.",
    en: "This step holds something that Zuvara doesn't know, such as the name of a screen, timeframe or indicator. Change it in Automation.",
  }),
  routine_exists: wording<{ name: string }>({
    ai: 'a routine named "{name}" already exists',
    id: 'Rutinitas "{name}" sudah ada. Pilih nama lain.',
    en: 'There is already a routine "{name}". Choose another name.',
  }),
  routine_scheduled_elsewhere: wording<{ name: string; account: string }>({
    ai: 'routine "{name}" plays by itself on account "{account}", so this would change what happens there. Nothing was done. If the user means that account, call again with "account": "{account}"; if not, save the steps under another name.',
    id: 'Rutinitas "{name}" terjadwal di akun {account}, jadi perubahannya berlaku di sana. Tidak ada yang diubah. Periksa jadwalnya, lalu coba lagi.',
    en: 'The routine "{name}" is scheduled on account {account}, so a change counts there. Nothing was changed. Look at its schedule, then try again.',
  }),
  routine_meant_elsewhere: wording<{ name: string; account: string; now: string }>({
    ai: 'no account was named: routine "{name}" is scheduled on account "{account}", and this would play it on "{now}". Nothing was played. Call again with "account" for the one that the user means; when in doubt, ask them.',
    id: 'Rutinitas "{name}" terjadwal di akun {account}, sedangkan akun yang aktif sekarang {now}. Tidak ada yang diputar; AI harus menyebut akunnya.',
    en: 'The routine "{name}" is scheduled on account {account}, while {now} is the active one now. Nothing was played; the AI must name the account.',
  }),
  /** By its user, since an AI has written in it. Its schedule can't show it to them. */
  routine_unread: wording<{ name: string }>({
    ai: 'an AI has written a request into the routine "{name}" that its user has yet to read',
    id: "Rutinitas “{name}” berisi permintaan dari AI yang perlu Anda baca dulu. Tidak ada yang diputar. Tekan Putar di Otomasi > Rutinitas untuk membacanya.",
    en: "The routine “{name}” holds a request from an AI that you need to read first. Nothing was played. Press Play in Automation > Routines to read it.",
  }),
  routine_asked: wording<{ name: string }>({
    ai: 'the AI in the terminal still has the request that the routine "{name}" gave it before, so it was not given a second time',
    id: "AI di Terminal masih mengerjakan permintaan rutinitas “{name}” yang sebelumnya. Bila diputar lagi sekarang, AI mengerjakannya dua kali.",
    en: "The AI in the Terminal still has the earlier request of the routine “{name}”. If you play it again now, the AI does it twice.",
  }),
  /** Its time has come, and it begins by itself on its account. */
  routine_waits: wording<{ account: string }>({
    ai: 'the app window shows another account, so the routine waits. It plays by itself once "{account}" is shown',
    id: "Layar menampilkan akun lain, jadi rutinitas ini menunggu. Beralih ke akun {account} agar berjalan.",
    en: "The screen shows another account, so this routine waits. Switch to account {account} to let it run.",
  }),
  routines_full: wording<{ most: number }>({
    ai: "{most} routines are already saved; delete one first",
    id: "Sudah ada {most} rutinitas. Hapus satu dulu.",
    en: "There are already {most} routines. Delete one first.",
  }),

  // Chart scripts
  script_gone: wording<{ number: number | string }>({
    ai: "script {number} not found",
    id: "Script #{number} sudah tidak ada.",
    en: "Script #{number} is no longer there.",
  }),
  script_incomplete: wording<{ without: "a name" | "its code" }>({
    // `without` already includes its article or pronoun, so it fits straight after "needs": "a
    // script needs its code". The AI learns which of the two is missing, while the user texts name
    // both and stay the same in either case.
    ai: ({ without }) => `a script needs ${without}`,
    id: "Script butuh nama dan kode.",
    en: "A script needs a name and its code.",
  }),
  script_too_long: wording<{ most: number }>({
    ai: "a script is at most {most} characters",
    id: "Kode script paling banyak {most} karakter.",
    en: "A script's code has at most {most} characters.",
  }),
  scripts_full: wording<{ most: number }>({
    ai: "there are already {most} scripts; delete one first",
    id: "Sudah ada {most} script. Hapus satu dulu.",
    en: "There are already {most} scripts. Delete one first.",
  }),

  // What AIs are told of the user's way of trading
  note_empty: wording({
    ai: "a note needs at least its goal or its status",
    id: "Catatan butuh paling sedikit tujuan atau statusnya.",
    en: "A note needs at least its goal or its status.",
  }),
  preference_empty: wording({
    ai: "a preference needs a key and its text",
    id: "Preferensi butuh nama dan isinya.",
    en: "A preference needs a name and its text.",
  }),
  kept_by_user: wording<{ what: keyof typeof KEPT }>({
    ai: 'the user wrote, corrected or approved this {what} themselves. Leave it as it is; they can change or remove it in the app under Settings > AI > "Konteks AI" (English "AI context")',
    // The word comes first in the sentence, so the capital from `KEPT` is kept: "Strategi ini dari
    // Anda sendiri."
    id: ({ what }) =>
      `${KEPT[what].id} ini dari Anda sendiri. Hanya Anda yang bisa mengubah atau menghapusnya, di Pengaturan, AI.`,
    // Here the word follows "This", so its capital is removed: "Trade plan" gives "This trade plan
    // is your own." A future entry in `KEPT` with a proper name or abbreviation would lose its
    // capitals here as well.
    en: ({ what }) =>
      `This ${KEPT[what].en.toLowerCase()} is your own. Only you can change or delete it, in Settings, AI.`,
  }),
  preferences_full: wording<{ most: number }>({
    ai: "there are already {most} preferences: remove one first",
    id: "Sudah ada {most} preferensi. Hapus satu dulu.",
    en: "There are already {most} preferences. Delete one first.",
  }),
  strategy_not_approved: wording<{ number: number; version: number; status: string }>({
    ai: "strategy {number} is not approved yet (version {version}): it cannot be {status}",
    // `status`, the state that was asked for, is told to the AI alone. The user reads only which
    // version still awaits their approval, as that is what they can act on.
    id: ({ number, version }) => `Strategi #${number} versi ${version} belum Anda setujui.`,
    // Names the version as well as the strategy because approval is reported per version: number 4
    // at version 3 reads "You haven't approved version 3 of strategy #4 yet."
    en: ({ number, version }) => `You haven't approved version ${version} of strategy #${number} yet.`,
  }),
  strategy_withdrawn: wording<{ number: number }>({
    ai: "the user paused or retired strategy {number} themselves, and only they take it up again. If they want that, they resume a paused one in the app; of a retired one save a new version, which they can approve there",
    id: "Strategi #{number} Anda jeda atau hentikan sendiri. Hanya Anda yang bisa memakainya lagi.",
    en: "You paused or retired strategy #{number} yourself. Only you can take it up again.",
  }),
  plan_withdrawn: wording<{ number: number }>({
    ai: "the user cancelled trade plan {number} themselves, so it stays cancelled, and nothing is to be sent by it. If they ask for it again, write a new plan",
    id: "Rencana trade #{number} Anda batalkan sendiri, jadi tetap batal.",
    en: "You cancelled trade plan #{number} yourself, so it stays cancelled.",
  }),
  strategy_changed: wording<{ number: number; version: number; seen: number }>({
    ai: "strategy {number} is at version {version} now, not {seen}: read that version first",
    id: "Strategi #{number} sekarang sudah versi {version}, bukan {seen}. Baca versi itu dulu.",
    en: "Strategy #{number} is at version {version} now, not {seen}. Read that version first.",
  }),
  attachments_full: wording<{ number: number; most: number }>({
    ai: "strategy {number} already has {most} attachments: remove one first",
    id: "Strategi #{number} sudah punya {most} lampiran. Hapus satu dulu.",
    en: "Strategy #{number} already has {most} attachments. Delete one first.",
  }),
  attachment_too_long: wording<{ most: number; length: number }>({
    ai: "an attachment holds up to {most} characters; this one has {length}. Shorten it (a summary, fewer rows).",
    id: "Lampiran paling banyak {most} karakter; yang ini {length}.",
    en: "An attachment holds up to {most} characters; this one has {length}.",
  }),
};
