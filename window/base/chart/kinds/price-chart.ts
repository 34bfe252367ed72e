import type { Candle } from "../../../../core/studies/records.ts";
import { BarCollector, type BarRule, MAX_BARS_A_MOVE, MAX_PRICE_BARS, TOLERANCE } from "./bar-collector.ts";
import type { PriceChartKindId } from "./chart-kinds.ts";
import { kagi } from "./kagi.ts";
import { lineBreak } from "./line-break.ts";
import { pointFigure } from "./point-figure.ts";
import type { PriceBar, PriceChartOptions } from "./price-bar.ts";
import { range } from "./range.ts";
import { pushFormingBrick, renko } from "./renko.ts";

const RULES: Record<PriceChartKindId, BarRule> = { renko, linebreak: lineBreak, kagi, pnf: pointFigure, range };

/** Extra bars built before those that are kept, so that these are the same wherever in the history the start lies. */
const RUN_IN = 100;

type Options = Required<PriceChartOptions>;
type Build = (kind: PriceChartKindId, candles: readonly Candle[], options: PriceChartOptions) => PriceBar[];

const withDefaults = ({ box = 0, lines = 3, reversal = 3 }: PriceChartOptions): Options => ({ box, lines, reversal });

const canBuild = (kind: PriceChartKindId, candles: readonly Candle[], { box }: Options): boolean =>
  candles.length > 0 && (kind === "linebreak" || (box > TOLERANCE && Number.isFinite(box)));

/** The candle from which on enough bars come about: what lies before it would be built only to be dropped. */
function firstNeeded({ leastBars }: BarRule, candles: readonly Candle[], end: number, box: number): number {
  if (!leastBars) return 0;
  let first = Math.max(0, end - 1);
  for (let bars = 0; first > 0 && bars < MAX_PRICE_BARS + RUN_IN; first--)
    bars += Math.min(MAX_BARS_A_MOVE, Math.max(0, leastBars(candles[first], candles[first - 1], box)));
  return first;
}

/** Feeds the candles before `end` to `going`, which has had those before `from`, or else to a new collector. */
function collect(
  kind: PriceChartKindId,
  candles: readonly Candle[],
  end: number,
  options: Options,
  going?: { collector: BarCollector; from: number },
): BarCollector {
  const rule = RULES[kind];
  const needed = firstNeeded(rule, candles, end, options.box);
  const { collector, from } =
    going && going.from > needed
      ? going
      : // To line break the first candle is only where the price starts.
        { collector: new BarCollector(candles[needed].close), from: kind === "linebreak" ? 1 : needed };
  collector.renewLast();
  for (let i = from; i < end; i++) rule.take(collector, candles[i], options);
  collector.bars.splice(0, collector.bars.length - MAX_PRICE_BARS);
  return collector;
}

/** The closed candles' bars, and behind them what the live candle makes of their end. */
function withLive(kind: PriceChartKindId, closed: BarCollector, live: Candle, options: Options): PriceBar[] {
  const fork = closed.fork();
  const shared = fork.bars.length;
  if (kind === "renko") pushFormingBrick(fork, live);
  else RULES[kind].take(fork, live, options);
  if (fork.last && (kind === "range" || (kind === "linebreak" && fork.bars.length > shared))) fork.last.forming = true;

  const bars = closed.bars.concat(fork.bars.slice(shared).slice(-MAX_BARS_A_MOVE));
  // Renko bricks and line-break lines never change once they stand, so they stay the same records.
  if (shared > 0 && kind !== "renko" && kind !== "linebreak") bars[closed.bars.length - 1] = fork.bars[shared - 1];
  return bars;
}

/**
 * `buildPriceChart` for one live chart. It knows the closed candles again by their records and takes each only once:
 * a quote renews the live candle's bars and nothing else.
 */
export function livePriceChart(): Build {
  let kept: { key: string; candles: readonly Candle[]; collector: BarCollector } | undefined;
  return (kind, candles, given) => {
    const options = withDefaults(given);
    if (!canBuild(kind, candles, options)) return [];
    const key = `${kind} ${options.box} ${options.lines} ${options.reversal}`;
    const end = candles.length - 1;
    const from = kept?.key === key ? closedAgain(kept.candles, candles) : 0;
    const going = kept && from > 0 ? { collector: kept.collector, from } : undefined;
    const collector = going && from === end ? going.collector : collect(kind, candles, end, options, going);
    kept = { key, candles, collector };
    return withLive(kind, collector, candles[end], options);
  };
}

/** How many closed candles `before` had, if all of them still begin `now`; else 0. */
function closedAgain(before: readonly Candle[], now: readonly Candle[]): number {
  if (now.length < before.length) return 0;
  const closed = before.length - 1;
  for (let i = 0; i < closed; i++) if (before[i] !== now[i]) return 0;
  return closed;
}

/** The bars of a kind that is built from the price; the last candle is the live one. */
export const buildPriceChart: Build = (kind, candles, options) => livePriceChart()(kind, candles, options);
