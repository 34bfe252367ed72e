import type { AiActor } from "../../../shared/ui-control.ts";

/**
 * Whose doing a tool call is: that of the AI whose click, key or value set it off, or else the user's (undefined).
 *
 * What always holds: no time turns an AI's call into the user's. The window's actor stays an AI until the user's own
 * next press, and whatever goes on from the answer to a call is done by the actor that made the call, whoever has touched
 * the window meanwhile. Only what waits in a queue has to keep its actor by itself: `actorNow`, and later `asActor`.
 */
export type Actor = AiActor | undefined;

/** Assistive software clicks without a pointer or a key, and a drag ends long after its press. */
const USER_EVENTS = ["pointerdown", "pointerup", "keydown", "click"];

let touchedLast: Actor;
/** The actor of an earlier touch, while code runs that goes on from it. */
let carried: { actor: Actor } | undefined;

/** Told right before somebody else touches the window. */
let givesWay = () => {};

function touched(actor: Actor): void {
  const tell = givesWay;
  givesWay = () => {};
  tell();
  touchedLast = actor;
}

/** Which AI it is, as "zuv:ai-stopped" names it. */
export const aiOf = (actor: Actor): string | undefined => actor?.session ?? actor?.source;

export const actorNow = (): Actor => (carried ? carried.actor : touchedLast);

/** Runs `work` as that actor: its part before the first wait, and all that goes on from the calls that it makes. */
export function asActor<T>(actor: Actor, work: () => T): T {
  const before = carried;
  carried = { actor };
  try {
    return work();
  } finally {
    carried = before;
  }
}

function userTakesOver({ isTrusted }: Event): void {
  // What the browser itself makes of an AI's click, such as a label's click on its field, counts as trusted too.
  if (isTrusted && !carried) touched(undefined);
}

/** An AI operates a control. `onNext` is called right before the next touch, by whomever. */
export function touchAs<T>(actor: Actor, operate: () => T, onNext = () => {}): T {
  for (const name of USER_EVENTS) addEventListener(name, userTakesOver, { capture: true, passive: true });
  touched(actor);
  givesWay = onNext;
  return asActor(actor, operate);
}

/**
 * The page has no context that follows an `await`. But between two listeners of one event the browser runs all that
 * promises have made ready, and nothing else: exactly that is this actor's.
 */
function resumeIn(actor: Actor): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.addEventListener("message", () => {
      carried = { actor };
      resolve();
    });
    port1.addEventListener("message", () => {
      carried = undefined;
      port1.close();
    });
    port1.start();
    port2.postMessage(undefined);
  });
}

/** Whoever awaits the answer goes on as the actor that asked. */
export async function asSameActor<T>(ask: (actor: Actor) => Promise<T>): Promise<T> {
  const actor = actorNow();
  try {
    return await ask(actor);
  } finally {
    if (actor !== actorNow()) await resumeIn(actor);
  }
}
