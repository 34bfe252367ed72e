import type { Runtime } from "../runtime.ts";
import type { ToolServer } from "./server.ts";
import { registerAuditTool } from "./trade/audit.ts";
import { registerBundleTools } from "./trade/bundles.ts";
import { registerPauseTools } from "./trade/pause.ts";
import { registerPreviewTools } from "./trade/previews.ts";
import { registerSendingTools } from "./trade/sending.ts";

/** The tools that reach the broker without a further question. Who may only prepare orders doesn't get them. */
export const SENDING_TOOLS: readonly string[] = [
  "confirm_trade",
  "quick_order",
  "close_all_now",
  "place_bracket_order",
  "set_conditional_order",
  "guard_move_stop",
  "guard_close_position",
];

/** Previewing, confirming, pausing and auditing trades; all of it through the guard of the call's account. */
export function registerTradeTools(server: ToolServer, rt: Runtime): void {
  registerPreviewTools(server, rt);
  registerBundleTools(server, rt);
  registerSendingTools(server, rt);
  registerPauseTools(server, rt);
  registerAuditTool(server, rt);
}
