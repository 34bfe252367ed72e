/*
 * Reads and sets how the charts are arranged and coloured, and keeps arrangements under a name.
 * Most tools send one request, but reading the layout joins two answers, and setting it first
 * resolves the symbols of the slots. Timeframes go out in capitals and style names in small
 * letters. Saving takes what is on screen, so an arrangement has to be set before it can be saved.
 */
import { z } from "zod";
import { MAX_CHARTS } from "../../../shared/chart-layouts.ts";
import { chartSync } from "../../../shared/chart-view.ts";
import { unfit } from "../../../shared/refusals/refusals.ts";
import { ownName, symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { asId, askApp, asTimeframe, CHANGES_WINDOW, LOOKS } from "./ask-app.ts";

const text = z.string().optional();
/**
 * Serves both as a count and as a 1-based position, as both run from 1 to MAX_CHARTS. Whether
 * active fits the number of charts is not checked here: charts may be left out, and then only the
 * window knows the count.
 */
const chartNumber = z.int().min(1).max(MAX_CHARTS).optional();
/**
 * Saving and loading share this shape and send the name as it was given, without trimming it or
 * changing its case.
 */
const name = z.string().min(1).max(40);

/** How the charts are arranged and how they look, and the arrangements that are kept under a name. */
export const layoutTools = [
  defineTool({
    name: "get_chart_layout",
    title: "Charts side by side, chart kind and colours",
    description:
      "How many charts are side by side, the symbol and timeframe of each, which is active, what is kept in step (symbol, tf, cross, draw, time), and the chart kind, candle palette and background with the values each can take. Read only.",
    ...LOOKS,
    async run(_, rt) {
      // askApp answers unknown, which cannot be spread. The parse makes sure that it is an object
      // and keeps all its keys; an answer such as null throws here, before the style is asked for.
      const layout = z.looseObject({}).parse(await askApp(rt, { op: "layout_get" }));
      // The style is written last, so it would replace a key of that name in the layout.
      return { ...layout, style: await askApp(rt, { op: "style_get" }) };
    },
  }),

  defineTool({
    name: "set_chart_layout",
    title: "Arrange the charts",
    description: `Arranges the charts of the Market screen. charts = how many side by side (1 to ${MAX_CHARTS}); slots = symbol and/or timeframe of each chart in order (the same symbol on D1, H4, H1, M15 for a top-down view); active = the chart (1-based) that the toolbar and the other chart tools work on; sync = what the charts keep in step. Anything left out stays as it is.`,
    ...CHANGES_WINDOW,
    repeatable: true,
    input: {
      charts: chartNumber,
      slots: z
        .array(z.object({ symbol: symbolText.optional(), timeframe: text }))
        .max(MAX_CHARTS)
        .optional(),
      active: chartNumber,
      sync: chartSync.optional(),
    },
    async run(layout, rt) {
      // An empty input has no values, and every is true for an empty list, so {} is refused just
      // like { active: undefined }. One given part is enough: { active: 2 } passes.
      if (Object.values(layout).every((part) => part === undefined)) {
        throw unfit("nothing to change: give charts, slots, active or sync");
      }
      // The lookups all start at once, and slots is a list of promises until they are awaited
      // below. Without slots it stays undefined. A slot with only the timeframe "h4" becomes "H4".
      const slots = layout.slots?.map(async ({ symbol, timeframe }) => ({
        timeframe: asTimeframe(timeframe),
        symbol: await ownName(rt, symbol),
      }));
      // The resolved slots come after the spread to replace the raw ones; when there are none,
      // nothing is added. Promise.all keeps the order, so the second slot is still the second
      // chart. If one symbol fails, the whole call fails before the window is asked, and no chart
      // is moved.
      return askApp(rt, { op: "layout_set", ...layout, ...(slots && { slots: await Promise.all(slots) }) });
    },
  }),

  defineTool({
    name: "set_chart_style",
    title: "Chart kind and colours",
    description:
      "Sets the kind (candles, bars, hollow, line, area, heikin, renko, linebreak, kagi, pnf, range and more), the candle palette and the background of the active chart. get_chart_layout lists the values. The kind is remembered per symbol.",
    ...CHANGES_WINDOW,
    repeatable: true,
    input: { kind: text, palette: text, background: text },
    // " Heikin " is sent as "heikin", and a part left out stays undefined. The values are free
    // text here, so the window is the one to judge them.
    run: ({ kind, palette, background }, rt) =>
      askApp(rt, { op: "style_set", kind: asId(kind), palette: asId(palette), background: asId(background) }),
  }),

  defineTool({
    name: "list_workspaces",
    title: "Saved chart workspaces",
    description:
      "The chart arrangements that the user saved under a name (per account), each with its number of charts and the symbol and timeframe of each, and the arrangement on screen now. Read only.",
    ...LOOKS,
    run: (_, rt) => askApp(rt, { op: "workspaces" }),
  }),

  defineTool({
    name: "save_workspace",
    title: "Save the chart arrangement under a name",
    description:
      "Saves the arrangement on screen (charts, their symbols and timeframes, sizes, what is kept in step) as a workspace. A name that exists is replaced. At most 8 workspaces per account.",
    ...CHANGES_WINDOW,
    repeatable: true,
    input: { name },
    run: ({ name }, rt) => askApp(rt, { op: "workspace_save", name }),
  }),

  defineTool({
    name: "load_workspace",
    title: "Open a saved workspace",
    description: "Puts a saved workspace back on screen (name from list_workspaces).",
    ...CHANGES_WINDOW,
    repeatable: true,
    input: { name },
    run: ({ name }, rt) => askApp(rt, { op: "workspace_open", name }),
  }),
];
