/*
 * Counts, for one account at a time, the automatic stops and grid targets that its expert acts on,
 * apart from those that are blocked. Both lists are asked for all accounts together, and the
 * function handed back looks them up by account key.
 */
import type { AccountView } from "../../shared/status.ts";
import { type Armed, type KeptByExpert, type WhileAway, whileAway } from "../account/armed.ts";
import { useToolForEach } from "../base/data/use-tool.ts";

const EVERY_MS = 10_000;

/** What an account's expert does by itself, and what stands still: while its terminal may not trade, it does nothing. */
export function useKeptByExperts(
  accounts: readonly AccountView[],
  armed: readonly Armed[],
): (account: AccountView) => KeptByExpert & WhileAway {
  const stops = useToolForEach("list_auto_stops", accounts, EVERY_MS);
  const grids = useToolForEach("list_grids", accounts, EVERY_MS);
  return (account) => {
    const { key, online } = account;
    const away = whileAway(account, armed);
    if (!online) return { auto_stops: 0, grid_targets: 0, ...away };
    const autos = stops.get(key) ?? [];
    const targets = grids.get(key)?.filter(({ basket_profit }) => basket_profit !== null) ?? [];
    const stops_out = autos.filter(({ blocked_by }) => blocked_by).length;
    const targets_out = targets.filter(({ target_blocked_by }) => target_blocked_by).length;
    // The live counts come after the spread, so they win over the same names in it. Three stops
    // with one blocked give stops_out 1 and auto_stops 2.
    return {
      ...away,
      stops_out,
      targets_out,
      stops_unseen: 0,
      targets_unseen: 0,
      auto_stops: autos.length - stops_out,
      grid_targets: targets.length - targets_out,
    };
  };
}
