/*
 * Runs the program in a real page against simulated terminals and checks on which account orders,
 * closes, drafts and automations land when the active account changes. A shared setup starts the
 * cent terminal, then the program, then the real terminal, so the tests begin on the cent account.
 * They change accounts on the user's behalf, or take terminals offline and back so that the
 * program changes by itself. What was traded is read from the simulated terminals, not from the
 * page. Presses right after a change are held for a while, so the waits in between matter.
 */
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { AutomationStore } from "../../core/automation/store.ts";
import { closeDb, openDb } from "../../core/store/db.ts";
import type { WindowApi } from "../../shared/api.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { type CliScript, installCli, PROGRAM } from "../../sim/cli/install.ts";
import type { SimulatedTerminal } from "../../sim/terminal/terminal.ts";
import { callTool } from "../mcp-client.ts";
import { unixTest } from "../platform.ts";
import { GOLD_PLAN, isOpening } from "../team-plan.ts";
import { agreeingTeam } from "../team-script.ts";
import { shellHome } from "../terminal-home.ts";
import { GOLD_BUY, goldWatch, reporting } from "../watch-plan.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { ask, joinAi } from "./road.ts";

/**
 * Exists in the page, not in the test's own process. Calls to it belong inside page.evaluate, and
 * values from the test are passed in as arguments, because a callback sent to the page doesn't
 * take its surrounding variables along.
 */
declare const zuv: WindowApi;

/**
 * The keys are the server and the login joined by a colon. They have to agree with the terminals
 * that openTwo starts, server Cent with login 1001 and server Real with login 1002.
 */
const [CENT, REAL] = ["Cent:1001", "Real:1002"];
const ONE_CLICK = { beastSeen: true, quickBeast: false, oneClick: true };
/** One-click was chosen on both accounts. */
const SETTINGS = {
  onboardingDone: true,
  language: "en",
  dryRun: false,
  ...ONE_CLICK,
  quickElsewhere: { [REAL]: ONE_CLICK },
};
/** Presses are held for a moment after a change of account. */
const HELD_MS = 2600;

/**
 * Keeps the order in which the terminal holds its positions. The tests compare whole lists, so an
 * order on the wrong account, one too many or a wrong lot all show.
 */
const lots = ({ account }: SimulatedTerminal) => [...account.positions.values()].map(({ volume }) => volume);
const statusOf = (page: Page) => page.evaluate(() => zuv.getStatus());

/** The program on the cent account, whose expert closes positions one by one, beside a real one. */
async function openTwo(settings: object = {}, script: CliScript = {}) {
  // A test's settings replace the defaults key by key and aren't merged deeper. Passing an empty
  // quickElsewhere therefore drops the one-click choice of the real account altogether.
  const { dataDir, port } = await freshData({ ...SETTINGS, ...settings });
  const cent = await openTerminal({ port, login: 1001, server: "Cent", ea: "1.20" });
  const { bin, env: shell } = shellHome(join(dataDir, "home"));
  const played = installCli(bin, "claude", script);
  const env = { ...shell, ZUV_TEAM_CLI: PROGRAM, ZUV_WATCH_CLI: PROGRAM, SIM_CLI_SCRIPT: played, ZUV_TASK_MS: "200" };
  const { page, program } = await openProgram(dataDir, env);
  await terminalConnected(page);
  await page.evaluate(async () => {
    // The limits are read first and written back whole, so that just these two change. Later steps
    // count on the cap of 1 lot: a lot of 10 is refused, and a looser limit is announced as 1 → 5.
    const { data } = (await zuv.riskGet()) as { data: RiskLimits };
    await zuv.riskSave({ ...data, max_lot_per_order: 1, max_assistant_entries: 20 });
  });
  // The real terminal starts once the cent one is connected, since the tests expect to begin with
  // the cent account active.
  const real = await openTerminal({ port, login: 1002, server: "Real", tradeMode: "real" });
  await expect.poll(async () => (await statusOf(page)).accounts.length).toBe(2);
  const show = async (key: string) => {
    await page.evaluate((key) => zuv.accountSetActive(key), key);
    await expect.poll(async () => (await statusOf(page)).activeAccount).toBe(key);
    // Without this wait a press that follows would fall into the time in which presses are held,
    // and a test would see that refusal instead of what it is about.
    await page.waitForTimeout(HELD_MS);
  };
  return { page, program, dataDir, store: join(dataDir, "data", "store.sqlite"), port, cent, real, show };
}

/** The cent account's expert doesn't tell whether that is a netting one. Two positions side by side show it. */
async function showHedging(page: Page, terminal: SimulatedTerminal) {
  // The list must show exactly two open positions, so this has to run before a test opens others
  // on that terminal. Both are closed again at the end, which leaves the account empty for the
  // comparisons that follow.
  const both = [1, 2].map(() => terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.01 }));
  const listed = () => page.evaluate((account) => zuv.tool("get_positions", { account }), CENT);
  await expect.poll(listed).toMatchObject({ data: { summary: { open_positions: 2 } } });
  for (const { ticket } of both) terminal.close(ticket);
}

