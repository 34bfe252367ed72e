/*
 * Starts the program as a child process, each time on a fresh data folder, and checks what its
 * user meets at the edges of its life: first and second starts, kills, quits, restarts and things
 * that are missing or taken. A test reads the result from the page, through playwright and the
 * `zuv` object there, or from the child's exit code and output. Whatever has to outlast a restart
 * is looked for by handing the same dataDir to the next start. Program and page work in their own
 * time, so tests wait for a state or an event before they assert.
 */
import { once } from "node:events";
import { readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { createServer as createHttpServer } from "node:http";
import { type AddressInfo, createServer } from "node:net";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, onTestFinished, test } from "vitest";
import { AutomationStore } from "../../core/automation/store.ts";
import { findBrowser } from "../../desktop/browser.ts";
import { descendants, isRunning } from "../../desktop/processes.ts";
import type { WindowApi } from "../../shared/api.ts";
import { CERTIFICATE, SimulatedReleaseFeed } from "../../sim/providers/release-feed.ts";
import { startProgram, until } from "../harness.ts";
import { unixTest, WINDOWS } from "../platform.ts";
import { freshData } from "./data.ts";
import { openTerminal } from "./opened.ts";

/**
 * Exists only in the page. Functions given to page.evaluate run there, so they can use `zuv` but
 * no variable of the test around them.
 */
declare const zuv: WindowApi;

/**
 * The stop is registered before anything can fail, so a failed assertion leaves no process to the
 * next test. It also runs after a test that has stopped the program itself. Its result is dropped
 * here: an exit code counts only where a test looks at it.
 */
function start(dataDir: string, env?: NodeJS.ProcessEnv) {
  const program = startProgram({ dataDir, env });
  onTestFinished(async () => void (await program.stop()));
  return program;
}

/**
 * Asks anew at each call, so that it can be polled with until.
 */
const bridge = (page: Page) => page.evaluate(async () => (await zuv.getStatus()).bridge);

test("the window shows a terminal's status; a second start leaves it to the first; a kill leaves nothing behind", async () => {
  const { dataDir, port } = await freshData();
  await openTerminal({ port });
  const program = start(dataDir);
  const page = await program.page();
  await until("the terminal", async () => (await bridge(page)).connected);
  expect(await bridge(page)).toMatchObject({ listening: true, healthy: true, login: "50012345", error: null });
  expect(await page.evaluate(() => zuv.tool("get_positions"))).toMatchObject({ ok: true });

  // Has to end by itself, so no stop is registered for it. "exit" gives code and signal: [0, null]
  // is an ordinary end, not a kill.
  const second = startProgram({ dataDir });
  expect(await once(second.child, "exit")).toEqual([0, null]);
  expect(second.output()).toBe("");

  // Fails when a process is left over.
  await program.stop("SIGKILL");
  // A killed program can't tidy up. The next one gets the same folder and has to listen on the
  // port again without an error.
  expect(await bridge(await start(dataDir).page())).toMatchObject({ listening: true, error: null });
});

unixTest("a signal in the middle of the start is an ordinary quit", async () => {
  const program = start((await freshData()).dataDir);
  // Waits for the first child process and not for the page: with a page the start would be as good
  // as over.
  await until("the browser's process", () => descendants(program.child.pid!).length > 0);
  expect(await program.stop()).toBe(0);
});

unixTest("Ctrl+C reaches the program alone, which ends its browser with the window's last writes kept", async () => {
  const { dataDir } = await freshData();
  // With a group of its own the program can be signalled as a terminal does it, by the negative
  // process id, without the test runner being hit as well.
  const program = startProgram({ dataDir, ownGroup: true });
  onTestFinished(async () => void (await program.stop()));
  const page = await program.page();
  const [browser] = descendants(program.child.pid!);
  // A negative id asks for a group. If the browser were in the program's group, the SIGINT below
  // would reach it directly, and the program couldn't end it in order.
  expect(isRunning(-browser), "the browser leads a group of its own").toBe(true);
  // Written right before the signal, with no pause: only an orderly end of the browser can be
  // relied on to keep it.
  await page.evaluate('localStorage.setItem("last", "write")');
  process.kill(-program.child.pid!, "SIGINT");
  expect(await once(program.child, "exit")).toEqual([0, null]);
  const again = await start(dataDir).page();
  expect(await again.evaluate('localStorage.getItem("last")')).toBe("write");
});

test("a copy without the expert says so", async () => {
  const page = await start((await freshData()).dataDir).page();
  await page.getByRole("button", { name: "Buka folder EA" }).click();
  await page.getByText("Salinan Zuvara ini tidak menyertakan EA ZUV.").waitFor();
});

