import { useQuery } from "@tanstack/react-query";
import { useCallback, useEffect, useMemo } from "react";
import { failed, type IpcResult } from "../../../shared/result.ts";
import { useAccountKey } from "../state/account-key.ts";
import { queries, refreshTool } from "./questions.ts";

/** Something of the active account that the main process keeps, and of whose changes it tells. */
export interface PushedSource<Data> {
  name: string;
  read(): Promise<IpcResult<Data>>;
  /** Answers what ends the listening. */
  onChange(listener: () => void): () => void;
  /** For what changes with the clock alone. */
  everyMs: number;
}

interface Read<Data> {
  /** The last good answer. Its parts stay the same objects as long as nothing in them changes. */
  data: Data | undefined;
  error: string | undefined;
}

/** Reads it at once, at every push and every so often, for as long as the view is shown. The source must not change. */
export function usePushed<Data>(source: PushedSource<Data>): Read<Data> & { refresh(): void } {
  const queryKey = [source.name, useAccountKey()];
  async function queryFn(): Promise<Read<Data>> {
    const answer = await source.read().catch(failed);
    if (answer.ok) return { data: answer.data, error: undefined };
    return { data: queries.getQueryData<Read<Data>>(queryKey)?.data, error: answer.error };
  }
  const read = useQuery({ queryKey, queryFn, refetchInterval: source.everyMs }, queries).data;
  const refresh = useCallback(() => refreshTool(source.name), [source]);
  useEffect(() => source.onChange(refresh), [source, refresh]);
  return useMemo(() => ({ data: read?.data, error: read?.error, refresh }), [read, refresh]);
}
