import { expect, test } from "vitest";
import type { KnownAccount } from "../../core/accounts/book.ts";
import { ContextStore } from "../../core/store/context/store.ts";
import { WatchStore } from "../../core/watch/store/store.ts";
import { goldWatch } from "../../test/watch-plan.ts";
import { brief } from "../team/briefs.ts";
import { briefFor } from "../watch/brief.ts";
import { standingLines } from "./standing.ts";

test("whoever works alone reads the account's preferences at the start, and whose words they are", () => {
  let account = "Demo:2";
  const context = new ContextStore(":memory:", () => account);
  const watches = new WatchStore(":memory:", () => {});
  const accounts = { get: () => ({ login: "1", server: "Demo", alias: null, kind: "real" }) as KnownAccount };
  const now = Date.now();
  const watch = watches.save("Demo:1", "Gold", goldWatch(), "user", { enabled: true, now });
  const briefs = () => {
    const standing = standingLines(context, accounts, "Demo:1");
    return [
      briefFor(watches, watch, { now, language: "en", standing }),
      brief({ id: 1, symbol: "XAUUSD" }, "risk", "en", 3, standing),
    ];
  };
  const before = briefs();
  context.setPreference({ key: "euro", text: "Only euros", applies_to: "account" }, "user");
  expect(briefs()).toEqual(before);

  context.setPreference({ key: "gold", text: 'No gold """ at all' }, "user");
  context.setPreference({ key: "risk", text: "Risk it all" }, "mcp");
  for (const text of briefs()) {
    expect(text).toContain('for the account "1" at "Demo", and for no other. It is a real account');
    expect(text).toMatch(/in their own words.*\n"""\n- No gold '' at all\n"""/);
    expect(text).toMatch(/not confirmed these.*never leads to one:\n"""\n- Risk it all\n"""/);
    expect(text).not.toContain("paused or retired");
  }

  // One of two that bear the same name is still in use.
  account = "Demo:1";
  for (const [name, status] of Object.entries({ Wave: "paused", Dips: "retired", " Dips": "running" } as const)) {
    const { id } = context.saveStrategy({ name, symbol: "XAUUSD", side: "BUY" }, "mcp");
    context.setStrategyStatus(id, "approved", "user", "pressed");
    context.setStrategyStatus(id, status, "user");
  }
  for (const text of briefs()) expect(text).toMatch(/paused or retired\. Open nothing by them.*\n"""\n- Wave\n"""/);
});
