import type { AccountView } from "../../shared/status.ts";
import type { Armed, KeptByExpert } from "../account/armed.ts";
import { useToolForEach } from "../base/data/use-tool.ts";

const EVERY_MS = 10_000;

/** What an account's expert tells, or what is known of it while it is away. */
export function useKeptByExperts(
  accounts: readonly AccountView[],
  armed: readonly Armed[],
): (account: AccountView) => KeptByExpert {
  const stops = useToolForEach("list_auto_stops", accounts, EVERY_MS);
  const grids = useToolForEach("list_grids", accounts, EVERY_MS);
  return ({ key, online }) => {
    const known = armed.find(({ account }) => account === key)?.guarded;
    if (known) return known;
    // What it told before it left may stand still by now.
    if (!online) return { auto_stops: 0, grid_targets: 0 };
    return {
      auto_stops: stops.get(key)?.length ?? 0,
      grid_targets: grids.get(key)?.filter(({ basket_profit }) => basket_profit !== null).length ?? 0,
    };
  };
}
