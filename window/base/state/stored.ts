import type { z } from "zod";
import { readText, writeText } from "./storage.ts";
import { readable, type Store, signal, writable } from "./store.ts";

/**
 * A store that outlives the window. Every change answers whether it was written; one that wasn't (the storage is full)
 * still holds until the window closes.
 */
export interface Stored<T> extends Store<T, boolean> {
  /** Removes the key: the value is the fallback again. */
  clear(): boolean;
  /** The value, once: for what one screen hands to the next. */
  take(): T;
}

type Key = `zuv${"." | "-"}${string}`;

const FORMS = {
  json: { write: JSON.stringify, read: JSON.parse },
  word: { write: String, read: (text: string) => text },
  flag: { write: (on: unknown) => (on ? "1" : "0"), read: (text: string) => ({ 1: true, 0: false })[text] },
};

interface Options {
  /** Without it the fallback decides: a text is written as it is, a boolean as "1" or "0", anything else as JSON. */
  form?: keyof typeof FORMS;
  /** Forgotten when the window closes. */
  session?: true;
}

/** A schema that falls back by itself, as those of `fields` and `listOf` do, needs no fallback beside it. */
type Reading<T> =
  [schema: z.ZodType<T>, fallback: NoInfer<T>, options?: Options] | [schema: z.ZodType<T> & { def: { type: "catch" } }];

/** By key, so that two modules that name the same key hear of each other's changes. */
const changes = new Map<string, ReturnType<typeof signal>>();

/**
 * What the window remembers under a key; made once, beside the code that owns it. What is found there is read through
 * the schema, and whatever is missing or doesn't pass gives the fallback.
 *
 *     const tab = stored("zuv.overview.tab", z.enum(["posisi", "pending"]), "posisi");
 *     tab.use(); tab.get(); tab.set("pending");
 */
export function stored<T>(key: Key, ...reading: Reading<T>): Stored<T> {
  const [schema, , options = {}] = reading;
  const fallback = reading.length === 1 ? schema.parse(undefined) : reading[1];
  const form =
    FORMS[options.form ?? (typeof fallback === "string" ? "word" : typeof fallback === "boolean" ? "flag" : "json")];
  const changed = changes.get(key) ?? signal();
  changes.set(key, changed);

  /** The value stays the same object for as long as the storage holds the same text. */
  let held: { text: string | null; value: T } = { text: null, value: fallback };

  function storedText(): string | null {
    try {
      return options.session ? sessionStorage.getItem(key) : readText(key);
    } catch {
      return null;
    }
  }

  function parse(text: string): T {
    try {
      return schema.parse(form.read(text));
    } catch {
      return fallback;
    }
  }

  function get(): T {
    const text = storedText();
    if (text !== held.text) held = { text, value: text === null ? fallback : parse(text) };
    return held.value;
  }

  function write(value: T, text: string | undefined): boolean {
    let written = true;
    try {
      if (!options.session) writeText(key, text);
      else if (text === undefined) sessionStorage.removeItem(key);
      else sessionStorage.setItem(key, text);
    } catch {
      written = false;
    }
    held = { text: storedText(), value };
    changed.tell();
    return written;
  }

  const clear = () => write(fallback, undefined);
  return {
    ...writable(readable(get, changed.subscribe), (value) =>
      value === undefined ? clear() : write(value, form.write(value)),
    ),
    clear,
    take: () => {
      const value = get();
      clear();
      return value;
    },
  };
}

/**
 * One stored value for each symbol, account or the like. The same key always gives the same store, so it can be asked
 * for while drawing, and a component follows the key that it asks for.
 *
 *     const kindOf = storedBy((symbol: string) => `zuv.kind.${symbol}`, z.enum(KINDS), "candles");
 *     kindOf(symbol).use();
 */
export function storedBy<Of extends unknown[], T>(
  keyOf: (...of: Of) => Key,
  ...reading: Reading<T>
): (...of: Of) => Stored<T> {
  const made = new Map<Key, Stored<T>>();
  return (...of) => {
    const key = keyOf(...of);
    const one = made.get(key) ?? stored(key, ...reading);
    made.set(key, one);
    return one;
  };
}
