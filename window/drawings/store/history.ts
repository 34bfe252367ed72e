import type { ChartDrawing } from "../../../shared/drawings.ts";
import { nextUndoStamp, type UndoStamps } from "../../base/state/undo-stamp.ts";
import type { DrawingPatch } from "../record.ts";

const MOST_STEPS = 100;

/** `byOthers`: it wasn't done in this window, but as an AI does it, by a tool. */
export type DrawingUndoStep = { byOthers?: true } & (
  | { did: "add" | "remove"; drawings: ChartDrawing[] }
  | { did: "change"; id: number; before: DrawingPatch; after: DrawingPatch }
);

interface Entry {
  step: DrawingUndoStep;
  seq: number;
  undone: number;
}

/** What can be undone and done again. It only keeps the steps; carrying them out is its owner's. */
export class DrawingHistory {
  #done: Entry[] = [];
  #undone: Entry[] = [];
  #newest = 0;

  record(step: DrawingUndoStep): void {
    this.#newest = nextUndoStamp();
    this.#done = [...this.#done, { step, seq: this.#newest, undone: 0 }].slice(-MOST_STEPS);
    this.dropRedo();
  }

  /** For steps that turn out never to have happened. */
  forget(isVoid: (step: DrawingUndoStep) => boolean): void {
    this.#done = this.#done.filter(({ step }) => !isVoid(step));
    this.#undone = this.#undone.filter(({ step }) => !isVoid(step));
  }

  back(): DrawingUndoStep | undefined {
    const entry = this.#done.pop();
    if (entry) this.#undone.push({ ...entry, undone: nextUndoStamp() });
    return entry?.step;
  }

  forth(): DrawingUndoStep | undefined {
    const entry = this.#undone.pop();
    if (entry) this.#done.push(entry);
    return entry?.step;
  }

  dropRedo(): void {
    this.#undone = [];
  }

  peek(): UndoStamps {
    return { undo: this.#done.at(-1)?.seq ?? 0, redo: this.#undone.at(-1)?.undone ?? 0, newest: this.#newest };
  }
}
