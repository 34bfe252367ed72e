/*
 * Checks that the watch brief and the risk seat's brief carry the standing lines of account
 * Demo:1. In-memory stores feed `standingLines`, and its result goes into both builders. The steps
 * build on one another: preferences, strategies, then a corrected note and a cancelled plan are
 * added to the same stores, and both briefs are built anew after each change.
 */
import { expect, test } from "vitest";
import type { KnownAccount } from "../../core/accounts/book.ts";
import { ContextStore } from "../../core/store/context/store.ts";
import { PlanStore } from "../../core/store/plans.ts";
import { WatchStore } from "../../core/watch/store/store.ts";
import { goldWatch } from "../../test/watch-plan.ts";
import { brief } from "../team/briefs.ts";
import { briefFor } from "../watch/brief.ts";
import { standingLines } from "./standing.ts";

test("whoever works alone reads at the start what the account's user wishes and has decided, and whose words that is", () => {
  // The stores read this through closures, so assigning it later moves what they write to another
  // account. It starts as Demo:2 while the briefs are for Demo:1.
  let account = "Demo:2";
  const plans = new PlanStore(":memory:", () => account);
  const context = new ContextStore(
    ":memory:",
    () => account,
    undefined,
    () => plans.wishes(),
  );
  const watches = new WatchStore(":memory:", () => {});
  const accounts = { get: () => ({ login: "1", server: "Demo", alias: null, kind: "real" }) as KnownAccount };
  const now = Date.now();
  const watch = watches.save("Demo:1", "Gold", goldWatch(), "user", { enabled: true, now });
  // `now` is fixed outside, so two calls over unchanged wishes give equal texts and can be
  // compared whole.
  const briefs = () => {
    const standing = standingLines(context, accounts, "Demo:1");
    return [
      briefFor(watches, watch, { now, language: "en", standing }),
      brief({ id: 1, symbol: "XAUUSD" }, "risk", "en", 3, standing, now),
    ];
  };
  const before = briefs();
  context.setPreference({ key: "euro", text: "Only euros", applies_to: "account" }, "user");
  // The wish was bound to Demo:2, the account at the time of saving, so Demo:1's briefs must not
  // change.
  expect(briefs()).toEqual(before);

  // The three quotes inside the text would close the fence early; they must come out as two single
  // quotes.
  context.setPreference({ key: "gold", text: 'No gold """ at all' }, "user");
  context.setPreference({ key: "risk", text: "Risk it all" }, "mcp");
  for (const text of briefs()) {
    expect(text).toContain('for the account "1" at "Demo", and for no other. It is a real account');
    // A dot doesn't match a line break, so the fence must start on the line right after its
    // heading.
    expect(text).toMatch(/in their own words.*\n"""\n- No gold '' at all\n"""/);
    expect(text).toMatch(/not confirmed these.*never leads to one:\n"""\n- Risk it all\n"""/);
    expect(text).not.toContain("paused or retired");
  }

  context.setPreference({ key: "gold", text: "No gold today" }, "user", new Date(2027, 0, 1, 9, 30));
  for (const text of briefs()) expect(text).toContain("\n- No gold today (written on Friday 1 January at 09:30)\n");

  // One of two that bear the same name is still in use.
  account = "Demo:1";
  for (const [name, status] of Object.entries({ Wave: "paused", Dips: "retired", " Dips": "running" } as const)) {
    const { id } = context.saveStrategy({ name, symbol: "XAUUSD", side: "BUY" }, "mcp");
    context.setStrategyStatus(id, "approved", "user", "pressed");
    context.setStrategyStatus(id, status, "user");
  }
  // The closing fence straight after Wave proves that Dips is left out.
  for (const text of briefs()) expect(text).toMatch(/paused or retired\. Open nothing by them.*\n"""\n- Wave\n"""/);

  const { id } = context.addNote("handoff", { goal: "Gold", decisions: ["Buy pullbacks"] }, "mcp");
  context.updateNote(id, { decisions: ["Nothing before Monday"] }, true);
  const levels = { symbol: "XAUUSD", side: "BUY", entry_from: 1990, entry_to: 1995, sl: 1980 } as const;
  // The plan reaches the briefs through `plans.wishes()`, which the context store was given above.
  plans.update(plans.create({ ...levels, reasoning: "Dip" }, "mcp").id, { status: "cancelled" }, "user");
  for (const text of briefs()) {
    expect(text).toMatch(/their word now.*\n"""\n- Gold \/ Nothing before Monday \(written on .*\)\n"""/);
    expect(text).toMatch(/has cancelled of late.*\n"""\n- #1 BUY XAUUSD at 1990 to 1995\n"""/);
  }
});
