/*
 * Follows a user whom a limit has stopped, from the refusal to the field that can change it and
 * back to the order. The first test takes the three ways to order in turn (form, one click, Beast)
 * on one account, and the positions from the earlier parts count in the last. The second moves
 * between screens while levels are half typed, and checks which drafts survive and what ends them.
 * Both steer the page by its hash and wait for focus before they type.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { openRoad, sendSlip, slipOf } from "./road.ts";

declare const zuv: WindowApi;

const hashOf = (page: Page) => page.evaluate<string>("location.hash");
const limit = (page: Page, change: Partial<RiskLimits>) =>
  page.evaluate(async (it) => {
    // The change is laid over the limits now in force, so the others keep their values. A failed
    // read answers false, and the caller's expectation catches it.
    const now = await zuv.riskGet();
    return now.ok && (await zuv.riskSave({ ...now.data!, ...it })).ok;
  }, change);

test("an order that a limit refuses goes on where its user can do something about it", async () => {
  const { page, terminal } = await openRoad({ quickBeast: false });
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const slip = slipOf(page);
  // With 15 USD the buy with its stop at 2340 passes, while the sell with its stop at 2390 is
  // refused until the limit is raised to 50.
  expect(await limit(page, { max_risk_per_trade_usd: 15 })).toBe(true);

  // From the chart to the form for a stop loss, and back.
  await page.evaluate('location.hash = "/pasar"');
  await button("Buy").click();
  await slip.getByRole("button", { name: "Set a stop loss" }).click();
  // The keys go to whatever has focus, so typing before the field has it would lose the price.
  await page.locator("[name=sl]:focus").waitFor();
  await page.keyboard.type("2340");
  await button("Preview Market Buy 0.01 XAUUSD").click();
  await sendSlip(page);
  await slip.getByRole("button", { name: "Done" }).click();
  expect([...terminal.account.positions.values()]).toMatchObject([{ sl: 2340 }]);
  await expect.poll(() => hashOf(page)).toBe("#/pasar");

  // By one click, and refused once more in the form itself. A stop that is too far leads to the limit.
  await page.evaluate(() => zuv.saveSettings({ oneClick: true }));
  await button("Sell, 1 click").click();
  await button("Set a stop loss").click();
  await page.locator("[name=sl]:focus").waitFor();
  // The stop is still empty, so the form itself is refused this time and its slip offers the same
  // way out.
  await page.keyboard.press("Enter");
  await slip.getByRole("button", { name: "Set a stop loss" }).click();
  await page.locator("[name=sl]:focus").waitFor();
  await page.keyboard.type("2390");
  await page.keyboard.press("Enter");
  await slip.getByRole("button", { name: "Set risk limits" }).click();
  await page.locator("#limit-max_risk_per_trade_usd:focus").waitFor();
  await page.getByText("A new day begins at 04:00 WIB").first().waitFor();
  await page.keyboard.type("50");
  await page.keyboard.press("Enter");
  await page.getByText("Saved and in effect.").waitFor();
  await page.evaluate('location.hash = "/order"');
  // Nothing is typed again after the detour to the limits: the form still offers the sell.
  await button("Preview Market Sell 0.01 XAUUSD").click();
  await sendSlip(page);
  await slip.getByRole("button", { name: "Done" }).click();
  await expect.poll(() => hashOf(page)).toBe("#/pasar");

  // By Beast, to the limit that the account has of its own.
  await page.evaluate(async () => {
    const { activeAccount } = await zuv.getStatus();
    // The buy and the sell from above already make two entries, so the next order runs into this
    // limit.
    await zuv.riskAccountSave(activeAccount!, { max_assistant_entries: 2 });
    await zuv.saveSettings({ quickBeast: true, beastSeen: true });
  });
  await button("Buy, Beast").click();
  await page.locator(".beast-strip").getByText("failed").waitFor();
  await button("Set risk limits").click();
  // The account's own limit has an id that begins with "own-", unlike the general one above, which
  // begins with "limit-".
  await page.locator("[id^=own-max_assistant_entries]:focus").waitFor();
});

test("levels that are being typed are still there after another screen or a refusal", async () => {
  const { page, terminal } = await openRoad();
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, sl: 2300 });
  const show = (screen: string) => page.evaluate(`location.hash = "/${screen}"`);
  // Row and dialog edit the same position but keep separate drafts, which is why 2310 and 2320 can
  // both be found again below.
  const inRow = page.locator(".levels-form [name=sl]");
  const inDialog = page.locator(".levels-dialog [name=sl]");

  await show("ringkasan");
  await page.locator(`[data-ticket="${ticket}"]`).getByRole("button").first().click();
  await inRow.fill("2310");
  await show("pasar");
  const openDialog = async () => {
    await page.locator(`[data-line="p${ticket}:sl"] .line-name`).click({ button: "right" });
    await page.getByRole("menuitem", { name: "Change SL / TP…" }).click();
  };
  await openDialog();
  // An AI's question about its buttons names the position.
  await page.locator(`.levels-dialog[data-ai-about="Buy 0.01 lot XAUUSD #${ticket}"]`).waitFor();
  await inDialog.fill("2320");
  await show("ringkasan");
  expect(await inRow.inputValue()).toBe("2310");
  await show("pasar");
  expect(await inDialog.inputValue()).toBe("2320");

  // A stop that the broker wouldn't take can be mended, and only the dialog's user closes it.
  await inDialog.fill("2360");
  await page.keyboard.press("Enter");
  await slipOf(page).getByText("Cannot be processed").waitFor();
  // The slip is on top and goes first, and the draft under it must still read 2360. The second
  // Escape then closes the dialog.
  await page.keyboard.press("Escape");
  expect(await inDialog.inputValue()).toBe("2360");
  await page.keyboard.press("Escape");
  await show("ringkasan");
  await inRow.waitFor();
  await show("pasar");
  // The dialog belongs to a screen that is just being built again. Counting before the position's
  // line is there could give 0 merely for being early.
  await page.locator(`[data-line="p${ticket}"]`).waitFor({ state: "attached" });
  expect(await inDialog.count()).toBe(0);

  await openDialog();
  terminal.close(ticket);
  await page.locator(".levels-dialog").getByText("This position has closed.").waitFor();
});
