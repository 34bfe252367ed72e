/*
 * Drives the app's page through Playwright while one or two AIs call tools on the same app, and
 * checks whose input counts when both want the screen, the keyboard or an order at once. Every
 * test opens its own app with openRoad, joins its AIs through the data directory that this
 * returns, and then interleaves the user's keys and presses with tool calls. The order of those
 * steps is what is under test, so moving an await can empty a test of its meaning. Results are
 * read from the page and, where orders matter, from the terminal's account.
 */
import { expect, test } from "vitest";
import { PERMS_DEFAULT } from "../../shared/ai-presets.ts";
import type { UiMapAnswer } from "../../shared/ui-control.ts";
import { endpointFor } from "../../shim/endpoint.ts";
import { callTool, joinEndpoint, keyOf } from "../mcp-client.ts";
import { ask, joinAi, ORDER, openRoad, prepare, sendSlip, slipOf } from "./road.ts";

test("an AI's order waits until the user has answered their own slip, and another AI's", async () => {
  const { page, dataDir, terminal } = await openRoad({ quickOrderMode: "slip", oneClickOrders: false });
  const [manager, analyst] = [await joinAi(dataDir), await joinAi(dataDir)];
  await page.evaluate(`location.hash = "/order"`);
  // The user's own slip must be open before either AI prepares an order, or there would be nothing
  // for those orders to wait for.
  await page.getByRole("button", { name: /^Preview Market Buy/ }).click();
  const slip = slipOf(page);
  await slip.getByText("BUY MARKET 0.01 XAUUSD").waitFor();

  // This order sells, so its slip can't be mistaken for the user's own BUY of the same volume and
  // symbol.
  await prepare(manager, { ...ORDER, side: "SELL", sl: 2360, tp: 2330 });
  await prepare(analyst, { ...ORDER, sl: 2330 });
  // Reads the text once, without retrying, after both prepare calls have returned: the slip must
  // still show the user's order at that moment.
  expect(await slip.locator(".slip-order").textContent()).toBe("BUY MARKET 0.01 XAUUSD");
  await sendSlip(page);
  await slip.getByRole("button", { name: "Done" }).click();
  // The comparison is with the whole list, so it also fails if the prepared SELL has reached the
  // account.
  expect([...terminal.account.positions.values()].map(({ type }) => type)).toEqual(["BUY"]);

  await slip.getByText("SELL MARKET 0.01 XAUUSD").waitFor();
  await slip.getByText("Preview from AI “stranger”").waitFor();
  // Cancel answers the first AI's slip, and only then is it the second AI's turn.
  await slip.getByRole("button", { name: "Cancel" }).click();
  await slip.getByText("2,330.00").waitFor();
});

test("an AI's order waits while its user plans a grid, whose own slip Enter opens", async () => {
  const { page, dataDir } = await openRoad();
  const ai = await joinAi(dataDir);
  await page.evaluate(`location.hash = "/pasar"`);
  const toolbar = page.locator(".mk-toolbar", { hasText: "2,350.20" });
  await toolbar.getByRole("button", { name: "Grid", exact: true }).press("Enter");
  const count = page.getByLabel("Number of orders");
  await count.waitFor();
  // The call returns although no slip has opened; the work bar names the waiting order instead.
  await prepare(ai);
  await page.locator(".work-bar", { hasText: "An AI waits for your answer: BUY MARKET" }).waitFor();
  await count.fill("3");
  // Enter is pressed while the AI's market order waits. The heading with 3 orders proves that the
  // key went to the user's grid and carried the count just filled in.
  await count.press("Enter");
  await slipOf(page).getByRole("heading", { name: "Grid Buy Limit, 3 orders, XAUUSD" }).first().waitFor();
});

