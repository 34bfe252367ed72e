import { useQueries } from "@tanstack/react-query";
import { useMemo } from "react";
import { moneyPerPrice } from "../../../core/analysis/money-per-price.ts";
import { polling, queries } from "../../base/data/questions.ts";
import type { ToolAnswer } from "../../base/data/tools.ts";
import { useAccountKey } from "../../base/state/account-key.ts";
import type { BySymbol } from "./figures.ts";

type Facts = ToolAnswer<"get_symbol_info">;

/** One figure of each entry's symbol, kept up. Draws again only when one of these figures changes. */
function useSymbolFigure(
  entries: readonly { symbol: string }[],
  everyMs: number,
  figureOf: (facts: Facts, failed: boolean) => number,
): BySymbol {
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
            const figure = reply?.data ? figureOf(reply.data as Facts, reply.error !== undefined) : 0;
            return figure > 0 ? [[symbols[i], figure]] : [];
          }),
        ),
    },
    queries,
  );
}

/** An old price is worse than none. */
export const useBids = (entries: readonly { symbol: string }[]) =>
  useSymbolFigure(entries, 5000, ({ bid }, failed) => (failed ? 0 : bid));

/** What one unit of price moves one lot. */
export const useWorths = (entries: readonly { symbol: string }[]) =>
  useSymbolFigure(entries, 30_000, (facts) => moneyPerPrice(facts));