/**
 * Tells that the program has left this account, not where it went. With more than one other
 * terminal online, a test that cares has to check the key itself.
 */
const isAway = (page: Page, key: string) => expect.poll(async () => (await statusOf(page)).activeAccount).not.toBe(key);

/** The user presses something while the program has made another account the active one. */
async function pressThere(page: Page) {
  // The notice has to be on the screen first: a key pressed before it would say nothing about the
  // new account. Shift types no text, so it leaves fields as they are.
  await page.getByText("The active account is now").waitFor();
  await page.keyboard.press("Shift");
}

/** Both terminals restart, and the real account is back first. */
async function restartBoth({ page, cent, real }: Awaited<ReturnType<typeof openTwo>>, isUsed = true) {
  // Both must be gone before one returns. If the cent terminal stayed online, the program would
  // have no reason to make the real account the active one.
  for (const one of [cent, real]) await one.offline();
  await real.online();
  await isAway(page, CENT);
  // The press decides where the program ends up. After it, the real account stays active when the
  // cent one returns; without it, the program goes back to the cent account by itself. The test of
  // waiting orders goes through both.
  if (isUsed) await pressThere(page);
  await cent.online();
}

test("what was typed, or begun, on one account stays there when its user looks at another", async () => {
  const { page, cent, real, show } = await openTwo({ instantClose: true });
  await showHedging(page, cent);
  await page.evaluate('location.hash = "/pasar"');
  const lot = page.getByRole("textbox", { name: "Lot for quick orders" });
  const buy = page.getByRole("button", { name: "Buy, 1 click" });
  // A decimal comma has to work like a point: the position that arrives is 0.03 lot.
  await lot.fill("0,03");
  await buy.click();
  await expect.poll(() => lots(cent)).toEqual([0.03]);
  await lot.fill("0.5");
  await lot.press("Escape");
  // Escape drops the 0.5 and brings back the 0.03 that the last order went out with.
  expect(await lot.inputValue()).toBe("0.03");
  // The 1 on the way to a lot that is refused doesn't come back in its place.
  for (const text of ["1", "10"]) await lot.fill(text);
  await buy.click();
  await page.getByText("Above the limit of 1.00 lot per order").waitFor();
  await show(REAL);
  await buy.click();
  // The real account has a lot of its own, still 0.01. Neither the 0.03 nor the refused 10 has
  // come along with the user.
  await expect.poll(() => lots(real)).toEqual([0.01]);
  await show(CENT);
  await buy.click();
  await expect.poll(() => lots(cent)).toEqual([0.03, 0.03]);
  await lot.fill("");
  await show(REAL);
  await show(CENT);
  // An emptied field isn't kept as a draft. On the return it shows 0.01, so a quick order has a
  // lot again.
  expect(await lot.inputValue()).toBe("0.01");
  await lot.fill("0,03");

  // Of four quick clicks one is on its way when the account changes, and none of the others goes out anywhere.
  await page.evaluate(() => zuv.saveSettings({ quickBeast: true }));
  // The delay keeps the first opening on its way for 1.5 seconds, so the other three clicks still
  // wait when the account changes. In the end one is sent and three are cancelled, and the cent
  // account goes from two positions of 0.03 to three.
  const mend = cent.fault("trade", { delay: 1500, match: isOpening });
  await page.getByRole("button", { name: "Buy, Beast" }).click({ clickCount: 4 });
  await show(REAL);
  await show(CENT);
  mend();
  const strip = page.locator(".beast-strip");
  await strip.getByText("1 sent").waitFor();
  expect(await strip.textContent()).toContain("3 cancelled");
  await strip.click();
  const dropped = page.locator(".beast-details li").getByText("Cancelled: the account or the screen was changed");
  expect(await dropped.count()).toBe(3);
  await page.keyboard.press("Escape");
  expect([lots(cent), lots(real)]).toEqual([[0.03, 0.03, 0.03], [0.01]]);

  // Half an order, half an alert and half a note.
  const stop = page.getByRole("textbox", { name: "Stop loss" });
  const note = page.getByRole("textbox", { name: "Note" });
  for (const [route, field, text] of [
    ["order", stop, "2340"],
    ["order", page.getByLabel("Maximum risk (USD)"), "40"],
    ["alert", page.getByLabel("Value (price)"), "2350"],
    ["jurnal", note, "Why I bought"],
  ] as const) {
    await page.evaluate(`location.hash = "/${route}"`);
    await field.fill(text);
    await show(REAL);
    // Both halves are needed. An empty field on the real account shows that the draft didn't
    // follow, and the text on the cent account shows that it was kept and not just cleared.
    expect(await field.inputValue()).toBe("");
    await show(CENT);
    expect(await field.inputValue()).toBe(text);
  }
  await page.evaluate('location.hash = "/pasar"');
  await page.locator(".mk-toolbar").getByRole("button", { name: "Grid", exact: true }).press("Enter");
  const grid = page.locator(".grid-card");
  await grid.getByLabel("Lot per order").fill("0.04");
  await show(REAL);
  // The open card belongs to the account as much as the lot in it does: it is gone on the real
  // account and comes back with 0.04 on the cent one.
  expect(await grid.count()).toBe(0);
  await show(CENT);
  expect(await grid.getByLabel("Lot per order").inputValue()).toBe("0.04");
  await grid.getByRole("button", { name: "Close grid" }).click();

  // A long run of closes, and its user leaves after the first. The receipt counts the broker's commission all the same.
  cent.options.commission = 7;
  // Five positions join the three of 0.03 lot from before, which makes the 8 that the cards and
  // the receipt have to count.
  for (let n = 0; n < 5; n++) cent.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  await page.evaluate('Object.assign(localStorage, { "zuv.mk.panel": "1", "zuv.mk.tab": "posisi" })');
  await page.evaluate('location.hash = "/pasar"');
  await expect.poll(() => page.locator(".entry-card").count()).toBe(8);
  // At 300 ms for each trade, eight closes one after another take about 2.4 seconds. That leaves
  // time to change the account after the first.
  cent.fault("trade", { delay: 300 });
  await page.locator(".close-shown-all").click();
  await page.locator(".close-dialog-cut").click({ delay: 50 });
  // Fewer than eight means that the run has begun. Changing the account sooner would test a run
  // that hadn't closed anything yet.
  await expect.poll(() => cent.account.positions.size).toBeLessThan(8);
  // Changes the account without show, whose wait would use up the rest of the run. No press
  // follows on the real account, so none is needed.
  await page.evaluate((key) => zuv.accountSetActive(key), REAL);
  await expect.poll(() => cent.account.positions.size, { timeout: 15_000 }).toBe(0);
  expect(real.account.positions.size).toBe(1);
  const receipt = page.locator(".close-receipt", { hasText: "8 closed" });
  await receipt.getByText("1001").waitFor();
  // The expected sum is taken from the broker's own deals. The filter leaves out EURUSD, which
  // showHedging opened and closed. The receipt is matched by the amount without its sign, to two
  // decimals.
  const made = cent.account.deals
    .filter(({ symbol }) => symbol === "XAUUSD")
    .map((deal) => deal.profit + deal.commission);
  const total = made.reduce((sum, one) => sum + one, 0);
  await receipt.locator(".close-receipt-amount", { hasText: Math.abs(total).toFixed(2) }).waitFor();
});

