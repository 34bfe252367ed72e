import { getNextTabbable, getPreviousTabbable } from "@floating-ui/react/utils";
import type { FocusEvent } from "react";

/** In a small window they lie over the chart, and afloat over each other. */
const PANELS = ".mk-panel, .panel-frame";

function isCovered(control: Element): boolean {
  const { left, top, right, bottom } = control.getBoundingClientRect();
  const panel = document.elementFromPoint((left + right) / 2, (top + bottom) / 2)?.closest(PANELS);
  if (!panel || panel.contains(control)) return false;
  const over = panel.getBoundingClientRect();
  return left >= over.left && right <= over.right && top >= over.top && bottom <= over.bottom;
}

/** Nobody would see that the keyboard is on what lies wholly under a panel, so Tab passes that by. */
export function passCovered({ target, relatedTarget }: FocusEvent<Element, Element>): void {
  if (!relatedTarget || !isCovered(target)) return;
  // What is only scrolled away may seem to lie there.
  target.scrollIntoView({ block: "nearest" });
  if (!isCovered(target)) return;
  const isAhead = relatedTarget.compareDocumentPosition(target) & Node.DOCUMENT_POSITION_FOLLOWING;
  (isAhead ? getNextTabbable : getPreviousTabbable)(target)?.focus();
}
