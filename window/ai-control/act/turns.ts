import { refuse } from "../../../shared/refusals/refusals.ts";
import { stopGuide } from "../guide/guide.ts";
import { guideNow, subscribeGuide } from "../guide/state.ts";
import { type WindowRequest, whoAsks } from "../op.ts";
import { until } from "../waits.ts";

/** A little less than the main process waits for an action: one that it has given up on must never be done. */
const IN_TIME_MS = 70_000;

interface Turn {
  who: string;
  work: unknown;
  wanted: boolean;
}

/** The first one is being done. */
const turns: Turn[] = [];

/** Whether another AI's action or question is dealt with now: until that is over, the bar names that AI. */
export const isOthersTurn = (request: WindowRequest): boolean => turns.length > 0 && turns[0].who !== whoAsks(request);

/** Between two steps of its work an AI seldom takes as long. */
const REST_MS = 3000;
let steppedAt = 0;
const noteStep = (): void => {
  steppedAt = Date.now();
};
subscribeGuide(noteStep);

/** Since when the AI of the bar rests; nothing while it does or asks something, and for a while after. */
export function restsSince(): number | undefined {
  const since = steppedAt + REST_MS;
  return turns.length === 0 && !guideNow().ask && Date.now() >= since ? since : undefined;
}

type Act<T> = (checkWanted: () => void) => Promise<T>;

async function takeTurn<T>(place: number, request: WindowRequest, act: Act<T>): Promise<T> {
  const lapses = Date.now() + IN_TIME_MS;
  const me: Turn = { who: whoAsks(request), work: request.work, wanted: true };
  const asking = () => guideNow().ask !== undefined;
  const checkWanted = () => {
    if (!me.wanted) throw refuse("given_up");
    if (asking()) throw refuse("another_question_open");
    if (Date.now() >= lapses) throw new Error("that took too long, so it was not done. Map again.");
  };
  turns.splice(place, 0, me);
  try {
    if (turns[0] !== me) await until(() => asking() || turns[0] === me, IN_TIME_MS);
    checkWanted();
    return await act(checkWanted);
  } catch (error) {
    throw me.wanted ? error : refuse("given_up");
  } finally {
    turns.splice(turns.indexOf(me), 1);
    noteStep();
  }
}

/**
 * One action after the other, in the order in which they were asked for, whichever AI asks: the user can follow only
 * one cursor, and reads a question undisturbed. `act` asks `checkWanted` right before it changes anything.
 */
export const inTurn = <T>(request: WindowRequest, act: Act<T>): Promise<T> => takeTurn(turns.length, request, act);

/** For a question that belongs to no action here: it comes before those that wait, after the one that is being done. */
export const beforeOthers = <T>(request: WindowRequest, ask: Act<T>): Promise<T> => takeTurn(1, request, ask);

/** The AI behind an action or a question was stopped, or is gone. */
export function giveUp(work: unknown): void {
  const turn = turns.find((one) => one.work === work);
  if (!turn) return;
  turn.wanted = false;
  // Its question and its cursor go at once; what it did can still be put back.
  if (turn === turns[0]) stopGuide(false, "stopped");
}