test("what sends or closes at one press was chosen for its own account, and asks on another", async () => {
  // Beast and instant closing are chosen for the cent account alone. The empty quickElsewhere
  // leaves the real one without a choice, so there the same buttons have to ask first.
  const beast = { quickBeast: true, oneClick: false, instantCloseEvery: true, quickElsewhere: {} };
  const { page, cent, real, show } = await openTwo(beast);
  await showHedging(page, cent);
  for (const one of [cent, real]) one.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, own: true });
  // The panel and its tab are stored before the route is opened, so that the screen finds them
  // when it starts.
  await page.evaluate('Object.assign(localStorage, { "zuv.mk.panel": "1", "zuv.mk.tab": "posisi" })');
  await page.evaluate('location.hash = "/pasar"');
  // The match must be exact, since a plain Buy would otherwise also find "Buy, Beast" and couldn't
  // show that the mode has changed.
  const buy = (mode: string) => page.getByRole("button", { name: `Buy${mode}`, exact: true });
  await show(REAL);
  await buy(", Beast").click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Use the confirmation slip" }).click();
  await buy("").waitFor();
  await page.locator(".close-shown-all").click();
  await page.locator(".close-dialog").getByRole("button", { name: "CANCEL" }).click();
  // The 0.1 was opened in the terminal itself, so it doesn't count as sent. A count of 0 means
  // that neither the Beast click nor the cancelled close got as far as the broker.
  expect([lots(real), real.sent]).toEqual([[0.1], 0]);

  await show(CENT);
  await buy(", Beast").click();
  // The second card is the 0.01 that was just bought, beside the 0.1 from the start. It appears
  // without any question, as Beast was chosen for this account.
  await page.locator(".entry-card").nth(1).waitFor();
  expect(lots(cent)).toEqual([0.1, 0.01]);
  // The second one has just come: sooner, the button would ask.
  await page.waitForTimeout(700);
  await page.locator(".close-shown-all").click();
  await expect.poll(() => lots(cent)).toEqual([]);
  expect(lots(real)).toEqual([0.1]);
});

