/*
 * Measures how long the feed takes to read 30 prices from a simulated terminal with slow replies.
 * Two passes run one after the other, and only the second is held to the bound, since the first
 * also reads closes and the scan.
 */
import { rmSync } from "node:fs";
import { SYMBOLS } from "../../sim/terminal/symbols.ts";
import { startCore } from "../../test/core-runtime.ts";
import { asOwners } from "../../test/owners-benches.ts";
import { WatchFeed } from "./feed.ts";

const BOUND_MS = 1000;

async function twoPasses() {
  const core = await startCore({});
  const terminal = await core.terminal();
  terminal.fault("*", { delay: 50 });
  // Set by the first quote call of a pass and cleared at its end, so the pause between passes
  // isn't measured.
  let began: number | undefined;
  const feed = new WatchFeed({
    hidden: () => false,
    quotes: async (symbols, with_change) => {
      began ??= performance.now();
      return { ok: true, data: await core.call("get_quotes", { symbols, with_change }) };
    },
    scan: async (symbol, timeframe) => ({
      ok: true,
      data: await core.call("scan_symbols", { symbols: [symbol], timeframe }),
    }),
  });
  // Settles when updatedAt moves on; other notices in between are ignored, and a stall fails the
  // bench instead of leaving it waiting.
  const nextPass = () =>
    new Promise<number>((done, failed) => {
      const before = feed.quotes.get().updatedAt;
      const stop = feed.quotes.subscribe(() => {
        const { updatedAt, stall } = feed.quotes.get();
        if (stall) failed(new Error(stall.error));
        if (updatedAt === before) return;
        stop();
        done(performance.now() - began!);
        began = undefined;
      });
    });
  try {
    // The modulo starts the list over if there are fewer than 30 symbols.
    feed.watch({ symbols: Array.from({ length: 30 }, (_, i) => SYMBOLS[i % SYMBOLS.length].name), timeframe: "H1" });
    const first = await nextPass();
    const usual = await nextPass();
    return {
      figure: `${usual.toFixed(0)} ms (the first, with closes and scan: ${first.toFixed(0)} ms)`,
      ok: usual < BOUND_MS,
    };
  } finally {
    // The feed stops before the core, so that it starts no new call on a core that is gone; the
    // folder goes last.
    feed.watch(undefined);
    await core.stop();
    rmSync(core.folder, { recursive: true });
  }
}

export const benches = asOwners([
  { what: "a pass over the prices of 30 symbols at 50 ms a reply", bound: `under ${BOUND_MS} ms`, run: twoPasses },
]);
