/*
 * Gives the refusals around team cases and watches their wording, for an AI and for the user in
 * Indonesian and English. Team and watch reasons are kept in two groups and leave as one flat
 * object, so a caller needs just the key and its values. Most texts are plain sentences with
 * slots; functions stand where a word depends on a value, where a number goes through `number`
 * first, or where one reason contains others. The words for "above" and "below" come from one
 * helper that the price rules share. The texts trust their values: whether a stop or an entry is
 * on the wrong side has been decided before they are built.
 */
import { number, type Reason, wording } from "./wording.ts";

/** What Tim Trading AI refuses. */
const TEAM_REASONS = {
  // Opening a case
  case_without_account: wording({
    ai: "no account is connected yet: a team case belongs to an account",
    id: "Belum ada akun yang terhubung. Sambungkan MT5 dulu.",
    en: "No account is connected yet. Connect MT5 first.",
  }),
  case_without_symbol: wording({ ai: "give the symbol", id: "Isi simbolnya dulu.", en: "Give the symbol first." }),
  case_request_length: wording<{ most: number }>({
    ai: "the request has 1 to {most} characters",
    id: "Isi permintaannya, paling banyak {most} karakter.",
    en: "Write the request, in at most {most} characters.",
  }),
  symbol_has_case: wording<{ number: number; symbol: string }>({
    ai: "team case {number} is already working on {symbol}: wait for it or cancel it first",
    id: "Tim masih mengerjakan peluang lain di {symbol} (#{number}). Tunggu selesai, atau batalkan dulu.",
    en: "The team is still working on another case on {symbol} (#{number}). Wait for it, or cancel it first.",
  }),
  /** Of a case that has had its position. */
  symbol_has_entered_case: wording<{ number: number; symbol: string }>({
    ai: "team case {number} is still at work on its position in {symbol} and can't be cancelled: it ends by itself soon after that position has closed, which the user can do",
    id: "Tim masih mengurus peluang lain di {symbol} (#{number}) yang tidak bisa dibatalkan lagi. Peluang itu selesai sendiri tak lama setelah posisinya tertutup, juga bila Anda yang menutupnya.",
    en: "The team is still at work on another case on {symbol} (#{number}) that can no longer be cancelled. It ends by itself soon after its position has closed, also if you close that yourself.",
  }),
  cases_full: wording<{ most: number }>({
    ai: "{most} team cases are already running, those that guard an open position included: wait for one to end, or cancel one that has no position yet. The user can raise the limit in the settings",
    id: "Sudah ada {most} peluang Tim yang berjalan sekaligus, termasuk yang posisinya masih dijaga. Tunggu satu selesai, batalkan yang belum punya posisi, atau naikkan batasnya di Pengaturan.",
    en: "{most} team cases are already running, including those that guard an open position. Wait for one to end, cancel one that has no position yet, or raise the limit in Settings.",
  }),

  // What a case allows as it stands
  case_gone: wording<{ number: number }>({
    ai: "no team case {number} on this account",
    id: "Peluang #{number} tidak ada di akun ini.",
    en: "There is no case #{number} on this account.",
  }),
  case_over: wording<{ number: number; outcome: string }>({
    ai: "team case {number} has ended ({outcome})",
    id: "Peluang #{number} sudah selesai.",
    en: "Case #{number} has ended.",
  }),
  /** `what` tells an AI how the case stands. */
  case_elsewhere: wording<{ number: number; what: string }>({
    ai: "team case {number} {what}",
    id: "Peluang #{number} sudah berubah sejak itu. Lihat keadaannya sekarang di Tim Trading AI.",
    en: "Case #{number} has changed since. See how it stands now in AI Trading Team.",
  }),
  case_sending: wording<{ number: number }>({
    ai: "team case {number} has already sent its order, and what became of it is not known yet: the app is looking for it in MT5",
    id: "Order peluang #{number} mungkin sudah terkirim. Aplikasi sedang mencarinya di MT5.",
    en: "Case #{number} has already sent its order, and what became of it isn't known yet. The app is looking for it in MT5.",
  }),
  team_simulates: wording({
    ai: "the user no longer lets the team send orders on this account, so this one was not sent",
    id: "Tim tidak lagi boleh mengirim order di akun ini.",
    en: "The team may no longer send orders on this account.",
  }),
  case_holds_position: wording({
    ai: "a case with an open position cannot be cancelled: close the position yourself and the team stops guarding it",
    id: "Peluang dengan posisi terbuka tidak bisa dibatalkan. Tutup sendiri posisinya, lalu tim berhenti menjaganya.",
    en: "A case with an open position can't be cancelled. Close the position yourself, and the team stops guarding it.",
  }),
  case_rest_waits: wording<{ lot: number }>({
    ai: "{lot} lot of the case's order has not filled and still waits at the broker: preview_cancel_order cancels it, and the team goes on guarding the position",
    id: "{lot} lot lagi masih menunggu harga. Kalau tidak jadi, batalkan di tab Pending.",
    en: "{lot} lot more still waits for the price. If you no longer want it, cancel it in the Pending tab.",
  }),
  case_cancelled: wording({
    ai: "the case was cancelled before this order was sent",
    id: "Peluangnya dibatalkan sebelum order ini terkirim.",
    en: "The case was cancelled before this order was sent.",
  }),
  case_partly_sent: wording<{ number: number; sent: number; all: number }>({
    ai: "{sent} of the {all} orders of team case {number} had already been sent, so its position is open and the case goes on; the rest was held back. The user closes the position, and the team stops guarding it",
    id: "{sent} dari {all} order peluang #{number} sudah terkirim sebelum dibatalkan; sisanya ditahan. Tutup sendiri posisinya, lalu tim berhenti menjaganya.",
    en: "{sent} of the {all} orders of case #{number} had already been sent; the rest was held back. Close the position yourself, and the team stops guarding it.",
  }),
  case_filled_late: wording<{ number: number; minutes: number }>({
    ai: "the order of team case {number} was to wait {minutes} minutes at most and filled later than that: the broker takes no order with an end for this symbol, and the app couldn't cancel it in time. Tell the user, who may no longer want the position",
    id: "Order peluang #{number} terisi setelah batas waktunya ({minutes} menit) lewat, karena ZUV tidak terbuka atau tidak tersambung untuk membatalkannya. Periksa apakah Anda masih mau posisinya.",
    en: "The order of case #{number} filled after its time limit ({minutes} minutes) had passed, as ZUV was not open or not connected to cancel it. Check whether you still want the position.",
  }),
  case_cancel_waits: wording<{ number: number }>({
    ai: "MT5 can't be reached now. The order of team case {number} will be cancelled as soon as it is back; don't open the case again",
    id: "MT5 tidak terjangkau sekarang. Order peluang #{number} dibatalkan begitu MT5 tersambung lagi.",
    en: "MT5 cannot be reached now. The order of case #{number} will be cancelled as soon as MT5 is back.",
  }),
  case_order_stands: wording<{ number: number; why: readonly Reason[] }>({
    // `why` holds reasons of their own, and `say`, the second argument, turns each into text. They
    // are joined with "; " because the AI texts are mostly fragments without a full stop: with
    // `case_cancel_goes_on` for case 7 this reads "team case 7 still has its order in MT5: the app
    // goes on cancelling it". `map` also passes the index and the list, so a second parameter of
    // `say` would receive the index. An empty list would leave nothing after the colon, so give at
    // least one reason.
    ai: ({ number, why }, say) => `team case ${number} still has its order in MT5: ${why.map(say).join("; ")}`,
    // The inner reasons are whole sentences with their own full stop in the user's languages, so a
    // space is enough between them, and the first part ends with a full stop instead of a colon.
    id: ({ number, why }, say) => `Order peluang #${number} masih ada di MT5. ${why.map(say).join(" ")}`,
    // Built like the Indonesian text. For case 7 with `case_cancel_goes_on`: "Case #7 still has
    // its order in MT5. The app goes on cancelling it." A reason that can appear in `why`
    // therefore needs `en` and `id` texts that can stand as sentences.
    en: ({ number, why }, say) => `Case #${number} still has its order in MT5. ${why.map(say).join(" ")}`,
  }),
  case_cancel_goes_on: wording({
    ai: "the app goes on cancelling it",
    id: "Aplikasi terus mencoba membatalkannya.",
    en: "The app goes on cancelling it.",
  }),
  case_taken_over: wording<{ number: number }>({
    ai: "the user has taken over the orders and positions of team case {number} meanwhile, so this was not sent. Leave them alone",
    id: "Posisi atau order peluang #{number} sudah diubah di luar tim, jadi ini tidak dikirim.",
    en: "A position or order of case #{number} was changed outside the team, so this was not sent.",
  }),
  case_position_closed: wording<{ number: number }>({
    ai: "the position of team case {number} is already closed",
    id: "Posisi peluang #{number} sudah ditutup.",
    en: "The position of case #{number} is already closed.",
  }),
  simulation_on: wording({
    ai: "simulation (DRY_RUN) is on, so nothing was sent to MT5",
    id: "Mode simulasi menyala, jadi tidak ada yang dikirim ke MT5.",
    en: "Simulation is on, so nothing was sent to MT5.",
  }),

  /** What a role hands in and the program can't take; `rule` tells the role in English what to hand in instead. */
  hand_in_unfit: wording<{ rule: string }>({
    ai: "{rule}",
    id: "Hasil kerja AI ini belum bisa diterima. AI diminta memperbaikinya.",
    en: "This AI's work can't be taken yet. It was asked to correct it.",
  }),
};

