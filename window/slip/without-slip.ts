import type { ConfirmResult, TradePreview } from "../../shared/orders.ts";
import { refuse } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { type OrderFacts, type Problem, problemOf } from "../../shared/result.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import type { CallTool, ToolFailure } from "../base/data/tools.ts";
import { problemLine } from "../base/errors.ts";
import { failureText } from "./failure.ts";

// The steps of an order that no slip shows. None of them throws.

interface Answered<T> {
  ok: true;
  data: T;
}
export interface Failed {
  ok: false;
  /** For the reader, in one line. */
  reason: string;
  why?: readonly Reason[];
  /** What was asked for may have happened all the same. */
  unsure: boolean;
  /** By this one the program tells later what became of it. */
  token?: string;
}

const failed = (problem: Problem & Pick<OrderFacts, "token">, unsure = false): Failed => ({
  ok: false,
  unsure,
  reason: failureText(problemLine(problem), unsure, problem.why),
  why: problem.why,
  token: problem.token,
});

/** Asks for a preview or a list: when it fails, nothing was sent. */
export async function ask<T>(asked: Promise<Answered<T> | ToolFailure>): Promise<Answered<T> | Failed> {
  try {
    const answer = await asked;
    return answer.ok ? answer : failed(answer);
  } catch (error) {
    return failed(problemOf(error));
  }
}

/** Sends an order. An answer that never came leaves a real one unsure. */
export async function send<T>(sent: Promise<Answered<T> | ToolFailure>, live: boolean): Promise<Answered<T> | Failed> {
  try {
    const answer = await sent;
    return answer.ok ? answer : failed(answer, live && answer.fate === "unknown");
  } catch (error) {
    return failed(problemOf(error), live);
  }
}

/**
 * Sends what was previewed; after `leaves_by`, nothing that opens. `pressed`: the mode as its user pressed. The terminal may have
 * taken long over the preview, and what was asked for in one mode never goes on in the other.
 */
export async function confirm<Reply>(
  { call }: { call: CallTool },
  { confirm_token, mode }: TradePreview,
  pressed: ExecutionMode | undefined,
  leaves_by?: number,
): Promise<Answered<ConfirmResult<Reply>> | Failed> {
  if (pressed && mode !== pressed) {
    return failed(problemOf(refuse(mode === "LIVE" ? "simulation_ended" : "simulation_began")));
  }
  const answer = await send(call("confirm_trade", { confirm_token, leaves_by }), mode === "LIVE");
  return answer.ok ? { ok: true, data: answer.data as ConfirmResult<Reply> } : answer;
}
