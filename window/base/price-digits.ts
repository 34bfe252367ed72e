import { queries } from "./data/questions.ts";

const told = new Map<unknown, number>();

// Whoever asks a broker for a symbol's facts tells all texts how its prices are written.
queries.getQueryCache().subscribe(({ type, query: { queryKey, state } }) => {
  const { symbol, digits } = (type === "updated" && queryKey[0] === "get_symbol_info" && state.data?.data) || {};
  // Two brokers may write the same symbol's prices differently: none of them loses a digit.
  if (digits !== undefined) told.set(symbol, Math.max(digits, told.get(symbol) ?? 0));
});

/** The decimals of this symbol's prices, for a text that has no facts of its own; none while no broker has told them. */
export const digitsOf = (symbol: unknown): number | undefined => told.get(symbol);
