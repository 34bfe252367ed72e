import { join } from "node:path";
import type { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { expect, test } from "vitest";
import { PERMS_DEFAULT } from "../../shared/ai-presets.ts";
import type { WindowApi } from "../../shared/api.ts";
import { CH } from "../../shared/channels.ts";
import type { UiPermissions } from "../../shared/settings.ts";
import type { UiMapAnswer } from "../../shared/ui-control.ts";
import { until } from "../harness.ts";
import { unixTest } from "../platform.ts";
import { shellHome, shows } from "../terminal-home.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { ask, joinAi, openRoad } from "./road.ts";

declare const zuv: WindowApi;

const PLAN = { symbol: "XAUUSD", side: "BUY", entry_from: 2350, sl: 2340, reasoning: "A higher low" };

const actingAs =
  (ai: Client) =>
  async (tool: string, query: string, fields = {}) => {
    const ref = await until(`"${query}"`, async () => {
      const { elements } = await ask<UiMapAnswer>(ai, "find_ui", { query });
      return elements.find(({ role }) => role !== "heading" && role !== "dialog")?.ref;
    });
    return ask(ai, tool, { ref, ...fields });
  };

test("an AI gets no further by a side door: the idle lock, a routine's words, a plan's outcome, a reload", async () => {
  const { page, dataDir } = await openRoad({ aiCursor: "off" });
  const ai = await joinAi(dataDir);
  const act = actingAs(ai);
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

  await ask(ai, "save_routine", { name: "Morning", steps: [{ do: "ask_ai", prompt: "Look at gold" }] });
  await act("ui_click", "Routines");
  await expect.soft(act("ui_click", "Play")).rejects.toThrow("does not let AI type into the Terminal");
  await act("ui_click", "New routine");
  await act("ui_select", "Step type", { option: "ask_ai" });
  await act("ui_click", "Add step");
  await expect
    .soft(act("ui_set_value", "Request to the AI", { value: "Buy one lot of gold" }))
    .rejects.toThrow("does not let AI type into the Terminal");

  // The first stops the AI, and closes nothing.
  await page.keyboard.press("Escape");
  await page.getByRole("dialog", { name: "New routine" }).waitFor();
  await page.keyboard.press("Escape");
  await expect(ask(ai, "update_settings", { language: "id" })).rejects.toThrow("the user stopped it");
  await page.reload();
  await page.getByRole("link", { name: "Journal" }).waitFor();
  await expect(act("ui_click", "Journal")).rejects.toThrow("the user stopped it");
});

unixTest("on the market screen, what the user began is not an AI's to undo, save or send off", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true, dryRun: false, language: "en", aiCursor: "off" });
  await openTerminal({ port });
  const { page } = await openProgram(dataDir, shellHome(join(dataDir, "home")).env);
  await terminalConnected(page);
  const ai = await joinAi(dataDir);
  const act = actingAs(ai);
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const permit = (perms: Partial<UiPermissions>) =>
    page.evaluate((aiUiPermissions) => zuv.saveSettings({ aiUiPermissions }), { ...PERMS_DEFAULT, ...perms });
  await permit({ drawing: "never", order: "never", watchlist: "never" });
  await ask(ai, "open_screen", { screen: "pasar" });

  await ask(ai, "save_chart_drawing", { symbol: "XAUUSD", kind: "hline", points: [{ t: 0, p: 2350 }] });
  await button("Delete all drawings (1)").click();
  await page.getByRole("menuitem").first().click();
  await button("Undo change").click();
  await expect.soft(act("ui_click", "Redo change")).rejects.toThrow("does not let AI");
  await button("Redo change").click();
  await expect.soft(act("ui_click", "Undo change")).rejects.toThrow("does not let AI");

  await act("ui_click", "Symbol: XAUUSD");
  await expect.soft(act("ui_click", "Add EURUSD to the watchlist")).rejects.toThrow("does not let AI");
  await act("ui_key", "Search symbols", { key: "Escape" });

  await button("Chart settings").click();
  await page.getByRole("tab", { name: "Trading" }).click();
  await page.locator("[data-set=lot] input").fill("0.05");
  await expect(act("ui_click", "Ok")).rejects.toThrow("does not let AI use the order buttons");
  await page.locator("[data-set=quickMode] select").selectOption({ index: 0 });
  await expect(act("ui_click", "Ok")).rejects.toThrow("this control is not for AI");
  await button("Cancel").click();

  await page.keyboard.press("Control+Backquote");
  await shows(page, "shell>");
  const enter = () => ask(ai, "ui_key", { ref: "terminal", key: "Enter" });
  await expect(enter()).rejects.toThrow("does not let AI type into the Terminal");
  await permit({ terminalInput: "auto", chart: "ask" });
  await ask(ai, "ui_set_value", { ref: "terminal", value: "echo $((1 + 1))\recho $((2 + 2))\n" });
  await enter();
  await shows(page, "\n2 echo 4\n");
  // What its user has typed in another session isn't the AI's to send off.
  await ask(ai, "ui_set_value", { ref: "terminal", value: "echo" });
  await button("New session").click();
  await expect(enter()).rejects.toThrow("Now it is Terminal 2");

  // A suggestion is still there to be chosen after the question about it.
  await ask(ai, "open_screen", { screen: "otomasi" });
  await act("ui_click", "Routines");
  await button("New routine").click();
  await page.getByRole("combobox", { name: "Step type" }).selectOption("chart");
  await button("Add step").click();
  const field = page.locator(".symbol-combobox input");
  await field.fill("EURU");
  const choosing = act("ui_click", "EURUSD");
  await page.locator("[data-ai-overlay]").getByRole("button", { name: "Allow" }).click();
  await choosing;
  expect(await field.inputValue()).toBe("EURUSD");
});

test("an AI moves no chart from under a click on Buy, and sets no alert that puts the team to work", async () => {
  const { page, dataDir } = await openRoad({ aiCursor: "off", quickBeast: false, oneClick: true, dryRun: true });
  const ai = await joinAi(dataDir);
  const act = actingAs(ai);
  const aiUiPermissions: UiPermissions = { ...PERMS_DEFAULT, chart: "auto", alert: "auto" };
  await page.evaluate((aiUiPermissions) => zuv.saveSettings({ aiUiPermissions }), aiUiPermissions);
  await ask(ai, "open_screen", { screen: "pasar" });

  await page.getByRole("button", { name: /^Create an alert on XAUUSD/ }).click();
  const dialog = page.getByRole("dialog", { name: "Create an alert on XAUUSD" });
  await dialog.waitFor();
  await expect.soft(act("ui_click", "Open an AI Trading Team case")).rejects.toThrow("this control is not for AI");
  await dialog.getByRole("checkbox", { name: "Open an AI Trading Team case" }).check();
  await expect(act("ui_key", "Alert name", { key: "Enter" })).rejects.toThrow("this control is not for AI");
  await dialog.getByRole("button", { name: "Cancel", exact: true }).click();

  // The page's clock stands from here, so that the request comes right after the click however busy the computer is.
  await page.evaluate("{ const now = Date.now(); Date.now = () => now; }");
  await page.getByRole("button", { name: "Buy, 1 click", exact: true }).click();
  await expect(ask(ai, "set_chart_view", { symbol: "EURUSD" })).rejects.toThrow("the user is working the chart");
});
