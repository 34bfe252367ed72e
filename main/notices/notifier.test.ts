/*
 * Checks the wording and the timing of the desktop notes. Each test feeds events or changes of
 * connection to a new `Notifier`, whose `show` collects the notes in `shown`, and compares them
 * with the full texts. Fake timers let the minute before an outage is told pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import { type DesktopNote, Notifier } from "./notifier.ts";

const account = { key: "Demo:1", label: "Utama", currency: "USD" };

let shown: DesktopNote[];
let enabled: boolean;
let notifier: Notifier;

beforeEach(() => {
  vi.useFakeTimers();
  // Set before each test, because the first one switches to English and the language is shared.
  setLang("id");
  shown = [];
  enabled = true;
  // `enabled` is read through a function, so a test can switch the notes off and on with the same
  // notifier.
  notifier = new Notifier({ enabled: () => enabled, show: (note) => shown.push(note) });
});
afterEach(() => void vi.useRealTimers());

test("a position closed by its stop is told by its own side, in the language's figures", () => {
  // The deal that closes is of the other side: this SELL closes a Buy, and is told as one.
  const deal = {
    event: "deal",
    entry: "OUT",
    symbol: "EURUSD",
    type: "SELL",
    volume: 0.1,
    price: 1.08523,
    profit: -12.5,
  };
  notifier.event({ ...deal, reason: "SL" }, account);
  setLang("en");
  // Without a currency the text would end in " .", and the space has to go. The volume of 0.001
  // must not be cut to two decimals.
  notifier.event({ ...deal, reason: "TP", type: "BUY", volume: 0.001, profit: 1234.5 }, { ...account, currency: "" });
  expect(shown).toEqual([
    {
      title: "EURUSD kena stop loss, akun Utama",
      body: "Buy 0,10 lot ditutup di 1,08523. Hasil −12,50 USD.",
      route: "ringkasan",
      account: account.key,
    },
    {
      title: "EURUSD hit its take profit, account Utama",
      body: "Sell 0.001 lot closed at 1.08523. Result +1,234.50.",
      route: "ringkasan",
      account: account.key,
    },
  ]);
  // A close by the user's own hand and a deal that opens a position give no note, whatever else
  // they carry.
  notifier.event({ ...deal, reason: "CLIENT" }, account);
  notifier.event({ ...deal, reason: "SL", entry: "IN" }, account);
  expect(shown).toHaveLength(2);
});

test("a stop out is told by whichever word the expert has for it", () => {
  const deal = { event: "deal", entry: "OUT", symbol: "EURUSD", type: "SELL", volume: 0.1, price: 1.085, profit: -50 };
  for (const reason of ["SO", "STOP_OUT"]) notifier.event({ ...deal, reason }, account);
  expect(shown.map(({ title }) => title)).toEqual(Array(2).fill("EURUSD terkena stop out, akun Utama"));
});

test("a grid that reached its target is told with what it brought", () => {
  // The plain result is shown without a sign, the whole grid's and the partial one with it. A
  // `grid_result` also goes before `early`, so the third event gets the text of a finished grid.
  const basket = { event: "basket", id: 5, target: 80, profit: 81.5 };
  notifier.event(basket, account);
  notifier.event({ ...basket, early: true }, account);
  notifier.event({ ...basket, early: true, grid_result: -79 }, account);
  notifier.event({ ...basket, profit: undefined, closed_so_far: 18 }, account);
  const note = { title: "Grid mencapai target total, akun Utama", route: "ringkasan", account: account.key };
  expect(shown).toEqual([
    { ...note, body: "Posisinya ditutup dan sisa ordernya dibatalkan. Hasil 81,50 USD." },
    {
      ...note,
      body: "EA menutup yang sudah dikenalnya. Sisanya tidak dikirim, atau ditutup ZUV. Hasil yang ditutup EA: 81,50 USD.",
    },
    { ...note, body: "Posisinya ditutup dan sisa ordernya dibatalkan. Hasil seluruh grid −79,00 USD." },
    { ...note, body: "Belum semuanya tertutup. Hasil yang sudah ditutup: +18,00 USD." },
  ]);
});

test("an alert keeps the digits of its price, and names no value that isn't known", () => {
  // Threshold and value share the longer one's decimals: 1.08512 has five, so 1.085 is written
  // 1,08500. In the third event there is no value, and three are enough. A margin level keeps to
  // two.
  notifier.event({ event: "alert", kind: "price_above", symbol: "EURUSD", threshold: 1.085, value: 1.08512 }, account);
  notifier.event({ event: "alert", kind: "margin_level_below", threshold: 200, value: 187.23456 }, account);
  notifier.event({ event: "alert", kind: "price_above", symbol: "EURUSD", threshold: 1.085 }, account);
  expect(shown.map(({ body }) => body)).toEqual([
    "EURUSD: harga naik ke atas 1,08500 (sekarang 1,08512).",
    "margin level di bawah 200,00 (sekarang 187,23).",
    "EURUSD: harga naik ke atas 1,085.",
  ]);
});

test("what happened long before it is told, or while nobody heard it, has its time", () => {
  const time = Date.UTC(2024, 5, 3, 7) / 1000;
  const rang = { event: "alert", kind: "price_above", symbol: "XAUUSD", threshold: 2007, value: 2015, time };
  // The limit is five minutes: after 60 seconds the alert is told as current, after nine hours
  // with its time.
  for (const later of [60, 9 * 3600]) notifier.event(rang, { ...account, brokerTime: time + later });
  // While the line was cut, or this program closed.
  notifier.event({ ...rang, value: undefined }, { ...account, brokerTime: time + 10 });
  const text = "XAUUSD: harga naik ke atas 2.007,00";
  const when = "Terjadi 3 Juni 2024 07:00 (server).";
  const now = "(sekarang 2.015,00).";
  expect(shown.map(({ body }) => body)).toEqual([`${text} ${now}`, `${text} ${now} ${when}`, `${text}. ${when}`]);
});

test("only an outage of a minute is told, once, and so is its end", () => {
  // Ended after 59 seconds, the outage must also leave no timer behind that would tell it later;
  // hence the further two minutes.
  notifier.disconnected(account);
  vi.advanceTimersByTime(59_000);
  notifier.connected(account);
  vi.advanceTimersByTime(120_000);
  expect(shown).toEqual([]);

  notifier.disconnected(account);
  // A repeated call neither restarts the wait nor leads to a second note. The same goes for the
  // end, which is told once and only if the outage was.
  notifier.disconnected(account);
  vi.advanceTimersByTime(60_000);
  expect(shown.map(({ title }) => title)).toEqual(["EA terputus, akun Utama"]);
  notifier.connected(account);
  notifier.connected(account);
  expect(shown).toHaveLength(2);

  // Switched off, the note isn't shown, but the outage still counts as told. That is why its end
  // is shown once notes are on again.
  enabled = false;
  notifier.disconnected(account);
  vi.advanceTimersByTime(60_000);
  expect(shown).toHaveLength(2);
  enabled = true;
  notifier.connected(account);
  expect(shown.at(-1)?.title).toBe("EA tersambung kembali, akun Utama");
});

test("a terminal that has lost its broker for a minute is told, unless its expert has gone as well", () => {
  // Reports the lost broker once a second, as often as the notifier has to put up with.
  const heartbeats = (seconds: number) => {
    for (let i = 0; i < seconds; i++) {
      notifier.disconnected(account, "broker");
      vi.advanceTimersByTime(1000);
    }
  };
  // The expert leaves after 30 seconds, which drops the wait for the broker. Its own 59 seconds
  // are too short as well, so nothing is told; had the broker's wait gone on, it would have run
  // out in between.
  heartbeats(30);
  notifier.disconnected(account);
  vi.advanceTimersByTime(59_000);
  notifier.connected(account);
  expect(shown).toEqual([]);

  // The wait starts from nothing, is told at 60 seconds, and the 30 reports after that add no
  // second note.
  heartbeats(90);
  for (let i = 0; i < 2; i++) notifier.connected(account, "broker");
  expect(shown.map(({ title }) => title)).toEqual([
    "MT5 terputus dari broker, akun Utama",
    "MT5 tersambung lagi ke broker, akun Utama",
  ]);
});