test("an AI doesn't take the user away from a form that they fill in", async () => {
  const { page, dataDir } = await openRoad({ aiUiPermissions: { ...PERMS_DEFAULT, alert: "ask" } });
  const ai = await joinAi(dataDir);
  // Works here because nothing has been typed yet. The same tool is refused below, once the field
  // holds unsaved input.
  await ask(ai, "open_screen", { screen: "pengaturan", tab: "order" });
  const limit = page.getByLabel("Max daily loss (USD)");
  // Types key by key and leaves the focus in the field, which the later keyboard.type relies on.
  await limit.pressSequentially("10");
  for (const [tool, args] of [
    ["open_screen", { screen: "pasar" }],
    ["set_chart_view", { symbol: "XAUUSD", timeframe: "H4" }],
  ] as const) {
    // callTool hands a refusal back as an answer with failed and text, where ask would reject, so
    // both can be checked in one match.
    expect(await callTool(ai, tool, args)).toMatchObject({
      failed: true,
      text: expect.stringContaining("using the app"),
    });
  }
  // Nor does its question take the keyboard.
  const asked = callTool(ai, "set_alert", { kind: "price_above", symbol: "XAUUSD", value: 2400 });
  // A locator is resolved anew at each use, so this one serves both the first question and the
  // second.
  const decline = page.locator(".ai-bar").getByRole("button", { name: "Decline" });
  await decline.waitFor();
  // Goes to whatever has the focus. The field held 10, so 100 shows that focus and caret stayed
  // there while the question appeared.
  await page.keyboard.type("0");
  expect(await limit.inputValue()).toBe("100");
  await decline.click();
  expect((await asked).text).toContain("the user declined");
  await page.locator(".ai-bar").getByText("Not done").waitFor();
  // Declining one question must not end the AI's session, as Stop does; the open_screen call at
  // the end of the test relies on that.
  expect(await page.locator(".ai-bar").innerText(), "it may go on").not.toContain("stopped");
  // The form still counts as unsaved, so the question has neither saved nor reset it.
  await page.getByText("These changes are not saved and not in force yet.").waitFor();

  // Nor from a button, where the next key would answer. F6 leads to it.
  await page.getByRole("button", { name: "Save risk limits" }).focus();
  const again = callTool(ai, "set_alert", { kind: "price_above", symbol: "XAUUSD", value: 2500 });
  await decline.waitFor();
  // Presses the focused Save button. Had the question taken the focus, this key would have
  // answered it and the saved message would not come.
  await page.keyboard.press("Enter");
  await page.getByText("Saved and in effect.").waitFor();
  // A trial click runs Playwright's checks without clicking, which proves that the question is
  // still open and can be answered after that Enter.
  await decline.click({ trial: true });
  for (const key of ["F6", "Tab", "Enter"]) await page.keyboard.press(key);
  expect((await again).text).toContain("the user declined");
  // The limits are saved now, so the call that was refused above goes through.
  await ask(ai, "open_screen", { screen: "pasar" });
});

test("an AI that fills in a field leaves the keyboard to the one in which its user writes", async () => {
  const { page, dataDir } = await openRoad();
  const ai = await joinAi(dataDir);
  await page.evaluate(`location.hash = "/order"`);
  const [stop, target] = [page.getByLabel("Stop loss"), page.getByLabel("Take profit")];
  await stop.pressSequentially("23");
  const { elements } = await ask<UiMapAnswer>(ai, "find_ui", { query: "Take profit" });
  await ask(ai, "ui_set_value", { ref: elements[0].ref, value: "2400" });
  // Completes 23 to 2310. If the AI's ui_set_value had moved the focus, these digits would have
  // ended up in Take profit.
  await page.keyboard.type("10");
  expect([await stop.inputValue(), await target.inputValue()]).toEqual(["2310", "2400"]);
});

