import { quoteFor, quotePosix } from "../ai-clients/quoting.ts";
import type { ShimCommand } from "../ai-clients/shim-command.ts";
import { toolPermissions } from "./tool-permissions.ts";

export interface ClaudeSettingsOptions {
  /** The AI sends orders itself. */
  auto: boolean;
  shim: ShimCommand;
  /** Points Claude Code at a service of the user's own, its key among the variables. */
  provider?: Record<string, string>;
  platform: NodeJS.Platform;
}

/** The settings that Claude Code is started with in the terminal. */
export function claudeSettings({ auto, shim, provider, platform }: ClaudeSettingsOptions) {
  return {
    permissions: toolPermissions(auto),
    ...(platform !== "win32" && { hooks: noteHooks(shim) }),
    ...(provider && ownService(provider, shim, platform)),
  };
}

/**
 * The key stands neither in this file nor in the environment, where every program of the terminal would find it: Claude
 * Code asks the shim for it.
 */
function ownService(
  { ANTHROPIC_AUTH_TOKEN, ...env }: Record<string, string>,
  shim: ShimCommand,
  platform: NodeJS.Platform,
) {
  const ask = [shim.command, ...shim.args].map(quoteFor(platform));
  return { apiKeyHelper: `${ask.join(" ")} --key`, env: { ...shim.env, ...env } };
}

/** Claude Code tells how its turns go, so that the window shows a job that ended or waits for its user. */
function noteHooks({ command, args, env }: ShimCommand) {
  const variables = Object.entries(env).map(([name, value]) => `${name}=${quotePosix(value)}`);
  const line = [...variables, ...[command, ...args].map(quotePosix)].join(" ");
  const tell = (note: string) => ({ hooks: [{ type: "command", command: `${line} --note ${note}`, timeout: 5 }] });
  return {
    Stop: [tell("stop")],
    UserPromptSubmit: [tell("prompt")],
    PreToolUse: [{ matcher: "AskUserQuestion", ...tell("ask") }],
    PostToolUse: [{ matcher: "AskUserQuestion", ...tell("resume") }],
    Notification: [{ matcher: "permission_prompt", ...tell("ask") }],
  };
}
