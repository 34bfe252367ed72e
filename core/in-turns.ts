import { setImmediate as nextTurn } from "node:timers/promises";
import type { Steps } from "./analysis/steps.ts";

/** Work that has gone on for so long makes room at its next pause. */
const TURN_MS = 8;

/** Does long work in steps, so that an order gets through between two of them: ten years of deals would hold it up. */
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
