/*
 * Drives the program's window from two sides at once, as the user through Playwright and as an AI
 * through its ui_ tools, and checks whose action counts when the two cross. Most scenarios start
 * an AI press without awaiting it, wait for the question in the overlay bar, change something as
 * the user, then answer and read how the press ended. What really happened is read from the
 * terminal's positions and orders or from the audit log. Each test opens its own program, but
 * within a test the later steps build on the state that the earlier ones left.
 */
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { AuditLog } from "../../core/store/audit.ts";
import { PERMS_DEFAULT } from "../../shared/ai-presets.ts";
import type { WindowApi } from "../../shared/api.ts";
import type { EditableSettings, UiPermissions } from "../../shared/settings.ts";
import type { UiActionAnswer, UiMapAnswer } from "../../shared/ui-control.ts";
import { until } from "../harness.ts";
import { ask, joinAi, openRoad, prepare, slipOf } from "./road.ts";

declare const zuv: WindowApi;

const NOT_FOR_AI = "this control is not for AI";
const set = (page: Page, patch: Partial<EditableSettings>) => page.evaluate((it) => zuv.saveSettings(it), patch);

/** The program, and an outside AI that finds the controls by their names. */
async function openWithAi(settings: object = {}) {
  // The caller's settings are spread last, so a test may override the cursor being off.
  const opened = await openRoad({ aiCursor: "off", ...settings });
  const ai = await joinAi(opened.dataDir);
  // A search may also bring headings and controls whose names merely resemble the query, so the
  // exact name is picked out here. While the control is missing or disabled the result is
  // undefined and the search is repeated.
  const refOf = (name: string) =>
    until(`"${name}" to be usable`, async () => {
      const { elements } = await ask<UiMapAnswer>(ai, "find_ui", { query: name });
      return elements.find((one) => one.name === name && one.role !== "heading" && !one.state?.disabled)?.ref;
    });
  // Each call looks the control up again, so the AI has just been shown its present state. Tests
  // about an outdated view take a ref early with refOf and pass it to the tool themselves.
  const act = async (tool: string, name: string, fields = {}) =>
    ask<UiActionAnswer>(ai, tool, { ref: await refOf(name), ...fields });
  // Starts from the defaults on each call, so an earlier permit doesn't add up with a later one:
  // order "never" followed by position "auto" leaves order at its default again.
  const permit = (perms: Partial<UiPermissions>) =>
    set(opened.page, { aiUiPermissions: { ...PERMS_DEFAULT, ...perms } });
  return { ...opened, ai, refOf, act, permit };
}

