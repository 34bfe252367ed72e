/*
 * Trades with the keyboard alone and checks three things: that results are announced, that the
 * focus stays where its user expects it, and that a stray Enter sends nothing. The terminal's own
 * count of orders and its positions are the proof, since a message could be wrong. Many steps
 * press a key once too often on purpose, then leave the control and come back to show that a
 * deliberate press still works. The last tests look at high contrast and at a terminal that opens
 * while its user is about to type.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { installCli } from "../../sim/cli/install.ts";
import { unixTest } from "../platform.ts";
import { shellHome, shows } from "../terminal-home.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { openRoad, sendSlip, slipOf } from "./road.ts";

declare const zuv: WindowApi;

test("who trades by the keyboard hears what became of it, keeps their place, and sends nothing by a key too many", async () => {
  const { page, terminal } = await openRoad({ instantClose: false });
  const { keyboard } = page;
  const { positions } = terminal.account;
  // Screen readers read out what appears in an element of the role status, so a text found here is
  // one that is heard.
  const said = (text: string | RegExp) => page.getByRole("status").filter({ hasText: text });
  const focused = page.locator(":focus");
  /** Longer than a double press takes. */
  const rest = () => page.waitForTimeout(600);
  for (let n = 0; n < 3; n++) terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });

  // The second half of a double press doesn't answer what the first asked.
  await page.getByRole("button", { name: "Close", exact: true }).first().focus();
  await keyboard.press("Enter");
  await keyboard.press("Enter");
  const yes = page.getByRole("dialog").getByRole("button", { name: "CLOSE", exact: true });
  await yes.waitFor();
  await rest();
  // Three are still open: the second Enter came too soon for the question. The next one, after the
  // rest, closes.
  expect(positions.size).toBe(3);
  await keyboard.press("Enter");
  await expect.poll(() => page.locator("tr[data-ticket]").count()).toBe(2);
  await keyboard.press("Tab");
  // The button that had the focus went with its row. One Tab must lead on from that place in the
  // table, not from the top of the page.
  expect(await focused.evaluate((button) => button.closest("tr")?.rowIndex)).toBe(1);

  await page.evaluate('location.hash = "/pengaturan/order"');
  await page.getByRole("button", { name: "Back to simulation" }).press("Enter");
  await said("nothing is sent").waitFor();
  await rest();
  // Pressed on whatever has the focus. That the question about LIVE comes up shows that the focus
  // stayed on the button while its meaning changed.
  await keyboard.press("Enter");
  await page.getByRole("alert").getByRole("button", { name: "Enable LIVE" }).press("Enter");
  await said("every order really goes to the broker").waitFor();
  expect(await focused.textContent()).toBe("Back to simulation");

  await page.evaluate('location.hash = "/order"');
  // The types stand in two columns.
  await page.getByRole("radio", { name: "Market Buy" }).press("ArrowDown");
  await page.getByRole("radio", { name: "Buy Limit" }).and(focused).waitFor();
  await page.getByLabel("Lot", { exact: true }).press("Enter");
  // The second of delay keeps "Sending…" up long enough to be seen.
  const answer = terminal.fault("trade", { delay: 1000, match: ({ dry }) => dry === "0" });
  await sendSlip(page);
  await said("Sending…").waitFor();
  await page.locator(".slip:focus").waitFor();
  await said(/Sent to the broker.*0\.01 lots filled at 2,350\.20/).waitFor();
  answer();
  await keyboard.press("Escape");

  // An Enter after the PIN is a habit.
  await page.evaluate(() => zuv.pinSet("482915"));
  await page.getByLabel("Lot", { exact: true }).press("Enter");
  await slipOf(page).locator(".slip-send:not(:disabled, [aria-disabled])").focus();
  // This copies the number as it is now, unlike positions above, which is the terminal's own map
  // and changes with it.
  const { sent } = terminal;
  await keyboard.press("Control+l");
  await page.getByRole("dialog", { name: "ZUV is locked" }).waitFor();
  await keyboard.type("482915");
  // Before the lock the focus was on Send. It comes back to the slip as a whole, so the Enter that
  // follows has nothing to press.
  await page.locator(".slip:focus").waitFor();
  await keyboard.press("Enter");
  await keyboard.press("Escape");
  expect(terminal.sent).toBe(sent);

  await page.evaluate(() => zuv.saveSettings({ quickBeast: true, beastSeen: true }));
  await page.evaluate('location.hash = "/pasar"');
  await page.getByRole("button", { name: "Buy, Beast" }).press("Enter");
  await said(/^1 sent\. Filled at 2,350\.20.* Buy 0\.01 XAUUSD #1/).waitFor();

  // Neither an Enter too many for a dialog nor one for a timeframe buys.
  const before = terminal.sent;
  const strayed = page.getByRole("alert").filter({ hasText: "That key may have been meant for something else" });
  await page.getByLabel("Lot for quick orders").focus();
  await keyboard.press("Tab");
  await keyboard.press("Alt+a");
  await page.getByLabel("Alert price").fill("2400");
  await keyboard.press("Enter");
  // The alert's dialog gives the focus back to the button that buys at one press, which is what
  // makes a further Enter dangerous.
  await page.getByRole("button", { name: "Buy, Beast" }).and(focused).waitFor();
  await keyboard.press("Enter");
  await strayed.waitFor();
  await keyboard.press("Shift+Tab");
  await keyboard.press("Tab");
  await keyboard.type("15");
  // This Enter takes the 15 as a timeframe. The next one is the one too many.
  await keyboard.press("Enter");
  await keyboard.press("Enter");
  await strayed.waitFor();
  expect(terminal.sent).toBe(before);
  // Going away and coming back with Tab shows that the button is meant, so the next Enter buys,
  // and just once.
  await keyboard.press("Shift+Tab");
  await keyboard.press("Tab");
  await keyboard.press("Enter");
  await expect.poll(() => terminal.sent).toBe(before + 1);

  // A lot above the limit is corrected after its Enter: that goes into the field, not to the chart.
  await keyboard.press("Shift+Tab");
  // Each \n is typed as an Enter. The first offers 0.02, which is refused, and the second 0.01,
  // which is taken.
  await keyboard.type("0.02\n0.01\n");
  // Once its lot is taken, the digits that follow are a timeframe again.
  await keyboard.type("5\n");
  await page.getByRole("radio", { name: "M5", checked: true }).waitFor();
  await keyboard.press("Tab");
  await keyboard.press("Enter");
  // Counted from the same start as above: one order after the return with Tab, and one with the
  // corrected lot.
  await expect.poll(() => terminal.sent).toBe(before + 2);

  terminal.brokerUp(false);
  await said("MT5 has lost its broker's server").waitFor();
});

