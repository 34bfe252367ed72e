import { describe, expect, it, onTestFinished, vi } from "vitest";
import { startCore } from "../../test/core-runtime.ts";
import type { CalendarEvent, SymbolInfo } from "../bridge/records.ts";
import type { Broker } from "../broker/broker.ts";
import { inWords, majorReleases, newsWarnings, symbolCurrencies } from "./news.ts";

describe("news", () => {
  // Metals add USD whatever they are quoted in, and USC counts as USD. Without currency fields the
  // first six letters of the name are split in two. IDR drops out because the calendar isn't asked
  // for it.
  it.each([
    [{ symbol: "XAUUSDc", currency_base: "XAU", currency_profit: "USD" }, ["USD"]],
    [{ symbol: "XAUEUR", currency_base: "XAU", currency_profit: "EUR" }, ["EUR", "USD"]],
    [{ symbol: "EURUSDc", currency_base: "EUR", currency_profit: "USC" }, ["EUR", "USD"]],
    [{ symbol: "EURJPY", currency_base: "eur", currency_profit: "JPY" }, ["EUR", "JPY"]],
    [{ symbol: "USDUSD", currency_base: "USD", currency_profit: "USD" }, ["USD"]],
    [{ symbol: "gbpchf.m", currency_base: "", currency_profit: "" }, ["GBP", "CHF"]],
    [{ symbol: "BBCA", currency_base: "IDR", currency_profit: "IDR" }, []],
  ])("of %o concern %j", (info, currencies) => expect(symbolCurrencies(info)).toEqual(currencies));

  it("say when, in the user's language", () => {
    // 5400 seconds are 90 minutes, so 1 hour 30. Zero counts as still ahead.
    expect([5400, 7200, -120, 0].map(inWords)).toEqual([
      "1 jam 30 menit lagi",
      "2 jam lagi",
      "2 menit yang lalu",
      "0 menit lagi",
    ]);
  });

  const serverTime = 1_000_000;
  const info = { symbol: "XAUUSD", currency_base: "XAU", currency_profit: "USD" } as SymbolInfo;
  const release = (minutes: number, currency = "USD") =>
    ({ time: serverTime + minutes * 60, currency, event: "CPI" }) as CalendarEvent;
  const brokerWith = (getCalendar: () => Promise<CalendarEvent[]>) => ({ getCalendar }) as unknown as Broker;

  it("warn of the symbol's high-impact releases around the server's time, and of nothing without a calendar", async () => {
    const near = release(-10);
    // The window is 3 hours either way, so 181 minutes fall just outside on both sides. The EUR
    // release is near enough but doesn't concern XAUUSD.
    const broker = brokerWith(async () => [release(-181), near, release(5, "EUR"), release(181)]);
    const { warnings, events } = await newsWarnings(broker, info, serverTime);
    expect(events).toEqual([near]);
    expect(warnings).toEqual([expect.stringMatching(/^Berita high-impact USD 10 menit yang lalu: “CPI”\./)]);

    const none = brokerWith(() => Promise.reject(new Error("timeout")));
    expect(await newsWarnings(none, info, serverTime)).toEqual({ warnings: [], events: [] });
  });

  it("hold while the terminal answers nothing, as long as what was read covers the time", async () => {
    const getCalendar = vi.fn(async () => [release(5)]);
    const broker = brokerWith(getCalendar);
    const read = (days: number, freshMs?: number) => {
      const now = serverTime + days * 86_400;
      return majorReleases(broker, ["USD"], now, [now - 600, now + 600], freshMs);
    };
    expect(await read(0)).toHaveLength(1);
    // Whoever looks every second takes what was just read.
    expect(await read(0, 60_000)).toHaveLength(1);
    expect(getCalendar).toHaveBeenCalledTimes(1);
    // As after a new start of the terminal.
    getCalendar.mockResolvedValueOnce([]);
    // An empty answer doesn't replace a calendar that still has a release ahead.
    expect(await read(0)).toHaveLength(1);
    getCalendar.mockReturnValue(new Promise(() => {}));
    expect(await read(0)).toHaveLength(1);
    // The last read reaches exactly 14 days ahead, and this window ends 600 seconds later. The
    // unanswered read is still pending and is joined, so the count below stays at three.
    await expect(read(14)).rejects.toThrow("not told its calendar in time");
    expect(getCalendar).toHaveBeenCalledTimes(3);
  });

  it("may come late at the start: until the first answer, new orders wait for it", async () => {
    const core = await startCore({ limits: { news_block_minutes: 10 } });
    onTestFinished(core.stop);
    const terminal = await core.terminal({});
    terminal.setCalendar([{ ...release(5), time: terminal.market.clock.server() + 300, importance: "high" }]);
    // The answer takes 4 seconds, longer than the 3 that an order waits for it, and only this
    // once.
    terminal.fault("calendar", { delay: 4000, times: 1 });
    const order = () => core.call("quick_order", { symbol: "XAUUSD", side: "BUY", volume: 0.01 });
    await expect(order()).rejects.toThrow("has not told its news calendar yet");
    // Every try is refused, first for the missing calendar and then for the release 5 minutes
    // away, within the 10 blocked.
    await expect.poll(() => order().catch(String), { timeout: 10_000 }).toContain('("CPI") is 5 min away');
    expect(terminal.account.positions.size).toBe(0);
  }, 20_000);
});