test("an order is that of whoever clicked, however late it leaves; one that waits for the user is the user's", async () => {
  const { page, terminal, dataDir, ai, act, permit } = await openWithAi({ beastSeen: true });
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  // Reads the log from disk afresh on each poll and lists the senders of executed orders, oldest
  // first. A row without a source counts as the user's, and refused orders are left out.
  const senders = () => {
    const log = new AuditLog(join(dataDir, "data", "audit.sqlite"), () => undefined);
    const rows = log.recent(100).filter(({ outcome }) => outcome === "executed");
    log.close();
    return rows.reverse().map(({ source }) => source ?? "user");
  };
  const sent = (...all: string[]) => expect.poll(senders).toEqual(all);
  await page.evaluate(`location.hash = "/pasar"`);

  // The AI's click waits in the queue behind the user's, and the user clicks again before it leaves.
  terminal.fault("trade", { delay: 3500, refuse: "Requote", times: 1 });
  // The terminal holds this order for 3.5 seconds and then refuses it. That keeps the queue
  // occupied long enough for two more clicks, and it is why three clicks leave just two senders,
  // mcp and then user.
  await button("Buy, Beast").click();
  const waiting = act("ui_click", "Buy, Beast");
  // The user's second click must come after the AI's has been queued, or the expected order of
  // senders would be left to chance.
  await page.getByText("1 waiting").first().waitFor();
  await button("Buy, Beast").click();
  // Its answer tells what came of the order, not just of the press.
  expect(await waiting).toMatchObject({ kind: "order", target: "Buy, Beast (button)", fate: "sent" });
  await sent("mcp", "user");
  // Once more, and it is told first what is there.
  expect(await act("ui_click", "Buy, Beast")).toMatchObject({ done: false, fate: "refused" });
  // The press before was refused because of what was already open; with the positions gone, the
  // next order meets no such answer.
  terminal.account.positions.clear();

  // The user takes over between the preview and the confirmation that the AI's key set off.
  await set(page, { quickBeast: false, oneClick: true });
  terminal.fault("trade", { delay: 2500, times: 1 });
  const pressing = act("ui_key", "Buy, 1 click", { key: "Enter" });
  await page.getByRole("button", { name: "Sending…" }).waitFor();
  // Shift changes nothing on the page but is genuine input from the user, which arrives while the
  // AI's order is still on its way. The order must stay the AI's all the same.
  await page.keyboard.press("Shift");
  expect(await pressing).toMatchObject({ target: "Buy, 1 click (button)", fate: "sent" });
  await sent("mcp", "user", "mcp");

  await set(page, { oneClick: false });
  // Without one-click trading, Buy opens a slip first. The AI opened this one itself, so it may
  // also send it; the slips in the loop below came about in other ways.
  await act("ui_click", "Buy");
  await act("ui_click", "Send order");
  await sent("mcp", "user", "mcp", "mcp");
  await act("ui_click", "Done");

  // Neither the user's own slip nor one that was offered to the user is the AI's to send.
  for (const open of [() => button("Buy").click(), () => prepare(ai)]) {
    await open();
    await expect(act("ui_click", "Send order")).rejects.toThrow(NOT_FOR_AI);
    await expect(act("ui_key", "Send order", { key: "Enter" })).rejects.toThrow(NOT_FOR_AI);
    // Without a ref the key goes to whatever has the focus. Putting the focus on the button by
    // hand shows that the refusal covers this way in as well.
    await button("Send order").focus();
    await expect(ask(ai, "ui_key", { key: "Enter" })).rejects.toThrow(NOT_FOR_AI);
    // The second slip may come under the press that put the first away: whoever has typed since presses anew.
    await page.keyboard.press("Shift");
    await button("Cancel").click();
    await slipOf(page).waitFor({ state: "detached" });
  }
  // Nor may it say no to one that was offered: its sender would be told that the user did.
  await prepare(ai);
  await expect(act("ui_click", "Cancel")).rejects.toThrow(NOT_FOR_AI);
  // Escape would dismiss the slip just as Cancel does. It is answered with done: false rather than
  // an error, and the slip is still there for the user's own Cancel on the next line.
  expect(await ask(ai, "ui_key", { key: "Escape" })).toMatchObject({ done: false });
  await button("Cancel").click();
  await slipOf(page).waitFor({ state: "detached" });
  await permit({ order: "never" });
  await expect(act("ui_click", "Buy")).rejects.toThrow("the user does not let AI use the order buttons");
  // Still the four orders from before the loop: none of the attempts since then has been executed.
  expect(senders()).toHaveLength(4);

  // What isn't an order is the AI's too: asked about once, and taken back with its work.
  await ask(ai, "open_screen", { screen: "jurnal" });
  await act("ui_set_value", "Note", { value: "Written by a click" });
  await permit({ journal: "ask" });
  const saving = act("ui_key", "Tag", { key: "Enter" });
  await page.locator("[data-ai-overlay]").getByRole("button", { name: "Allow" }).click();
  await saving;
  const note = page.getByRole("listitem").filter({ hasText: "Written by a click" });
  await note.waitFor();
  await page.locator("[data-ai-undo]").click();
  // Undo works through the program and takes a moment, so the journal is read through the AI's own
  // tool until the note has gone from it.
  await expect.poll(async () => JSON.stringify(await ask(ai, "get_journal"))).not.toContain("Written by a click");

  // A click that has the page loaded anew is answered, also by a page that never rests.
  await ask(ai, "open_screen", { screen: "pengaturan", tab: "tampil" });
  await page.evaluate("setInterval(() => { document.body.dataset.beat = Date.now() }, 10)");
  expect(await act("ui_click", "Indonesia")).toMatchObject({ done: true, kind: "language" });
});

