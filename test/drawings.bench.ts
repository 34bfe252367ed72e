/*
 * Measures how much work a frame takes while the mouse drags over a chart with many drawings, and
 * how many pictures that frame builds. Both benches open the same page, spread the drawings over a
 * number of bars and pass the page to one shared drag, whose two figures are held against the
 * bounds.
 */
import type { Page } from "playwright-core";
import { frameWork, median, withBenchPage } from "./bench-page.ts";

const BOUND_MS = 8;
const FRAMES = 40;
/** There and back. */
const ROUNDS = 4;
/** Fewer than the chart shows. */
const IN_VIEW_BARS = 110;

/** Drags from a place, a step a frame. Answers the usual frame's work, and the pictures built in a frame. */
async function drag(page: Page, x: number, y: number) {
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x - 5, y);
  const built = () => page.evaluate<number>("bench.seen.built");
  // Read after the press and the first 5 pixels, so what those build isn't counted.
  const before = await built();
  const rounds: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Even rounds go from 4 to 160 pixels away, odd ones from 156 back to 0, so the pointer
    // doesn't jump between rounds.
    const away = (k: number) => (round % 2 === 0 ? k + 1 : FRAMES - k - 1) * 4;
    const steps = Array.from({ length: FRAMES }, (_, k) => () => page.mouse.move(x - 5 - away(k), y + (k % 20)));
    rounds.push(median(await frameWork(page, steps)));
  }
  // The slower rounds tell what else this computer was doing.
  return { work: Math.min(...rounds), built: ((await built()) - before) / (FRAMES * ROUNDS) };
}

const figure = ({ work, built }: Awaited<ReturnType<typeof drag>>) =>
  `${work.toFixed(1)} ms, ${built.toFixed(1)} built`;

const panned = (bars: number) =>
  withBenchPage("drawings-drag.tsx", async (page) => {
    await page.evaluate(`bench.spread(${bars})`);
    // The press has to fall through the drawings to the chart, or it could drag one of them
    // instead of panning.
    await page.addStyleTag({ content: ".drawing-layer * { pointer-events: none !important }" });
    return drag(page, 900, 400);
  });

export const benches = [
  {
    what: "200 drawings of all kinds, all in view, on 50,000 candles: a frame while one is dragged",
    bound: `under ${BOUND_MS} ms; one picture built`,
    run: () =>
      withBenchPage("drawings-drag.tsx", async (page) => {
        await page.evaluate(`bench.spread(${IN_VIEW_BARS}), bench.select()`);
        const grip = (await page.locator(".dw-grip").first().boundingBox())!;
        const dragged = await drag(page, grip.x + grip.width / 2, grip.y + grip.height / 2);
        // The count is a mean over 160 frames, hence a range around one.
        return { figure: figure(dragged), ok: dragged.work < BOUND_MS && dragged.built > 0.9 && dragged.built < 1.1 };
      }),
  },
  {
    what: "a frame of a pan over 200 drawings: spread over 2,000 bars; all in view",
    bound: `the first under ${BOUND_MS} ms, with under half of them built`,
    async run() {
      const [spread, crowded] = [await panned(2000), await panned(IN_VIEW_BARS)];
      return {
        figure: `${figure(spread)}; ${figure(crowded)}`,
        ok: spread.work < BOUND_MS && spread.built < 100,
      };
    },
  },
];
