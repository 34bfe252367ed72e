/*
 * Condenses a symbol's candles into one flat row, then filters and sorts such rows by their
 * columns. The field lists are the single source: the filter types, the runtime checks and the
 * allowed words are all derived from them. A filter has to go through checkFilter before passes,
 * which doesn't check that operator and value suit the field. Columns without a value stay in the
 * row as null or "n/a", and filtering and sorting each have their own rule for them.
 */
import { refuse, unfit } from "../../shared/refusals/refusals.ts";
import type { Timeframe } from "../../shared/timeframes.ts";
import type { BrokerCandle, SymbolInfo } from "../bridge/records.ts";
import { MIN_BARS } from "./closed.ts";
import { countsOf, RATING, summarize } from "./rating.ts";
import { analyzeTimeframe } from "./regime.ts";
import { round, roundOrNull } from "./round.ts";

export const MAX_SCREEN_FILTERS = 8;

export const NUMBER_FIELDS = ["rsi", "adx", "atr_pct", "change_pct", "spread_points", "bid", "rating_level"] as const;

const SIDES = ["above", "below"] as const;

export const WORD_FIELDS = {
  regime: ["trending", "ranging", "transitional"],
  direction: ["up", "down", "mixed"],
  strength: ["weak", "moderate", "strong"],
  rating: RATING,
  price_vs_ema20: SIDES,
  price_vs_ema50: SIDES,
  price_vs_ema200: SIDES,
  ema_alignment: ["bullish", "bearish", "mixed"],
} as const;

type NumberField = (typeof NUMBER_FIELDS)[number];
type WordField = keyof typeof WORD_FIELDS;

/**
 * Looks at own keys only, so an inherited name such as "toString" is not taken for a field.
 */
const isWordField = (field: string): field is WordField => Object.hasOwn(WORD_FIELDS, field);

/**
 * The filter drops nothing; it narrows the plain strings of Object.keys to the field names.
 */
export const SCREEN_FIELDS = [...NUMBER_FIELDS, ...Object.keys(WORD_FIELDS).filter(isWordField)];

export const SCREEN_OPS = ["lt", "lte", "gt", "gte", "eq", "ne"] as const;

export interface ScreenFilter {
  field: NumberField | WordField;
  op: (typeof SCREEN_OPS)[number];
  value: number | string;
}

export type ScanRow = ReturnType<typeof scanRow>;

/** The bid against the last day's close, in percent; null without such a close. */
export const changePct = (bid: number, previousClose: number | null | undefined): number | null =>
  previousClose ? round(((bid - previousClose) / previousClose) * 100) : null;

/** One symbol at a glance; the last of the candles is still forming. Throws for too short a history. */
export function scanRow(
  info: SymbolInfo,
  timeframe: Timeframe,
  candles: readonly BrokerCandle[],
  previousClose: number | undefined,
) {
  const closed = candles.slice(0, -1);
  const rating = summarize(closed);
  // This comes before the regime is worked out, so a short history ends in the refusal with its
  // count of closed candles.
  if (!rating) {
    throw refuse("short_history", {
      found: `not enough history yet: ${closed.length} closed ${timeframe} candles, ${MIN_BARS} needed (MT5 may still be loading it; try again)`,
    });
  }
  // Unlike summarize, this is handed the whole list, with the forming candle still at its end.
  const regime = analyzeTimeframe(timeframe, candles);
  // The same number picks the word from RATING and is given as rating_level, so filtering by word
  // and sorting by level can't disagree.
  const { lean } = rating.all;
  return {
    symbol: info.symbol,
    bid: info.bid,
    ask: info.ask,
    spread_points: info.spread,
    change_pct: changePct(info.bid, previousClose),
    atr: round(regime.atr, info.digits),
    atr_pct: regime.atr_pct,
    rsi: roundOrNull(rating.oscillators.find(({ id }) => id === "rsi")?.value ?? null, 1),
    adx: round(regime.adx, 1),
    price_vs_ema20: regime.last_close >= regime.ema20 ? ("above" as const) : ("below" as const),
    price_vs_ema50: regime.price_vs_ema50,
    price_vs_ema200: regime.price_vs_ema200,
    ema_alignment: regime.ema_alignment,
    regime: regime.regime,
    direction: regime.direction,
    strength: regime.strength,
    rating: RATING[lean],
    rating_level: lean,
    rating_counts: countsOf(rating.all),
    trade_allowed: info.trade_allowed,
  };
}

/** Throws for a filter that no row could be held against. */
export function checkFilter({ field, op, value }: ScreenFilter): void {
  if (!isWordField(field)) {
    // Number.isFinite converts nothing, so the text "30" is refused here just as NaN and Infinity
    // are.
    if (!Number.isFinite(value)) throw unfit(`filter on ${field}: value must be a number`);
    return;
  }
  if (op !== "eq" && op !== "ne") throw unfit(`filter on ${field}: use eq or ne`);
  const words: readonly string[] = WORD_FIELDS[field];
  // A number is turned into text first: 1 becomes "1", is not among the words and gets the same
  // refusal as a misspelt word.
  if (!words.includes(String(value).toLowerCase())) {
    throw unfit(`filter on ${field}: value must be one of ${words.join(", ")}`);
  }
}

/** A row whose value isn't known passes no filter, not even "ne". */
export function passes(row: Pick<ScanRow, ScreenFilter["field"]>, { field, op, value }: ScreenFilter): boolean {
  const has = row[field];
  if (has === null || has === "n/a") return false;
  // Equality is compared with whether equality was asked for: "trending" with ne "trending" gives
  // true === false, so false. Any operator but eq would act as ne here, which is why checkFilter
  // refuses the others for words.
  if (typeof has === "string" || typeof value === "string")
    return (has === String(value).toLowerCase()) === (op === "eq");
  return {
    lt: has < value,
    lte: has <= value,
    gt: has > value,
    gte: has >= value,
    eq: has === value,
    ne: has !== value,
  }[op];
}

/** A row without a value counts as the lowest; equal ones keep their order. */
export function sortedBy<Row extends Pick<ScanRow, NumberField>>(
  rows: readonly Row[],
  field: NumberField,
  order: "asc" | "desc",
): Row[] {
  // Not -Infinity: the difference of two of those is NaN, while two rows without a value must give
  // 0 to count as equal.
  const value = (row: Row) => row[field] ?? -Number.MAX_VALUE;
  // Descending swaps the operands instead of reversing the result, since a reversal would also
  // turn round the rows that are equal. toSorted leaves the caller's list as it was.
  return rows.toSorted((a, b) => (order === "asc" ? value(a) - value(b) : value(b) - value(a)));
}
