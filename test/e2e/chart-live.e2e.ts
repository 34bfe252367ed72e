import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openDevPage } from "./dev-page.ts";

const chart = (page: Page, words: string) => page.locator(`.chart-surface[aria-label*="${words}"]`).waitFor();
const tick = (page: Page, symbol: string, bid: number) =>
  page.evaluate(`push("onQuote", ${JSON.stringify({ event: "quote", symbol, bid, ask: bid + 1, spread: 9 })})`);

async function chooseEveryTick(page: Page) {
  await page.evaluate('location.hash = "/pengaturan/tampil"');
  await page.getByRole("radio", { name: "Every tick" }).click();
  await page.evaluate('location.hash = "/live"');
  await chart(page, "XAUUSD M15");
}

test("the chart takes the ticks of its own symbol, changes its timeframe three ways, and pages back", async () => {
  const page = await openDevPage("live");
  await chooseEveryTick(page);
  await expect
    .poll(async () => {
      await tick(page, "XAUUSD", 1234.5);
      await tick(page, "EURUSD", 1.5);
      return page.locator(".chart-surface").getAttribute("aria-label");
    })
    .toContain("close 1,234.50");

  // A symbol that can't be loaded leaves the old chart standing, and says so.
  await page.getByLabel("Symbol").selectOption("NOSUCH");
  await page.getByText("Kept: Symbol NOSUCH not found").waitFor();
  expect(await page.getByLabel("Bid").textContent()).toBe("–");
  await page.getByLabel("Symbol").selectOption("EURUSD");
  await chart(page, "EURUSD M15, ");

  await page.getByRole("radio", { name: "H1" }).click();
  await chart(page, "EURUSD H1, ");
  // Enter belongs to the typed text, not to the button that has the focus.
  await page.keyboard.type("1440\n");
  await page.getByRole("status").getByText("Not a timeframe").waitFor({ state: "attached" });
  await page.keyboard.press("Escape");
  await page.keyboard.type("5s\n");
  await chart(page, "of 1000 candles");
  await page.getByRole("radio", { name: "S5", checked: true }).waitFor();

  await page.getByLabel(/^All timeframes, now/).click();
  await page.getByLabel("Add your own interval").pressSequentially("0\n");
  await page.getByText("Enter 1 to 720 minutes.").waitFor();
  await page.keyboard.type("7\n");
  await page.getByLabel("Star M7").click();
  await page.getByRole("button", { name: "M5", exact: true }).click();
  await page.getByRole("radio", { name: "M7", checked: false }).waitFor();
  await chart(page, "of 500 candles");

  await page.locator(".chart-surface").hover();
  const scrolledBack = async () => {
    const described = await page.locator(".chart-surface").getAttribute("aria-label");
    await page.mouse.wheel(-20_000, 0);
    return described;
  };
  // The chart describes itself only once the wheel rests.
  await expect.poll(scrolledBack, { interval: 500, timeout: 30_000 }).toMatch(/of 350[01] candles/);
});

test("an expert that can't push ticks is polled, with a hint", async () => {
  const page = await openDevPage("live", "oldea");
  await chooseEveryTick(page);
  await page.getByText("Every tick is not active yet: EA versi lama. Prices update every 250 ms.").waitFor();
  const bid = () => page.getByLabel("Bid").textContent();
  await expect.poll(bid).not.toBe(await bid());
});
