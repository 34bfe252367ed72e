import type { Runtime } from "../runtime.ts";
import { type KnownAccount, spokenName } from "./book.ts";

/**
 * What its user calls the account whose own limits they may believe to hold on this one: the same login on another server,
 * away now. A broker that renames its server makes a new account of the old one. Nothing is taken over, since it may as well
 * be another account: limits of its own here, or the old one's removal, settle it.
 */
export function limitsLeft(
  { bridge, riskFile }: Pick<Runtime, "bridge" | "riskFile">,
  { key, login, demo }: KnownAccount,
  known: readonly KnownAccount[],
): string | undefined {
  const own = riskFile().accounts;
  if (own[key]) return undefined;
  const old = known.findLast(
    (one) => one.login === login && one.demo === demo && own[one.key] && !bridge.isConnected(one.key),
  );
  return old && spokenName(old, known);
}
