import type { Locator } from "playwright-core";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { openRoad, slipOf } from "./road.ts";

declare const zuv: WindowApi;

/** As slow as a double click may be: time enough for a list to move up. */
async function doubleClick(button: Locator, across = 0.5): Promise<void> {
  const { x, y, width, height } = (await button.boundingBox())!;
  const { mouse } = button.page();
  await mouse.move(x + width * across, y + height / 2);
  for (const clickCount of [1, 2]) {
    await mouse.down({ clickCount });
    await mouse.up({ clickCount });
    await button.page().waitForTimeout(400);
  }
}

/** A hand that shakes: its next press comes a little later and beside the first, as a click of its own. */
async function pressAgain(button: Locator, { across = 0.5, down = 0.5, pause = 800, times = 2 } = {}): Promise<void> {
  const { x, y, width, height } = (await button.boundingBox())!;
  const { mouse } = button.page();
  for (let n = 0; n < times; n++) {
    await mouse.move(x + width * across + 4 * (n % 2), y + height * down + 1);
    await mouse.down();
    await mouse.up();
    await button.page().waitForTimeout(pause);
  }
}

test("one press closes one position, and a stop is set at the price that was typed", async () => {
  const { page, terminal } = await openRoad();
  const { positions } = terminal.account;
  terminal.setPrice("EURUSD", 1.08512, 10);
  for (let n = 0; n < 4; n++) terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1, own: true });

  // An Enter that is held down asks, and doesn't answer.
  await page.getByRole("button", { name: "Close", exact: true }).first().focus();
  for (let n = 0; n < 8; n++) {
    await page.keyboard.down("Enter");
    await page.waitForTimeout(40);
  }
  await page.keyboard.up("Enter");
  await page.getByRole("dialog").waitFor();
  // Pressed while the terminal is away, it closes nothing, then or later.
  const yes = page.getByRole("dialog").getByRole("button", { name: "CLOSE", exact: true });
  await terminal.offline();
  await page.getByText("nothing can be sent").waitFor();
  await yes.press("Enter");
  await page.getByText(/^Position #\d+ was not closed\./).waitFor();
  await terminal.online();
  await page.getByRole("button", { name: "Close", exact: true }).first().click();
  // Too soon to have read the question, an Enter was meant for something else.
  await yes.and(page.locator(":focus")).waitFor();
  await page.keyboard.press("Enter");
  await page.waitForTimeout(1000);
  expect(terminal.sent).toBe(0);
  await page.keyboard.press("Enter");
  await expect.poll(() => positions.size).toBe(3);

  await page.evaluate(() => zuv.saveSettings({ instantClose: true }));
  await page.evaluate(`Object.assign(localStorage, { "zuv.mk.panel": "1", "zuv.mk.tab": "posisi" })`);
  await page.evaluate(`location.hash = "/pasar"`);
  const cards = page.locator(".entry-card");
  await expect.poll(() => cards.count()).toBe(3);
  // The closed one may have left this list just now: sooner, the button would ask.
  await page.waitForTimeout(1200);
  await doubleClick(cards.first().locator(".entry-card-action"));
  await expect.poll(() => cards.count()).toBe(2);
  expect(positions.size).toBe(2);

  // Narrowed to the chart's symbol, the list doesn't say that nothing is open.
  const every = page.locator(".positions-panel").getByRole("checkbox", { name: "All" });
  await every.uncheck();
  await page.getByText("On other symbols: 2 positions.").waitFor();
  await every.check();

  // The terminal takes its time to tell the decimals of the symbol that comes onto the chart.
  const slow = { delay: 8000, match: ({ symbol }: Record<string, string>) => symbol === "EURUSD" };
  for (const command of ["symbol_info", "snapshot"]) terminal.fault(command, slow);
  await cards.first().getByRole("button", { name: "EURUSD" }).click();
  await page.locator('.entry-card[data-on-chart="true"]').first().waitFor();
  await cards.first().locator(".level-chip").first().click();
  await page.getByRole("textbox", { name: "Stop loss" }).fill("1.08112");
  await page.keyboard.press("Enter");
  await slipOf(page).getByText("Not set changed to 1.08112").waitFor();
  // The button that puts the outcome away comes where this one ends.
  await doubleClick(slipOf(page).locator(".slip-send:not(:disabled, [aria-disabled])"), 0.95);
  await slipOf(page).getByText("Changed", { exact: true }).waitFor();
  await page.keyboard.press("Escape");

  // Whoever is too quick for the question, and goes on pressing, gets through.
  await page.locator(".close-shown-all").click();
  await page.locator(".close-dialog-cut").hover({ force: true });
  for (let clickCount = 1; clickCount < 8 && positions.size > 0; clickCount++) {
    await page.mouse.down({ clickCount });
    await page.mouse.up({ clickCount });
    await page.waitForTimeout(200);
  }
  await expect.poll(() => positions.size).toBe(0);
});

