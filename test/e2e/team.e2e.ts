import { readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { TeamBoardCase } from "../../shared/desks.ts";
import type { TeamPlan } from "../../shared/team.ts";
import { installCli, PROGRAM } from "../../sim/cli/install.ts";
import type { TerminalOptions } from "../../sim/terminal/terminal.ts";
import { until } from "../harness.ts";
import { GOLD_PLAN, isOpening } from "../team-plan.ts";
import { agreeingTeam } from "../team-script.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";

declare const zuv: WindowApi;

/** The program in LIVE with the scripted AI program as its team, and gold held at 2000. */
async function withTeam(plan: TeamPlan, options: Partial<TerminalOptions> = {}) {
  const { dataDir, port } = await freshData({ dryRun: false, onboardingDone: true });
  const script = installCli(join(dataDir, "cli"), "claude", agreeingTeam(plan));
  const terminal = await openTerminal({ port, ...options });
  terminal.setPrice("XAUUSD", 2000, 0);
  async function start() {
    const opened = await openProgram(dataDir, { ZUV_TEAM_CLI: PROGRAM, SIM_CLI_SCRIPT: script, ZUV_TASK_MS: "200" });
    await terminalConnected(opened.page);
    return opened;
  }
  let running = await start();
  const board = async () => {
    const answer = await running.page.evaluate(() => zuv.teamBoard());
    if (!answer.ok || !answer.data) throw new Error("no board");
    return answer.data;
  };
  return {
    dataDir,
    terminal,
    board,
    running: () => running,
    opens: () => terminal.commands("trade").filter(({ params }) => isOpening(params)).length,
    async open(more = {}) {
      const args = { symbol: "XAUUSD", request: "cari setup", ...more };
      expect(await running.page.evaluate((args) => zuv.tool("open_team_case", args), args)).toMatchObject({ ok: true });
    },
    reaches: (status: TeamBoardCase["status"]) =>
      until(
        `a case at ${status}`,
        async () => (await board()).cases.slice(0, 1).find((one) => one.status === status),
        40_000,
      ),
    async killed(meanwhile = () => {}) {
      await running.program.stop("SIGKILL");
      meanwhile();
      running = await start();
    },
  };
}

/** Within the limits of a new installation. */
const SMALL = { ...GOLD_PLAN, risk_percent: 0.1, tps: [2010] };

test("a scheduled case runs from its opening to a closed trade with its result", async () => {
  const { open, reaches, terminal, board, running, dataDir, opens } = await withTeam(SMALL);
  const { page, program } = running();
  const pushed = page.evaluate(() => new Promise<void>((changed) => void zuv.onTeamChanged(changed)));
  await open({ challenger: true, in_minutes: 60 });
  expect(await page.evaluate(() => zuv.tool("update_task", { id: 1, run_now: true }))).toMatchObject({ ok: true });
  await pushed;
  await reaches("active");
  expect([...terminal.account.positions.values()]).toMatchObject([{ volume: 0.01, sl: 1990, comment: "tim#1" }]);
  terminal.setPrice("XAUUSD", 2010);
  expect(await reaches("done")).toMatchObject({
    outcome: "executed",
    profit: 10,
    r: 1,
    summary: "It went as planned.",
  });

  await until("the end of the sessions", async () => (await board()).summary.tokens === 4 * 120);
  expect([opens(), (await board()).today.calls, readdirSync(join(dataDir, "team", "run"))]).toEqual([1, 9, []]);
  expect(await page.evaluate(() => zuv.teamSessions(1))).toMatchObject({
    data: [{ role: "analyst", model: "haiku" }, { role: "challenger" }, { role: "risk" }, { role: "reviewer" }],
  });
  await until("the note", () => program.output().includes("Tim: posisi XAUUSD ditutup"));
});

/** Its schedule has started a case that waits for the user, who then cancels the schedule. */
async function cancelledSchedule() {
  const { open, reaches, running } = await withTeam(SMALL);
  const { page } = running();
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
  await open({ mode: "advisor", at_wib: "08:00", repeat: "daily" });
  await page.evaluate('location.hash = "/otomasi"');
  await press("Jalankan sekarang");
  await reaches("approved");
  await press("Batalkan");
  return { page, press, reaches };
}

test("who cancels a schedule hears that the case goes on which it has started, and stops that too", async () => {
  const { page, press, reaches } = await cancelledSchedule();
  await page.getByRole("alertdialog").getByText("peluang #1 yang sudah dimulainya masih berjalan").waitFor();
  await press("Batalkan peluang");
  expect(await reaches("done")).toMatchObject({ outcome: "cancelled" });
  await page.getByRole("alertdialog").waitFor({ state: "detached" });
});

test("the question whether a case shall go on tells what it has opened behind it", async () => {
  const { page } = await cancelledSchedule();
  const question = page.getByRole("alertdialog");
  await question.getByText("bisa mengirim order").waitFor();
  expect(await page.evaluate(() => zuv.tool("execute_team_case", { id: 1 }))).toMatchObject({ ok: true });
  await question.getByText("BUY 0,01 lot XAUUSD, masuk 2.000,00").waitFor();
  expect(await question.getByRole("button", { name: "Batalkan peluang" }).isDisabled()).toBe(true);
});

test("its user opens a case, finds the plan on the chart, sends it and reads the result", async () => {
  const { running, terminal, opens, open, reaches } = await withTeam(SMALL);
  const { page } = running();
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  const says = (text: string) => page.locator("[data-tt-sum]", { hasText: text }).waitFor({ timeout: 40_000 });
  // Selected on another account, and unreadable on this one.
  await page.evaluate("sessionStorage.setItem('zuv.team.sel', '77'); location.hash = '#/tim'");
  await button("Peluang baru").and(page.locator("[data-team=intro] *")).click();
  await page.getByRole("combobox", { name: "Simbol" }).fill("XAUUSD");
  await button("Mulai peluang").click();
  await page.getByRole("alert").getByText("Isi simbol dan permintaannya.").waitFor();
  expect(await page.getByRole("radio", { name: "Otomatis" }).isChecked()).toBe(true);
  // Nothing of it is sent by itself.
  await button("Hanya analisa, tanpa order").click();
  await page.getByRole("radio", { name: "Terjadwal" }).click();
  await page.keyboard.press("Escape");
  await button("Peluang baru").and(page.locator("[data-team=intro] *")).click();
  expect(await page.getByRole("radio", { checked: true }).allInnerTexts()).toEqual(
    expect.arrayContaining(["Penasihat", "Terjadwal"]),
  );
  await page.getByRole("radio", { name: "Sekarang" }).click();
  await page.getByRole("combobox", { name: "Simbol" }).press("Enter");
  await button("Mulai peluang").click();
  await says("Disetujui: BUY 0,01 XAUUSD. Menunggu Eksekusi Anda.");

  await page.evaluate("location.hash = '#/pasar'");
  await page.getByRole("button", { name: /^Tim #1 BUY entry sampai/ }).press("Enter");
  await says("Menunggu Eksekusi Anda.");
  expect([opens(), await button("Eksekusi").getAttribute("data-ai")]).toEqual([0, "deny"]);
  await terminal.offline();
  await button("Eksekusi").click();
  const failure = (text: string) => page.locator("[data-tt-case] footer").getByText(text);
  await failure("belum terhubung").waitFor();
  await terminal.online();
  await failure("MT5 terputus saat Anda menekan tombol itu.").waitFor();
  expect(await failure("belum terhubung").count()).toBe(0);
  terminal.fault("trade", { delay: 1000, times: 1 });
  await button("Eksekusi").dblclick();
  expect(await button("Batalkan peluang").isEnabled()).toBe(true);
  await says("BUY 0,01 XAUUSD terbuka di 2.000. SL 1.990, TP 2.010.");
  terminal.setPrice("XAUUSD", 2010);
  await says("Posisi BUY 0,01 XAUUSD ditutup. Hasil +10 USD (+1R).");
  expect([opens(), await page.locator("[data-tt-big]").innerText()]).toEqual([1, "▲ +10 USD"]);
  await button("Lihat sesi").click();
  await page.getByRole("dialog", { name: "Sesi AI peluang #1" }).getByText("Handed in.").first().waitFor();

  // The top bar leads to what runs, whichever case was looked at last.
  await reaches("done");
  await page.evaluate("location.hash = '#/ringkasan'");
  const atWork = page.getByRole("button", { name: /^Tim: XAUUSD/ });
  // That of the case before.
  await atWork.waitFor({ state: "detached" });
  await open();
  await atWork.click();
  await page.getByRole("heading", { name: "XAUUSD #2" }).waitFor();
});

test("once its user sends the orders, no case that was automatic before sends one; its mode can be set anew", async () => {
  const { open, reaches, running, opens } = await withTeam(SMALL);
  const { page } = running();
  const schedule = { kind: "repeat", days: [1, 2, 3, 4, 5], times: ["08:30"], tz: "Asia/Jakarta" };
  await open({ mode: "auto", symbol: "EURUSD", schedule });
  await open({ mode: "auto" });
  const setMode = (mode: "advisor" | "auto") =>
    page.evaluate(async (mode) => zuv.saveSettings({ team: { ...(await zuv.getSettings()).team, mode } }), mode);
  await setMode("advisor");
  await setMode("auto");
  expect((await reaches("approved")).mode).toBe("advisor");

  await page.evaluate("location.hash = '#/otomasi'");
  const row = page.getByRole("row", { name: /EURUSD/ });
  await row.getByText("Mode: Penasihat").waitFor();
  await row.getByRole("button", { name: "Ubah" }).click();
  await page.getByRole("radio", { name: "Otomatis" }).click();
  await page.getByRole("button", { name: "Simpan" }).click();
  await row.getByText("Mode: Otomatis").waitFor();
  expect(opens()).toBe(0);
});

test("an order whose line was lost is guarded until its user takes over; a quit asks first", async () => {
  const { open, reaches, terminal, running, opens } = await withTeam(SMALL);
  terminal.fault("trade", { drop: "after", match: isOpening });
  await open();
  await reaches("active");

  const { page } = running();
  await page.evaluate("location.hash = '#/tim'");
  const guard = page.locator("[data-tt-role=guard]");
  await guard.getByText("Bekerja").waitFor();
  await page.evaluate(() => zuv.tool("pause_trading"));
  await guard.getByText("Order AI dijeda").waitFor();
  await page.evaluate(() => zuv.tool("resume_trading"));

  // Otherwise the test's own driver lets the window close.
  page.on("dialog", () => {});
  await page.close({ runBeforeUnload: true });
  const box = page.getByRole("alertdialog", { name: "1 peluang Tim Trading AI masih berjalan" });
  await box.getByRole("button", { name: "Tetap buka" }).click();

  for (const position of terminal.account.positions.values()) position.sl = 1980;
  expect([(await reaches("done")).outcome, opens(), terminal.account.positions.size]).toEqual(["taken_over", 1, 1]);
});

test("killed at every step, and with the user's hand in MT5, it tells the truth", async () => {
  const plan = { ...SMALL, order_type: "limit", entry_from: 1995, entry_to: 1995, sl: 1985 } as const;
  const { open, reaches, terminal, killed, opens } = await withTeam(plan);
  await open({ mode: "advisor" });
  await reaches("approved");
  await killed();
  expect(await reaches("done")).toMatchObject({ outcome: "failed", summary: expect.stringMatching(/^ZUV ditutup/) });

  terminal.fault("trade", { silent: true, match: isOpening });
  await open();
  await until("the order", () => opens() > 0, 40_000);
  await killed();
  await reaches("waiting_entry");
  await killed(() => terminal.setPrice("XAUUSD", 1995));
  await reaches("active");
  terminal.setPrice("XAUUSD", 2000);
  await killed(() => terminal.close([...terminal.account.positions.keys()][0]));
  expect(await reaches("done")).toMatchObject({ outcome: "executed", profit: 5, r: 0.5 });
  expect(opens()).toBe(1);
});

test("on a real account the team sends nothing without its user's leave", async () => {
  // The server's name holds "trial", and the expert doesn't tell the account's kind.
  const { open, reaches, terminal, board } = await withTeam(SMALL, { server: "Industrial-Live", tradeMode: "real" });
  terminal.fault("account", { bend: (info) => Object.assign({}, info, { trade_mode: undefined }) });
  await open();
  expect([(await reaches("done")).outcome, terminal.sent]).toEqual(["simulated", 0]);
  expect(await board()).toMatchObject({ real: true, sendAllowed: false });
});
