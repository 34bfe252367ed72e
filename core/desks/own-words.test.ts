import { expect, test } from "vitest";
import type { TradeGuard } from "../risk/guard.ts";
import { whyLeft } from "./own-words.ts";
import type { AimedOrder } from "./words-for.ts";

const GOLD_BUY: AimedOrder = { symbol: "XAUUSD", side: "BUY" };

function whyHeld(preference: string, order = GOLD_BUY) {
  const opts = { wishes: () => ({ preferences: ["Answer briefly.", preference], notes: [], mayBeReal: false }) };
  return whyLeft({ opts } as unknown as TradeGuard, [], order);
}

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
  "Jangan trading pas berita",
])("the preference %j holds no buy of gold", (preference) => expect(whyHeld(preference)).toBeUndefined());
