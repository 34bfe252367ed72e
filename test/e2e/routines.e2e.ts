/*
 * Checks that what runs by itself leaves the person at the window undisturbed. Routines are saved
 * and started through the window's tool call and watched through the route in location.hash, first
 * with someone typing and then behind the PIN lock. The last test has scheduled tasks start an AI
 * while a field is being filled in. In each case the work must be started without waiting for its
 * end, or be shown to have begun, before the person's next key.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { installCli } from "../../sim/cli/install.ts";
import { until } from "../harness.ts";
import { unixTest } from "../platform.ts";
import { shellHome, shows } from "../terminal-home.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { openRoad } from "./road.ts";

declare const zuv: WindowApi;

test("a routine that plays by itself waits until its user has typed, and what was typed is there on return", async () => {
  const { page } = await openRoad();
  const stop = page.getByLabel("Stop loss");
  const route = () => page.evaluate<string>("location.hash");
  await page.evaluate('location.hash = "/order"');
  await stop.click();
  await page.keyboard.type("23");
  // Deliberately not awaited: the routine ends only after the typing does, and the typing is still
  // to come below. Waiting here would block the test.
  const played = page.evaluate(async () => {
    await zuv.tool("save_routine", { name: "Morning", steps: [{ do: "screen", screen: "ringkasan" }] });
    return zuv.tool("run_routine", { name: "Morning" });
  });
  await page.getByText("Waiting for you to finish").waitFor();
  // A pause with the cursor still in the field doesn't count as finished. After 2.5 seconds the
  // route is still the order form, and the next digits land behind the first: "23" and "40" give
  // "2340".
  await page.waitForTimeout(2500);
  await page.keyboard.type("40");
  expect([await stop.inputValue(), await route()]).toEqual(["2340", "#/order"]);

  // Leaving the field is what lets the routine go on to its screen.
  await stop.blur();
  expect(await played).toMatchObject({ ok: true, data: { completed: true } });
  expect(await route()).toBe("#/ringkasan");
  await page.evaluate('location.hash = "/order"');
  expect(await stop.inputValue()).toBe("2340");
});

test("a routine that plays by itself plays behind the lock, too", async () => {
  const { page } = await openRoad();
  await page.evaluate(() => zuv.pinSet("271828"));
  const steps = [{ do: "screen", screen: "ringkasan" }];
  await page.evaluate((steps) => zuv.tool("save_routine", { name: "Night", steps }), steps);
  await page.evaluate('location.hash = "/order"');
  // It waits for the hand that has just pressed a key, and meanwhile the window is locked.
  await page.keyboard.press("Shift");
  // Start and lock share one call into the page, so the lock closes while the routine is still
  // waiting. The result is returned as a promise and settles once the routine has played.
  const played = await page.evaluate(async () => {
    const played = zuv.tool("run_routine", { name: "Night" });
    await zuv.pinLockNow();
    return played;
  });
  expect(played).toMatchObject({ ok: true, data: { completed: true } });
  expect(await page.getByRole("dialog", { name: "ZUV is locked" }).isVisible()).toBe(true);
  expect(await page.evaluate("location.hash")).toBe("#/ringkasan");
});

unixTest("an AI that begins a scheduled task takes neither the screen nor the keyboard from its user", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true, language: "en" });
  await openTerminal({ port });
  const { bin, env } = shellHome(join(dataDir, "home"));
  // Puts a simulated command-line AI into the shell home whose environment the program is started
  // with, so the tasks have something to launch.
  installCli(bin, "claude", { steps: [{ say: "Gold is calm." }] });
  const { page, program } = await openProgram(dataDir, { ...env, ZUV_TASK_MS: "200" });
  await terminalConnected(page);
  // Schedules a task an hour ahead, runs it at once, and waits up to 40 seconds for the program's
  // log line with that task's id. The id keeps the line of an earlier task from being taken for
  // this one.
  const begins = async (what: string, answer: RegExp) => {
    const { id } = await page.evaluate(async (prompt) => {
      const made = await zuv.tool("schedule_task", { prompt, in_minutes: 60 });
      if (!made.ok) throw new Error(made.error);
      const task = made.data as { id: number };
      await zuv.tool("update_task", { id: task.id, run_now: true });
      return task;
    }, what);
    await until(what, () => program.output().match(new RegExp(`task ${id}: ${answer.source}`)), 40_000);
  };

  await page.evaluate('location.hash = "/pengaturan/order"');
  const entries = page.getByLabel("Maximum assistant entries");
  await entries.fill("2");
  await begins("Look at gold", /started an AI/);
  await page.keyboard.type("5");
  await begins("Look at silver", /sent to terminal/);
  await page.keyboard.type("0");
  // The three digits were typed around two task starts, without touching the field again. "250"
  // comes out only if the focus never left it: the first task started an AI, the second was sent
  // to a terminal.
  expect(await entries.inputValue()).toBe("250");

  // Whoever comes to the chart sees what the AI has done.
  await page.evaluate('location.hash = "/pasar"');
  await shows(page, "Look at silver");
});
