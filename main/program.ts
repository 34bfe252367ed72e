import { type AiGovernance, governAi } from "./ai/governance.ts";
import type { Shell } from "./shell.ts";
import type { TerminalHost } from "./terminal/host.ts";
import { makeTerminal } from "./terminal/wiring.ts";

/** The shell with the two parts that are built on it and, like it, are there whatever fails at the start. */
export type Program = Shell & { readonly ai: AiGovernance; readonly terminal: TerminalHost };

export const programOf = (shell: Shell): Program =>
  Object.assign(shell, { ai: governAi(shell), terminal: makeTerminal(shell) });