test("a yes is for the order or position that the question named, and the user meets the lot that an AI has set", async () => {
  const { page, terminal, act, permit } = await openWithAi({ quickBeast: false, oneClick: true });
  const bar = page.locator("[data-ai-overlay]");
  const lot = page.getByLabel("Lot for quick orders");
  const buy = page.getByRole("button", { name: "Buy, 1 click" });
  const volumes = () => [...terminal.account.positions.values()].map(({ volume }) => volume);
  // Room for the 0.15 and 0.20 lot used below, so that no risk limit answers in place of the
  // checks that this test is about.
  await page.evaluate(async () => {
    const limits = await zuv.riskGet();
    if (limits.ok && limits.data) await zuv.riskSave({ ...limits.data, max_lot_per_order: 1 });
  });
  await page.evaluate(`location.hash = "/pasar"`);
  await buy.waitFor();
  const before = volumes();

  await act("ui_set_value", "Lot for quick orders", { value: "0.15" });
  // The click is the user's own, but the lot is one they didn't choose, so the first click only
  // tells them. Undo then puts the lot back to 0.01, and no position has been added.
  await buy.click();
  await page.getByText("An AI has set the lot to 0.15. Click Buy once more to send.").waitFor();
  await page.locator("[data-ai-undo]").click();
  await expect.poll(() => lot.inputValue()).toBe("0.01");
  expect(volumes()).toEqual(before);

  await permit({ order: "ask", position: "ask" });
  // Turns success and failure alike into a string. The press is left pending while the user acts,
  // and a rejection in that time is kept as text to compare later instead of surfacing as an
  // unhandled error.
  const buying = act("ui_click", "Buy, 1 click").then(() => "done", String);
  await bar.getByText("Click Buy, 1 click (0.01 lot XAUUSD, without SL)").waitFor();
  await bar.getByRole("button", { name: "Always let every AI use the order buttons" }).waitFor();
  // The question named 0.01 lot. With 0.20 in the field the same button would send something else,
  // so the yes that follows no longer covers it.
  await lot.fill("0.20");
  await bar.getByRole("button", { name: "Allow" }).click();
  expect(await buying).toContain("has changed since you last looked");
  expect(volumes()).toEqual(before);

  const { magic } = terminal.options;
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.02, magic });
  await page.evaluate("location.hash = '/ringkasan'");
  const closing = act("ui_click", "Close").then(() => "done", String);
  await bar.getByText(`Click Close (Buy 0.02 lot XAUUSD #${ticket})`).waitFor();
  terminal.close(ticket);
  // The row has to be gone before the yes is given, otherwise the button that the question named
  // might still be found.
  await page.locator(`[data-ticket="${ticket}"]`).waitFor({ state: "detached" });
  await bar.getByRole("button", { name: "Allow" }).click();
  expect(await closing).toContain("is not on screen any more");

  await page.evaluate(`location.hash = "/pasar"`);
  terminal.setPrice("XAUUSD", 4800, 20);
  const hold = () => terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.03 });
  // Three rounds of the same press, each with the change made under the question, the text that
  // the question must show, and the reason for not sending. Bid 4800 with a spread of 0.20 gives
  // the 4800.2 of the first round. Its price jump shows up as 4820.2 in the second, and the
  // position opened there is named in the third question, where nothing changes and the order goes
  // out.
  for (const [meanwhile, told, why] of [
    [() => terminal.setPrice("XAUUSD", 4820, 20), "the price is 4800.2 now", "since the user was asked"],
    [hold, "the price is 4820.2 now", "the user already has BUY 0.03 XAUUSD"],
    [() => {}, "You already have BUY 0.03 lot XAUUSD", undefined],
  ] as const) {
    const pressing = act("ui_click", "Buy, 1 click");
    await bar.getByText(told).waitFor();
    meanwhile();
    await bar.getByRole("button", { name: "Allow" }).click();
    // In the last round why is undefined, and so why_not must be undefined too, meaning that the
    // order was sent.
    expect((await pressing).why_not).toEqual(why && expect.stringContaining(why));
  }
  // The 0.03 is the position opened in the second round. The 0.2 is the one order that went
  // through, with the lot that the user typed earlier and that has stayed in the field.
  expect(volumes()).toEqual([...before, 0.03, 0.2]);
});

