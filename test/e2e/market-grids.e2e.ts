/*
 * Trades grids and lists of positions on the market screen against a simulated terminal, by mouse
 * and by keys, LIVE and in DRY_RUN. openMarket gives each test a fresh program with a price that
 * stands still, and the terminal's accounts and command log show what really arrived. Faults put
 * into the terminal delay, garble or refuse its answers. Within a test the steps build on each
 * other, since positions, drafts and focus carry over.
 */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { until } from "../harness.ts";
import { openConnected } from "./opened.ts";
import { isInSight, sendSlip, slipOf } from "./road.ts";

declare const zuv: WindowApi;

/**
 * The name has to match as a whole, so "CLOSE" doesn't find "CLOSE ALL". For a regular expression
 * Playwright ignores exact, and the pattern needs its own anchors.
 */
const button = (within: Page | Locator, name: string | RegExp) => within.getByRole("button", { name, exact: true });

/** Gold stands still: at this bid, or where its history has led it. */
async function openMarket(settings: object, bid?: number) {
  // The settings come last, so a test can turn the LIVE mode given here into DRY_RUN.
  const { page, terminal } = await openConnected({ onboardingDone: true, dryRun: false, language: "en", ...settings });
  terminal.setPrice("XAUUSD", bid ?? terminal.market.quote(terminal.market.named("XAUUSD")).bid, 20);
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.evaluate(async () => {
    const limits = await zuv.riskGet();
    // Twelve entries leave room for the grids of 5 and 9 orders, while one of 21 is refused.
    // Positions that aren't the assistant's own stay out of its reach.
    if (limits.ok && limits.data)
      await zuv.riskSave({ ...limits.data, max_assistant_entries: 12, manage_foreign_positions: false });
  });
  // Set before the market screen is opened, so that it finds its panel and tab as chosen here.
  await page.evaluate(`Object.assign(localStorage, { "zuv.mk.panel": "1", "zuv.mk.tab": "posisi" })`);
  await page.evaluate(`location.hash = "/pasar"`);
  await page.locator(".chart-surface").waitFor();
  // The locator matches the button only while it is enabled, so whatever uses it also waits until
  // a grid can be started.
  const gridButton = button(page.locator(".mk-toolbar"), "Grid").and(page.locator(":enabled"));
  return { page, terminal, gridButton, card: page.locator(".grid-card"), panel: page.locator(".mk-panel") };
}

/** Says yes to the slip by keys, and closes it once it tells this. */
async function confirmSlip(page: Page, outcome: string | RegExp): Promise<void> {
  await sendSlip(page);
  await slipOf(page).getByText(outcome).waitFor();
  await button(slipOf(page), "Done").press("Enter");
}

/**
 * A trade command with dry "0" is meant to be carried out. Faults with this match leave the
 * broker's mere checks alone.
 */
const isReal = ({ dry }: Record<string, string>) => dry === "0";

