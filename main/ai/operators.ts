import type { UiSource } from "../../shared/settings.ts";

/** Which AI is operating the window's controls. */
export class Operators {
  /** One entry for each operation that runs, however long its user takes to answer a question in it. */
  #busy: { source: UiSource }[] = [];

  async operate<T>(source: UiSource, work: () => Promise<T>): Promise<T> {
    const operation = { source };
    this.#busy.push(operation);
    try {
      return await work();
    } finally {
      this.#busy = this.#busy.filter((other) => other !== operation);
    }
  }

  get operating(): UiSource | undefined {
    return this.#busy.at(-1)?.source;
  }
}
