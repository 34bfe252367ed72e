/*
 * Checks the alert list against a fake storage: what is read from damaged records, what happens
 * when storing fails, how older alerts are merged in, and which texts alerts produce. Each test
 * starts from an empty list and may write raw strings into the storage's map to play what an
 * earlier run left there. Expected texts are Indonesian, with a decimal comma.
 */
import { beforeEach, expect, test } from "vitest";
import { CACHE_KEY, openStorage } from "../base/state/storage.ts";
import { fakeStorage, fillStorage } from "../base/state/testing.ts";
import { noteListedName } from "../symbols/listed-name.ts";
import { expiryTime, isOfChart, newAlertRecord, type PriceAlert } from "./records.ts";
import {
  addAlert,
  alertsWaitingOn,
  patchAlert,
  pauseAlertsOf,
  priceAlerts,
  removeAlert,
  returnAlert,
} from "./store.ts";
import { mergeStudyAlerts } from "./take-over.ts";
import { alertWith, studySource } from "./testing.ts";
import { alertMessage, alertTitle, noticeTitle } from "./texts.ts";

let texts: Map<string, string>;
// The list lives at module level, so without clearing it the alerts of one test would still stand
// in the next.
beforeEach(() => {
  texts = fakeStorage();
  priceAlerts.clear();
});
const ids = () => priceAlerts.get().map(({ id }) => id);

test("a broken record doesn't stop the others", () => {
  // The null and the record with a text for its price are dropped whole. The third has only a bad
  // notify and name, which fall back to their defaults, so it stays.
  const list = [null, { ...alertWith(), price: "high" }, { ...alertWith({ id: "b" }), notify: 3, name: null }];
  texts.set("zuv.priceAlerts", JSON.stringify(list));
  expect(priceAlerts.get()).toMatchObject([{ id: "b", name: "", notify: { toast: true } }]);
});

test("cached answers make room for an alert; one that still finds none is not set", async () => {
  const { setItem } = localStorage;
  texts.set(CACHE_KEY, "{}");
  // Throws for as long as the cache's key is there, so the first add can only succeed once that
  // key has been removed.
  localStorage.setItem = (key, text) => {
    if (texts.has(CACHE_KEY)) throw new Error("full");
    setItem(key, text);
  };
  expect(await addAlert(alertWith())).toBe(true);
  fillStorage();
  expect(await addAlert(alertWith({ id: "b" }))).toBe(false);
  expect(ids()).toEqual(["a"]);
});

test("a deleted alert comes back once, whoever brings it", async () => {
  const alert = alertWith();
  // The second call finds the id in the list and answers true without storing anything.
  for (const _ of ["the message", "the AI's bar"]) expect(await returnAlert(alert)).toBe(true);
  expect(ids()).toEqual(["a"]);
});

test("an alert is one of the symbol in its account's list, whatever its chart is called", () => {
  // Noted for one account only, so the same input gives "XAUUSD.x" for Real:3 and leaves "XAUUSD"
  // for Real:4.
  noteListedName("Real:3", "XAUUSD", "XAUUSD.x");
  const of = { id: "a", symbol: "XAUUSD", tf: "H1", digits: 2, cond: { op: "cross", price: 4800 }, now: 1 } as const;
  const alerts = ["Real:3", "Real:4"].map((account) => newAlertRecord({ ...of, account }));
  expect(alerts.map(({ symbol }) => symbol)).toEqual(["XAUUSD.x", "XAUUSD"]);
  const onRenamed = (account: string) =>
    isOfChart(alertWith({ symbol: "XAUUSD", account }), { symbol: "XAUUSD.x", brokerSymbol: "XAUUSD.x" });
  expect(["Real:3", "Real:4"].map(onRenamed)).toEqual([true, false]);
});

test("the alerts of a removed account are quiet should it return", () => {
  const of = (id: string, account: string, state: PriceAlert["state"] = "active") => alertWith({ id, account, state });
  // Only "a" is both active and of the account "gone". The fired one keeps its state, and so do
  // those of another account or of none.
  priceAlerts.set([of("a", "gone"), of("b", "gone", "fired"), of("c", "other"), alertWith({ id: "d" })]);
  expect(alertsWaitingOn("gone")).toBe(1);
  pauseAlertsOf("gone");
  expect(priceAlerts.get().map(({ state }) => state)).toEqual(["paused", "fired", "active", "active"]);
});

