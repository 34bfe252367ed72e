import { moneyPerPrice } from "../../analysis/money-per-price.ts";
import { netLotsOf, orderSide } from "../../analysis/positions.ts";
import { type StressTestResult, stressTest } from "../../analysis/stress.ts";
import type { AccountInfo, PendingOrder, Position, SymbolInfo } from "../../bridge/records.ts";
import type { Broker } from "../../broker/broker.ts";
import { requireTold } from "../../broker/line.ts";
import { marginOfLot } from "../../broker/trial-order.ts";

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

export async function stressFor(
  broker: Broker,
  info: SymbolInfo,
  holdings: Holdings,
  moves?: readonly number[],
): Promise<StressTestResult> {
  const { symbol } = info;
  const mine = holdings.positions.filter((position) => position.symbol === symbol);
  const waiting = holdings.orders.filter((order) => order.symbol === symbol);
  const volume = Math.max(info.volume_min, ...waiting.map((order) => order.volume));
  // On the side that is held: an order against it may take less, or nothing.
  const held = netLotsOf(mine) < 0 ? "SELL" : "BUY";
  const side = mine.length === 0 && waiting.length > 0 ? orderSide(waiting[0].type) : held;
  const marginPerLot = await marginOfLot(broker, info, holdings, { side, volume });
  return stressTest({ ...holdings, symbol, info, valuePerPoint: moneyPerPrice(info) || 0, marginPerLot, moves });
}
