/*
 * Builds the texts with which a user joins an AI client to the shim: a shell command where the
 * client has one, and a snippet for its configuration file. Both come from the same ShimCommand,
 * which is quoted for the platform's shell on the way to a command and written unquoted into JSON
 * or TOML. claudeLink gathers them for the window, beside the state of Claude Desktop's own link.
 */
import { homedir } from "node:os";
import { posix, win32 } from "node:path";
import type { AiClientLink, ClaudeLinkView } from "../../shared/ai-clients.ts";
import { claudeConfigPath, ENTRY, linkStatus } from "./claude-desktop.ts";
import { quoteFor } from "./quoting.ts";
import type { ShimCommand } from "./shim-command.ts";

/** Ends a command's options. PowerShell, which most users on Windows paste into, swallows a "--" without quotes. */
const endOfOptions = (platform: NodeJS.Platform): string => (platform === "win32" ? '"--"' : "--");

/** The words of a command line that starts the shim, and the options that name its variables. */
function words({ command, args, env }: ShimCommand, platform: NodeJS.Platform) {
  const quote = quoteFor(platform);
  // A pair that matches goes in without quotes. The backslash is plain only on Windows, since a
  // POSIX shell takes it for an escape; a blank in a path brings the quotes on both.
  const plain = platform === "win32" ? /^[\w./\\:=-]+$/ : /^[\w./:=-]+$/;
  const variables = Object.entries(env).map(([name, value]) => `${name}=${value}`);
  return {
    start: [command, ...args].map(quote).join(" "),
    variables: (option: string) =>
      variables.flatMap((word) => [option, plain.test(word) ? word : quote(word)]).join(" "),
  };
}

/**
 * Leaves out empty parts, so a shim without variables makes no double blank in the command.
 */
const line = (...parts: string[]): string => parts.filter((part) => part !== "").join(" ");

export function claudeCodeCommand(shim: ShimCommand, platform: NodeJS.Platform = process.platform): string {
  const { start, variables } = words(shim, platform);
  return line("claude mcp add", ENTRY, variables("-e"), endOfOptions(platform), start);
}

/**
 * The shim is spread last, so its command, args and env win over a key of that name in extra.
 */
const manualJson = (shim: ShimCommand, extra: Record<string, string> = {}): string =>
  JSON.stringify({ mcpServers: { [ENTRY]: { ...extra, ...shim } } }, null, 2);

function manualToml({ command, args, env }: ShimCommand): string {
  // TOML's basic strings escape quotes and backslashes as JSON does, so a Windows path comes out
  // right.
  const text = (value: string) => JSON.stringify(value);
  const variables = Object.entries(env).map(([name, value]) => `${name} = ${text(value)}`);
  return [
    `[mcp_servers.${ENTRY}]`,
    `command = ${text(command)}`,
    `args = [${args.map(text).join(", ")}]`,
    ...(variables.length > 0 ? ["", `[mcp_servers.${ENTRY}.env]`, ...variables] : []),
  ].join("\n");
}

/** Ready setups for other AI clients; their files are their users' to change. */
export function otherAiLinks(
  shim: ShimCommand,
  platform: NodeJS.Platform = process.platform,
  home: string = homedir(),
): AiClientLink[] {
  const { start, variables } = words(shim, platform);
  // Follows the platform argument, not the running system, so that paths and quotes in one result
  // agree.
  const { join } = platform === "win32" ? win32 : posix;
  return [
    {
      id: "codex",
      name: "Codex CLI",
      command: line("codex mcp add", ENTRY, variables("--env"), endOfOptions(platform), start),
      file: join(home, ".codex", "config.toml"),
      snippet: manualToml(shim),
    },
    {
      id: "gemini",
      name: "Gemini CLI",
      command: line("gemini mcp add -s user", variables("-e"), ENTRY, start),
      file: join(home, ".gemini", "settings.json"),
      snippet: manualJson(shim),
    },
    {
      id: "cursor",
      name: "Cursor",
      command: null,
      file: join(home, ".cursor", "mcp.json"),
      snippet: manualJson(shim, { type: "stdio" }),
    },
    { id: "other", name: "", command: null, file: null, snippet: manualJson(shim) },
  ];
}

/** All that the window shows of the ways in for AI clients outside; `clients` are connected now. */
export function claudeLink(shim: ShimCommand, clients: number): ClaudeLinkView {
  const place = claudeConfigPath();
  return {
    desktop: linkStatus(place, shim),
    configFile: place.file,
    codeCommand: claudeCodeCommand(shim),
    manualJson: manualJson(shim),
    clients,
    others: otherAiLinks(shim),
  };
}
