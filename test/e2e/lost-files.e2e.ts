/*
 * Damages or removes one data file at a time between two runs, or before the first, and checks
 * what the next start tells its user and what it holds back. The files are touched while no
 * program runs on them, except for the blocked PIN draft, whose failure is wanted in a running
 * one. Most texts are Indonesian because fresh data starts in that language; one test switches to
 * English on the way.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { startProgram, until } from "../harness.ts";
import { freshData } from "./data.ts";
import { openConnected, openProgram, terminalConnected } from "./opened.ts";

declare const zuv: WindowApi;

const PIN = "271828";
const ORDER = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.01 };

test("new orders wait when the limits were lost, until the user has seen and saved them", async () => {
  const { dataDir, program: first, page: before } = await openConnected({ onboardingDone: true });
  await before.evaluate((pin) => zuv.pinSet(pin), PIN);
  await first.stop();
  // SQLite can keep recent writes in side files next to the database. After a proper stop none may
  // be left, or a copy of the .sqlite files alone would lack them.
  const data = readdirSync(join(dataDir, "data"));
  expect(
    data.filter((file) => !file.endsWith(".sqlite")),
    "a copy of the data files alone is whole",
  ).toEqual([]);
  // Other files of the same data are still there, so the next start can tell lost limits from a
  // first start.
  rmSync(join(dataDir, "risk.json"));

  const { page } = await openProgram(dataDir);
  await terminalConnected(page);
  const preview = () => page.evaluate((order) => zuv.tool("preview_order", order), ORDER);
  // Nobody answers for the owner while the window is locked.
  await page.getByRole("dialog", { name: "ZUV terkunci" }).waitFor();
  // That something doesn't appear can't be waited for, so this gives the question a second in
  // which it could have come up.
  await page.waitForTimeout(1000);
  expect(await page.getByRole("alertdialog").count()).toBe(0);
  await page.keyboard.type(PIN);
  await page.getByText("risk.json, batas risiko Anda").waitFor();
  expect(await preview()).toMatchObject({ ok: false, error: expect.stringContaining("new orders wait") });

  await page.getByRole("button", { name: "Periksa batas risiko" }).click();
  await page.getByText("order baru menunggu sampai Anda menyimpan ini").waitFor();
  // Saving is what ends the wait, even with no value changed: the same preview passes right after
  // it.
  await page.getByRole("button", { name: "Simpan batas risiko" }).click();
  await page.getByText("Tersimpan dan langsung berlaku.").waitFor();
  expect(await preview()).toMatchObject({ ok: true });
});

test("a lock whose file can't be read is off, and its user is told so, and why a new PIN isn't saved", async () => {
  const { dataDir } = await freshData({ onboardingDone: true });
  // The text breaks off inside a string, so it can't be parsed.
  writeFileSync(join(dataDir, "pin.json"), '{"v":1,"hash":"9c60');
  const { page } = await openProgram(dataDir);
  const notice = page.getByRole("alertdialog", { name: "ZUV terbuka tanpa PIN" });
  await notice.getByText('"Order oleh AI" menjadi "Tetap dikirim"').waitFor();
  await notice.getByRole("button", { name: "Mengerti" }).click();
  await notice.waitFor({ state: "hidden" });

  // The file is written beside itself first, and here that fails.
  const draft = join(dataDir, "pin.json.tmp");
  // A directory now has the name that the draft needs, so each write of the PIN file fails until
  // it is removed.
  mkdirSync(draft);
  await page.evaluate('location.hash = "/pengaturan/aman"');
  // The first of two saves that must report the failure: this setting, and then the PIN itself.
  await page.getByLabel("Order oleh AI").selectOption("Ditahan sampai dibuka");
  await page.getByText("Gagal mengakses berkas").waitFor();
  await page.getByRole("switch", { name: "PIN", exact: true }).click();
  const dialog = page.getByRole("dialog", { name: "Atur PIN" });
  for (const field of ["PIN baru", "Ulangi PIN baru"]) await dialog.getByLabel(field, { exact: true }).fill(PIN);
  await page.keyboard.press("Enter");
  await dialog.getByText("Gagal mengakses berkas").waitFor();
  rmSync(draft, { recursive: true });
  // The dialog has kept both entries, so Enter alone is enough for the second try.
  await page.keyboard.press("Enter");
  await page.getByText("PIN disimpan").waitFor();
});

test("a damaged file is named, and the program goes on with a fresh one beside it", async () => {
  const { dataDir } = await freshData({ onboardingDone: true });
  const data = join(dataDir, "data");
  // Plain text is no SQLite database. The same text is compared at the end, to show that the
  // damaged file was set aside unchanged.
  const content = "x".repeat(5000);
  mkdirSync(data);
  writeFileSync(join(data, "store.sqlite"), content);

  const program = startProgram({ dataDir, endsToRestart: true });
  // This program is started without openProgram, so the test itself sees to its stop, also when an
  // expectation fails.
  onTestFinished(async () => void (await program.stop()));
  const page = await program.page();
  const question = page.getByRole("alertdialog", { name: "satu file rusak" });
  await question.getByText(join(data, "store.sqlite")).waitFor();
  await page.locator("main").getByText("Tutup ZUV, perbaiki penyebabnya").waitFor();
  // As long as the question is open, the page must not blame the connection to the terminal.
  expect(await page.locator("main").innerText()).not.toContain("MetaTrader");
  const fresh = question.getByRole("button", { name: "Lanjut dengan file baru" });
  // The page goes before its click is answered.
  await fresh.click().catch(() => {});
  // The old process has to be gone before another one opens the same directory.
  await until("the end", () => program.child.exitCode !== null);

  const { page: next } = await openProgram(dataDir);
  await next.getByText("store.sqlite, data Anda").waitFor();
  await next
    .getByRole("alertdialog")
    .getByText(`kembalikan ke tempatnya, lalu buka lagi: ${join(data, "store.sqlite")}`)
    .waitFor();
  expect(await next.evaluate(async () => (await zuv.getStatus()).bridge)).toMatchObject({ error: null });
  const kept = readdirSync(data).find((file) => file.startsWith("store.sqlite.damaged-"));
  expect(readFileSync(join(data, kept!), "utf8")).toBe(content);
});

test("a start without readable settings speaks the window's language, and claims no mode", async () => {
  const { dataDir } = await freshData({ onboardingDone: true, dryRun: false });
  const { program, page: before } = await openProgram(dataDir);
  await before.getByRole("link", { name: "Mode LIVE" }).waitFor();
  await program.stop();
  // The closing brace is missing. The word false can still be made out, but the file as a whole
  // can't be read, so the mode counts as unknown.
  writeFileSync(join(dataDir, "settings.json"), '{ "dryRun": false');

  const { page } = await openProgram(dataDir);
  const question = page.getByRole("alertdialog", { name: "satu file rusak" });
  await question.getByText("matikan Algo Trading di MT5").waitFor();
  await question.getByRole("button", { name: "Nanti" }).click();
  await page.locator("main").getByText("matikan Algo Trading di MT5").waitFor();
  // The program had been LIVE. A header that fell back to "Simulasi" would claim a mode that
  // nobody has confirmed.
  expect(await page.locator("header").innerText()).not.toContain("Simulasi");

  await page.evaluate('location.hash = "/pengaturan/order"');
  await page.locator("main").getByText("matikan Algo Trading di MT5").waitFor();
  // A way back to simulation would also claim to know the present mode.
  expect(await page.getByRole("button", { name: "Kembali ke simulasi" }).count()).toBe(0);
  await page.evaluate('location.hash = "/pengaturan/tampil"');
  // The language can be changed even though the settings file is damaged, and the notice on the
  // overview follows it.
  await page.getByRole("radio", { name: "English" }).click();
  await page.getByRole("heading", { name: "Appearance" }).first().waitFor();
  await page.evaluate('location.hash = "/ringkasan"');
  await page.getByText("This data file is damaged").waitFor();
});
