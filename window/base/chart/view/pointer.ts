import type { KeyboardEvent, PointerEvent, SyntheticEvent } from "react";

/** Lets a drag go on outside the element. */
export function capture(event: PointerEvent): void {
  try {
    event.currentTarget.setPointerCapture(event.pointerId);
  } catch {
    // The pointer is gone already, or isn't the page's to hold: the drag then works while it stays over the element.
  }
}

export const keepFromPlot = (event: SyntheticEvent): void => event.stopPropagation();

/** Keeps a key from the chart and from the page. */
export function claimKey(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopPropagation();
}
