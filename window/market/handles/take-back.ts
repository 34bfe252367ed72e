import type { MultiChartState } from "../charts/arrangement.ts";

/**
 * Undoing one change of an AI's, given how things were `before` it, how it `left` them, and how they are `now`. What it
 * changed goes back only where it is still as the AI left it: whatever the user changed since stays.
 */

export const same = (a: unknown, b: unknown): boolean => JSON.stringify(a) === JSON.stringify(b);

export const takeBack = <T>(before: T, left: T, now: T): T => (same(now, left) ? before : now);

/** Field by field. */
export function takeBackFields<T extends object>(before: T, left: T, now: T): T {
  const back = { ...now };
  for (const key in { ...before, ...left }) {
    const value = takeBack(before[key], left[key], now[key]);
    if (value === undefined) delete back[key];
    else back[key] = value;
  }
  return back;
}

export function takeBackCharts(before: MultiChartState, left: MultiChartState, now: MultiChartState): MultiChartState {
  const sizes = takeBackFields(before.sizes, left.sizes, now.sizes);
  const sync = takeBackFields(before.sync, left.sync, now.sync);
  // If the user has chosen another layout since, its charts stay as they are.
  if (now.lay !== left.lay) return { ...now, sizes, sync };
  const slots = before.slots.map((slot, at) =>
    left.slots[at] ? takeBackFields(slot, left.slots[at], now.slots[at]) : slot,
  );
  const active = takeBack(before.active, left.active, now.active);
  return { ...before, slots, active: active < slots.length ? active : before.active, sizes, sync };
}

/** What the AI added goes, unless the user has made it their own by changing it; what it removed returns to its place. */
export function takeBackList<T extends { uid: string }>(
  before: readonly T[],
  left: readonly T[],
  now: readonly T[],
): T[] {
  const find = (list: readonly T[], { uid }: T) => list.find((entry) => entry.uid === uid);
  const back = now.flatMap((entry) => {
    const [old, asLeft] = [find(before, entry), find(left, entry)];
    if (old && asLeft) return takeBackFields(old, asLeft, entry);
    return same(asLeft, entry) ? [] : entry;
  });
  for (const [at, entry] of before.entries()) if (!find(left, entry) && !find(back, entry)) back.splice(at, 0, entry);
  return back;
}
