import { isDeepStrictEqual } from "node:util";
import { errorText } from "../../shared/error-text.ts";
import { oneLine } from "../../shared/one-line.ts";
import { because, isFor, reasonsOf, refusedFor } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { blocksOf } from "../bridge/expert-words.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { arrangedBy, callerNamed } from "../call/call.ts";
import { isOrderAgainst, MOST_QUOTED, writtenSince } from "../desks/own-words.ts";
import { entriesLimit, entriesProblems, spreadProblems, stopProblems } from "../risk/checks.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { aiStopReason } from "../risk/halt.ts";
import {
  type AtStop,
  atStop,
  beyondDay,
  type DayAtStops,
  dailyLossProblems,
  dayAtStops,
  lossOn,
  riskProblems,
} from "../risk/loss.ts";
import { assistantEntries } from "../risk/ownership.ts";
import { pendingPriceProblems } from "../risk/previews/pending-order.ts";
import { aroundNews, hoursProblems, standingProblems } from "../risk/timing.ts";
import { fixed } from "../risk/volume.ts";
import type { Runtime } from "../runtime.ts";
import type { TradePlan } from "../store/plans.ts";
import type { ConditionalRow } from "./outcome.ts";
import { whyHeld } from "./passed.ts";
import type { ConditionalOrder } from "./records.ts";

/** How old the calendar may be that tells which news hold back a waiting order. */
const CALENDAR_MS = 60_000;

type Planned = Pick<ConditionalOrder, "condition" | "order">;

/** Whether the price stands past the level of a candle that has yet to close. */
export function isLevelPassed({ condition }: Pick<Planned, "condition">, { bid }: SymbolInfo): boolean {
  const { type, level } = condition;
  return bid > 0 && (type === "close_above" ? bid > level : type === "close_below" && bid < level);
}

/**
 * The price at which the order opens, as far as anybody can tell before. The bid meets the level; a buy costs the ask. If the
 * price is past the level before the candle closes, the worse of the two counts.
 */
export function entryWhenMet(planned: Planned, info: SymbolInfo): number {
  const { condition, order } = planned;
  const { bid, ask } = info;
  if (order.type !== "market") return order.price!;
  const { level } = condition;
  const price = isLevelPassed(planned, info) ? bid : level;
  return order.side === "BUY" ? Math.max(level, price) + ask - bid : Math.min(level, price);
}

/** What the order loses at its stop. */
export const lossWhenMet = (planned: Planned, info: SymbolInfo, currency: string): AtStop =>
  atStop(info, currency, entryWhenMet(planned, info), planned.order.sl ?? Number.NaN, planned.order.volume);

/**
 * Whether that is above the limit for one order. A candle may close far beyond its level: what then opens against that move
 * has its stop nearer.
 */
export function riskWhenMet(limits: RiskLimits, planned: Planned, info: SymbolInfo, currency: string): Reason[] {
  const { condition, order } = planned;
  const isAgainst = condition.type.endsWith("above") !== (order.side === "BUY");
  if (order.type === "market" && condition.type.startsWith("close") && isAgainst) return [];
  return riskProblems(limits, currency, info, { ...order, entry: entryWhenMet(planned, info) });
}

/** What would refuse the order if the candle closed where the price is, past its level. */
export function passedProblems(planned: Planned, info: SymbolInfo): Reason[] {
  const { side, type, price = 0, sl, tp } = planned.order;
  if (!isLevelPassed(planned, info)) return [];
  if (type !== "market") return pendingPriceProblems(type, side, price, info);
  return stopProblems(side, side === "BUY" ? info.ask : info.bid, sl, tp, info);
}

/** Follows the price with what an order loses at its stop, from when it has passed the level until it is back. */
async function notePassed(rt: Runtime, { id, data }: ConditionalRow): Promise<void> {
  if (!data.condition.type.startsWith("close")) return;
  const { broker } = rt.account();
  const [{ currency }, info] = await Promise.all([broker.getAccount(), broker.getSymbolInfo(data.symbol)]);
  const level_passed = isLevelPassed(data, info);
  if (!level_passed && !data.level_passed) return;
  const { loss } = lossWhenMet(data, info, currency);
  // Without a tick value, the last known loss stays.
  if (!Number.isFinite(loss)) return;
  noteWaiting(rt, id, { level_passed, loss_if_sl: { amount: fixed(-loss, 2), currency } });
}

