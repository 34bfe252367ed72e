/*
 * Computes indicator values for one symbol and timeframe from a single read of candles. The
 * request is checked first, then candlesNeeded works out how much history the slowest indicator
 * wants, and the candles are fetched with the current price. Moving averages, RSI and stochastic
 * are read from closed bars, while studies from the catalogue receive the full series. The
 * catalogue lookup is used twice, to check the request and to size the read.
 */
import { z } from "zod";
import { refuse, unfit } from "../../../shared/refusals/refusals.ts";
import type { Timeframe } from "../../../shared/timeframes.ts";
import { closedCandles } from "../../analysis/closed.ts";
import { readAverages, readRsi, readStochastic } from "../../analysis/indicator-readings.ts";
import { emaBars } from "../../analysis/indicators.ts";
import { round } from "../../analysis/round.ts";
import { readStudy } from "../../analysis/study-reading.ts";
import { sum } from "../../analysis/sum.ts";
import { CANDLE_PAGE } from "../../broker/broker.ts";
import { serverUtcOffsetHours, withIsoTimes } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { OFFERED_STUDIES } from "../../studies/catalogue.ts";
import { cleanInputs } from "../../studies/inputs.ts";
import type { StudyEnv, StudySpec } from "../../studies/records.ts";
import { refuseStrangers } from "../../studies/strange-inputs.ts";
import { symbolText } from "../symbol-text.ts";
import { timeframeInput } from "../timeframe-input.ts";
import { defineTool } from "../tool.ts";
import { SIMPLE_ATR } from "./atr-note.ts";
import { readCandles } from "./read-candles.ts";

/**
 * The ids appear both in the input schema's description and in the error for an unknown one, so
 * the two cannot drift apart.
 */
const STUDY_IDS = OFFERED_STUDIES.map(({ id }) => id).join(", ");

const upTo = (most: number) => z.int().min(1).max(most);

/**
 * Kept apart from the tool because candlesNeeded derives its parameter type from it. That type is
 * the one after parsing, in which the defaults are filled in.
 */
const input = {
  symbol: symbolText,
  timeframe: timeframeInput,
  ma_periods: z.array(z.int().min(2).max(500)).min(1).max(10).default([5, 10, 20, 30, 50, 200]),
  ma_type: z.enum(["sma", "ema"]).default("sma"),
  rsi_period: z.int().min(2).max(100).default(14),
  // A list and not a tuple: several model providers refuse the schema of one.
  stochastic: z
    .array(upTo(100))
    .length(3)
    .refine(([, d, slowing]) => d <= 50 && slowing <= 50, "the %D period and the slowing go up to 50")
    .default([14, 3, 3])
    .describe("%K period (1-100), %D period (1-50), slowing (1-50)"),
  studies: z
    .array(
      z.strictObject({
        type: z.string().describe(`Catalogue id: ${STUDY_IDS}`),
        inputs: z.record(z.string(), z.union([z.number(), z.string()])).optional(),
      }),
    )
    .max(10)
    .optional(),
};

