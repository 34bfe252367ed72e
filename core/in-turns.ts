import { setImmediate as nextTurn } from "node:timers/promises";
import type { Steps } from "./analysis/steps.ts";

/** Work that has gone on for so long makes room at its next pause. */
const TURN_MS = 8;

/** Ten years of deals take long enough to hold up an order; between two steps it gets through. */
export async function inTurns<Result>(steps: Steps<Result>): Promise<Result> {
  for (;;) {
    await nextTurn();
    const until = performance.now() + TURN_MS;
    do {
      const step = steps.next();
      if (step.done) return step.value;
    } while (performance.now() < until);
  }
}
