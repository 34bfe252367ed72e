import type { Point } from "../../base/widgets/floating.tsx";
import { overlap } from "../../base/widgets/work-bars.tsx";

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

interface CalloutPlace extends Point {
  side: "right" | "left" | "below" | "above";
}

export const CALLOUT_WIDTH = 280;
export const CALLOUT_HEIGHT = 130;
const CALLOUT_GAP = 16;
const WINDOW_MARGIN = 12;
/** A callout at the side begins this far above its target's middle. */
const CALLOUT_RISE = 34;
const RING_GAP = 5;
const SHORTEST_TRAIL = 40;

/** Where the cursor's tip rests: off the middle, so that it doesn't hide what it points at. */
export const cursorPoint = ({ x, y, w, h }: Box): Point => ({
  x: x + Math.min(0.62 * w, Math.max(w - 8, 4)),
  y: y + Math.min(0.62 * h, Math.max(h - 6, 4)),
});

export const ringAround = ({ x, y, w, h }: Box): Box => ({
  x: x - RING_GAP,
  y: y - RING_GAP,
  w: w + 2 * RING_GAP,
  h: h + 2 * RING_GAP,
});

/** None for a short way. The angle is in radians. */
export function trailOf(from: Point, to: Point): { length: number; angle: number } | undefined {
  const [across, down] = [to.x - from.x, to.y - from.y];
  const length = Math.hypot(across, down);
  return length > SHORTEST_TRAIL ? { length, angle: Math.atan2(down, across) } : undefined;
}

const heldIn = (start: number, size: number, room: number) =>
  Math.max(WINDOW_MARGIN, Math.min(start, room - size - WINDOW_MARGIN));

/** The callout's top left corner, on the first side of its target where it has room and hides none of `spared`. */
export function aiCalloutPlacement(
  { x, y, w, h }: Box,
  height = CALLOUT_HEIGHT,
  spared: readonly DOMRect[] = [],
): CalloutPlace | undefined {
  const sideRoom = CALLOUT_WIDTH + CALLOUT_GAP + WINDOW_MARGIN;
  const top = heldIn(y + h / 2 - CALLOUT_RISE, height, innerHeight);
  const left = heldIn(x + w / 2 - CALLOUT_WIDTH / 2, CALLOUT_WIDTH, innerWidth);
  const places: CalloutPlace[] = [];
  if (innerWidth - (x + w) >= sideRoom) places.push({ side: "right", x: x + w + CALLOUT_GAP, y: top });
  if (x >= sideRoom) places.push({ side: "left", x: x - CALLOUT_WIDTH - CALLOUT_GAP, y: top });
  if (innerHeight - (y + h) >= height + CALLOUT_GAP) places.push({ side: "below", x: left, y: y + h + CALLOUT_GAP });
  places.push({ side: "above", x: left, y: Math.max(WINDOW_MARGIN, y - height - CALLOUT_GAP) });
  return places.find(({ x, y }) => {
    const callout = new DOMRect(x, y, CALLOUT_WIDTH, height);
    return !spared.some((box) => overlap(callout, box));
  });
}
