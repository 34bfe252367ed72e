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
import { neededFor, watchedByAlerts } from "./alert-triggers.ts";
import { drawingSource } from "./drawing-source.ts";
import { drawnSymbol } from "./drawn-symbol.ts";
import { keptText } from "./kept-text.ts";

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

/**
 * What goes when a set, or one layer of it, is drawn anew or removed. What an alert hangs on is kept, and from an AI also
 * what its user has changed there by hand.
 */
async function partedSet(rt: Runtime, symbol: string, set: string, layer?: string) {
  const watched = await watchedByAlerts(rt, "drawings");
  const isKept = ({ id, user_changed_from }: ChartDrawing) =>
    watched.has(id) || (byAi() && user_changed_from !== undefined);
  const drawn = drawnIn(rt, symbol, set, layer);
  const kept = drawn.filter(isKept);
  return { kept, keep: new Set(kept.map(({ id }) => id)), gone: drawn.filter((drawing) => !isKept(drawing)) };
}

/** Whether a drawing was this item before its user changed it. */
function wasItem(drawing: ChartDrawing, { kind, points }: ChartAnalysisItem): boolean {
  const before = drawing.user_changed_from?.points ?? drawing.points;
  const prices = (of: readonly DrawingPoint[]) => of.map(({ p }) => p);
  return drawing.kind === kind && isDeepStrictEqual(prices(before), prices(points));
}

interface MeantSet {
  symbol: string;
  timeframe: string;
  layer?: string;
  action?: "hide" | "show" | "remove";
}

/** The drawings that a call changes or takes away. */
async function meantBy(rt: Runtime, { symbol: text, timeframe, layer, action }: MeantSet): Promise<ChartDrawing[]> {
  const [symbol, set] = [await drawnSymbol(rt, text), analysisSet(timeframe)];
  const staysThere = action === "hide" || action === "show";
  return staysThere ? drawnIn(rt, symbol, set, layer) : (await partedSet(rt, symbol, set, layer)).gone;
}

async function aboutSet(rt: Runtime, input: MeantSet): Promise<Subject> {
  const { length: count } = await meantBy(rt, input);
  return { prompt: joined(" ", await drawnSymbol(rt, input.symbol), input.timeframe, input.layer), count };
}

/** No alert hangs on what a call takes away. */
const neededForSet = async (rt: Runtime, input: MeantSet) => neededFor(rt, await meantBy(rt, input), false);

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
    needs: ({ symbol, timeframe }, rt) => neededForSet(rt, { symbol, timeframe }),
    about: ({ symbol, timeframe }, rt) => aboutSet(rt, { symbol, timeframe }),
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
      const { kept, keep } = await partedSet(rt, symbol, set);
      const items = found.items.filter((item) => !kept.some((drawing) => wasItem(drawing, item)));
      const inputs = items.map((item) => ({ ...item, tfs: [timeframe], dim: item.far, client: clientName() }));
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
        ...keptText(kept, "Nothing was drawn in their place."),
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
    needs: (input, rt) => neededForSet(rt, input),
    about: (input, rt) => aboutSet(rt, input),
    async run({ symbol: text, timeframe, action, layer }, rt) {
      const symbol = await drawnSymbol(rt, text);
      const set = analysisSet(timeframe);
      const { kept, keep } = action === "remove" ? await partedSet(rt, symbol, set, layer) : { kept: [] };
      const changed =
        action === "remove"
          ? rt.drawings.removeSet(symbol, set, layer, keep)
          : rt.drawings.showSet(symbol, set, action === "hide", layer);
      const left = drawnIn(rt, symbol, set).length;
      return { symbol, timeframe, set, action, layer, changed, left, ...keptText(kept) };
    },
  }),
];
