/*
 * Builds a full scan row for a symbol out of fixed figures, so a caller names just the fields it
 * cares about.
 */
import type { ScanRow } from "../../core/analysis/screener.ts";

/**
 * `fields` is spread last, so it overrides the defaults.
 */
export const scanned = (symbol: string, fields: Partial<ScanRow> = {}): ScanRow => ({
  symbol,
  ...{ bid: 100, ask: 100.1, spread_points: 10, change_pct: 0, atr: 1, atr_pct: 1, rsi: 50, adx: 20 },
  ...{ price_vs_ema20: "above", price_vs_ema50: "above", price_vs_ema200: "above", ema_alignment: "bullish" },
  ...{ regime: "ranging", direction: "up", strength: "weak", trade_allowed: true },
  ...{ rating: "neutral", rating_level: 2, rating_counts: { buy: 0, neutral: 1, sell: 0 } },
  ...fields,
});
