import { because } from "../../../shared/refusals/refusals.ts";
import type { TradingAccount } from "../../accounts/trading-account.ts";
import type { Side, SymbolInfo } from "../../bridge/records.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import type { AtStop } from "../../risk/loss.ts";
import { fixed } from "../../risk/volume.ts";
import type { OrderCost } from "../tool.ts";

/** The loss is left out where nobody tells what the price is worth. */
export async function orderCost(
  { broker }: TradingAccount,
  { symbol, side, volume: lots }: { symbol: string; side: Side; volume: number },
  lossOf: (info: SymbolInfo, currency: string) => AtStop,
): Promise<OrderCost> {
  const [info, { currency }] = await Promise.all([
    broker.checked.getSymbolInfo(await resolveSymbol(broker, symbol)),
    broker.checked.getAccount(),
  ]);
  const price = side === "BUY" ? info.ask : info.bid;
  const { loss } = lossOf(info, currency);
  const lost = Number.isFinite(loss) && { loss: { amount: fixed(loss, 2), currency } };
  return { price, lots, why: because("order_costs", { price, lots, ...lost }) };
}
