/*
 * Holds the sentences that explain what the user's risk limits refuse or warn about, keyed by
 * reason. Each entry is written three times: `ai` instructs the assistant, while `id` and `en`
 * address the user in Indonesian and English, so the `ai` text may name tools and parameters that
 * the other two leave out. Nothing is checked or calculated here: a caller picks the key and hands
 * over finished figures, and the type argument of `wording` fixes which values that key needs.
 * Plain entries are templates with {name} places. Entries that choose between phrases, join a list
 * or reformat a value are functions, and some of them share the small lookups above the table.
 */
import { quotable } from "../outside-ai.ts";
import { wibMoment } from "../wib.ts";
import { aisText } from "./permissions.ts";
import { moment, money, number, wording } from "./wording.ts";

/** Where a margin level, or an equity, then stands to the broker's margin call. */
const towardsCall = (figure: number, call: number) =>
  figure > call
    ? { ai: "close to", id: "Hampir margin call", en: "Close to a margin call" }
    : { ai: "which reaches", id: "Kena margin call", en: "A margin call" };

/**
 * Gives the opposite side of a hedge. The hedge wording is handed the side that stays open and
 * looks up here the side that is being closed: for `side` BUY the text speaks of closing the SELL.
 * `as const` keeps the values as the literals "SELL" and "BUY".
 */
const AGAINST = { BUY: "SELL", SELL: "BUY" } as const;
/**
 * Endings for a sentence about positions left open. The keys say how many of them have a stop
 * loss, so `all` adds nothing and `none` is the worst case. Each ending that isn't empty brings
 * its own comma and space, so it must follow the last word directly, before the full stop. There
 * is no `ai` ending: the text for the AI takes the English one.
 */
const WITHOUT_STOP = {
  all: { id: "", en: "" },
  some: { id: ", sebagian tanpa SL", en: ", partly without a stop loss" },
  none: { id: ", tanpa SL", en: ", without a stop loss" },
} as const;

/** `left`: the minutes for which the pause around this release still runs. */
export interface NewsPause {
  /**
   * A literal type: the value is the name of the settings field, not its minutes. The number the
   * user has set travels in `pause`. Neither of the two sentences that use this type prints the
   * name.
   */
  limit: "news_block_minutes";
  /**
   * The currency that the news concerns, as in "high-impact news for USD". It says nothing about
   * the currency of the account.
   */
  currency: string;
  /**
   * The title of the release. The AI reads it between quotation marks, which set it apart from the
   * instructions around it; the user reads it in brackets.
   */
  event: string;
  /**
   * The distance to the release, without a direction. `news_ahead` says "is 10 min away" and
   * `news_past` says "was 10 min ago" of the same 10, so the caller must pick the key that fits
   * and pass a positive number. A negative one would read as "-10 min ago".
   */
  minutes: number;
  /**
   * The length of the pause on one side of the release. The user's sentences say "before and after
   * it", so 30 here means a window of 60 minutes in all, with the release in the middle.
   */
  pause: number;
  /**
   * Not printed by either news sentence, but required all the same. With a `pause` of 30, a
   * release that is 10 minutes ahead leaves 10 + 30 = 40 minutes, and one that was 10 minutes ago
   * leaves 30 - 10 = 20.
   */
  left: number;
}

/**
 * What the user's own risk limits refuse of a new order or a change. `limit` names the field of the limits. Those ending in
 * "_now" are found when the order is confirmed: something has changed since its preview.
 */
