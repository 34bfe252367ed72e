import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import {
  type ChartDrawing,
  DRAWING_COLORS,
  DRAWING_KINDS,
  DRAWING_MAX_WIDTH,
  DRAWING_SOURCES,
  DRAWING_STYLES,
  isAiSource,
  isUsersOwn,
  MAX_DRAWING_TEXT,
  MAX_PATH_POINTS,
} from "../../../shared/drawings.ts";
import { oneLine } from "../../../shared/one-line.ts";
import { unfit } from "../../../shared/refusals/refusals.ts";
import { number } from "../../../shared/refusals/wording.ts";
import { byAi, clientName, writer } from "../../call/call.ts";
import type { Need } from "../../call/may.ts";
import { joined } from "../../report/page/format.ts";
import type { Runtime } from "../../runtime.ts";
import { FROM_WINDOW } from "../listing.ts";
import { refuseUnknown, symbolText } from "../symbol-text.ts";
import { defineTool, type Subject } from "../tool.ts";
import { alertsOn, alertTriggers, neededFor, requireNoTrigger, takeAlong } from "./alert-triggers.ts";
import { drawingSource } from "./drawing-source.ts";
import { drawnSymbol } from "./drawn-symbol.ts";
import { keptText } from "./kept-text.ts";
import { inSeconds, secondsOf } from "./server-seconds.ts";

const AI_SOURCES = ["ai-terminal", "ai-chat", "ai-mcp"] as const;

const id = z.int().positive();
const point = z.object({
  t: z.union([z.number().min(0), z.string()]).describe("Broker server time, as candle times or in unix seconds"),
  p: z.number().positive().describe("Price"),
});
const below = (count: number) =>
  z
    .int()
    .min(0)
    .max(count - 1)
    .optional();

/** The chart would show the loss of a plan as its gain. */
function checkPlanned(kind: "long" | "short", [entry, stop, target]: readonly { p: number }[]): void {
  if (!target) return;
  const sign = kind === "long" ? 1 : -1;
  if (sign * (entry.p - stop.p) > 0 && sign * (target.p - entry.p) > 0) return;
  const [losing, winning] = kind === "long" ? ["below", "above"] : ["above", "below"];
  throw unfit(`${kind} takes entry, stop, target: the stop ${losing} the entry and the target ${winning} it`);
}

const meantBy = (id: number | undefined, rt: Runtime) => rt.drawings.list().filter((drawing) => drawing.id === id);

/** Its user's lock holds off AIs, however free they are to change the other drawings. */
async function neededForOne(rt: Runtime, meant: readonly ChartDrawing[], moves: boolean): Promise<Need[]> {
  const needed = await neededFor(rt, meant, moves);
  return meant.some(({ locked }) => locked) ? [...needed, "locked"] : needed;
}

/** A drawing as its user knows it again. */
function aboutDrawing(id: number | undefined, rt: Runtime): Subject | undefined {
  const [found] = meantBy(id, rt);
  const prices = found?.points.slice(0, 3).map(({ p }) => number(p));
  return found && { prompt: oneLine(joined(" ", found.symbol, found.text, found.kind, prices.join(" – ")), 200) };
}

