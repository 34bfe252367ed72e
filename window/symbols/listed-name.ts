import { z } from "zod";
import { storedBy } from "../base/state/stored.ts";

/** Empty where the symbol list has the very name. */
const known = storedBy(
  (account: string | undefined, symbol: string) => `zuv.listed.${account ?? "-"}.${symbol}`,
  z.string(),
  "",
);

/**
 * The name by which the account's symbol list has a symbol. A chart that comes along from another account keeps its name,
 * XAUUSD, also where the list says XAUUSD.x: what belongs to the symbol is kept under the latter.
 */
export const listedName = (account: string | undefined, symbol: string): string =>
  known(account, symbol).get() || symbol;

/** The same as a hook that follows it. */
export const useListedName = (account: string | undefined, symbol: string): string =>
  known(account, symbol).use() || symbol;

export function noteListedName(account: string | undefined, symbol: string, listed: string): void {
  if (listedName(account, symbol) !== listed) known(account, symbol).set(listed === symbol ? "" : listed);
}
