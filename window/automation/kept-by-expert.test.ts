/*
 * Calls the hook as a plain function, with its tool hook mocked, so that one stop and one grid
 * target on account A:1 pass through four cases: acting, blocked, away but still standing, and
 * away unseen.
 */
import { expect, test, vi } from "vitest";
import type { AccountView } from "../../shared/status.ts";
import type { Armed } from "../account/armed.ts";
import { useKeptByExperts } from "./kept-by-expert.ts";

let isBlocked: boolean;
vi.mock("../base/data/use-tool.ts", () => ({
  useToolForEach: (name: string) => {
    const stops = [{ ticket: 5, ...(isBlocked && { blocked_by: ["off"] }) }];
    // The second grid has no basket profit, so it must be left out: counting it would give 2
    // targets where the table expects 1.
    const grids = [{ basket_profit: 20, ...(isBlocked && { target_blocked_by: ["off"] }) }, { basket_profit: null }];
    return new Map([["A:1", name === "list_auto_stops" ? stops : grids]]);
  },
}));

const NONE = {
  ...{ auto_stops: 0, grid_targets: 0 },
  ...{ stops_out: 0, targets_out: 0 },
  ...{ stops_unseen: 0, targets_unseen: 0 },
};
const KEPT = { ...NONE, auto_stops: 1, grid_targets: 1 };
const STILL = { ...NONE, stops_out: 1, targets_out: 1 };
const UNSEEN = { ...NONE, stops_unseen: 1, targets_unseen: 1 };

test.each([
  ["acts", {}, KEPT],
  ["may not trade", { blocked: true }, STILL],
  ["is on another account", { away: "standing_still" }, STILL],
  ["is out of reach", { away: "maybe_kept_by_mt5" }, UNSEEN],
])("an expert that %s is told as such", (_, { blocked = false, away }: { blocked?: boolean; away?: string }, told) => {
  // Set before the hook runs, because the mock reads it when it is called.
  isBlocked = blocked;
  const armed = { account: "A:1", ...(away && { [away]: { auto_stops: 1, grid_targets: 1 } }) } as Armed;
  const account = { key: "A:1", online: !away } as AccountView;
  expect(useKeptByExperts([account], [armed])(account)).toMatchObject(told);
});
