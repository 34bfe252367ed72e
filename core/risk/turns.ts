import type { TradeRequest } from "../bridge/records.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { StoredPreview } from "./open-previews.ts";

type Confirmed = StoredPreview | Bundle;

/** What goes first when several wait: closing and cancelling, then what changes an open entry, then new orders. */
const RANKS = { close: 0, close_many: 0, cancel: 0, modify: 1, modify_order: 1, auto: 1, basket: 1, open: 2 } as const;
const NEW_ORDER = RANKS.open;

const rankOf = ({ action }: TradeRequest): number => RANKS[action];
/** All steps of a bundle are of one rank. */
const firstRequest = (confirmed: Confirmed) =>
  "legs" in confirmed ? confirmed.legs[0].preview.request : confirmed.request;
const requestsOf = (confirmed: Confirmed) =>
  "legs" in confirmed ? confirmed.legs.map((leg) => leg.preview.request) : [confirmed.request];

interface Turn {
  rank: number;
  of: Confirmed | undefined;
  /** Answers when it has ended; it never fails. */
  run(): Promise<unknown>;
}

/**
 * The turns of one account's confirmations: one at a time. A bundle may take minutes, so between two of its steps it lets
 * pass what must not wait for it.
 */
export class Turns {
  readonly #waiting: Turn[] = [];
  #isServing = false;

  take<T>(of: Confirmed | undefined, work: () => Promise<T>): Promise<T> {
    let start = () => {};
    // Bound here, the work belongs to its own call, whoever starts it.
    const result = new Promise<void>((resolve) => {
      start = resolve;
    }).then(work);
    const run = () => {
      start();
      return result.catch(() => {});
    };
    this.#waiting.push({ rank: of ? rankOf(firstRequest(of)) : NEW_ORDER, of, run });
    void this.#serve();
    return result;
  }

  /** Runs what goes before the rest of a bundle. */
  async letPass(rest: readonly TradeRequest[]): Promise<void> {
    const next = () => this.#next(({ of, rank }) => of !== undefined && passes(of, rank, rest));
    for (let turn = next(); turn; turn = next()) await turn.run();
  }

  async #serve(): Promise<void> {
    if (this.#isServing) return;
    this.#isServing = true;
    for (let turn = this.#next(); turn; turn = this.#next()) await turn.run();
    this.#isServing = false;
  }

  /** Of one rank, whoever came first. */
  #next(may: (turn: Turn) => boolean = () => true): Turn | undefined {
    const able = this.#waiting.filter(may);
    const first = able.find(({ rank }) => able.every((other) => rank <= other.rank));
    if (first) this.#waiting.splice(this.#waiting.indexOf(first), 1);
    return first;
  }
}

/** A change comes after a bundle that still changes the same entry: the later word must hold. */
function passes(of: Confirmed, rank: number, rest: readonly TradeRequest[]): boolean {
  if (rank === NEW_ORDER || rank > rankOf(rest[0])) return false;
  if (rank === RANKS.close) return true;
  const changed = new Set(rest.map(ticketOf));
  return requestsOf(of).every((request) => !changed.has(ticketOf(request)));
}

const ticketOf = (request: TradeRequest) => ("ticket" in request ? request.ticket : undefined);
