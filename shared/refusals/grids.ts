/*
 * Turns what was found out about a grid of orders, or an entry with several targets, into
 * sentences: why it is refused, what to be warned of, and what became of it while it was being
 * sent. The ai wording speaks to the assistant, id and en to the user. The caller has made every
 * check before and hands over the facts; no price, lot or limit is tested here. Where the facts
 * hold further reasons, a function also gets say, which it maps over them to obtain their text.
 * Many ai texts have no final full stop, since they may be joined with semicolons, while id and en
 * are sentences that can follow one another. Reasons about a limit carry its name as a fact,
 * though no text prints it.
 */
import type { Distance } from "./inputs.ts";
import { firstOf, money, number, type Reason, wording } from "./wording.ts";

/** What has become of the first orders of a grid or entry. */
const ENDED = {
  hand: {
    ai: "closed or cancelled in MT5",
    id: "Ditutup atau dibatalkan di MT5",
    en: "Closed or cancelled in MT5",
  },
  stop: { ai: "closed by the stop loss", id: "Terkena stop loss", en: "Closed by the stop loss" },
  part: { ai: "closed in part in MT5", id: "Ditutup sebagian di MT5", en: "Closed in part in MT5" },
};

/** A grid's distances as its user knows them. */
const DISTANCES: Record<string, { id: string; en: string }> = {
  step: { id: "Jarak antar order", en: "The distance between orders" },
  sl: { id: "Jarak SL dari tiap order", en: "The distance of each order's SL" },
  tp: { id: "Jarak TP dari tiap order", en: "The distance of each order's TP" },
};

/**
 * A percentage with one decimal: multiplying by 1000 before rounding and dividing by 10 after
 * keeps that one digit. A distance of 50 at a price of 2000 is 0.025, then 25, then 2.5. Shares
 * under 0.05% come out as 0, as 0.9 at 2000 does. The price must be above 0, or the text would
 * show Infinity or NaN.
 */
const percentOf = (distance: number, price: number): number => Math.round((distance / price) * 1000) / 10;

