/** An account's risk limits. Money is in US dollars whatever the account's currency; null switches a limit off. */
export interface RiskLimits {
  max_lot_per_order: number;
  max_assistant_entries: number;
  /** Base names; the account's own suffix is added when they are resolved. */
  allowed_symbols: string[];
  manage_foreign_positions: boolean;
  max_daily_loss_usd: number | null;
  max_risk_per_trade_usd: number | null;
  max_spread_points: number | null;
  /** "HH:MM-HH:MM" in UTC+7; the range may cross midnight. */
  trading_hours_wib: string | null;
  news_block_minutes: number | null;
  max_orders_per_hour: number | null;
  confirm_ttl_seconds: number;
  max_deviation_points: number;
}

/** Where one account differs from the default limits. */
export type RiskOverride = Partial<Omit<RiskLimits, "manage_foreign_positions">>;

export interface AccountRisk {
  override: RiskOverride;
  effective: RiskLimits;
}