test("where another's close has dissolved a group on the chart, the next press asks before it closes", async () => {
  const { page, terminal } = await openRoad();
  const { positions } = terminal.account;
  terminal.setPrice("XAUUSD", 2350, 20);
  const [one] = [2350, 2350.1].map((price) =>
    terminal.open({ symbol: "XAUUSD", side: "SELL", volume: 0.1, price, own: true }),
  );
  await page.evaluate(() => zuv.saveSettings({ instantClose: true }));
  await page.evaluate(`location.hash = "/pasar"`);
  await page.getByRole("button", { name: /^SELL ×2 .* Open the list/ }).waitFor();
  terminal.close(one!.ticket);
  await page.getByRole("button", { name: /^Close now/ }).press("Enter");
  await page.getByRole("dialog").waitFor();
  expect(positions.size).toBe(1);
});

test("under a panel, Tab finds no button that closes, and Enter on one that had the keyboard before asks", async () => {
  const { page, terminal } = await openRoad();
  terminal.setPrice("XAUUSD", 2350, 20);
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  await page.setViewportSize({ width: 740, height: 640 });
  await page.evaluate(() => zuv.saveSettings({ instantClose: true }));
  await page.evaluate(`Object.assign(localStorage, { "zuv.mk.panel": "1", "zuv.mk.tab": "posisi" })`);
  await page.evaluate(`location.hash = "/pasar"`);
  const cross = page.getByRole("button", { name: /^Close now/ });
  await cross.waitFor();
  await page.locator(".entry-card").first().waitFor();
  await page.locator(".chart-surface").focus();
  await page.keyboard.press("Tab");
  expect(await page.locator(".chart-surface:focus, .chart-lines :focus").count()).toBe(0);

  await page.evaluate("document.activeElement.blur()");
  await cross.press("Enter");
  await page.getByRole("dialog").waitFor();
  expect(terminal.account.positions.size).toBe(1);
});

test("a double click at the edge of TAKE CUANS closes no loss, however long the amount beside it gets", async () => {
  const { page, terminal } = await openRoad();
  terminal.setPrice("XAUUSD", 4818, 20);
  terminal.setPrice("EURUSD", 1.214, 8);
  const [loss] = ["XAUUSD", "EURUSD"].map((symbol) => terminal.open({ symbol, side: "BUY", volume: 1, own: true }));
  terminal.setPrice("XAUUSD", 4804, 20);
  terminal.setPrice("EURUSD", 1.2282, 8);
  await page.evaluate(() => zuv.saveSettings({ instantCloseAll: true, instantCloseEvery: true }));
  await page.evaluate(`location.hash = "/pasar"`);
  await page.getByRole("button", { name: "Show Toolbox" }).click();
  const take = page.locator(".close-shown-winners");
  await take.getByText("+1,412.00").waitFor();
  // Sooner, it would ask.
  await page.waitForTimeout(700);
  await doubleClick(take, 0.98);
  await take.waitFor({ state: "detached" });
  expect([...terminal.account.positions.keys()]).toEqual([loss!.ticket]);
  expect(await page.getByRole("dialog").count()).toBe(0);
});

test("the receipts of closes never cover the account's name, nor the chart's toolbar", async () => {
  const { page, terminal } = await openRoad();
  for (let n = 0; n < 3; n++) terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  await page.setViewportSize({ width: 1366, height: 768 });
  await page.evaluate(() => zuv.saveSettings({ instantClose: true }));
  await page.evaluate(`location.hash = "/pasar"`);
  await page.getByRole("button", { name: "Show Toolbox" }).click();
  const closes = page.locator(".toolbox-table").getByRole("button", { name: /^(TAKE CUAN|CLOSE)/ });
  await expect.poll(() => closes.count()).toBe(3);
  // From below, so that no row moves under the hand.
  for (const n of [2, 1, 0]) await closes.nth(n).click();
  await expect.poll(() => page.locator(".close-receipt").count()).toBe(3);
  await page.getByRole("radio", { name: "M5", exact: true }).click({ timeout: 4000 });
  await page.getByRole("button", { name: /switch account/ }).click({ timeout: 4000 });
  await page.keyboard.press("Escape");
  // The charts are lower than the receipt by now, and its head can still be pressed.
  await page.setViewportSize({ width: 1024, height: 640 });
  await page.locator(".close-receipt").last().getByRole("button").click({ timeout: 4000 });
});

