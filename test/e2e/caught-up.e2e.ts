/*
 * Checks how the program picks up work that was missed or cut short while it, or its terminal's
 * account, was away. The terminal lives in the test process and outlasts the program, so its
 * positions, orders and baskets show what was really done. Two of the tests make the terminal go
 * silent in the middle of a trade, kill the program and start another on the same data folder,
 * which must then tell the user what is left. The order is fixed: set the fault, send without
 * waiting, see the terminal's count change, then kill.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { AutomationStore } from "../../core/automation/store.ts";
import { RoutineStore } from "../../core/store/routines.ts";
import { findBrowser } from "../../desktop/browser.ts";
import type { WindowApi } from "../../shared/api.ts";
import { until } from "../harness.ts";
import { unixTest } from "../platform.ts";
import { freshData } from "./data.ts";
import { openConnected, openProgram, openTerminal } from "./opened.ts";

declare const zuv: WindowApi;

// Limited to Unix because the slow browser is a shell script started through its "#!/bin/sh" line.
unixTest("a routine that was missed waits for a window that opens slowly, and works in it", async () => {
  const { dataDir, port } = await freshData({ onboardingDone: true });
  await openTerminal({ port });
  const file = join(dataDir, "data", "store.sqlite");
  // Both stores write to the program's own database file before it starts, so it finds the routine
  // and the overdue task at its start.
  const [routines, tasks] = [new RoutineStore(file), new AutomationStore(file)];
  routines.save({ name: "Morning", steps: [{ do: "chart", symbol: "XAUUSD", timeframe: "H4" }] }, "user");
  // A minute in the past, so the task is already due when the program opens.
  const missed = Date.now() - 60_000;
  const { id } = tasks.add("task", null, { prompt: "", routine: "Morning", repeat: "once", runs: 0 }, "user", missed);
  const browser = join(dataDir, "slow-browser");
  // The script waits five seconds and then lets exec turn its own process into the real browser,
  // so the process that was started is still the one to talk to or stop. "$@" hands on the
  // arguments unchanged, and mode 0o755 makes the file executable.
  writeFileSync(browser, `#!/bin/sh\nsleep 5\nexec "${findBrowser()}" "$@"\n`, { mode: 0o755 });

  const { program } = await openProgram(dataDir, { ZUV_BROWSER: browser });
  await until("the routine", () => program.output().includes(`task ${id}: playing routine "Morning"`));
  await until("its end", () => new RoutineStore(file).get("Morning")?.last_run);
  // Looked at only after last_run is set; earlier, the missing message would prove nothing.
  expect(program.output()).not.toContain("did not finish");
});

test("a grid that was cut short by a kill is told, and so is its closing; its user is led to what is left", async () => {
  const { page, terminal, dataDir, program } = await openConnected({ onboardingDone: true, dryRun: false });
  const { positions, orders } = terminal.account;
  // A function, as the count has to be taken anew at each look. A limit order that fills moves
  // from orders to positions and leaves the sum as it was.
  const sent = () => positions.size + orders.size;
  // No other order of the grid fills meanwhile.
  terminal.setPrice("XAUUSD", 2350, 20);
  // Dry runs pass untouched. The first real order finds a count of 0 and is answered; the second
  // finds 1, is carried out but gets no answer, so the count reaches 2 while the program still
  // waits and the third is not sent.
  terminal.fault("trade", { silent: true, match: ({ dry }) => dry === "0" && sent() === 1 });
  await page.evaluate(async () => {
    const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 2, volume: 0.01 };
    const preview = await zuv.tool("preview_grid", { ...grid, tp_mode: "basket", basket_profit: 50 });
    if (!preview.ok) throw new Error(preview.error);
    const { confirm_token } = preview.data as { confirm_token: string };
    // Not awaited: the answer is held back by the fault, and waiting for it would keep evaluate
    // from returning.
    void zuv.tool("confirm_trade", { confirm_token });
  });
  await until("the second order", () => sent() === 2);
  // SIGKILL can't be caught, so the program has no chance to finish or note down anything more.
  await program.stop("SIGKILL");

  const { page: next, program: second } = await openProgram(dataDir);
  const told = next.getByRole("alertdialog", { name: "Pengiriman grid XAUUSD terputus" });
  // The third one is looked for with patience.
  const text = told.getByText("dari 3 order ada 1 yang terisi dan 1 yang menunggu.");
  await text.waitFor({ timeout: 40_000 });
  // Nobody has answered it yet.
  await next.reload();
  await text.waitFor();
  // Another one may run on the same symbol.
  const name = await told.getByText(/^Grid \d\d\.\d\d\.\d\d · BUY XAUUSD · [\d.,]+\n/).textContent();
  // The target that it was to get is set now.
  expect([...terminal.expert.baskets.values()]).toMatchObject([
    { target: 50, tickets: [expect.anything(), expect.anything()] },
  ]);
  // Trading is forbidden just long enough to see the panel give the reason for its pause. It is
  // allowed again before the grid is closed below.
  terminal.account.tradeAllowed = false;
  await told.getByRole("button", { name: "Buka panel Grid" }).click();
  // One filled of the two orders that reached the terminal; the third of the planned three doesn't
  // count here.
  await next.getByText("1 dari 2 (0,01 lot)").waitFor();
  await next.getByText("Otomasi sedang terhenti: Akun ini tidak diizinkan trading.").waitFor();
  terminal.account.tradeAllowed = true;
  // The broker may be a day ahead of this computer: the panel names that day, too.
  const [time] = name!.match(/\d\d\.\d\d\.\d\d/)!;
  await next.getByRole("heading", { name: time }).waitFor();
  const events = await next.evaluate(() => zuv.tool("get_events", { kind: "warning" }));
  expect(JSON.stringify(events)).toContain("grid_target_late");

  terminal.fault("trade", { silent: true, match: ({ dry }) => dry === "0" });
  // With cancel refused the pending order stays, so closing the grid takes the count from 2 to 1
  // by the position alone. The kill then falls between the two halves of the work.
  terminal.fault("trade", { refuse: "rejected: retcode 10004 Requote", match: ({ action }) => action === "cancel" });
  await next.evaluate(async () => {
    const [{ grid_id }] = ((await zuv.tool("list_grids")) as { data: { grid_id: number }[] }).data;
    const preview = await zuv.tool("preview_grid_action", { grid_id, action: "close_all" });
    if (!preview.ok) throw new Error(preview.error);
    const { confirm_token } = preview.data as { confirm_token: string };
    void zuv.tool("confirm_trade", { confirm_token });
  });
  await until("the closed position", () => sent() === 1);
  await second.stop("SIGKILL");
  const { page: last } = await openProgram(dataDir);
  await last.getByRole("alertdialog", { name: "Perubahan grid XAUUSD terputus" }).waitFor();
});

test("an entry with several targets that was cut short by a kill is told, and gets its break-even rule", async () => {
  const { page, terminal, dataDir, program } = await openConnected({ onboardingDone: true, dryRun: false });
  const { positions } = terminal.account;
  // The tab is chosen before the kill so that the restart can be seen to open on it again.
  await page.getByRole("tab", { name: "Kejadian" }).click();
  // The same cut as for the grid, counted in positions: the second entry opens without an answer
  // and the third is not sent.
  terminal.fault("trade", { silent: true, match: ({ dry }) => dry === "0" && positions.size === 1 });
  const { bid } = terminal.market.quote(terminal.market.named("XAUUSD"));
  await page.evaluate((price) => {
    const entry = { symbol: "XAUUSD", side: "BUY", volume: 0.03, sl: price - 10, be_trigger: 5 };
    void zuv.tool("place_bracket_order", { ...entry, tps: [price + 10, price + 20, price + 30] });
  }, Math.round(bid));
  // The price is passed as an argument because the callback runs in the page and can't see Node's
  // variables. A bid of 2350.4 goes in as 2350 and gives a stop at 2340 and targets at 2360, 2370
  // and 2380.
  await until("the second order", () => positions.size === 2);
  await program.stop("SIGKILL");

  const { page: next } = await openProgram(dataDir);
  const told = next.getByRole("alertdialog", { name: "Pengiriman entry XAUUSD terputus" });
  // The pattern wants two targets with an open position, followed by one that was not sent.
  await told.getByText(/(posisinya terbuka\.\s+Target .*){2}tidak terkirim/).waitFor();
  await told.getByText("ZUV baru saja memasangnya").waitFor();
  // The break-even rules must be held for exactly the open positions, ticket by ticket and in the
  // same order.
  expect([...terminal.expert.autos.keys()]).toEqual([...positions.keys()]);
  await next.getByRole("tab", { name: "Kejadian", selected: true }).waitFor();
  await told.getByRole("button", { name: "Lihat posisi" }).click();
  await next.getByRole("tab", { name: "Posisi", selected: true }).waitFor();
  // Still two: the restart has not sent the missing third entry by itself.
  expect(positions.size).toBe(2);
});

test("a grid that passed its target while MT5 was on another account is told of until it has its target again", async () => {
  const { page, terminal } = await openConnected({ onboardingDone: true, dryRun: false });
  terminal.setPrice("XAUUSD", 2350, 20);
  await page.evaluate(async () => {
    const grid = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 2, step: 2, volume: 0.01 };
    const preview = await zuv.tool("preview_grid", { ...grid, tp_mode: "basket", basket_profit: 5 });
    if (!preview.ok) throw new Error(preview.error);
    const { confirm_token } = preview.data as { confirm_token: string };
    await zuv.tool("confirm_trade", { confirm_token });
  });
  const { baskets } = terminal.expert;
  expect(baskets.size).toBe(1);
  // Taken out before the loop, which overwrites the login in the options and needs the old one for
  // its second round.
  const { login } = terminal.options;
  for (const next of [7001, login]) {
    await terminal.offline();
    // Cleared while offline, so the terminal comes back without the target. Login and price are
    // changed in the same gap, and the program meets all three at once.
    baskets.clear();
    Object.assign(terminal.options, { login: next });
    terminal.setPrice("XAUUSD", 2360, 20);
    await terminal.online();
    await until("the account", async () =>
      (await page.evaluate(() => zuv.getStatus())).activeAccount?.endsWith(`:${next}`),
    );
  }
  const told = page.getByRole("alertdialog", { name: "Grid sudah melewati target totalnya" });
  await told.waitFor();
  terminal.setPrice("XAUUSD", 2350, 20);
  await told.waitFor({ state: "detached" });
  // The loop emptied the baskets in both rounds, so this one was set anew after the price fell
  // back.
  expect(baskets.size).toBe(1);
});
