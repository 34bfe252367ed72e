/*
 * Walks through the program in English and gathers the Indonesian that a scan still finds, by the
 * place where it was seen. It goes through the registered routes, the tabs and buttons within
 * each, and then the openers in the header. Leaks are collected and compared at the very end, so
 * one run reports them together.
 */
import type { Page } from "playwright-core";
import { expect, test, vi } from "vitest";
import { until } from "../harness.ts";
import { indonesianOn } from "../leak-scan.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal } from "./opened.ts";

/** Answers once the screen is there and has stopped changing, but for its figures. */
async function settled(page: Page): Promise<void> {
  let before = "";
  await until("a screen at rest", async () => {
    // Live prices would keep the text changing for good. Without figures, "Floating −6.80" and
    // "Floating −9.60" are the same text, and two equal looks in a row count as rest.
    const text = (await page.locator("main").innerText()).replace(/[\d.,+−–-]+/g, "");
    const rests = text !== "" && text === before;
    before = text;
    return rests;
  });
}

test("in English no screen shows Indonesian", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true, language: "en" });
  await openTerminal({ port, lively: true, historyDays: 30 });
  const { page } = await openProgram(dataDir);
  await page.locator("[data-ticket]").first().waitFor();
  // With one account the screen of all accounts leads away at once.
  await openTerminal({ port, login: 50054321 });
  await until("the second account", () => page.evaluate("zuv.getStatus().then(({ accounts }) => accounts.length > 1)"));

  const leaks: Record<string, string[]> = {};
  const look = async (place: string) => {
    await settled(page);
    const found = await indonesianOn(page);
    if (found.length > 0) leaks[place] = found;
  };
  const { SCREENS } = await vi.importActual<{ SCREENS: object }>("../../window/routes.ts");
  // Loaded for its effect alone, before the keys of SCREENS are read.
  await vi.importActual("../../window/screens.ts");
  const routes = Object.keys(SCREENS);
  // An empty list of routes would pass the loop below without a single look.
  expect(routes).toContain("pasar");
  for (const route of routes) {
    await page.evaluate(`location.hash = "/${route}"`);
    await page.locator(`main[data-screen="${route}"]`).waitFor();
    await look(route);
    for (const part of await page.locator("main").locator("[role=tab], nav button").all()) {
      await part.click();
      await look(`${route}: ${await part.innerText()}`);
    }
  }
  for (const opener of await page.locator("header.bar [aria-expanded]").all()) {
    await opener.click();
    await look(`header: ${await opener.innerText()}`);
    await page.keyboard.press("Escape");
  }
  expect(leaks).toEqual({});
});
