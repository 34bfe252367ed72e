import { store } from "../base/state/store.ts";
import type { ScanTimeframe, WatchSource } from "./polling.ts";
import { pollQuotes, type QuoteState } from "./quotes.ts";
import { type ScanState, scanKey, scanSymbols } from "./scan.ts";

interface Wanted {
  symbols: readonly string[];
  timeframe: ScanTimeframe;
}

/** A loop that begins again whenever what it works on changes. */
function restarting() {
  let running: { key: string; stop(): void } | undefined;
  return {
    run(key: string, start: () => () => void): void {
      if (running?.key === key) return;
      running?.stop();
      running = { key, stop: start() };
    },
    stop(): void {
      running?.stop();
      running = undefined;
    },
  };
}

/** Reads a watchlist's prices and scan. While it rests, what was read is kept, and so is a wait after failures. */
export class WatchFeed {
  readonly quotes = store<QuoteState>({ quotes: new Map() });
  readonly scan = store<ScanState>({ rows: new Map() });
  readonly #source: WatchSource;
  readonly #quoteLoop = restarting();
  readonly #scanLoop = restarting();
  #wanted: Wanted | undefined;

  constructor(source: WatchSource) {
    this.#source = source;
    // While the prices stall, the scan rests too.
    this.quotes.subscribe(() => this.#follow());
  }

  /** Sets what is read. Without a list, or with an empty one, no call is made. */
  watch(wanted: Wanted | undefined): void {
    this.#wanted = wanted;
    this.#follow();
  }

  /** Forgets the failures, and reads at once. */
  readonly retry = (): void => {
    this.#stop();
    this.scan.patch({ stall: undefined });
    this.quotes.patch({ stall: undefined });
  };

  #stop(): void {
    this.#quoteLoop.stop();
    this.#scanLoop.stop();
  }

  #follow(): void {
    if (!this.#wanted?.symbols.length) {
      this.#stop();
      return;
    }
    const { symbols, timeframe } = this.#wanted;
    this.#quoteLoop.run(JSON.stringify(symbols), () => pollQuotes(symbols, this.quotes, this.#source));
    if (this.quotes.get().stall) this.#scanLoop.stop();
    else
      this.#scanLoop.run(scanKey(symbols, timeframe), () => scanSymbols(symbols, timeframe, this.scan, this.#source));
  }
}
