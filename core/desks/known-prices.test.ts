/*
 * Notes a quote under one account and reads it back under both, within one session: the account's
 * key is part of where a quote is kept.
 */
import { expect, test } from "vitest";
import type { TradingAccount } from "../accounts/trading-account.ts";
import type { SymbolInfo } from "../bridge/records.ts";
import { begin, onAccount } from "../call/call.ts";
import { noteQuotes, quoteKnown } from "./known-prices.ts";

test("what an AI has read of a symbol is so on that account alone", async () => {
  const [demo, real] = ["Demo:1", "Real:2"].map((key) => ({ key, guard: { toldFirst: {} } }) as TradingAccount);
  const info = { symbol: "XAUUSD", bid: 2350, ask: 2350.2 } as SymbolInfo;
  // The quotes live in the thread passed at the end; without one, `noteQuotes` returns before it
  // reads a price.
  await begin(
    { kind: "ai", client: "mcp" },
    async () => {
      await onAccount(demo, () => noteQuotes({ getSymbolInfo: async () => info }, ["XAUUSD"]));
      expect([demo, real].map((on) => onAccount(on, () => quoteKnown("XAUUSD")))).toEqual([info, undefined]);
    },
    { thread: {} },
  );
});
