import { failed, type IpcResult } from "../shared/result.ts";
import type { Ops, WindowRequest } from "./ai-control/requests/op.ts";
import { windowApi } from "./api.ts";

/** What the window can answer, by operation: about its price alerts, and about what is on its screen. */
const ANSWERS: Record<"alert" | "chart", () => Promise<Ops>> = {
  alert: async () => ({ snapshot: () => [] }),
  // Read when an AI first asks: the window opens without it.
  chart: async () => (await import("./ai-control/requests/dispatch.ts")).WINDOW_OPS,
};

/** AI callers read why there is no answer, and are told at once instead of waiting in vain. */
async function answerTo(kind: keyof typeof ANSWERS, request: WindowRequest): Promise<IpcResult> {
  const op = String(request.op);
  try {
    const ops = await ANSWERS[kind]();
    if (!Object.hasOwn(ops, op)) {
      throw new Error(`the Zuvara window has no screen that can answer "${op}"; trying again will not help`);
    }
    return { ok: true, data: await ops[op](request) };
  } catch (error) {
    return failed(error);
  }
}

/** Answers for as long as the window lives, each request by its number. */
export function answerRequests(): () => void {
  const answer = (kind: keyof typeof ANSWERS) => (id: number, request: WindowRequest) =>
    void answerTo(kind, request).then((reply) => windowApi.alertReply(id, reply));
  const stops = [windowApi.onAlertRequest(answer("alert")), windowApi.onChartRequest(answer("chart"))];
  return () => {
    for (const stop of stops) stop();
  };
}
