import { guideNow } from "../guide/state.ts";
import { until } from "../requests/waits.ts";

/** A little less than the main process waits for an action: one that it has called unanswered must never be done. */
const IN_TIME_MS = 70_000;

const waiting: object[] = [];

/**
 * One action after the other, in the order in which they were asked for, whichever AI asks: the user can follow only
 * one cursor, and reads a question undisturbed. `work` asks `checkInTime` right before it changes anything.
 */
export async function inTurn<T>(work: (checkInTime: () => void) => Promise<T>): Promise<T> {
  const [me, lapses] = [{}, Date.now() + IN_TIME_MS];
  const asking = () => guideNow().ask !== undefined;
  const checkInTime = () => {
    if (Date.now() >= lapses) throw new Error("that took too long, so it was not done. Map again.");
  };
  waiting.push(me);
  try {
    await until(() => asking() || waiting[0] === me, IN_TIME_MS);
    if (asking()) throw new Error("the user is still being asked about another action; wait for their answer");
    return await work(checkInTime);
  } finally {
    waiting.splice(waiting.indexOf(me), 1);
  }
}
