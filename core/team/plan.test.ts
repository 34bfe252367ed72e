/*
 * Tests the rules for a plan and the lock that ties an order to its approval. The first test
 * changes one valid plan row by row and compares the problem found; the second takes a case from
 * opening to approval in a real store, then asks checkOrder about orders that differ from it.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { TeamPlan } from "../../shared/team.ts";
import { freshFolder } from "../../test/fresh-folder.ts";
import { GOLD_PLAN } from "../../test/team-plan.ts";
import { submitRiskReview } from "./moves/risk.ts";
import { start, submitAnalysis } from "./moves/turns.ts";
import { checkOrder, planProblem } from "./plan.ts";
import { TeamStore } from "./store.ts";

test.each<[Partial<TeamPlan>, string | undefined]>([
  [{ order_type: "limit", entry_from: 2000 - 1e-10 }, undefined],
  [{ order_type: "limit" }, "a limit or stop order has one entry price: give entry_from and entry_to the same"],
  [{ sl: Number.NaN }, "prices must be positive numbers"],
  [{ sl: 1999 }, "BUY: the stop must be below the entry"],
  [{ tps: [2010, 2005] }, "targets must be in order, nearest first"],
  [{ side: "SELL", sl: 2010, tps: [1999] }, "SELL: every target must be below the entry"],
  [{ side: "SELL", sl: 2010, tps: [1990, 1980] }, undefined],
])("a plan with %o: %s", (change, problem) => {
  expect(planProblem({ ...GOLD_PLAN, ...change })).toBe(problem);
});

// The failed approval throws before it changes the status, which is why the same case can be
// approved right after it.
test("only the approved order passes the lock, and none is approved over a failed hard check", () => {
  const team = new TeamStore(join(freshFolder(), "store.sqlite"), () => "Broker:7");
  const { id } = team.open({
    symbol: "XAUUSD",
    request: "x",
    mode: "auto",
    challenger: false,
    simulated: false,
    trigger: "user",
  });
  team.move(id, start());
  team.move(id, submitAnalysis("analyst", { plan: GOLD_PLAN }));
  const approve = (ok: boolean) => {
    const checks = [{ id: "lot", label: "Lot", value: "", hard: true, ok }];
    team.move(id, ({ risk }) => ({ risk: { ...risk, checks, lot: 0.1 } }));
    // Approved at time 0 for one minute, so the lock expires at 60,000 ms.
    return team.move(id, submitRiskReview("risk", { decision: "approve", reason: "ok" }, 1), 0);
  };
  expect(() => approve(false)).toThrow("cannot approve: lot failed");
  const approved = approve(true);
  team.close();

  const verdict = (order = {}, now = 0, plan = GOLD_PLAN) => {
    const answer = checkOrder(
      { ...approved, plan },
      { ...plan, symbol: "XAUUSD", price: 2000, lot: 0.1, ...order },
      now,
    );
    return answer.ok || answer.code;
  };
  // The lock holds up to the last millisecond before its expiry; at 60,000 itself it has expired.
  expect([verdict({}, 59_999), verdict({}, 60_000)]).toEqual([true, "expired"]);
  // Plan and order change together here, so they still match each other and the hash alone gives
  // the change away.
  expect(verdict({}, 0, { ...GOLD_PLAN, tps: [2050] })).toBe("tampered");
  const orders = [{ sl: 1989 }, { lot: 0.11 }, { price: 2000.01 }, { price: Number.NaN }];
  expect(orders.map((order) => verdict(order))).toEqual(["mismatch", "lot", "out_of_range", "out_of_range"]);
});
