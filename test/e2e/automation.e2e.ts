/*
 * Follows what acts without the user: scheduled tasks, conditional orders, routines, trade plans,
 * and the stops and grid targets kept by the EA. Things are mostly created through the window's
 * tool call and then watched and changed on the Automation screen, with the simulated terminal
 * taken offline and online in between to see what the screen says and allows. Steps within a test
 * build on each other, as with the number of tasks, the chart's timeframe and what the last undo
 * restored. The last test lets a scripted AI be refused an order and looks for that refusal in
 * Events.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import type { WindowApi } from "../../shared/api.ts";
import { installCli } from "../../sim/cli/install.ts";
import { unixTest } from "../platform.ts";
import { shellHome } from "../terminal-home.ts";
import { freshData } from "./data.ts";
import { openConnected, openProgram, openTerminal, terminalConnected } from "./opened.ts";

declare const zuv: WindowApi;

/**
 * Monday to Friday at 08:00, which the screen words as "Senin sampai Jumat pukul 08.00 WIB". Later
 * steps change just the times.
 */
const WEEKDAYS = { kind: "repeat", days: [1, 2, 3, 4, 5], times: ["08:00"] };

test("the owner follows and stops what acts by itself, and records, plays and renames a routine", async () => {
  const { page, terminal } = await openConnected({ onboardingDone: true });
  await page.setViewportSize({ width: 1440, height: 900 });
  // A refused tool call throws, so that a failed preparation isn't mistaken later for a fault of
  // the screen.
  const tool = async (name: string, args: Record<string, unknown> = {}) => {
    const answer = await page.evaluate(([name, args]) => zuv.tool(name, args), [name, args] as const);
    if (!answer.ok) throw new Error(answer.error);
    return answer.data;
  };
  const row = (text: string) => page.getByRole("row").filter({ hasText: text });
  const press = (name: string, within = page.locator("body")) =>
    within.getByRole("button", { name, exact: true }).click();
  // textContent joins neighbouring texts without a space, hence expected words such as
  // "WIBberikutnya". Polling gives the row time to change.
  const says = (text: string, words: string) => expect.poll(() => row(text).textContent()).toContain(words);
  const dialog = page.getByRole("dialog");

  const task = (await tool("schedule_task", { prompt: "Look at gold and tell me", schedule: WEEKDAYS })) as {
    id: number;
  };
  const order = { symbol: "XAUUSD", side: "BUY", volume: 0.01, sl: 9395 };
  await tool("set_conditional_order", { ...order, condition: "close_above", level: 9400, timeframe: "H1" });
  // The spread brings the BUY order's fields, so side and sl must follow it: a SELL at 9400 needs
  // its stop above, at 9405.
  const ended = { ...order, side: "SELL", sl: 9405, condition: "price_above", level: 9400 };
  const { id } = (await tool("set_conditional_order", ended)) as { id: number };
  await tool("cancel_automation", { id });
  await page.getByRole("link", { name: "Otomasi" }).click();
  await says("Look at gold", "Senin sampai Jumat pukul 08.00 WIBberikutnya");
  await says("BUY 0,01 XAUUSD bila candle H1 menutup di atas 9400", "Menunggu harga");
  // What still waits comes first and the cancelled order last. This reads the rows without
  // waiting, which the two checks before it make possible.
  expect(await page.locator("tbody b").allTextContents()).toEqual([
    "Look at gold and tell me",
    "BUY 0,01 XAUUSD bila candle H1 menutup di atas 9400",
    "SELL 0,01 XAUUSD bila harga di atas 9400",
  ]);

  const refusal = page.getByText(/MT5 tidak terhubung, jadi belum bisa dibatalkan/);
  // The order can't be cancelled while the terminal is away. The message must go by itself once
  // the terminal is back.
  await terminal.offline();
  await press("Batalkan", row("BUY 0,01"));
  await refusal.waitFor();
  await terminal.online();
  await refusal.waitFor({ state: "detached" });

  await press("Ubah", row("Look at gold"));
  // Enter in this field takes the time it offers, 16:00. Two times on five days make the ten runs
  // a week shown next.
  await dialog.getByLabel("Jam baru").press("Enter");
  await dialog.getByText(/^Berikutnya: .+ · .+ · .+ Sekitar 10 kali per minggu\.$/).waitFor();
  await press("Simpan", dialog);
  await says("Look at gold", "pukul 08.00 dan 16.00 WIB");
  // Its time is moved elsewhere while another field is changed.
  await press("Ubah", row("Look at gold"));
  await dialog.getByText("Lanjutan").click();
  await dialog.getByLabel("Bila terlewat").selectOption("skip");
  // The dialog still holds the old times, 08:00 and 16:00. Saving must send the changed field
  // alone, so that 06:00 and "skip" both end up in the task.
  await tool("update_task", { id: task.id, schedule: { ...WEEKDAYS, times: ["06:00"] } });
  await press("Simpan", dialog);
  await dialog.waitFor({ state: "detached" });
  expect(await tool("list_automations", { kind: "task" })).toMatchObject({
    scheduled_tasks: [{ schedule: { times: ["06:00"], missed: "skip" } }],
  });
  await press("Jeda", row("Look at gold"));
  await says("Look at gold", "Dijeda");
  await press("Batalkan", row("Look at gold"));
  await says("Look at gold", "Dibatalkan");
  // Undoing the cancellation gives back the state before it, which was paused and not active.
  await press("Kembalikan");
  await says("Look at gold", "Dijeda");
  // Two cancellations in a row: the undo after them must restore the later one, the BUY order.
  for (const text of ["Look at gold", "BUY 0,01"]) {
    await press("Batalkan", row(text));
    await says(text, "Dibatalkan");
  }
  await press("Kembalikan");
  await row("BUY 0,01").filter({ hasText: "Menunggu harga" }).waitFor();

  const bar = page.locator(".routine-bar");
  const timeframe = (name: string) => page.getByRole("radio", { name, exact: true });
  // Starts recording, and the bar stays while the user goes on to another screen.
  await page.keyboard.press("Control+Shift+M");
  await bar.waitFor();
  await page.getByRole("link", { name: "Pasar" }).click();
  await timeframe("H4").click();
  await bar.getByText("Terakhir: Buka chart H4").waitFor();
  // The second timeframe replaces the first in the recording, so the saved routine has one step,
  // M15, instead of H4 and then M15.
  await timeframe("M15").click();
  await press("Selesai", bar);
  await dialog.getByLabel("Nama").fill("Pagi");
  await dialog.getByLabel("Jadwal", { exact: true }).selectOption("Terjadwal");
  await dialog.getByLabel("Sematkan").check();
  await press("Simpan", dialog);
  await says("Pagi", "Buka chart M15. Belum pernah selesai diputar1 langkah");

  await page.getByRole("link", { name: "Pasar" }).click();
  // The chart must be on something other than M15, or playing the routine would change nothing
  // that can be seen or undone.
  await timeframe("H1").click();
  // Having just worked the chart keeps the user's own routine off it no more than anything else of theirs.
  await page.locator(".mk-charts").hover();
  await page.mouse.wheel(0, 20);
  await press("Rutinitas");
  // The key 1 plays the first routine of the open menu.
  await page.keyboard.press("1");
  await bar.getByText("Selesai: Pagi").waitFor();
  expect(await timeframe("M15").isChecked()).toBe(true);
  // Undo from the bar returns the chart to H1, where it stood before the routine.
  await press("Kembalikan", bar);
  await expect.poll(() => timeframe("H1").isChecked()).toBe(true);
  // What moves within the next second counts as the routine's doing, and would hold the first press.
  await page.waitForTimeout(1000);

  // The routine's own task takes the last of the twenty places.
  await tool("save_routine", { name: "Sore", steps: [{ do: "look", theme: "dark" }] });
  // n runs from 1 to 19, and with the routine's own task that makes twenty. The cancelled gold
  // task takes no place, and the edits below must work with none left.
  for (let n = 1; n < 20; n++) await tool("schedule_task", { prompt: `Task ${n}`, in_minutes: 600 });
  await press("Rutinitas");
  await page.getByRole("menuitem", { name: "Kelola di Otomasi" }).click();
  await press("Sunting", row("Pagi"));
  // "Sore" exists, and a name that differs just in capitals counts as taken. The dialog stays open
  // for another one.
  await dialog.getByLabel("Nama").fill("sore");
  await press("Simpan", dialog);
  await dialog.getByText("Nama itu sudah dipakai. Pilih nama lain.").waitFor();
  await dialog.getByLabel("Nama").fill("London");
  await press("Simpan", dialog);
  await dialog.waitFor({ state: "detached" });
  expect(await tool("list_routines")).toMatchObject({
    routines: [
      { name: "London", schedule: { paused: false } },
      { name: "Sore", steps: [{ do: "look" }] },
    ],
  });

  await page.getByRole("radio", { name: /^Tugas terjadwal/ }).click();
  // Pausing the task pauses the routine's schedule too, as both rows show the same thing.
  await press("Jeda", row("Putar rutinitas London"));
  await page.getByRole("radio", { name: /^Rutinitas/ }).click();
  await says("London", "(dijeda)");
  await press("Sunting", row("London"));
  // Adds the chart as it is now, XAUUSD H1, after the recorded step. Saving the steps must not set
  // the paused schedule going again.
  await press("Ambil dari chart terakhir", dialog);
  await press("Simpan", dialog);
  await says("London", "Buka chart M15. Buka chart XAUUSD H1");
  await says("London", "(dijeda)");
});