test("what its user has typed and not sent no AI overwrites or saves as its own, also after another screen and a page that loads anew", async () => {
  const { page, dataDir } = await openRoad();
  const ai = await joinAi(dataDir);
  const note = page.getByRole("textbox", { name: "Note" });
  // Looks the field up for each call, so that no ref from before a screen change or a reload is
  // used again.
  const fillIn = async (value: string) => {
    const { elements } = await ask<UiMapAnswer>(ai, "find_ui", { query: "Note", role: "textbox" });
    await ask(ai, "ui_set_value", { ref: elements[0].ref, value });
  };
  await page.evaluate(`location.hash = "/jurnal"`);
  await fillIn("by an AI");
  // An AI may replace text that an AI put there; this passes so that the later refusal can only
  // come from the user's typing.
  await fillIn("by an AI, better");
  await note.fill("sold too early");
  await page.getByRole("textbox", { name: "Symbol" }).fill("XAUUSD");
  await expect(fillIn("lost")).rejects.toThrow("the user has typed");
  await page.evaluate(`location.hash = "/pasar"`);
  // Waits until the journal has really left the page. Without this, two quick hash changes might
  // never take the form down, and the test would not cover its return.
  await note.waitFor({ state: "detached" });
  await page.evaluate(`location.hash = "/jurnal"`);
  // The draft and the knowledge that the user wrote it must both outlive the page, since the next
  // fillIn is still refused.
  await page.reload();
  await note.waitFor();
  await expect(fillIn("lost")).rejects.toThrow("the user has typed");
  // Saved by its press, it would count as that AI's word.
  const { elements } = await ask<UiMapAnswer>(ai, "find_ui", { query: "Save note" });
  await expect(ask(ai, "ui_click", { ref: elements[0].ref })).rejects.toThrow("the user has typed");
  expect(await note.inputValue()).toBe("sold too early");

  // The user sends the form from another of its fields. The note is emptied some time after the
  // key, hence the poll.
  await page.getByRole("textbox", { name: "Tag" }).press("Enter");
  await expect.poll(() => note.inputValue()).toBe("");
  // The same words as the user's, but written by the AI this time. The next call may replace them,
  // so what counts is who wrote the text and not what it says.
  await fillIn("sold too early");
  await fillIn("the next one");
  expect(await note.inputValue()).toBe("the next one");
});

test("a figure that its user has typed into an order form is theirs until it was sent, also after a preview", async () => {
  const { page, dataDir } = await openRoad();
  const ai = await joinAi(dataDir);
  await page.evaluate(`location.hash = "/order"`);
  const stop = page.getByLabel("Stop loss");
  const fillIn = async (value: string) => {
    const { elements } = await ask<UiMapAnswer>(ai, "find_ui", { query: "Stop loss", role: "textbox" });
    await ask(ai, "ui_set_value", { ref: elements[0].ref, value });
  };
  await fillIn("2290");
  await fillIn("2300");
  // A step with an arrow key counts as the user's typing, just as a written digit does.
  await stop.press("ArrowUp");
  await expect(fillIn("2200")).rejects.toThrow("the user has typed");
  await stop.fill("2330");
  // Enter opens the preview, and Cancel then sends nothing. The refusal after it shows that a
  // preview alone doesn't release the figure.
  await stop.press("Enter");
  await slipOf(page).getByRole("button", { name: "Cancel" }).click();
  await slipOf(page).waitFor({ state: "detached" });
  await expect(fillIn("2200")).rejects.toThrow("the user has typed");
  expect(await stop.inputValue()).toBe("2330");

  await stop.press("Enter");
  await sendSlip(page);
  await slipOf(page).getByRole("button", { name: "Done" }).click();
  // The order was sent, so the field is free again. The check is that this call doesn't reject.
  await fillIn("2200");
});

