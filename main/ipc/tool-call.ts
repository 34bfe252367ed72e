import { withAuditSource } from "../../core/accounts/context.ts";
import { DECIDING_TOOLS } from "../../core/tools/rights.ts";
import { CH } from "../../shared/channels.ts";
import { failed } from "../../shared/result.ts";
import type { AiGovernance } from "../ai/governance.ts";
import type { Program } from "../program.ts";
import { type CallTool, callReport } from "./call-report.ts";
import { developmentCalls } from "./development-calls.ts";
import { attempt, type Ipc } from "./ipc.ts";

/** An order that an AI sends by a click in the window is the AI's order, not the user's. */
export function attributed(
  call: CallTool,
  ai: Pick<AiGovernance, "actingSource" | "called">,
  log: (...parts: unknown[]) => void,
): CallTool {
  return async (name, args) => {
    const source = ai.actingSource();
    if (!source || typeof name !== "string" || !DECIDING_TOOLS.has(name)) return call(name, args);
    const answer = await withAuditSource(source, () => call(name, args));
    try {
      ai.called(callReport(source, name, args, answer));
      log(`ui: ${source} sent ${name} by click:`, answer.ok ? "ok" : answer.error);
    } catch (error) {
      log("ui:", error);
    }
    return answer;
  };
}

/** The window may call every tool, the sending ones too: its calls are the user's. */
export function registerToolCallIpc(ipc: Ipc, shell: Program): void {
  const { ai, switches, log } = shell;
  const plain: CallTool = async (name, args) => {
    const host = await shell.service("tools").catch(failed);
    return "error" in host ? host : host.call(name, args);
  };
  const call = attributed(plain, ai, log);
  const development = switches.uiScript === undefined ? undefined : developmentCalls(shell, plain);

  ipc.handle(CH.toolCall, async (name, args) => {
    if (name === "ui:resume") {
      ai.resume();
      return { ok: true, data: {} };
    }
    if (name === "ui:undo") return attempt(ai.undo);
    return (await development?.(String(name), args)) ?? call(name, args);
  });
}
