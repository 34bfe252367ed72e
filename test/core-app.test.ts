/*
 * Calls tools of a core whose window is a mock, or is left out. With the mock, the loop checks the
 * request that a call turns into and that the answer comes back unchanged; without it, the tests
 * check which refusal comes first. Each test starts its own core, so nothing carries over from one
 * to the next.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import type { RuntimeHooks } from "../core/runtime.ts";
import { startCore } from "./core-runtime.ts";

async function coreWith(hooks: Partial<RuntimeHooks>) {
  const core = await startCore({ hooks });
  // Registered before the terminal connects, so the core is stopped even when that step fails.
  onTestFinished(async () => {
    await core.stop();
  });
  await core.terminal({ suffix: "m" });
  return core;
}

test("a tool hands the window one request in the window's spelling, and passes its answer on", async () => {
  const app = vi.fn(async () => ({ met: false }));
  const core = await coreWith({ app });
  // The suffix m turns xauusd into XAUUSDm, and the empty slot has to keep its place.
  const slots = [{ symbol: "xauusd", timeframe: " h4 " }, {}];
  for (const [tool, input, request] of [
    ["set_chart_layout", { slots }, { op: "layout_set", slots: [{ symbol: "XAUUSDm", timeframe: "H4" }, {}] }],
    ["set_chart_layout", { sync: { tf: false } }, { op: "layout_set", sync: { tf: false } }],
    ["set_chart_style", { kind: " Line " }, { op: "style_set", kind: "line" }],
    ["update_settings", { price_refresh_ms: 0 }, { op: "settings_set", patch: { price_refresh_ms: 0 } }],
    ["get_ui_tree", {}, { op: "ui_tree", all: false }],
    ["get_ui_tree", { include_structure: true, limit: 10 }, { op: "ui_tree", all: true, limit: 10 }],
    ["highlight_ui", { clear: true }, { op: "ui_highlight", clear: true }],
    ["ui_set_value", { ref: "e1", value: "" }, { op: "ui_set", ref: "e1", value: "" }],
  ] as const) {
    expect(await core.call(tool, input)).toEqual({ met: false });
    expect(app).toHaveBeenLastCalledWith(request);
  }

  // Forgets the requests of the loop, or the check below that the window wasn't asked would fail.
  app.mockClear();
  await expect(core.call("get_chart_screenshot", { symbol: "NOPE" })).rejects.toThrow("NOPE");
  expect(app).not.toHaveBeenCalled();
});

test("without a window the arguments are checked first", async () => {
  const core = await coreWith({});
  const NO_APP = "this belongs to the Zuvara desktop app: not available in this server";
  // Wrong arguments get a refusal of their own and right ones get NO_APP. The screenshot gets
  // NO_APP too, although NOPE is no symbol.
  for (const [tool, input, refusal] of [
    ["set_chart_layout", {}, "nothing to change"],
    ["highlight_ui", { text: "here" }, "give the ref of the control to point at"],
    ["ui_scroll", { region: "chat" }, "give a ref to bring into view, or a direction"],
    ["ui_scroll", { ref: "e1" }, NO_APP],
    ["get_chart_screenshot", { symbol: "NOPE" }, NO_APP],
    ["delete_alert", { which: "a1" }, "alerts with a condition are watched by the Zuvara desktop app"],
  ] as const) {
    await expect(core.call(tool, input)).rejects.toThrow(refusal);
  }
  expect((await core.call("get_alert_log")).app.error).toContain("only kept by the desktop app");
});