test("an AI's slip under typing hands goes by the second Escape, and what was typed before it goes on", async () => {
  const { page, dataDir } = await openRoad();
  const ai = await joinAi(dataDir);
  const { keyboard } = page;
  await page.evaluate(`location.hash = "/order"`);
  const stop = page.getByLabel("Stop loss");
  await stop.pressSequentially("23");
  await prepare(ai);
  await slipOf(page).waitFor();
  // Both keys come while the slip is open. Neither may reach the form: the 0 must not be added to
  // 23, and Tab must not change the field to which the typing returns.
  for (const key of ["0", "Tab"]) await keyboard.press(key);
  await page.waitForTimeout(1000);
  await keyboard.press("Escape");
  await page.waitForTimeout(1000);
  // The first Escape may still belong to the typing, so it must leave the slip open; the pause
  // before this gives a wrong close time to show.
  expect(await slipOf(page).count()).toBe(1);
  await keyboard.press("Escape");
  await slipOf(page).waitFor({ state: "detached" });
  // Typed without a click on the field, so closing the slip must have given the focus back to it.
  await keyboard.type("4");
  // A look at another program.
  await page.evaluate(`
    dispatchEvent(new Event("blur"));
    document.activeElement.dispatchEvent(new FocusEvent("focusin", { bubbles: true }));
  `);
  // The value grows from 23 to 234 to 2340. Had the earlier 0 got through, it would read 23040.
  await keyboard.type("0");
  expect(await stop.inputValue()).toBe("2340");
});

test("where an AI's bar has moved the positions under the hand, a close at one press asks first", async () => {
  // With instantClose one press closes without a question, so the dialog awaited below is the
  // exception under test.
  const { page, dataDir, terminal } = await openRoad({ instantClose: true });
  const ai = await joinAi(dataDir);
  for (let n = 0; n < 2; n++) terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  const close = page.getByRole("button", { name: "Close" }).nth(1);
  await close.hover();
  // Sooner, it would ask because the positions have only just come.
  await page.waitForTimeout(3000);
  await ask(ai, "add_journal_note", { note: "Gold is calm" });
  await page.locator(".ai-bar").waitFor();
  // Presses where the pointer already rests. A locator's click would find the button at its new
  // place and so miss the case.
  await page.mouse.down();
  await page.mouse.up();
  await page.getByRole("dialog").getByText("It asks this time").waitFor();
  expect(terminal.account.positions.size).toBe(2);
});

test("a key or a press that wasn't meant for the question to a close, which an AI has opened, closes nothing", async () => {
  const { page, dataDir, terminal } = await openRoad();
  const ai = await joinAi(dataDir);
  const { positions } = terminal.account;
  // Expects an account without positions, since it takes the first key as the new one. Both calls
  // keep to that: the second comes after the poll has seen size 0.
  const askToClose = async () => {
    terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
    const position = new RegExp(`#${[...positions.keys()][0]}`);
    const close = page.getByRole("row", { name: position }).getByRole("button", { name: "Close", exact: true });
    await close.waitFor();
    const { elements } = await ask<UiMapAnswer>(ai, "find_ui", { query: "Close", role: "button" });
    // The search for Close can find other buttons too, so the one that belongs to a position is
    // picked by its kind.
    await ask(ai, "ui_click", { ref: elements.find(({ kind }) => kind === "position")?.ref });
  };
  const dialog = page.getByRole("dialog");
  await askToClose();
  await page.keyboard.press("Space");
  await page.keyboard.press("Enter");
  const yes = dialog.getByRole("button", { name: "CLOSE" });
  // Comes right after the dialog has opened, so it is held back with a message. The one position
  // left shows that Space and Enter did nothing either.
  await yes.click();
  await dialog.getByText("The screen changed as you clicked.").waitFor();
  expect(positions.size).toBe(1);
  // Once this pause is over, the same click on the same button counts and closes the position.
  await page.waitForTimeout(600);
  await yes.click();
  await expect.poll(() => positions.size).toBe(0);

  // What it prepares meanwhile doesn't come over the question, and its own key is meant for that.
  await askToClose();
  await prepare(ai);
  const note = page.locator(".work-bar", { hasText: "An AI waits for your answer: BUY MARKET" });
  await note.waitFor();
  const [bar, below, question] = await Promise.all(
    [page.locator(".ai-bar"), note, dialog].map((one) => one.boundingBox()),
  );
  // The AI's bar, the note on the waiting order and the question must stand one below the other
  // without overlapping, or one would hide what the user has to read.
  expect(below!.y).toBeGreaterThan(bar!.y + bar!.height);
  expect(question!.y).toBeGreaterThan(below!.y + below!.height);
  expect(await page.locator(".slip").count()).toBe(0);
  // The AI's own Enter answers the question it opened and not the order it prepared: the position
  // goes, and none is added.
  await ask(ai, "ui_key", { key: "Enter" });
  await expect.poll(() => positions.size).toBe(0);
});

