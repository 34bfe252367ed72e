import { recordOf } from "../../shared/is-record.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { AiCallRecord } from "../ai/activity.ts";

export type CallTool = (name: unknown, args: unknown) => Promise<IpcResult>;

/** What the log of the AIs' work is told of a finished call. */
export function callReport(source: string, tool: string, args: unknown, answer: IpcResult): Omit<AiCallRecord, "at"> {
  const text = answer.ok ? JSON.stringify(answer.data ?? {}) : answer.error;
  const { fate, why, account } = answer.ok ? {} : answer;
  const facts = { ...(fate && { fate }), ...(why && { why }), ...(account && { account }) };
  return { source, tool, args: recordOf(args), ok: answer.ok, text, ...facts };
}
