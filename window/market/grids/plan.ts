import { useApp } from "../../base/app-context.ts";
import type { GridFormState } from "../../base/order-draft.ts";
import { currentAccountKey, useAccountKey } from "../../base/state/account-key.ts";
import { Unsent } from "../../base/state/unsent.ts";
import type { SymbolFacts } from "../../candles/quote-feed.ts";
import { quoteStore, useLiveQuote } from "../../candles/quote-store.ts";
import { draggedGridPlan, type GridQuote, gridPlanView } from "../../grids/grid-plan.ts";
import { type Market, useMarket } from "../context.tsx";
import { chosenSymbol } from "../state.ts";

/** The grids that are being placed, each on its account's chart of one symbol: its prices mean nothing on another. */
export const unsentPlan = new Unsent<GridFormState>("chart-grid");
export const planPlace = (account: string | undefined, symbol: string): string => `${account ?? ""} ${symbol}`;
const planNow = () => unsentPlan.left(planPlace(currentAccountKey(), chosenSymbol.get()));
const usePlan = () => unsentPlan.left(planPlace(useAccountKey(), chosenSymbol.use()));

export const setGridPlan = (plan: GridFormState): void => void planNow().set(plan);
export const dropGridPlan = (): void => void planNow().clear();
export const useHasGridPlan = (): boolean => usePlan().usePart(Boolean);

const quoteOf = (facts: SymbolFacts | undefined, live: { bid: number; ask: number } | null): GridQuote | undefined =>
  facts && live ? { ...facts, bid: live.bid, ask: live.ask } : undefined;

/** None while the chart isn't live. */
export const gridQuoteNow = ({ symbol, facts }: Market) => quoteOf(facts, quoteStore.get(symbol));

/** What the grid tool's drag leads to. */
export function planGridBetween(market: Market, a: number, b: number): void {
  const quote = gridQuoteNow(market);
  if (quote) setGridPlan(draggedGridPlan(a, b, quote));
}

/** The plan with its orders at this tick; without a plan no tick is heard. */
export function usePlannedGrid() {
  const { symbol, facts } = useMarket();
  const { currency } = useApp();
  const plan = usePlan().use();
  const quote = quoteOf(facts, useLiveQuote(plan ? symbol : ""));
  return { plan, quote, view: plan && quote && gridPlanView(plan, symbol, quote, currency) };
}
