/*
 * Lists, adds, changes and removes the indicators drawn on the chart, with one request to the
 * window for each call. The ids that the change and remove tools take come from the list, so that
 * is read first. Adding and changing share the same shapes for inputs and computed_on.
 */
import { z } from "zod";
import { asTables } from "../tables.ts";
import { defineTool } from "../tool.ts";
import { askApp, CHANGES_WINDOW, LOOKS } from "./ask-app.ts";

/**
 * Only numbers and texts are accepted as values: { period: 14 } passes, { period: true } does not.
 * Whether the indicator has an input of that name is not checked here.
 */
const inputs = z.record(z.string(), z.union([z.number(), z.string()])).optional();
const COMPUTED_ON =
  'The timeframe whose closed candles the indicator is worked out on: M1, M5, M15, M30, H1, H4, D1, W1, MN1, or "chart" for the chart\'s own (e.g. MACD H4 on an M15 chart).';

/** The studies that are drawn on the active chart. */
export const chartIndicatorTools = [
  defineTool({
    name: "list_chart_indicators",
    title: "Indicators on the chart",
    description:
      "The indicators on the chart (id, type, name, inputs, hidden, the timeframes each shows on) and the catalogue of built-in types with their inputs. Read only. The user must be on the Market screen.",
    ...LOOKS,
    forAi: asTables("catalogue"),
    run: (_, rt) => askApp(rt, { op: "indicators" }),
  }),

  defineTool({
    name: "add_chart_indicator",
    title: "Add an indicator to the chart",
    description:
      "Adds an indicator to the chart. type is a catalogue id from list_chart_indicators, or script:<id> for a chart script; inputs override the defaults. Refused when the chart is full for this account or the user switched chart control by AI off. For the values of an indicator use get_indicators; this tool is about what is drawn.",
    ...CHANGES_WINDOW,
    input: { type: z.string().min(1), inputs, computed_on: z.string().optional().describe(COMPUTED_ON) },
    // The trimmed type stands after the spread so that it replaces the raw one: " script:7 " is
    // sent as "script:7". Its letter case is kept, unlike that of the names that go through asId.
    run: (input, rt) => askApp(rt, { op: "indicator_add", ...input, type: input.type.trim() }),
  }),

  defineTool({
    name: "update_chart_indicator",
    title: "Change an indicator on the chart",
    description:
      'Changes an indicator on the chart by its id (from list_chart_indicators): its inputs, hidden, or the timeframes it shows on (a list such as H1 and H4, or "all").',
    ...CHANGES_WINDOW,
    repeatable: true,
    input: {
      id: z.string().min(1),
      inputs,
      hidden: z.boolean().optional(),
      timeframes: z.union([z.array(z.string()).min(1), z.literal("all")]).optional(),
      computed_on: z.string().optional().describe(`${COMPUTED_ON} Not the same as \`timeframes\` (where it shows).`),
    },
    // A field that was left out is not filled in with a default, so hidden: false stays distinct
    // from no hidden at all. An empty list of timeframes never gets this far, as the schema wants
    // at least one.
    run: (input, rt) => askApp(rt, { op: "indicator_update", ...input }),
  }),

  defineTool({
    name: "remove_chart_indicator",
    title: "Remove an indicator from the chart",
    description:
      'Removes one indicator from the chart by its id, or every one with id "all". Indicators are the user\'s set-up: remove one you did not add only when the user asked for it.',
    ...CHANGES_WINDOW,
    repeatable: true,
    input: { id: z.string().min(1) },
    // The word "all" is not handled apart: it travels as the id, and the window has to know it.
    run: ({ id }, rt) => askApp(rt, { op: "indicator_remove", id }),
  }),
];
