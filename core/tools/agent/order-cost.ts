/*
 * Works out what an order stands to lose at its stop and which cost warnings go with it; it sends
 * nothing. The symbol is resolved first, as all three broker reads go by the resolved name. The
 * caller's entryOf then turns the symbol's info into the entry, from which both the loss and the
 * warnings are reckoned.
 */
import { because } from "../../../shared/refusals/refusals.ts";
import type { TradingAccount } from "../../accounts/trading-account.ts";
import type { SymbolInfo } from "../../bridge/records.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { costlyWarnings } from "../../risk/costly.ts";
import { atStop } from "../../risk/loss.ts";
import type { NewOrder } from "../../risk/previews/new-order.ts";
import { holdingsOn } from "../../risk/stop-out.ts";
import { fixed } from "../../risk/volume.ts";
import type { OrderCost } from "../tool.ts";

/** `entryOf`: the price at which it opens; it throws what makes no sense in the order. The loss is left out where nobody tells what the price is worth. */
export async function orderCost(
  { broker }: TradingAccount,
  order: Pick<NewOrder, "symbol" | "side" | "type" | "volume" | "rule"> & { sl: number },
  entryOf: (info: SymbolInfo) => number,
): Promise<OrderCost> {
  const { symbol, side, type, volume: lots, sl, rule } = order;
  const name = await resolveSymbol(broker, symbol);
  const [info, account, holdings] = await Promise.all([
    broker.checked.getSymbolInfo(name),
    broker.checked.getAccount(),
    holdingsOn(broker, name),
  ]);
  const { currency } = account;
  // Today's quote, told beside the entry, which may differ: at bid 1.1000 and ask 1.1002, a BUY
  // gives 1.1002.
  const price = side === "BUY" ? info.ask : info.bid;
  const from = entryOf(info);
  const { loss } = atStop(info, currency, from, sl, lots);
  // Spreading false adds no field, so a loss that isn't finite never reaches the reason.
  const lost = Number.isFinite(loss) && { loss: { amount: fixed(loss, 2), currency } };
  const before = { account, info, holdings, marginPerLot: 0 };
  const costly = costlyWarnings(before, { side, type, volume: lots, from, sl, rule });
  return { price, entry: from, lots, why: [because("order_costs", { price, lots, ...lost }), ...costly] };
}
