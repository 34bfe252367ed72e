import { useApp } from "../../base/app-context.ts";
import type { GridFormState } from "../../base/order-draft.ts";
import type { SymbolFacts } from "../../candles/quote-feed.ts";
import { quoteStore, useLiveQuote } from "../../candles/quote-store.ts";
import { draggedGridPlan, type GridQuote, gridPlanView } from "../../grids/grid-plan.ts";
import { type Market, useMarket } from "../context.tsx";
import { screenStore } from "../screen-store.ts";

/** The grid that is being placed on the active chart. */
export const gridPlan = screenStore<GridFormState | undefined>(undefined);
export const dropGridPlan = (): void => gridPlan.set(undefined);
export const useHasGridPlan = (): boolean => gridPlan.usePart(Boolean);

const quoteOf = (facts: SymbolFacts | undefined, live: { bid: number; ask: number } | null): GridQuote | undefined =>
  facts && live ? { ...facts, bid: live.bid, ask: live.ask } : undefined;

/** None while the chart isn't live. */
export const gridQuoteNow = ({ symbol, facts }: Market) => quoteOf(facts, quoteStore.get(symbol));

/** What the grid tool's drag leads to. */
export function planGridBetween(market: Market, a: number, b: number): void {
  const quote = gridQuoteNow(market);
  if (quote) gridPlan.set(draggedGridPlan(a, b, quote));
}

/** The plan with its orders at this tick; without a plan no tick is heard. */
export function usePlannedGrid() {
  const { symbol, facts } = useMarket();
  const { currency } = useApp();
  const plan = gridPlan.use();
  const quote = quoteOf(facts, useLiveQuote(plan ? symbol : ""));
  return { plan, quote, view: plan && quote && gridPlanView(plan, symbol, quote, currency) };
}
