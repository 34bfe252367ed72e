import { queryOptions } from "@tanstack/react-query";
import { z } from "zod";
import { recordOf } from "../../../shared/is-record.ts";
import { isFor } from "../../../shared/refusals/refusals.ts";
import type { Reason } from "../../../shared/refusals/wording.ts";
import { OrderError } from "../../../shared/result.ts";
import { windowApi } from "../api.ts";
import { CACHE_KEY } from "../state/storage.ts";
import { stored } from "../state/stored.ts";
import { lastAnswer, type Question, untilRead } from "./questions.ts";
import type { AnswerForAll } from "./tools.ts";

const MOST_STORED = 40;
const MAX_AGE_MS = 300_000;
const SUMMARIES: Question = { name: "get_account_summary", args: "{}", account: "all" };

interface CacheEntry {
  data: unknown;
  /** When it came. */
  at: number;
  /** What the account, or each of them, held when this was asked. With another balance there is another history. */
  balance?: string;
}

const memory = new Map<string, CacheEntry>();
const onDisk = stored<Record<string, CacheEntry>>(
  CACHE_KEY,
  z.record(z.string(), z.object({ data: z.looseObject({}), at: z.number(), balance: z.string().optional() })),
  {},
);

export const readCachedQuery = (key: string): CacheEntry | undefined => memory.get(key) ?? onDisk.get()[key];

export function writeCachedQuery(key: string, entry: CacheEntry): void {
  memory.set(key, entry);
  onDisk.update((entries) => {
    const newestFirst = Object.entries({ ...entries, [key]: entry }).sort(([, a], [, b]) => b.at - a.at);
    return Object.fromEntries(newestFirst.slice(0, MOST_STORED));
  });
}

/**
 * For a history that may hold more old deals than it did, which no balance tells: what has been kept still shows first,
 * and is asked for again when it is next looked at.
 */
export function outdateAnswers(): void {
  const outdated = ({ data, at }: CacheEntry): CacheEntry => ({ data, at });
  for (const [key, entry] of memory) memory.set(key, outdated(entry));
  onDisk.update((entries) => Object.fromEntries(Object.entries(entries).map(([key, entry]) => [key, outdated(entry)])));
}

/** The balances of an account, or of all; nothing while one isn't known: a terminal without its broker may tell of none. */
export function balanceIn(summaries: AnswerForAll<"get_account_summary"> | undefined, account: string | undefined) {
  const rows = summaries?.accounts.filter((row) => account === "all" || row.account === account) ?? [];
  const isKnown = rows.length > 0 && rows.every(({ result }) => result && result.broker_connected !== false);
  return isKnown ? rows.map((row) => `${row.account} ${row.result?.balance}`).join() : undefined;
}

export const cacheKeyOf = ({ name, args, account }: Question): string => `${account ?? "-"}|${name}|${args}`;

/** Its user may since have had the terminal load what was missing, and no balance tells of that. */
const isIncomplete = (answer: unknown): boolean => isFor(recordOf(answer).why as Reason[], "history_incomplete");

/**
 * Begins with the answer of the last visit, and asks only when there is none or it is old. Never by a timer, unless it
 * lacks candles.
 */
export function cachedToolQuery(question: Question, enabled: boolean) {
  const { name, args, account } = question;
  const key = cacheKeyOf(question);
  const balance = () => balanceIn(lastAnswer(SUMMARIES), account);
  return queryOptions({
    queryKey: [CACHE_KEY, key],
    async queryFn() {
      // Named outright: an answer kept under one account must never be that of another.
      const before = balance();
      const answer = await windowApi.tool(name, { ...JSON.parse(args), account });
      if (!answer.ok) throw new OrderError(answer.error, { why: answer.why });
      writeCachedQuery(key, { data: answer.data, at: Date.now(), balance: before ?? balance() });
      return answer.data;
    },
    initialData: () => readCachedQuery(key)?.data,
    initialDataUpdatedAt: () => readCachedQuery(key)?.at,
    // An answer of exactly that age is still fresh.
    staleTime: ({ state }) => (isIncomplete(state.data) || untilRead(state.data) ? 0 : MAX_AGE_MS + 1),
    refetchInterval: ({ state }) => untilRead(state.data),
    refetchOnWindowFocus: false,
    enabled,
  });
}
