import type { Deal, Side } from "../../bridge/records.ts";
import { dealNet, inTimeOrder, isClosing, isTrade, lotsClosed } from "../deals.ts";
import { NOISE } from "../round.ts";
import { eachInSteps, type Steps } from "../steps.ts";
import { exact } from "../sum.ts";

/** One close of a position, whole or in part. */
export interface ClosedTrade {
  /** Of the deal that closed it. */
  ticket: number;
  symbol: string;
  /** Of the position, not of the deal that closed it. */
  side: Side;
  magic: number;
  /** What it closed: a deal that turns a position round has more lots. */
  volume: number;
  /** The close's own time where the position was opened before the deals that were read. */
  open_time: number;
  close_time: number;
  /** Also carries what it has cost to open these lots. */
  net: number;
  position_id: number;
}

/** In the order of closing. */
export const closedTradeSteps = (deals: readonly Deal[]): Steps<ClosedTrade[]> => tradesOfOrdered(inTimeOrder(deals));

/** What is still open of a position, and what opening that has cost. */
interface Rest {
  lots: number;
  costs: number;
}

const OVER: Rest = { lots: 0, costs: 0 };

/** What so many `of` these lots bear. */
const shareOf = (costs: number, lots: number, of: number): number => Math.round((100 * costs * lots) / of) / 100;

/** For deals that are in time order already. */
export function* tradesOfOrdered(ordered: readonly Deal[]): Steps<ClosedTrade[]> {
  const openings = new Map<number, Deal>();
  /** Of the positions of which it isn't just what their opening says. */
  const rests = new Map<number, Rest>();
  const trades: ClosedTrade[] = [];
  yield* eachInSteps(ordered, (deal) => {
    if (!isTrade(deal)) return;
    const { ticket, symbol, volume, time: close_time, position_id } = deal;
    const opening = openings.get(position_id);
    const rest = rests.get(position_id) ?? (opening ? { lots: opening.volume, costs: dealNet(opening) } : OVER);
    if (!isClosing(deal)) {
      if (opening) rests.set(position_id, { lots: rest.lots + volume, costs: rest.costs + dealNet(deal) });
      else openings.set(position_id, deal);
      return;
    }
    const closed = lotsClosed(deal, rest.lots);
    // By its lots, a close bears its part of what opening has cost. The last one takes what is left, so that no cent is lost.
    const isLast = rest.lots - closed <= NOISE;
    const costs = isLast ? rest.costs : shareOf(rest.costs, closed, rest.lots);
    // What a reversal is charged for the lots that it opens is a cost of their close.
    const ahead = closed < volume ? shareOf(deal.commission + (deal.fee ?? 0), volume - closed, volume) : 0;
    if (deal.entry === "INOUT") {
      // A reversal keeps the position's id, but what closes later is the other side, held since then.
      openings.set(position_id, deal);
      rests.set(position_id, { lots: volume - closed, costs: ahead });
    } else if (opening) {
      rests.set(position_id, isLast ? OVER : { lots: rest.lots - closed, costs: rest.costs - costs });
    }
    const bought = opening ? opening.type === "BUY" : deal.type === "SELL";
    const { magic, time: open_time } = opening ?? deal;
    trades.push({
      ticket,
      symbol,
      side: bought ? "BUY" : "SELL",
      magic,
      volume: closed,
      open_time,
      close_time,
      net: exact(dealNet(deal) + costs - ahead),
      position_id,
    });
  });
  return trades;
}

/** A trade that ends at exactly 0 counts as won. Both gross amounts are positive. */
export function tally(trades: readonly ClosedTrade[]) {
  const count = { wins: 0, losses: 0, grossProfit: 0, grossLoss: 0 };
  for (const { net } of trades) {
    if (net >= 0) {
      count.wins += 1;
      count.grossProfit += net;
    } else {
      count.losses += 1;
      count.grossLoss -= net;
    }
  }
  return count;
}
