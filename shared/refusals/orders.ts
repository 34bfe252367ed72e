/*
 * Holds the texts that refuse, warn about or report on an order, a close or a change, each as `ai`
 * for an assistant and as `id` and `en` for a person. The helpers above the table turn tickets,
 * volumes, levels and conditions into phrases that several entries share; the caller's choice of
 * words or of a number formatter fits them to the reader. An entry is a text with {names} or a
 * function of the same values, and `wording` takes both. Some entries carry other reasons in `why`
 * and render them inside their own text. Nothing keeps state, so what is said depends only on the
 * key and the values given.
 */
import { type Condition, type ConditionedOrder, conditionedOrder, conditionText } from "../condition-text.ts";
import { fill } from "../i18n/translator.ts";
import { aisText, senderText } from "./permissions.ts";
import { firstOf, money, number, type Reason, wording } from "./wording.ts";

/**
 * Printed in the texts as it stands, in capitals; `crossed` alone lowers it.
 */
type Side = "BUY" | "SELL";
/**
 * Serves both as a value and as the word that a reader sees. level_removed has its own lower-case
 * pair, because there the word is also the parameter that an AI has to leave out.
 */
type Level = "SL" | "TP";

/** A level on the wrong side of a price. */
export interface Crossed {
  /**
   * Which of the two is misplaced. It is printed first, so the same sentence serves a stop loss
   * and a take profit.
   */
  level: Level;
  /**
   * The price of the level itself. With 2410 here, 2400 in `price` and a BUY, a stop loss lies too
   * high and level_too_high fits.
   */
  at: number;
  /**
   * What the level is compared with. In level_above_price and level_below_price the text calls
   * this the current price; level_too_high and level_too_low name it without saying that.
   */
  price: number;
  /**
   * Decides which way round is wrong: a BUY has its stop loss below and its take profit above, a
   * SELL the reverse. The texts only print it, so the caller must have picked the entry that
   * matches.
   */
  side: Side;
}

/** Orders of one type that are open or wait. */
export interface HeldOrders {
  /** As MetaTrader names it, such as BUY_LIMIT. */
  type: string;
  /** Of all together. */
  volume: number;
  /**
   * Named to an AI, which needs them for its next call. The phrase for a person, built by `held`,
   * leaves them out.
   */
  tickets: readonly number[];
  /** Of those that wait. */
  prices: readonly number[];
}

/** An order that is sent once its condition comes true, as an AI or its user has set it. */
export interface WaitingConditional {
  /**
   * An AI gets this number, as cancel_automation is what removes such an order. The person's text
   * doesn't show it.
   */
  id: number;
  /**
   * Doesn't bring its symbol into the texts: `conditionals` hands that over separately, so a list
   * of these must belong to one symbol.
   */
  order: ConditionedOrder;
  /**
   * For an AI its `type` and `level` are printed raw; for a person conditionText words it.
   */
  condition: Condition;
}

/** What still waits of an order that has filled in part. */
export interface OrderRest {
  /**
   * In the texts about partly filled orders the same number names the order that waits and the
   * position that its filled part has opened. So an AI can use it for either, depending on which
   * tool it calls.
   */
  ticket: number;
  /**
   * Not the size that was first ordered: of 1 lot with 0.4 filled, this is 0.6.
   */
  volume: number;
  symbol: string;
}

/** 0 is none. */
export interface RestChange {
  /**
   * One entry for each level that changes, so a change of both needs two entries in the list.
   */
  level: Level;
  /**
   * Printed as "none" when it is 0, which makes a change from 0 to 1.07 read as a level that is
   * newly set.
   */
  from: number;
  /**
   * 0 here means that the level is removed from the waiting rest.
   */
  to: number;
}

/** A level that its user has set themselves, or removed, and that an AI moves `to` another price; 0 is none. */
export interface MovedLevel {
  /**
   * Also looked up in CHANGED for the Indonesian name, so a value added here needs its key there.
   * The automatic stop is no choice here, as changes_users_auto_stop speaks of that.
   */
  what: "price" | "stop loss" | "take profit";
  /**
   * They share one `now` and one `to`. Tickets whose levels differ can't be told in one reason.
   */
  tickets: readonly number[];
  /**
   * The price that was last chosen, not the one in force: that is `stands` if the two differ. 0
   * says that the level was removed on purpose, and turns "put" into "removed" in the texts.
   */
  now: number;
  /**
   * 0 takes the level away. It says nothing when `stays` is set, since then the order's price
   * moves and the level doesn't.
   */
  to: number;
  /** Where it stands by now, if a rule or an AI has moved it since. */
  stands?: number;
  /** Another AI has put it there a moment ago, not its user. */
  ai?: string;
  /** Of a stop that is loosened: it isn't sent for an AI. */
  held?: true;
  /** It stays, and the order's price moves away from it. */
  stays?: true;
}

/** Orders whose answers were lost, and that never arrived. */
export interface AbsentOrders {
  symbol: string;
  side: Side;
  /**
   * At least 1. Exactly 1 picks the singular wording, and anything else the plural with the number
   * in it.
   */
  count: number;
  /** They may not be the latest that were lost. */
  others: boolean;
}

/** A single order that was on its way when the program ended, or those of a grid or an entry with several targets. */
export interface CutOrders {
  /**
   * Printed in the middle of the phrase, between the volume and the price.
   */
  symbol: string;
  /** Older versions didn't note a grid's. */
  side?: Side;
  /** How many were to go. */
  n: number;
  /** Of a single one. */
  type?: string;
  /**
   * Left out of the phrase when it is missing, as it is for a group whose members may differ.
   */
  volume?: number;
  /**
   * Shown only for an order that waits. A market order's price is dropped by cutText even if it is
   * given.
   */
  price?: number;
}

/** A close, a cancel or a change that was on its way when the program ended; "several" were to go one after another. */
export interface CutDeed {
  /**
   * Picks the sentence in cut_deed_unsure. An AI gets the bare word.
   */
  what: "close" | "cancel" | "change" | "several";
  /** Empty or "*" for several. */
  symbol: string;
  /** Of one that isn't "several". */
  tickets: readonly number[];
}

/**
 * Joins the symbol and the tickets with a space and drops whichever is missing. "*" turns into
 * `false` and an empty symbol is falsy already, so both disappear in the filter; with no tickets
 * either, the result is an empty text.
 */
const deedSubject = ({ symbol, tickets }: CutDeed): string =>
  [symbol !== "*" && symbol, tickets.length > 0 && firstOf(tickets)].filter(Boolean).join(" ");

/** Alike in both languages. */
function cutText({ symbol, side, n, type = "market", volume, price }: CutOrders, say = number): string {
  // `false` for a market order, which is also what a missing `type` counts as. Anything else is
  // made readable: "stop_limit" becomes "STOP LIMIT". The price below hangs on this value as well.
  const waits = type !== "market" && type.replaceAll("_", " ").toUpperCase();
  // Parts that don't apply are falsy and are filtered out, so no double space is left. A single
  // BUY limit of 0.1 EURUSD at 1.08, said with String, gives "BUY LIMIT 0.1 EURUSD @ 1.08"; three
  // SELL orders with nothing else known give "3 × SELL EURUSD". The count is shown only above 1.
  const what = [n > 1 && `${n} ×`, side, waits, volume && say(volume), symbol, waits && price && `@ ${say(price)}`];
  return what.filter(Boolean).join(" ");
}

/**
 * English only, and in lower case at the start, as the ai texts begin that way; order_absent
 * raises the first letter for a person. `others` keeps the text from claiming that these were the
 * latest: two of them give "2 other BUY orders of EURUSD whose answers were lost".
 */
function absentText({ symbol, side, count, others }: AbsentOrders): string {
  if (count === 1) return `${others ? "another" : "the latest"} ${side} order of ${symbol} whose answer was lost`;
  return `${others ? `${count} other` : `the latest ${count}`} ${side} orders of ${symbol} whose answers were lost`;
}

/**
 * The keys are the English names, which the ai and en texts print directly, and the values are the
 * Indonesian ones. The keys also make up the type of `what` in changed_since and
 * level_changed_by_others, so a new line here widens what those two accept.
 */
const CHANGED = {
  price: "Harga order",
  "stop loss": "Stop loss",
  "take profit": "Take profit",
  "automatic stop": "Stop otomatis",
};

/**
 * A distance of 0 means that this part of the rule is off, and it is left out: `be_trigger` 5 with
 * `trail` 0 gives "break-even 5". An empty array vanishes in flatMap while a string stays one
 * item. With both at 0 the result is empty, which is why changes_users_auto_stop tests for that
 * before it calls. An AI gets the distances by String, a person by `number`.
 */
const ruleText = (rule: { be_trigger: number; trail: number }, say: (distance: number) => string = String): string =>
  (
    [
      ["break-even", rule.be_trigger],
      ["trailing", rule.trail],
    ] as const
  )
    .flatMap(([part, distance]) => (distance > 0 ? `${part} ${say(distance)}` : []))
    .join(", ");

/**
 * For a person. `at` is the word before the prices, "di" or "at", and is the only thing that
 * differs between the two languages. No orders give an empty text.
 */
const held = (symbol: string, orders: readonly HeldOrders[], at: string): string =>
  orders
    .map(({ type, volume, prices }) => {
      // MetaTrader's underscores are taken out for reading: BUY_LIMIT becomes BUY LIMIT. heldForAi
      // keeps them.
      const order = `${type.replaceAll("_", " ")} ${number(volume)} lot ${symbol}`;
      // No prices means that these orders are open and don't wait, so no price is told. With
      // several, the volume is still the sum: 0.2 lot at two prices is not 0.2 at each.
      return prices.length > 0 ? `${order} ${at} ${prices.map(number).join(" / ")}` : order;
    })
    .join(", ");

/**
 * For a person, in both languages: unlike `held` it takes no word for "at", since conditionText
 * does all the wording. The symbol is joined to each order here, before the condition is added.
 */
const conditionals = (symbol: string, orders: readonly WaitingConditional[]): string =>
  orders.map(({ order, condition }) => conditionText(conditionedOrder(order, symbol), condition)).join(", ");

/**
 * Either list may be empty. Its text is then empty too and the filter drops it, so no comma is
 * left hanging. What is open or waits at the broker comes first, conditional orders after it.
 */
const heldAndSet = (
  symbol: string,
  orders: readonly HeldOrders[],
  set: readonly WaitingConditional[],
  at: string,
): string => [held(symbol, orders, at), conditionals(symbol, set)].filter(Boolean).join(", ");

/**
 * Returns a list and not one text, so that callers can put it behind heldForAi's phrase and join
 * everything with " and ". An empty list then adds nothing at all.
 */
const conditionalsForAi = (symbol: string, orders: readonly WaitingConditional[]): string[] =>
  orders.map(({ id, order: { side, type: kind, volume }, condition: { type, level } }) => {
    // The order and its condition both have a `type`, hence the name `kind` for the order's. A
    // limit order of 0.1 reads "BUY LIMIT 0.1 EURUSD on", followed by the condition's type and
    // level and the id.
    return `${side} ${kind.toUpperCase()} ${volume} ${symbol} on ${type} ${level} (id ${id})`;
  });

/**
 * The counterpart of `held` for an AI: names and numbers stay raw and the tickets are added. A
 * BUY_LIMIT of 0.2 waiting at 1.08 begins "BUY_LIMIT 0.2 EURUSD waiting at 1.08 " and ends with
 * its ticket in brackets. The space after the prices belongs to the optional part, so an open
 * position gets no double space. An empty list gives an empty text, which added_to and
 * replaces_deleted avoid by testing the length first.
 */
const heldForAi = (symbol: string, orders: readonly HeldOrders[]): string =>
  orders
    .map(
      ({ type, volume, tickets, prices }) =>
        `${type} ${volume} ${symbol} ${prices.length > 0 ? `waiting at ${prices.join(", ")} ` : ""}(${firstOf(tickets)})`,
    )
    .join(" and ");

/**
 * Closes the ai texts of adds_to_recent and adds_to_held. It is put behind a full stop and has
 * none at its own end. The tool names must match those that an AI can really call, as it is told
 * to use them in place of this order.
 */
const ADDS_FOR_AI =
  "This order adds to that, and is no way to change it. To make a position smaller use preview_close_position with the lots to close, to move its stop loss or take profit preview_modify_position; to move a waiting order preview_modify_order, to remove it preview_cancel_order. Keep this one only if the user wants both";

/**
 * Takes the text once, when the table is built, and gives back the function that gets the values
 * later. It is there for what has to happen to the values first: both prices go through `number`,
 * and the side is lowered to "buy" or "sell". The ai texts beside it are plain ones instead.
 */
const crossed =
  (text: string) =>
  ({ level, at, price, side }: Crossed) =>
    fill(text, { level, at: number(at), price: number(price), side: side.toLowerCase() });

