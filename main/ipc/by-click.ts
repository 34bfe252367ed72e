import { going, inNameOf } from "../../core/call/call.ts";
import { CHANGING_TOOLS, DECIDING_TOOLS } from "../../core/tools/rights.ts";
import type { IpcResult } from "../../shared/result.ts";
import { AI_ACTOR, type AiActor } from "../../shared/ui-control.ts";
import { pressOf } from "../ai/caller.ts";
import type { AiGovernance } from "../ai/governance.ts";
import { type CallTool, callReport } from "./call-report.ts";

interface ClickHooks extends Pick<AiGovernance, "called"> {
  log: (...parts: unknown[]) => void;
}

/** The AI whose click, key or value it was. */
export const callerOf = ({ source, session, client, granted, asked }: AiActor) =>
  ({ kind: "ai", client: source, session, name: client, click: { granted, asked } }) as const;

/** Does it in the name of that AI, as a part of its call. What the user has read of the order in the question holds here. */
export function asClicker<T>(actor: AiActor, work: () => T): T {
  const [press, agreedTo] = [pressOf(actor.work), actor.agreed];
  return inNameOf(callerOf(actor), () => going({ press, agreedTo, agreedBeside: agreedTo?.beside }, work));
}

/**
 * The window tells with each call whose doing it is. What always holds: whatever an AI's click changes is changed in
 * that AI's name, and so within its limits. What only reads is the user's, whose window it is.
 */
export function attributed(call: CallTool, { called, log }: ClickHooks) {
  function report({ source, client }: AiActor, name: string, args: unknown, answer: IpcResult): void {
    try {
      called({ ...callReport(source, name, args, answer), client });
      log(`ui: ${source} sent ${name} by click:`, answer.ok ? "ok" : answer.error);
    } catch (error) {
      log("ui:", error);
    }
  }

  return async (name: unknown, args: unknown, told?: unknown): Promise<IpcResult> => {
    if (!told || typeof name !== "string" || !CHANGING_TOOLS.has(name)) return call(name, args);
    // Fails for an actor that can't be read: such a call isn't the user's either.
    const actor = AI_ACTOR.parse(told);
    const answer = await asClicker(actor, () => call(name, args));
    if (DECIDING_TOOLS.has(name)) report(actor, name, args, answer);
    return answer;
  };
}
