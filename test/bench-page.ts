import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import react from "@vitejs/plugin-react";
import { chromium, type Page } from "playwright-core";
import { build } from "vite";
import { findBrowser } from "../desktop/browser.ts";

const HTML = `<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="page.css">
<div id="root" style="height: 100vh"></div><script type="module" src="page.js"></script>`;

/** Resolves in a task after the next frame was painted. */
const PAINTED = "new Promise((done) => requestAnimationFrame(() => setTimeout(done)))";

/** Steps that do nothing tell what the measuring itself costs. */
const EMPTY_STEPS = 10;

/** As the browser's trace names them. */
const FRAME = "ProxyMain::BeginMainFrame";
const TASK = "ThreadControllerImpl::RunTask";

/**
 * Builds a module of window/dev/bench as the window is built, and runs it in the browser. What the module exports is
 * the page's `bench`.
 */
export async function withBenchPage<T>(module: string, work: (page: Page) => Promise<T>, ratio = 1): Promise<T> {
  const outDir = mkdtempSync(join(tmpdir(), "zuv-bench-"));
  const browser = await chromium.launch({ executablePath: findBrowser() });
  try {
    await build({
      configFile: false,
      logLevel: "warn",
      plugins: [react()],
      define: { "process.env.NODE_ENV": '"production"' },
      build: {
        target: "chrome120",
        outDir,
        emptyOutDir: true,
        // Profiles keep their names.
        minify: false,
        lib: { entry: `window/dev/bench/${module}`, formats: ["es"], fileName: () => "page.js", cssFileName: "page" },
      },
    });
    const page = await browser.newPage({ viewport: { width: 1280, height: 800 }, deviceScaleFactor: ratio });
    const errors: Error[] = [];
    page.on("pageerror", (error) => errors.push(error));
    await page.route("**/*", (route) => {
      const file = new URL(route.request().url()).pathname.slice(1);
      return route.fulfill(file ? { path: join(outDir, file) } : { body: HTML, contentType: "text/html" });
    });
    await page.goto("http://bench.localhost/");
    await page.evaluate("import('./page.js').then((bench) => void (globalThis.bench = bench))");
    const result = await work(page);
    if (errors.length > 0) throw errors[0];
    return result;
  } finally {
    await browser.close();
    rmSync(outDir, { recursive: true, force: true });
  }
}

/** A clock of the page's own thread, in milliseconds. Waiting for the processor isn't work. */
async function workClock(page: Page) {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  return {
    painted: () => devtools.send("Runtime.evaluate", { expression: PAINTED, awaitPromise: true }),
    async read() {
      const { metrics } = await devtools.send("Performance.getMetrics");
      const of = (name: string) => 1000 * (metrics.find((metric) => metric.name === name)?.value ?? Number.NaN);
      return { busy: of("TaskDuration"), at: of("Timestamp") };
    },
    close: () => devtools.detach(),
  };
}

/** How much of the time the page's own thread had nothing to do, in percent. */
export async function idleShare(page: Page, during: () => Promise<unknown>): Promise<number> {
  const clock = await workClock(page);
  const before = await clock.read();
  await during();
  const after = await clock.read();
  await clock.close();
  return 100 * (1 - (after.busy - before.busy) / (after.at - before.at));
}

/** Takes one step a frame, and gives the milliseconds of work that each made: events, script, layout and paint. */
export async function frameWork(page: Page, steps: readonly (() => Promise<unknown>)[]): Promise<number[]> {
  const clock = await workClock(page);
  const works: number[] = [];
  await clock.painted();
  let before = (await clock.read()).busy;
  for (const step of [...Array.from({ length: EMPTY_STEPS }, () => undefined), ...steps]) {
    await step?.();
    await clock.painted();
    const { busy } = await clock.read();
    works.push(busy - before);
    before = busy;
  }
  await clock.close();
  const measuring = Math.min(...works.slice(0, EMPTY_STEPS));
  return works.slice(EMPTY_STEPS).map((work) => work - measuring);
}

/** The processor's time, in milliseconds, in each event of that name on the thread that makes the page's frames. */
async function traced(page: Page, event: string, during: () => Promise<unknown>): Promise<number[]> {
  const devtools = await page.context().newCDPSession(page);
  const events: Record<string, string>[] = [];
  devtools.on("Tracing.dataCollected", ({ value }) => {
    events.push(...value.filter(({ name, tdur }) => tdur && (name === event || name === FRAME)));
  });
  await devtools.send("Tracing.start", { categories: event === FRAME ? "cc" : "cc,toplevel" });
  await during();
  const complete = new Promise((resolve) => devtools.once("Tracing.tracingComplete", resolve));
  await devtools.send("Tracing.end");
  await complete;
  await devtools.detach();
  const frame = events.find(({ name }) => name === FRAME);
  return events
    .filter(({ name, pid, tid }) => name === event && pid === frame?.pid && tid === frame?.tid)
    .map(({ tdur }) => Number(tdur) / 1000);
}

/** Of each frame that the page made meanwhile. A step of the hand may cause several. */
export const frameTimes = (page: Page, during: () => Promise<unknown>) => traced(page, FRAME, during);

/** Of each piece of work that the page did meanwhile without a pause, its frames among them. */
export const taskTimes = (page: Page, during: () => Promise<unknown>) => traced(page, TASK, during);

export const median = (values: readonly number[]): number => values.toSorted((a, b) => a - b)[values.length >> 1];
