/*
 * Checks the functions behind the order form without rendering anything. Most cases start from the
 * shared order called filled and pass it through withDraft, withFields, withSymbol or withLot,
 * while readOrder and previewArgs turn its text into numbers and a request. Since filled is used
 * again from test to test, those functions have to return another order and leave the given one as
 * it is. Tables of refusals expect a fragment of the sentence shown, or undefined where nothing is
 * wrong.
 */
import { expect, test } from "vitest";
import { eaVersionAtLeast } from "../../../shared/ea-version.ts";
import { because } from "../../../shared/refusals/refusals.ts";
import { sizingGap } from "./lot-from-risk.tsx";
import { checkOrderPrice, type OrderKind } from "./order-types.ts";
import {
  firstOrder,
  previewArgs,
  readOrder,
  type TypedOrder,
  withDraft,
  withFields,
  withLeastLot,
  withLot,
  withSymbol,
} from "./typed-order.ts";

// The figures of a row are laid over an order with no stop and no prices. In the stop-limit row
// the trigger of 110 is there, but the lot is sized from the limit price, so that is what is asked
// for.
test.each<[string, number | undefined, object, OrderKind, string | undefined]>([
  ["a risk that can't be read", undefined, { sl: 90 }, "market_buy", "Isi risiko sebagai jumlah USD"],
  ["a stop that can't be read", 100, { unreadable: ["sl"] }, "market_buy", "Angka ini tidak terbaca."],
  ["no risk", 0, { sl: 90 }, "market_buy", "Isi stop loss"],
  ["a pending order without its price", 100, { sl: 90 }, "buy_stop", "Isi harga order."],
  ["the trigger of a stop-limit order alone", 100, { sl: 90, price: 110 }, "buy_stop_limit", "Isi harga limit."],
  ["all that it takes", 100, { sl: 90 }, "market_buy", undefined],
])("a lot from a risk, with %s", (_, risk, figures, kind, said) => {
  const gap = sizingGap(risk, { sl: 0, price: 0, limitPrice: 0, unreadable: [], ...figures }, kind);
  // Where said is undefined the whole expression is undefined, so the same line also checks that
  // nothing is said.
  expect(gap).toEqual(said && expect.stringContaining(said));
});

test.each<[OrderKind, number, number, string | undefined]>([
  ["market_buy", 0, 0, undefined],
  ["sell_stop", 0, 0, "Isi harga order."],
  ["buy_limit", 100, 0, "Buy Limit harus"],
  ["buy_limit", 99.99, 0, undefined],
  ["sell_limit", 101, 0, "Sell Limit harus"],
  ["sell_limit", 101.01, 0, undefined],
  ["buy_stop", 101, 0, "Harga Buy Stop"],
  ["sell_stop", 100, 0, "Harga Sell Stop"],
  ["sell_stop", 99, 0, undefined],
  ["buy_stop_limit", 101, 0, "Harga Buy Stop"],
  ["buy_stop_limit", 102, 0, "Isi harga limit."],
  ["buy_stop_limit", 102, 102, undefined],
  ["buy_stop_limit", 102, 102.01, "Untuk Buy Stop Limit"],
  ["sell_stop_limit", 99, 99, undefined],
  ["sell_stop_limit", 99, 98.99, "Untuk Sell Stop Limit"],
])("%s at %d, limit %d, against 100 / 101", (kind, price, limit, said) => {
  expect(checkOrderPrice(kind, price, limit, 100, 101)).toEqual(said && expect.stringContaining(said));
});

/**
 * The kind stays that of firstOrder, a market buy, so price, limit price and expiry are filled in
 * but don't belong to the order. The stop has a thousands point and a decimal comma and must read
 * as 2340.5.
 */
const filled: TypedOrder = { ...firstOrder(), price: "2360,5", limitPrice: "2359", sl: "2.340,50", expiry: "3" };
const argsOf = (order: TypedOrder) => previewArgs(order, readOrder(order, 2, undefined));

test("only the fields of the order's kind are sent", () => {
  const market = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01, sl: 2340.5 };
  expect(argsOf(filled)).toEqual(market);
  expect(argsOf({ ...filled, kind: "buy_stop_limit" })).toEqual({
    ...market,
    type: "stop_limit",
    price: 2360.5,
    limit_price: 2359,
    expires_in_minutes: 3,
  });
});

test("a stop loss that can't be read is named, a hidden field is not", () => {
  // Price and expiry can't be read either, but a market order doesn't use them, so they must not
  // block it.
  expect(readOrder({ ...filled, sl: "23o0", price: "?", expiry: "12.00" }, 2, undefined).unreadable).toEqual(["sl"]);
});

test("a time of day is no number of minutes", () => {
  // A pending order does use its expiry, and 12.00 must not pass as twelve minutes.
  expect(readOrder({ ...filled, kind: "buy_stop", expiry: "12.00" }, 2, undefined).unreadable).toEqual(["expiry"]);
});

test("a level is laid over the order in the fields, so that a stop and a target can come one after the other", () => {
  const before = withDraft({ ...filled, lot: "0,2" }, { symbol: "XAUUSD", sl: 2330 });
  // The sum may carry a binary rounding tail, which must not reach the field. The marks in taken
  // add up: sl is from the first draft, tp from the second.
  expect(withDraft(before, { symbol: "XAUUSD", tp: 2400.1 + 0.2 })).toEqual({
    ...filled,
    lot: "0,2",
    sl: "2330",
    tp: "2400,3",
    taken: { sl: true, tp: true },
  });
  // Levels of one symbol mean nothing for another, so the old price and stop go and the draft's
  // target stays.
  expect(withDraft(before, { symbol: "EURUSD", tp: 1.3 })).toMatchObject({
    symbol: "EURUSD",
    price: "",
    sl: "",
    tp: "1,3",
  });
});

