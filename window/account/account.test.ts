/*
 * Checks the plain functions that turn account and deal records into what a user reads: names,
 * connection state, dollar sums, closed profit and list order. Moments are written with an
 * explicit +07:00, so the results depend neither on the machine's time zone nor on its clock.
 * Where one result feeds the next, as with the clock offset, the test carries it along itself.
 */
import { expect, test } from "vitest";
import type { AccountView } from "../../shared/status.ts";
import {
  accountColourClass,
  accountInitials,
  accountName,
  accountOnlineState,
  stripSymbolSuffix,
  sumUsdEquity,
  toUsdAmount,
} from "./account.ts";
import { closedBetween, type HistoryDeal, realizedProfit, wibBounds } from "./closed-profit.ts";
import { withLiveEquity } from "./live-equity.ts";
import { nextClockOffset } from "./server-clock.ts";
import { inOrderOf } from "./steady-accounts.ts";

const HOUR = 3_600_000;

test("an account's name, letters and colour", () => {
  const unnamed = { alias: null, login: "12345678", label: "12345678 @ Real" };
  expect([accountName(unnamed, false), accountName(unnamed, true)]).toEqual(["12345678 @ Real", "•••678"]);
  expect(accountName({ ...unnamed, alias: "Utama" }, true)).toBe("Utama");
  const initials = (alias: string | null) => accountInitials({ alias, login: "12345678" });
  // Runs of spaces count as one gap, and letters are taken by code point, so the emoji isn't cut
  // in half. A blank or null alias falls back to the login's last two digits.
  expect([initials("akun  utama lama"), initials("budi"), initials("😀 x"), initials("  "), initials(null)]).toEqual([
    "AU",
    "B",
    "😀X",
    "78",
    "78",
  ]);
  // 13 wraps to 3, and -1 to 9: the second modulo keeps a negative remainder inside 0 to 9.
  expect([accountColourClass({ color: 13 }), accountColourClass({ color: -1 })]).toEqual(["acct-c3", "acct-c9"]);
});

// Only an explicit false means a lost broker; null still reads as online. A terminal that doesn't
// respond is told before its lost broker.
test.each([
  [{ online: true, healthy: true, brokerUp: null }, "Online"],
  [{ online: true, healthy: true, brokerUp: false }, "Not Connected"],
  [{ online: true, healthy: false, brokerUp: false }, "Tidak merespons"],
  [{ online: false, healthy: false, brokerUp: null }, "Offline"],
])("%o is told as %s", (account, text) => {
  expect(accountOnlineState(account).text).toBe(text);
});

test("amounts in dollars, and none without a rate", () => {
  expect(toUsdAmount(500, "usc", null)).toBe(5);
  expect(toUsdAmount(100, "EUR", 1.1)).toBeCloseTo(110);
  // A rate of 0 counts as unknown, like null, so it can't turn an amount into zero dollars.
  expect([toUsdAmount(100, "EUR", null), toUsdAmount(100, "EUR", 0)]).toEqual([undefined, undefined]);
  const account = (equity: number, currency: string, more: Partial<AccountView> = {}) =>
    ({
      online: true,
      demo: false,
      kind: "real",
      last: { equity, currency, usd_per_unit: null },
      ...more,
    }) as AccountView;
  const accounts = [
    account(1000, "USD"),
    account(50_000, "USC"),
    account(700, "EUR"),
    account(9000, "USD", { demo: true, kind: "contest" }),
    account(9000, "USD", { online: false }),
    account(9000, "USD", { last: null }),
  ];
  // 1000 USD and 50,000 USC, which is 500 dollars, make 1500. The EUR account has no rate, and the
  // demo, offline and figureless ones drop out, so two are counted.
  expect(sumUsdEquity(accounts)).toEqual({ total: 1500, count: 2 });

  const now = { equity: 800, currency: "USD", usd_per_unit: 1 };
  const live = (one: AccountView, more = {}) => withLiveEquity(one, { ...now, ...more }).last?.equity;
  const cutOff = { broker_connected: false };
  expect([live(accounts[0]), live(accounts[0], cutOff), live(accounts[4])]).toEqual([800, 1000, 9000]);
  // Its status doesn't tell yet that it has just lost its broker.
  expect(live(account(1000, "USD", { brokerUp: true }), cutOff)).toBe(800);
});