test("a press that meets Buy or a close because an AI has changed the screen asks first; the next one is meant", async () => {
  const { page, dataDir, terminal } = await openRoad({ quickBeast: true, beastSeen: true, instantClose: true });
  const ai = await joinAi(dataDir);
  const { positions } = terminal.account;
  // Presses at the pointer's present place without aiming, as a hand does that was already on its
  // way.
  const press = async () => {
    await page.mouse.down();
    await page.mouse.up();
  };
  await page.evaluate(`location.hash = "/pasar"`);
  const buy = page.getByRole("button", { name: "Buy, Beast" });
  // Leaves the pointer where Buy stands. The user then changes the screen, and the AI's
  // open_screen brings the button back under the resting pointer.
  await buy.hover();
  await page.evaluate(`location.hash = "/ringkasan"`);
  // The program has just begun, which holds presses too.
  await page.waitForTimeout(3000);

  await ask(ai, "open_screen", { screen: "pasar" });
  await press();
  await page.getByText("The screen has just changed. Click Buy once more to send.").waitFor();
  expect(positions.size).toBe(0);
  // The pointer hasn't moved since, yet after this pause the second press is taken as meant and
  // sends the order.
  await page.waitForTimeout(900);
  await press();
  await expect.poll(() => positions.size).toBe(1);

  // Its slip takes one that comes right then, beside it or on it, and says so.
  const slip = slipOf(page);
  // Not awaited, so that the press can follow as soon as the slip shows and not only once the call
  // has returned.
  const prepared = prepare(ai);
  await slip.waitFor();
  await press();
  await prepared;
  await slip.getByText(/^(That click did nothing|You pressed just as this slip appeared)/).waitFor();
  expect(positions.size).toBe(1);
  await slip.getByRole("button", { name: "Cancel" }).click();
  await slip.waitFor({ state: "detached" });

  const close = page.locator(".positions-panel").getByRole("button", { name: /^CLOSE −/ });
  const toolbox = page.getByRole("button", { name: /Toolbox$/ }).first();
  await toolbox.click();
  await close.hover();
  // Measured while the toolbox is open. It is then closed, and the pointer waits 20 to the right
  // and 10 below the button's corner, so a button at 900, 700 would come up under 920, 710.
  const at = await close.boundingBox();
  await toolbox.click();
  await page.mouse.move(at!.x + 20, at!.y + 10);
  await page.waitForTimeout(3000);
  const { elements } = await ask<{ elements: { ref: string }[] }>(ai, "find_ui", { query: "Toolbox" });
  await ask(ai, "ui_click", { ref: elements[0].ref });
  await press();
  await page.getByRole("dialog").getByText("It asks this time").waitFor();
  expect(positions.size).toBe(1);
});