// A draft with a side and a type starts from firstOrder, so the lot of 0,77 and the target of 2400
// are gone. A volume of 0 leaves the lot empty yet still counts as given, while a missing one
// leaves the default lot.
test.each([
  [undefined, "0,01"],
  [1, "1"],
  [0, ""],
])("an entry begins an order of its own: with a volume of %j its lot is '%s'", (volume, lot) => {
  const before: TypedOrder = { ...filled, lot: "0,77", tp: "2400" };
  const draft = { side: "SELL", type: "limit", price: 2390, sl: 2395, volume } as const;
  const kind = "sell_limit";
  const hasLot = volume === undefined ? undefined : true;
  expect(withDraft(before, draft)).toEqual({ ...firstOrder(), kind, price: "2390", sl: "2395", lot, hasLot });
});

test("levels from the chart wait for the entry that comes after them, and not for one with its own", () => {
  const typed: TypedOrder = { ...filled, tp: "2400" };
  const changer = "AI “Claude”";
  const taken = withDraft(typed, { symbol: "XAUUSD", sl: 2330, changer });
  const entry = { symbol: "XAUUSD", side: "BUY", type: "limit", price: 2350 } as const;
  const begun = withDraft(taken, entry);
  // The stop of 2330 was taken from a draft and survives; the target of 2400 was typed and
  // doesn't.
  expect(begun).toMatchObject({ kind: "buy_limit", price: "2350", sl: "2330", tp: "", changer });
  expect(withDraft(begun, { ...entry, price: 2345 })).toMatchObject({ price: "2345", sl: "2330" });
  // From here on the waiting stop is dropped: the entry brings a level of its own, was refused
  // elsewhere, or is for another symbol.
  expect(withDraft(taken, { ...entry, tp: 2390 })).toMatchObject({ sl: "", tp: "2390", changer: undefined });
  expect(withDraft(taken, { ...entry, refusedAt: "#/pasar" })).toMatchObject({ sl: "" });
  expect(withDraft(taken, { ...entry, symbol: "EURUSD" })).toMatchObject({ sl: "" });
});

test("what was half-typed waits behind an order that was refused elsewhere for want of a stop loss", () => {
  const typed: TypedOrder = { ...filled, sl: "1990", tp: "2020" };
  const refused = { symbol: "XAUUSD", side: "BUY", type: "market", refusedAt: "#/pasar" } as const;
  const drafted = withDraft(typed, refused);
  expect(drafted).toMatchObject({ sl: "", tp: "", before: typed });
  // The same draft applied twice must still point to the order first typed, not to the drafted
  // one. An untouched first order isn't worth keeping, as the next line checks.
  expect(withDraft(drafted, refused).before).toBe(typed);
  expect(withDraft(firstOrder(), refused).before).toBeUndefined();
});

test("a lot is no longer said to be worked out for a risk once it or its stop loss is another", () => {
  const insteadOf = { price: 2350, risk: 3 };
  const order = withDraft(filled, { symbol: "XAUUSD", side: "BUY", volume: 0.34, sl: 2341, insteadOf });
  // Giving the same lot again is no change, and a target has no part in the sizing.
  expect(withFields(order, { lot: order.lot, tp: "2400", touched: true }).insteadOf).toEqual(insteadOf);
  // Once the lot or stop differs, the risk falls to 0 while the price is kept; another kind drops
  // the whole note.
  for (const changed of [
    withFields(order, { lot: "5" }),
    withFields(order, { sl: "2300" }),
    withDraft(order, { symbol: "XAUUSD", sl: 2300 }),
  ])
    expect(changed.insteadOf).toEqual({ price: 2350, risk: 0 });
  expect(withFields(order, { kind: "market_sell" }).insteadOf).toBeUndefined();
});

test("why no lot is right is said until the order is another", () => {
  const noLot = [because("given_up")];
  const draft = { symbol: "XAUUSD", side: "BUY", type: "limit", price: 2310, sl: 2300, volume: 0, noLot } as const;
  const order = withDraft(filled, draft);
  expect(withFields(order, { lot: "", price: order.price, tp: "2400" })).toMatchObject({ lot: "", noLot });
  // Each of these would lead to another sizing, so the old reasons no longer hold.
  for (const changed of [{ lot: "0,01" }, { sl: "2309" }, { price: "2301" }, { kind: "market_buy" }] as const)
    expect(withFields(order, changed).noLot).toBeUndefined();
});

test("another symbol takes every price, the lot and the order's end away, the same one nothing", () => {
  // toBe asks for the very same object, not an equal one.
  expect(withSymbol(filled, filled.symbol)).toBe(filled);
  const shares = withLot(filled, "12");
  expect(withSymbol(shares, "BTCUSD")).toEqual({ ...firstOrder(), symbol: "BTCUSD" });
});

test("until one is given, the lot is the least that the symbol allows", () => {
  // An unknown least lot and one of 0.001 both leave 0,01; a least lot of 1 raises it.
  expect([undefined, 0.001, 1].map((least) => withLeastLot(filled, least).lot)).toEqual(["0,01", "0,01", "1"]);
  // A lot that was given stays, even below the least.
  expect(withLeastLot(withLot(filled, "0,5"), 1).lot).toBe("0,5");
});

test("an expert's version is compared by whole numbers", () => {
  // Read as a decimal, 1.3 would be above 1.27, but its second part is 3 against 27. For the same
  // reason 1.100 passes. No version at all fails.
  const passing = ["1.27", "1.3", "2.0", "1.100", null].map((version) => eaVersionAtLeast(version, "1.27"));
  expect(passing).toEqual([true, false, true, true, false]);
});
