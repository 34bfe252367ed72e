export const same = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);

/** How many of an AI's changes went back, and how many stay since somebody else has changed the same again. */
export interface PutBack {
  done: number;
  kept: number;
  /** What goes back by itself as soon as its terminal can do it, and why that can't yet. */
  later?: readonly string[];
  /** Alerts wait for a price again that nobody has watched meanwhile. */
  rewatched?: boolean;
  /** What can open positions came back paused, or asks first. */
  waits?: boolean;
  /** The AIs that have changed the same since: what was there before now comes back with the undo of theirs. */
  heirs?: readonly string[];
}

/** The same part of what each AI changed whose work can still be put back, with the AI's name. */
export type OfAll<Part> = () => readonly (readonly [ai: string, part: Part])[];

let changes = 0;
/** Tells which of two AIs' changes is the later one. */
export const nextChange = (): number => {
  changes += 1;
  return changes;
};

/** A record without an AI's changes, where that found it as `before` and left it as `after`. None where there was none. */
type TakeBack<Item> = (now: Item | undefined, before: Item | undefined, after: Item | undefined) => Item | undefined;

interface Changed<Item> {
  before?: Item;
  after?: Item;
  at: number;
}

/**
 * What one AI changed among some records: each as it was before the AI's first change and as its last one left it. If
 * somebody else changed a record in between, the AI's changes count from there.
 */
export class Changes<Item> {
  readonly #keyOf: (item: Item) => string;
  readonly #ofAll: OfAll<Changes<Item>>;
  readonly #takeBack: TakeBack<Item>;
  readonly #changed = new Map<string, Changed<Item>>();

  /** With `takeBack` only a part of a record may be the AI's; else somebody's change makes all of it theirs. */
  constructor(
    keyOf: (item: Item) => string,
    ofAll: OfAll<Changes<Item>>,
    takeBack: TakeBack<Item> = (now, before, after) => (same(now, after) ? before : now),
  ) {
    this.#keyOf = keyOf;
    this.#ofAll = ofAll;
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
      if (known) this.#passOn(key, known);
      const begin = known ? this.#takeBack(found, known.before, known.after) : found;
      if (same(begin, left)) this.#changed.delete(key);
      else this.#changed.set(key, { before: begin, after: left, at: nextChange() });
    }
  }

  /** The keys of the changed records that are not as they were before the AI: asked once its changes were put back. */
  unlikeBefore(now: readonly Item[]): string[] {
    const present = this.#byKey(now);
    return [...this.#changed].flatMap(([key, { before }]) => (same(present.get(key), before) ? [] : key));
  }

  /** To be called once they were put back. Answers the AIs that have changed the same since (`PutBack.heirs`). */
  clear(): string[] {
    const heirs = [...this.#changed].flatMap(([key, change]) => this.#passOn(key, change));
    this.#changed.clear();
    return heirs;
  }

  /** Takes this change out from under those that other AIs have built on it: theirs now begin where it began. */
  #passOn(key: string, { before, after, at }: Changed<Item>): string[] {
    return this.#ofAll().flatMap(([ai, others]) => {
      const later = others.#changed.get(key);
      if (!later || later.at <= at) return [];
      const begin = this.#takeBack(later.before, before, after);
      if (same(begin, later.before)) return [];
      const left = this.#takeBack(later.after, before, after);
      if (same(begin, left)) others.#changed.delete(key);
      else others.#changed.set(key, { ...later, before: begin, after: left });
      return ai;
    });
  }

  #byKey(items: readonly Item[]): Map<string, Item> {
    return new Map(items.map((item) => [this.#keyOf(item), item]));
  }
}
