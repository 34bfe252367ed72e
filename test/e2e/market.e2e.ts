/*
 * Drives the market screen in a browser page against a simulated terminal, and checks each result
 * on the page, in the terminal's account, or both. The first test runs one round of trading
 * several times over; its body stays the same while the row of the table supplies the mode and a
 * set of gestures, by mouse or by keys. The second follows menus, undo, Escape and a lost
 * connection. In both, steps build on what earlier ones left behind, so a step that is moved or
 * dropped changes the counts that later ones expect.
 */
import { readdirSync } from "node:fs";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { until } from "../harness.ts";
import { indonesianOn } from "../leak-scan.ts";
import { freshData } from "./data.ts";
import { drag, lower, spot } from "./on-chart.ts";
import { expectNoErrors, openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { slipOf } from "./road.ts";

/** Gold stands still, a little above its last candles so that there is room below it; the screen was last left on another symbol. */
async function openDesk(live: boolean) {
  const settings = { onboardingDone: true, language: "en", dryRun: !live, quickBeast: false, oneClick: true };
  const { dataDir, port } = await freshData(settings);
  const terminal = await openTerminal({ port });
  // One percent above the quote, as a whole number: 2400 would become 2424. The first test derives
  // a stop from it.
  const bid = Math.round(1.01 * terminal.market.quote(terminal.market.named("XAUUSD")).bid);
  terminal.setPrice("XAUUSD", bid, 20);
  const { page } = await openProgram(dataDir, { ZUV_SNAP_DIR: dataDir });
  await expectNoErrors(page);
  await terminalConnected(page);
  await page.setViewportSize({ width: 1280, height: 800 });
  // Written before either test follows the Market link. The first then looks for "Symbol: EURUSD",
  // and the second for a picture named after that symbol.
  await page.evaluate("localStorage['zuv.symbol'] = 'EURUSD'; localStorage['zuv.magnet'] = '0'");
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });
  return { dataDir, terminal, page, bid, button };
}

/**
 * Waits first, because Tab passes over a disabled control. A control that has the focus already
 * costs no press; one that isn't reached after 121 presses ends the test with its name instead of
 * going round forever.
 */
async function tabTo(control: Locator): Promise<void> {
  await until("the control", () => control.isEnabled());
  for (let presses = 0; !(await control.evaluate((element) => element.matches(":focus"))); presses++) {
    if (presses > 120) throw new Error(`Tab doesn't lead to ${control}`);
    await control.page().keyboard.press("Tab");
  }
}

const MOUSE = {
  press: (control: Locator) => control.click(),
  reach: (field: Locator) => field.click(),
  async drawLine(page: Page) {
    await page.getByRole("button", { name: /^Trend line/ }).click();
    await drag(page, await spot(page, 0.2, 0.4), await spot(page, 0.4, 0.3));
  },
  lower,
  /** From just under the price downwards. */
  async spanGrid(page: Page, y: number) {
    // Only x is a share of the chart. The y comes from the caller in page pixels, and the drag
    // ends 40 pixels below it.
    const [x] = await spot(page, 0.5, 0);
    await drag(page, [x, y], [x, y + 40]);
  },
};

/**
 * Typed after MOUSE, so the compiler asks for the same gestures here and the test can use either
 * set without knowing which it has.
 */
const KEYS: typeof MOUSE = {
  async press(control) {
    await tabTo(control);
    await control.page().keyboard.press("Enter");
  },
  reach: tabTo,
  // Draws by keys alone what need not be a trend line: the test counts drawings and doesn't ask
  // for their kind.
  async drawLine({ keyboard }) {
    for (const key of ["Alt+H", "Shift+ArrowUp", "Enter"]) await keyboard.press(key);
  },
  async lower(line) {
    await tabTo(line);
    // Enter stands for letting go of the mouse button: after it the test expects the slip, just as
    // after a drag.
    for (const key of ["Shift+ArrowDown", "Shift+ArrowDown", "Enter"]) await line.page().keyboard.press(key);
  },
  // The button, pressed by a key, has laid one out already.
  spanGrid: async () => {},
};

