import { join } from "node:path";
import { showInFolder } from "../../desktop/opening.ts";
import type { AiClientsIpcContext } from "../ipc/ai-clients.ts";
import type { McpHost } from "../mcp/host.ts";
import { saveClaudeShutOut } from "../settings/file.ts";
import type { Shell } from "../shell.ts";
import { deskLaunch } from "./claude-cli.ts";
import { claudeConfigPath, linkStatus } from "./claude-desktop.ts";
import { ClaudeModels, serviceModels } from "./claude-models.ts";

/** The name by which Claude Desktop introduces itself to its servers. */
const CLAUDE_DESKTOP = "claude-ai";

/** Keeps over a restart whether the user has disconnected it. */
function keepShutOut(shell: Shell, isOut: boolean): void {
  const { settings, settingsFile } = shell;
  if (settings && settings.claudeShutOut !== isOut) shell.settings = saveClaudeShutOut(settingsFile, settings, isOut);
}

/** Claude Desktop reads its configuration only when it starts, and may be older than this program's present run. */
export function shutOutAgain({ settings, shim }: Shell, host: McpHost): void {
  if (settings?.claudeShutOut && linkStatus(claudeConfigPath(), shim) === "not-connected") host.shutOut(CLAUDE_DESKTOP);
}

/** What the window may ask of AI clients outside, joined to the program. */
export function aiClientsContext(shell: Shell): AiClientsIpcContext {
  const { app, services, shim, switches, log } = shell;
  const cli = new ClaudeModels({ cwd: join(app.userData, "watch", "room"), launch: deskLaunch(switches, "watch") });
  return {
    shim,
    clients: () => services.mcpHost?.clients ?? 0,
    desktop: {
      letIn() {
        services.mcpHost?.letIn(CLAUDE_DESKTOP);
        keepShutOut(shell, false);
      },
      shutOut() {
        const found = services.mcpHost?.shutOut(CLAUDE_DESKTOP);
        keepShutOut(shell, true);
        return found === "unsure";
      },
    },
    async models(refresh) {
      const own = services.providers?.customProvider();
      return own ? serviceModels(own) : cli.list(refresh);
    },
    showInFolder,
    log,
  };
}
