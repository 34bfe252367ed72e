import { z } from "zod";
import { buildWeeklyReview } from "../../report/weekly-review.ts";
import { defineTool } from "../tool.ts";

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
    run: ({ weeks_ago }, rt) => buildWeeklyReview(rt, weeks_ago),
  }),
];