/** What is there where a close, cancel or change never came to the broker. */
const UNDONE = {
  position: { ai: "position # is still open", id: "posisi # masih terbuka.", en: "position # is still open." },
  order: { ai: "order # still waits", id: "order # masih menunggu.", en: "order # still waits." },
  filled: {
    ai: "order # has been filled meanwhile, and its position is open",
    id: "order # sudah terisi, dan posisinya terbuka.",
    en: "order # has been filled meanwhile, and its position is open.",
  },
  closed: {
    ai: "position # was closed otherwise",
    id: "posisi # ditutup dengan cara lain.",
    en: "position # was closed in another way.",
  },
  cancelled: {
    ai: "order # was cancelled by another request",
    id: "order # dibatalkan oleh permintaan lain.",
    en: "order # was cancelled by another request.",
  },
  levels: {
    ai: "it has changed nothing of #",
    id: "tidak ada yang diubahnya di #.",
    en: "it has changed nothing of #.",
  },
} as const;

/** Of a position or an order, which alone has a price that can be moved; 0 where there is none. */
export interface StandingLevels {
  /**
   * Missing for a position. Both that and 0 leave the price out of the text.
   */
  price?: number;
  /**
   * 0 is told as missing, not left out: that there is no stop loss is news in itself.
   */
  sl: number;
  tp: number;
}

/**
 * The caller brings the words of its language for the order's price and for a missing level. With
 * "price", "no" and String, `sl` 1.07 and `tp` 0 give "SL 1.07, no TP", and a price of 1.08 puts
 * "price 1.08" in front.
 */
function levelsText({ price, sl, tp }: StandingLevels, ofPrice: string, without: string, say = number): string {
  // Object.entries keeps the order in which the keys are written, so SL is told before TP. The
  // keys are also the printed names.
  const stops = Object.entries({ SL: sl, TP: tp }).map(([name, at]) =>
    at ? `${name} ${say(at)}` : `${without} ${name}`,
  );
  // The empty array that stands for a missing price disappears in `flat`, so the list doesn't
  // begin with a comma.
  return [price ? `${ofPrice} ${say(price)}` : [], ...stops].flat().join(", ");
}

/** What is open against an order. `untold`: nobody knows whether this is a netting account, where it would reduce that. */
export interface Opposite {
  symbol: string;
  /**
   * The direction of what is open, so the order that is being judged goes the other way.
   */
  held: "BUY" | "SELL";
  /**
   * What is open, not the size of the new order, which these texts don't mention.
   */
  volume: number;
  untold?: boolean;
}

