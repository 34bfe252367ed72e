import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { groupBy } from "../analysis/group-by.ts";
import { orderSide } from "../analysis/positions.ts";
import { NOISE } from "../analysis/round.ts";
import type { OpenRequest, PendingOrder, Position } from "../bridge/records.ts";
import { theCall } from "../call/call.ts";
import { gridIdOf } from "./bundles/grid-legs.ts";
import { isUsersYes, REMEMBERED_MS } from "./declined.ts";
import type { TradeGuard } from "./guard.ts";
import { holderOf } from "./loosened-stops.ts";

/**
 * Why an AI may not send these new orders, which are one trade, by itself: an AI has just closed or cancelled what had a nearer
 * stop, which was its user's. It would loosen that by a way round. Closing never waits, so the new order does. Orders of a
 * grid that shared a stop are one trade as well: the widest of the new ones takes the place of the widest of them, and so on.
 */
export async function widerAgain(
  guard: TradeGuard,
  orders: readonly Pick<OpenRequest, "symbol" | "side" | "price" | "stoplimit" | "sl">[],
): Promise<Reason[]> {
  const { audit, broker, opts } = guard;
  const { by, arranged } = theCall();
  if (by.kind !== "ai" || arranged || orders.length === 0 || isUsersYes()) return [];
  const [{ symbol, side }] = orders;
  const listed = (await Promise.all([broker.getPositions(), broker.getPendingOrders()])).flat();
  const ended = broker
    .listedWithin(REMEMBERED_MS)
    .filter((one) => one.symbol === symbol && orderSide(one.type) === side && one.sl > 0)
    .filter(({ ticket }) => !listed.some((one) => one.ticket === ticket))
    .filter(({ ticket }) => audit.endedBy(opts.accountKey ?? "", [ticket]).ais);
  if (ended.length === 0) return [];
  const { bid, ask } = await broker.checked.getSymbolInfo(symbol);
  const anew = orders
    .map(({ sl = 0, price, stoplimit }) => ({ sl, price: stoplimit ?? price ?? (side === "BUY" ? ask : bid) }))
    .toSorted((a, b) => distance(b) - distance(a));
  // The stop that a grid's orders share is further from its first one than from the last.
  const trades = groupBy(ended, ({ ticket, comment, sl }) => `${gridIdOf(comment) ?? ticket} ${sl}`);
  for (const trade of trades.values()) {
    const before = trade.toSorted((a, b) => distance(asLeft(b)) - distance(asLeft(a)));
    for (const [at, { sl, price }] of anew.entries()) {
      const entry = before[Math.min(at, before.length - 1)];
      const isOpen = "profit" in entry;
      const holder = await holderOf(guard, entry, isOpen ? { sl } : { price, sl });
      // What is another AI's was told as it was ended.
      if (!holder || holder.ai) continue;
      // The price may have left that stop behind, and then any new one lies beyond it. A rule may have moved it on since.
      const isNearer = isOpen && distance({ sl, price }) <= distance({ ...asLeft(entry), sl: holder.at }) + NOISE;
      if (!isNearer) return [because("wider_than_ended", { ticket: entry.ticket, at: holder.at })];
    }
  }
  return [];
}

const asLeft = (entry: Position | PendingOrder) => ({
  sl: entry.sl,
  price: "profit" in entry ? entry.price_current : entry.price_open,
});

/** Without a stop there is no end to it. */
const distance = ({ price, sl }: { price: number; sl: number }): number => (sl > 0 ? Math.abs(price - sl) : Infinity);
