import type { AccountView } from "../../shared/status.ts";
import type { AccountFigures } from "../base/app-context.ts";
import { useToolForAll } from "../base/data/use-tool.ts";

type Summary = Pick<AccountFigures, "equity" | "currency" | "usd_per_unit"> &
  Partial<Pick<AccountFigures, "broker_connected">>;

/**
 * The summary, if it tells what the account holds: a terminal without its broker may know of nothing. One that has only just
 * lost it tells the same figures that are kept then, and its status comes a moment later.
 */
export function liveSummary<Told extends Partial<Pick<AccountFigures, "broker_connected">>>(
  { online, brokerUp }: Pick<AccountView, "online" | "brokerUp">,
  summary: Told | undefined,
): Told | undefined {
  return online && (summary?.broker_connected !== false || brokerUp) ? summary : undefined;
}

export function withLiveEquity(account: AccountView, summary: Summary | undefined): AccountView {
  const live = liveSummary(account, summary);
  if (!account.last || !live) return account;
  const { equity, currency, usd_per_unit = null } = live;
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
