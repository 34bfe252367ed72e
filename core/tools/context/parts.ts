import type { Runtime } from "../../runtime.ts";
import type { Strategy } from "../../store/context/records.ts";

export const accountOf = (rt: Runtime): string | null => rt.account().key || null;

/** How an answer with preferences begins. */
export function whosePreferences(rt: Runtime) {
  const account = accountOf(rt);
  const note = "No MT5 account is connected: only preferences for every account are shown.";
  return { account, ...(!account && { note }) };
}

export function strategyBrief(strategy: Strategy) {
  const attachments = strategy.attachments.map(({ id, name, kind, bytes, version, note }) => ({
    id,
    name,
    kind,
    bytes,
    version,
    note,
  }));
  return { ...strategy, attachments };
}