test("who wants to be asked about positions reads what each press does to them, and what closing brings by now", async () => {
  const { page, terminal, ai, act, permit } = await openWithAi({ instantCloseEvery: true });
  const { orders, positions } = terminal.account;
  const bar = page.locator("[data-ai-overlay]");
  // The question is matched as a whole, so a missing or extra detail in it fails the test before
  // Allow is pressed.
  const allow = async (pressing: Promise<UiActionAnswer>, question: string) => {
    await bar.getByText(question, { exact: true }).waitFor();
    await bar.getByRole("button", { name: "Allow" }).click();
    expect(await pressing).toMatchObject({ done: true, kind: "position" });
  };
  terminal.setPrice("XAUUSD", 4800, 20);
  // A buy limit at 4700 lies below the market at 4800 and so stays pending until it is cancelled.
  terminal.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 0.1, price: 4700, own: true });
  await permit({ position: "ask" });
  await page.evaluate(`location.hash = "/pasar"`);
  await page.getByRole("button", { name: "Show Toolbox" }).click();

  const menu = "Manage SL, TP and pending orders";
  await allow(act("ui_click", menu), `Click ${menu}`);
  const all = "Click Every pending order 1 (Cancel every pending order, all symbols)";
  await allow(act("ui_click", "Every pending order 1"), all);
  const cancelling = act("ui_click", "Yes, cancel it");
  // Matched loosely, just to know that the question is up. Only then does it mean something that
  // the order still exists.
  await bar.getByText("Click Yes, cancel it").waitFor();
  expect(orders.size).toBe(1);
  await allow(cancelling, "Click Yes, cancel it (Cancel 1 pending order, all symbols)");
  expect(orders.size).toBe(0);
  await act("ui_click", "Done");

  terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  terminal.setPrice("XAUUSD", 4920, 20);
  // The position was opened at the ask of 4800.2. At a bid of 4920, 0.1 lot of 100 ounces earns
  // (4920 − 4800.2) × 10 = 1,198.00.
  await page.getByRole("button", { name: /^CLOSE ALL .*\+1,198.00/ }).waitFor();
  const { elements } = await ask<UiMapAnswer>(ai, "find_ui", { query: "CLOSE ALL", role: "button" });
  // The button's name contains the running profit, so it is pressed by its ref instead of by a
  // name that may have changed meanwhile.
  const closing = ask<UiActionAnswer>(ai, "ui_click", { ref: elements[0].ref });
  await bar.getByText("Click CLOSE ALL +1,198.00 USD (Buy 0.10 lot XAUUSD").waitFor();
  // The open question follows the price: (4760 − 4800.2) × 10 = −402.00. The user thus says yes to
  // the present loss and not to the profit first shown, and the close goes ahead.
  terminal.setPrice("XAUUSD", 4760, 20);
  const [{ ticket }] = positions.values();
  await allow(closing, `Click CLOSE ALL −402.00 USD (Buy 0.10 lot XAUUSD #${ticket})`);
  expect(positions.size).toBe(0);
});