test("an order pressed right after the choice of another account goes to neither", async () => {
  const { page, cent, real } = await openTwo();
  await page.evaluate('location.hash = "/pasar"');
  await expect.poll(() => page.getByRole("button", { name: "Buy, 1 click" }).isEnabled()).toBe(true);
  await page.getByRole("button", { name: /switch account/ }).click();
  // Both presses come before the main process can have answered the first.
  const pressed = [".account-option:not([aria-current])", ".quick-side[data-side=BUY]"];
  // Both clicks run in one script in the page. Two clicks by Playwright would each wait for their
  // button, and the change could be finished before the second.
  await page.evaluate(`for (const button of ${JSON.stringify(pressed)}) document.querySelector(button).click()`);
  // The question above the chart has gone with the account before.
  await page.locator(".close-receipt", { hasText: /This click on Buy .* sent nothing/ }).waitFor();
  await expect.poll(async () => (await statusOf(page)).activeAccount).toBe(REAL);
  expect([cent.sent, real.sent]).toEqual([0, 0]);
});

test("an account that came back first is named, and gets no order before its user has accepted it", async () => {
  const { page, cent, real } = await openTwo();
  await page.evaluate('location.hash = "/pasar"');
  const buy = page.getByRole("button", { name: "Buy, 1 click" });
  await buy.waitFor();
  // Gives the cent account a limit of its own. That is why the notice below can say that the
  // limits of 1001 don't hold on the account that took its place.
  await page.evaluate((key) => zuv.riskAccountSave(key, { max_daily_loss_usd: 50 }), CENT);
  for (const one of [cent, real]) await one.offline();
  await real.online();
  await page.getByText("The active account is now 1002.").waitFor();
  await page.getByText("The risk limits of 1001's own don't hold here.").waitFor();
  // Once the hold is over, the click can't be stopped by it any more. What stops it now is the
  // question, which is what this test is after.
  await page.waitForTimeout(HELD_MS);
  await buy.click();
  const question = page.getByRole("alertdialog", { name: "Send orders to account 1002?" });
  await question.waitFor();
  // The two keys differ as long as the user hasn't accepted the change: the program works on the
  // real account, while the last one chosen is still the cent one.
  expect(await statusOf(page)).toMatchObject({ activeAccount: REAL, chosenAccount: CENT });
  await question.getByRole("button", { name: "Cancel" }).click();

  // The team would trade there as well: it is asked over the case's own dialog.
  await page.evaluate('location.hash = "/tim"');
  await page.getByRole("button", { name: "New case" }).click();
  const teamCase = page.getByRole("dialog", { name: "New case" });
  await teamCase.getByRole("combobox").fill("XAUUSD");
  await teamCase.getByRole("textbox").last().fill("Buy a pullback");
  await teamCase.getByRole("button", { name: "Start case" }).click();
  await question.getByRole("button", { name: "Use 1002" }).click();
  await question.waitFor({ state: "detached" });
  await teamCase.getByRole("button", { name: "Cancel" }).click();
  await page.evaluate('location.hash = "/pasar"');
  // Accepting the account sends nothing by itself, neither the buy that raised the question at
  // first nor the team's case. The next click then goes out without a question, with the usual
  // 0.01.
  expect(lots(real)).toEqual([]);
  await buy.click();
  await expect.poll(() => lots(real)).toEqual([0.01]);
  expect(await page.getByText("The active account is now").count()).toBe(0);

  // Its terminal logs in to the other account, and the first one is removed.
  await real.offline();
  // The terminal is taken offline first, so that the account doesn't come back at once while it is
  // being removed.
  await page.evaluate((key) => zuv.accountForget(key), REAL);
  await cent.online();
  await expect.poll(async () => (await statusOf(page)).activeAccount).toBe(CENT);
  expect(lots(cent)).toEqual([]);
});

test("after a look at all accounts nobody is taken to mean the one before, and equal numbers are told apart", async () => {
  const { page, dataDir, port, cent } = await openTwo();
  cent.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });
  // A second login 1001, on another server. The number alone no longer tells the two apart, so the
  // buttons and the dialog must name the server as well.
  await openTerminal({ port, login: 1001, server: "Other" });
  await page.evaluate('location.hash = "/pasar"');
  const buy = page.getByRole("button", { name: "Buy, 1 click" });
  // A trial click waits until the button can be pressed but doesn't press it. It shows that the
  // button was ready before the look at all accounts, so the later refusal comes from that look.
  await buy.click({ trial: true });
  await page.evaluate('location.hash = "/semua-akun"');
  await page.getByRole("button", { name: "Open account 1001 @ Other" }).waitFor();
  const ai = await joinAi(dataDir);
  expect(await callTool(ai, "close_all_now")).toMatchObject({
    failed: true,
    text: expect.stringContaining("shows all accounts together"),
  });

  await page.evaluate('location.hash = "/pasar"');
  await buy.click();
  await page.getByText("The active account has just changed.").waitFor();
  expect(lots(cent)).toEqual([0.1]);
  await page.evaluate('location.hash = "/ringkasan"');
  await page.getByRole("button", { name: "Close", exact: true }).click();
  await page.getByRole("dialog").getByText("1001 @ Cent").waitFor();
});

