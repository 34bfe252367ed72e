import { useSyncExternalStore } from "react";
import { signal } from "../base/state/store.ts";

export interface LiveQuote {
  /** The broker's own name, with its suffix. */
  symbol: string;
  bid: number;
  ask: number;
  /** In points. */
  spread: number;
}

type Page = Pick<Document, "hidden" | "addEventListener">;

const sameQuote = (a: LiveQuote | null, b: LiveQuote | null) =>
  a?.symbol === b?.symbol && a?.bid === b?.bid && a?.ask === b?.ask && a?.spread === b?.spread;

/**
 * Quotes by the name that the screen uses for their symbol. A record is replaced only when one of its figures changes.
 * What changes while the page is hidden is told once, when the page is shown again.
 */
export function createQuoteStore(page: Page | undefined) {
  const quotes = new Map<string, LiveQuote>();
  const { subscribe, tell } = signal();
  let untold = false;

  function tellIfSeen(): void {
    if (!untold || page?.hidden) return;
    untold = false;
    tell();
  }
  page?.addEventListener("visibilitychange", tellIfSeen);

  const get = (key: string): LiveQuote | null => (key && quotes.get(key)) || null;

  function set(key: string, quote: LiveQuote | null): void {
    if (sameQuote(get(key), quote)) return;
    if (quote) quotes.set(key, quote);
    else quotes.delete(key);
    untold = true;
    tellIfSeen();
  }

  const ofBroker = (symbol: string) => [...quotes.values()].find((quote) => quote.symbol === symbol);

  return { get, set, subscribe, ofBroker };
}

export const quoteStore = createQuoteStore(globalThis.document);

/** Draws again only when this symbol's quote changes. */
export function useLiveQuote(key: string): LiveQuote | null {
  const get = () => quoteStore.get(key);
  return useSyncExternalStore(quoteStore.subscribe, get, get);
}
