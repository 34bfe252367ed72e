import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { Runtime } from "../runtime.ts";
import { accountAware } from "./account-aware.ts";
import { registerAccountTools } from "./accounts.ts";
import { registerMemoryTools } from "./memory.ts";
import { registerAccountReads } from "./read/account.ts";
import { registerBridgeStatus } from "./read/bridge-status.ts";
import { registerCandleReads } from "./read/candles.ts";
import { registerSymbolReads } from "./read/symbols.ts";
import { registerTradeHistory } from "./read/trade-history.ts";
import { type ToolServer, toolServerOf } from "./server.ts";
import { registerAuditTool } from "./trade/audit.ts";
import { registerBundleTools } from "./trade/bundles.ts";
import { registerPauseTools } from "./trade/pause.ts";
import { registerPreviewTools } from "./trade/previews.ts";
import { registerSendingTools } from "./trade/sending.ts";

type ToolFamily = (server: ToolServer, rt: Runtime) => void;

/** Every tool that there is. Callers see them in this order. */
const FAMILIES: readonly ToolFamily[] = [
  registerBridgeStatus,
  registerAccountReads,
  registerSymbolReads,
  registerCandleReads,
  registerTradeHistory,
  registerAccountTools,
  registerPreviewTools,
  registerBundleTools,
  registerSendingTools,
  registerPauseTools,
  registerAuditTool,
  registerMemoryTools,
];

export function registerFamilies(server: Pick<McpServer, "registerTool">, rt: Runtime): void {
  const tools = accountAware(toolServerOf(server), rt);
  for (const register of FAMILIES) register(tools, rt);
}
