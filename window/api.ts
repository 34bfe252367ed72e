import { useCallback, useEffect, useMemo, useState, useSyncExternalStore } from "react";
import type { WindowApi } from "../shared/api.ts";
import type { IpcResult } from "../shared/result.ts";
import { useAccountKey } from "./state/account-key.ts";
import { type PollerOutside, sameRequest, ToolPoller } from "./tool-poller.ts";

/** The way to the main process; there before any script of the page runs. */
export const windowApi = (globalThis as unknown as { zuv: WindowApi }).zuv;

/** Runs a tool once. `T` is what the tool is known to answer. */
export const callTool = <T = unknown>(name: string, args: Record<string, unknown> = {}): Promise<IpcResult<T>> =>
  windowApi.tool(name, args) as Promise<IpcResult<T>>;

export interface ToolQuery<T = unknown> {
  /** The last good answer. It stays the same object, down to its parts, as long as nothing in it changes. */
  data: T | undefined;
  error: string | undefined;
  /** No answer yet. */
  loading: boolean;
  /** `data` answers earlier arguments; those of another account are never kept. */
  stale: boolean;
  refresh(): void;
}

const PAGE: PollerOutside = {
  call: callTool,
  every: (ms, tick) => {
    const timer = setInterval(tick, ms);
    return () => clearInterval(timer);
  },
  visible: () => !document.hidden,
  onVisibility: (listener) => {
    document.addEventListener("visibilitychange", listener);
    return () => document.removeEventListener("visibilitychange", listener);
  },
};

const NOTHING = { data: undefined, error: undefined, of: undefined };

/**
 * The answer of a tool for the active account, asked again every `intervalMs` (0: only when the arguments change) while
 * the window is visible. `args` may be a new object on every render.
 */
export function useTool<T = unknown>(
  name: string,
  args: Record<string, unknown> | undefined,
  intervalMs: number,
  enabled = true,
): ToolQuery<T> {
  const account = useAccountKey();
  const text = JSON.stringify(args ?? {});
  const request = useMemo(() => ({ name, args: text, account }), [name, text, account]);
  const [poller] = useState(() => new ToolPoller(PAGE));
  const state = useSyncExternalStore(poller.subscribe, poller.state, poller.state);

  useEffect(() => (enabled ? poller.start(request, intervalMs) : undefined), [poller, request, intervalMs, enabled]);
  const refresh = useCallback(() => void poller.refresh(request), [poller, request]);

  return useMemo(() => {
    // Between a switch of the account and its first answer there is nothing to show.
    const { data, error, of } = state.account === account ? state : NOTHING;
    return {
      data: data as T | undefined,
      error,
      loading: data === undefined && error === undefined,
      stale: data !== undefined && !sameRequest(of, request),
      refresh,
    };
  }, [state, account, request, refresh]);
}
