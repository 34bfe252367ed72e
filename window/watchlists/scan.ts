/*
 * Reads the indicators of a list's symbols, one symbol per call, and puts each row into the store
 * as it arrives. `step` does one call and answers when the next is due, while `startLoop` repeats
 * it. The position in the pass lives in the closure, so a new scan begins at the first symbol, but
 * rows already stored for the same timeframe stay. Readers go through `rowsFor`, which hides rows
 * of another timeframe.
 */
import type { ScanRow } from "../../core/analysis/screener.ts";
import { isLineFault } from "../../shared/refusals/refusals.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { problemLine } from "../base/errors.ts";
import type { Store } from "../base/state/store.ts";
import { backOff, type ScanTimeframe, type Stall, startLoop, type WatchSource, watchCallQueue } from "./polling.ts";

const SCAN_CYCLE_MS = 60_000;
const LEAST_REST_MS = 1000;
const HIDDEN_MS = 2000;

export type WatchScanRow = ToolAnswer<"scan_symbols">["rows"][number];
type ScanRows = ReadonlyMap<string, WatchScanRow>;

export interface ScanState {
  /** The timeframe that `rows` were read on. */
  timeframe?: ScanTimeframe;
  rows: ScanRows;
  /** The `scanKey` of the last full pass. */
  covered?: string;
  stall?: Stall;
}

/**
 * Shared, so that repeated reads for another timeframe get the same reference and not a new map
 * each time.
 */
const NO_ROWS: ScanRows = new Map();

/** The same for the same symbols in any order. */
export const scanKey = (symbols: readonly string[], timeframe: ScanTimeframe): string =>
  JSON.stringify([timeframe, ...symbols.toSorted()]);

export const rowsFor = (state: ScanState, timeframe: ScanTimeframe): ScanRows =>
  state.timeframe === timeframe ? state.rows : NO_ROWS;

export const figuresOf = (row: WatchScanRow | undefined): ScanRow | undefined =>
  row && "rsi" in row ? row : undefined;

export const errorOf = (row: WatchScanRow | undefined): string | undefined =>
  row && "error" in row ? problemLine(row) : undefined;

/** Reads the indicators of one symbol after the other, and of all at most once a minute. Answers how to stop. */
export function scanSymbols(
  shown: readonly string[],
  timeframe: ScanTimeframe,
  state: Store<ScanState>,
  source: WatchSource,
): () => void {
  // A sorted copy: reordering the list by hand changes neither the reading order nor the caller's
  // array.
  const symbols = shown.toSorted();
  let at = 0;
  let passBegan = 0;

  async function step(stop: AbortSignal): Promise<number | undefined> {
    if (at === 0) passBegan = Date.now();
    const symbol = symbols[at];
    const answer = await watchCallQueue(stop, () => source.scan(symbol, timeframe));
    if (!answer) return;
    if (!answer.ok) return backOff(state, answer);
    const [row] = answer.data.rows;
    // `at` has not moved yet, so the same symbol is read again after the wait. Other row errors
    // don't stop the pass: they are stored as that symbol's row.
    if (row && "error" in row && isLineFault(row.why)) return backOff(state, row);

    at = (at + 1) % symbols.length;
    const before = state.get();
    // The old key stays during a later pass on the same timeframe. After a change of timeframe
    // there is none until a full pass has ended.
    const stillCovered = before.timeframe === timeframe ? before.covered : undefined;
    const covered = at === 0 ? scanKey(symbols, timeframe) : stillCovered;
    state.set({ timeframe, rows: new Map(rowsFor(before, timeframe)).set(symbol, row), covered });
    // A pass that took 20 s is followed by 40 s of rest; one that took 70 s is past its minute and
    // rests 1 s. Within a pass, 0 asks for no rest.
    return at === 0 ? Math.max(Date.now() + LEAST_REST_MS, passBegan + SCAN_CYCLE_MS) : 0;
  }

  return startLoop({ from: state.get().stall?.until ?? 0, hidden: source.hidden, hiddenMs: HIDDEN_MS, step });
}
