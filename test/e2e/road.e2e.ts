/*
 * Follows an AI's order from its preview to the answer that a person gives on the slip, and checks
 * what the terminal, the account and the audit hold afterwards. The main test covers live and
 * dry-run mode in two languages, by mouse and by keyboard. The others deal with presses that were
 * meant for something else, with slips that replace or queue behind one another, and with a
 * warning of news. The page's own state is watched through scripts that run inside it, which have
 * to be in place before the event they record.
 */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { setLang, t } from "../../shared/i18n/t.ts";
import { until } from "../harness.ts";
import { indonesianOn } from "../leak-scan.ts";
import { ask, auditOf, joinAi, ORDER, openRoad, prepare, slipOf } from "./road.ts";

/** From now on the page keeps its desktop notices instead of showing them. */
const keepNotices = (page: Page) =>
  page.evaluate(`
    globalThis.notices = [];
    globalThis.Notification = class { constructor(title, { body }) { notices.push(title + ": " + body); } };
  `);

const HANDS = {
  mouse: (button: Locator) => button.click(),
  // Walks to the button with Tab instead of focusing it directly, so the test also fails when the
  // keyboard can't reach it.
  async keyboard(button: Locator) {
    // A press of Tab passes a button that is off.
    await until("the button", () => button.isEnabled());
    const { keyboard } = button.page();
    const focused = button.and(button.page().locator(":focus"));
    for (let presses = 0; (await focused.count()) === 0; presses++) {
      // Gives up after six presses, numbered 0 to 5, where the loop would otherwise go round for
      // ever.
      if (presses > 5) throw new Error("Tab doesn't lead to the button");
      await keyboard.press("Tab");
    }
    await keyboard.press("Enter");
  },
};

/**
 * At 0.01 lot a price move of 1.00 is worth 1.00 USD here. Bought at 2350.20, the stop at 2340
 * gives 2340 − 2350.20 = −10.20 and the target at 2370 gives +19.80. The two languages swap the
 * comma and the point.
 */
const SPOKEN = {
  en: {
    worth: "10,000.00 USD",
    figures: ["2,350.20", "−10.20 USD", "+19.80 USD"],
    notice: "XAUUSD hit its take profit, account 50012345: Buy 0.01 lot closed at 2,370.00. Result +19.80 USD.",
  },
  id: {
    worth: "10.000,00 USD",
    figures: ["2.350,20", "−10,20 USD", "+19,80 USD"],
    notice: "XAUUSD kena take profit, akun 50012345: Buy 0,01 lot ditutup di 2.370,00. Hasil +19,80 USD.",
  },
};

// Four rows are enough for each pair: each mode meets both languages and both hands, and each
// language meets both hands.
test.each([
  ["LIVE", "en", "mouse"],
  ["LIVE", "id", "keyboard"],
  ["DRY_RUN", "en", "keyboard"],
  ["DRY_RUN", "id", "mouse"],
] as const)("in %s (%s), a press by %s decides about an AI's order", async (mode, language, hand) => {
  const live = mode === "LIVE";
  const { worth, figures, notice } = SPOKEN[language];
  const press = HANDS[hand];
  // Sets the language of t() in the test itself; the program gets its own through openRoad. The
  // two must agree, or the buttons wouldn't be found by name.
  setLang(language);
  const { dataDir, terminal, page } = await openRoad({ language, dryRun: !live });
  await page.evaluate("location.hash = '#/pengaturan'");
  await page.locator("header .bar-figure", { hasText: "Equity" }).getByText(worth).waitFor();
  await keepNotices(page);

  const ai = await joinAi(dataDir);
  expect(await ask(ai, "get_account_summary")).toMatchObject({ equity: 10_000, currency: "USD" });
  const { confirm_token, next } = await prepare(ai);
  expect(next).toContain(live ? "only after the user explicitly approves it" : "no order is sent");

  const slip = slipOf(page);
  await slip.waitFor();
  const shown = await slip.innerText();
  for (const figure of figures) expect(shown).toContain(figure);
  if (language === "en") expect(await indonesianOn(page)).toEqual([]);
  const secondsLeft = async () => Number(/\d+/.exec(await slip.locator(".slip-countdown").innerText())![0]);
  // Lets the countdown run below 300 before looking at the terminal: a slip that merely stands
  // open sends nothing.
  await until("the countdown", async () => (await secondsLeft()) < 300);
  expect(terminal.sent).toBe(0);

  await press(slip.getByRole("button", { name: t(live ? "Kirim order" : "Validasi order") }));
  await slip.getByText(t(live ? "Terkirim ke broker" : "Divalidasi broker, tidak dikirim")).waitFor();
  await press(slip.getByRole("button", { name: t("Selesai") }));
  await slip.waitFor({ state: "detached" });

  await expect(ask(ai, "confirm_trade", { confirm_token })).rejects.toThrow("already used confirm token");
  expect(terminal.sent).toBe(live ? 1 : 0);
  expect(terminal.account.positions.size).toBe(live ? 1 : 0);
  // The preview is recorded as coming from the AI's side, "mcp"; the decision on the slip has no
  // source. A dry run leaves the same two steps with another ending.
  expect(auditOf(dataDir, confirm_token)).toMatchObject([
    { outcome: "previewed", source: "mcp" },
    { outcome: live ? "executed" : "dry_run", source: null },
  ]);
  if (live) {
    // The price reaches the order's take profit, which closes the position. After a dry run there
    // is no position to close, so no notice is expected.
    terminal.setPrice("XAUUSD", 2370);
    expect(await until("the notice", () => page.evaluate("notices[0]"))).toBe(notice);
  }
});

