/**
 * Keeps user-written chart indicators as source text and describes, for AI callers, the language
 * they are written in. `ScriptStore` runs no code itself: a script goes in through `add` or
 * `update`, and whoever runs it hands the outcome back through `setStatus` under the same id. No
 * method takes an account, so a change or removal reaches the user's charts on every account.
 */
export declare const MAX_SCRIPTS = 50;
export interface ChartScript {
  id: number;
  name: string;
  code: string;
  /** "ok" or the error of the last run; null until the current code has run. */
  status: string | null;
  created_at: string;
  updated_at: string;
}
/** The script language as AI callers are told it. */
export declare const SCRIPT_API =
  'A chart script is plain JavaScript: no imports, no network, no files, no orders, and 1 second per run.\nData: arrays, oldest first, one item per candle: open, high, low, close, volume, time (unix seconds, broker server time); bars is the number of candles.\nInputs: input("Label", 20) answers the number; it shows in the indicator\'s settings.\nFunctions that answer arrays of the same length, null where data is short: sma(values, n), ema(values, n), rsi(values, n), atr(n), stdev(values, n), highest(values, n), lowest(values, n).\nOutputs:\npane() draws in a pane of its own under the price (default: over the candles).\nplot("Name", values, { color: 0, width: 2, style: "line" }) draws a line; color 0 to 4, style "line", "hist" or "dots".\nlevel(value) draws a dashed level line in pane scripts.\nbg(values) colours the background per candle: colour numbers 0 to 4 or null.\nlabel(index, price, "text", { color: 0 }) puts a text at a candle and price.\nbox(index1, price1, index2, price2, { color: 0 }) draws a rectangle.\ntable([["cell", "cell"]]) shows a small table in the corner.\nExample:\nconst n = input("Periode", 20);\nconst fast = ema(close, n);\nconst slow = ema(close, n * 2);\nplot("Cepat", fast, { color: 0 });\nplot("Lambat", slow, { color: 1 });\nbg(fast.map((v, i) => (v === null || slow[i] === null ? null : v > slow[i] ? 3 : 1)));\ntable([["Tren", fast[bars - 1] > slow[bars - 1] ? "naik" : "turun"]]);';
/** The user's own indicators, shared by all accounts. */
export declare class ScriptStore {
  #private;
  constructor(file: string);
  list(): ChartScript[];
  get(id: number): ChartScript | undefined;
  add(name: string, code: string): ChartScript;
  /**
   * Either field may be left out, so a rename needs no code. New code makes the earlier `status`
   * stale, as that describes the current code only. The result type has no undefined, so an
   * unknown id can't be answered the way `get` does.
   */
  update(
    id: number,
    change: {
      name?: string;
      code?: string;
    },
  ): ChartScript;
  /**
   * Takes no null, so callers can record an outcome but can't mark a script as not yet run.
   */
  setStatus(id: number, status: string): void;
  remove(id: number): boolean;
}
