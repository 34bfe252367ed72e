import type { AxisTag } from "../layer.ts";
import type { ChartFrame } from "./frame.ts";

/* What stands on the price axis, so that nothing covers another. The last price wins over all. */

const TICK_ROOM = 16;
export const TAG_HEIGHT = 20;
/** What the countdown adds under the last price's tag. */
export const NOTE_HEIGHT = 14;

/** The tag of a price in sight. */
export interface ShownTag {
  tag: AxisTag;
  y: number;
}

export const isShown = ({ lo, hi }: Pick<ChartFrame, "lo" | "hi">, price: number | undefined): price is number =>
  price !== undefined && price >= lo && price <= hi;

/** In the order in which they are given room. */
export const shownTags = (frame: ChartFrame): ShownTag[] =>
  frame.tags
    .filter(({ price }) => isShown(frame, price))
    .sort((a, b) => Number(a.yields ?? false) - Number(b.yields ?? false))
    .map((tag) => ({ tag, y: frame.y(tag.price) }));

/** The heights that the last price's tag covers on the axis. */
export function lastPriceSpan(frame: Pick<ChartFrame, "lo" | "hi" | "y" | "bid" | "bidNote">): [number, number][] {
  if (!isShown(frame, frame.bid)) return [];
  const y = frame.y(frame.bid);
  return [[y - TAG_HEIGHT / 2, y + TAG_HEIGHT / 2 + (frame.bidNote ? NOTE_HEIGHT : 0)]];
}

/** The tags that there is room for; earlier ones win over later ones. */
export function placeTags(frame: ChartFrame, tags: readonly ShownTag[]): ShownTag[] {
  const taken = lastPriceSpan(frame);
  return tags.filter(({ y }) => {
    const [from, to] = [y - TAG_HEIGHT / 2, y + TAG_HEIGHT / 2];
    if (taken.some(([start, end]) => to > start - 1 && from < end + 1)) return false;
    taken.push([from, to]);
    return true;
  });
}

/** The ticks whose figure neither a tag nor a pane's edge can touch. */
export function labelledTicks(frame: ChartFrame, tags: readonly ShownTag[]): number[] {
  const clear = TICK_ROOM - TAG_HEIGHT / 2;
  const last = lastPriceSpan(frame);
  return frame.ticks.filter((tick) => {
    const y = frame.y(tick);
    if (frame.panes.length > 0 && y > frame.top + frame.plotH - clear) return false;
    if (last.some(([start, end]) => y > start - clear && y < end + clear)) return false;
    return !tags.some((tag) => Math.abs(tag.y - y) < TICK_ROOM);
  });
}
