export const same = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);

/** How many of an AI's changes went back, and how many stay since somebody else has changed the same again. */
export interface PutBack {
  done: number;
  kept: number;
  /** What goes back by itself as soon as its terminal can do it, and why that can't yet. */
  later?: readonly string[];
}

/** A record without an AI's changes, where that found it as `before` and left it as `after`. None where there was none. */
type TakeBack<Item> = (now: Item | undefined, before: Item | undefined, after: Item | undefined) => Item | undefined;

/**
 * What one AI changed among some records: each as it was before the AI's first change and as its last one left it. If
 * somebody else changed a record in between, the AI's changes count from there.
 */
export class Changes<Item> {
  readonly #keyOf: (item: Item) => string;
  readonly #takeBack: TakeBack<Item>;
  readonly #changed = new Map<string, { before?: Item; after?: Item }>();

  /** With `takeBack` only a part of a record may be the AI's; else somebody's change makes all of it theirs. */
  constructor(
    keyOf: (item: Item) => string,
    takeBack: TakeBack<Item> = (now, before, after) => (same(now, after) ? before : now),
  ) {
    this.#keyOf = keyOf;
    this.#takeBack = takeBack;
  }

  get size(): number {
    return this.#changed.size;
  }

  get before(): Item[] {
    return [...this.#changed.values()].map(({ before }) => before).filter((item) => item !== undefined);
  }

  get after(): Item[] {
    return [...this.#changed.values()].map(({ after }) => after).filter((item) => item !== undefined);
  }

  /** Takes the records as they were right before and right after one piece of the AI's work. */
  note(before: readonly Item[], after: readonly Item[]): void {
    const old = this.#byKey(before);
    const now = this.#byKey(after);
    for (const key of new Set([...old.keys(), ...now.keys()])) {
      const left = now.get(key);
      const found = old.get(key);
      if (same(found, left)) continue;
      const known = this.#changed.get(key);
      const begin = known ? this.#takeBack(found, known.before, known.after) : found;
      if (same(begin, left)) this.#changed.delete(key);
      else this.#changed.set(key, { before: begin, after: left });
    }
  }

  /** The keys of the changed records that are not as they were before the AI: asked once its changes were put back. */
  unlikeBefore(now: readonly Item[]): string[] {
    const present = this.#byKey(now);
    return [...this.#changed].flatMap(([key, { before }]) => (same(present.get(key), before) ? [] : key));
  }

  clear(): void {
    this.#changed.clear();
  }

  #byKey(items: readonly Item[]): Map<string, Item> {
    return new Map(items.map((item) => [this.#keyOf(item), item]));
  }
}
