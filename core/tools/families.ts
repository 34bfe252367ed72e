import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { Runtime } from "../runtime.ts";
import { accountAware } from "./account-aware.ts";
import { registerAccountTools } from "./accounts.ts";
import { registerMemoryTools } from "./memory.ts";
import { registerReadTools } from "./read.ts";
import { type ToolServer, toolServerOf } from "./server.ts";
import { registerTradeTools } from "./trade.ts";

type ToolFamily = (server: ToolServer, rt: Runtime) => void;

/** Every tool that there is. Callers see them in this order. */
const FAMILIES: readonly ToolFamily[] = [
  registerReadTools,
  registerAccountTools,
  registerTradeTools,
  registerMemoryTools,
];

export function registerFamilies(server: Pick<McpServer, "registerTool">, rt: Runtime): void {
  const tools = accountAware(toolServerOf(server), rt);
  for (const register of FAMILIES) register(tools, rt);
}
