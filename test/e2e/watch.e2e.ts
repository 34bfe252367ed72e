/*
 * Drives watches through the whole program against a simulated trading terminal, with a scripted
 * CLI playing the AI's part. withDesk starts the program and hands out what steers it, and
 * withWatch adds one saved watch. A test then gives a round its script, makes the round due in the
 * database and polls the board until the outcome shows. A kill replaces both program and page, so
 * they are fetched through a function and not kept.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { closeDb, openDb } from "../../core/store/db.ts";
import type { WindowApi } from "../../shared/api.ts";
import type { WatchBoardData } from "../../shared/desks.ts";
import type { WatchConfig } from "../../shared/watch.ts";
import { type CliScript, installCli, PROGRAM } from "../../sim/cli/install.ts";
import { until } from "../harness.ts";
import { isOpening } from "../team-plan.ts";
import { GOLD_BUY, GOLD_LIMIT, goldWatch, reporting } from "../watch-plan.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { ask, joinAi } from "./road.ts";

declare const zuv: WindowApi;

/** The program in LIVE, with gold held at 2000; the rounds of its watches are the scripted AI program's. */
async function withDesk() {
  const { dataDir, port } = await freshData({ dryRun: false, onboardingDone: true });
  // It serves for the start and again before each round. The running program keeps the
  // SIM_CLI_SCRIPT it was started with, so a later script has to take the place of the first.
  const install = (script: CliScript) => installCli(join(dataDir, "cli"), "claude", script);
  const env = { ZUV_WATCH_CLI: PROGRAM, ZUV_TEAM_CLI: PROGRAM, SIM_CLI_SCRIPT: install({}), ZUV_TASK_MS: "200" };
  const terminal = await openTerminal({ port });
  terminal.setPrice("XAUUSD", 2000, 0);
  async function start() {
    const opened = await openProgram(dataDir, env);
    await terminalConnected(opened.page);
    return opened;
  }
  // After a kill this is another program with another page; a page taken from running() earlier is
  // dead by then.
  let running = await start();

  // Waits until holds returns something truthy and then gives back the whole board, not that
  // value. A failed answer counts as "not yet", and running is read anew at each try.
  const shows = (what: string, holds: (board: WatchBoardData) => unknown) =>
    until(
      what,
      async () => {
        const answer = await running.page.evaluate(() => zuv.watchBoard());
        return answer.ok && answer.data && holds(answer.data) ? answer.data : undefined;
      },
      40_000,
    );
  return {
    ...{ dataDir, terminal, shows },
    running: () => running,
    // Counts the opening commands that reached the terminal, whether or not it answered them, so
    // an order sent twice shows up here.
    opens: () => terminal.commands("trade").filter(({ params }) => isOpening(params)).length,
    /** Lets the time pass to the next round, as soon as the last one's session is gone. */
    async round(script: CliScript) {
      await until("the last session's end", () => readdirSync(join(dataDir, "watch", "run")).length === 0, 40_000);
      // The script goes in before the date is changed: as soon as next_at has passed, the round
      // may start, and it would play the previous script.
      install(script);
      const db = openDb(join(dataDir, "data", "store.sqlite"));
      db.prepare("UPDATE watches SET next_at = ?").run(new Date().toISOString());
      closeDb(db);
    },
    // SIGKILL leaves the program no time to save or tidy up. What meanwhile does happens while no
    // program runs, so the next start has to find it out from the terminal.
    async killed(meanwhile = () => {}) {
      await running.program.stop("SIGKILL");
      meanwhile();
      running = await start();
    },
  };
}

async function withWatch(config?: Partial<WatchConfig>) {
  const desk = await withDesk();
  // At 1440 minutes, a whole day, no second round falls due by itself during a test; round()
  // brings each one about. config comes last and overrides the defaults.
  const args = { name: "Gold", ...goldWatch(), every_min: 1440, enabled: true, ...config };
  expect(await desk.running().page.evaluate((args) => zuv.tool("save_watch", args), args)).toMatchObject({ ok: true });
  return desk;
}

