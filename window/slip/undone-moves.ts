import { isChange, type SlipPreview } from "./preview.ts";

/** The levels that a change is about, as they were when its user began to type or drag; 0 where none was set. */
export type LevelsBefore = Partial<Record<"price" | "sl" | "tp", number>>;

/**
 * The levels that were moved since then, and that this change would take back: a stop that was tightened in MT5 would be
 * loosened again. A change that goes further the same way undoes nothing.
 */
export function undoneMoves(preview: Pick<SlipPreview, keyof LevelsBefore>, before: LevelsBefore = {}) {
  return (Object.entries(before) as [keyof LevelsBefore, number][]).flatMap(([name, from]) => {
    const { [name]: level } = preview;
    if (!isChange(level) || level.from === from || level.from === level.to) return [];
    const { from: now, to } = level;
    const goesFurther = from > 0 && now > 0 && to > 0 && (now - from) * (to - now) > 0;
    return goesFurther ? [] : [{ name, from, to: now }];
  });
}
