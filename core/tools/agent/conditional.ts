/*
 * Sets an order that waits until the bid reaches a level or a candle closes beyond one, and is
 * then sent once. A run brings the order and its level into the symbol's digits, collects what
 * refuses it apart from what merely deserves a warning, and looks for like orders before it stores
 * a row. The row then goes to the expert in MT5 if that can keep it; otherwise this app watches
 * it. Much can change during the awaited reads, so the emergency stop and the number of waiting
 * orders are checked at the start and again right before storing.
 */
import { z } from "zod";
import { conditionedOrder, conditionText } from "../../../shared/condition-text.ts";
import { staysText, waitText } from "../../../shared/order-terms.ts";
import { because, Refusal, refuse, remarks, toAi, toUser, unfit } from "../../../shared/refusals/refusals.ts";
import { number } from "../../../shared/refusals/wording.ts";
import { TIMEFRAMES, timeframeSeconds } from "../../../shared/timeframes.ts";
import { directionOf } from "../../analysis/positions.ts";
import { sum } from "../../analysis/sum.ts";
import {
  entryWhenMet,
  isLevelPassed,
  knownSince,
  lossWhenMet,
  passedProblems,
  riskWhenMet,
} from "../../automation/blocked.ts";
import { handToExpert } from "../../automation/ea-handover.ts";
import { alikeBefore } from "../../automation/maybe-sent.ts";
import type { ConditionalRow } from "../../automation/outcome.ts";
import { CONDITION_TYPES, type ConditionalOrder, type ConditionType } from "../../automation/records.ts";
import { blocksOf } from "../../bridge/expert-words.ts";
import type { SymbolInfo } from "../../bridge/records.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { unitsPerUsd } from "../../broker/usd-rates.ts";
import { author, byAi, callerNamed, clientName, theCall } from "../../call/call.ts";
import { limitsLeftWarnings, nearProblems, spreadProblems } from "../../risk/checks.ts";
import { costlyWarnings } from "../../risk/costly.ts";
import { opening } from "../../risk/declined.ts";
import { refuseStray } from "../../risk/distances.ts";
import { aiStopReason } from "../../risk/halt.ts";
import { asKnown, justClosed, reopens } from "../../risk/just-closed.ts";
import { dayLossAtStops, dayResult, lossAtStops, notInUsd } from "../../risk/loss.ts";
import { inDigits, offTickProblems } from "../../risk/off-tick.ts";
import { entriesBeforeOrder } from "../../risk/ownership.ts";
import { heldWarnings, oppositeWarnings } from "../../risk/previews/beside.ts";
import { shareLostWarnings } from "../../risk/share-lost.ts";
import { holdingsOn } from "../../risk/stop-out.ts";
import { outlastsHours, timing } from "../../risk/timing.ts";
import { unmeantConditional } from "../../risk/unread.ts";
import { fixed } from "../../risk/volume.ts";
import { volumeProblems } from "../../risk/volume-problems.ts";
import { widerAgain } from "../../risk/wider-again.ts";
import type { Runtime } from "../../runtime.ts";
import { FROM_WINDOW } from "../listing.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { orderType, price, side } from "../trade/inputs.ts";
import { orderCost } from "./order-cost.ts";

/**
 * Counted for each account over its pending rows, whoever set them.
 */
const MAX_WAITING = 10;

/**
 * `mt5` and `app` are the values that runsIn returns, so the answer can look its note up by them.
 * `limits` takes the place of `app` for an order that isHeldBack.
 */
const NOTES = {
  mt5: "Kept by the EA in MT5, not at the broker: it works while MT5 is running with the EA attached and Algo Trading on, also when Zuvara is closed. When the condition comes true the EA checks the app's limits as they were last sent to it (mode DRY_RUN / LIVE, AI pause, lot, entries, risk per order, daily loss, spread, trading hours, news) and sends the order or records why not.",
  app: "Waits in the app, not at the broker: it works only while Zuvara is open and this account is connected (the EA on this account is older than 1.24, which can keep it in MT5). The risk guard checks the order again when it triggers.",
  limits:
    "Waits in the app, not at the broker: it is sent only while Zuvara is open and this account is connected, and the risk guard checks it again then. The EA sends also while Zuvara is closed, so it keeps only what surely fits into the limits, even if the stops of all that is open and waiting are hit; this order goes to the EA once it does. Tell the user that it needs Zuvara open.",
};

