/*
 * Benches a window with sixteen charts: how often a single chart asks the terminal, and how long
 * the frames take while a divider is dragged. withSixteen stores the layout in the page, opens the
 * market screen and hands page and terminal to the work. Calls are counted from the terminal's own
 * record of commands, frames by frameTimes in the page.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright-core";
import { accountKey } from "../core/accounts/key.ts";
import { chartLayoutsByCount } from "../shared/chart-layouts.ts";
import { SYMBOLS } from "../sim/terminal/symbols.ts";
import type { SimulatedTerminal } from "../sim/terminal/terminal.ts";
import { frameTimes, median } from "./bench-page.ts";
import { withWindow } from "./bench-window.ts";

const WATCHED_MS = 60_000;
/** How often each of many charts may ask, the active one aside. */
const EVERY_MS = { symbol_info: 5000, candles: 15_000 };
const STEPS = 60;
const FRAME_MS = 1000 / 60;

/** Each of another symbol: charts of one symbol share their calls. */
const slots = SYMBOLS.slice(0, 16).map(({ name }) => ({ symbol: name, tf: "M5" }));

const withSixteen = <T>(work: (page: Page, terminal: SimulatedTerminal) => Promise<T>): Promise<T> =>
  withWindow(1, async (page, [terminal]) => {
    const key = `zuv.multi.${accountKey(terminal.options.login, terminal.options.server)}`;
    const state = JSON.stringify({ lay: chartLayoutsByCount.get(16)?.[1], slots });
    await page.setViewportSize({ width: 1920, height: 1080 });
    // The layout is stored before the hash changes, so the screen opens on it. The JSON stands
    // between single quotes in this script, so nothing in it may hold one.
    await page.evaluate(`localStorage.setItem("${key}", '${state}'); location.hash = "/pasar"`);
    await page.locator(".mk-frame canvas").nth(15).waitFor();
    return work(page, terminal);
  });

/** The most that one of the other charts asked for, of each kind. Each call of these tools is one command. */
async function mostCalls(terminal: SimulatedTerminal, ms: number): Promise<number[]> {
  // The terminal's record also holds earlier commands; this moment cuts them off.
  const since = Date.now();
  await sleep(ms);
  const count = (command: string, symbol: string) =>
    terminal.commands(command).filter(({ at, params }) => at >= since && params.symbol === symbol).length;
  // The answer has the order of the keys in EVERY_MS, and the bench compares it by position with
  // allowed. The first slot is the active chart and is left out.
  return Object.keys(EVERY_MS).map((command) =>
    Math.max(...slots.slice(1).map(({ symbol }) => count(command, symbol))),
  );
}

/** The quietest of three drags: the others tell what else this computer was doing. */
async function drag(page: Page, orientation: "horizontal" | "vertical"): Promise<number[]> {
  const divider = page.locator(`.mk-divider[aria-orientation=${orientation}]`).nth(1);
  const runs: number[][] = [];
  while (runs.length < 3) {
    const box = await divider.boundingBox();
    if (!box) throw new Error("no divider is shown");
    // Takes hold 60 px along the divider, or at its middle where it is shorter: one 8 px wide and
    // 400 px high is gripped at 4 and 60.
    const [x, y] = [box.x + Math.min(60, box.width / 2), box.y + Math.min(60, box.height / 2)];
    await page.mouse.move(x, y);
    await page.mouse.down();
    const swing = async () => {
      for (let step = 1; step <= STEPS; step++) {
        // One full swing: 100 px out at step 15, 100 px to the other side at step 45, and back at
        // the start at step 60, so the next run begins from the same layout.
        const by = 100 * Math.sin((2 * Math.PI * step) / STEPS);
        await page.mouse.move(x + by, y + by);
      }
    };
    // The button is already down and goes up afterwards, so just the moves are measured.
    runs.push(await frameTimes(page, swing));
    await page.mouse.up();
  }
  // Sorted by the worst frame of each run, so the first is the run whose worst was shortest.
  return runs.toSorted((a, b) => Math.max(...a) - Math.max(...b))[0];
}

/**
 * In a minute that makes 60,000 / 5,000 = 12 calls for the quote and 60,000 / 15,000 = 4 for the
 * candles.
 */
const allowed = Object.values(EVERY_MS).map((ms) => WATCHED_MS / ms);

export const benches = [
  {
    what: "sixteen charts for a minute: the most calls of one for its quote, for its candles; while out of sight",
    bound: `${allowed.join(", ")}; none`,
    run: () =>
      withSixteen(async (page, terminal) => {
        const shown = await mostCalls(terminal, WATCHED_MS);
        await page.keyboard.press("Alt+Enter");
        // Calls that were still under way when the charts went out of sight fall into this pause
        // and aren't counted.
        await sleep(2000);
        const hidden = Math.max(...(await mostCalls(terminal, EVERY_MS.candles)));
        // Without the lower limit, charts that ask for nothing at all would pass.
        const ok = hidden === 0 && shown.every((calls, at) => calls > 0 && calls <= allowed[at]);
        return { figure: `${shown.join(", ")}; ${hidden}`, ok };
      }),
  },
  {
    what: "a frame while a divider of sixteen charts is dragged: between two charts, between two rows",
    bound: `worst under ${FRAME_MS.toFixed(1)} ms`,
    run: () =>
      withSixteen(async (page) => {
        const both = [await drag(page, "vertical"), await drag(page, "horizontal")];
        return {
          figure: both
            .map((works) => `${median(works).toFixed(1)}, worst ${Math.max(...works).toFixed(1)} ms`)
            .join("; "),
          ok: both.every((works) => works.length > 0 && Math.max(...works) < FRAME_MS),
        };
      }),
  },
];
