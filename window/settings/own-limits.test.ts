import { expect, test } from "vitest";
import { riskLimitsSchema } from "../../core/risk/limits.ts";
import { setLang } from "../../shared/i18n/t.ts";
import { followedForm, isEaOutdated, ownForm, ownLimits } from "./own-limits.ts";

setLang("id");
const effective = riskLimitsSchema.parse({
  max_lot_per_order: 0.1,
  max_assistant_entries: 5,
  allowed_symbols: ["XAUUSD"],
  max_spread_points: 30,
});
const form = ownForm({ override: {}, effective });
const typed = (changed: Partial<typeof form.texts>, override = {}) => ({
  risk: { override, effective },
  own: true,
  texts: { ...form.texts, ...changed },
});

test("an account's own limits keep what the card doesn't show", () => {
  const before = { allowed_symbols: ["EURUSD"], max_spread_points: 30 };
  expect(
    ownLimits(typed({ max_lot_per_order: "0,2", max_daily_loss_usd: "2,5", max_spread_points: "" }, before)),
  ).toEqual({
    own: {
      allowed_symbols: ["EURUSD"],
      max_lot_per_order: 0.2,
      max_assistant_entries: 5,
      max_daily_loss_usd: 2.5,
      max_risk_per_trade_usd: null,
      max_spread_points: null,
    },
  });
  expect(ownLimits(form)).toEqual({ own: null });
});

test.each([
  [{ max_lot_per_order: " " }, "Lot per order maks.: wajib diisi."],
  [{ max_daily_loss_usd: "1oo" }, "Rugi harian maks. (USD): isi dengan angka."],
  [{ max_daily_loss_usd: "1.000" }, "Rugi harian maks. (USD): isi dengan angka."],
  [{ max_assistant_entries: "2,5" }, "Entry asisten maks.: harus bilangan bulat."],
])("%o is refused before it is sent", (changed, error) => expect(ownLimits(typed(changed))).toEqual({ error }));

test("new default limits reach every field that nobody typed into", () => {
  const lower = { override: {}, effective: { ...effective, max_lot_per_order: 0.01, max_spread_points: 10 } };
  const { texts } = followedForm(typed({ max_spread_points: "25" }), lower);
  expect(texts).toMatchObject({ max_lot_per_order: "0,01", max_spread_points: "25", max_assistant_entries: "5" });
});

test.each([
  [null, true],
  ["1.9", true],
  ["0.99", true],
  ["1.27.1", false],
  ["2.0", false],
])("an expert of version %s is outdated: %s", (version, outdated) => expect(isEaOutdated(version)).toBe(outdated));
