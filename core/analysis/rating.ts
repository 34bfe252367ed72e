import { ema2, sma2 } from "../studies/averages.ts";
import { Bars, type Prices, withScratch } from "../studies/bars.ts";
import { MIN_BARS } from "./closed.ts";
import { newest, OSCILLATORS, type Vote, voteBySign } from "./oscillators.ts";

const MA_PERIODS = [10, 20, 30, 50, 100, 200] as const;

/** The names of the leans 0 to 4. */
export const RATING = ["strong_sell", "sell", "neutral", "buy", "strong_buy"] as const;

interface OscillatorReading {
  id: (typeof OSCILLATORS)[number]["id"];
  name: string;
  value: number | null;
  vote: Vote;
}

interface AverageReading {
  period: number;
  /** Null while there are fewer candles than the period. */
  ema: number | null;
  emaVote: Vote;
  sma: number | null;
  smaVote: Vote;
}

export interface VoteTally {
  sell: number;
  neutral: number;
  buy: number;
  lean: 0 | 1 | 2 | 3 | 4;
}

export interface TechnicalRating {
  oscillators: OscillatorReading[];
  averages: AverageReading[];
  osc: VoteTally;
  ma: VoteTally;
  all: VoteTally;
  bars: number;
}

const known = (value: number): number | null => (Number.isNaN(value) ? null : value);

/** A tally as answers tell it. */
export const countsOf = ({ buy, neutral, sell }: VoteTally) => ({ buy, neutral, sell });

export function tally(votes: readonly Vote[]): VoteTally {
  const buy = votes.filter((vote) => vote === "buy").length;
  const sell = votes.filter((vote) => vote === "sell").length;
  const score = (buy - sell) / (votes.length || 1);
  const lean = score > 0.5 ? 4 : score > 0.1 ? 3 : score < -0.5 ? 0 : score < -0.1 ? 1 : 2;
  return { sell, neutral: votes.length - buy - sell, buy, lean };
}

/** What common indicators say about the last of these candles, which are all closed; null for too few of them. */
export function summarize(candles: readonly Prices[]): TechnicalRating | null {
  return candles.length < MIN_BARS ? null : withScratch(() => ratingOf(candles));
}

function ratingOf(candles: readonly Prices[]): TechnicalRating {
  const bars = new Bars(candles);
  const close = newest(bars.close);
  const noise = Math.abs(close) * 1e-9;

  const oscillators = OSCILLATORS.map(({ id, name, read }) => {
    const { value, vote } = read(bars, noise);
    return { id, name, value: known(value), vote };
  });
  const averages = MA_PERIODS.map((period) => {
    const ema = newest(ema2(bars.close, period));
    const sma = newest(sma2(bars.close, period));
    const [emaVote, smaVote] = [voteBySign(close - ema, noise), voteBySign(close - sma, noise)];
    return { period, ema: known(ema), emaVote, sma: known(sma), smaVote };
  });

  const osc = oscillators.map(({ vote }) => vote);
  // An average that isn't there yet would only water down the others.
  const ma = averages.flatMap(({ ema, emaVote, smaVote }) => (ema === null ? [] : [emaVote, smaVote]));
  return { oscillators, averages, osc: tally(osc), ma: tally(ma), all: tally([...osc, ...ma]), bars: candles.length };
}
