import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { z } from "zod";
import type { Runtime } from "../runtime.ts";
import { accountAware } from "./account-aware.ts";
import { TOOLS } from "./families.ts";
import { errorResult, jsonResult } from "./result.ts";

export function registerTools(server: Pick<McpServer, "registerTool">, rt: Runtime): void {
  for (const tool of TOOLS) {
    const { name, title, description } = tool;
    const { input, run } = accountAware(tool, rt);
    // A field that no tool knows is refused, not dropped: an order with "stop_loss" for "sl" would go without a stop.
    server.registerTool(name, { title, description, inputSchema: z.strictObject(input) }, async (args, call) => {
      try {
        return jsonResult(await run(args, call));
      } catch (error) {
        return errorResult(error);
      }
    });
  }
}
