import { useCallback, useEffect, useRef, useState } from "react";
import { errorText } from "../../../shared/error-text.ts";
import { useWindowEvent } from "../../base/state/events.ts";

interface Fact<Value> {
  /** The last good answer. */
  value?: Value;
  error?: string;
  loading: boolean;
}

/**
 * Something that depends on the API key or the provider: asked for at first, and again whenever one of them changes.
 * `read` must not change; `reload` asks it for a fresh answer.
 */
export function useProviderFact<Value>(read: (fresh: boolean) => Promise<Value>): Fact<Value> & { reload(): void } {
  const [fact, setFact] = useState<Fact<Value>>({ loading: true });
  const lastAsked = useRef(0);
  const load = useCallback(
    async (fresh: boolean) => {
      const asked = ++lastAsked.current;
      setFact((before) => ({ ...before, loading: true }));
      const answer = await read(fresh).then(
        (value) => ({ value, error: undefined }),
        (error: unknown) => ({ error: errorText(error) }),
      );
      if (asked === lastAsked.current) setFact((before) => ({ ...before, ...answer, loading: false }));
    },
    [read],
  );
  useEffect(() => void load(false), [load]);
  useWindowEvent("zuv:models-changed", () => void load(false));
  return { ...fact, reload: () => void load(true) };
}
