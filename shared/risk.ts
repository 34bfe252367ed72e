/** An account's risk limits. Money is in US dollars whatever the account's currency; null switches a limit off. */
export interface RiskLimits {
  /** Lots of any one order. */
  max_lot_per_order: number;
  /** Open positions plus pending orders that this program opened. */
  max_assistant_entries: number;
  /** Base names; the account's own suffix is found when they are resolved. */
  allowed_symbols: string[];
  /** False: only entries that this program opened may be closed, changed or cancelled. The same for every account. */
  manage_foreign_positions: boolean;
  max_daily_loss_usd: number | null;
  /** Loss at the stop of one order; when set, every order needs a stop. */
  max_risk_per_trade_usd: number | null;
  max_spread_points: number | null;
  /** "HH:MM-HH:MM" in UTC+7; the range may cross midnight. */
  trading_hours_wib: string | null;
  /** No new order this long before and after a high-impact release. */
  news_block_minutes: number | null;
  max_orders_per_hour: number | null;
  /** How long a preview can be confirmed. */
  confirm_ttl_seconds: number;
  /** Allowed slippage of market orders. */
  max_deviation_points: number;
  /** The user's own limits were lost, and these stand in: no new order leaves before the user has saved them. */
  unseen?: true;
}

/** What one account has of its own, also where the default limits are the same now. */
export type RiskOverride = Partial<Omit<RiskLimits, "manage_foreign_positions" | "unseen">>;

export interface AccountRisk {
  override: RiskOverride;
  /** The default limits, which all others follow. */
  usual: RiskLimits;
  effective: RiskLimits;
}
