import { refusedFor } from "../../../shared/refusals/refusals.ts";
import { balanceAfter } from "../../analysis/deals.ts";
import {
  equitySteps,
  equityTimeframe,
  type Finer,
  finerTimeframes,
  type RecordedEquity,
  tradedSymbols,
} from "../../analysis/equity.ts";
import { moneyPerPrice } from "../../analysis/money-per-price.ts";
import { DAY, startOfLast } from "../../analysis/performance/days.ts";
import { performanceSteps } from "../../analysis/performance/summary.ts";
import type { BrokerCandle, Deal, Position, SymbolInfo } from "../../bridge/records.ts";
import type { Broker } from "../../broker/broker.ts";
import { isUnknown } from "../../broker/symbol-names.ts";
import { inTurns } from "../../in-turns.ts";
import { shortHistory } from "../../report/short-history.ts";
import type { Runtime } from "../../runtime.ts";
import type { EquityRow } from "../../store/equity.ts";
import { readCandles } from "../market/read-candles.ts";
import { underNamesNow } from "../symbol-text.ts";

/** Candles that end further than this share from the quote are stale, or of another scale. */
const FURTHEST_FROM_QUOTE = 0.25;

/**
 * The estimated equity of the last days (0: of the whole history), with what it was made of. `snapshots`, oldest first,
 * tell of falls that no candle shows.
 */
export async function buildEquity(rt: Runtime, snapshots: readonly RecordedEquity[], days = 0) {
  const { broker } = rt.account();
  const [listed, positions, account] = await Promise.all([
    broker.getHistory(0, true),
    broker.getPositions(),
    broker.getAccount(),
  ]);
  const deals = await underNamesNow(rt, listed);
  const first = [...deals, ...positions].reduce((first, { time }) => Math.min(first, time), account.server_time);
  const from = startOfLast(days, account.server_time);
  const start = Math.max(first, from);
  const { tf, seconds, bars } = equityTimeframe((account.server_time - start) / 86_400 + 1);

  const candles = new Map<string, BrokerCandle[]>();
  const digits = new Map<string, number>();
  const valuePerPoint = new Map<string, number>();
  const spreads = new Map<string, number>();
  const unread = new Set<string>();
  for (const symbol of tradedSymbols(deals, positions)) {
    // A symbol that the broker no longer offers costs only its own part of the curve, and is named as unvalued.
    const read = await Promise.all([readCandles(broker, symbol, tf, bars), broker.getSymbolInfo(symbol)]).catch(
      async (error) => {
        const isLasting = refusedFor(error, "symbol_without_price") || (await isUnknown(broker, symbol));
        if (!isLasting) unread.add(symbol);
      },
    );
    if (!read) continue;
    const [history, info] = read;
    if (history.length === 0) unread.add(symbol);
    digits.set(symbol, info.digits);
    if (!endsNearQuote(history, info)) continue;
    candles.set(symbol, history);
    spreads.set(symbol, usualSpread(history) * info.point);
    if (moneyPerPrice(info) > 0) valuePerPoint.set(symbol, moneyPerPrice(info));
  }

  const finer = await withFinerCandles(broker, candles, deals, positions, account.server_time, seconds, unread);
  const whole = shortHistory(deals, account.balance);
  const now = { time: account.server_time, equity: account.equity, floating: account.profit };
  // The missing deals are taken for the oldest. If they are not, what was recorded would read as a fall.
  const recorded = whole.part ? [] : [...snapshots, now];
  const rebuiltBalance = balanceAfter(deals);
  const opening = whole.part ? account.balance - rebuiltBalance : 0;
  const { max_drawdown, max_drawdown_pct } = await inTurns(
    performanceSteps(deals, "daily", days === 0 ? whole.part : { from, balanceNow: account.balance }),
  );
  const { points, ...estimate } = await inTurns(
    equitySteps(deals, positions, candles, seconds, valuePerPoint, from, recorded, opening, finer, spreads),
  );
  return {
    deals,
    positions,
    account,
    timeframe: tf,
    digits,
    valuePerPoint,
    balanceDrawdown: { amount: max_drawdown, pct: max_drawdown_pct },
    /** The balance after all deals. The curve ends with the last candle, and a weekend's deposit comes after that. */
    rebuiltBalance,
    warnings: whole.missing,
    /** Symbols of which the terminal had no candles ready, or not all: a moment later it may have them. */
    unread: [...unread],
    ...estimate,
    // The latest candle is still open.
    points: points.map((point) => ({ ...point, time: Math.min(point.time, account.server_time) })),
  };
}

/**
 * Puts shorter candles in the place of the newest ones of each symbol that was still held or traded by then, and tells from
 * when on. They begin for all symbols at once, where the terminal has them for each; `unread` is given those without any.
 */
async function withFinerCandles(
  broker: Broker,
  candles: Map<string, BrokerCandle[]>,
  deals: readonly Deal[],
  positions: readonly Position[],
  now: number,
  barSeconds: number,
  unread: Set<string>,
): Promise<Finer[]> {
  const isHeldSince = (symbol: string, from: number) =>
    positions.some((one) => one.symbol === symbol) || deals.some((one) => one.symbol === symbol && one.time >= from);
  const begun: Finer[] = [];
  for (const { from: earliest, seconds, tf, bars } of finerTimeframes(now, barSeconds)) {
    const held = [...candles.keys()].filter((symbol) => isHeldSince(symbol, earliest));
    const shorter = new Map<string, BrokerCandle[]>();
    let from = earliest;
    for (const symbol of held) {
      const read = await readCandles(broker, symbol, tf, bars).catch(() => []);
      if (read.length === 0) unread.add(symbol);
      shorter.set(symbol, read);
      const first = read.at(0)?.time ?? Number.POSITIVE_INFINITY;
      const isShort = first > from && candles.get(symbol)!.some(({ time }) => time + barSeconds <= first);
      if (isShort) from = Math.ceil(first / DAY) * DAY;
    }
    if (held.length === 0 || from > now) continue;
    begun.push({ from, seconds });
    for (const [symbol, longer] of candles) {
      const newest = shorter.get(symbol)?.filter(({ time }) => time >= from) ?? [];
      candles.set(symbol, [...longer.filter(({ time }) => time < from), ...newest]);
    }
  }
  return begun;
}

/** In points. A single candle may tell that of midnight, when it is many times as wide. */
function usualSpread(candles: readonly BrokerCandle[]): number {
  const sorted = candles.map(({ spread }) => spread).sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)];
}

function endsNearQuote(candles: readonly BrokerCandle[], { bid, ask }: SymbolInfo): boolean {
  const quote = bid > 0 ? bid : ask;
  return quote > 0 && Math.abs((candles.at(-1)?.close ?? 0) / quote - 1) <= FURTHEST_FROM_QUOTE;
}

/** What the snapshots, oldest first, tell: exact, but only since they began. */
export function recordedEquity(snapshots: readonly EquityRow[]) {
  const lowest = snapshots.length > 0 ? snapshots.reduce((a, b) => (b.equity < a.equity ? b : a)) : undefined;
  return {
    count: snapshots.length,
    first: snapshots.at(0)?.time ?? null,
    min_equity: lowest?.equity ?? null,
    min_equity_time: lowest?.time ?? null,
  };
}
