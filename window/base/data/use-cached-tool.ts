import { useQuery } from "@tanstack/react-query";
import { cachedToolQuery } from "./cached-answers.ts";
import { type Question, queries } from "./questions.ts";
import type { AnswerForAll, ToolAnswer, ToolArgs, ToolThat } from "./tools.ts";

export interface CachedQuery<Answer> {
  /** The last good answer to these very arguments. */
  data: Answer | undefined;
  error: string | undefined;
  /** When `data` came. */
  at: number | undefined;
  busy: boolean;
  /** Asks now, unless an answer is on its way; ends with the answer, good or not. */
  refresh(): Promise<unknown>;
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
  return {
    data: data as Answer | undefined,
    error: error?.message,
    at: data === undefined ? undefined : dataUpdatedAt,
    busy: isFetching,
    refresh: () => refetch({ cancelRefetch: false }),
  };
}