test("what tells of a failed close covers neither a planned grid nor the mark of a terminal that is away", async () => {
  const { page, terminal } = await openRoad();
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  await page.evaluate(() => zuv.saveSettings({ instantClose: true }));
  await page.evaluate(`location.hash = "/pasar"`);
  await page.getByRole("button", { name: "Show Toolbox" }).click();
  terminal.fault("trade", { refuse: "Market is closed" });
  const close = page.locator(".toolbox-table").getByRole("button", { name: /^(TAKE CUAN|CLOSE)/ });
  // Sooner, it would ask.
  await page.waitForTimeout(700);
  await close.click();
  const receipt = page.locator(".close-receipt", { hasText: "Market is closed" });
  await receipt.waitFor();
  await page.getByRole("button", { name: "Grid", exact: true }).first().click();
  const { x, y, width, height } = (await page.locator(".chart-surface").boundingBox())!;
  await page.mouse.move(x + width / 2, y + height / 3);
  await page.mouse.down();
  await page.mouse.move(x + width / 2, y + height / 2, { steps: 4 });
  await page.mouse.up();
  const right = async (part: string) => {
    const box = (await page.locator(part).boundingBox())!;
    return box.x + box.width;
  };
  await expect.poll(async () => (await receipt.boundingBox())!.x).toBeGreaterThan(await right(".grid-card"));

  await terminal.offline();
  const mark = page.getByText(/^The EA is disconnected/);
  await mark.waitFor();
  const bottom = async () => {
    const box = (await receipt.boundingBox())!;
    return box.y + box.height;
  };
  await expect.poll(bottom).toBeLessThan((await mark.boundingBox())!.y);
});

test("the table keeps its order under a hand that closes one row after the other, whatever the price does", async () => {
  const { page, terminal } = await openRoad();
  const { positions } = terminal.account;
  await page.setViewportSize({ width: 1440, height: 1000 });
  terminal.setPrice("XAUUSD", 2350, 20);
  const open = (side: "BUY" | "SELL", price: number) =>
    terminal.open({ symbol: "XAUUSD", side, volume: 0.1, price, own: true }).ticket;
  const [, , loser] = [open("BUY", 2340), open("BUY", 2341), open("SELL", 2345)];
  await page.evaluate(() => zuv.saveSettings({ instantClose: true }));
  await page.evaluate(`Object.assign(localStorage, { "zuv.mk.panel": "1", "zuv.mk.tab": "posisi" })`);
  await page.evaluate(`location.hash = "/pasar"`);
  await page.getByRole("button", { name: "Show Toolbox" }).click();
  const closes = page.locator(".toolbox-table").getByRole("button", { name: /^(TAKE CUAN|CLOSE)/ });
  await expect.poll(() => closes.count()).toBe(3);
  await closes.first().hover();
  for (const left of [2, 1]) {
    await page.mouse.down();
    await page.mouse.up();
    // Sooner, there would be no profit left to take.
    await expect.poll(() => positions.size).toBe(left);
    // The sell is in profit now, and would come first.
    terminal.setPrice("XAUUSD", 2330, 20);
    await expect.poll(() => closes.count()).toBe(left);
    // Sooner, it would be the second press of a hand that shakes.
    await page.waitForTimeout(1200);
  }
  expect([...positions.keys()]).toEqual([loser]);

  // With larger text the window is as low as this, and both lists still show a position that can be closed.
  await page.setViewportSize({ width: 819, height: 512 });
  const pressable = (selector: string) =>
    page.evaluate<boolean>(`{
      const button = document.querySelector("${selector}");
      const { x, y, width, height } = button.getBoundingClientRect();
      button.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    }`);
  for (const close of [".toolbox-table td > .button", ".entry-card-action"]) {
    await expect.poll(() => pressable(close)).toBe(true);
  }

  // A receipt on which the pointer rests leaves in sight that the next order was refused.
  await page.setViewportSize({ width: 900, height: 620 });
  await page.evaluate(() => zuv.saveSettings({ oneClick: true, quickBeast: false }));
  await closes.first().click();
  const receipt = page.locator(".close-receipt").last();
  await receipt.hover();
  terminal.fault("trade", { refuse: "Market closed", times: 1 });
  await page.getByRole("button", { name: "Buy, 1 click" }).press("Enter");
  const message = (await page.locator(".mk-message", { hasText: "Market closed" }).boundingBox())!;
  expect(message.y + message.height).toBeLessThanOrEqual((await receipt.boundingBox())!.y);
});

