import { NOISE } from "../../core/analysis/round.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ConfirmResult } from "../../shared/orders.ts";
import { closedBetween, type HistoryDeal } from "../account/closed-profit.ts";
import { useServerClockOffset } from "../account/server-clock.ts";
import { useTradeProfit } from "../account/use-trade-profit.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { result, type SlipUnits } from "./figures.ts";
import { closedParts, goneBefore } from "./outcome.tsx";
import { type SlipPreview, shownLots } from "./preview.ts";
import { closedTickets } from "./preview-now.ts";
import { SlipRows } from "./rows.tsx";

/** Deals are told to the second, and the broker's clock is known a little less exactly. */
const CLOCK_ERROR_MS = 2000;

/** Of each position that is named only its first deals, up to so many lots. */
function upTo(deals: readonly HistoryDeal[], lots: ReadonlyMap<number, number>): readonly HistoryDeal[] {
  const left = new Map(lots);
  return deals.filter(({ position_id: ticket, volume }) => {
    const rest = left.get(ticket) ?? Number.POSITIVE_INFINITY;
    left.set(ticket, rest - volume);
    return rest > NOISE;
  });
}

/** Without what others have closed of positions of which this has closed only so many lots. */
export function withoutLater(
  deals: readonly HistoryDeal[],
  since: number,
  parts: ReadonlyMap<number, number>,
): readonly HistoryDeal[] {
  const inTime = deals.filter(({ position_id, time }) => !parts.has(position_id) || Date.parse(time) >= since);
  return upTo(
    inTime.toSorted((a, b) => a.ticket - b.ticket),
    parts,
  );
}

/** Without what others have closed right before, of positions whose last lots this has closed. */
export const withoutEarlier = (deals: readonly HistoryDeal[], lots: ReadonlyMap<number, number>) =>
  upTo(
    deals.toSorted((a, b) => b.ticket - a.ticket),
    lots,
  );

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
  const parts = closedParts(answer);
  const shown = Object.entries(shownLots(preview) ?? {}).map(([ticket, lots]) => [Number(ticket), lots] as const);
  const whole = new Map(shown.filter(([ticket]) => !deal && !parts.has(ticket)));
  const own = withoutEarlier(withoutLater(deals, between[0], parts), whole);
  const closed = closedBetween(own, tickets, between, deal ? { deal, order } : undefined);
  return closed === undefined ? null : <SlipRows rows={[result(t("Hasil ditutup"), closed, units)]} />;
}