/** Whoever keeps it. */
const AFTER_GAP =
  "If the price jumps over the level, as after a weekend, or a candle closes far beyond it, a market order fills where the price is by then, and its stop may lose more than loss_if_sl.";

/**
 * Added only if the expert keeps the order and an hourly limit is set.
 */
const HOURLY =
  "Only the app counts the orders per hour: those that come true at the same moment, or while it is closed, can pass that limit.";

/**
 * The mode is looked up when the order is sent, not fixed when it is set, so an order set in
 * DRY_RUN needs this warning.
 */
const PRACTICE =
  "Simulation is on: if the condition comes true now, nothing is sent. It stays set when the user switches to LIVE, and is then sent with real money: tell them.";

/**
 * Added as soon as another order waits for the same symbol, even one of the other side.
 */
const BESIDE =
  "This order was ADDED to those in also_waiting, and each of them sends its own: cancel the ones that it was to replace.";

/** Its end at the broker would have to go with the order, and the expert that keeps it sends none. */
const STAYS =
  "Once sent, the limit / stop order waits at the broker until it fills or is cancelled: expires_at ends only the wait for the condition.";

/**
 * Whatever isn't marked "ea" is the app's, and that includes rows with no runner at all.
 */
export const runsIn = ({ runner }: ConditionalOrder): "mt5" | "app" => (runner === "ea" ? "mt5" : "app");

/** In the account's currency; 0 for an order of an earlier version, which didn't note it. */
const lossAtStop = ({ data }: ConditionalRow): number => -(data.loss_if_sl?.amount ?? 0);

/** Whether this program watches it because the expert is left only what surely fits into the limits. */
export const isHeldBack = ({ runner, ea_params }: ConditionalOrder): boolean => !runner && !!ea_params;

/** Whether the expert that is to keep the order hasn't taken it yet: if it doesn't, the order is gone again. */
export const isBeingSet = ({ status, data }: ConditionalRow): boolean =>
  status === "pending" && data.runner === "ea" && !data.ea_params;

/**
 * With 10 waiting, the next one is refused. Putting back a cancelled order takes a place too, as
 * its row isn't among the pending ones.
 */
function checkRoom(rt: Runtime, account: string): void {
  if (rt.automations.list("conditional", { status: "pending", account }).length < MAX_WAITING) return;
  throw refuse("conditional_orders_full", { most: MAX_WAITING });
}

/** At the market it is filled wherever the price is by then. */
function asMeant<Given extends { type?: "market" | "limit" | "stop"; price?: number }>(given: Given) {
  // Dropping the price of a market order matters further on: `order.price ?? asked` then falls
  // back to the level as the expected entry.
  const type = orderType(given.type, given.price);
  return { ...given, type, price: type === "market" ? undefined : given.price };
}

type Order = Pick<ConditionalOrder["order"], "side" | "type" | "price" | "tp"> & { sl: number };

