/*
 * Drives the program's window through its PIN lock and through a switch between accounts, each
 * test over fresh data of its own. Both tests are one long chain, where each step starts from the
 * state that the last one left. For the switch, a script in the page collects what the header
 * shows into a global set, which the test reads back when the clicking is over. Then login and
 * broker are hidden, and page after page is searched for them.
 */
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { until } from "../harness.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal } from "./opened.ts";

declare const zuv: WindowApi;
declare const seen: Set<string>;

/** Notes every pair of account and equity that the header ever shows. */
const WATCH_HEADER = `
  globalThis.seen = new Set();
  const note = () => {
    const login = document.querySelector(".account-switcher-button small").textContent;
    const equity = [...document.querySelectorAll(".bar-figure")].find((figure) => figure.textContent.startsWith("Equity"));
    seen.add(login + ": " + (equity?.querySelector("dd").textContent ?? "–"));
  };
  note();
  new MutationObserver(note).observe(document.querySelector("header.bar"), {
    subtree: true,
    childList: true,
    characterData: true,
  });
`;

test("a PIN set in the settings locks the window: nothing behind it is reached, and only the PIN opens it", async () => {
  const { dataDir } = await freshData({ onboardingDone: true });
  const { page } = await openProgram(dataDir);
  await page.getByRole("button", { name: "Atur PIN untuk mengunci ZUV" }).click();
  await page.getByRole("switch", { name: "PIN", exact: true }).click();
  await page.getByLabel("PIN baru", { exact: true }).fill("271828");
  await page.getByLabel("Ulangi PIN baru").fill("271828");
  await page.keyboard.press("Enter");
  await page.getByRole("status").filter({ hasText: "PIN disimpan" }).waitFor();

  await page.keyboard.press("Control+l");
  const lock = page.getByRole("dialog", { name: "ZUV terkunci" });
  await lock.waitFor();
  // Thirty presses are meant to lead round the lock's controls more than once. A count of 0 would
  // mean that the focus had got to something behind it.
  for (let presses = 0; presses < 30; presses++) {
    await page.keyboard.press("Tab");
    expect(await lock.locator(":focus").count()).toBe(1);
  }
  // No field is clicked and no Enter follows: the lock has to take the keys itself and check the
  // PIN at its sixth digit.
  await page.keyboard.type("000001");
  await lock.getByText("PIN salah. Sisa 4 kali sebelum ditahan.").waitFor();
  await page.keyboard.type("271828");
  await lock.waitFor({ state: "detached" });

  // The PIN is asked for, and checked, although one was given a moment ago.
  await page.getByRole("button", { name: "Keamanan" }).click();
  await page.getByRole("switch", { name: "PIN", exact: true }).click();
  const dialog = page.getByRole("dialog", { name: "Matikan PIN" });
  await dialog.getByLabel("PIN sekarang").fill("000001");
  await page.keyboard.press("Enter");
  await dialog.getByRole("alert").waitFor();
  await dialog.getByLabel("PIN sekarang").fill("271828");
  await page.keyboard.press("Enter");
  await page.getByText("PIN belum diatur").waitFor();
});

test("after a switch of the account no figure of the other one is shown, and hidden numbers stay hidden", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true });
  await openTerminal({ port, login: 1001, balance: 1000 });
  const second = await openTerminal({ port, login: 2002, balance: 2000, tradeMode: "real" });
  const { page } = await openProgram(dataDir);
  await page.evaluate("location.hash = '#/pengaturan/akun'");
  // Were one terminal still missing, a dash in the header could come from that and not from the
  // switch.
  await until("both terminals", () => page.evaluate(async () => (await zuv.getStatus()).bridge.online === 2));
  const equity = page.locator(".bar-figure", { hasText: "Equity" }).locator("dd");
  const switcher = page.locator(".account-switcher-button");
  await equity.waitFor();

  // This has to run before the first click, since the set holds only what was shown from here on.
  await page.evaluate(WATCH_HEADER);
  for (const login of ["1001", "2002", "1001", "2002"]) {
    await switcher.click();
    await page.getByRole("dialog", { name: "Ganti akun" }).getByRole("button", { name: login }).click();
    await switcher.filter({ hasText: login }).waitFor();
    await equity.filter({ hasText: login === "1001" ? "1.000,00" : "2.000,00" }).waitFor();
  }
  // The match is exact both ways. A single "Login 1001: 2.000,00 USD" would be a fifth entry, and
  // without the two dashes it would not be shown that the old figure goes before the new one
  // comes.
  expect((await page.evaluate(() => [...seen])).sort()).toEqual([
    "Login 1001: 1.000,00 USD",
    "Login 1001: –",
    "Login 2002: 2.000,00 USD",
    "Login 2002: –",
  ]);

  // The loop ended on 2002, so that is the account whose traces are looked for below.
  await switcher.click();
  await page.getByRole("button", { name: "Sembunyikan login dan broker" }).click();
  await page.keyboard.press("Escape");
  // Also in what an AI or the user has written.
  await page.evaluate(async () => {
    await zuv.tool("add_journal_note", { note: "Sold gold on 2002 at Zuvara-Demo" });
    // Ten hours ahead, the task is still waiting when its page is opened.
    await zuv.tool("schedule_task", { prompt: "Check gold on Zuvara-Demo:2002", in_minutes: 600 });
  });
  await page.evaluate("location.hash = '#/jurnal'");
  // A search for what must not be there also passes on a page that has not been drawn yet. So a
  // text of the new page is awaited before each one.
  await page.getByText(/^Disimpan untuk akun/).waitFor();
  await page.getByText("Sold gold on •••002 at •••").waitFor();
  const shown = () => page.locator("body").innerText();
  expect(await shown()).not.toMatch(/1001|2002/);
  await page.evaluate("location.hash = '#/otomasi'");
  await page.getByText("Check gold on •••002").waitFor();
  expect(await shown()).not.toMatch(/2002|Zuvara-Demo/);
  await page.evaluate("location.hash = '#/pengaturan/ai'");
  await page.getByRole("switch", { name: "•••002" }).waitFor();
  expect(await shown()).not.toMatch(/2002|Zuvara-Demo/);
  await page.evaluate("location.hash = '#/ringkasan'");
  await second.offline();
  await page.getByRole("tabpanel").getByText("EA akun •••002 belum terhubung").waitFor();
  expect(await shown()).not.toMatch(/2002|Zuvara-Demo/);

  // Behind the lock the work of all accounts goes on, not only of the one that it names.
  await page.evaluate(() => zuv.pinSet("271828").then(() => zuv.pinLockNow()));
  // The terminal of 2002 went offline above, which leaves that of 1001 as the one of two.
  await page.getByRole("dialog", { name: "ZUV terkunci" }).getByText("1 dari 2 akun terhubung").waitFor();
});
