import type { Deal, Side } from "../../bridge/records.ts";
import { dealNet, inTimeOrder, isClosing, isTrade } from "../deals.ts";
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

/** For deals that are in time order already. */
export function* tradesOfOrdered(ordered: readonly Deal[]): Steps<ClosedTrade[]> {
  const openings = new Map<number, Opened>();
  const trades: ClosedTrade[] = [];
  yield* eachInSteps(ordered, (deal) => {
    if (!isTrade(deal)) return;
    const opening = openings.get(deal.position_id);
    if (!isClosing(deal)) {
      const costs = dealNet(deal);
      if (opening) {
        opening.costs += costs;
        opening.lots = lotsOf(opening) + deal.volume;
      } else openings.set(deal.position_id, { deal, costs, lots: undefined });
      return;
    }
    const bought = opening ? opening.deal.type === "BUY" : deal.type === "SELL";
    const { magic, time: open_time } = opening?.deal ?? deal;
    const held = opening ? lotsOf(opening) : 0;
    const net = exact(dealNet(deal) + (opening ? takeCosts(opening, deal) : 0));
    // A reversal keeps the position's id, but what closes later is the other side, held since then.
    if (deal.entry === "INOUT") openings.set(deal.position_id, { deal, costs: 0, lots: deal.volume - held });
    const { ticket, symbol, volume, time: close_time, position_id } = deal;
    trades.push({
      ticket,
      symbol,
      side: bought ? "BUY" : "SELL",
      magic,
      volume,
      open_time,
      close_time,
      net,
      position_id,
    });
  });
  return trades;
}

interface Opened {
  deal: Deal;
  /** What opening has cost, as far as no close has borne it yet. */
  costs: number;
  /** What is open of it; undefined while that is all of its first deal, as for most until they close. */
  lots: number | undefined;
}

const lotsOf = ({ deal, lots = deal.volume }: Opened): number => lots;

/** By its lots, a close takes its part of what opening has cost. The last one takes what is left, so that no cent is lost. */
function takeCosts(opening: Opened, { volume }: Deal): number {
  const { costs } = opening;
  const held = lotsOf(opening);
  const isAll = held - volume <= NOISE;
  const part = isAll ? costs : Math.round((100 * costs * volume) / held) / 100;
  opening.costs = isAll ? 0 : costs - part;
  opening.lots = isAll ? 0 : held - volume;
  return part;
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
