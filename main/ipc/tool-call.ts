import { type CallSource, withAuditSource } from "../../core/accounts/context.ts";
import { CH } from "../../shared/channels.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { AiCallRecord } from "../ai/activity.ts";
import type { Shell } from "../shell.ts";
import { developmentCall } from "./development-calls.ts";
import { attempt, failed, type IpcFrame } from "./frame.ts";

/** What decides over money or over the desks that run by themselves. */
const DECIDING =
  /^(preview_|confirm_|place_|close_|modify_|cancel_|set_position|move_|quick_)|^(set_conditional_order|execute_team_case|decide_watch_finding|switch_watch|save_watch|delete_watch)$/;

/** The AI callers that work in the window, as far as the window's own calls are concerned. */
export interface AiHands {
  /** Whose click, value or key the window is answering, up to 3 s after. */
  actingSource(): CallSource | undefined;
  called(call: Omit<AiCallRecord, "at">): void;
  /** The user lets the AI go on after its step limit. */
  resume(): void;
  /** Puts back what the last AI changed. */
  undo(): Promise<unknown>;
}

export type CallTool = (name: unknown, args: unknown) => Promise<IpcResult>;

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** An order that an AI sends by a click in the window is the AI's order, not the user's. */
export function attributed(call: CallTool, hands: AiHands, log: (...parts: unknown[]) => void): CallTool {
  return async (name, args) => {
    const source = hands.actingSource();
    if (!source || typeof name !== "string" || !DECIDING.test(name)) return call(name, args);
    const answer = await withAuditSource(source, () => call(name, args));
    const text = answer.ok ? JSON.stringify(answer.data ?? {}) : answer.error;
    try {
      hands.called({ source, tool: name, args: isRecord(args) ? args : {}, ok: answer.ok, text });
      log(`ui: ${source} sent ${name} by click:`, answer.ok ? "ok" : answer.error);
    } catch (error) {
      log("ui:", error);
    }
    return answer;
  };
}

/** The window may call every tool, the sending ones too: its calls are the user's. */
export function registerToolCallIpc(frame: IpcFrame, shell: Shell, hands?: AiHands): void {
  const plain: CallTool = async (name, args) => {
    const host = await shell.service("tools").catch(failed);
    return "error" in host ? host : host.call(name, args);
  };
  const call = hands ? attributed(plain, hands, shell.log) : plain;
  const own: Record<string, () => Promise<IpcResult>> = hands
    ? {
        "ui:resume": () =>
          attempt(() => {
            hands.resume();
            return {};
          }),
        "ui:undo": () => attempt(() => hands.undo()),
      }
    : {};

  frame.handle(CH.toolCall, async (name, args) => {
    const special = typeof name === "string" && Object.hasOwn(own, name) ? own[name] : undefined;
    if (special) return special();
    const development = shell.switches.uiScript && (await developmentCall(shell, plain, name, args));
    return development || call(name, args);
  });
}