test("the second press of an unsteady hand sends, closes and puts away nothing, and no receipt hides a question", async () => {
  const { page, terminal } = await openRoad();
  const { positions } = terminal.account;
  await page.setViewportSize({ width: 1024, height: 640 });
  await page.evaluate(`location.hash = "/order"`);
  await page.getByText("spread 20 points").waitFor();
  // The button that sends comes under its right half, and the one that puts the outcome away under that one's.
  const preview = page.getByRole("button", { name: "Preview Market Buy 0.01 XAUUSD" });
  // It comes late, and the hand goes on pressing.
  terminal.fault("trade", { delay: 1500, times: 1, match: ({ dry }) => dry !== "0" });
  await pressAgain(preview, { across: 0.7, down: 0.2, pause: 600, times: 6 });
  const send = slipOf(page).locator(".slip-send:not(:disabled, [aria-disabled])");
  await send.waitFor();
  expect(terminal.sent).toBe(0);
  await page.waitForTimeout(500);
  terminal.fault("trade", { refuse: "Not enough money", times: 1, match: ({ dry }) => dry === "0" });
  await pressAgain(send, { across: 0.9, down: 0.3 });
  expect(await slipOf(page).textContent()).toContain("Not enough money");
  await page.keyboard.press("Escape");

  for (let n = 0; n < 6; n++) terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  await page.evaluate(() => zuv.saveSettings({ instantClose: true, oneClick: true, quickBeast: false }));
  await page.evaluate(`Object.assign(localStorage, { "zuv.mk.panel": "1", "zuv.mk.tab": "posisi" })`);
  await page.evaluate(`location.hash = "/pasar"`);
  const cards = page.locator(".entry-card");
  await expect.poll(() => cards.count()).toBe(6);
  await pressAgain(page.getByRole("button", { name: "Buy, 1 click" }), { pause: 300 });
  await expect.poll(() => cards.count()).toBe(7);
  for (const left of [6, 5]) {
    await pressAgain(cards.first().locator(".entry-card-action"));
    expect(positions.size).toBe(left);
    await expect.poll(() => cards.count()).toBe(left);
    // Sooner, the next one's button would ask.
    await page.waitForTimeout(1200);
  }

  await page.evaluate(() => zuv.saveSettings({ instantClose: false }));
  // Beside a question that could be seen the first press puts it away, and Buy comes under the second.
  await cards
    .first()
    .getByRole("button", { name: /^(CLOSE|TAKE CUAN) / })
    .click();
  await page.getByRole("dialog").waitFor();
  await page.mouse.move(100, 300);
  await page.waitForTimeout(700);
  await pressAgain(page.getByRole("button", { name: "Buy, 1 click", includeHidden: true }));
  await page.getByText("The screen has just changed. Click Buy once more to send.").waitFor();
  expect(positions.size).toBe(5);

  await page.evaluate(`location.hash = "/ringkasan"`);
  await page.getByRole("button", { name: "Close", exact: true }).first().click();
  expect(await page.locator(".close-receipt").count()).toBeGreaterThan(0);
  for (const part of [page.locator(".close-dialog-amount"), page.getByRole("button", { name: "CANCEL" })])
    await part.click({ trial: true, timeout: 1000 });
});

test("a quick close that asks outlasts a click made for something else, and tells what is open when it goes unanswered", async () => {
  const { page, terminal } = await openRoad();
  const [above] = [1, 2, 3].map(() => terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1, own: true }));
  await page.evaluate(() => zuv.saveSettings({ instantClose: true }));
  const closes = page.getByRole("button", { name: "Close now" });
  await expect.poll(() => closes.count()).toBe(3);
  terminal.close(above.ticket);
  await expect.poll(() => closes.count()).toBe(2);
  await closes.first().click();
  const question = page.getByRole("dialog").getByText("It asks this time");
  await question.waitFor();
  await page.mouse.click(5, 300);
  expect(await question.count()).toBe(1);
  await page.waitForTimeout(1500);
  await page.mouse.click(5, 300);
  await page.locator(".close-receipt").getByText("Still open: 2 positions.").waitFor();
  expect([terminal.account.positions.size, await question.count()]).toEqual([2, 0]);

  // What a failed close tells as open may be closed in MT5 since.
  terminal.fault("trade", { refuse: "Market closed", times: 1, match: ({ dry }) => dry === "0" });
  await closes.last().click();
  await page.locator(".close-receipt").getByText("failed to close").waitFor();
  for (const ticket of terminal.account.positions.keys()) terminal.close(ticket);
  await page.locator(".close-receipt").getByText("Closed by now: #").waitFor();
});