/** Notes with the waiting orders what would refuse them now, for whoever looks whether all is ready. */
export async function noteBlocked(rt: Runtime, rows: readonly ConditionalRow[]): Promise<void> {
  if (rows.length === 0) return;
  const { broker, guard } = rt.account();
  const { limits } = guard;
  await broker.prime({ history: followsDay(guard) });
  for (const row of rows) {
    await notePassed(rt, row).catch((error) => {
      rt.log(`conditional ${row.id}: what it loses can't be read: ${errorText(error)}`);
    });
  }
  const entries = await assistantEntries(guard, broker);
  const lost: Reason[] = [];
  const unread = (error: unknown): undefined => {
    if (!refusedFor(error, "day_deals_missing")) throw error;
    lost.push(...reasonsOf(error));
  };
  const day = followsDay(guard) ? await dayAtStops(guard, entries, [], broker).catch(unread) : undefined;
  // That orders at the broker may still fill doesn't block these.
  if (day) lost.push(...dailyLossProblems(limits, day.currency, { ...day, waiting: 0 }));
  const full = entriesProblems(await entriesLimit(guard), entries.count);
  const forAll = [...blocksOf(await broker.getTradeLimits()), ...full, ...lost];
  forAll.push(...hoursProblems(guard), ...(limits.unseen ? [] : standingProblems(guard)));
  for (const row of rows) {
    const blocked = await problemsOf(rt, row, lost.length === 0 ? day : undefined).catch((error) => {
      rt.log(`conditional ${row.id}: what blocks it can't be read: ${errorText(error)}`);
    });
    if (blocked) noteOn(rt, row.id, [...whyHeld(rt, row), ...forAll, ...blocked]);
  }
}

/** Notes with a waiting order what stands against it. */
export const noteOn = (rt: Runtime, id: number, blocked: readonly Reason[]): void => noteWaiting(rt, id, { blocked });

function noteWaiting(rt: Runtime, id: number, noted: Partial<ConditionalOrder>): void {
  // Read now: it may have ended meanwhile.
  const row = rt.automations.get(id);
  if (row?.kind !== "conditional" || row.status !== "pending") return;
  const known = { blocked: [], ...row.data };
  const data = { ...known, ...noted };
  if (!isDeepStrictEqual(data, known)) rt.automations.note(id, { data });
}

/** An expert that keeps no conditional orders is an old one, and would have to read its deals anew each second. */
const followsDay = ({ broker, limits }: TradeGuard): boolean =>
  limits.max_daily_loss_usd !== null && broker.condSupported();

/** An AI that sets an order has read what its user wishes by then, and they may want it whatever they have written up to a moment. */
export const knownSince = ({ created_at, data }: ConditionalRow): string => data.known_since ?? created_at;

/**
 * What its user has written since an AI has set the order, or the plan behind it that was cancelled. No AI will read either
 * before it leaves, so it waits for their word.
 */
export function unwanted(rt: Runtime, row: ConditionalRow): Reason[] {
  if (row.created_by === "user") return [];
  const text = row.data.against ?? writtenSince(rt.account().guard, row.data.order, knownSince(row));
  if (text) return [because("conditional_unwanted", { text })];
  const plan = cancelledPlan(rt, row);
  return plan ? [because("conditional_plan_cancelled", { number: plan.id })] : [];
}

/** The orders that wait on the account because of what its user has written. */
export const heldByWords = (rt: Runtime): number[] =>
  rt.automations
    .list("conditional", { status: "pending", account: rt.account().key })
    .filter((row) => isFor(unwanted(rt, row), "conditional_unwanted"))
    .map(({ id }) => id);

/**
 * Its user has written this in a conversation, with the account `inView` on the screen: the orders that AIs have set there, and
 * that it may be about, wait for their word. Answers those that didn't yet.
 */
