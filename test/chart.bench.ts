import type { Page } from "playwright-core";
import { frameWork, idleShare, median, withBenchPage } from "./bench-page.ts";

const MEDIAN_BOUND_MS = 8;
const WORST_BOUND_MS = 30;
/** All of its frames would take minutes. */
const ANCHOR_EVERY = 5;
const QUOTED_SECONDS = 60;
const IDLE_BOUND = 80;

type Step = () => Promise<unknown>;

const times = (count: number, step: (k: number) => Promise<unknown>): Step[] =>
  Array.from({ length: count }, (_, k) => () => step(k));

const drag = ({ mouse }: Page, frames: number, pixels: number): Step[] =>
  times(frames, async (k) => {
    if (k === 0) await mouse.move(300, 250).then(() => mouse.down());
    await mouse.move(300 + (k + 1) * pixels, 250);
    // The hand rests before it lets go: no fling.
    if (k === frames - 1) await new Promise((resolve) => setTimeout(resolve, 80)).then(() => mouse.up());
  });

/** Five seconds' frames: dragged, zoomed out until all 50,000 candles are seen, dragged, zoomed in, dragged. */
const gestures = (page: Page): Step[] => [
  ...drag(page, 100, 6),
  ...times(50, () => page.mouse.wheel(0, 101)),
  ...drag(page, 50, -2),
  ...times(50, () => page.mouse.wheel(0, -101)),
  ...drag(page, 50, 12),
];

/** Twice the same way, and of each frame the lesser: the other tells what else this computer was doing. */
async function twice(run: () => Promise<number[]>): Promise<number[]> {
  const [first, second] = [await run(), await run()];
  return first.map((work, k) => Math.min(work, second[k]));
}

async function dragAndZoom() {
  let ranges: unknown[] = [];
  const ours = await twice(() =>
    withBenchPage("chart-drag.tsx", async (page) => {
      const works = await frameWork(page, gestures(page));
      ranges = await page.evaluate("bench.ranges");
      return works;
    }),
  );
  // The anchor is told the same ranges, and is spared the pointer, the legends and the drawings.
  const anchor = await withBenchPage("chart-anchor.ts", (page) =>
    frameWork(
      page,
      ranges
        .filter((_, k) => k % ANCHOR_EVERY === 0)
        .map((range) => () => page.evaluate(`bench.show(${JSON.stringify(range)})`)),
    ),
  );
  return { ours, anchor };
}

let dragged: ReturnType<typeof dragAndZoom> | undefined;
const draggedOnce = () => {
  dragged ??= dragAndZoom();
  return dragged;
};

const ms = (value: number) => `${value.toFixed(1)} ms`;

export const benches = [
  {
    what: "a frame of 50,000 candles, ten studies, 100 lines and drawings, dragged and zoomed",
    bound: `median under ${MEDIAN_BOUND_MS} ms, worst under ${WORST_BOUND_MS} ms`,
    async run() {
      const { ours } = await draggedOnce();
      const [usual, worst] = [median(ours), Math.max(...ours)];
      return { figure: `${ms(usual)}, worst ${ms(worst)}`, ok: usual < MEDIAN_BOUND_MS && worst < WORST_BOUND_MS };
    },
  },
  {
    what: "the same frames against the anchor's: median of all, and with 120 bars in sight",
    bound: "no more than the anchor",
    async run() {
      const { ours, anchor } = await draggedOnce();
      const pairs = [1, 1 / 3].map((share) =>
        [ours, anchor].map((works) => median(works.slice(0, Math.floor(works.length * share)))),
      );
      return {
        figure: pairs.map(([mine, its]) => `${mine.toFixed(1)} to ${ms(its)}`).join(", "),
        ok: pairs.every(([mine, its]) => mine <= its),
      };
    },
  },
  {
    what: "ten quotes a second on 1,000 candles with 30 studies: idle time; paints for unchanged quotes",
    bound: `over ${IDLE_BOUND} %; none`,
    run: () =>
      withBenchPage("chart-quotes.tsx", async (page) => {
        let moved = 0;
        const idle = await idleShare(page, async () => {
          moved = await page.evaluate<number>(`bench.quote(${QUOTED_SECONDS}, true)`);
        });
        // The studies follow the last quote a moment later.
        await page.waitForTimeout(1000);
        const paints = await page.evaluate<number>("bench.quote(2, false)");
        return { figure: `${idle.toFixed(1)} %; ${paints}`, ok: idle > IDLE_BOUND && moved > 0 && paints === 0 };
      }),
  },
  {
    what: "sixteen charts that share crosshair and range: the most paints of one in a frame",
    bound: "one",
    run: () =>
      withBenchPage("chart-sixteen.tsx", async (page) => {
        const hover = times(60, (k) => page.mouse.move(20 + k * 3.5, 120, { steps: 3 }));
        const works = await frameWork(page, [...hover, ...times(30, () => page.mouse.wheel(0, 20))]);
        const { mostInAFrame, charts } = await page.evaluate<{ mostInAFrame: number; charts: number }>("bench.seen");
        return { figure: `${mostInAFrame} (${ms(median(works))} a step)`, ok: mostInAFrame === 1 && charts === 16 };
      }),
  },
];
