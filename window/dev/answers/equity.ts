/*
 * Draws an equity curve of 120 daily points once at load and returns it with mostly fixed
 * statistics.
 */
import type { ToolAnswers } from "../fake-api.ts";

const POINTS = 120;
const now = Date.now();

const curve = Array.from({ length: POINTS }, (_, i) => {
  const balance = Math.round(9400 + 6 * i + 140 * Math.sin(i / 9));
  // Swings between about -95 and 15, which is why worst_floating says -95; change both together.
  const floating = Math.round(-40 + 55 * Math.sin(i / 2));
  const equity = balance + floating;
  // Oldest first: index 0 is 119 days back and the last point is now. The answer's own "now" lies
  // a minute later, after the curve's end.
  const time = new Date(now - (POINTS - 1 - i) * 86_400_000).toISOString();
  return { time, balance, equity, equity_low: equity, floating, open_lots: 0.1 };
});

export const tools: ToolAnswers = {
  get_equity_curve: () => ({
    currency: "USD",
    timeframe: "D1",
    note: "",
    now: { ...curve[POINTS - 1], time: new Date(now + 60_000).toISOString(), drawdown: 0, drawdown_pct: 0 },
    stats: {
      max_drawdown: 238,
      max_drawdown_pct: 2.4,
      max_drawdown_time: null,
      peak_before_drawdown: null,
      paid_since_peak: 0,
      min_equity: Math.min(...curve.map(({ equity }) => equity)),
      min_equity_time: null,
      worst_floating: -95,
      worst_floating_time: null,
      max_open_lots: 0.1,
    },
    balance_drawdown: { amount: 131, pct: 1.3 },
    unvalued_symbols: [],
    warnings: [],
    recorded: { count: 0, since: null, min_equity: null, min_equity_time: null },
    curve,
  }),
};
