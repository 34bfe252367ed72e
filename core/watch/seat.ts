/*
 * Names the tools open to a watch's round, and carries the watch's id as text in the seat name,
 * from which it is read back out of the current call's source.
 */
import { type SeatName, sourceOf } from "../call/call.ts";

const WATCH_READS = [
  "get_symbol_info",
  "get_quotes",
  "get_candles",
  "get_indicators",
  "get_market_structure",
  "find_entry_zones",
  "get_market_regime",
  "get_technicals_rating",
  "get_spread_history",
  "get_positions",
  "get_pending_orders",
  "get_account_summary",
  "get_trade_limits",
  "get_risk_budget",
];

/** All that a round's session may call. */
export const WATCH_TOOLS = [...WATCH_READS, "report_watch_result"];

export const watchSource = (watchId: number): SeatName => `watch:${watchId}`;

/** The watch whose round is calling. */
export function watchCaller(): number | undefined {
  // The pattern spans the whole source, so "watch:12" gives 12, while another seat or no source
  // gives undefined.
  const id = /^watch:(\d+)$/.exec(sourceOf() ?? "")?.[1];
  return id === undefined ? undefined : Number(id);
}
