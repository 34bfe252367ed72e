import { goesBy } from "../../core/analysis/positions.ts";
import { orNaN } from "../../core/analysis/round.ts";
import type { CloseProgress } from "./close-many.ts";
import { closeKindText, type ListedPosition } from "./position-rules.ts";
import { type CloseReport, closeName } from "./receipts.ts";

export const PROFIT_FILTERS = {
  all: () => true,
  win: ({ profit }: ListedPosition) => profit > 0,
  lose: ({ profit }: ListedPosition) => orNaN(profit) <= 0,
};

/**
 * What a close button asks for: one position, those in profit, or all that are listed; `locked` counts those that must stay.
 * A position that has changed sides since isn't one of those that the list was to show `only`. `isPart`: the list showed one
 * symbol or side alone, so its user doesn't leave the market.
 */
export type CloseAsk =
  | { kind: "one"; ticket: number }
  | { kind: "all"; tickets: readonly number[] }
  | { kind: "close"; tickets: readonly number[]; locked: number; only?: keyof typeof PROFIT_FILTERS; isPart?: boolean };

/** The question as the open positions have it now. */
export interface CloseOffer {
  /** What would be closed; none when there is nothing left to ask. */
  offered: readonly ListedPosition[];
  /** How many stay open though all are to be closed: filtered out of the list, or opened since. */
  others: number;
  amount: number;
  kind: CloseReport["kind"];
  title: string;
}

/** Not a number when one of them isn't known. */
export const profitSum = (positions: readonly ListedPosition[]): number =>
  positions.reduce((sum, { profit }) => sum + orNaN(profit), 0);

const askedOf = (ask: CloseAsk): readonly number[] => (ask.kind === "one" ? [ask.ticket] : ask.tickets);

/** Whether its user wants out of all that there is: what is still being sent, or waits to be, isn't wanted either. */
export const endsAll = (ask: CloseAsk): boolean => ask.kind === "close" && (ask.only ?? "all") === "all" && !ask.isPart;

/** Tells two questions apart, whichever of their positions are in profit by now. */
export const askText = (ask: CloseAsk): string => [ask.kind, ...askedOf(ask)].join(" ");

export function closeOffer(
  ask: CloseAsk,
  list: readonly ListedPosition[],
  progress?: Pick<CloseProgress, "sum">,
): CloseOffer {
  const asked = askedOf(ask);
  const only = ask.kind === "all" ? "win" : ask.kind === "close" ? (ask.only ?? "all") : "all";
  const offered = list.filter(
    (position) => asked.some((ticket) => goesBy(position, ticket)) && PROFIT_FILTERS[only](position),
  );
  const amount = progress?.sum ?? profitSum(offered);
  const kind =
    ask.kind === "all" ? "TAKE CUANS" : ask.kind === "close" ? "TUTUP SEMUA" : closeKindText({ profit: amount });
  const others = ask.kind === "close" ? Math.max(0, list.length - offered.length - ask.locked) : 0;
  return { offered, others, amount, kind, title: closeName(kind) };
}

/** What is closed when the person says yes: never more than what was shown at that moment. */
export function confirmedAsk(ask: CloseAsk, { offered }: CloseOffer): CloseAsk {
  return ask.kind === "one" ? ask : { ...ask, tickets: offered.map(({ ticket }) => ticket) };
}
