import { join } from "node:path";
import { showInFolder } from "../../desktop/opening.ts";
import type { AiClientsIpcContext } from "../ipc/ai-clients.ts";
import type { Shell } from "../shell.ts";
import { deskLaunch } from "./claude-cli.ts";
import { ClaudeModels, serviceModels } from "./claude-models.ts";

/** The name by which Claude Desktop introduces itself to its servers. */
const CLAUDE_DESKTOP = "claude-ai";

/** What the window may ask of AI clients outside, joined to the program. */
export function aiClientsContext({ app, services, shim, switches, log }: Shell): AiClientsIpcContext {
  const cli = new ClaudeModels({ cwd: join(app.userData, "watch", "room"), launch: deskLaunch(switches, "watch") });
  return {
    shim,
    clients: () => services.mcpHost?.clients ?? 0,
    desktop: {
      letIn: () => services.mcpHost?.letIn(CLAUDE_DESKTOP),
      shutOut: () => services.mcpHost?.shutOut(CLAUDE_DESKTOP) === "unsure",
    },
    async models(refresh) {
      const own = services.providers?.customProvider();
      return own ? serviceModels(own) : cli.list(refresh);
    },
    showInFolder,
    log,
  };
}
