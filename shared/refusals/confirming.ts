import { senderText } from "./permissions.ts";
import { accountName, firstOf, money, number, type Reason, wording } from "./wording.ts";

const ofAccount = (account?: string): string => (account ? ` of account "${account}"` : "");

/** Why a database can't be written. */
const inIndonesian = (cause: string): string => cause.replace("database or disk is full", "disk penuh");

/** What waits, as "stop otomatis: 2, order bersyarat: 1", in the order of these names. */
const listed = (counts: readonly number[], names: readonly string[]): string =>
  counts.flatMap((count, at) => (count > 0 ? `${names[at]}: ${count}` : [])).join(", ");

type Deed = "cancel" | "change" | "close";

/** `does`: what risks no more waits for these positions and orders alone. */
function heldWork(symbols: readonly string[], does?: "end" | "change", tickets: readonly number[] = []): string {
  if (!does) return `what you do on ${symbols.join(", ")} waits`;
  const work = does === "end" ? "closing or cancelling" : "changing the levels of";
  return `${work} ${tickets.join(", ")} (that alone) waits`;
}

/** What an AI does after it has looked for an order before its own: that one's position holds up no other kind of order. */
const THEN_ASK = "Then ask for this order again; if it repeats the first, only if nothing of the first is there";

/** What may have happened although its answer was lost, and where that shows. */
const LOST_DEEDS: Record<Deed | "send", { ai: (ofAccount: string) => string; id: string; en: string }> = {
  send: {
    ai: (ofAccount) =>
      `The order MAY have been executed: check get_positions / get_pending_orders${ofAccount}, and get_trade_history in case it has closed already, before trying again.`,
    id: "Order MUNGKIN sudah terkirim: periksa posisi dan order pending",
    en: "The order MAY have been sent: check the positions and pending orders",
  },
  cancel: {
    ai: (ofAccount) =>
      `The order MAY have been cancelled: check get_pending_orders${ofAccount}, and get_positions in case it has filled, before trying again.`,
    id: "Order MUNGKIN sudah dibatalkan atau terisi: periksa posisi dan order pending",
    en: "The order MAY have been cancelled, or filled: check the positions and pending orders",
  },
  change: {
    ai: (ofAccount) =>
      `The change MAY have been made: check get_positions / get_pending_orders${ofAccount}. If it wasn't, make it again only if nobody else has changed the same since.`,
    id: "Perubahan ini MUNGKIN sudah berlaku: periksa posisi dan order pending",
    en: "This MAY have been changed: check the positions and pending orders",
  },
  close: {
    ai: (ofAccount) => `This MAY have been closed: check get_positions${ofAccount} before trying again.`,
    id: "Posisi MUNGKIN sudah ditutup: periksa posisi",
    en: "This MAY have been closed: check the positions",
  },
};