export const indicatorTools = [
  defineTool({
    name: "get_indicators",
    title: "Indicators: moving averages, RSI, stochastic",
    description:
      "Moving averages of any periods (simple or exponential), RSI and the stochastic oscillator for a symbol and timeframe, computed from candles. The values are those of the last closed bar, with the bar before it so that crossings can be seen, plus a short reading (price against each average, the stacking of the averages, overbought or oversold). With `studies`, any chart indicator can be read by its catalogue id (as list_chart_indicators names them), computed with the very formula the chart draws, so the numbers match what the user sees. A plot the chart draws moved in time (Ichimoku's spans 26 bars ahead and Chikou 26 bars back, the Alligator's lines) is read as drawn on that bar and carries shifted_bars; a plot moved back has no value on the newest bars. Each study also lists its recent events (a MACD crossing its signal, RSI entering overbought, SAR flipping, price closing across an average) with how many bars ago.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    input,
    async run(asked, rt) {
      const { timeframe } = asked;
      const { broker } = rt.account();
      // Unknown study types and unfit inputs are refused in these two steps, before the broker is
      // asked for anything.
      const studies = (asked.studies ?? []).map(({ type, inputs }) => ({ study: offeredStudy(type), inputs }));
      for (const { study, inputs } of studies) refuseStrangers(study, inputs);
      const symbol = await resolveSymbol(broker, asked.symbol);
      const [bars, { bid, digits }] = await Promise.all([
        readCandles(broker, symbol, timeframe, candlesNeeded(asked)),
        broker.getSymbolInfo(symbol),
      ]);
      // The readings need the last closed bar and the one before it, and the newest candle may
      // still be forming.
      if (bars.length < 3) throw refuse("short_history", { found: `Not enough candles for ${symbol} ${timeframe}` });
      const env: StudyEnv = {};
      // Only the sessions study makes a second account call worthwhile. For the others,
      // serverOffsetHours stays unset.
      if (studies.some(({ study }) => study.id === "sessions")) {
        env.serverOffsetHours = serverUtcOffsetHours((await broker.getAccount()).server_time, Date.now(), 4);
      }

      const candles = withIsoTimes(bars);
      const closed = closedCandles(candles);
      const closes = closed.map(({ close }) => close);
      // Assumes that at least one closed bar is left; the length check above is what supports
      // this.
      const { time, close } = closed[closed.length - 1];
      // The first three readings get closed bars only, so they do not change while a candle forms.
      // readStudy is given candles, with the newest one included.
      return {
        symbol,
        timeframe,
        last_closed_bar: time,
        close: round(close, digits),
        price_now: bid,
        moving_averages: readAverages(closes, asked.ma_type, asked.ma_periods, digits),
        rsi: readRsi(closes, asked.rsi_period),
        stochastic: readStochastic(closed, asked.stochastic),
        ...(studies.length > 0 && {
          studies: studies.map(({ study, inputs }) => ({
            ...readStudy(study, inputs, candles, digits, env),
            ...(study.id === "atr" && { note: SIMPLE_ATR }),
          })),
        }),
      };
    },
  }),
];

/**
 * The id must match exactly, including case. Callers can use the result without a check, as an
 * unknown id throws.
 */
function offeredStudy(type: string): StudySpec {
  const study = OFFERED_STUDIES.find(({ id }) => id === type);
  if (!study) throw unfit(`Unknown indicator "${type}". Built-in ids: ${STUDY_IDS}`);
  return study;
}

/** As many as a chart opens with: an old zone that it shows is found too. */
const CHART_CANDLES = 500;
/** As many as a chart holds. */
const MOST_CANDLES = 50_000;

/**
 * Counts the bars in a day that trades around the clock: M15 gives 1440 / 15 = 96, H4 gives 24 / 4
 * = 6. Timeframes that do not match, such as D1, count as 1; for longer ones that is more than
 * needed, never too few.
 */
const barsADay = (timeframe: Timeframe): number => {
  const [, unit, n] = /^([MH])(\d+)$/.exec(timeframe) ?? [];
  return unit ? (unit === "M" ? 1440 : 24) / Number(n) : 1;
};

/** Enough for the slowest of them to have settled. */
function candlesNeeded(asked: z.output<z.ZodObject<typeof input>>): number {
  // Each study asks for 440 bars, which the 60 added below bring to 500. A numeric input asks for
  // five times its value, so 200 makes 1000; text inputs count as 0. Only inputs the caller gave
  // are seen here, not a study's defaults.
  const studies = (asked.studies ?? []).flatMap(({ inputs = {} }) => [
    CHART_CANDLES - 60,
    ...Object.values(inputs).map((value) => (typeof value === "number" ? Math.ceil(5 * value) : 0)),
  ]);
  const averages = asked.ma_type === "ema" ? asked.ma_periods.map(emaBars) : asked.ma_periods;
  const stochastic = sum(asked.stochastic, (period) => period);
  // Some studies need a span of days and not a number of bars. Their inputs are cleaned first, so
  // the span follows from the settings used; a study without such a need counts as 0.
  const days = (asked.studies ?? []).map(({ type, inputs }) => {
    const study = offeredStudy(type);
    return study.days?.(cleanInputs(study, inputs)) ?? 0;
  });
  // The larger of two needs wins, each with its own cap. The default periods give 60 + max(200,
  // 70, 20) = 260, or 500 once a study is added. A study needing 30 days on M15 asks for 2 + 30 *
  // 96 = 2882, while 40 days on M1 would be 57,602 and is held to 50,000. Without such a study the
  // second need is just 2.
  return Math.max(
    Math.min(CANDLE_PAGE, 60 + Math.max(...averages, 5 * asked.rsi_period, stochastic, ...studies)),
    Math.min(MOST_CANDLES, 2 + Math.max(0, ...days) * barsADay(asked.timeframe)),
  );
}