test("LIVE, by mouse: a grid is dragged, widened, sent, given one stop, and closed", async () => {
  const { page, terminal, gridButton, card, panel } = await openMarket({});
  // Read anew at each call, as orders fill and vanish between the steps.
  const orders = () => [...terminal.account.orders.values()];
  await gridButton.click();
  const plot = (await page.locator(".chart-surface").boundingBox())!;
  const drag = async (x: number, from: number, to: number) => {
    await page.mouse.move(x, from);
    await page.mouse.down();
    // The pointer travels in four moves, as one jump would hardly be a drag.
    await page.mouse.move(x, to, { steps: 4 });
    await page.mouse.up();
  };
  await drag(plot.x + plot.width / 2, plot.y + 100, plot.y + 200);
  await card.waitFor();
  const [first, last] = ["First", "Last"].map((end) => page.getByRole("slider", { name: `${end} order of the grid` }));
  const priceOf = async (handle: Locator) => Number(await handle.getAttribute("aria-valuenow"));
  // Wherever the simulated history lies, the price stands two dollars before the grid.
  const side = (await priceOf(first)) > (await priceOf(last)) ? 1 : -1;
  const start = await priceOf(first);
  const narrow = Math.abs((await priceOf(last)) - start);
  const grip = (await last.boundingBox())!;
  // Screen coordinates grow downwards while prices fall, so side × 40 pixels moves the last order
  // away from the first in both cases.
  await drag(grip.x + grip.width / 2, grip.y + grip.height / 2, grip.y + grip.height / 2 + side * 40);
  expect(await priceOf(first)).toBe(start);
  const end = await priceOf(last);
  expect(Math.abs(end - start)).toBeGreaterThan(narrow);
  terminal.setPrice("XAUUSD", start + 2 * side, 20);

  await button(card, "Review 5 orders").click();
  await confirmSlip(page, "5 of 5 went through");
  await card.waitFor({ state: "detached" });
  expect([orders()[0].price_open, orders()[4].price_open]).toEqual([start, end]);

  // The price goes 0.30 beyond the first order, enough to fill that one and leave four waiting.
  terminal.setPrice("XAUUSD", start - 0.3 * side, 20);
  await button(panel, "Open the Grid panel").click();
  await panel.getByText("1 of 5 (0.01 lot)").waitFor();
  await page.locator(".grid-mark", { hasText: "1 open, 4 waiting" }).waitFor();
  // Five dollars beyond the last order, on the losing side of the whole grid, and a whole number,
  // so that it can be compared exactly. With an end at 2345 and side 1 it is 2340.
  const stop = Math.round(end - 5 * side);
  await button(panel, "Change SL / TP of all").click();
  await panel.getByLabel("Stop loss").fill(String(stop));
  // What is typed outlasts a look at another pane.
  await panel.getByText("Positions", { exact: true }).first().click();
  await panel.getByLabel("Stop loss").waitFor({ state: "detached" });
  await button(panel, "Open the Grid panel").click();
  await button(panel, "Preview").click();
  await confirmSlip(page, "5 of 5 went through");
  // The stop must be on the four waiting orders and on the position that the first one became.
  for (const entry of [...orders(), ...terminal.account.positions.values()]) expect(entry.sl).toBe(stop);

  // The answer to one of its steps is lost.
  terminal.fault("trade", { garbage: "?", match: isReal, times: 1 });
  await button(panel, "Close grid").click();
  await confirmSlip(page, "5 of 5 went through");
  await panel.getByText("No grid is running on this account.").waitFor();
  expect(terminal.account.positions.size + orders().length).toBe(0);
});

test("LIVE: a grid whose slip was put away while it is sent is stopped in its panel", async () => {
  const { page, terminal, gridButton, card, panel } = await openMarket({}, 2350);
  // Slow answers keep the sending under way long enough to close the slip and press Stop in the
  // panel.
  terminal.fault("trade", { delay: 1500, match: isReal });
  await gridButton.press("Enter");
  // On a low screen, what it can cost is in sight beside the button, also above a caution.
  terminal.open({ symbol: "XAUUSD", side: "SELL", volume: 0.01, own: true });
  const size = page.viewportSize()!;
  await page.setViewportSize({ width: 1000, height: 640 });
  await button(card, "Review 5 orders").press("Enter");
  await slipOf(page).getByText("You hold SELL").waitFor();
  expect(await isInSight(slipOf(page).getByText("Loss if every SL is hit"))).toBe(true);
  await page.setViewportSize(size);
  await sendSlip(page);
  await slipOf(page).getByText("You can close this slip with Esc").waitFor();
  // Escape puts the slip away but doesn't end the sending; that takes the Stop below, after which
  // the slip tells what was left out.
  await page.keyboard.press("Escape");
  await button(panel, "Open the Grid panel").click();
  await panel.getByText("Still being sent.").waitFor();
  await button(panel, "Stop").click();
  await slipOf(page).getByText("Not sent: you stopped the sending.").last().waitFor();
  // How many orders got through before the stop depends on timing, so just the upper bound is
  // sure.
  expect(terminal.account.orders.size).toBeLessThan(5);
});

