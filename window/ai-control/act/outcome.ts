import { recordOf } from "../../../shared/is-record.ts";
import { toAi } from "../../../shared/refusals/refusals.ts";
import type { Failure, IpcResult } from "../../../shared/result.ts";
import type { AiActor, UiActionAnswer } from "../../../shared/ui-control.ts";
import { setOffBy } from "../../base/data/set-off.ts";
import { until, wait } from "../waits.ts";

/** Most brokers answer within a second. The main process waits a little longer than this and the press together. */
const LONGEST_MS = 25_000;
/** A click that waits longer behind other orders is dropped: what it sent would be too fresh to be told by the answer. */
const IN_QUEUE_MS = 20_000;
/** What follows an answer, such as a confirmation its preview, has begun by then. */
const NEXT_STEP_MS = 50;

const NOTHING_SENT =
  "nothing was sent or closed by this press alone. If it has opened something that asks for more, map again. The user may answer that themselves, which you are not told: read get_positions before you say what is open";
const SLIP_OPENED =
  "nothing was sent or closed by this press alone. It has opened a slip that asks first: map again to see it, and do not repeat this press";
const UNCHECKED =
  "nothing was sent or closed by this press: the broker has not answered the check that goes before. Nothing more comes of it by itself, but a slip that it has opened may still ask the user: map again before you press again";
const STILL_OUT =
  "still on its way to the broker, and it may well go through. Do not press again for it: read get_positions and get_pending_orders in some seconds";

const errorForAi = ({ why, error }: Failure): string => why?.map(toAi).join("; ") ?? error;
const forAi = (answer: IpcResult) => {
  if (answer.ok) return answer.data;
  const { fate, why } = answer;
  return { error: errorForAi(answer), fate, ...(why && { why }) };
};

const fateOf = (answer: IpcResult) => (answer.ok ? recordOf(answer.data).fate : answer.fate);

/** By the work of the main process: how to drop what the press has left to wait in the window. */
const awaited = new Map<unknown, () => void>();

/** Nobody waits for the answer to this press any more. */
export const dropWaiting = (work: unknown): void => awaited.get(work)?.();

/**
 * What came of the orders, closes and the like that an AI's press has set off. What always holds: once this has answered,
 * no order of the press waits in the window any more. No list would show it, so its AI would press again, and have two.
 * `onStop`: its AI was stopped meanwhile, and whether some of it had left by then.
 */
export async function outcomeOf(
  actor: AiActor,
  work?: unknown,
  onStop?: (isOut: boolean) => void,
): Promise<Partial<UiActionAnswer>> {
  const press = setOffBy(actor);
  const nothing = actor.granted === "order" || actor.granted === "position" ? { outcome: NOTHING_SENT } : {};
  if (!press) return nothing;
  const drop = () => {
    for (const one of press.drops) one();
  };
  const begun = Date.now();
  awaited.set(work, () => {
    drop();
    void wait(NEXT_STEP_MS).then(() => onStop?.(press.sending > 0));
  });
  for (const end of [begun + IN_QUEUE_MS, begun + LONGEST_MS]) {
    while (press.underWay > 0 && Date.now() < end) {
      await until(() => press.underWay === 0, end - Date.now());
      await wait(NEXT_STEP_MS);
    }
    drop();
  }
  awaited.delete(work);
  const { underWay, sending, answers, slip } = press;
  // Only what sends tells a fate. A preview that was refused counts where nothing was sent after it.
  const sent = answers.filter((answer) => answer.ok || answer.fate);
  const refused = answers.flatMap((answer) => (answer.ok || answer.fate === "unknown" ? [] : answer));
  const refusedFor = new Set(refused.map(errorForAi));
  if (underWay > 0 && sending === 0 && refused.length === answers.length) {
    press.isOver = true;
    return { outcome: [UNCHECKED, ...refusedFor].join(". ") };
  }
  if (underWay > 0)
    return { fate: "unknown", outcome: STILL_OUT, ...(sent.length > 0 && { answers: sent.map(forAi) }) };
  if (answers.length === 0 && !slip) return nothing;
  if (refused.length === answers.length) {
    // An order that may be one too many isn't sent at once, but its slip asks.
    if (slip) return { outcome: [SLIP_OPENED, ...refusedFor].join(". "), ...(actor.source === "chat" && { slip }) };
    const why = refused.flatMap((answer) => answer.why ?? []);
    return { done: false, fate: "refused", why_not: [...refusedFor].join("; "), ...(why.length > 0 && { why }) };
  }
  const fates = sent.map(fateOf);
  const fate = (["unknown", "sent"] as const).find((one) => fates.includes(one));
  return { ...(fate && { fate }), answers: sent.map(forAi) };
}
