import { setTimeout as sleep } from "node:timers/promises";
import { because, Refusal } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { fateOf } from "../../shared/result.ts";
import { NoAnswerError } from "../bridge/no-answer.ts";
import type { AccountInfo } from "../bridge/records.ts";
import { BridgeNotConnectedError } from "../bridge/server.ts";
import { steadyNow } from "../steady-clock.ts";
import type { AccountReads, Broker } from "./broker.ts";

/** Between two looks for a terminal that is gone, or for an order whose answer was lost. */
export const LOST_MS = 1500;
/** How many such pauses to wait at most: two minutes. */
const PAUSES = 80;

/** Whether the terminal is linked to its broker. */
export const isLinked = (broker: Pick<AccountReads, "getAccount">): Promise<boolean> =>
  broker.getAccount().then(
    ({ broker_connected }) => broker_connected !== false,
    () => false,
  );

/**
 * Whether the terminal has all that its broker has. If it isn't linked to it, or has just come back and lists nothing yet, an order
 * that it doesn't list may exist all the same.
 */
export const hasItsBroker = async (broker: Pick<Broker, "getAccount" | "isLoading">): Promise<boolean> =>
  !broker.isLoading() && isLinked(broker);

/** Whether the terminal itself says so. One that can't be asked may work on with its broker, and whatever it watches. */
export const lacksItsBroker = (broker: Pick<AccountReads, "getAccount">): Promise<boolean> =>
  broker.getAccount().then(
    ({ broker_connected }) => broker_connected === false,
    () => false,
  );

type Connection = Pick<AccountInfo, "broker_connected">;

/** Refuses an empty list of a terminal that has lost its broker: much may be open there. */
export function requireTold({ broker_connected }: Connection, entries: readonly unknown[]): void {
  if (broker_connected === false && entries.length === 0) throw new LineError([because("entries_untold")]);
}

/** For whoever shows a list: whether it is only what was last known. */
export function isLastKnown(account: Connection, entries: readonly unknown[]): boolean {
  requireTold(account, entries);
  return account.broker_connected === false;
}

/**
 * For whoever didn't find an entry: throws if the terminal has lost its broker, or has just come back and lists nothing yet. The
 * entry may be open all the same.
 */
export async function assertGone(broker: Pick<Broker, "getAccount" | "isLoading">): Promise<void> {
  const { broker_connected } = await broker.getAccount();
  requireTold({ broker_connected: broker.isLoading() ? false : broker_connected }, []);
}

/**
 * Waits for a terminal that is gone, or has lost its broker; answers whether it is back. An expert leaves for some
 * seconds whenever its chart changes or it is compiled anew, so what has sent nothing yet waits rather than fails.
 */
export async function lineBack(broker: Broker, pauseMs = LOST_MS): Promise<boolean> {
  // Wait by the clock, not by the number of looks: one look at a terminal that hangs can take as long as many pauses.
  const end = steadyNow() + PAUSES * pauseMs;
  for (;;) {
    if (await isLinked(broker)) return true;
    if (steadyNow() >= end) return false;
    await sleep(pauseMs);
  }
}

/** Waits for a terminal that is away, however long that takes: nobody waits for what is read then. */
export async function onceBack(broker: Pick<Broker, "ready">): Promise<void> {
  while (!broker.ready) await sleep(LOST_MS, undefined, { ref: false });
}

/** The line failed before anything was sent. It may be back by now. */
export class LineError extends Refusal {
  constructor(reasons: readonly Reason[] = [because("broker_absent")]) {
    super(reasons);
  }
}

const LINE_ERRORS = [NoAnswerError, BridgeNotConnectedError, LineError];

/** Whether the line failed, and not the request itself. An order whose answer was lost is known by its fate. */
export const isOfLine = (error: unknown): boolean =>
  fateOf(error) === "unknown" || LINE_ERRORS.some((kind) => error instanceof kind);

/** As `isOfLine`, but also true if the terminal refused something because it has lost its broker. */
export const lineBroke = async (broker: Broker, error: unknown): Promise<boolean> =>
  isOfLine(error) || !(await isLinked(broker));

/** How often a piece of work is begun, at most, when the line keeps breaking. */
const TRIES = 5;

/** Does a piece of work despite a broken line. `twice`: it may reach the broker twice, as a new stop may. */
export type Persist = <T>(work: () => Promise<T>, how?: { twice?: boolean }) => Promise<T>;

/**
 * For work that a broken line may cut short: it is begun again once the line is back, unless it may have sent
 * something. If the line stays away once, later work doesn't wait for it any more.
 */
export function persistence(broker: Broker, pauseMs = LOST_MS): Persist {
  let isGone = false;
  return async (work, { twice = false } = {}) => {
    for (let left = TRIES - 1; ; left--) {
      try {
        return await work();
      } catch (error) {
        const mayRepeat = left > 0 && !isGone && (twice || fateOf(error) === "refused");
        if (!mayRepeat || !(await lineBroke(broker, error))) throw error;
        isGone = !(await lineBack(broker, pauseMs));
        if (isGone) throw error;
      }
    }
  };
}