test("trade plans are shown while MT5 is closed, also after a start without it, and can be cancelled", async () => {
  const { page, terminal } = await openConnected({ onboardingDone: true });
  const levels = { symbol: "XAUUSD", side: "BUY", entry_from: 2300, sl: 2290 };
  await page.evaluate((plan) => zuv.tool("save_trade_plan", plan), { ...levels, reasoning: "Retest" });
  await terminal.offline();
  await page.evaluate(`location.hash = "/otomasi"`);
  // The reload makes the page build its list afresh with the terminal away, so the plan can't come
  // from what the page still remembered.
  await page.reload();
  const plan = page.getByRole("row").filter({ hasText: "#1 BUY XAUUSD 2300" });
  await plan.getByRole("button", { name: "Tandai batal" }).click();
  await plan.getByText("Dibatalkan", { exact: true }).waitFor();
});

test("Automation tells what the EA does by itself, and its owner ends an automatic stop while AIs are paused", async () => {
  const { page, terminal } = await openConnected({ onboardingDone: true, dryRun: false });
  // The error is thrown inside the page and reaches the test as a rejected evaluate. The answer is
  // cast for its confirm_token, which the previews return.
  const call = (name: string, args: Record<string, unknown>) =>
    page.evaluate(
      async ([name, args]) => {
        const answer = await zuv.tool(name, args);
        if (!answer.ok) throw new Error(answer.error);
        return answer.data as { confirm_token: string };
      },
      [name, args] as const,
    );
  // The inner call runs first and yields the token that confirm_trade then takes, so each use is a
  // preview followed by its confirmation.
  const send = async (name: string, args: Record<string, unknown>) =>
    call("confirm_trade", { confirm_token: (await call(name, args)).confirm_token });
  const press = (name: string) => page.getByRole("button", { name, exact: true }).click();

  const { ticket, price_open } = terminal.open({ symbol: "XAUUSD", side: "BUY", volume: 0.1 });
  await send("preview_auto_stop", { ticket, be_trigger: 2, be_offset: 1 });
  const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 2, step: 5, volume: 0.01 };
  // The first grid order lies 50 below the opening price, so the grid stays pending in this test
  // and the position opened above remains the single one.
  await send("preview_grid", { ...grid, first_price: price_open - 50, tp_mode: "basket", basket_profit: 50 });
  // A break-even that is done still moves a stop back that is loosened.
  terminal.setPrice("XAUUSD", price_open + 3, 10);
  // A rise of 3 passes the trigger of 2, and the stop moves to 1 above the opening price, as
  // be_offset says.
  await expect.poll(() => terminal.account.positions.get(ticket)?.sl).toBeCloseTo(price_open + 1);
  await call("pause_trading", {});

  await page.getByRole("link", { name: "Otomasi" }).click();
  const kept = page.getByText(/stop otomatis yang dijaga EA 1, target grid yang dijaga EA 1\./);
  await kept.waitFor();
  // The status must have recorded the position before the terminal goes, since the page is
  // reloaded without a connection next.
  await expect.poll(() => page.evaluate(async () => (await zuv.getStatus()).accounts[0].last?.positions)).toBe(1);
  await terminal.offline();
  await page.reload();
  // With no connection the EA's work can't be confirmed, so the text changes from "kept" to "may
  // still be kept" with the same counts.
  await page
    .getByText(/stop otomatis yang mungkin masih dijaga EA 1, target grid yang mungkin masih dijaga EA 1\./)
    .waitFor();
  await terminal.online();
  await terminalConnected(page);
  await page.getByText("Belum ada otomasi lain.").waitFor();
  await press("Buka panel Grid");
  const target = page.getByText("+50,00 USD, dipantau EA selama MT5 berjalan di akun ini");
  await target.waitFor();
  // The panel tells it also where it is opened only once the terminal is away.
  await page.locator(".mk-panel").getByText("Posisi", { exact: true }).first().click();
  await target.waitFor({ state: "detached" });
  await terminal.offline();
  await page.getByText("EA terputus").first().waitFor();
  await press("Buka panel Grid");
  await target.waitFor();
  await terminal.online();
  await target.waitFor();
  await page.getByRole("link", { name: "Otomasi" }).click();
  await press("Lihat posisi");
  // Ends the automatic stop from the position's own button, with trading still paused by the call
  // above.
  await press("otomatis");
  await page
    .getByRole("dialog")
    .getByRole("button", { name: /^Ya, ubah/ })
    .click();
  await press("Selesai");
  await expect.poll(() => page.getByRole("button", { name: "otomatis", exact: true }).count()).toBe(0);
  // The button's absence alone tells about the page. The EA's own list must be empty as well.
  expect(terminal.expert.autos.size).toBe(0);
});

