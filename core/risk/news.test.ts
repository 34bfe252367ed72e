import { describe, expect, it, vi } from "vitest";
import type { CalendarEvent, SymbolInfo } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { inWords, newsWarnings, symbolCurrencies } from "./news.ts";

describe("news", () => {
  it.each([
    [{ symbol: "XAUUSDc", currency_base: "XAU", currency_profit: "USD" }, ["USD"]],
    [{ symbol: "EURUSDc", currency_base: "EUR", currency_profit: "USC" }, ["EUR", "USD"]],
    [{ symbol: "EURJPY", currency_base: "eur", currency_profit: "JPY" }, ["EUR", "JPY"]],
    [{ symbol: "USDUSD", currency_base: "USD", currency_profit: "USD" }, ["USD"]],
    [{ symbol: "gbpchf.m", currency_base: "", currency_profit: "" }, ["GBP", "CHF"]],
    [{ symbol: "BBCA", currency_base: "IDR", currency_profit: "IDR" }, []],
  ])("of %o concern %j", (info, currencies) => expect(symbolCurrencies(info)).toEqual(currencies));

  it("say when, in the user's language", () => {
    expect([5400, 7200, -120, 0].map(inWords)).toEqual([
      "1 jam 30 menit lagi",
      "2 jam lagi",
      "2 menit yang lalu",
      "0 menit lagi",
    ]);
  });

  it("warn of high-impact releases around the server's time, and of nothing without a calendar", async () => {
    const serverTime = 1_000_000;
    const event = { time: serverTime - 600, currency: "USD", event: "CPI" } as CalendarEvent;
    const getCalendar = vi.fn(async () => [event]);
    const info = { symbol: "XAUUSD", currency_base: "XAU", currency_profit: "USD" } as SymbolInfo;
    const broker = { getCalendar } as unknown as Broker;
    const { warnings, events } = await newsWarnings(broker, info, serverTime);
    expect(getCalendar).toHaveBeenCalledWith({
      from: serverTime - 10_800,
      to: serverTime + 10_800,
      currencies: ["USD"],
      minImportance: "high",
    });
    expect(events).toEqual([event]);
    expect(warnings).toEqual([expect.stringMatching(/^Berita high-impact USD 10 menit yang lalu: CPI\./)]);

    getCalendar.mockRejectedValue(new Error("timeout"));
    expect(await newsWarnings(broker, info, serverTime)).toEqual({ warnings: [], events: [] });
  });
});
