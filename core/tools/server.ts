import type { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { RequestHandlerExtra } from "@modelcontextprotocol/sdk/shared/protocol.js";
import type { ServerNotification, ServerRequest } from "@modelcontextprotocol/sdk/types.js";
import { z } from "zod";
import { errorResult, type ToolResult } from "./result.ts";

export type ToolExtra = RequestHandlerExtra<ServerRequest, ServerNotification>;
export type ToolShape = Record<string, z.ZodType>;
type ToolInput<Shape extends ToolShape> = z.infer<z.ZodObject<Shape>>;

interface ToolSpec<Shape extends ToolShape> {
  title: string;
  /** AI callers steer by these words. */
  description: string;
  inputSchema?: Shape;
}

/** A handler whose input is checked elsewhere. */
export type ToolHandler = (input: Record<string, unknown>, extra: ToolExtra) => ToolResult | Promise<ToolResult>;

/** Where tools are registered. Handlers run on checked input, and may throw: the caller then gets the message. */
export interface ToolServer {
  registerTool<Shape extends ToolShape = Record<never, never>>(
    name: string,
    spec: ToolSpec<Shape>,
    handler: (input: ToolInput<Shape>, extra: ToolExtra) => ToolResult | Promise<ToolResult>,
  ): void;
}

export function toolServerOf(server: Pick<McpServer, "registerTool">): ToolServer {
  return {
    registerTool(name, spec, handler) {
      // A field that no tool knows is refused, not dropped: an order with "stop_loss" for "sl" would go without a stop.
      const inputSchema = z.strictObject(spec.inputSchema ?? {});
      const { title, description } = spec;
      const call = handler as ToolHandler;
      server.registerTool(name, { title, description, inputSchema }, async (input, extra) => {
        try {
          return await call(input, extra);
        } catch (error) {
          return errorResult(error);
        }
      });
    },
  };
}
