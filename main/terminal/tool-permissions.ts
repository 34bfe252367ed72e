import { ORDER_TOOLS, READ_TOOLS, SENDING_TOOLS } from "../../core/tools/rights.ts";

/** Claude Code's own name of a tool of the server "zuv". */
const named = (tool: string): string => `mcp__zuv__${tool}`;

export function toolPermissions(auto: boolean): { allow: string[]; deny: string[] } {
  return auto
    ? { allow: [...READ_TOOLS, ...ORDER_TOOLS].map(named), deny: [] }
    : { allow: [...READ_TOOLS].map(named), deny: [...SENDING_TOOLS].map(named) };
}
