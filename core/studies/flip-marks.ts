/*
 * Turns a per-bar direction into tones for colouring, and its reversals into paired events and
 * chart marks.
 */
import type { Bars } from "./bars.ts";
import type { StudyEvent, StudyMark, StudyTone } from "./records.ts";

/** The tones of a direction: 1 up, -1 down, 0 not known yet. */
export function directionTones(direction: Int8Array): (StudyTone | null)[] {
  return Array.from(direction, (way) => (way === 0 ? null : way > 0 ? "up" : "down"));
}

/** Where a direction turns; its beginning is no turn. */
export function flipMarks(
  direction: Int8Array,
  { high, low }: Bars,
  upKey: string,
  downKey: string,
  upText?: string,
  downText?: string,
): { events: StudyEvent[]; marks: StudyMark[] } {
  const events: StudyEvent[] = [];
  const marks: StudyMark[] = [];
  for (let i = 1; i < direction.length; i++) {
    // The product is -1 only between opposite neighbours, so a step from or to 0 is no flip.
    if (direction[i] * direction[i - 1] !== -1) continue;
    const up = direction[i] > 0;
    const text = up ? upText : downText;
    events.push({ i, key: up ? upKey : downKey });
    // An upward mark sits at the bar's low, a downward one at its high; without a text the key is
    // left out altogether.
    marks.push({
      ...(up ? { i, v: low[i], dir: 1, tone: "up" } : { i, v: high[i], dir: -1, tone: "down" }),
      ...(text && { text }),
    });
  }
  return { events, marks };
}
