import { type ClosingCommission, closingCommission as commissionFor } from "../../core/analysis/closing-commission.ts";
import { round } from "../../core/analysis/round.ts";
import { sum } from "../../core/analysis/sum.ts";
import { type HistoryDeal, isClosing } from "../account/closed-profit.ts";
import type { ListedPosition } from "./position-rules.ts";

type Lots = Pick<ListedPosition, "ticket" | "symbol" | "volume">;

const costOf = (deals: readonly HistoryDeal[]) => round(sum(deals, ({ profit, swap, net }) => profit + swap - net));

/**
 * What the broker takes for these positions from opening to closing, as it did for the last of their symbol that was closed
 * whole: their profit leaves it out. `open`: all that still is.
 */
export function closingCommission(
  closing: readonly Lots[],
  open: readonly Lots[],
  deals: readonly HistoryDeal[],
): ClosingCommission {
  const isOpen = new Set(open.map(({ ticket }) => ticket));
  const ofClosed = deals.filter((deal) => isClosing(deal) && !isOpen.has(deal.position_id));
  const perLot = (of: string) => {
    const last = ofClosed.findLast(({ symbol }) => symbol === of)?.position_id;
    const parts = ofClosed.filter(({ position_id }) => position_id === last);
    const lots = sum(parts, ({ volume, closed_volume = volume }) => closed_volume);
    return lots > 0 ? costOf(parts) / lots : undefined;
  };
  return commissionFor(closing, perLot, costOf(ofClosed) > 0);
}
