/*
 * Builds the table of reasons why an order, task, schedule or alert was not set, or what became of
 * one later. Each entry gives the same message three times: `ai` for the model, which often names
 * the tool to call next, and `id` and `en` in Indonesian and English for the person. A text is a
 * plain string with {placeholders} where the values can go in as they are, and a function where it
 * has to choose between sentences, format a value or turn nested reasons into text with `say`. The
 * functions only compute a string from their arguments and keep no state. Five keys, such as
 * schedule_over and conditional_not_sent, also stand in arranged.ts with texts of their own, so a
 * change to one has to be weighed for the other.
 */
import type { Condition, ConditionedOrder } from "../condition-text.ts";
import { senderText } from "./permissions.ts";
import { accountName, moment, number, type Reason, wording } from "./wording.ts";

/**
 * Only the ending of the condition's type counts, and the match is case-sensitive. Whatever
 * doesn't end in "above" is told as "below", so a new type that has no direction, or names it
 * differently, would be reported as "below" without any error.
 */
const wayOf = (type: Condition["type"]) => (type.endsWith("above") ? "above" : "below");

/** What can't be set to happen by itself. */
export const AUTOMATION_REASONS = {
  /** The window only makes whole schedules: `rule` tells an AI in English what is wrong with its own. */
  schedule_unfit: wording<{ rule: string }>({
    ai: "{rule}",
    id: "Jadwalnya belum lengkap atau tidak bisa dipakai.",
    en: "The schedule is incomplete, or can't be used.",
  }),
  schedule_over: wording({
    ai: "that schedule has no run left: its date and time have passed",
    id: "Tanggal dan jam jadwal ini sudah lewat. Pilih waktu lain.",
    en: "The date and time of this schedule have passed. Choose another time.",
  }),
  schedule_used_up: wording<{ runs: number }>({
    ai: "the task has run {runs} time(s) already, which is as often as that schedule lets it; give a larger count",
    id: "Tugas ini sudah berjalan {runs} kali. Isi jumlah yang lebih besar.",
    en: "This task has run this often already: {runs}. Enter a larger number.",
  }),
  schedule_needs_mt5: wording({
    ai: "a candle schedule needs MT5 connected, to read the broker's clock",
    id: "Jadwal menurut candle butuh MT5 yang terhubung, untuk membaca jam broker.",
    en: "A schedule by candles needs MT5 connected, to read the broker's clock.",
  }),

  /** `ids` of `all` that are like it weren't named. `being_set`: the expert hasn't taken one of them yet. */
  conditional_twin: wording<{
    /**
     * The similar orders that this message points at. They are listed in all three texts, so an
     * empty list would leave empty brackets there.
     */
    ids: readonly number[];
    /**
     * Goes whole into the `beside` list of the AI text, so that a repeated call also keeps the ids
     * named before. With `all` [4, 7] and `ids` [7], the text speaks of id 7 but asks for beside:
     * [4, 7].
     */
    all: readonly number[];
    /**
     * Together with `symbol` it is always shown to the person, but reaches the AI only where
     * `same` is false.
     */
    side: "BUY" | "SELL";
    symbol: string;
    /**
     * The direction of the waiting order's condition, read only by the AI text, and there only
     * where `same` is false.
     */
    goes: "above" | "below";
    /**
     * True replaces the description by "the same conditional order". False spells out side, symbol
     * and direction, since the AI then has to see in what way the two are alike.
     */
    same: boolean;
    /**
     * Changes only the advice to the AI: look again shortly, instead of cancelling first.
     */
    being_set: boolean;
  }>({
    // A function, because two independent flags shape the sentence: `same` picks how the other
    // order is described, `being_set` picks what to do about it.
    ai: ({ ids, all, side, symbol, goes, same, being_set }) => {
      // For a BUY of EURUSD that goes "above" this gives "a BUY of EURUSD once price goes above a
      // level". No figure is given, because the level isn't among the values passed in.
      const which = same ? "the same conditional order" : `a ${side} of ${symbol} once price goes ${goes} a level`;
      // Ends both variants, so the AI learns in either case how to place the order on purpose. The
      // ids are written as a list that can be copied into the call.
      const both = `If the user wants it beside the other, set it again with beside: [${all.join(", ")}]`;
      // An order still being set may fail, so the AI is told to wait and look before it decides.
      // One that waits already is certain to be there, and the order of steps matters: cancel it
      // first, then set the new one, or both could be sent.
      return being_set
        ? `${which} is still being set (id ${ids.join(", ")}), and may fail. Look in list_automations in some seconds, and set this one only if it isn't there. ${both}`
        : `${which} waits already (id ${ids.join(", ")}), and both would be sent. Nothing new was set, and what waits stays as it was. To change that one, cancel it first (cancel_automation), then set this one. ${both}`;
    },
    // The first # stands in the template and the others come from the separator, so ids 4 and 7
    // read "#4, #7". A change to one of the two needs the same change in the other.
    id: ({ ids, side, symbol }) =>
      `Tidak dipasang: order bersyarat ${side} ${symbol} yang serupa sudah ada (#${ids.join(", #")}), dan keduanya akan terkirim.`,
    // Leaves out the `beside` list and the tool names, which are of use only to the AI that makes
    // the call.
    en: ({ ids, side, symbol }) =>
      `Not set: a similar conditional order, ${side} ${symbol}, is there already (#${ids.join(", #")}), and both would be sent.`,
  }),
  /**
   * The candle of this condition has yet to close. Only a "market" order is filled where the price is by then. `blocked`:
   * it would be refused now.
   */
  conditional_level_passed: wording<{ condition: Condition; type: ConditionedOrder["type"]; blocked?: boolean }>({
    // The condition's type is renamed to `when`, because the order has a `type` as well. With
    // level 2400, timeframe H1 and a market order it says that the price is above (or below) 2400
    // already, that the next H1 close meets the condition, and that the fill is at the price of
    // that moment. For other order types the sentence ends after "meets the condition". `blocked`
    // isn't read here, and the level goes in unformatted.
    ai: ({ condition: { type: when, level, timeframe }, type }) =>
      `the price is ${wayOf(when)} ${level} already: if it stays there, the next ${timeframe} close meets the condition${type === "market" ? ", and the order fills at the price of that moment, not at the level: tell the user that, and what its stop then loses" : ""}`,
    // The direction from `wayOf` is an English word, so it is compared and translated to "atas" or
    // "bawah" rather than inserted. The blocked part sits inside the "if it stays there" clause,
    // as both have to hold at the candle's close for the order to be sent.
    id: ({ condition: { type: when, level, timeframe }, type, blocked }) =>
      `Harga sudah di ${wayOf(when) === "above" ? "atas" : "bawah"} ${number(level)}. Kalau tetap di sana${blocked ? " dan blokirnya sudah berakhir" : ""}, order dikirim saat candle ${timeframe} menutup${type === "market" ? ", di harga saat itu" : ""}.`,
    // The two optional parts are independent, which makes four possible sentences. Each part
    // brings its own leading space or comma, so leaving it out leaves no gap. A blocked market
    // order on H1 gets both: "and the block is over by then" and ", at the price then".
    en: ({ condition: { type: when, level, timeframe }, type, blocked }) =>
      `The price is ${wayOf(when)} ${number(level)} already. If it stays there${blocked ? " and the block is over by then" : ""}, the order is sent when the ${timeframe} candle closes${type === "market" ? ", at the price then" : ""}.`,
  }),
  task_twin: wording<{ number: number; next_run: string }>({
    ai: "the same task waits already (id {number}, next run {next_run}): nothing new was set",
    id: "Tugas yang sama sudah dijadwalkan, jadi tidak dipasang dua kali.",
    en: "The same task is scheduled already, so it was not set twice.",
  }),
  /** Told before a yes to another one. */
  task_runs_too: wording<{ number: number; next_run: string; prompt: string }>({
    ai: "task {number} waits already and runs as well at {next_run}: “{prompt}”",
    // A function so that `next_run` can go through `moment`; the AI text keeps the raw value. The
    // parameter `number` hides the imported formatter of that name in here, so a figure can't be
    // formatted with it unless the parameter is renamed.
    id: ({ number, next_run, prompt }) =>
      `Tugas #${number} sudah menunggu dan juga akan berjalan, ${moment(next_run)}: “${prompt}”.`,
    // The same shadowing of `number` applies here: it is the task's number, not the formatter.
    en: ({ number, next_run, prompt }) =>
      `Task #${number} waits already and will run as well, ${moment(next_run)}: “${prompt}”.`,
  }),
  /** These were cancelled or paused, by this AI or, without one, by their user. */
  task_just_stopped: wording<{ tasks: readonly { id: number; prompt: string; ai?: string }[] }>({
    // Each task names who stopped it, since one list can mix both. A task 3 with an `ai` and a
    // task 5 without one give "… has stopped task 3 (“…”) and the user has stopped task 5 (“…”) a
    // moment ago". An empty `ai` counts as the user too. The list needs at least one task, or the
    // sentence has no subject.
    ai: ({ tasks }) =>
      `nothing was set yet: ${tasks
        .map(({ id, prompt, ai }) => `${ai ? senderText(ai, "ai") : "the user"} has stopped task ${id} (“${prompt}”)`)
        .join(
          " and ",
        )} a moment ago. If this would bring that back, go on only if the user wants it after all: then make the same call again`,
    // Tells the prompts only. Neither the ids nor who stopped the tasks appear, although both are
    // in the values.
    id: ({ tasks }) =>
      `Belum dipasang: tugas ${tasks.map(({ prompt }) => `“${prompt}”`).join(", ")} baru saja dihentikan.`,
    en: ({ tasks }) =>
      `Not set yet: the task ${tasks.map(({ prompt }) => `“${prompt}”`).join(", ")} was stopped a moment ago.`,
  }),
  /** Of an alert that the window watches, the id is a text. */
  alert_twin: wording<{ id: number | string }>({
    // The type of the id decides whether update_alert is mentioned: id 12 ends at "nothing new was
    // set", while a text id such as "a12" adds the hint. Turning ids into strings before the call
    // would therefore add it to alerts that the window doesn't watch.
    ai: ({ id }) =>
      `the same alert waits already (id ${id}): nothing new was set${typeof id === "string" ? "; update_alert changes its options" : ""}`,
    id: "Alert yang sama sudah terpasang, jadi tidak dipasang dua kali.",
    en: "The same alert is set already, so it was not set twice.",
  }),
  /** Asked of an AI once, as the form asks its user. */
  alert_unmeant: wording<{ why: readonly Reason[] }>({
    // `say` turns each nested reason into text, and the results are joined with "; " to fit inside
    // one sentence. `map` hands it the index and the list as well, so it has to get by with its
    // first argument. An empty `why` would leave nothing after the colon.
    ai: ({ why }, say) =>
      `nothing was set yet: ${why.map(say).join("; ")}. If the user means that all the same, make the same call again`,
    id: "Alert belum dipasang. {why}",
    en: "The alert is not set yet. {why}",
  }),
  /** `usd`: what both amounts are, where the account has another currency and its rate is known. */
  alert_amount_far: wording<{
    /**
     * Opens the AI text as the subject of "takes", and is left out of the other two.
     */
    kind: string;
    /**
     * The amount that was asked for, as a figure in `currency`; the equity beside it is in the
     * same currency, so that the two can be compared.
     */
    value: number;
    equity: number;
    /**
     * Printed after both amounts in each language, and named once more to the AI as the only unit
     * that is accepted.
     */
    currency: string;
    /**
     * The object itself is required but may be empty. Its two fields are looked at separately, so
     * one amount can have its dollars shown while the other has none.
     */
    usd: { value?: number; equity?: number };
  }>({
    // Only the AI text shows the dollar amounts, to make plain a mix-up of currencies; the other
    // two get by with placeholders.
    ai: ({ kind, value, equity, currency, usd }) => {
      // Gives "50 EUR" without dollars and "50 EUR (54 USD)" with them. The test is for undefined
      // and not for a falsy value, so an amount of 0 dollars is still shown.
      const money = (amount: number, dollars?: number) =>
        `${amount} ${currency}${dollars === undefined ? "" : ` (${dollars} USD)`}`;
      // With currency IDR, value 50, equity 16000000 and only the equity known in dollars as 1000,
      // it compares "50 IDR" with "16000000 IDR (1000 USD)". Each amount has to be passed with its
      // own dollar field, or the comparison misleads.
      return `${kind} takes ${currency}, not percent or another currency, and ${money(value, usd.value)} is far from what the account has: its equity is ${money(equity, usd.equity)} now`;
    },
    id: "{value} {currency} jauh dari isi akun ini: equity sekarang {equity} {currency}. AI harus memeriksa angka dan mata uangnya dulu.",
    en: "{value} {currency} is far from what this account has: its equity is {equity} {currency} now. The AI has to check the figure and its currency first.",
  }),
  alert_level_far: wording<{ symbol: string; price: number; level: number }>({
    ai: "{symbol} is at {price} now, far from {level}: check the symbol",
    id: "{symbol} sekarang {price}, jauh dari {level}. AI harus memeriksa simbolnya dulu.",
    en: "{symbol} is now {price}, far from {level}. The AI has to check the symbol first.",
  }),
  alert_move_far: wording<{ symbol: string; price: number; distance: number }>({
    ai: "{symbol} is at {price} now, and a move of {distance} is very large for it: it is a difference in price, not points or pips",
    id: "Jarak {distance} besar sekali: {symbol} sekarang {price}. AI harus memeriksanya dulu.",
    en: "A distance of {distance} is very large: {symbol} is now {price}. The AI has to check it first.",
  }),

  /** `maybe`: the expert never answered, so it may hold the order all the same. */
  conditional_untaken: wording<{ why: readonly Reason[]; maybe: boolean }>({
    // The variants must not be mixed up. Without an answer the order may be in the EA and may
    // still be sent, so the AI is sent to check before it tries again. With `maybe` false nothing
    // was set, and the reasons are all it needs. Both variants list the reasons.
    ai: ({ why, maybe }, say) =>
      maybe
        ? `the EA did not answer when it was given the conditional order (${why.map(say).join("; ")}). It counts as cancelled, and is removed from the EA as soon as MT5 answers again, but may be sent until then: list_automations has it for as long. Check that and get_positions / get_pending_orders before setting it again`
        : `the EA did not take the conditional order (${why.map(say).join("; ")}); nothing was set`,
    // With `maybe` the reasons are left out, and the text says instead that the order may still go
    // out and what to check. Otherwise they follow as sentences of their own, joined by a space
    // and not by the semicolon of the AI text.
    id: ({ why, maybe }, say) =>
      maybe
        ? "EA tidak menjawab saat menerima order bersyarat ini. Order dihapus begitu MT5 menjawab lagi, tetapi MUNGKIN terkirim sebelum itu: periksa posisi dan order pending sebelum memasangnya lagi."
        : `EA tidak menerima order bersyarat ini, jadi tidak ada yang dipasang. ${why.map(say).join(" ")}`,
    // Makes the same choice as the Indonesian text, so the two have to be changed together: a
    // reason added to the `maybe` variant of one would be missing in the other.
    en: ({ why, maybe }, say) =>
      maybe
        ? "The EA did not answer when it was given this conditional order. It is removed as soon as MT5 answers again, but it MAY be sent until then: check the positions and pending orders before setting it again."
        : `The EA did not take this conditional order, so nothing was set. ${why.map(say).join(" ")}`,
  }),

  conditional_cancel_unanswered: wording({
    ai: "MT5 did not answer. The conditional order counts as cancelled and is removed from the EA as soon as MT5 answers again, but it may be sent until then: check list_automations and get_positions / get_pending_orders",
    id: "MT5 tidak menjawab. Order bersyarat ini dihapus dari EA begitu MT5 menjawab lagi, tetapi MUNGKIN terkirim sebelum itu: periksa posisi dan order pending.",
    en: "MT5 did not answer. This conditional order is removed from the EA as soon as MT5 answers again, but it MAY be sent until then: check the positions and pending orders.",
  }),

  /** The expert that keeps it is away, and its account has another one now. */
  conditional_with_another: wording<{ cancelled: boolean }>({
    // Cancelling can't reach an MT5 that isn't connected, so a cancelled order may still be sent
    // until that MT5 is back. One that isn't cancelled stays with the EA that keeps it: handing it
    // to a second EA could send it twice. That is why the way out named here is to cancel first
    // and then set it again.
    ai: ({ cancelled }) =>
      cancelled
        ? "the EA that keeps this conditional order runs in another MT5, which is not connected. The order counts as cancelled and is removed there as soon as that MT5 is back, but it may be sent until then: check list_automations and get_positions / get_pending_orders"
        : "the EA that keeps this conditional order runs in another MT5, which is not connected: it is sent from there alone, so that it can't go out twice. If the user no longer uses that MT5, cancel the order and set it again",
    // The cancelled variant warns and asks for a check of positions and pending orders. The other
    // one explains the wait and gives the two steps, cancel and then set again, in that order.
    id: ({ cancelled }) =>
      cancelled
        ? "Order bersyarat ini disimpan EA di MT5 lain yang tidak terhubung. Order dihapus begitu MT5 itu terhubung lagi, tetapi MUNGKIN terkirim sebelum itu: periksa posisi dan order pending."
        : "Order ini disimpan EA di MT5 lain yang tidak terhubung, dan hanya dikirim dari sana supaya tidak terkirim dua kali. Jika MT5 itu tidak dipakai lagi, batalkan order ini lalu pasang lagi.",
    // Speaks to the person directly, where the AI text speaks about "the user". The facts in each
    // branch have to stay the same as there, as both tell of the same order.
    en: ({ cancelled }) =>
      cancelled
        ? "This conditional order is kept by the EA of another MT5, which isn't connected. It is removed as soon as that MT5 is back, but it MAY be sent until then: check the positions and pending orders."
        : "This order is kept by the EA of another MT5, which isn't connected. It is sent only from there, so that it can't go out twice. If you no longer use that MT5, cancel the order and set it again.",
  }),

  /** It was cancelled while an expert before 1.24 is connected, which has replaced the one that kept it. */
  conditional_in_newer: wording({
    ai: "the conditional order is cancelled now, but a newer version of the EA had kept it, and the older one that runs in MT5 now can't remove it there: once the EA is updated, it may still be sent. Tell the user to check the positions and pending orders then",
    id: "Order bersyarat sudah dibatalkan. Namun, order ini disimpan oleh versi EA yang lebih baru daripada yang sekarang terpasang di MT5. Begitu EA diperbarui, order MUNGKIN masih terkirim: periksa posisi dan order pending saat itu.",
    en: "The conditional order is cancelled. But it was kept by a newer version of the EA than the one in MT5 now. Once the EA is updated, the order MAY still be sent: check the positions and pending orders then.",
  }),

  /** Its user has written `text` since an AI has set the order, and hasn't said that it stays. */
  conditional_unwanted: wording<{ text: string }>({
    ai: 'the user has written since it was set: "{text}". So it isn\'t sent. Ask them whether they still want it, and on their yes cancel it, if it still waits, and set it again',
    id: 'Order ini tidak dikirim tanpa persetujuan Anda, karena sesudah dipasang AI Anda menulis: "{text}"',
    en: 'This order isn\'t sent without your yes, since you wrote after an AI had set it: "{text}"',
  }),

  /** The same where the trade plan behind it was cancelled since, by whomever. */
  conditional_plan_cancelled: wording<{ number: number }>({
    ai: "trade plan #{number}, which it belongs to, was cancelled since it was set. So it isn't sent. Ask the user whether they still want it, and on their yes cancel it, if it still waits, and set it again",
    id: "Order ini tidak dikirim, karena sesudah dipasang AI, rencana trade #{number} dibatalkan",
    en: "This order isn't sent, because after an AI had set it, trade plan #{number} was cancelled",
  }),

  /** The expert doesn't tell the account's kind. */
  conditional_may_net: wording<{ symbol: string }>({
    ai: "the installed ZUV EA doesn't tell whether this is a netting account. If it is, this order would change an open {symbol} position and could remove its stop loss. Tell the user; EA 1.27 tells the kind",
    id: "EA yang terpasang tidak memberi tahu apakah ini akun netting. Kalau ya, order ini mengubah posisi {symbol} yang terbuka dan bisa menghapus SL-nya. Pasang EA 1.27 agar pasti.",
    en: "The installed EA doesn't tell whether this is a netting account. If it is, this order would change an open {symbol} position and could remove its SL. Install EA 1.27 to be sure.",
  }),

  // Found out later
  conditional_taken_back: wording({
    ai: "the EA did not answer when it was given this order. The order was taken back, and not sent",
    id: "EA tidak menjawab saat menerima order ini. Order sudah dihapus dan tidak terkirim.",
    en: "The EA did not answer when it was given this order. It was removed, and not sent.",
  }),
  conditional_cancelled: wording<{ number: number; side: string; volume: number; symbol: string }>({
    ai: "the conditional order {number} ({side} {volume} lots of {symbol}) was cancelled before its condition came true, so it sends nothing. Stop waiting for it, and don't set it again unless the user asks for that; list_automations tells what waits now",
    id: "Order bersyarat #{number} ({side} {volume} lot {symbol}) dibatalkan sebelum kondisinya terpenuhi.",
    en: "The conditional order #{number} ({side} {volume} lots of {symbol}) was cancelled before its condition was met.",
  }),
  conditional_put_back: wording<{ number: number; side: string; volume: number; symbol: string }>({
    ai: "the user has put the cancelled conditional order {number} ({side} {volume} lots of {symbol}) back: it waits for its condition again, as before. Don't set another one for it",
    id: "Order bersyarat #{number} ({side} {volume} lot {symbol}) dikembalikan dan menunggu kondisinya lagi.",
    en: "The conditional order #{number} ({side} {volume} lots of {symbol}) was put back, and waits for its condition again.",
  }),
  conditional_sent_late: wording({
    ai: "it was cancelled, but the EA sent it before it could be removed there",
    id: "Order ini sudah dibatalkan, tetapi EA mengirimnya sebelum sempat dihapus di sana.",
    en: "This order was cancelled, but the EA sent it before it could be removed there.",
  }),
  conditional_sent_again: wording<{ id: number }>({
    // The second sending has already happened, so this text offers no retry or cancel: it leaves
    // the decision about the extra order to the user.
    ai: ({ id }) =>
      `conditional order ${id} had been sent before, and the EA has now sent it a second time: this is another order, which nobody asked for. Tell the user, who decides about it`,
    // Points to positions as well as pending orders, because the extra order may have been filled
    // already or may still be waiting.
    id: ({ id }) =>
      `Order bersyarat #${id} terkirim untuk kedua kalinya oleh EA: ini order tambahan yang tidak diminta. Periksa posisi dan order pending.`,
    // The id is that of the conditional order, not of the extra order that came out of it, which
    // this message can't name.
    en: ({ id }) =>
      `The EA has sent conditional order #${id} a second time: this is one more order, which nobody asked for. Check the positions and pending orders.`,
  }),
  /** MT5 was logged in to `on`, and the order is one `of` another account. */
  conditional_elsewhere: wording<{ id: number; on: string; of: string; sent: boolean }>({
    // With `sent` the order exists on account `on` and is not sent again on `of`, so someone has
    // to decide about it there. Without it, the text only gives the cause, and leaves out the id.
    // Swapping `on` and `of` would send the user to the wrong account.
    ai: ({ id, on, of, sent }) =>
      sent
        ? `MT5 was logged in to account ${on} when the condition of conditional order ${id} came true: the EA sent it there, not on ${of}, and it won't be sent again. Tell the user, who decides about the order on ${on}`
        : `MT5 was logged in to account ${on}, not to ${of}, when its condition came true`,
    // Both accounts go through `accountName`, while the AI text has them as they were passed. The
    // sent variant asks for a check of both accounts, since the order is on one and was expected
    // on the other.
    id: ({ id, on, of, sent }) =>
      sent
        ? `Saat syarat order bersyarat #${id} terpenuhi, MT5 sedang login ke akun ${accountName(on)}. Karena itu EA mengirimnya di sana, bukan di akun ${accountName(of)}. Periksa posisi dan order pending di kedua akun.`
        : `Saat syaratnya terpenuhi, MT5 sedang login ke akun ${accountName(on)}, bukan ${accountName(of)}.`,
    // In the variant without `sent` it is only a reason, with no id and nothing to check, because
    // no order came of it on either account.
    en: ({ id, on, of, sent }) =>
      sent
        ? `MT5 was logged in to account ${accountName(on)} when the condition of conditional order #${id} came true. So the EA sent it there, not on account ${accountName(of)}. Check the positions and pending orders on both accounts.`
        : `MT5 was logged in to account ${accountName(on)}, not ${accountName(of)}, when its condition came true.`,
  }),
  /** The expert has named its ticket, but no connected account has it. MT5 is on account `on` now. */
  conditional_unfound: wording<{ on: string }>({
    ai: "the EA sent this order while the app was closed or not connected to MT5, but it is not on account {on}: MT5 may have been logged in to another account then, or the order was cancelled since. Tell the user to check the positions and pending orders of all accounts on which that MT5 has been, before it is set again",
    // A function only for the sake of `accountName`; the AI text gets `on` through a placeholder.
    // It offers two explanations, another login or a removal since, because the values passed in
    // don't tell which one is true.
    id: ({ on }) =>
      `EA mengirim order ini saat ZUV tertutup atau tidak terhubung, tetapi order itu tidak ada di akun ${accountName(on)}. Mungkin saat itu MT5 login ke akun lain, atau order itu sudah dihapus. Periksa posisi dan order pending di akun lain sebelum memasangnya lagi.`,
    // Asks for a look at the other accounts before the order is set again: the EA did send it, so
    // a new one could be a second order.
    en: ({ on }) =>
      `The EA sent this order while ZUV was closed or not connected, but it isn't on account ${accountName(on)}. MT5 may have been on another account then, or the order was removed since. Check the positions and pending orders on your other accounts before setting it again.`,
  }),
  conditional_absent: wording({
    ai: "MT5 did not answer, and the order is not there: it was not sent",
    id: "MT5 tidak menjawab, dan ordernya tidak ada di MT5. Order ini tidak terkirim.",
    en: "MT5 did not answer, and the order isn't there. It was not sent.",
  }),

  // The same, of an order that the expert was to send
  conditional_cut_short: wording({
    ai: "the app ended before the EA had taken the conditional order; it was not sent. Set it again if it is still wanted",
    id: "Aplikasi ditutup sebelum EA menerima order bersyarat ini, jadi order tidak dikirim. Buat lagi kalau masih diinginkan.",
    en: "The app ended before the EA had taken this conditional order, so it was not sent. Set it again if you still want it.",
  }),
  conditional_maybe_sent: wording({
    ai: "the EA does not know it any more, and an order like it was opened since: it may have been sent. Check get_positions / get_pending_orders before setting it again",
    id: "EA tidak lagi mengenalnya, dan ada order serupa yang dibuka sesudahnya. Order MUNGKIN sudah terkirim: periksa posisi dan order pending sebelum memasangnya lagi.",
    en: "The EA doesn't know it any more, and an order like it was opened since. It MAY have been sent: check the positions and pending orders before setting it again.",
  }),
  conditional_twice: wording({
    ai: "an order like it was opened since it was set, perhaps by another copy of the app or before a backup of its data was put back: it may have been sent. Check get_positions / get_pending_orders before setting it again",
    id: "Ada order serupa yang dibuka sesudah order ini dipasang, mungkin oleh ZUV lain atau sebelum cadangan datanya dikembalikan. Order MUNGKIN sudah terkirim: periksa posisi dan order pending sebelum memasangnya lagi.",
    en: "An order like it was opened since it was set, perhaps by another ZUV or before a backup of its data was put back. It MAY have been sent: check the positions and pending orders before setting it again.",
  }),
  conditional_dropped: wording({
    ai: "the EA had it, and has it no more, and the broker has no order of it. It may have been cancelled without the app's data knowing, as after an older copy of the data folder was put back, so it was not given to the EA again. Ask the user before setting it again",
    id: "EA tidak lagi menyimpannya, dan di broker tidak ada ordernya. Mungkin sudah dibatalkan tanpa tercatat di data ZUV, misalnya karena salinan lama datanya dikembalikan, jadi ZUV tidak memasangnya lagi. Pasang lagi bila masih diinginkan.",
    en: "The EA no longer keeps it, and the broker has no order of it. It may have been cancelled without ZUV's data knowing, as after an older copy of that was put back, so ZUV didn't set it again. Set it again if you still want it.",
  }),
  cancel_not_kept: wording({
    ai: "it is cancelled now, but this could not be written to the disk yet: if there is no room before the app closes, it waits again at the next start. Tell the user.",
    id: "Sudah dibatalkan, tetapi belum bisa disimpan. Jika disk masih penuh saat ZUV ditutup, ini menunggu lagi saat ZUV dibuka. Periksa ruang di disk.",
    en: "It is cancelled, but this couldn't be saved yet. If the disk is still full when ZUV is closed, it waits again once ZUV is opened. Check the room on the disk.",
  }),
  /** The expert tells only its symbol and level. */
  conditional_unknown: wording<{ level: number }>({
    ai: "the EA kept it for the level {level}, but the app's data doesn't know it, as after an older copy of the data folder was put back: it was removed from the EA and won't be sent. Ask the user whether to set it again",
    id: "EA menjaganya untuk level {level}, tetapi data ZUV tidak mengenalnya, jadi order ini dihapus dari EA. Pasang lagi bila masih diinginkan.",
    en: "The EA kept it for the level {level}, but ZUV's data doesn't know it, so it was removed from the EA. Set it again if you still want it.",
  }),
  conditional_expired: wording({
    ai: "its time was up, so the order was not sent. Set it again if the user still wants it",
    id: "Masa berlakunya habis. Pasang lagi bila masih diinginkan.",
    en: "Its time was up. Set it again if you still want it.",
  }),
  conditional_passed: wording<{ level: number; price: number }>({
    ai: "the price passed {level} while the app did not watch it, or in the first seconds after that, and is {price} now, so the order was not sent. Set it again if the user still wants it",
    id: "Harga melewati {level} saat tidak dipantau, atau beberapa detik sesudahnya, dan sekarang di {price}. Karena itu order tidak dikirim. Pasang lagi bila masih diinginkan.",
    en: "The price passed {level} while nobody was watching, or in the first seconds after that, and is at {price} now, so the order was not sent. Set it again if you still want it.",
  }),
  conditional_untold: wording({
    ai: "the EA does not know it any more, and MT5 cannot tell now whether it was sent before. Check get_positions / get_pending_orders before setting it again",
    id: "EA tidak lagi mengenalnya, dan MT5 sekarang tidak bisa memastikan apakah order sudah terkirim. Periksa posisi dan order pending sebelum memasangnya lagi.",
    en: "The EA doesn't know it any more, and MT5 can't tell now whether it was sent. Check the positions and pending orders before setting it again.",
  }),
  conditional_unseen: wording({
    ai: "MT5 was not connected again after its time; what the EA did with it is not known",
    id: "MT5 tidak tersambung lagi sesudah masa berlakunya, jadi tidak diketahui apakah EA mengirimnya. Periksa posisi dan order pending di akun ini.",
    en: "MT5 was not connected again after its time, so it isn't known whether the EA sent it. Check this account's positions and pending orders.",
  }),
  conditional_not_sent: wording({
    ai: "the EA did not send the order",
    id: "EA tidak mengirim order ini.",
    en: "The EA did not send this order.",
  }),
  conditional_while_away: wording({
    ai: "this happened earlier, while the app was closed or not connected to MT5",
    id: "Ini terjadi sebelumnya, saat ZUV tertutup atau tidak terhubung ke MT5.",
    en: "This happened earlier, while ZUV was closed or not connected to MT5.",
  }),
};