/** What stops an order between its preview and its way to the terminal, and what is not known of one that has left. */
export const CONFIRMING_REASONS = {
  preview_spent: wording({
    ai: "unknown or already used confirm token; run the preview again",
    id: "Preview ini sudah dipakai atau tidak berlaku lagi. Buat preview baru.",
    en: "This preview has been used or no longer holds. Make a new one.",
  }),
  /** "Run the preview again" alone would make a real order of one that was only practised. */
  mode_changed: wording({
    ai: "the user has switched between DRY_RUN and LIVE since this was prepared, so it is not sent. Ask them before you prepare it again: in LIVE it is a real order",
    id: "Mode diganti antara simulasi dan LIVE setelah ini disiapkan, jadi tidak dikirim. Siapkan lagi bila masih Anda inginkan.",
    en: "The mode was switched between simulation and LIVE after this was prepared, so it wasn't sent. Prepare it again if you still want it.",
  }),
  limits_changed_since: wording({
    ai: "the user has changed the risk limits since this was prepared, so it was not sent; run the preview again",
    id: "Batas risiko diubah setelah ini disiapkan, jadi tidak dikirim. Buat preview baru.",
    en: "The risk limits were changed after this was prepared, so it wasn't sent. Make a new one.",
  }),
  /** For a client that gave up waiting and tries again: "run the preview again" alone would send its order twice. */
  preview_confirmed_before: wording({
    ai: "unknown or already used confirm token; run the preview again only if get_positions, get_pending_orders and get_trade_history show nothing of it: it was confirmed before and may have been sent",
    id: "Preview ini sudah dikonfirmasi dan mungkin sudah terkirim. Periksa posisi dan order pending sebelum membuat preview baru.",
    en: "This preview has been confirmed already, and may have been sent. Check the positions and pending orders before making a new one.",
  }),
  /** Its user often sends an order on the slip and tells the AI that prepared it to go on. */
  preview_sent: wording<{ ticket: number }>({
    ai: "unknown or already used confirm token; run the preview again only if the user asks for it once more: this was sent already, by you or by the user on the slip, and has the ticket {ticket}",
    id: "Permintaan ini sudah terkirim (#{ticket}). Tidak ada yang dikirim lagi.",
    en: "This request has been sent already (#{ticket}). Nothing more was sent.",
  }),
  preview_expired: wording<{ seconds: number }>({
    ai: "confirm token expired after {seconds} s; run the preview again",
    id: "Preview kedaluwarsa (berlaku {seconds} detik). Buat preview baru.",
    en: "The preview has expired (it holds for {seconds} seconds). Make a new one.",
  }),
  preview_overtaken: wording({
    ai: "the price or the position has changed since the preview; look at them, then run the preview again",
    id: "Harga atau posisinya sudah berubah sejak preview dibuat. Buat preview baru.",
    en: "The price or the position has changed since the preview. Make a new one.",
  }),
  loss_grown: wording<{ before: number; now: number; times: number }>({
    ai: "the price moved from {before} to {now} since the preview, so the loss at the stop would be {times} times what it showed; run the preview again and show it to the user",
    id: "Harga bergerak dari {before} ke {now} sejak preview dibuat, jadi rugi di stop menjadi {times} kali lipat. Buat preview baru.",
    en: "The price has moved from {before} to {now} since the preview, so the loss at the stop would be {times} times as much. Make a new one.",
  }),
  price_left_preview: wording<{ before: number; now: number }>({
    ai: "the price moved from {before} to {now} since the preview, which is more than max_deviation_points; run the preview again and show it to the user",
    id: "Harga bergerak dari {before} ke {now} sejak preview dibuat, melebihi deviasi harga. Buat preview baru.",
    en: "The price has moved from {before} to {now} since the preview, beyond the price deviation. Make a new one.",
  }),
  gain_shrunk: wording<{ before: number; now: number; tp: number }>({
    ai: "the price moved from {before} to {now} since the preview, so half or less of the gain at the take profit {tp} is left; run the preview again and show it to the user",
    id: "Harga bergerak dari {before} ke {now} sejak preview dibuat, jadi untung di take profit {tp} tinggal separuh atau kurang. Buat preview baru.",
    en: "The price has moved from {before} to {now} since the preview, so half or less of the gain at the take profit {tp} is left. Make a new one.",
  }),
  gain_lost: wording<{ before: number; now: number }>({
    ai: "nothing was closed: the preview told a profit of {before}, and by now closing would bring {now}, in the account's currency. Tell the user both figures; if they still want to close, preview it again and confirm that",
    id: "Tidak ada yang ditutup: saat preview dibuat hasilnya untung {before}, sekarang menutup berarti rugi ({now}). Buat preview baru bila tetap ingin menutup.",
    en: "Nothing was closed: the preview showed a profit of {before}, and closing now would be a loss ({now}). Make a new one if you still want to close.",
  }),
  preview_repeated: wording({
    ai: "you have previewed this very request once more since, and only the newest preview of it can be sent: this one was not. If the user wants it twice, preview the second one after the first was sent",
    id: "Permintaan yang sama disiapkan sekali lagi sesudahnya, jadi yang ini tidak dikirim.",
    en: "The same request was prepared once more after this one, so this one was not sent.",
  }),
  /** `prepared` are still to be confirmed, `sent` have gone out since; both of the same AI. `others`: whoever else sent one. `set`: conditional orders. */
  order_left_behind: wording<{
    symbol: string;
    prepared: readonly { order: string; token: string }[];
    sent: readonly string[];
    others: readonly { by: string; order: string }[];
    set?: readonly { by?: string; order: string }[];
  }>({
    ai: ({ prepared, sent, others, set = [] }) => {
      const own = [
        ...prepared.map(({ order, token }) => `prepared ${order} (confirm_token ${token})`),
        ...sent.map((order) => `sent ${order}`),
      ];
      const newer = [
        ...(own.length > 0 ? [`you have ${own.join(" and ")}`] : []),
        ...others.map(({ by, order }) => `${senderText(by, "ai")} has sent ${order}`),
        ...set.map(
          ({ by, order }) =>
            `${by === undefined ? "you have" : `${senderText(by, "ai")} has`} set the conditional order ${order}`,
        ),
      ];
      return `nothing was sent now: since this preview ${newer.join(" and ")}, and this order would come on top. If the newer one was meant instead, don't confirm this one. If the user wants both, confirm this same token again`;
    },
    id: "Sesudah order ini disiapkan, order lain untuk {symbol} disiapkan atau dikirim, jadi yang ini belum dikirim.",
    en: "After this order was prepared, another one for {symbol} was prepared or sent, so this one has not been sent yet.",
  }),
  /** `newer` is about the same position or order, and may have been sent since. */
  preview_corrected: wording<{ order: string; newer: string; token: string }>({
    ai: "nothing was sent now: this is {order}, and since its preview you have prepared {newer} (confirm_token {token}). If that one was meant instead, don't confirm this one. If the user wants this one, confirm this same token again",
    id: "Sesudah ini disiapkan, permintaan lain untuk posisi atau order yang sama disiapkan, jadi yang ini belum dikirim.",
    en: "After this was prepared, another request for the same position or order was prepared, so this one has not been sent yet.",
  }),
  limits_changed: wording({
    ai: "the limits or the mode changed during the preview; run the preview again",
    id: "Batas risiko atau mode berganti saat preview dibuat. Buat preview baru.",
    en: "The risk limits or the mode changed while the preview was being made. Make a new one.",
  }),
  account_relogged: wording<{ before: string; now: string }>({
    ai: "the MT5 account changed since the preview ({before} -> {now}); run the preview again",
    id: ({ before, now }) =>
      `Akun MT5 berganti sejak preview dibuat (${accountName(before)} menjadi ${accountName(now)}). Tidak ada order yang dikirim; buat preview baru.`,
    en: ({ before, now }) =>
      `The MT5 account has changed since the preview (from ${accountName(before)} to ${accountName(now)}). No order was sent; make a new preview.`,
  }),
  account_left: wording<{ account: string }>({
    ai: "the EA of account {account} is not connected; reconnect it and run the preview again",
    id: ({ account }) =>
      `EA akun ${accountName(account)} tidak terhubung. Tidak ada order yang dikirim; sambungkan lagi EA akun itu, lalu buat preview baru.`,
    en: ({ account }) =>
      `The EA of account ${accountName(account)} is not connected. No order was sent; connect that account's EA again, then make a new preview.`,
  }),
  computer_slept: wording({
    ai: "the computer slept while this order was under way, so it was not sent; run the preview again if it is still wanted",
    id: "Komputer tidur saat order ini diproses, jadi order tidak dikirim. Buat lagi kalau masih diinginkan.",
    en: "The computer slept while this order was under way, so it was not sent. Make it again if you still want it.",
  }),
  slept_since_asked: wording({
    ai: "the computer has slept since the user asked for this, so it was not done. Tell them, and do it only when they ask again.",
    id: "Komputer tidur setelah Anda memintanya, jadi ini tidak dilakukan. Minta lagi kalau masih diinginkan.",
    en: "The computer slept after you asked for this, so it was not done. Ask again if you still want it.",
  }),
  caller_gone: wording({
    ai: "whoever asked for this was stopped or gave up waiting before it had left, so it was not sent",
    id: "Tidak dikirim: yang memintanya dihentikan atau berhenti menunggu.",
    en: "Not sent: whoever asked for it was stopped or had stopped waiting.",
  }),
  click_too_old: wording({
    ai: "the order waited longer than within_seconds, or may have while the app stood still, so it was not sent",
    id: "Klik ini menunggu terlalu lama, jadi tidak ada yang dikirim.",
    en: "This click waited too long, so nothing was sent.",
  }),
  /** `asked`: its user had read the earlier price in the question about an AI's order. */
  price_left_click: wording<{ limit: "max_deviation_points"; clicked: number; now: number; asked?: true }>({
    ai: ({ limit, clicked, now, asked }) =>
      `the price has moved from ${clicked} to ${now} since the ${asked ? "user was asked" : "click"}, which is more than ${limit}, so the order was not sent${asked ? ". If it is still wanted, make the same call again: they are then asked at the new price" : ""}`,
    id: ({ clicked, now, asked }) =>
      `Harga sudah ${number(now)}, padahal ${number(clicked)} saat ${asked ? "Anda ditanya" : "diklik"}: melebihi deviasi harga, jadi order tidak dikirim.`,
    en: ({ clicked, now, asked }) =>
      `The price is ${number(now)} by now, and was ${number(clicked)} ${asked ? "when you were asked" : "at the click"}: beyond the price deviation, so no order was sent.`,
  }),
  /** In the question about an AI's order. */
  order_costs: wording<{ price: number; lots: number; loss?: { amount: number; currency: string } }>({
    ai: ({ price, lots, loss }) =>
      `${lots} lot, the price is ${price} now${loss ? `, and the stop loses ${loss.amount} ${loss.currency}` : ""}`,
    id: ({ price, lots, loss }) =>
      `${number(lots)} lot, harga sekarang ${number(price)}${loss ? `, rugi ${money(loss.amount)} ${loss.currency} jika kena SL` : ""}.`,
    en: ({ price, lots, loss }) =>
      `${number(lots)} lot, the price is ${number(price)} now${loss ? `, loss ${money(loss.amount)} ${loss.currency} if SL is hit` : ""}.`,
  }),
  price_left_range: wording<{ worst: number; now: number }>({
    ai: "the price is {now} by now, and this order was planned for no worse price than {worst}, so it was not sent",
    id: "Harga sudah {now}, melewati batas entry yang direncanakan ({worst}), jadi order tidak dikirim.",
    en: "The price is {now} by now, beyond the worst one planned for this entry ({worst}), so the order was not sent.",
  }),
  /** `worst`: from there on, the lots lose more than the risk that they were worked out from. */
  price_left_risk: wording<{ worst: number; now: number }>({
    ai: "the price is {now} by now: entered beyond {worst}, these lots would lose more at the stop than the risk that was asked for, so this was not sent. At this price, the risk allows fewer lots",
    id: "Harga sudah {now}: dengan lot ini, rugi di SL akan melebihi risiko yang diminta, jadi order tidak dikirim.",
    en: "The price is {now} by now: with this lot, the SL would lose more than the risk that was asked for, so the order was not sent.",
  }),
  simulation_began: wording({
    ai: "DRY_RUN was switched on meanwhile",
    id: "Mode simulasi dinyalakan sementara itu.",
    en: "Simulation was switched on meanwhile.",
  }),
  simulation_ended: wording({
    ai: "simulation was switched off after this was asked for.",
    id: "Mode simulasi dimatikan setelah ini diminta.",
    en: "Simulation was switched off after this was asked for.",
  }),
  /** Of a slip that nobody answered, or whose answer nobody could write down. */
  preview_over: wording({
    ai: "this preview no longer holds, and there is no record of it being sent",
    id: "Preview ini tidak berlaku lagi, dan tidak ada catatan bahwa isinya dikirim.",
    en: "This preview no longer holds, and there is no record of it being sent.",
  }),
  prepared_before: wording({
    ai: "this very request was prepared in this answer already, and the user was shown its slip: a second one would do it twice. Prepare it again only if the user asks for it in a new message",
    id: "Permintaan yang sama sudah disiapkan di jawaban ini, jadi tidak disiapkan dua kali.",
    en: "The same request was prepared in this answer already, so it wasn't prepared twice.",
  }),
  declined: wording({
    ai: "the user declined this request in the slip; nothing was sent. Do not prepare it again unless the user asks for it.",
    id: "Permintaan ini Anda tolak di slip. Tidak ada yang dikirim.",
    en: "You declined this request in the slip. Nothing was sent.",
  }),
  declined_late: wording({
    ai: "the user pressed no to this preview after it had expired; nothing was sent. Ask them whether they still want it before you prepare or send the same again",
    id: "Permintaan ini Anda tolak sesudah preview-nya kedaluwarsa. Tidak ada yang dikirim.",
    en: "You declined this request after its preview had expired. Nothing was sent.",
  }),
  slip_unread: wording({
    ai: "the user pressed just as the slip of this opened, too soon for that to count as a yes or a no, and has yet to answer it. Nothing was sent: wait for their answer, which their slip sends by itself, and do not look for another way",
    id: "Anda menekan tepat saat slipnya muncul, terlalu cepat untuk dihitung sebagai jawaban. AI tidak boleh mengirimnya sampai Anda menjawab slipnya.",
    en: "You pressed just as its slip appeared, too soon to count as an answer. The AI may not send it until you answer the slip.",
  }),
  /** In a preview of what an AI wants soon after its user's no. */
  declined_before: wording({
    ai: "the user has just declined or cancelled a request of yours, here or in MT5. Unless they have asked you for this one since, ask them first. Confirm it only after their yes, and not before its slip has stood in the app's window for 10 s",
    id: "Baru saja Anda menolak atau membatalkan permintaan dari AI ini.",
    en: "You have just declined or cancelled a request from this AI.",
  }),
  declined_ask_first: wording<{
    symbols: readonly string[];
    does?: "end" | "change";
    tickets?: readonly number[];
    rest?: true;
  }>({
    ai: ({ rest, symbols, does, tickets }) =>
      rest
        ? `the user has just declined or cancelled a request of yours, so the rest was not sent, and ${heldWork(symbols, does, tickets)} for their yes now. Ask them first`
        : `the user has just declined or cancelled a request of yours, here or in MT5, and ${heldWork(symbols, does, tickets)} for their yes now. Nothing was sent, and the same call sends nothing later either. Ask them first. If they want this, make a preview of it, and confirm that one after their yes`,
    id: ({ rest, symbols }) =>
      rest
        ? "Permintaan dari AI ini baru saja Anda tolak atau batalkan, jadi sisanya tidak dikirim."
        : `Permintaan dari AI ini baru saja Anda tolak atau batalkan, jadi yang berikutnya untuk ${symbols.join(", ")} tidak dikirim. AI diminta bertanya dulu kepada Anda.`,
    en: ({ rest, symbols }) =>
      rest
        ? "You have just declined or cancelled a request from this AI, so the rest was not sent."
        : `You have just declined or cancelled a request from this AI, so its next one for ${symbols.join(", ")} was not sent. The AI was told to ask you first.`,
  }),
  /** Its preview told of the no, but nobody can have answered that yet. */
  declined_just_told: wording<{ seconds: number }>({
    ai: "the user has just declined a request of yours, and has not had the time to read this one in the app's window. Nothing was sent, and confirm_token still works: ask them, and confirm it after their yes, {seconds} s from now at the earliest. That time runs only while the window is unlocked and shows the slip. If it waits behind another one there, they have to put that away first",
    id: "Baru saja Anda menolak permintaan dari AI ini, dan AI ini mau mengirim yang berikutnya sebelum Anda sempat membacanya. Tidak ada yang dikirim.",
    en: "You have just declined a request from this AI, and it wanted to send the next one before you could read it. Nothing was sent.",
  }),
  /** The pause withdraws every slip of an AI, also those that its user hasn't seen yet. */
  withdrawn_by_pause: wording({
    ai: "the orders of all AIs were paused, and that withdrew this one too; nothing was sent. Do not look for another way. Once they are resumed, ask the user whether it is still wanted.",
    id: "Order AI dijeda, jadi permintaan ini ikut ditarik. Tidak ada yang dikirim.",
    en: "AI orders were paused, so this request was withdrawn too. Nothing was sent.",
  }),

  /** The user has answered the slip that took its place: this one they saw no more, or never. */
  slip_replaced: wording({
    ai: "a later slip of yours took this one's place, and the user has answered that one; this one was not sent. If it is wanted as well, preview it again: the user is then asked for it.",
    id: "Slip berikutnya menggantikan slip ini, dan Anda sudah menjawabnya. Yang ini tidak dikirim.",
    en: "A later slip took the place of this one, and you have answered that. This one was not sent.",
  }),
  slip_cut: wording({
    ai: "MetaTrader 5 was disconnected before the user had answered the slip of this, so this preview no longer holds. Nothing was sent. If it is still wanted, preview it again once the account is connected",
    id: "MT5 terputus sebelum Anda menjawab slip ini. Tidak ada yang dikirim.",
    en: "MT5 was disconnected before you had answered this slip. Nothing was sent.",
  }),
  slip_gone: wording({
    ai: "what this was about was closed or cancelled before the user had answered its slip, so it was withdrawn. Nothing was sent",
    id: "Yang dimaksud slip ini sudah ditutup atau dibatalkan sebelum Anda menjawabnya. Tidak ada yang dikirim.",
    en: "What this slip was about was closed or cancelled before you had answered it. Nothing was sent.",
  }),
  sending_stopped: wording({
    ai: "the user stopped the sending before this one had left; it was not sent. Leave it so unless they ask for it",
    id: "Tidak dikirim: Anda menghentikan pengiriman.",
    en: "Not sent: you stopped the sending.",
  }),
  rest_unsent: wording({
    ai: "not sent: MT5 did not answer for one before it",
    id: "Tidak dikirim: MT5 tidak menjawab untuk order sebelumnya.",
    en: "Not sent: MT5 did not answer for an earlier order.",
  }),
  stop_still_missing: wording<{ tickets: readonly number[] }>({
    ai: "not sent: {tickets} before it has no stop loss yet, which the broker has refused. The app goes on trying to set it",
    id: ({ tickets }) =>
      `Tidak dikirim: posisi #${tickets.join(", #")} sebelumnya belum punya SL, karena broker menolaknya.`,
    en: ({ tickets }) =>
      `Not sent: position #${tickets.join(", #")} before it has no SL yet, as the broker refused that.`,
  }),
  /** Of what was to be closed, cancelled or changed; of a new order `sending_stopped` and `rest_unsent` tell it. */
  step_undone: wording<{ deed: "close" | "cancel" | "change"; isStopped: boolean }>({
    ai: ({ deed, isStopped }) =>
      `${{ close: "not closed, it is still open", cancel: "not cancelled, it still waits and can still fill", change: "not changed" }[deed]}: ${isStopped ? "the user stopped the sending before this one's turn. Leave it so unless they ask for it" : "MT5 did not answer for one before it"}`,
    id: ({ deed, isStopped }) =>
      `${{ close: "Tidak ditutup, masih terbuka", cancel: "Tidak dibatalkan, masih menunggu dan bisa terisi", change: "Tidak diubah" }[deed]}: ${isStopped ? "Anda menghentikan pengiriman." : "MT5 tidak menjawab untuk langkah sebelumnya."}`,
    en: ({ deed, isStopped }) =>
      `${{ close: "Not closed, still open", cancel: "Not cancelled, still waits and can fill", change: "Not changed" }[deed]}: ${isStopped ? "you stopped the sending." : "MT5 did not answer for an earlier step."}`,
  }),

  // The audit log
  log_unwritten: wording<{ cause: string }>({
    ai: "no new orders while the audit log can't be written ({cause}); closing, cancelling and moving stops still work",
    id: ({ cause }) =>
      `Log audit tidak bisa ditulis (${inIndonesian(cause)}), jadi tidak ada order baru yang dikirim. Menutup, membatalkan, dan menggeser stop tetap bisa.`,
    en: "The audit log can't be written ({cause}), so no new order is sent. Closing, cancelling and moving stops still work.",
  }),
  sent_without_log: wording<{ cause: string }>({
    ai: "this went through, but the audit log could not be written ({cause})",
    id: ({ cause }) => `Permintaan ini terkirim, tetapi log audit tidak bisa ditulis (${inIndonesian(cause)}).`,
    en: "This went through, but the audit log could not be written ({cause}).",
  }),

  // Whose entries they are
  magic_differs: wording<{ own: number; ea: number }>({
    ai: "magic number mismatch: server MAGIC_NUMBER={own}, EA InpMagic={ea}. Make the two equal before trading.",
    id: "Magic number tidak sama: aplikasi {own}, EA {ea}. Samakan InpMagic di EA dengan magic number aplikasi sebelum trading.",
    en: "The magic numbers differ: the app's is {own}, the EA's {ea}. Make the EA's InpMagic equal to the app's before trading.",
  }),
  order_magic_needs_ea: wording({
    ai: "the order magic number is set in the app, which needs ZUV EA 1.16 or later",
    id: 'Magic number order diatur di aplikasi, dan itu butuh EA ZUV 1.16 atau lebih baru. Pasang EA terbaru, atau pilih "Dari EA" di Pengaturan.',
    en: 'The magic number of orders is set in the app, which needs ZUV EA 1.16 or later. Install the newest EA, or choose "From the EA" in Settings.',
  }),
  others_need_ea: wording({
    ai: "managing other entries needs ZUV EA 1.16 or later",
    id: "Mengelola entry manual dan milik EA lain butuh EA ZUV 1.16 atau lebih baru.",
    en: "Managing manual entries and those of other EAs needs ZUV EA 1.16 or later.",
  }),
  closing_many_needs_ea: wording({
    ai: "closing several positions together needs ZUV EA 1.21 or later, and nothing was closed: close them one by one with preview_close_position, or all, losing ones too, with close_all_now",
    id: "Menutup beberapa posisi sekaligus butuh EA ZUV 1.21 atau lebih baru. Tutup satu per satu, atau pasang EA terbaru.",
    en: "Closing several positions together needs ZUV EA 1.21 or later. Close them one by one, or install the newest EA.",
  }),

  // What became of it
  /** `untried`: the program doesn't go on trying to set it. */
  opened_without_stop: wording<{ tickets: readonly number[]; untried?: true }>({
    ai: ({ tickets, untried }) =>
      `WARNING: the broker opened ${tickets.join(", ")} WITHOUT the stop loss: nothing limits the loss now. Tell the user at once. ${untried ? "Set the stop with preview_modify_position, or close" : "The app sets it as soon as the broker takes it, or closes the position if the price is past it by then. Where the user wants another stop, set that with preview_modify_position: then the app no longer sets the order's"}`,
    id: ({ tickets, untried }) =>
      `Posisi #${tickets.join(", #")} terbuka TANPA stop loss: broker tidak memasangnya, jadi ruginya tidak terbatas. ${untried ? "Pasang SL sekarang, atau tutup posisinya." : "ZUV memasangnya begitu bisa, atau menutup posisi bila harga sudah melewatinya."}`,
    en: ({ tickets, untried }) =>
      `${tickets.length > 1 ? "Positions" : "Position"} #${tickets.join(", #")} opened WITHOUT a stop loss: the broker did not set it, so nothing limits the loss. ${untried ? "Set the SL now, or close." : "ZUV sets it as soon as it can, or closes if the price is past it by then."}`,
  }),
  opened_without_target: wording<{ tickets: readonly number[]; untried?: true }>({
    ai: ({ tickets, untried }) =>
      `WARNING: the broker opened ${tickets.join(", ")} WITHOUT the take profit: nothing takes the gain at its target now. Tell the user. ${untried ? "Set it with preview_modify_position" : "The app sets it as soon as the broker takes it, or closes the position if the price is past it by then"}`,
    id: ({ tickets, untried }) =>
      `Posisi #${tickets.join(", #")} terbuka TANPA take profit: broker tidak memasangnya. ${untried ? "Pasang TP sekarang." : "ZUV terus mencoba, atau menutup posisi bila harga sudah melewatinya."}`,
    en: ({ tickets, untried }) =>
      `${tickets.length > 1 ? "Positions" : "Position"} #${tickets.join(", #")} opened WITHOUT a take profit: the broker did not set it. ${untried ? "Set the TP now." : "ZUV sets it as soon as it can, or closes if the price is past it by then."}`,
  }),
  /** In events that were stored before a stop and a target were left to their user each by itself. */
  levels_left_to_user: wording<{ ticket: number; bare: boolean }>({
    ai: "the stop loss and take profit with which {ticket} was ordered, and which the broker left out, were no longer set by the app: another stop was asked for",
    id: "SL dan TP posisi #{ticket} sekarang Anda yang mengatur: ZUV tidak lagi memasang yang dari ordernya.",
    en: "The SL and TP of position #{ticket} are yours to set from now on: ZUV no longer sets those of its order.",
  }),
  /** Somebody was refused another stop, or has taken it off: the position has none now. */
  stop_left_to_user: wording<{ ticket: number }>({
    ai: "the stop loss with which {ticket} was ordered, and which the broker left out, is no longer set by the app: another one was asked for. WARNING: {ticket} has NO stop loss, and the app sets none. Tell the user at once, and set it with preview_modify_position as soon as the broker takes it, or close",
    id: "SL posisi #{ticket} sekarang Anda yang mengatur: ZUV tidak lagi memasang yang dari ordernya. Posisi ini TANPA stop loss: pasang SL begitu broker menerimanya, atau tutup posisinya.",
    en: "The SL of position #{ticket} is yours to set from now on: ZUV no longer sets that of its order. It has NO stop loss: set one as soon as the broker takes it, or close.",
  }),
  target_left_to_user: wording<{ ticket: number }>({
    ai: "the take profit with which {ticket} was ordered, and which the broker left out, is no longer set by the app: another one was asked for. Set that with preview_modify_position as soon as the broker takes it",
    id: "TP posisi #{ticket} sekarang Anda yang mengatur: ZUV tidak lagi memasang yang dari ordernya. Pasang TP begitu broker menerimanya.",
    en: "The TP of position #{ticket} is yours to set from now on: ZUV no longer sets that of its order. Set one as soon as the broker takes it.",
  }),
  /** The price was there while nobody could close the position. `bare`: it has no stop, and gets none. */
  left_past_level: wording<{ ticket: number; level: number; bare: boolean }>({
    ai: ({ ticket, level, bare }) =>
      `the broker had opened ${ticket} without the stop loss or take profit, and the price reached ${level} some time ago. The app has left the position open${bare ? ": WARNING, it has NO stop loss. Ask the user at once whether to close it, or where its stop belongs" : ". Tell the user"}`,
    id: ({ ticket, level, bare }) =>
      `Broker membuka #${ticket} tanpa SL atau TP, dan harga sudah beberapa waktu lalu sampai di ${number(level)}. ZUV tidak menutup posisinya tanpa Anda.${bare ? " Posisi ini TANPA stop loss: tutup sekarang, atau pasang SL." : ""}`,
    en: ({ ticket, level, bare }) =>
      `The broker opened #${ticket} without the SL or TP, and the price reached ${number(level)} some time ago. ZUV does not close the position without you.${bare ? " It has NO stop loss: close it now, or set an SL." : ""}`,
  }),
  levels_set_late: wording<{ tickets: readonly number[] }>({
    ai: "the broker had opened {tickets} without all of the stop loss and take profit that were ordered; the app has set them now",
    id: ({ tickets }) =>
      `Broker membuka #${tickets.join(", #")} tanpa SL atau TP. ZUV sudah memasangnya sesuai rencana.`,
    en: ({ tickets }) =>
      `The broker opened #${tickets.join(", #")} without the SL or TP. ZUV has set what was missing, as planned.`,
  }),
  /** Their take profit was refused once more. */
  stop_set_late: wording<{ tickets: readonly number[] }>({
    ai: "the broker had opened {tickets} without the stop loss that was ordered; the app has set it now",
    id: ({ tickets }) => `Broker membuka #${tickets.join(", #")} tanpa SL. ZUV sudah memasang SL-nya sesuai rencana.`,
    en: ({ tickets }) => `The broker opened #${tickets.join(", #")} without the SL. ZUV has set that, as planned.`,
  }),
  closed_past_level: wording<{ ticket: number; level: number }>({
    ai: "the broker had opened {ticket} without the stop loss or take profit, and the price was past {level} already, so the app has closed the position. Tell the user",
    id: "Broker membuka #{ticket} tanpa SL atau TP, dan harga sudah melewati {level}. ZUV sudah menutup posisinya.",
    en: "The broker opened #{ticket} without the SL or TP, and the price was past {level} already. ZUV has closed the position.",
  }),
  /** `sl`: where the stops stand, 0 for none; `to`: where they belong. */
  auto_stop_stuck: wording<{ tickets: readonly number[]; sl: number; to: number }>({
    ai: ({ tickets, sl, to }) =>
      `WARNING: the EA can't move the stop loss of ${tickets.join(", ")} to ${to}, where the automatic stop rule wants it: ${sl > 0 ? `it still stands at ${sl}` : "there still is none"}. Mostly the broker wants more distance from the price. Tell the user at once; preview_modify_position sets a stop that the broker takes`,
    id: ({ tickets, sl, to }) =>
      `EA tidak bisa memindahkan SL ${firstOf(tickets)} ke ${number(to)}, tempatnya menurut stop otomatis: ${sl > 0 ? `SL tetap di ${number(sl)}` : "SL belum terpasang"}. Biasanya broker meminta jarak lebih jauh dari harga. EA terus mencoba; Anda juga bisa memasang SL sendiri sedekat yang diterima broker.`,
    en: ({ tickets, sl, to }) =>
      `The EA can't move the SL of ${firstOf(tickets)} to ${number(to)}, where the automatic stop wants it: ${sl > 0 ? `it stays at ${number(sl)}` : "there still is none"}. Mostly the broker wants more distance from the price. The EA keeps trying; you can also set the SL yourself, as near as the broker takes it.`,
  }),
  auto_stop_lost: wording<{ tickets: readonly number[] }>({
    ai: "WARNING: the EA no longer has the automatic stop rule (break-even or trailing stop) of {tickets}: it neither sets nor moves their stop loss any more, and a position without one stays without. Tell the user at once; preview_auto_stop sets the rule again",
    id: ({ tickets }) =>
      `EA melupakan stop otomatis (break-even atau trailing stop) ${firstOf(tickets)}: SL tidak dipasang atau digeser lagi, dan posisi tanpa SL tetap tanpa SL. Pasang lagi bila masih perlu.`,
    en: ({ tickets }) =>
      `The EA has forgotten the automatic stop (break-even or trailing stop) of ${firstOf(tickets)}: it no longer sets or moves the SL, and a position without an SL stays without one. Set it again if you still need it.`,
  }),
  /** The expert that was given it may still run, in a terminal that this program doesn't reach. */
  auto_stop_with_another: wording<{ tickets: readonly number[] }>({
    ai: "WARNING: the EA in this MT5 doesn't have the automatic stop rule (break-even or trailing stop) of {tickets}. The MT5 that was connected before has it, and goes on moving the stop loss while it runs, even if a rule set here is looser. If it no longer runs, nothing sets or moves the stop loss, and preview_auto_stop sets the rule here. Tell the user at once",
    id: ({ tickets }) =>
      `Stop otomatis (break-even atau trailing stop) ${firstOf(tickets)} ada di MT5 yang terhubung sebelumnya, tidak di MT5 ini. Selama MT5 itu berjalan, SL-nya tetap digeser, juga bila aturan di sini lebih longgar. Bila MT5 itu tidak berjalan lagi, pasang lagi di sini.`,
    en: ({ tickets }) =>
      `The automatic stop (break-even or trailing stop) of ${firstOf(tickets)} is in the MT5 that was connected before, not in this one. While that MT5 runs, it goes on moving the SL, even if a rule set here is looser. If it no longer runs, set the rule again here.`,
  }),
  auto_stop_unmatched: wording<{ tickets: readonly number[] }>({
    ai: "WARNING: the broker has given open positions another ticket, and the app can't tell for certain which of them were {tickets}. Their automatic stop rule (break-even or trailing stop) is not set again: nothing sets or moves their stop loss, and a position without one stays without. Tell the user at once; preview_auto_stop sets a rule for the position that they name",
    id: ({ tickets }) =>
      `Broker mengganti nomor posisi yang terbuka, dan ZUV tidak bisa memastikan yang mana ${firstOf(tickets)}. Stop otomatisnya (break-even atau trailing stop) tidak dipasang lagi: SL tidak dipasang atau digeser lagi, dan posisi tanpa SL tetap tanpa SL. Pasang lagi di posisi yang benar bila masih perlu.`,
    en: ({ tickets }) =>
      `The broker has renumbered open positions, and ZUV can't be certain which one was ${firstOf(tickets)}. The automatic stop (break-even or trailing stop) is not set again: the SL is no longer set or moved, and a position without an SL stays without one. Set it again on the right position if you still need it.`,
  }),
  /** `now`: the ticket that MT5 shows. */
  positions_renumbered: wording<{ positions: readonly { ticket: number; now: number }[] }>({
    ai: ({ positions }) =>
      `the broker has given open positions another ticket: ${positions.map(({ ticket, now }) => `${ticket} is ${now} in MT5 now`).join(", ")}. Here they keep the first one, and the app gives the EA again whatever it was to watch of them`,
    id: ({ positions }) =>
      `Broker mengganti nomor posisi yang terbuka: ${positions.map(({ ticket, now }) => `#${ticket} sekarang #${now} di MT5`).join(", ")}. Di sini nomornya tetap, dan stop otomatisnya dipasang lagi.`,
    en: ({ positions }) =>
      `The broker has renumbered open positions: ${positions.map(({ ticket, now }) => `#${ticket} is #${now} in MT5 now`).join(", ")}. Here they keep their number, and any automatic stop is set again.`,
  }),
  limits_on_new_account: wording<{ most: number }>({
    ai: "this account is new to the app, and the default risk limits hold on it too: up to {most} lots for each order. Tell the user: limits for this account alone are set in Settings > MT5 accounts",
    id: ({ most }) =>
      `Akun ini baru, dan batas risiko bawaan Anda juga berlaku di sini: sampai ${number(most)} lot per order. Nilai satu lot bisa lain dari akun sebelumnya; batas untuk akun ini saja diatur di Pengaturan > Akun MT5.`,
    en: ({ most }) =>
      `This account is new, and your default risk limits hold here too: up to ${number(most)} lot for each order. One lot may be worth more than on your other accounts; set limits for this account alone in Settings > MT5 accounts.`,
  }),
  /** How many automatic stops, targets of grids and conditional orders count on the EA. */
  trading_blocked: wording<{ why: readonly Reason[]; stops: number; targets: number; orders: number }>({
    ai: "WARNING: MT5 does not let the EA trade on this account: {why}. Until it does, {stops} automatic stop rules do not move their stop loss, {targets} grids are not closed at their target, and {orders} conditional orders are not sent. Tell the user at once",
    id: ({ why, stops, targets, orders }, say) =>
      `MT5 memblokir trading di akun ini: ${why.map(say).join(" ")} Yang tidak berjalan sampai itu beres: ${listed([stops, targets, orders], ["stop otomatis", "target grid", "order bersyarat"])}.`,
    en: ({ why, stops, targets, orders }, say) =>
      `MT5 blocks trading on this account: ${why.map(say).join(" ")} What doesn't work until that is solved: ${listed([stops, targets, orders], ["automatic stops", "grid targets", "conditional orders"])}.`,
  }),
  /** Whatever was asked for: the expert validates an order also while it may send none. */
  trading_blocked_now: wording<{ why: readonly Reason[] }>({
    ai: "MT5 does not let the EA trade on this account now, so nothing can be sent, changed or closed from here: {why}. Tell the user",
    id: "MT5 memblokir trading di akun ini, jadi dari sini tidak ada yang bisa dikirim, diubah, atau ditutup: {why}",
    en: "MT5 blocks trading on this account, so nothing can be sent, changed or closed from here: {why}",
  }),
  auto_stop_waits: wording<{ tickets: readonly number[]; why: readonly Reason[] }>({
    ai: "WARNING: the EA has lost the automatic stop rule (break-even or trailing stop) of {tickets}, and refuses to take it back: {why}. Until then nothing sets or moves the stop loss. The app sets the rule again as soon as the EA takes it. Tell the user at once",
    id: ({ tickets, why }, say) =>
      `EA kehilangan stop otomatis (break-even atau trailing stop) ${firstOf(tickets)}, dan belum terpasang lagi: ${why.map(say).join(" ")} Sementara itu SL tidak dipasang atau digeser. ZUV memasangnya lagi begitu MT5 menerimanya.`,
    en: ({ tickets, why }, say) =>
      `The EA has lost the automatic stop (break-even or trailing stop) of ${firstOf(tickets)}, and it is not set again yet: ${why.map(say).join(" ")} Until then the SL is neither set nor moved. ZUV sets the automatic stop again as soon as MT5 accepts it.`,
  }),
  auto_stop_back: wording<{ ticket: number }>({
    ai: "the EA has the automatic stop rule of position {ticket} again: it moves the stop loss on as the price gains. Tell the user",
    id: "EA yang terhubung punya lagi stop otomatis #{ticket}: SL posisi itu digeser lagi ke arah untung. Untuk menghapusnya, klik “otomatis” di samping SL-nya.",
    en: "The connected EA has the automatic stop of #{ticket} again: it moves that SL in your favour again. To remove it, click “automatic” beside the SL.",
  }),
  /** `isSet`: it has another one now; `sl`: where the stop stands, 0 for none. */
  auto_stop_outdated: wording<{ ticket: number; isSet: boolean; sl: number }>({
    ai: ({ ticket, isSet, sl }) =>
      `the EA that is connected now still had an old automatic stop rule of position ${ticket}, which no longer held: the app has ${isSet ? "set the present rule in its place" : "removed it"}. The EA may have moved the stop loss by it before: ${sl > 0 ? `that stands at ${sl} now` : "there is none now"}. Tell the user`,
    id: ({ ticket, isSet, sl }) =>
      `EA di MT5 ini masih menyimpan stop otomatis lama #${ticket} yang sudah tidak berlaku. ZUV sudah ${isSet ? "menggantinya dengan yang terbaru" : "menghapusnya"}. Periksa SL-nya, EA mungkin sempat menggesernya: ${sl > 0 ? `sekarang di ${number(sl)}` : "sekarang belum terpasang"}.`,
    en: ({ ticket, isSet, sl }) =>
      `The EA in this MT5 still had an old automatic stop of #${ticket} that no longer holds. ZUV has ${isSet ? "put the latest one in its place" : "removed it"}. Check the SL, which the EA may have moved before: ${sl > 0 ? `it is at ${number(sl)} now` : "there is none now"}.`,
  }),
  auto_stop_made_up: wording<{ tickets: readonly number[]; to: number }>({
    ai: ({ tickets, to }) =>
      `the price had already been where the automatic stop of ${tickets.join(", ")} sets in before that rule was set, and has turned since: the app has moved the stop loss to ${to}, where the rule would have put it`,
    id: ({ tickets, to }) =>
      `Harga sempat mencapai titik stop otomatis ${firstOf(tickets)} sebelum stop otomatis itu terpasang, lalu berbalik. ZUV sudah memindahkan SL ke ${number(to)}, tempatnya menurut stop otomatis.`,
    en: ({ tickets, to }) =>
      `The price had reached the point of the automatic stop of ${firstOf(tickets)} before that was set, and has turned. ZUV has moved the SL to ${number(to)}, where the automatic stop wants it.`,
  }),
  /** `sl`: where the stops stand, 0 for none; `to`: where they belong. */
  auto_stop_missed: wording<{ tickets: readonly number[]; sl: number; to: number; why: readonly Reason[] }>({
    ai: ({ tickets, sl, to, why }, say) =>
      `WARNING: the price had already been where the automatic stop of ${tickets.join(", ")} sets in before that rule was set, and has turned since. The stop loss belongs at ${to}, but ${sl > 0 ? `still stands at ${sl}` : "there still is none"}: ${why.map(say).join("; ")}. The app moves it there as soon as the price allows, unless somebody moves the stop or removes the rule before. Tell the user at once`,
    id: ({ tickets, sl, to, why }, say) =>
      `Harga sempat mencapai titik stop otomatis ${firstOf(tickets)} sebelum stop otomatis itu terpasang, lalu berbalik. SL seharusnya di ${number(to)}, tetapi ${sl > 0 ? `tetap di ${number(sl)}` : "belum terpasang"}. ${why.map(say).join(" ")} ZUV memindahkannya begitu harga memungkinkan. Kalau tidak mau menunggu, tutup posisinya.`,
    en: ({ tickets, sl, to, why }, say) =>
      `The price had reached the point of the automatic stop of ${firstOf(tickets)} before that was set, and has turned. The SL belongs at ${number(to)}, but ${sl > 0 ? `stays at ${number(sl)}` : "there still is none"}. ${why.map(say).join(" ")} ZUV moves it as soon as the price allows. If you don't want to wait, close the position.`,
  }),
  break_even_late: wording<{ tickets: readonly number[] }>({
    ai: "the break-even rule that was ordered for {tickets} could not be set when the entry was sent; the app has set it now",
    id: ({ tickets }) =>
      `Break-even #${tickets.join(", #")} belum terpasang saat entry-nya dikirim. ZUV sudah memasangnya sekarang.`,
    en: ({ tickets }) =>
      `The break-even of #${tickets.join(", #")} was not set when the entry was sent. ZUV has set it now.`,
  }),
  break_even_missing: wording<{ tickets: readonly number[] }>({
    ai: "WARNING: the break-even rule that was ordered for {tickets} could not be set yet: the stop loss doesn't move to the entry price by itself. The app keeps trying. Tell the user; preview_auto_stop or preview_modify_position may protect them sooner",
    id: ({ tickets }) =>
      `Break-even #${tickets.join(", #")} TIDAK terpasang: SL tidak pindah sendiri ke harga entry. ZUV terus mencoba; Anda juga bisa menggeser SL sendiri.`,
    en: ({ tickets }) =>
      `The break-even of #${tickets.join(", #")} is NOT set: the SL does not move to the entry price by itself. ZUV keeps trying; you can also move the SL yourself.`,
  }),
  /** The rule was an AI's, and so was the entry. */
  break_even_paused: wording<{ tickets: readonly number[] }>({
    ai: "the break-even rule that was ordered for {tickets} had not been set when trading by AI was paused, and the app leaves it unset, also once that is resumed: the stop loss doesn't move to the entry price by itself. Tell the user; once trading is resumed, preview_auto_stop sets it if they still want it",
    id: ({ tickets }) =>
      `Break-even #${tickets.join(", #")} dari AI belum terpasang saat order AI dijeda. ZUV tidak memasangnya lagi, juga setelah order AI dilanjutkan: SL tidak pindah sendiri ke harga entry. Bila masih perlu, geser SL sendiri, atau minta AI memasangnya setelah dilanjutkan.`,
    en: ({ tickets }) =>
      `The AI's break-even of #${tickets.join(", #")} was not set yet when AI orders were paused. ZUV no longer sets it, not even once they are resumed: the SL does not move to the entry price by itself. If you still need it, move the SL yourself, or have an AI set it once they are resumed.`,
  }),
  filled_above_risk: wording<{ loss: number; most: number }>({
    ai: "WARNING: filled at a worse price than quoted: the loss at the stop is now {loss} USD, above the user's limit of {most} USD per order. Tell the user; moving the stop closer or closing a part brings it back",
    id: "Terisi di harga yang lebih buruk: rugi di stop sekarang {loss} USD, di atas batas risiko per order ({most} USD). Dekatkan SL, atau tutup sebagian di MT5.",
    en: "Filled at a worse price: the loss at the stop is now {loss} USD, above your limit on risk per order ({most} USD). Move the SL closer, or close a part in MT5.",
  }),
  filled_beyond_plan: wording<{ loss: number; planned: number }>({
    ai: "WARNING: filled at a worse price than was planned: the loss at the stop is now {loss} USD, where the plan allowed {planned} USD. Tell the user; moving the stop closer or closing a part brings it back",
    id: "Terisi di harga yang lebih buruk daripada rencananya: rugi di stop sekarang {loss} USD, bukan {planned} USD. Dekatkan SL, atau tutup sebagian di MT5.",
    en: "Filled at a worse price than planned: the loss at the stop is now {loss} USD, not {planned} USD. Move the SL closer, or close a part in MT5.",
  }),
  order_dropped: wording<{ ticket: number; type: string; volume: number; price: number }>({
    ai: "WARNING: the waiting order {ticket} ({type} {volume} lots at {price}) is gone and opened NOTHING, though the price has reached it. Unless somebody cancelled it in MT5, the broker refused it, mostly for too little free margin. Tell the user at once: what it was to open or to hedge isn't there",
    id: "Order {type} {volume} lot di {price} (#{ticket}) hilang dan TIDAK membuka posisi, padahal harganya tercapai. Bila bukan dibatalkan di MT5, broker menolaknya, biasanya karena margin bebas kurang.",
    en: "The order {type} {volume} lots at {price} (#{ticket}) is gone and opened NOTHING, though its price was reached. Unless it was cancelled in MT5, the broker refused it, mostly because too little margin was free.",
  }),
  order_rest_gone: wording<{ ticket: number; type: string; filled: number; volume: number; price: number }>({
    ai: "WARNING: only {filled} of {volume} lots of the waiting order {ticket} ({type} at {price}) were filled, and its rest is gone: it opens nothing any more. Unless somebody cancelled it in MT5 or it has expired, the broker dropped it. Tell the user: they hold less than they ordered",
    id: "Order {type} di {price} (#{ticket}) baru terisi {filled} dari {volume} lot, dan sisanya hilang: sisa itu TIDAK akan membuka posisi. Bila bukan dibatalkan di MT5 atau habis masa berlakunya, broker yang membatalkannya.",
    en: "Only {filled} of {volume} lots of the order {type} at {price} (#{ticket}) were filled, and the rest is gone: it will open NOTHING. Unless it was cancelled in MT5 or had expired, the broker dropped it.",
  }),
  order_cancelled: wording<{ ticket: number; type: string; volume: number; price: number }>({
    ai: "the waiting order {ticket} ({type} {volume} lots at {price}) is gone and has opened nothing: it was cancelled in the app, in MT5 or by the broker. Stop waiting for it, and don't place it again unless the user asks for that",
    id: "Order {type} {volume} lot di {price} (#{ticket}) dibatalkan sebelum terisi.",
    en: "The order {type} {volume} lots at {price} (#{ticket}) was cancelled before it was filled.",
  }),
  order_expired: wording<{ ticket: number; type: string; volume: number; price: number }>({
    ai: "the waiting order {ticket} ({type} {volume} lots at {price}) has expired without being filled, unless it was cancelled in MT5 before",
    id: "Order {type} {volume} lot di {price} (#{ticket}) berakhir tanpa terisi: masa berlakunya habis, kecuali sudah dibatalkan di MT5.",
    en: "The order {type} {volume} lots at {price} (#{ticket}) has ended without being filled: its time was up, unless it was cancelled in MT5 before.",
  }),
  filled_in_part: wording<{ filled: number; volume: number }>({
    ai: "only {filled} of {volume} lots were filled",
    id: "Baru terisi {filled} dari {volume} lot.",
    en: "Only {filled} of {volume} lots were filled.",
  }),
  closed_in_part: wording<{ ticket: number; filled: number; volume: number }>({
    ai: "WARNING: only {filled} of {volume} lots of position {ticket} were closed: the rest is still open. Tell the user",
    id: "Posisi #{ticket} baru ditutup {filled} dari {volume} lot. Sisanya masih terbuka.",
    en: "Only {filled} of {volume} lots of position #{ticket} were closed. The rest is still open.",
  }),
  rest_closed: wording<{ ticket: number; filled: number; volume: number }>({
    ai: "this closed only {filled} of {volume} lots of position {ticket}: another close has taken the rest meanwhile",
    id: "Dari posisi #{ticket}, yang ini menutup {filled} dari {volume} lot. Sisanya sudah ditutup lewat penutupan lain.",
    en: "Of position #{ticket}, this closed {filled} of {volume} lots. Another close has taken the rest.",
  }),
  filled_again: wording<{ ticket: number; volume: number }>({
    ai: "position {ticket} was closed, but its order has filled further meanwhile: {volume} lots are open again. Tell the user",
    id: "Posisi #{ticket} sudah ditutup, tetapi ordernya terisi lagi: {volume} lot terbuka.",
    en: "Position #{ticket} was closed, but its order has filled further: {volume} lots are open.",
  }),
  levels_unchecked: wording({
    ai: "MT5 was too slow to tell whether the broker has set the stop loss and take profit: look at the position with get_positions now, and tell the user if one is missing",
    id: "MT5 lambat, jadi belum diketahui apakah SL dan TP sudah terpasang di broker. Lihat posisinya sekarang.",
    en: "MT5 is slow, so it isn't known yet whether the broker has set the SL and TP. Look at the position now.",
  }),
  volume_unread: wording({
    ai: "MT5 was too slow to tell how many lots were filled: look at get_positions before you rely on the volume",
    id: "MT5 lambat, jadi belum diketahui berapa lot yang terisi. Lihat posisinya.",
    en: "MT5 is slow, so it isn't known yet how many lots were filled. Look at the position.",
  }),
  quick_order_refused: wording<{ side: string; volume: number; why: readonly Reason[] }>({
    ai: "{side} {volume} lots was not sent: {why}",
    id: "{side} {volume} lot tidak terkirim. {why}",
    en: "{side} {volume} lots was not sent. {why}",
  }),
  close_refused: wording<{ ticket: number; why: readonly Reason[] }>({
    ai: "position {ticket} was not closed: {why}",
    id: "Posisi #{ticket} tidak ditutup. {why}",
    en: "Position #{ticket} was not closed. {why}",
  }),
  rest_not_closed: wording<{ ticket: number; why: readonly Reason[] }>({
    ai: "the rest of position {ticket} was not closed: {why}",
    id: "Sisa posisi #{ticket} tidak ditutup. {why}",
    en: "The rest of position #{ticket} was not closed. {why}",
  }),
  /** None of several that were to close together has closed. */
  closes_refused: wording<{ tickets: readonly number[]; why: readonly Reason[] }>({
    ai: ({ tickets, why }, say) => `positions ${firstOf(tickets)} were not closed: ${why.map(say).join("; ")}`,
    id: ({ tickets, why }, say) => `Posisi ${firstOf(tickets)} tidak ditutup. ${why.map(say).join(" ")}`,
    en: ({ tickets, why }, say) =>
      `${tickets.length > 1 ? "Positions" : "Position"} ${firstOf(tickets)} ${tickets.length > 1 ? "were" : "was"} not closed. ${why.map(say).join(" ")}`,
  }),
  /** Of several that were closed together; the first ones stand for many. */
  still_open: wording<{ tickets: readonly number[] }>({
    ai: ({ tickets }) =>
      `WARNING: not closed yet: ${firstOf(tickets)}. The broker has not answered or refused. Tell the user, and look at get_positions`,
    id: ({ tickets }) => `Belum tertutup: ${firstOf(tickets)}. Broker belum menjawab atau menolak. Lihat tab Posisi.`,
    en: ({ tickets }) =>
      `Not closed yet: ${firstOf(tickets)}. The broker has not answered or refused. See the Positions tab.`,
  }),
  /**
   * `account` is where to look, for a user who has several. `isRule`: it is a stop that the expert moves, which no list of
   * positions or orders shows. `deed`: what was to be done to what lies at the broker already; absent for a new order.
   */
  order_unsure: wording<{ why: readonly Reason[]; account?: string; isRule?: boolean; deed?: Deed }>({
    ai: ({ why, account, isRule, deed }, say) => {
      const told = isRule
        ? `The automatic stop MAY have been changed: check list_auto_stops${ofAccount(account)}. If it wasn't, set the same rule again only if nobody else has set another since.`
        : LOST_DEEDS[deed ?? "send"].ai(ofAccount(account));
      return `No answer from MT5 (${why.map(say).join("; ")}). ${told}`;
    },
    id: ({ account, isRule, deed }) =>
      isRule
        ? "MT5 tidak menjawab. Aturan stop otomatis MUNGKIN sudah berubah. Mencobanya sekali lagi aman."
        : `MT5 tidak menjawab. ${LOST_DEEDS[deed ?? "send"].id} di Ringkasan${account ? ` akun ${account}` : ""} sebelum mencoba lagi.`,
    en: ({ account, isRule, deed }) =>
      isRule
        ? "MT5 did not answer. The automatic stop MAY have been changed. It is safe to try once more."
        : `MT5 did not answer. ${LOST_DEEDS[deed ?? "send"].en} in Overview${account ? ` of account ${account}` : ""} before trying again.`,
  }),
  /**
   * `isAnswered`: what became of that order is known, but its AI may not have read it. `isTold`: its user knows it, or reads
   * of it anyway.
   */
  order_unread: wording<{ account: string; tools: string; orders: string; isAnswered?: boolean; isTold?: boolean }>({
    ai: ({ account, tools, orders, isAnswered }) => {
      const end = isAnswered
        ? "is through by now, but you may have missed its answer"
        : "hung or got no answer and MAY have been executed";
      return `an order on account "${account}" (${orders}) ${end}, and you have not looked everywhere since (a look before Zuvara or you started anew doesn't count). Nothing was sent now: call ${tools} for that account, without a filter. ${THEN_ASK}`;
    },
    id: "Order sebelumnya sudah atau MUNGKIN terkirim, dan AI belum selesai memeriksa hasilnya. Tidak ada yang dikirim sekarang.",
    en: "An order before this one was sent, or MAY have been, and the AI hasn't finished checking what came of it. Nothing was sent now.",
  }),
  /** `news` tells the AI what they are now. */
  wishes_changed: wording<{ news: string }>({
    ai: "{news} Nothing was done now: call again only with what still fits",
    id: "Preferensi, strategi, atau catatan Anda berubah sejak AI ini membacanya, dan AI ini perlu membacanya lagi dulu. Tidak ada yang dikirim sekarang.",
    en: "Your preferences, strategies or notes have changed since this AI read them, and it has to read them again first. Nothing was sent now.",
  }),
  /** Stands after one that asks for a look. */
  look_needs_broker: wording({
    ai: "MT5 is not connected to the broker's server now, so its lists can't show that order, and no look counts yet: tell the user, and look once MT5 is connected again",
    id: "MT5 tidak terhubung ke server broker, jadi order itu baru bisa diperiksa setelah MT5 terhubung lagi.",
    en: "MT5 is not connected to the broker's server, so that order can only be looked for once it is connected again.",
  }),
  /** `why` is what was said of the part that is missing. */
  part_unread: wording<{ account: string; tools: string; why: readonly Reason[] }>({
    ai: 'your last entry on account "{account}" was sent in part, and you have not looked everywhere since. Nothing was sent now: call {tools} for that account, without a filter. Of that entry: {why}',
    id: "Entry sebelumnya baru terkirim sebagian, dan AI belum selesai memeriksanya. Tidak ada yang dikirim sekarang.",
    en: "The entry before this one was sent only in part, and the AI hasn't finished checking it. Nothing was sent now.",
  }),
  order_on_its_way: wording<{ account: string; tools: string; orders: string }>({
    ai: `an order of an AI on account "{account}" ({orders}) is still being sent, even if its caller has given up on it. Nothing was sent now: wait some seconds, and call {tools} for that account, without a filter, until they no longer tell of it. ${THEN_ASK}`,
    id: "Satu order dari AI masih sedang dikirim di akun ini. Tidak ada yang dikirim sekarang; tunggu sampai selesai.",
    en: "An order of an AI is still being sent on this account. Nothing was sent now; wait until it is through.",
  }),
  app_ended: wording({
    ai: "the app ended while the order was being sent",
    id: "Aplikasi ditutup saat order sedang dikirim.",
    en: "The app ended while the order was being sent.",
  }),
  steps_failed: wording<{ failed: number; total: number }>({
    ai: "{failed} of {total} did not go through. Check get_positions and get_pending_orders before doing anything else.",
    id: "{failed} dari {total} tidak berhasil. Periksa tab Posisi dan tab Pending sebelum melakukan hal lain.",
    en: "{failed} of {total} did not go through. Check the Positions and Pending tabs before doing anything else.",
  }),
  /** Of a stop loss or take profit that several positions and orders were to get. */
  levels_kept: wording<{ failed: number; total: number; why: readonly Reason[] }>({
    ai: "{failed} of {total} did not get the new levels and keep those that they had: {why}",
    id: "{failed} dari {total} tetap memakai SL dan TP lamanya. {why}",
    en: "{failed} of {total} keep the SL and TP that they had. {why}",
  }),
  levels_gone: wording<{ gone: number; total: number }>({
    ai: "{gone} of {total} were not there any more: closed, cancelled or filled before. Look at get_positions and get_pending_orders",
    id: "{gone} dari {total} sudah tidak ada: sudah ditutup atau dibatalkan sebelumnya.",
    en: "{gone} of {total} were no longer there: already closed or cancelled.",
  }),
  /** Steps without an answer don't count as failed, or an AI would send them again. */
  steps_unsure: wording<{ unsure: number; total: number; failed: number; account?: string }>({
    ai: ({ unsure, total, failed, account }) =>
      `${unsure} of ${total} MAY have gone through${failed ? `, and ${failed} did not` : ""}. Check get_positions, get_pending_orders and get_trade_history${ofAccount(account)} before doing anything else.`,
    id: ({ unsure, total, failed, account }) =>
      `${unsure} dari ${total} MUNGKIN sudah terkirim${failed ? `, dan ${failed} tidak berhasil` : ""}. Periksa tab Posisi dan tab Pending${account ? ` akun ${account}` : ""} sebelum melakukan hal lain.`,
    en: ({ unsure, total, failed, account }) =>
      `${unsure} of ${total} MAY have gone through${failed ? `, and ${failed} did not` : ""}. Check the Positions and Pending tabs${account ? ` of account ${account}` : ""} before doing anything else.`,
  }),
};