test("a data folder that can't be written is told in one sentence", async () => {
  const { dataDir } = await freshData();
  // This path is taken by the settings file, so no folder can be made there; hence the EEXIST
  // below.
  const taken = join(dataDir, "settings.json");
  const program = start(dataDir, { ZUV_USER_DATA_DIR: taken });
  // "close" comes after the output streams have ended, "exit" may come before; the text compared
  // next has to be complete.
  expect(await once(program.child, "close")).toEqual([1, null]);
  expect(program.output()).toBe(`The data folder ${taken} can't be written (EEXIST).\n`);
});

test("a missing browser is told in one sentence, and is no success", async () => {
  const { dataDir } = await freshData();
  const browser = join(dataDir, "none");
  const program = start(dataDir, { ZUV_BROWSER: browser });
  expect(await once(program.child, "close")).toEqual([1, null]);
  expect(program.output()).toContain(`The window needs a browser, and there is none at ${browser}.\n`);
});

test("a port that another program has is told, and taken once it is free", async () => {
  const { dataDir, port } = await freshData();
  const other = createServer().listen(port, "127.0.0.1");
  const page = await start(dataDir).page();
  const told = `Port ${port} sedang dipakai program lain, biasanya Claude Desktop`;
  expect(await bridge(page)).toMatchObject({ listening: false, error: expect.stringContaining(told) });
  other.close();
  // The program isn't started again: it has to try the port by itself until it gets it.
  await until("the free port", async () => (await bridge(page)).listening);
  expect((await bridge(page)).error).toBeNull();
});

test("with broken settings the window says what is wrong, and the file stays as it is", async () => {
  const { dataDir } = await freshData();
  const file = join(dataDir, "settings.json");
  writeFileSync(file, '{ "bridgePort": 80 }');
  const page = await start(dataDir).page();
  const { error } = await bridge(page);
  expect(error).toMatch(/^settings\.json .*bridgePort/m);
  // Saving has to fail with the very error that the status shows. A save that went through would
  // write over the file that the user still has to mend.
  expect(await page.evaluate(() => zuv.saveSettings({ theme: "dark" }))).toEqual({ ok: false, error });
  expect(await page.evaluate(() => zuv.accountSummary())).toEqual({ ok: false, error });
  await page.locator("main").getByText(error!).waitFor();
  // The count doesn't wait. Asked before the text is there, it could be 0 merely because nothing
  // was drawn yet.
  expect(await page.getByRole("dialog").count()).toBe(0);
  expect(readFileSync(file, "utf8")).toBe('{ "bridgePort": 80 }');
});

test("a newer release is told, and never over a line that anybody could change", async () => {
  const feed = await new SimulatedReleaseFeed({ version: "99.1", minEa: "1.27" }).listen();
  onTestFinished(() => feed.close());
  const { dataDir } = await freshData({ updateSource: feed.url });
  // Node reads this variable as a process starts, so the feed's certificate has to be in the
  // environment from the beginning.
  const page = await start(dataDir, { NODE_EXTRA_CA_CERTS: CERTIFICATE }).page();
  const check = () => page.evaluate(() => zuv.updateCheck());
  expect(await check()).toMatchObject({ state: "available", latest: "99.1", location: `${feed.url}/` });
  // Offers 99.2, which is newer still, but over plain http. After the redirect the check has to
  // end in an error and not in this version. Port 0 lets the system choose, and the number is
  // known only once the server listens.
  const open = createHttpServer((_, response) => response.end('{ "version": "99.2" }')).listen(0, "127.0.0.1");
  await once(open, "listening");
  onTestFinished(() => void open.close());
  feed.redirect = `http://127.0.0.1:${(open.address() as AddressInfo).port}/latest.json`;
  expect(await check()).toMatchObject({ state: "error", error: expect.stringContaining("https://") });
});

test("a window whose process was killed comes back, with all but its last second's writes", async () => {
  const { dataDir } = await freshData();
  const program = start(dataDir);
  const before = await program.page();
  await before.evaluate('localStorage.setItem("last", "write")');
  // Two seconds are more than the one second of writes that may be lost, so this one has to be
  // there again.
  await before.waitForTimeout(2000);
  const [browser] = descendants(program.child.pid!);
  process.kill(browser, "SIGKILL");
  // Windows names no signal, so there only the start of the message is looked for.
  await until("the loss in the log", () => program.output().includes(`renderer gone: ${WINDOWS ? "" : "SIGKILL"}`));
  await until("a window again", () => program.output().includes("renderer is back"));
  // The earlier page went with its browser, so the new one has to be fetched.
  const page = await program.page();
  expect(await bridge(page)).toMatchObject({ listening: true });
  expect(await page.evaluate('localStorage.getItem("last")')).toBe("write");
});