test("the first thing that an AI asks for isn't done on an account to which its user has gone since it joined", async () => {
  const { dataDir, page, real, show } = await openTwo();
  real.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });
  // The AI joins while the cent account is active. Its first call comes after the change, and
  // closing all then would hit the real position, which the user didn't have on the screen when it
  // joined.
  const ai = await joinAi(dataDir);
  // The program hears of it a moment after the client has gone on.
  await page.waitForTimeout(500);
  await show(REAL);
  const text = expect.stringContaining("while you were working on");
  expect(await callTool(ai, "close_all_now")).toMatchObject({ failed: true, text });
  expect(lots(real)).toEqual([0.1]);
});

unixTest("nor does one that was started in the terminal just before that begin there", async () => {
  // The scripted program asks to close everything as its first step, without any call from the
  // test.
  const { page, real } = await openTwo({}, { steps: [{ call: "close_all_now" }] });
  real.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });
  const said = await page.evaluate(async (key) => {
    const { data } = (await zuv.termOpen(80, 24)) as { data: { id: number } };
    return new Promise<string>((resolve) => {
      let said = "";
      // The listener is set before the program starts, so no early output is missed. Text is added
      // up because it comes in pieces, and runs of white space become one space because the
      // terminal may break the sentence at its 80 columns.
      zuv.onTermData((_, text) => {
        said += text;
        if (said.includes("ready")) resolve(said.replace(/\s+/g, " "));
      });
      // The account changes as soon as the start has been answered, so the change falls between
      // the start and the program's first call.
      void zuv.termStart(data.id, "claude", "Look at my risk").then(() => zuv.accountSetActive(key));
    });
  }, REAL);
  expect(said).toContain("while you were working on");
  expect(lots(real)).toEqual([0.1]);
});

test("an account that the program made the active one leaves a note that is being written, and is accepted by picking it", async () => {
  const { page, cent, real } = await openTwo();
  for (const one of [cent, real]) await one.offline();
  await page.evaluate('location.hash = "/jurnal"');
  const written = page.getByRole("textbox", { name: "Note" });
  await written.pressSequentially("Bought too");
  await real.online();
  const note = page.getByText("The active account is now 1002.");
  await note.waitFor();
  // Typed into whatever has the focus, not into the field by name. The text is complete only if
  // the notice has neither taken the focus nor replaced the field.
  await page.keyboard.type(" early");
  expect(await written.inputValue()).toBe("Bought too early");
  await page.getByRole("button", { name: /switch account/ }).click();
  await page.locator(".account-option", { hasText: "1002" }).click();
  await note.waitFor({ state: "detached" });
  // Picking the account that is already active still matters: it makes it the chosen one too.
  // After that the field shows the real account's own, empty note.
  expect(await statusOf(page)).toMatchObject({ activeAccount: REAL, chosenAccount: REAL });
  await expect.poll(() => written.inputValue()).toBe("");
});

test("who types the PIN while the program has made another account the active one finds their own again", async () => {
  const { page, cent, real } = await openTwo();
  expect(await page.evaluate((pin) => zuv.pinSet(pin), "271828")).toEqual({ ok: true });
  await page.keyboard.press("Control+l");
  await page.getByRole("dialog", { name: "ZUV is locked" }).waitFor();
  for (const one of [cent, real]) await one.offline();
  await real.online();
  await isAway(page, CENT);
  // Typing a PIN also presses keys, but its user can't have read the notice behind the lock. It
  // mustn't count as accepting the real account, so the program goes back once the cent terminal
  // returns.
  await page.keyboard.type("271828");
  await page.keyboard.press("Enter");
  await page.getByText("The active account is now 1002.").waitFor();
  await cent.online();
  await expect.poll(async () => (await statusOf(page)).activeAccount).toBe(CENT);
});

