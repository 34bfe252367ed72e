/**
 * Results by key, the least recently used leaving first. Each belongs to a line (a study with its inputs, on one bar);
 * when a result for the next bar comes in, the one that it replaces leaves at once.
 */
export class StudyCache<T> {
  readonly #max: number;
  readonly #entries = new Map<string, { value: T; line: string }>();

  constructor(max: number) {
    this.#max = max;
  }

  get size(): number {
    return this.#entries.size;
  }

  get(key: string): T | undefined {
    const entry = this.#entries.get(key);
    if (!entry) return undefined;
    this.#entries.delete(key);
    this.#entries.set(key, entry);
    return entry.value;
  }

  set(key: string, value: T, line: string, lineBefore: string): void {
    for (const [old, entry] of this.#entries) if (entry.line === lineBefore) this.#entries.delete(old);
    this.#entries.delete(key);
    this.#entries.set(key, { value, line });
    if (this.#entries.size > this.#max) this.#entries.delete(this.#entries.keys().next().value as string);
  }
}
