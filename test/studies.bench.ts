/*
 * Measures the page's work while studies follow new prices, and while their catalogue is opened
 * and searched. The first three benches use a bench page, where prepare gives the number of rounds
 * and follow does one of them; their figure is the median round. The last drives the window by
 * keyboard and separates the opening from the typing.
 */
import type { Page } from "playwright-core";
import { frameWork, median, withBenchPage } from "./bench-page.ts";
import { withWindow } from "./bench-window.ts";

const RUNS = 3;

const within = (took: number, bound: number) => ({ figure: `${took.toFixed(1)} ms`, ok: took < bound });

/** Of each step the least of several runs: the others tell what else this computer was doing. */
async function leastOf(run: () => Promise<number[]>): Promise<number[]> {
  const runs: number[][] = [];
  while (runs.length < RUNS) runs.push(await run());
  // Compares step by step and not run by run: [5, 9], [7, 4] and [6, 8] give [5, 4]. This needs
  // the same steps in the same order in each run.
  return runs[0].map((_, step) => Math.min(...runs.map((works) => works[step])));
}

const following = (what: string, change: string, bound: number) => ({
  what: `30 studies on 1,000 candles follow ${what}`,
  bound: `under ${bound} ms`,
  run: () =>
    withBenchPage("studies.ts", async (page) => {
      const length = await page.evaluate<number>(`bench.prepare("${change}")`);
      const steps = Array.from({ length }, (_, round) => () => page.evaluate(`bench.follow(${round})`));
      return within(median(await frameWork(page, steps)), bound);
    }),
});

/** Opens the catalogue for the first time on a page, and types words that match much, little and nothing. */
async function openAndSearch(page: Page): Promise<number[]> {
  await page.evaluate('location.hash = "/pasar"');
  // A new hash alone doesn't load the page again; without the reload a later run would find the
  // catalogue already opened once.
  await page.reload();
  await page.locator(".chart-legends").waitFor({ state: "attached" });
  await page.getByRole("button", { name: "Indikator", exact: true }).focus();
  const keys = [
    "Enter",
    "m",
    "a",
    "Backspace",
    "Backspace",
    ..."s d",
    "Control+a",
    ..."bollingerx",
    "Control+a",
    ..."pita",
  ];
  const works = await frameWork(
    page,
    keys.map((key) => () => page.keyboard.press(key)),
  );
  await page.getByRole("option", { name: /^Bollinger/, selected: true }).waitFor();
  return works;
}

export const benches = [
  following("a tick", "tick", 4),
  following("a new bar", "bar", 20),
  following("a change of symbol", "symbol", 100),
  {
    what: "the catalogue of studies opens; the worst key in its search",
    bound: "under 50 ms; under 16 ms",
    async run() {
      // The first work belongs to Enter, which opens the catalogue, and the rest to the keys typed
      // in it.
      const [opening, ...keys] = await withWindow(1, (page) => leastOf(() => openAndSearch(page)), { language: "id" });
      const both = [within(opening, 50), within(Math.max(...keys), 16)];
      return { figure: both.map(({ figure }) => figure).join("; "), ok: both.every(({ ok }) => ok) };
    },
  },
];
