import { isRecord } from "../../shared/is-record.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import { fateOf } from "../../shared/result.ts";
import { theCall } from "../call/call.ts";
import type { AnyTool } from "./tool.ts";

const SHOW_ORDERS: readonly string[] = ["get_positions", "get_pending_orders"];

/** What comes to more when it is done twice. Of a position, all can be closed only once. */
const addsUp = (tool: AnyTool, args: unknown): boolean =>
  ("opensRisk" in tool && tool.opensRisk) ||
  (tool.name === "preview_close_position" && isRecord(args) && args.volume !== undefined);

/**
 * Once the answer to an order of a client was lost, that client gets no new one before it has looked for the first: a
 * model that is only told to look often just says the same again.
 */
export async function lookingFirst(tool: AnyTool, args: unknown, run: () => unknown): Promise<unknown> {
  const { thread } = theCall();
  if (!thread) return run();
  if (thread.unsure && addsUp(tool, args)) throw refuse("order_unread");
  try {
    const answer = await run();
    if (SHOW_ORDERS.includes(tool.name)) thread.unsure = false;
    if (isRecord(answer) && answer.fate === "unknown") thread.unsure = true;
    return answer;
  } catch (error) {
    if (fateOf(error) === "unknown") thread.unsure = true;
    throw error;
  }
}