test("DRY_RUN, by keys: a grid is planned and all is closed, and nothing is sent", async () => {
  const { page, terminal, gridButton, card, panel } = await openMarket({ dryRun: true }, 2350);
  for (const side of ["BUY", "SELL"] as const) terminal.open({ symbol: "XAUUSD", side, volume: 0.01, own: true });
  await gridButton.press("Enter");
  await page.keyboard.press("Escape");
  await card.waitFor({ state: "detached" });
  // Focus has gone back to the grid button when the card closed, so Enter alone opens it again.
  await page.keyboard.press("Enter");
  // Five orders have four gaps between them: 4.00 over 4 is 1.00. With nine orders below, the same
  // range has eight gaps of 0.50.
  await card.getByText("2,349.00 to 2,345.00, 1.00 apart").waitFor();

  // What can't be read stays, and no grid is made of the lot from before.
  const lot = card.getByLabel("Lot per order");
  await lot.fill("0/1");
  await lot.press("Tab");
  await card.getByRole("alert").getByText("This number cannot be read.").waitFor();
  // The typed text stays for its user to mend, and the disabled review keeps the earlier lot from
  // being sent in its place.
  expect([await lot.inputValue(), await card.locator(".grid-card-review").isDisabled()]).toEqual(["0/1", true]);
  // Nor of what is less than the symbol takes.
  await lot.fill("0.001");
  await lot.press("Tab");
  await card.getByRole("alert").getByText("0.001 lot is below this symbol's minimum (0.01).").waitFor();
  await lot.fill("0.01");

  const stop = card.getByLabel("Stop loss price");
  await stop.fill("2330");
  const count = card.getByLabel("Number of orders");
  // Above the assistant's limit of 12 entries but within what a grid may have, so this is another
  // refusal than that for 500.
  await count.fill("21");
  await card.getByRole("alert").getByText("The assistant has").waitFor();
  await count.fill("500");
  await count.press("Tab");
  await card.getByRole("alert").getByText("A grid has 2 to 100 orders.").waitFor();
  await count.fill("9");
  await card.getByText("2,349.00 to 2,345.00, 0.50 apart").waitFor();
  // The stop has outlasted each change of the count. Its comma is a thousands separator, which
  // Number can't read.
  expect(Number((await stop.inputValue()).replace(",", ""))).toBe(2330);
  // Moving the last order makes this grid differ from a newly planned one, whose gaps would read
  // 0.50. That is how the later steps recognise the same draft.
  await page.getByRole("slider", { name: "Last order of the grid" }).press("ArrowDown");
  await card.getByText("0.51 apart").waitFor();
  // It waits while another symbol is looked at.
  const show = async (symbol: string) => {
    await page.getByRole("button", { name: /^Symbol: / }).click();
    await page.getByRole("searchbox").fill(symbol);
    await page.locator(".symbol-picker-option", { hasText: symbol }).first().click();
  };
  await show("BTCUSD");
  await card.waitFor({ state: "detached" });
  await show("XAUUSD");
  await card.getByText("0.51 apart").waitFor();
  await button(card, "Review 9 orders").press("Enter");
  await confirmSlip(page, "Validated by the broker, not sent");
  // It is still to be sent.
  await slipOf(page).waitFor({ state: "detached" });
  await card.getByText("0.51 apart").waitFor();

  await panel.getByRole("button", { name: /^CLOSE ALL/ }).press("Enter");
  await button(page.getByRole("dialog"), "CLOSE ALL").and(page.locator(":enabled")).press("Enter");
  await page.locator(".close-receipt").waitFor();
  // In DRY_RUN both positions are still there and can still be used after the receipt.
  expect(await panel.locator("[data-ticket]:not([inert])").count()).toBe(2);

  // In the full form Enter previews, as in that of a single order.
  await card.locator(".link").press("Enter");
  await page.getByLabel("Lot", { exact: true }).press("Enter");
  await confirmSlip(page, "Validated by the broker, not sent");
  await page.getByText("Total target", { exact: true }).click();
  const target = page.getByLabel("Total profit target");
  // A typed 0 is a target like any other number and must be shown as such, not taken for an empty
  // field.
  for (const [typed, shown] of [
    ["75", "+75.00 USD"],
    ["0", "0.00 USD"],
  ]) {
    await target.fill(typed);
    await page.locator(".grid-form-result").getByText(shown, { exact: true }).waitFor();
  }
  // The terminal's own log is the proof: commands that merely check an order are left out, and
  // none remains.
  expect(terminal.commands("trade").filter(({ params }) => isReal(params))).toEqual([]);
});