test("Escape stops an AI at work and closes a menu, but no form; of one that rests, it closes first what the user has open", async () => {
  // Only the alert permission differs from the defaults, so set_alert waits for an answer while
  // the screen tools run at once.
  const { page, dataDir } = await openRoad({ aiUiPermissions: { ...PERMS_DEFAULT, alert: "ask" } });
  const ai = await joinAi(dataDir);
  await ask(ai, "open_screen", { screen: "pasar" });
  await ask(ai, "set_chart_view", { timeframe: "H4" });
  const working = page.locator(".ai-bar").getByText("is operating ZUV");
  const dialog = page.getByRole("dialog");
  await page.waitForTimeout(3000);
  await page.getByRole("button", { name: /^Symbol:/ }).click();
  await dialog.waitFor();
  const hint = page.locator(".ai-bar kbd");
  // The bar's key hint goes while the user's own dialog is open, as Escape belongs to that dialog
  // then. It must come back after the dialog has closed.
  await hint.waitFor({ state: "hidden" });
  await page.keyboard.press("Escape");
  await dialog.waitFor({ state: "detached" });
  expect(await working.count()).toBe(1);
  await hint.waitFor();

  // An open question waits while its user closes what they have opened since.
  const asked = ask(ai, "set_alert", { kind: "price_above", symbol: "XAUUSD", value: 2400 });
  const allow = page.getByRole("button", { name: "Allow", exact: true });
  await allow.waitFor();
  await page.getByRole("button", { name: /^Symbol:/ }).click();
  await dialog.waitFor();
  await page.keyboard.press("Escape");
  await dialog.waitFor({ state: "detached" });
  // The pending call resolves only after this press, which shows that the Escape before it neither
  // declined the question nor stopped the AI.
  await allow.click();
  await asked;

  // A new call puts the AI back to work, so the Escape below stops it even with windows open,
  // unlike the one after the long pause.
  await ask(ai, "set_chart_view", { timeframe: "M5" });
  for (const name of ["Chart settings", "Template"]) await page.getByRole("button", { name, exact: true }).click();
  const menu = page.getByRole("dialog", { name: "Template" });
  await menu.waitFor();
  await page.keyboard.press("Escape");
  await working.waitFor({ state: "detached" });
  await menu.waitFor({ state: "detached" });
  // Two dialogs were open. The Template menu is gone, and the one that remains is the form with
  // the chart settings.
  expect(await dialog.count()).toBe(1);
});

test("the user's answer and stop are for the AI that the bar names, whatever another one tries meanwhile", async () => {
  const { page, dataDir } = await openRoad({ aiUiPermissions: { ...PERMS_DEFAULT, alert: "ask" } });
  // Joins with names of their own, because the bar's texts are how the test tells the two apart.
  const [careful, sloppy] = await Promise.all(
    ["careful", "sloppy"].map((name) => joinEndpoint(endpointFor(dataDir), keyOf(dataDir), "", name)),
  );
  const bar = page.locator(".ai-bar");
  const alert = { kind: "price_above", symbol: "XAUUSD", value: 2400 };
  const asked = callTool(careful, "set_alert", alert);
  await bar.getByText("AI “careful” wants to:").waitFor();
  // A note in the journal goes through while the other AI's question is open; the two tools tried
  // next are refused until it is answered.
  await ask(sloppy, "add_journal_note", { note: "sloppy's" });
  for (const [tool, args] of [
    ["set_chart_view", { timeframe: "H4" }],
    ["set_alert", { ...alert, value: 2500 }],
  ] as const) {
    await expect(ask(sloppy, tool, args)).rejects.toThrow("still being asked");
  }
  // Comparing the whole array fixes the number of bars and their order: the open question stands
  // above the offer to put back.
  expect(await bar.allInnerTexts()).toEqual([
    expect.stringContaining("AI “careful” wants to:"),
    expect.stringContaining("What AI “sloppy” changed can still be put back"),
  ]);

  // Stop also ends the call that still waits for its answer, and later calls by this AI are
  // refused. The other AI can then use the tool it was denied.
  await bar.getByRole("button", { name: "Stop" }).click();
  expect((await asked).text).toContain("the user stopped you");
  await expect(ask(careful, "set_alert", alert)).rejects.toThrow("the user stopped it");
  await ask(sloppy, "set_chart_view", { timeframe: "H4" });
  await bar.getByText("AI “sloppy” is operating ZUV").waitFor();
  // The other one's bar moves up under the second click.
  await bar.getByRole("button", { name: "Done" }).click({ position: { x: 8, y: 8 } });
  await bar.getByText("AI “careful” stopped").waitFor({ state: "detached" });
  // Makes the press below the second half of a double click, at the spot where the other AI's bar
  // now stands. It must not stop that AI.
  await page.waitForTimeout(200);
  await page.mouse.down();
  await page.mouse.up();
  expect(await bar.innerText()).toContain("AI “sloppy” is operating ZUV");
});

