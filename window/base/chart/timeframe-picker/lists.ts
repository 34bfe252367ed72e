import { z } from "zod";
import { listOf } from "../../state/schemas.ts";
import { stored } from "../../state/stored.ts";
import {
  DEFAULT_STARRED_TIMEFRAMES,
  EXTRA_TIMEFRAMES,
  normalizeTimeframeList,
  parseTimeframe,
  parseTimeframeList,
  STANDARD_TIMEFRAMES,
  TIMEFRAME_GROUPS,
  type TimeframeGroup,
  type TimeframeInfo,
  type TimeframeUnit,
} from "../timeframes.ts";

const storedIds = (key: `zuv.tf.${string}`, fallback: readonly string[]) =>
  stored(key, listOf(z.string(), [...fallback]).transform(normalizeTimeframeList), [...fallback]);

/** The quick buttons. */
export const starredTimeframes = storedIds("zuv.tf.stars", DEFAULT_STARRED_TIMEFRAMES);
/** The intervals that the user added. */
export const customTimeframes = storedIds("zuv.tf.custom", []);
export const foldedGroups = stored("zuv.tf.folded", listOf(z.enum(TIMEFRAME_GROUPS)));

const without = <T>(list: readonly T[], entry: T) => list.filter((other) => other !== entry);
const toggled = <T>(list: readonly T[], entry: T) => (list.includes(entry) ? without(list, entry) : [...list, entry]);

/** All that the menu offers; the chart's own timeframe is always among them. */
export const offeredTimeframes = (custom: readonly string[], current: string): TimeframeInfo[] =>
  parseTimeframeList([...STANDARD_TIMEFRAMES, ...EXTRA_TIMEFRAMES, ...custom, current]);

export function toggleStar(id: string): void {
  starredTimeframes.update((stars) => normalizeTimeframeList(toggled(stars, id)));
}

export function toggleFolded(group: TimeframeGroup): void {
  foldedGroups.update((folded) => toggled(folded, group));
}

/** Null when the count is out of the unit's range. One that the menu offers anyway is not added again. */
export function addCustomTimeframe(unit: TimeframeUnit, count: string): TimeframeInfo | null {
  const info = parseTimeframe(unit + count.trim());
  if (info && !offeredTimeframes(customTimeframes.get(), "").some(({ id }) => id === info.id)) {
    customTimeframes.update((custom) => normalizeTimeframeList([...custom, info.id]));
  }
  return info;
}

export function deleteCustomTimeframe(id: string): void {
  customTimeframes.update((custom) => without(custom, id));
  starredTimeframes.update((stars) => without(stars, id));
}