test("the journal follows the switch to another account, whatever it has shown before", async () => {
  const { page, show } = await openTwo();
  await page.evaluate('location.hash = "/jurnal"');
  const choice = page.getByRole("combobox", { name: "Account" });
  await choice.selectOption("1002");
  await page.getByText("Will be saved for account 1002.").waitFor();
  await choice.selectOption("All accounts");
  await show(REAL);
  expect(await choice.inputValue()).toBe("");
  await page.getByText("Will be saved for account 1002.").waitFor();
  // Also where it was chosen at the earlier look at that account.
  await choice.selectOption("1001");
  await show(CENT);
  // On the return, the 1001 that was picked here earlier must not come back. A new note would
  // otherwise be saved for the cent account while the real one is on the screen.
  await show(REAL);
  expect(await choice.inputValue()).toBe("");
  await page.getByText("Will be saved for account 1002.").waitFor();
});

test("after the active account was removed, its user is asked which one to look at, and can stop all AIs before", async () => {
  const { page, port, cent } = await openTwo();
  // With a third terminal, two accounts are still online after the cent one is removed. The
  // program then has to ask, as it can't tell which of them is meant.
  await openTerminal({ port, login: 1003, server: "Other" });
  const order = { symbol: "XAUUSD", condition: "price_above", level: 9000, side: "BUY", volume: 0.01, sl: 8000 };
  await page.evaluate((order) => zuv.tool("set_conditional_order", order), { ...order, account: REAL });
  const team = () => page.evaluate(async () => (await zuv.getSettings()).team);
  // Both accounts are allowed for the team, so that the check after the removal can show that the
  // removed one is taken off this list and the other stays.
  const allowed = { ...(await team()), sendAccounts: [CENT, REAL] };
  await page.evaluate((team) => zuv.saveSettings({ team }), allowed);
  await cent.offline();
  await expect.poll(async () => (await statusOf(page)).bridge.online).toBe(2);
  await page.evaluate((key) => zuv.accountForget(key), CENT);
  await page.getByText("Which account do you want to look at?").waitFor();
  expect(await page.getByText("No EA is connected yet.").count()).toBe(0);
  expect(await team()).toMatchObject({ sendAccounts: [REAL] });
  // No account has been picked yet at this point. The waiting order of 1002 must be readable and
  // the AIs' orders must be pausable all the same, because they go on without a choice.
  await page.evaluate('location.hash = "/otomasi"');
  await page.getByText("Account 1002. SL 8000").waitFor();
  await page.evaluate('location.hash = "/pengaturan/ai/jeda"');
  await page.getByRole("button", { name: "Pause AI orders" }).click();
  await page.getByRole("button", { name: "Resume AI orders" }).waitFor();
  await page.evaluate('location.hash = "/ringkasan"');
  await page.getByRole("button", { name: "1002", exact: true }).click();
  await expect.poll(async () => (await statusOf(page)).chosenAccount).toBe(REAL);
  await page.getByRole("heading", { name: "Overview" }).waitFor();
});

test("the AIs of a watch and of the team trade on their own account, and no routine sets up another one's screen", async () => {
  const team = agreeingTeam({ ...GOLD_PLAN, risk_percent: 0.1, tps: [2010] });
  const opened = await openTwo(
    {},
    { briefs: { ...team.briefs, "market watcher": reporting({ findings: [GOLD_BUY] }) } },
  );
  const { page, store, cent, real, show } = opened;
  for (const one of [cent, real]) {
    // Both terminals get the same price, so the plan would fit on either. If the orders land on
    // the cent account alone, it isn't because the price was wrong on the other.
    one.setPrice("XAUUSD", 2000, 0);
  }
  await page.evaluate('location.hash = "/ringkasan"');
  // The watch, the routine and the team case are all set up while the cent account is active. Done
  // after the restart, they would belong to the real one.
  const begun = await page.evaluate(
    async (watch) => [
      await zuv.tool("save_watch", watch),
      await zuv.tool("save_routine", { name: "Morning", steps: [{ do: "screen", screen: "kalender" }] }),
      await zuv.tool("open_team_case", { symbol: "XAUUSD", request: "Buy a pullback" }),
    ],
    { name: "Gold", ...goldWatch(), every_min: 1440, enabled: true },
  );
  expect(begun).toMatchObject([{ ok: true }, { ok: true }, { ok: true }]);
  await restartBoth(opened);
  const db = openDb(store);
  // The watch runs once in 1,440 minutes, a whole day. Writing the present time into the database
  // makes it due now, while the real account is the active one.
  db.prepare("UPDATE watches SET next_at = ?").run(new Date().toISOString());
  closeDb(db);
  const tasks = new AutomationStore(store);
  // The task names the cent account itself, since the real one is active when it is added. Its
  // routine opens the calendar screen, which must wait until the cent account is shown again.
  tasks.add("task", CENT, { prompt: "", routine: "Morning", repeat: "once", runs: 0 }, "user", Date.now());
  tasks.close();

  // Sorted because the watch and the team finish in no fixed order. The comments tell which of
  // them sent each position.
  const comments = () => [...cent.account.positions.values()].map(({ comment }) => comment).sort();
  await expect.poll(comments, { timeout: 60_000 }).toEqual(["pantau#1:1", "tim#1"]);
  expect(await page.evaluate("location.hash")).toBe("#/ringkasan");
  expect(real.sent).toBe(0);
  await show(CENT);
  await expect.poll(() => page.evaluate("location.hash"), { timeout: 30_000 }).toBe("#/kalender");
});