/** What the user and the AI draw on the chart, one drawing at a time. */
export const drawingTools = [
  defineTool({
    name: "list_chart_drawings",
    title: "Chart drawings",
    description:
      "What was drawn on the app's chart for this account: horizontal support and resistance lines, zones (supply and demand areas), trend lines, text notes and more, each with who made it. Times are broker server time (unix seconds), prices are chart prices. Read it for the user's own levels before judging an entry.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    input: {
      symbol: symbolText.optional().describe("Every symbol when left out"),
      source: z
        .enum(["ai", ...DRAWING_SOURCES])
        .optional()
        .describe("Only drawings made by this source; ai is any AI"),
    },
    async run({ symbol: text, source }, rt) {
      const symbol = text ? await drawnSymbol(rt, text) : undefined;
      const drawings = rt.drawings
        .list(symbol)
        .filter((drawing) => !source || (source === "ai" ? isAiSource(drawing.source) : drawing.source === source));
      if (symbol && drawings.length === 0) await refuseUnknown(rt, symbol);
      return { symbol: symbol ?? null, count: drawings.length, drawings };
    },
  }),

  defineTool({
    name: "save_chart_drawing",
    title: "Save a chart drawing",
    description:
      "Draw on the app's chart, or change a drawing (give its id; what is left out stays). A new drawing needs symbol, kind and points. Kinds and their points: hline (1, only the price matters), hray (1, runs to the right), vline (1, only the time matters), note (1, needs text), pnote (1, labels its price), icon (1, its symbol is the text), avwap (1, anchored VWAP of tick volume from that candle to the latest), zone and rect (2 opposite corners), trend (2), ray (2, from the first through the second), extended (2, extended both ways), arrow (2: tail, head), fib (2, retracement from the first point to the second), channel (3: two ends of one edge, one point on the other edge), fibext (3: start and end of a move, then the pullback), pitchfork (3: handle, two prongs), long and short (3: entry, stop, target; the time of stop and target is the right edge), xabcd (5), elliott (6: waves 0 to 5), hs (7: head and shoulders), brush and marker (2 to 500, freehand). It only draws: no alert and no order is created. A new drawing is marked with who made it.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "drawings",
    unasked: "never",
    input: {
      id: id.optional().describe("A drawing to change"),
      symbol: symbolText.optional(),
      kind: z.enum(DRAWING_KINDS).optional(),
      points: z.array(point).min(1).max(MAX_PATH_POINTS).optional(),
      text: z.string().max(MAX_DRAWING_TEXT).nullable().optional().describe("Label; null removes it"),
      color: below(DRAWING_COLORS).describe(
        "0 blue, 1 dark yellow, 2 purple, 3 olive, 4 cyan, 5 red, 6 grey, 7 green, 8 black or white, 9 pink",
      ),
      width: z.int().min(1).max(DRAWING_MAX_WIDTH).optional().describe("Pixels"),
      style: below(DRAWING_STYLES).describe("0 solid, 1 dashed, 2 dotted"),
      locked: z.boolean().optional().describe("The user can't move or delete it until it is unlocked"),
      hidden: z.boolean().optional(),
      tfs: z.array(z.string()).max(30).nullable().optional().describe("Timeframes it shows on; null for all"),
      z: z.int().optional().describe("Stacking order, higher on top"),
      source: z.enum(DRAWING_SOURCES).optional().meta(FROM_WINDOW),
      set: z.string().max(40).optional().meta(FROM_WINDOW),
      layer: z.string().max(40).optional().meta(FROM_WINDOW),
      dim: z.boolean().optional().meta(FROM_WINDOW),
      put_back: z.boolean().optional().meta(FROM_WINDOW),
    },
    async needs({ id, points }, rt) {
      const meant = meantBy(id, rt);
      const alerts = meant[0] && points ? await alertsOn(rt, meant[0], points) : [];
      const needed = await neededForOne(rt, meant, points !== undefined);
      return alerts.some(({ opensCase }) => !opensCase) ? ["alert", ...needed] : needed;
    },
    about: ({ id }, rt) => aboutDrawing(id, rt),
    async run({ id, symbol: text, kind, source, set, layer, dim, put_back, points: given, ...look }, rt) {
      const points = given?.map(({ t, p }) => ({ t: typeof t === "string" ? secondsOf("t", t) : inSeconds(t), p }));
      const shape = { ...look, ...(points && { points }) };
      if (id !== undefined) {
        await requireNoTrigger(rt, "drawings", [id]);
        if (put_back) return rt.drawings.putBack(id);
        const [old] = meantBy(id, rt);
        const alerts = old && points ? await alertsOn(rt, old, points) : [];
        const watched = await alertTriggers(rt, "drawings");
        const drawing = rt.drawings.update(id, shape, writer());
        const moved = await Promise.all(alerts.map((alert) => takeAlong(rt, alert)));
        if (watched.has(id) && !isDeepStrictEqual(drawing.points, old?.points))
          moved.push("an alert hangs on this line, and has moved along with it: tell the user");
        return moved.length > 0 ? { ...drawing, alerts: moved } : drawing;
      }
      if (!text || !kind || !points) throw unfit("a new drawing needs symbol, kind and points");
      const caller = drawingSource();
      // The window names an author and a set when it brings a deleted drawing back. An AI can't pass for another.
      const origin =
        caller === "user" ? { source, ...(set && { set, layer, dim }) } : { source: caller, client: clientName() };
      const symbol = await drawnSymbol(rt, text);
      await refuseUnknown(rt, symbol);
      if (byAi() && (kind === "long" || kind === "short")) checkPlanned(kind, points);
      return rt.drawings.add({ ...shape, symbol, kind, points, ...origin });
    },
  }),

  defineTool({
    name: "delete_chart_drawing",
    title: "Delete a chart drawing",
    description: "Delete one drawing from the chart by its id (from list_chart_drawings).",
    does: "writes",
    accounts: "one",
    permission: "drawing",
    undo: "drawings",
    unasked: "never",
    grave: true,
    repeatable: true,
    input: { id },
    needs: ({ id }, rt) => neededForOne(rt, meantBy(id, rt), true),
    about: ({ id }, rt) => aboutDrawing(id, rt),
    async run({ id }, rt) {
      await requireNoTrigger(rt, "drawings", [id]);
      const which = aboutDrawing(id, rt)?.prompt;
      return { removed: rt.drawings.remove(id), ...(which && { which }) };
    },
  }),

  defineTool({
    name: "delete_chart_drawings",
    title: "Delete AI drawings of a symbol",
    description:
      'Delete several drawings of one symbol by who made them. Only when the user asks to remove, clear or redo drawings: a new drawing request adds to the chart, it never replaces. "mine" (the default) means the drawings made from where this call comes (the terminal panel, the in-app chat, or an MCP client such as Claude Desktop), "ai" every AI-made drawing. With a timeframe, only drawings limited to show on it. The user\'s drawings and locked drawings are never removed here: that takes delete_chart_drawing with the id, after asking the user. The chart updates at once.',
    does: "writes",
    accounts: "one",
    // None that it deletes is the user's.
    permission: "none",
    undo: "drawings",
    unasked: "never",
    grave: true,
    repeatable: true,
    input: {
      symbol: symbolText,
      source: z.enum(["mine", "ai", ...AI_SOURCES]).default("mine"),
      timeframe: z.string().optional(),
    },
    async run({ symbol: text, source, timeframe }, rt) {
      const symbol = await drawnSymbol(rt, text);
      const whose = source === "mine" ? drawingSource() : source;
      const sources = whose === "ai" || whose === "user" ? [...AI_SOURCES] : [whose];
      const watched = await alertTriggers(rt, "drawings");
      const users = byAi() ? rt.drawings.list(symbol).filter(isUsersOwn) : [];
      const keep = new Set([...watched, ...users.map(({ id }) => id)]);
      // All outside AIs have one source.
      const client = source === "mine" ? clientName() : undefined;
      const filter = { symbol, sources, client, timeframe: timeframe?.trim().toUpperCase(), keep };
      const { removed, kept_locked, kept } = rt.drawings.removeWhere(filter);
      if (removed.length + kept_locked + kept.length === 0) await refuseUnknown(rt, symbol);
      return {
        ...{ symbol, sources, removed: removed.length, removed_ids: removed.map(({ id }) => id), kept_locked },
        ...(removed.length > 0 && { made_by: [...new Set(removed.map(({ client, source }) => client ?? source))] }),
        ...keptText(kept),
      };
    },
  }),
];
