import type { AiHand } from "../../../shared/ui-control.ts";

/**
 * Whose doing a tool call is: that of the AI whose click, key or value set it off, or else the user's (undefined).
 *
 * What always holds: no time turns an AI's call into the user's. The window stays in an AI's hand until the user's own
 * next press, and whatever goes on from the answer to a call goes on in the hand that made the call, whoever has touched
 * the window meanwhile. Only what waits in a queue has to keep its hand by itself: `handNow`, and later `withHand`.
 */
export type Hand = AiHand | undefined;

/** Assistive software clicks without a pointer or a key, and a drag ends long after its press. */
const USER_EVENTS = ["pointerdown", "pointerup", "keydown", "click"];

let touchedLast: Hand;
/** While code runs that goes on with an earlier touch. */
let carried: { hand: Hand } | undefined;

export const handNow = (): Hand => (carried ? carried.hand : touchedLast);

/** For what `work` does before its first wait, and all that goes on from the calls that it makes. */
export function withHand<T>(hand: Hand, work: () => T): T {
  const before = carried;
  carried = { hand };
  try {
    return work();
  } finally {
    carried = before;
  }
}

function userTakesOver({ isTrusted }: Event): void {
  // What the browser itself makes of an AI's click, such as a label's click on its field, counts as trusted too.
  if (isTrusted && !carried) touchedLast = undefined;
}

/** An AI operates a control. */
export function touchAs<T>(hand: Hand, operate: () => T): T {
  for (const name of USER_EVENTS) addEventListener(name, userTakesOver, { capture: true, passive: true });
  touchedLast = hand;
  return withHand(hand, operate);
}

/**
 * The page has no context that follows an `await`. But between two listeners of one event the browser runs all that
 * promises have made ready, and nothing else: exactly that runs in this hand.
 */
function resumeIn(hand: Hand): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.addEventListener("message", () => {
      carried = { hand };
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

/** Whoever awaits the answer goes on in the hand that asked. */
export async function inSameHand<T>(ask: (hand: Hand) => Promise<T>): Promise<T> {
  const hand = handNow();
  try {
    return await ask(hand);
  } finally {
    if (hand !== handNow()) await resumeIn(hand);
  }
}
