/*
 * Sets alerts from two sides, by the user through the window's own tool call and by an AI through
 * an MCP client, and follows them through firing, undo and a restart. The lists read back are
 * compared in full and in order, newest first, so an alert too many or too few shows at once. The
 * restart happens while the price passes a waiting level, which must not count as a crossing.
 */
import type { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { AlertLogRecord, AppAlertRecord } from "../../shared/app-alerts.ts";
import { until } from "../harness.ts";
import { openProgram, terminalConnected } from "./opened.ts";
import { ask, joinAi, openRoad } from "./road.ts";

declare const zuv: WindowApi;

const ACTS = { aiUiControl: { terminal: "act", chat: "act", mcp: "act" } };

const listed = async (ai: Client) =>
  (await ask<{ app: AppAlertRecord[] }>(ai, "list_alerts", { scope: "all" })).app.map(
    ({ name, value, state }) => `${name} ${value} ${state}`,
  );
const logged = async (ai: Client) =>
  (await ask<{ app: AlertLogRecord[] }>(ai, "get_alert_log")).app.map(({ text }) => text);

test("an AI's alerts fire and are undone; the user's outlast a restart, and what happened meanwhile fires nothing", async () => {
  const { dataDir, page, terminal, program } = await openRoad(ACTS);
  const ai = await joinAi(dataDir);
  // The placeholder in the message is filled in when the alert fires, which is why the toasts end
  // in a price such as 2,350.00.
  const alert = (name: string, op: string, value: number) => ({
    ...{ symbol: "XAUUSD", name, message: `${name} {{harga}}` },
    condition: { op, value },
  });
  // A refusal fails the test on the spot instead of handing on an id that doesn't exist.
  const byUser = async (args: Record<string, unknown>) => {
    const answer = await page.evaluate((args) => zuv.tool("set_alert", args), args);
    return answer.ok ? (answer.data as AppAlertRecord).id : expect.fail(answer.error);
  };
  const toast = (text: string) => page.locator(".alert-toast", { hasText: text });

  const moved = await byUser(alert("moved", "cross", 2400));
  const paused = await byUser(alert("paused", "gt", 2500));
  const deleted = await byUser(alert("deleted", "lt", 2000));
  // The price is already above 2300, so this one fires at once, while the three before it have
  // conditions that 2,350.00 doesn't meet.
  await byUser(alert("first", "gt", 2300));
  await toast("first 2,350.00").waitFor();
  await page.evaluate("location.hash = '#/pasar'");
  await page.getByRole("button", { name: "Open the analysis panel" }).click();
  const panel = (await page.locator(".mk-panel").boundingBox())!;
  const told = (await toast("first").boundingBox())!;
  expect(told.x + told.width, "orders are cancelled in the panel").toBeLessThan(panel.x);

  // Four changes by the AI: one alert added and three of the user's altered. The undo below has to
  // reverse them together.
  await ask(ai, "set_alert", alert("crossed", "cross_up", 2360));
  await ask(ai, "update_alert", { id: moved, value: 2450 });
  await ask(ai, "pause_alert", { id: paused });
  await ask(ai, "delete_alert", { which: deleted });
  await expect(ask(ai, "pause_alert", { id: paused })).rejects.toThrow("is paused, not active");
  await byUser(alert("later", "lt", 1900));
  // Reaching 2360 exactly is enough for cross_up at 2360.
  terminal.setPrice("XAUUSD", 2360);
  await toast("crossed 2,360.00").getByRole("button", { name: "Close notification" }).click();
  await toast("crossed").waitFor({ state: "detached" });
  const heard = { event: "alert", data: { text: expect.stringMatching(/crossed 2,360.00$/) } };
  expect(await ask(ai, "wait_for_event")).toMatchObject(heard);
  expect(await listed(ai)).toEqual([
    ...["later 1900 active", "crossed 2360 fired", "first 2300 fired"],
    ...["paused 2500 paused", "moved 2450 active"],
  ]);

  await page.evaluate(() => zuv.tool("ui:undo"));
  // The AI's own alert is gone and its three changes are reversed. "later" was set by the user in
  // between and stays, as does the fired state of "first".
  const mine = [
    "later 1900 active",
    "first 2300 fired",
    "deleted 2000 active",
    "paused 2500 active",
    "moved 2400 active",
  ];
  expect(await listed(ai)).toEqual(mine);

  await program.stop();
  // The price passes 2400, the level of "moved", while the program is stopped. Nobody saw it
  // cross, so the list must be unchanged after the start.
  terminal.setPrice("XAUUSD", 2410);
  await terminalConnected((await openProgram(dataDir)).page);
  const again = await joinAi(dataDir);
  // The window may not answer yet after the start. A failed call counts as no result, and until
  // asks again.
  expect(await until("the window", () => listed(again).catch(() => undefined))).toEqual(mine);
  // It can fire only in a pass that has also seen the price beyond the other's level.
  await ask(again, "set_alert", alert("awake", "gt", 2405));
  // Two entries are there from before the restart, so a third means that "awake" has fired at
  // 2410.
  await until("a pass", async () => (await logged(again)).length > 2);
  // A wrongly fired "moved" would be an extra entry. Undoing the AI's alert doesn't remove its
  // line from the log, and lines from an AI's alerts say so while the user's don't.
  expect(await logged(again)).toEqual([
    expect.stringMatching(/^Alert from an AI: XAUUSD .*\nawake 2,410.00$/),
    expect.stringMatching(/^Alert from an AI: XAUUSD .*\ncrossed 2,360.00$/),
    "first 2,350.00",
  ]);
});
