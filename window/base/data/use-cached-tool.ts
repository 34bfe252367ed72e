import { useQuery } from "@tanstack/react-query";
import { useEffect, useRef } from "react";
import { CACHE_KEY } from "../state/storage.ts";
import { balanceIn, cachedToolQuery, cacheKeyOf, readCachedQuery } from "./cached-answers.ts";
import { type Question, queries } from "./questions.ts";
import type { AnswerForAll, ToolAnswer, ToolArgs, ToolThat } from "./tools.ts";
import { useToolForAll } from "./use-tool.ts";

/** The broker's history has a closed trade a little later than the balance. */
const HISTORY_AFTER_MS = 1500;

/** Reads what is made of the history again once the account holds something else: a trade has changed that. */
export function useHistoryAfter(held: string | number | undefined, refresh: () => void): void {
  const known = useRef(held);
  useEffect(() => {
    const isOutdated = known.current !== undefined && known.current !== held;
    known.current = held;
    if (!isOutdated) return;
    const timer = setTimeout(refresh, HISTORY_AFTER_MS);
    return () => clearTimeout(timer);
  }, [held, refresh]);
}

export interface CachedQuery<Answer> {
  /** The last good answer to these very arguments. */
  data: Answer | undefined;
  error: string | undefined;
  /** When `data` came. */
  at: number | undefined;
  /** An answer is on its way, or about to be asked for since the balance has changed. */
  busy: boolean;
  /** Asks now, unless an answer is on its way; ends with why that failed, if it did. */
  refresh(): Promise<Error | undefined>;
}

type Cacheable = ToolThat<{ does: "reads"; accounts: "all" }>;

/** For figures over a whole history, which take long and change slowly. Live money is asked by `useTool`. */
export function useCachedTool<Name extends Cacheable>(
  account: string | undefined,
  name: Name,
  args: ToolArgs<Name>,
  enabled: boolean,
): CachedQuery<ToolAnswer<Name>> {
  return useCached({ name, args: JSON.stringify(args), account }, enabled);
}

/** The same for every connected account at once. */
export function useCachedToolForAll<Name extends Cacheable>(
  name: Name,
  args: ToolArgs<Name>,
  enabled: boolean,
): CachedQuery<AnswerForAll<Name>> {
  return useCached({ name, args: JSON.stringify(args), account: "all" }, enabled);
}

function useCached<Answer>(question: Question, enabled: boolean): CachedQuery<Answer> {
  const { data, error, dataUpdatedAt, isFetching, refetch } = useQuery(cachedToolQuery(question, enabled), queries);
  const balance = balanceIn(useToolForAll("get_account_summary", 3000, enabled).data, question.account);
  const key = cacheKeyOf(question);
  const isBack = balance !== undefined;
  useEffect(() => {
    // What failed while the terminal was away would stand there for good.
    if (isBack && queries.getQueryState([CACHE_KEY, key])?.status === "error") void refetch();
  }, [isBack, key, refetch]);
  const isAnswered = enabled && !isFetching && !error;
  const isOutdated = isAnswered && balance !== undefined && readCachedQuery(key)?.balance !== balance;
  useEffect(() => {
    if (!isOutdated) return;
    const timer = setTimeout(refetch, HISTORY_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isOutdated, refetch]);
  return {
    data: data as Answer | undefined,
    error: error?.message,
    at: data === undefined ? undefined : dataUpdatedAt,
    busy: isFetching || isOutdated,
    refresh: async () => (await refetch({ cancelRefetch: false })).error ?? undefined,
  };
}
