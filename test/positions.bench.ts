/*
 * Benches the window with 500 positions of one symbol, shown both as cards and in the toolbox: the
 * longest task while all their profits change, and the number of rows drawn again. withPositions
 * fills the simulated terminal and waits until both lists stand before the work begins. The row
 * count comes from a counter in the page, which is set to zero before each change and read after
 * several polls.
 */
import type { Page } from "playwright-core";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { median, taskTimes } from "./bench-page.ts";
import { withWindow } from "./bench-window.ts";
import { until } from "./harness.ts";

/**
 * A global of the page, not of this process: it may be touched only in functions that run through
 * evaluate.
 */
declare const __zuvRenders: { row: number };

const COUNT = 500;
const TASK_BOUND_MS = 50;

const withPositions = <T>(work: (page: Page, terminal: SimulatedTerminal) => Promise<T>): Promise<T> =>
  withWindow(1, async (page, [terminal]) => {
    // What the account began with moves with the market.
    terminal.account.positions.clear();
    terminal.account.orders.clear();
    terminal.setPrice("EURUSD", 1.25);
    // The stop at 1.2 lies below each price that the benches set, 1.25 to 1.257, so no position is
    // closed by it.
    for (let n = 0; n < COUNT; n++) terminal.open({ symbol: "EURUSD", side: "BUY", volume: 0.01, sl: 1.2, own: true });
    await page.setViewportSize({ width: 1920, height: 1080 });
    await page.evaluate(`Object.assign(localStorage, { "zuv.mk.panel": "1", "zuv.mk.tab": "posisi" })`);
    await page.getByRole("button", { name: /Toolbox/ }).click();
    // The section shows the number of positions, so this waits until all have arrived.
    await page.locator(".toolbox-table-section", { hasText: `${COUNT}` }).waitFor();
    await page.locator(".entry-card").first().waitFor();
    return work(page, terminal);
  });

export const benches = [
  {
    what: "500 positions of the chart's symbol in both lists: the longest task while all their profits change",
    bound: `under ${TASK_BOUND_MS} ms`,
    run: () =>
      withPositions(async (page, terminal) => {
        await page.locator(".entry-card button.row-symbol").first().click();
        // The chart has to show the positions' own symbol, or it would have no part in the work
        // that is measured.
        await page.locator(".chart-legend b", { hasText: "EURUSD" }).waitFor();
        const profit = () => page.locator(".entry-card-figure").first().textContent();
        const worsts: number[] = [];
        for (let round = 1; round <= 7; round++) {
          const before = await profit();
          const changed = async () => {
            // Round 1 sets 1.251 and round 7 sets 1.257: each price is new, so the profit shown
            // has to change.
            terminal.setPrice("EURUSD", 1.25 + round / 1000);
            await until("other profits", async () => (await profit()) !== before, 30_000);
            // The other list and the chart follow.
            await page.waitForTimeout(500);
          };
          worsts.push(Math.max(...(await taskTimes(page, changed))));
        }
        // Without any task on record Math.max gives -Infinity, and the check above 0 keeps that
        // from passing as quick.
        return { figure: `${median(worsts).toFixed(1)} ms`, ok: median(worsts) > 0 && median(worsts) < TASK_BOUND_MS };
      }),
  },
  {
    what: "500 positions as cards and in the toolbox, beside a live chart: rows drawn again",
    bound: "none by unchanged polls, two by one change",
    run: () =>
      withPositions(async (page, terminal) => {
        // The position changed below is one that has a card on the page, so its row is there to be
        // drawn again.
        const inSight = Number(await page.locator(".entry-card").first().getAttribute("data-ticket"));
        const reads = () => terminal.commands("positions").length + terminal.commands("snapshot").length;
        const drawnAfter = async (change: () => void) => {
          await page.evaluate(() => Object.assign(globalThis, { __zuvRenders: { row: 0 } }));
          change();
          // Counted after the change, so the six reads waited for all come later and can bring it
          // to the page.
          const before = reads();
          await until("the next looks at the list", () => reads() >= before + 6, 30_000);
          return page.evaluate(() => __zuvRenders.row);
        };
        // The symbol's facts and the limits arrive after the list.
        await drawnAfter(() => {});
        const unchanged = await drawnAfter(() => {});
        // Changes one stop in the terminal's own record. The position has a row in each of the two
        // lists, hence the two expected.
        const changed = await drawnAfter(() => Object.assign(terminal.account.positions.get(inSight)!, { sl: 1.21 }));
        return { figure: `${unchanged}, ${changed}`, ok: unchanged === 0 && changed === 2 };
      }),
  },
];