/**
 * Both values are printed as they are, in the Indonesian texts too, and the rules below test for
 * just one of them. That works because there are only two: whatever isn't "buy" is taken for a
 * sell.
 */
type Side = "buy" | "sell";

/**
 * Picks the word for one side of a price: `is` true means below, false means above. "id" gives
 * "bawah" or "atas", which the callers put after "di"; "ai" gives the English words, and the `en`
 * texts pass "ai" as well, since both are in English. Callers pass a comparison instead of a
 * direction, so read it as "is it below?": `away(true, "id")` is "bawah", `away(false, "ai")` is
 * "above".
 */
const away = (is: boolean, lang: "ai" | "id") => (lang === "id" ? (is ? "bawah" : "atas") : is ? "below" : "above");

/** What the watches refuse. */
const WATCH_REASONS = {
  finding_gone: wording({
    ai: "this finding no longer exists",
    id: "Peluang ini sudah tidak ada.",
    en: "This finding is no longer there.",
  }),
  finding_decided: wording<{ status: string }>({
    ai: "this finding is not waiting for a decision (it is {status})",
    id: "Peluang ini tidak lagi menunggu keputusan Anda.",
    en: "This finding no longer waits for your decision.",
  }),
  watch_offline: wording({
    ai: "the account of this watch is not connected to MT5",
    id: "Akun pantauan ini tidak terhubung ke MT5.",
    en: "The account of this watch is not connected to MT5.",
  }),
  /** `why` is in the user's words already: it stands on a finding that the watch sends by itself. */
  finding_refused: wording<{ why: string }>({ ai: "{why}", id: "{why}", en: "{why}" }),
  finding_lot_cut: wording<{ why: string }>({ ai: "{why}", id: "{why}", en: "{why}" }),
  action_refused: wording<{ why: string }>({ ai: "{why}", id: "{why}", en: "{why}" }),

  // A finding's prices
  finding_without_entry: wording<{ type: string }>({
    ai: "a {type} order needs an entry price",
    id: "Order {type} butuh harga entry.",
    en: "A {type} order needs an entry price.",
  }),
  /** `reward`: for each 1 at risk, at the price of now and at that of the find. */
  finding_price_left: wording<{ found: number; price: number; reward?: { now: number; before: number } }>({
    ai: "at {price} it would risk much more for less than at {found}, where it was found",
    // The second sentence appears only when `reward` was given; without it the text ends after the
    // price of the find. The test is on the object and not on its numbers, so a ratio of 0 would
    // still be shown. The AI text does not mention the ratio at all. All four numbers go through
    // `number`, which is why this is a function and not a text with slots.
    id: ({ found, price, reward }) =>
      `Di harga ${number(price)} risikonya jauh lebih besar, dan targetnya lebih dekat, daripada di ${number(found)} saat peluang ini ditemukan.${
        reward
          ? ` Risiko banding hasilnya sekarang 1 : ${number(reward.now)}, bukan lagi 1 : ${number(reward.before)}.`
          : ""
      }`,
    // With `found` 100, `price` 104 and `reward` { now: 0.5, before: 2 }, the added sentence says
    // that risk to reward is 1 : 0.5 by now, instead of 1 : 2, each number as `number` writes it.
    // The space that parts the two sentences belongs to the optional one, so nothing trails when
    // it is left out.
    en: ({ found, price, reward }) =>
      `At ${number(price)} it would risk much more for less than at ${number(found)}, where it was found.${
        reward ? ` Risk to reward is 1 : ${number(reward.now)} by now, instead of 1 : ${number(reward.before)}.` : ""
      }`,
  }),
  finding_near_stop: wording<{ found: number; price: number; sl: number }>({
    ai: "the price ({price}) is more than halfway from {found}, where it was found, to its stop loss ({sl})",
    id: "Harga ({price}) sudah lebih dari separuh jalan dari {found}, saat peluang ini ditemukan, ke stop loss-nya ({sl}).",
    en: "The price ({price}) is more than halfway from {found}, where it was found, to its stop loss ({sl}).",
  }),
  finding_stop_side: wording<{ side: Side; entry: number }>({
    // A buy loses when the price falls, so its stop belongs below the entry: `side === "buy"` is
    // true and gives "below". A sell gives false and so "above". For a buy at 1.1 the AI reads
    // "the stop loss of a buy must be below the entry (1.1)". The entry is written as JavaScript
    // prints it, without `number`.
    ai: ({ side, entry }) => `the stop loss of a ${side} must be ${away(side === "buy", "ai")} the entry (${entry})`,
    // The same test with the Indonesian words: "bawah" for a buy, "atas" for a sell. Here the
    // entry goes through `number`, as this text is for the user.
    id: ({ side, entry }) =>
      `Stop loss untuk ${side} harus di ${away(side === "buy", "id")} harga entry (${number(entry)}).`,
    // Passing "ai" is on purpose the way to the English word here: `away` knows no "en". The test
    // has to stay the same in all three texts, or the user and the AI would be told opposite
    // sides.
    en: ({ side, entry }) =>
      `The stop loss of a ${side} must be ${away(side === "buy", "ai")} the entry (${number(entry)}).`,
  }),
  finding_target_side: wording<{ side: Side; entry: number }>({
    // The test is turned round compared with the stop loss, since a target lies on the other side
    // of the entry: a buy gives false and so "above", a sell gives true and so "below". For a sell
    // at 1.1 this reads "the take profit of a sell must be below the entry (1.1)".
    ai: ({ side, entry }) => `the take profit of a ${side} must be ${away(side === "sell", "ai")} the entry (${entry})`,
    // For a buy this asks for a target "di atas" the entry, for a sell "di bawah" it. Copying the
    // test of the stop loss would swap the two.
    id: ({ side, entry }) =>
      `Take profit untuk ${side} harus di ${away(side === "sell", "id")} harga entry (${number(entry)}).`,
    // English for the user: the word comes from `away` by way of "ai", as in the stop loss text,
    // and only the entry's formatting differs from what the AI reads.
    en: ({ side, entry }) =>
      `The take profit of a ${side} must be ${away(side === "sell", "ai")} the entry (${number(entry)}).`,
  }),
  finding_entry_side: wording<{ order: string; below: boolean; price: number; entry: number }>({
    // The side comes from the caller in `below`; it isn't worked out from `order`, which is only
    // printed. The two have to agree. With "buy limit", `below` true, price 100 and entry 101 the
    // AI reads "a buy limit waits below the price (100), not at 101". `entry` is the refused
    // price, and `price` the one that it was compared with.
    ai: ({ order, below, price, entry }) =>
      `a ${order} waits ${away(below, "ai")} the price (${price}), not at ${entry}`,
    // `below` goes straight into `away`, true for "bawah". The name of the order stays as the
    // caller gave it, so it isn't translated.
    id: ({ order, below, price, entry }) =>
      `Order ${order} menunggu di ${away(below, "id")} harga (${number(price)}), bukan di ${number(entry)}.`,
    // Takes its side from the same `below` as the other two, with both prices through `number`.
    // When `below` is false, the order is said to wait above the price.
    en: ({ order, below, price, entry }) =>
      `A ${order} waits ${away(below, "ai")} the price (${number(price)}), not at ${number(entry)}.`,
  }),

  // Keeping a watch
  watch_name_length: wording<{ most: number }>({
    ai: "a watch needs a name of at most {most} characters",
    id: "Beri pantauan ini nama, paling banyak {most} karakter.",
    en: "Give this watch a name of at most {most} characters.",
  }),
  watch_without_times: wording<{ rule: string }>({
    ai: "{rule}",
    id: "Isi jam kerja pantauan ini dulu.",
    en: "Give this watch its hours first.",
  }),
  watches_full: wording<{ most: number }>({
    ai: "this account already has {most} watches; delete one first",
    id: "Akun ini sudah punya {most} pantauan. Hapus satu dulu.",
    en: "This account already has {most} watches. Delete one first.",
  }),
  corrections_full: wording<{ most: number }>({
    ai: "a watch keeps at most {most} corrections; remove one first",
    id: "Pantauan ini sudah punya {most} koreksi. Hapus satu dulu.",
    en: "This watch already has {most} corrections. Remove one first.",
  }),
  round_reported: wording({
    ai: "this round already has its report",
    id: "Putaran pantauan ini sudah dilaporkan.",
    en: "This round of the watch already has its report.",
  }),
  round_outdated: wording({
    ai: "the user has changed what this watch looks for since the round began. Nothing was recorded. End your turn now",
    id: "Pantauan ini diubah selagi AI menganalisa.",
    en: "This watch was changed while the AI was analysing.",
  }),
};

/**
 * The spread puts both groups on one level, so their keys share one set of names. If a key stood
 * in both, the one in `WATCH_REASONS` would win and the team's text would vanish without a type
 * error here. That is why the keys carry prefixes such as `case_`, `finding_` or `watch_`; keep a
 * new key different from those in the other group.
 */
export const DESK_REASONS = { ...TEAM_REASONS, ...WATCH_REASONS };
