import { failed, type IpcResult } from "../shared/result.ts";
import { windowApi } from "./api.ts";

/** A request of the main process for what only the window holds. */
type WindowRequest = Record<string, unknown>;
type Answers = Record<string, (request: WindowRequest) => unknown>;

/**
 * What the window can answer, by operation: about its price alerts, and about what is on its screen. A module that holds
 * more of it adds its operations here.
 */
const ANSWERS: Record<"alert" | "chart", Answers> = {
  alert: { snapshot: () => [] },
  chart: { chart_snapshot: () => ({ snap: null }) },
};

/** AI callers read why there is no answer, and are told at once instead of waiting in vain. */
async function answerTo(kind: keyof typeof ANSWERS, request: WindowRequest): Promise<IpcResult> {
  const op = String(request.op);
  try {
    if (!Object.hasOwn(ANSWERS[kind], op)) {
      throw new Error(`the Zuvara window has no screen that can answer "${op}"; trying again will not help`);
    }
    return { ok: true, data: await ANSWERS[kind][op](request) };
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
