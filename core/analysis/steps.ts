/** A long calculation that yields wherever it may be paused. */
export type Steps<Result> = Generator<undefined, Result, undefined>;

/**
 * Runs the steps to their end without a pause and hands back what the generator returns.
 */
export function atOnce<Result>(steps: Steps<Result>): Result {
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}

const ITEMS_A_STEP = 2000;

/**
 * Pauses after each batch, the last included: 4500 items give three pauses, none gives none.
 */
export function* eachInSteps<Item>(items: readonly Item[], work: (item: Item) => void): Steps<void> {
  for (let from = 0; from < items.length; from += ITEMS_A_STEP) {
    const end = Math.min(from + ITEMS_A_STEP, items.length);
    for (let i = from; i < end; i += 1) work(items[i]);
    yield;
  }
}
