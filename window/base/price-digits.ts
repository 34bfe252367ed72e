import { queries } from "./data/questions.ts";

const told = new Map<unknown, number>();

// Whoever asks a broker for a symbol's facts tells all texts how its prices are written.
queries.getQueryCache().subscribe(({ type, query: { queryKey, state } }) => {
  const { symbol, digits } = (type === "updated" && queryKey[0] === "get_symbol_info" && state.data?.data) || {};
  if (digits !== undefined) told.set(symbol, digits);
});

/** The decimals of this symbol's prices, for a text that has no facts of its own; none while no broker has told them. */
export const digitsOf = (symbol: unknown): number | undefined => told.get(symbol);