// The title takes the first two values of a row; the third is the set of gestures itself.
test.each([
  ["LIVE", "mouse", MOUSE],
  ["LIVE", "keys", KEYS],
  ["DRY_RUN", "mouse", MOUSE],
])("a trader's round in %s, by %s", async (mode, _by, hand) => {
  const live = mode === "LIVE";
  const { terminal, page, bid, button } = await openDesk(live);
  // Taken once and read again after later steps, so the checks rest on the terminal changing these
  // same collections.
  const { positions, orders } = terminal.account;
  const { press } = hand;
  // Selects what the field holds before typing, so that the new text replaces it and isn't added
  // to it.
  const type = async (field: Locator, text: string) => {
    await hand.reach(field);
    await page.keyboard.press("ControlOrMeta+A");
    await page.keyboard.type(text);
  };
  // Waits until the slip has gone, since the next step's slip is found by the same locator and
  // could be mistaken for this one.
  const confirmSlip = async () => {
    const slip = slipOf(page);
    await press(slip.getByRole("button", { name: live ? /^(Send|Yes)/ : /^Validate/ }));
    await press(slip.getByRole("button", { name: "Done" }));
    await slip.waitFor({ state: "detached" });
  };

  await press(page.getByRole("link", { name: "Market" }));
  await press(page.getByRole("button", { name: "Symbol: EURUSD" }));
  // The search has to find XAUUSD by a word that isn't part of its symbol.
  await type(page.getByRole("searchbox"), "gold");
  await press(page.locator(".symbol-picker-option", { hasText: "XAUUSD" }));
  await page.locator(".chart-legend", { hasText: "XAUUSD H1" }).waitFor();

  await press(button("Indicators"));
  await type(page.getByRole("searchbox"), "EMA");
  await press(page.locator(".study-entry[data-selected]").getByRole("button", { name: /^Add/ }));
  await press(page.getByRole("dialog").getByRole("button", { name: "Close" }));
  await page.locator(".study-row", { hasText: "EMA" }).waitFor();

  await hand.drawLine(page);
  await button("Drawings: 1").waitFor();

  await press(button("Buy, 1 click"));
  await page.locator(".mk-message", { hasText: live ? "Filled at" : "Simulation" }).waitFor();
  // A simulated order opens nothing, so the rest is tried on a position from before.
  if (!live) terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, magic: terminal.options.magic });
  const [position] = positions.values();
  // The list must match in length too, so this also rules out a second position, and a missing one
  // before its fields are used.
  expect([...positions.values()]).toMatchObject([{ type: "BUY", volume: 0.01 }]);
  // A path whose data begins with a move has a shape; the element alone would not show that the
  // mark was drawn.
  await page.locator('.chart-execs [data-side="BUY"][d^="M"]').waitFor();

  if (hand === MOUSE) await page.locator(".line-dot").hover({ force: true });
  await hand.lower(page.getByRole("slider", { name: /^Set stop loss/ }));
  await confirmSlip();
  // The slip was only validated, so the position has no stop yet. This gives it one to move: with
  // a bid of 2424, 0.997 of it is 2416.7, rounded to 2417.
  if (!live) position.sl = Math.round(0.997 * bid);
  const firstStop = position.sl;
  expect(firstStop).toBeGreaterThan(0);
  const stop = page.getByRole("slider", { name: /^Move SL/ }).first();
  await hand.lower(stop);
  // The second press of an unsteady hand falls where the line was let go, which is beside the slip by now.
  await page.locator(".slip").waitFor();
  if (hand === MOUSE) {
    await page.mouse.down();
    await page.mouse.up();
  }
  await confirmSlip();
  // One check for both modes: LIVE must have lowered the stop, while DRY_RUN must leave it equal,
  // which makes the comparison false.
  expect(position.sl < firstStop).toBe(live);

  // What was done last is no drawing.
  await page.keyboard.press("ControlOrMeta+Z");
  await page.locator(".mk-message", { hasText: "doesn't take back orders" }).waitFor();
  await button("Drawings: 1").waitFor();

  // The stop lies under the price, so its height on the page is a start for the grid below the
  // price. The round by keys ignores it.
  const underPrice = (await stop.boundingBox())!.y;
  await press(page.locator(".mk-toolbar").getByRole("button", { name: "Grid" }));
  await hand.spanGrid(page, underPrice);
  await type(page.getByLabel("Number of orders"), "5");
  await press(button("Review 5 orders"));
  await confirmSlip();
  expect(orders.size).toBe(live ? 5 : 0);

  await press(button("Open the analysis panel"));
  // Pressing the tab that is selected already brings the focus into the row of tabs, from where
  // the round by keys goes on with Home.
  await press(page.getByRole("tab", { selected: true }));
  if (hand === MOUSE) await page.getByRole("tab", { name: "Positions" }).click();
  else await page.keyboard.press("Home");
  await press(button(/^CLOSE ALL/));
  // Looked at while the close dialog is still open, so its words are on the page too; the language
  // was set to English.
  expect(await indonesianOn(page)).toEqual([]);
  await press(page.locator(".close-dialog").getByRole("button", { name: /^CLOSE/ }));
  await page.locator(".close-dialog").waitFor({ state: "detached" });
  // The position of the DRY_RUN round was opened in the terminal directly, and must outlive the
  // simulated close.
  expect(positions.size).toBe(live ? 0 : 1);
  expect(terminal.sent > 0).toBe(live);
});

