/** Jobs with the same key run one after the other, in the order in which they came; a job must not wait for its own key. */
export class Turns<Key> {
  readonly #last = new Map<Key, Promise<unknown>>();

  take<T>(key: Key, job: () => T | Promise<T>): Promise<T> {
    const result = (this.#last.get(key) ?? Promise.resolve()).then(job);
    const leave = () => this.#last.get(key) === last && this.#last.delete(key);
    const last: Promise<unknown> = result.then(leave, leave);
    this.#last.set(key, last);
    return result;
  }
}
