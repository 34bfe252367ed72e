import { readFileSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { AI_CLIS } from "../../shared/ai-clients.ts";
import type { ShimCommand } from "../ai-clients/shim-command.ts";
import { settingsOf } from "../settings/in-force.ts";
import type { Shell } from "../shell.ts";
import { TerminalHost } from "./host.ts";
import { installedOf } from "./installed.ts";

/** Joins the terminal to the program. It needs no other service, so that a shell opens whatever failed at the start. */
export function makeTerminal(shell: Shell, shim: ShimCommand): TerminalHost {
  const { app, window, quit, push, log } = shell;
  const { termWorkspace, termAgents, termShell } = shell.switches;
  const agentFile = join(app.userData, "terminal-agent");
  const terminal = new TerminalHost({
    workspace: termWorkspace ?? join(homedir(), "ZUV", "workspace"),
    installed: termAgents === undefined ? undefined : installedOf(termAgents.split(",")),
    shell: termShell === undefined ? undefined : { program: termShell, args: [] },
    shim,
    autoOrders: () => settingsOf(shell).terminalOrders === "auto",
    provider: () => shell.services.providers?.providerSessionEnv(),
    remember: {
      get() {
        try {
          const name = readFileSync(agentFile, "utf8").trim();
          return AI_CLIS.find((agent) => agent === name);
        } catch {
          return undefined;
        }
      },
      set(agent) {
        try {
          writeFileSync(agentFile, agent);
        } catch (error) {
          log("terminal:", error);
        }
      },
    },
    onData: (id, text) => push("onTermData", id, text),
    onExit: (id, code) => push("onTermExit", id, code),
    onIdle: (id) => push("onTermIdle", id),
    onLaunch: (id, agent) => push("onTermLaunch", id, agent),
    log,
  });
  window.on("page", () => terminal.release());
  window.on("closed", () => terminal.closeAll());
  quit.atEnd("terminal", () => terminal.closeAll());
  shell.on("settings", (now, before) => {
    if (now.terminalOrders === before.terminalOrders || terminal.count === 0) return;
    try {
      terminal.prepare();
    } catch (error) {
      log("terminal prepare:", (error as Error).message);
    }
  });
  return terminal;
}
