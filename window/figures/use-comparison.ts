/*
 * Compares accounts whose brokers may be on different dates by asking for performance twice, with
 * the smallest and the largest number of days, and taking each account's row from the answer that
 * suits its clock. Data appears once both queries have answered, and its age is that of the older
 * one.
 */
import type { AnswerForAll } from "../base/data/tools.ts";
import { type CachedQuery, useCachedToolForAll } from "../base/data/use-cached-tool.ts";
import { useToolForAll } from "../base/data/use-tool.ts";
import { type AnalyticPeriod, analyticDays, analyticYear } from "./choices.ts";

/** How every connected account has traded, each over the days of its own broker: two brokers may have two dates. */
export function useComparison(
  periodKey: AnalyticPeriod,
  period: "daily" | "weekly" | "monthly",
  enabled: boolean,
): CachedQuery<AnswerForAll<"get_performance">> & { yearOf(account: string): number | undefined } {
  const now = useToolForAll("get_account_summary", 3000, enabled).data?.accounts ?? [];
  // An account without a readable server time falls back to this computer's clock.
  const clockOf = (account: string): number => {
    const clock = Date.parse(now.find((row) => row.account === account)?.result?.server_time ?? "");
    return Number.isNaN(clock) ? Date.now() : clock;
  };
  const daysOf = (account: string) => analyticDays(periodKey, clockOf(account));
  const dates = now.map(({ account }) => daysOf(account));
  // Year to date, with one broker on 1 January and another on 2 January, gives 1 and 2. Without
  // accounts Math.min would give Infinity, hence the fallback.
  const [fewer, more] = [Math.min, Math.max].map((choose) => (dates.length > 0 ? choose(...dates) : daysOf("")));
  const first = useCachedToolForAll("get_performance", { period, days: fewer }, enabled);
  const second = useCachedToolForAll("get_performance", { period, days: more }, enabled);
  const ofMore = second.data?.accounts;
  return {
    yearOf: (account) => analyticYear(periodKey, clockOf(account)),
    data: first.data &&
      ofMore && {
        accounts: first.data.accounts.map((row) => {
          // If the longer answer lacks the account, its row from the shorter one stands.
          const isLater = daysOf(row.account) === more;
          return (isLater && ofMore.find(({ account }) => account === row.account)) || row;
        }),
      },
    error: first.error ?? second.error,
    at: first.at && second.at && Math.min(first.at, second.at),
    busy: first.busy || second.busy,
    refresh: async () => (await Promise.all([first.refresh(), second.refresh()])).find((error) => error !== undefined),
  };
}