export const LIMIT_REASONS = {
  volume_above_limit: wording<{ limit: "max_lot_per_order"; volume: number; most: number }>({
    ai: "volume {volume} is above the limit of {most} lot per order",
    id: "Lot {volume} melebihi batas {most} lot per order.",
    en: "{volume} lot is above the limit of {most} lot per order.",
  }),
  symbol_not_allowed: wording<{ limit: "allowed_symbols"; symbol: string; allowed: readonly string[] }>({
    ai: "{symbol} is not in the allowed symbols ({allowed})",
    id: "{symbol} tidak termasuk simbol yang diizinkan ({allowed}).",
    en: "{symbol} is not among the allowed symbols ({allowed}).",
  }),
  symbol_not_allowed_now: wording<{ limit: "allowed_symbols"; symbol: string; allowed: readonly string[] }>({
    ai: "{symbol} is not in the allowed symbols any more ({allowed})",
    id: "{symbol} tidak lagi termasuk simbol yang diizinkan ({allowed}).",
    en: "{symbol} is no longer among the allowed symbols ({allowed}).",
  }),
  entries_full: wording<{ limit: "max_assistant_entries"; entries: number; most: number }>({
    ai: "the assistant already has {entries} entries; the limit is {most}",
    id: "Asisten sudah punya {entries} entry; batasnya {most}.",
    en: "The assistant already has {entries} entries; the limit is {most}.",
  }),
  entries_full_now: wording<{ limit: "max_assistant_entries"; entries: number; most: number }>({
    ai: "the assistant now has {entries} entries; the limit is {most}",
    id: "Asisten sekarang sudah punya {entries} entry; batasnya {most}.",
    en: "The assistant now has {entries} entries; the limit is {most}.",
  }),
  ea_entries_short: wording<{ n: number; used: number; most: number }>({
    ai: "{n} orders need {n} entries; the assistant has {used} of {most}, the EA limit InpMaxEntries",
    id: "{n} order butuh {n} slot entry; asisten sudah memakai {used} dari {most}, batas di EA (Max open entries).",
    en: "{n} orders need {n} entries; the assistant already uses {used} of {most}, the limit in the EA (Max open entries).",
  }),
  limits_unseen: wording({
    ai: "the file of the risk limits was lost, so new orders wait until the user has checked and saved the limits in the settings",
    id: "File batas risiko hilang, jadi order baru menunggu. Periksa batasnya di Pengaturan, bagian Order dan risiko, lalu simpan.",
    en: "The file of your risk limits was lost, so new orders wait. Check the limits in Settings, under Orders and risk, then save them.",
  }),
  /** `account`: the one of the same login, on another server, that has limits of its own. */
  limits_left_behind: wording<{ account: string; most: number }>({
    ai: "the risk limits that the user has set for {account} alone do NOT hold on this account: it has the same login on another server, as after a broker has renamed its server. Here the default limits hold, up to {most} lots for each order. Tell the user: limits for this account are set in Settings > MT5 accounts",
    id: "Batas risiko khusus {account} tidak berlaku di akun ini: login-nya sama, tapi servernya lain. Yang berlaku batas bawaan, sampai {most} lot per order. Atur batas akun ini di Pengaturan > Akun MT5.",
    en: "The risk limits of {account}'s own don't hold on this account: the login is the same, but the server is another. The default limits hold, up to {most} lot for each order. Set limits for this account in Settings > MT5 accounts.",
  }),
  hourly_orders_full: wording<{ limit: "max_orders_per_hour"; sent: number; most: number }>({
    ai: "{sent} orders were sent in the last hour, or validated in DRY_RUN; the limit is {most} per hour",
    id: "Order satu jam terakhir: {sent}, termasuk yang hanya divalidasi di simulasi. Batasnya {most} per jam.",
    en: "Orders in the last hour: {sent}, including any that simulation only validated. The limit is {most} per hour.",
  }),
  conditional_hour_full: wording<{ limit: "max_orders_per_hour"; most: number }>({
    ai: "the EA was holding back new orders when the condition came true, because the orders of the hour had been used up (the limit is {most} per hour); the order was not sent",
    id: "Saat syaratnya terpenuhi, EA sedang menahan order baru karena jatah order per jam (batasnya {most}) sudah terpakai, jadi order tidak dikirim.",
    en: "When its condition came true, the EA was holding back new orders because the orders of the hour (the limit is {most}) had been used up, so the order was not sent.",
  }),
  // The expert counts in the account's currency.
  conditional_above_risk: wording<{ limit: "max_risk_per_trade_usd"; loss: number; most: number; currency: string }>({
    ai: "loss at the stop is {loss} {currency}; the limit is {most} {currency} per order",
    id: "Rugi di stop loss {loss} {currency}; batasnya {most} {currency} per order.",
    en: "The loss at the stop is {loss} {currency}; the limit is {most} {currency} per order.",
  }),
  /** `most` is in USD. */
  conditional_above_day: wording<{ limit: "max_daily_loss_usd"; loss: number; currency: string; most: number }>({
    ai: "from the price of that moment the loss at the stop is {loss} {currency}; with the open positions and waiting orders, that could pass the daily loss limit of {most} USD",
    id: "Dari harga saat itu, rugi di stop loss {loss} {currency}. Bersama posisi yang terbuka dan order yang menunggu, itu bisa melewati batas rugi harian {most} USD.",
    en: "From the price at that moment, the loss at the stop is {loss} {currency}. With the open positions and waiting orders, that could pass the daily loss limit of {most} USD.",
  }),
  /** `most` is in USD. */
  conditional_beyond_day: wording<{ limit: "max_daily_loss_usd"; loss: number; currency: string; most: number }>({
    ai: "the assistant was {loss} {currency} down when the condition came true; with the loss at this order's stop and those of the other waiting orders, that could pass the daily loss limit of {most} USD",
    id: "Saat syaratnya terpenuhi, hasil asisten hari itu −{loss} {currency}. Bersama rugi di stop loss order ini dan order lain yang menunggu, itu bisa melewati batas rugi harian {most} USD.",
    en: "When its condition came true, the assistant was {loss} {currency} down that day. With the losses at the stops of this order and the others that wait, that could pass the daily loss limit of {most} USD.",
  }),
  conditional_day_loss: wording<{ limit: "max_daily_loss_usd"; loss: number; most: number; currency: string }>({
    ai: "the assistant is {loss} {currency} down today; the daily limit is {most} {currency}",
    id: "Hasil asisten hari ini −{loss} {currency}; batas rugi harian {most} {currency}.",
    en: "The assistant is {loss} {currency} down today; the daily limit is {most} {currency}.",
  }),
  nearer_is_new: wording({
    ai: "moved nearer to the price, a waiting order must pass the limits of a new one; it can always be moved away or cancelled",
    id: "Order pending yang digeser mendekati harga diperiksa seperti order baru. Menjauhkan atau membatalkannya selalu bisa.",
    en: "A pending order that is moved nearer to the price is checked like a new one. It can always be moved away or cancelled.",
  }),
  outside_hours: wording<{ limit: "trading_hours_wib"; hours: string }>({
    ai: "new orders are only allowed {hours} WIB",
    // Indonesian writes clock times with a dot, so this one language needs a function while the
    // others keep the colon in a template. `replaceAll` matters because a range holds more than
    // one colon: "08:00-17:00" becomes "08.00-17.00", where `replace` would change only the first.
    id: ({ hours }) => `Order baru hanya boleh pukul ${hours.replaceAll(":", ".")} WIB.`,
    en: "New orders are only allowed {hours} WIB.",
  }),
  /** Of an order that may wait for longer than the hours last. */
  fills_outside_hours: wording<{ hours: string }>({
    ai: "while it waits, a pending order can still fill outside the user's hours for new orders ({hours} WIB), unless expires_in_minutes ends it before",
    // The same change from colon to dot as in `outside_hours`. This is a warning and not a
    // refusal, so its values carry no `limit`. Only the AI's text mentions expires_in_minutes, as
    // that is a parameter the AI can set; the user is told just the consequence.
    id: ({ hours }) => `Order pending tetap bisa terisi di luar jam order baru (${hours.replaceAll(":", ".")} WIB).`,
    en: "A pending order can still fill outside the new order hours ({hours} WIB).",
  }),
  /** Of a conditional order that is valid for longer than the hours last. */
  conditional_outlasts_hours: wording<{ hours: string }>({
    ai: "it stays valid after the user's hours for new orders ({hours} WIB) have ended, but can only be sent within them: if its condition comes true outside them, nothing is sent and this order is over. Tell the user",
    // The hours get their dots here too. The sentence has to keep two things apart: the order
    // stays valid after the hours end, yet a condition that comes true outside them uses the order
    // up without sending it. Unlike a pending order, which can still fill outside the hours, this
    // one is then over.
    id: ({ hours }) =>
      `Order ini hanya bisa terkirim pada jam order baru (${hours.replaceAll(":", ".")} WIB). Bila syaratnya terpenuhi di luar jam itu, order gugur.`,
    en: "This order can only be sent within the new order hours ({hours} WIB). If its condition comes true outside them, it ends unsent.",
  }),
  news_ahead: wording<NewsPause>({
    ai: 'high-impact news for {currency} ("{event}") is {minutes} min away; no new orders within {pause} min of it',
    id: "Berita besar {currency} ({event}) {minutes} menit lagi. Order baru dijeda {pause} menit sebelum dan sesudahnya.",
    en: "High-impact {currency} news ({event}) is {minutes} min away. New orders pause for {pause} min before and after it.",
  }),
  news_past: wording<NewsPause>({
    ai: 'high-impact news for {currency} ("{event}") is {minutes} min ago; no new orders within {pause} min of it',
    id: "Berita besar {currency} ({event}) {minutes} menit lalu. Order baru dijeda {pause} menit sebelum dan sesudahnya.",
    en: "High-impact {currency} news ({event}) was {minutes} min ago. New orders pause for {pause} min before and after it.",
  }),
  /** Of an order that may still wait when the pause around this release begins. */
  fills_in_news_pause: wording<{ currency: string; event: string; at: string }>({
    // Built by a function because two values need work first. The event title comes from outside
    // the app, so it goes through `quotable` before it stands between quotation marks in a text
    // that an AI reads. `at` is a string, while `wibMoment` is given the milliseconds from
    // `Date.parse`. A string that can't be parsed gives NaN there, so `at` must be a full date and
    // time.
    ai: ({ currency, event, at }) =>
      `while it waits, a pending order can still fill during the user's pause around high-impact ${currency} news ("${quotable(event)}", ${wibMoment(Date.parse(at))} WIB), unless expires_in_minutes ends it before`,
    // For the user the time goes through `moment`, which takes the string as it is, so there is no
    // `Date.parse` here. No time zone is written beside it, whereas the AI's text names WIB
    // itself.
    id: ({ currency, event, at }) =>
      `Order pending tetap bisa terisi selama jeda berita (${currency}: ${event}, ${moment(at)}).`,
    // Keep this in step with the Indonesian text: currency, title and time stand in the same order
    // in both. The advice on expires_in_minutes is left to the AI's text, since it names a
    // parameter the user never fills in by that name.
    en: ({ currency, event, at }) =>
      `A pending order can still fill during the news pause (${currency}: ${event}, ${moment(at)}).`,
  }),
  news_awaited: wording<{ limit: "news_block_minutes"; pause: number }>({
    ai: "MT5 has not told its news calendar yet, so the user's pause of {pause} min around news may hold now: try again in some seconds",
    id: "MT5 belum mengirim kalender beritanya, jadi jeda {pause} menit sekitar berita besar mungkin berlaku sekarang. Coba lagi beberapa detik lagi.",
    en: "MT5 hasn't sent its news calendar yet, so the pause of {pause} min around high-impact news may hold now. Try again in some seconds.",
  }),
  news_unread: wording<{ limit: "news_block_minutes"; pause: number }>({
    ai: "the news calendar of MT5 is empty or cannot be read, so the pause of {pause} min around news is not kept; MT5 loads it once its Calendar tab has been opened",
    id: "Kalender berita MT5 kosong atau tidak terbaca, jadi jeda {pause} menit sekitar berita besar tidak dijaga. Buka tab Calendar di Toolbox MT5 satu kali supaya datanya terunduh.",
    en: "The news calendar of MT5 is empty or can't be read, so the pause of {pause} min around high-impact news is not kept. Open the Calendar tab in MT5's Toolbox once to load it.",
  }),
  spread_above_limit: wording<{ limit: "max_spread_points"; spread: number; most: number }>({
    ai: "spread is {spread} points; the limit is {most}",
    id: "Spread sedang {spread} point; batasnya {most} point. Tunggu spread mengecil.",
    en: "The spread is {spread} points; the limit is {most}. Wait for it to narrow.",
  }),
  spread_above_limit_now: wording<{ limit: "max_spread_points"; spread: number; most: number }>({
    ai: "spread is now {spread} points; the limit is {most}",
    id: "Spread sekarang {spread} point; batasnya {most} point. Tunggu spread mengecil.",
    en: "The spread is now {spread} points; the limit is {most}. Wait for it to narrow.",
  }),

  // The loss at the stop
  stop_loss_required: wording<{ limit: "max_risk_per_trade_usd"; most: number }>({
    ai: "a stop loss is required: the limit is {most} USD of risk per order",
    id: "Order ini wajib memakai stop loss: batas risiko {most} USD per order.",
    en: "This order needs a stop loss: the limit is {most} USD of risk per order.",
  }),
  stop_loss_must_stay: wording<{ limit: "max_risk_per_trade_usd"; most: number }>({
    ai: "the stop loss cannot be removed: the limit is {most} USD of risk per order",
    id: "Stop loss tidak boleh dihapus: batas risiko {most} USD per order.",
    en: "The stop loss can't be removed: the limit is {most} USD of risk per order.",
  }),
  risk_above_limit: wording<{ limit: "max_risk_per_trade_usd"; loss: number; most: number }>({
    ai: "loss at the stop is {loss} USD; the limit is {most} USD per order",
    id: "Rugi di stop loss {loss} USD; batasnya {most} USD per order.",
    en: "The loss at the stop is {loss} USD; the limit is {most} USD per order.",
  }),
  risk_from_trigger_above_limit: wording<{ limit: "max_risk_per_trade_usd"; loss: number; most: number }>({
    ai: "the limit price of this stop-limit order is not known, so neither is its loss at the stop; from the trigger price it would be {loss} USD, and the limit is {most} USD per order",
    id: "Harga limit order ini tidak diketahui, jadi rugi di stop loss juga tidak. Dari harga trigger {loss} USD; batasnya {most} USD per order.",
    en: "The limit price of this order isn't known, so neither is its loss at the stop. From the trigger price it would be {loss} USD; the limit is {most} USD per order.",
  }),
  risk_above_limit_now: wording<{ limit: "max_risk_per_trade_usd"; loss: number; most: number }>({
    ai: "the price moved: loss at the stop is now {loss} USD; the limit is {most} USD per order",
    id: "Harga sudah bergerak: rugi di stop loss sekarang {loss} USD; batasnya {most} USD per order.",
    en: "The price has moved: the loss at the stop is now {loss} USD; the limit is {most} USD per order.",
  }),
  risk_at_new_stop: wording<{ limit: "max_risk_per_trade_usd"; loss: number; most: number }>({
    ai: "loss at the new stop would be {loss} USD; the limit is {most} USD per order",
    id: "Rugi di stop loss yang baru menjadi {loss} USD; batasnya {most} USD per order.",
    en: "The loss at the new stop would be {loss} USD; the limit is {most} USD per order.",
  }),
  risk_lost_already: wording<{ lost: number }>({
    ai: "{lost} USD of that limit is used up: parts of this trade have closed at a loss",
    id: "{lost} USD dari batas itu sudah terpakai, karena sebagian trade ini sudah ditutup rugi.",
    en: "{lost} USD of that limit is used up, as parts of this trade have closed at a loss.",
  }),
  risk_not_in_usd: wording<{ limit: "max_risk_per_trade_usd"; currency: string }>({
    ai: "max_risk_per_trade_usd is set but {currency} cannot be converted to USD",
    id: "Batas risiko per order terpasang, tetapi {currency} tidak bisa dihitung ke USD.",
    en: "The limit on risk per order is set, but {currency} can't be converted to USD.",
  }),
  risk_unknown: wording<{ symbol: string }>({
    ai: "the broker gave no tick value for {symbol}, so the risk of this order cannot be worked out; try again in a moment",
    id: "Broker belum memberi nilai tick {symbol}, jadi risiko order ini belum bisa dihitung. Coba lagi sebentar lagi.",
    en: "The broker has given no tick value for {symbol} yet, so the risk of this order can't be worked out. Try again in a moment.",
  }),
  risk_of_change_unknown: wording<{ symbol: string }>({
    ai: "the broker gave no tick value for {symbol}, so the risk of this change cannot be worked out; try again in a moment",
    id: "Broker belum memberi nilai tick {symbol}, jadi risiko perubahan ini belum bisa dihitung. Coba lagi sebentar lagi.",
    en: "The broker has given no tick value for {symbol} yet, so the risk of this change can't be worked out. Try again in a moment.",
  }),
  risk_unknown_now: wording({
    ai: "the risk of this order cannot be worked out any more; run the preview again",
    id: "Risiko order ini tidak bisa dihitung lagi. Buat preview baru.",
    en: "The risk of this order can't be worked out any more. Make a new preview.",
  }),
  no_stop_loss: wording({
    ai: "no stop loss: the loss on this position is not limited",
    id: "Tanpa stop loss: rugi posisi ini tidak terbatas.",
    en: "No stop loss: the loss on this position is not limited.",
  }),
  stop_beyond_equity: wording<{ loss: number; equity: number; currency: string }>({
    ai: "the broker's stop-out comes before this stop: the loss there is {loss} {currency}, more than the equity of {equity} {currency} bears beside the margin in use. Check the volume and the stop",
    id: "Stop-out broker datang lebih dulu: rugi di stop ini {loss} {currency}, dan bersama margin serta posisi lain itu lebih dari yang bisa ditanggung ekuitas {equity} {currency}. Periksa lot dan SL-nya.",
    en: "The broker's stop-out comes before this stop: the loss there is {loss} {currency}, and with the margin and your other positions that is more than an equity of {equity} {currency} can bear. Check the lot and the SL.",
  }),
  large_share_at_stop: wording<{ loss: number; currency: string; percent: number }>({
    ai: "the stop loses {loss} {currency}, {percent}% of the account's equity. Check the volume and the stop, and that no percent, dollars and cents were mixed up",
    id: "Rugi di stop loss {loss} {currency}, yaitu {percent}% dari ekuitas akun. Periksa lot dan SL-nya.",
    en: "The loss at the stop is {loss} {currency}, which is {percent}% of the account's equity. Check the lot and the SL.",
  }),
  /** For lots that were worked out from a risk. */
  stop_just_neared: wording<{ volume: number; distance: number; before: number }>({
    ai: "the price has come near this stop since you last read it: {distance} away now, {before} then. So the risk gives more lots, {volume} in all, and a small move loses all of it. Check the price and the stop",
    id: "Harga sudah mendekati SL ini: jaraknya tinggal {distance}, tadi {before}. Jadi lot dari risikonya membesar menjadi {volume}. Periksa harga dan SL-nya.",
    en: "The price has come near this SL: {distance} away now, {before} before. So the lot for this risk has grown to {volume}. Check the price and the SL.",
  }),
  stop_far: wording<{ sl: number; price: number }>({
    ai: "the stop loss {sl} lies very far from the price now ({price}) and protects next to nothing. It is a price, not a distance",
    id: "SL {sl} sangat jauh dari harga sekarang ({price}) dan hampir tidak melindungi apa pun. Isi SL dengan harga, bukan jarak atau pips.",
    en: "The SL {sl} is very far from the price now ({price}) and protects next to nothing. Enter the SL as a price, not as a distance or pips.",
  }),
  entry_far: wording<{ at: number; price: number }>({
    ai: "the order waits at {at}, very far from the price now ({price}), and may never fill. Check its digits",
    id: "Harga order {at} sangat jauh dari harga sekarang ({price}) dan mungkin tidak pernah tercapai. Periksa angkanya.",
    en: "The order price {at} is very far from the price now ({price}) and may never be reached. Check the number.",
  }),
  target_far: wording<{ tp: number; price: number }>({
    ai: "the target {tp} lies very far from the price now ({price}) and may never be reached. Check its digits",
    id: "TP {tp} sangat jauh dari harga sekarang ({price}) dan mungkin tidak pernah tercapai. Periksa angkanya.",
    en: "The TP {tp} is very far from the price now ({price}) and may never be reached. Check the number.",
  }),
  near_margin_call: wording<{ level: number; call: number }>({
    // The phrase from `towardsCall` sits in the middle of the sentence here, which is why its `ai`
    // form is a fragment such as "close to". With a call at 100, a level of 120 gives "close to
    // the broker's margin call at 100%", while 100 or 80 gives "which reaches": a level equal to
    // the call counts as reached. The figures go in unformatted.
    ai: ({ level, call }) =>
      `once filled this leaves a margin level of ${level}%, ${towardsCall(level, call).ai} the broker's margin call at ${call}%. Check the volume`,
    // For the user the phrase opens the sentence and is followed by a colon, so the `id` and `en`
    // forms in `towardsCall` start with a capital and can stand alone. A change to one of them
    // must still read well in all the sentences that begin with it.
    id: ({ level, call }) =>
      `${towardsCall(level, call).id}: setelah ini terisi, margin level tinggal ${number(level)}%, dan margin call broker di ${number(call)}%. Periksa lotnya.`,
    // `towardsCall` must get the bare numbers, as it compares them; `number` is applied only where
    // they are printed. Swapping the two arguments would still compile and would turn the verdict
    // round: 120 against 100 is "close", 100 against 120 is a margin call.
    en: ({ level, call }) =>
      `${towardsCall(level, call).en}: once this is filled, the margin level is down to ${number(level)}%, and the broker's margin call is at ${number(call)}%. Check the lot.`,
  }),
  near_margin_call_in_money: wording<{ equity: number; call: number; currency: string }>({
    // For a margin call that is set as an amount of money and not as a percentage. `call` is then
    // in the account's currency, like `equity`, and the same comparison works because both have
    // one unit: an equity of 1050 against 1000 is "close to", and 1000 against 1000 "reaches".
    // Unlike the percentage version, this one speaks of the equity as it is and not of what
    // filling the order leaves.
    ai: ({ equity, call, currency }) =>
      `the account's equity is ${equity} ${currency}, ${towardsCall(equity, call).ai} the broker's margin call at ${call} ${currency}. Check the volume`,
    // Amounts go through `money` here, where the percentage version uses `number`. The currency is
    // written after each of them, as the account's need not be USD.
    id: ({ equity, call, currency }) =>
      `${towardsCall(equity, call).id}: equity akun ${money(equity)} ${currency}, dan margin call broker di ${money(call)} ${currency}. Periksa lotnya.`,
    // The verdict comes first and the two amounts after it, so the user can check one against the
    // other. Both must be in `currency`: nothing is converted here, and a call in another currency
    // would give a wrong verdict without any error.
    en: ({ equity, call, currency }) =>
      `${towardsCall(equity, call).en}: the account's equity is ${money(equity)} ${currency}, and the broker's margin call is at ${money(call)} ${currency}. Check the lot.`,
  }),
  /** A close takes away what went against these lots, or has done so. `stops`: how many of their positions have a stop loss. */
  hedge_loosened: wording<{
    /**
     * One symbol for the whole sentence: a hedge here is a BUY and a SELL on the same symbol, so a
     * close that loosens hedges on two symbols needs this wording twice.
     */
    symbol: string;
    /**
     * The side that stays open, not the side of the position being closed. Passing the closed side
     * would name both sides the wrong way round, since the other one is derived from it through
     * `AGAINST`.
     */
    side: "BUY" | "SELL";
    /**
     * The lots that are left with nothing against them. If 0.5 lots of BUY stood against 0.5 of
     * SELL and the SELL closes, this is the 0.5 of BUY.
     */
    volume: number;
    /**
     * Limited to the keys of `WITHOUT_STOP`, so a new case must be added there first, with both
     * its languages. If two of three positions left open have a stop loss, the value is "some".
     */
    stops: keyof typeof WITHOUT_STOP;
    /**
     * Left out or false while the close is only proposed, true once it has been done. Only the
     * AI's text reads it; the user's sentences are worded so that they hold before and after the
     * close.
     */
    isClosed?: boolean;
  }>({
    // One text serves both moments, and `isClosed` switches the verb, the tense and the last
    // request together. For a proposed close with `side` BUY, `volume` 0.5 and `stops` "none" on
    // EURUSD it reads: "this closes the SELL that holds a BUY on EURUSD (a hedge): BUY 0.5 then
    // stands open by itself, without a stop loss. Tell the user before they agree". Once it has
    // closed, "before they agree" is dropped, as there is nothing left to agree to.
    ai: ({ symbol, side, volume, stops, isClosed }) =>
      `this ${isClosed ? "has closed" : "closes"} the ${AGAINST[side]} that ${isClosed ? "held" : "holds"} a ${side} on ${symbol} (a hedge): ${side} ${volume} ${isClosed ? "now" : "then"} stands open by itself${WITHOUT_STOP[stops].en}. Tell the user${isClosed ? "" : " before they agree"}`,
    // Says what is left open rather than what was done, so it needs no tense and no `isClosed`.
    // The ending from `WITHOUT_STOP` has to come right before the full stop, because it begins
    // with a comma.
    id: ({ symbol, side, volume, stops }) =>
      `Tanpa ${AGAINST[side]} ini yang menahannya, ${side} ${number(volume)} lot ${symbol} terbuka sendirian${WITHOUT_STOP[stops].id}.`,
    // `AGAINST[side]` is the position being closed and `side` the one left behind, so with `side`
    // SELL this begins "Without this BUY to hold it, SELL ...". With `stops` "all" the ending is
    // empty and the sentence closes after "by itself".
    en: ({ symbol, side, volume, stops }) =>
      `Without this ${AGAINST[side]} to hold it, ${side} ${number(volume)} lot ${symbol} stands open by itself${WITHOUT_STOP[stops].en}.`,
  }),
  hedge_margin_grows: wording<{ level: number; call: number }>({
    // `level` is an upper bound, which "at most" tells the reader. That makes the stricter phrase
    // certain: if even the highest possible level is at or below the call, the margin call is
    // reached. It needs a wording of its own beside `near_margin_call`, because here a close
    // brings the level down, which a user would not expect, and no volume can be advised against.
    ai: ({ level, call }) =>
      `this closes one side of a hedge, and what stays open on the other then takes its full margin: that leaves a margin level of ${level}% at most, ${towardsCall(level, call).ai} the broker's margin call at ${call}%. Tell the user before they agree`,
    // The same verdict opens this sentence as in the warning for a new order, but the cause is
    // explained after it: the side that stays open takes its full margin once the other side is
    // gone. "paling tinggi" carries the upper bound and must not be lost in a rewording.
    id: ({ level, call }) =>
      `${towardsCall(level, call).id}: ini menutup satu sisi hedge, dan sisi yang tetap terbuka lalu memakai margin penuh. Margin level tinggal paling tinggi ${number(level)}%, dan margin call broker di ${number(call)}%.`,
    // With a `level` of 90 and a `call` of 100 this begins "A margin call: this closes one side of
    // a hedge"; with 130 it begins "Close to a margin call". Both figures are percentages and must
    // not be mixed with the amounts of `near_margin_call_in_money`.
    en: ({ level, call }) =>
      `${towardsCall(level, call).en}: this closes one side of a hedge, and the side that stays open then takes its full margin. That leaves a margin level of ${number(level)}% at most, and the broker's margin call is at ${number(call)}%.`,
  }),
  /** Beside the broker's refusal, which gives no figures. */
  order_margin_lacking: wording<{ margin: number; free: number; currency: string }>({
    ai: "this order takes about {margin} {currency} of margin, and only {free} {currency} is free",
    id: "Order ini butuh margin sekitar {margin} {currency}, padahal yang bebas hanya {free} {currency}. Kecilkan lotnya.",
    en: "This order takes about {margin} {currency} of margin, and only {free} {currency} is free. Make the lot smaller.",
  }),
  order_margin_short: wording<{ margin: number; free: number; currency: string }>({
    ai: "once the price gets there this order takes {margin} {currency} of margin, and only {free} would be free: the broker would drop it, and it would open nothing",
    id: "Saat harganya tercapai, order ini butuh margin {margin} {currency}, padahal yang bebas saat itu hanya {free} {currency}: broker bisa membatalkannya tanpa membuka posisi.",
    en: "When its price comes, this order takes {margin} {currency} of margin, and only {free} {currency} will be free by then: the broker may drop it without opening anything.",
  }),

  // The day's loss
  day_loss_reached: wording<{
    /**
     * Names the field of the limits, as in the other refusals, and is not printed by this wording.
     * The four figures below it are all stated in USD, so they must be converted before they get
     * here.
     */
    limit: "max_daily_loss_usd";
    /**
     * How far the assistant is down, as a positive number. The sentences add the direction
     * themselves: "down" in English and a minus sign in Indonesian. A loss of 120 is passed as
     * 120; -120 would show two minus signs.
     */
    loss: number;
    /**
     * The settled part of the day's result. It covers charged costs as well as closed trades, as
     * the text says, so it can differ from zero on a day when no trade has closed.
     */
    closed: number;
    /**
     * The part that still moves with the price. It is why a refusal can end before the day does:
     * the user's text says that new orders are refused until the loss is smaller or a new day
     * begins. `day_loss_reached_now` gives the total without these two parts.
     */
    floating: number;
    /**
     * The limit itself, positive like `loss`, so that the reader can compare the two directly: 120
     * down against a limit of 100.
     */
    most: number;
  }>({
    ai: "the assistant is {loss} USD down today (closed trades and charged costs {closed}, floating {floating}); the daily limit is {most} USD",
    id: "Hasil asisten hari ini −{loss} USD (trade tertutup dan biaya {closed} USD, floating {floating} USD); batas rugi harian {most} USD. Order baru ditolak sampai rugi itu mengecil atau hari baru mulai menurut jam broker.",
    en: "The assistant is {loss} USD down today (closed trades and costs {closed} USD, floating {floating} USD); the daily limit is {most} USD. New orders are refused until the loss is smaller or a new day begins on the broker's clock.",
  }),
  day_loss_reached_now: wording<{ limit: "max_daily_loss_usd"; loss: number; most: number }>({
    ai: "the assistant is now {loss} USD down today; the daily limit is {most} USD",
    id: "Hasil asisten hari ini sekarang −{loss} USD; batas rugi harian {most} USD. Order baru ditolak sampai rugi itu mengecil atau hari baru mulai menurut jam broker.",
    en: "The assistant is now {loss} USD down today; the daily limit is {most} USD. New orders are refused until the loss is smaller or a new day begins on the broker's clock.",
  }),
  day_loss_waiting: wording<{ orders: number }>({
    ai: "the daily limit does not hold back what already waits at the broker: {orders} pending order(s) can still fill; preview_cancel_order takes one away",
    id: "Batas rugi harian tidak menahan order yang sudah menunggu di broker. Order pending yang masih bisa terisi: {orders}. Batalkan yang tidak Anda inginkan.",
    en: "The daily loss limit does not hold back orders that already wait at the broker. Pending orders that can still fill: {orders}. Cancel those that you do not want.",
  }),
  day_loss_at_stops: wording<{ limit: "max_daily_loss_usd"; loss: number; most: number; unstopped: number }>({
    // `unstopped` counts the positions and orders without a stop loss, whose loss has no fixed
    // end, so the total is only a lower figure for them. The extra sentence hangs on that count: 0
    // is falsy and adds nothing, while 2 adds ". 2 of them have no stop loss and may lose more".
    // The main sentence has no full stop of its own, so the addition brings one.
    ai: ({ loss, most, unstopped }) =>
      `with this stop and those of the open positions and pending orders hit, the assistant would be ${loss} USD down today; the daily limit is ${most} USD${unstopped ? `. ${unstopped} of them have no stop loss and may lose more` : ""}`,
    // The minus sign is typed in front of `money(loss)`, so `loss` must be positive here as well.
    // The main sentence ends with its full stop in this language, and the addition therefore
    // starts with a space and not with a full stop as in the AI's text.
    id: ({ loss, most, unstopped }) =>
      `Kalau stop loss ini dan milik posisi serta order pending yang lain kena, hasil asisten hari ini menjadi −${money(loss)} USD; batas rugi harian ${money(most)} USD.${unstopped ? ` Yang tanpa stop loss (${unstopped}) bisa rugi lebih banyak.` : ""}`,
    // States what would happen if every stop were hit, not what has been lost: the day may still
    // be in profit when this refuses an order. The count stands in brackets, so the sentence needs
    // no separate form for one position.
    en: ({ loss, most, unstopped }) =>
      `If this stop loss and those of the other positions and pending orders are hit, the assistant will be ${money(loss)} USD down today; the daily limit is ${money(most)} USD.${unstopped ? ` Those without a stop loss (${unstopped}) may lose more.` : ""}`,
  }),
  /** `at`: where the positions and orders of its symbol that have no stop are counted to. */
  day_loss_none_left: wording<{
    /**
     * The refusal for an order that has no stop loss itself. `day_loss_at_stops` can't serve,
     * since it begins from "this stop". With no stop there is no loss to add for the new order, so
     * the question is only whether the others leave anything of the limit.
     */
    limit: "max_daily_loss_usd";
    /**
     * The day's result if the stops of what is already open or pending are hit, as a positive
     * number of USD. The order being refused is not part of it.
     */
    loss: number;
    /**
     * The daily limit in USD. The text claims that nothing of it is left, so this wording fits
     * only when `loss` has come up to it.
     */
    most: number;
    /**
     * Printed only together with `at`; given alone, it changes nothing in the text. The type lets
     * each be left out, so the caller must keep them paired: `at` without `symbol` would print "on
     * undefined".
     */
    symbol?: string;
    /**
     * A price, and not an amount of money. It is tested for truth, so leaving it out and passing 0
     * have the same effect: the remark in brackets is dropped.
     */
    at?: number;
  }>({
    // The remark explains how positions without a stop loss could enter a sum of losses at stops.
    // With `symbol` EURUSD and `at` 1.08 it adds " (on EURUSD, what has none is counted at 1.08)";
    // without `at` the sentence runs on unbroken, because the space before the bracket belongs to
    // the remark.
    ai: ({ loss, most, symbol, at }) =>
      `an order without a stop loss needs something left of the daily limit: with the stops of the open positions and pending orders hit${at ? ` (on ${symbol}, what has none is counted at ${at})` : ""}, the assistant would be ${loss} USD down today; the daily limit is ${most} USD`,
    // Two formatters are used side by side: `number` for `at`, which is a price, and `money` for
    // the loss and the limit. The minus sign is again written here, so `loss` comes in without
    // one.
    id: ({ loss, most, symbol, at }) =>
      `Batas rugi harian tidak bersisa untuk order tanpa stop loss. Kalau semua stop loss posisi dan order pending kena${at ? ` (di ${symbol}, yang tanpa stop loss dihitung sampai ${number(at)})` : ""}, hasil asisten hari ini menjadi −${money(loss)} USD; batas rugi harian ${money(most)} USD.`,
    // The first sentence gives the verdict and the second the sum behind it, so that the user sees
    // that the order fails for lack of a stop loss and not for its volume. The bracket falls
    // inside the condition, before the comma, and must stay there for the sentence to read on when
    // it is left out.
    en: ({ loss, most, symbol, at }) =>
      `Nothing of the daily loss limit is left for an order without a stop loss. If the stop losses of all positions and pending orders are hit${at ? ` (on ${symbol}, those without one are counted at ${number(at)})` : ""}, the assistant will be ${money(loss)} USD down today; the daily limit is ${money(most)} USD.`,
  }),
  /** For an AI that would send it by itself. */
  user_loosens_stop: wording<{ limit: "max_daily_loss_usd"; most: number }>({
    ai: "removing this stop or moving it away could let the day's loss pass the limit of {most} USD, so only the user can send that, not an AI. Nothing was sent. Tell them: where the app's window shows its slip, they can send it there; else they change the stop themselves. Closing and tightening stops still work",
    id: "Menghapus atau menjauhkan SL ini bisa membuat rugi hari ini melewati batas {most} USD, jadi AI tidak bisa mengirimnya sendiri. Hanya Anda yang bisa.",
    en: "Removing this SL or moving it away could take the day's loss past the limit of {most} USD, so an AI can't send that by itself. Only you can.",
  }),
  /** For an AI that would send a new order by itself. */
  user_opens_beyond_day: wording<{ limit: "max_daily_loss_usd"; most: number }>({
    ai: "this order could take the day's loss past the limit of {most} USD, so only the user can send it, not an AI. Tell them: where the app's window shows the slip of a preview, they can send it there. A smaller lot, a nearer stop, or closing something makes room. Closing and tightening stops still work",
    id: "Order ini bisa membuat rugi hari ini melewati batas {most} USD, jadi AI tidak bisa mengirimnya sendiri. Hanya Anda yang bisa.",
    en: "This order could take the day's loss past the limit of {most} USD, so an AI can't send it by itself. Only you can.",
  }),
  /** For an AI's new order without a stop, a moment after it was told the above of one with a stop. */
  stop_left_out: wording<{ limit: "max_daily_loss_usd"; symbol: string; side: "BUY" | "SELL"; most: number }>({
    ai: "a moment ago your {side} order on {symbol} was held because the day's loss could pass the limit of {most} USD at its stop, and this one has no stop at all. So for some minutes only the user can send it, not an AI. Tell them: where the app's window shows the slip of a preview, they can send it there. An order with a smaller lot or a nearer stop, so that it fits, still works",
    id: "Order {side} {symbol} dari AI barusan tertahan karena di SL-nya rugi hari ini bisa melewati batas {most} USD, dan order ini tidak punya SL sama sekali. Jadi AI tidak bisa mengirimnya sendiri. Hanya Anda yang bisa.",
    en: "An AI's {side} order on {symbol} was held a moment ago because its SL could take the day's loss past the limit of {most} USD, and this one has no SL at all. So an AI can't send it by itself. Only you can.",
  }),
  /** For an AI that would remove it by itself, or move it away. */
  users_own_stop: wording<{ tickets: readonly number[] }>({
    // Needs a function because a template can't join a list. Tickets 101 and 102 read "101, 102"
    // here, without a "#", the bare form that the AI's other texts use too. The list must not be
    // empty, or the sentence would name no position. It also tells the AI what still works,
    // closing and tightening, so that it doesn't take this for a ban on any change.
    ai: ({ tickets }) =>
      `the user has set the stop of ${tickets.join(", ")} themselves, so only they can remove it or move it away, not an AI. Nothing was sent. Tell them: where the app's window shows its slip, they can send it there; else they change the stop themselves. Closing and tightening stops still work`,
    // For the user each ticket gets its "#" before the list is joined, giving "#101, #102";
    // putting one "#" before the joined list would mark only the first. The tickets skip `number`,
    // as they are identifiers and not quantities.
    id: ({ tickets }) =>
      `SL ${tickets.map((ticket) => `#${ticket}`).join(", ")} Anda pasang sendiri, jadi AI tidak bisa menghapus atau menjauhkannya sendiri. Hanya Anda yang bisa.`,
    // Speaks to the user as the one who set the stop, so it fits only tickets whose stop the user
    // placed. Stops that were set by an AI have the next wording, and a mixed change needs the
    // tickets split between the two.
    en: ({ tickets }) =>
      `You have set the SL of ${tickets.map((ticket) => `#${ticket}`).join(", ")} yourself, so an AI can't remove it or move it away by itself. Only you can.`,
  }),
  /** These AIs have set them a moment ago. */
  others_own_stop: wording<{ tickets: readonly number[]; ais: readonly string[] }>({
    // Differs from `users_own_stop` in how long it holds: the text says "for some minutes", as the
    // stop was set by another AI just now, while the user's own stop has no such end. `aisText` is
    // told which of the three readers it writes for, so its argument must match the key it stands
    // under.
    ai: ({ tickets, ais }) =>
      `${aisText(ais, "ai")} has set the stop of ${tickets.join(", ")} a moment ago, so for some minutes only the user can remove it or move it away, not another AI. Nothing was sent. Tell them: where the app's window shows its slip, they can send it there; else they change the stop themselves. Closing and tightening stops still work`,
    // The names of the AIs come last in this clause, after "oleh", so the list is written with
    // "id" to suit the sentence around it. The tickets and the names are two separate lists: with
    // several of each, the text doesn't say which AI set which stop.
    id: ({ tickets, ais }) =>
      `SL ${tickets.map((ticket) => `#${ticket}`).join(", ")} baru saja dipasang oleh ${aisText(ais, "id")}, jadi AI lain tidak bisa menghapus atau menjauhkannya sendiri. Hanya Anda yang bisa.`,
    // "another AI" is the point of this sentence: the block concerns AIs other than those named,
    // and the user can still make the change. Both lists need at least one entry to give a whole
    // sentence.
    en: ({ tickets, ais }) =>
      `The SL of ${tickets.map((ticket) => `#${ticket}`).join(", ")} was set a moment ago by ${aisText(ais, "en")}, so another AI can't remove it or move it away by itself. Only you can.`,
  }),
  /** For an AI's new order. `at`: where its user had the stop of what an AI has just closed or cancelled. */
  wider_than_ended: wording<{ ticket: number; at: number }>({
    ai: "the user had put the stop of {ticket} at {at} themselves before an AI ended it a moment ago, and this order's stop isn't as near to its own price as that one was. So for some minutes only the user can send it, not an AI. Tell them: where the app's window shows its slip, they can send it there. An order whose stop lies no further from its price still works",
    // `ticket` and `at` belong to the trade that has ended, not to the new order, and no figure is
    // given for the new order's own stop. What is compared is the distance from stop to price: an
    // old stop 20 points from its price and a new one 30 points away leads here, even if the new
    // stop is the better price. Only `at` goes through `number`.
    id: ({ ticket, at }) =>
      `SL #${ticket} Anda pasang sendiri di ${number(at)} sebelum diakhiri AI barusan, dan jarak SL order ini dari harganya lebih jauh. Jadi AI tidak bisa mengirimnya sendiri. Hanya Anda yang bisa.`,
    // "further from its price" keeps the comparison to distances, since the two orders may have
    // different entry prices. The way out, an order whose stop lies no further away, is told only
    // to the AI, which is the one that can send such an order.
    en: ({ ticket, at }) =>
      `You had put the SL of #${ticket} at ${number(at)} yourself before an AI ended it a moment ago, and this order's SL is further from its price. So an AI can't send it by itself. Only you can.`,
  }),
  day_loss_with_waiting: wording<{ limit: "max_daily_loss_usd"; loss: number; most: number; orders: number }>({
    ai: "if the other waiting conditional orders ({orders}) are sent too and every stop is hit, the assistant would be {loss} USD down today; the daily limit is {most} USD. Those that come true once the day has no room left for their stop are refused: tell the user",
    id: "Kalau order bersyarat lain yang menunggu ({orders}) juga terkirim dan semua stop loss kena, hasil asisten hari ini menjadi −{loss} USD; batas rugi harian {most} USD. Yang syaratnya terpenuhi saat batas itu tidak cukup lagi akan ditolak.",
    en: "If the other waiting conditional orders ({orders}) are sent too and every stop loss is hit, the assistant will be {loss} USD down today; the daily limit is {most} USD. Those whose condition comes true when the limit has no room left are refused.",
  }),
  day_deals_missing: wording<{ limit: "max_daily_loss_usd"; deals: number }>({
    ai: "the history in MT5 lacks {deals} of today's deals that this app knows of, so the daily loss limit cannot be checked. MT5 may still be loading them: try again in a moment. If they stay away: History tab > right click > All History in MT5. Closing, cancelling and tightening stops still work",
    id: "History di MT5 belum memuat semua deal hari ini (kurang {deals}), jadi batas rugi harian belum bisa diperiksa. Coba lagi sebentar lagi. Kalau tetap begitu, buka tab History di MT5, klik kanan, pilih All History.",
    en: "The history in MT5 doesn't hold all of today's deals yet ({deals} missing), so the daily loss limit can't be checked. Try again in a moment. If it stays so, open the History tab in MT5, right-click, and choose All History.",
  }),
  day_loss_not_in_usd: wording<{ limit: "max_daily_loss_usd"; currency: string }>({
    ai: "max_daily_loss_usd is set but {currency} cannot be converted to USD",
    id: "Batas rugi harian terpasang, tetapi {currency} tidak bisa dihitung ke USD.",
    en: "The limit on the day's loss is set, but {currency} can't be converted to USD.",
  }),

  // Entries of others
  position_of_others: wording<{ limit: "manage_foreign_positions"; ticket: number; magic: number }>({
    ai: "position {ticket} was not opened by the assistant (magic {magic}); managing other entries is switched off",
    id: 'Posisi #{ticket} bukan milik asisten (dibuka manual atau oleh EA lain). Nyalakan "Kelola juga entry manual dan milik EA lain" di Pengaturan kalau ingin mengubahnya.',
    en: 'Position #{ticket} is not the assistant\'s (opened by hand or by another EA). Switch on "Also manage manual entries and those of other EAs" in Settings if you want to change it.',
  }),
  order_of_others: wording<{ limit: "manage_foreign_positions"; ticket: number; magic: number }>({
    ai: "order {ticket} was not placed by the assistant (magic {magic}); managing other entries is switched off",
    id: 'Order #{ticket} bukan milik asisten (dibuka manual atau oleh EA lain). Nyalakan "Kelola juga entry manual dan milik EA lain" di Pengaturan kalau ingin mengubahnya.',
    en: 'Order #{ticket} is not the assistant\'s (placed by hand or by another EA). Switch on "Also manage manual entries and those of other EAs" in Settings if you want to change it.',
  }),
  positions_of_others: wording<{ limit: "manage_foreign_positions" }>({
    ai: "none of these positions was opened by the assistant; managing other entries is switched off",
    id: 'Posisi-posisi ini bukan milik asisten. Nyalakan "Kelola juga entry manual dan milik EA lain" di Pengaturan kalau ingin menutupnya.',
    en: 'None of these positions is the assistant\'s. Switch on "Also manage manual entries and those of other EAs" in Settings if you want to close them.',
  }),
};