test("what its user declines in the bar, or stops before it is done, an AI doesn't do by a tool either", async () => {
  const { page, terminal, ai, act, refOf, permit } = await openWithAi({ quickBeast: false, oneClick: true });
  const { ticket } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.02, magic: terminal.options.magic });
  await permit({ order: "ask", position: "ask" });
  const bar = page.locator("[data-ai-overlay]");
  const decline = () => bar.getByRole("button", { name: "Decline" }).click();
  // Starts a press, waits for its question, and lets the user say no. By default that is the
  // Decline button; another way can be passed in, such as forbidding order buttons altogether
  // while the question is open, which has to count as a no as well.
  const declined = async (name: string, no: () => Promise<unknown> = decline) => {
    const clicking = act("ui_click", name).then(() => "done", String);
    await bar.getByRole("button", { name: "Allow" }).waitFor();
    await no();
    expect(await clicking).toContain("the user declined");
  };
  await page.evaluate("location.hash = '/ringkasan'");
  await declined("Close");
  // The tool would reach the same position by another route, so the refusal has to name the ticket
  // that the user has just kept open.
  await expect(ask(ai, "close_all_now")).rejects.toThrow(`closing or cancelling ${ticket} (that alone)`);
  await page.evaluate("location.hash = '/pasar'");
  await declined("Sell, 1 click", () => permit({ order: "never" }));
  const sell = { symbol: "XAUUSD", side: "SELL", volume: 0.01 };
  await expect(ask(ai, "quick_order", sell)).rejects.toThrow("XAUUSD waits for their yes");
  expect([...terminal.account.positions.keys()]).toEqual([ticket]);

  terminal.close(ticket);
  const other = terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.02, magic: terminal.options.magic });
  // With "auto" no question comes up, so the only chance for the user to stop the press is while
  // it waits for its turn.
  await permit({ position: "auto" });
  await page.evaluate("location.hash = '/ringkasan'");
  await page.getByRole("row", { name: "EURUSD" }).waitFor();
  const ref = await refOf("Close");
  // Turning the wheel marks the user as busy, which makes the AI's click wait. The ref was fetched
  // beforehand so that the click follows at once, before that state has worn off.
  await page.mouse.wheel(0, 1);
  const closing = ask(ai, "ui_click", { ref }).catch(String);
  await page.getByText("Waiting for you to finish").waitFor();
  await page.keyboard.press("Escape");
  expect(await closing).toContain("the user stopped it");
  await expect(ask(ai, "close_all_now")).rejects.toThrow(`closing or cancelling ${other.ticket} (that alone)`);
});

test("the user's Cancel in a question that an AI's press has opened, or their stop of that AI, holds for its tools, too", async () => {
  const { page, terminal, ai, act, permit } = await openWithAi();
  // The bar doesn't ask here, so the AI's press goes straight through and opens the program's own
  // dialog. It is the answer to that dialog that must bind the AI's tools.
  await permit({ position: "auto" });
  await page.evaluate("location.hash = '/ringkasan'");
  const answers = {
    EURUSD: () => page.getByRole("button", { name: "CANCEL" }).click(),
    XAUUSD: () => page.keyboard.press("Escape"),
  };
  // Each round has its own position, and the old one is closed and off the screen before the next
  // opens. The refusal can therefore name a single ticket, and "Close" can only mean the new one.
  for (const [symbol, answer] of Object.entries(answers)) {
    const { ticket } = terminal.open({ symbol, side: "BUY", volume: 0.02, magic: terminal.options.magic });
    await act("ui_click", "Close");
    await page.getByRole("dialog").waitFor();
    await answer();
    await page.getByRole("dialog").waitFor({ state: "detached" });
    await expect(ask(ai, "close_all_now")).rejects.toThrow(`closing or cancelling ${ticket} (that alone)`);
    terminal.close(ticket);
    await page.getByText(`#${ticket}`).waitFor({ state: "detached" });
  }
});