/** The first thing that makes no sense in the order, whatever the limits are. */
function senseless(condition: ConditionType, level: number, order: Order, info: SymbolInfo): Refusal | undefined {
  // A missing price becomes 0, which the check for limit and stop orders below treats as not
  // given.
  const { side, type, price = 0, sl, tp } = order;
  const { bid } = info;
  // The input is already above 0, but rounding to the symbol's digits can bring a tiny level down
  // to 0. The negation catches NaN too.
  if (!(level > 0)) return unfit("level must be a price above 0");
  if (type !== "market" && !price) return unfit("price is required for a limit / stop order");
  // Reaching the level exactly counts as true. Close conditions aren't refused here, since they
  // count from the next close and may well start beyond their level.
  if ((condition === "price_above" && bid >= level) || (condition === "price_below" && bid <= level)) {
    return refuse("condition_already_true", { bid });
  }
  const buys = side === "BUY";
  const atMarket = type === "market";
  // A bid condition comes true near its level, so the entry of a market order is roughly known.
  // After a candle's close it can be anywhere beyond.
  const atLevel = condition.startsWith("price");
  const way = condition.endsWith("above") ? "above" : "below";
  const after = `after price goes ${way} the level`;
  const [losing, winning] = buys ? ["below", "above"] : ["above", "below"];
  // A limit order waits on the losing side of the market and a stop order on the winning side, and
  // once the condition is true the market is at the level. For a BUY LIMIT after the price goes
  // above 1.1000, a price of 1.0980 is accepted and 1.1020 refused; 1.1000 itself passes.
  const waits = type === "limit" ? losing : winning;
  if (!atMarket && atLevel && (waits === "below" ? price > level : price < level)) {
    return unfit(`a ${side} ${type.toUpperCase()} ${after} needs its price ${waits} that level`);
  }
  const [when, where] = atMarket ? [after, "that level"] : [`at ${price}`, "that price"];
  const entry = atMarket ? level : price;
  // Positive towards profit: for a SELL entered at 100, a target of 95 gives 5 and a stop at 105
  // gives -5.
  const gain = (target: number) => directionOf(side) * (target - entry);
  // A stop exactly at the entry gives 0 and is refused as well.
  if (gain(sl) >= 0) return unfit(`a ${side} ${when} needs its sl ${losing} ${where}`);
  // A candle may close far beyond the level, and a market order against its move then has room for such a target.
  const mayFillFar = atMarket && !atLevel && way !== winning;
  if (tp && !mayFillFar && gain(tp) <= 0) return unfit(`a ${side} ${when} needs its tp ${winning} ${where}`);
  // Nor is it known then how far its stops will be.
  if (atMarket && !atLevel) return undefined;
  // Stop and target are both examined, so that one refusal names the problems of both.
  const near = [...nearProblems("SL", sl, entry, info), ...(tp ? nearProblems("TP", tp, entry, info) : [])];
  return near.length > 0 ? new Refusal(near) : undefined;
}

/** The level in the symbol's digits. Throws what makes no sense in the order. */
function soundLevel(condition: ConditionType, asked: number, order: Order, info: SymbolInfo): number {
  // This comes before the rounding and the finer checks, so that a mistyped figure is reported as
  // such and not as a level on the wrong side.
  refuseStray(info, { level: asked, price: order.price });
  // Stop and target are held against the entry to expect, which for a market order is the level.
  refuseStray(info, { sl: order.sl, tp: order.tp }, {}, order.price ?? asked);
  // The digits are kept within 0 to 8 whatever the symbol reports. With 5 digits, 1.1234567
  // becomes 1.12346.
  const level = fixed(asked, Math.min(8, Math.max(0, info.digits)));
  const problem = senseless(condition, level, order, info);
  if (problem) throw problem;
  return level;
}

/**
 * Ignores whether the bid or a candle's close is watched: price_above and close_above count as the
 * same way when like orders are sought.
 */
const goes = ({ condition: { type } }: ConditionalOrder) => (type.endsWith("above") ? "above" : "below");

/** Those that wait on the account for the same symbol. One of the other side may be sent as well. */
const waitingFor = (rt: Runtime, account: string, { symbol }: ConditionalOrder): ConditionalRow[] =>
  rt.automations.list("conditional", { status: "pending", account }).filter(({ data }) => data.symbol === symbol);

/**
 * Prices and lots are left out, because a corrected order differs in just those. The symbol isn't
 * compared either, so callers must pass rows that waitingFor has already narrowed to one symbol.
 */
const isAlike = (one: ConditionalOrder, other: ConditionalOrder): boolean =>
  one.order.side === other.order.side && goes(one) === goes(other);

/**
 * For comparing two orders in all their figures. JSON keeps the order of keys, so both must have
 * been put together in the same way.
 */
const said = ({ condition, order }: ConditionalOrder): string => JSON.stringify([condition, order]);

/**
 * `twins` are the orders that caused the refusal, while `all` also has the like ones that the
 * caller had already named. `same` tells a plain repetition from a changed order.
 */
function twinRefusal(twins: readonly ConditionalRow[], asked: ConditionalOrder, all = twins): Refusal {
  const { side, symbol } = asked.order;
  return refuse("conditional_twin", {
    ids: twins.map(({ id }) => id),
    all: all.map(({ id }) => id),
    side,
    symbol,
    goes: goes(asked),
    same: twins.some(({ data }) => said(data) === said(asked)),
    being_set: twins.some(isBeingSet),
  });
}

/**
 * The cancelled order that its user puts back. They may not know that somebody has set one like it since, or that its expert has
 * sent it all the same: both would be sent.
 */
