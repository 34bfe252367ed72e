import type { UiSource } from "../../shared/settings.ts";

/** What a click sets off in the window may reach the main process after the click's own answer. */
const TAIL_MS = 3000;

/** Which AI has its hands on the window's controls. */
export class Hands {
  readonly #now: () => number;
  /** One entry for each operation that runs, however long its user takes to answer a question in it. */
  #busy: { source: UiSource }[] = [];
  #last: { source: UiSource; until: number } | undefined;

  constructor(now: () => number) {
    this.#now = now;
  }

  async operate<T>(source: UiSource, work: () => Promise<T>): Promise<T> {
    const operation = { source };
    this.#busy.push(operation);
    try {
      return await work();
    } finally {
      this.#busy = this.#busy.filter((other) => other !== operation);
      this.#last = { source, until: this.#now() + TAIL_MS };
    }
  }

  /** While an operation runs. */
  get operating(): UiSource | undefined {
    return this.#busy.at(-1)?.source;
  }

  /** Also for a moment after. */
  get acting(): UiSource | undefined {
    return this.operating ?? (this.#last && this.#now() < this.#last.until ? this.#last.source : undefined);
  }
}
