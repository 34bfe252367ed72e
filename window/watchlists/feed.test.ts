/*
 * Drives the feed on a fake clock against made-up replies, and checks what it asks, in which order
 * and when, and what it keeps when calls fail. Each test starts with begin, changes the returned
 * world while the feed runs, and lets time pass to see the effect.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { because, toAi } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import { WatchFeed } from "./feed.ts";
import type { ScanTimeframe } from "./polling.ts";
import { rowsFor, scanKey } from "./scan.ts";
import { scanned } from "./testing.ts";

const REPLY_MS = 10;
/**
 * The async variant also lets promises settle between timers, which the feed's chain of calls
 * needs.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

let feed: WatchFeed;
beforeEach(() => void vi.useFakeTimers());
// Ends the feed and lets a call still under way finish on the fake clock; after the switch to real
// timers its reply would never come.
afterEach(async () => {
  feed.watch(undefined);
  await pass(REPLY_MS);
  vi.useRealTimers();
});

/**
 * Each letter of the string is one symbol. The feed reads the world's fields at every call, so a
 * test can change price, errors or visibility halfway.
 */
function begin(symbols: string) {
  const world = {
    bid: 101,
    hidden: false,
    down: false,
    quoteErrors: new Map<string, Reason>(),
    scanErrors: new Map<string, Reason>(),
    /** A call's symbols; with "+" where it asked for the change. */
    quoted: [] as string[],
    scanned: [] as string[],
    inFlight: 0,
    mostInFlight: 0,
    watch: (names: string, timeframe: ScanTimeframe = "H1") => feed.watch({ symbols: [...names], timeframe }),
  };
  async function reply<Row>(rows: Row[]) {
    world.mostInFlight = Math.max(world.mostInFlight, ++world.inFlight);
    await new Promise((done) => setTimeout(done, REPLY_MS));
    world.inFlight -= 1;
    // Checked after the delay, so a call already under way fails too when the line goes down.
    if (world.down) throw new Error("timed out");
    return { ok: true as const, data: { rows } };
  }
  feed = new WatchFeed({
    hidden: () => world.hidden,
    quotes(names, withChange) {
      world.quoted.push(names.join("") + (withChange ? "+" : ""));
      // The earlier close is 100 and comes only when asked for, so a bid of 101 makes a change of
      // 1 percent.
      const price = { bid: world.bid, ask: 0, spread_points: 0, digits: 2, ...(withChange && { prev_close: 100 }) };
      return reply(
        names.map((name) => {
          const why = world.quoteErrors.get(name);
          // The reply names the symbol differently from the question, yet the tests look prices up
          // by the name they asked for.
          return { symbol: `${name}m`, ...(why ? { error: toAi(why), why: [why] } : price) };
        }),
      );
    },
    scan(symbol) {
      world.scanned.push(symbol);
      const why = world.scanErrors.get(symbol);
      return reply([why ? { symbol, error: toAi(why), why: [why] } : scanned(symbol)]);
    },
  });
  world.watch(symbols);
  return world;
}

const quoteOf = (symbol: string) => feed.quotes.get().quotes.get(symbol);

test("every twelfth pass reads yesterday's close, the others three prices a call, and one call is in flight", async () => {
  const world = begin("ABCDEFG");
  await pass(1000);
  expect(world.quoted.splice(0)).toEqual(["A+", "B+", "C+", "D+", "E+", "F+", "G+"]);
  world.bid = 98;
  await pass(5000);
  expect(world.quoted.splice(0)).toEqual(["ABC", "DEF", "G"]);
  // The close of 100 was read in the first pass and still serves here: from 100 to 98 is -2
  // percent.
  expect(quoteOf("G")).toEqual({ bid: 98, digits: 2, chg: -2 });
  await pass(56_000);
  // Pass 1 read the closes and pass 2 was taken off the log above. Passes 3 to 12 are 10 passes of
  // 3 calls, so pass 13 starts at index 30 with closes again.
  expect(world.quoted.indexOf("A+")).toBe(10 * 3);
  expect(world.scanned.join("")).toBe("ABCDEFGABCDEFG");
  expect(world.mostInFlight).toBe(1);
});