test("a watch runs a fast day with its rounds, findings and tickets", async () => {
  const { round, shows, terminal, running, opens } = await withWatch();
  const { page, program } = running();
  // This is deliberately not awaited yet: the listener has to be in place before the round begins,
  // or its first change could be missed.
  const pushed = page.evaluate(() => new Promise<void>((changed) => void zuv.onWatchChanged(changed)));
  // The scripted AI tries to place an order itself instead of reporting a finding. The two
  // openings counted at the end are those of the two findings, so this one must not get through.
  const sneak = { call: "quick_order", args: { symbol: "XAUUSD", side: "BUY", volume: 0.01 } };
  await round({ steps: [sneak, ...reporting({ findings: [GOLD_BUY], note: "Guard it above 2005." })] });
  await pushed;
  const [{ id, ticket }] = (await shows("the order", ({ findings }) => findings[0]?.status === "sent")).findings;
  await page.evaluate((id) => zuv.watchRate(id, "bad", { rule: "Only limits." }), id);
  expect(await page.evaluate(() => zuv.watchBrief(1))).toMatchObject({
    data: expect.stringContaining("Guard it above"),
  });

  // This round is only played if its brief carries the correction.
  terminal.setPrice("XAUUSD", 2010);
  const actions = [{ do: "move_sl", ticket, sl: 2005, reason: "It is in profit." }];
  // The script is chosen by a text that the brief contains. Without the correction in the brief
  // there is no report, and the stop would not move.
  await round({ briefs: { "Only limits.": reporting({ actions, corrections_used: [1] }) } });
  await shows("the stop's move", ({ actions }) => actions[0]?.status === "done");
  // The moved stop is hit at 2005, 5 above the buying price of 2000. With 10 at risk at first,
  // that is the +0.5 R which the next round's brief has to contain.
  terminal.setPrice("XAUUSD", 2005);
  await shows("the result", ({ findings }) => findings[0].outcome);

  await round({ briefs: { "+0.5 R": reporting({ findings: [{ ...GOLD_LIMIT, void_beyond: 1998 }] }) } });
  // The newest finding comes first: findings[0] is now the limit order, and the buy has moved to
  // index 1.
  await shows("the waiting order", ({ findings }) => findings.length === 2 && findings[0].open);
  // This is the price given as void_beyond; reaching it cancels the waiting order.
  terminal.setPrice("XAUUSD", 1998);
  await shows("its cancelling", ({ findings }) => !findings[0].open);

  await round({ steps: [{ complain: "usage limit reached" }, { exit: 1 }] });
  // Rounds are listed newest first as well. The failed one counts among today's 4 but not in the
  // average: 3 rounds of 120 tokens make the 360.
  expect(await shows("the hold", ({ quota }) => quota)).toMatchObject({
    watches: [{ open: 0, running: false, tally: { won: 1, net_r: 0.5 }, avg: { haiku: { rounds: 3, tokens: 120 } } }],
    findings: [{}, { outcome: { kind: "sl", profit: 5 } }],
    rounds: [{ status: "failed" }, { status: "done" }, { used: [1], actions: 1 }, { findings: 1 }],
    today: { rounds: 4, tokens: 360 },
  });
  expect([opens(), terminal.account.positions.size, terminal.account.orders.size]).toEqual([2, 0, 0]);
  await page.evaluate(() => zuv.watchLiftQuota());
  await shows("the hold's end", ({ quota }) => !quota);
  for (const told of ["keep awake: on", "Gold: order terkirim", "Gold: order dibatalkan", "batas pemakaian AI"]) {
    await until(told, () => program.output().includes(told));
  }
});

test("with a lost answer and a kill nothing is sent twice, and the tickets tell the truth", async () => {
  const { round, shows, terminal, killed, opens } = await withWatch();
  // The terminal carries out the order, but its answer gets lost, once. The program has to
  // recognise the open position as its own instead of sending the order again.
  terminal.fault("trade", { drop: "after", match: isOpening, times: 1 });
  await round({ steps: reporting({ findings: [GOLD_BUY] }) });
  await shows("the lost order", ({ findings }) => findings[0]?.open);
  // Closed at the terminal and not through the program, so the outcome is "closed" and neither a
  // stop nor a target.
  terminal.close([...terminal.account.positions.keys()][0]);
  await shows("the user's own closing", ({ findings }) => findings[0].outcome?.kind === "closed");

  terminal.fault("trade", { silent: true, match: isOpening });
  // Another buy would ask its user first, who has just closed one.
  const sell = { ...GOLD_LIMIT, side: "sell", entry: 2005, sl: 2015, tp: 1980 };
  await round({ steps: reporting({ findings: [sell] }) });
  // The terminal's commands are watched here and not the board, since the program is still waiting
  // for an answer that won't come. The kill falls into that wait.
  await until("the second order", () => opens() === 2, 40_000);
  // With no program running, 2005 fills the sell order and 1980 reaches its target. That is a
  // profit of 25 with 10 at risk, from 2005 to the stop at 2015, hence 2.5 R.
  await killed(() => {
    terminal.setPrice("XAUUSD", 2005);
    terminal.setPrice("XAUUSD", 1980);
  });
  const { findings } = await shows("its result", ({ findings }) => findings[0].outcome);
  expect(findings[0]).toMatchObject({ status: "sent", lot: 0.01, outcome: { kind: "tp", profit: 25, r: 2.5 } });
  // Still two after the restart: the order without an answer was looked up, not sent anew.
  expect(opens()).toBe(2);
});

