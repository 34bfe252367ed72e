/** The answer of every operation that can fail for a reason that somebody must be told. */
export type IpcResult<T = unknown> = { ok: true; data?: T } | { ok: false; error: string };
