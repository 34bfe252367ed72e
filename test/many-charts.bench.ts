import type { Page } from "playwright-core";
import { accountKey } from "../core/accounts/key.ts";
import { chartLayoutsByCount } from "../shared/chart-layouts.ts";
import { SYMBOLS } from "../sim/terminal/symbols.ts";
import { frameWork, median } from "./bench-page.ts";
import { withWindow } from "./bench-window.ts";

const WATCHED_MS = 60_000;
/** How often each of many charts may ask, the active one aside. */
const EVERY_MS = { get_symbol_info: 5000, get_candles: 15_000 };
const FRAME_MS = 1000 / 60;

/** Each of another symbol: charts of one symbol share their calls. */
const slots = SYMBOLS.slice(0, 16).map(({ name }) => ({ symbol: name, tf: "M5" }));

const NOTE_CALLS = `{
  const tool = zuv.tool;
  globalThis.calls = [];
  zuv.tool = (name, args) => (calls.push([name, args?.symbol]), tool(name, args));
}`;

const withSixteen = <T>(work: (page: Page) => Promise<T>): Promise<T> =>
  withWindow(1, async (page, [{ options }]) => {
    const key = `zuv.multi.${accountKey(options.login, options.server)}`;
    const state = JSON.stringify({ lay: chartLayoutsByCount.get(16)?.[1], slots });
    await page.setViewportSize({ width: 1920, height: 1080 });
    await page.evaluate(`localStorage.setItem("${key}", '${state}'); location.hash = "/pasar"`);
    await page.locator(".mk-frame canvas").nth(15).waitFor();
    return work(page);
  });

/** The most that one of the other charts asked of each tool. */
async function mostCalls(page: Page, ms: number): Promise<number[]> {
  await page.evaluate("calls.length = 0");
  await page.waitForTimeout(ms);
  const calls = await page.evaluate<[string, string][]>("calls");
  const count = (tool: string, of: string) => calls.filter(([name, symbol]) => name === tool && symbol === of).length;
  return Object.keys(EVERY_MS).map((tool) => Math.max(...slots.slice(1).map(({ symbol }) => count(tool, symbol))));
}

/** Of each frame the least of three drags: the others tell what else this computer was doing. */
async function drag(page: Page, orientation: "horizontal" | "vertical"): Promise<number[]> {
  const divider = page.locator(`.mk-divider[aria-orientation=${orientation}]`).nth(1);
  const runs: number[][] = [];
  while (runs.length < 3) {
    const box = await divider.boundingBox();
    if (!box) throw new Error("no divider is shown");
    const [x, y] = [box.x + Math.min(60, box.width / 2), box.y + Math.min(60, box.height / 2)];
    await page.mouse.move(x, y);
    await page.mouse.down();
    const away = Array.from({ length: 60 }, (_, k) => 100 * Math.sin(((k + 1) * Math.PI) / 30));
    runs.push(
      await frameWork(
        page,
        away.map((by) => () => page.mouse.move(x + by, y + by)),
      ),
    );
    await page.mouse.up();
  }
  return runs[0].map((_, k) => Math.min(...runs.map((works) => works[k])));
}

const allowed = Object.values(EVERY_MS).map((ms) => WATCHED_MS / ms);

export const benches = [
  {
    what: "sixteen charts for a minute: the most calls of one for its quote, for its candles; while out of sight",
    bound: `${allowed.join(", ")}; none`,
    run: () =>
      withSixteen(async (page) => {
        await page.evaluate(NOTE_CALLS);
        const shown = await mostCalls(page, WATCHED_MS);
        await page.keyboard.press("Alt+Enter");
        await page.waitForTimeout(500);
        const hidden = Math.max(...(await mostCalls(page, EVERY_MS.get_candles)));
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
          ok: both.flat().every((work) => work < FRAME_MS),
        };
      }),
  },
];
