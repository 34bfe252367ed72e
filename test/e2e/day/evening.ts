/*
 * Reads back, late in the day, what the earlier steps have left behind. readReport has the reports
 * made through the chat and reads their table rows in a browser of its own, apart from the
 * program's window. allIsWhereItWas walks through the window from the positions to the chart, the
 * alerts and the AI team; it mostly waits for things to appear, so whatever is gone fails by
 * timeout.
 */
import { pathToFileURL } from "node:url";
import { chromium } from "playwright-core";
import { onTestFinished } from "vitest";
import { findBrowser } from "../../../desktop/browser.ts";
import type { SimulatedTerminal } from "../../../sim/terminal/terminal.ts";
import { chatOf, findingOf, openWatches, talk, teamSays } from "./by-ai.ts";
import { type Day, goTo } from "./day.ts";

/**
 * 2350 becomes "2,350.00"; a third decimal is kept, so 2350.125 becomes "2,350.125".
 */
const priceText = (price: number) => price.toLocaleString("en-US", { minimumFractionDigits: 2 });

/** The rows of the report's orders and closed positions, without their hour. */
export async function readReport(day: Day): Promise<string[]> {
  // Midnight may have come meanwhile: then yesterday's report has the first part.
  const calls = [0, 1].map((days_ago): [string, object] => ["render_daily_report", { days_ago }]);
  const made = await talk(day, "How was the day?", calls, "The report is written.");
  // Today is asked for first, so the reversal puts the earlier day's rows in front. The map holds
  // one file for each day, so no day is read twice.
  const files = new Map<string, string>(made.reverse().map(({ day, file }) => [day, file]));
  const browser = await chromium.launch({ executablePath: findBrowser() });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const rows: string[] = [];
  for (const file of files.values()) {
    await page.goto(pathToFileURL(file).href);
    rows.push(...(await page.locator("tbody tr").allInnerTexts()));
  }
  // Tabs and line breaks between cells become single spaces, and the first word is dropped: "14:05
  // XAUUSD BUY" gives "XAUUSD BUY".
  return rows.map((row) => row.split(/\s+/).slice(1).join(" ").trim());
}

export async function allIsWhereItWas({ page }: Day, { account }: SimulatedTerminal, level: number): Promise<void> {
  for (const { ticket, sl } of account.positions.values()) {
    await page
      .getByRole("row", { name: `#${ticket}` })
      .getByText(priceText(sl))
      .waitFor();
  }
  await goTo(page, "Market");
  await page.locator(".study-row", { hasText: "EMA" }).waitFor();
  // Being in the document is enough here; the wait doesn't ask whether the line is visible.
  await page.locator(".dw[data-drawing][data-kind=hline]").waitFor({ state: "attached" });
  // What has fired is news, and shown first.
  await goTo(page, "Alerts");
  await page.getByRole("radiogroup", { name: "Alert" }).getByText(/^List/).click();
  await page
    .locator(".al-row", { hasText: priceText(level) })
    .getByText("Triggered")
    .waitFor();
  await chatOf(page).getByRole("log").getByText("The order waits for you.").waitFor();
  await goTo(page, "AI Trading Team");
  await teamSays(page, "closed. Result +10 USD (+1R).");
  await openWatches(page);
  await page.getByRole("switch", { name: "Gold pullback", checked: true }).waitFor();
  await findingOf(page).getByRole("button", { name: "Cancel order" }).waitFor();
}
