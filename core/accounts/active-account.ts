import { steadyNow } from "../steady-clock.ts";

/** How long after a start the account of the last run may take to come back before another takes its place. */
export const START_GRACE_MS = 15_000;

interface Connections {
  readonly accounts: readonly string[];
  isConnected(account: string): boolean;
}

interface Options {
  /** Both as the last run left them. */
  current: string | undefined;
  chosen: string | undefined;
  /** How many accounts are known. */
  known(): number;
  /** Called after every change of `current` or `chosen`. */
  changed(): void;
}

/**
 * The account that work is about when nobody names one. It moves by itself only when a terminal connects while the
 * active one is away, so that a short loss of one terminal never turns orders to another account. It goes back as soon as
 * the user's own choice is here again, if they have touched nothing in between: what is scheduled there may need the
 * screen, and nobody may be at the computer. Otherwise `chosen` is another one until the user chooses anew, also once it
 * is back where they had it: they may have worked on the account in between, and mean that.
 */
export class ActiveAccount {
  readonly #connections: Connections;
  readonly #options: Options;
  readonly #startedAt = steadyNow();
  readonly #seen = new Set<string>();
  #current: string | undefined;
  #chosen: string | undefined;
  #grace: NodeJS.Timeout | undefined;
  /** When the program left the user's choice. Nobody knows what they have done since, if that was before its start. */
  #leftAt = Number.NEGATIVE_INFINITY;
  #usedAt = Number.NEGATIVE_INFINITY;
  /** How much is at work that needs the active account to stay. */
  #staying = 0;

  constructor(connections: Connections, options: Options) {
    this.#current = options.current;
    this.#chosen = options.chosen;
    this.#connections = connections;
    this.#options = options;
  }

  get current(): string | undefined {
    return this.#current;
  }

  get chosen(): string | undefined {
    return this.#chosen;
  }

  /** Makes this account active by the user's choice. */
  choose(account: string | undefined): void {
    this.#move(account, account);
  }

  /** Drops an account that is no longer known. */
  forget(account: string): void {
    const without = (one: string | undefined) => (one === account ? undefined : one);
    this.#move(without(this.#current), without(this.#chosen));
  }

  /** The user has pressed something in the window. */
  used(): void {
    this.#usedAt = steadyNow();
  }

  /** The program doesn't go back to the user's choice during this work, but after it. */
  async staysFor<T>(work: () => Promise<T>): Promise<T> {
    this.#staying += 1;
    try {
      return await work();
    } finally {
      this.#staying -= 1;
      this.#goBack();
    }
  }

  connected(account: string): void {
    this.#seen.add(account);
    if (this.#goBack()) return;
    if (this.#current !== undefined && this.#onlyOther() === undefined) return;
    const left = this.#isAwaited() ? this.#startedAt + START_GRACE_MS - steadyNow() : 0;
    if (left <= 0) {
      this.#take(account);
      return;
    }
    this.#grace ??= setTimeout(() => {
      this.#grace = undefined;
      const other = this.#onlyOther();
      // One that has come back since, and left again, keeps its place as after any loss.
      if (other !== undefined && this.#isAwaited()) this.#take(other);
    }, left).unref();
  }

  stop(): void {
    clearTimeout(this.#grace);
    this.#grace = undefined;
  }

  /** Answers whether the user's choice is active again. */
  #goBack(): boolean {
    const chosen = this.#chosen;
    const isHere = chosen !== undefined && chosen !== this.#current && this.#connections.isConnected(chosen);
    if (!isHere || this.#staying > 0 || this.#usedAt >= this.#leftAt) return false;
    this.#move(chosen, chosen);
    return true;
  }

  /** The program makes this account active by itself. If no other is known, it counts as the user's choice, too. */
  #take(account: string): void {
    if (this.#current === this.#chosen) this.#leftAt = steadyNow();
    const before = this.#chosen === account ? this.#current : this.#chosen;
    this.#move(account, this.#options.known() === 1 ? account : before);
  }

  #move(current: string | undefined, chosen: string | undefined): void {
    if (current === this.#current && chosen === this.#chosen) return;
    this.#current = current;
    this.#chosen = chosen;
    this.#options.changed();
  }

  /** Whether the active account hasn't connected since the start. */
  #isAwaited(): boolean {
    return this.#current !== undefined && !this.#seen.has(this.#current);
  }

  /** The one connected account, while the active one is away. */
  #onlyOther(): string | undefined {
    const { accounts } = this.#connections;
    const away = this.#current !== undefined && !this.#connections.isConnected(this.#current);
    return away && accounts.length === 1 ? accounts[0] : undefined;
  }
}
