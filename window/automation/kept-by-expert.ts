import type { AccountView } from "../../shared/status.ts";
import type { KeptByExpert } from "../account/armed.ts";
import { useToolForEach } from "../base/data/use-tool.ts";

const EVERY_MS = 10_000;

/** By the key of the account, as far as its expert has told. */
export function useKeptByExperts(accounts: readonly AccountView[]): (account: string) => KeptByExpert {
  const stops = useToolForEach("list_auto_stops", accounts, EVERY_MS);
  const grids = useToolForEach("list_grids", accounts, EVERY_MS);
  return (account) => ({
    auto_stops: stops.get(account)?.length ?? 0,
    grid_targets: grids.get(account)?.filter(({ basket_profit }) => basket_profit !== null).length ?? 0,
  });
}
