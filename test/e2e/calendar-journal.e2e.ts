/*
 * Plays one trader's session from start to end against two terminals and a real data folder:
 * calendar, picture card, journal, restart. The page is driven by what a user sees, and Node looks
 * only at the saved picture. The steps form one chain, as each count and each single "Delete"
 * button depends on the notes that the steps before it left behind. Two accounts share one
 * journal, so the account and tag filters decide which notes a step can reach. The last part stops
 * the program and opens it again on the same data folder to find the unsaved draft.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { freshFolder } from "../fresh-folder.ts";
import { until } from "../harness.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";

/**
 * Gives types only: the object exists in the page, so it may be used just inside callbacks handed
 * to page.evaluate, not in the test's own Node code.
 */
declare const zuv: WindowApi;

const GOLD = { symbol: "XAUUSD", side: "BUY", volume: 0.01 } as const;

test("a trader looks up the news, saves a card of it, and keeps a journal for two accounts", async () => {
  const pictures = freshFolder();
  const { dataDir, port } = await freshData({ onboardingDone: true, language: "en" });
  const terminal = await openTerminal({ port, login: 1001, historyDays: 0 });
  // Counted from the terminal's clock and not this computer's, so both releases lie ahead for the
  // program even if the two clocks differ.
  const time = terminal.market.clock.server() + 600;
  const figures = { importance: "high", actual: null, forecast: 165, previous: 142 } as const;
  terminal.setCalendar([
    { id: 1, time, currency: "USD", event: "Payrolls", ...figures },
    { id: 2, time: time + 60, currency: "EUR", event: "Rate decision", ...figures },
  ]);
  const { program, page } = await openProgram(dataDir, { ZUV_SNAP_DIR: pictures });
  await terminalConnected(page);
  const button = (name: string) => page.getByRole("button", { name, exact: true });
  // The code goes over as a string and runs in the page: go("kalender") sets the hash to
  // "/kalender". It doesn't wait for the screen, so the next step has to.
  const go = (route: string) => page.evaluate(`location.hash = "/${route}"`);

  await go("kalender");
  await page.locator(".calendar-next[data-urgent]", { hasText: "Payrolls" }).waitFor();
  // count() answers at once without waiting. The zero means something only because the line above
  // has already waited for the calendar to show its releases.
  expect(await button("Share Rate decision").count()).toBe(0);
  await button("EUR").press("Space");
  await button("Share Rate decision").waitFor();
  // The next release is told beside the last days, too, though it isn't one of theirs.
  await page.getByRole("radio", { name: "Last 7 days" }).click();
  await button("Share Rate decision").waitFor({ state: "detached" });
  await page.locator(".calendar-next", { hasText: "Payrolls" }).waitFor();

  await button("Share").press("Enter");
  await page.getByRole("radio", { name: "Pick releases" }).click();
  expect(await button("Save").isDisabled()).toBe(true);
  await page.getByRole("checkbox", { name: /Payrolls/ }).check();
  // The arrow key moves the choice from Feed to the radio beside it, and the picture size checked
  // below belongs to that choice.
  await page.getByRole("radio", { name: /^Feed/ }).press("ArrowRight");
  await button("Save").click();
  await page.getByRole("status").getByText(/saved/).waitFor();
  const [file] = readdirSync(pictures);
  const png = readFileSync(join(pictures, file));
  expect(file).toMatch(/^kalender-\d{4}-\d\d-\d\d\.png$/);
  // A PNG starts with 8 bytes of signature, then 4 of length and 4 of type for its first chunk.
  // The width therefore stands at byte 16 and the height at byte 20, both big-endian.
  expect([png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual([1080, 1920]);
  await page.keyboard.press("Escape");
  await page.getByRole("dialog").waitFor({ state: "detached" });

  const second = await openTerminal({ port, login: 1002, historyDays: 0 });
  await go("jurnal");
  const journal = page.locator(".journal");
  const notes = journal.getByRole("listitem");
  const account = journal.getByRole("combobox", { name: "Account" });
  // Enter in the tag field submits the form. Waiting for the note in the list keeps the next step
  // from running before the save is done.
  async function write(note: string, tags: string): Promise<void> {
    await journal.getByRole("textbox", { name: "Note" }).fill(note);
    await journal.getByRole("textbox", { name: "Tag" }).fill(tags);
    await page.keyboard.press("Enter");
    await notes.getByText(note).waitFor();
  }
  // Saving without words brings up the problem, and a single typed letter takes it away again,
  // before anything is saved.
  await journal.getByRole("button", { name: "Save note" }).click();
  const problem = journal.getByText("Write the note first.");
  await problem.waitFor();
  await journal.getByRole("textbox", { name: "Note" }).fill("W");
  await problem.waitFor({ state: "detached" });
  await write("Waited for the retest", " Breakout, , FOMC");
  // An Enter too many is no note without words.
  await page.keyboard.press("Enter");
  expect(await problem.count()).toBe(0);
  // The ticket tells whose note it is, whichever account is chosen.
  await journal.getByRole("textbox", { name: "Note" }).fill("Bought the dip");
  // The position is opened on the second terminal, so its ticket belongs to account 1002. It is
  // typed with a leading "#", which the lookup has to cope with.
  await journal.getByRole("textbox", { name: "Ticket" }).fill(`#${second.open(GOLD).ticket}`);
  await page.keyboard.press("Enter");
  await journal.getByText("Saved for account 1002, where its ticket is from.").waitFor();
  await account.selectOption({ label: "1002" });
  await notes.getByText("Bought the dip").waitFor();
  // The locator covers the whole page and a click fails if it matches two buttons. Choosing
  // account 1002 first leaves one note, and so one "Delete"; the tag filter does the same further
  // down.
  await button("Delete").click();
  await notes.first().waitFor({ state: "detached" });
  await write("Chased the spike", "news");
  await account.selectOption("all");
  // With all accounts shown the newer note comes first, so index 1 is "Waited for the retest" with
  // its fomc tag.
  await notes.nth(1).getByText("fomc").waitFor();
  // The second half of a double click, on the note that has moved up under the pointer.
  await notes.nth(1).getByRole("button", { name: "Delete", exact: true }).dispatchEvent("click", { detail: 2 });
  await journal.getByRole("combobox", { name: "Tag" }).selectOption("news");
  await notes.nth(1).waitFor({ state: "detached" });
  await button("Delete").click();
  await button("Put back").click();
  await notes.getByText("Chased the spike").waitFor();
  await button("Delete").click();
  await journal.getByRole("combobox", { name: "Tag" }).selectOption("");
  await notes.getByText("Waited for the retest").waitFor();
  expect(await notes.count()).toBe(1);

  // The one that was deleted before can be put back as well. A press elsewhere parts this one from the last.
  await journal.getByRole("heading", { name: "Journal" }).click();
  await button("Delete").click();
  await notes.first().waitFor({ state: "detached" });
  // Deletions come back last one first: this press returns "Waited for the retest", the next one
  // "Chased the spike", which was deleted before it.
  await button("Put back").click();
  await notes.getByText("Waited for the retest").waitFor();
  await button("Put back").click();
  await notes.getByText("Chased the spike").waitFor();

  // At the weekend its terminal is closed, and the notes are on this computer.
  await second.stop();
  await account.selectOption({ label: "1002" });
  await write("Planned the week", "plan");
  // So they are once their account left the list.
  const [{ key }] = (await page.evaluate(() => zuv.getStatus())).accounts.filter(({ login }) => login === "1002");
  // Asked again until the answer is ok, so a refusal at first doesn't fail the test.
  await expect.poll(() => page.evaluate((key) => zuv.accountForget(key), key)).toMatchObject({ ok: true });
  await account.selectOption("all");
  await notes.filter({ hasText: "Planned the week" }).getByText(key).waitFor();
  await notes.getByText("Waited for the retest").waitFor();
  await journal.getByRole("combobox", { name: "Tag" }).selectOption("plan");
  await notes.getByText("Waited for the retest").waitFor({ state: "detached" });
  // selectOption waits for its option to exist. Choosing news while plan is the filter shows that
  // tags of hidden notes are still offered.
  await journal.getByRole("combobox", { name: "Tag" }).selectOption("news");
  await journal.getByRole("combobox", { name: "Tag" }).selectOption("");

  // What was typed and not saved is there at the next start.
  await account.selectOption("");
  await journal.getByRole("textbox", { name: "Note" }).fill("Half a thought");
  await program.stop();
  const { page: next } = await openProgram(dataDir);
  await next.evaluate('location.hash = "/jurnal"');
  // Polled, because the text box may be on the page before the draft has been put into it.
  await until("the draft", () =>
    next
      .getByRole("textbox", { name: "Note" })
      .inputValue()
      .then((text) => text === "Half a thought"),
  );
});
