import { useQueries } from "@tanstack/react-query";
import { useMemo } from "react";
import { moneyPerPrice } from "../../../core/analysis/money-per-price.ts";
import { polling, queries } from "../../base/data/questions.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { useAccountKey } from "../../base/state/account-key.ts";

type Facts = ToolAnswer<"get_symbol_info">;

/**
 * What `pick` takes of the facts of each entry's symbol, kept up (0 ms: asked only once). Draws again only when something
 * of that changes.
 */
function useSymbolFacts<Picked>(
  entries: readonly { symbol: string }[],
  everyMs: number,
  pick: (facts: Facts, failed: boolean) => Picked | undefined,
): Readonly<Partial<Record<string, Picked>>> {
  const account = useAccountKey();
  const symbols = useMemo(() => [...new Set(entries.map(({ symbol }) => symbol))].sort(), [entries]);
  return useQueries(
    {
      queries: symbols.map((symbol) =>
        polling({ name: "get_symbol_info", args: JSON.stringify({ symbol }), account }, everyMs, true),
      ),
      combine: (answers) =>
        Object.fromEntries(
          answers.flatMap(({ data: reply }, i) => {
            const picked = reply?.data ? pick(reply.data as Facts, reply.error !== undefined) : undefined;
            return picked === undefined ? [] : [[symbols[i], picked]];
          }),
        ),
    },
    queries,
  );
}

/** An old price is worse than none. */
export const useQuotes = (entries: readonly { symbol: string }[]) =>
  useSymbolFacts(entries, 5000, ({ bid, ask }, failed) => (failed ? undefined : { bid, ask }));

/** What tells the money of a price move, where the broker gives it. */
export const useWorths = (entries: readonly { symbol: string }[]) =>
  useSymbolFacts(entries, 30_000, (facts) => (moneyPerPrice(facts) > 0 ? facts : undefined));

/** The decimals of its prices. */
export const useDigits = (entries: readonly { symbol: string }[]) => useSymbolFacts(entries, 0, ({ digits }) => digits);
