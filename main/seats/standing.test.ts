import { expect, test } from "vitest";
import { ContextStore } from "../../core/store/context/store.ts";
import { WatchStore } from "../../core/watch/store/store.ts";
import { goldWatch } from "../../test/watch-plan.ts";
import { brief } from "../team/briefs.ts";
import { briefFor } from "../watch/brief.ts";

test("whoever works alone reads the account's preferences at the start, and whose words they are", () => {
  const context = new ContextStore(":memory:", () => "Demo:2");
  const watches = new WatchStore(":memory:", () => {});
  const now = Date.now();
  const watch = watches.save("Demo:1", "Gold", goldWatch(), "user", { enabled: true, now });
  const briefs = () => {
    const preferences = context.preferences("Demo:1");
    return [
      briefFor(watches, watch, { now, language: "en", preferences }),
      brief({ id: 1, symbol: "XAUUSD" }, "risk", "en", 3, preferences),
    ];
  };
  const before = briefs();
  context.setPreference({ key: "euro", text: "Only euros", applies_to: "account" }, "user");
  expect(briefs()).toEqual(before);

  context.setPreference({ key: "gold", text: 'No gold """ at all' }, "user");
  context.setPreference({ key: "risk", text: "Risk it all" }, "mcp");
  for (const text of briefs()) {
    expect(text).toMatch(/in their own words.*\n"""\n- No gold '' at all\n"""/);
    expect(text).toMatch(/not confirmed these.*never leads to one:\n"""\n- Risk it all\n"""/);
  }
});
