import type { UndoStamps } from "../base/state/undo-stamp.ts";

interface History {
  peek(): UndoStamps;
  undo(): void;
  redo(): void;
  dropRedo(): void;
}

// Several histories, one order: they take their stamps from one counter. On a tie the first named goes first.

const newestBy = (histories: readonly History[], step: "undo" | "redo"): History | undefined =>
  histories.filter((one) => one.peek()[step] > 0).sort((a, b) => b.peek()[step] - a.peek()[step])[0];

/** A change in any of them ends what the others could redo, as it would in a single history. */
const outrun = (history: History, all: readonly History[]) =>
  all.some((other) => other !== history && other.peek().newest > history.peek().redo);

export const nextUndo = (histories: readonly History[]): History | undefined => newestBy(histories, "undo");

export const nextRedo = (histories: readonly History[]): History | undefined =>
  newestBy(
    histories.filter((one) => !outrun(one, histories)),
    "redo",
  );

export function redoNewest(histories: readonly History[]): void {
  for (const one of histories) if (one.peek().redo > 0 && outrun(one, histories)) one.dropRedo();
  nextRedo(histories)?.redo();
}
