import { replaceEqualDeep } from "@tanstack/react-query";
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import type { SymbolInfo } from "../../core/bridge/records.ts";
import { t } from "../../shared/i18n/t.ts";
import { type ToolQuery, useTool } from "../base/data/use-tool.ts";
import { useSetting } from "../base/state/settings.ts";
import { useQuotePush } from "./quote-push.ts";
import { quoteStore } from "./quote-store.ts";

/** While every tick is pushed, only the symbol's facts are still polled. */
const FACTS_EVERY_MS = 5000;
const WITHOUT_PUSH_EVERY_MS = 250;

export type SymbolFacts = Omit<SymbolInfo, "bid" | "ask" | "spread">;

interface QuoteFeedState {
  /** The symbol that was asked for. */
  of: string;
  data: SymbolFacts | null;
  error: string | null;
  loading: boolean;
  /** `data` belongs to another symbol. */
  stale: boolean;
  /** Why not every tick comes, though the user chose that. */
  tickHint: string | null;
}

/** What a host holds before the first report. */
export const NO_QUOTE_FEED: QuoteFeedState = {
  of: "",
  data: null,
  error: null,
  loading: true,
  stale: false,
  tickHint: null,
};

/** Milliseconds between two looks at the price; 0 for every tick. */
const usePriceRefresh = (): number => useSetting("priceRefreshMs", 1000);

type Priced = Pick<SymbolInfo, "symbol" | "bid" | "ask"> & { spread?: number };

/**
 * The symbol's price now; none while the terminal answers no more, when the last one would pass for the market's. `tick`
 * is what is pushed, if anything.
 */
export function priceNow<Answer extends Priced>(
  { data, stale, error }: Pick<ToolQuery<Answer>, "data" | "stale" | "error">,
  tick: Priced | undefined,
): Priced | undefined {
  if (!data || stale) return undefined;
  if (tick?.symbol === data.symbol) return tick;
  return error === undefined ? data : undefined;
}

const factsOf = ({ bid, ask, spread, ...facts }: SymbolInfo): SymbolFacts => facts;

interface QuoteFeedProps {
  symbol: string;
  connected: boolean;
  /** Whether what the terminal tells is the market's price now. */
  hasPrices: boolean;
  /** Not called when only the price has changed. */
  onState(state: QuoteFeedState): void;
}

/** Keeps the symbol's entry in `quoteStore`. A component of its own, so that a price doesn't draw its host again. */
export function QuoteFeed({ symbol, connected, hasPrices, onState }: QuoteFeedProps): null {
  const rate = usePriceRefresh();
  const [brokerSymbol, setBrokerSymbol] = useState<string>();
  const { quote: tick, watch } = useQuotePush(brokerSymbol, rate === 0 && hasPrices);
  const pushing = rate === 0 && watch?.mode === "push";

  const everyMs = pushing ? FACTS_EVERY_MS : rate || WITHOUT_PUSH_EVERY_MS;
  const answer = useTool("get_symbol_info", { symbol }, everyMs, connected);
  const { data, error = null, loading, stale } = answer;
  if (data?.symbol !== brokerSymbol) setBrokerSymbol(data?.symbol);

  const source = hasPrices ? priceNow(answer, pushing ? tick : undefined) : undefined;
  useLayoutEffect(() => {
    const quote = source && { symbol: source.symbol, bid: source.bid, ask: source.ask, spread: source.spread ?? 0 };
    quoteStore.set(symbol, quote && Number.isFinite(quote.bid) && Number.isFinite(quote.ask) ? quote : null);
  }, [symbol, source]);
  useLayoutEffect(() => () => quoteStore.set(symbol, null), [symbol]);

  const reason = rate === 0 && watch?.mode === "poll" ? watch.reason : "";
  const tickHint = reason ? t("Setiap tick belum aktif: {reason} Harga diperbarui tiap 250 ms.", { reason }) : null;
  const held = useRef(NO_QUOTE_FEED);
  held.current = replaceEqualDeep(held.current, {
    of: symbol,
    data: data ? factsOf(data) : null,
    error,
    loading,
    stale,
    tickHint,
  });
  const state = held.current;
  const report = useEffectEvent(onState);
  useEffect(() => void report(state), [state]);
  return null;
}
