import { failed, type IpcResult } from "../../../shared/result.ts";
import type { AiActor } from "../../../shared/ui-control.ts";
import { actorNow } from "./actor.ts";

interface SetOff {
  underWay: number;
  /** So many of these may be at the broker. */
  sending: number;
  /** Its AI was told that nothing was sent: so nothing is any more. */
  isOver?: boolean;
  /** Of what was sent, and why the rest was not. */
  answers: IpcResult[];
  /** Each drops one click that still waits in the window; what has left it goes on. */
  drops: (() => void)[];
  /** The preview whose slip it has opened: whoever answers that decides whether anything is sent. */
  slip?: object;
}

/** By the actor of the press: each press of an AI has one of its own. */
const presses = new WeakMap<AiActor, SetOff>();

function pressOf(actor: AiActor): SetOff {
  const press = presses.get(actor) ?? { underWay: 0, sending: 0, answers: [], drops: [] };
  presses.set(actor, press);
  return press;
}

/**
 * Notes that an order, a close or the like is under way by the present actor's doing. An AI's press is answered with what
 * came of it: told only of the press, it finds nothing at a slow broker, and presses again. Without an answer, nothing came
 * of this part. `drop` takes it back as long as it waits here, where no list that the AI reads would show it.
 */
export function setOff(work: Promise<IpcResult | undefined>, drop?: () => void): void {
  const actor = actorNow();
  if (!actor) return;
  const press = pressOf(actor);
  press.sending += 1;
  if (drop) press.drops.push(drop);
  const sent = work.catch((error): IpcResult => ({ ...failed(error), fate: "unknown" }));
  follow(
    press,
    sent.finally(() => {
      press.sending -= 1;
    }),
  );
}

/** As `setOff`, for what sends nothing itself: a check, whose failure tells no fate, or a run between its requests. */
export function setOffUnsent(work: Promise<IpcResult | undefined>): void {
  const actor = actorNow();
  if (!actor) return;
  const checked = work.catch(failed).then((answer) => {
    if (!answer || answer.ok) return undefined;
    const { fate: _, ...refused } = answer;
    return refused;
  });
  follow(pressOf(actor), checked);
}

function follow(press: SetOff, work: Promise<IpcResult | undefined>): void {
  press.underWay += 1;
  void work.then((answer) => {
    if (answer) press.answers.push(answer);
    press.underWay -= 1;
  });
}

/** The present actor's press has opened a slip with this preview. */
export function slipOpened(slip: object): void {
  const actor = actorNow();
  if (actor) pressOf(actor).slip = slip;
}

export const setOffBy = (actor: AiActor): SetOff | undefined => presses.get(actor);
