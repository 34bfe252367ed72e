import { useSyncExternalStore } from "react";

type Subscribe = (listener: () => void) => () => void;

/** Tells whoever listens that something changed; for a class that holds its state itself. */
export function signal(): { subscribe: Subscribe; tell(): void } {
  const listeners = new Set<() => void>();
  return {
    subscribe: (listener) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    tell: () => {
      for (const listener of [...listeners]) listener();
    },
  };
}

/** A value that changes. Its functions are bound and stay the same, so they can be handed on as they are. */
export interface Readable<T> {
  get(): T;
  /** Answers how to stop. */
  subscribe: Subscribe;
  /** A hook: the value, and the component is drawn again when it changes. */
  use(): T;
  /** A hook: drawn again only when this part changes. `pick` answers a part or a plain value, never a new object. */
  usePart<Part>(pick: (value: T) => Part): Part;
}

function usePartOf<T, Part>(get: () => T, subscribe: Subscribe, pick: (value: T) => Part): Part {
  const part = () => pick(get());
  return useSyncExternalStore(subscribe, part, part);
}

export function readable<T>(get: () => T, subscribe: Subscribe): Readable<T> {
  return {
    get,
    subscribe,
    use: () => useSyncExternalStore(subscribe, get, get),
    usePart: (pick) => usePartOf(get, subscribe, pick),
  };
}

/** Only a record has fields to change. */
type Fields<T> = [T] extends [readonly unknown[]] ? never : [T] extends [object] ? Partial<T> : never;

/** Values are replaced, never changed in place. */
export interface Store<T, Answer = void> extends Readable<T> {
  set(value: T): Answer;
  update(change: (value: T) => T): Answer;
  patch(fields: Fields<T>): Answer;
}

export function writable<T, Answer>(value: Readable<T>, set: (value: T) => Answer): Store<T, Answer> {
  return {
    ...value,
    set,
    update: (change) => set(change(value.get())),
    patch: (fields) => set({ ...value.get(), ...fields }),
  };
}

/** A value that lives as long as the window. Setting the one that it holds tells nobody. */
export function store<T>(first: T): Store<T> {
  let held = first;
  const { subscribe, tell } = signal();
  return writable(
    readable(() => held, subscribe),
    (value) => {
      if (Object.is(value, held)) return;
      held = value;
      tell();
    },
  );
}
