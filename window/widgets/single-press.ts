import type { MouseEvent } from "react";
import { pressOnce } from "./keys.ts";

/**
 * Spread it on a button, or on a row of them, whose press puts another button in its place: the next row's, or the yes to
 * its own question. Neither the second half of a double click nor an Enter that is held down presses that one.
 */
export const SINGLE_PRESS = {
  onClickCapture(event: MouseEvent): void {
    if (event.detail > 1) event.stopPropagation();
  },
  onKeyDown: pressOnce,
};
