import type { AccountView } from "../../shared/status.ts";
import type { AccountFigures } from "../base/app-context.ts";
import { useToolForAll } from "../base/data/use-tool.ts";

/** The status tells an account's equity of some minutes ago. */
export const withEquityNow = (account: AccountView, now: AccountFigures | undefined): AccountView =>
  account.online && account.last && now
    ? { ...account, last: { ...account.last, equity: now.equity, usd_per_unit: now.usd_per_unit } }
    : account;

/** For as long as a list shows them. */
export function useAccountsNow(accounts: readonly AccountView[]): AccountView[] {
  const anyOnline = accounts.some(({ online }) => online);
  const rows = useToolForAll("get_account_summary", 3000, anyOnline).data?.accounts;
  return accounts.map((account) => withEquityNow(account, rows?.find((row) => row.account === account.key)?.result));
}
