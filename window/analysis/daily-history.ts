import { settled } from "../base/data/settled.ts";
import type { CallTool, ToolAnswer } from "../base/data/tools.ts";

const DAILY_PAGE = 1000;
const MOST_PAGES = 5;

type Candle = ToolAnswer<"get_candles">["candles"][number];

interface DailyHistory {
  /** Oldest first. */
  bars: Candle[];
  /** A page failed: the bars end where the reading did, not where the broker's history does. */
  error?: string;
}

/** Daily candles back to the close from which the first of so many full years is measured. */
export async function fetchDailyHistory(
  call: CallTool,
  symbol: string,
  years: number,
  now: number,
): Promise<DailyHistory> {
  const wanted = Date.UTC(new Date(now).getUTCFullYear() - years - 1, 11, 20);
  const byTime = new Map<number, Candle>();
  const bars = () => [...byTime].sort(([a], [b]) => a - b).map(([, candle]) => candle);
  for (let page = 0; page < MOST_PAGES; page++) {
    const args = { symbol, timeframe: "D1", count: DAILY_PAGE, start: page * DAILY_PAGE } as const;
    const answer = await settled(call("get_candles", args));
    if (!answer.ok) return { bars: bars(), error: answer.error };
    const { candles } = answer.data;
    const fresh = candles.filter(({ time }) => !byTime.has(Date.parse(time)));
    for (const candle of fresh) byTime.set(Date.parse(candle.time), candle);
    // An old expert knows no pages, and answers the first one again.
    if (fresh.length === 0 || candles.length < DAILY_PAGE || Date.parse(candles[0].time) <= wanted) break;
  }
  return { bars: bars() };
}
