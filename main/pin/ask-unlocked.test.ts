/*
 * Puts a real PinLock through lock, unlock, lock and unlock while one question is pending, with a
 * fake `ask` in place of the message box. Each setImmediate lets the promises settle before the
 * next step is checked.
 */
import { EventEmitter, once } from "node:events";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { askUnlocked } from "./ask-unlocked.ts";
import { PinLock } from "./lock.ts";

test("the lock takes a question away unanswered, and it is asked again after the unlocking", async () => {
  const events = new EventEmitter();
  const hooks = { bio: () => ({ available: false, kind: "none" }) as const, promptBio: async () => false };
  const lock = new PinLock(join(freshFolder(), "pin.json"), {
    ...hooks,
    // Emits only when a change leaves the lock open, which is what askUnlocked waits for.
    changed: () => lock.isLocked || events.emit("unlocked"),
    log: () => {},
    now: Date.now,
  });
  lock.setPin("271828");
  lock.lock("manual");
  const happened: string[] = [];
  let press = (_button: number) => {};
  const ask = async (box: MessageBox) => {
    if (!(await box.isDue!())) return 1;
    happened.push("shown");
    const pressed = new Promise<number>((resolve) => (press = resolve));
    // A box taken away returns 1, the index of its last button, which askUnlocked reads as
    // unanswered because the lock has closed meanwhile.
    return Promise.race([pressed, box.passed!.then(() => happened.push("gone") && 1)]);
  };
  const box: MessageBox = { kind: "warning", message: "Sent", buttons: ["See it", "Later"] };
  const answer = askUnlocked(lock, () => once(events, "unlocked"), box, ask);
  await setImmediate();
  expect(happened).toEqual([]);

  lock.check("271828");
  await setImmediate();
  lock.lock("manual");
  await setImmediate();
  expect(happened).toEqual(["shown", "gone"]);
  lock.check("271828");
  await setImmediate();
  expect(happened).toEqual(["shown", "gone", "shown"]);
  // The same number 1 now counts as a real answer, since the lock stayed open while this second
  // box was up.
  press(1);
  expect(await answer).toBe(1);
});
