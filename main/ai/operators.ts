import { aiKey } from "./ai-key.ts";

/** Which AIs are operating the window's controls. */
export class Operators {
  /** One entry for each operation that runs, however long its user takes to answer a question in it. */
  #busy: { ai: string | undefined }[] = [];

  /** The present caller operates. */
  async operate<T>(work: () => Promise<T>): Promise<T> {
    const operation = { ai: aiKey() };
    this.#busy.push(operation);
    try {
      return await work();
    } finally {
      this.#busy = this.#busy.filter((other) => other !== operation);
    }
  }

  isOperating(ai: string): boolean {
    return this.#busy.some((operation) => operation.ai === ai);
  }
}
