/*
 * Plays the steps of a trading day that a user does with mouse and keyboard, against a simulated
 * terminal whose gold price the test sets. Each step acts on the page and then checks either the
 * screen or the terminal's account. The steps lean on each other: drawLineWithAlert returns the
 * level that alertFires needs, and dragStop takes the position that buyWithStop opened.
 */
import type { Page } from "playwright-core";
import { expect } from "vitest";
import type { SimulatedTerminal } from "../../../sim/terminal/terminal.ts";
import { lower, spot } from "../on-chart.ts";
import { openTerminal } from "../opened.ts";
import { type Day, goldBid, goTo, press, sendSlip } from "./day.ts";

/** Gold moves only when the test moves it, and no news is due. */
export async function connectTerminal({ page, port }: Day): Promise<SimulatedTerminal> {
  const terminal = await openTerminal({ port });
  terminal.setCalendar([]);
  terminal.setPrice("XAUUSD", goldBid(terminal), 0);
  // The balance on the screen shows that the account has reached the window, so later steps need
  // no wait for the connection.
  await page.getByRole("region", { name: "Account" }).getByText("10,000.00 USD").waitFor();
  return terminal;
}

export async function addStudy(page: Page): Promise<void> {
  await goTo(page, "Market");
  await page.locator(".chart-legend", { hasText: "XAUUSD H1" }).waitFor();
  await press(page, "Indicators");
  await page.getByLabel("Search indicators").fill("EMA");
  await page.keyboard.press("Enter");
  await press(page.getByRole("dialog"), "Close");
  await page.locator(".study-row", { hasText: "EMA" }).waitFor();
}

/** Answers the line's price, which differs with the hour; gold is left just under it. */
export async function drawLineWithAlert(page: Page, terminal: SimulatedTerminal): Promise<number> {
  // It would pull the line to a candle, wherever that stands.
  await press(page, "Magnet");
  await page.keyboard.press("Alt+H");
  await page.mouse.click(...(await spot(page, 0.5, 0.3)));
  await press(page, "Set an alert at this drawing's price");
  const level = Number(await page.getByLabel("Alert price").inputValue());
  // A level of 2350.37 puts gold at 2349, so the "gt" condition is still false when the alert is
  // created.
  terminal.setPrice("XAUUSD", Math.floor(level) - 1);
  await page.getByLabel("Condition type").selectOption("gt");
  await press(page.getByRole("dialog"), "Create alert");
  await page.locator(".line-alert").waitFor({ state: "attached" });
  return level;
}

export async function buyWithStop(page: Page, terminal: SimulatedTerminal): Promise<void> {
  const bid = goldBid(terminal);
  await goTo(page, "Order");
  await page.getByLabel("Stop loss").fill(String(bid - 5));
  await press(page, "Preview Market Buy 0.01 XAUUSD");
  await sendSlip(page);
  // The array must match in length too, so the order has to be the account's one and only
  // position.
  expect([...terminal.account.positions.values()]).toMatchObject([{ type: "BUY", price_open: bid, sl: bid - 5 }]);
}

export async function dragStop(page: Page, { account }: SimulatedTerminal): Promise<void> {
  const [position] = account.positions.values();
  // The position object is read again after the slip, so the old stop has to be kept as a number
  // of its own.
  const before = position.sl;
  await goTo(page, "Market");
  const stop = page.getByRole("slider", { name: /^Move SL/ }).first();
  // Until it rests: the scale still moves while the candles arrive.
  await stop.hover();
  await lower(stop);
  await sendSlip(page);
  expect(position.sl).toBeLessThan(before);
  // The account changes first and the slider follows, hence the poll.
  await expect.poll(async () => Number(await stop.getAttribute("aria-valuenow"))).toBe(position.sl);
}

export async function alertFires(page: Page, terminal: SimulatedTerminal, level: number): Promise<void> {
  const toast = page.locator(".alert-toast", { hasText: "XAUUSD" });
  // An earlier toast would satisfy the wait below, so there must be none before the price moves.
  expect(await toast.count()).toBe(0);
  // A level of 2350.37 puts gold at 2351, just past the line.
  terminal.setPrice("XAUUSD", Math.floor(level) + 1);
  await toast.waitFor();
  await press(toast, "Close notification");
}