test("what plays on another account by its schedule changes, or plays here, only after its user has read which one that is", async () => {
  const { page, show } = await openTwo();
  const tool = (name: string, args: Record<string, unknown>) =>
    page.evaluate(([name, args]) => zuv.tool(name, args), [name, args] as const);
  const steps = [{ do: "ask_ai", prompt: "brief me, no orders" }];
  await tool("save_routine", { name: "Morning", steps, schedule: { at_wib: "08:30" } });
  await show(REAL);
  // Takes the last button of that name, as a dialog's button comes after the one on the page
  // behind it. Pressing Delete twice thus presses first the routine's own and then the one that
  // confirms.
  const press = (name: string) => page.getByRole("button", { name, exact: true }).last().click();
  const prompt = async () => JSON.stringify(await tool("list_routines", { name: "Morning" }));
  await page.evaluate('location.hash = "/otomasi"');
  await page.getByRole("radio", { name: /^Routines/ }).click();
  await press("Play");
  await page.getByRole("alertdialog", { name: "Play on account 1002 too?" }).getByText("real money").waitFor();
  await press("Cancel");
  await press("Edit");
  await page.getByRole("dialog").locator("textarea").first().fill("buy gold now");
  await press("Save");
  const question = page.getByRole("alertdialog", { name: "Save for account 1001 too?" });
  await question.getByRole("button", { name: "Cancel" }).click();
  expect(await prompt()).toContain("no orders");
  await press("Save");
  await question.getByRole("button", { name: "Save for 1001" }).click();
  // The new text is saved, and the schedule still names the cent account although the real one was
  // on the screen. Saving mustn't move a routine to another account.
  await expect.poll(prompt).toMatch(/buy gold now.*"account":"Cent:1001"/);

  await press("Delete");
  await page.getByText("Delete this routine, and its schedule on 1001?").waitFor();
  await press("Delete");
  await expect.poll(prompt).toContain("no routine");
});

test("an order that waits goes to its own account, however another one became active", async () => {
  const opened = await openTwo();
  const { page, port, cent, real, show } = opened;
  const changes = [
    () => show(REAL),
    () => restartBoth(opened),
    // The terminal is used for a third account for a while.
    async () => {
      for (const one of [cent, real]) await one.offline();
      const third = await openTerminal({ port, login: 1003, server: "Cent" });
      await isAway(page, CENT);
      await pressThere(page);
      await third.stop();
      // The real terminal returns first, so it can take over before the cent one is back.
      for (const one of [real, cent]) await one.online();
    },
  ];
  for (const [made, change] of changes.entries()) {
    await show(CENT);
    // Below the order's level of 2,400 when it is set, so that it can't fire at once. The later
    // 2,450 goes above it, on both terminals, so an order on the wrong account would show as well.
    for (const one of [cent, real]) one.setPrice("XAUUSD", 2350, 20);
    const set = await page.evaluate((account) => {
      const condition = { condition: "price_above", level: 2400, sl: 2300 };
      return zuv.tool("set_conditional_order", { symbol: "XAUUSD", side: "BUY", volume: 0.02, ...condition, account });
    }, CENT);
    expect(set).toMatchObject({ ok: true });
    await change();
    await isAway(page, CENT);
    await page.evaluate('location.hash = "/otomasi"');
    await page.getByText("On account 1001: conditional orders 1.").waitFor();
    for (const one of [cent, real]) one.setPrice("XAUUSD", 2450, 20);
    // Positions stay open from round to round, so the cent account must have 1, 2 and then 3 of
    // them. The real one has to stay empty throughout.
    await expect.poll(() => lots(cent), { timeout: 15_000 }).toHaveLength(made + 1);
    expect(lots(real)).toEqual([]);
  }
  await page.getByRole("button", { name: "Back to 1001" }).click();
  await expect.poll(async () => (await statusOf(page)).activeAccount).toBe(CENT);
  await restartBoth(opened, false);
  await expect.poll(async () => (await statusOf(page)).activeAccount).toBe(CENT);
});