test("a team's watch makes its finding a case, which ends with the watch", async () => {
  const { round, shows, opens, running } = await withWatch({ entry: "team" });
  // Only the watch's own round has "market watcher" in its brief and reports. Other sessions, here
  // the team's, just wait, so the first case is still open when the second finding on the same
  // symbol is turned away.
  await round({
    briefs: { "market watcher": reporting({ findings: [GOLD_BUY, GOLD_LIMIT] }) },
    steps: [{ wait: 60_000 }],
  });
  const { findings } = await shows("both answers", ({ findings }) => findings[0]?.status_note);
  expect([findings, opens()]).toMatchObject([
    [
      { status_note: expect.stringContaining("Tidak diserahkan ke Tim: Tim masih mengerjakan peluang lain di XAUUSD") },
      { status: "handed", team: { id: 1, simulated: false } },
    ],
    0,
  ]);
  // Switching the watch off has to cancel the case that the team is still working on.
  await running().page.evaluate(() => zuv.tool("switch_watch", { name: "Gold", enabled: false }));
  await shows("the end of the case", ({ findings }) => findings[1].team?.outcome === "cancelled");
});

test("on its board a watch for weekday mornings is set up, followed, taught and stopped", async () => {
  const { round, shows, terminal, running, opens } = await withDesk();
  const { page } = running();
  page.setDefaultTimeout(30_000);
  // The match is exact because some names begin alike: "Batal" would otherwise also hit "Batalkan
  // order". within tells equal names apart, such as "Kirim order" on a finding and in its sheet.
  const press = (name: string, within: Page | Locator = page) =>
    within.getByRole("button", { name, exact: true }).click();
  await page.evaluate('location.hash = "/otomasi"');
  await press("Atau buat pantauan");

  // A locator is looked up anew at each use, so this one serves every dialog that opens later.
  const sheet = page.getByRole("dialog");
  await press("Pantauan baru");
  await sheet.getByLabel("Nama", { exact: true }).fill("Emas pagi");
  const notAllowed = sheet.getByText("belum diizinkan");
  await sheet.getByLabel("Tambah simbol").fill("eurusd");
  await notAllowed.waitFor();
  await sheet.getByLabel("Tambah simbol").fill("xauusd");
  await notAllowed.waitFor({ state: "detached" });
  await sheet.getByLabel("Yang dicari").fill("Cari pullback emas.");
  await sheet.getByRole("radio", { name: "Atur per hari" }).click();
  // Each weekday swaps its preset hours for one added time, which Enter accepts as offered. Five
  // days with one round each make the 5 a week expected below.
  for (const day of ["Sen", "Sel", "Rab", "Kam", "Jum"]) {
    await press(`Hapus 13.00 sampai 22.00 dari ${day}`);
    await press(`Tambah jam untuk ${day}`);
    await sheet.getByLabel("Jam", { exact: true }).press("Enter");
  }
  await sheet.getByText(/^5 putaran seminggu/).waitFor();
  // Enter in a field must not start the watch; the sheet answers that Enter alone is not enough.
  await sheet.getByLabel("Batas entry sehari").press("Enter");
  await sheet.getByText(/Enter saja tidak cukup/).waitFor();
  await sheet.getByRole("radio", { name: "Tanya saya dulu" }).click();
  await press("Mulai pantauan");
  const watch = page.getByRole("article", { name: "Emas pagi" });
  await watch.getByText(/^Berikutnya /).waitFor();
  const [{ next_at }] = (await shows("the watch", ({ watches }) => watches.length)).watches;
  // The date depends on the day the test runs, so only the time is compared.
  expect(next_at).toMatch(/T01:00:00/);
  await page.getByRole("radio", { name: /^Semua \d/ }).click();
  await page.getByRole("heading", { name: "Belum ada otomasi selain pantauan." }).waitFor();
  await page.getByText(/^Di akun .+: pantauan 1\./).waitFor();
  await press("Lihat pantauan");

  await press("Pantauan baru");
  // This is the existing name with other capitals and a second space, and it still has to count as
  // taken.
  await sheet.getByLabel("Nama", { exact: true }).fill("emas  PAGI");
  await press("Simpan dulu");
  await sheet.getByText("Nama itu sudah dipakai. Pilih nama lain.").waitFor();
  await press("Batal");

  await round({ steps: reporting({ findings: [GOLD_LIMIT] }) });
  const found = page.getByRole("article", { name: "XAUUSD BUY" });
  await page.getByRole("row", { name: /Peluang ditemukan.*Gold is rising/ }).waitFor();
  // At 1990 the finding can't be made into an order; back at 2000 the same button leads to the
  // preview. Neither press sends anything, which the count of 0 confirms before the sheet's own
  // button is used.
  terminal.setPrice("XAUUSD", 1990);
  await press("Kirim order", found);
  await sheet.getByText("Tidak bisa diproses").waitFor();
  await press("Kembali", sheet);
  terminal.setPrice("XAUUSD", 2000);
  await press("Kirim order", found);
  await sheet.getByText("Rugi jika kena SL").waitFor();
  expect(opens()).toBe(0);
  await press("Kirim order", sheet);
  await press("Selesai", sheet);
  await press("Buruk", found);
  await press("Stop terlalu sempit");
  await press("Simpan koreksi");
  const rule = watch.getByText(/^Letakkan stop loss/);
  await rule.waitFor();
  await press("Ubah", found);
  const written = found.getByRole("textbox");
  expect(await written.inputValue()).toBe(await rule.innerText());
  // Cancelling throws the draft away, and the saved rule stands again.
  await written.fill("Tunggu candle menutup.");
  await press("Batal", found);
  await found.getByText(/Letakkan stop loss/).waitFor();
  await press("Ubah", found);
  await written.fill("Tunggu candle menutup.");
  await press("Tambah koreksi", watch);
  const another = watch.getByRole("textbox", { name: "Tambah koreksi" });
  await another.fill("Hanya sesi");
  // Leaving the page, unlike cancelling, keeps both drafts: the changed rule and the correction
  // just begun. Waiting until the field is gone makes sure that the later look meets a newly built
  // page.
  await page.evaluate('location.hash = "/order"');
  await another.waitFor({ state: "detached" });
  await page.evaluate('location.hash = "/otomasi"');
  await press("Lihat pantauan");
  await another.waitFor();
  expect([await written.inputValue(), await another.inputValue()]).toEqual(["Tunggu candle menutup.", "Hanya sesi"]);
  await press("Batal", watch);
  await press("Simpan koreksi");
  await watch.getByText("Tunggu candle menutup.").waitFor();
  // The edit replaces the old rule instead of adding a second one.
  expect(await rule.count()).toBe(0);
  await press("Lihat brief lengkap");
  await sheet.getByText(/Tunggu candle menutup/).waitFor();
  await press("Tutup", sheet);
  await press("Batalkan order");
  await page.getByText(/^Order \d+ dibatalkan\.$/).waitFor();
  expect([opens(), terminal.account.orders.size]).toEqual([1, 0]);

  // Stopping needs no terminal.
  await terminal.stop();
  await watch.getByRole("switch", { name: "Nyalakan pantauan Emas pagi" }).click();
  await watch.getByText(/^Mati\./).waitFor();
  // The first press only asks, and the second one deletes.
  await press("Hapus", watch);
  await press("Hapus", watch);
  await page.getByRole("heading", { name: "Belum ada pantauan" }).waitFor();
});

test("the question whether to turn on an AI's watch stands above its answers, however short the brief is", async () => {
  const { dataDir, running } = await withDesk();
  const { page } = running();
  await page.setViewportSize({ width: 1280, height: 800 });
  // The watch is saved by an AI over its own connection, not by the user in the page, so turning
  // it on raises the question measured below.
  await ask(await joinAi(dataDir), "save_watch", { name: "Gold", ...goldWatch({ brief: "Buy dips", entry: "ask" }) });
  await page.evaluate('location.hash = "/otomasi"');
  await page.getByRole("radio", { name: /^Pantau/ }).click();
  await page.getByRole("switch", { name: "Nyalakan pantauan Gold" }).click();
  const question = (await page.getByText("Nyalakan pantauan ini?").boundingBox())!;
  const yes = (await page.getByRole("button", { name: "Nyalakan", exact: true }).boundingBox())!;
  // y grows downwards, so the button's top must lie below the question's lower edge: for a
  // question at 300 that is 24 high, beyond 324.
  expect(yes.y).toBeGreaterThan(question.y + question.height);
});
