import { expect, test } from "vitest";
import { CH } from "../../shared/channels.ts";
import type { UiMapAnswer } from "../../shared/ui-control.ts";
import { until } from "../harness.ts";
import { ask, joinAi, openRoad } from "./road.ts";

const PLAN = { symbol: "XAUUSD", side: "BUY", entry_from: 2350, sl: 2340, reasoning: "A higher low" };

test("an AI gets no further by a side door: the idle lock, a routine's words, a plan's outcome, a reload", async () => {
  const { page, dataDir } = await openRoad({ aiCursor: "off" });
  const ai = await joinAi(dataDir);
  async function act(tool: string, query: string, fields = {}) {
    const ref = await until(`"${query}"`, async () => {
      const { elements } = await ask<UiMapAnswer>(ai, "find_ui", { query });
      return elements.find(({ role }) => role !== "heading" && role !== "dialog")?.ref;
    });
    return ask(ai, tool, { ref, ...fields });
  }
  await ask(ai, "save_trade_plan", PLAN);
  await ask(ai, "open_screen", { screen: "otomasi" });

  // The api can't be replaced; its messages are counted as they are written.
  await page.evaluate(`{
    const write = JSON.stringify;
    pings = 0;
    JSON.stringify = (...given) => {
      if (given[0]?.[2] === ${JSON.stringify(CH.pinActive)}) pings += 1;
      return write(...given);
    };
  }`);
  await act("ui_key", "Trade plan", { key: "Escape" });
  expect.soft(await page.evaluate("pings")).toBe(0);
  await page.keyboard.press("Shift");
  expect(await page.evaluate("pings")).toBe(1);

  await act("ui_click", "Cancel");
  const plans = async () => JSON.stringify(await ask(ai, "get_trade_plans", { status: "cancelled" }));
  await expect.poll(plans).toContain("XAUUSD");
  expect.soft(await plans()).not.toContain("by the user");

  await act("ui_click", "Watcher");
  await expect.soft(act("ui_click", "New watch")).rejects.toThrow("this control is not for AI");

  await act("ui_click", "Routines");
  await act("ui_click", "New routine");
  await act("ui_select", "Step type", { option: "ask_ai" });
  await act("ui_click", "Add step");
  await expect
    .soft(act("ui_set_value", "Request to the AI", { value: "Buy one lot of gold" }))
    .rejects.toThrow("does not let AI type into the Terminal");

  await page.keyboard.press("Escape");
  await Promise.all([page.waitForEvent("load"), ask(ai, "update_settings", { language: "id" })]);
  await page.getByRole("link", { name: "Jurnal" }).waitFor();
  await expect(act("ui_click", "Jurnal")).rejects.toThrow("the user stopped the guide");
});