test("what AIs have changed can still be put back once the page has loaded anew, though both have the same name", async () => {
  const { page, dataDir } = await openRoad();
  // Both get the same name on purpose, so their changes can't be told apart by it.
  const join = () => joinEndpoint(endpointFor(dataDir), keyOf(dataDir), "", "Claude");
  const [first, second] = [await join(), await join()];
  await ask(first, "add_journal_note", { note: "Gold is calm" });
  await ask(second, "save_watchlist", { name: "Majors", symbols: ["EURUSD"] });
  const putBack = (name: string) => page.locator(".ai-bar").getByRole("button", { name });
  await putBack("Put back").nth(1).waitFor();
  // The page loads anew in the new language, so the same buttons are now found by their Indonesian
  // label. Two of them must be there again.
  await ask(second, "update_settings", { language: "id" });
  await putBack("Kembalikan").nth(1).waitFor();
  await putBack("Kembalikan").first().click();
  await page.getByText("Perubahan AI “Claude” dikembalikan: catatan jurnal").waitFor();
  // Only the first AI's note is gone; the watchlist saved by its namesake still counts 1.
  expect(await ask(first, "get_journal")).toEqual([]);
  expect(await ask(first, "list_watchlists")).toMatchObject({ count: 1 });

  // The page loads anew for the language that comes back, too, but not while its user reads what became of their press.
  await putBack("Kembalikan").click();
  // One press puts back both changes of the second AI. The message is still in Indonesian because
  // the page hasn't loaded anew yet.
  const result = page.getByText("Perubahan AI “Claude” dikembalikan: pengaturan, watchlist");
  await result.waitFor();
  await page.waitForTimeout(1000);
  expect(await result.isVisible()).toBe(true);
  // The pointer leaving its place lets the delayed reload go ahead, and the page comes back in
  // English.
  await page.mouse.move(0, 0);
  await page.locator("html[lang=en]").waitFor();
});

test("a press on Put back is for the AI that stood there when the hand came, or for none", async () => {
  const { page, dataDir } = await openRoad();
  const [careful, sloppy] = await Promise.all(
    ["careful", "sloppy"].map((name) => joinEndpoint(endpointFor(dataDir), keyOf(dataDir), "", name)),
  );
  const bar = page.locator(".ai-bar");
  for (const ai of [careful, sloppy]) await ask(ai, "add_journal_note", { note: "First" });
  await bar.filter({ hasText: "What AI “careful” changed" }).getByRole("button", { name: "Put back" }).hover();
  await page.waitForTimeout(1200);
  // This changes the bars while the pointer rests on the first AI's button, so the press may meet
  // the other one's.
  await ask(careful, "add_journal_note", { note: "Second" });
  await bar.getByText("What AI “sloppy” changed").waitFor();
  await page.mouse.down();
  await page.mouse.up();
  // That nothing happens can't be polled for, so this leaves a wrong undo time to take effect
  // before the count.
  await page.waitForTimeout(500);
  // One note from each AI and the second from careful make 3. Fewer would mean that the press had
  // put something back.
  expect(await ask(careful, "get_journal", {})).toHaveLength(3);
});
