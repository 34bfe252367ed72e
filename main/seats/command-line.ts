/*
 * Builds what a session of the CLI is started with: the server entry and the permissions, which
 * the caller writes to files, and the arguments that point to those files by path.
 */
import type { ShimCommand } from "../ai-clients/shim-command.ts";

/** What a desk's session calls this program. */
export const TEAM_MCP = "zuv";

/** The CLI's own tools; a desk's session gets none of them. */
const BUILT_INS = [
  "Bash",
  "PowerShell",
  "Read",
  "Write",
  "Edit",
  "NotebookEdit",
  "Glob",
  "Grep",
  "WebFetch",
  "WebSearch",
  "Task",
  "Agent",
  "Skill",
  "TodoWrite",
];

/**
 * The token is spread in last, so it wins over a ZUV_MCP_TOKEN in the shim's own env.
 */
export const mcpConfig = ({ command, args, env }: ShimCommand, token: string) => ({
  mcpServers: { [TEAM_MCP]: { command, args, env: { ...env, ZUV_MCP_TOKEN: token } } },
});

/**
 * The tool get_team_case is allowed as mcp__zuv__get_team_case.
 */
export const cliSettings = (tools: readonly string[]) => ({
  permissions: { allow: tools.map((tool) => `mcp__${TEAM_MCP}__${tool}`), deny: BUILT_INS },
});

export const cliArgs = (run: { model: string; mcpFile: string; settingsFile: string; systemPrompt: string }) => [
  "-p",
  ...["--output-format", "stream-json"],
  "--verbose",
  "--no-session-persistence",
  ...["--model", run.model],
  ...["--mcp-config", run.mcpFile],
  "--strict-mcp-config",
  ...["--settings", run.settingsFile],
  ...["--tools", ""],
  ...["--permission-mode", "dontAsk"],
  "--disable-slash-commands",
  ...["--system-prompt", run.systemPrompt],
];
