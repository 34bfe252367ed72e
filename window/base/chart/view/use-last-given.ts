import { useRef } from "react";

/** The value, or while there is none the one before: a layer that sleeps keeps what it has rendered. */
export function useLastGiven<T>(value: T | undefined, first: T): T {
  const last = useRef(first);
  last.current = value ?? last.current;
  return last.current;
}
