/*
 * Checks that what a user has made, chosen or typed is still there after the program, the disk or
 * the browser profile has failed, and after an AI has changed the same thing. The first test kills
 * and restarts the program over one data directory, and its expectations add up from restart to
 * restart. The second saves a watch from outside while its form is open, and the third follows an
 * order form through a dry run and a real one.
 */
import { mkdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import type { AppAlertRecord } from "../../shared/app-alerts.ts";
import { openProgram, terminalConnected } from "./opened.ts";
import { openRoad, slipOf } from "./road.ts";

declare const zuv: WindowApi;

/**
 * Gold in these tests trades far below 9000, so the alert doesn't go off and stays in the list.
 */
const setAlert = (page: Page, name: string) =>
  page.evaluate(
    (name) => zuv.tool("set_alert", { symbol: "XAUUSD", name, condition: { op: "gt", value: 9000 } }),
    name,
  );

test("what the user made and was told is kept outlasts a full disk, a lost browser profile and kills of the program", async () => {
  const { dataDir, page: first, program: running } = await openRoad();
  // Both are replaced at each restart. The helpers below are functions for that reason: a locator
  // made once would go on pointing at the page of a killed program.
  let [page, program] = [first, running];
  const names = () =>
    page.evaluate(async () => {
      const answer = await zuv.tool("list_alerts", { scope: "all" });
      return answer.ok && (answer.data as { app: AppAlertRecord[] }).app.map(({ name }) => name).join(" ");
    });
  const timeframe = () => page.getByRole("radio", { name: "H4", exact: true, checked: true });
  const banner = () => page.getByRole("alert").getByText("The latest changes in this window are not saved yet.");
  /** The copy is written beside itself first, and here that fails. */
  const draft = join(dataDir, "window.json.tmp");
  // A directory that bears the draft's name makes the write of a file there fail, without filling
  // anything.
  const fillDisk = () => mkdirSync(draft);
  const freeDisk = () => rmSync(draft, { recursive: true });
  // SIGKILL leaves no time to save on the way out, so whatever is found afterwards had been
  // written before. With the profile gone too, it must come from outside the browser's own
  // storage.
  async function killed(lost: "profile" | "nothing"): Promise<void> {
    await program.stop("SIGKILL");
    if (lost === "profile") rmSync(join(dataDir, "browser"), { recursive: true });
    ({ page, program } = await openProgram(dataDir));
    await terminalConnected(page);
  }

  await expect.poll(names).toBe("");
  expect(await setAlert(page, "one")).toMatchObject({ ok: true });
  await page.evaluate('location.hash = "/pasar"');
  await page.getByRole("radio", { name: "H4", exact: true }).click();
  await timeframe().waitFor();
  await killed("profile");
  await expect.poll(names).toBe("one");

  fillDisk();
  // The refused alert must leave no trace: the lists below still have to read "one".
  expect(await setAlert(page, "refused")).toMatchObject({ ok: false });
  await banner().waitFor();
  // So the browser does after some writes that the disk has refused.
  await page.evaluate("localStorage.clear()");
  await expect.poll(names).toBe("one");
  // The disk still refuses, so this start has only what was saved before.
  await killed("profile");
  await expect.poll(names).toBe("one");

  freeDisk();
  expect(await setAlert(page, "two")).toMatchObject({ ok: true });
  const preference = () => page.getByLabel("New preference");
  await page.evaluate('location.hash = "/pengaturan/ai"');
  // Nothing submits this text, nor the brief below. Both are drafts, and have to be back after the
  // kill.
  await preference().fill("Never on Fridays");
  const brief = () => page.getByLabel("What to look for");
  async function openNewWatch(): Promise<void> {
    await page.evaluate('location.hash = "/otomasi"');
    await page.getByRole("radio", { name: /^Watcher/ }).click();
    await page.getByRole("button", { name: "New watch" }).click();
  }
  await openNewWatch();
  await brief().fill("A pullback");
  await killed("nothing");
  await expect.poll(names).toBe("two one");
  await page.evaluate('location.hash = "/pengaturan/ai"');
  await expect.poll(() => preference().inputValue()).toBe("Never on Fridays");
  await openNewWatch();
  await expect.poll(() => brief().inputValue()).toBe("A pullback");
  await page.getByRole("button", { name: "Cancel", exact: true }).click();
  await page.evaluate('location.hash = "/pasar"');
  // H4 was chosen before the first kill and not touched since, so it has come through all three
  // restarts.
  await timeframe().waitFor();
});

test("what is typed into a form outlasts it, is never cut, and is all that is laid over what an AI changed meanwhile", async () => {
  const { page } = await openRoad();
  const save = (brief: string, entry: "auto" | "ask") =>
    page.evaluate(
      (given) =>
        zuv.tool("save_watch", {
          ...{ name: "Gold", symbols: ["XAUUSD"], timeframe: "M15", every_min: 15, model: "claude-haiku-4-5" },
          ...{ schedule: { kind: "simple", days: [1], all_day: true }, ...given },
        }),
      { brief, entry },
    );
  const stored = () =>
    page.evaluate(async () => {
      const answer = await zuv.tool("list_watches");
      return answer.ok && (answer.data as { watches: object[] }).watches[0];
    });
  const sheet = page.getByRole("dialog");
  const press = (name: string) => sheet.getByRole("button", { name, exact: true }).click();
  const edit = async () => {
    await page.getByRole("radio", { name: /^Watcher/ }).click();
    await page.getByRole("button", { name: "Edit", exact: true }).click();
  };
  expect(await save("Look for a pullback.", "auto")).toMatchObject({ ok: true });
  await page.evaluate('location.hash = "/otomasi"');

  await edit();
  await sheet.getByRole("radio", { name: "30", exact: true }).click();
  await save("Wait for the news.", "ask");
  await press("Save");
  await sheet.waitFor({ state: "detached" });
  // The two are merged by field. The user changed only the interval, to 30, and the other save
  // changed brief and entry. That save also sent 15, but this is what the form had started from,
  // so it doesn't count as a change.
  expect(await stored()).toMatchObject({ every_min: 30, brief: "Wait for the news.", entry: "ask" });

  // 13 characters 800 times make 10,400. The message says 10,399 because the space at the end
  // isn't counted, yet the field has to give back all 10,400 after the reload.
  const long = "Buy the dip. ".repeat(800);
  await edit();
  const brief = sheet.getByLabel("What to look for");
  await brief.fill(long);
  await press("Save");
  await sheet.getByText("Too long: 10,399 characters, at most 10,000.").waitFor();
  await page.keyboard.press("Escape");
  await sheet.waitFor({ state: "detached" });
  await page.reload();
  await edit();
  expect(await brief.inputValue()).toBe(long);

  // Both have changed the same: the user is told first.
  await brief.fill("Buy the dip.");
  await save("Sell the rally.", "ask");
  await press("Save");
  await sheet.getByText("has also been changed elsewhere").waitFor();
  expect(await stored()).toMatchObject({ brief: "Sell the rally." });
  // The first press only warned and stored nothing. The second, after the warning, is taken as the
  // user's decision.
  await press("Save");
  await sheet.waitFor({ state: "detached" });
  // The outside save had put 30 back to 15. The user didn't touch the interval this time, so 15
  // stays and only the brief is laid over it.
  expect(await stored()).toMatchObject({ every_min: 15, brief: "Buy the dip." });
});

test("an order that was only validated stands in its form until it is sent", async () => {
  const { page, terminal } = await openRoad({ dryRun: true });
  const stop = page.getByLabel("Stop loss");
  const preview = page.getByRole("button", { name: "Preview Market Sell 0.01 XAUUSD" });
  const confirm = async (yes: string) => {
    await preview.click();
    await slipOf(page).getByRole("button", { name: yes }).click();
    await slipOf(page).getByRole("button", { name: "Done" }).click();
    await page.evaluate('location.hash = "/jurnal"');
    // The form has to be really gone before the way back, or the test would only see the same
    // field again.
    await stop.waitFor({ state: "detached" });
    await page.evaluate('location.hash = "/order"');
  };
  await page.evaluate('location.hash = "/order"');
  await page.getByRole("radio", { name: "Market Sell" }).click();
  await stop.fill("2360");
  await confirm("Validate order");
  await page.evaluate(() => zuv.saveSettings({ dryRun: false }));
  expect(await stop.inputValue()).toBe("2360");
  await confirm("Send order");
  expect([...terminal.account.positions.values()]).toMatchObject([{ type: "SELL", sl: 2360 }]);
  // Once really sent, the order is done with, and its stop must not slip into the next one.
  expect(await stop.inputValue()).toBe("");
});
