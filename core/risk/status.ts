/*
 * Tells how the guard is set and how much room its limits leave at this moment. guardStatus puts
 * the server's limits beside those of the EA. riskBudget reads the account, the entries and the
 * day's result first, converts the day's money to USD, and then gathers what stands against a new
 * order as blockers. can_open_now is true exactly when that list is empty; warnings are told
 * beside it and block nothing. Both functions take the entries left from entriesLimit less what
 * assistantEntries counts.
 */
import { because, remarks, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { type Problem, problemOf } from "../../shared/result.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import type { AiPause, ExecutionMode } from "../../shared/status.ts";
import { blocksOf } from "../bridge/expert-words.ts";
import type { EaLimits } from "../bridge/records.ts";
import { isLastKnown } from "../broker/line.ts";
import { unitsPerUsd } from "../broker/usd-rates.ts";
import { byAi } from "../call/call.ts";
import { allowedSymbols, entriesLimit, nettingProblems } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { aiStopReason } from "./halt.ts";
import { dayLossAtStops, dayResult, leftAtStops, notInUsd, stillFilling } from "./loss.ts";
import { type OrderMagic, orderMagic } from "./magic.ts";
import { isCalendarEmpty } from "./news.ts";
import { assistantEntries } from "./ownership.ts";
import { insideHours } from "./timing.ts";
import { fixed } from "./volume.ts";

export interface GuardStatus {
  mode: ExecutionMode;
  mode_note: string;
  server_limits: RiskLimits & { magic: number; order_magic: OrderMagic["mode"] };
  /** The allowed symbols by the names that this account's broker has for them. */
  allowed_here: string[];
  /** `why` tells of `blocked_by`. */
  ea_limits: (EaLimits & { why?: readonly Reason[] }) | Problem;
  ea_limits_note: string;
  assistant_entries_now: number;
  assistant_entries_left: number;
}

export async function guardStatus(guard: TradeGuard): Promise<GuardStatus> {
  const { limits, mode } = guard;
  // A failed read of the EA's limits becomes a Problem in ea_limits, and the rest is still told. A
  // failure of one of the other three rejects the whole status.
  const [entries, room, allowed_here, ea_limits] = await Promise.all([
    assistantEntries(guard, guard.broker),
    entriesLimit(guard),
    allowedSymbols(guard),
    guard.broker.getTradeLimits().then(withReason, problemOf),
  ]);
  // The Set lists a broker's name once, even if two of the allowed symbols lead to it.
  return {
    mode,
    mode_note:
      mode === "DRY_RUN"
        ? "DRY_RUN: confirm_trade only validates with the broker; no order is sent."
        : "LIVE: confirm_trade sends real orders.",
    server_limits: { ...limits, magic: guard.opts.magic, order_magic: orderMagic(guard).mode },
    allowed_here: [...new Set(allowed_here)],
    ea_limits,
    ea_limits_note:
      "max_lot or max_entries of 0 in ea_limits means the EA sets no limit of its own; server_limits then decide alone.",
    assistant_entries_now: entries.count,
    assistant_entries_left: left(room.most, entries.count),
  };
}

/**
 * `why` is added only while blocked_by is set; otherwise the key is absent, not empty.
 */
function withReason(limits: EaLimits): GuardStatus["ea_limits"] {
  return { ...limits, ...(limits.blocked_by && { why: blocksOf(limits) }) };
}

/**
 * Never below 0: 7 used of 5 leave 0, not -2. A negative `used` adds room, which the daily loss
 * relies on after a profit.
 */
const left = (max: number, used: number) => Math.max(0, max - used);

/** How much room the limits leave right now. The limits and the day's figures are in USD. */
export interface RiskBudget {
  mode: ExecutionMode;
  ai_paused: AiPause | false;
  can_open_now: boolean;
  /**
   * Holds all that apply, since the checks don't stop at the first one.
   */
  blockers: string[];
  /**
   * `max` is what entriesLimit allows now, and `left` stays 0 where more are open than that.
   */
  entries: { open: number; max: number; left: number };
  max_lot_per_order: number;
  max_risk_per_trade_usd: number | null;
  /**
   * A result below 0 is a loss. null stands for an amount that can't be told in USD, and in
   * limit_usd for no limit; left_usd is null in either case.
   */
  daily_loss: {
    limit_usd: number | null;
    result_today_usd: number | null;
    closed_usd: number | null;
    floating_usd: number | null;
    left_usd: number | null;
    /** For AIs alone. */
    left_once_stops_are_hit_usd?: number;
  };
  /**
   * Without a limit, `max` and `left` are null, while the orders sent are still counted.
   */
  orders_per_hour: { sent_last_hour: number; max: number | null; left: number | null };
  trading_hours_wib: string | null;
  news_block_minutes: number | null;
  inside_trading_hours: boolean;
  /** `key` names it, as `account` does in other answers. */
  account: {
    key?: string;
    currency: string;
    balance: number;
    equity: number;
    margin_free: number;
    margin_level: number | null;
  };
  /** What can't be kept of the limits now. */
  warnings?: string[];
  why?: readonly Reason[];
  note: string;
}

/** `asked`: a new order that its user reads of. They are warned of what the day would lose at its stop and all others. */
export async function riskBudget(
  guard: TradeGuard,
  asked?: { symbol: string; sl: number; loss: number },
): Promise<RiskBudget> {
  const { limits, broker, opts } = guard;
  await guard.broker.prime({ history: true });
  const [entries, account, room] = await Promise.all([
    assistantEntries(guard),
    broker.checked.getAccount(),
    entriesLimit(guard),
  ]);
  // Old figures have two effects below: they are a blocker of their own, and the EA isn't asked
  // for its limits.
  const isOld = isLastKnown(account, [...entries.positions, ...entries.orders]);
  // Has to wait for the reads above, as it takes the server's time and the entries from them.
  const day = await dayResult(guard, account.server_time, entries);
  const units = unitsPerUsd(account.currency);
  // With 100 units to the dollar, 5000 becomes 50. Without a rate it gives null, so that no amount
  // in another currency passes for USD.
  const usd = (amount: number) => (units ? fixed(amount / units, 2) : null);

  const limit = limits.max_daily_loss_usd;
  const result = usd(day.total);
  // With a limit of 100, a result of -30 leaves 70, one of -130 leaves 0, and a profit of 20
  // leaves 120.
  const lossLeft = limit === null || result === null ? null : fixed(left(limit, -result), 2);
  const sent = guard.ordersLastHour();
  const maxSent = limits.max_orders_per_hour;
  const hours = limits.trading_hours_wib;
  // No trading hours set means that any time is inside them.
  const inside = hours === null || insideHours(hours, guard.timeOfDay());
  const pause = opts.rules().pause;
  const entriesLeft = left(room.most, entries.count);

  const blockers: string[] = [];
  if (isOld) blockers.push("MT5 is not connected to the broker's server; the figures are what was last known there");
  // Its last figures tell nothing of what it allows now, and the line above says so.
  const blocks = isOld ? [] : await broker.getTradeLimits().then(blocksOf, () => []);
  // If the EA's limits couldn't be read, `blocks` is empty and the budget is still told; an error
  // from nettingProblems rejects it.
  blockers.push(...[...blocks, ...(await nettingProblems(guard))].map(toAi));
  if (pause) blockers.push(`trading by AI is paused${pause.reason && `: ${pause.reason}`}`);
  // Asked only while there is no pause, so the list names the pause or this reason, not both.
  const stop = pause ? undefined : aiStopReason(guard, true);
  if (stop) blockers.push(toAi(stop));
  if (limits.unseen) blockers.push("the file of the risk limits was lost, and the user has not saved new ones yet");
  if (entriesLeft === 0) blockers.push("no entries left");
  // Without a rate to USD, lossLeft is null and can't block here; notInUsd speaks for that case
  // below.
  if (lossLeft !== null && lossLeft <= 0) blockers.push("the daily loss limit is reached");
  // With 5 allowed, the fifth order sent within the hour already blocks the next one.
  if (maxSent !== null && sent >= maxSent) blockers.push("the orders-per-hour limit is reached");
  if (!units) blockers.push(...notInUsd(limits, account.currency).map(toAi));
  if (!inside) blockers.push(`outside the trading hours ${hours} WIB`);

  const newsPause = limits.news_block_minutes;
  // The calendar is read only if a news pause is set. A read that fails counts as an empty
  // calendar, so it ends in a warning and not in an error.
  const isBlind = newsPause !== null && (await isCalendarEmpty(broker, account.server_time).catch(() => true));
  // Unlike the EA's limits, a symbol that can't be read makes the whole call fail, but only when
  // an order was asked about.
  const atStop = asked && { ...asked, info: await broker.checked.getSymbolInfo(asked.symbol) };
  const warnings = [
    ...(atStop ? await dayLossAtStops(guard, account.currency, day, entries, atStop) : []),
    ...(lossLeft !== null && lossLeft <= 0 ? stillFilling(day) : []),
    ...(isBlind ? [because("news_unread", { limit: "news_block_minutes", pause: newsPause })] : []),
  ];

  // The window asks every few seconds, and tells it beside each order.
  const atStops = byAi() ? await leftAtStops(guard).catch(() => undefined) : undefined;

  // Spreading false or undefined adds no key, so left_once_stops_are_hit_usd and the warnings are
  // absent when there is nothing to tell.
  return {
    mode: guard.mode,
    ai_paused: pause ?? false,
    can_open_now: blockers.length === 0,
    blockers,
    entries: { open: entries.count, max: room.most, left: entriesLeft },
    max_lot_per_order: limits.max_lot_per_order,
    max_risk_per_trade_usd: limits.max_risk_per_trade_usd,
    daily_loss: {
      limit_usd: limit,
      result_today_usd: result,
      closed_usd: usd(day.realized),
      floating_usd: usd(day.floating),
      left_usd: lossLeft,
      ...(atStops && { left_once_stops_are_hit_usd: atStops.left }),
    },
    orders_per_hour: { sent_last_hour: sent, max: maxSent, left: maxSent === null ? null : left(maxSent, sent) },
    trading_hours_wib: hours,
    news_block_minutes: limits.news_block_minutes,
    inside_trading_hours: inside,
    account: {
      key: guard.opts.account(),
      currency: account.currency,
      balance: account.balance,
      equity: account.equity,
      margin_free: account.free_margin,
      // The terminal tells 0 while no margin is in use.
      margin_level: account.margin_level || null,
    },
    ...(warnings.length > 0 && remarks("warnings", warnings)),
    note: "daily_loss counts only what this app has opened, not the user's own trades in MT5 (get_trade_history has all); reaching its limit closes nothing. news_block_minutes and the spread limit are checked per symbol when an order is previewed.",
  };
}
