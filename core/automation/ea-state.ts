import type { EaEvent } from "../bridge/records.ts";

interface EaCondState {
  /** The limits as last sent. */
  guard: string;
  guardAt: number;
  listAt: number;
  /** Read the expert's list at the next look. */
  dirty: boolean;
  /** Whether the list was read since the expert connected. */
  listed?: boolean;
  /** The part of the day's loss limit that was last left for the orders that it keeps. */
  dayLeft?: number;
  /** The commission of those orders, by their id, in the account's currency. */
  costs?: ReadonlyMap<number, number>;
  /** When the limits last had no room for the orders that are watched here, by their id. */
  unfit: Map<number, number>;
  /**
   * The broker's time at which the expert was done with an order, by its id. The expert tells it at that moment alone: its
   * list has no times.
   */
  doneAt: Map<number, number>;
  /** It is connected, but did not take the limits when they were last sent. */
  deaf?: boolean;
}

const states = new Map<string, EaCondState>();

export function stateOf(account: string): EaCondState {
  let state = states.get(account);
  if (!state) {
    state = { guard: "", guardAt: 0, listAt: 0, dirty: true, unfit: new Map(), doneAt: new Map() };
    states.set(account, state);
  }
  return state;
}

/** The expert's list has changed, or is about to. */
export function eaCondsDirty(account: string): void {
  stateOf(account).dirty = true;
}

/** The expert tells that it is done with an order. */
export function eaCondDone(account: string, { id, time }: EaEvent): void {
  if (time !== undefined) stateOf(account).doneAt.set(Number(id), time);
  eaCondsDirty(account);
}

/** Forgets what was sent and read: after a new connection the expert may be another one. */
export function eaCondsReset(account: string): void {
  states.delete(account);
}
