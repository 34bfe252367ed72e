import { isDeepStrictEqual } from "node:util";
import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { blocksOf } from "../bridge/expert-words.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { arrangedBy, callerNamed } from "../call/call.ts";
import { entriesProblems } from "../risk/checks.ts";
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
import { hoursProblems, standingProblems } from "../risk/timing.ts";
import type { Runtime } from "../runtime.ts";
import type { ConditionalRow } from "./outcome.ts";
import { whyHeld } from "./passed.ts";
import type { ConditionalOrder } from "./records.ts";

type Planned = Pick<ConditionalOrder, "condition" | "order">;

/** The price at which the order opens, as far as anybody can tell before. The bid meets the level; a buy costs the ask. */
function entryOf({ condition: { level }, order }: Planned, { bid, ask }: SymbolInfo): number {
  if (order.type !== "market") return order.price!;
  return order.side === "BUY" ? level + ask - bid : level;
}

/** What the order loses at its stop. */
export const lossWhenMet = (planned: Planned, info: SymbolInfo, currency: string): AtStop =>
  atStop(info, currency, entryOf(planned, info), planned.order.sl ?? Number.NaN, planned.order.volume);

/**
 * Whether that is above the limit for one order. A candle may close far beyond its level: what then opens against that move
 * has its stop nearer.
 */
export function riskWhenMet(limits: RiskLimits, planned: Planned, info: SymbolInfo, currency: string): Reason[] {
  const { condition, order } = planned;
  const isAgainst = condition.type.endsWith("above") !== (order.side === "BUY");
  if (order.type === "market" && condition.type.startsWith("close") && isAgainst) return [];
  return riskProblems(limits, currency, info, { ...order, entry: entryOf(planned, info) });
}

/** Notes with the waiting orders what would refuse them now, for whoever looks whether all is ready. */
export async function noteBlocked(rt: Runtime, rows: readonly ConditionalRow[]): Promise<void> {
  if (rows.length === 0) return;
  const { broker, guard } = rt.account();
  const { limits } = guard;
  await broker.prime({ history: followsDay(guard) });
  const entries = await assistantEntries(guard, broker);
  const day = followsDay(guard) ? await dayAtStops(guard, entries, [], broker) : undefined;
  // That orders at the broker may still fill doesn't block these.
  const lost = day ? dailyLossProblems(limits, day.currency, { ...day, waiting: 0 }) : [];
  const forAll = [...blocksOf(await broker.getTradeLimits()), ...entriesProblems(limits, entries.count), ...lost];
  forAll.push(...hoursProblems(guard), ...(limits.unseen ? [] : standingProblems(guard)));
  for (const row of rows) {
    const blocked = await problemsOf(guard, row, lost.length === 0 ? day : undefined).catch((error) => {
      rt.log(`conditional ${row.id}: what blocks it can't be read: ${errorText(error)}`);
    });
    if (blocked) noteOn(rt, row.id, [...whyHeld(rt, row), ...forAll, ...blocked]);
  }
}

/** Notes with a waiting order what stands against it. */
export function noteOn(rt: Runtime, id: number, blocked: readonly Reason[]): void {
  // Read now: it may have ended meanwhile.
  const row = rt.automations.get(id);
  if (row?.kind !== "conditional" || row.status !== "pending") return;
  if (!isDeepStrictEqual(row.data.blocked ?? [], blocked)) {
    rt.automations.note(id, { data: { ...row.data, blocked } });
  }
}

/** An expert that keeps no conditional orders is an old one, and would have to read its deals anew each second. */
const followsDay = ({ broker, limits }: TradeGuard): boolean =>
  limits.max_daily_loss_usd !== null && broker.condSupported();

function heldFrom(guard: TradeGuard, maker: string): Reason[] {
  if (guard.opts.rules().pause) return [because("conditional_paused")];
  const reason = arrangedBy(callerNamed(maker), () => aiStopReason(guard, true));
  return reason ? [reason] : [];
}

/** With the `day`, also whether it has room for the order's stop. News and the spread change by the minute. */
async function problemsOf(
  guard: TradeGuard,
  { created_by, data }: ConditionalRow,
  day?: DayAtStops,
): Promise<Reason[]> {
  const { broker, limits } = guard;
  const { symbol, order } = data;
  const problems = [...heldFrom(guard, created_by), ...(await guard.condProblems(symbol, order.volume))];
  if (!day && limits.max_risk_per_trade_usd === null) return problems;
  const [{ currency }, info] = await Promise.all([broker.getAccount(), broker.getSymbolInfo(symbol)]);
  problems.push(...riskWhenMet(limits, data, info, currency));
  if (!day || !order.sl) return problems;
  const lost = lossOn(day, guard, lossWhenMet(data, info, currency));
  return [...problems, ...beyondDay(limits, day, lost, true)];
}
