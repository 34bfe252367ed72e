import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { Broker } from "./broker.ts";
import { guessSuffix, matchSymbol, resolveSymbol } from "./symbol-names.ts";

/** A broker whose symbol lists are counted as they are asked for. */
function brokerWith(marketWatch: string[], others: string[] = []) {
  const asked: (string | undefined)[] = [];
  const broker = {
    failing: false,
    asked,
    async listSymbols(marketWatchOnly: boolean, filter?: string) {
      asked.push(filter);
      if (this.failing) throw new Error("MT5 bridge is not connected");
      const names = marketWatchOnly ? marketWatch : [...marketWatch, ...others];
      return names.filter((name) => !filter || name.includes(filter)).map((symbol) => ({ symbol }));
    },
  };
  return broker as unknown as Broker & { failing: boolean; asked: (string | undefined)[] };
}

beforeEach(() => void vi.useFakeTimers({ toFake: ["Date"] }));
afterEach(() => void vi.useRealTimers());

describe("an account's own name of a symbol", () => {
  const cent = ["XAUUSDc", "EURUSDc", "GBPUSDc"];
  it.each([
    ["xauusd", cent, [], "XAUUSDc"],
    ["XAUUSDc", cent, [], "XAUUSDc"],
    [" GBPUSD ", cent, [], "GBPUSDc"],
    ["eurusd", ["XAUUSD", "EURUSD"], [], "EURUSD"],
    ["USDJPY", ["XAUUSD.m", "EURUSD.m"], ["USDJPY", "USDJPY.m"], "USDJPY.m"],
    ["BTCUSD", cent, ["BTCUSD"], "BTCUSD"],
    ["US500", cent, [], "US500"],
    ["  ", cent, [], ""],
  ])("%j among %j and %j is %s", async (text, marketWatch, others, name) => {
    expect(await resolveSymbol(brokerWith(marketWatch, others), text)).toBe(name);
  });

  it("costs one list a minute, and one more for a name outside the Market Watch", async () => {
    const broker = brokerWith(cent, ["BTCUSD"]);
    const all = () => Promise.all(["XAUUSD", "EURUSD", "BTCUSD"].map((text) => resolveSymbol(broker, text)));
    expect(await all()).toEqual(["XAUUSDc", "EURUSDc", "BTCUSD"]);
    vi.advanceTimersByTime(60_000);
    await all();
    expect(broker.asked).toEqual([undefined, "BTCUSD"]);
    vi.advanceTimersByTime(1);
    await all();
    expect(broker.asked).toEqual([undefined, "BTCUSD", undefined, "BTCUSD"]);
  });

  it("is the text as written while the terminal can't be asked, and is found as soon as it can", async () => {
    const broker = brokerWith(cent);
    broker.failing = true;
    expect(await resolveSymbol(broker, "XAUUSD ")).toBe("XAUUSD");
    broker.failing = false;
    expect(await resolveSymbol(broker, "XAUUSD")).toBe("XAUUSDc");
  });
});

it("guesses the suffix that most names carry, the first met on a tie", () => {
  expect(guessSuffix(["BTCUSDx", "XAUUSDc", "XAUUSD.m"])).toBe("c");
  expect(guessSuffix(["XAUUSDc", "XAUUSD", "EURUSD"])).toBe("");
  expect(guessSuffix(["BTCUSD"])).toBeUndefined();
  expect(matchSymbol("XAUUSD", ["XAUUSDc", "XAUUSD.m"])).toBe("XAUUSDc");
});
