import type { KeyboardEvent, MouseEvent } from "react";
import { pressOnce } from "./keys.ts";

/** As long as two clicks count as a double one. */
const DOUBLE_MS = 500;
const PRESSES = ["Enter", " "];

/**
 * Whether the latest key was the same Enter or Space again, as the second half of a double click is, on the same button or
 * on one that took the focus by itself.
 */
let keyDoubled = false;
let lastKey: Pick<globalThis.KeyboardEvent, "key" | "target" | "timeStamp"> | undefined;

/** Whether the latest press fell on a disabled button, and how many did right before it. */
let onDisabled = false;
let idlePresses = 0;
globalThis.document?.addEventListener(
  "pointerdown",
  ({ target }) => {
    idlePresses = onDisabled ? idlePresses + 1 : 0;
    onDisabled = target instanceof Element && target.closest(":disabled") !== null;
    lastKey = undefined;
  },
  true,
);

globalThis.document?.addEventListener(
  "keydown",
  ({ key, target, timeStamp, repeat }) => {
    if (repeat) return;
    const again = PRESSES.includes(key) && key === lastKey?.key && timeStamp - lastKey.timeStamp < DOUBLE_MS;
    const unmoved = target === lastKey?.target || (target instanceof Element && target.matches("[data-autofocus]"));
    keyDoubled = again && unmoved;
    lastKey = { key, target, timeStamp };
  },
  true,
);

/**
 * Spread it on a button, or on a row of them, whose press puts another button in its place: the next row's, or the yes to
 * its own question. Neither the second half of a double click or of a key pressed twice, nor an Enter that is held down,
 * presses that one.
 */
export const SINGLE_PRESS = {
  onClickCapture(event: MouseEvent): void {
    // Presses while the button was still disabled did nothing, so they don't count as the first of a double click.
    if (event.detail > 1 + idlePresses) event.stopPropagation();
  },
  onKeyDown(event: KeyboardEvent): void {
    pressOnce(event);
    if (keyDoubled && event.target instanceof HTMLButtonElement) event.preventDefault();
  },
};
