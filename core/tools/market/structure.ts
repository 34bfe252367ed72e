/*
 * Two read-only tools turn the candles of one symbol and timeframe into price structure and into
 * named patterns. Each run resolves the typed symbol to the broker's name first, reads the candles
 * under that name, hands them to an analysis function and reshapes what it finds for the answer.
 * The analysis itself is done elsewhere; here unix times become text, zone prices are rounded and
 * absent parts are left out or set to null. The runs share no state, so they may be called in any
 * order.
 */
import { z } from "zod";
import { detectPatterns } from "../../analysis/patterns.ts";
import { round } from "../../analysis/round.ts";
import { marketStructure, type StructureZone } from "../../analysis/structure.ts";
import type { SwingPoint } from "../../analysis/swings.ts";
import { isoFromUnix } from "../../broker/server-time.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import { symbolText } from "../symbol-text.ts";
import { timeframeInput } from "../timeframe-input.ts";
import { defineTool } from "../tool.ts";
import { readCandles } from "./read-candles.ts";

/** Candles before the searched ones, for the swings and the usual range that patterns are measured by. */
const PATTERN_LEAD = 120;

/**
 * Picks out price and time alone, so a swing's other fields don't reach the answer unless the
 * caller adds them, as the swings list does with kind and label.
 */
const pointOf = ({ price, time }: SwingPoint) => ({ price, time: isoFromUnix(time) });

/** The shapes that closed candles have left. */
export const structureTools = [
  defineTool({
    name: "get_market_structure",
    title: "Market structure (swings, BOS, order blocks, fair value gaps)",
    description:
      "Reads the price structure of one symbol and timeframe from closed candles: the trend read from the swing sequence (HH, HL, LH, LL), the latest swing high and low, breaks of structure and changes of character (the close beyond a swing), order blocks still unbroken and fair value gaps not yet filled, each with prices and time (server time). Ready to draw with save_chart_drawing. A reading of past candles, not a forecast.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    input: {
      symbol: symbolText,
      timeframe: timeframeInput,
      candles: z.int().min(60).max(1000).default(300),
      swing_width: z.int().min(2).max(10).default(3).describe("Bars on each side that make a swing"),
    },
    async run({ symbol: text, timeframe, candles: count, swing_width }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      // Neither read needs the other, so they run together, and a failure of either fails the
      // whole call. The symbol info is there for digits, which zoneOf rounds by.
      const [candles, { digits }] = await Promise.all([
        readCandles(broker, symbol, timeframe, count),
        broker.getSymbolInfo(symbol),
      ]);
      const found = marketStructure(candles, swing_width);
      // Serves order blocks and fair value gaps alike, as both come as a StructureZone. With
      // digits 2, an edge of 2345.678 is told as 2345.68. Levels of breaks and prices of swings
      // are passed on unrounded.
      const zoneOf = ({ side, from, to, time }: StructureZone) => ({
        side,
        from: round(from, digits),
        to: round(to, digits),
        time: isoFromUnix(time),
      });
      // The number of candles is what was received, which may differ from what was asked for. A
      // missing last swing goes through the && as it is, so pointOf isn't called without a point.
      return {
        symbol,
        timeframe,
        candles: candles.length,
        trend: found.trend,
        bias_from_last_break: found.bias,
        // A daily close may be far from where the market is now.
        price: candles.at(-1)?.close ?? 0,
        last_swing_high: found.last_swing_high && pointOf(found.last_swing_high),
        last_swing_low: found.last_swing_low && pointOf(found.last_swing_low),
        swings: found.swings.map((swing) => ({ kind: swing.kind, label: swing.label ?? null, ...pointOf(swing) })),
        breaks: found.breaks.map(({ kind, side, level, time }) => ({ kind, side, level, time: isoFromUnix(time) })),
        order_blocks: found.order_blocks.map(zoneOf),
        order_blocks_note: "Those of the last 8 breaks. The study ob of get_indicators finds older ones too.",
        fair_value_gaps: found.fair_value_gaps.map(zoneOf),
      };
    },
  }),

  defineTool({
    name: "detect_patterns",
    title: "Candle and chart patterns",
    description:
      "Finds patterns on the last closed candles: engulfing, hammer, shooting star, doji, inside bar, morning and evening star, double top and bottom (with the neckline), and liquidity sweeps of the latest swing high or low. Each comes with its side, time (server time) and price. A pattern is a description of what happened, never a signal on its own: read it with the structure and the trend.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    live: true,
    essential: true,
    input: {
      symbol: symbolText,
      timeframe: timeframeInput,
      lookback: z.int().min(10).max(300).default(60).describe("How many closed candles back to look"),
    },
    async run({ symbol: text, timeframe, lookback }, rt) {
      const { broker } = rt.account();
      const symbol = await resolveSymbol(broker, text);
      // With the default lookback of 60 this asks for 180 candles: the lead gives the oldest
      // searched candles something to be measured against. detectPatterns still gets the bare
      // lookback, so the lead isn't searched.
      const candles = await readCandles(broker, symbol, timeframe, lookback + PATTERN_LEAD);
      // The last element is the candle that is still forming, so the newest closed one stands just
      // before it. With 180 candles this is 178: a pattern at index 178 has bars_ago 0, one at
      // index 170 has 8.
      const lastClosed = candles.length - 2;
      const patterns = detectPatterns(candles, lookback)
        .reverse()
        .map(({ name, side, time, price, index, note }) => ({
          name,
          side,
          time: isoFromUnix(time),
          price,
          bars_ago: lastClosed - index,
          ...(note !== undefined && { note }),
        }));
      return { symbol, timeframe, looked_at: lookback, count: patterns.length, patterns };
    },
  }),
];