export function holdAgainst(rt: Runtime, said: string, inView: string | undefined): ConditionalRow[] {
  const held = rt.automations
    .list("conditional", { status: "pending" })
    .filter(({ created_by, data }) => created_by !== "user" && !data.against && isOrderAgainst(data.order, said))
    .filter(({ account }) => rt.book.isFor(said, account, inView));
  const against = oneLine(said, MOST_QUOTED);
  for (const { id, data } of held) {
    const blocked = [...(data.blocked ?? []), because("conditional_unwanted", { text: against })];
    rt.automations.note(id, { data: { ...data, against, blocked } }, "pending");
  }
  return held;
}

/** Its user wants these waiting orders, whatever they have written or cancelled up to now. */
export function keepWanted({ automations }: Runtime, ids: readonly number[]): void {
  const known_since = new Date().toISOString();
  for (const id of ids) {
    const row = automations.get(id);
    if (row?.kind !== "conditional") continue;
    const blocked = row.data.blocked?.filter(
      (one) => !isFor([one], "conditional_unwanted", "conditional_plan_cancelled"),
    );
    automations.note(id, { data: { ...row.data, known_since, against: undefined, blocked } }, "pending");
  }
}

const NAMES_PLAN = /(?:plan|rencana)\D{0,9}(\d+)/i;

/**
 * The plan for which the order was set, if that was cancelled since: an AI mostly does so at its user's word. Setting the plan back,
 * or making another trade of it, isn't their yes to the order.
 */
function cancelledPlan({ plans }: Runtime, row: ConditionalRow): TradePlan | undefined {
  const { symbol, condition, order, note = "" } = row.data;
  const known = knownSince(row);
  const named = plans.get(Number(NAMES_PLAN.exec(note)?.[1] ?? 0));
  const isAlike = ({ sl, entry_from, entry_to }: TradePlan) =>
    order.sl === sl || [condition.level, order.price ?? 0].some((price) => price >= entry_from && price <= entry_to);
  return plans
    .droppedSince(known)
    .find(
      (plan) =>
        (named ? plan.id === named.id : isAlike(plan)) &&
        plan.symbol === symbol &&
        plan.side === order.side &&
        plan.created_at <= known,
    );
}

/** The orders that wait on the account because this plan was cancelled. */
export const heldByPlan = (rt: Runtime, plan: number): ConditionalRow[] =>
  rt.automations
    .list("conditional", { status: "pending", account: rt.account().key })
    .filter((row) => row.created_by !== "user" && cancelledPlan(rt, row)?.id === plan);

/** What would refuse the order, no matter when its condition comes true. */
export const standingAgainst = async (rt: Runtime, row: ConditionalRow): Promise<Reason[]> => [
  ...unwanted(rt, row),
  ...(await rt.account().guard.condProblems(row.data.symbol, row.data.order.volume)),
];

function heldFrom(guard: TradeGuard, maker: string): Reason[] {
  if (guard.opts.rules().pause) return [because("conditional_paused")];
  const reason = arrangedBy(callerNamed(maker), () => aiStopReason(guard, true));
  return reason ? [reason] : [];
}

/** With the `day`, also whether it has room for the order's stop. */
async function problemsOf(rt: Runtime, row: ConditionalRow, day?: DayAtStops): Promise<Reason[]> {
  const { guard } = rt.account();
  const { broker, limits } = guard;
  const { created_by, data } = row;
  const { symbol, order } = data;
  const problems = [...heldFrom(guard, created_by), ...(await standingAgainst(rt, row))];
  const watched = [limits.max_risk_per_trade_usd, limits.max_spread_points, limits.news_block_minutes];
  if (!day && !data.level_passed && watched.every((limit) => limit === null)) return problems;
  const [{ currency, server_time }, info] = await Promise.all([broker.getAccount(), broker.getSymbolInfo(symbol)]);
  const news = await aroundNews(guard, info, server_time, { freshMs: CALENDAR_MS });
  problems.push(...news.problems, ...spreadProblems(limits, info));
  problems.push(...passedProblems(data, info), ...riskWhenMet(limits, data, info, currency));
  if (!day || !order.sl) return problems;
  const lost = lossOn(day, guard, lossWhenMet(data, info, currency));
  return [...problems, ...beyondDay(limits, day, lost, true)];
}
