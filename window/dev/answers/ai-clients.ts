/*
 * Plays the part of the program that links AI clients, for the development pages. The scene picks
 * the style of paths and the first state, and viewOf builds the whole view from them. The current
 * view is kept in a module variable: connecting or disconnecting replaces it, and later status
 * calls report the new one.
 */
import type { ClaudeLinkState, ClaudeLinkView } from "../../../shared/ai-clients.ts";
import { scene } from "../fake-api.ts";

/* Scenes: Claude Desktop is "no-claude", "broken", "connected" or "needs-repair" · "mac" the paths of macOS, not Windows' */
const [HOME, SLASH, QUOTE, APP, CLAUDE] = scene("mac")
  ? ["/Users/rani", "/", "'", "/Applications/Zuvara.app/Contents", "Library/Application Support/Claude"]
  : ["C:/Users/rani", "\\", '"', "C:/Program Files/Zuvara", "AppData/Roaming/Claude"];
/**
 * Slashes inside the parts are turned as well: on Windows, HOME with ".codex/config.toml" becomes
 * C:\Users\rani\.codex\config.toml.
 */
const path = (...parts: string[]) => parts.join("/").replaceAll("/", SLASH);

const shim = { command: path(APP, "node"), args: [path(APP, "dist/shim.js")] };
/**
 * Each word is quoted by itself, since the Windows path holds a space and would otherwise fall
 * apart into two arguments.
 */
const words = [shim.command, ...shim.args].map((word) => QUOTE + word + QUOTE).join(" ");
const json = JSON.stringify({ mcpServers: { ZUV: shim } }, null, 2);
/**
 * JSON.stringify serves for TOML here, because strings with escaped backslashes and arrays of
 * strings are written alike in both.
 */
const toml = `[mcp_servers.ZUV]\ncommand = ${JSON.stringify(shim.command)}\nargs = ${JSON.stringify(shim.args)}`;

const viewOf = (desktop: ClaudeLinkState): ClaudeLinkView => ({
  desktop,
  configFile: path(HOME, CLAUDE, "claude_desktop_config.json"),
  codeCommand: `claude mcp add ZUV -- ${words}`,
  manualJson: json,
  clients: desktop === "connected" ? 2 : 0,
  others: [
    {
      id: "codex",
      name: "Codex CLI",
      command: `codex mcp add ZUV -- ${words}`,
      file: path(HOME, ".codex/config.toml"),
      snippet: toml,
    },
    {
      id: "gemini",
      name: "Gemini CLI",
      command: `gemini mcp add -s user ZUV ${words}`,
      file: path(HOME, ".gemini/settings.json"),
      snippet: json,
    },
    { id: "cursor", name: "Cursor", command: null, file: path(HOME, ".cursor/mcp.json"), snippet: json },
    { id: "other", name: "", command: null, file: null, snippet: json },
  ],
});

let view = viewOf((["no-claude", "broken", "connected", "needs-repair"] as const).find(scene) ?? "not-connected");

/**
 * Returns the handler and doesn't run it: the view changes only when the page calls it.
 */
const becomes = (desktop: ClaudeLinkState) => async () => {
  view = viewOf(desktop);
  return { ok: true as const, data: view };
};

export const api = {
  claudeStatus: async () => view,
  claudeConnect: becomes("connected"),
  claudeDisconnect: becomes("not-connected"),
  // Refuses in every scene, so that the page's error can be seen.
  claudeOpenConfig: async () => ({ ok: false as const, error: "File konfigurasi belum ada." }),
};
