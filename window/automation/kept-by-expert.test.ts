import { expect, test, vi } from "vitest";
import type { AccountView } from "../../shared/status.ts";
import type { Armed } from "../account/armed.ts";
import { useKeptByExperts } from "./kept-by-expert.ts";

let isBlocked: boolean;
vi.mock("../base/data/use-tool.ts", () => ({
  useToolForEach: (name: string) => {
    const stops = [{ ticket: 5, ...(isBlocked && { blocked_by: ["off"] }) }];
    const grids = [{ basket_profit: 20, ...(isBlocked && { target_blocked_by: ["off"] }) }, { basket_profit: null }];
    return new Map([["A:1", name === "list_auto_stops" ? stops : grids]]);
  },
}));

const KEPT = { auto_stops: 1, grid_targets: 1, stops_out: 0, targets_out: 0 };
const STILL = { auto_stops: 0, grid_targets: 0, stops_out: 1, targets_out: 1 };

test.each([
  ["acts", true, false, KEPT],
  ["may not trade", true, true, STILL],
  ["is away", false, false, STILL],
])("an expert that %s is told as such", (_, online, blocked, told) => {
  isBlocked = blocked;
  const standing_still = online ? undefined : { conditional_orders: 0, auto_stops: 1, grid_targets: 1 };
  const account = { key: "A:1", online } as AccountView;
  expect(useKeptByExperts([account], [{ account: "A:1", standing_still } as Armed])(account)).toMatchObject(told);
});
