import { setTimeout as sleep } from "node:timers/promises";
import { because, Refusal } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";
import { steadyNow } from "../steady-clock.ts";
import type { Broker } from "./broker.ts";

/** Between two looks for a terminal that is gone, or for an order whose answer was lost. */
export const LOST_MS = 1500;
/** A minute, with that pause. */
const PAUSES = 40;

/** What a terminal without its broker doesn't list may be there all the same. */
export const hasItsBroker = (broker: Broker): Promise<boolean> =>
  broker.getAccount().then(
    ({ broker_connected }) => broker_connected !== false,
    () => false,
  );

/**
 * Waits for a terminal that is gone, or has lost its broker; answers whether it is back. An expert leaves for some
 * seconds whenever its chart changes or it is compiled anew, so what has sent nothing yet waits rather than fails.
 */
export async function lineBack(broker: Broker, pauseMs = LOST_MS): Promise<boolean> {
  // By the clock: one look at a terminal that stands still takes many pauses.
  const end = steadyNow() + PAUSES * pauseMs;
  for (;;) {
    if (await hasItsBroker(broker)) return true;
    if (steadyNow() >= end) return false;
    await sleep(pauseMs);
  }
}

/** The line failed before anything was sent. It may be back by now. */
export class LineError extends Refusal {
  constructor(reasons: readonly Reason[] = [because("broker_absent")]) {
    super(reasons);
  }
}

const LINE_ERRORS = [NoAnswerError, BridgeNotConnectedError, LineError];

export const isOfLine = (error: unknown): boolean => LINE_ERRORS.some((kind) => error instanceof kind);

/** Whether it was the line that failed, and not what was asked: a little later the same may succeed. */
export const lineBroke = async (broker: Broker, error: unknown): Promise<boolean> =>
  isOfLine(error) || !(await hasItsBroker(broker));
