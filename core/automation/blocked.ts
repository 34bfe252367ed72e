import { isDeepStrictEqual } from "node:util";
import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { blocksOf } from "../bridge/expert-words.ts";
import { arrangedBy, callerNamed } from "../call/call.ts";
import { entriesProblems } from "../risk/checks.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { aiStopReason } from "../risk/halt.ts";
import { dailyLossProblems, dayResult, riskProblems } from "../risk/loss.ts";
import { type AssistantEntries, assistantEntries } from "../risk/ownership.ts";
import { hoursProblems, standingProblems } from "../risk/timing.ts";
import type { Runtime } from "../runtime.ts";
import type { ConditionalRow } from "./outcome.ts";
import type { ConditionalOrder, ConditionType } from "./records.ts";

/**
 * The price at which the order opens, or a better one than it can have. Nothing for a market order against the move that
 * sets it off: it may fill far from the level, where its stop costs less.
 */
export function bestEntry(
  condition: ConditionType,
  level: number,
  { side, type, price }: Pick<ConditionalOrder["order"], "side" | "type" | "price">,
): number | undefined {
  if (type !== "market") return price;
  return condition.endsWith("above") === (side === "BUY") ? level : undefined;
}

/** Notes with the waiting orders what would refuse them now, for whoever looks whether all is ready. */
export async function noteBlocked(rt: Runtime, rows: readonly ConditionalRow[]): Promise<void> {
  if (rows.length === 0) return;
  const { broker, guard } = rt.account();
  await broker.prime({ history: followsDay(guard) });
  const forAll = [...blocksOf(await broker.getTradeLimits()), ...(await problemsOfAll(guard))];
  for (const row of rows) {
    const blocked = await problemsOf(guard, row).catch((error) => {
      rt.log(`conditional ${row.id}: what blocks it can't be read: ${errorText(error)}`);
    });
    if (blocked) noteOn(rt, row.id, [...forAll, ...blocked]);
  }
}

function noteOn(rt: Runtime, id: number, blocked: readonly Reason[]): void {
  // Read now: it may have ended meanwhile.
  const row = rt.automations.get(id);
  if (row?.kind !== "conditional" || row.status !== "pending") return;
  if (!isDeepStrictEqual(row.data.blocked ?? [], blocked)) {
    rt.automations.patch(id, { data: { ...row.data, blocked } });
  }
}

/** Whatever they trade. News and the spread are left out, as they change by the minute. */
async function problemsOfAll(guard: TradeGuard): Promise<Reason[]> {
  const { broker, limits } = guard;
  const entries = await assistantEntries(guard, broker);
  // Lost limits are told with each order.
  const ofHour = limits.unseen ? [] : standingProblems(guard);
  const ofDay = followsDay(guard) ? await dayProblems(guard, entries) : [];
  return [...entriesProblems(limits, entries.count), ...ofDay, ...hoursProblems(guard), ...ofHour];
}

/** An expert that keeps no conditional orders is an old one, and would have to read its deals anew each second. */
const followsDay = ({ broker, limits }: TradeGuard): boolean =>
  limits.max_daily_loss_usd !== null && broker.condSupported();

async function dayProblems(guard: TradeGuard, { positions }: AssistantEntries): Promise<Reason[]> {
  const { server_time, currency } = await guard.broker.getAccount();
  // That orders at the broker may still fill doesn't block these.
  const day = await dayResult(guard, server_time, { positions, orders: [] });
  return dailyLossProblems(guard.limits, currency, day);
}

function heldFrom(guard: TradeGuard, maker: string): Reason[] {
  if (guard.opts.rules().pause) return [because("conditional_paused")];
  const reason = arrangedBy(callerNamed(maker), () => aiStopReason(guard, true));
  return reason ? [reason] : [];
}

async function problemsOf(guard: TradeGuard, { created_by, data }: ConditionalRow): Promise<Reason[]> {
  const { broker, limits } = guard;
  const { symbol, condition, order } = data;
  const problems = [...heldFrom(guard, created_by), ...(await guard.condProblems(symbol, order.volume))];
  const { type, level } = condition;
  const atMarket = order.type === "market";
  // The price is at its level when it sets the order off; a candle may close far beyond it.
  const entry = atMarket && type.startsWith("price") ? level : bestEntry(type, level, order);
  if (entry === undefined || limits.max_risk_per_trade_usd === null) return problems;
  const [{ currency }, info] = await Promise.all([broker.getAccount(), broker.getSymbolInfo(symbol)]);
  // The bid meets the level, but what is bought costs the ask.
  const spread = atMarket && order.side === "BUY" ? info.ask - info.bid : 0;
  return [...problems, ...riskProblems(limits, currency, info, { ...order, entry: entry + spread })];
}
