/*
 * Checks that drawings and studies undo and redo as one history. Each case plays a string of steps
 * on two small histories that take their stamps from the shared counter.
 */
import { expect, test } from "vitest";
import { nextUndoStamp } from "../base/state/undo-stamp.ts";
import { nextRedo, nextUndo, redoNewest } from "./undo-order.ts";

function history() {
  const done: number[] = [];
  let undone: number[] = [];
  let newest = 0;
  const history = {
    done,
    peek: () => ({ undo: done.at(-1) ?? 0, redo: undone.at(-1) ?? 0, newest }),
    undo: () => void (done.pop() && undone.push(nextUndoStamp())),
    // An empty stack pops `undefined`, so nothing is pushed. A step that moves gets a fresh stamp,
    // which makes the one undone last the first to be redone.
    redo: () => void (undone.pop() && done.push(nextUndoStamp())),
    dropRedo: () => {
      undone = [];
    },
    change: () => {
      // Only a change raises `newest`. In `d<s` the undone drawing is stamped before the study's
      // change, so it can no longer be redone.
      newest = nextUndoStamp();
      done.push(newest);
      history.dropRedo();
    },
  };
  return history;
}

// d and s change the drawings and the studies, < undoes, > redoes; then how many steps stand in each.
test.each([
  ["sd<", 0, 1, true],
  ["ds<", 1, 0, true],
  ["sds<<<<", 0, 0, true],
  ["sds<<<>>", 1, 1, true],
  ["sd<<>><", 0, 1, true],
  ["d<s", 0, 1, false],
  ["d<s>", 0, 1, false],
  ["d<s<>>", 0, 1, false],
])("%s leaves %i drawings and %i studies", (steps, drawn, studied, canRedo) => {
  const both = [history(), history()];
  const act: Record<string, () => void> = {
    d: both[0].change,
    s: both[1].change,
    "<": () => nextUndo(both)?.undo(),
    ">": () => redoNewest(both),
  };
  for (const step of steps) act[step]();
  expect([...both.map(({ done }) => done.length), nextRedo(both) !== undefined]).toEqual([drawn, studied, canRedo]);
});
