import type { Reason } from "../../shared/refusals/wording.ts";
import type { Position } from "../bridge/records.ts";
import { jumpedRisk } from "../risk/change.ts";
import { noteFilled } from "../risk/filled.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { isFreshlyOpened } from "../risk/missing-levels.ts";

/**
 * For the first look at a desk's order that has waited at `entry` and filled: a level that the order had and its position
 * lacks, the broker has left out. It is set like that of a market order. Answers what its user must know, and nothing where
 * all is as it was to be.
 */
export async function completeFill(
  guard: TradeGuard,
  position: Position,
  { entry, sl, tp }: { entry: number; sl?: number; tp?: number },
): Promise<Reason[]> {
  const { ticket, symbol, volume, price_open: price } = position;
  // `lookForDropped` tells the user by itself.
  if ((position.sl !== 0 || !sl) && (position.tp !== 0 || !tp)) return jumpedRisk(guard, position, entry);
  const { server_time } = await guard.broker.getAccount();
  if (!isFreshlyOpened(position, server_time)) return [];
  const order = { symbol, volume, price, sl, tp };
  return noteFilled(guard, [{ reply: { order: ticket, filled_volume: volume }, order }]);
}