function cancelledRow(rt: Runtime, account: string, id: number, asked: ConditionalOrder): ConditionalRow {
  const row = rt.automations.get(id);
  // An id that doesn't exist and one that belongs to another kind of automation get the same
  // answer.
  if (row?.kind !== "conditional") throw refuse("automation_gone", { number: id });
  const { status, data: old } = row;
  // Timestamps are compared as text, which works because ISO strings of one format sort by time. A
  // like order that was already there before the cancelling doesn't stand in the way.
  const since = waitingFor(rt, account, asked).filter(({ created_at }) => created_at >= (old.ended_at ?? ""));
  const again = since.filter(({ data }) => isAlike(data, asked));
  // Comes before the look at the status, so a like order set since is reported even if the old one
  // has ended in another way.
  if (again.length > 0) throw twinRefusal(again, asked);
  if (status === "cancelled") return row;
  throw refuse("automation_over", { number: id, status, order: conditionedOrder(old.order, old.symbol) });
}

/**
 * A model whose first call was slow says it again, and one that is told to take fewer lots or another level sets the order
 * anew: both would be sent. Figures don't tell a correction from a second order, so the AI names those that stay `beside`,
 * unless its user has read of them in the question and said yes.
 */
function refuseTwin(waiting: ConditionalRow[], asked: ConditionalOrder, beside: readonly number[]): void {
  // People may set as many like orders as they want; only calls by an AI are held to this.
  if (!byAi()) return;
  const alike = waiting.filter(({ created_by, data }) => created_by !== "user" && isAlike(data, asked));
  const { agreedBeside } = theCall();
  // Either is enough: the call names the id itself, or the user's yes covered it, noted as text
  // such as "conditional 12".
  const unnamed = alike.filter(({ id }) => !beside.includes(id) && !agreedBeside?.includes(`conditional ${id}`));
  if (unnamed.length > 0) throw twinRefusal(unnamed, asked, alike);
}

