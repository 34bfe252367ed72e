import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js";

const RECONNECT = "sambungkan ulang server MCP ini (di Claude Code: /mcp; di Claude Desktop: tutup dan buka lagi)";
const WHAT_TO_DO = `Buka aplikasi Zuvara, pastikan EA terhubung, lalu ${RECONNECT}.`;
const OPEN_NOW = `Aplikasi Zuvara sekarang sudah terbuka. Untuk memakai alat-alatnya, ${RECONNECT}.`;

/**
 * Stands in for the program until the client hangs up: one tool, which tells the AI why there are no others. `whyNot` looks
 * anew; it answers nothing once the program is there.
 */
export async function serveAlone(whyNot: () => Promise<string | undefined>): Promise<void> {
  const server = new McpServer({ name: "rizod-ivava", version: "0.7.0" });
  server.registerTool(
    "zuvara_app_status",
    {
      title: "Zuvara status",
      description: "The trading tools are not available right now. Call this to learn why and what the user should do.",
    },
    async () => {
      const reason = await whyNot();
      return { content: [{ type: "text", text: reason ? `${reason} ${WHAT_TO_DO}` : OPEN_NOW }] };
    },
  );
  await server.connect(new StdioServerTransport());
}