test("LIVE: the lists change a stop, close the winners, own up to what they don't know, and close all", async () => {
  const { page, terminal, panel } = await openMarket({ instantCloseAll: true }, 2350);
  const open = (side: "BUY" | "SELL", own = true) => terminal.open({ symbol: "XAUUSD", side, volume: 0.01, own });
  // Only three of the six are named, because the later steps need them one by one: two sells of
  // its own and the buy that isn't.
  const [, , loser, lost, , foreign] = [
    open("BUY"),
    open("BUY"),
    open("SELL"),
    open("SELL"),
    open("SELL"),
    open("BUY", false),
  ];
  terminal.setPrice("XAUUSD", 2353, 20);
  await button(page, "Show Toolbox").click();
  const toolbox = page.getByRole("region", { name: "Toolbox" });
  const rowOf = (within: Locator, { ticket }: { ticket: number }) => within.locator(`[data-ticket="${ticket}"]`);

  await button(rowOf(toolbox, loser), "+ SL").click();
  await page.keyboard.type("2360");
  await page.keyboard.press("Enter");
  await confirmSlip(page, /^Changed$/);
  // The sell was opened at 2350, so a stop at 2360 costs 10 dollars of price, which is 10.00 on
  // 0.01 lot.
  await button(rowOf(panel, loser), "SL 2,360.00 −10.00").waitFor();

  // The foreign buy is in profit as well, but it is neither counted nor closed: six positions
  // become four.
  await panel.getByRole("button", { name: /^TAKE CUANS \S.*2 in profit$/ }).click();
  await until("the winners' close", () => terminal.account.positions.size === 4);

  await toolbox.getByText("Loss", { exact: true }).click();
  // All four, and the three that are shown.
  await toolbox.getByText("Floating −6.80").waitFor();
  // Each of the three sells stands at −3.20 and the foreign buy at +2.80. The sells make −9.60,
  // and with the buy the total is −6.80.
  await toolbox.getByText("Showing 3 of 4 −9.60").waitFor();
  await toolbox.getByText("All", { exact: true }).click();

  // Positions arrive without a profit. Sum and card must then show a dash, since a 0 would pass
  // for a real figure.
  const bend = (all: unknown) => (all as object[]).map((one) => ({ ...one, profit: null }));
  const mend = terminal.fault("positions", { bend });
  await toolbox.getByText("Floating –").waitFor();
  expect(await rowOf(panel, loser).locator(".entry-card-figure").textContent()).toBe("–");
  // Ends the fault, so that the buttons below carry their loss again; the next one is found by it.
  mend();

  // This refusal leaves open whether the close was carried out, and the receipt has to say so
  // instead of reporting a plain failure.
  terminal.fault("trade", { refuse: "rejected: retcode 10012", match: isReal, times: 1 });
  await button(rowOf(toolbox, lost), /^CLOSE −/).click();
  await button(page.getByRole("dialog"), "CLOSE").click();
  await page.locator(".close-receipt").getByText("MAY have been").waitFor();

  await toolbox.getByRole("button", { name: /^CLOSE ALL/ }).click();
  await button(page.getByRole("dialog"), "CLOSE ALL").click();
  await until("one row", async () => (await toolbox.locator("[data-ticket]").count()) === 1);
  // The foreign position is the one that remains, as the limits set in openMarket keep the
  // assistant from managing it.
  expect([...terminal.account.positions.keys()]).toEqual([foreign.ticket]);

  // Afloat, it fits itself to a small window.
  await button(toolbox, "Toolbox menu").click();
  await page.getByRole("menuitemradio", { name: "Floating" }).click();
  await page.setViewportSize({ width: 733, height: 467 });
  // The toolbox may need a moment to follow the new window size, so its right and bottom edges are
  // measured until they fit.
  await until("all of it is in the window", async () => {
    const { x, y, width, height } = (await toolbox.boundingBox())!;
    return x + width <= 733 && y + height <= 467;
  });
});
