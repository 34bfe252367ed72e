import { EventEmitter } from "node:events";
import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import type { MessageBox } from "../../desktop/dialogs.ts";
import { askUnlocked } from "./ask-unlocked.ts";

test("the lock takes a question away unanswered, and it is asked again after the unlocking", async () => {
  const lock = { isLocked: true };
  const events = new EventEmitter();
  const turn = async (isLocked: boolean) => {
    lock.isLocked = isLocked;
    events.emit(isLocked ? "locked" : "unlocked");
    await setImmediate();
  };
  const happened: string[] = [];
  let press = (_button: number) => {};
  const ask = async (box: MessageBox) => {
    if (!(await box.isDue!())) return 1;
    happened.push("shown");
    const pressed = new Promise<number>((resolve) => (press = resolve));
    return Promise.race([pressed, box.passed!.then(() => happened.push("gone") && 1)]);
  };
  const box: MessageBox = { kind: "warning", message: "Sent", buttons: ["See it", "Later"] };
  const answer = askUnlocked(lock, events, box, ask);
  await setImmediate();
  expect(happened).toEqual([]);

  await turn(false);
  await turn(true);
  expect(happened).toEqual(["shown", "gone"]);
  await turn(false);
  expect(happened).toEqual(["shown", "gone", "shown"]);
  press(1);
  expect(await answer).toBe(1);
  expect(events.listenerCount("locked")).toBe(0);
});
