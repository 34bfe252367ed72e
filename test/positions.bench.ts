import { withWindow } from "./bench-window.ts";
import { until } from "./harness.ts";

declare const __zuvRenders: { row: number };

const COUNT = 500;

export const benches = [
  {
    what: "500 positions as cards and in the toolbox, beside a live chart: rows drawn again",
    bound: "none by unchanged polls, two by one change",
    run: () =>
      withWindow(1, async (page, [terminal]) => {
        // What the account began with moves with the market.
        terminal.account.positions.clear();
        terminal.account.orders.clear();
        terminal.setPrice("EURUSD", 1.25);
        const order = { symbol: "EURUSD", side: "BUY", volume: 0.01, sl: 1.2, own: true } as const;
        const positions = Array.from({ length: COUNT }, () => terminal.open(order));
        await page.evaluate(`Object.assign(localStorage, { "zuv.mk.panel": "1", "zuv.mk.tab": "posisi" })`);
        await page.getByRole("button", { name: /Toolbox/ }).click();
        await until("both lists", async () => (await page.locator("[data-ticket]").count()) === 2 * COUNT, 30_000);

        const reads = () => terminal.commands("positions").length + terminal.commands("snapshot").length;
        const drawnAfter = async (change: () => void) => {
          await page.evaluate(() => Object.assign(globalThis, { __zuvRenders: { row: 0 } }));
          change();
          const before = reads();
          await until("the next looks at the list", () => reads() >= before + 6, 30_000);
          return page.evaluate(() => __zuvRenders.row);
        };
        // The symbol's facts and the limits arrive after the list.
        await drawnAfter(() => {});
        const unchanged = await drawnAfter(() => {});
        const changed = await drawnAfter(() => Object.assign(positions[7], { sl: 1.21 }));
        return { figure: `${unchanged}, ${changed}`, ok: unchanged === 0 && changed === 2 };
      }),
  },
];
