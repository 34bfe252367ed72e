import type { Candle } from "../../core/studies/records.ts";
import { errorText } from "../../shared/error-text.ts";
import type { Timeframe } from "../../shared/timeframes.ts";
import { isFresh } from "../base/clocks.ts";
import { callTool } from "../base/data/call-tool.ts";
import { currentAccountKey } from "../base/state/account-key.ts";
import { store } from "../base/state/store.ts";
import { CANDLE_PAGE } from "../candles/candle-history.ts";

const FEWEST = 50;
const MOST = 5000;
const FRESH_MS = 10_000;
const KEPT = 24;

interface HtfCandlesEntry {
  /** None until the first good answer. */
  candles?: readonly Candle[];
  error?: string;
  /** How many are wanted; it never shrinks. */
  count: number;
  /** The broker has no older ones. */
  ended: boolean;
  busy: boolean;
  answeredAt: number;
  usedAt: number;
}

type AskPage = (count: number, start: number) => Promise<readonly Candle[]>;

const entries = new Map<string, HtfCandlesEntry>();

/** Counts up when candles of another timeframe have come: whoever shows studies computes them again. */
export const higherCandlesArrived = store(0);
const tell = () => higherCandlesArrived.update((count) => count + 1);

/** The newest page, behind it what is held already, and older pages for as many as are still missing. */
async function renewed(entry: HtfCandlesEntry, ask: AskPage): Promise<readonly Candle[]> {
  const { count, candles: held = [] } = entry;
  const newest = await ask(Math.min(count, CANDLE_PAGE), 0);
  const joint = held.findIndex((candle) => candle.time === newest[0]?.time);
  if (joint < 0) entry.ended = false;
  let candles = held.slice(0, Math.max(0, joint)).concat(newest);
  while (newest.length === CANDLE_PAGE && candles.length < count && !entry.ended) {
    const oldest = candles[0].time;
    // Compare times, since pages may overlap: a new candle shifts the start, and an old expert ignores it.
    const older = (await ask(CANDLE_PAGE, candles.length)).filter((candle) => candle.time < oldest);
    entry.ended = older.length === 0;
    candles = older.concat(candles);
  }
  return candles.slice(-MOST);
}

async function load(entry: HtfCandlesEntry, ask: AskPage): Promise<void> {
  const { count } = entry;
  entry.busy = true;
  try {
    entry.candles = await renewed(entry, ask);
    entry.error = undefined;
  } catch (error) {
    entry.error = errorText(error);
    // After a failure, have the charts ask again: in a quiet market no tick would do it.
    setTimeout(tell, FRESH_MS + 100);
  }
  entry.busy = false;
  entry.answeredAt = entry.count > count ? 0 : Date.now();
  tell();
}

/** Never drops candles that a chart still shows: they would be asked for again at once, and push out others. */
function dropUnused(now: number): void {
  for (const [key, { usedAt }] of entries) {
    if (entries.size > KEPT && !isFresh(usedAt, now, 3 * FRESH_MS)) entries.delete(key);
  }
}

/** The candles of a timeframe as they are held for all charts, at once; a load starts when one is due. */
export function loadHigherTfCandles(
  symbol: string,
  timeframe: Timeframe,
  wanted: number,
): Pick<HtfCandlesEntry, "candles" | "error"> {
  const now = Date.now();
  // Two brokers have different candles under one name.
  const account = currentAccountKey();
  const key = `${account}|${symbol}|${timeframe}`;
  const entry = entries.get(key) ?? { count: 0, ended: false, busy: false, answeredAt: 0, usedAt: now };
  entry.usedAt = now;
  entries.set(key, entry);
  dropUnused(now);

  const count = Math.min(MOST, Math.max(FEWEST, Math.ceil(wanted)));
  if (count > entry.count) Object.assign(entry, { count, answeredAt: 0 });
  if (!entry.busy && !isFresh(entry.answeredAt, now, FRESH_MS)) {
    void load(entry, async (count, start) => {
      const answer = await callTool("get_candles", { symbol, timeframe, account, count, start });
      if (!answer.ok) throw new Error(answer.error);
      return answer.data.candles;
    });
  }
  return { candles: entry.candles, error: entry.error };
}
