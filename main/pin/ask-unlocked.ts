import { type EventEmitter, once } from "node:events";
import type { MessageBox } from "../../desktop/dialogs.ts";

/**
 * Asks the window's user, and nobody who comes by while it is locked: the lock takes the question away unanswered, and it
 * is asked again once the window is open. `events` tells of the lock.
 */
export async function askUnlocked(
  lock: { readonly isLocked: boolean },
  events: EventEmitter,
  box: MessageBox,
  ask: (box: MessageBox) => Promise<number>,
): Promise<number> {
  if (lock.isLocked) await once(events, "unlocked");
  const taken = new AbortController();
  const take = () => taken.abort();
  events.once("locked", take);
  try {
    const answer = await ask({
      ...box,
      isDue: async () => ((await box.isDue?.()) ?? true) && !taken.signal.aborted,
      passed: Promise.race([once(taken.signal, "abort"), ...(box.passed === undefined ? [] : [box.passed])]),
    });
    if (!taken.signal.aborted || answer !== (box.cancel ?? box.buttons.length - 1)) return answer;
  } finally {
    events.off("locked", take);
  }
  return askUnlocked(lock, events, box, ask);
}
