import { AsyncLocalStorage } from "node:async_hooks";

/**
 * Who asked: "chat", "terminal", "mcp", "team:{role}:{caseId}" or "watch:{watchId}"; undefined is the user.
 */
export type CallSource = string;

const sourceContext = new AsyncLocalStorage<{ source: CallSource | undefined }>();

export function withAuditSource<T>(source: CallSource | undefined, fn: () => T): T {
  return sourceContext.run({ source }, fn);
}

export function callSource(): CallSource | undefined {
  return sourceContext.getStore()?.source;
}

/** Who a record says has written it. */
export const author = (): string => callSource() ?? "user";

/** Runs work as the program's own, whoever caused it: the pause of trading by AI doesn't hold it. */
export const asApp = <T>(fn: () => T): T => withAuditSource(undefined, fn);
