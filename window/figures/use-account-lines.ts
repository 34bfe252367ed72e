import type { AccountView } from "../../shared/status.ts";
import { useToolForAll } from "../base/data/use-tool.ts";
import { accountLine } from "./account-totals.ts";

/** The accounts with what they hold now, or what was last kept of it. */
export function useAccountLines(accounts: readonly AccountView[]) {
  const anyOnline = accounts.some(({ online }) => online);
  const { data, error } = useToolForAll("get_account_summary", 3000, anyOnline);
  const lines = accounts.map((account) =>
    accountLine(account, data?.accounts.find((row) => row.account === account.key)?.result),
  );
  return { lines, error: anyOnline ? error : undefined };
}