test("a symbol without its broker's suffix", () => {
  // Trailing small letters and dots are cut. "gold" would lose everything, so it stays whole.
  expect(["XAUUSDm", "EURUSD.pro", "US30", "gold"].map(stripSymbolSuffix)).toEqual([
    "XAUUSD",
    "EURUSD",
    "US30",
    "gold",
  ]);
});

test("the WIB week begins on Monday", () => {
  // Midnight WIB is 17:00 UTC of the day before. Late on Sunday the week still starts six days
  // before the day does; forty minutes later both start together.
  const starts = (at: string) => Object.values(wibBounds(Date.parse(at))).map((start) => new Date(start).toISOString());
  expect(starts("2024-06-09T23:30:00+07:00")).toEqual(["2024-06-08T17:00:00.000Z", "2024-06-02T17:00:00.000Z"]);
  expect(starts("2024-06-10T00:10:00+07:00")).toEqual(["2024-06-09T17:00:00.000Z", "2024-06-09T17:00:00.000Z"]);
});

test("the broker's clock: the largest reading, until it was put back", () => {
  // A reading 4 seconds lower is ignored, but one about an hour lower replaces the held offset,
  // and from there the largest counts again.
  const readings = [3 * HOUR - 900, 3 * HOUR - 100, 3 * HOUR - 4000, 2 * HOUR - 700, 2 * HOUR - 50];
  let held: number | undefined;
  const seen = readings.map((read) => {
    held = nextClockOffset(held, read);
    return held;
  });
  expect(seen).toEqual([3 * HOUR - 900, 3 * HOUR - 100, 3 * HOUR - 100, 2 * HOUR - 700, 2 * HOUR - 50]);
});

test("closed profit of the WIB day and week, on a broker's clock three hours ahead", () => {
  const monday = Date.parse("2024-06-10T00:00:00+07:00");
  const now = monday + 10 * HOUR;
  // `time` is the WIB moment moved three hours ahead, as the broker's clock would write it.
  const deal = (wib: string, net: number, more: Partial<HistoryDeal> = {}): HistoryDeal => ({
    ticket: 1,
    position_id: 1,
    symbol: "XAUUSD",
    type: "SELL",
    entry: "OUT",
    volume: 0.1,
    price: 2340,
    profit: net + 0.3,
    swap: -0.1,
    commission: -0.2,
    net,
    magic: 0,
    comment: "",
    time: new Date(Date.parse(`2024-06-${wib}+07:00`) + 3 * HOUR).toISOString(),
    ...more,
  });
  const deals = [
    deal("09T23:59:30", 1000),
    deal("10T00:00:10", 9.7, { entry: "INOUT" }),
    deal("10T11:00:30", 4.3),
    deal("10T11:02:00", 1000),
    deal("10T09:00:00", 1000, { entry: "IN" }),
    deal("10T09:00:00", 1000, { type: "BALANCE" }),
    deal("10T09:00:00", -5, { type: "COMMISSION", entry: "IN" }),
    deal("10T09:00:00", 1000, { time: "" }),
  ];
  // 9.7 + 4.3 - 5 = 9: the commission deal changes the sum but is no trade. At 10:00 a close
  // stamped 11:00:30 still counts and one stamped 11:02:00 doesn't. Sunday's close, the entry, the
  // balance deal and the one without a time are left out.
  expect(realizedProfit(deals, now, 3 * HOUR)).toEqual({
    today: { since: monday, net: 9, trades: 2 },
    week: { since: monday, net: 9, trades: 2 },
  });
  const wednesday = now + 48 * HOUR;
  expect(realizedProfit(deals.slice(0, 3), wednesday, 3 * HOUR)).toEqual({
    today: { since: monday + 48 * HOUR, net: 0, trades: 0 },
    week: { since: monday, net: 14, trades: 2 },
  });
  // What a close brought stays as it is when the rest of its position closes later.
  const [first, later] = deals.slice(2, 4).map(({ time }) => Date.parse(time));
  // Both ends of the range count: up to `later` it is 4.3 + 1000, a millisecond less leaves 4.3.
  expect([later, later - 1].map((until) => closedBetween(deals, [1], [first, until]))).toEqual([1004.3, 4.3]);
});

test("accounts keep their places in an open list, and new ones follow", () => {
  const accounts = (keys: string) => [...keys].map((key) => ({ key }) as AccountView);
  const keys = inOrderOf([..."ABC"], accounts("DCAB")).map(({ key }) => key);
  expect(keys.join("")).toBe("ABCD");
});
