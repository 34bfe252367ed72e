import type { Reason } from "../../shared/refusals/wording.ts";
import type { Position } from "../bridge/records.ts";
import { noteFilled } from "../risk/filled.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { isFreshlyOpened } from "../risk/missing-levels.ts";

/**
 * For the first look at a desk's order that has waited and filled: a level that the order had and its position lacks, the
 * broker has left out. It is set like that of a market order. Answers what its user must know, and nothing where all is there.
 */
export async function setLeftOut(
  guard: TradeGuard,
  position: Position,
  { sl, tp }: { sl?: number; tp?: number },
): Promise<Reason[]> {
  const { ticket, symbol, volume, price_open: price } = position;
  if ((position.sl !== 0 || !sl) && (position.tp !== 0 || !tp)) return [];
  const { server_time } = await guard.broker.getAccount();
  if (!isFreshlyOpened(position, server_time)) return [];
  const order = { symbol, volume, price, sl, tp };
  return noteFilled(guard, [{ reply: { order: ticket, filled_volume: volume }, order }], guard);
}
