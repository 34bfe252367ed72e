import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import type { ChartDrawing, DrawingPoint } from "../../../shared/drawings.ts";
import { refuse } from "../../../shared/refusals/refusals.ts";
import {
  ANALYSIS_DENSITIES,
  ANALYSIS_LAYERS,
  analysisSet,
  type ChartAnalysisItem,
  chartAnalysis,
} from "../../analysis/chart-analysis.ts";
import { round } from "../../analysis/round.ts";
import type { BrokerCandle } from "../../bridge/records.ts";
import { isoFromUnix, serverUtcOffsetHours } from "../../broker/server-time.ts";
import { byAi, clientName } from "../../call/call.ts";
import { joined } from "../../report/page/format.ts";
import type { Runtime } from "../../runtime.ts";
import { readCandles } from "../market/read-candles.ts";
import { symbolText } from "../symbol-text.ts";
import { timeframeInput } from "../timeframe-input.ts";
import { defineTool, type Subject } from "../tool.ts";
import { neededFor, requireNoTrigger } from "./alert-triggers.ts";
import { drawingSource } from "./drawing-source.ts";
import { drawnSymbol } from "./drawn-symbol.ts";

const LEAST_CANDLES = 60;
/** Enough days to hold the whole of last week. */
const DAYS = 15;

/** The smallest gap among the last candles: the others span a night or a weekend. */
function candleSeconds(candles: readonly BrokerCandle[]): number {
  const last = candles.slice(-20);
  const gaps = last
    .slice(1)
    .map(({ time }, i) => time - last[i].time)
    .filter((gap) => gap > 0);
  return gaps.length > 0 ? Math.min(...gaps) : 3600;
}

function itemOf({ layer, what, side, text, prices, time, far, touches }: ChartAnalysisItem, digits: number) {
  const [from, to] = prices.map((price) => round(price, digits));
  return {
    layer,
    what,
    side,
    label: text,
    ...(prices.length > 1 ? { from, to } : { price: from }),
    time: isoFromUnix(time),
    far_from_price: far,
    touches,
  };
}

const drawnIn = (rt: Runtime, symbol: string, set: string, layer?: string): ChartDrawing[] =>
  rt.drawings.list(symbol).filter((drawing) => drawing.set === set && (!layer || drawing.layer === layer));

const idsOf = (drawings: readonly ChartDrawing[]): number[] => drawings.map(({ id }) => id);

/** An AI that draws a set anew leaves what its user has changed there by hand. */
const isReplaced = ({ user_changed_from }: ChartDrawing): boolean => !byAi() || user_changed_from === undefined;

/** Whether a drawing was this item before its user changed it. */
function wasItem(drawing: ChartDrawing, { kind, points }: ChartAnalysisItem): boolean {
  const before = drawing.user_changed_from?.points ?? drawing.points;
  const prices = (of: readonly DrawingPoint[]) => of.map(({ p }) => p);
  return drawing.kind === kind && isDeepStrictEqual(prices(before), prices(points));
}

/** The drawings of a set, or of one layer of it, that a call changes or replaces. */
async function aboutSet(
  rt: Runtime,
  { symbol, timeframe, layer }: { symbol: string; timeframe: string; layer?: string },
  isMeant: (drawing: ChartDrawing) => boolean = () => true,
): Promise<Subject> {
  const drawn = await drawnSymbol(rt, symbol);
  const count = drawnIn(rt, drawn, analysisSet(timeframe), layer).filter(isMeant).length;
  return { prompt: joined(" ", drawn, timeframe, layer), count };
}