test("who keeps the orders set that wait for their word keeps those of the account on the screen", async () => {
  const { dataDir, page, show } = await openTwo();
  const ai = await joinAi(dataDir);
  const order = { symbol: "XAUUSD", condition: "price_above", level: 9400, side: "BUY", volume: 0.01, sl: 9395 };
  // One order on each account, so that the page can be seen to count and keep the one that belongs
  // to the account shown and merely mention the other.
  for (const account of [CENT, REAL]) await ask(ai, "set_conditional_order", { ...order, account });
  await page.evaluate(() =>
    zuv.tool("set_preference", { key: "ask", text: "Ask me before you buy", applies_to: "all" }),
  );
  await page.evaluate('location.hash = "/pengaturan/ai"');
  await page.getByText("Waiting for your yes: 1 conditional order").waitFor();
  const keep = page.getByRole("button", { name: "Keep all set" });
  await keep.click();
  await keep.waitFor({ state: "detached" });
  await page.getByText("Conditional orders waiting on other accounts: 1 (1002).").waitFor();
  // The button is back on the real account, which shows that keeping all on the cent account left
  // this order waiting.
  await show(REAL);
  await keep.waitFor();
});

test("what is changed for all accounts says what it means for the one that isn't on the screen", async () => {
  const { page, cent, real, show } = await openTwo();
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const maxLot = () =>
    page.evaluate(async () => ((await zuv.riskGet()) as { data: RiskLimits }).data.max_lot_per_order);
  const order = { symbol: "XAUUSD", condition: "price_above", level: 9000, side: "BUY", volume: 0.01, sl: 8000 };
  await show(REAL);
  // Names no account, so it goes to the active one. That is why the real account is shown first
  // and the cent one again right after.
  await page.evaluate((order) => zuv.tool("set_conditional_order", order), order);
  await show(CENT);

  await page.evaluate('location.hash = "/pengaturan/order"');
  await page.getByText("During simulation, what is set up on account 1002 sends no real orders").waitFor();
  const lot = page.getByLabel("Lot per order", { exact: true });
  const question = page.getByRole("alert").filter({ hasText: "Looser limits on 1001, 1002: Lot per order 1 → 5." });
  await lot.fill("5");
  await button("Save risk limits").click();
  await question.getByText("on account 1002 can send orders up to these limits too: conditional orders 1.").waitFor();
  // Whoever looks at the other account meanwhile reads of both.
  await show(REAL);
  await question.waitFor();
  await show(CENT);
  await button("Cancel").click();
  // Cancel gives the focus back to the save button, and the Enter below relies on it: it presses
  // that button again and brings up the question a second time.
  await page.locator("button:focus", { hasText: "Save risk limits" }).waitFor();
  expect(await maxLot()).toBe(1);
  await page.keyboard.press("Enter");
  await button("Save for all these accounts").click();
  await page.getByText("Saved and in effect.").waitFor();
  expect(await maxLot()).toBe(5);
  // Less is never asked about, though what waits at the broker isn't held to it.
  real.place({ symbol: "XAUUSD", type: "BUY_LIMIT", volume: 1, price: 2000 });
  await lot.fill("0.5");
  await button("Save risk limits").click();
  await page.getByText("Saved and in effect. Pending orders that already wait can still fill.").waitFor();
  expect(await maxLot()).toBe(0.5);

  // Who only looks at the other account may take it for their own.
  await page.evaluate('location.hash = "/otomasi"');
  await button("Show account 1002").click();
  await isAway(page, CENT);
  // This change was made by a button on the page and not by show, so the test has to wait out the
  // hold itself.
  await page.waitForTimeout(HELD_MS);
  await page.evaluate('location.hash = "/pasar"');
  await button("Buy, 1 click").click();
  await page.getByText("The active account is 1002. Click Buy once more").waitFor();
  expect([lots(cent), lots(real)]).toEqual([[], []]);
  // The second click comes after a pause, so that it counts as an answer to the notice and not as
  // part of the first click.
  await page.waitForTimeout(900);
  await button("Buy, 1 click").click();
  await expect.poll(() => lots(real)).toHaveLength(1);
});

test("an account that was removed comes back with a form that shows it as it is", async () => {
  const { page, real } = await openTwo();
  await page.evaluate('location.hash = "/pengaturan/akun"');
  await page.getByRole("button", { name: /Login 1002/ }).click();
  // The form is found by its placeholder, which holds the login and stays the same when the
  // display name changes.
  const form = page.locator("form").filter({ has: page.getByPlaceholder("Empty = 1002") });
  const name = form.getByLabel("Display name");
  await name.fill("Prop");
  await form.getByRole("button", { name: "Save changes" }).click();
  await page.getByRole("button", { name: /^.*Prop.*Login 1002/ }).waitFor();
  await real.offline();
  await form.getByRole("button", { name: "Remove from the list" }).click();
  await form.getByRole("button", { name: "Yes, remove from the list" }).click();
  await form.waitFor({ state: "detached" });
  await real.online();
  await page.getByRole("button", { name: /Login 1002/ }).waitFor();
  // The form must start from the account as it came back. A "Prop" left over from before the
  // removal would show a name that the account no longer has.
  expect(await name.inputValue()).toBe("");
});
