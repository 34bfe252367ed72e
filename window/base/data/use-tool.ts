import { useQueries, useQuery } from "@tanstack/react-query";
import { useCallback, useMemo, useRef } from "react";
import { useAccountKey } from "../state/account-key.ts";
import { nextShown, polling, type Question, queries, refresh, type Shown } from "./questions.ts";
import type { AnswerForAll, ArgsOrNone, ToolAnswer, ToolThat } from "./tools.ts";

export interface ToolQuery<Answer> {
  /** The last good answer. It stays the same object, down to its parts, as long as nothing in it changes. */
  data: Answer | undefined;
  error: string | undefined;
  /** No answer yet. */
  loading: boolean;
  /** `data` answers earlier arguments; those of another account are never kept. */
  stale: boolean;
  refresh(): void;
}

/**
 * The answer of a tool for the active account, asked again every `intervalMs` (0: only when the arguments change) while
 * the window is visible. `args` may be a new object on every render. Only what reads can be asked this way.
 */
export function useTool<Name extends ToolThat<{ does: "reads"; accounts: "one" | "all" }>>(
  name: Name,
  args: ArgsOrNone<Name>,
  intervalMs: number,
  enabled = true,
): ToolQuery<ToolAnswer<Name>> {
  return useAnswer({ name, args: JSON.stringify(args ?? {}), account: useAccountKey() }, intervalMs, enabled);
}

/** The same for every connected account at once. */
export function useToolForAll<Name extends ToolThat<{ does: "reads"; accounts: "all" }>>(
  name: Name,
  intervalMs: number,
  enabled: boolean,
): ToolQuery<AnswerForAll<Name>> {
  return useAnswer({ name, args: "{}", account: "all" }, intervalMs, enabled);
}

/** The same for each of these accounts, also of a tool that answers for one at a time. Those without an answer are left out. */
export function useToolForEach<Name extends ToolThat<{ does: "reads"; accounts: "one" | "all" }>>(
  name: Name,
  accounts: readonly { key: string; online: boolean }[],
  intervalMs: number,
): ReadonlyMap<string, ToolAnswer<Name>> {
  const asked = accounts.map(({ key, online }) => polling({ name, args: "{}", account: key }, intervalMs, online));
  const replies = useQueries({ queries: asked }, queries);
  return new Map(
    accounts.flatMap(({ key }, i) => {
      const data = replies[i].data?.data;
      return data === undefined ? [] : [[key, data as ToolAnswer<Name>]];
    }),
  );
}

function useAnswer<Answer>(
  { name, args: text, account }: Question,
  intervalMs: number,
  enabled: boolean,
): ToolQuery<Answer> {
  const question = useMemo(() => ({ name, args: text, account }), [name, text, account]);
  const reply = useQuery(polling(question, intervalMs, enabled), queries).data;
  const askAgain = useCallback(() => refresh(question), [question]);

  const shown = useRef<Shown>(undefined);
  shown.current = nextShown(shown.current, question, reply);
  const data = shown.current?.data as Answer | undefined;
  const stale = data !== undefined && shown.current?.of.args !== text;
  const error = reply?.error;

  return useMemo(
    () => ({ data, error, loading: data === undefined && error === undefined, stale, refresh: askAgain }),
    [data, error, stale, askAgain],
  );
}
