/*
 * Follows a trader with two accounts through the screens that show, export and compare the
 * figures. It is one long test whose steps build on each other: each trade closed on the way
 * raises the expected number of wins, and the files handed to the system are found by their place
 * in the list of openings. A step that is added or moved therefore changes the numbers that later
 * steps expect.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { freshFolder } from "../fresh-folder.ts";
import { until } from "../harness.ts";
import { freshData } from "./data.ts";
import { openProgram, openTerminal, terminalConnected } from "./opened.ts";
import { ask, joinAi } from "./road.ts";
import { isPdf, systemStandIns } from "./system-stand-ins.ts";

// The stand-ins are shell scripts.
test.skipIf(process.platform === "win32")(
  "a trader with two accounts reads, prints and compares the figures",
  async () => {
    const system = systemStandIns();
    const reportsDir = freshFolder();
    const { dataDir, port } = await freshData({ onboardingDone: true, language: "en", reportsDir });
    const main = await openTerminal({ port, login: 1001, tradeMode: "real", balance: 10_000, historyDays: 60 });
    const { page } = await openProgram(dataDir, system.env);
    await terminalConnected(page);
    // The second terminal comes only after the first has connected, which leaves 1001 as the
    // active account.
    const cent = await openTerminal({
      port,
      login: 1002,
      tradeMode: "real",
      currency: "USC",
      balance: 1500,
      historyDays: 0,
    });
    const button = (name: string) => page.getByRole("button", { name, exact: true });
    const shows = (text: string | RegExp) => page.getByText(text).first().waitFor();
    const go = (route: string) => page.evaluate(`location.hash = "/${route}"`);
    // The main button is enabled again when a reading is over, so this waits until the screen is
    // at rest.
    const rests = () => page.locator(".analytic-toolbar .button-main:enabled").waitFor();

    // The overview's curve is read by keys.
    await page.getByRole("img", { name: /^Chart of equity and balance/ }).press("ArrowRight");
    await page.locator(".plot-readout", { hasText: /Balance10,000\.00/ }).waitFor();
    await page.keyboard.press("Escape");
    await page.locator(".plot-readout").waitFor({ state: "detached" });

    // An AI's export opens the screen by itself.
    const ai = await joinAi(dataDir);
    expect(isPdf((await ask<{ file: string }>(ai, "export_report")).file)).toBe(true);
    await rests();
    const { overall } = await ask<{ overall: { net_profit: number; wins: number; losses: number } }>(
      ai,
      "get_performance",
    );
    await shows(`${overall.wins} won, ${overall.losses} lost`);
    const bySymbol = await page.locator(".breakdown tbody td:nth-child(3)").allTextContents();
    // The screen writes a true minus sign and thousands commas, which Number can't read:
    // "−1,234.50" has to become "-1234.50" first.
    const total = bySymbol.reduce((sum, text) => sum + Number(text.replace("−", "-").replaceAll(",", "")), 0);
    expect(total).toBeCloseTo(overall.net_profit, 2);

    // A second visit asks for nothing, also after the page was loaded anew; "Reload" does.
    const kept = () => page.evaluate<string>('localStorage.getItem("zuv.cache.v1")');
    const before = await kept();
    expect(before).toContain("get_equity_curve");
    await page.reload();
    await rests();
    // The stored text is compared whole, so even a reading with equal figures would show if it
    // changed anything in the entry.
    expect(await kept()).toBe(before);
    await button("Reload").click();
    await until("a new reading", async () => (await kept()) !== before);
    await rests();

    // A trade that closes meanwhile is counted, on the screen and in what an AI exports right after it.
    const closeOne = () => main.close(main.open({ symbol: "XAUUSD", side: "BUY", volume: 0.01, price: 1 }).ticket);
    // An opening price of 1 is far below gold's, so the trade closes with a profit and only the
    // wins go up.
    closeOne();
    await shows(`${overall.wins + 1} won, ${overall.losses} lost`);
    closeOne();
    await ask(ai, "export_report");
    // Read once and without a poll: when the AI has its answer, the screen must already count the
    // second trade.
    expect(await page.locator(".key-figures").innerText()).toContain(`${overall.wins + 2} won`);

    await page.getByRole("radio", { name: "30 days" }).click();
    await page.getByRole("heading", { name: "Profit per day" }).waitFor();
    await rests();
    await page.getByRole("img", { name: /^Profit per period/ }).press("ArrowLeft");
    await page.locator(".plot-readout", { hasText: /Profit.* USD/ }).waitFor();
    await button("Download PDF").click();
    await shows(`PDF saved: ${system.pdf}`);
    expect(isPdf(system.pdf)).toBe(true);

    const account = page.locator(".account-select select");
    await account.selectOption({ label: "1002" });
    // This account was opened without any history.
    await shows("No closed trades in this period.");
    await account.selectOption("all");
    await page.getByRole("row", { name: /1002.*0\.00 USC/ }).waitFor();

    // An AI's export is of the account that it asks for, whichever is chosen there and stays so, and of figures as they are now.
    await ask(ai, "export_report", { account: "1001" });
    // The export for 1001 must not have changed the choice on the screen.
    await page.getByRole("option", { name: "All accounts", selected: true }).waitFor({ state: "attached" });
    await account.selectOption({ label: "1001 (active)" });
    await main.offline();
    // Without its terminal the export must fail and not hand out the figures of an earlier
    // reading.
    await expect(ask(ai, "export_report", { account: "1001" })).rejects.toThrow("not connected");
    await button("Download PDF").click();
    const problem = page.getByText(/^The EA of account 1001 .*is not connected/).first();
    await problem.waitFor();
    await main.online();
    // The message goes away by itself once the terminal is back, without another click.
    await problem.waitFor({ state: "detached" });

    // An expert is gone whenever its chart changes: another account's figures never take the place of the chosen one's.
    await account.selectOption({ label: "1002" });
    await cent.offline();
    // The chosen account stays selected while it is away; only its label changes.
    await page.getByRole("option", { name: "1002 (not connected)", selected: true }).waitFor({ state: "attached" });
    await shows("No closed trades in this period.");
    await cent.online();
    await page.getByRole("option", { name: "1002", exact: true, selected: true }).waitFor({ state: "attached" });

    await go("report");
    for (let i = 0; i < 5; i++) {
      await page.locator(".report-kinds button").nth(i).click();
      // Each report opens one file, so waiting for the count keeps the clicks apart and fills
      // places 0 to 4.
      await until("the report's opening", () => system.opened().length === i + 1);
    }
    expect(system.opened().every((file) => readFileSync(file, "utf8").includes("<html"))).toBe(true);
    // What was made is found again after a look at another screen, as is the folder.
    await go("pengaturan/lapor");
    await button("Open the folder").click();
    // The folder is the sixth opening and so has index 5.
    await until("the folder's opening", () => system.opened()[5] === reportsDir);
    await go("report");
    await page
      .getByRole("listitem")
      .filter({ hasText: /Weekly review.*1001/ })
      .getByRole("button")
      .click();
    // The weekly review was the first report made, so opening it again has to give the same file
    // as index 0.
    await until("its second opening", () => system.opened()[6] === system.opened()[0]);
    // No position is open.
    await page.locator(".report-kinds button").last().click();
    await page.getByRole("alert").filter({ hasText: "Grid analysis: " }).waitFor();

    await go("semua-akun");
    // The second account is kept in cents: its 1500 USC count as 15.00.
    await shows(/plus 1002 15\.00\./);
    await cent.stop();
    await shows("Not counted: 1002 (offline).");
    await page.getByRole("button", { name: "Open account 1001" }).click();
    await page.locator(".overview").waitFor();

    await main.stop();
    await go("analytic");
    await shows("nothing can be sent");
    // With both terminals gone, the last figures stay readable, including the two trades closed
    // above.
    await shows(`${overall.wins + 2} won, ${overall.losses} lost`);
  },
);
