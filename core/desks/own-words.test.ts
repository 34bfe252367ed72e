import { expect, test } from "vitest";
import { askedSize } from "../../shared/asked-size.ts";
import type { TradeGuard } from "../risk/guard.ts";
import { sizeWords, whyLeft } from "./own-words.ts";
import type { AimedOrder } from "./words-for.ts";

const GOLD_BUY: AimedOrder = { symbol: "XAUUSD", side: "BUY" };

function guardOf(preference: string) {
  const opts = { wishes: () => ({ preferences: ["Answer briefly.", preference], notes: [], mayBeReal: false }) };
  return { opts } as unknown as TradeGuard;
}

const whyHeld = (preference: string, order = GOLD_BUY) => whyLeft(guardOf(preference), [], order);

test.each<[string, Partial<AimedOrder>?]>([
  ["Always ask me before any order."],
  ["Never trade silver. Ask me before every order."],
  ["Ask me first, except for EURUSD."],
  ["Tanya saya dulu, kecuali EURUSD."],
  ["Jangan jual beli tanpa izin saya."],
  ["Jangan beli emas tanpa izin saya.", { symbol: "GOLD.c" }],
  ["Don't trade EUR/USD without asking me.", { symbol: "EURUSDm" }],
  ["Ask me first before you sell gold.", { side: "SELL" }],
  ["Don't trade oil without asking me.", { symbol: "CL.f" }],
  ["Buy gold, don't trade silver.", { symbol: "XAGUSD" }],
  ["Buy gold, no sells today.", { side: "SELL" }],
  ["No more gold today"],
  ["No gold at all this week.", { side: "SELL" }],
  ["Don't buy any more gold."],
  ["Jangan emas dulu"],
  ["Don't buy gold, sell it."],
  ["Jangan jual emas", { side: "SELL" }],
  ["Euro jangan dibeli dulu", { symbol: "EURUSD" }],
  ["Jangan beli euro dulu", { symbol: "EURUSD" }],
  ["Jangan beli perak dulu", { symbol: "XAGUSD" }],
  ["Untuk euro tanya saya dulu", { symbol: "EURJPY.m" }],
  ["Akun saya dalam euro, tanya saya dulu"],
  ["Jangan beli lebih dari 20 euro tanpa izin saya, tanya saya dulu"],
])("the preference %j holds an order, which names it: %j", (preference, order) =>
  expect(whyHeld(preference, { ...GOLD_BUY, ...order })).toContain(`"${preference}"`),
);

test.each([
  "Orders without SL/TP unless I ask for them.",
  "Don't trade EURUSD without asking me.",
  "Never trade silver without asking me first.",
  "Ask me first before you sell gold.",
  "Jangan beli perak tanpa izin saya.",
  "Tanya saya dulu sebelum jual emas.",
  "Buy gold, don't trade silver.",
  "Buy gold, no sells today.",
  "Only buy gold above the EMA 200, otherwise don't trade",
  "Don't trade before the London open",
  "No more silver today",
  "Don't sell any more gold.",
  "Don't sell gold, buy it.",
  "If the spread is wide, don't buy gold",
  "Never buy gold without a stop",
  "Buy gold twice a day, no more.",
  "Don't buy more than 0.1 lots of gold",
  "No gold trades over the weekend",
  "Jangan trading pas berita",
  "Euro jangan dibeli dulu",
  "Euro jangan dulu",
  "Untuk euro tanya saya dulu",
  "Yen jangan dulu",
  "Jangan euro dulu",
])("the preference %j holds no buy of gold", (preference) => expect(whyHeld(preference)).toBeUndefined());

test("a preference tells its lot beside vague words, and nothing by how it wants risks shown", () => {
  const asked = (preference: string) => askedSize(sizeWords(guardOf(preference), []));
  expect(asked("0,01 lot saja, jangan besar-besar")).toMatchObject({ lot: 0.01, isVague: false });
  expect(asked("Jawab singkat, tunjukkan risiko dalam dolar")).toBeUndefined();
});
