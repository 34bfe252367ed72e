/*
 * Builds the TerminalHost from the shell's switches and services, and ties its end to the window
 * and to quitting. What the host reports goes to the window through `push`, while the settings
 * event makes it prepare again.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { terminalSends } from "../settings/in-force.ts";
import type { Shell } from "../shell.ts";
import { TerminalHost } from "./host.ts";
import { installedOf } from "./installed.ts";
import { keepLastAgent, lastAgent } from "./last-agent.ts";

/** Joins the terminal to the program. It needs no other service, so that a shell opens whatever failed at the start. */
export function makeTerminal(shell: Shell): TerminalHost {
  const { app, window, shim, quit, push, log } = shell;
  const { termWorkspace, termAgents, termShell } = shell.switches;
  const terminal = new TerminalHost({
    workspace: termWorkspace ?? join(homedir(), "ZUV", "workspace"),
    installed: termAgents === undefined ? undefined : installedOf(termAgents.split(",")),
    shell: termShell === undefined ? undefined : { program: termShell, args: [] },
    shim,
    // A function, as is `provider`, so that the host gets the value of the moment it asks and not
    // the one at wiring time.
    autoOrders: () => terminalSends(shell),
    provider: () => shell.services.providers?.providerSessionEnv(),
    remember: {
      get: () => lastAgent(app.userData),
      set(agent) {
        try {
          // A write that fails is logged and goes no further: the agent isn't kept, but whoever
          // called `set` carries on.
          keepLastAgent(app.userData, agent);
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
    // Other settings changes pass by here, and so does a change while the host counts no
    // terminals.
    if (now.terminalOrders === before.terminalOrders || terminal.count === 0) return;
    try {
      terminal.prepare();
    } catch (error) {
      log("terminal prepare:", (error as Error).message);
    }
  });
  return terminal;
}
