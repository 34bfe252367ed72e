import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js";

const WHAT_TO_DO =
  "Buka aplikasi Zuvara, pastikan EA terhubung, lalu sambungkan ulang server MCP ini (di Claude Code: /mcp; di Claude Desktop: tutup dan buka lagi).";

/** Stands in for the program until the client hangs up: one tool, which tells the AI why there are no others. */
export async function serveReason(reason: string): Promise<void> {
  const server = new McpServer({ name: "rizod-ivava", version: "0.7.0" });
  server.registerTool(
    "zuvara_app_status",
    {
      title: "Zuvara status",
      description: "The trading tools are not available right now. Call this to learn why and what the user should do.",
    },
    () => ({ content: [{ type: "text", text: `${reason} ${WHAT_TO_DO}` }] }),
  );
  await server.connect(new StdioServerTransport());
}
