/*
 * Checks that a watch's averages count only rounds from the service that answered last.
 */
import { expect, test } from "vitest";
import { WatchStore } from "./store.ts";

test("a watch's averages are those of the service that answers it now", () => {
  const { rounds } = new WatchStore(":memory:", () => {});
  const spend = (cost_usd: number, service?: string) => {
    const { id } = rounds.begin(1, 0)!;
    // Without this, the next `begin` would find a running round and return undefined.
    rounds.end(id, "done", "");
    rounds.setUsage(id, { model: "haiku", tokens: 100, cost_usd, ms: 1, service });
  };
  spend(0.5);
  expect(rounds.averages(1)).toEqual({ haiku: { rounds: 1, tokens: 100, cost_usd: 0.5, service: null } });
  // Averaged together, both would give 2 rounds at 0.25.
  spend(0, "Other");
  expect(rounds.averages(1)).toEqual({ haiku: { rounds: 1, tokens: 100, cost_usd: 0, service: "Other" } });
});
