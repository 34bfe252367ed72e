import type { Position, Side } from "../bridge/records.ts";
import { groupBy } from "./group-by.ts";
import { netLotsOf } from "./positions.ts";
import { NOISE } from "./round.ts";

/** What stands open by itself on a symbol once a close has taken away what went against it. */
export interface LoosenedHedge {
  symbol: string;
  side: Side;
  volume: number;
  /** How many of that side's positions have a stop loss. */
  stops: "all" | "some" | "none";
}

type Open = Pick<Position, "ticket" | "symbol" | "type" | "volume" | "sl">;

/**
 * Each symbol of an account of which more lots stand open on one side alone once so many of these positions are closed, or
 * some on the other side than before.
 */
export function loosenedHedges(positions: readonly Open[], closing: ReadonlyMap<number, number>): LoosenedHedge[] {
  return [...groupBy(positions, ({ symbol }) => symbol)].flatMap(([symbol, held]) => {
    const left = held
      .map((one) => ({ ...one, volume: one.volume - (closing.get(one.ticket) ?? 0) }))
      .filter(({ volume }) => volume > NOISE);
    const [before, net] = [netLotsOf(held), netLotsOf(left)];
    const volume = Math.abs(net);
    if (!(volume > (before * net < 0 ? 0 : Math.abs(before)) + NOISE)) return [];
    const side = net > 0 ? "BUY" : "SELL";
    const alone = left.filter(({ type }) => type === side);
    const stopped = alone.filter(({ sl }) => sl > 0).length;
    return { symbol, side, volume, stops: stopped === 0 ? "none" : stopped < alone.length ? "some" : "all" };
  });
}
