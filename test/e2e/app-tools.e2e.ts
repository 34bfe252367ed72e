/*
 * Drives the window as an MCP client would: it opens a screen, arranges charts and studies,
 * changes settings, takes pictures and saves a routine that is then played. Nearly each change is
 * checked by a second tool that reads the state back, so the order of calls matters, and what one
 * step sets the later ones expect. The page itself is touched where the user's consent is needed.
 */
import { readFileSync } from "node:fs";
import { CallToolResultSchema } from "@modelcontextprotocol/sdk/types.js";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { until } from "../harness.ts";
import { ask, joinAi, openRoad } from "./road.ts";

declare const zuv: WindowApi;

const ACTS = { aiUiControl: { terminal: "act", chat: "act", mcp: "act" } };

test("an AI client sets the window up, looks at it, and leaves a routine that plays at its time", async () => {
  const { dataDir, page } = await openRoad(ACTS);
  const ai = await joinAi(dataDir);
  // The layout can't be read before the Market screen is open, and the refusal tells the client
  // why.
  await expect(ask(ai, "get_chart_layout")).rejects.toThrow("the user is not on the Market screen");
  // Spaces and capitals in the screen's name are ignored, and the answer gives it as "pasar".
  expect(await ask(ai, "open_screen", { screen: " Pasar ", tab: "Data" })).toMatchObject({ screen: "pasar" });

  const { added } = await ask<{ added: { id: string } }>(ai, "add_chart_indicator", { type: "rsi", inputs: { n: 9 } });
  await ask(ai, "update_chart_indicator", { id: added.id, inputs: { n: 7 }, timeframes: "all" });
  await page.locator(".study-row", { hasText: "RSI 7" }).waitFor();
  // Each slot names just one property, and lower case is accepted. The layout read back below has
  // H4 and EURUSD.
  await ask(ai, "set_chart_layout", { slots: [{ timeframe: "h4" }, { symbol: "eurusd" }] });
  await ask(ai, "set_chart_style", { kind: "Heikin" });
  await ask(ai, "save_workspace", { name: "Two" });
  // The layout has to differ from the saved one first, or loading the workspace would prove
  // nothing.
  await ask(ai, "set_chart_layout", { charts: 1 });
  expect(await ask(ai, "list_workspaces")).toMatchObject({ workspaces: [{ name: "Two" }], now: { charts: 1 } });
  await ask(ai, "load_workspace", { name: "Two" });
  expect(await ask(ai, "get_chart_layout")).toMatchObject({
    slots: [{ timeframe: "H4" }, { symbol: "EURUSD" }],
    style: { kind: "heikin" },
  });
  expect(await ask(ai, "update_settings", { theme: "dark" })).toMatchObject({ changed: ["theme"] });
  // Not awaited here: the answer comes after the user agrees in the window, so waiting before the
  // click would never end.
  const silenced = ask(ai, "update_settings", { notifications: false });
  await page.locator("[data-ask=yes]").click();
  await silenced;
  expect(await ask(ai, "send_notification", { title: "Gold", body: "Stop hit" })).toMatchObject({
    desktop: "off: an AI (mcp) switched desktop notifications off",
  });
  expect(await ask(ai, "get_ui_state")).toMatchObject({ theme: "dark", mode: "LIVE", market: { timeframe: "H4" } });

  for (const [name, args, facts] of [
    ["get_chart_screenshot", { timeframe: "m15" }, { captured: "chart", timeframe: "M15" }],
    ["get_window_screenshot", {}, { captured: "window", screen: "pasar" }],
  ] as const) {
    // A picture comes in two parts, facts as JSON text and then the image, which must be the same
    // bytes as the file named in the facts.
    const [text, image] = CallToolResultSchema.parse(await ai.callTool({ name, arguments: args })).content;
    const answer = JSON.parse(text.type === "text" ? text.text : "");
    expect(answer).toMatchObject(facts);
    expect(image).toEqual({ type: "image", mimeType: "image/png", data: readFileSync(answer.file, "base64") });
  }
  expect(await ask(ai, "remove_chart_indicator", { id: "all" })).toEqual({ removed: 1, on_chart: 0 });

  const steps = [
    { do: "indicator", type: "ema", inputs: { n: 200 } },
    { do: "chart", symbol: "$active", timeframe: "d1" },
    { do: "look", theme: "light" },
  ];
  const routine = { name: "Morning", steps, schedule: { at_wib: "08:30" } };
  const { schedule } = await ask<{ schedule: { task: number } }>(ai, "save_routine", routine);
  const settings = { screen: "pengaturan", tab: "no such tab" };
  // An unknown tab is no error: the settings open at "akun".
  expect(await ask(ai, "open_screen", settings)).toMatchObject({ settings_category: "akun" });
  // Leaves the Market screen, so that the routine starts from somewhere else than the chart it
  // changes.
  await ask(ai, "open_screen", { screen: "ringkasan" });
  // Runs the routine's task now instead of waiting for 08:30.
  await ask(ai, "update_task", { id: schedule.task, run_now: true });
  // last_run stays empty until the routine has been played. The lookup finds "Morning" by its name
  // in lower case.
  await until(
    "the routine",
    async () => (await ask<{ last_run: unknown }>(ai, "list_routines", { name: "morning" })).last_run,
  );
  expect(await ask(ai, "list_chart_indicators")).toMatchObject({ on_chart: [{ name: "EMA 200" }] });
  expect(await ask(ai, "get_settings")).toMatchObject({ theme: "light" });
  // On the second run the EMA is there already, so that step adds no duplicate and still counts
  // towards a completed routine.
  expect(await page.evaluate(() => zuv.tool("run_routine", { name: "Morning" }))).toMatchObject({
    data: { completed: true, steps: [{ result: "already on the chart" }, { result: "done" }, { result: "done" }] },
  });
});
