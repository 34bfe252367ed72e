import { join } from "node:path";

import type { Page } from "playwright-core";
import { expect, onTestFinished, test, vi } from "vitest";
import { installCli, PROGRAM } from "../../sim/cli/install.ts";
import { SimulatedAnthropic } from "../../sim/providers/anthropic.ts";
import { until } from "../harness.ts";
import { GOLD_PLAN } from "../team-plan.ts";
import { agreeingTeam } from "../team-script.ts";
import { shellHome, shows } from "../terminal-home.ts";
import { goldWatch } from "../watch-plan.ts";
import { freshData } from "./data.ts";
import { Inspector } from "./inspector.ts";
import { openProgram, openTerminal } from "./opened.ts";
import { slipOf } from "./road.ts";

const LIMIT = { timeout: 240_000 };
/** What shows another part of a screen; the settings' choices are values, and stay as they are. */
const PARTS = "[role=tab], nav button, :is([data-screen=otomasi], [data-screen=alert]) [role=radio]";
/** The buttons that open a screen's dialogs. */
const DIALOGS: Record<string, string[] | undefined> = {
  kalender: ["Share"],
  otomasi: ["New watch"],
  tim: ["New case", "Team report"],
};
const DIALOG = "dialog[open], [role=dialog]";

/** The program in English with two accounts, open positions, a month of trades and something on every list. */
async function withData() {
  const { dataDir, port } = await freshData({ onboardingDone: true });
  await openTerminal({ port, lively: true, historyDays: 30 });
  const model = await new SimulatedAnthropic([
    { tools: [{ name: "get_account_summary", input: {} }] },
    { tools: [{ name: "preview_order", input: { symbol: "XAUUSD", side: "BUY", volume: 0.01 } }] },
    {
      text: "It is **ready**: see the [news](https://example.com/).\n\n| Level | Price |\n|---|--:|\n| Stop | `2340` |",
    },
  ]).listen();
  onTestFinished(() => model.close());
  const { page } = await openProgram(dataDir, {
    ...shellHome(join(dataDir, "home")).env,
    ZUV_ANTHROPIC_BASE_URL: model.url,
    ZUV_FAKE_CRYPT: "1",
    ZUV_TEAM_CLI: PROGRAM,
    SIM_CLI_SCRIPT: installCli(join(dataDir, "cli"), "claude", agreeingTeam(GOLD_PLAN)),
  });
  const inspector = new Inspector(page);
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.locator("[data-ticket]").first().waitFor();
  // A change of language loads the page anew, on the screen where it was made.
  await page.evaluate('location.hash = "/pengaturan/tampil"');
  await page.getByRole("radio", { name: "English" }).click();
  await page.getByRole("radiogroup", { name: "Language" }).waitFor();
  // With one account the screen of all accounts leads away at once.
  await openTerminal({ port, login: 50054321 });
  await until("the second account", () => page.evaluate("zuv.getStatus().then(({ accounts }) => accounts.length > 1)"));
  for (const call of [
    ["add_journal_note", { note: "Waited for the close." }],
    ["set_alert", { symbol: "XAUUSD", condition: { op: "gt", value: 9000 } }],
    ["save_chart_drawing", { symbol: "XAUUSD", kind: "hline", text: "Top", points: [{ t: 1_700_000_000, p: 9000 }] }],
    ["save_watch", { name: "Gold", ...goldWatch(), every_min: 1440, enabled: false }],
    ["open_team_case", { symbol: "XAUUSD", request: "Find a setup" }],
  ]) {
    expect(await page.evaluate(`zuv.tool(...${JSON.stringify(call)}).then(({ error }) => error)`)).toBeUndefined();
  }
  await until(
    "the case's end",
    () => page.evaluate('zuv.teamBoard().then(({ data }) => data.cases[0].status === "done")'),
    60_000,
  );
  await inspector.prepare();
  return { page, inspector };
}

async function show(page: Page, route: string): Promise<void> {
  await page.evaluate(`location.hash = "/${route}"`);
  await page.locator(`main[data-screen="${route}"] :is(h1, h2, button)`).first().waitFor({ state: "attached" });
}

/** With each of its tabs; then it is closed. */
async function lookAtDialog(page: Page, inspector: Inspector, name: string): Promise<void> {
  const dialog = page.locator(DIALOG).last();
  await dialog.waitFor();
  await inspector.look(name, DIALOG);
  for (const tab of await dialog.getByRole("tab", { selected: false }).elementHandles()) {
    await tab.click();
    await inspector.look(`${name}, ${await tab.textContent()}`, DIALOG);
  }
  // The first Escape may only close a field's suggestions.
  await until(`the end of ${name}`, () => page.keyboard.press("Escape").then(() => dialog.isHidden()));
}

async function walkScreens(page: Page, inspector: Inspector): Promise<void> {
  const { SCREENS } = await vi.importActual<{ SCREENS: object }>("../../window/base/routes.ts");
  await vi.importActual("../../window/app/screens.ts");
  const routes = Object.keys(SCREENS);
  expect(routes).toContain("pasar");
  for (const route of routes.filter((route) => route !== "pasar")) {
    await show(page, route);
    await inspector.look(route);
    const parts = page.locator("main").locator(PARTS);
    const names = await parts.allInnerTexts();
    for (const [index, name] of names.entries()) {
      await parts.nth(index).click();
      await inspector.look(`${route}, ${name.split("\n")[0]}`, "main");
    }
    for (const name of DIALOGS[route] ?? []) {
      if (route === "otomasi") await page.getByRole("radio", { name: /^Watch/ }).click();
      await page.getByRole("button", { name, exact: true }).first().click();
      await lookAtDialog(page, inspector, name);
    }
  }
}

