import { moneyPerPrice } from "../../analysis/money-per-price.ts";
import { marginPerLotBySymbol, type StressTestResult, stressTest } from "../../analysis/stress.ts";
import type { AccountInfo, PendingOrder, Position, SymbolInfo } from "../../bridge/records.ts";
import type { Broker } from "../../broker/broker.ts";
import { requireTold } from "../../broker/line.ts";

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

/** The symbol is one of `infos`. */
export function stressFor(
  symbol: string,
  holdings: Holdings,
  infos: ReadonlyMap<string, SymbolInfo>,
  moves?: readonly number[],
): StressTestResult {
  const info = infos.get(symbol)!;
  const { positions, account } = holdings;
  // The margin in use can only be shared out among symbols that all have a price.
  const margins = positions.every((position) => infos.has(position.symbol))
    ? marginPerLotBySymbol(positions, infos, account.margin)
    : undefined;
  const marginPerLot = margins?.get(symbol) ?? null;
  return stressTest({ ...holdings, symbol, info, valuePerPoint: moneyPerPrice(info) || 0, marginPerLot, moves });
}