test("an AI presses for what it was told and what it has set itself, not for what its user has changed since", async () => {
  const { page, dataDir, terminal, ai, act, refOf } = await openWithAi({ beastSeen: true, instantCloseEvery: true });
  const { positions } = terminal.account;
  const lot = page.getByLabel("Lot for quick orders");
  await page.evaluate(async () => {
    const limits = await zuv.riskGet();
    if (limits.ok && limits.data) await zuv.riskSave({ ...limits.data, max_lot_per_order: 1 });
  });
  await page.evaluate(`location.hash = "/pasar"`);
  // Taken before the lot is changed and used throughout. It still works after the AI's own change
  // to 0.02, because the AI knows of that one, but not after the user's change to 0.20.
  const buy = await refOf("Buy, Beast");
  await act("ui_set_value", "Lot for quick orders", { value: "0.02" });
  expect(await ask(ai, "ui_click", { ref: buy })).toMatchObject({ done: true, about: "0.02 lot XAUUSD, without SL" });
  await expect.poll(() => [...positions.values()].map(({ volume }) => volume)).toEqual([0.02]);
  await lot.fill("0.20");
  const meansOther = "has changed since you last looked. Now it is 0.20 lot";
  await expect(ask(ai, "ui_click", { ref: buy })).rejects.toThrow(meansOther);
  // What another AI of the same name has seen, this one hasn't.
  await ask(await joinAi(dataDir), "find_ui", { query: "Buy, Beast" });
  await expect(ask(ai, "ui_click", { ref: buy })).rejects.toThrow(meansOther);

  terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.1, own: true });
  await page.getByRole("button", { name: "Show Toolbox" }).click();
  const symbols = page.getByLabel("Symbols shown");
  await symbols.selectOption("EURUSD");
  const closeAll = page.getByRole("button", { name: /^CLOSE ALL/ });
  const { elements } = await ask<UiMapAnswer>(ai, "find_ui", { query: "CLOSE ALL", role: "button" });
  expect(elements).toMatchObject([{ about: expect.stringContaining("0.10 lot EURUSD") }]);
  await symbols.selectOption("");
  // The ref was found while the list showed just the EURUSD position. With the list widened, the
  // same button would close the 0.02 lot of XAUUSD along with it.
  await expect(ask(ai, "ui_click", { ref: elements[0].ref })).rejects.toThrow("Now it is 2 positions");

  // The key was for the field, and the user has opened a question since.
  await act("ui_set_value", "Lot for quick orders", { value: "0.03" });
  await page
    .getByRole("row", { name: /EURUSD/ })
    .getByRole("button", { name: /^(CLOSE|TAKE CUAN) / })
    .click();
  await page.getByRole("dialog").waitFor();
  // Setting the lot left the keyboard in that field, and a key without a ref relies on that. The
  // focus has since moved to the dialog, where Enter might confirm a close that nobody asked for.
  await expect(ask(ai, "ui_key", { key: "Enter" })).rejects.toThrow("the keyboard is no longer where");
  await page.getByRole("dialog").getByRole("button", { name: "Cancel" }).click();
  expect(positions.size).toBe(2);

  // Nor does the user close more than they had the list show.
  await symbols.selectOption("EURUSD");
  // The pointer already rests on the button when the AI widens the list. Pressing the mouse
  // without moving it is what a user does who hasn't noticed the change, and it must lead to a
  // question instead of closing both positions.
  await closeAll.hover();
  await act("ui_select", "Symbols shown", { option: "All symbols" });
  await page.mouse.down();
  await page.mouse.up();
  await page.getByRole("dialog").getByText("It asks this time").waitFor();
  expect(positions.size).toBe(2);
});

test("what the user does while an AI asks them is theirs: no undo takes it back, and the yes isn't for it", async () => {
  const { page, terminal, act, permit } = await openWithAi();
  const bar = page.locator("[data-ai-overlay]");
  const allow = () => bar.getByRole("button", { name: "Allow" }).click();
  await page.evaluate(`location.hash = "/pasar"`);
  await permit({ chart: "ask", alert: "ask" });

  const clicking = act("ui_click", "M5");
  await bar.getByText("Click M5").waitFor();
  await page.keyboard.press("Alt+a");
  await page.getByRole("button", { name: "Create alert" }).click();
  await page.getByRole("button", { name: "Switch to the dark theme" }).click();
  await allow();
  await clicking;
  await page.locator("[data-ai-undo]").click();
  // The pattern ends right after "chart", so the undo may name nothing else. The dark theme and
  // the alert, both made by the user while the question was open, are checked to have stayed.
  await bar.getByText(/put back: chart$/).waitFor();
  expect((await page.evaluate(() => zuv.getSettings())).theme).toBe("dark");

  await page.evaluate(`location.hash = "/alert"`);
  await expect.poll(() => page.locator(".al-row").count()).toBe(1);
  const value = page.getByLabel("Value (price)");
  await value.fill("2400");
  const setting = act("ui_click", "Set alert").then(() => "done", String);
  await bar.getByText("Click Set alert").waitFor();
  // One more digit after the question appeared changes what Set alert would create, so the press
  // is dropped although the user then allows it.
  await value.press("0");
  await allow();
  expect(await setting).toContain("the user pressed something else");
  expect(terminal.expert.alerts.size).toBe(0);
});