unixTest(
  "a browser that doesn't start again leaves the program at work, and the next start opens its window",
  async () => {
    const { dataDir } = await freshData();
    const browser = join(dataDir, "a-browser");
    // A link can be taken away and put back without touching the installed browser.
    symlinkSync(findBrowser()!, browser);
    const program = start(dataDir, { ZUV_BROWSER: browser });
    await program.page();
    // A browser that ends while the program starts ends that, too.
    await until("the window's start", () => program.output().includes("renderer ready"));
    rmSync(browser);
    // The browser before its own processes: otherwise their end is told as a loss of its own. Another child of the
    // program's may still be at work, such as the shell that it asks for its path.
    for (const id of descendants(program.child.pid!)) if (isRunning(id)) process.kill(id, "SIGKILL");
    await until("the failure in the log", () => program.output().includes("renderer not brought back"));
    symlinkSync(findBrowser()!, browser);
    // This second start ends and leaves the window to the first program, whose page is asked for
    // next. The link has to be back before it.
    await once(startProgram({ dataDir }).child, "exit");
    expect(await bridge(await program.page())).toMatchObject({ listening: true });
  },
);

test("closing the window asks while an automation waits, and ends the program when its user agrees", async () => {
  const { dataDir } = await freshData();
  const store = new AutomationStore(join(dataDir, "data", "store.sqlite"));
  // Due in 3,600,000 ms, an hour from now, so it still waits when the window is closed. It is
  // stored before the start, for the program to find.
  store.add("task", null, { prompt: "Good morning", repeat: "daily", runs: 0 }, "user", Date.now() + 3_600_000);
  store.close();
  const program = start(dataDir);
  const page = await program.page();
  // Otherwise the test's own driver lets the window close.
  page.on("dialog", () => {});
  // No user is so quick: the browser asks only once the page counts as touched.
  await page.waitForFunction("navigator.userActivation.hasBeenActive");
  const answer = async (text: string) => {
    // With runBeforeUnload the call doesn't wait for the page to go, so the question can be
    // answered afterwards.
    await page.close({ runBeforeUnload: true });
    const box = page.getByRole("alertdialog", { name: "1 otomasi masih menunggu" });
    await box.getByRole("button", { name: text }).click();
  };
  await answer("Tetap buka");
  expect(await bridge(page)).toMatchObject({ listening: true });
  // The window may be gone before the driver hears that its click arrived.
  await answer("Keluar").catch((error: Error) => expect(error.message).toMatch(/has been closed.*performing click/s));
  // Polled, because the exit may have happened already, and once would then wait for an event that
  // is past.
  await until("the end", () => program.child.exitCode !== null);
  expect(program.child.exitCode).toBe(0);
});

test("the user is told when a second program claims an account that is in use", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true, language: "en" });
  await openTerminal({ port });
  const page = await start(dataDir).page();
  await until("the terminal", async () => (await bridge(page)).connected);
  // Same port and same account as the first terminal, but another token: that makes it a rival and
  // not a reconnect.
  const second = await openTerminal({ port, token: "another", reconnectEvery: 100 });
  const told = page.getByRole("alert").filter({ hasText: "Two programs claim to be account 50012345" });
  await told.waitFor();
  await second.stop();
  expect(await bridge(page)).toMatchObject({ connected: true, healthy: true });
});

test("five wrong PINs hold the lock, also over a restart", async () => {
  const { dataDir } = await freshData();
  const first = start(dataDir);
  const page = await first.page();
  expect(await page.evaluate(() => zuv.pinSet("271828"))).toEqual({ ok: true });
  await page.evaluate(() => zuv.pinLockNow());
  // Four wrong tries here and one below make five; only the fifth answer has to say "held".
  for (let tries = 0; tries < 4; tries++) await page.evaluate(() => zuv.pinUnlock("000001"));
  expect(await page.evaluate(() => zuv.pinUnlock("000001"))).toMatchObject({ ok: false, error: "held" });
  // A kill allows no last write, so the hold must be on disk by now.
  await first.stop("SIGKILL");

  const again = await start(dataDir).page();
  expect(await again.evaluate(() => zuv.pinState())).toMatchObject({ locked: true });
  // Even the right PIN is refused, which shows that the hold itself has survived and not just the
  // lock.
  expect(await again.evaluate(() => zuv.pinUnlock("271828"))).toMatchObject({ ok: false, error: "held" });
});
