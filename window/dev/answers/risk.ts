/*
 * Answers the window's questions about risk limits from memory: one set of usual limits, and
 * overrides kept per account key. A save replaces what is held, and later reads, also through
 * `riskLimits()`, see the new values.
 */
import type { RiskLimits, RiskOverride } from "../../../shared/risk.ts";

let limits: RiskLimits = {
  max_lot_per_order: 0.5,
  max_assistant_entries: 20,
  allowed_symbols: ["XAUUSD", "EURUSD", "BTCUSD"],
  manage_foreign_positions: true,
  max_daily_loss_usd: 150,
  max_risk_per_trade_usd: null,
  max_spread_points: 45,
  trading_hours_wib: "08:00-23:00",
  news_block_minutes: null,
  max_orders_per_hour: null,
  confirm_ttl_seconds: 300,
  max_deviation_points: 500,
};
const own = new Map<string, RiskOverride>();

export const riskLimits = (): RiskLimits => limits;
const accountRisk = (key: string) => {
  // An account without an entry has an empty override, so its effective limits equal the usual
  // ones. With { max_spread_points: 30 } the spread's 45 becomes 30 and the rest stays.
  const override = own.get(key) ?? {};
  return { ok: true as const, data: { override, usual: limits, effective: { ...limits, ...override } } };
};

export const api = {
  riskGet: async () => ({ ok: true as const, data: limits }),
  riskSave: async (next: RiskLimits) => {
    if (next.allowed_symbols.length === 0) {
      return { ok: false as const, error: "allowed_symbols: Too small: expected array to have >=1 items" };
    }
    limits = next;
    return { ok: true as const, data: limits };
  },
  riskAccountGet: async (key: string) => accountRisk(key),
  riskAccountSave: async (key: string, override: RiskOverride | null) => {
    // Null clears an account's own limits.
    own.set(key, override ?? {});
    return accountRisk(key);
  },
};
