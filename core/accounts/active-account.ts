import { steadyNow } from "../steady-clock.ts";
/** How long after a start the account of the last run may take to come back before another takes its place. */
export const START_GRACE_MS = 15_000;

interface Connections {
  readonly accounts: readonly string[];
  isConnected(account: string): boolean;
}

/**
 * The account that work is about when nobody names one. It moves by itself only when a terminal connects while the
 * active one is away, so that a short loss of one terminal never turns orders to another account.
 */
export class ActiveAccount {
  readonly #connections: Connections;
  readonly #changed: (account: string | undefined) => void;
  readonly #startedAt = steadyNow();
  readonly #seen = new Set<string>();
  #current: string | undefined;
  #grace: NodeJS.Timeout | undefined;

  constructor(current: string | undefined, connections: Connections, changed: (account: string | undefined) => void) {
    this.#current = current;
    this.#connections = connections;
    this.#changed = changed;
  }

  get current(): string | undefined {
    return this.#current;
  }

  set(account: string | undefined): void {
    if (account === this.#current) return;
    this.#current = account;
    this.#changed(account);
  }

  connected(account: string): void {
    this.#seen.add(account);
    const current = this.#current;
    if (current !== undefined && this.#onlyOther() === undefined) return;
    const mayReturn = current !== undefined && !this.#seen.has(current);
    const left = mayReturn ? this.#startedAt + START_GRACE_MS - steadyNow() : 0;
    if (left <= 0) {
      this.set(account);
      return;
    }
    this.#grace ??= setTimeout(() => {
      this.#grace = undefined;
      const other = this.#onlyOther();
      if (other !== undefined) this.set(other);
    }, left).unref();
  }

  stop(): void {
    clearTimeout(this.#grace);
    this.#grace = undefined;
  }

  /** The one connected account, while the active one is away. */
  #onlyOther(): string | undefined {
    const { accounts } = this.#connections;
    const away = this.#current !== undefined && !this.#connections.isConnected(this.#current);
    return away && accounts.length === 1 ? accounts[0] : undefined;
  }
}
