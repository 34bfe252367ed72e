import { isLineFault } from "../../shared/refusals/refusals.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { problemLine } from "../base/errors.ts";
import type { Store } from "../base/state/store.ts";
import { backOff, type Stall, startLoop, type WatchSource, watchCallQueue } from "./polling.ts";

const QUOTE_PERIOD_MS = 5000;
/** Yesterday's close costs the terminal a second request, so it is read again only in every twelfth pass. */
const CHANGE_EVERY = 12;
const CHANGE_BATCH = 1;
const QUOTE_BATCH = 3;

export interface WatchQuote {
  bid?: number;
  digits?: number;
  /** The bid against yesterday's close, in percent. */
  chg?: number;
  /** Of the last answer, when that had no price. */
  error?: string;
}

export interface QuoteState {
  quotes: ReadonlyMap<string, WatchQuote>;
  stall?: Stall;
  /** When the last good pass ended. */
  updatedAt?: number;
}

type QuoteRow = ToolAnswer<"get_quotes">["rows"][number];

/** `close` is null where the broker has none, and missing while it wasn't asked for. */
function nextQuote(before: WatchQuote | undefined, row: QuoteRow, close: number | null | undefined): WatchQuote {
  if (!("bid" in row)) {
    return before && isLineFault(row.why) ? before : { ...before, error: problemLine(row) || "?" };
  }
  const chg = close === undefined ? before?.chg : close ? ((row.bid - close) / close) * 100 : undefined;
  return { bid: row.bid, digits: row.digits, chg };
}

/** Keeps the prices of these symbols fresh, each shown as soon as it is read. Answers how to stop. */
export function pollQuotes(symbols: readonly string[], state: Store<QuoteState>, source: WatchSource): () => void {
  const closes = new Map<string, number | null>();
  let passes = 0;

  function take(batch: readonly string[], rows: readonly QuoteRow[], withChange: boolean): void {
    const quotes = new Map([...state.get().quotes].filter(([symbol]) => symbols.includes(symbol)));
    // Matched by place: a row has the broker's name of its symbol, which may differ from the one that was asked for.
    rows.forEach((row, i) => {
      const symbol = batch[i];
      if (withChange && "bid" in row) closes.set(symbol, row.prev_close ?? null);
      quotes.set(symbol, nextQuote(quotes.get(symbol), row, closes.get(symbol)));
    });
    state.patch({ quotes });
  }

  async function pass(stop: AbortSignal): Promise<number | undefined> {
    const withChange = passes % CHANGE_EVERY === 0;
    const size = withChange ? CHANGE_BATCH : QUOTE_BATCH;
    for (let at = 0; at < symbols.length; at += size) {
      const batch = symbols.slice(at, at + size);
      const answer = await watchCallQueue(stop, () => source.quotes(batch, withChange));
      if (!answer) return;
      if (!answer.ok) return backOff(state, answer);
      take(batch, answer.data.rows, withChange);
      const lost = answer.data.rows.find((row) => "error" in row && isLineFault(row.why));
      if (lost && "error" in lost) return backOff(state, lost);
    }
    passes += 1;
    state.patch({ stall: undefined, updatedAt: Date.now() });
    return Date.now() + QUOTE_PERIOD_MS;
  }

  const from = state.get().stall?.until ?? 0;
  return startLoop({ from, hidden: source.hidden, hiddenMs: QUOTE_PERIOD_MS, step: pass });
}
