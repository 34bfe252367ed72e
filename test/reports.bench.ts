/*
 * Measures reports made from ten years of deals: the time to make one, the longest block of the
 * event loop meanwhile, the size of the file and the time to draw it. One pass of measure fills a
 * row for each report. The four benches share that pass through measuring, and each picks the row
 * that is worst in its own field.
 */
import { rmSync, statSync } from "node:fs";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { setTimeout as sleep } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { chromium } from "playwright-core";
import { tenYearsOfDeals } from "../core/analysis/sample-account.ts";
import { findBrowser } from "../desktop/browser.ts";
import { startCore } from "./core-runtime.ts";
import { asOwners } from "./owners-benches.ts";

const REPORTS = {
  performance_report: { period: "daily" },
  breakdown_report: {},
  risk_report: {},
  weekly_review: {},
  monthly_statement: { months_ago: 1 },
};

interface Measured {
  name: string;
  madeMs: number;
  blockedMs: number;
  megabytes: number;
  drawnMs: number;
}

/** Every report that reads the whole history, each at its first call. The terminal's answer is there already. */
async function measure(): Promise<Measured[]> {
  const core = await startCore();
  const browser = await chromium.launch({ executablePath: findBrowser() });
  try {
    const terminal = await core.terminal({ lively: true });
    const deals = tenYearsOfDeals(terminal.market.clock.server() - 3650 * 86_400);
    // The core itself asks for the last days only.
    const since = (days: number) => (days > 0 ? terminal.market.clock.server() - days * 86_400 : 0);
    core.rt.online()[0].broker.getHistory = async (days) => deals.filter(({ time }) => time >= since(days));
    const page = await browser.newPage();
    // The start of the browser is no part of drawing a page.
    await page.goto(pathToFileURL((await core.call("render_daily_report")).file).href);
    const measured: Measured[] = [];
    for (const [name, input] of Object.entries(REPORTS)) {
      const delay = monitorEventLoopDelay({ resolution: 2 });
      delay.enable();
      await sleep(10);
      const asked = performance.now();
      const { file } = await core.call(`render_${name}`, input);
      const madeMs = performance.now() - asked;
      // The monitor notes a block when its timer fires late, so it needs a turn after the call
      // before it is disabled.
      await sleep(10);
      delay.disable();
      await page.goto(pathToFileURL(file).href);
      // The page's performance.now() counts from the start of its navigation, so loading the file
      // is part of this time.
      const drawnMs = await page.evaluate<number>(
        "new Promise((done) => requestAnimationFrame(() => setTimeout(() => done(performance.now()))))",
      );
      // The monitor counts in nanoseconds and statSync in bytes; 1e6 turns them into milliseconds
      // and megabytes.
      measured.push({ name, madeMs, blockedMs: delay.max / 1e6, megabytes: statSync(file).size / 1e6, drawnMs });
    }
    return measured;
  } finally {
    await Promise.all([browser.close(), core.stop()]);
    rmSync(core.folder, { recursive: true });
  }
}

let measuring: Promise<Measured[]> | undefined;

function worst(what: string, field: Exclude<keyof Measured, "name">, bound: number, unit: string) {
  return {
    what: `Reports of 100,000 deals over ten years: ${what}`,
    bound: `${bound} ${unit}`,
    async run() {
      // Keeps the promise and not its result, so a bench that asks while the pass still runs waits
      // for the same one. A failed pass fails the other benches too.
      measuring ??= measure();
      const [most] = (await measuring).toSorted((a, b) => b[field] - a[field]);
      return { figure: `${most[field].toFixed(1)} ${unit} (${most.name})`, ok: most[field] < bound };
    },
  };
}

export const benches = asOwners([
  worst("made in", "madeMs", 2000, "ms"),
  worst("longest block of the event loop", "blockedMs", 100, "ms"),
  worst("size", "megabytes", 5, "MB"),
  worst("drawn in", "drawnMs", 1000, "ms"),
]);
