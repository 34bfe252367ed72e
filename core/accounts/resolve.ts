import { refuse } from "../../shared/refusals/refusals.ts";
import type { BridgeServer } from "../bridge/server.ts";
import { accountLabel, type KnownAccount } from "./book.ts";

/** How many accounts may be connected, and those that this keeps out. They may never have been known. */
type Limit = Pick<BridgeServer, "keptOut" | "maxAccounts">;

/**
 * The account that callers mean: the one that `reference` names (key, alias, label or login), or without one the only
 * account that can be meant. Nothing while no account is known at all.
 */
export function resolveAccount(
  reference: string | undefined,
  known: readonly KnownAccount[],
  isConnected: (key: string) => boolean,
  limit?: Limit,
): KnownAccount | undefined {
  if (reference) return named(reference, known, limit);
  const connected = known.filter(({ key }) => isConnected(key));
  if (connected.length > 1) {
    throw refuse("several_accounts_connected", { accounts: names(connected) });
  }
  if (connected.length === 1) return connected[0];
  if (known.length <= 1) return known[0];
  throw refuse("no_active_account", { accounts: names(known) });
}

function named(reference: string, known: readonly KnownAccount[], limit?: Limit): KnownAccount {
  const wanted = reference.toLowerCase();
  const matches = known.filter(
    (one) => one.key.toLowerCase() === wanted || accountLabel(one).toLowerCase() === wanted || one.login === reference,
  );
  if (matches.length === 1) return matches[0];
  if (matches.length > 1) {
    throw refuse("several_accounts_meant", { name: reference, accounts: names(matches) });
  }
  const account = limit?.keptOut.find((key) => key.toLowerCase() === wanted || key.endsWith(`:${reference}`));
  if (limit && account) throw refuse("ea_kept_out", { account, limit: limit.maxAccounts });
  throw known.length > 0
    ? refuse("unknown_account", { name: reference, accounts: names(known) })
    : refuse("no_account_known", { name: reference });
}

const names = (accounts: readonly KnownAccount[]) =>
  accounts.map(({ alias, key }) => (alias ? `${alias} (${key})` : key)).join(", ");
