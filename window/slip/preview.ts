import type { TradePreview } from "../../shared/orders.ts";

/** A level before and after; 0 where none is set. */
interface LevelChange {
  from: number;
  to: number;
}
export type Level = number | LevelChange | null | undefined;

export interface SlipLeg {
  n: number;
  type: string;
  price: number;
  volume: number;
  sl?: number | null;
  tp?: number | null;
}

/** The figures of all kinds of previews, as the risk guard gives them. Money is in the account's currency. */
interface PreviewFigures {
  /** The order in one line. */
  order?: string;
  warnings?: string[];
  /** "3 of 10" */
  entries_after?: string;
  broker_check?: { margin?: number } | string;

  entry_price?: number;
  trigger_price?: number;
  expires_at_server_time?: string;
  bid?: number;
  ask?: number;
  price?: LevelChange;
  sl?: Level;
  tp?: Level;
  spread_cost?: number;
  value_per_1_price_move?: number;
  loss_if_sl?: number | null;
  profit_if_tp?: number | null;
  result_at_sl?: number | null;
  result_at_tp?: number | null;

  opened_at?: number;
  price_now?: number;
  estimated_result?: number;

  break_even?: { when_price_reaches: number; stop_moves_to: number } | "off";
  trailing?: { starts_when_price_reaches: number; stop_follows_at_distance: number } | "off";

  legs?: SlipLeg[];
  total_volume?: number;
  average_price?: number;
  /** Null when an order of the grid has no stop loss. */
  loss_if_all_sl?: number | null;
  profit_if_all_tp?: number | null;
  basket_profit?: number | null;
  margin?: number;
  comment?: string;

  grid_action?: "modify" | "cancel" | "close" | "close_all";
  bulk_action?: "clear_sl" | "clear_tp" | "cancel_pending";
  grid_id?: number;
  scope?: { symbol: string | null; side: string | null; order_types?: string[] };
  positions?: number;
  orders?: number;
  left_out?: number;
  /** 0 removes the level, null leaves it. */
  new_sl?: number | null;
  new_tp?: number | null;
  steps?: string[];
}

export type SlipPreview = TradePreview<PreviewFigures>;

/** How many requests one confirmation sends; 0 for a single order. */
export function bundleStepCount({ legs, grid_action, bulk_action, steps }: SlipPreview): number {
  if (legs) return legs.length;
  return grid_action || bulk_action ? (steps?.length ?? 0) : 0;
}
