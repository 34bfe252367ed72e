import { failed, type IpcResult } from "../shared/result.ts";
import { keepSame } from "./keep-same.ts";

/** What is asked, and for whom: an answer counts only for the query that it was asked for. */
export interface ToolRequest {
  name: string;
  /** The arguments as JSON text, so that equal ones are the same request. */
  args: string;
  account: string | undefined;
}

interface PollerState {
  /** Whose data and error these are; another account's are never shown. */
  account: string | undefined;
  data: unknown;
  error: string | undefined;
  /** The request whose answer `data` is. */
  of: ToolRequest | undefined;
}

export interface PollerOutside {
  call(name: string, args: Record<string, unknown>): Promise<IpcResult>;
  every(ms: number, tick: () => void): () => void;
  visible(): boolean;
  onVisibility(listener: () => void): () => void;
}

const emptyState = (account: string | undefined): PollerState => ({
  account,
  data: undefined,
  error: undefined,
  of: undefined,
});

export const sameRequest = (a: ToolRequest | undefined, b: ToolRequest): boolean =>
  a?.name === b.name && a.args === b.args && a.account === b.account;

/** Keeps the last answer of one tool query and asks again on a fixed period while the window is visible. */
export class ToolPoller {
  readonly #outside: PollerOutside;
  readonly #changed = new Set<() => void>();
  #state = emptyState(undefined);
  #latest = 0;
  #inFlight = 0;

  constructor(outside: PollerOutside) {
    this.#outside = outside;
  }

  readonly state = (): PollerState => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#changed.add(listener);
    return () => this.#changed.delete(listener);
  };

  /** Asks at once, then every `intervalMs` (0: only once). Answers the function that stops it. */
  start(request: ToolRequest, intervalMs: number): () => void {
    // Nothing to show yet: that is loading again, not the failure of an earlier query.
    if (!this.#state.of || this.#state.account !== request.account) this.#keep(emptyState(request.account));
    void this.refresh(request);
    const stop = intervalMs > 0 ? this.#poll(request, intervalMs) : undefined;
    return () => {
      stop?.();
      // Whatever is still on its way was asked for a query that is over.
      this.#latest += 1;
    };
  }

  async refresh(request: ToolRequest): Promise<void> {
    this.#latest += 1;
    const number = this.#latest;
    this.#inFlight += 1;
    const args = JSON.parse(request.args) as Record<string, unknown>;
    // Named outright, so that the main process cannot answer for an account that it has just switched to.
    if (request.account) args.account ||= request.account;
    let answer: IpcResult;
    try {
      answer = await this.#outside.call(request.name, args);
    } catch (error) {
      answer = failed(error);
    }
    this.#inFlight -= 1;
    if (number === this.#latest) this.#take(request, answer);
  }

  #take(request: ToolRequest, answer: IpcResult): void {
    const held = this.#state.account === request.account ? this.#state : emptyState(request.account);
    if (answer.ok) {
      const of = sameRequest(held.of, request) ? held.of : request;
      this.#keep({ account: request.account, data: keepSame(held.data, answer.data), error: undefined, of });
    } else {
      this.#keep({ ...held, error: answer.error });
    }
  }

  /** An unchanged state stays the same object, and nothing is drawn again. */
  #keep(next: PollerState): void {
    const now = this.#state;
    if (next.data === now.data && next.error === now.error && next.of === now.of && next.account === now.account)
      return;
    this.#state = next;
    for (const listener of this.#changed) listener();
  }

  #poll(request: ToolRequest, intervalMs: number): () => void {
    const tick = () => {
      if (this.#inFlight === 0) void this.refresh(request);
    };
    let stopTimer = this.#outside.visible() ? this.#outside.every(intervalMs, tick) : undefined;
    const stopWatching = this.#outside.onVisibility(() => {
      stopTimer?.();
      stopTimer = undefined;
      if (!this.#outside.visible()) return;
      tick();
      stopTimer = this.#outside.every(intervalMs, tick);
    });
    return () => {
      stopTimer?.();
      stopWatching();
    };
  }
}
