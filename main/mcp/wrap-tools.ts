import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { ToolRegistry } from "../../core/runtime.ts";
import type { ToolResult } from "../../core/tools/result.ts";
import type { ToolExtra } from "../../core/tools/tool.ts";

export type { ToolRegistry };
export type ToolCall = (input: Record<string, unknown>, extra: ToolExtra) => ToolResult | Promise<ToolResult>;

/** A view of the server that puts `wrap` around each tool's handler. A tool for which it answers none stays away. */
export function wrapTools(
  server: ToolRegistry,
  wrap: (tool: string, call: ToolCall) => ToolCall | undefined,
): ToolRegistry {
  const register = (name: string, spec: object, handler: unknown) => {
    const call = wrap(name, handler as ToolCall);
    return call && server.registerTool(name, spec, call as never);
  };
  return { registerTool: register as McpServer["registerTool"], server: server.server };
}
