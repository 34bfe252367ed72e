import { begin, OWNER } from "../core/call/call.ts";

interface Bench {
  what: string;
  bound: string;
  run: () => Promise<{ figure: string; ok: boolean }>;
}

/** For benches that ask the core directly: each runs as the user's own call. */
export const asOwners = (benches: readonly Bench[]): Bench[] =>
  benches.map(({ run, ...bench }) => ({ ...bench, run: () => begin(OWNER, run) }));
