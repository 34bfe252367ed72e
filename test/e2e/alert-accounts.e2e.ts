/*
 * Plays price alerts against simulated MT5 terminals logged in to different accounts, working the
 * program's window by its Indonesian texts. The first test sets an alert while 111 is the account,
 * lets 222 and 333 reach its level, restarts the program on the same data directory, and then
 * moves 111's own price, which must end in one order there. Each terminal has its own price and
 * its own count of sent orders, so a mix-up shows as a wrong toast, row or order. The second test
 * sets an alert with no account online.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { installCli, PROGRAM } from "../../sim/cli/install.ts";
import { until } from "../harness.ts";
import { GOLD_PLAN } from "../team-plan.ts";
import { agreeingTeam } from "../team-script.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";

declare const zuv: WindowApi;

/**
 * The spread has to come first: the two fields after it replace those of the shared plan.
 */
const PLAN = { ...GOLD_PLAN, risk_percent: 0.1, tps: [2010] };

test("an alert fires on its own account's prices and has the team trade there, whichever account is active", async () => {
  const { dataDir, port } = await freshData({ dryRun: false, onboardingDone: true });
  const script = installCli(join(dataDir, "cli"), "claude", agreeingTeam(PLAN));
  const start = async () => {
    const opened = await openProgram(dataDir, { ZUV_TEAM_CLI: PROGRAM, SIM_CLI_SCRIPT: script, ZUV_TASK_MS: "200" });
    await terminalConnected(opened.page);
    return opened;
  };
  // 1990 lies below both levels used here, 1999 and 2000, so a login meets neither condition.
  const login = async (login: number) => {
    const terminal = await openTerminal({ port, login });
    terminal.setPrice("XAUUSD", 1990, 0);
    return terminal;
  };
  const mine = await login(111);
  let { page, program } = await start();
  // The inner function runs in the page and can't see the test's variables, so count is handed
  // over as an argument.
  const online = (count: number) =>
    until("the accounts", () => page.evaluate(async (count) => (await zuv.getStatus()).bridge.online === count, count));

  await page.evaluate("location.hash = '/pasar'");
  await page.locator(".mk-alert-button:enabled").waitFor();
  await page.locator(".chart-legends").waitFor({ state: "attached" });
  await page.keyboard.press("Alt+A");
  await page.getByLabel("Harga alert", { exact: true }).fill("2000");
  await page.getByLabel("Buka peluang Tim Trading AI").check();
  await page.getByRole("button", { name: "Buat alert", exact: true }).click();
  await page.getByRole("dialog").waitFor({ state: "detached" });

  // It may send orders, so it can be stopped where everything that does is.
  await page.getByRole("link", { name: "Otomasi" }).click();
  const automation = page.getByRole("row").filter({ hasText: "Buka peluang Tim Trading AI" });
  await automation.getByRole("button", { name: "Jeda" }).click();
  await automation.getByText("Dijeda").waitFor();
  await automation.getByRole("button", { name: "Lanjutkan" }).click();
  await automation.getByText("Aktif").waitFor();

  // Another account is chosen by hand, and its gold crosses the level.
  const other = await login(222);
  await online(2);
  await page.evaluate(() => zuv.accountSetActive("Zuvara-Demo:222"));
  await page.evaluate(() =>
    zuv.tool("set_alert", { symbol: "XAUUSD", name: "seen", condition: { op: "gt", value: 1999 } }),
  );
  // The price of 1990 must have been read before it jumps, since a crossing needs a price on each
  // side of the level.
  await other.next("symbol_info");
  await other.next("symbol_info");
  // 2000 is above 1999, so "seen" fires for 222. It reaches the first alert's level too, but that
  // one must go on waiting for 111.
  other.setPrice("XAUUSD", 2000);
  await page.locator(".alert-toast", { hasText: "seen" }).getByText("222").waitFor();

  // The alert's terminal logs in to a third account.
  await mine.offline();
  const third = await login(333);
  await online(2);
  // Its toast may be gone: the menu still tells of what has fired, and leads to it.
  await page.getByRole("link", { name: /Terpicu: seen/ }).click();
  await page.locator(".al-entry", { hasText: "seen" }).waitFor();
  await page.getByRole("radio", { name: /^Daftar/ }).click();
  const row = page.locator(".al-row", { hasText: "Melintas" });
  await row.getByText("Akun 111 tidak terhubung").waitFor();
  third.setPrice("XAUUSD", 2000);
  await third.offline();

  // The program starts again, and the other account is there first.
  await program.stop();
  // Without the parentheses the opening brace would start a block instead of an assignment to the
  // two variables.
  ({ page, program } = await start());
  await mine.online();
  await online(2);
  // After the restart 111 still quotes 1990, and that must be read again before 2000 can count as
  // a crossing.
  await mine.next("symbol_info");
  await mine.next("symbol_info");
  mine.setPrice("XAUUSD", 2000);
  await until("the order", () => mine.account.positions.size > 0, 60_000);
  expect([...mine.account.positions.values()]).toMatchObject([{ volume: 0.01, comment: "tim#1" }]);
  // Both other terminals have quoted 2000 as well, so a zero here shows that the order followed
  // the alert's account.
  expect([other.sent, third.sent]).toEqual([0, 0]);
});

test("the form of an alert opens while MT5 is away, and says that nobody watches it until then", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true });
  const terminal = await openTerminal({ port, login: 111 });
  const { page } = await openProgram(dataDir);
  await terminalConnected(page);
  await page.evaluate("location.hash = '/pasar'");
  await page.locator(".mk-alert-button:enabled").waitFor();
  await page.locator(".chart-legends").waitFor({ state: "attached" });
  await terminal.offline();
  // The form must open when the status already counts no account, or it could still show the
  // connected state.
  await until("its end", () => page.evaluate(async () => (await zuv.getStatus()).bridge.online === 0));
  await page.locator(".mk-alert-button").click();
  const form = page.getByRole("dialog");
  await form.getByText("Akun 111 tidak terhubung: alert ini tidak dipantau").waitFor();
  await form.getByRole("button", { name: "Buat alert", exact: true }).click();
  await page.getByText(/^Alert dipasang: .* Akun 111 tidak terhubung/).waitFor();
});
