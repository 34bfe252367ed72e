import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { EditableSettings } from "../../shared/settings.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { openRoad, sendSlip, slipOf } from "./road.ts";

declare const zuv: WindowApi;

const isReal = ({ dry }: Record<string, string>) => dry === "0";
const set = (page: Page, patch: Partial<EditableSettings>) => page.evaluate((it) => zuv.saveSettings(it), patch);

test("Sell and Buy send what was meant and no more: by Beast, by one click and by the slip", async () => {
  const { page, terminal } = await openRoad({ dryRun: true });
  const sent = () => terminal.commands("trade").filter(({ params }) => isReal(params)).length;
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const strip = page.locator(".beast-strip");
  const unsure = page.locator(".unsure-note");
  await page.evaluate('location.hash = "/pasar"');

  // However many rows the toolbar takes, Buy keeps its place in the corner: nothing else's click comes to it.
  const corner = () =>
    button("Buy, Beast").evaluate((buy) => {
      const { right, top } = buy.getBoundingClientRect();
      return [buy.ownerDocument.documentElement.clientWidth - right, top];
    });
  await button("Buy, Beast").waitFor();
  const place = await corner();
  for (const width of [1000, 600, 1280]) {
    await page.setViewportSize({ width, height: 800 });
    await expect.poll(corner).toEqual(place);
  }

  // A new user's first click only asks.
  await button("Buy, Beast").dblclick();
  const question = page.getByRole("alertdialog");
  await page.keyboard.press("Escape");
  await question.getByRole("button", { name: "Use Beast" }).click();
  await expect.poll(() => page.evaluate(async () => (await zuv.getSettings()).beastSeen)).toBe(true);
  expect(terminal.commands("trade")).toEqual([]);

  await button("Buy, Beast").click();
  await strip.getByText("1 validated").waitFor();
  expect(sent()).toBe(0);

  // A refusal waits to be read, and leaves the bar's date field its room. Its mark on the button only shows the list.
  const mend = terminal.fault("trade", { refuse: "no money" });
  await button("Buy, Beast").click();
  await strip.getByText(/1 failed/).waitFor();
  await page.getByLabel("Go to date", { exact: true }).last().waitFor();
  const asked = terminal.commands("trade").length;
  await button("Open the Beast order details").click();
  await page
    .getByRole("dialog", { name: "Beast order details" })
    .getByText(/no money/)
    .waitFor();
  expect(terminal.commands("trade")).toHaveLength(asked);
  await page.keyboard.press("Escape");
  await strip.waitFor({ state: "detached" });

  // In a small window the panel doesn't lie over it.
  await button("Buy, Beast").click();
  await page.setViewportSize({ width: 733, height: 467 });
  await button("Open the analysis panel").click();
  await strip.getByText(/no money/).click();
  mend();
  await page.keyboard.press("Escape");
  await strip.waitFor({ state: "detached" });
  await button("Fold the analysis panel").click();
  await page.setViewportSize({ width: 1280, height: 800 });

  // Three clicks are three orders; a stray key is none, and one that is held down on the button is one.
  await set(page, { dryRun: false });
  await page.locator(".mode-badge[data-live]").waitFor();
  const lot = page.getByLabel("Lot for quick orders");
  await lot.fill("0/1");
  await button("Sell, Beast").click();
  await page.getByRole("alert").getByText("This number cannot be read.").waitFor();
  await lot.fill("0.01");
  await button("Sell, Beast").click({ clickCount: 3 });
  await page.keyboard.press("Enter");
  await button("Sell, Beast").focus();
  for (let n = 0; n < 5; n++) await page.keyboard.down("Enter");
  await page.keyboard.up("Enter");
  await strip.getByText("4 sent").waitFor();
  expect(sent()).toBe(4);

  // The answer to the first of three is lost.
  terminal.fault("trade", { delay: 60_000, match: isReal, times: 1 });
  await button("Buy, Beast").click({ clickCount: 3 });
  await expect.poll(sent).toBe(5);
  await terminal.offline();
  await unsure.getByText("Buy 0.01 lot XAUUSD may have been sent.").waitFor();
  await expect.poll(() => strip.textContent()).toMatch(/1 not certain, 2 cancelled.* 2 clicks cancelled\./);
  await terminal.online();
  await page.evaluate('location.hash = "/ringkasan"');
  await strip.waitFor({ state: "detached" });
  await page.evaluate('location.hash = "/pasar"');

  // What became of Beast's clicks would stand there beside those of another mode.
  await strip.waitFor();
  await set(page, { quickBeast: false, oneClick: true });
  await strip.waitFor({ state: "detached" });
  // The lost one has arrived after all, so the next one like it isn't sent unasked until its user has looked.
  await button("Buy, 1 click").click();
  await slipOf(page)
    .getByText(/whose answer was lost, did go through: #\d+/)
    .waitFor();
  await slipOf(page).getByRole("button", { name: "Cancel" }).click();
  await unsure.getByText(/^Buy 0\.01 lot XAUUSD did go through: #\d+\.$/).waitFor();
  await unsure.getByRole("button").click();
  await button("Buy, 1 click").dblclick({ delay: 100 });
  await page.getByText(/^Buy XAUUSD 0\.01 lot sent, order #\d+\. Filled at 2,350\.20/).waitFor();
  expect(sent()).toBe(6);

  const chooseCharts = async (name: string) => {
    await page.getByRole("button", { name: /^Chart layout/ }).click();
    await page.getByRole("button", { name, exact: true }).click();
    await page.keyboard.press("Escape");
  };
  await chooseCharts("2 charts, layout 1");

  // A look at a position of another symbol puts that under the buttons.
  terminal.open({ symbol: "BTCUSD", side: "BUY", volume: 0.01 });
  await page.getByRole("button", { name: "Open the analysis panel" }).click();
  await page.getByRole("tab", { name: /^Positions/ }).click();
  const row = (symbol: string) => page.locator("[data-ticket]", { hasText: symbol }).locator(".row-symbol").first();
  await row("BTCUSD").click();
  await button("Buy, 1 click").click();
  await page.getByText("The active chart has just changed to BTCUSD. Click Buy once more to send.").waitFor();
  // A chart beside it that was only zoomed is easily taken for the active one.
  await page.getByRole("group", { name: "Chart 2: XAUUSD" }).locator(".chart-surface").hover();
  await page.mouse.wheel(0, 100);
  await button("Buy, 1 click").click();
  await page.getByText("The active chart is BTCUSD. Click Buy once more to send.").waitFor();
  // Whoever clicks on a receipt that lies over a chart means that chart.
  const isActive = () => page.locator(".mk-frame[data-active]").getAttribute("aria-label");
  await page.getByRole("group", { name: "Chart 2: XAUUSD" }).locator(".chart-surface").click();
  expect(await isActive()).toContain("XAUUSD");
  await page
    .locator("[data-ticket]", { hasText: "BTCUSD" })
    .getByRole("button", { name: /CLOSE|TAKE/ })
    .click();
  await page.getByRole("dialog").getByRole("button").last().click();
  const receipt = page.locator("article.close-receipt", { hasText: "BTCUSD" });
  await receipt.locator("header").click({ position: { x: 5, y: 5 } });
  await expect.poll(isActive).toContain("BTCUSD");
  await chooseCharts("1 chart, layout 1");
  await row("XAUUSD").click();
  expect(sent()).toBe(7);

  // The slip, and the stop of its position pulled out of the entry's line.
  await set(page, { oneClick: false });
  for (const { ticket } of [...terminal.account.positions.values()]) terminal.close(ticket);
  await button("Buy").dblclick({ delay: 100 });
  await sendSlip(page);
  await slipOf(page).getByText("Sent to the broker").waitFor();
  await page.keyboard.press("Escape");
  const [opened] = terminal.account.positions.keys();
  await page.locator(`[data-line="p${opened}"]`).waitFor({ state: "attached" });
  await page.getByRole("slider", { name: /stop loss/ }).focus();
  for (const key of ["Shift+ArrowDown", "Shift+ArrowDown", "Enter"]) await page.keyboard.press(key);
  await slipOf(page).getByRole("button", { name: "Yes, change it" }).click();
  await expect.poll(() => [...terminal.account.positions.values()].map(({ sl }) => sl)).toEqual([2348.2]);
  expect(sent()).toBe(9);
  await page.keyboard.press("Escape");

  // Clicks that wait end with Beast's mode.
  await set(page, { quickBeast: true });
  terminal.fault("trade", { delay: 2000, match: isReal, times: 1 });
  await button("Buy, Beast").click({ clickCount: 3 });
  await expect.poll(sent).toBe(10);
  await set(page, { quickBeast: false });
  await strip.getByText(/2 cancelled/).waitFor();
  expect(sent()).toBe(10);

  // A lot that the user's own limit forbids leads to that limit, also with a drawing tool in hand.
  await page.keyboard.press("Alt+H");
  await page.getByText("Esc to cancel").waitFor();
  await page.getByRole("textbox", { name: "Lot for quick orders" }).fill("0,5");
  await button("Sell").click();
  await button("CHANGE LIMITS").click();
  await page.locator("[data-risk-lot]:focus").waitFor();
});

test("while clicks wait, closing the window asks, and after an end without a question the next start or page tells of them", async () => {
  const { dataDir, page, program, terminal } = await openRoad({ quickBeast: true, beastSeen: true });
  terminal.fault("trade", { delay: 60_000, match: isReal });
  await page.evaluate('location.hash = "/pasar"');
  await page.getByRole("button", { name: "Sell, Beast" }).click({ clickCount: 3 });
  await expect.poll(() => terminal.commands("trade").filter(({ params }) => isReal(params)).length).toBe(1);

  // Otherwise the test's own driver lets the window close.
  page.on("dialog", () => {});
  await page.waitForTimeout(300);
  await page.close({ runBeforeUnload: true });
  const question = page.getByRole("alertdialog", { name: "2 Beast clicks still waiting" });
  await question.getByRole("button", { name: "Keep it open" }).click();
  await question.waitFor({ state: "detached" });

  // The first of them has left.
  await program.stop();
  const next = await openProgram(dataDir);
  // What became of the first may be told at any time, before all else.
  const first = next.page.getByRole("alertdialog", { name: /SELL 0.01 XAUUSD/ });
  await next.page.addLocatorHandler(first, (box) => box.getByRole("button").last().click());
  const told = next.page.getByRole("alertdialog", { name: "2 clicks not sent" });
  await told.getByText("2 × SELL 0.01 XAUUSD").waitFor();
  await told.getByRole("button", { name: "Later" }).click();

  // The page alone is loaded anew.
  await terminalConnected(next.page);
  await next.page.evaluate('location.hash = "/pasar"');
  await next.page.getByRole("button", { name: "Buy, Beast" }).click({ clickCount: 3 });
  await next.page.waitForTimeout(300);
  await next.page.reload();
  await told.filter({ hasText: "2 × BUY 0.01 XAUUSD" }).getByRole("button", { name: "Later" }).click();
});

test("what wasn't closed, wasn't sent or isn't certain as the page was loaded anew is told by the next one at once", async () => {
  const { page, terminal } = await openRoad({ quickBeast: true, beastSeen: true, instantClose: true });
  const box = (name: string) => page.getByRole("alertdialog", { name });
  for (let n = 0; n < 3; n++) terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01 });
  await page.evaluate('location.hash = "/ringkasan"');
  const close = page.getByRole("button", { name: "Close now" });
  await expect.poll(() => close.count()).toBe(3);
  // The first has left, and MT5 is slow to tell of the others.
  terminal.fault("trade", { delay: 1000, match: isReal, times: 1 });
  const left = terminal.next("trade");
  await close.first().click();
  await left;
  const mend = terminal.fault("*", { delay: 3000 });
  await close.nth(1).click();
  await close.nth(2).click();
  // The browser's own "Reload" is held while something closes.
  await Promise.all([page.waitForEvent("load"), page.evaluate("location.reload()")]);
  mend();
  await slipOf(page).getByText("Sent to the broker").waitFor();
  await box("2 positions not closed").getByRole("button", { name: "Later" }).click();
  await slipOf(page).getByRole("button", { name: "Done" }).click();

  await page.evaluate('location.hash = "/pasar"');
  terminal.fault("trade", { drop: "after", match: isReal, times: 1 });
  await page.getByRole("button", { name: "Sell, Beast" }).click({ clickCount: 3 });
  await page
    .locator(".beast-strip")
    .getByText(/2 cancelled/)
    .waitFor();
  await page.waitForTimeout(300);
  await page.reload();
  await page
    .locator(".unsure-note")
    .getByText(/^Sell 0\.01 lot XAUUSD did go through/)
    .waitFor();
  await box("2 clicks not sent").getByText("2 × SELL 0.01 XAUUSD").waitFor();
});

test("who goes on clicking while the account changes sends nothing there before a pause", async () => {
  const beast = { beastSeen: true, quickBeast: true };
  const quickElsewhere = { "Zuvara-Demo:1002": beast };
  const settings = { onboardingDone: true, language: "en", dryRun: false, ...beast, quickElsewhere };
  const { dataDir, port } = await freshData(settings);
  const terminal = await openTerminal({ port, login: 1001 });
  const { page } = await openProgram(dataDir);
  await terminalConnected(page);
  const other = await openTerminal({ port, login: 1002 });
  await page.evaluate('location.hash = "/pasar"');
  const buy = page.getByRole("button", { name: "Buy, Beast" });
  await buy.click();
  const { x, y } = (await buy.boundingBox())!;
  const mouse = await page.context().newCDPSession(page);
  // Never waits for a window that is busy: that would be a pause.
  const click = () =>
    (["mousePressed", "mouseReleased"] as const).map((type) =>
      mouse.send("Input.dispatchMouseEvent", { type, x: x + 9, y: y + 9, button: "left", clickCount: 1 }),
    );
  await expect.poll(() => terminal.account.positions.size).toBe(1);

  // Of two terminals that were away the other comes back first, and its prices when the change is long over.
  for (const one of [other, terminal]) await one.offline();
  for (const command of ["symbol_info", "snapshot"]) other.fault(command, { delay: 4000 });
  await other.online();
  const end = Date.now() + 7000;
  while (Date.now() < end) {
    click();
    await page.waitForTimeout(150);
  }
  expect(other.account.positions.size).toBe(0);
  await page.getByRole("alertdialog").getByRole("button", { name: "Use 1002" }).click();
  await page.getByRole("alertdialog").waitFor({ state: "detached" });
  await page.waitForTimeout(1000);
  expect(other.account.positions.size).toBe(0);
  click();
  await expect.poll(() => other.account.positions.size).toBe(1);
});
