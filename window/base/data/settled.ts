import { type Problem, problemOf } from "../../../shared/result.ts";

export type Outcome<T> = { ok: true; data: T } | ({ ok: false } & Problem);

/** For callers to whom a channel that fails is a failed call like any other. Never for what sends an order. */
export const settled = <T>(call: Promise<Outcome<T>>): Promise<Outcome<T>> =>
  call.catch((error: unknown) => ({ ok: false, ...problemOf(error) }));
