import { refusedFor } from "../../shared/refusals/refusals.ts";
import { NOISE } from "../analysis/round.ts";
import { UnreadableFigureError } from "../bridge/figures.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { dayAtStops, lossOn } from "../risk/loss.ts";
import { entriesBeforeOrder } from "../risk/ownership.ts";
import type { Runtime } from "../runtime.ts";
import { lossWhenMet, standingAgainst } from "./blocked.ts";
import { stateOf } from "./ea-state.ts";
import type { ConditionalRow } from "./outcome.ts";

/**
 * The waiting orders that an expert may send by itself. It knows the day's result, but not what the stops of all that is open
 * may add to it, and sends them while this program is closed. So it keeps only what fits together into the day's loss limit,
 * whichever of them come true, in whatever order, today or on a later day. Nor does it know what its user has written or cancelled
 * since an AI has set one. This program watches the others.
 *
 * Those that it keeps already come first, then the older ones: none is moved for another. Those that are `leaving` go out before them.
 */
export async function expertsShare(
  rt: Runtime,
  account: string,
  leaving: readonly ConditionalRow[] = [],
): Promise<Set<number>> {
  const { guard } = rt.account();
  const waiting = rt.automations
    .list("conditional", { status: "pending", account })
    .filter(({ data }) => data.runner === "ea" || data.ea_params)
    .sort((a, b) => Number(b.data.runner === "ea") - Number(a.data.runner === "ea") || a.id - b.id);
  const allowed: ConditionalRow[] = [];
  for (const row of waiting) {
    if ((await standingAgainst(rt, row)).length === 0) allowed.push(row);
  }
  const fitting = await fitTogether(guard, account, [...leaving, ...allowed]).catch((error) => {
    // Nobody knows then what the day has left.
    if (error instanceof UnreadableFigureError || refusedFor(error, "day_deals_missing")) return [];
    throw error;
  });
  return new Set(fitting.map(({ id }) => id));
}

async function fitTogether(guard: TradeGuard, account: string, rows: ConditionalRow[]): Promise<ConditionalRow[]> {
  const most = guard.limits.max_daily_loss_usd;
  if (most === null || rows.length === 0) return rows;
  await guard.broker.prime({ history: true });
  const orders = rows.map(({ data }) => data);
  const day = await dayAtStops(guard, await entriesBeforeOrder(guard), orders);
  // The expert itself refuses what it has no figures for.
  if (Number.isNaN(day.units)) return rows;
  const costs = new Map(rows.map(({ id, data }) => [id, day.commission(data.order)]));
  let [left, together] = [Number.POSITIVE_INFINITY, 0];
  const fitting = rows.filter(({ id, data }) => {
    const info = day.infos.get(data.symbol);
    const stop = info && { ...lossWhenMet(data, info, day.currency), loss: 0, volume: 0 };
    const room = Math.min(left, most - Math.max(lossOn(day, guard, stop), lossOn(day, guard, stop, true)));
    // As noted when it was set: with the spread of the moment an order would go to and fro.
    const noted = data.loss_if_sl && -data.loss_if_sl.amount;
    const atStop = noted ?? (info ? lossWhenMet(data, info, day.currency).loss : Number.NaN);
    const loss = (atStop + costs.get(id)!) / day.units;
    if (!(together + loss <= room + NOISE)) return false;
    left = room;
    together += loss;
    return true;
  });
  // In steps: it moves with the price of what is open without a stop, and the expert is told each change.
  if (fitting.length > 0)
    Object.assign(stateOf(account), { costs, dayLeft: Math.floor((20 * left) / most + NOISE) / 20 });
  return fitting;
}
