import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { openDevPage } from "./dev-page.ts";

/** What the chart has asked for since the last look; a move with its distance in prices. */
const asked = (page: Page) => page.evaluate<string[]>("asked.splice(0)");

async function middle(part: Locator) {
  const box = (await part.boundingBox())!;
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

async function pull(page: Page, part: Locator, dy: number) {
  const { x, y } = await middle(part);
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x, y + dy, { steps: 4 });
}

test("lines are moved, closed and chosen by pointer and keys, and only what was meant is asked for", async () => {
  const page = await openDevPage("lines");
  const line = (id: string) => page.locator(`[data-line="${id}"] .line-hit`);
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  const drag = async (part: Locator, dy: number, ...keys: string[]) => {
    await pull(page, part, dy);
    await press(...keys);
    await page.mouse.up();
  };

  // Two targets at one price are each taken by their half; a tremor and a drag given up ask for nothing.
  await drag(line("p1:tp"), 40);
  await drag(line("p3:tp"), -40);
  await drag(line("p1:sl"), 2);
  await drag(line("p1:sl"), 40, "Escape");
  await drag(line("a:7"), -20);
  // After the pointer the arrows are the chart's again; a pressed alert is still deleted by key.
  await press("ArrowUp", "Enter", "ArrowDown", "Delete");
  expect((await asked(page)).join()).toMatch(/^move p1:tp -[\d.]+,move p3:tp [\d.]+,move a:7 [\d.]+,delete a:7$/);
  await drag(line("p1:sl"), 2, "Escape");
  await press("ArrowUp", "Enter", "ArrowDown");

  const slider = page.locator('[data-line="p1:sl"] [role=slider]');
  const spoken = () => Promise.all(["aria-label", "aria-valuetext"].map((name) => slider.getAttribute(name)));
  await slider.focus();
  await press("ArrowUp");
  // Its new price, and what it comes to there.
  await expect.poll(spoken).toEqual(["Move SL", expect.stringMatching(/^[\d,.]+, −[\d.]+$/)]);
  await press("Shift+ArrowUp", "Alt+ArrowDown", "Enter", "Enter", "ArrowUp", "Escape", "Enter");
  await press("ArrowDown", "Tab", "Shift+Tab", "Enter");
  expect(await asked(page)).toEqual(["move p1:sl 1.09"]);

  // Taken by its label, a line goes as far as the hand does.
  const name = (await page.locator('[data-line="p1:sl"] .line-name').boundingBox())!;
  await page.mouse.move(name.x + name.width / 2, name.y + 2);
  await page.mouse.down();
  await page.mouse.move(name.x + name.width / 2, name.y + 7);
  await page.mouse.up();
  expect((await asked(page)).join()).toMatch(/^move p1:sl -[\d.]+$/);

  // The crosshair goes meanwhile: its price would be another one than the line's.
  const pointedTime = page.locator(".chart-legend > :last-child");
  await line("p1:sl").hover();
  await pointedTime.waitFor();
  await pull(page, line("p1:sl"), 40);
  await pointedTime.waitFor({ state: "hidden" });
  await press("Escape");
  await page.mouse.up();

  // A missing stop is pulled out of its entry.
  await line("p2").hover();
  await drag(page.getByLabel(/^Set stop loss for SELL/), -30);
  expect((await asked(page)).join()).toMatch(/^move p2:sl [\d.]+$/);

  // Of three entries in a heap, the one chosen is the one closed, and a double click closes no second.
  await page.getByLabel(/^3 entries close together/).click();
  await page.getByRole("dialog").getByRole("button", { name: "PICK" }).nth(1).click();
  const close = await middle(page.locator(".line-buttons[data-active] .line-close"));
  await page.mouse.move(close.x + 60, close.y - 8);
  await page.mouse.move(close.x, close.y, { steps: 6 });
  await page.mouse.dblclick(close.x, close.y, { delay: 40 });
  expect(await asked(page)).toEqual(["close p4"]);

  await line("o6:price").click({ button: "right" });
  await line("a:7").click({ button: "right" });
  await page.getByLabel(/^Delete alert/).click();
  await page.getByLabel(/^Alert XAUUSD/).press("Delete");
  await page.getByLabel(/^Team plan/).press("Enter");
  expect(await asked(page)).toEqual(["menu o6:price", "menu a:7", "delete a:7", "delete a:7", "team 8"]);

  // A press right after the chart was let go finds its line, where that lies now.
  await pull(page, page.locator(".chart-price-axis"), 60);
  await page.evaluate("new Promise(requestAnimationFrame)");
  await page.mouse.up();
  await drag(line("p1:sl"), 40);
  expect((await asked(page)).join()).toMatch(/^move p1:sl -[\d.]+$/);

  // A stop that the broker takes away or sets under the hand isn't left where it was let go.
  const handle = page.getByLabel(/^Set stop loss for SELL/).first();
  for (const [held, next, isBare] of [
    [line("p1:sl"), handle, true],
    [handle, slider, false],
  ] as const) {
    await line("p1").hover();
    await pull(page, held, 40);
    await page.evaluate(`isBare.set(${isBare})`);
    await page.mouse.up();
    await next.press("Enter");
    expect(await asked(page)).toEqual(["lost"]);
  }
});

test("in compact mode a trade is taken out of its group and put back, and short lines keep their buttons", async () => {
  const page = await openDevPage("lines", "compact");
  const group = page.getByLabel(/^BUY ×3 .* Open the list/);
  await group.press("Enter");
  await page.getByRole("dialog", { name: "Orders in group BUY" }).waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });

  await group.click();
  await page.getByRole("button", { name: "Show" }).last().click();
  await page.locator('[data-line="p5:sl"]').waitFor();
  await page.getByRole("button", { name: "Merge back into the group" }).click();
  await group.waitFor();

  const from = await middle(page.locator('[data-line="p2"] .line-hit'));
  await page.mouse.move(from.x, from.y);
  const close = await middle(page.locator(".line-buttons[data-active] .line-close"));
  await page.mouse.move(close.x, close.y, { steps: 20 });
  await page.mouse.click(close.x, close.y);
  expect(await asked(page)).toEqual(["close p2"]);
});
