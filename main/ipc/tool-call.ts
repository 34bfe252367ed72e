import { withAuditSource } from "../../core/accounts/context.ts";
import { CH } from "../../shared/channels.ts";
import { isRecord } from "../../shared/is-record.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import type { AiCallRecord } from "../ai/activity.ts";
import type { AiGovernance } from "../ai/governance.ts";
import type { Shell } from "../shell.ts";
import { developmentCalls } from "./development-calls.ts";
import { attempt, type Ipc } from "./ipc.ts";

/** What decides over money or over the desks that run by themselves. */
const DECIDING =
  /^(preview_|confirm_|place_|close_|modify_|cancel_|set_position|move_|quick_)|^(set_conditional_order|execute_team_case|decide_watch_finding|switch_watch|save_watch|delete_watch)$/;

export type CallTool = (name: unknown, args: unknown) => Promise<IpcResult>;

/** What the log of the AIs' work is told of a finished call. */
export function callReport(source: string, tool: string, args: unknown, answer: IpcResult): Omit<AiCallRecord, "at"> {
  const text = answer.ok ? JSON.stringify(answer.data ?? {}) : answer.error;
  return { source, tool, args: isRecord(args) ? args : {}, ok: answer.ok, text };
}

/** An order that an AI sends by a click in the window is the AI's order, not the user's. */
export function attributed(
  call: CallTool,
  ai: Pick<AiGovernance, "actingSource" | "called">,
  log: (...parts: unknown[]) => void,
): CallTool {
  return async (name, args) => {
    const source = ai.actingSource();
    if (!source || typeof name !== "string" || !DECIDING.test(name)) return call(name, args);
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
export function registerToolCallIpc(ipc: Ipc, shell: Shell): void {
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
