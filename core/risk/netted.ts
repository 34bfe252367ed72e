import { loosens } from "../analysis/changed-since.ts";
import { filledInto } from "../analysis/netted.ts";
import { orderSide } from "../analysis/positions.ts";
import type { PendingOrder, Position } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import type { TradeGuard } from "./guard.ts";
import { limitPriceOf } from "./limit-price.ts";
import { comesNearer } from "./moved-order.ts";
import type { OrderChange } from "./previews/prepared.ts";

/** On a netting account: the position that an order of this symbol changes as it fills. */
export const nettedWith = (
  broker: Pick<Broker, "knownNetting">,
  positions: readonly Position[],
  symbol: string,
): Position | undefined =>
  broker.knownNetting() ? positions.find((position) => position.symbol === symbol) : undefined;

/**
 * On a netting account an order gives its stop to the whole position that it adds to (`held`). So where a change loosens that
 * stop, or brings the order nearer, it is judged as a change of the position's: of what that is once the order has filled, with
 * the stop that it has now, to `sl`.
 */
export function stopGiven(
  guard: TradeGuard,
  order: PendingOrder,
  { price, sl = order.sl }: OrderChange,
  held: Position | undefined,
): { position: Position; sl: number } | undefined {
  if (held?.type !== orderSide(order.type)) return undefined;
  if (!(price !== undefined && comesNearer(order, price)) && !loosens(order, sl)) return undefined;
  const price_open = price ?? limitPriceOf(guard, order) ?? order.price_open;
  const { volume, price_open: average } = filledInto({ ...order, price_open }, held);
  return { position: { ...held, volume, price_open: average }, sl };
}
