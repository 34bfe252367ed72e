import { NOISE } from "../../core/analysis/round.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ConfirmResult } from "../../shared/orders.ts";
import { closedBetween, type HistoryDeal } from "../account/closed-profit.ts";
import { useServerClockOffset } from "../account/server-clock.ts";
import { useTradeProfit } from "../account/use-trade-profit.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { result, type SlipUnits } from "./figures.ts";
import { closedParts, goneBefore } from "./outcome.tsx";
import type { SlipPreview } from "./preview.ts";
import { closedTickets } from "./preview-now.ts";
import { SlipRows } from "./rows.tsx";

/** Deals are told to the second, and the broker's clock is known a little less exactly. */
const CLOCK_ERROR_MS = 2000;

/** Without what others have closed of positions of which this has closed only so many lots. */
export function withoutLater(
  deals: readonly HistoryDeal[],
  since: number,
  parts: ReadonlyMap<number, number>,
): readonly HistoryDeal[] {
  const left = new Map(parts);
  const inOrder = deals.toSorted((a, b) => a.ticket - b.ticket);
  return inOrder.filter(({ position_id: ticket, volume, time }) => {
    const lots = left.get(ticket);
    if (lots === undefined) return true;
    if (Date.parse(time) < since) return false;
    left.set(ticket, lots - volume);
    return lots > NOISE;
  });
}

interface SlipClosedResultProps {
  preview: SlipPreview;
  answer: ConfirmResult;
  since: number;
  until: number;
  units: SlipUnits;
  account: string | undefined;
}

/**
 * What the closing came to, as soon as the history tells, and not what the rest of a position brings later. Only the active
 * account's is at hand.
 */
export function SlipClosedResult({ preview, answer, since, until, units, account }: SlipClosedResultProps) {
  const gone = goneBefore(answer);
  const tickets = closedTickets(preview).filter((ticket) => !gone.includes(ticket));
  const isActive = useAccountKey() === account;
  const deals = useTradeProfit(isActive && tickets.length > 0)?.deals;
  const offset = useServerClockOffset();
  if (!isActive || !deals || offset === undefined) return null;
  const { deal, order } = answer.result as { deal?: number; order?: number };
  const between = [since + offset - CLOCK_ERROR_MS, until + offset + CLOCK_ERROR_MS] as const;
  const own = withoutLater(deals, between[0], closedParts(answer));
  const closed = closedBetween(own, tickets, between, deal ? { deal, order } : undefined);
  return closed === undefined ? null : <SlipRows rows={[result(t("Hasil ditutup"), closed, units)]} />;
}
