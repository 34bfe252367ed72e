/*
 * Drives two development pages from the keyboard and mouse to check how layers stack and whether a
 * slip can be read. The first test is one chain: each step starts from the focus and the open
 * layers that the step before it left, so steps can't be moved or dropped singly. The second test
 * measures geometry, with a script that runs inside the page and scrolls the slip itself.
 */
import { expect, test } from "vitest";
import { openDevPage } from "./dev-page.ts";

test("menus and keys run the same commands, and Escape closes one layer at a time", async () => {
  const page = await openDevPage("widgets");
  const focused = () => page.locator(":focus").innerText();
  const [menu, dialog, sound] = [page.getByRole("menu"), page.getByRole("dialog"), page.getByRole("switch")];

  await page.getByRole("button", { name: "Menu", exact: true }).click();
  await page.keyboard.press("ArrowDown");
  expect(await focused()).toContain("Switched on");
  await page.keyboard.press("Enter");
  // Enter runs the focused entry, and that one key has three results: the menu is gone, the switch
  // is off, and focus is back on the button that opened the menu.
  expect([await menu.count(), await sound.isChecked(), await focused()]).toEqual([0, false, "Menu"]);
  await page.keyboard.press("Shift+H");
  expect(await sound.isChecked()).toBe(true);

  await page.keyboard.press("Alt+A");
  await page.keyboard.press("Shift+H");
  expect(await sound.isChecked(), "keys rest behind a dialog").toBe(true);
  await dialog.getByRole("combobox").fill("U");
  await page.getByRole("listbox").waitFor();
  // Two layers are open here, the list of the combobox on top of the dialog. The first Escape may
  // take just the list, hence the counts 0 and 1.
  await page.keyboard.press("Escape");
  expect([await page.getByRole("listbox").count(), await dialog.count()]).toEqual([0, 1]);
  await page.keyboard.press("Escape");
  expect([await dialog.count(), await focused()]).toEqual([0, "Menu"]);

  await page.setViewportSize({ width: 800, height: 300 });
  // The click lies 80 pixels from the right edge and 20 from the bottom, so a menu that simply
  // opened down and to the right would leave the window.
  await page.mouse.click(720, 280, { button: "right" });
  const box = (await menu.boundingBox())!;
  expect([box.x + box.width <= 800, box.y + box.height <= 300], "a menu stays in the window").toEqual([true, true]);
  await page.mouse.click(100, 290);
  expect(await menu.count()).toBe(0);
});

/** The texts of the slip of which some part is covered wherever it is scrolled to. */
const UNREAD = `(() => {
  const sheet = document.querySelector(".slip");
  const scroller = [sheet, ...sheet.children].find((one) => one.scrollHeight > one.clientHeight);
  const texts = [...sheet.querySelectorAll(".slip-order, .slip-account, .slip-row, .slip-caution > li")];
  const read = new Set();
  for (let top = 0; top <= scroller.scrollHeight; top += 10) {
    scroller.scrollTop = top;
    for (const text of texts) {
      const { left, top, bottom } = text.getBoundingClientRect();
      if ([top + 2, bottom - 2].every((y) => text.contains(document.elementFromPoint(left + 2, y)))) read.add(text);
    }
  }
  return texts.filter((text) => !read.has(text)).map((text) => text.textContent);
})()`;

test("however low the window is, all of an order that can be sent can be read", async () => {
  const page = await openDevPage("slip");
  await page.getByRole("button", { name: "Naked" }).click();
  for (const [width, height] of [
    [480, 300],
    [640, 360],
    [853, 540],
  ]) {
    await page.setViewportSize({ width, height });
    // A trial click waits until the button could be clicked but doesn't click it, so the slip
    // stays open for the measurement.
    await page.getByRole("button", { name: "Send order" }).click({ trial: true });
    // A text counts as read once a single scroll position shows it at two points, 2 pixels inside
    // its top and its bottom edge. The names of those left over make the failure message.
    expect(await page.evaluate(UNREAD), `${width} × ${height}`).toEqual([]);
  }

  // What it can cost needs no scrolling, whatever speaks against it.
  await page.getByRole("dialog").getByRole("button", { name: "Cancel" }).click();
  await page.setViewportSize({ width: 600, height: 413 });
  await page.getByRole("button", { name: "Grid", exact: true }).click();
  await page.locator(".slip-caution").waitFor();
  const loss = (await page.locator(".slip-row .loss").boundingBox())!;
  expect(loss.y + loss.height).toBeLessThan((await page.locator(".slip-answers").boundingBox())!.y);
});