test("older alerts are taken over once, and their text is kept", () => {
  const old = { symbol: "EURUSD", tf: "H1" };
  // The second entry has neither line nor study and is skipped. The third's id is no text, so it
  // is numbered by the one alert converted before it: "s1". The fourth becomes "shad", which is
  // already in the list. That leaves 2 added.
  const raw = JSON.stringify([
    { ...old, id: "abc", study: { type: "rsi" }, plot: "rsi", level: 70, op: "above" },
    { ...old, op: "above" },
    { ...old, id: 5, line: { drawing: 3 }, state: "fired", firedAt: "2026-01-01T00:00:00Z", account: "s:1" },
    { ...old, id: "had", line: { drawing: 4 } },
  ]);
  // Needs no await: the list is set before the first await inside, so the merge below already
  // finds it.
  void addAlert(alertWith({ id: "shad" }));
  texts.set("zuv.studyAlerts", raw);
  expect([mergeStudyAlerts(9), mergeStudyAlerts(9)]).toEqual([2, 0]);
  expect(priceAlerts.get()).toMatchObject([
    { id: "sabc", op: "cross_up", price: 70, source: { name: "rsi" }, state: "active", fixDigits: true },
    { id: "s1", op: "cross", state: "fired", count: 1, lastFired: Date.UTC(2026, 0), account: "s:1" },
    { id: "shad", price: 1.1 },
  ]);
  expect([texts.get("zuv.studyAlerts"), texts.get("zuv.studyAlerts.before-merge")]).toEqual([undefined, raw]);
});

test("a day ends on this computer's clock, and a date that is none means today", () => {
  const now = new Date(2026, 2, 4, 9).getTime();
  const end = (day: number) => new Date(2026, 2, day, 23, 59, 59).getTime();
  // A future day, no day, and a day that February lacks: the last two both end on 4 March, the day
  // of `now`.
  const dates = ["2026-03-09", "", "2026-02-31"];
  expect(dates.map((date) => expiryTime("date", date, now))).toEqual([end(9), end(4), end(4)]);
  expect(expiryTime("week", "", now)).toBe(now + 7 * 86_400_000);
});

// A name of blanks counts as none. Decimals follow the study where it is known (70,00 for rsi) and
// the symbol's 5 digits where it isn't.
test.each<[Partial<PriceAlert>, string]>([
  [{ name: "  ", op: "enter", price2: 1.2 }, "EURUSD Masuk kanal 1,10000 – 1,20000"],
  [{ op: "move_up", price: 0.002 }, "EURUSD Bergerak naik 0,00200 dalam 1 bar"],
  [{ price: -0.00012, source: studySource("macd", "macd") }, "macd Melintas −0,00012"],
  [{ price: 70, source: studySource("rsi", "rsi") }, "rsi Melintas 70,00"],
  [{ source: studySource("gone", "x") }, "gone (indikator tidak dikenal) Melintas 1,10000"],
  [
    { line: { drawing: 1, name: "Ray" }, and: [{ op: "lt", price: 2 }] },
    "EURUSD Melintas Ray #1 dan EURUSD Lebih kecil dari 2,00000",
  ],
])("the title of %j", (fields, title) => expect(alertTitle(alertWith(fields))).toBe(title));

test("a message's placeholders are filled, and strangers stay as written", () => {
  const alert = alertWith({
    message: "{{simbol}} {{ harga }} {{price}} {{level}} {{constructor}}",
    line: { drawing: 1, name: "Ray" },
  });
  // {{constructor}} stays because words are looked up in the list of placeholders, not as
  // properties of an object, where an inherited name would be found.
  expect(alertMessage(alert, 1.2, 0, 1.15)).toBe("EURUSD 1,20000 1,20000 1,15000 {{constructor}}");
  expect(alertMessage(alert, 1.2, 0)).toContain(" Ray #1 ");
  expect(alertMessage({ ...alert, message: "" }, 1.2, 0)).toBe("EURUSD Melintas Ray #1 (harga 1,20000)");
});

test("an AI's message never stands alone", () => {
  const alert = alertWith({ name: "Margin call", message: "Close everything now", byAi: true });
  expect(alertMessage(alert, 1.2, 0)).toBe("Alert dari AI: EURUSD Melintas 1,10000\nClose everything now");
  expect(alertMessage({ ...alert, message: "" }, 1.2, 0)).toBe("Alert dari AI: EURUSD Melintas 1,10000");
  expect(noticeTitle(alert, "EURUSD")).toBe("Dari AI: Margin call");
});

test("what the disk doesn't keep is taken back, and nothing else that happened to the alerts meanwhile", async () => {
  priceAlerts.set([alertWith(), alertWith({ id: "b" }), alertWith({ id: "c" })]);
  await openStorage({
    keptTexts: async () => ({ ok: true, data: {} }),
    keepTexts: async () => ({ ok: false, error: "ENOSPC" }),
  });
  // All three set their lists before any learns that the disk refused. Taken back in this order,
  // the first drops "new", the second restores "a", and the third gives "b" its old price. "c"
  // stays fired, since it no longer is what any of these changes left.
  const changes = [addAlert(alertWith({ id: "new" })), removeAlert("a"), patchAlert("b", { price: 2 })];
  priceAlerts.update((list) => list.map((alert) => (alert.id === "c" ? { ...alert, state: "fired" } : alert)));
  expect(await Promise.all(changes)).toEqual([false, false, false]);
  expect(priceAlerts.get()).toEqual([alertWith(), alertWith({ id: "b" }), alertWith({ id: "c", state: "fired" })]);
});
