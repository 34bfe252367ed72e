import type { ConfirmResult, TradePreview } from "../../shared/orders.ts";
import type { CallTool, ToolFailure } from "../base/data/tools.ts";
import { failureText, refusalText } from "./failure.ts";

// The steps of an order that no slip shows. None of them throws.

interface Answered<T> {
  ok: true;
  data: T;
}
export interface Failed {
  ok: false;
  /** For the reader, in one line. */
  reason: string;
  /** In the main process's words. */
  error: string;
  /** What was asked for may have happened all the same. */
  unsure: boolean;
}

function failed(error: string, unsure = false): Failed {
  const lines = (unsure ? failureText(error, true) : refusalText(error)).split("\n");
  return { ok: false, error, unsure, reason: lines.map((line) => line.replace(/^[•-] /, "")).join("; ") };
}

/** Asks for a preview or a list: when it fails, nothing was sent. */
export async function ask<T>(asked: Promise<Answered<T> | ToolFailure>): Promise<Answered<T> | Failed> {
  try {
    const answer = await asked;
    return answer.ok ? answer : failed(answer.error);
  } catch (error) {
    return failed(String(error));
  }
}

/** Sends an order. An answer that never came leaves a real one unsure. */
export async function send<T>(sent: Promise<Answered<T> | ToolFailure>, live: boolean): Promise<Answered<T> | Failed> {
  try {
    const answer = await sent;
    return answer.ok ? answer : failed(answer.error, live && answer.fate === "unknown");
  } catch (error) {
    return failed(String(error), live);
  }
}

/** Sends what was previewed. */
export async function confirm<Reply>(
  { call }: { call: CallTool },
  { confirm_token, mode }: TradePreview,
): Promise<Answered<ConfirmResult<Reply>> | Failed> {
  const answer = await send(call("confirm_trade", { confirm_token }), mode === "LIVE");
  return answer.ok ? { ok: true, data: answer.data as ConfirmResult<Reply> } : answer;
}
