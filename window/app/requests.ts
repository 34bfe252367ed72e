import { failed, type IpcResult } from "../../shared/result.ts";
import type { WindowRequest } from "../ai-control/op.ts";
import { windowApi } from "../base/api.ts";
import { holdWhatMoves } from "../base/state/stray-presses.ts";

const loadScreenOps = () => import("./requests/dispatch.ts");
/** Loaded once for all: a second load may end before the first, and the later request would overtake the earlier one. */
let screenOps: ReturnType<typeof loadScreenOps> | undefined;

/** About the price alerts, and about what is on the screen. Read when an AI first asks: the window opens without them. */
const ANSWERS = {
  alert: async (request: WindowRequest) => (await import("../alerts/requests/handle.ts")).handleAlertRequest(request),
  async chart(request: WindowRequest) {
    screenOps ??= loadScreenOps();
    const { WINDOW_OPS } = await screenOps;
    const op = String(request.op);
    if (!Object.hasOwn(WINDOW_OPS, op)) {
      throw new Error(`the Zuvara window has no screen that can answer "${op}"; trying again will not help`);
    }
    const answer = () => WINDOW_OPS[op](request);
    // What moves while an AI waits for its user's click, or the program for their PIN, is the user's doing.
    return op === "ui_wait" || op === "pin_ask" ? answer() : holdWhatMoves(answer);
  },
};

/** AI callers read why there is no answer, and are told at once instead of waiting in vain. */
const answerTo = (kind: keyof typeof ANSWERS, request: WindowRequest): Promise<IpcResult> =>
  ANSWERS[kind](request).then((data) => ({ ok: true, data }), failed);

/** Answers for as long as the window lives, each request by its number. */
export function answerRequests(): () => void {
  const answer = (kind: keyof typeof ANSWERS) => (id: number, request: WindowRequest) =>
    void answerTo(kind, request).then((reply) => windowApi.alertReply(id, reply));
  const stops = [windowApi.onAlertRequest(answer("alert")), windowApi.onChartRequest(answer("chart"))];
  windowApi.hearsRequests();
  return () => {
    for (const stop of stops) stop();
  };
}