export const conditionalTools = [
  defineTool({
    name: "set_conditional_order",
    title: "Send an order when a condition comes true",
    description:
      "An order that is sent once when the bid reaches a price (price_above / price_below) or a candle of a timeframe closes beyond a level (close_above / close_below, counted from the next close): for what a pending order cannot express. EA 1.24 or later keeps it (runs_in = mt5) while MT5 runs, also with the app closed. With an older EA, or too little room in the limits, the app watches it (runs_in = app) while open and connected. Either way the limits and AI pause are checked when it triggers (only the app counts orders per hour) and in LIVE mode it is sent with real money, unconfirmed; a refusal ends it with the reason. After a price gap the EA sends a market order all the same; the app ends one whose level was passed unwatched, unless minutes ago with the price still close. It needs a stop loss, expires after valid_minutes and is not kept at the broker. Use it only when the user asked for it. See list_automations, cancel_automation.",
    does: "sends",
    accounts: "one",
    opensRisk: true,
    unasked: "auto-orders",
    live: true,
    input: {
      symbol: symbolText,
      condition: z.enum(CONDITION_TYPES),
      level: z.number().positive(),
      timeframe: z.enum(TIMEFRAMES).optional().describe("For close_above / close_below; default H1"),
      side,
      type: z.enum(["market", "limit", "stop"]).optional().describe("Omit for market"),
      price: price.describe("For limit / stop"),
      volume: z.number().positive(),
      sl: z.number().positive(),
      tp: price,
      valid_minutes: z.int().min(5).max(10_080).default(240),
      note: z.string().max(200).optional(),
      beside: z.array(z.number()).optional().describe("Ids of like ones that stay"),
      /** Its user takes back that they have just cancelled this one. */
      cancelled: z.int().positive().optional().meta(FROM_WINDOW),
    },
    opensUnseen: ({ symbol }, rt) => resolveSymbol(rt.account().broker, symbol),
    async about({ symbol, condition: when, level, timeframe = "H1", type, price, valid_minutes, ...given }, rt) {
      const { broker } = rt.account();
      const order = { ...given, type: orderType(type, price), price };
      const condition = { type: when, level, timeframe };
      const { sl, tp } = order;
      const text = [
        conditionText(conditionedOrder(order, symbol), condition),
        `SL ${number(sl)}`,
        ...(tp ? [`TP ${number(tp)}`] : []),
        waitText(valid_minutes),
        ...(order.type === "market" ? [] : [staysText()]),
      ].join(", ");
      const info = await broker.getSymbolInfo(await resolveSymbol(broker, symbol));
      // A passed level doesn't stop the question; it is added to the text, so that the user
      // decides with that in view.
      if (!isLevelPassed({ condition }, info)) return { prompt: text };
      return { prompt: `${text}. ${toUser(because("conditional_level_passed", { condition, type: order.type }))}` };
    },
    costs({ condition: type, level, timeframe, ...given }, rt) {
      const order = { ...asMeant(given), comment: "zuv-cond" };
      const planned = { condition: { type, level, timeframe }, order };
      return orderCost(rt.account(), order, (info) => {
        // Called only for what it throws: an order that makes no sense ends here instead of being
        // priced.
        soundLevel(type, level, inDigits(order, info), info);
        return entryWhenMet(planned, info);
      });
    },
    async run(
      {
        symbol: text,
        condition: type,
        level: asked,
        timeframe: tf,
        valid_minutes,
        note,
        beside = [],
        cancelled,
        ...given
      },
      rt,
    ) {
      const { key, broker, guard } = rt.account();
      // The refusal records the request as it was asked, with the symbol as typed and the level
      // unrounded, because the first call comes before either is worked out.
      const checkStopped = () => {
        const stop = aiStopReason(guard, true);
        const wanted = { action: "conditional", ...given, symbol: text, condition: type, level: asked };
        if (stop) throw guard.refusal(wanted, text, [stop]);
      };
      checkStopped();
      const meant = asMeant(given);
      const { type: kind } = meant;
      if (!key) throw refuse("no_account");
      const symbol = await resolveSymbol(broker, text);
      // An early look that saves the slower reads below when there is no room.
      checkRoom(rt, key);
      const [info, account, blocked] = await Promise.all([
        broker.checked.getSymbolInfo(symbol),
        broker.checked.getAccount(),
        broker.getTradeLimits().then(blocksOf),
      ]);
      // Candle times are compared with this server time further down. The expiry, in contrast,
      // runs on this computer's clock.
      const { currency, server_time: now } = account;
      // Warnings travel with the answer and stop nothing. What stops the order is gathered in
      // `refused`, so that the caller hears of several problems in one refusal.
      const warnings = [...blocked];
      const order = inDigits(meant, info);
      const { bid } = info;
      const level = soundLevel(type, asked, order, info);
      const { volume, sl } = order;
      const refused = [...(await guard.condProblems(symbol, volume)), ...volumeProblems(info, volume)];
      // Nobody asks the broker before the condition comes true.
      refused.push(...offTickProblems(info, [order.price, sl, order.tp]));
      const onClose = type.startsWith("close");
      const timeframe = tf ?? "H1";
      const condition = { type, level, ...(onClose && { timeframe }) };
      const planned = { condition, order: { symbol, ...order, comment: "zuv-cond" } };
      const level_passed = isLevelPassed(planned, info);
      // Used twice: as a warning, and next to a refusal for risk, where the reader should see that
      // the level was already passed.
      const passed = level_passed ? [because("conditional_level_passed", { condition, type: kind })] : [];
      warnings.push(...passed, ...passedProblems(planned, info));
      // These refuse it only if they still hold when the condition comes true.
      warnings.push(...(await timing(guard, info, now)).problems, ...spreadProblems(guard.limits, info));
      warnings.push(...outlastsHours(guard, valid_minutes * 60, "conditional_outlasts_hours"));
      // The expert would refuse it as well, and its user would hear of that only once the entry is missed.
      const unclear = unitsPerUsd(currency) ? [] : notInUsd(guard.limits, currency);
      // If the account's currency has no dollar rate and the limits need one, that is reported in
      // place of the risk, which couldn't be compared with them.
      const risk = unclear.length > 0 ? unclear : riskWhenMet(guard.limits, planned, info, currency);
      if (risk.length > 0) refused.push(...risk, ...passed);
      refused.push(
        ...(await widerAgain(guard, [{ symbol, side: order.side, price: entryWhenMet(planned, info), sl: order.sl }])),
      );
      // Nothing has been stored up to here, so a refusal leaves nothing to undo.
      if (refused.length > 0) {
        throw guard.refusal({ action: "conditional", ...order, symbol, condition: type, level }, symbol, refused);
      }

      const lost = lossWhenMet(planned, info, currency);
      // Stored as a negative amount, and lossAtStop turns the sign back when it adds up waiting
      // orders. A loss of 120.456 is kept as -120.46.
      const loss_if_sl = { amount: fixed(-lost.loss, 2), currency };
      // With null there is no daily limit, and the reads in this block are skipped.
      const most = guard.limits.max_daily_loss_usd;
      if (most !== null) {
        const entries = await entriesBeforeOrder(guard);
        const day = await dayResult(guard, now, entries);
        const beyond = await dayLossAtStops(guard, currency, day, entries, lost, true);
        // This order must fit into the day's limit by itself, given what is already lost and open.
        if (beyond.length > 0) {
          throw guard.refusal({ action: "conditional", ...order, symbol, condition: type, level }, symbol, [
            ...beyond,
            ...passed,
          ]);
        }
        // The others may never be sent, so their losses lead to a warning and not a refusal. With
        // a limit of 300, nothing lost or open and no commission, an order losing 100 passes
        // alone; two others of 120 each bring it to 340, which warns.
        const others = rt.automations.list("conditional", { status: "pending", account: key });
        const ofOthers = sum(others, (row) => lossAtStop(row) + day.commission(row.data.order));
        const together = { ...lost, loss: lost.loss + ofOthers };
        const loss = fixed((await lossAtStops(guard, currency, day, entries, together)) ?? 0, 2);
        const facts = { limit: "max_daily_loss_usd", loss, most, orders: others.length } as const;
        if (others.length > 0 && loss > most) warnings.push(because("day_loss_with_waiting", facts));
      }

      // A market order that waits for its price is a limit or a stop order to whoever holds a position.
      const isLimit = (order.side === "SELL") === type.endsWith("above");
      // The comparison above holds for a SELL above the level and a BUY below it: both go against
      // the move, as limit orders do. A BUY above or a SELL below follows the move like a stop
      // order. An order that isn't at the market keeps its own type.
      const waits = kind === "market" ? (isLimit ? "limit" : "stop") : kind;
      const holdings = await holdingsOn(broker, symbol);
      // Costs and existing positions are judged from the price expected when the condition comes
      // true, not from today's.
      const from = entryWhenMet(planned, info);
      const standing = { account, info, holdings, marginPerLot: 0 };
      const costly = costlyWarnings(standing, { ...order, from });
      const held = holdings.filter(({ isOpen }) => isOpen);
      const ended = await justClosed(guard, { symbol, side: order.side });
      const left = limitsLeftWarnings(guard);
      // Kept apart from `costly`, because unmeantConditional takes the two groups as separate
      // arguments.
      const standsBeside = [
        ...left,
        // One like it may just have come true.
        ...heldWarnings(order.side, symbol, from, holdings, now),
        ...oppositeWarnings(guard, { type: waits, side: order.side }, symbol, held),
        ...reopens({ symbol, side: order.side }, ended),
      ];
      warnings.push(...standsBeside);
      // undefined means it isn't known yet whether the account nets its positions. A known answer,
      // whichever it is, gives no warning.
      if (broker.knownNetting() === undefined) warnings.push(because("conditional_may_net", { symbol }));

      // Looks at what was given and not at `timeframe`, whose default of H1 would get each bid
      // condition refused.
      if (tf && !onClose) throw unfit("timeframe goes with close_above / close_below: this condition watches the bid");
      // Asks for two candles, oldest first: normally the last closed one and the one still
      // forming.
      const candles = onClose ? await broker.getCandles(symbol, timeframe, 2) : [];
      // The terminal may still be loading the candles. Without the last one, yesterday's could send the order at once.
      if (onClose && candles.length < 2) {
        throw refuse("short_history", {
          found: `MT5 has no ${timeframe} candles of ${symbol} yet; try again in a moment`,
        });
      }
      const [closed, newest] = candles;
      // An H1 candle that opened at 13:00 has 40 minutes left at 13:20, and a begun minute counts
      // as a whole one. Zero or less means that the newest candle has closed too. For a bid
      // condition the 0 lets the next check pass.
      const minutesToClose = onClose ? Math.ceil((newest.time + timeframeSeconds(timeframe) - now) / 60) : 0;
      // Equal is refused as well, since the order would expire just as the candle closes.
      if (valid_minutes <= minutesToClose) {
        throw unfit(
          `the ${timeframe} candle closes in ${minutesToClose} minutes, and this would expire before: give more valid_minutes`,
        );
      }
      // What is stored and handed over. With an expert that can't keep conditions, `runner` stays
      // undefined, which makes the order the app's.
      const data: ConditionalOrder = {
        symbol,
        condition,
        order: planned.order,
        // While the market is closed, the newest has closed as well: Friday's mustn't send an order that was set on Sunday.
        after_bar: onClose ? (minutesToClose > 0 ? closed : newest).time : 0,
        note,
        loss_if_sl,
        ...(level_passed && { level_passed }),
        runner: broker.condSupported() ? "ea" : undefined,
      };
      const before = await alikeBefore(rt, data, now);
      if (before.length > 0) data.before = before;
      // Only those for this symbol, unlike the list for the daily loss above. Read before the row
      // is added, so that the new order doesn't turn up in its own also_waiting.
      const others = waitingFor(rt, key, data);
      refuseTwin(others, data, beside);
      const unmeant = unmeantConditional(
        guard,
        planned.order,
        { why: [...costly, ...shareLostWarnings(standing, { ...order, from })], by: [condition, order.price, sl] },
        { why: standsBeside, all: [...left.map(toAi), ...holdings.map(({ ticket }) => ticket), ...ended.map(asKnown)] },
      );
      if (unmeant.length > 0) {
        throw guard.refusal({ action: "conditional", ...order, symbol, condition: type, level }, symbol, unmeant);
      }
      // Again: another call may have taken the last place meanwhile, or the user pressed the emergency stop.
      checkStopped();
      // Nothing is awaited between this check and the storing of the row, so no other call can
      // take the place in between.
      checkRoom(rt, key);
      // Ignored when an AI gives it: the call then adds a new order like any other.
      const old = cancelled && !byAi() ? cancelledRow(rt, key, cancelled, data) : undefined;
      let added: ConditionalRow;
      if (old) {
        // `data` was built from the request alone, so what the old row knew has to be carried over
        // by hand.
        data.known_since = knownSince(old);
        data.against = old.data.against;
        // Its maker knows it by its id.
        added = { ...old, account: key, status: "pending", data, created_at: new Date().toISOString() };
        // The row keeps its id, its maker and its old expiry, so valid_minutes doesn't prolong it
        // here. The new `data` no longer has the time at which it ended.
        rt.automations.put(added);
        // The maker is read from the row, because the one calling now is whoever puts the order
        // back.
        guard.declined.takeBack(callerNamed(old.created_by, old.client), { ...opening(symbol), of: old.id });
        guard.declined.dropEnded(old.id);
      } else {
        // The default of 240 minutes makes 14,400,000 ms from now.
        const due = Date.now() + valid_minutes * 60_000;
        added = rt.automations.add("conditional", key, data, author(), due, clientName());
      }
      // The expert's answer can change the row, even end it, so from here on `row` is what counts
      // and not `added`. An order that the app keeps has nothing to wait for.
      const row = data.runner ? await handToExpert(rt, added, old) : added;
      // An order that the expert refused or has already sent is no longer waiting, so the guard
      // isn't told of it as one that is.
      if (row.status === "pending") {
        guard.condSet(row.id, planned.order, condition);
        const why = because("conditional_put_back", { number: row.id, side: order.side, volume, symbol });
        if (old) rt.waitingOrders.noteCancelled(key, { symbol, why, conditional: row.id });
      }
      // Status, error, fate and runner are taken from `row`, since the handover may have changed
      // them after `data` was built.
      return {
        id: row.id,
        mode: guard.mode,
        // "pending", unless the condition came true before the expert had answered.
        status: row.status,
        error: row.data.error,
        fate: row.data.fate,
        symbol,
        condition: data.condition,
        order: data.order,
        loss_if_sl,
        expires_at: row.due_at,
        bid_now: bid,
        runs_in: runsIn(row.data),
        ...(others.length > 0 && {
          also_waiting: others.map(({ id, data: { condition, order } }) => ({ id, condition, order })),
        }),
        note: [
          others.length > 0 && BESIDE,
          NOTES[isHeldBack(row.data) ? "limits" : runsIn(row.data)],
          runsIn(row.data) === "mt5" && guard.limits.max_orders_per_hour !== null && HOURLY,
          kind === "market" ? AFTER_GAP : STAYS,
          guard.mode === "DRY_RUN" && PRACTICE,
        ]
          .filter(Boolean)
          .join(" "),
        ...(warnings.length > 0 && remarks("warnings", warnings)),
      };
    },
  }),
];