test("the chart's menus and keys, one undo order, the chart alone, and its picture", async () => {
  const { dataDir, terminal, page, button } = await openDesk(true);
  const { keyboard } = page;
  const entry = (name: string | RegExp) => page.getByRole("menu").getByText(name);
  const studies = page.locator(".study-row");
  await page.getByRole("link", { name: "Market" }).click();
  // Has to stay clear of the drawings, because a right click on one opens the menu with Copy
  // instead of the chart's own.
  const emptyPlace = await spot(page, 0.91, 0.1);
  const chartMenu = () => page.mouse.click(...emptyPlace, { button: "right" });

  await keyboard.press("Alt+H");
  await page.mouse.click(...(await spot(page, 0.3, 0.3)));
  await button("Indicators").click();
  await keyboard.type("EMA");
  await keyboard.press("Enter");
  await button("Close").click();
  await page.mouse.click(...(await spot(page, 0.3, 0.3)), { button: "right" });
  await entry("Copy").click();
  await chartMenu();
  await entry(/^Paste horizontal line/).click();
  await button("Drawings: 2").waitFor();

  // The steps so far are the line, the indicator and the pasted line. They must go in reverse,
  // whether drawing or indicator: first the paste, then the EMA.
  await keyboard.press("ControlOrMeta+Z");
  await button("Drawings: 1").waitFor();
  expect(await studies.count()).toBe(1);
  await keyboard.press("ControlOrMeta+Z");
  await studies.waitFor({ state: "detached" });
  await button("Redo change").click();
  await chartMenu();
  await entry(/ 1 indicator/).click();
  // The paste was undone and not redone, so a step was still waiting here. Removing the indicator
  // is a new change and must drop it.
  expect(await button("Redo change").isDisabled()).toBe(true);
  await page.locator(".mk-message").getByRole("button").click();
  await studies.waitFor();

  // An alert comes back before anything that was drawn earlier goes.
  await chartMenu();
  await entry(/^Set an alert at/).click();
  await button("Create alert").click();
  const alert = page.getByRole("slider", { name: /^Alert / });
  await alert.press("Delete");
  await alert.waitFor({ state: "detached" });
  await keyboard.press("ControlOrMeta+Z");
  await alert.waitFor();
  await studies.waitFor();
  // Creating the alert is no step in this order, nor is the removal that the message took back.
  // The second undo therefore reaches the indicator, and the alert is still there to be deleted
  // below.
  await keyboard.press("ControlOrMeta+Z");
  await studies.waitFor({ state: "detached" });
  await alert.press("Delete");

  await keyboard.press("Alt+P");
  await page.mouse.click(...(await spot(page, 0.99, 0.5)), { button: "right" });
  // Asking for a checked entry makes the click a test as well: Alt+P must have chosen percent
  // before the menu opened.
  await page.getByRole("menuitemradio", { name: "Percent", checked: true }).click();

  await chartMenu();
  await entry(/limit 0.01 lot at/).click();
  await slipOf(page)
    .getByText(/limit 0.01 lot at/)
    .waitFor();
  await keyboard.press("Escape");

  // Escape ends what is in hand first.
  const frame = page.getByRole("link", { name: "Market" });
  await button(/^Chart only/).click();
  await keyboard.press("Alt+T");
  await keyboard.press("Escape");
  expect(await frame.isVisible()).toBe(false);
  await keyboard.press("Escape");
  await frame.waitFor();

  await button("Chart snapshot").click();
  await entry(/^Save/).click();
  await page.locator(".mk-message", { hasText: /saved/ }).waitFor();
  // The picture lands in the data folder because openDesk names that folder in ZUV_SNAP_DIR.
  expect(readdirSync(dataDir)).toContainEqual(expect.stringMatching(/^EURUSD_H1_\d{4}-\d\d-\d\d_\d{4}\.png$/));

  // A break leaves the chart as it is, and what is being written.
  const chart = (await page.locator(".chart-surface").elementHandle())!;
  await terminal.offline();
  await page.getByText("Disconnected").waitFor();
  // isDisabled answers at once without waiting, so the word "Disconnected" has to be awaited
  // first.
  expect(await button("Buy, 1 click").isDisabled()).toBe(true);
  await terminal.online();
  await until("the price", () => button("Buy, 1 click").isEnabled());
  await keyboard.press("Alt+A");
  await page.getByLabel("Alert name").fill("Breakout");
  await terminal.offline();
  await page.getByText("nothing can be sent").waitFor();
  await terminal.online();
  expect(await chart.evaluate((element) => element.isConnected)).toBe(true);
  expect(await page.getByLabel("Alert name").inputValue()).toBe("Breakout");
});
