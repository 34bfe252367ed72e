/** Where a history stands in the one order of all undo steps; 0 is none. */
export interface UndoStamps {
  /** When its newest undo step was recorded. */
  undo: number;
  /** When its newest redo step was undone. */
  redo: number;
  /** When it last recorded a step at all. */
  newest: number;
}

let last = 0;

/** One counter for the whole window, so that the steps of studies and of drawings can be put in one order. */
export const nextUndoStamp = (): number => ++last;