/**
 * A set of controls laid over the page, with an allowed zone that has denied and confirmed buttons
 * inside. Browsers expose elements with an id as globals, which is how the scripts below reach
 * asking, far and sheet by name. "Buy Limit" stands before "Buy" so that a search by beginning
 * alone would pick the wrong option.
 */
const CONTROLS = `
<div data-ai="allow" style="position: fixed; inset: 80px; overflow: auto; background: white; z-index: 9">
  <input aria-label="Amount" type="number" max="100">
  <input aria-label="Fixed" readonly>
  <select aria-label="Sort"><option>Buy Limit</option><option>Buy</option><option disabled>Sell</option></select>
  <form><input aria-label="Free field"><button id="guarded" data-ai="deny">Guarded</button></form>
  <form><input aria-label="Other field"><button data-ai="confirm" data-ai-kind="risk">Risky</button></form>
  <div role="tablist">
    <button role="tab" aria-selected="true">First</button><button id="second" role="tab">Second</button>
    <button role="tab" data-ai="deny">Last</button>
  </div>
  <button id="asking" data-ai="confirm" data-ai-kind="alert">Switch 1</button>
  <button id="far" style="display: block; margin-top: 3000px">Far down</button>
</div>`;

test("each step of the way to a control holds: zones for keys, the question, what changes meanwhile, the stop", async () => {
  const { page, ai, act, refOf, permit } = await openWithAi();
  // The page keeps a record of its own in heard: the id of what was clicked, and any key whose
  // event was made by script. Returning false keeps the form buttons from submitting.
  await page.evaluate(`
    document.body.insertAdjacentHTML("beforeend", ${JSON.stringify(CONTROLS)});
    heard = [];
    document.body.lastElementChild.onclick = ({ target }) => { heard.push(target.id); return false };
    addEventListener("keydown", ({ key, isTrusted }) => isTrusted || heard.push(key));`);

  expect((await act("ui_set_value", "Amount", { value: "500" })).invalid).toContain("100");
  expect((await act("ui_set_value", "Amount", { value: "much" })).invalid).toContain("does not accept");
  // Case is ignored, and a full match wins over "Buy Limit", which comes earlier in the list. When
  // nothing matches in full, a beginning is enough, as "sec" for Second shows next.
  expect((await act("ui_select", "Sort", { option: "buy" })).state).toEqual({ value: "Buy" });
  expect((await act("ui_select", "First", { option: "sec" })).target).toBe("Second (tab)");
  await act("ui_key", "First", { key: "ArrowRight" });
  // What is asked for at once is done one after the other, in sight.
  await page.evaluate(`document.querySelector("[aria-label=Amount]").oninput = ({ target }) =>
    heard.push(target.value, document.querySelector(".ai-bar").innerText.includes("Filling in Amount"))`);
  // Both refs are fetched first, so that the two calls really go out together. Their order can
  // then be read from heard, where the value and the bar's text come before "far".
  const [amount, far] = [await refOf("Amount"), await refOf("Far down")];
  await Promise.all([ask(ai, "ui_set_value", { ref: amount, value: "7" }), ask(ai, "ui_click", { ref: far })]);
  expect(await page.evaluate("far.getBoundingClientRect().bottom < innerHeight")).toBe(true);
  // The last three rows are about where a key leads. ArrowLeft on the first tab goes round to the
  // last, which is denied, and Enter in a text field submits the form through its button. The key
  // is therefore judged by the rules of that button and not by those of the field.
  for (const [tool, name, fields, refusal] of [
    ["ui_set_value", "Fixed", { value: "1" }, "read-only"],
    ["ui_set_value", "Sort", { value: "1" }, "(it is a combobox)"],
    ["ui_select", "Sort", { option: "sell" }, 'the option "Sell" is disabled'],
    ["ui_select", "Sort", { option: "x" }, "the options are Buy Limit, Buy, Sell"],
    ["ui_select", "First", { option: "last" }, NOT_FOR_AI],
    ["ui_key", "First", { key: "ArrowLeft" }, NOT_FOR_AI],
    ["ui_key", "Free field", { key: "Enter" }, NOT_FOR_AI],
    ["ui_key", "Other field", { key: "Enter" }, "does not let AI change the risk limits"],
  ] as const) {
    await expect(act(tool, name, fields)).rejects.toThrow(refusal);
  }

  // The user allows what was asked; by then the control may be something else.
  await permit({ alert: "ask" });
  const bar = page.locator("[data-ai-overlay]");
  const modal = '<div id="sheet" role="dialog" aria-modal="true"></div>';
  // Each row changes the control under the question, then undoes the change. Disabled, covered or
  // renamed to Delete, it is no longer what was allowed. A name that differs merely in its number
  // still passes, and that last change isn't undone: the steps below look for Switch 2.
  for (const [change, back, outcome] of [
    ["asking.disabled = true", "asking.disabled = false", "is disabled now"],
    [`document.body.insertAdjacentHTML("beforeend", '${modal}')`, "sheet.remove()", "is covered"],
    ['asking.textContent = "Delete"', 'asking.textContent = "Switch 1"', "the screen changed"],
    ['asking.textContent = "Switch 2"', "", "done"],
  ]) {
    const clicking = act("ui_click", "Switch 1").then(() => "done", String);
    await bar.getByText("Click Switch 1").waitFor();
    await page.evaluate(change);
    await bar.getByRole("button", { name: "Allow" }).click();
    expect(await clicking).toContain(outcome);
    await page.evaluate(back);
  }

  // By the time of the yes the user is at work again.
  const clickedAt = act("ui_click", "Switch 2").then(() => Date.now());
  await bar.getByText("Click Switch 2").waitFor();
  await page.mouse.move(5, 5);
  await page.mouse.wheel(0, 1);
  const busyAt = Date.now();
  await bar.getByRole("button", { name: "Allow" }).click();
  // The yes is given right away, yet the click holds off until the user has been quiet for a
  // while, here more than 1.4 seconds after the wheel.
  expect((await clickedAt) - busyAt).toBeGreaterThan(1400);

  // An AI that is stopped while it waits for its turn with the user clicks nothing later.
  await page.mouse.move(5, 5);
  await page.mouse.wheel(0, 1);
  const stop = new AbortController();
  const click = { name: "ui_click", arguments: { ref: await refOf("Far down") } };
  // Called on the client directly because the abort signal has to be handed over with the request.
  const clicking = ai.callTool(click, undefined, { signal: stop.signal }).catch(String);
  await bar.getByText("Waiting for you to finish").waitFor();
  stop.abort();
  await clicking;
  await page.locator(".ai-bar").waitFor({ state: "detached" });

  const ref = await refOf("Switch 2");
  const asked = ask(ai, "ui_click", { ref }).catch(String);
  await bar.getByText("Click Switch 2").waitFor();
  // Nothing else is done under the question, nor can it be answered in the user's place.
  await expect(act("ui_key", "Amount", { key: "Escape" })).rejects.toThrow("still being asked");
  await bar.getByText("Click Switch 2").waitFor();
  await page.keyboard.press("Escape");
  expect(await asked).toContain("the user stopped you while they were being asked, so it was not done: Click Switch 2");
  // The stop outlasts the press that it interrupted: the next one is refused as well, without any
  // question.
  await expect(act("ui_click", "Far down")).rejects.toThrow("the user stopped it");
  // "second" is the tab that was selected, "7" and true come from the Amount field while the bar
  // announced it, "far" is the single click that was carried out there, and "asking" stands for
  // the two allowed presses of the switch. No key appears, so the AI's keys arrived as trusted
  // input, and neither the aborted nor the stopped clicks left a trace.
  expect(await page.evaluate("heard")).toEqual(["second", "7", true, "far", "asking", "asking"]);
});