/** A study's settings, and the editor of scripts. */
async function walkStudies(page: Page, inspector: Inspector): Promise<void> {
  const catalogue = page.getByRole("dialog", { name: "Indicators", exact: true });
  const open = page.locator(".mk-toolbar").getByRole("button", { name: /^Indicators/ });
  await open.click();
  await catalogue.getByRole("button", { name: "Add Bollinger Bands", exact: true }).click();
  await catalogue.getByRole("button", { name: "Write a new script", exact: true }).click();
  const editor = page.getByRole("dialog", { name: "New script", exact: true });
  await editor.getByText("What a script can use", { exact: true }).click();
  await lookAtDialog(page, inspector, "script");

  await page.locator(".study-row", { hasText: "BB 20 2" }).hover();
  await page.getByRole("button", { name: "Settings BB 20 2", exact: true }).click();
  await lookAtDialog(page, inspector, "study");
}

/** The questions before one position is closed, and before all are. */
async function walkClosing(page: Page, inspector: Inspector): Promise<void> {
  await page.locator("#mk-tab-posisi").click();
  const panel = page.locator(".mk-panel");
  await panel.locator(".entry-card-action").first().click();
  await lookAtDialog(page, inspector, "closing one");
  await panel.getByRole("button", { name: /^CLOSE ALL/ }).click();
  await lookAtDialog(page, inspector, "closing all");
}

async function walkMarket(page: Page, inspector: Inspector): Promise<void> {
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true }).first();
  await show(page, "pasar");
  await page.locator(".mk-alert-button:enabled").waitFor();
  // Only an open panel offers all of its tabs.
  await page.locator("#mk-tab-gambar").click();
  await page.locator("#mk-tab-data").waitFor();
  await inspector.look("market");
  for (const tab of await page.locator("[id^=mk-tab-]").all()) {
    await tab.click();
    await inspector.look(`pane ${await tab.getAttribute("id")}`, ".mk-panel");
  }

  await page.keyboard.press("Alt+A");
  await lookAtDialog(page, inspector, "alert");
  for (const name of ["Indicators", "Chart settings"]) {
    await button(name).click();
    await lookAtDialog(page, inspector, name);
  }

  await walkStudies(page, inspector);
  await walkClosing(page, inspector);

  for (const opener of await page.locator("header.bar [aria-expanded], .mk-toolbar [aria-haspopup=menu]").all()) {
    await opener.click();
    await inspector.look(`under ${(await opener.getAttribute("aria-label")) ?? (await opener.innerText())}`);
    await page.keyboard.press("Escape");
  }

  await button(/^Open the AI Terminal/).click();
  await shows(page, "shell>");
  await inspector.look("terminal", ".tm");

  await button("AI Chat").click();
  const chat = page.getByRole("complementary", { name: "AI Chat" });
  await chat.getByLabel("API key").fill(`sk-ant-${"secret".repeat(5)}`);
  await inspector.look("chat without a key");
  await button("Save and test").click();
  await chat.getByLabel("Message to the assistant").fill("Buy a little gold");
  await page.keyboard.press("Enter");
  await slipOf(page).waitFor();
  await inspector.look("slip", DIALOG);
  await slipOf(page).getByRole("button", { name: "Cancel" }).click();
  await chat.getByRole("cell", { name: "2340" }).waitFor();
  await inspector.look("chat");
}

/** A routine with every kind of step, the first steps, and the PIN; it ends behind the lock. */
async function walkSetup(page: Page, inspector: Inspector): Promise<void> {
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  const dialog = (name: string) => page.getByRole("dialog", { name, exact: true });

  await show(page, "otomasi");
  await page.getByRole("radio", { name: /^Routines/ }).click();
  await press("New routine");
  const kinds = dialog("New routine").getByRole("combobox", { name: "Step type" });
  await kinds.waitFor();
  for (const label of await kinds.locator("option").allTextContents()) {
    await kinds.selectOption({ label });
    await press("Add step");
  }
  await dialog("New routine").getByLabel("Schedule", { exact: true }).selectOption("Scheduled");
  await lookAtDialog(page, inspector, "routine");

  await page.evaluate('location.hash = "/pengaturan/app"');
  await press("Open the getting started guide again");
  await dialog("Get started with Zuvara").waitFor();
  await inspector.look("first steps", DIALOG);
  await press("Skip for now");
  await dialog("Get started with Zuvara").waitFor({ state: "detached" });

  await page.evaluate('location.hash = "/pengaturan/aman"');
  await page.getByRole("switch", { name: "PIN", exact: true }).click();
  for (const label of ["New PIN", "Repeat the new PIN"]) await page.getByLabel(label, { exact: true }).fill("482913");
  await inspector.look("PIN", DIALOG);
  await press("Save PIN");
  await dialog("Set PIN").waitFor({ state: "detached" });
  await press("Lock");
  await page.getByRole("button", { name: "Forgot the PIN?" }).waitFor();
  await inspector.look("lock");
}

test("in English there is no Indonesian, no error in the console and no serious barrier", LIMIT, async () => {
  const { page, inspector } = await withData();
  await walkScreens(page, inspector);
  await walkMarket(page, inspector);
  await walkSetup(page, inspector);
  expect(inspector.faults).toEqual([]);
});
