/*
 * Checks what the catalogue lists, in which order and under which headings, and that the built-in
 * studies yield drawable samples.
 */
import { expect, test } from "vitest";
import { realistic } from "../../../core/studies/testing.ts";
import { findStudy, offeredStudies } from "../definitions.ts";
import { scriptStudyDefinition } from "../scripts/script-study.ts";
import { listing, type Section } from "./entries.ts";
import { sampleOf } from "./sample.ts";

const script = scriptStudyDefinition({ id: 1, name: "VWAP", code: "", status: null, created_at: "", updated_at: "" });
/**
 * "script:2" has no entry here, so the favourites must pass over it without failing.
 */
const shelf = { entries: [...offeredStudies(), script], fav: ["script:2", "rsi", "script:1", "sma"], recent: [] };
const listed = (section: Section, query = "") =>
  listing(shelf, section, query).groups.map(
    ({ heading, entries }) => `${heading}: ${entries.map(({ id }) => id).join(" ")}`,
  );

test.each([
  ["MA", "sma"],
  ["ob", "ob"],
  ["S&D", "sd"],
  ["%r", "wpr"],
  ["range true", "atr"],
])("the best match of %s is %s", (query, id) => {
  // The section is "fav", yet entries that aren't starred are found, since a query searches the
  // whole shelf.
  expect(listing(shelf, "fav", query).best?.id).toBe(id);
});

test("classic studies stand before advanced ones, and scripts last", () => {
  // The count in the heading covers scripts too: two built-in studies and one script make 3. A
  // search also puts classic and advanced studies under that one heading.
  expect(listed("pop", "vwap")).toEqual(["3 hasil: vwap vwapb", "Script saya: script:1"]);
  expect(listed("volume")).toEqual(["Klasik: vwap volume obv mfi force", "Sinyal dan alat lanjutan: vp vwapb"]);
  expect(listed("fav")).toEqual(["undefined: rsi sma", "Script saya: script:1"]);
  expect(listed("pop", "zzz")).toEqual([]);
});

test("every study has a sample that can be drawn, from thirty candles on, also in a flat market", () => {
  const candles = realistic(300);
  // Without any range or volume, a formula that divides by either would give NaN or Infinity in
  // the drawn path.
  const flat = candles.map((candle) => ({ ...candle, open: 1, high: 1, low: 1, close: 1, tick_volume: 0 }));
  const broken = offeredStudies().filter((def) =>
    [candles, candles.slice(-30), flat].some((bars) =>
      sampleOf(def, bars, {})!.some(({ d }) => /NaN|Infinity/.test(d)),
    ),
  );
  expect(broken.map(({ id }) => id)).toEqual([]);
  // One candle short of thirty, there is no sample at all.
  expect(sampleOf(findStudy("sma")!, candles.slice(-29), {})).toBeUndefined();
});
