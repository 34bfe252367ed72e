/*
 * Checks the logic behind an account's own limits without any window: building the form, turning
 * it into what is sent, spotting limits that get looser, and taking over limits saved elsewhere.
 * The cases share one set of parsed default limits and start from forms built on it.
 */
import { expect, test } from "vitest";
import { riskLimitsSchema } from "../../core/risk/limits.ts";
import { setLang } from "../../shared/i18n/t.ts";
import type { RiskOverride } from "../../shared/risk.ts";
import { followedForm, isEaOutdated, loosenedUnseen, type OwnForm, ownForm, ownLimits, ownText } from "./own-limits.ts";

// The expected texts below are Indonesian, so the language has to be set before any of them is
// made.
setLang("id");
const effective = riskLimitsSchema.parse({
  max_lot_per_order: 0.1,
  max_assistant_entries: 5,
  allowed_symbols: ["XAUUSD"],
  max_spread_points: 30,
});
/**
 * No override, so own is false and no field has a text: the account follows the defaults.
 */
const form = ownForm({ override: {}, usual: effective, effective });
/**
 * Lays the given texts over those that come from the override and marks the account as having its
 * own limits. A key given as undefined wipes the override's text, which means the field follows
 * the default again.
 */
const typed = (texts: OwnForm["texts"], override: RiskOverride = {}): OwnForm => {
  const risk = { override, usual: effective, effective };
  return { risk, own: true, texts: { ...ownForm(risk).texts, ...texts } };
};

test("an account's own limits keep what the card doesn't show, and those that are the default's now", () => {
  // The card has no field for allowed_symbols, so it must come through untouched. The 5 entries
  // equal the default and still stay the account's own; the emptied spread becomes null, no limit,
  // and not a missing key.
  const before = { allowed_symbols: ["EURUSD"], max_spread_points: 30, max_assistant_entries: 5 };
  expect(
    ownLimits(typed({ max_lot_per_order: "0,1", max_daily_loss_usd: "2,5", max_spread_points: "" }, before)),
  ).toEqual({
    own: {
      allowed_symbols: ["EURUSD"],
      max_lot_per_order: 0.1,
      max_assistant_entries: 5,
      max_daily_loss_usd: 2.5,
      max_spread_points: null,
    },
  });
  // Only its user lets a field follow the default limits again.
  expect(ownLimits(typed({ max_spread_points: undefined }, { max_spread_points: 30 }))).toEqual({ own: {} });
  expect(ownLimits(form)).toEqual({ own: null });
});

// One case for each refusal: empty where a value is required, not a number, and a fraction where a
// whole number is needed. "1.000" is refused instead of being taken for 1 or 1000.
test.each([
  [{ max_lot_per_order: " " }, "Lot per order maks.: wajib diisi."],
  [{ max_daily_loss_usd: "1oo" }, "Rugi harian maks. (USD): isi dengan angka."],
  [{ max_daily_loss_usd: "1.000" }, "Rugi harian maks. (USD): isi dengan angka."],
  [{ max_assistant_entries: "2,5" }, "Entry asisten maks.: harus bilangan bulat."],
])("%o is refused before it is sent", (changed, error) => expect(ownLimits(typed(changed))).toEqual({ error }));

test("an account that gives up limits of its own is told which get looser", () => {
  // Against the defaults, the lot goes from 0.03 to 0.1 and the daily loss from 60 to no limit,
  // both looser. The spread goes from 50 to 30, which is tighter and must not be named.
  const override = { max_lot_per_order: 0.03, max_spread_points: 50, max_daily_loss_usd: 60 };
  const own = ownForm({ override, usual: effective, effective: { ...effective, ...override } });
  const looser = "Lot per order 0,03 → 0,1, Rugi harian maks. (USD) 60 → Tanpa batas";
  expect(loosenedUnseen({ ...own, own: false }, false)).toBe(looser);
  // What is typed is seen, and needs no question, unless somebody else may have typed it.
  const typed = { ...own, texts: { ...own.texts, max_lot_per_order: "5", max_spread_points: "20" } };
  expect(loosenedUnseen(typed, false)).toBe("");
  // The same form, now compared in full: 5 lots are looser than 0.03, a spread of 20 is tighter
  // than 50, and the daily loss stays at 60.
  expect(loosenedUnseen(typed, true)).toBe("Lot per order 0,03 → 5");
});

test("new limits reach every field that nobody typed into", () => {
  const usual = { ...effective, max_lot_per_order: 0.01, max_spread_points: 10 };
  const override = { max_assistant_entries: 2 };
  const followed = followedForm(typed({ max_spread_points: "25" }), { override, usual, effective: usual });
  const shown = (["max_lot_per_order", "max_spread_points", "max_assistant_entries"] as const).map((field) =>
    ownText(followed, field),
  );
  // The lot follows the new default, the typed 25 survives the new 10, and the entries take the
  // new override of 2.
  expect(shown).toEqual(["0,01", "25", "2"]);
  // The untouched choice follows too: own was false before and after typing, so it takes the true
  // that the new override brings.
  expect(followedForm(form, { override, usual, effective: usual }).own).toBe(true);
});

// Versions compare part by part, not as decimals: 1.9 is older than 1.27. An unknown version
// counts as outdated, a newer one doesn't.
test.each([
  [null, true],
  ["1.9", true],
  ["0.99", true],
  ["1.27.1", false],
  ["2.0", false],
])("an expert of version %s is outdated: %s", (version, outdated) => expect(isEaOutdated(version)).toBe(outdated));
