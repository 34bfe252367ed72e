/*
 * Answers IdleMarket's questions from the account's broker, resolved anew on each call; a resolve
 * that throws becomes a rejected promise, which IdleMarket catches.
 */
import { closedSymbols } from "../../core/desks/closed-symbols.ts";
import type { Runtime } from "../../core/runtime.ts";
import type { MarketReads } from "./idle-market.ts";

export const marketReads = (rt: Runtime): MarketReads => ({
  isNetting: async (account) => rt.resolve(account).broker.isNetting(),
  closed: async (account, symbols) => closedSymbols(rt.resolve(account).broker, symbols),
  async prices(account, symbols) {
    const { broker } = rt.resolve(account);
    const bids = new Map<string, number>();
    for (const symbol of symbols) {
      // One unreadable symbol must not cost the others their bids.
      const info = await broker.getSymbolInfo(symbol).catch(() => undefined);
      if (info) bids.set(symbol, info.bid);
    }
    return bids;
  },
});
