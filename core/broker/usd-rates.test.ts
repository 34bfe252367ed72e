/*
 * Checks how dollar and rupiah rates are learnt from a terminal's symbols, how long they are kept
 * and when they stay unknown. Fake terminals supply the symbols and note which are read, while a
 * fake clock moves the ages of rates and attempts. Learning runs in the background, so a test
 * starts it, lets it settle and only then asks for the rate.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { SymbolInfo } from "../bridge/records.ts";
import type { Broker } from "./broker.ts";

// Rates are shared by the whole process, so each test takes a process of its own.
let money: typeof import("./usd-rates.ts");
beforeEach(async () => {
  vi.useFakeTimers({ now: Date.parse("2026-03-02T10:00:00Z") });
  // Drops the loaded module, so that the import below starts with empty maps of rates and
  // attempts.
  vi.resetModules();
  money = await import("./usd-rates.ts");
});
afterEach(() => void vi.useRealTimers());

/**
 * Moves no time, but lets the pending promises run: `learnUsdRate` returns none that could be
 * awaited.
 */
const settled = () => vi.advanceTimersByTimeAsync(0);
const minutes = (n: number) => vi.advanceTimersByTime(n * 60_000);

/** A symbol of a dollar pair on an account whose currency has so many units to the dollar. */
const dollarPair = (units: number): Partial<SymbolInfo> => ({
  contract_size: 100_000,
  tick_size: 0.00001,
  tick_value: units,
  currency_profit: "USD",
});

function terminal(symbols: Record<string, Partial<SymbolInfo>>) {
  const reads: string[] = [];
  const broker = {
    listSymbols: async () => Object.keys(symbols).map((symbol) => ({ symbol })),
    getSymbolInfo: async (symbol: string) => {
      reads.push(symbol);
      // Looked up at each read, so a test can change a symbol's price after the broker was made.
      return { symbol, ...symbols[symbol] };
    },
  };
  return { reads, broker: broker as unknown as Broker };
}