test("the keyboard stays where it is in a question left open, and on the chart when a first stop was asked for", async () => {
  const { page, terminal } = await openRoad({ instantClose: false });
  const { keyboard } = page;
  const { positions } = terminal.account;
  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  // The page's clock is replaced before the question opens, so that its 11 seconds can be skipped
  // and needn't be waited for.
  await page.clock.install();
  await page.evaluate('location.hash = "/pasar"');
  await page.getByLabel(/^Set stop loss for BUY/).press("ArrowDown");
  await keyboard.press("Enter");
  await slipOf(page).waitFor();
  await keyboard.press("Escape");
  await page.locator(".chart-surface:focus").waitFor();

  await page.getByLabel(/^Close position/).press("Enter");
  const yes = page.getByRole("dialog").getByRole("button", { name: "CLOSE", exact: true });
  await yes.and(page.locator(":focus")).waitFor();
  await page.clock.fastForward(11_000);
  await keyboard.press("Enter");
  await page.getByRole("alert").filter({ hasText: "go to it again with Tab" }).waitFor();
  // After so long an Enter may be meant for something else, so it closes nothing. Leaving the
  // button and returning to it makes the next one count.
  expect(positions.size).toBe(1);
  for (const key of ["Shift+Tab", "Tab", "Enter"]) await keyboard.press(key);
  await expect.poll(() => positions.size).toBe(0);
});

/** Once its colour has changed, which takes a moment. */
const LOOK = `(async (toggle) => {
  await Promise.all(toggle.getAnimations().map(({ finished }) => finished));
  const { borderStyle, backgroundColor } = getComputedStyle(toggle);
  return [borderStyle, backgroundColor];
})(document.querySelector("[role=switch]"))`;

// With forced colours the browser puts the system's colours in place of the page's own. The border
// has to draw the switch, and on and off must still differ in what is computed.
test("in high contrast a switch is still there, and shows whether it is on", async () => {
  const { page } = await openRoad();
  await page.emulateMedia({ forcedColors: "active" });
  await page.evaluate('location.hash = "/pengaturan/notifikasi"');
  const toggle = page.getByRole("switch").first();
  const look = () => page.evaluate<string[]>(LOOK);
  await toggle.check();
  const on = await look();
  await toggle.uncheck();
  expect(on[0]).toBe("solid");
  expect(await look()).not.toEqual(on);
});

/** The program opens nothing by itself before its user has rested for so long. */
const RESTS_MS = 31_000;

unixTest(
  "a terminal that a scheduled task opens leaves the keyboard in the lot that its user is about to type",
  async () => {
    const { dataDir, port } = await freshData({ onboardingDone: true, language: "en" });
    await openTerminal({ port });
    const { bin, env } = shellHome(join(dataDir, "home"));
    installCli(bin, "claude", { steps: [{ say: "Gold is calm." }] });
    const { page } = await openProgram(dataDir, { ...env, ZUV_TASK_MS: "200" });
    await terminalConnected(page);
    await page.evaluate('location.hash = "/pasar"');
    const lot = page.getByLabel("Lot for quick orders");
    await lot.click();
    await page.waitForTimeout(RESTS_MS);
    await page.evaluate(async () => {
      // In 60 minutes the task would come long after the test. It is run_now that starts it, once
      // the user has rested.
      const made = await zuv.tool("schedule_task", { prompt: "Look at gold", in_minutes: 60 });
      if (!made.ok) throw new Error(made.error);
      return zuv.tool("update_task", { id: (made.data as { id: number }).id, run_now: true });
    });
    await shows(page, "Gold is calm.");
    // The field isn't clicked again: had the new terminal taken the focus, the digits would have
    // gone there.
    await page.keyboard.type("0.05");
    expect(await lot.inputValue()).toBe("0.05");
  },
);
