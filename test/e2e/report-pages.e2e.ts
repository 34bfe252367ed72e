/*
 * Has the core render its reports to files, opens them in a real browser and checks what a reader
 * sees and can operate by keys, pointer and print. Core, terminal, browser and page are made once
 * and shared, so prices, media and window size set by one test are still there for the next.
 * Listeners on the page gather script errors and requests in one list, which is checked after each
 * test.
 */
import { rmSync } from "node:fs";
import { pathToFileURL } from "node:url";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { findBrowser } from "../../desktop/browser.ts";
import { startCore } from "../core-runtime.ts";

/**
 * Would end a script block early and then add an image. A report that took it for markup would
 * request that image, and the listener below would note it.
 */
const HOSTILE = `</script><img src=x onerror="document.title='hit'">`;

let core: Awaited<ReturnType<typeof startCore>>;
let terminal: Awaited<ReturnType<typeof core.terminal>>;
let browser: Browser;
let page: Page;
/**
 * Never emptied: after one fault the check fails for the later tests too, so the first failure is
 * the one to read.
 */
const faults: string[] = [];

beforeAll(async () => {
  [core, browser] = await Promise.all([startCore(), chromium.launch({ executablePath: findBrowser() })]);
  terminal = await core.terminal({ currency: "USC", name: HOSTILE, historyDays: 120, lively: true });
  await core.call("log_decision", { action: "wait", reasoning: HOSTILE });
  page = await browser.newPage();
  page.on("pageerror", ({ message }) => faults.push(message));
  // Only opening a page is allowed. A report has to carry its styles, scripts and data in its own
  // file.
  page.on("request", (request) => request.isNavigationRequest() || faults.push(request.url()));
});
afterEach(() => expect(faults).toEqual([]));
afterAll(async () => {
  await Promise.all([browser.close(), core.stop()]);
  rmSync(core.folder, { recursive: true });
});

/**
 * For example, "grid_report" calls render_grid_report, which answers with the path of the file it
 * wrote.
 */
async function open(name: string, input = {}, query = "") {
  const { file } = await core.call(`render_${name}`, input);
  await page.goto(pathToFileURL(file).href + query);
}

const tip = () => page.locator(".tip:visible").innerText();
const ground = () => page.evaluate("getComputedStyle(document.body).backgroundColor");

test("outside text shows as its letters", async () => {
  for (const name of ["daily_report", "weekly_review"]) {
    await open(name);
    expect(await page.locator("main").innerText()).toContain(HOSTILE);
  }
  await open("monthly_statement");
  expect(JSON.parse((await page.locator("#data").textContent())!).holder).toBe(HOSTILE);
});

test("lines and bars are read by keys and by the pointer", async () => {
  await open("performance_report");
  // The last two rows: months[1] is the last month, where the slider starts, and months[0] the one
  // before it.
  const months = (await page.locator("#table td:first-child").allTextContents()).slice(-2);
  await page.getByRole("slider").focus();
  expect(await tip()).toContain(months[1]);
  await page.keyboard.press("ArrowLeft");
  expect(await page.getByRole("slider").getAttribute("aria-valuetext")).toContain(`${months[0]}: profit kumulatif`);

  await page.keyboard.press("Tab");
  await page.keyboard.press("End");
  expect(await page.locator(":focus").getAttribute("aria-label")).toContain(months[1]);
  expect(await tip()).toContain(months[1]);
  await page.getByRole("img", { name: months[0] }).hover();
  expect(await tip()).toContain(months[0]);
});

test("the breakdown follows its tabs and its clock", async () => {
  await open("breakdown_report");
  await page.getByRole("button", { name: "Jam", exact: true }).click();
  const [, hour] = /^Jam (\d\d):00 WIB/.exec(await page.locator("h1").innerText())!;
  await page.getByRole("button", { name: "WIT", exact: true }).click();
  // WIT is two hours ahead of WIB: 23 becomes (23 + 2) % 24 = 1. The number has no leading zero,
  // but "1:00 WIT" is also found within "01:00 WIT".
  expect(await page.locator("h1").innerText()).toContain(`${(Number(hour) + 2) % 24}:00 WIT `);
  expect(await page.getByRole("group", { name: /^Net profit per/ }).getAttribute("aria-label")).toBe(
    "Net profit per jam",
  );
});

test("the theme switches, and paper is white and holds a statement on one sheet", async () => {
  await open("monthly_statement", { months_ago: 1 }, "?theme=dark");
  const dark = await ground();
  await page.getByRole("button", { name: "Ganti tema" }).click();
  expect(await ground()).not.toBe(dark);
  await page.reload();
  await page.emulateMedia({ media: "print" });
  expect(await ground()).toBe("rgb(255, 255, 255)");
  // Counts the page objects in the PDF. The \b keeps /Pages, the list of them, out of the count.
  expect((await page.pdf({ format: "A4" })).toString("latin1").match(/\/Type \/Page\b/g)).toHaveLength(1);
});

test("a narrow ladder names its lines briefly", async () => {
  terminal.setPrice("XAUUSD", 4000, 20);
  // Equal lots at 4030 and 4010 break even around 4020, away from the price of 4000, so the ladder
  // has two separate lines to name.
  for (const price of [4030, 4010]) terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1, price });
  // The shared page may still be set to print by the test before.
  await page.emulateMedia({ media: "screen" });
  await open("grid_report", { symbol: "XAUUSD" });
  const names = () => page.locator(".ladder .ref").allInnerTexts();
  expect(await names()).toEqual(expect.arrayContaining(["Harga sekarang", "Titik impas"]));
  // The report isn't rendered again: the open page has to shorten the names by its width alone.
  await page.setViewportSize({ width: 420, height: 800 });
  expect(await names()).toEqual(expect.arrayContaining(["Harga", "Impas"]));
});
