/*
 * Lets an AI client read and move the chart that the desktop app shows. Both tools send their
 * request through the app hook and parse the reply against the shared schema. Moving the chart
 * takes more steps: times become seconds, combinations that contradict each other are refused, and
 * a given symbol is resolved and looked up at the broker. Only then does the request go to the
 * window, so a bad one leaves the chart as it was.
 */
import { z } from "zod";
import { MAX_CHARTS } from "../../../shared/chart-layouts.ts";
import { type ChartViewRequest, chartViewAnswerSchema } from "../../../shared/chart-view.ts";
import { unfit } from "../../../shared/refusals/refusals.ts";
import { resolveSymbol } from "../../broker/symbol-names.ts";
import type { Runtime } from "../../runtime.ts";
import { symbolText } from "../symbol-text.ts";
import { defineTool } from "../tool.ts";
import { secondsOf } from "./server-seconds.ts";

/**
 * 20 × 365 × 86,400 seconds, without leap days. The input schema refuses a larger back_seconds.
 */
const TWENTY_YEARS_S = 630_720_000;
/**
 * Without the hook there is no window to ask, so it throws before anything is sent. A reply that
 * doesn't fit the schema is an error here and never reaches the client.
 */
async function askChart({ hooks: { app } }: Runtime, request: ChartViewRequest) {
  if (!app) throw new Error("the chart is part of the Zuvara desktop app: not available in this server");
  return chartViewAnswerSchema.parse(await app(request));
}

const time = z.union([z.string(), z.number()]).optional();
const WHAT_MOVES = "give symbol, timeframe, at, from + to, or back_seconds";

/** The chart that the user looks at. Only the window knows it. */
export const chartViewTools = [
  defineTool({
    name: "get_chart_view",
    title: "What the chart shows",
    description:
      "The chart the user is looking at in the app (the active one when several are side by side): symbol, timeframe and the visible time range in server time. Read only. Use it before set_chart_view, and to draw where the user is looking.",
    does: "reads",
    accounts: "one",
    unasked: "always",
    essential: true,
    run: (_, rt) => askChart(rt, { op: "view_get" }),
  }),

  defineTool({
    name: "set_chart_view",
    title: "Move the chart",
    description:
      "Change what the app's chart shows, so that the user can follow an analysis as it goes (top-down: D1, then H4, H1, M15): the symbol and/or timeframe, and optionally where in time (at, from with to, or back_seconds). Times are ISO 8601 or unix seconds, in server time as candles are. It only changes what is shown: no order, no alert, no drawing. Refused while the user is working the chart (wait a few seconds and try again), and when the user has switched it off in the chart settings. At least one of symbol, timeframe, at, from/to, back_seconds is needed.",
    does: "writes",
    accounts: "one",
    permission: "none",
    undo: "none",
    unasked: "always",
    sparesAccount: () => true,
    essential: true,
    repeatable: true,
    input: {
      symbol: symbolText.optional(),
      timeframe: z.string().optional().describe("For example D1, H4, H1, M15"),
      at: time.describe("Scroll so that this time is near the left edge"),
      from: time.describe("With to: show this range"),
      to: time,
      back_seconds: z.int().positive().max(TWENTY_YEARS_S).optional().describe("Show the last N seconds up to now"),
      chart: z
        .int()
        .min(1)
        .max(MAX_CHARTS)
        .optional()
        .describe(
          "One of several charts side by side (1 = the first; get_chart_layout lists them); it becomes the active chart. Left out, the active chart is changed",
        ),
    },
    async run(input, rt) {
      const { back_seconds, chart } = input;
      // Only undefined means "not given": a time of 0 is still converted and counts as a place
      // below.
      const [at, from, to] = (["at", "from", "to"] as const).map((name) => {
        const given = input[name];
        return given === undefined ? undefined : secondsOf(name, given);
      });
      // " h4 " becomes "H4". Blank text becomes undefined, so it doesn't count as a change.
      const timeframe = input.timeframe?.trim().toUpperCase() || undefined;
      // From here on, from stands for the whole pair, which is why the count of places leaves out
      // to.
      if ((from === undefined) !== (to === undefined)) throw unfit("from and to go together");
      if (from !== undefined && to !== undefined && to <= from) throw unfit("to must be after from");
      // from + to counts as 1 and passes; at with back_seconds counts as 2 and is refused.
      const places = [at, from, back_seconds].filter((place) => place !== undefined).length;
      if (places > 1) throw unfit("give one of at, from + to, or back_seconds");
      // chart only says where to apply a change, so { chart: 2 } alone is refused.
      if (!input.symbol && !timeframe && places === 0) {
        throw unfit(
          chart
            ? `nothing to change on that chart: ${WHAT_MOVES} (set_chart_layout with active only picks a chart)`
            : `nothing to change: ${WHAT_MOVES}`,
        );
      }

      // The account is needed only from here, after the checks that can do without a broker.
      const { broker } = rt.account();
      const symbol = input.symbol ? await resolveSymbol(broker, input.symbol) : undefined;
      // A symbol that the terminal doesn't know fails here, before the chart is touched.
      if (symbol) await broker.getSymbolInfo(symbol);
      return askChart(rt, {
        op: "view_set",
        symbol,
        timeframe,
        at,
        from,
        to,
        back_seconds,
        chart,
      });
    },
  }),
];
