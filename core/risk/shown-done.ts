import { setTimeout as sleep } from "node:timers/promises";
import { errorText } from "../../shared/error-text.ts";
import { because } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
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
/** So long a cancel or a change holds up the steps after it: three seconds. */
const MOST = 24;

/** The answer is still out, but the next step doesn't wait for it any longer. */
export class HangingError extends NoAnswerError {
  readonly answer: Promise<TradeReply>;

  constructor(reason: Reason, answer: Promise<TradeReply>) {
    super(reason);
    this.answer = answer;
  }
}

/**
 * The answer to one of several steps, or what the terminal's lists show while that is awaited: the next step goes then, since
 * the answer may be lost. Which order is the new one they tell in a grid by its comment, which no other order has, and in an
 * entry with several targets by its own target.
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
    const late = (error: unknown) => log?.("a step that wasn't waited for any more was answered:", errorText(error));
    for (let [pauses, waited] = [PATIENCE, 0]; ; pauses = AGAIN) {
      await sleep(pauses * lostMs, undefined, { ref: false });
      waited += pauses;
      if (isAnswered) return answer;
      const shown = await shownAs(guard, preview).catch(() => undefined);
      const isSure = shown && before;
      before = shown;
      // An order that is just filling may be in neither list for a moment: it isn't cancelled.
      if (isSure) {
        answer.catch(late);
        return shown;
      }
      if (waited < MOST || preview.request.action === "open" || closing(preview.request).length > 0) continue;
      answer.catch(late);
      throw new HangingError(because("ea_silent", { ms: waited * lostMs, command: "trade" }), answer);
    }
  };
  return Promise.race([answer, look()]);
}

async function shownAs(guard: TradeGuard, preview: StoredPreview): Promise<TradeReply | undefined> {
  const { request } = preview;
  if (request.action === "open") return newEntry(guard, preview, request.tp);
  if (!(await showsDone(guard, preview))) return undefined;
  return request.action === "close_many" ? { sent: closing(request).map((ticket) => ({ ticket })) } : {};
}

async function newEntry(
  guard: TradeGuard,
  { token, bracket }: StoredPreview,
  target = 0,
): Promise<TradeReply | undefined> {
  const { broker } = guard;
  const [orders, positions] = [await broker.getPendingOrders(), await broker.getPositions()];
  // One whose target the broker has left out shows once that is set.
  const ours = [...positions, ...orders].filter(({ own, tp }) => own !== false && (!bracket || tp === target));
  const own = listedOf(guard, token, ours);
  if (!own || "time_setup" in own) return own && { order: own.ticket };
  return { order: own.ticket, filled_volume: own.volume, fill_price: own.price_open };
}
