import type { AccountView } from "../../shared/status.ts";
import type { Armed, KeptByExpert } from "../account/armed.ts";
import { useToolForEach } from "../base/data/use-tool.ts";

const EVERY_MS = 10_000;

/** By the key of the account: what its expert tells, or what is known of it while it is away. */
export function useKeptByExperts(
  accounts: readonly AccountView[],
  armed: readonly Armed[],
): (account: string) => KeptByExpert {
  const stops = useToolForEach("list_auto_stops", accounts, EVERY_MS);
  const grids = useToolForEach("list_grids", accounts, EVERY_MS);
  return (account) => {
    const alerts_out = accounts.find(({ key }) => key === account)?.alertsOut?.length;
    const known = armed.find((one) => one.account === account)?.guarded;
    if (known) return { ...known, alerts_out };
    return {
      alerts_out,
      auto_stops: stops.get(account)?.length ?? 0,
      grid_targets: grids.get(account)?.filter(({ basket_profit }) => basket_profit !== null).length ?? 0,
    };
  };
}
