import { because, reasonsOf } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { loosens } from "../analysis/changed-since.ts";
import { lostDistance } from "../analysis/lost-distance.ts";
import { moneyPerPriceAt } from "../analysis/money-per-price.ts";
import { orderSide } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import type { PendingOrder, Position, SymbolInfo } from "../bridge/records.ts";
import { orderRiskProblems } from "./change.ts";
import { stopProblems } from "./checks.ts";
import type { TradeGuard } from "./guard.ts";
import { limitPriceOf } from "./limit-price.ts";
import type { Levels } from "./previews/prepared.ts";
import { fixed } from "./volume.ts";

const NAMES = { sl: "SL", tp: "TP" } as const;
type Level = keyof typeof NAMES;

/**
 * Which of a position's new levels the rest of its order gets as well, and which of its own it keeps. It gives the whole
 * position its levels once it fills, so it gets what the position is given. One that somebody has set apart from the
 * position's stays, unless the new stop is tighter: the position would lose that again.
 */
export function levelsOfRest(rest: PendingOrder, position: Levels, given: Levels) {
  const isSame = (a = 0, b = 0) => Math.abs(a - b) <= NOISE;
  const follows = (level: Level) =>
    isSame(rest[level], position[level]) || (level === "sl" ? !loosens(rest, given.sl) : !rest.tp);
  const changed = (["sl", "tp"] as const).filter(
    (level) => given[level] !== undefined && !isSame(given[level], rest[level]),
  );
  return { gets: changed.filter(follows), keeps: changed.filter((level) => !follows(level)) };
}

export function keptByRest(rest: PendingOrder, kept: readonly Level[]): Reason[] {
  const { ticket, volume, symbol } = rest;
  const levels = kept.map((level) => ({ level: NAMES[level], at: rest[level] }));
  return levels.length > 0 ? [because("order_rest_keeps", { ticket, volume, symbol, levels })] : [];
}

/** What a change of this position does to the rest of its order, which has a loss of its own. */
export async function restWarnings(
  guard: TradeGuard,
  position: Position,
  given: Levels,
  info: SymbolInfo,
  currency: string,
): Promise<Reason[]> {
  // A list that can't be read must not keep a position without its stop.
  const orders = await guard.broker.getPendingOrders().catch(() => []);
  const rest = orders.find(({ ticket }) => ticket === position.ticket);
  if (!rest) return [];
  const { gets, keeps } = levelsOfRest(rest, position, given);
  if (gets.length === 0) return keptByRest(rest, keeps);

  const { ticket, volume, symbol } = rest;
  const changes = gets.map((level) => ({ level: NAMES[level], from: rest[level], to: given[level] ?? 0 }));
  const { sl, tp } = { ...rest, ...Object.fromEntries(gets.map((level) => [level, given[level]])) };
  const entry = limitPriceOf(guard, rest) ?? rest.price_open;
  const problems = stopProblems(orderSide(rest.type), entry, sl, tp, info);
  if (gets.includes("sl")) problems.push(...(await orderRiskProblems(guard, rest, { sl }).catch(reasonsOf)));
  if (problems.length > 0) return keptByRest(rest, [...gets, ...keeps]);
  const lost = lostDistance(Math.abs(entry - sl), info) * moneyPerPriceAt(sl, info, currency, volume);
  const loss = sl && gets.includes("sl") ? fixed(lost, 2) : 0;
  return [because("order_rest_moves", { ticket, volume, symbol, changes, loss, currency }), ...keptByRest(rest, keeps)];
}
