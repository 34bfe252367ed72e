/*
 * Checks which changes of the default risk limits count as looser for an account, and how they are
 * worded. Each table row lays a small change over `LIMITS`, optionally with limits of the
 * account's own, which shield it from new defaults.
 */
import { expect, test } from "vitest";
import { setLang } from "../../shared/i18n/t.ts";
import type { RiskLimits, RiskOverride } from "../../shared/risk.ts";
import { loosenedText, loosensFor } from "./looser-limits.ts";

// The last test expects Indonesian text, so the language is fixed before any is made.
setLang("id");
const LIMITS: RiskLimits = {
  max_lot_per_order: 0.01,
  max_assistant_entries: 10,
  allowed_symbols: ["XAUUSD", "EURUSD"],
  manage_foreign_positions: false,
  max_daily_loss_usd: 50,
  max_risk_per_trade_usd: null,
  max_spread_points: 40,
  trading_hours_wib: "20:00-04:00",
  news_block_minutes: 30,
  max_orders_per_hour: null,
  confirm_ttl_seconds: 300,
  max_deviation_points: 500,
};

// The hours start from a window of 480 minutes across midnight. 23:00-03:00 begins 180 later and
// lasts 240, so it ends at 420, inside. 23:00-05:00 ends at 180 + 360 = 540, outside, and so is
// looser.
test.each<[boolean, Partial<RiskLimits>, RiskOverride?]>([
  [false, {}],
  [true, { max_lot_per_order: 1 }],
  [false, { max_lot_per_order: 1 }, { max_lot_per_order: 0.01 }],
  [true, { max_lot_per_order: 1, max_spread_points: 50 }, { max_lot_per_order: 0.01 }],
  [false, { max_lot_per_order: 0.005, max_risk_per_trade_usd: 10 }],
  [true, { max_daily_loss_usd: null }],
  [true, { news_block_minutes: null }],
  [false, { news_block_minutes: 60 }],
  [true, { allowed_symbols: ["XAUUSD", "BTCUSD"] }],
  [false, { allowed_symbols: ["EURUSD"] }],
  [true, { trading_hours_wib: null }],
  [false, { trading_hours_wib: "23:00-03:00" }],
  [true, { trading_hours_wib: "23:00-05:00" }],
  [true, { trading_hours_wib: "19:00-23:00" }],
  [true, { trading_hours_wib: "08:00-08:00" }],
])("looser: %s, after %j for an account with %j of its own", (looser, change, own = {}) => {
  expect(loosensFor(own, LIMITS, { ...LIMITS, ...change })).toBe(looser);
});

// Two changes must stay out of the text: the lot limit, because the account has its own, and the
// spread, because 40 to 20 is tighter.
test("who is asked about looser limits reads which ones, and what they become", () => {
  const change = { allowed_symbols: ["EURUSD", "BTCUSD", "USDJPY"], manage_foreign_positions: true };
  const after = { ...LIMITS, ...change, max_daily_loss_usd: null, max_spread_points: 20, max_lot_per_order: 1 };
  expect(loosenedText({ max_lot_per_order: 0.02 }, LIMITS, after)).toBe(
    "Rugi harian maks. (USD) 50 → Tanpa batas, Simbol diizinkan + BTCUSD + USDJPY, Kelola juga entry manual dan milik EA lain",
  );
});