/** What is refused of a grid, or of one entry with several targets, as a whole. */
export const GRID_REASONS = {
  grid_size: wording<{ least: number; most: number }>({
    ai: "a grid has {least} to {most} orders",
    id: "Grid berisi {least} sampai {most} order.",
    en: "A grid has {least} to {most} orders.",
  }),
  grid_step_missing: wording({
    ai: "the distance between orders must be above 0",
    id: "Jarak antar order harus di atas 0.",
    en: "The distance between orders must be above 0.",
  }),
  grid_step_too_small: wording<{ least: number }>({
    ai: "step is too small: neighbouring orders would have the same price. The smallest is {least}",
    // A function and not a template, so that the figure passes through number. The smallest
    // distance itself is worked out by the caller.
    id: ({ least }) =>
      `Jarak antar order terlalu kecil, sehingga harga beberapa order sama. Paling kecil ${number(least)}.`,
    // The figure is inclusive: it is offered as the smallest distance that may be used, not as one
    // to stay above.
    en: ({ least }) =>
      `The distance between orders is too small: some would have the same price. The least is ${number(least)}.`,
  }),
  grid_lot_missing: wording({
    ai: "the lot must be above 0",
    id: "Lot harus di atas 0.",
    en: "The lot must be above 0.",
  }),
  grid_lot_add_missing: wording({
    ai: "lot_add is needed for lot_mode add",
    id: "Lot bertambah butuh tambahan lot tiap order.",
    en: "Growing lots need the lot that each order adds.",
  }),
  grid_multiplier_missing: wording({
    ai: "lot_multiplier of 1 or more is needed for lot_mode multiply",
    id: "Lot berlipat butuh angka pengali 1 atau lebih.",
    en: "Multiplied lots need a multiplier of 1 or more.",
  }),
  grid_sl_mode_missing: wording({
    ai: "sl needs sl_mode: price or distance",
    id: "Pilih dulu apakah stop loss berupa harga atau jarak.",
    en: "Choose first whether the stop loss is a price or a distance.",
  }),
  grid_tp_mode_missing: wording({
    ai: "tp needs tp_mode: price or distance",
    id: "Pilih dulu apakah take profit berupa harga atau jarak.",
    en: "Choose first whether the take profit is a price or a distance.",
  }),
  grid_target_mode_missing: wording({
    ai: "basket_profit needs tp_mode basket",
    id: "Target total untung hanya berlaku dengan take profit total.",
    en: "A total profit target only works with a total take profit.",
  }),
  grid_sl_price_missing: wording({
    ai: "the stop loss price is missing",
    id: "Harga stop loss belum diisi.",
    en: "The stop loss price is missing.",
  }),
  grid_sl_distance_missing: wording({
    ai: "the stop loss distance is missing",
    id: "Jarak stop loss belum diisi.",
    en: "The stop loss distance is missing.",
  }),
  grid_tp_price_missing: wording({
    ai: "the take profit price is missing",
    id: "Harga take profit belum diisi.",
    en: "The take profit price is missing.",
  }),
  grid_tp_distance_missing: wording({
    ai: "the take profit distance is missing",
    id: "Jarak take profit belum diisi.",
    en: "The take profit distance is missing.",
  }),
  grid_target_missing: wording({
    ai: "the profit target of the grid is missing",
    id: "Target total untung belum diisi.",
    en: "The total profit target is missing.",
  }),
  grid_first_price_wrong: wording({
    ai: "the price of the first order must be above 0",
    id: "Harga order pertama harus di atas 0.",
    en: "The price of the first order must be above 0.",
  }),
  grid_below_zero: wording({
    ai: "the grid reaches a price of 0 or below; use fewer orders or a smaller distance",
    id: "Harga order terakhir grid menjadi 0 atau kurang. Kurangi jumlah order atau perkecil jaraknya.",
    en: "The grid's last order would be at a price of 0 or below. Use fewer orders or a smaller distance.",
  }),
  grid_start_too_low: wording<{ order: string; at: number; ask: number }>({
    ai: "the grid's first {order} at {at} must be above the ask {ask}",
    // The order's name opens the sentence here, so it goes through named: "BUY STOP" becomes "Buy
    // stop". The ask is the price that counts, since a buy is filled at the ask, and a buy stop at
    // or below it would not wait.
    id: ({ order, at, ask }) =>
      `${named(order)} pertama grid (${number(at)}) harus di atas harga ask sekarang (${number(ask)}).`,
    // The name stands inside the sentence in English, so it is put wholly in lower case, "buy
    // stop", where the Indonesian wording needs a capital.
    en: ({ order, at, ask }) =>
      `The grid's first ${order.toLowerCase()} (${number(at)}) must be above the current ask (${number(ask)}).`,
  }),
  grid_start_too_high: wording<{ order: string; at: number; bid: number }>({
    ai: "the grid's first {order} at {at} must be below the bid {bid}",
    // The mirror of grid_start_too_low, measured against the bid because a sell is filled there:
    // "SELL STOP" at 2005 with a bid of 2000 is on the wrong side. The order's name again opens
    // the sentence and needs its capital.
    id: ({ order, at, bid }) =>
      `${named(order)} pertama grid (${number(at)}) harus di bawah harga bid sekarang (${number(bid)}).`,
    // Takes bid where the reason above takes ask. The two facts are kept under different names, so
    // a caller can't hand over the wrong side of the market without the compiler noticing.
    en: ({ order, at, bid }) =>
      `The grid's first ${order.toLowerCase()} (${number(at)}) must be below the current bid (${number(bid)}).`,
  }),
  grid_sl_crossed: wording<{ sl: number; n: number }>({
    ai: "the stop loss {sl} is on the wrong side of {n} order(s): for a BUY grid it must be below every order, for a SELL grid above",
    id: "Stop loss {sl} ada di sisi yang salah dari {n} order. Untuk grid buy harus di bawah semua order, untuk grid sell di atasnya.",
    en: "The stop loss {sl} is on the wrong side of {n} order(s). A buy grid's must be below every order, a sell grid's above.",
  }),
  grid_tp_crossed: wording<{ tp: number; n: number }>({
    ai: "the take profit {tp} is on the wrong side of {n} order(s): for a BUY grid it must be above every order, for a SELL grid below",
    id: "Take profit {tp} ada di sisi yang salah dari {n} order. Untuk grid buy harus di atas semua order, untuk grid sell di bawahnya.",
    en: "The take profit {tp} is on the wrong side of {n} order(s). A buy grid's must be above every order, a sell grid's below.",
  }),

  // The limits, of all its orders together
  grid_entries_full: wording<{ limit: "max_assistant_entries"; n: number; used: number; most: number }>({
    ai: "a grid of {n} orders needs {n} entries; the assistant has {used} of {most}",
    id: "Grid {n} order butuh {n} slot entry; asisten sudah memakai {used} dari {most}.",
    en: "A grid of {n} orders needs {n} entries; the assistant already uses {used} of {most}.",
  }),
  grid_hour_full: wording<{ limit: "max_orders_per_hour"; n: number; sent: number; most: number }>({
    ai: "a grid of {n} orders is {n} orders; {sent} were sent in the last hour, or validated in DRY_RUN, and the limit is {most}",
    id: "Grid ini {n} order. Order satu jam terakhir: {sent}, termasuk yang hanya divalidasi di simulasi. Batasnya {most} per jam.",
    en: "This grid is {n} orders. Orders in the last hour: {sent}, including any that simulation only validated. The limit is {most} per hour.",
  }),
  grid_stop_loss_required: wording<{ limit: "max_risk_per_trade_usd"; most: number }>({
    ai: "a stop loss on every order is required: the limit is {most} USD of risk per trade, and a grid counts as one trade",
    id: "Semua order grid wajib memakai stop loss: batas risiko {most} USD per trade, dan satu grid dihitung satu trade.",
    en: "Every order of the grid needs a stop loss: the limit is {most} USD of risk per trade, and a grid counts as one trade.",
  }),
  grid_risk_above_limit: wording<{ limit: "max_risk_per_trade_usd"; loss: number; most: number }>({
    ai: "the grid loses {loss} USD if every order hits its stop; the limit is {most} USD per trade, and a grid counts as one trade",
    id: "Grid ini rugi {loss} USD kalau semua order kena stop loss; batasnya {most} USD per trade, dan satu grid dihitung satu trade.",
    en: "This grid loses {loss} USD if every order hits its stop loss; the limit is {most} USD per trade, and a grid counts as one trade.",
  }),
  grid_risk_above_limit_now: wording<{ limit: "max_risk_per_trade_usd"; loss: number; most: number }>({
    ai: "the price moved: the grid now loses {loss} USD if every order hits its stop; the limit is {most} USD per trade, and a grid counts as one trade",
    id: "Harga sudah bergerak: grid ini sekarang rugi {loss} USD kalau semua order kena stop loss; batasnya {most} USD per trade, dan satu grid dihitung satu trade.",
    en: "The price has moved: this grid now loses {loss} USD if every order hits its stop loss; the limit is {most} USD per trade, and a grid counts as one trade.",
  }),
  grid_risk_with_order: wording<{ limit: "max_risk_per_trade_usd"; loss: number; most: number }>({
    ai: "by its comment this order becomes part of a grid, which would then lose {loss} USD if every order hits its stop; the limit is {most} USD per trade, and a grid counts as one trade",
    id: "Bersama order ini grid rugi {loss} USD kalau semua order kena stop loss; batasnya {most} USD per trade, dan satu grid dihitung satu trade.",
    en: "With this order the grid loses {loss} USD if every order hits its stop loss; the limit is {most} USD per trade, and a grid counts as one trade.",
  }),
  grid_risk_at_new_stop: wording<{ limit: "max_risk_per_trade_usd"; loss: number; most: number }>({
    ai: "with this stop loss the grid would lose {loss} USD if every order hits it; the limit is {most} USD per trade, and a grid counts as one trade",
    id: "Dengan stop loss ini grid rugi {loss} USD kalau semua order mengenainya; batasnya {most} USD per trade, dan satu grid dihitung satu trade.",
    en: "With this stop loss the grid loses {loss} USD if every order hits it; the limit is {most} USD per trade, and a grid counts as one trade.",
  }),
  grid_target_needs_ea: wording({
    ai: "a profit target for the whole grid needs ZUV EA 1.27 or later; install the newest EA in MetaTrader",
    id: "Target total butuh EA ZUV 1.27 atau lebih baru. Pasang EA terbaru di MetaTrader.",
    en: "A total profit target needs ZUV EA 1.27 or later. Install the newest EA in MetaTrader.",
  }),
  grid_order_refused: wording<{ n: number; why: readonly Reason[] }>({
    ai: "order {n} of the grid: {why}",
    id: "Order ke-{n} grid: {why}",
    en: "Order {n} of the grid: {why}",
  }),

  // What is told of a grid that may go
  /** `sending`: more of it is still to come. */
  grid_runs_already: wording<{
    /**
     * Identifies the grid that runs already, not the one about to be sent. It is an identifier, so
     * it is printed as it stands and not passed through number.
     */
    grid: number;
    /**
     * Shared by both grids; the sentence would make no sense for two different symbols.
     */
    symbol: string;
    /**
     * Printed in capitals in all three wordings, unlike the order names above, which are put in
     * lower case.
     */
    side: "BUY" | "SELL";
    /**
     * Counts the orders of the running grid that were filled. Together with the waiting ones it
     * need not give the grid's full size: of ten orders, 2 filled and 3 waiting leave 5 still to
     * come while it is being sent.
     */
    filled: number;
    /**
     * May be 0, and is then still told, so that the reader sees that nothing more of the grid is
     * waiting.
     */
    waiting: number;
    /**
     * Either true or left out. Left out, the texts say nothing of a remainder, so a caller that
     * knows more is coming has to set it, or the two counts look like the whole grid.
     */
    sending?: true;
  }>({
    // What counts as "about the same prices" is settled by the caller. The clause on the remainder
    // goes in only when sending is set, and brings its own leading comma, so the sentence reads
    // well with or without it. The last sentence leaves the decision to the user and not to the
    // assistant.
    ai: ({ grid, symbol, side, filled, waiting, sending }) =>
      `a ${side} grid of ${symbol} at about the same prices runs already: grid ${grid}, with ${filled} filled and ${waiting} waiting${sending ? ", and the rest still being sent" : ""}. Send this one only if the user wants both`,
    // Speaks to the user directly, so the last sentence asks what "Anda" want, where the ai
    // wording asks the assistant to find that out.
    id: ({ grid, symbol, side, filled, waiting, sending }) =>
      `Grid ${side} ${symbol} di sekitar harga yang sama sudah berjalan: grid ${grid}, ${filled} terisi, ${waiting} menunggu${sending ? ", sisanya masih dikirim" : ""}. Kirim yang ini hanya kalau Anda mau keduanya.`,
    // Carries the same counts and the same optional clause as the other two wordings. A new fact
    // about the running grid has to be added to all three, or assistant and user are told
    // different things.
    en: ({ grid, symbol, side, filled, waiting, sending }) =>
      `A ${side} grid of ${symbol} at about the same prices is running already: grid ${grid}, ${filled} filled, ${waiting} waiting${sending ? ", the rest still being sent" : ""}. Send this one only if you want both.`,
  }),
  grid_distance_far: wording<Distance>({
    // Prints the bare field name, not its label from DISTANCES. The facts points and pips are
    // already distances in price: with 50 given at a price of 2000, and points 0.5 and pips 5, it
    // says that 50 is 2.5% of the price, that 50 points are 0.5 and 50 pips 5. Pips are left out
    // only when undefined, so a 0 would still be shown. The comparison lets the assistant see
    // which unit the user probably had in mind.
    ai: ({ field, given, symbol, price, points, pips }) =>
      `${field} is a distance in price, and ${given} is ${percentOf(given, price)}% of the price of ${symbol} (${price}). In price, ${given} points are ${points}${pips === undefined ? "" : `, ${given} pips ${pips}`}. If you aren't sure which the user meant, ask`,
    // The label comes from DISTANCES, which is typed with any string as key. The compiler
    // therefore doesn't notice a field without an entry, and reading its id would throw: a new
    // kind of distance needs its label there first. Pips are not mentioned to the user, even where
    // the facts have them.
    id: ({ field, given, symbol, price, points }) =>
      `${DISTANCES[field].id} ${number(given)}, yaitu ${number(percentOf(given, price))}% dari harga ${symbol}. Kalau maksudnya ${number(given)} point, jaraknya ${number(points)}.`,
    // The label opens the sentence and is followed by "is", so each English label has to be a
    // singular phrase with a capital. With a step of 50 at 2000 and points 0.5, the user reads
    // that the distance is 50, or 2.5% of the price, and that 50 points would have been 0.5.
    en: ({ field, given, symbol, price, points }) =>
      `${DISTANCES[field].en} is ${number(given)}, or ${number(percentOf(given, price))}% of the price of ${symbol}. If ${number(given)} points were meant, that is ${number(points)}.`,
  }),
  grid_without_stops: wording({
    ai: "no stop loss on every order: the loss of this grid is not limited",
    id: "Ada order tanpa stop loss: rugi grid ini tidak terbatas.",
    en: "Not every order has a stop loss: the loss of this grid is not limited.",
  }),
  grid_martingale: wording({
    ai: "multiplied lots (martingale): the total lot grows fast, and so does the loss when every order is filled",
    id: "Lot berlipat (martingale): total lot naik cepat, begitu juga rugi saat semua order terisi.",
    en: "Multiplied lots (martingale): the total lot grows fast, and so does the loss when every order is filled.",
  }),
  grid_target_in_spread: wording<{ target: number; spread: number; currency: string }>({
    ai: "the total profit target of {target} {currency} is less than the spread that one order pays ({spread} {currency}): the EA would close the grid almost at once, with next to no profit. The target is in the account's currency",
    // Target and spread are both in the account's currency, so one currency serves for both and
    // they can be compared without conversion. The target is for the whole grid, the spread for a
    // single order: 0.5 against 0.8 is such a case.
    id: ({ target, spread, currency }) =>
      `Target total ${money(target)} ${currency} lebih kecil dari spread satu order (${money(spread)} ${currency}): EA akan menutup grid ini hampir seketika, nyaris tanpa untung.`,
    // Names the currency beside each amount, which is how the user learns that the target is not
    // in USD on another kind of account. The ai wording says so in a sentence of its own.
    en: ({ target, spread, currency }) =>
      `The total target of ${money(target)} ${currency} is less than the spread of one order (${money(spread)} ${currency}): the EA will close this grid almost at once, with next to no profit.`,
  }),
  grid_target_in_commission: wording<{ target: number; commission: number; currency: string }>({
    ai: "the total profit target of {target} {currency} is no more than the commission of all of its orders (about {commission} {currency}), which the EA doesn't count: the grid may close at a loss",
    // Here the target is set against the commission of all orders together, not of one as with the
    // spread. An equal amount is covered too, since the text says "no more than", and the
    // commission is marked as approximate.
    id: ({ target, commission, currency }) =>
      `Target total ${money(target)} ${currency} tidak lebih besar dari komisi seluruh ordernya (sekitar ${money(commission)} ${currency}), yang tidak dihitung EA: grid ini bisa ditutup dalam keadaan rugi.`,
    // The loss comes about because the EA looks at the profit before commission: with a target of
    // 5 and a commission of 7 it closes the grid at +5, and the account ends 2 lower.
    en: ({ target, commission, currency }) =>
      `The total target of ${money(target)} ${currency} is no more than the commission of all its orders (about ${money(commission)} ${currency}), which the EA doesn't count: this grid may close at a loss.`,
  }),
  grid_margin_short: wording<{ margin: number; free: number; currency: string }>({
    ai: "filled as a whole it takes {margin} {currency} of margin, and only {free} is free by then, after any loss on the way to its last order: the broker would refuse some of its orders, or stop the account out",
    // The free amount is what is left once the price has reached the last order, not what is free
    // now. With 1000 free at present and 300 lost on the way, 700 is the figure to hand over;
    // passing the present one would make the grid look better covered than it is.
    id: ({ margin, free, currency }) =>
      `Bila semua order terisi, butuh margin ${money(margin)} ${currency}, padahal saat harga sampai di order terakhir yang bebas hanya ${money(free)}, setelah dikurangi rugi sampai di sana: broker bisa menolak sebagian order atau menutup posisi Anda (stop-out).`,
    // The currency is written once, after the margin, and holds for the free amount too, so both
    // must come in the same one. The text names two outcomes, refused orders and a stop-out,
    // without saying which will happen.
    en: ({ margin, free, currency }) =>
      `If every order fills, it takes ${money(margin)} ${currency} of margin, and only ${money(free)} is free by then, after any loss on the way to the last order: the broker may refuse some of them, or close your positions (stop-out).`,
  }),

  // A grid that is out
  grid_rest_closes: wording<{ rest: number; target: number }>({
    ai: "after this the rest of the grid stands at +{rest}, which reaches its total profit target of {target} (both in the account's currency): the EA then closes all of it and cancels its waiting orders. Tell the user before they agree",
    // The plus sign is part of the text, so rest has to be a profit: -5 would read as "+-5". It is
    // also expected to be at least the target, as 120 is against 100, for the sentence to hold.
    id: ({ rest, target }) =>
      `Setelah ini sisa grid berada di +${money(rest)}, jadi target totalnya (${money(target)}) tercapai: EA menutup semuanya dan membatalkan order yang menunggu.`,
    // Closing a part can raise what remains. A grid at +80, made up of +120 and -40, is below a
    // target of 100; once the losing position is closed the rest stands at +120, and the EA closes
    // that as well. The amounts carry no currency, as the facts don't hold one; the ai wording
    // says it is the account's.
    en: ({ rest, target }) =>
      `After this, the rest of the grid stands at +${money(rest)}, which reaches its total target of ${money(target)}: the EA closes all of it and cancels its waiting orders.`,
  }),
  /** By its comment. */
  joins_grid: wording<{ symbol: string; side: "BUY" | "SELL" }>({
    ai: "by its comment this order becomes part of the {side} grid that runs on {symbol}: it counts towards the grid's profit target, and is closed, cancelled and changed with it",
    id: "Order ini menjadi bagian dari grid {side} {symbol} yang sedang berjalan: ikut dihitung di target totalnya, dan ikut ditutup, dibatalkan, atau diubah bersamanya.",
    en: "This order becomes part of the {side} grid running on {symbol}: it counts towards its total target, and is closed, cancelled or changed with it.",
  }),
  unfit_for_grid: wording<{ symbol: string; side: "BUY" | "SELL" }>({
    ai: "this comment marks the orders of the {side} grid on {symbol}, and this order can't be one of them: leave the comment out",
    id: "Order ini tidak bisa menjadi bagian dari grid {side} {symbol}, tetapi komentarnya menandai order grid itu.",
    en: "This order can't be part of the {side} grid on {symbol}, but its comment marks that grid's orders.",
  }),
  outside_grid: wording<{ symbol: string; side: "BUY" | "SELL" }>({
    ai: "this order has no stop loss and is not part of the {side} grid that runs on {symbol}: the grid's profit target, its stop loss and closing the grid don't cover it",
    id: "Order ini bukan bagian dari grid {side} {symbol} yang sedang berjalan: target total, stop loss, dan “Tutup grid” tidak berlaku untuknya.",
    en: "This order is not part of the {side} grid running on {symbol}: the grid's total target, stop loss and “Close grid” do not cover it.",
  }),
  grid_gone: wording<{ grid: number }>({
    ai: "grid {grid} has no open position or waiting order on this account: it may be closed (get_trade_history), or on another account",
    id: "Grid {grid} tidak punya posisi terbuka atau order menunggu di akun ini.",
    en: "Grid {grid} has no open position or waiting order on this account.",
  }),
  grid_without_orders: wording<{ grid: number }>({
    ai: "grid {grid} has no waiting order",
    id: "Grid {grid} tidak punya order menunggu.",
    en: "Grid {grid} has no waiting order.",
  }),
  grid_in_position: wording<{ symbol: string }>({
    ai: "this is a netting account: what the grid has opened is part of the one {symbol} position, and can't be told apart there. Nothing was changed. Cancel its waiting orders with action cancel, and close the position or a part of it with preview_close_position, or change its levels with preview_modify_position",
    id: "Ini akun netting: yang dibuka grid ini menyatu dengan satu posisi {symbol} dan tidak bisa dibedakan lagi, jadi tidak ada yang diubah. Batalkan order yang menunggu di sini, lalu ubah posisinya, atau tutup semua atau sebagian, di daftar posisi.",
    en: "This is a netting account: what this grid has opened is part of the one {symbol} position and can't be told apart there, so nothing was changed. Cancel its waiting orders here, then change the position, or close all or a part of it, in the list of positions.",
  }),
  grid_without_positions: wording<{ grid: number }>({
    ai: "grid {grid} has no open position",
    id: "Grid {grid} tidak punya posisi terbuka.",
    en: "Grid {grid} has no open position.",
  }),
  grid_closed_early: wording({
    ai: "The grid was closed while it was being sent, with all that had come of it.",
    id: "Grid ini ditutup saat masih dikirim, jadi sisanya tidak dikirim.",
    en: "This grid was closed while it was being sent, so the rest was not sent.",
  }),
  grid_ended_early: wording({
    ai: "Its waiting orders were cancelled, or all positions closed, while the grid was being sent: see list_grids.",
    id: "Order menunggunya dibatalkan atau semua posisi ditutup saat grid ini masih dikirim, jadi sisanya tidak dikirim.",
    en: "Its waiting orders were cancelled or all positions closed while this grid was being sent, so the rest was not sent.",
  }),
  grid_target_reached: wording({
    ai: "The grid reached its total profit target while it was being sent, so no more of it is sent.",
    id: "Target total grid ini tercapai saat masih dikirim, jadi sisanya tidak dikirim.",
    en: "This grid reached its total target while it was being sent, so the rest was not sent.",
  }),
  /** For a grid that was cut short. */
  grid_ended_at_target: wording<{ closed: number }>({
    ai: "the grid reached its total profit target; positions of it that are closed by now: {closed}",
    id: "Grid ini sudah mencapai target totalnya. Posisi yang sudah ditutup: {closed}.",
    en: "This grid has reached its total target. Positions closed by now: {closed}.",
  }),
  grid_rest_ended: wording<{ tickets: readonly number[] }>({
    ai: "a grid had reached its profit target, but the EA had not closed all of it; the app has closed or cancelled the rest: {tickets}",
    // The first "#" stands before the list and the others are part of the separator, so 12 and 15
    // become "#12, #15". An empty list would leave a lone "#", so at least one ticket is needed.
    id: ({ tickets }) =>
      `Target total grid ini tercapai, tetapi EA tidak menutup semuanya. ZUV sudah menutup atau membatalkan sisanya: #${tickets.join(", #")}.`,
    // The tickets may be positions and waiting orders mixed, which is why the text says "closed or
    // cancelled" and doesn't tell which happened to which. Each ticket is listed.
    en: ({ tickets }) =>
      `This grid reached its total target, but the EA did not close all of it. ZUV has closed or cancelled the rest: #${tickets.join(", #")}.`,
  }),
  grid_rest_stays: wording<{ tickets: readonly number[]; why: readonly Reason[] }>({
    // The reasons stand in brackets, and the brackets are left out along with them when why is
    // empty. Two reasons are parted by a semicolon. Unlike grid_rest_kept, this is a state that
    // the app keeps working on, so the assistant is told to look again and not to ask for a
    // decision.
    ai: ({ tickets, why }, say) =>
      `WARNING: the grid has reached its profit target, but ${tickets.join(", ")} of it could not be closed or cancelled yet${why.length > 0 ? ` (${why.map(say).join("; ")})` : ""}. The app tries again until nothing of it is left: look at list_grids, and tell the user`,
    // The empty string at the head of the array makes join put a space before the first reason:
    // two reasons "A." and "B." give " A. B.", and no reason gives nothing, so no stray space is
    // left at the end.
    id: ({ tickets, why }, say) =>
      `Target total grid ini sudah tercapai, tetapi #${tickets.join(", #")} belum bisa ditutup atau dibatalkan. ZUV terus mencobanya lagi.${["", ...why.map(say)].join(" ")}`,
    // The reasons follow the sentence about trying again, each as a sentence of its own. They are
    // not put in brackets as in the ai wording, because id and en reasons bring their own full
    // stops.
    en: ({ tickets, why }, say) =>
      `This grid has reached its total target, but #${tickets.join(", #")} could not be closed or cancelled yet. ZUV keeps trying.${["", ...why.map(say)].join(" ")}`,
  }),
  grid_rest_kept: wording<{ tickets: readonly number[]; isChanged: boolean }>({
    // The flag chooses between just two causes: changed after sending, or a target reached too
    // long ago. A third cause would be told as the second, so it would need a fact of its own. The
    // tickets are listed without "#", as in the ai wording of grid_rest_stays.
    ai: ({ tickets, isChanged }) =>
      `the grid has reached its profit target, but ${tickets.join(", ")} of it stays, and the app doesn't close it: ${isChanged ? "its price or levels were changed after it was sent" : "that was a while ago, and the price has moved on"}. Tell the user, who decides`,
    // Each of the two clauses is followed by ", jadi", so neither may end in a full stop. Both
    // begin with a capital because they open a sentence.
    id: ({ tickets, isChanged }) =>
      `Target total grid ini sudah tercapai, tetapi #${tickets.join(", #")} masih ada. ${isChanged ? "Harga, SL, atau TP-nya sudah diubah setelah dikirim" : "Targetnya tercapai beberapa waktu lalu dan harga sudah bergerak"}, jadi ZUV tidak menutupnya: Anda yang memutuskan.`,
    // One flag speaks for the whole list: tickets that stay for different causes belong in
    // separate reasons. Don't use this text for orders that the app still tries to close, since it
    // tells the user that nothing more will be done without them.
    en: ({ tickets, isChanged }) =>
      `This grid has reached its total target, but #${tickets.join(", #")} is still there. ${isChanged ? "Its price, SL or TP was changed after it was sent" : "The target was reached a while ago and the price has moved on"}, so ZUV doesn't close it: the decision is yours.`,
  }),
  grid_changed_early: wording({
    ai: "The stop loss or take profit of this grid was changed while it was being sent: what was sent after that has the new ones.",
    id: "SL atau TP grid ini diubah saat masih dikirim, jadi order sesudahnya memakai yang baru.",
    en: "The SL or TP of this grid was changed while it was being sent, so the orders after that have the new ones.",
  }),
  grid_still_coming: wording<{ orders: number }>({
    ai: "the grid is still being sent: the {orders} order(s) still to come get these levels, too",
    id: "Grid ini masih dikirim: {orders} order berikutnya juga memakai SL/TP ini.",
    en: "This grid is still being sent. Orders still to come that get these levels, too: {orders}.",
  }),
  /** Their prices lie beyond the new stop or target, or too close to it. */
  grid_orders_keep_levels: wording<{ tickets: readonly number[] }>({
    // The list goes to firstOf as a whole, which does the formatting, so no "#" or separator is
    // added here. An example of such an order is a buy limit waiting at 1900 when the new stop is
    // 1950: a buy's stop must lie below its price.
    ai: ({ tickets }) =>
      `waiting orders of the grid that keep the SL and TP they have, since the new ones can't stand at their prices: ${firstOf(tickets)}. Tell the user`,
    // An order listed here keeps both of its old levels, even where just one of the new ones
    // doesn't fit its price.
    id: ({ tickets }) =>
      `Order menunggu yang tetap memakai SL dan TP lamanya, karena yang baru tidak mungkin di harganya: ${firstOf(tickets)}.`,
    // The same happens with a target: a buy order waiting at 2000 can't take a new TP of 1990,
    // which would lie below its entry. The user has to know of these orders, because once filled
    // they follow other levels than the rest of the grid.
    en: ({ tickets }) =>
      `Waiting orders that keep the SL and TP they have, because the new ones are not possible at their prices: ${firstOf(tickets)}.`,
  }),
  grid_may_go_on: wording({
    ai: "One of its orders was still on its way and may arrive: look in get_positions and get_pending_orders in some seconds, and tell the user.",
    id: "Satu ordernya masih dalam perjalanan dan mungkin baru tiba. Periksa lagi posisi dan order sebentar lagi.",
    en: "One of its orders was still on its way and may yet arrive. Check the positions and orders again in a moment.",
  }),
  grid_target_waits: wording<{ why: readonly Reason[] }>({
    ai: "the profit target is not set for the whole grid yet: {why}. The app sets it as soon as the EA takes it, unless the grid's profit is there already. Until then list_grids gives it as target_not_set_yet",
    id: "Target total belum terpasang untuk seluruh grid: {why} ZUV memasangnya begitu MT5 menerimanya, kecuali untungnya sudah sampai di sana.",
    en: "The total profit target is not set for the whole grid yet: {why} ZUV sets it as soon as MT5 accepts it, unless the profit is there already.",
  }),
  /** `coming`: so many more are still being sent. */
  grid_orders_stay: wording<{ orders: number; coming?: number }>({
    // The clause on orders still coming is enclosed by its own two commas. With 3 orders and 2
    // coming it reads "3 order(s) of this grid stay, 2 more are still being sent, and can still
    // open positions"; without them the commas go as well. A coming of 0 is treated like one left
    // out.
    ai: ({ orders, coming }) =>
      `${orders} order(s) of this grid stay${coming ? `, ${coming} more are still being sent,` : ""} and can still open positions; close_all cancels them too`,
    // The two cases are whole sentences here and not one with an optional clause, since the first
    // has to open with the grid still being sent.
    id: ({ orders, coming }) =>
      coming
        ? `Grid ini masih dikirim: ${orders} order menunggu dan ${coming} order berikutnya masih bisa membuka posisi.`
        : `${orders} order grid ini tetap menunggu dan masih bisa membuka posisi.`,
    // The counts follow a colon or stand before a bare adjective, so the sentence is right for one
    // order as well as for many and needs no plural forms. Both cases say that positions can still
    // open, which is what the user must know after closing only what was open.
    en: ({ orders, coming }) =>
      coming
        ? `This grid is still being sent. Its orders that can still open positions: ${orders} waiting, ${coming} still to come.`
        : `Orders of this grid that go on waiting, and can still open positions: ${orders}.`,
  }),
  grid_target_cut: wording<{ target: number }>({
    ai: "the profit target of this grid ({target}, in the account's currency) was not set, since the program ended while it sent the grid: the EA doesn't close it at that profit",
    id: "Target total grid ini ({target}) tidak terpasang karena ZUV tertutup saat mengirimnya: EA tidak menutup grid ini saat untungnya tercapai.",
    en: "This grid's total target ({target}) was not set because ZUV was closed while sending it: the EA does not close the grid at that profit.",
  }),
  grid_target_late: wording<{ target: number }>({
    ai: "the EA did not have the profit target of this grid ({target}, in the account's currency) for all of its orders. It is set now: the EA closes the whole grid at that profit",
    id: "Target total grid ini ({target}) sempat belum terpasang untuk semua ordernya. Sekarang sudah terpasang: EA menutup seluruh grid begitu untungnya mencapai angka itu.",
    en: "This grid's total target ({target}) was not set for all of its orders. It is set now: the EA closes the whole grid once its profit gets there.",
  }),
  /** The EA has lost it, or never got it. */
  grid_target_lost: wording<{ target: number }>({
    ai: "WARNING: the EA does not have the profit target of this grid ({target}, in the account's currency), so it doesn't close the grid at that profit. Tell the user at once; preview_grid_action sets take profits instead",
    id: "EA tidak menyimpan target total grid ini ({target}), jadi gridnya tidak ditutup saat untungnya tercapai. Di panel Grid Anda bisa memasang TP.",
    en: "The EA does not have this grid's total target ({target}), so it does not close the grid at that profit. You can set a TP in the Grid panel.",
  }),
  /** The expert that was given it may still run, in a terminal that this program doesn't reach. */
  grid_target_with_another: wording<{ target: number }>({
    ai: "WARNING: the EA in this MT5 doesn't have the profit target of this grid ({target}, in the account's currency). The MT5 that was connected before has it, and closes the grid at that profit while it runs, whatever is set here. If it no longer runs, nothing closes the grid at that profit; preview_grid_action sets take profits instead. Tell the user at once",
    id: "Target total grid ini ({target}) ada di MT5 yang terhubung sebelumnya, tidak di MT5 ini. Selama MT5 itu berjalan, gridnya tetap ditutup di target itu, juga bila Anda memasang TP di sini. Bila MT5 itu tidak berjalan lagi, Anda bisa memasang TP di panel Grid.",
    en: "This grid's total target ({target}) is in the MT5 that was connected before, not in this one. While that MT5 runs, it still closes the grid at that target, also if you set a TP here. If it no longer runs, you can set a TP in the Grid panel.",
  }),
  grid_target_passed: wording<{ target: number; profit: number }>({
    ai: "the profit of this grid passed its target ({target}, in the account's currency) while the EA did not watch it for the whole grid, and was {profit} when the app could set it. The app doesn't close the grid: tell the user, who decides. The target is set again once the profit is below it",
    id: "Untung grid ini melewati target totalnya ({target}) saat EA belum memantaunya untuk seluruh grid. Untungnya terakhir {profit}. ZUV tidak menutupnya sendiri: Anda yang memutuskan. Begitu untungnya turun di bawah target, targetnya dipasang lagi.",
    en: "This grid's profit passed its total target ({target}) while the EA was not watching it for the whole grid. The last profit was {profit}. ZUV doesn't close it: the decision is yours. The target is set again once the profit falls below it.",
  }),
  grid_target_back: wording<{ target: number }>({
    ai: "the EA has the profit target of this grid ({target}, in the account's currency) again: it closes the whole grid at that profit. Tell the user, who may have set take profits instead",
    id: "EA yang terhubung punya lagi target total grid ini ({target}): seluruh grid ditutup begitu untungnya mencapai angka itu, juga bila Anda sudah memasang TP.",
    en: "The connected EA has this grid's total target ({target}) again: it closes the whole grid once its profit gets there, also if you have set a TP since.",
  }),
  grid_target_unsure: wording<{ why: readonly Reason[] }>({
    ai: "No answer from MT5 ({why}). The profit target MAY have been set: check list_grids.",
    id: "MT5 tidak menjawab. Target total MUNGKIN sudah terpasang: periksa grid ini di MT5 sebelum memasangnya lagi.",
    en: "MT5 did not answer. The total profit target MAY have been set: check this grid in MT5 before setting it again.",
  }),
  grid_target_misses: wording<{ why: readonly Reason[] }>({
    ai: "this order belongs to its grid by its comment, but the EA doesn't know of it yet ({why}). The app tells it as soon as it can, and closes this order itself if the others close at the grid's profit target before",
    id: "Order ini bagian dari gridnya, tetapi EA belum mengenalnya: {why} ZUV memberitahunya begitu bisa. Bila target total tercapai sebelum itu, ZUV yang menutup order ini.",
    en: "This order belongs to its grid, but the EA doesn't know of it yet: {why} ZUV tells it as soon as possible. If the total target is reached before that, ZUV closes this order.",
  }),
  grid_target_simulated: wording({
    ai: "DRY_RUN: no order exists, so no profit target was set",
    id: "Simulasi: tidak ada order yang dibuat, jadi target total tidak terpasang.",
    en: "Simulation: no order was made, so no total profit target was set.",
  }),
  grid_unsent: wording({
    ai: "no order of the grid was sent",
    id: "Tidak ada order grid yang terkirim.",
    en: "No order of the grid was sent.",
  }),

  // One entry with several targets
  targets_too_small: wording<{ volume: number; n: number; share: number; least: number }>({
    ai: "{volume} lot over {n} targets is {share} lot per target, below the symbol minimum {least}; use fewer targets or more volume",
    id: "{volume} lot untuk {n} target menjadi {share} lot per target, di bawah minimum simbol ini ({least}). Kurangi target atau perbesar lot.",
    en: "{volume} lot over {n} targets is {share} lot per target, below this symbol's minimum ({least}). Use fewer targets or more lots.",
  }),
  /**
   * `unsent`: how many surely haven't left; none if the last one's answer was lost. `rest`: those, where others of the entry
   * have left; `too_many`: from the price of now, so many lots lose more than was to be risked. `over_limit`: instead of it,
   * where the limit on risk leaves no room for them.
   */
  /** `unsure`: beside the unsent ones, those whose answer was lost. */
  targets_unsent: wording<{
    /**
     * The size of the whole entry, and the base of the count told to the user. What is neither
     * unsent nor unsure has left: of 5 orders with 2 unsent and 1 unsure, 2 went out.
     */
    n: number;
    /**
     * At 0 the user wordings drop the whole counting clause, including the part about unsure
     * orders, and only the reasons are told.
     */
    unsent: number;
    /**
     * Kept apart from unsent because these orders may exist: counted as failed, they could be sent
     * a second time and double the position. Left out and 0 read the same.
     */
    unsure?: number;
    /**
     * Needs at least one reason. With none, the ai text would have nothing between its colon and
     * the full stop.
     */
    why: readonly Reason[];
    /**
     * Read by the ai wording alone, which makes a new call out of it. The volume is for all the
     * missing targets together, and tps lists their prices. With too_many set, the volume turns
     * from the size to send into a bound to stay below.
     */
    rest?: { volume: number; tps: readonly number[]; too_many?: true };
    /**
     * Also read by the ai wording alone, and without effect when rest is given, since the advice
     * on the missing part comes first.
     */
    over_limit?: true;
  }>({
    // Puts together the cause, a warning to check the positions, and at most one piece of advice
    // on what to send next. The check comes before the advice because some orders of the entry may
    // be open already. The counts n, unsent and unsure are not told here; the user wordings have
    // them.
    ai: ({ why, rest, over_limit }, say) => {
      // Without the flag this is undefined, which the ?? below passes over. The type allows true
      // but not false, and that matters: ?? would keep a false and print the word. The text starts
      // with a space because it follows a full stop.
      const left =
        over_limit &&
        " That limit holds for all targets together: send neither the missing part nor the whole entry again.";
      // Advises sending the missing part alone, since repeating the entry would open the orders
      // that did go out once more. A rest of 0.02 lot with targets 2010 and 2020 gives "volume
      // 0.02" and "tps [2010, 2020]"; with too_many it becomes "a volume below 0.02". The risk
      // parameters are to be left out because the volume now fixes the size.
      const alone =
        rest &&
        ` If the user still wants the missing part, send only that, not the whole entry again: the same call with ${rest.too_many ? "a volume below" : "volume"} ${rest.volume} (no risk_percent or risk_usd) and tps [${rest.tps.join(", ")}].`;
      // The sentence below puts its own full stop after the cause, so one at the very end is taken
      // off to avoid two in a row. Full stops between joined reasons stay: "A." and "B." become
      // "A.; B".
      const cause = why.map(say).join("; ").replace(/\.$/, "");
      // The advice on the missing part wins over the one on the limit, so if both were set only
      // the first would be told. With neither, the empty string keeps "undefined" out of the text.
      return `not every leg was sent: ${cause}. Check get_positions before doing anything else.${alone ?? left ?? ""}`;
    },
    // With 5 orders, 2 unsent and 1 unsure, the reasons are preceded by "2 dari 5 order tidak
    // berhasil, dan 1 lagi MUNGKIN sudah terkirim: ". The colon and space belong to the optional
    // clause, so with nothing unsent the text begins with the first reason.
    id: ({ n, unsent, unsure, why }, say) =>
      `${unsent > 0 ? `${unsent} dari ${n} order tidak berhasil${unsure ? `, dan ${unsure} lagi MUNGKIN sudah terkirim` : ""}: ` : ""}${why.map(say).join(" ")}`,
    // When nothing is surely unsent, the reasons alone have to make clear that an answer was lost,
    // because the text then adds nothing of its own. Neither the missing volume nor the limit is
    // told here, so a user who wants the rest has to get that from elsewhere.
    en: ({ n, unsent, unsure, why }, say) =>
      `${unsent > 0 ? `${unsent} of ${n} orders did not go through${unsure ? `, and ${unsure} more MAY have been sent` : ""}: ` : ""}${why.map(say).join(" ")}`,
  }),
  targets_ended_early: wording({
    ai: "an entry with several targets was still being sent when all of it was closed or cancelled: no more of it is sent",
    id: "Entry dengan beberapa target masih dikirim saat semuanya ditutup atau dibatalkan, jadi tidak ada lagi yang dikirim.",
    en: "An entry with several targets was still being sent when all of it was closed or cancelled, so no more of it is sent.",
  }),
  /** Of a grid, or an entry with several targets. */
  /** `by`: they were stopped out, or closed only in part. */
  ended_in_mt5: wording<{ tickets: readonly number[]; by?: keyof typeof ENDED }>({
    // A cause left out counts as "hand", so a caller that knows of a stop loss or a partial close
    // must pass it, or the user is told of a closing by hand. The allowed values are the keys of
    // ENDED: a cause added there is accepted at once, and needs its ai, id and en texts.
    ai: ({ tickets, by = "hand" }) =>
      `${ENDED[by].ai} while the rest was still being sent: ${firstOf(tickets)}. No more of it is sent`,
    // The phrase from ENDED opens the sentence, which is why its id and en texts begin with a
    // capital, while the ai ones don't.
    id: ({ tickets, by = "hand" }) =>
      `${ENDED[by].id} saat sisanya masih dikirim: ${firstOf(tickets)}. Tidak ada lagi yang dikirim.`,
    // One cause holds for the whole list. With "stop" it reads "Closed by the stop loss while the
    // rest was still being sent", so tickets that ended in different ways can't share one reason.
    en: ({ tickets, by = "hand" }) =>
      `${ENDED[by].en} while the rest was still being sent: ${firstOf(tickets)}. No more of it is sent.`,
  }),
  closed_after_others: wording<{ ticket: number }>({
    ai: "position {ticket} of this entry opened after all others had been closed, so the app has closed it, too. Tell the user",
    id: "Posisi #{ticket} baru terbuka setelah posisi lain dari entry ini ditutup, jadi ZUV menutupnya juga.",
    en: "Position #{ticket} opened only after the others of this entry had been closed, so ZUV has closed it, too.",
  }),
  targets_changed_early: wording({
    ai: "the stop loss or take profit of all that had come of an entry with several targets was removed while it was being sent: what was sent after that goes without it, too",
    id: "SL atau TP dihapus saat entry dengan beberapa target masih dikirim, jadi order sesudahnya juga tanpa itu.",
    en: "The SL or TP was removed while an entry with several targets was still being sent, so the orders after that go without it, too.",
  }),
  coming_cleared: wording<{ orders: number; level: "SL" | "TP" }>({
    ai: "more is still being sent of what this changes: the {orders} order(s) still to come go without their {level}, too",
    id: "Entry atau grid ini masih dikirim: {orders} order berikutnya juga tanpa {level}.",
    en: "This is still being sent. Orders still to come that go without their {level}, too: {orders}.",
  }),
  coming_kept: wording<{ orders: number; level: "SL" | "TP" }>({
    ai: "{orders} order(s) are still being sent and KEEP their {level}: look again once they have come, and tell the user",
    id: "Masih ada {orders} order yang sedang dikirim, dan {level}-nya TETAP terpasang. Periksa lagi setelah semuanya tiba.",
    en: "Orders still being sent that KEEP their {level}: {orders}. Check again once all have come.",
  }),
  turn_ended: wording({
    ai: "all positions were closed, or the waiting orders cancelled, while this order waited for its turn: it was not sent",
    id: "Semua posisi ditutup atau order menunggu dibatalkan saat order ini masih menunggu giliran, jadi tidak dikirim.",
    en: "All positions were closed or waiting orders cancelled while this order waited for its turn, so it was not sent.",
  }),
  coming_cancelled: wording<{ orders: number }>({
    ai: "more is still being sent of what this cancels: the {orders} order(s) still to come are not sent then",
    id: "Entry atau grid ini masih dikirim: {orders} order berikutnya ikut dibatalkan.",
    en: "This is still being sent. Orders still to come that are cancelled, too: {orders}.",
  }),
  /** Only some of the orders of their grid are cancelled. */
  coming_not_cancelled: wording<{ orders: number }>({
    ai: "the grid of these orders is still being sent, and this does NOT cancel the {orders} order(s) still to come: preview_grid_action does. Tell the user",
    id: "Grid dari order ini masih dikirim: {orders} order berikutnya TIDAK ikut dibatalkan.",
    en: "The grid of these orders is still being sent. Orders still to come that this does NOT cancel: {orders}.",
  }),
  /** Its first positions were closed, and it had been sent whole by then. */
  targets_opened_since: wording<{ tickets: readonly number[] }>({
    // These positions were not in the preview that the user agreed to, so they are reported as
    // still open and not counted among the closed ones. The assistant is asked to pass this on,
    // since the user may believe the whole entry is gone.
    ai: ({ tickets }) =>
      `more positions of the same entry opened after the preview, and are still open: ${firstOf(tickets)}. Tell the user`,
    // Says only that they opened in the meantime, without naming the preview as the ai wording
    // does.
    id: ({ tickets }) =>
      `Posisi lain dari entry yang sama terbuka sementara itu dan masih terbuka: ${firstOf(tickets)}.`,
    // Needs at least one ticket, as the sentence claims that more positions are open. Like the
    // other lists that go through firstOf, it leaves the formatting of the tickets to that
    // function.
    en: ({ tickets }) => `More positions of the same entry opened meanwhile and are still open: ${firstOf(tickets)}.`,
  }),
  targets_entries_full: wording<{ limit: "max_assistant_entries"; n: number; used: number; most: number }>({
    ai: "{n} targets need {n} entries; the assistant has {used} of {most}",
    id: "{n} target butuh {n} slot entry; asisten sudah memakai {used} dari {most}.",
    en: "{n} targets need {n} entries; the assistant already uses {used} of {most}.",
  }),
  targets_risk_after_change: wording<{ limit: "max_risk_per_trade_usd"; loss: number; most: number }>({
    ai: "with this change all targets of this entry together would lose {loss} USD at their stops; the limit is {most} USD per order, and an entry with several targets counts as one order",
    id: "Dengan perubahan ini semua target dari entry ini bersama-sama rugi {loss} USD kalau kena stop loss; batasnya {most} USD per order, dan entry dengan beberapa target dihitung satu order.",
    en: "With this change all targets of this entry together lose {loss} USD if they hit their stop loss; the limit is {most} USD per order, and an entry with several targets counts as one order.",
  }),
  targets_risk_with_rest: wording<{ limit: "max_risk_per_trade_usd"; loss: number; most: number }>({
    ai: "this is the missing part of an entry with several targets, which together with it would lose {loss} USD at the stops; the limit is {most} USD per order, and an entry with several targets counts as one order",
    id: "Ini bagian yang belum terkirim dari entry dengan beberapa target. Bersama bagian ini entry itu rugi {loss} USD kalau kena stop loss; batasnya {most} USD per order, dan entry dengan beberapa target dihitung satu order.",
    en: "This is the missing part of an entry with several targets. With it, that entry loses {loss} USD if it hits its stop loss; the limit is {most} USD per order, and an entry with several targets counts as one order.",
  }),
  targets_hour_full: wording<{ limit: "max_orders_per_hour"; n: number; sent: number; most: number }>({
    ai: "{n} targets are {n} orders; {sent} were sent in the last hour, or validated in DRY_RUN, and the limit is {most}",
    id: "{n} target berarti {n} order. Order satu jam terakhir: {sent}, termasuk yang hanya divalidasi di simulasi. Batasnya {most} per jam.",
    en: "{n} targets are {n} orders. Orders in the last hour: {sent}, including any that simulation only validated. The limit is {most} per hour.",
  }),
  targets_risk_too_small: wording<{ n: number; asked: string; least: number }>({
    ai: "the risk is too small for this stop and {n} target(s): it gives {asked} lot, and each target needs at least {least}. Use fewer targets, a closer stop or more risk",
    id: "Risiko terlalu kecil untuk stop ini dan {n} target: hasilnya {asked} lot, sedangkan tiap target butuh paling sedikit {least}. Kurangi target, dekatkan stop, atau perbesar risiko.",
    en: "The risk is too small for this stop and {n} target(s): it gives {asked} lot, and each target needs at least {least}. Use fewer targets, a closer stop or more risk.",
  }),
};

/** "Buy limit" for "BUY LIMIT". */
function named(order: string): string {
  // The first character is kept as it is and only the rest is changed, so the capital must already
  // be there: "SELL STOP" becomes "Sell stop", but "sell stop" stays in lower case. An empty
  // string comes back empty. Just the Indonesian wordings use it, where the order's name opens the
  // sentence.
  return order.charAt(0) + order.slice(1).toLowerCase();
}
