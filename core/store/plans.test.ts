/*
 * Runs the plan store against an in-memory database and checks which plans it refuses, what a
 * change keeps, who may reopen a cancelled plan and which plans count as open. The store asks for
 * the account through a callback at each call, so a test switches accounts by assigning the shared
 * variable. Each test gets a new store, so ids start at 1, and the refusal texts rely on that.
 */
import { beforeEach, expect, test } from "vitest";
import { type PlanFields, PlanStore } from "./plans.ts";

let account: string | undefined;
let plans: PlanStore;
/**
 * The zone is given upside down on purpose: it is stored as 3250 to 3260, and the stop at 3249.9
 * lies just below its lower end.
 */
const PLAN = { symbol: "XAUUSD", side: "BUY", entry_from: 3260, entry_to: 3250, sl: 3249.9, reasoning: "r" } as const;

beforeEach(() => {
  account = "A";
  plans = new PlanStore(":memory:", () => account);
});

// Prices equal to a zone end are refused too. The stop is checked before the targets, so the SELL
// target case needs a valid stop of 3270 to get that far.
test.each<[Partial<PlanFields>, string]>([
  [{ sl: 0 }, "entry and sl must be positive prices"],
  [{ sl: 3250 }, "a BUY plan needs its sl below the entry zone"],
  [{ side: "SELL", sl: 3260 }, "a SELL plan needs its sl above the entry zone"],
  [{ tps: [3270, 3260] }, "take profit 3260 must be above the entry zone of a BUY plan"],
  [{ side: "SELL", sl: 3270, tps: [3250] }, "take profit 3250 must be below the entry zone of a SELL plan"],
  [{ reasoning: " " }, "a plan needs its reasoning"],
  [{ valid_until: "soon" }, "valid_until must be an ISO 8601 time"],
])("%j is refused, as a new plan and as a change", (wrong, text) => {
  const plan = plans.create(PLAN, "mcp");
  expect(() => plans.create({ ...PLAN, ...wrong }, "mcp")).toThrow(text);
  expect(() => plans.update(plan.id, wrong, "mcp")).toThrow(text);
  expect(plans.list()).toEqual([plan]);
});

test("a change keeps what it leaves out", () => {
  const plan = plans.create({ ...PLAN, invalidation: "H1 close", outcome: "not yet" }, "mcp");
  expect(plan).toMatchObject({ entry_from: 3250, entry_to: 3260, status: "planned", outcome: null });
  // Status and outcome don't count as a change of the idea, and an undefined stop keeps its value,
  // so no changed_by is noted.
  plans.update(plan.id, { status: "done", outcome: "won", sl: undefined }, "mcp");
  expect(plans.get(plan.id)).not.toHaveProperty("changed_by");
  const changed = plans.update(plan.id, { invalidation: "" }, "mcp", "Codex");
  expect(changed).toEqual({
    ...plan,
    status: "done",
    outcome: "won",
    invalidation: null,
    changed_by: { created_by: "mcp", client: "Codex" },
    updated_at: changed.updated_at,
  });
});

test("what the user has cancelled, no AI takes up again or rewrites", () => {
  const { id } = plans.create(PLAN, "mcp");
  plans.update(id, { status: "cancelled" }, "mcp");
  plans.update(id, { status: "planned" }, "chat");
  // Only a cancellation by "user" locks the plan; the one by "mcp" could still be undone by
  // "chat".
  plans.update(id, { status: "cancelled", outcome: "no" }, "user");
  for (const status of ["planned", "active", "done", "cancelled"] as const) {
    expect(() => plans.update(id, { status, sl: 3240, outcome: "done by me" }, "mcp")).toThrow(
      "the user cancelled trade plan 1 themselves",
    );
  }
  expect(plans.get(id)).toMatchObject({ status: "cancelled", sl: PLAN.sl, outcome: "no" });
});

test("open plans are the account's own that are active or still valid", () => {
  const valid = plans.create(PLAN, "mcp");
  const { id } = plans.create({ ...PLAN, valid_until: "2020-01-01" }, "mcp");
  // The newer plan has expired and is skipped before the limit counts, so the older one still
  // fills it.
  expect(plans.list({ symbols: ["xauusd"], limit: 1 })).toEqual([valid]);
  expect(plans.list({ status: "planned" }).map(({ expired }) => expired)).toEqual([true, false]);
  // An active plan never counts as expired, so both are open now.
  plans.update(id, { status: "active" }, "mcp");
  expect([plans.list().length, plans.list({ symbols: ["EURUSD"] }).length]).toEqual([2, 0]);
  account = "B";
  expect(() => plans.update(id, {}, "mcp")).toThrow("no trade plan 2 on this account");
  account = undefined;
  // Without an account, reading compares with NULL and finds nothing, while creating throws.
  expect(plans.list({ status: "all" })).toEqual([]);
  expect(() => plans.create(PLAN, "mcp")).toThrow("a trade plan belongs to an account");
});
