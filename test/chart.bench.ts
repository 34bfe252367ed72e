import type { Page } from "playwright-core";
import { frameWork, idleShare, median, withBenchPage } from "./bench-page.ts";

const MEDIAN_BOUND_MS = 8;
const WORST_BOUND_MS = 30;
const QUOTED_SECONDS = 60;
const IDLE_BOUND = 80;
const RUNS = 3;

type Step = () => Promise<unknown>;

const times = (count: number, step: (k: number) => Promise<unknown>): Step[] =>
  Array.from({ length: count }, (_, k) => () => step(k));

/** Past the driver's own mouse, which runs scripts in the page at every step of a drag. */
async function mouseOf(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  let buttons = 0;
  return (type: "mouseMoved" | "mousePressed" | "mouseReleased", x: number) => {
    if (type !== "mouseMoved") buttons = type === "mousePressed" ? 1 : 0;
    const button = type === "mouseMoved" && !buttons ? "none" : "left";
    return devtools.send("Input.dispatchMouseEvent", { type, x, y: 250, button, buttons, clickCount: 1 });
  };
}

/** Five seconds' frames: dragged, zoomed out until all 50,000 candles are seen, dragged, zoomed in, dragged. */
async function gestures(page: Page): Promise<Step[]> {
  const mouse = await mouseOf(page);
  const drag = (frames: number, pixels: number): Step[] => [
    () => page.mouse.move(300, 250),
    () => mouse("mousePressed", 300),
    ...times(frames - 4, (k) => mouse("mouseMoved", 300 + (k + 1) * pixels)),
    // The hand rests before it lets go: no fling.
    () => page.waitForTimeout(80),
    () => mouse("mouseReleased", 300 + (frames - 4) * pixels),
  ];
  return [
    ...drag(100, 6),
    ...times(50, () => page.mouse.wheel(0, 101)),
    ...drag(50, -2),
    ...times(50, () => page.mouse.wheel(0, -101)),
    ...drag(50, 12),
  ];
}

/** A press that lands on a line drags that line, and would measure a chart that stands still. */
async function checkDragMoves(page: Page, steps: Step[]): Promise<void> {
  const timeAxis = () => page.screenshot({ clip: { x: 0, y: 778, width: 250, height: 22 } });
  const before = await timeAxis();
  for (const step of steps.slice(0, 100)) await step();
  if (before.equals(await timeAxis())) throw new Error("The hand didn't move the chart");
}

const dragAndZoom = (module: string, frames?: number): Promise<number[]> =>
  withBenchPage(module, async (page) => {
    // The hand is to move the chart, whatever lies under it.
    await page.addStyleTag({ content: ".drawing-layer *, .chart-lines * { pointer-events: none !important }" });
    const steps = await gestures(page);
    const works = await frameWork(page, steps.slice(0, frames));
    await checkDragMoves(page, steps);
    return works;
  });

/**
 * For each module its frames' work, of each frame the least of several runs: the others tell what else this computer
 * was doing. The modules take turns, so that it does the same to all of them.
 */
async function leastWork(modules: string[], frames?: number): Promise<number[][]> {
  const runs: number[][][] = [];
  while (runs.length < RUNS) {
    const run: number[][] = [];
    for (const module of modules) run.push(await dragAndZoom(module, frames));
    runs.push(run);
  }
  return modules.map((_, m) => runs[0][m].map((_, k) => Math.min(...runs.map((run) => run[m][k]))));
}

const ms = (value: number) => `${value.toFixed(1)} ms`;

export const benches = [
  {
    what: "a frame of 50,000 candles, ten studies, 100 lines and drawings, dragged and zoomed",
    bound: `median under ${MEDIAN_BOUND_MS} ms, worst under ${WORST_BOUND_MS} ms`,
    async run() {
      const [ours] = await leastWork(["chart-drag.tsx"]);
      const [usual, worst] = [median(ours), Math.max(...ours)];
      return { figure: `${ms(usual)}, worst ${ms(worst)}`, ok: usual < MEDIAN_BOUND_MS && worst < WORST_BOUND_MS };
    },
  },
  {
    // The anchor is spared the legends, the drawings and the bands, and its wheel zooms out less far.
    what: "the same series and the same hand against the anchor: dragged, zoomed out",
    bound: "no more than the anchor",
    async run() {
      const both = await leastWork(["chart-drag.tsx", "chart-anchor.ts"], 150);
      const pairs = [both.map((works) => median(works.slice(0, 100))), both.map((works) => median(works.slice(100)))];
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
