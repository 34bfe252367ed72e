import { errorText } from "./error-text.ts";

/** The answer of every operation that can fail for a reason that somebody must be told. */
export type IpcResult<T = unknown> = { ok: true; data?: T } | { ok: false; error: string };

/** Tells what was thrown, or words of our own, as such an answer. */
export const failed = (error: unknown): { ok: false; error: string } => ({ ok: false, error: errorText(error) });
