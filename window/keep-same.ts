import { isRecord } from "../shared/is-record.ts";

/**
 * `next`, with every part that equals the one in `before` replaced by that very object, down to `before` itself when
 * nothing changed. What compares by identity then redraws only what changed. For plain data as it comes from JSON.
 */
export function keepSame<T>(before: unknown, next: T): T {
  if (Object.is(before, next)) return next;
  if (Array.isArray(before) && Array.isArray(next)) {
    const kept = next.map((value, i) => keepSame(before[i], value));
    return (before.length === next.length && kept.every((value, i) => value === before[i]) ? before : kept) as T;
  }
  if (isRecord(before) && isRecord(next)) {
    const names = Object.keys(next);
    const kept: Record<string, unknown> = {};
    let same = names.length === Object.keys(before).length;
    for (const name of names) {
      kept[name] = keepSame(before[name], next[name]);
      same &&= Object.hasOwn(before, name) && Object.is(kept[name], before[name]);
    }
    return (same ? before : kept) as T;
  }
  return next;
}
