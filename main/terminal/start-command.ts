import { join } from "node:path";
import type { AiCli } from "../../shared/ai-clients.ts";
import { quotePosix, quotePowershell } from "../ai-clients/quoting.ts";
import type { ShimCommand } from "../ai-clients/shim-command.ts";
import { cutText } from "../cut-text.ts";
import { CLAUDE_SETTINGS_FILE, MCP_FILE } from "./workspace.ts";

/** Room for the 1,000 characters of a scheduled prompt, and its title. */
const MAX_PROMPT = 1100;

/** One line, which an AI program or a shell takes as it stands. */
export function cleanPrompt(prompt: string): string {
  const line = prompt
    // biome-ignore lint/suspicious/noControlCharactersInRegex: a control character typed into a terminal is a command
    .replace(/[\u0000-\u001f\u007f]+/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  return cutText(line, MAX_PROMPT);
}

/**
 * Nobody knows which shell is in front, and within quotes fish, Elvish and tcsh each read one of these in a way of their
 * own: they would run what stands behind it.
 */
const LIKE: Record<string, string> = { "'": "`", "\\": "/", "!": "." };
const forAnyShell = (request: string): string => request.replace(/['\\!]/g, (sign) => LIKE[sign]);

/** What is typed into a session to start an AI program with the tools of the workspace. */
export function startCommand(
  agent: AiCli,
  workspace: string,
  shim: ShimCommand,
  platform: NodeJS.Platform,
  prompt = "",
): string {
  const quote = platform === "win32" ? quotePowershell : quotePosix;
  // With its dash in front, a request would be taken for an option.
  const clean = cleanPrompt(prompt).replace(/^-/, " -");
  const request = platform === "win32" ? clean : forAnyShell(clean);
  const asked = request ? [quote(request)] : [];
  switch (agent) {
    case "claude": {
      const files = { "--mcp-config": MCP_FILE, "--settings": CLAUDE_SETTINGS_FILE };
      const options = Object.entries(files).flatMap(([option, file]) => [option, quote(join(workspace, file))]);
      return ["claude", ...options, ...asked].join(" ");
    }
    case "codex":
      return ["codex", ...codexServer(shim, platform).flatMap((line) => ["-c", quote(line)]), ...asked].join(" ");
    case "gemini":
    case "qwen":
      return [agent, ...(request ? ["-i", ...asked] : [])].join(" ");
  }
}

/** Codex reads no settings in the workspace: its server is named at the start, in TOML. */
function codexServer({ command, args, env }: ShimCommand, platform: NodeJS.Platform): string[] {
  const text = (value: string) => (platform === "win32" && !value.includes("'") ? `'${value}'` : JSON.stringify(value));
  const variables = Object.entries(env).map(([name, value]) => `${name} = ${text(value)}`);
  return [
    `mcp_servers.zuv.command=${text(command)}`,
    `mcp_servers.zuv.args=[${args.map(text).join(", ")}]`,
    `mcp_servers.zuv.env={ ${variables.join(", ")} }`,
  ];
}
