import { closedByBroker } from "../../core/analysis/deals.ts";
import { NOISE, round } from "../../core/analysis/round.ts";
import { sum } from "../../core/analysis/sum.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ConfirmResult } from "../../shared/orders.ts";
import { closedBetween, type HistoryDeal, isClosing } from "../account/closed-profit.ts";
import { useClockOffsetOf } from "../account/server-clock.ts";
import { useDealsElsewhere, useTradeProfit } from "../account/use-trade-profit.ts";
import { useTool } from "../base/data/use-tool.ts";
import { formatSigned } from "../base/format.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { result, type SlipUnits, ticketsText, withCurrency } from "./figures.ts";
import { closedParts, goneBefore } from "./outcome.tsx";
import { closedPosition, type SlipPreview, shownLots } from "./preview.ts";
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

/** What it was to close, if that leaves something of its position. */
function partOf(preview: SlipPreview): [number, number][] {
  const { about, volume = 0 } = preview;
  const held = closedPosition(preview)?.volume ?? 0;
  return about.ticket && volume < held - NOISE ? [[about.ticket, volume]] : [];
}

interface Closing {
  preview: SlipPreview;
  answer: ConfirmResult;
  since: number;
  until: number;
  /** The key of the account whose positions they were: its user may be on another by now. */
  account: string | undefined;
}

/** Of the deals of positions that had gone before the close came: those that their stop or target has closed, and the expert. */
export function closedFirst(deals: readonly HistoryDeal[], gone: readonly number[]) {
  const own = deals.filter((deal) => gone.includes(deal.position_id) && isClosing(deal));
  const byBroker = own.filter((deal) => closedByBroker(deal));
  return { byBroker, byExpert: own.filter((deal) => !byBroker.includes(deal) && deal.reason === "EXPERT") };
}

interface ClosedResult {
  /** With what has closed by itself while this close was on its way. */
  closed: number | undefined;
  byBroker: readonly number[];
  byExpert: readonly number[];
}

/** What the closing came to, as soon as the history tells, and not what the rest of a position brings later. */
function useClosedResult({ preview, answer, since, until, account }: Closing): ClosedResult | undefined {
  const gone = goneBefore(answer);
  const tickets = closedTickets(preview);
  const hasClosed = tickets.length > 0;
  const isActive = useAccountKey() === account;
  const here = useTradeProfit(isActive && hasClosed)?.deals;
  const elsewhere = useDealsElsewhere(account, !isActive && hasClosed);
  const deals = isActive ? here : elsewhere;
  const offset = useClockOffsetOf(account, hasClosed);
  if (!hasClosed || !deals || offset === undefined) return undefined;
  const { deal, order } = answer.result as { deal?: number; order?: number };
  const between = [since + offset - CLOCK_ERROR_MS, until + offset + CLOCK_ERROR_MS] as const;
  // Without its deal, an answer that was lost first doesn't tell how much it has closed.
  const parts = new Map([...closedParts(answer), ...(deal ? [] : partOf(preview))]);
  const shown = Object.entries(shownLots(preview) ?? {}).map(([ticket, lots]) => [Number(ticket), lots] as const);
  const whole = new Map(shown.filter(([ticket]) => !deal && !parts.has(ticket)));
  const inTime = deals.filter(({ time }) => Date.parse(time) >= between[0] && Date.parse(time) <= between[1]);
  const { byBroker, byExpert } = closedFirst(inTime, gone);
  const counted = deals.filter(
    (one) => !gone.includes(one.position_id) || byBroker.includes(one) || byExpert.includes(one),
  );
  const own = withoutEarlier(withoutLater(counted, between[0], parts), whole);
  const ticketsOf = (some: readonly HistoryDeal[]) => [...new Set(some.map(({ position_id }) => position_id))];
  return {
    closed: closedBetween(own, tickets, between, deal ? { deal, order } : undefined),
    byBroker: ticketsOf(byBroker),
    byExpert: ticketsOf(byExpert),
  };
}

export function SlipClosedResult({ units, ...closing }: Closing & { units: SlipUnits }) {
  const { closed, byBroker, byExpert } = useClosedResult(closing) ?? {};
  if (closed === undefined) return null;
  return (
    <>
      <SlipRows rows={[result(t("Hasil ditutup"), closed, units)]} />
      {byBroker && byBroker.length > 0 && (
        <p>{t("Kena SL atau TP sebelum penutupan Anda sampai: {tickets}.", { tickets: ticketsText(byBroker) })}</p>
      )}
      {byExpert && byExpert.length > 0 && (
        <p>
          {t("Ditutup EA, misalnya di target total, sebelum penutupan Anda sampai: {tickets}.", {
            tickets: ticketsText(byExpert),
          })}
        </p>
      )}
    </>
  );
}

/** The same within a line of text. */
export function ClosedResultText({ currency, ...closing }: Closing & { currency: string }) {
  const { closed } = useClosedResult(closing) ?? {};
  return closed !== undefined && ` ${t("Hasil ditutup")}: ${withCurrency(formatSigned(closed), currency)}.`;
}

/** By the time its user reads what came of a new order, its position may have closed again, at its stop say. */
export function SlipClosedAgain({
  answer,
  units,
  account,
}: Pick<Closing, "answer" | "account"> & { units: SlipUnits }) {
  const { order } = answer.result as { order?: number };
  const isActive = useAccountKey() === account;
  const here = useTradeProfit(isActive && order !== undefined)?.deals;
  const elsewhere = useDealsElsewhere(account, !isActive && order !== undefined);
  const { data, stale } = useTool("get_positions", { account }, 1000, order !== undefined);
  const closes = (isActive ? here : elsewhere)?.filter((deal) => deal.position_id === order && isClosing(deal)) ?? [];
  // With a note, the list is only what was last known.
  const isGone = data && !stale && !data.note && data.positions.every(({ ticket }) => ticket !== order);
  if (closes.length === 0 || !isGone) return null;
  const net = round(sum(closes, (deal) => deal.net));
  return <SlipRows rows={[result(t("Sudah ditutup lagi"), net, units)]} />;
}
