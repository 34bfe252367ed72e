/*
 * Starts the program on a fresh data folder for one long test and holds the small page helpers
 * that the day's steps share. beginDay returns an object that outlives a restart: port, model and
 * script stay the same, while the page is replaced. Steps should therefore take the page from that
 * object again after a restart instead of keeping an old one.
 */
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished } from "vitest";
import { type CliScript, installCli, PROGRAM } from "../../../sim/cli/install.ts";
import { SimulatedAnthropic } from "../../../sim/providers/anthropic.ts";
import type { SimulatedTerminal } from "../../../sim/terminal/terminal.ts";
import { freshFolder } from "../../fresh-folder.ts";
import { freshData } from "../data.ts";
import { expectNoErrors, openProgram } from "../opened.ts";
import { slipOf } from "../road.ts";

/** The program in LIVE and in English, with stand-ins for every AI. No terminal has come yet. */
export async function beginDay() {
  const settings = { onboardingDone: true, language: "en", dryRun: false, reportsDir: freshFolder() };
  const { dataDir, port } = await freshData(settings);
  const model = await new SimulatedAnthropic().listen();
  onTestFinished(() => model.close());
  const scriptDesks = (script: CliScript) => installCli(join(dataDir, "cli"), "claude", script);
  const env = {
    ZUV_ANTHROPIC_BASE_URL: model.url,
    ZUV_FAKE_CRYPT: "1",
    ZUV_TEAM_CLI: PROGRAM,
    SIM_CLI_SCRIPT: scriptDesks({}),
    ZUV_TASK_MS: "200",
  };
  // Each start uses the same data folder and environment, so a restart finds what the earlier run
  // saved.
  async function start() {
    const opened = await openProgram(dataDir, env);
    const { page } = opened;
    await expectNoErrors(page);
    await page.setViewportSize({ width: 1440, height: 900 });
    return opened;
  }
  let running = await start();
  return {
    ...{ port, model, scriptDesks },
    // A getter, since a plain property would still hold the closed page after restart.
    get page() {
      return running.page;
    },
    async restart() {
      // The old program must have ended with code 0 before another opens the same folder.
      expect(await running.program.stop()).toBe(0);
      running = await start();
    },
  };
}

export type Day = Awaited<ReturnType<typeof beginDay>>;

/**
 * A string has to match the whole name; for a regular expression Playwright ignores "exact".
 */
export const press = (within: Page | Locator, name: string | RegExp) =>
  within.getByRole("button", { name, exact: true }).click();

/** A screen that has news says so behind its name. */
export const goTo = (page: Page, screen: string) =>
  page.getByRole("link", { name: new RegExp(`^${screen}(,|$)`) }).click();

export async function sendSlip(page: Page): Promise<void> {
  const slip = slipOf(page);
  await press(slip, /^(Send|Yes, change it)/);
  await press(slip, "Done");
  // Returns only when the slip has left the page, so it can't cover what the next step clicks.
  await slip.waitFor({ state: "detached" });
}

export const goldBid = ({ market }: SimulatedTerminal) => market.quote(market.named("XAUUSD")).bid;
