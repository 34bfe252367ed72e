import type { Page } from "playwright-core";
import { frameWork, median, withBenchPage } from "./bench-page.ts";

const RUNS = 3;

const within = (took: number, bound: number) => ({ figure: `${took.toFixed(1)} ms`, ok: took < bound });

const following = (what: string, change: string, bound: number) => ({
  what: `30 studies on 1,000 candles follow ${what}`,
  bound: `under ${bound} ms`,
  run: () =>
    withBenchPage("studies.tsx", async (page) =>
      within(median(await page.evaluate<number[]>(`bench.follow("${change}")`)), bound),
    ),
});

/** Opens the catalogue for the first time, and types words that match much, little and nothing. */
function openAndSearch(page: Page): Promise<number[]> {
  const keys = ["m", "a", "Backspace", "Backspace", ..."s d", "Control+a", ..."bollingerx", "Control+a", ..."pita"];
  const open = () => page.evaluate("bench.showCatalogue(true)");
  return frameWork(page, [open, ...keys.map((key) => () => page.keyboard.press(key))]);
}

export const benches = [
  following("a tick", "tick", 4),
  following("a new bar", "bar", 20),
  following("a change of symbol", "symbol", 100),
  {
    what: "the catalogue of studies opens; the worst key in its search",
    bound: "under 50 ms; under 16 ms",
    async run() {
      // Of each step the least of several runs: the others tell what else this computer was doing.
      const runs: number[][] = [];
      while (runs.length < RUNS) runs.push(await withBenchPage("studies.tsx", openAndSearch));
      const [opening, ...keys] = runs[0].map((_, step) => Math.min(...runs.map((works) => works[step])));
      const both = [within(opening, 50), within(Math.max(...keys), 16)];
      return { figure: both.map(({ figure }) => figure).join("; "), ok: both.every(({ ok }) => ok) };
    },
  },
];