/** The chart's structure, drawn and kept as one set for each symbol and timeframe. */
export const structureSetTools = [
  defineTool({
    name: "draw_chart_analysis",
    title: "Draw the chart's structure as one set",
    description:
      "Reads the structure of a symbol on one timeframe and draws it on the app's chart in one step, as one set: breaks of structure and changes of character with the swing labels (layer structure), order blocks and fair value gaps still in play (layer zones), and liquidity levels (layer liquidity: the previous day's and week's high and low, PDH, PDL, PWH, PWL, and equal highs and lows, EQH, EQL; coinciding levels share one line). Three more layers only on request: sessions (today's Asia, London and New York ranges as boxes, for timeframes up to H1), fib (a retracement of the last swing; the answer says whether the price is in premium or discount) and trend (trend lines fitted to swings that no candle has closed through). The levels come from closed candles and sit exactly on them, so prefer this to drawing the same things one by one. Density compact draws only what is nearest to the price (about 10 drawings), full everything found, up to 30. The set shows on that timeframe only and replaces the set drawn before for the same symbol and timeframe; nothing else is touched. The answer lists what was drawn with its prices. It only draws. A reading of past candles, not a forecast.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "drawings",
    unasked: "never",
    essential: true,
    input: {
      symbol: symbolText,
      timeframe: timeframeInput,
      layers: z
        .array(z.enum(ANALYSIS_LAYERS))
        .min(1)
        .max(6)
        .optional()
        .describe("Default: structure, zones, liquidity"),
      density: z.enum(ANALYSIS_DENSITIES).default("compact"),
      candles: z.int().min(LEAST_CANDLES).max(1000).default(300),
    },
    needs: async ({ symbol, timeframe }, rt) =>
      neededFor(rt, drawnIn(rt, await drawnSymbol(rt, symbol), analysisSet(timeframe)).filter(isReplaced), true),
    about: ({ symbol, timeframe }, rt) => aboutSet(rt, { symbol, timeframe }, isReplaced),
    async run({ symbol: text, timeframe, layers, density, candles: count }, rt) {
      const { broker } = rt.account();
      const symbol = await drawnSymbol(rt, text);
      const [candles, daily, { digits }] = await Promise.all([
        readCandles(broker, symbol, timeframe, count),
        readCandles(broker, symbol, "D1", DAYS),
        broker.getSymbolInfo(symbol),
      ]);
      if (candles.length < LEAST_CANDLES) {
        throw refuse("short_history", {
          found: `only ${candles.length} candles of ${symbol} ${timeframe} are available; the structure needs at least 60`,
        });
      }
      const serverOffsetHours = layers?.includes("sessions")
        ? serverUtcOffsetHours((await broker.getAccount()).server_time)
        : undefined;
      const tfSeconds = candleSeconds(candles);
      const { range, ...found } = chartAnalysis(candles, daily, {
        tfSeconds,
        layers,
        density,
        serverOffsetHours,
      });

      const set = analysisSet(timeframe);
      await requireNoTrigger(rt, "drawings", idsOf(drawnIn(rt, symbol, set).filter(isReplaced)));
      const kept = drawnIn(rt, symbol, set).filter((drawing) => !isReplaced(drawing));
      const items = found.items.filter((item) => !kept.some((drawing) => wasItem(drawing, item)));
      const inputs = items.map((item) => ({ ...item, tfs: [timeframe], dim: item.far, client: clientName() }));
      const keep = new Set(idsOf(kept));
      const { drawings, replaced } = rt.drawings.replaceSet(symbol, set, inputs, drawingSource(), keep);
      return {
        symbol,
        timeframe,
        set,
        density,
        trend: found.trend,
        bias_from_last_break: found.bias,
        price: round(found.price, digits),
        drawn: drawings.length,
        replaced,
        left_out: found.left_out,
        swing_range: range && {
          low: round(range.low, digits),
          high: round(range.high, digits),
          equilibrium: round(range.equilibrium, digits),
          price_in: range.price_in,
        },
        items: items.map((item) => itemOf(item, digits)),
        ...(kept.length > 0 && {
          kept_ids: idsOf(kept),
          note: "The user has changed those in kept_ids by hand: they stay as they are, and nothing was drawn in their place.",
        }),
      };
    },
  }),

  defineTool({
    name: "update_chart_analysis",
    title: "Hide, show or remove a chart's structure set",
    description:
      "Hides, shows or removes the set that draw_chart_analysis made for a symbol and timeframe, or one layer of it. Nothing else on the chart is touched. Remove a set only when the user asks; to bring it up to date, call draw_chart_analysis again.",
    does: "writes",
    accounts: "one",
    permission: "drawing",
    undo: "drawings",
    unasked: "never",
    repeatable: true,
    input: {
      symbol: symbolText,
      timeframe: timeframeInput,
      action: z.enum(["hide", "show", "remove"]),
      layer: z.enum(ANALYSIS_LAYERS).optional().describe("Only this layer"),
    },
    needs: async ({ symbol, timeframe, action, layer }, rt) =>
      neededFor(rt, drawnIn(rt, await drawnSymbol(rt, symbol), analysisSet(timeframe), layer), action === "remove"),
    about: (input, rt) => aboutSet(rt, input),
    async run({ symbol: text, timeframe, action, layer }, rt) {
      const symbol = await drawnSymbol(rt, text);
      const set = analysisSet(timeframe);
      if (action === "remove") await requireNoTrigger(rt, "drawings", idsOf(drawnIn(rt, symbol, set, layer)));
      const changed =
        action === "remove"
          ? rt.drawings.removeSet(symbol, set, layer)
          : rt.drawings.showSet(symbol, set, action === "hide", layer);
      const left = rt.drawings.list(symbol).filter((drawing) => drawing.set === set).length;
      return { symbol, timeframe, set, action, layer, changed, left };
    },
  }),
];
