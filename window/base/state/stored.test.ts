/*
 * Runs stores from `stored` and `storedBy` against fake storages, and compares what they answer
 * with the raw text under their keys. Both storages are empty when a test begins, and a text put
 * straight into one of the maps is what a store finds at its next look. The signals by key aren't
 * renewed, so a listener outlasts its test.
 */
import { beforeEach, expect, expectTypeOf, test, vi } from "vitest";
import { z } from "zod";
import { clamped, fields, listOf } from "./schemas.ts";
import { stored, storedBy } from "./stored.ts";
import { fakeStorage } from "./testing.ts";

let local: Map<string, string>;
let session: Map<string, string>;
beforeEach(() => {
  local = fakeStorage();
  session = fakeStorage("sessionStorage");
});

// The fallback picks the form: beside "" the text 1 is written bare, beside `true` the value
// `false` becomes 0, and beside `undefined` an object becomes JSON.
test.each<[unknown, z.ZodType, unknown, string]>([
  ["log", z.enum(["normal", "log"]), "normal", "log"],
  ["1", z.string(), "", "1"],
  [false, z.boolean(), true, "0"],
  [true, z.boolean(), false, "1"],
  [0.25, z.number(), 0.5, "0.25"],
  [{ a: ["x"] }, z.object({ a: z.array(z.string()) }).optional(), undefined, '{"a":["x"]}'],
])("%j is written in its form and read back at the next start", (value, schema, fallback, text) => {
  expect(stored("zuv.k", schema, fallback).set(value)).toBe(true);
  expect(local.get("zuv.k")).toBe(text);
  expect(stored("zuv.k", schema, fallback).get()).toEqual(value);
});

// "toString" finds an inherited function in the flag table, which `z.boolean()` refuses.
test.each<[string, z.ZodType, unknown]>([
  ["LOG", z.enum(["normal", "log"]), "normal"],
  ["yes", z.boolean(), true],
  ["toString", z.boolean(), false],
  ["0.99", z.number().max(0.95), 0.5],
  ["{", z.array(z.string()), ["XAUUSD"]],
])("a stored %s gives the fallback", (text, schema, fallback) => {
  local.set("zuv.k", text);
  expect(stored("zuv.k", schema, fallback).get()).toBe(fallback);
});

test("records fall back field by field, lists entry by entry", () => {
  const look = stored(
    "zuv.k",
    fields({ on: z.boolean().catch(true), pad: clamped(0, 40).catch(6), stars: listOf(z.string(), ["M5"]) }),
  );
  expectTypeOf(look.get()).toEqualTypeOf<{ on: boolean; pad: number; stars: string[] }>();
  local.set("zuv.k", "[1]");
  expect(look.get()).toEqual({ on: true, pad: 6, stars: ["M5"] });
  // 99 is pulled down to 40 rather than replaced by 6; 7 drops out of its list, and `old` out of
  // the record.
  local.set("zuv.k", '{"on":"no","pad":99,"stars":["H1",7,"D1"],"old":1}');
  expect(look.get()).toEqual({ on: true, pad: 40, stars: ["H1", "D1"] });
  // React compares snapshots by identity, so an unchanged text has to give the same object.
  expect(look.get()).toBe(look.get());
  look.patch({ on: false });
  expect(local.get("zuv.k")).toBe('{"on":false,"pad":40,"stars":["H1","D1"]}');
});

test("a write that fails says so, and the change holds for this window", () => {
  local.set("zuv.k", "1");
  const count = stored("zuv.k", z.number(), 0);
  const heard = vi.fn();
  count.subscribe(heard);
  vi.spyOn(localStorage, "setItem").mockImplementation(() => {
    throw new Error("full");
  });
  expect(count.update((n) => n + 1)).toBe(false);
  // The store notes the old text "1" beside the new value 2; while the storage still says "1",
  // `get` doesn't parse it again.
  expect([count.get(), local.get("zuv.k"), heard.mock.calls.length]).toEqual([2, "1", 1]);
});

test("each symbol has its own value, and whoever names the same key hears of a change", () => {
  const lotOf = storedBy((symbol: string) => `zuv.lot.${symbol}`, z.string(), "", { form: "json" });
  const heard = vi.fn();
  stored("zuv.lot.EURUSD", z.string(), "").subscribe(heard);
  lotOf("EURUSD").set("0,05");
  lotOf("XAUUSD").set("1");
  expect(lotOf("EURUSD")).toBe(lotOf("EURUSD"));
  expect([local.get("zuv.lot.EURUSD"), lotOf("GBPUSD").get(), heard.mock.calls.length]).toEqual(['"0,05"', "", 1]);
});

test("what is handed over for the session is taken once", () => {
  const tab = stored("zuv.auto.tab", z.string(), "", { session: true });
  tab.set("pt");
  expect([session.size, local.size]).toEqual([1, 0]);
  // Worked out from left to right, so the size is the one after both takes.
  expect([tab.take(), tab.take(), session.size]).toEqual(["pt", "", 0]);
});
