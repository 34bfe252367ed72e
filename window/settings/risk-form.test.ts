/*
 * Checks the way of the risk limits through the form: from saved limits to texts, and back to the
 * limits that are sent. Further tests cover the texts about changes and refusals, and the reading
 * of what was typed earlier. They share one saved set and the form made of it, which `numbers`
 * copies instead of changing.
 */
import { expect, test } from "vitest";
import { riskLimitsSchema } from "../../core/risk/limits.ts";
import { setLang } from "../../shared/i18n/t.ts";
import { changesText, isRefused, limitsOf, type RiskForm, riskErrorText, riskForm, typedLimits } from "./risk-form.ts";

// The expected labels and the decimal comma depend on the language.
setLang("id");
const saved = riskLimitsSchema.parse({
  max_lot_per_order: 0.1,
  max_assistant_entries: 5,
  allowed_symbols: ["XAUUSD"],
  max_daily_loss_usd: 100,
  trading_hours_wib: "22:00-06:00",
});
const form = riskForm(saved);
/**
 * Replaces only the named texts, so a refusal in a test comes from the field it changed.
 */
const numbers = (changed: Partial<RiskForm["numbers"]>) => ({ ...form, numbers: { ...form.numbers, ...changed } });

test("what nobody changed is sent as it was", () => {
  expect(limitsOf(form)).toEqual(saved);
  expect(isRefused(saved)).toBe(false);
});

test("only an empty optional field lifts a limit; what is no number is refused", () => {
  // Spaces alone count as empty.
  expect(limitsOf(numbers({ max_daily_loss_usd: "  " })).max_daily_loss_usd).toBeNull();
  // Each entry breaks one rule: "5" is under the minimum of 30, "2,5" isn't whole, and `to` equal
  // to `from` becomes "22:00-".
  for (const wrong of [
    numbers({ max_daily_loss_usd: "1oo" }),
    numbers({ max_daily_loss_usd: "0" }),
    numbers({ max_lot_per_order: "" }),
    numbers({ max_spread_points: "-" }),
    numbers({ max_deviation_points: "many" }),
    numbers({ confirm_ttl_seconds: "5" }),
    numbers({ max_assistant_entries: "2,5" }),
    numbers({ max_daily_loss_usd: "0x10" }),
    { ...form, to: "" },
    { ...form, to: form.from },
    { ...form, symbols: [] },
  ]) {
    // The schema and `isRefused` must agree, as the form relies on the latter to foresee a
    // refusal.
    expect(riskLimitsSchema.safeParse(limitsOf(wrong)).success).toBe(false);
    expect(isRefused(limitsOf(wrong))).toBe(true);
  }
  expect(limitsOf(numbers({ max_lot_per_order: "0,25" })).max_lot_per_order).toBe(0.25);
  // Here the dot groups thousands, since a decimal comma follows. Alone, as in "1.000" further
  // down, it makes the text unreadable.
  expect(limitsOf(numbers({ max_daily_loss_usd: "1.500,50" })).max_daily_loss_usd).toBe(1500.5);
  expect(limitsOf({ ...form, from: "", to: "" }).trading_hours_wib).toBeNull();
});

// `String` writes a decimal dot, so this also covers the dot beside the comma.
test.each([0.5, 2.5])("a daily loss of %d USD is saved as it was typed", (usd) => {
  expect(limitsOf(numbers({ max_daily_loss_usd: String(usd) })).max_daily_loss_usd).toBe(usd);
});

test("who is asked whether they may be saved reads which limits would change, and from what", () => {
  const changed = { ...numbers({ max_lot_per_order: "5", max_daily_loss_usd: "" }), symbols: ["XAUUSD", "EURUSD"] };
  // Numbers come with old and new value, the symbols only by name.
  expect(changesText(form, changed)).toBe(
    "Lot per order: 0,1 menjadi 5, Rugi harian maks. (USD): 100 menjadi Tanpa batas, Simbol diizinkan",
  );
  expect(changesText(form, form)).toBe("");
});

test("a refusal names the fields as the form does", () => {
  // An index such as ".2" is dropped, and parts without a known field pass through as they are.
  expect(
    riskErrorText("max_spread_points: too small\nallowed_symbols.2: empty; something else: x; Aplikasi mati"),
  ).toBe(
    "Spread maks. (point): nilai tidak valid (bilangan bulat, minimal 1). Simbol diizinkan: nilai tidak valid (pilih minimal satu). something else: x. Aplikasi mati",
  );
  // Only "1.000" brings the added sentence; "0,1" and the empty text are readable.
  expect(riskErrorText("max_daily_loss_usd: too small", ["0,1", "", "1.000"])).toBe(
    "Rugi harian maks. (USD): nilai tidak valid (di atas 0). Tulis angka tanpa pemisah ribuan, misalnya 1000.",
  );
  expect(riskErrorText("max_lot_per_order: too small; news_block_minutes: too small")).toBe(
    "Lot per order: nilai tidak valid (minimal 0,01). Jeda sekitar berita besar (menit): nilai tidak valid (1 sampai 720)",
  );
});

test("what was typed into the form is read again as it was, and anything else isn't", () => {
  const typed = { numbers: { max_daily_loss_usd: "50" }, from: "08:00", foreign: true };
  // Passing through JSON stands for being stored and read again.
  expect(typedLimits.parse(JSON.parse(JSON.stringify(typed)))).toEqual(typed);
  expect(typedLimits.safeParse({ numbers: { unknown: "50" } }).success).toBe(false);
});
