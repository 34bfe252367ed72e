import { useEffect, useMemo, useState } from "react";
import { useApp } from "../base/app-context.ts";
import { callTool } from "../base/data/call-tool.ts";
import { useTool } from "../base/data/use-tool.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { type BrokerRow, brokerRows, marketRows, passes, queryOf, type SymbolRow } from "./rows.ts";

const SYMBOLS_MS = 60_000;
const LIMITS_MS = 30_000;
const SEARCH_DELAY_MS = 250;
const MARKET_WATCH = { market_watch_only: true, limit: 5000 };
/** Characters that a search of all the broker's symbols needs. */
export const FAR_SEARCH_MIN = 2;

const NO_SYMBOLS: string[] = [];

function useLimits() {
  const { connected } = useApp();
  return useTool("get_trade_limits", undefined, LIMITS_MS, connected);
}

/** The symbols that the active account may trade, as its limits name them; none while that isn't known. */
export const useAllowedSymbols = (): string[] => useLimits().data?.server_limits.allowed_symbols ?? NO_SYMBOLS;

export interface SymbolList {
  /** Market Watch of the active account, by name. */
  rows: SymbolRow[];
  /** Market Watch has not answered yet. */
  loading: boolean;
  /** Whether orders on a symbol pass the limits. Without the broker's name, that of its row counts. */
  isAllowed(base: string, brokerSymbol?: string): boolean;
  /** What the broker adds to its symbols' names on this account. */
  suffix: string;
  refreshLimits(): void;
  refreshList(): void;
}

export function useSymbolList(): SymbolList {
  const { connected } = useApp();
  const limits = useLimits();
  const { data, loading, refresh } = useTool("list_symbols", MARKET_WATCH, SYMBOLS_MS, connected);
  const suffix = data?.suffix_guess ?? "";
  const rows = useMemo(() => marketRows(data?.symbols ?? [], suffix), [data, suffix]);
  const isAllowed = (base: string, brokerSymbol = rows.find((row) => row.base === base)?.symbol) =>
    passes(limits.data, base, brokerSymbol);
  return { rows, loading, suffix, isAllowed, refreshLimits: limits.refresh, refreshList: refresh };
}

/**
 * The broker's symbols that match a text, searched once the typing rests; undefined until the answer to this text has
 * come. A failed search counts as one that found nothing.
 */
export function useBrokerSearch(text: string, suffix: string): BrokerRow[] | undefined {
  const account = useAccountKey();
  const query = queryOf(text);
  const [found, setFound] = useState<{ query: string; account: string | undefined; rows: BrokerRow[] }>();
  useEffect(() => {
    if (query.length < FAR_SEARCH_MIN) return;
    let over = false;
    const search = async () => {
      const args = { market_watch_only: false, filter: query, limit: 5000 };
      const answer = await callTool("list_symbols", args).catch(() => undefined);
      const symbols = answer?.ok ? answer.data.symbols : [];
      if (!over) setFound({ query, account, rows: brokerRows(symbols, suffix) });
    };
    const timer = setTimeout(search, SEARCH_DELAY_MS);
    return () => {
      over = true;
      clearTimeout(timer);
    };
  }, [query, suffix, account]);
  return found?.query === query && found.account === account ? found.rows : undefined;
}
