import { once } from "node:events";
import type { MessageBox } from "../../desktop/dialogs.ts";
import type { PinLock } from "./lock.ts";

/**
 * Asks the window's user, and nobody who comes by while it is locked: the lock takes the question away unanswered, and it
 * is asked again once the window is open.
 */
export async function askUnlocked(
  lock: Pick<PinLock, "isLocked" | "untilLocked">,
  unlocked: () => Promise<unknown>,
  box: MessageBox,
  ask: (box: MessageBox) => Promise<number>,
): Promise<number> {
  if (lock.isLocked) await unlocked();
  const { untilLocked } = lock;
  const answer = await ask({
    ...box,
    isDue: async () => ((await box.isDue?.()) ?? true) && !untilLocked.aborted,
    passed: Promise.race([once(untilLocked, "abort"), ...(box.passed === undefined ? [] : [box.passed])]),
  });
  const isUnanswered = untilLocked.aborted && answer === (box.cancel ?? box.buttons.length - 1);
  return isUnanswered ? askUnlocked(lock, unlocked, box, ask) : answer;
}
