import { z } from "zod";
import type { Runtime } from "../../runtime.ts";
import { jsonResult } from "../result.ts";
import type { ToolServer } from "../server.ts";
import { symbolText } from "../symbol-text.ts";
import { lots, side } from "./inputs.ts";

export function registerSendingTools(server: ToolServer, rt: Runtime): void {
  server.registerTool(
    "confirm_trade",
    {
      title: "Confirm and send a previewed trade",
      description:
        "Step 2: sends exactly what was previewed. In LIVE mode this is a real order with real money: call it only after the user has seen the preview and said yes. In DRY_RUN it only repeats the broker's validation. A token works once and expires.",
      inputSchema: { confirm_token: z.string().min(1) },
    },
    async ({ confirm_token }) => jsonResult(await rt.confirm(confirm_token)),
  );

  server.registerTool(
    "quick_order",
    {
      title: "Send a market order in one step",
      description:
        "A market order without SL or TP, checked against every limit and sent in the same call (no preview, no token), as the one-click buttons of the app do. The rules of confirm_trade apply: in LIVE mode it is a real order, so call it only when the user asked for exactly this order. For an order with a stop loss use preview_order.",
      inputSchema: { symbol: symbolText.describe("Symbol, e.g. XAUUSD"), side, volume: lots.describe("Lots") },
    },
    async (order) => jsonResult(await rt.account().guard.quickOpen(order)),
  );

  server.registerTool(
    "get_risk_budget",
    {
      title: "What is left of the risk limits",
      description:
        "The room that the limits leave right now, in one answer: entries, the day's result against the daily loss limit, orders in the last hour, trading hours, free margin and the AI pause, with can_open_now and the list of blockers. Read only. When can_open_now is false, stop planning new orders and tell the user why.",
    },
    async () => jsonResult(await rt.account().guard.budget()),
  );

  server.registerTool(
    "close_all_now",
    {
      title: "Close every position now",
      description:
        "The emergency exit: closes every position that the assistant may manage on the account in one call (preview and confirmation together, all closes sent at once). In LIVE mode these are real closing orders. Call it only when the user asked for it, or when a rule that the user gave says so. Pending orders are not cancelled.",
      inputSchema: { only_profit: z.boolean().optional().describe("Close only those that are in profit") },
    },
    async ({ only_profit }) => jsonResult(await rt.account().guard.closeAll(only_profit)),
  );
}
