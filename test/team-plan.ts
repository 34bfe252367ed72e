import type { TeamPlan } from "../shared/team.ts";

/** With gold at 2000 and 10,000 USD it risks 100 USD on 0.1 lot. */
export const GOLD_PLAN: TeamPlan = {
  side: "BUY",
  order_type: "market",
  entry_from: 1999,
  entry_to: 2000,
  sl: 1990,
  tps: [2010, 2020],
  risk_percent: 1,
  reasoning: "The trend holds.",
  confidence: "medium",
  valid_minutes: 60,
};

/** Whether a "trade" command is a real new order. */
export const isOpening = (params: Record<string, unknown>) => params.action === "open" && params.dry === "0";
