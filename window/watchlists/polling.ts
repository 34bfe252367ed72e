import type { Problem } from "../../shared/result.ts";
import { type Outcome, settled } from "../base/data/settled.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { problemLine } from "../base/errors.ts";
import type { Store } from "../base/state/store.ts";

const BACKOFF_STEPS_MS = [5000, 15_000, 60_000];

interface BackoffState {
  /** Failures in a row. */
  fails: number;
  /** The loop waits until then. */
  until: number;
}

/** Why a loop waits, and until when. */
export interface Stall extends BackoffState {
  error: string;
}

function nextBackoff(before: BackoffState | undefined, now: number): BackoffState {
  const fails = before?.fails ?? 0;
  return { fails: fails + 1, until: now + BACKOFF_STEPS_MS[Math.min(fails, BACKOFF_STEPS_MS.length - 1)] };
}

/** Notes a loop's failure; answers when it may try again. */
export function backOff<State extends { stall?: Stall }>(state: Store<State>, problem: Problem): number {
  const stall = { ...nextBackoff(state.get().stall, Date.now()), error: problemLine(problem) };
  state.update((before) => ({ ...before, stall }));
  return stall.until;
}

/** What the loops need from outside. */
export interface WatchSource {
  quotes(symbols: string[], withChange: boolean): Promise<Outcome<Pick<ToolAnswer<"get_quotes">, "rows">>>;
  scan(symbol: string, timeframe: ScanTimeframe): Promise<Outcome<Pick<ToolAnswer<"scan_symbols">, "rows">>>;
  hidden(): boolean;
}

export const WATCH_SCAN_TIMEFRAMES = ["M5", "M15", "M30", "H1", "H4", "D1"] as const;
export type ScanTimeframe = (typeof WATCH_SCAN_TIMEFRAMES)[number];

let lastCall: Promise<unknown> = Promise.resolve();

/**
 * The expert answers one request at a time, orders included, so the watchlist never has more than one call in flight. A
 * stopped loop makes no call and gets no answer.
 */
export function watchCallQueue<T>(stop: AbortSignal, call: () => Promise<Outcome<T>>): Promise<Outcome<T> | undefined> {
  const answer = lastCall.then(() => (stop.aborted ? undefined : settled(call())));
  lastCall = answer;
  return answer.then((outcome) => (stop.aborted ? undefined : outcome));
}

interface Loop {
  /** When the first step is due. */
  from: number;
  hidden(): boolean;
  /** By how much a step is put off while the window is hidden. */
  hiddenMs: number;
  /** Answers when the next step is due; undefined once the loop has been stopped. */
  step(stop: AbortSignal): Promise<number | undefined>;
}

/** Answers how to stop. */
export function startLoop({ from, hidden, hiddenMs, step }: Loop): () => void {
  const stopper = new AbortController();
  let timer: ReturnType<typeof setTimeout>;
  const plan = (due: number) => {
    timer = setTimeout(run, Math.max(0, due - Date.now()));
  };
  const run = async () => {
    const due = hidden() ? Date.now() + hiddenMs : await step(stopper.signal);
    if (due !== undefined && !stopper.signal.aborted) plan(due);
  };
  plan(from);
  return () => {
    stopper.abort();
    clearTimeout(timer);
  };
}
