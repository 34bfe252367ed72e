import type { MouseEvent } from "react";
import { pressOnce } from "./keys.ts";

/** Whether the latest press fell on a disabled button, and how many did right before it. */
let onDisabled = false;
let idlePresses = 0;
globalThis.document?.addEventListener(
  "pointerdown",
  ({ target }) => {
    idlePresses = onDisabled ? idlePresses + 1 : 0;
    onDisabled = target instanceof Element && target.closest(":disabled") !== null;
  },
  true,
);

/**
 * Spread it on a button, or on a row of them, whose press puts another button in its place: the next row's, or the yes to
 * its own question. Neither the second half of a double click nor an Enter that is held down presses that one.
 */
export const SINGLE_PRESS = {
  onClickCapture(event: MouseEvent): void {
    // Presses while the button was still disabled did nothing, so they don't count as the first of a double click.
    if (event.detail > 1 + idlePresses) event.stopPropagation();
  },
  onKeyDown: pressOnce,
};
