/*
 * Follows one order from the form to the terminal, then shares its chart as an analysis, opens
 * that and deletes it. The program talks to two simulated services, a terminal for the order and
 * an analysis service for the post, and the test compares the page with what each of them holds.
 * It is one long path: the chart is shared only after the order's lines are on it, and the
 * deletion needs the post made before.
 */
import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { SimulatedAnalyses } from "../../sim/providers/analyses.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { sendSlip, slipOf } from "./road.ts";

/**
 * The first argument narrows the search, which matters where a name occurs twice: "Share" is on
 * the page and in its dialog, "Delete" in the detail and in the question after it.
 */
const button = (within: Page | Locator, name: string | RegExp) => within.getByRole("button", { name, exact: true });

test("an order is built and sent, and its chart shared, judged and deleted", async () => {
  // Must listen before the program starts, which gets its address through the environment.
  const service = await new SimulatedAnalyses().listen();
  onTestFinished(() => service.close());
  const { dataDir, port } = await freshData({ onboardingDone: true, dryRun: false, language: "en" });
  const terminal = await openTerminal({ port });
  const { page } = await openProgram(dataDir, { ZUV_ANALYSIS_API: service.url, ZUV_ANALYSIS_TOKEN: "author" });
  await terminalConnected(page);
  const bid = Math.round(terminal.market.quote(terminal.market.named("XAUUSD")).bid);
  terminal.setPrice("XAUUSD", bid, 20);
  await page.setViewportSize({ width: 1280, height: 800 });

  await page.evaluate(`location.hash = "/order"`);
  await page.getByText("spread 20 points").waitFor();
  await page.getByRole("radio", { name: "Grid" }).click();
  await page.getByLabel("Number of orders").fill("8");
  // The form gives way to a notice while the terminal is away, and must come back with the 8 that
  // was typed.
  await terminal.offline();
  await page.getByText("nothing can be sent").waitFor();
  await terminal.online();
  await page.getByLabel("Number of orders").waitFor();
  expect(await page.getByLabel("Number of orders").inputValue()).toBe("8");
  await page.getByRole("radio", { name: "Single order" }).click();
  await page.getByRole("radio", { name: "Buy Limit" }).click();
  // A Buy Limit at the bid itself is turned down: Enter marks the price as invalid. Three below it
  // is accepted later.
  await page.getByLabel("Order price").fill(String(bid));
  await page.keyboard.press("Enter");
  await page.locator("[name=price][aria-invalid]").waitFor();
  await page.getByLabel("Stop loss").fill(String(bid - 8));
  await page.getByLabel("Order price").fill(String(bid - 3));
  // The stop is 5 below the order price, from bid - 3 to bid - 8. With 7 in this field, the form
  // must offer 0.01 lot.
  await page.getByLabel("(USD)").fill("7");
  await page.keyboard.press("Enter");
  await button(page, "Use 0.01 lot").click();
  await button(page, "Preview Buy Limit 0.01 XAUUSD").click();
  await sendSlip(page);
  await button(slipOf(page), "Done").press("Enter");
  expect([...terminal.account.orders.values()]).toMatchObject([{ price_open: bid - 3, sl: bid - 8 }]);

  await page.evaluate(`location.hash = "/pasar"`);
  await page.locator(".chart-lines .line-buttons").first().waitFor({ state: "attached" });
  await button(page, "Share").click();
  const sharing = page.getByRole("dialog");
  await sharing.getByLabel("Author name").fill("Sari");
  await sharing.getByLabel("Title").fill("<b>Up</b> from demand");
  await button(sharing, /^Entry = /).click();
  await sharing.getByLabel("Stop loss").fill(String(bid - 500));
  // Entry and stop are filled in by now; without a take profit there is nothing to share yet.
  expect(await button(sharing, "Share").isDisabled()).toBe(true);
  await sharing.getByLabel("Take profit").fill(String(bid + 1000));
  await sharing.getByLabel("Take profit").press("Enter");
  await sharing.getByLabel("Analysis link").waitFor();
  // Old enough for its first days to lie many pages back.
  service.posts[0].fields.createdAt = new Date(Date.now() - 20 * 86_400_000).toISOString();
  await button(sharing, "View in Analyses").click();

  // Finding the dialog by the whole title, tags included, shows that the title is treated as text
  // and not as markup.
  const detail = page.getByRole("dialog", { name: "<b>Up</b> from demand", exact: true });
  await detail.locator(".analysis-badge[data-state]").waitFor();
  await detail.getByRole("img", { name: /chart by Sari/ }).click();
  await detail.locator("[data-zoomed=true]").waitFor();
  await page.keyboard.press("f");
  await page.locator(".analysis-full").waitFor();
  await page.keyboard.press("Escape");
  await page.locator(".analysis-full").waitFor({ state: "detached" });
  // The first Escape closed the full view alone; this second one leaves the detail, so that the
  // list can be used.
  await page.keyboard.press("Escape");
  await page.getByRole("radio", { name: "My analyses" }).click();
  await page.locator(".analysis-row").press("Enter");
  await button(detail, "Delete").click();
  await button(page.getByRole("alertdialog"), "Delete").click();
  await page.getByText("None yet.").waitFor();
  expect(service.posts).toEqual([]);
});
