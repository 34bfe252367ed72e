/*
 * Registers the tools for one runtime and answers the list request with those that were taken; a
 * failing tool gives an error result instead of a rejected call.
 */
import { ListToolsRequestSchema } from "@modelcontextprotocol/sdk/types.js";
import { asSeen } from "../../shared/one-line.ts";
import type { Runtime, ToolRegistry } from "../runtime.ts";
import { accountAware, inputOf } from "./account-aware.ts";
import { TOOLS } from "./families.ts";
import { listing } from "./listing.ts";
import { errorResult, jsonResult } from "./result.ts";

export function registerTools(registry: ToolRegistry, rt: Runtime): void {
  // The filter also does the registering: a tool is listed only if registerTool returns something
  // truthy.
  const offered = TOOLS.filter((tool) => {
    const run = accountAware(tool, rt);
    return registry.registerTool(tool.name, { inputSchema: inputOf(tool) }, async (args, call) => {
      try {
        return jsonResult(await run(asSeen(args), call));
      } catch (error) {
        return errorResult(error);
      }
    });
  });
  const tools = listing(offered);
  registry.server.setRequestHandler(ListToolsRequestSchema, () => ({ tools }));
}
