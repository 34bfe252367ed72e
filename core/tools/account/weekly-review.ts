import { z } from "zod";
import { buildWeeklyReview } from "../../report/weekly-review.ts";
import { UNHEARD_STOPS } from "../memory.ts";
import { defineTool } from "../tool.ts";

const COUNTED =
  "whole days of the broker's clock; the app's top bar counts Today and This week from 00:00 WIB, so it may show other figures";

export const weeklyReviewTools = [
  defineTool({
    name: "get_weekly_review",
    title: "Weekly review",
    description:
      "Everything needed to review one trading week (Monday to Sunday, server time): the week's profit and return percentage, one row per day, results per symbol, side and session, the best and worst trades, the journal notes written that week, and the fired alerts and automatic stop moves. Write the review from this; do not invent numbers.",
    does: "reads",
    accounts: "all",
    unasked: "always",
    live: true,
    input: { weeks_ago: z.int().min(0).max(520).default(0).describe("0 = the current week, 1 = last week") },
    run: async ({ weeks_ago }, rt) => ({
      counted: COUNTED,
      unrecorded: UNHEARD_STOPS,
      ...(await buildWeeklyReview(rt, weeks_ago)),
    }),
  }),
];
