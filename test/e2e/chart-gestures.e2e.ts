/*
 * Drives the chart with real mouse and key events and reads the result from what the page reports
 * in its told object or shows on screen. Positions are measured just before they are used, since
 * dragging and enlarging move the parts. Nearly every check polls, because the chart may settle
 * some time after the input. Within a test each gesture starts from the view the last one left, so
 * the returns to the home view between them matter.
 */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { openDevPage } from "./dev-page.ts";

/**
 * Turns the page's times into bars: a range 108000 long is 120 bars.
 */
const BAR = 900;

/** The plot's edges, in bars since 1970. */
async function edges(page: Page, chart = "range") {
  const { from, to } = await page.evaluate<{ from: number; to: number }>(`told.${chart}`);
  return { span: Math.round((to - from) / BAR), right: Math.round(to / BAR) };
}

/**
 * The element must be visible, as an invisible one has no box and the call would throw. The point
 * is that of the moment and is out of date once the layout changes.
 */
async function middleOf(element: Locator): Promise<[number, number]> {
  const { x, y, width, height } = (await element.boundingBox())!;
  return [x + width / 2, y + height / 2];
}

/** The hand rests before it lets go, so nothing is thrown. */
async function drag(page: Page, [x, y]: [number, number], dx: number, dy: number) {
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + dx, y + dy, { steps: 4 });
  await page.waitForTimeout(100);
  await page.mouse.up();
}

test("two charts are moved by mouse, wheel and keys, page back, and are read by keyboard", async () => {
  const page = await openDevPage("chart", "two,paged");
  const chart = page.locator(".chart").first();
  const button = (name: string) => chart.getByRole("button", { name, exact: true });
  const view = () => expect.poll(() => edges(page));
  const middle = await middleOf(chart);
  const home = await edges(page);
  // The width of one bar in pixels. A chart 1032 pixels wide leaves 960 after the 72 are taken
  // off, which makes 8 for each of 120 bars, so a pull of 40 bars would be 320 pixels.
  const slot = ((await chart.boundingBox())!.width - 72) / home.span;

  await drag(page, middle, 40 * slot, 0);
  // Pulling to the right shows older bars: the right edge goes back by 40 and the span stays. The
  // second chart must follow to the same edges.
  await view().toEqual({ span: 120, right: home.right - 40 });
  await expect.poll(() => edges(page, "second")).toEqual(await edges(page));
  await button("To latest").click();
  await view().toEqual(home);

  await page.mouse.move(...middle);
  await page.mouse.wheel(0, 300);
  // The wheel widens the span from 120 to 172 bars and holds the right edge; the pull on the time
  // axis then brings back 120.
  await view().toEqual({ ...home, span: 172 });
  await drag(page, await middleOf(chart.locator(".chart-time-axis")), 60, 0);
  await view().toEqual(home);

  // Scaling the price axis by hand ends the automatic scale, which is what brings up the Auto
  // button.
  await drag(page, await middleOf(chart.locator(".chart-price-axis")), 0, -200);
  await button("Auto").waitFor();
  // It covers no label of a line.
  const axis = (await chart.locator(".chart-price-axis").boundingBox())!;
  expect((await button("Auto").boundingBox())!.x).toBeGreaterThan(axis.x);
  // Four long pulls push the candles out of sight, so that "Show price" is offered. Pressing it
  // also returns to the automatic scale, and Auto goes.
  for (const _ of [1, 2, 3, 4]) await drag(page, [middle[0], 200], 0, 550);
  await button("Show price").click();
  await button("Auto").waitFor({ state: "detached" });

  // The click puts the keyboard on the chart; the keys after it would otherwise go elsewhere.
  await page.mouse.click(...middle);
  await page.keyboard.press("Escape");
  await page.keyboard.press("Shift+ArrowLeft");
  const spoken = chart.locator("[aria-live=polite]");
  const newest = await spoken.textContent();
  await page.keyboard.press("Shift+ArrowLeft");
  // The second step to the left must be read out with another text than the first.
  await expect.poll(() => spoken.textContent()).not.toBe(newest);

  for (const _ of [1, 2, 3, 4]) await page.keyboard.press("ArrowDown");
  await chart.getByRole("application", { name: /288 of 600 candles shown/ }).waitFor();
  await page.keyboard.press("Alt+KeyR");
  await view().toEqual(home);
});

test("panes, the baseline, news, executions and menus answer the hand", async () => {
  const page = await openDevPage("chart", "baseline,studies,marks");
  // The price axis is as high as the main plot, so its box serves as the measure.
  const plotHeight = async () => (await page.locator(".chart-price-axis").boundingBox())!.height;
  const before = await plotHeight();
  const grip = page.locator(".chart-grip", { hasText: "pane height" });
  await drag(page, await middleOf(grip.first()), 0, -40);
  await expect.poll(plotHeight).toBe(before - 40);

  await page.getByText("RSI 14").hover();
  await page.getByRole("button", { name: "Enlarge pane RSI 14" }).click();
  await expect.poll(plotHeight).toBe(160);
  expect(await grip.count()).toBe(0);
  // The button still has the focus, so Enter presses it again. The plot returns to the height set
  // by the drag, 40 less than at the start, and not to the first one.
  await page.keyboard.press("Enter");
  await expect.poll(plotHeight).toBe(before - 40);

  const baseline = page.getByRole("slider", { name: "Baseline" });
  await drag(page, await middleOf(baseline), 0, -900);
  await page.keyboard.press("ArrowDown");
  await expect.poll(() => baseline.getAttribute("aria-valuenow")).toBe("93");

  const news = page.getByRole("button", { name: /^2 news releases/ });
  await news.hover();
  await page.getByRole("status", { name: "News release" }).getByText("Core CPI").waitFor();
  await news.click();
  await page.getByRole("dialog").getByRole("link", { name: "Open Calendar" }).waitFor();
  await page.keyboard.press("Escape");
  // An open dialog could take the pointer, so it must be gone before the mouse goes to bare
  // coordinates.
  await page.getByRole("dialog").waitFor({ state: "detached" });

  const corner = (await page.locator(".chart").boundingBox())!;
  // The first two numbers of the path are its starting point, measured from the chart's corner:
  // "M120 80" gives 120 and 80. Adding the corner makes page coordinates, and 3 pixels up lands on
  // the mark. The pattern drops minus signs, so the point must lie inside the chart.
  const [x, y] = (await page.locator("[data-side=SELL]").getAttribute("d"))!.match(/[\d.]+/g)!.map(Number);
  await page.mouse.move(corner.x + x, corner.y + y - 3);
  await page.getByRole("tooltip").getByText("closing a position (+27.50)").waitFor();

  await page.mouse.move(700, 250);
  await page.getByRole("button", { name: /^Menu at price/ }).click();
  await page.mouse.click(700, 250, { button: "right" });
  // The plus button and the right click were used at the same height, so both must report the same
  // price.
  expect(await page.evaluate("told.place.price")).toBe(await page.evaluate("told.plus"));
  await page.getByRole("menuitem", { name: "Note" }).click();
  // The new note's field takes the focus by itself, which is how it is found here.
  await page.locator("input:focus").fill(" Range ");
  await page.keyboard.press("Enter");
  await page
    .getByRole("application", { name: /1 of your drawings/ })
    .getByText("Range")
    .waitFor();
});
