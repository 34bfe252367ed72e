import type { AccountView } from "../../shared/status.ts";
import type { AccountFigures } from "../base/app-context.ts";
import { useToolForAll } from "../base/data/use-tool.ts";

type Summary = Pick<AccountFigures, "equity" | "currency" | "usd_per_unit"> &
  Partial<Pick<AccountFigures, "broker_connected">>;

/** A terminal that has lost its broker may tell of nothing. */
export function withLiveEquity(account: AccountView, summary: Summary | undefined): AccountView {
  if (!account.last || !account.online || !summary || summary.broker_connected === false) return account;
  const { equity, currency, usd_per_unit = null } = summary;
  return { ...account, last: { ...account.last, equity, currency, usd_per_unit } };
}

/** What is kept of a connected account is minutes old: here it has the equity of now. */
export function useLiveEquity(accounts: AccountView[]): AccountView[] {
  const anyOnline = accounts.some(({ online }) => online);
  const { data } = useToolForAll("get_account_summary", 3000, anyOnline);
  return accounts.map((account) =>
    withLiveEquity(account, data?.accounts.find((row) => row.account === account.key)?.result),
  );
}
