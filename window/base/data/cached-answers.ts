import { queryOptions } from "@tanstack/react-query";
import { z } from "zod";
import { windowApi } from "../api.ts";
import { CACHE_KEY } from "../state/storage.ts";
import { stored } from "../state/stored.ts";
import type { Question } from "./questions.ts";

const MOST_STORED = 40;
const MAX_AGE_MS = 300_000;

interface CacheEntry {
  data: unknown;
  /** When it came. */
  at: number;
}

const memory = new Map<string, CacheEntry>();
const onDisk = stored<Record<string, CacheEntry>>(
  CACHE_KEY,
  z.record(z.string(), z.object({ data: z.looseObject({}), at: z.number() })),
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

/** Begins with the answer of the last visit, and asks only when there is none or it is old. Never by a timer. */
export function cachedToolQuery({ name, args, account }: Question, enabled: boolean) {
  const key = `${account ?? "-"}|${name}|${args}`;
  return queryOptions({
    queryKey: [CACHE_KEY, key],
    async queryFn() {
      // Named outright: an answer kept under one account must never be that of another.
      const answer = await windowApi.tool(name, { ...JSON.parse(args), account });
      if (!answer.ok) throw new Error(answer.error);
      writeCachedQuery(key, { data: answer.data, at: Date.now() });
      return answer.data;
    },
    initialData: () => readCachedQuery(key)?.data,
    initialDataUpdatedAt: () => readCachedQuery(key)?.at,
    // An answer of exactly that age is still fresh.
    staleTime: MAX_AGE_MS + 1,
    refetchOnWindowFocus: false,
    enabled,
  });
}
