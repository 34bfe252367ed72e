import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { Broker } from "./broker.ts";
import { chooseByLimits, guessSuffix, resolveSymbol } from "./symbol-names.ts";

/** A broker whose symbol lists are counted as they are asked for. */
function brokerWith(marketWatch: string[], others: string[] = []) {
  // The filter of each request in order; undefined stands for the whole Market Watch.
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
  // An exact name elsewhere doesn't beat the account's suffix: both watched names end in .m, so
  // USDJPY becomes USDJPY.m although plain USDJPY is offered too. BTCUSD has no form with c and is
  // taken as it is.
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
    // The three lookups start together and share one pending Market Watch list; only BTCUSD, which
    // isn't in it, needs a second request.
    const all = () => Promise.all(["XAUUSD", "EURUSD", "BTCUSD"].map((text) => resolveSymbol(broker, text)));
    expect(await all()).toEqual(["XAUUSDc", "EURUSDc", "BTCUSD"]);
    // At exactly 60,000 ms the names still hold; one millisecond more and both lists are asked for
    // again.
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
    // No time passes here, so the second lookup succeeds only because the failure threw the held
    // names away.
    broker.failing = false;
    expect(await resolveSymbol(broker, "XAUUSD")).toBe("XAUUSDc");
  });
});

describe("of several symbols that answer to a name", () => {
  // The bare names outnumber each suffix, so the Market Watch gives no match for XAUUSD. Among the
  // offered names .std and .micro then tie with one each, while _H7 is left out as dated, and two
  // candidates remain.
  const two = ["EURUSD", "GBPUSD", "XAUUSD.std", "XAUUSD.micro", "XAUUSD_H7"];
  const twoOfAll = ["EURUSD.std", "EURUSD.micro", "XAUUSD.std", "XAUUSD.micro"];
  it.each([
    ["none, while nothing tells which", two, ["XAUUSD"], [], "XAUUSD"],
    ["none, also where all come twice", twoOfAll, ["XAUUSD"], [], "XAUUSD"],
    ["the one that is allowed by its own name", two, ["XAUUSD", "XAUUSD.micro"], ["XAUUSD.std"], "XAUUSD.micro"],
    ["the one that was traded", two, ["XAUUSD"], ["EURUSD", "XAUUSD.micro", "XAUUSD_H7"], "XAUUSD.micro"],
    ["none, where both are in use", two, ["XAUUSD.std", "XAUUSD.micro"], ["XAUUSD.std", "XAUUSD.micro"], "XAUUSD"],
    ["the only one that isn't a dated future", ["EURUSD", "XAUUSD_H7", "XAUUSD.x"], ["XAUUSD"], [], "XAUUSD.x"],
    ["no dated future", ["EURUSD", "XAUUSD.DEC26"], ["XAUUSD"], ["XAUUSD.DEC26"], "XAUUSD"],
  ])("it is %s", async (_, names, allowed_symbols, traded, name) => {
    // Past deals are asked for only while two or more candidates are left, so a single allowed
    // name wins even if the other was traded.
    const broker = Object.assign(brokerWith(names), { getHistory: async () => traded.map((symbol) => ({ symbol })) });
    chooseByLimits(broker, { allowed_symbols });
    expect(await resolveSymbol(broker, "XAUUSD")).toBe(name);
  });
});

it("guesses the suffix that most names carry, and none on a tie", () => {
  // BTCUSD is none of the known bases, so its x isn't counted: c has two names and .m one.
  expect(guessSuffix(["BTCUSDx", "XAUUSDc", "EURUSDc", "XAUUSD.m"])).toBe("c");
  expect(guessSuffix(["XAUUSDc", "XAUUSD", "EURUSD"])).toBe("");
  expect(guessSuffix(["XAUUSDc", "XAUUSD.m"])).toBeUndefined();
  expect(guessSuffix(["BTCUSD"])).toBeUndefined();
});
