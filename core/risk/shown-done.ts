import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import type { TradeReply } from "../bridge/records.ts";
import { showsDone } from "./cut-requests.ts";
import type { TradeGuard } from "./guard.ts";
import { listedOf } from "./lost-orders.ts";
import type { StoredPreview } from "./open-previews.ts";
import { closing } from "./own-closes.ts";
import { LOST_MS } from "./persistence.ts";

/** Before the first look at the lists, in pauses: 1.5 seconds. */
const PATIENCE = 12;
/** Between two looks. */
const AGAIN = 2;

/**
 * The answer to one of several steps, or what the terminal's lists show while that is awaited: the next step goes then, since
 * the answer may be lost. Which order is the new one they tell only in a grid, whose comment no other order has.
 */
export async function answerOrShown(
  guard: TradeGuard,
  preview: StoredPreview,
  answer: Promise<TradeReply>,
): Promise<TradeReply> {
  const { log, lostMs = LOST_MS } = guard.opts;
  let isAnswered = false;
  const answered = () => {
    isAnswered = true;
  };
  answer.then(answered, answered);
  const look = async () => {
    let before: TradeReply | undefined;
    for (let pauses = PATIENCE; ; pauses = AGAIN) {
      await sleep(pauses * lostMs, undefined, { ref: false });
      if (isAnswered) return answer;
      const shown = await shownAs(guard, preview).catch(() => undefined);
      const isSure = shown && before;
      before = shown;
      // An order that is just filling may be in neither list for a moment: it isn't cancelled.
      if (!isSure) continue;
      answer.catch((error) => log?.("a step that had shown as done by then was answered:", errorText(error)));
      return shown;
    }
  };
  return Promise.race([answer, look()]);
}

async function shownAs(guard: TradeGuard, preview: StoredPreview): Promise<TradeReply | undefined> {
  const { request, token } = preview;
  if (request.action === "open") return newEntry(guard, token);
  if (!(await showsDone(guard, preview))) return undefined;
  return request.action === "close_many" ? { sent: closing(request).map((ticket) => ({ ticket })) } : {};
}

async function newEntry(guard: TradeGuard, token: string): Promise<TradeReply | undefined> {
  const { broker } = guard;
  const [orders, positions] = [await broker.getPendingOrders(), await broker.getPositions()];
  const ours = [...positions, ...orders].filter((entry) => entry.own !== false);
  const own = listedOf(guard, token, ours);
  return own && { order: own.ticket, ...(!("time_setup" in own) && { filled_volume: own.volume }) };
}
