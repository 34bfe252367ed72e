import { setTimeout as sleep } from "node:timers/promises";
import type { OpenRequest, TradeRequest } from "../bridge/records.ts";
import type { Bundle } from "./bundles/bundle.ts";
import type { StoredPreview } from "./open-previews.ts";
import { closing } from "./own-closes.ts";

type Confirmed = StoredPreview | Pick<Bundle, "legs">;

/** All steps of a bundle are of one kind. */
export const previewsOf = (confirmed: Confirmed) =>
  "legs" in confirmed ? confirmed.legs.map(({ preview }) => preview) : [confirmed];

export const requestsOf = (confirmed: Confirmed): TradeRequest[] => previewsOf(confirmed).map(({ request }) => request);

/** What opens nothing and leaves no entry with more to lose passes every limit, whatever the orders before it have made. */
export const goesAtOnce = (confirmed: Confirmed) =>
  previewsOf(confirmed).every(({ request, raisesRisk }) => request.action !== "open" && !raisesRisk);

interface Turn {
  /** Absent for new orders. */
  changes?: readonly TradeRequest[];
  /** Answers when it has ended; it never fails. */
  run(): Promise<unknown>;
}

/**
 * The turns of one account's confirmations: one at a time, since each new order is judged by what the one before has made,
 * and so is a change that risks more. Closing, cancelling and protecting need no such check and go at once, even beside an
 * order that hangs. A change that risks more goes before new orders, and between two steps of a bundle.
 */
export class Turns {
  readonly #waiting: Turn[] = [];
  /** Of each confirmation that has no answer yet, also while it waits for its turn. */
  readonly #unanswered = new Set<readonly TradeRequest[]>();
  /** All that opens something, from its first check to its answer. */
  readonly #opening = new Set<Promise<unknown>>();
  #isServing = false;
  /** By what they do to which entry: the last that looks at it, until its request has left. */
  readonly #looking = new Map<string, Promise<void>>();

  /** For new orders that take their turns one by one, or are checked before they take one. */
  opens<T>(work: Promise<T>): Promise<T> {
    this.#opening.add(work);
    const ended = () => this.#opening.delete(work);
    work.then(ended, ended);
    return work;
  }

  /** Waits until all that is opening something now has ended, but not for long. Answers whether it has. */
  async haveOpened(ms: number): Promise<boolean> {
    const all = Promise.allSettled(this.#opening).then(() => true);
    return Promise.race([all, sleep(ms, false, { ref: false })]);
  }

  /** Whoever comes now has to wait, but for what goes at once. */
  get isTaken(): boolean {
    return this.#isServing;
  }

  take<T>(of: Confirmed | undefined, work: () => Promise<T>): Promise<T> {
    if (of && goesAtOnce(of)) return work();
    const requests = of && requestsOf(of);
    const action = requests?.[0].action;
    let start = () => {};
    // `then` is called here, so that the work runs in the call that asked for it, whoever starts its turn.
    const result = new Promise<void>((resolve) => {
      start = resolve;
    }).then(work);
    const run = () => {
      start();
      return result.catch(() => {});
    };
    this.#waiting.push({ changes: action === "open" ? undefined : requests, run });
    if (requests) {
      this.#unanswered.add(requests);
      const answered = () => this.#unanswered.delete(requests);
      result.then(answered, answered);
    }
    if (action === "open") void this.opens(result);
    void this.#serve();
    return result;
  }

  /** Whether a new order of the same symbol and side was confirmed and has no answer yet. */
  hasLike({ symbol, side }: Pick<OpenRequest, "symbol" | "side">): boolean {
    const orders = [...this.#unanswered].flat();
    return orders.some((order) => order.action === "open" && order.symbol === symbol && order.side === side);
  }

  /**
   * For a request that is judged by its entry: waits until those before it that do the same to that entry have left, and
   * answers what to call once this one has. The expert does one after the other, so whoever looks then sees what they did.
   */
  async look(request: TradeRequest): Promise<() => void> {
    const key = `${request.action} ${ticketOf(request)}`;
    const before = this.#looking.get(key);
    let leave = () => {};
    const left = new Promise<void>((resolve) => {
      leave = resolve;
    });
    this.#looking.set(key, left);
    await before;
    return () => {
      leave();
      if (this.#looking.get(key) === left) this.#looking.delete(key);
    };
  }

  /** Runs the changes that go before the rest of a bundle, of which so many steps are done. */
  async letPass(bundle: Bundle, done: number): Promise<void> {
    // It holds no turn that it could give away.
    if (goesAtOnce(bundle)) return;
    const rest = previewsOf(bundle).slice(done);
    const changed = new Set(rest.map(({ request }) => ticketOf(request)));
    // If the rest of the bundle changes the same entry, a later change waits for it, so that the later one holds.
    const next = () => this.#next(({ changes }) => changes?.every((each) => !changed.has(ticketOf(each))) ?? false);
    for (let turn = next(); turn; turn = next()) await turn.run();
  }

  async #serve(): Promise<void> {
    if (this.#isServing) return;
    this.#isServing = true;
    for (let turn = this.#next(); turn; turn = this.#next()) await turn.run();
    this.#isServing = false;
  }

  #next(may: (turn: Turn) => boolean = () => true): Turn | undefined {
    const first = this.#waiting.find(({ changes }) => changes) ?? this.#waiting[0];
    if (!first || !may(first)) return undefined;
    this.#waiting.splice(this.#waiting.indexOf(first), 1);
    return first;
  }
}

/** The entries that a request closes, cancels or changes. */
export const ticketsOf = (request: TradeRequest): number[] =>
  request.action === "close_many" ? closing(request) : [ticketOf(request) ?? []].flat();

const ticketOf = (request: TradeRequest) => ("ticket" in request ? request.ticket : undefined);
