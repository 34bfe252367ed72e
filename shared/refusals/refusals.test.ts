/*
 * Checks the table of refusal wordings as a whole, then single sentences made from it. The first
 * tests walk WORDINGS and the sources beside this file, so a newly added code is covered without a
 * test of its own. The later ones build a reason, by hand or with `because`, and match what
 * `toUser` returns, which also exercises number formatting and nested reasons.
 */
import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { because, toAi, toUser, WORDINGS } from "./refusals.ts";

const ENGLISH = /\b(the|is|are|was|were|not|of|and|with|must|can't|cannot|has|have|this|by|from)\b/i;

/**
 * A function is turned into its source text here, so `${level}` in a template counts as a name
 * just as `{level}` in a plain string does.
 */
const namesIn = (text: unknown) => new Set(String(text).match(/(?<=\{)\w+(?=\})/g));
/** What a text says by itself; of a function, the words that it puts around its facts. */
const wordsOf = (text: unknown) =>
  typeof text === "string"
    ? text
    : (String(text).match(/`[^`]*`|"[^"]*"/g) ?? []).join(" ").replace(/\$\{[^}]*\}/g, "");

test.each(Object.entries(WORDINGS))("%s is said in two languages, of the same facts", (_, { ai, id, en }) => {
  if (typeof id === "string" && typeof en === "string") {
    expect(namesIn(en)).toEqual(namesIn(id));
    // The AI's text may name more facts than the user's, but not fewer.
    if (typeof ai === "string" && ai !== "{words}")
      expect([...namesIn(ai)]).toEqual(expect.arrayContaining([...namesIn(id)]));
  }
  expect(wordsOf(id)).not.toMatch(ENGLISH);
});

test("no family takes another's code, and none is left out", () => {
  const sources = readdirSync(import.meta.dirname).filter((name) => !name.endsWith(".test.ts"));
  // Finds codes by layout: two spaces, the code, then `: wording`. An entry laid out otherwise is
  // not found, and the comparison below fails.
  const codes = sources.flatMap(
    (name) => readFileSync(`${import.meta.dirname}/${name}`, "utf8").match(/^ {2}\w+(?=: wording\b)/gm) ?? [],
  );
  // Spreading families into one object merges equal keys, while this list keeps both, so a code
  // defined twice makes the lengths differ.
  expect(codes.map((code) => code.trim()).sort()).toEqual(Object.keys(WORDINGS).sort());
});

test("a stored reason without the facts that its words need by now is still said", () => {
  for (const code of Object.keys(WORDINGS)) {
    // Wordings that throw on absent facts pass too, since `said` catches that and returns the
    // code.
    for (const facts of [{}, { why: "a text" }, undefined as never]) {
      expect([toAi({ code, facts }), toUser({ code, facts })]).toEqual([expect.any(String), expect.any(String)]);
    }
  }
});

test("the broker's own words within a reason end before the next sentence begins", () => {
  const why = [{ code: "as_it_came", facts: { words: "Trade is disabled" } }];
  expect(toUser({ code: "grid_target_waits", facts: { why } })).toContain("Trade is disabled. ZUV memasangnya");
});

test("rupiah are written as money, in a plain text as in a made one", () => {
  // Whole amounts are expected without decimals and others with two: 12000000 gives 12.000.000,
  // and 9999999.5 gives 9.999.999,50.
  const facts = { n: 1, total: 2, before: -1_699_792.6, result_at_sl: -2_020_353.1, currency: "IDR" };
  expect(toUser({ code: "grid_stops_loosened", facts })).toContain("dari −1.699.792,60 menjadi −2.020.353,10 IDR.");
  const beyond = { code: "stop_beyond_equity", facts: { loss: 12_000_000, equity: 9_999_999.5, currency: "IDR" } };
  expect(toUser(beyond)).toMatch(/ 12\.000\.000 IDR, .* 9\.999\.999,50 IDR\./);
});

test("dollars are written as money, too", () => {
  const facts = { limit: "max_daily_loss_usd", loss: 6.8, closed: 0, floating: -6.8, most: 5 };
  expect(toUser({ code: "day_loss_reached", facts })).toContain(
    "−6,80 USD (trade tertutup dan biaya 0 USD, floating −6,80 USD); batas rugi harian 5 USD.",
  );
});

// One code can open in two ways: against a call of 100, level 119 is "Hampir" and 94 is "Kena".
test.each([
  [because("near_margin_call", { level: 119, call: 100 }), /^Hampir margin call: .* tinggal 119%/],
  [because("near_margin_call", { level: 94, call: 100 }), /^Kena margin call: .* tinggal 94%/],
  [because("near_margin_call_in_money", { equity: 9.5, call: 10, currency: "USD" }), /^Kena .* 9,50 USD, .* 10 USD\./],
  [because("hedge_margin_grows", { level: 94, call: 100 }), /^Kena margin call: /],
  [because("level_too_close", { level: "SL", points: 100, distance: 1 }), /minimum broker 1 dalam harga \(100 point\)/],
])("%j is told by where it stands", (reason, told) => {
  expect(toUser(reason)).toMatch(told);
});

// Without `why`, the words come from `result` less its "skipped: " prefix; with it, from the
// reason, less its closing full stop.
test.each([
  ["skipped: trading by AI is paused", undefined, "(AI sedang dijeda): beli emas"],
  [
    "skipped: no such routine",
    [{ code: "given_up", facts: {} }],
    `(${toUser(because("given_up")).slice(0, -1)}): beli`,
  ],
  ["skipped: the team is not available", undefined, "(the team is not available): beli"],
])("a task that was left out tells why by itself: %s", (result, why, told) => {
  const facts = { number: 1, prompt: "beli emas", result, why, again: true };
  expect(toUser(because("task_left_out", facts))).toContain(`tidak berjalan pada waktunya ${told}`);
});