describe("USD rates", () => {
  it("are fixed for dollars and cents", () => {
    expect(money.toUsd(250, "usc")).toBe(2.5);
    expect(money.toUsd(250, "USD")).toBe(250);
    expect(money.toUsd(250, "EUR")).toBeUndefined();
  });

  it("are learnt from dollar symbols, kept for six hours and refreshed after ten minutes", async () => {
    // One tick is worth 100,000 × 0.00001 = 1 USD, so the tick value is the rate itself. Names
    // with USD go first; USDJPY is read but shows no rate, as its profit is in yen. Three rates
    // end the search before NZDUSD, and the middle one of 0.92, 0.921 and 0.925 is taken.
    const { broker, reads } = terminal({
      EURGBP: { ...dollarPair(9), currency_profit: "GBP" },
      USDJPY: { ...dollarPair(9), currency_profit: "JPY" },
      EURUSD: dollarPair(0.92),
      GBPUSD: dollarPair(0.925),
      AUDUSD: dollarPair(0.921),
      NZDUSD: dollarPair(5),
    });
    expect(money.learnUsdRate(broker, "eur")).toBeUndefined();
    await settled();
    expect(reads).toEqual(["USDJPY", "EURUSD", "GBPUSD", "AUDUSD"]);
    expect(money.unitsPerUsd("EUR")).toBeCloseTo(0.921);
    expect(money.usdRateSource("EUR")).toBe("nilai tick AUDUSD di MT5");

    minutes(9);
    money.learnUsdRate(broker, "EUR");
    expect(reads).toHaveLength(4);
    // 9 + 351 minutes make exactly six hours, at which age a rate no longer counts.
    minutes(351);
    expect(money.unitsPerUsd("EUR")).toBeUndefined();
    money.learnUsdRate(broker, "EUR");
    await settled();
    expect(money.toUsd(0.921, "EUR")).toBeCloseTo(1);
  });

  it("follow the price after ten minutes, and stay as they were where it can't be read", async () => {
    const symbols = { XAUUSD: dollarPair(142.9) };
    const { broker } = terminal(symbols);
    const unitsAfter = async (n: number, from: Broker) => {
      minutes(n);
      money.learnUsdRate(from, "JPY");
      await settled();
      return money.unitsPerUsd("JPY");
    };
    expect(await unitsAfter(0, broker)).toBeCloseTo(142.9);
    symbols.XAUUSD = dollarPair(150);
    expect(await unitsAfter(9, broker)).toBeCloseTo(142.9);
    expect(await unitsAfter(1, broker)).toBeCloseTo(150);
    // A failed refresh leaves the old rate in place, which at ten minutes is due for renewal but
    // far from expired.
    const gone = { listSymbols: () => Promise.reject(new Error("gone")) } as unknown as Broker;
    expect(await unitsAfter(10, gone)).toBeCloseTo(150);
  });

  it("never keep an account read waiting", async () => {
    const broker = { listSymbols: vi.fn(() => new Promise(() => {})) };
    expect(money.learnUsdRate(broker as unknown as Broker, "EUR")).toBeUndefined();
    // 24 seconds after the first attempt no other is made; at 30 seconds one is, though the first
    // still hangs.
    minutes(0.4);
    money.learnUsdRate(broker as unknown as Broker, "EUR");
    expect(broker.listSymbols).toHaveBeenCalledTimes(1);
    minutes(0.1);
    money.learnUsdRate(broker as unknown as Broker, "EUR");
    expect(broker.listSymbols).toHaveBeenCalledTimes(2);
  });

  it("are not learnt where symbols disagree by more than 2 %, or say nothing", async () => {
    // 0.92 × 1.02 = 0.9384, which 0.94 exceeds, so neither rate is taken.
    const disagreeing = terminal({ EURUSD: dollarPair(0.92), GBPUSD: dollarPair(0.94) });
    // A tick value of 0 gives a rate of 0, and a tick size of 0 would divide by zero; both count
    // as no rate.
    const silent = terminal({ EURUSD: dollarPair(0), GBPUSD: { ...dollarPair(1), tick_size: 0 } });
    money.learnUsdRate(disagreeing.broker, "EUR");
    money.learnUsdRate(silent.broker, "GBP");
    await settled();
    expect([money.unitsPerUsd("EUR"), money.unitsPerUsd("GBP")]).toEqual([undefined, undefined]);
  });
});

describe("rupiah", () => {
  it("come from the terminal, in sen too, and skip prices that cannot be", async () => {
    // USDIDX fails the name pattern and isn't even read, 200,000 is no plausible rate, and a bid
    // of 0 is no price. The last one is in sen: the middle, 1,650,000, divided by 100 gives
    // 16,500.
    const { broker, reads } = terminal({
      USDIDX: { bid: 16_000, ask: 16_000 },
      USDIDR: { bid: 200_000, ask: 200_000 },
      "USDIDR.x": { bid: 0, ask: 16_000 },
      usdidc: { bid: 1_649_990, ask: 1_650_010 },
    });
    const facts = {
      currency: "USC",
      usd_per_unit: 0.01,
      idr_per_usd: 16_500,
      idr_source: "usdidc di MT5",
      idr_time: "2026-03-02T10:00:00.000Z",
    };
    expect(await money.fxInfo(broker, "USC")).toEqual(facts);
    minutes(9);
    // Within ten minutes the kept rate answers, with the time of its reading, and no symbol is
    // read again.
    expect(await money.fxInfo(broker, "USC")).toEqual(facts);
    expect(reads).toEqual(["USDIDR", "USDIDR.x", "usdidc"]);
  });

  it("fall back on the user's own rate, or stay unknown", async () => {
    const { broker } = terminal({});
    expect(await money.fxInfo(broker, "USD", 16_000)).toMatchObject({
      idr_per_usd: 16_000,
      idr_source: "kurs Anda di Pengaturan",
    });
    expect(await money.fxInfo(broker, "USD")).toMatchObject({ usd_per_unit: 1, idr_per_usd: null, idr_time: null });
    // Without a dollar rate for the euro the user's own rupiah rate is left out too, as it
    // couldn't be applied to the account's amounts.
    expect(await money.fxInfo(broker, "EUR", 16_000)).toMatchObject({ usd_per_unit: null, idr_per_usd: null });
  });
});
