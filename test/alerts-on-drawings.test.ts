/*
 * Checks what happens to price alerts at the edges of a zone when an AI moves that zone. The
 * alerts live in the window's store on a fake storage, and the core reaches them through its
 * hooks. The same move is tried first without and then with the permission to change alerts.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { begin, callerNamed } from "../core/call/call.ts";
import { PAPER_RULES } from "../core/risk/paper-account.ts";
import { alertTriggersIn } from "../main/team/alerts.ts";
import { PERMS_DEFAULT } from "../shared/ai-presets.ts";
import { DEFAULT_ALERT_NOTIFY } from "../window/alerts/records.ts";
import { handleAlertRequest } from "../window/alerts/requests/handle.ts";
import { priceAlerts } from "../window/alerts/store.ts";
import { alertWith } from "../window/alerts/testing.ts";
import { fakeStorage } from "../window/base/state/testing.ts";
import { startCore } from "./core-runtime.ts";

// Hoisted above the imports, so that the global `zuv` exists before the window's modules are
// loaded.
vi.hoisted(() => Object.assign(globalThis, { zuv: { tool: vi.fn() } }));

test("alerts go along with the zone that an AI moves, as far as it may change alerts, and it is told of each", async () => {
  fakeStorage();
  let alert: "auto" | "never" = "never";
  const core = await startCore({
    hooks: {
      // `rules` is a function, so changing `alert` later changes the permission without a new
      // core.
      rules: () => ({ ...PAPER_RULES, permissions: { ...PERMS_DEFAULT, alert } }),
      alertTriggers: async () => alertTriggersIn({ "zuv.priceAlerts": JSON.stringify(priceAlerts.get()) }),
      appAlerts: handleAlertRequest,
    },
  });
  onTestFinished(() => core.stop());
  const terminal = await core.terminal({ suffix: "m" });
  terminal.setPrice("XAUUSD", 2400, 20);
  const byAi = (name: string, input: object) => begin(callerNamed("mcp"), () => core.call(name, { ...input }));
  const zone = (...prices: number[]) => ({ points: prices.map((p) => ({ t: 1, p })) });
  const { id } = await byAi("save_chart_drawing", { symbol: "XAUUSD", kind: "zone", ...zone(2300, 2310) });

  const gold = { symbol: "XAUUSD", digits: 2, price: 2310 };
  // Only "edge" and "channel" should move. The others each miss on one point: a team case, a price
  // between the edges, another account, or having fired already.
  priceAlerts.set([
    alertWith({ ...gold, id: "edge" }),
    alertWith({ ...gold, id: "channel", op: "enter", price2: 2300 }),
    alertWith({ ...gold, id: "team", notify: { ...DEFAULT_ALERT_NOTIFY, team: "Look for a setup" } }),
    alertWith({ ...gold, id: "beside", price: 2305 }),
    alertWith({ ...gold, id: "elsewhere", account: "another" }),
    alertWith({ ...gold, id: "fired", state: "fired" }),
  ]);
  // Shows the second price where there is one, so "channel" is followed by its lower end, 2300,
  // while the messages below name its upper one.
  const places = () => priceAlerts.get().map(({ price, price2 }) => price2 ?? price);
  const before = places();
  // The whole move is refused, not just that of the alerts; the later move still starts from 2310.
  await expect(byAi("save_chart_drawing", { id, ...zone(2350, 2360) })).rejects.toThrow("create or change alerts");
  // A new colour moves no edge, so it passes even without the permission and reports no alerts.
  expect(await byAi("save_chart_drawing", { id, color: 5 })).not.toHaveProperty("alerts");
  alert = "auto";
  // The zone rises by 50, and so do the alerts. The team alert stays, but the AI is told why.
  expect(await byAi("save_chart_drawing", { id, ...zone(2350, 2360) })).toMatchObject({
    alerts: [
      "alert edge went along from 2310 to 2360",
      "alert channel went along from 2310 to 2360",
      expect.stringMatching(/^alert team stays at 2310: .*only the user/),
    ],
  });
  // Both ends of the channel have moved, 2310 to 2360 as reported and 2300 to 2350 here; the
  // remaining four are where they were.
  expect(places()).toEqual([2360, 2350, ...before.slice(2)]);
});
