export type MarginState = "ok" | "caution" | "danger";

export interface MarginFigures {
  /** None while no margin is in use. */
  margin_level_pct: number | null;
  margin_call_level?: number | null;
  stop_out_mode?: string | null;
}

/** How near the broker's margin call is. A limit given in money can't be compared with a level in percent. */
export function marginState({ margin_level_pct, margin_call_level, stop_out_mode }: MarginFigures): MarginState {
  const limit = margin_call_level ?? 0;
  if (!margin_level_pct || limit <= 0 || (stop_out_mode ?? "percent") !== "percent") return "ok";
  return nearness(margin_level_pct, limit);
}

/** The same for the equity, where the broker gives that limit in money. */
export function equityState(account: MarginFigures & { equity: number }): MarginState {
  const limit = account.margin_call_level ?? 0;
  if (!account.margin_level_pct || limit <= 0 || account.stop_out_mode !== "money") return "ok";
  return nearness(account.equity, limit);
}

function nearness(figure: number, limit: number): MarginState {
  if (figure <= limit) return "danger";
  return figure <= 2 * limit ? "caution" : "ok";
}
