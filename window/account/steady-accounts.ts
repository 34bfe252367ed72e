import { useState } from "react";
import type { AccountView } from "../../shared/status.ts";
import { useApp } from "../base/app-context.ts";

/** In the order of `keys`; accounts that came since follow. */
export function inOrderOf(keys: readonly string[], accounts: readonly AccountView[]): AccountView[] {
  const places = new Map(keys.map((key, place) => [key, place]));
  const placeOf = ({ key }: AccountView) => places.get(key) ?? keys.length;
  return accounts.toSorted((a, b) => placeOf(a) - placeOf(b));
}

/**
 * All accounts, for a list to choose from. The status puts the connected ones first; here they keep the order in which they
 * stood when the list was opened, so that none that comes or goes puts another account under a click.
 */
export function useSteadyAccounts(): AccountView[] {
  const { accounts } = useApp();
  const [keys] = useState(() => accounts.map(({ key }) => key));
  return inOrderOf(keys, accounts);
}
