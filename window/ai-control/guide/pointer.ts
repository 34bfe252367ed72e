import { countdown } from "./countdown.ts";
import { leaveBar } from "./guide.ts";
import { type AiGuideState, type CursorMotion, dropTarget, guideNow, NO_NOTE, setGuide } from "./state.ts";

const CURSOR_DELAY_MS: Record<CursorMotion, number> = { full: 550, fast: 250, off: 0 };

const highlight = countdown(clearHighlight);

/** How long the cursor takes to a target: 0 where nobody would see it move, or the user wants no motion. */
export const glideMs = (cursor: CursorMotion): number =>
  document.hidden || matchMedia("(prefers-reduced-motion: reduce)").matches ? 0 : CURSOR_DELAY_MS[cursor];

/** Sends the cursor on its way, and answers how long that is. The target stays until something clears it. */
export function pointAt(
  target: Element,
  words: Partial<Pick<AiGuideState, "line" | "text" | "meant" | "step" | "of">>,
): number {
  const { move, cursor } = guideNow();
  highlight.cancel();
  setGuide({ ...NO_NOTE, ...words, target, move: move + 1, isRead: false });
  return glideMs(cursor);
}

/** Shows the press of an action. */
export const pressCursor = (): void => setGuide({ click: guideNow().click + 1 });

/** An AI that only points has the bar for as long as it points at something. */
export function clearHighlight(): void {
  highlight.cancel();
  const { target, mode } = guideNow();
  if (!target) return;
  dropTarget();
  if (mode === "guide") leaveBar();
}

/** Clears the highlight after a time, unless the next target comes first. */
export const clearHighlightAfter = highlight.start;