test("a lost line is tried again after 5, 15 and 60 seconds, without the scan, and at once when asked", async () => {
  const world = begin("AB");
  world.down = true;
  await pass(REPLY_MS);
  // The last wait is repeated to show that it grows no further.
  for (const wait of [5000, 15_000, 60_000, 60_000]) {
    expect(feed.quotes.get().stall).toMatchObject({ error: "timed out", until: Date.now() + wait });
    // Another order of the list doesn't cut the wait short.
    world.watch("BA");
    world.watch("AB");
    // The wait itself plus the time the next call takes to fail.
    await pass(wait + REPLY_MS);
  }
  // The first try and four more, each ending at its first call. It still asks for the close, as
  // none has been read yet.
  expect(world.quoted).toEqual(Array(5).fill("A+"));
  // Only the step that stood in line behind the first failure.
  expect(world.scanned.splice(0)).toEqual(["A"]);

  world.down = false;
  feed.retry();
  // Far shorter than the 60 seconds that were left to wait, so only the retry can explain the new
  // prices.
  await pass(100);
  expect(feed.quotes.get().stall).toBeUndefined();
  expect(quoteOf("B")?.chg).toBe(1);
  expect(world.scanned).toEqual(["A", "B"]);
});

test("a symbol's own error slows nothing; the line's, in a row, ends the pass and keeps the price", async () => {
  const world = begin("ABCD");
  world.quoteErrors.set("A", because("symbol_unknown", { symbol: "A" }));
  await pass(1000);
  expect(quoteOf("A")).toEqual({ error: "Simbol A tidak dikenal." });
  expect(feed.quotes.get().stall).toBeUndefined();
  world.quoteErrors.set("B", because("ea_disconnected"));
  world.bid = 102;
  await pass(5000);
  // B failed and keeps 101, C came in the same reply and moves to 102, and D stays at 101 because
  // the pass ended before its call.
  expect([..."BCD"].map((symbol) => quoteOf(symbol)?.bid)).toEqual([101, 102, 101]);
  expect(feed.quotes.get().stall?.error).toBe("Koneksi ke EA terputus.");
});

test("the scan asks again where the line failed, and begins anew for other symbols or another timeframe only", async () => {
  const world = begin("CBA");
  // A's error is its own and the scan goes on; B's is the line's and stops it there.
  world.scanErrors.set("A", because("no_deals")).set("B", because("ea_disconnected"));
  await pass(1000);
  expect(feed.scan.get().stall?.error).toBe("Koneksi ke EA terputus.");
  world.scanErrors.delete("B");
  await pass(5000);
  world.watch("ABC");
  await pass(1000);
  // Read in sorted order although given as CBA: A, then B failing, then B again and C. The same
  // symbols in another order start nothing anew.
  expect(world.scanned.join("")).toBe("ABBC");
  expect(feed.scan.get().covered).toBe(scanKey([..."ABC"], "H1"));

  world.watch("ABC", "H4");
  expect(rowsFor(feed.scan.get(), "H4").size).toBe(0);
  // Time for one reply while three symbols have to be read, so the H4 pass is still incomplete.
  await pass(REPLY_MS + 1);
  // Back before that pass was over: the rows of H1 are gone, and must not count as read.
  expect(feed.scan.get().covered).toBeUndefined();
});

test("nothing is read while hidden, and an answer that comes after the end is dropped", async () => {
  const world = begin("AB");
  world.hidden = true;
  await pass(60_000);
  expect([...world.quoted, ...world.scanned]).toEqual([]);
  world.hidden = false;
  // Long enough for the feed to notice that it is shown again, plus half a reply, so that the end
  // falls while a call is under way.
  await pass(2000 + REPLY_MS / 2);
  feed.watch(undefined);
  await pass(60_000);
  // That one call is a scan: a first quote call would stand as "A+".
  expect([...world.quoted, ...world.scanned]).toEqual(["A"]);
  expect(feed.scan.get().rows.size).toBe(0);
});
