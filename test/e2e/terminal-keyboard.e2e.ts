/*
 * Proves that keyboard focus stays in a lot field while a scheduled task sets the terminal AI to
 * work. A scripted claude gives a fixed answer, and typing starts once that answer is on screen,
 * so the terminal has had its chance to take the focus.
 */
import { join } from "node:path";
import { expect } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { installCli } from "../../sim/cli/install.ts";
import { unixTest } from "../platform.ts";
import { shellHome, shows } from "../terminal-home.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";

declare const zuv: WindowApi;

/** The program opens nothing by itself before its user has rested for so long. */
const RESTS_MS = 31_000;

unixTest(
  "a terminal that a scheduled task opens leaves the keyboard in the lot that its user is about to type",
  async () => {
    const { dataDir, port } = await freshData({ onboardingDone: true, language: "en" });
    await openTerminal({ port });
    const { bin, env } = shellHome(join(dataDir, "home"));
    installCli(bin, "claude", { steps: [{ say: "Gold is calm." }] });
    const { page } = await openProgram(dataDir, { ...env, ZUV_TASK_MS: "200" });
    await terminalConnected(page);
    await page.evaluate('location.hash = "/pasar"');
    const lot = page.getByLabel("Lot for quick orders");
    await lot.click();
    // The wait comes after the click, because the click is itself activity that would start the
    // rest anew.
    await page.waitForTimeout(RESTS_MS);
    await page.evaluate(async () => {
      const made = await zuv.tool("schedule_task", { prompt: "Look at gold", in_minutes: 60 });
      if (!made.ok) throw new Error(made.error);
      return zuv.tool("update_task", { id: (made.data as { id: number }).id, run_now: true });
    });
    await shows(page, "Gold is calm.");
    // Keys go to whatever holds the focus. Filling the field through its locator would focus it
    // again and hide a lost focus.
    await page.keyboard.type("0.05");
    expect(await lot.inputValue()).toBe("0.05");
  },
);
