import { z } from "zod";
import { inNameOf } from "../../core/call/call.ts";
import { CHANGING_TOOLS, DECIDING_TOOLS, SENDING_TOOLS } from "../../core/tools/rights.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { AI_HAND, type AiHand } from "../../shared/ui-control.ts";
import type { AiGovernance } from "../ai/governance.ts";
import { type CallTool, callReport } from "./call-report.ts";

/** Far more than can be confirmed at any one time. */
const TOKENS_KEPT = 200;
const ORDER_KINDS = ["order", "position"];

const withToken = z.object({ confirm_token: z.string() });
const tokenIn = (value: unknown) => withToken.safeParse(value).data?.confirm_token;

interface ClickHooks extends Pick<AiGovernance, "called"> {
  /** The terminal's AI may send orders by itself. */
  terminalSends: () => boolean;
  log: (...parts: unknown[]) => void;
}

/**
 * The window tells with each call whose hand set it off. What always holds: whatever an AI's click changes is changed in
 * that AI's name, and it sends an order only from a control that the user's permissions opened to it, and never one that
 * somebody else prepared: that one waits for the user.
 */
export function attributed(call: CallTool, { called, terminalSends, log }: ClickHooks) {
  /** Whose click asked for each preview. */
  const previewedBy = new Map<string, string>();

  function maySend({ source, granted = "" }: AiHand, args: unknown): boolean {
    if (!ORDER_KINDS.includes(granted) || (source === "terminal" && !terminalSends())) return false;
    const token = tokenIn(args);
    return token === undefined || previewedBy.get(token) === source;
  }

  async function callAs(hand: AiHand, name: string, args: unknown): Promise<IpcResult> {
    if (SENDING_TOOLS.has(name) && !maySend(hand, args)) {
      const why = t("Tidak diizinkan: order hanya bisa dikirim oleh pengguna lewat tombol di slip.");
      return { ...failed(why), fate: "refused" };
    }
    const answer = await inNameOf({ kind: "ai", client: hand.source, click: { granted: hand.granted } }, () =>
      call(name, args),
    );
    const token = answer.ok && tokenIn(answer.data);
    if (token) previewedBy.set(token, hand.source);
    for (const old of [...previewedBy.keys()].slice(0, -TOKENS_KEPT)) previewedBy.delete(old);
    return answer;
  }

  function report(source: string, name: string, args: unknown, answer: IpcResult): void {
    try {
      called(callReport(source, name, args, answer));
      log(`ui: ${source} sent ${name} by click:`, answer.ok ? "ok" : answer.error);
    } catch (error) {
      log("ui:", error);
    }
  }

  return async (name: unknown, args: unknown, told?: unknown): Promise<IpcResult> => {
    if (!told || typeof name !== "string" || !CHANGING_TOOLS.has(name)) return call(name, args);
    // One that can't be read is still not the user's.
    const hand = AI_HAND.parse(told);
    const answer = await callAs(hand, name, args);
    if (DECIDING_TOOLS.has(name)) report(hand.source, name, args, answer);
    return answer;
  };
}
