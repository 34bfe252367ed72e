import { because } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { closedAtTarget, type GridTarget } from "../../analysis/grid-target.ts";
import { groupBy } from "../../analysis/group-by.ts";
import { moneyPerPrice } from "../../analysis/money-per-price.ts";
import { lotsOf, netLotsOf, orderSide } from "../../analysis/positions.ts";
import { type StressOrder, type StressTestResult, stressTest } from "../../analysis/stress.ts";
import { sum } from "../../analysis/sum.ts";
import type { AccountInfo, PendingOrder, Position, SymbolInfo } from "../../bridge/records.ts";
import type { Broker } from "../../broker/broker.ts";
import { requireTold } from "../../broker/line.ts";
import { marginOfLot } from "../../broker/trial-order.ts";
import { gridIdOf } from "../../risk/bundles/grid-legs.ts";
import { membersOf } from "../../risk/bundles/grid-target.ts";
import { closingCommission } from "../../risk/closing-commission.ts";
import type { TradeGuard } from "../../risk/guard.ts";
import type { Runtime } from "../../runtime.ts";

/** What an account has open at one moment. */
interface Holdings {
  positions: Position[];
  orders: PendingOrder[];
  account: AccountInfo;
}

export async function readHoldings(broker: Broker): Promise<Holdings> {
  const [account, positions, orders] = await Promise.all([
    broker.getAccount(),
    broker.getPositions(),
    broker.getPendingOrders(),
  ]);
  requireTold(account, positions);
  return { positions, orders, account };
}

/** What the figures of these positions leave out: a terminal counts no commission in their profit. */
export async function commissionWarnings(
  guard: TradeGuard,
  positions: readonly Position[],
  currency: string,
): Promise<Reason[]> {
  const { commission } = await closingCommission(guard, positions, false);
  return commission ? [because("figures_before_commission", { commission, currency })] : [];
}

/** The account's conditional orders, as the pending orders that they are to whoever holds a position. */
export function conditionalOrders(rt: Runtime): StressOrder[] {
  const { key, guard } = rt.account();
  // One that comes true in simulation is used up without being sent.
  if (guard.mode !== "LIVE") return [];
  return rt.automations.list("conditional", { status: "pending", account: key }).flatMap(({ data }) => {
    const { symbol, condition, order } = data;
    const { side, volume, sl = 0, tp = 0 } = order;
    const kind = (side === "SELL") === condition.type.endsWith("above") ? "LIMIT" : "STOP";
    // A limit or stop order on the other side of its level fills only if the price turns back.
    if (order.type !== "market" && order.type.toUpperCase() !== kind) return [];
    const price_open = order.price ?? condition.level;
    return {
      ticket: 0,
      symbol,
      type: `${side}_${kind}` as const,
      volume,
      price_open,
      sl,
      tp,
      isConditional: true as const,
    };
  });
}

async function gridTargets(guard: TradeGuard, symbol: string): Promise<GridTarget[]> {
  const grids = await guard.listGrids();
  return grids.flatMap((grid) => {
    const target = grid.basket_profit ?? grid.target_not_set_yet;
    const tickets = membersOf(grid).filter((ticket) => !grid.not_watched?.includes(ticket));
    return grid.symbol === symbol && target ? { tickets, target } : [];
  });
}

/** At its trigger it only places a limit order, which fills only if the price turns back. */
const isStopLimit = ({ type }: PendingOrder): boolean => type.endsWith("_STOP_LIMIT");

/**
 * What a moving price fills or closes on the symbol: the conditional orders as well, and as take profit of a grid's members
 * where it reaches its total target.
 */
export async function onTheWay(rt: Runtime, info: SymbolInfo, { positions, orders }: Omit<Holdings, "account">) {
  const { symbol } = info;
  const held = { positions, orders: [...orders.filter((order) => !isStopLimit(order)), ...conditionalOrders(rt)] };
  const mine = positions.filter((position) => position.symbol === symbol);
  const listed = [...mine, ...orders.filter((order) => order.symbol === symbol)];
  if (!listed.some(({ comment }) => gridIdOf(comment) !== undefined)) return held;
  const grids = await gridTargets(rt.account().guard, symbol);
  return grids.reduce((all, grid) => closedAtTarget(all, grid, info, moneyPerPrice(info)), held);
}

/**
 * What the positions on other symbols than this one take of the margin; undefined where the terminal doesn't tell. A hedge among
 * them counts with both sides: some brokers take less.
 */
async function marginBeside(
  broker: Broker,
  symbol: string,
  held: Pick<Holdings, "positions" | "account">,
): Promise<number | undefined> {
  const others = held.positions.filter((position) => position.symbol !== symbol);
  const margins = await Promise.all(
    [...groupBy(others, (position) => position.symbol)].map(async ([name, positions]) => {
      const side = netLotsOf(positions) < 0 ? "SELL" : "BUY";
      const info = await broker.getSymbolInfo(name);
      const volume = Math.max(...positions.map((position) => position.volume));
      const perLot = await marginOfLot(broker, info, held, { side, volume });
      return perLot === null ? Number.NaN : perLot * lotsOf(positions);
    }),
  );
  const margin = sum(margins, (one) => one);
  return Number.isNaN(margin) ? undefined : margin;
}

export async function stressFor(
  rt: Runtime,
  info: SymbolInfo,
  { account, ...held }: Holdings,
  moves?: readonly number[],
): Promise<StressTestResult> {
  const { symbol } = info;
  const { positions, orders } = await onTheWay(rt, info, held);
  const mine = positions.filter((position) => position.symbol === symbol);
  const waiting = orders.filter((order) => order.symbol === symbol);
  const volume = Math.max(info.volume_min, ...waiting.map((order) => order.volume));
  // On the side that is held: an order against it may take less, or nothing.
  const net = netLotsOf(mine) < 0 ? "SELL" : "BUY";
  const side = mine.length === 0 && waiting.length > 0 ? orderSide(waiting[0].type) : net;
  const { broker } = rt.account();
  const marginPerLot = await marginOfLot(broker, info, { positions, account }, { side, volume });
  // What one side of a hedge gives back when it closes can be told only if it is known what the hedge takes now. Another
  // symbol that has no price hides no more than that.
  const canLoosen = mine.some(({ type, tp }) => tp > 0 && mine.some((other) => other.type !== type));
  const marginElsewhere = canLoosen
    ? await marginBeside(broker, symbol, { positions, account }).catch(() => undefined)
    : undefined;
  const isNetting = await broker.isNetting();
  const valuePerPoint = moneyPerPrice(info) || 0;
  const margins = { marginPerLot, marginElsewhere };
  return stressTest({ positions, orders, account, symbol, info, valuePerPoint, ...margins, moves, isNetting });
}
