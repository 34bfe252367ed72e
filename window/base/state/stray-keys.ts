import { isOperated } from "./untaken-presses.ts";

const PRESSES = ["Enter", " "];
/** They lead the keyboard elsewhere, or do nothing by themselves. */
const LEADS_ON = /^(Tab|Arrow\w+|Shift|Control|Alt|AltGraph|Meta|CapsLock)$/;

/** What has the keyboard, though something else has had it since its user brought it there. */
let cameBackTo: EventTarget | null = null;
let isStray = false;

/** A dialog or a menu gives the keyboard back to where it was. Answers whether that could take it. */
export function giveKeyboardBack(to: HTMLElement | SVGElement, options?: FocusOptions): boolean {
  cameBackTo = to;
  to.focus(options);
  // What was replaced there may hand it on to what has come in its place.
  if (to.contains(document.activeElement)) return true;
  cameBackTo = null;
  return false;
}

/**
 * What the button that has the keyboard does has changed, or its user may have left it: whoever heard its name before has to
 * come to it anew.
 */
export function meansAnother(): void {
  cameBackTo = document.activeElement;
}

/**
 * For `onFocus` of a field in which typing begins anew. Whoever only comes back to it, from a dialog or another program,
 * goes on where they were: the rest of a price must not take the place of its beginning.
 */
export function selectText({ target }: { target: HTMLInputElement }): void {
  if (target !== cameBackTo) target.select();
}

/** Something lies over it, such as a panel that has opened since, or it is scrolled out of sight. */
function isUnseen(button: Element): boolean {
  const { left, top, width, height } = button.getBoundingClientRect();
  return !button.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}

/**
 * Whether the key that presses a button right now may be meant for something else: a second Enter for the dialog that has
 * just closed, or one for what was being typed. Only Tab, an arrow or the pointer brings the keyboard to a button. Nor does
 * anybody mean a button that they can't see.
 */
export const isStrayKey = (): boolean => isStray && !isOperated();

// At the window, since what is typed into a timeframe goes no further.
globalThis.window?.addEventListener(
  "keydown",
  ({ key, target }) => {
    const isPress = PRESSES.includes(key);
    const button = isPress && target instanceof Element && target.matches("button, [role=button]") && target;
    isStray = button !== false && (button === cameBackTo || isUnseen(button));
    if (!isPress && !LEADS_ON.test(key)) cameBackTo = target;
  },
  true,
);
// A space presses as it is let go.
globalThis.window?.addEventListener("keyup", () => setTimeout(() => (isStray = false)), true);
globalThis.window?.addEventListener("pointerdown", () => (isStray = false), true);
globalThis.window?.addEventListener(
  "focusout",
  ({ relatedTarget }) => {
    if (relatedTarget !== cameBackTo) cameBackTo = null;
  },
  true,
);
// Another program has the keyboard now, and gives it back to the same place.
globalThis.window?.addEventListener("blur", ({ target }) => {
  if (target === window) cameBackTo = document.activeElement;
});
