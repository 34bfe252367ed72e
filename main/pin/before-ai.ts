import { theCall } from "../../core/call/call.ts";
import type { ToolRequest } from "../../core/runtime.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import type { AskWindow } from "../page/ask-window.ts";
import type { PinLock } from "./lock.ts";

/** A PIN that comes later was not typed for what was pressed. */
const ASK_LIMIT_MS = 5 * 60_000;

/** A press of the user, or their yes to an AI. An alert fires by itself: the PIN was asked for when it was set. */
function isPress({ ask, args }: Pick<ToolRequest, "ask" | "args">): boolean {
  const { by, arranged } = theCall();
  if (arranged) return false;
  return by.kind === "owner" ? args.origin !== "alert" : ask !== undefined || (by.kind === "ai" && Boolean(by.click));
}

/**
 * The PIN that guards the AI settings also stands before every press that gives an AI work which may end in orders: a case
 * for the team, a prompt for the AI in the terminal, or their schedule.
 */
export const pinBeforeAi =
  (lock: Pick<PinLock, "isSet" | "config" | "granted">, asking: Pick<AskWindow, "ask">) =>
  async (request: Pick<ToolRequest, "ask" | "args" | "work">): Promise<void> => {
    const whose = request.work?.for;
    const isClosed = () => lock.isSet && lock.config.ask.ai && !lock.granted;
    if (!whose || !isClosed() || !isPress(request)) return;
    await asking.ask("chart", "screen", { op: "pin_ask", for: whose }, ASK_LIMIT_MS);
    if (isClosed()) throw refuse("pin_not_given");
    if (theCall().signal?.aborted) throw refuse("given_up");
  };
