import { refuse } from "../../../shared/refusals/refusals.ts";
import { stopGuide } from "../guide/guide.ts";
import { guideNow } from "../guide/state.ts";
import type { WindowRequest } from "../op.ts";
import { until } from "../waits.ts";

/** A little less than the main process waits for an action: one that it has given up on must never be done. */
const IN_TIME_MS = 70_000;

interface Turn {
  work: unknown;
  wanted: boolean;
}

/** The first one is being done. */
const turns: Turn[] = [];

async function take<T>(me: Turn, act: () => Promise<T>): Promise<T> {
  try {
    return await act();
  } catch (error) {
    throw me.wanted ? error : refuse("given_up");
  } finally {
    turns.splice(turns.indexOf(me), 1);
  }
}

/**
 * One action after the other, in the order in which they were asked for, whichever AI asks: the user can follow only
 * one cursor, and reads a question undisturbed. `act` asks `checkWanted` right before it changes anything.
 */
export async function inTurn<T>({ work }: WindowRequest, act: (checkWanted: () => void) => Promise<T>): Promise<T> {
  const [me, lapses] = [{ work, wanted: true }, Date.now() + IN_TIME_MS];
  const asking = () => guideNow().ask !== undefined;
  const checkWanted = () => {
    if (!me.wanted) throw refuse("given_up");
    if (asking()) throw refuse("another_question_open");
    if (Date.now() >= lapses) throw new Error("that took too long, so it was not done. Map again.");
  };
  turns.push(me);
  return take(me, async () => {
    await until(() => asking() || turns[0] === me, IN_TIME_MS);
    checkWanted();
    return act(checkWanted);
  });
}

/** For a question that belongs to no action here: it comes before those that wait. */
export function beforeOthers<T>({ work }: WindowRequest, ask: () => Promise<T>): Promise<T> {
  const me = { work, wanted: true };
  turns.unshift(me);
  return take(me, ask);
}

/** The AI behind an action or a question was stopped, or is gone. */
export function giveUp(work: unknown): void {
  const turn = turns.find((one) => one.work === work);
  if (!turn) return;
  turn.wanted = false;
  // Its question and its cursor go at once; what it did can still be put back.
  if (turn === turns[0]) stopGuide(false, true);
}
