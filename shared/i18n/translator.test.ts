import { beforeEach, expect, test } from "vitest";
import { makeTranslator } from "./translator.ts";

const { tText, setLang, getLang, locale } = makeTranslator([
  { Simpan: "Save", "{a} sampai {b}": "{a} to {b}" },
  { "Biaya $ {limit} dari {max}, {max}": "Cost $ {limit} of {max}, {max}" },
]);

beforeEach(() => setLang("en"));

test("looks up the exact text and keeps one without an entry", () => {
  expect(tText("Simpan")).toBe("Save");
  for (const text of ["simpan", "Simpan ", "constructor", "__proto__"]) expect(tText(text)).toBe(text);
  setLang("id");
  expect(tText("Simpan")).toBe("Simpan");
  expect(tText("{a} sampai {b}", { a: 1, b: 2 })).toBe("1 sampai 2");
});

test.each([
  ["a name without a value stays", "{a} sampai {b}", { a: 12000 }, "12000 to {b}"],
  ["only own values count", "{constructor} {toString}", {}, "{constructor} {toString}"],
  ["every occurrence is filled", "Biaya $ {limit} dari {max}, {max}", { limit: 5, max: 9 }, "Cost $ 5 of 9, 9"],
  ["a value is not read again", "{a} sampai {b}", { a: "{b}", b: "$& \\" }, "{b} to $& \\"],
  ["a lone brace is text", "{ {a} sampai {b", { a: 1, b: 2 }, "{ 1 sampai {b"],
  ["blanks in braces are no placeholder", "{ color } {1}", { color: "x", 1: "one" }, "{ color } one"],
])("fills placeholders: %s", (_, text, values, filled) => {
  expect(tText(text, values)).toBe(filled);
});

test("counts one thing in the singular", () => {
  const { tText, setLang } = makeTranslator([{ "{n} posisi": "{n} position{+s}", "{n} entry": "{n} entr{+ies}" }]);
  setLang("en");
  expect([0, 1, "1", 2].map((n) => tText("{n} posisi", { n }))).toEqual([
    "0 positions",
    "1 position",
    "1 position",
    "2 positions",
  ]);
  expect([1, 2].map((n) => tText("{n} entry", { n }))).toEqual(["1 entry", "2 entries"]);
});

test("knows two languages, and takes any other for Indonesian", () => {
  expect([getLang(), locale()]).toEqual(["en", "en-US"]);
  for (const lang of ["EN", "en-US", "", undefined]) {
    setLang("en");
    setLang(lang);
    expect([getLang(), locale()]).toEqual(["id", "id-ID"]);
  }
});
