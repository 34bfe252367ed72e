import { isOperated } from "./untaken-presses.ts";

const PRESSES = ["Enter", " "];
/** They lead the keyboard elsewhere, or do nothing by themselves. */
const LEADS_ON = /^(Tab|Arrow\w+|Shift|Control|Alt|AltGraph|Meta|CapsLock)$/;

/** What has the keyboard, though something else has had it since its user brought it there. */
let cameBackTo: EventTarget | null = null;
let isStray = false;

/** A dialog, a menu or another program has given the keyboard back to where it was. */
export function keyboardCameBack(): void {
  cameBackTo = document.activeElement;
}

/**
 * Whether the key that presses a button right now may be meant for something else: a second Enter for the dialog that has
 * just closed, or one for what was being typed. Only Tab, an arrow or the pointer brings the keyboard to a button.
 */
export const isStrayKey = (): boolean => isStray && !isOperated();

// At the window, since what is typed into a timeframe goes no further.
globalThis.window?.addEventListener(
  "keydown",
  ({ key, target }) => {
    const isPress = PRESSES.includes(key);
    isStray = isPress && target === cameBackTo && target instanceof Element && target.matches("button, [role=button]");
    if (!isPress && !LEADS_ON.test(key)) cameBackTo = target;
  },
  true,
);
// A space presses as it is let go.
globalThis.window?.addEventListener("keyup", () => setTimeout(() => (isStray = false)), true);
globalThis.window?.addEventListener("pointerdown", () => (isStray = false), true);
globalThis.window?.addEventListener("focusout", () => (cameBackTo = null), true);
globalThis.window?.addEventListener("blur", ({ target }) => target === window && keyboardCameBack());