/** Notes, each time that a slip appears, whether its order could be sent at once. */
const WATCH_SLIPS = `
  globalThis.ready = [];
  new MutationObserver((changes) => {
    for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
      const send = node.querySelector?.(".slip-send");
      if (send) ready.push(!send.disabled && !send.ariaDisabled);
    }
  }).observe(document.body, { subtree: true, childList: true });
`;

/**
 * Looks once per frame inside the page, so the test goes on close to the moment when the button
 * starts to count. It compares the English label and so needs the program in English.
 */
const UNTIL_READY = `new Promise((ready) => {
  const look = () => {
    const send = document.querySelector(".slip-send");
    if (send.textContent === "Send order" && send.ariaDisabled !== "true") ready();
    else requestAnimationFrame(look);
  };
  look();
})`;

test("a press meant for one order never sends the one that took its place", async () => {
  const { dataDir, page, terminal } = await openRoad();
  const ai = await joinAi(dataDir);
  // Has to run before the first order, or the slip of that order would go unnoticed.
  await page.evaluate(WATCH_SLIPS);
  await prepare(ai);
  await slipOf(page).getByText("BUY MARKET").waitFor();
  await prepare(ai, { ...ORDER, sl: 2345 });
  await slipOf(page).getByText("SL 2,340.00 → 2,345.00").waitFor();
  // Comparing sets asks two things at once: no slip was ready as it appeared, and at least one was
  // seen, since an empty set would not equal this one.
  expect(new Set(await page.evaluate<boolean[]>("ready"))).toEqual(new Set([false]));
  // However late it comes.
  await slipOf(page).locator(".slip-send").click();
  expect(terminal.sent).toBe(0);
  // From the moment when the button counts, so does a press where the one before it was.
  await page.evaluate(UNTIL_READY);
  // Presses where the pointer still rests from the click above. The bare mouse does without the
  // checks and waiting of a locator's click, which could hide a button that isn't ready.
  await page.mouse.down();
  await page.mouse.up();
  await slipOf(page).getByText("Sent to the broker").waitFor();
  expect([...terminal.account.positions.values()]).toMatchObject([{ sl: 2345 }]);
});

test("a press that was meant for what lies under an AI's slip is no answer; the orders of both sides are asked about", async () => {
  const { dataDir, page } = await openRoad();
  const ai = await joinAi(dataDir);
  // A point at the window's left edge, beside the slip. The first such press comes right after the
  // slip appeared and must not answer it; the second, once the send button is active, declines the
  // order.
  const press = () => page.mouse.click(5, 300);
  const order = slipOf(page).locator(".slip-order");
  const { confirm_token } = await prepare(ai);
  await order.getByText("BUY MARKET").waitFor();
  await press();
  await prepare(ai, { symbol: "XAUUSD", side: "SELL", volume: 0.01 });
  await slipOf(page).getByText("1 more slip from AIs to answer: SELL MARKET").waitFor();
  await order.getByText("BUY MARKET").waitFor();
  // Without this wait the second press might also come too early to count, and the SELL slip would
  // never move up.
  await slipOf(page).locator(".slip-send:not(:disabled, [aria-disabled])").waitFor();
  await press();
  await order.getByText("SELL MARKET").waitFor();
  await expect(ask(ai, "confirm_trade", { confirm_token })).rejects.toThrow("declined");
});

test("the slip warns of a release that is about to move its symbol", async () => {
  const { dataDir, terminal, page } = await openRoad();
  // Forty minutes ahead in seconds, by the terminal's server clock. Both releases share time and
  // importance and differ in currency; the slip must name the USD one, as XAUUSD is priced in USD.
  const time = terminal.market.clock.server() + 40 * 60;
  const release = { time, importance: "high", actual: null, forecast: null, previous: null } as const;
  terminal.setCalendar([
    { ...release, id: 1, currency: "JPY", event: "Tokyo CPI" },
    { ...release, id: 2, currency: "USD", event: "Nonfarm Payrolls" },
  ]);
  await prepare(await joinAi(dataDir));
  await slipOf(page)
    .getByRole("status")
    .filter({ hasText: /USD in \d+ min: Nonfarm Payrolls/ })
    .waitFor();
});
