import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { directionOf } from "../analysis/positions.ts";
import { sum } from "../analysis/sum.ts";
import { sound } from "../bridge/figures.ts";
import type { PendingOrder, Position, SymbolInfo } from "../bridge/records.ts";
import type { GridGroup } from "./bundles/group-grids.ts";
import { EPS } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { lossInUsd, movedStopProblems, riskProblems } from "./loss.ts";
import { owns } from "./ownership.ts";
import { fixed } from "./volume.ts";

// The limit on the risk of one order, for a change of its price or stop. Asked at the preview and again at the
// confirmation, of the entry as it is then: two changes that each fit must not pass the limit together. A change that
// lowers the risk always passes, also where the limit is still exceeded or can't be worked out.

/** Whether the entry would have more to lose with its stop at `to`; 0 is no stop. */
export function loosens({ type, sl }: Pick<Position | PendingOrder, "type" | "sl">, to: number | undefined): boolean {
  if (to === undefined || !(sl > 0)) return false;
  return to === 0 || (type.startsWith("BUY") ? to < sl - EPS : to > sl + EPS);
}

async function marketOf(guard: TradeGuard, symbol: string): Promise<[currency: string, info: SymbolInfo]> {
  const [account, info] = await Promise.all([guard.broker.getAccount(), guard.broker.getSymbolInfo(symbol)]);
  return [sound("account", account, ["currency"]).currency, info];
}

export async function positionRiskProblems(guard: TradeGuard, position: Position, sl?: number): Promise<Reason[]> {
  if (sl === undefined || guard.limits.max_risk_per_trade_usd === null) return [];
  const isTighter = position.type === "BUY" ? sl > position.sl : position.type === "SELL" && sl < position.sl;
  if (sl > 0 && (position.sl === 0 || (position.sl > 0 && isTighter))) return [];
  if (!owns(guard, sound("position", position, ["own", "magic"]))) return [];
  sound("position", position, ["type", "volume", "price_open"]);
  return movedStopProblems(guard.limits, ...(await marketOf(guard, position.symbol)), position, sl);
}

export async function orderRiskProblems(
  guard: TradeGuard,
  order: PendingOrder,
  change: { price?: number; sl?: number },
): Promise<Reason[]> {
  if (guard.limits.max_risk_per_trade_usd === null) return [];
  const isForTarget = change.price === undefined && change.sl === undefined;
  if (isForTarget && order.sl > 0) return [];
  const { price = order.price_open, sl = order.sl } = change;
  const distance = (entry: number, stop: number) => (stop === 0 ? Number.POSITIVE_INFINITY : Math.abs(entry - stop));
  const isKnown = order.price_open > 0 && order.sl >= 0;
  if (isKnown && distance(price, sl) < distance(order.price_open, order.sl) - EPS) return [];
  const { volume } = sound("order", { ...order, price_open: price, sl }, ["volume", "price_open", "sl"]);
  return riskProblems(guard.limits, ...(await marketOf(guard, order.symbol)), { volume, entry: price, sl });
}

/** For a stop that a whole grid gets: a grid is one trade, whose orders may each pass alone. */
export async function gridStopProblems(guard: TradeGuard, grid: GridGroup, sl?: number): Promise<Reason[]> {
  const limit = "max_risk_per_trade_usd";
  const most = guard.limits[limit];
  // That a stop must stay is told for each of them.
  if (!sl || most === null) return [];
  const distanceTo = (stopOf: (member: { sl: number }) => number) =>
    sum([...grid.positions, ...grid.orders], (member) => {
      const stop = stopOf(member) || Number.NaN;
      return Math.max(0, (member.price_open - stop) * directionOf(grid.side)) * member.volume;
    });
  const distance = distanceTo(() => sl);
  // It lowers the risk, also where one of them had no stop before.
  if (!(distance > distanceTo((member) => member.sl) + EPS)) return [];
  const loss = lossInUsd(...(await marketOf(guard, grid.symbol)), 1, distance) ?? Number.NaN;
  return loss > most + EPS ? [because("grid_risk_at_new_stop", { limit, loss: fixed(loss, 2), most })] : [];
}