unixTest("what was refused to a scheduled task's AI stays in Events", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true, language: "en" });
  await openTerminal({ port });
  // The scripted "claude" goes into this home's bin directory, and env is passed to the program
  // below so that it finds it there.
  const { bin, env } = shellHome(join(dataDir, "home"));
  // Above the largest lot.
  const args = { symbol: "XAUUSD", side: "BUY", volume: 0.02 };
  installCli(bin, "claude", { steps: [{ call: "quick_order", args }, { say: "Refused." }] });
  const { page } = await openProgram(dataDir, { ...env, ZUV_TASK_MS: "200" });
  await terminalConnected(page);
  // The hour's delay is never waited for, as run_now starts the task at once.
  await page.evaluate(async () => {
    const made = await zuv.tool("schedule_task", { prompt: "Buy gold", in_minutes: 60 });
    if (made.ok) await zuv.tool("update_task", { id: (made.data as { id: number }).id, run_now: true });
  });
  const refused = expect.stringContaining("0.02 lot is above the limit");
  const events = [{ data: { why: [{ code: "task_refused", facts: { prompt: "Buy gold", refused } }] } }];
  const told = () => page.evaluate(() => zuv.tool("get_events", { kind: "refused" }));
  // The AI has to start, try the order and be refused before the event exists, hence the long
  // timeout. Exactly one event must match.
  await expect.poll(told, { timeout: 40_000 }).toMatchObject({ data: { events } });
});