/** What is wrong with an order or a change by itself, whatever the limits are. */
export const ORDER_REASONS = {
  // The order's shape
  netting_untold: wording<{ symbol: string }>({
    ai: "the installed ZUV EA doesn't tell whether this is a netting account. If it is, every order that fills changes the one {symbol} position and may replace its stop loss and take profit, so the loss can be larger than told here: ask the user, who can see it in MetaTrader or install EA 1.27",
    id: "EA yang terpasang tidak memberi tahu apakah ini akun netting. Kalau ya, tiap order yang terisi mengubah satu posisi {symbol} yang sama dan bisa mengganti SL dan TP-nya, jadi ruginya bisa lebih besar daripada yang tertera di sini. Pasang EA 1.27 agar pasti.",
    en: "The installed EA doesn't tell whether this is a netting account. If it is, every order that fills changes the same {symbol} position and can replace its SL and TP, so the loss can be larger than shown here. Install EA 1.27 to be sure.",
  }),
  netting_levels: wording<{ symbol: string }>({
    ai: "this is a netting account: once this order fills, its stop loss and take profit replace those of the whole {symbol} position, and a level that it doesn't have is removed there",
    id: "Ini akun netting: begitu order ini terisi, SL dan TP-nya berlaku untuk seluruh posisi {symbol}. SL atau TP yang tidak ada di order ini hilang dari posisi itu.",
    en: "This is a netting account: once this order fills, its SL and TP hold for the whole {symbol} position. An SL or TP that this order doesn't have is gone from that position.",
  }),
  /** Of an open position's levels. */
  netting_waits: wording<{ symbol: string; tickets: readonly number[] }>({
    // A function because the tickets are a list that `firstOf` has to turn into text. They are the
    // waiting orders whose fill would overwrite the levels, not the position that is being
    // changed; the advice at the end is about those orders.
    ai: ({ symbol, tickets }) =>
      `this is a netting account, and these levels won't last: once ${firstOf(tickets)} fills, the stop loss and take profit of that order replace those of the whole ${symbol} position, and a level that it doesn't have is removed there. Change or cancel the order as well, if the user wants that`,
    // Tells the person to change or cancel the waiting order too, where the AI is told to do so
    // only if the user wants it.
    id: ({ symbol, tickets }) =>
      `Ini akun netting: begitu order menunggu ${firstOf(tickets)} terisi, SL dan TP order itu berlaku untuk seluruh posisi ${symbol}. SL atau TP yang tidak ada di order itu hilang dari posisi ini. Ubah atau batalkan juga order itu.`,
    en: ({ symbol, tickets }) =>
      `This is a netting account: once the waiting order ${firstOf(tickets)} fills, its SL and TP hold for the whole ${symbol} position. An SL or TP that the order doesn't have is gone from this position. Change or cancel that order, too.`,
  }),
  /** Of what an open position loses or wins at its levels. */
  netting_replaces: wording<{ symbol: string }>({
    ai: "this is a netting account: a waiting {symbol} order that fills before these levels are reached replaces them by its own stop loss and take profit, or removes them, so the loss can be larger than at this stop loss",
    id: "Akun netting: order {symbol} yang menunggu mengganti SL dan TP posisinya begitu terisi, atau menghapusnya. Ruginya bisa lebih besar.",
    en: "Netting account: a waiting {symbol} order replaces the SL and TP of the position once it fills, or removes them. The loss can be larger.",
  }),
  /** After an order that was sent or had waited while nobody knew. */
  netting_shown: wording({
    ai: "orders that filled have shown that this is a netting account: they changed the position that was open, and may have replaced or removed its stop loss and take profit. Look in get_positions now and tell the user. New orders are refused here from now on",
    id: "Ini akun netting: order yang terisi mengubah posisi yang sudah terbuka, dan bisa mengganti atau menghapus SL dan TP-nya. Periksa SL dan TP posisi Anda sekarang. Mulai sekarang order baru tidak dikirim di sini.",
    en: "This is a netting account: orders that filled have changed the position that was open, and may have replaced or removed its SL and TP. Check the SL and TP of your positions now. No new orders are sent here from now on.",
  }),
  netting_takes_off: wording<{ symbol: string }>({
    ai: "this is a netting account: while the {symbol} position is open, this order only takes lots off it as it fills, or closes it, so it has no result of its own at its stop loss and take profit",
    id: "Ini akun netting: selama posisi {symbol} masih terbuka, order ini hanya mengurangi atau menutupnya, jadi tidak ada hasil sendiri di SL dan TP-nya.",
    en: "This is a netting account: while the {symbol} position is open, this order only reduces or closes it, so it has no result of its own at its SL and TP.",
  }),
  order_still_out: wording<{ symbol: string; side: Side }>({
    ai: "an earlier {side} order of {symbol} had no answer yet when this preview was made: if it goes through, there will be two. Look in get_positions and get_pending_orders, and send this one only if the user wants both",
    id: "Saat preview ini dibuat, order {side} {symbol} sebelumnya belum dijawab. Kalau itu terkirim, jadinya dua: kirim yang ini hanya kalau Anda mau keduanya.",
    en: "An earlier {side} order of {symbol} had no answer yet when this preview was made. If it goes through, there will be two: send this one only if you want both.",
  }),
  order_arrived: wording<{ symbol: string; side: Side; tickets: readonly number[] }>({
    // Here the fate of the earlier order is settled, unlike in order_still_out, so its tickets can
    // be named. What remains is whether the user wants a second one: sending this order now
    // certainly makes it an addition.
    ai: ({ symbol, side, tickets }) =>
      `an earlier ${side} order of ${symbol} whose answer was lost did go through: ${firstOf(tickets)}. Send this one only if the user wants another`,
    // Speaks of adding to what is there, since the earlier order is known to have arrived.
    id: ({ symbol, side, tickets }) =>
      `Order ${side} ${symbol} sebelumnya, yang jawabannya hilang, ternyata sudah terkirim: ${firstOf(tickets)}. Kirim yang ini hanya kalau Anda mau menambah.`,
    en: ({ symbol, side, tickets }) =>
      `An earlier ${side} order of ${symbol}, whose answer was lost, did go through: ${firstOf(tickets)}. Send this one only if you want another.`,
  }),
  /** Beside one that did arrive, it must not be taken for that. */
  order_absent: wording<AbsentOrders>({
    // absentText begins the sentence and the pronoun follows the count. With a count of 1 and
    // `others` false: "the latest BUY order of EURUSD whose answer was lost did NOT go through:
    // nothing of it is at the broker".
    ai: (absent) =>
      `${absentText(absent)} did NOT go through: nothing of ${absent.count > 1 ? "them" : "it"} is at the broker`,
    // Doesn't use absentText, which is English. "lain" or "terakhir" stands behind the symbol, and
    // the number is shown only above 1, since the Indonesian noun has no plural form to change.
    id: ({ symbol, side, count, others }) =>
      `${count > 1 ? `${count} order` : "Order"} ${side} ${symbol} ${others ? "lain" : "terakhir"} yang jawabannya hilang ternyata tidak terkirim.`,
    // Raises the first letter of a phrase made for the middle of a sentence. Where it begins with
    // a digit, as in "2 other", nothing changes.
    en: (absent) => `${absentText(absent).replace(/^./, (first) => first.toUpperCase())} did not go through.`,
  }),
  /** Said of the order itself: another one like it may have arrived. */
  lost_order_absent: wording<{ symbol: string; side: Side; volume: number }>({
    ai: "this {side} order of {volume} lot {symbol}, whose answer was lost, did NOT go through: it is not at the broker",
    // Names the volume, which order_absent doesn't: this is about one certain order, and the
    // volume helps to tell it from others of the same symbol and side.
    id: ({ symbol, side, volume }) =>
      `Order ${side} ${symbol} ${number(volume)} lot ini, yang jawabannya hilang, ternyata tidak terkirim.`,
    en: ({ symbol, side, volume }) =>
      `This ${side} order of ${number(volume)} lot ${symbol}, whose answer was lost, did not go through.`,
  }),
  /** Which of several orders alike this is can't be told: they were lost at about the same time, and fewer have arrived. */
  lost_order_or_another: wording<{ ticket: number }>({
    ai: "another order like this one had no answer either, and ticket {ticket} may be that one's",
    id: "Order lain yang serupa juga belum dijawab, jadi tiket {ticket} bisa jadi milik order itu.",
    en: "Another order like this one had no answer either, so ticket {ticket} may be that one's.",
  }),
  /** `left`: what is there instead. */
  lost_request_undone: wording<{ ticket: number; left: keyof typeof UNDONE }>({
    // `replace` with a text as its pattern changes only the first "#", so a line in UNDONE should
    // hold just one. Ticket 42 with `left` "order" ends in "order #42 still waits". `left` has to
    // be what was found at the broker, because the text states it as a fact.
    ai: ({ ticket, left }) =>
      `this request, whose answer was lost, did NOT go through: ${UNDONE[left].ai.replace("#", `#${ticket}`)}`,
    // Adds no full stop: the `id` and `en` lines in UNDONE bring their own, the `ai` ones have
    // none.
    id: ({ ticket, left }) =>
      `Permintaan ini, yang jawabannya hilang, ternyata tidak terkirim: ${UNDONE[left].id.replace("#", `#${ticket}`)}`,
    en: ({ ticket, left }) =>
      `This request, whose answer was lost, did not go through: ${UNDONE[left].en.replace("#", `#${ticket}`)}`,
  }),
  /** With the levels that were there by then: others may have moved them meanwhile. */
  lost_change_undone: wording<{ ticket: number } & StandingLevels>({
    // The rest pattern gathers whatever isn't the ticket, so `levels` has just the shape that
    // levelsText takes. String keeps the figures as they are, where the person's texts use the
    // default `number`.
    ai: ({ ticket, ...levels }) =>
      `this change, whose answer was lost, did NOT go through. When the app looked, #${ticket} had ${levelsText(levels, "price", "no", String)}`,
    // levelsText ends without a full stop, so it is put here. For a position without a take profit
    // the list ends in "tanpa TP".
    id: ({ ticket, ...levels }) =>
      `Perubahan ini, yang jawabannya hilang, ternyata tidak terkirim. Saat diperiksa, #${ticket}: ${levelsText(levels, "harga", "tanpa")}.`,
    en: ({ ticket, ...levels }) =>
      `This change, whose answer was lost, did not go through. When ZUV looked, #${ticket} had ${levelsText(levels, "price", "no")}.`,
  }),
  lost_closes_undone: wording<{ tickets: readonly number[] }>({
    // `tickets` are those that are still open, not those of the request. An empty list is
    // therefore an answer of its own: nothing is left, but something other than this request
    // closed it. Either way the request itself did nothing.
    ai: ({ tickets }) =>
      `the answer to this request was lost, and it has closed none of its positions. ${tickets.length > 0 ? `Still open: ${firstOf(tickets)}` : "All of them were closed otherwise"}`,
    // Each branch brings its full stop, as one ends in tickets and the other is a whole sentence.
    id: ({ tickets }) =>
      `Jawaban MT5 hilang, dan ternyata permintaan ini tidak menutup apa pun. ${tickets.length > 0 ? `Masih terbuka: ${firstOf(tickets)}.` : "Semua posisinya ditutup dengan cara lain."}`,
    en: ({ tickets }) =>
      `MT5's answer was lost, and this request closed nothing. ${tickets.length > 0 ? `Still open: ${firstOf(tickets)}.` : "All of its positions were closed in another way."}`,
  }),
  cut_orders_unsure: wording<CutOrders>({
    // The outcome is open: the program ended between sending and hearing of it. It asks for no
    // repeat, because the program looks for the order itself and a second one could double it.
    // cut_orders_known tells what that look has found.
    ai: (cut) =>
      `the app ended while it was sending this, which MAY have been sent: ${cutText(cut, String)}. It looks for it as soon as MetaTrader is connected to the broker, and tells then. Do not send it again before that`,
    id: (cut) =>
      `ZUV tertutup saat mengirim ini, jadi mungkin sudah terkirim: ${cutText(cut)}. ZUV memeriksanya begitu MT5 tersambung. Jangan kirim lagi sebelum itu.`,
    en: (cut) =>
      `ZUV was closed while it was sending this, so it may have been sent: ${cutText(cut)}. ZUV looks for it as soon as MT5 is connected. Don't send it again before that.`,
  }),
  cut_orders_unsent: wording<CutOrders>({
    // The sure case beside cut_orders_unsure: nothing had left, so no look follows. It says that
    // the app won't send it later either, so that nobody waits for it; whoever still wants the
    // order has to ask for it anew.
    ai: (cut) =>
      `the app ended before this had left, so it was NOT sent, and the app doesn't send it any more: ${cutText(cut, String)}`,
    id: (cut) => `ZUV tertutup sebelum ini dikirim, jadi tidak terkirim: ${cutText(cut)}. ZUV tidak mengirimnya lagi.`,
    en: (cut) =>
      `ZUV was closed before this had left, so it was not sent: ${cutText(cut)}. ZUV won't send it any more.`,
  }),
  cut_deed_unsure: wording<CutDeed>({
    // One sentence for all kinds, with the bare word of `what` and the subject in brackets.
    // Persons get a sentence for each kind instead, since what may have happened differs between a
    // close, a cancel and a change.
    ai: (cut) =>
      `the app ended while it was sending this (${cut.what} ${deedSubject(cut)}), and MAY not have done it. It looks as soon as MetaTrader is connected to the broker`,
    id: (cut) => {
      // Empty when neither a symbol nor tickets are known. The text for "several" gets by without
      // it, as it names no single position.
      const of = deedSubject(cut);
      // All of the texts are built and the one for `what` is taken. A kind added to CutDeed needs
      // its line here and in the English version, or the lookup has no text for it.
      const text = {
        close: `ZUV tertutup saat menutup ${of}, jadi belum pasti sudah ditutup.`,
        cancel: `ZUV tertutup saat membatalkan order ${of}, jadi mungkin masih menunggu atau sudah terisi.`,
        change: `ZUV tertutup saat mengubah ${of}, jadi SL, TP, harga, atau stop otomatisnya mungkin masih seperti sebelumnya.`,
        several:
          "ZUV tertutup saat menutup, membatalkan, atau mengubah beberapa posisi dan order. Sebagian mungkin belum.",
      }[cut.what];
      // The same ending for each kind: whatever was cut off, it is looked up once MT5 is
      // connected.
      return `${text} ZUV memeriksanya begitu MT5 tersambung.`;
    },
    en: (cut) => {
      // Built as in the Indonesian text, with the same subject put into the English sentences.
      const of = deedSubject(cut);
      // The text for a change lists SL, TP, price and automatic stop together, because CutDeed
      // doesn't say which of them was to change. For a cancel, the order may also have been filled
      // in the meantime, so "still waiting" is not the only other outcome.
      const text = {
        close: `ZUV was closed while it was closing ${of}, so it may or may not be closed.`,
        cancel: `ZUV was closed while it was cancelling order ${of}, so it may still wait or have been filled.`,
        change: `ZUV was closed while it was changing ${of}, so its SL, TP, price or automatic stop may be as before.`,
        several:
          "ZUV was closed while it was closing, cancelling or changing several positions and orders. Some may not be done.",
      }[cut.what];
      return `${text} ZUV looks as soon as MT5 is connected.`;
    },
  }),
  /** `sent`: how many of them the broker has taken. */
  cut_orders_known: wording<CutOrders & { sent: number }>({
    // `sent` is taken out first, so what remains has the shape of CutOrders for cutText. An AI
    // gets the count even for a single order: "1 of 1 reached the broker" or "0 of 1".
    ai: ({ sent, ...cut }) =>
      `the app has looked for what it was sending when it ended. ${cutText(cut, String)}: ${sent} of ${cut.n} reached the broker`,
    id: ({ sent, ...cut }) => {
      // The number of orders is asked first. A group gets a count, such as 2 of 3, since part of
      // it may have arrived; a single order has only two outcomes, and a sentence reads better
      // than "1 of 1".
      const fate =
        cut.n > 1 ? `${sent} dari ${cut.n} sampai di broker` : sent > 0 ? "sudah terkirim" : "tidak ada di broker";
      return `ZUV sudah memeriksa yang sedang dikirim saat ZUV tertutup. ${cutText(cut)}: ${fate}.`;
    },
    en: ({ sent, ...cut }) => {
      // Follows the same three cases as the Indonesian text. For one order, any `sent` above 0
      // counts as sent.
      const fate =
        cut.n > 1 ? `${sent} of ${cut.n} reached the broker` : sent > 0 ? "it was sent" : "it isn't at the broker";
      return `ZUV has looked for what it was sending when it was closed. ${cutText(cut)}: ${fate}.`;
    },
  }),
  lost_order_closed: wording<{ symbol: string; side: Side; ticket: number }>({
    ai: "the {side} order of {symbol} whose answer was lost did go through, and its position #{ticket} has been closed since: see get_trade_history",
    id: "Order {side} {symbol} yang jawabannya hilang ternyata sudah terkirim, dan posisinya #{ticket} sudah ditutup lagi.",
    en: "The {side} order of {symbol} whose answer was lost did go through, and its position #{ticket} has been closed since.",
  }),
  /** `waited`: it may have been cancelled before it filled. `ais`: those that have closed or cancelled it. */
  order_closed_since: wording<{
    /**
     * Of the lost order and of the one now asked for: the text is only right when both have the
     * same symbol.
     */
    symbol: string;
    /**
     * Likewise shared by both orders. The text warns that the new one would repeat the earlier
     * one.
     */
    side: Side;
    /**
     * What came of the lost order at the broker. By now none of it is open or waiting.
     */
    tickets: readonly number[];
    /**
     * Softens "closed" to "cancelled or closed", because an order that waited may never have
     * become a position.
     */
    waited?: true;
    /**
     * Leave it out when no AI did it. An empty list is truthy in JavaScript and would still bring
     * in the word "by".
     */
    ais?: readonly string[];
  }>({
    // The hint at get_trade_history is dropped with `waited`: an order that was cancelled before
    // it filled has made no deal to be found there. For a market order the history does show how
    // the position ended.
    ai: ({ symbol, side, tickets, waited, ais }) =>
      `an earlier ${side} order of ${symbol} whose answer was lost did go through, and has been ${waited ? "cancelled or closed" : "closed"} since${ais ? ` by ${aisText(ais, "ai")}` : ""}: ${firstOf(tickets)}${waited ? "" : ", see get_trade_history"}. Send this one only if the user wants another`,
    // Asks whether the person wants one more, not whether they want to add to it as in
    // order_arrived: nothing of the earlier order is left to add to.
    id: ({ symbol, side, tickets, waited, ais }) =>
      `Order ${side} ${symbol} sebelumnya, yang jawabannya hilang, ternyata sudah terkirim dan sudah ${waited ? "dibatalkan atau ditutup" : "ditutup lagi"}${ais ? ` oleh ${aisText(ais, "id")}` : ""}: ${firstOf(tickets)}. Kirim yang ini hanya kalau Anda mau satu lagi.`,
    en: ({ symbol, side, tickets, waited, ais }) =>
      `An earlier ${side} order of ${symbol}, whose answer was lost, went through and has been ${waited ? "cancelled or closed" : "closed"} since${ais ? ` by ${aisText(ais, "en")}` : ""}: ${firstOf(tickets)}. Send this one only if you want another.`,
  }),
  netting_account: wording({
    ai: "this is a netting account, where all orders of a symbol share one position with its stop loss and take profit, so new orders are refused; reading, closing and changing levels work",
    id: "Ini akun netting: semua order satu simbol berbagi satu posisi beserta SL dan TP-nya, jadi order baru tidak dikirim.",
    en: "This is a netting account: all orders of a symbol share one position with its SL and TP, so new orders are not sent.",
  }),
  symbol_closed: wording<{ symbol: string }>({
    ai: "{symbol} is not open for trading",
    id: "{symbol} sedang tidak bisa ditradingkan.",
    en: "{symbol} can't be traded now.",
  }),
  volume_below_minimum: wording<{ volume: number; least: number }>({
    ai: "volume {volume} is below the symbol minimum {least}",
    id: "Lot {volume} di bawah minimum simbol ini ({least}).",
    en: "{volume} lot is below this symbol's minimum ({least}).",
  }),
  volume_above_maximum: wording<{ volume: number; most: number }>({
    ai: "volume {volume} is above the symbol maximum {most}",
    id: "Lot {volume} di atas maksimum simbol ini ({most}).",
    en: "{volume} lot is above this symbol's maximum ({most}).",
  }),
  volume_off_step: wording<{ step: number }>({
    ai: "volume must be a multiple of {step}",
    id: "Lot harus kelipatan {step}.",
    en: "The lot must be a multiple of {step}.",
  }),
  volume_not_positive: wording({
    ai: "volume must be above 0",
    id: "Lot harus di atas 0.",
    en: "The lot must be above 0.",
  }),
  price_missing: wording({
    ai: "price is required for a pending order",
    id: "Order pending butuh harga order.",
    en: "A pending order needs its price.",
  }),
  limit_price_missing: wording({
    ai: "limit_price is required for a stop-limit order",
    id: "Order stop limit butuh harga limit.",
    en: "A stop-limit order needs its limit price.",
  }),
  market_order_elsewhere: wording<{ price: number; now: number }>({
    ai: 'a market order is filled at the current price {now}, not at {price}: give type "limit" or "stop" for an order that waits there, or leave price out',
    id: "Order market terisi di harga sekarang ({now}), bukan di {price}. Pakai limit atau stop untuk menunggu harga itu.",
    en: "A market order is filled at the current price ({now}), not at {price}. Use a limit or stop order to wait for that price.",
  }),
  expiry_of_market_order: wording({
    ai: "expires_in_minutes only applies to pending orders",
    id: "Masa berlaku hanya untuk order pending.",
    en: "Only pending orders can expire.",
  }),

  // Where its price may lie
  buy_limit_too_high: wording<{ bid: number }>({
    ai: "a BUY LIMIT must be below the current bid {bid}",
    id: "Harga buy limit harus di bawah harga bid sekarang ({bid}).",
    en: "A buy limit's price must be below the current bid ({bid}).",
  }),
  sell_limit_too_low: wording<{ ask: number }>({
    ai: "a SELL LIMIT must be above the current ask {ask}",
    id: "Harga sell limit harus di atas harga ask sekarang ({ask}).",
    en: "A sell limit's price must be above the current ask ({ask}).",
  }),
  price_off_tick: wording<{ prices: readonly number[]; step: number }>({
    ai: "the prices of this symbol go in steps of {step}, and the broker takes nothing between them: {prices}",
    // Lists the prices that don't fit, not those that would. Semicolons part them, so they stay
    // apart even where a number is written with a comma. With a step of 0.25, 10.1 belongs in the
    // list and 10.25 doesn't.
    id: ({ prices, step }) =>
      `Harga simbol ini berjalan per ${number(step)}, dan broker tidak menerima harga di antaranya: ${prices.map(number).join("; ")}. Ganti dengan kelipatannya.`,
    en: ({ prices, step }) =>
      `This symbol's prices go in steps of ${number(step)}, and the broker takes none between them: ${prices.map(number).join("; ")}. Enter a multiple of it.`,
  }),
  buy_stop_too_low: wording<{ ask: number }>({
    ai: "a BUY STOP trigger must be above the current ask {ask}",
    id: "Harga buy stop harus di atas harga ask sekarang ({ask}).",
    en: "A buy stop's price must be above the current ask ({ask}).",
  }),
  sell_stop_too_high: wording<{ bid: number }>({
    ai: "a SELL STOP trigger must be below the current bid {bid}",
    id: "Harga sell stop harus di bawah harga bid sekarang ({bid}).",
    en: "A sell stop's price must be below the current bid ({bid}).",
  }),
  buy_stop_limit_crossed: wording({
    ai: "a BUY STOP LIMIT needs limit_price at or below the trigger price",
    id: "Harga limit dari buy stop limit tidak boleh di atas harga stop-nya.",
    en: "The limit price of a buy stop limit can't be above its stop price.",
  }),
  sell_stop_limit_crossed: wording({
    ai: "a SELL STOP LIMIT needs limit_price at or above the trigger price",
    id: "Harga limit dari sell stop limit tidak boleh di bawah harga stop-nya.",
    en: "The limit price of a sell stop limit can't be below its stop price.",
  }),

  // Stop loss and take profit
  level_too_high: wording<Crossed>({
    ai: "{level} {at} must be below {price} for a {side}",
    id: crossed("{level} {at} harus di bawah {price} untuk {side}."),
    en: crossed("{level} {at} must be below {price} for a {side}."),
  }),
  level_too_low: wording<Crossed>({
    ai: "{level} {at} must be above {price} for a {side}",
    id: crossed("{level} {at} harus di atas {price} untuk {side}."),
    en: crossed("{level} {at} must be above {price} for a {side}."),
  }),
  level_above_price: wording<Crossed>({
    ai: "{level} {at} must be below the current price {price} for a {side}",
    id: crossed("{level} {at} harus di bawah harga sekarang ({price}) untuk {side}."),
    en: crossed("{level} {at} must be below the current price ({price}) for a {side}."),
  }),
  level_below_price: wording<Crossed>({
    ai: "{level} {at} must be above the current price {price} for a {side}",
    id: crossed("{level} {at} harus di atas harga sekarang ({price}) untuk {side}."),
    en: crossed("{level} {at} must be above the current price ({price}) for a {side}."),
  }),
  level_too_close: wording<{ level: Level; points: number; distance: number }>({
    ai: "{level} is closer than the broker minimum distance ({points} points, {distance} in price)",
    id: "{level} terlalu dekat dengan harga; jarak minimum broker {distance} dalam harga ({points} point).",
    en: "{level} is too close to the price; the broker's minimum distance is {distance} in price ({points} points).",
  }),
  no_levels_given: wording({
    ai: "give sl, tp or both (0 removes the level)",
    id: "Isi SL, TP, atau keduanya (0 menghapus level itu).",
    en: "Give an SL, a TP or both (0 removes the level).",
  }),
  no_change_given: wording({
    ai: "give price, sl, tp or several of them (0 removes sl / tp)",
    id: "Isi harga, SL, atau TP (0 menghapus SL atau TP).",
    en: "Give a price, an SL or a TP (0 removes the SL or TP).",
  }),
  price_not_positive: wording({
    ai: "price must be above 0",
    id: "Harga harus di atas 0.",
    en: "The price must be above 0.",
  }),
  stop_limit_fixed: wording({
    ai: "the price of a stop-limit order cannot be moved here; cancel it and place a new one",
    id: "Harga order stop limit tidak bisa digeser. Batalkan order itu, lalu buat yang baru.",
    en: "A stop-limit order's price can't be moved. Cancel the order, then make a new one.",
  }),

  // Break-even and trailing
  be_lock_beyond_trigger: wording({
    ai: "be_offset must not be larger than be_trigger",
    id: "Jarak kunci break-even tidak boleh lebih besar dari jarak pemicunya.",
    en: "The locked distance of the break-even can't be larger than its trigger distance.",
  }),
  be_lock_alone: wording({
    ai: "be_offset needs be_trigger",
    id: "Jarak kunci break-even butuh jarak pemicu.",
    en: "The locked distance of the break-even needs a trigger distance.",
  }),
  be_too_close: wording<{ least: number }>({
    ai: "be_trigger - be_offset is closer than the broker minimum stop distance ({least})",
    id: "Jarak pemicu dan kunci break-even terlalu rapat; jarak stop minimum broker {least}.",
    en: "The break-even's trigger and locked distances are too close together; the broker's minimum stop distance is {least}.",
  }),
  beyond_target: wording<{ field: string; given: number; away: number }>({
    ai: "{field} {given} would never set in: the take profit is {away} away and closes the position before. Distances are in price",
    id: "Jarak {given} tidak akan tercapai: take profit berjarak {away} dan menutup posisi lebih dulu.",
    en: "A distance of {given} is never reached: the take profit is {away} away and closes the position before.",
  }),
  trail_too_close: wording<{ least: number }>({
    ai: "trail is closer than the broker minimum stop distance ({least})",
    id: "Jarak trailing terlalu dekat; jarak stop minimum broker {least}.",
    en: "The trailing distance is too small; the broker's minimum stop distance is {least}.",
  }),

  // What is open
  volume_above_position: wording<{ volume: number; held: number }>({
    ai: "volume {volume} is larger than the position ({held})",
    id: "Lot {volume} lebih besar dari posisinya ({held}).",
    en: "{volume} lot is more than the position holds ({held}).",
  }),
  closes_in_parts: wording<{ most: number; n: number }>({
    ai: "the broker closes at most {most} lots at once, so this goes out as {n} closes, one after the other",
    id: "Broker menutup paling banyak {most} lot sekaligus, jadi ini dikirim sebagai {n} penutupan berurutan.",
    en: "The broker closes at most {most} lot at once, so this goes out as {n} closes, one after the other.",
  }),
  rest_below_minimum: wording<{ rest: number; least: number }>({
    ai: "{rest} lots stay open, less than the symbol minimum {least}: no part of them can be closed later, only all of them. Tell the user",
    id: "Yang tersisa terbuka {rest} lot, di bawah minimum simbol ini ({least}): nanti hanya bisa ditutup sekaligus.",
    en: "{rest} lot stays open, less than this symbol's minimum ({least}): it can only be closed all at once later.",
  }),
  part_is_rest: wording<{ ticket: number; volume: number; held: number; left: number }>({
    ai: "position {ticket} held {held} lots at the preview and holds {left} now: closing {volume} would leave nothing of it. Nothing was sent; ask the user, then preview the close again",
    id: "Posisi #{ticket} tadi {held} lot, sekarang tinggal {left}. Menutup {volume} lot akan menghabiskannya, jadi tidak ada yang dikirim. Untuk menutup sisanya, pakai tombol tutup di posisi itu.",
    en: "Position #{ticket} held {held} lot and has {left} left now. Closing {volume} lot would leave nothing of it, so nothing was sent. To close the rest, use the position's close button.",
  }),
  close_went_through: wording<{ ticket: number; volume: number; held: number; left: number }>({
    ai: "an earlier close of {volume} lots of position {ticket}, whose answer was lost, did go through: it held {held} lots and holds {left} now. Close this as well only if the user wants even more closed",
    id: "Penutupan {volume} lot posisi #{ticket} sebelumnya, yang jawabannya hilang, ternyata berhasil: {held} → {left} lot. Kirim yang ini hanya jika Anda ingin menutup lebih banyak.",
    en: "An earlier close of {volume} lot of position #{ticket}, whose answer was lost, did go through: {held} → {left} lot. Send this one only if you want to close more.",
  }),
  close_still_out: wording<{ ticket: number; volume: number; held: number }>({
    ai: "an earlier close of {volume} lots of position {ticket}, which held {held} lots before that, had no answer yet when this preview was made. Look in get_positions, and close this as well only if the user wants even more closed",
    id: "Saat preview ini dibuat, penutupan {volume} dari {held} lot posisi #{ticket} sebelumnya belum dijawab. Kirim yang ini hanya jika Anda ingin menutup lebih banyak.",
    en: "When this preview was made, an earlier close of {volume} of the {held} lot of position #{ticket} had no answer yet. Send this one only if you want to close more.",
  }),
  part_just_closed: wording<{ ticket: number; closed: readonly { by: string; volume: number }[]; left: number }>({
    // Names who closed how much, so that a second request for the same close stands out. Two
    // entries join as "0.2 lots by" one sender "and 0.1 lots by" the other. `left` is what the
    // position holds before this close, which would take more off it.
    ai: ({ ticket, closed, left }) =>
      `a part of position ${ticket} was closed in the last minutes: ${closed.map(({ by, volume }) => `${volume} lots by ${senderText(by, "ai")}`).join(" and ")}. It holds ${left} now, and this closes even more. Confirm it only if the user wants that as well`,
    // Each volume goes through `number` and its sender through senderText in the language of the
    // text; commas join the entries instead of the AI's "and".
    id: ({ ticket, closed, left }) =>
      `Sebagian posisi #${ticket} baru saja ditutup: ${closed.map(({ by, volume }) => `${number(volume)} lot dari ${senderText(by, "id")}`).join(", ")}. Sekarang tinggal ${number(left)} lot. Kirim yang ini hanya jika Anda ingin menutup lebih banyak.`,
    en: ({ ticket, closed, left }) =>
      `A part of position #${ticket} was closed a moment ago: ${closed.map(({ by, volume }) => `${number(volume)} lot from ${senderText(by, "en")}`).join(", ")}. ${number(left)} lot is left now. Send this one only if you want to close more.`,
  }),
  close_unanswered: wording<{ ticket: number; volume: number; held: number }>({
    ai: "nothing was sent now: this preview was made before anybody knew what became of another close of {volume} lots of position {ticket}, which held {held} lots before that. Look in get_positions, and preview this close again only if the user wants even more closed",
    id: "Saat ini disiapkan, hasil penutupan {volume} lot posisi #{ticket} yang lain belum diketahui, jadi yang ini tidak dikirim.",
    en: "When this was prepared, it wasn't known yet what became of another close of {volume} lot of position #{ticket}, so this one was not sent.",
  }),
  part_closed_since: wording<{ ticket: number; volume: number; held: number; left: number }>({
    ai: "position {ticket} held {held} lots at the preview and holds {left} now: a part was closed meanwhile, maybe the very one that was meant. Nothing was sent; preview the close again if {volume} more are to be closed",
    id: "Posisi #{ticket} tadi {held} lot, sekarang tinggal {left}: sebagian sudah ditutup. {volume} lot lagi belum ditutup.",
    en: "Position #{ticket} held {held} lot and has {left} left now: a part was closed meanwhile. Another {volume} lot has not been closed.",
  }),
  position_grown: wording<{ ticket: number; held: number; now: number }>({
    ai: "position {ticket} held {held} lots at the preview and holds {now} now, so nothing was sent. Preview the close again if the user wants it",
    id: "Posisi #{ticket} tadi {held} lot, sekarang {now}: lotnya bertambah. Tidak ada yang ditutup.",
    en: "Position #{ticket} held {held} lot and holds {now} now: it has grown meanwhile. Nothing was closed.",
  }),
  position_turned: wording<{ ticket: number; before: string; now: string }>({
    ai: "position {ticket} was a {before} at the preview and is a {now} now, so nothing was sent. Tell the user, and preview the close again if they want it",
    id: "Posisi #{ticket} tadi {before}, sekarang {now}. Penutupan ini tidak berlaku lagi. Untuk menutupnya, pakai tombol tutup di posisi itu.",
    en: "Position #{ticket} was a {before} and is a {now} now, so this close no longer holds. To close it, use the position's close button.",
  }),
  position_remade: wording<{ ticket: number; now: string; volume: number }>({
    ai: "others have added to position {ticket} since the preview, or turned it round: it is a {now} of {volume} lots now, so nothing was changed. Tell the user, and preview the change again if they want it",
    id: "Sejak perubahan ini disiapkan, posisi #{ticket} ditambah atau dibalik: sekarang {now} {volume} lot. Perubahan ini tidak berlaku lagi. Kalau masih diinginkan, siapkan lagi.",
    en: "Position #{ticket} was added to or turned round since this change was prepared: it is {now} {volume} lot now. The change no longer holds. If you still want it, prepare it again.",
  }),
  position_gone: wording<{ ticket: number }>({
    ai: "position {ticket} not found on this account: it may be closed (get_trade_history), a pending order, or on another account",
    id: "Posisi #{ticket} tidak ditemukan (mungkin sudah tertutup).",
    en: "Position #{ticket} was not found (it may be closed already).",
  }),
  /** In place of that one, where another connected account has it. */
  entry_elsewhere: wording<{ ticket: number; account: string }>({
    ai: '{ticket} is not on this account but on "{account}", and nothing was sent. If the user means that one, call again with "account": "{account}"',
    id: "#{ticket} ada di akun {account}, bukan di akun ini. Tidak ada yang dikirim; AI harus menyebut akun itu.",
    en: "#{ticket} is on account {account}, not on this one. Nothing was sent; the AI must name that account.",
  }),
  /** To whoever names another account than that of the token. */
  preview_elsewhere: wording<{ account: string }>({
    ai: 'this token is for an order on "{account}", not on the account that you named, so nothing was sent. Confirm it without account if the user means that order',
    id: "Order ini untuk akun {account}, bukan akun yang disebut AI. Tidak ada yang dikirim.",
    en: "This order is for account {account}, not for the one that the AI named. Nothing was sent.",
  }),
  stop_moved_since: wording<{ now: number; to: number }>({
    ai: "the stop loss has moved to {now} since the preview; {to} would loosen it again, so nothing was sent. Preview it anew if the user still wants it",
    id: "Stop loss-nya sudah pindah ke {now} sejak preview dibuat, dan {to} akan melonggarkannya lagi. Tidak ada yang dikirim; ubah lagi kalau tetap diinginkan.",
    en: "The stop loss has moved to {now} since the preview was made, and {to} would loosen it again. Nothing was sent; change it again if you still want that.",
  }),
  changed_since: wording<{ what: keyof typeof CHANGED; now: number }>({
    // 0 is falsy and is told as "none": the level has been removed since the preview. Only the new
    // value is given, so the text doesn't say what the preview was based on. `what` needs no
    // translation here, as the keys of CHANGED are English.
    ai: ({ what, now }) =>
      `the ${what} was changed since the preview (now ${now || "none"}), so nothing was sent. Preview it anew if the user still wants it`,
    // Looks the Indonesian name up and hangs "-nya" on it, so the values in CHANGED must be nouns
    // that can take that ending.
    id: ({ what, now }) =>
      `${CHANGED[what]}-nya sudah diubah sejak preview dibuat (sekarang ${now ? number(now) : "tidak ada"}). Tidak ada yang dikirim; ubah lagi kalau tetap diinginkan.`,
    en: ({ what, now }) =>
      `The ${what} was changed since the preview was made (now ${now ? number(now) : "none"}). Nothing was sent; change it again if you still want that.`,
  }),
  order_moved_since: wording<{ ticket: number; before: number; now: number }>({
    ai: "order {ticket} was moved from {before} to {now} since the preview, so it was not cancelled. Tell the user, and preview it anew if they still want it cancelled",
    id: "Order #{ticket} sudah dipindah dari {before} ke {now} sejak preview dibuat. Tidak ada yang dikirim; batalkan lagi kalau tetap diinginkan.",
    en: "Order #{ticket} was moved from {before} to {now} since the preview was made. Nothing was sent; cancel it again if you still want that.",
  }),
  /** `is_out`: the earlier request has no answer yet. */
  all_closed_before: wording<{ tickets: readonly number[]; is_out?: true }>({
    // `is_out` parts two cases: the earlier request is still on its way, or it did its work and
    // only the answer was lost. `tickets` are what was opened after it, and they are left open on
    // purpose, since the earlier wish to close everything was made before they existed. Making the
    // same call again is how the user's wish for these is told.
    ai: ({ tickets, is_out }) =>
      `nothing was closed now: your earlier close_all_now ${is_out ? "is still being sent" : "had no answer, but it did close everything"}, and others have opened ${firstOf(tickets)} since. If the user wants these closed, too, make the same call again`,
    // The clause begins with a space in one case and a comma in the other, because the second is a
    // relative clause. Both belong to the optional text, so the sentence around it stays the same.
    id: ({ tickets, is_out }) =>
      `Tidak ada yang ditutup sekarang: permintaan tutup semua sebelumnya${is_out ? " masih sedang dikirim" : ", yang jawabannya hilang, ternyata berhasil"}. ${firstOf(tickets)} baru dibuka setelah itu.`,
    en: ({ tickets, is_out }) =>
      `Nothing was closed now: the earlier request to close everything${is_out ? " is still being sent" : ", whose answer was lost, did go through"}. ${firstOf(tickets)} opened after that.`,
  }),
  /** `ai`: who has changed it, if that was an AI. */
  level_changed_by_others: wording<{ what: keyof typeof CHANGED; now: number; to: number; ai?: string }>({
    // `now` is what others have set since and `to` what this change would set; for either, 0 reads
    // "none". With `now` 1.09 and `to` 1.08 it says "it is 1.09 now, and 1.08 would undo that".
    // Without `ai` the text doesn't say who did it.
    ai: ({ what, now, to, ai }) =>
      `this change was asked for before, without an answer, and the ${what} was changed since${ai ? ` by ${senderText(ai, "ai")}` : ""}: it is ${now || "none"} now, and ${to || "none"} would undo that. Send it only if the user wants that`,
    // The parameter `ai` is the sender of the other change and has nothing to do with the
    // language: senderText gets "id" for that.
    id: ({ what, now, to, ai }) =>
      `${CHANGED[what]}-nya sudah diubah${ai ? ` oleh ${senderText(ai, "id")}` : ""} sejak perubahan ini pertama kali diminta: sekarang ${now ? number(now) : "tidak ada"}, dan akan menjadi ${to ? number(to) : "tidak ada"} lagi.`,
    en: ({ what, now, to, ai }) =>
      `The ${what} was changed${ai ? ` by ${senderText(ai, "en")}` : ""} since this change was first asked for: it is ${now ? number(now) : "none"} now, and would be ${to ? number(to) : "none"} again.`,
  }),
  /** For an AI: somebody else's change comes after its own. */
  moves_users_level: wording<MovedLevel>({
    // Built from four choices. Who: another AI, or else the user. What they did: a `now` of 0
    // means removed, and then no price follows. What this does: `stays` is asked first, as `to`
    // says nothing then; next, a `to` of 0 removes; otherwise `held` loosens, a `now` moves it
    // away, and no `now` sets it again. Last, `held` decides whether the AI may send it at all.
    // With `now` 1.07, `to` 1.06 and `held` it reads "put" at 1.07 and "this loosens it", and ends
    // with the refusal.
    ai: ({ what, tickets, now, to, stands, ai, held, stays }) =>
      `${ai ? `${senderText(ai, "ai")} has` : "the user has"} ${now ? "put" : "removed"} the ${what} of ${firstOf(tickets)}${now ? ` at ${now}` : ""} ${ai ? "a moment ago" : held ? "themselves" : "themselves, after an AI had it elsewhere"}${stands ? `; it stands at ${stands} now` : ""}, and this ${stays ? "moves the order's price away from it, so that more is lost there" : to ? (held ? "loosens it" : now ? "moves it away from there" : "sets it again") : "removes it"}. ${held ? "confirm_trade refuses that to an AI: only the user can send it, in the slip that the app's window shows, or change the stop themselves" : "Send it only if the user wants that"}`,
    // `held` isn't read here: it binds an AI, while a person may send the change themselves, so
    // the ending asks only whether they want it. With an AI as the one who moved it, the sentence
    // turns passive and names the sender at the end.
    id: ({ what, tickets, now, to, stands, ai, stays }) =>
      `${CHANGED[what]} ${firstOf(tickets)} ${ai ? `baru saja ${now ? `dipasang di ${number(now)}` : "dihapus"} oleh ${senderText(ai, "id")}` : `terakhir Anda ${now ? `pasang sendiri di ${number(now)}` : "hapus sendiri"}`}${stands ? `. Sekarang di ${number(stands)}` : ""}, dan ini ${stays ? "menjauhkan harga ordernya, jadi rugi di sana lebih besar" : to ? (now ? "memindahkannya lagi" : "memasangnya lagi") : "menghapusnya"}. Kirim yang ini hanya kalau Anda menginginkannya.`,
    // "You last put" or "You last removed" reminds the person that the level was their own choice.
    // `stands` is added only if the level has moved since, because otherwise the price already
    // told is the current one.
    en: ({ what, tickets, now, to, stands, ai, stays }) =>
      `${ai ? `The ${what} of ${firstOf(tickets)} was ${now ? `put at ${number(now)}` : "removed"} a moment ago by ${senderText(ai, "en")}` : `You last ${now ? "put" : "removed"} the ${what} of ${firstOf(tickets)}${now ? ` at ${number(now)}` : ""} yourself`}${stands ? `. It is at ${number(stands)} now` : ""}, and this ${stays ? "moves the order's price away from it, so more is lost there" : to ? (now ? "moves it again" : "sets it again") : "removes it"}. Send this one only if you want that.`,
  }),
  /** Of an AI's change. `now`: where all of them have it; `held`: it isn't sent before its AI asks again. */
  level_removed: wording<{ what: "sl" | "tp"; tickets: readonly number[]; now?: number; held?: true }>({
    // Without `now` no price is told, as the tickets don't share one. `held` changes both ends of
    // the text: nothing has gone out, and the same token confirmed once more carries the removal
    // through. Without it the AI is only told how to keep the level, by leaving out the parameter
    // that `what` names, "sl" or "tp".
    ai: ({ what, tickets, now, held }) =>
      `${held ? "nothing was sent yet: " : ""}this removes the ${what === "sl" ? "stop loss" : "take profit"}${now ? ` at ${now}` : ""} (${firstOf(tickets)}). ${held ? `If the user wants that, confirm this same token again; otherwise preview the change anew and leave ${what} out` : `Leave ${what} out to keep it`}`,
    // A person needs neither the token nor the parameter, so `held` isn't read and "sl" is raised
    // to "SL" as the name of the level.
    id: ({ what, tickets, now }) =>
      `Ini menghapus ${what.toUpperCase()} ${firstOf(tickets)}${now ? ` di ${number(now)}` : ""}.`,
    en: ({ what, tickets, now }) =>
      `This removes the ${what.toUpperCase()} of ${firstOf(tickets)}${now ? ` at ${number(now)}` : ""}.`,
  }),
  auto_stop_set_since: wording<{ ticket: number; be_trigger: number; trail: number }>({
    // The whole value is kept as `rule`, because ruleText reads `be_trigger` and `trail` from it.
    // They describe the stop that is in place and stays, not the one that was asked for and is
    // dropped.
    ai: (rule) =>
      `position ${rule.ticket} has been given another automatic stop meanwhile (${ruleText(rule)}), which stays: nothing was changed. Preview it anew if the user still wants it`,
    // `number` goes to ruleText here, so the distances look like the other figures that a person
    // sees.
    id: (rule) =>
      `Posisi #${rule.ticket} sudah mendapat stop otomatis lain sementara itu (${ruleText(rule, number)}), dan itu yang tetap berlaku. Atur lagi kalau yang ini tetap diinginkan.`,
    en: (rule) =>
      `Position #${rule.ticket} has been given another automatic stop meanwhile (${ruleText(rule, number)}), which stays. Set this one again if you still want it.`,
  }),
  grid_stops_loosened: wording<{
    /**
     * Only those whose own stop is tighter than the new one. The others are not made worse and
     * need no warning.
     */
    n: number;
    /**
     * All positions and orders that the change reaches, so that `n` can be weighed: 2 of 10 is
     * another matter than 10 of 10.
     */
    total: number;
    /**
     * `undefined` leaves the results out of the text. The key itself must be given, so a caller
     * can't forget it unnoticed.
     */
    before: number | undefined;
    /**
     * The result if the new stops are hit, printed as the second figure. It is read only together
     * with `before`.
     */
    result_at_sl: number;
    currency: string;
  }>({
    // Tests for `undefined` and not for a falsy value, because a result of 0 is a real one: stops
    // at break-even that are loosened to a loss of 50 must still read "from 0 to -50".
    // `result_at_sl` is called `after` here, to stand against `before`.
    ai: ({ n, total, before, result_at_sl: after, currency }) =>
      `${n} of ${total} members have a tighter stop loss of their own, which this loosens${before === undefined ? "" : `: the result at the stops goes from ${before} to ${after} ${currency}`}`,
    id: ({ n, total, before, result_at_sl: after, currency }) =>
      `${n} dari ${total} posisi/order punya SL sendiri yang lebih ketat, dan perubahan ini melonggarkannya${before === undefined ? "" : `: hasil jika semua kena SL dari ${money(before)} menjadi ${money(after)} ${currency}`}.`,
    en: ({ n, total, before, result_at_sl: after, currency }) =>
      `${n} of ${total} positions and orders have a tighter SL of their own, and this change loosens them${before === undefined ? "" : `: the result if all SLs are hit goes from ${money(before)} to ${money(after)} ${currency}`}.`,
  }),
  /** Only in logs of earlier versions. */
  broker_away_now: wording({
    ai: "MT5 is not connected to the broker's server now: this can only go through once it is connected again. Tell the user before they agree",
    id: "MT5 sedang tidak terhubung ke server broker. Ini baru bisa berhasil setelah MT5 terhubung lagi.",
    en: "MT5 is not connected to the broker's server right now. This can only go through once MT5 is connected again.",
  }),
  grid_target_stays: wording<{ target: number; currency: string }>({
    ai: "the total profit target of this grid ({target} {currency}) stays, whatever the take profit is: the EA closes the whole grid once it is reached. Only closing the grid ends it",
    // Only the AI is told how to end the target, by closing the grid. The person learns what
    // matters for the take profit being set: the EA may close the whole grid before that level is
    // hit.
    id: ({ target, currency }) =>
      `Target total grid ini (${money(target)} ${currency}) tetap berlaku: EA menutup seluruh grid begitu target itu tercapai, walau TP ini belum kena.`,
    en: ({ target, currency }) =>
      `This grid's total target (${money(target)} ${currency}) stays: the EA closes the whole grid once that is reached, even if this TP is not hit yet.`,
  }),
  ends_team_case: wording({
    ai: "the AI team looks after this. Once it is changed, the team stops looking after every order and position of that case; a break-even or trailing stop of its plan still applies. Tell the user",
    id: "Ini dijaga Tim Trading AI. Setelah perubahan ini, tim berhenti menjaga semua posisi dan order dari peluang itu. Break-even dan trailing stop dalam rencananya tetap berlaku.",
    en: "The AI Trading Team looks after this. After this change, the team stops looking after all positions and orders of that case. A break-even or trailing stop in its plan still applies.",
  }),
  /** Told before the last position of a case is closed, and after it. */
  case_orders_end: wording<{ orders: number }>({
    ai: "nothing else of its AI team case is open: once this is closed, the team cancels what still waits of that case, {orders} pending order(s). Tell the user",
    id: "Tim Trading AI membatalkan order dari peluang yang sama yang masih menunggu ({orders}) begitu posisinya ditutup.",
    en: "The AI Trading Team cancels the orders of the same case that still wait ({orders}) once its position is closed.",
  }),
  watch_leaves_stop: wording<{ watch: string }>({
    ai: 'the AI of the watch "{watch}" looks after this. Once its stop loss is changed, that AI no longer moves it; it may still close the position or cancel the order. Tell the user',
    id: "Ini dijaga AI pantauan “{watch}”. Setelah perubahan ini, AI itu tidak lagi memindahkan SL-nya, tetapi masih bisa menutup posisi atau membatalkan order.",
    en: "The AI of the watch “{watch}” looks after this. After this change, it no longer moves the SL, but may still close the position or cancel the order.",
  }),
  watch_enters_again: wording<{ watch: string }>({
    ai: 'the watch "{watch}", which opened this position, is still on. Once the user has closed this position, the watch asks them for 24 hours before it opens another one like it (the same symbol and side); any other it opens by itself. Tell the user',
    id: "Pantauan “{watch}” masih menyala. Setelah posisi ini Anda tutup, selama 24 jam ia bertanya dulu sebelum membuka yang serupa (simbol dan arah sama); yang lain bisa dibuka langsung.",
    en: "The watch “{watch}” is still on. Once you have closed this position, it asks you for 24 hours before it opens one like it (same symbol and direction); any other it may open at once.",
  }),
  auto_stop_moves_back: wording<{ to: number }>({
    ai: "this position has an automatic stop rule, which may move the stop loss back to {to}. If the user wants the looser stop, remove the rule first (preview_auto_stop with all distances 0)",
    id: "Posisi ini punya aturan stop otomatis, yang bisa memindahkan SL kembali ke {to}. Kalau ingin SL yang lebih longgar, hapus dulu aturan itu: klik “otomatis” di samping SL-nya.",
    en: "This position has an automatic stop rule, which may move the SL back to {to}. If you want the looser SL, remove the rule first: click “automatic” beside the SL.",
  }),
  auto_stops_move_back: wording<{ n: number }>({
    ai: "automatic stop rules (list_auto_stops) may move the stop loss of {n} of these positions back",
    id: "Aturan stop otomatis bisa memindahkan kembali SL {n} posisi.",
    en: "Automatic stop rules may move the SL of {n} of these positions back.",
  }),
  /** `before`: those that were there longer. */
  adds_to_recent: wording<{ symbol: string; orders: readonly HeldOrders[]; before?: readonly HeldOrders[] }>({
    // `orders` are the recent ones and come first, since a repeated request is most likely to show
    // there. Leave `before` out when there is nothing older: an empty list is truthy and would
    // start a clause with nothing in it.
    ai: ({ symbol, orders, before }) =>
      `the user already has ${heldForAi(symbol, orders)}, opened or placed a moment ago${before ? `, and from before ${heldForAi(symbol, before)}` : ""}. ${ADDS_FOR_AI}`,
    // The last word follows `before`: "keduanya" means both, and "semuanya" all of them once older
    // ones are named too.
    id: ({ symbol, orders, before }) =>
      `Anda sudah punya ${held(symbol, orders, "di")}, yang baru saja dibuka atau dipasang${before ? `, dan dari sebelumnya ${held(symbol, before, "di")}` : ""}. Order ini menambahnya, bukan menggantikannya. Kirim yang ini hanya kalau Anda mau ${before ? "semuanya" : "keduanya"}.`,
    // Says "all of them" or "both" by the same test as the Indonesian text. `held` gets "at" here
    // as its word before the prices.
    en: ({ symbol, orders, before }) =>
      `You already have ${held(symbol, orders, "at")}, opened or placed a moment ago${before ? `, and from before ${held(symbol, before, "at")}` : ""}. This order adds to it and does not replace it. Send this one only if you want ${before ? "all of them" : "both"}.`,
  }),
  adds_to_held: wording<{ symbol: string; orders: readonly HeldOrders[] }>({
    // For positions and orders of any age, so it claims nothing about when they were opened.
    ai: ({ symbol, orders }) => `the user already has ${heldForAi(symbol, orders)}. ${ADDS_FOR_AI}`,
    id: ({ symbol, orders }) =>
      `Anda sudah punya ${held(symbol, orders, "di")}. Order ini menambahnya, bukan menggantikannya. Kirim yang ini hanya kalau Anda mau keduanya.`,
    en: ({ symbol, orders }) =>
      `You already have ${held(symbol, orders, "at")}. This order adds to it and does not replace it. Send this one only if you want both.`,
  }),
  adds_to_conditional: wording<{ symbol: string; orders: readonly WaitingConditional[] }>({
    // Doesn't end in ADDS_FOR_AI, whose tools change positions and pending orders. A conditional
    // order isn't at the broker yet, and the way to take it back is cancel_automation with the id
    // that each phrase carries.
    ai: ({ symbol, orders }) =>
      `the user already has a conditional order that waits: ${conditionalsForAi(symbol, orders).join(" and ")}. This order adds to that and doesn't replace it: cancel_automation removes it. Keep both only if the user wants both`,
    // conditionText does the wording for a person, who sees no id.
    id: ({ symbol, orders }) =>
      `Sudah ada order bersyarat yang menunggu: ${conditionals(symbol, orders)}. Order ini menambahnya, bukan menggantikannya. Kirim yang ini hanya kalau Anda mau keduanya.`,
    en: ({ symbol, orders }) =>
      `A conditional order is already waiting: ${conditionals(symbol, orders)}. This order adds to it and does not replace it. Send this one only if you want both.`,
  }),
  /** Of an order that was sent without a preview. `set`: conditional ones. */
  added_to: wording<{ symbol: string; orders: readonly HeldOrders[]; set: readonly WaitingConditional[] }>({
    // Told after the order has gone out, so it can't ask for a decision and only has the AI report
    // what stands. The length is tested because heldForAi turns an empty list into an empty text,
    // which would leave a loose " and "; conditionalsForAi gives an empty list and needs no test.
    // At least one of the two should have entries, or there is nothing that was added to.
    ai: ({ symbol, orders, set }) =>
      `this order was ADDED to what the user already had: ${[
        ...(orders.length > 0 ? [heldForAi(symbol, orders)] : []),
        ...conditionalsForAi(symbol, set),
      ].join(" and ")}. Tell them that all of it stands now, in case they meant only one`,
    // heldAndSet joins both kinds and leaves out an empty one, so no test is needed here.
    id: ({ symbol, orders, set }) => `Order ini menambah yang sudah ada: ${heldAndSet(symbol, orders, set, "di")}.`,
    en: ({ symbol, orders, set }) => `This order adds to what was there: ${heldAndSet(symbol, orders, set, "at")}.`,
  }),
  /** Of an order that would have been sent at once. `why` is what a preview would have told of it. */
  order_unmeant: wording<{ why: readonly Reason[] }>({
    // `say` turns each nested reason into text for this same reader. Semicolons join them, as the
    // ai texts in this table end without a full stop. Making the same call again is what counts as
    // the user's agreement here, since there was no preview whose token could be confirmed.
    ai: ({ why }, say) =>
      `nothing was sent yet, since nobody reads this order beforehand: ${why.map(say).join("; ")}. If the user wants this order all the same, make the same call again`,
    id: "Belum dikirim. {why}",
    en: "Not sent yet. {why}",
  }),
  opposite_held: wording<Opposite>({
    // `held` is the direction of the open position here and hides the function of that name above.
    // `untold` puts a condition in front, because on a netting account the order would in fact
    // reduce the position and the plain sentence would be wrong.
    ai: ({ symbol, held, volume, untold }) =>
      `${held} ${volume} ${symbol} is open, and ${untold ? "unless this is a netting account, " : ""}this order doesn't reduce it: it opens a second position against it. To close it or a part of it, use preview_close_position`,
    // The condition opens the sentence, so the word after it changes its first letter: "order"
    // behind the clause, "Order" without it.
    id: ({ symbol, held, volume, untold }) =>
      `Anda memegang ${held} ${number(volume)} lot ${symbol}. ${untold ? "Kecuali ini akun netting, order" : "Order"} ini tidak menguranginya, tetapi membuka posisi kedua yang berlawanan.`,
    en: ({ symbol, held, volume, untold }) =>
      `You hold ${held} ${number(volume)} lot ${symbol}. ${untold ? "Unless this is a netting account, this" : "This"} order does not reduce it: it opens a second position against it.`,
  }),
  /** Of an order that waits for its price. `level`: what closes the position there. */
  opposite_filled: wording<Opposite & { level: "SL" | "TP" }>({
    // For an order that waits, so it speaks of the moment when the price comes. The advice is to
    // use the position's own level: for a BUY that is held, a sell order above the price stands
    // where its TP could be, and one below where its SL could be. The caller decides which and
    // passes it as `level`.
    ai: ({ symbol, held, volume, level, untold }) =>
      `${held} ${volume} ${symbol} is open, and ${untold ? "unless this is a netting account, " : ""}this order won't close or reduce it once the price comes: it opens a second position against it. To get out at that price, set the ${level} of the position there (preview_modify_position)`,
    // Puts the doubt about netting at the end of the sentence, where opposite_held has it at the
    // start.
    id: ({ symbol, held, volume, level, untold }) =>
      `Anda memegang ${held} ${number(volume)} lot ${symbol}. Saat harganya tercapai, order ini tidak menutupnya, tetapi membuka posisi kedua yang berlawanan${untold ? ", kecuali ini akun netting" : ""}. Untuk keluar di harga itu, pasang ${level} posisinya di sana.`,
    en: ({ symbol, held, volume, level, untold }) =>
      `You hold ${held} ${number(volume)} lot ${symbol}. Once its price is reached, this order does not close it but opens a second position against it${untold ? ", unless this is a netting account" : ""}. To get out at that price, set the position's ${level} there.`,
  }),
  /** The position was open when the order was prepared. `left`: what is open of it by now. */
  opposite_closed: wording<{ symbol: string; held: "BUY" | "SELL"; volume: number; left: number }>({
    // `volume` is what was open when the order was prepared, `left` what still is. From 0.5 down
    // to 0.2 it says "has closed in part since the preview, and only 0.2 is left". At 0 the order
    // has lost its purpose as a hedge and would be a new position, which the user may not want; so
    // it is stopped once, and the same token confirmed again sends it.
    ai: ({ symbol, held, volume, left }) =>
      `nothing was sent yet: ${held} ${volume} ${symbol}, which this order goes against, ${
        left > 0
          ? `has closed in part since the preview, and only ${left} is left`
          : "has closed since the preview, so this order hedges nothing any more: it opens a position of its own"
      }. Tell the user. If they still want this order, confirm this same token again`,
    // Two whole sentences and not one with a changing part, because what follows differs: how much
    // is left, or that the order no longer protects anything.
    id: ({ symbol, held, volume, left }) =>
      left > 0
        ? `Sementara itu ${held} ${number(volume)} lot ${symbol} yang dilawan order ini sudah ditutup sebagian. Sisanya ${number(left)} lot.`
        : `Sementara itu ${held} ${number(volume)} lot ${symbol} yang dilawan order ini sudah ditutup. Order ini tidak lagi melindungi apa pun, tetapi membuka posisi tersendiri.`,
    en: ({ symbol, held, volume, left }) =>
      left > 0
        ? `${held} ${number(volume)} lot ${symbol}, which this order goes against, has closed in part meanwhile. ${number(left)} lot is left.`
        : `${held} ${number(volume)} lot ${symbol}, which this order goes against, has closed meanwhile. This order no longer hedges anything: it opens a position of its own.`,
  }),
  /** Others have closed these positions, and this order would open them again. `since`: after its preview. */
  reopens_closed: wording<{
    /**
     * Both the closed positions and the new order are of this symbol.
     */
    symbol: string;
    /**
     * The direction of the closed positions, and of the order that would open them again.
     */
    side: Side;
    /**
     * One figure for all of `tickets`, not a list.
     */
    volume: number;
    /**
     * Only an AI is shown these; the person's texts name the positions by side, volume and symbol.
     */
    tickets: readonly number[];
    /**
     * Leave it out when no AI closed them. An empty list would count as given.
     */
    ais?: readonly string[];
    since?: true;
  }>({
    // `since` is read in three places that must agree: nothing was sent, the close came after the
    // preview, and the same token confirms again. Without it the warning comes before the order is
    // sent, so it only asks for the user's wish. It rules out a stop loss or take profit as the
    // cause: somebody chose to close, and this order would undo that.
    ai: ({ symbol, side, volume, tickets, ais, since }) =>
      `${since ? "nothing was sent yet: " : ""}${side} ${volume} ${symbol} (${firstOf(tickets)}) was closed ${since ? "after the preview" : "a moment ago"}${ais ? ` by ${aisText(ais, "ai")}` : ""}, not by its stop loss or take profit, and this order opens such a position again. ${since ? "Tell the user. If they still want this order, confirm this same token again" : "Send it only if the user wants to be back in that trade"}`,
    // Reads neither `since` nor the tickets: "just closed" holds for both cases, and there is no
    // token to speak of to a person.
    id: ({ symbol, side, volume, ais }) =>
      `${side} ${number(volume)} lot ${symbol} baru saja ditutup${ais ? ` oleh ${aisText(ais, "id")}` : ""}. Order ini membukanya lagi. Kirim yang ini hanya kalau Anda mau masuk lagi.`,
    en: ({ symbol, side, volume, ais }) =>
      `${side} ${number(volume)} lot ${symbol} was closed a moment ago${ais ? ` by ${aisText(ais, "en")}` : ""}. This order opens it again. Send this one only if you want to be back in that trade.`,
  }),
  /**
   * This AI has ended these while they waited; without one its user has, and other AIs had asked for them. `set`: conditional
   * ones. `since`: after the preview of this one.
   */
  replaces_deleted: wording<{
    /**
     * Of the deleted orders and of the new one alike.
     */
    symbol: string;
    /**
     * Those that waited at the broker. May be empty if only conditional ones were ended.
     */
    orders: readonly HeldOrders[];
    /**
     * May be empty as well, but not together with `orders`, or the text has nothing to name.
     */
    set: readonly WaitingConditional[];
    /**
     * Who cancelled them. Without it the text says that the user has deleted them.
     */
    ai?: string;
    since?: true;
  }>({
    ai: ({ symbol, orders, set, ai, since }) => {
      // A list of one phrase or none, so that an empty `orders` adds no empty item to the join
      // below.
      const heldText = orders.length > 0 ? [heldForAi(symbol, orders)] : [];
      // Held ones first, then conditional ones, all joined by " and " as in added_to.
      const what = [...heldText, ...conditionalsForAi(symbol, set)].join(" and ");
      const when = since ? "after the preview" : "a moment ago";
      // Who ended them changes the verb as well: an AI "has cancelled" them, the user "has
      // deleted" them.
      const ended = ai
        ? `${senderText(ai, "ai")} has cancelled ${what} ${when}`
        : `the user has deleted ${what} ${when}`;
      // With `since` the order is stopped until its token is confirmed once more. Otherwise the AI
      // is warned and may send it if the user wants it after all.
      return `${since ? "nothing was sent yet: " : ""}${ended}, and this order goes the same way again. ${since ? "Tell the user. If they still want this order, confirm this same token again" : "Send it only if the user wants it after all"}`;
    },
    id: ({ symbol, orders, set, ai }) => {
      // Built once and put at the front or the back of the sentence below, depending on who ended
      // the orders.
      const what = heldAndSet(symbol, orders, set, "di");
      // With an AI the orders come first and the sender last; with the user the sentence starts
      // from the reader. `since` isn't read, so the text says "just now" in either case.
      const ended = ai
        ? `${what} baru saja dibatalkan oleh ${senderText(ai, "id")}`
        : `Anda baru saja menghapus ${what}`;
      return `${ended}. Order ini searah dengannya. Kirim yang ini hanya kalau Anda tetap menginginkannya.`;
    },
    en: ({ symbol, orders, set, ai }) => {
      const what = heldAndSet(symbol, orders, set, "at");
      // The same turn as in the Indonesian text: passive for an AI, "You deleted" for the person
      // who reads it.
      const ended = ai
        ? `${what} was cancelled a moment ago by ${senderText(ai, "en")}`
        : `You deleted ${what} a moment ago`;
      return `${ended}. This order goes the same way. Send this one only if you want it after all.`;
    },
  }),
  opposite_waits: wording<{ symbol: string; waits: string; price: number }>({
    ai: "a {waits} at {price} waits on {symbol} as well: when one of them fills, the other isn't cancelled and may fill too",
    id: "{waits} {symbol} di {price} juga menunggu. Kalau salah satu terisi, yang lain tidak dibatalkan dan bisa ikut terisi.",
    en: "A {waits} on {symbol} at {price} waits as well. When one of them fills, the other is not cancelled and may fill too.",
  }),
  auto_stop_moves_on: wording({
    ai: "this position has an automatic stop rule, which moves this stop loss on as the price gains. If the user wants it to stay there, remove the rule first (preview_auto_stop with all distances 0)",
    id: "Posisi ini punya aturan stop otomatis, yang memindahkan SL ini lebih jauh saat harga bergerak menguntungkan. Kalau SL harus tetap di sini, hapus dulu aturan itu: klik “otomatis” di samping SL-nya.",
    en: "This position has an automatic stop rule, which moves this SL on as the price goes your way. If the SL should stay here, remove the rule first: click “automatic” beside the SL.",
  }),
  auto_stops_move_on: wording<{ n: number }>({
    ai: "automatic stop rules (list_auto_stops) move the stop loss of {n} of these positions on as the price gains",
    id: "Aturan stop otomatis memindahkan SL {n} posisi lebih jauh saat harga bergerak menguntungkan.",
    en: "Automatic stop rules move the SL of {n} of these positions on as the price goes your way.",
  }),
  /** For an AI. Both 0: they have removed it. */
  changes_users_auto_stop: wording<{ ticket: number; be_trigger: number; trail: number }>({
    // The test comes before ruleText, which is empty when both distances are 0. One distance above
    // 0 is enough for a rule: `be_trigger` 5 with `trail` 0 reads "(break-even 5)". With both at 0
    // the user wanted no automatic stop, and this change would bring one back.
    ai: (rule) =>
      `the user has ${rule.be_trigger || rule.trail ? `set the automatic stop of ${rule.ticket} (${ruleText(rule)}) themselves, and this replaces or removes it` : `removed the automatic stop of ${rule.ticket} themselves, and this sets one again`}. Send it only if the user wants that`,
    // Gives ruleText `number` for the distances. The verb stands inside the choice, since "set"
    // and "removed" need different sentences after them.
    id: (rule) =>
      `Stop otomatis posisi #${rule.ticket} terakhir Anda ${rule.be_trigger || rule.trail ? `pasang sendiri (${ruleText(rule, number)}), dan ini menggantinya atau menghapusnya` : "hapus sendiri, dan ini memasangnya lagi"}. Kirim yang ini hanya kalau Anda menginginkannya.`,
    en: (rule) =>
      `You last ${rule.be_trigger || rule.trail ? `set the automatic stop of position #${rule.ticket} yourself (${ruleText(rule, number)}), and this replaces or removes it` : `removed the automatic stop of position #${rule.ticket} yourself, and this sets one again`}. Send this one only if you want that.`,
  }),
  auto_stop_just_removed: wording<{ ticket: number }>({
    ai: "nothing was set yet: the user has removed the automatic stop of position {ticket} themselves a moment ago. Tell them. If they want it after all, confirm this same token again",
    id: "Stop otomatis posisi #{ticket} baru saja Anda hapus sendiri, jadi belum dipasang lagi.",
    en: "You removed the automatic stop of position #{ticket} yourself a moment ago, so none was set again yet.",
  }),
  auto_stop_part_ends: wording<{ part: "break-even" | "trailing"; distance: number }>({
    ai: "this ends the {part} of {distance} that the position has. Leave it out to keep it",
    id: "Aturan ini menggantikan yang lama: {part} {distance} berakhir.",
    en: "This rule replaces the one in place, whose {part} at {distance} ends.",
  }),
  auto_stop_part_changes: wording<{ part: "break-even" | "trailing"; distance: number; now: number }>({
    ai: "this changes the {part} that the position has from {distance} to {now}",
    id: "Aturan ini mengubah {part} yang lama dari {distance} menjadi {now}.",
    en: "This rule changes the {part} in place from {distance} to {now}.",
  }),
  auto_stop_sets_in_far: wording<{
    /**
     * Which half of the rule is meant. A rule with both halves far away needs two reasons.
     */
    part: "break-even" | "trailing";
    /**
     * The distance as it was handed in, which the program takes as a distance in price.
     */
    given: number;
    /**
     * What the same number would be in price if points had been meant: with a point of 0.01, a
     * `given` of 50 makes 0.5. Only the AI's text shows it, as a hint that the units may have been
     * mixed up.
     */
    points: number;
    /**
     * The price at which this half of the rule begins to work, not where the stop will stand then.
     */
    at: number;
    /**
     * How far `at` lies from the price now. The texts put the % sign behind it, so 12 means twelve
     * percent, not 0.12.
     */
    percent: number;
  }>({
    ai: "the {part} sets in only at {at}, {percent}% away from the price now, and the stop stays where it is until then. Distances are in price: {given} points are {points}",
    id: "Aturan {part} baru mulai bekerja di harga {at}, {percent}% dari harga sekarang. Sampai saat itu SL tidak bergerak.",
    en: "The {part} rule sets in only at {at}, {percent}% away from the price now. Until then the SL doesn't move.",
  }),
  stop_inside_spread: wording<{ spread: number }>({
    ai: "the stop loss is no farther from the order's price than the spread of now ({spread}): the order would be stopped out as it fills, and lose the whole spread",
    id: "Jarak SL ke harga order tidak lebih dari spread sekarang ({spread}): order langsung kena SL begitu terisi, dan ruginya sebesar spread. Jauhkan SL-nya.",
    en: "The SL is no farther from the order's price than the spread is now ({spread}): the order would be stopped out as soon as it fills, losing the whole spread. Move the SL farther away.",
  }),
  auto_stop_within_spread: wording<{ room: number; spread: number }>({
    ai: "this stop would stand only {room} from the price, less than the spread ({spread}): the next small move closes the position. Distances are in price, not in points or pips",
    id: "Stop ini hanya berjarak {room} dari harga, lebih dekat dari spread ({spread}): gerakan kecil berikutnya menutup posisi.",
    en: "This stop would stand only {room} from the price, less than the spread ({spread}): the next small move closes the position.",
  }),
  order_gone: wording<{ ticket: number }>({
    ai: "pending order {ticket} not found on this account: it may be filled (get_positions), cancelled, or on another account. cancel_automation cancels a conditional order",
    id: "Order pending #{ticket} tidak ditemukan (mungkin sudah terpicu atau dibatalkan).",
    en: "Pending order #{ticket} was not found (it may have been triggered or cancelled).",
  }),
  order_filled: wording<{ ticket: number; type: string; volume: number; symbol: string }>({
    ai: "order {ticket} has filled: it is the open position {ticket} now, {type} {volume} lots {symbol}. Tell the user; preview_close_position closes it, preview_modify_position changes its levels",
    id: "Order #{ticket} sudah terisi: Anda sekarang punya posisi {type} {volume} lot {symbol}.",
    en: "Order #{ticket} has filled: you now hold {type} {volume} lot {symbol}.",
  }),
  order_part_filled: wording<{ ticket: number; type: string; volume: number; symbol: string }>({
    ai: "WARNING: a part of order {ticket} has filled, and cancelling the rest does NOT close it: the position {ticket} is open, {type} {volume} lots {symbol}. Tell the user; preview_close_position closes it",
    id: "Order #{ticket} sudah terisi sebagian: Anda sekarang punya posisi {type} {volume} lot {symbol}. Posisi ini tidak ikut dibatalkan.",
    en: "Order #{ticket} has filled in part: you now hold {type} {volume} lot {symbol}. Cancelling the order does not close this position.",
  }),
  order_rest_waits: wording<{ ticket: number; volume: number; symbol: string; price: number }>({
    ai: "WARNING: order {ticket} had filled only in part, and closing that does NOT cancel the rest: {volume} lots {symbol} still wait at {price} and can open a position again. Tell the user; preview_cancel_order cancels them",
    id: "Order #{ticket} baru terisi sebagian: sisanya {volume} lot {symbol} masih menunggu di {price} dan bisa membuka posisi lagi. Sisa ini tidak ikut ditutup.",
    en: "Order #{ticket} had filled only in part: the rest, {volume} lot {symbol}, still waits at {price} and can open a position again. Closing the position does not cancel it.",
  }),
  order_part_unchanged: wording<{ ticket: number; type: string; volume: number; symbol: string }>({
    ai: "WARNING: a part of order {ticket} has filled, and a change of the order does NOT reach it before the rest fills: until then the position {ticket}, {type} {volume} lots {symbol}, keeps its own SL and TP, or has none if it had none. Tell the user; preview_modify_position changes them",
    id: "Order #{ticket} sudah terisi sebagian: Anda sekarang punya posisi {type} {volume} lot {symbol}. Perubahan order tidak berlaku untuk posisi ini sampai sisa order terisi: SL dan TP-nya tetap, dan yang belum punya tetap tanpa. Pasang sendiri di posisinya.",
    en: "Order #{ticket} has filled in part: you now hold {type} {volume} lot {symbol}. A change of the order does not reach this position until the rest fills: it keeps the SL and TP that it had, and has none if it had none. Set them on the position itself.",
  }),
  /** Told before its position is changed. `loss`: of the rest at its new stop; 0 without one. */
  order_rest_moves: wording<OrderRest & { changes: readonly RestChange[]; loss: number; currency: string }>({
    // Each change is told with both ends: "SL from 1.07 to 1.06", or "TP from none to 1.1" when it
    // was 0 before. `loss` is an amount that is lost, so it comes without a minus, and 0 drops the
    // sentence. It counts only the waiting rest, on top of what the filled part may lose, hence
    // "another".
    ai: ({ ticket, volume, symbol, changes, loss, currency }) =>
      `order ${ticket} had filled only in part: the rest, ${volume} lots ${symbol}, still waits and is changed as well (${changes.map(({ level, from, to }) => `${level} from ${from || "none"} to ${to || "none"}`).join(", ")})${loss ? `. At its stop the rest loses another ${loss} ${currency}` : ""}. Tell the user`,
    // The loss stands in a sentence of its own that says when it comes about: the rest has to fill
    // first and then hit its stop.
    id: ({ ticket, volume, symbol, changes, loss, currency }) =>
      `Order #${ticket} baru terisi sebagian: sisanya ${number(volume)} lot ${symbol} masih menunggu dan ikut diubah, ${changes.map(({ level, from, to }) => `${level} dari ${from ? number(from) : "tidak ada"} menjadi ${to ? number(to) : "tidak ada"}`).join(", ")}.${loss ? ` Kalau sisa itu terisi lalu kena SL, ruginya ${money(loss)} ${currency} lagi.` : ""}`,
    // Both prices of a change go through `number`, but only when they aren't 0; "none" is put in
    // before the formatter could print a zero.
    en: ({ ticket, volume, symbol, changes, loss, currency }) =>
      `Order #${ticket} had filled only in part: the rest, ${number(volume)} lot ${symbol}, still waits and is changed as well, ${changes.map(({ level, from, to }) => `${level} from ${from ? number(from) : "none"} to ${to ? number(to) : "none"}`).join(", ")}.${loss ? ` If the rest fills and its SL is hit, it loses another ${money(loss)} ${currency}.` : ""}`,
  }),
  /** Told before its position is changed, and after it. */
  order_rest_keeps: wording<OrderRest & { levels: readonly { level: Level; at: number }[] }>({
    // `levels` are the rest's own, which differ in effect from the position's only once the rest
    // fills. An entry with `at` 0 reads "TP (none)" and matters just as much: the position may
    // then lose its take profit. Where order_rest_moves tells that the rest is changed as well,
    // this one tells that it is not.
    ai: ({ ticket, volume, symbol, levels }) =>
      `order ${ticket} had filled only in part: the rest, ${volume} lots ${symbol}, still waits and keeps its own ${levels.map(({ level, at }) => `${level} (${at || "none"})`).join(" and ")}. Once it fills, the whole position may get that. Tell the user; preview_modify_order changes it`,
    // "sendiri" marks the level as the rest's own, set apart from those of the position.
    id: ({ ticket, volume, symbol, levels }) =>
      `Order #${ticket} baru terisi sebagian: sisanya ${number(volume)} lot ${symbol} masih menunggu dengan ${levels.map(({ level, at }) => `${level} sendiri (${at ? number(at) : "tidak ada"})`).join(" dan ")}. Begitu sisa itu terisi, seluruh posisi bisa ikut memakainya.`,
    en: ({ ticket, volume, symbol, levels }) =>
      `Order #${ticket} had filled only in part: the rest, ${number(volume)} lot ${symbol}, still waits and keeps its own ${levels.map(({ level, at }) => `${level} (${at ? number(at) : "none"})`).join(" and ")}. Once it fills, the whole position may get that.`,
  }),
  order_rest_changed: wording<{ ticket: number; volume: number; symbol: string }>({
    ai: "order {ticket} had filled only in part: the rest, {volume} lots {symbol}, still waits and was given the same levels, since the whole position gets the order's once that fills",
    id: "Order #{ticket} baru terisi sebagian: sisanya {volume} lot {symbol} masih menunggu, dan SL/TP sisa itu ikut diubah.",
    en: "Order #{ticket} had filled only in part: the rest, {volume} lot {symbol}, still waits, and its SL/TP was changed as well.",
  }),
  order_rest_unchanged: wording<{ ticket: number; volume: number; symbol: string; why: readonly Reason[] }>({
    ai: "WARNING: order {ticket} had filled only in part, and the rest, {volume} lots {symbol}, was NOT given the same levels: {why}. Once it fills, the whole position may get the order's old SL and TP. Tell the user; preview_cancel_order cancels the rest",
    id: "Order #{ticket} baru terisi sebagian, dan SL/TP sisanya ({volume} lot {symbol}) tidak ikut berubah. Begitu sisa itu terisi, SL/TP seluruh posisi bisa kembali ke yang lama: batalkan sisanya, atau periksa lagi posisi itu nanti. {why}",
    en: "Order #{ticket} had filled only in part, and the SL/TP of the rest ({volume} lot {symbol}) was not changed. Once that fills, the whole position may go back to the old SL/TP: cancel the rest, or check the position again later. {why}",
  }),
  order_closed: wording<{ ticket: number; result: number; currency: string }>({
    ai: "order {ticket} waits no more: it had filled, and its position has closed since with a result of {result} {currency}. Tell the user; get_trade_history has its deals",
    // The result goes through `money`, in the currency of the account's text. It is the outcome of
    // the position that the order had opened, not of the order itself.
    id: ({ ticket, result, currency }) =>
      `Order #${ticket} sudah terisi, dan posisinya sudah tertutup lagi dengan hasil ${money(result)} ${currency}.`,
    en: ({ ticket, result, currency }) =>
      `Order #${ticket} had filled, and its position has closed again with a result of ${money(result)} ${currency}.`,
  }),
  positions_without_profit: wording({
    ai: "none of these positions is in profit once its swap is counted",
    id: "Tidak ada posisi yang untung setelah swap dihitung.",
    en: "No position is in profit once its swap is counted.",
  }),
  positions_gone: wording({
    ai: "none of these positions was found on this account: they may be closed (get_trade_history), or on another account",
    id: "Posisi-posisi ini tidak ditemukan di akun ini (mungkin sudah tertutup).",
    en: "These positions were not found on this account (they may be closed already).",
  }),

  // Several entries at once
  position_refused: wording<{ tickets: readonly number[]; why: readonly Reason[] }>({
    // Positions refused for the same reasons share one line, so the noun follows the number of
    // tickets. The reasons are joined by semicolons for an AI.
    ai: ({ tickets, why }, say) =>
      `${tickets.length > 1 ? "positions" : "position"} ${tickets.join(", ")}: ${why.map(say).join("; ")}`,
    // The first "#" stands in the text and the join brings the others: tickets 5 and 7 give "#5,
    // #7". The reasons are joined by a plain space, since for a person each of them is a full
    // sentence.
    id: ({ tickets, why }, say) => `Posisi #${tickets.join(", #")}: ${why.map(say).join(" ")}`,
    // English needs a plural where the Indonesian text doesn't. All tickets are listed here, not
    // shortened by `firstOf`, since each of them was refused.
    en: ({ tickets, why }, say) =>
      `${tickets.length > 1 ? "Positions" : "Position"} #${tickets.join(", #")}: ${why.map(say).join(" ")}`,
  }),
  order_refused: wording<{ ticket: number; why: readonly Reason[] }>({
    ai: "order {ticket}: {why}",
    id: "Order #{ticket}: {why}",
    en: "Order #{ticket}: {why}",
  }),
  some_left_out: wording<{ n: number; why: readonly Reason[]; more: "" | " …" }>({
    ai: "{n} left out by the risk limits: {why}{more}",
    id: "{n} dilewati karena batas risiko: {why}{more}",
    en: "{n} left out because of the risk limits: {why}{more}",
  }),
  nothing_to_change: wording<{
    /**
     * Clearing a level can concern positions and orders alike, cancelling only orders that wait.
     * This choice decides which noun the texts use.
     */
    action: "clear_sl" | "clear_tp" | "cancel_pending";
    /**
     * Only the AI's text names them. Leave it out if no kind was asked for, since an empty list
     * would still bring in "of kind".
     */
    kinds?: readonly string[];
    /**
     * Without it each language puts in its own words for all symbols.
     */
    symbol?: string;
    /**
     * Put before the symbol, and left out if both sides were meant.
     */
    side?: Side;
    /** How many entries were left out because they are others', which the limits protect. */
    others: number;
  }>({
    // The default for `symbol` is a phrase that fits the end of the sentence, so no test for a
    // missing symbol is needed below.
    ai: ({ action, kinds, side, symbol = "every symbol", others }) => {
      // The empty text for cancel_pending does two jobs: it adds nothing to the sentence, and
      // being falsy it picks "pending order" alone in the next line.
      const level = { clear_sl: " with a stop loss", clear_tp: " with a take profit", cancel_pending: "" }[action];
      // Clearing the stop loss on the BUY side, with no symbol and 2 left out, begins "no position
      // or pending order with a stop loss on BUY every symbol".
      const what = `${level ? "position or pending order" : "pending order"}${level}`;
      const kind = kinds ? ` of kind ${kinds.join(", ")}` : "";
      // Keeps the answer honest when something was there: with `others` above 0 it says that
      // nothing was found among what the assistant may manage, and how many entries it had to
      // leave alone. At 0 the plain "no ..." holds for everything that was searched.
      const left = others ? ` that the assistant may manage (${others} left out: not placed by the assistant)` : "";
      return `no ${what}${kind} on ${side ? `${side} ` : ""}${symbol}${left}`;
    },
    // `kinds` isn't read, so a person isn't told that the search was narrowed by kind.
    id: ({ action, side, symbol = "semua simbol", others }) => {
      const level = { clear_sl: " dengan stop loss", clear_tp: " dengan take profit", cancel_pending: "" }[action];
      // The level follows the noun as in the English texts, so one lookup serves both the choice
      // and the wording.
      const what = level ? `posisi atau order pending${level}` : "order pending";
      const left = others ? ` yang boleh dikelola (${others} bukan milik asisten)` : "";
      return `Tidak ada ${what} di ${side ? `${side} ` : ""}${symbol}${left}.`;
    },
    // Says "any symbol" where the AI's text says "every symbol", to fit "There is no".
    en: ({ action, side, symbol = "any symbol", others }) => {
      const level = { clear_sl: " with a stop loss", clear_tp: " with a take profit", cancel_pending: "" }[action];
      const what = level ? `position or pending order${level}` : "pending order";
      // The number is that of entries which aren't the assistant's. It is shown only above 0, so a
      // person isn't told of a limit that played no part.
      const left = others ? ` that may be managed (${others} not the assistant's)` : "";
      return `There is no ${what} on ${side ? `${side} ` : ""}${symbol}${left}.`;
    },
  }),
};
