import { byAi, sourceOf, theCall } from "../../core/call/call.ts";
import type { GateQuestion, ToolGate } from "../../core/runtime.ts";
import { AI_NEW_ORDER_TOOLS } from "../../core/tools/rights.ts";
import type { RoutineStep } from "../../shared/routines.ts";
import type { UiPermissionKind, UiSource } from "../../shared/settings.ts";
import type { AskUser } from "./ask-user.ts";

const HELD =
  "ZUV is locked with a PIN and the user chose to hold orders from AI until it is unlocked (Settings > Keamanan). No new order is sent now; closing positions and moving stops still work. Try again after the user unlocks ZUV.";

/** Why AI callers may open nothing now; nothing while they may. */
export const aiOrdersHeld = (pin: { holdsAiOrders: boolean }): string | undefined =>
  pin.holdsAiOrders ? HELD : undefined;

/** The kind that the user was asked about for the control whose click set off this call. */
function granted(): string | undefined {
  const { by } = theCall();
  return by.kind === "ai" ? by.click?.granted : undefined;
}

/** How an AI's work in the window and on the user's data is governed. */
interface AiPolicy {
  /** The callers that the user sets limits for; none for the user, the AI team and the watches. */
  sourceOf(source: string | undefined): UiSource | undefined;
  /** Answers the kind that the user must be asked about first, if any; throws when it is forbidden. */
  tool(name: string, source: UiSource): { ask?: UiPermissionKind };
  /** Whether AIs may do this without a question. */
  allows(kind: UiPermissionKind): boolean;
}

interface GateHooks {
  policy: AiPolicy;
  pin: { holdsAiOrders: boolean };
  /** The AI in the terminal sends orders itself. */
  terminalSends: () => boolean;
  /** Resolves when the user allows, fails when not. */
  askUser: AskUser;
  /** Told before an AI changes the user's data, so that it can be undone. */
  noteDataWrite: (source: UiSource, tool: string, account: string) => unknown;
}

/** What a call leaves for the AI in the terminal to do. */
function promptIn(tool: string, args: Record<string, unknown>): unknown {
  if (tool === "schedule_task") return args.prompt;
  return tool === "save_routine" && (args.steps as RoutineStep[]).find((step) => step.do === "ask_ai")?.prompt;
}

/** Every tool call that is about an account passes here first; the user's own pass untouched. */
export function makeToolGate({ policy, pin, terminalSends, askUser, noteDataWrite }: GateHooks): ToolGate {
  /** The chat sends no orders: neither does it through the AI in the terminal, unless its user has read what that is told. */
  const needsYes = (source: UiSource) => source === "chat" && terminalSends() && !policy.allows("terminalInput");

  return async ({ tool, account, args }: GateQuestion) => {
    const source = policy.sourceOf(sourceOf());
    if (source) {
      try {
        const { ask } = policy.tool(tool, source);
        if (ask && ask !== granted()) await askUser(source, ask, tool, args);
        const prompt = promptIn(tool, args);
        if (prompt && needsYes(source)) await askUser(source, "task", tool, { prompt });
        await noteDataWrite(source, tool, account);
      } catch (error) {
        return (error as Error).message;
      }
    }
    return byAi() && AI_NEW_ORDER_TOOLS.has(tool) ? aiOrdersHeld(pin) : undefined;
  };
}
