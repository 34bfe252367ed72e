/** Why the latest press did nothing real, in English: its user reads it on the screen, and an AI in the answer to its click. */
let reason: string | undefined;
let operated = false;

/** Called by whatever refuses or holds back a press on a control that is switched on. */
export function notTaken(why: string): void {
  reason = why;
}

/** Does what a press does, and answers why the window didn't take it, if so. */
export function whyNotTaken(press: () => void): string | undefined {
  reason = undefined;
  operated = true;
  try {
    press();
  } finally {
    operated = false;
  }
  return reason;
}

/** An AI or a routine is pressing, and no hand. */
export const isOperated = (): boolean => operated;
