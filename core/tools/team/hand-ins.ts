/*
 * Gives the analyst, challenger, risk manager, guard and reviewer of a case the tools that end
 * their turns. ownCase takes the case from the caller's seat and refuses any other role; its id
 * then goes to rt.team.move with the fitting move, or to rt.teamDesk where the guard acts on the
 * position. The case that comes back is answered through caseView, with a next line that tells the
 * AI to stop. The analyst's plan takes an extra step before its move: it is made whole and its
 * prices are checked.
 */
import { z } from "zod";
import { refuse, unfit } from "../../../shared/refusals/refusals.ts";
import { decision, grade, level, type TeamCase, type TeamPlan, type TeamRole } from "../../../shared/team.ts";
import { guardNote } from "../../team/moves/order.ts";
import { submitRiskReview } from "../../team/moves/risk.ts";
import { submitAnalysis, submitChallenge, submitReview } from "../../team/moves/turns.ts";
import { teamCaller } from "../../team/roles.ts";
import { refuseStrayPlan } from "../stray-plan.ts";
import { defineTool } from "../tool.ts";
import { caseView } from "./case-view.ts";

/**
 * Spread into the tools that only write to the case. as const keeps the values as literal types;
 * without it they would widen to plain strings.
 */
const HAND_IN = { does: "writes", accounts: "one", permission: "none", undo: "none", unasked: "never" } as const;
/**
 * For the two guard tools that reach the broker, hence "sends". opensRisk is false because they
 * only tighten a stop or close a position.
 */
const GUARD_ACTS = { does: "sends", accounts: "one", opensRisk: false, unasked: "never" } as const;
const HANDED_IN = "Handed in. Your part is done: end the session.";

/**
 * Zero is refused here, which lets wholePlan treat a falsy price as one that was left out.
 */
const price = z.number().positive();
const sentence = z.string().min(1).max(400);

/** The case of the seat that calls, which must be this role's. */
function ownCase(role: TeamRole): number {
  // Outside a team session there is no seat, so the role is undefined and equals none: such a
  // caller is refused just as a wrong role is.
  const seat = teamCaller();
  if (seat?.role === role) return seat.caseId;
  throw refuse("other_role", { rule: `only the team's ${role} may do this, in the session the app opened for it` });
}

const answer = (one: TeamCase, next: string) => ({ ...caseView(one), next });

/** In simulation the guard's acts fail: what is answered was sent. */
const sent = (one: TeamCase, next: string) => ({ ...answer(one, next), executed: true });

/**
 * Even the fields that a plan needs are optional, because the same input also serves no_setup,
 * which comes without them. wholePlan asks for them afterwards. confidence and valid_minutes have
 * defaults, so they are filled in when wholePlan gets them.
 */
const planInput = z.strictObject({
  side: z.enum(["BUY", "SELL"]).optional(),
  order_type: z.enum(["market", "limit", "stop"]).optional(),
  entry_from: price.optional(),
  entry_to: price.optional().describe("Default: entry_from"),
  sl: price.optional(),
  tps: z.array(price).min(1).max(4).optional(),
  risk_percent: z.number().positive().max(100).optional(),
  timeframe: z.string().max(8).optional(),
  reasoning: z.string().max(800).optional(),
  invalidation: z.string().max(300).optional(),
  confidence: level.default("medium"),
  valid_minutes: z.int().min(1).max(1440).default(240),
  breakeven_at: price.optional(),
  trail_distance: price.optional(),
});

/**
 * Turns loose input into a plan, or refuses it with the names of all missing fields at once, so
 * that the analyst can mend it in one go. The truthiness test also narrows the types, and an empty
 * reasoning counts as missing.
 */
function wholePlan(given: z.output<typeof planInput>): TeamPlan {
  const { side, order_type, entry_from, sl, tps, risk_percent, reasoning } = given;
  if (side && order_type && entry_from && sl && tps && risk_percent && reasoning) {
    // A single entry price becomes a range of no width: entry_from 2400 without entry_to gives
    // 2400 to 2400.
    const entry = { side, order_type, entry_from, entry_to: given.entry_to ?? entry_from };
    // entry must follow given, whose entry_to may be undefined. A timeframe written "h1" is kept
    // as "H1".
    return { ...given, ...entry, sl, tps, risk_percent, reasoning, timeframe: given.timeframe?.toUpperCase() };
  }
  const needed = Object.entries({ side, order_type, entry_from, sl, tps, risk_percent, reasoning });
  // With side, order_type, entry_from and sl given but nothing else, this leaves tps, risk_percent
  // and reasoning, in the order of the list above.
  const missing = needed.filter(([, value]) => !value).map(([name]) => name);
  throw unfit(`the plan is missing: ${missing.join(", ")} (or give no_setup with the reason)`);
}

/** With these the roles end their turns. None takes a case id: a seat works on its own case. */
export const teamHandIns = [
  defineTool({
    name: "submit_analysis",
    title: "Analyst: hand in the plan",
    description:
      "For the team's analyst only. Hand in the trade plan of your case, or no_setup with the reason (the case then ends without an order: a good outcome when nothing is there). A plan is side, order_type (market enters now anywhere from entry_from to entry_to; limit and stop have one price, so entry_from equals entry_to), sl, tps (1 to 4, nearest first), risk_percent, reasoning, invalidation, confidence and valid_minutes (how long an unfilled entry may wait). breakeven_at and trail_distance are optional price distances of the protection that the app sets up at entry. The plan cannot be changed once handed in.",
    ...HAND_IN,
    input: {
      no_setup: z.string().max(400).optional().describe("Why there is nothing to trade; given instead of a plan"),
      ...planInput.shape,
    },
    async run({ no_setup, ...given }, rt) {
      // Comes first, so that another role hears that the tool isn't its own before anything is
      // said about its input.
      const id = ownCase("analyst");
      // no_setup wins: plan fields sent along with it are dropped unread. An empty no_setup counts
      // as not given, and a whole plan is then demanded.
      const result = no_setup ? { no_setup } : { plan: wholePlan(given) };
      // Has to be awaited before the move, since a plan can't be changed once handed in. The
      // symbol is the case's own, as the analyst names none. Where the broker can't tell about the
      // symbol, the check passes without a word.
      if (result.plan) await refuseStrayPlan(rt.account().broker, rt.team.need(id).symbol, result.plan);
      return answer(rt.team.move(id, submitAnalysis("analyst", result)), HANDED_IN);
    },
  }),

  defineTool({
    name: "submit_challenge",
    title: "Challenger: hand in objections",
    description:
      "For the team's challenger only. Up to 5 short objections to the analyst's plan (the opposite scenario, news, correlation, a weak zone) and how severe they are together. You neither rewrite the plan nor stop the case: the risk manager weighs what you wrote.",
    ...HAND_IN,
    input: { severity: level, objections: z.array(z.string().max(300)).max(5) },
    // ownCase is evaluated as an argument, so for a wrong role it throws before move is called and
    // the case stays as it was.
    run: (input, rt) => answer(rt.team.move(ownCase("challenger"), submitChallenge("challenger", input)), HANDED_IN),
  }),

  defineTool({
    name: "submit_risk_review",
    title: "Risk manager: decide",
    description:
      "For the team's risk manager only: approve, approve_reduced with a max_lot below the lot the app worked out, or reject. risk.lot and max_lot are the TOTAL lot of the plan, not of one position: each target is its own position and they share the total (risk.lot_split shows how: 0.04 over three targets is 0.02 + 0.01 + 0.01, not three times 0.04). A max_lot too small to give every target the smallest lot (risk.min_lot) keeps only the nearest targets; one below the smallest lot is refused. The app has done the arithmetic (risk.checks and risk.lot in get_team_case), so an approval over a failed hard check and a raised lot are impossible. Weigh what the numbers do not show: the challenger's objections, news within the life of the trade, how the plan fits the user's request. A veto ends the case and nothing is sent. reason is one or two sentences that the user can read.",
    ...HAND_IN,
    input: {
      decision,
      max_lot: z.number().positive().optional(),
      reason: z.string().min(1).max(500),
      ask_first: z.string().max(300).optional(),
    },
    run(input, rt) {
      // The schema doesn't tie max_lot to a decision, so approve_reduced can arrive without one;
      // the input goes on whole to submitRiskReview. The approval minutes are read at this moment,
      // so a setting changed while the case was running counts for this decision.
      const decided = rt.team.move(
        ownCase("risk"),
        submitRiskReview("risk", input, rt.hooks.teamSettings().approvalMinutes),
      );
      return answer(decided, "Decided. Your part is done: end the session.");
    },
  }),

  defineTool({
    name: "report_guard",
    title: "Guard: keep the position as it is",
    description:
      "For the team's position guard only. The app woke you because something happened to the case's open position (the last guard_event note says what). This keeps the position unchanged, with your reason in one or two sentences. To act instead, call guard_move_stop or guard_close_position; each writes your note itself.",
    ...HAND_IN,
    input: { text: sentence },
    run({ text }, rt) {
      // Holding touches nothing at the broker: it is a note with the action "hold", made through
      // move like the other hand-ins and not through the desk.
      const noted = rt.team.move(ownCase("guard"), guardNote(text, { action: "hold" }));
      return answer(noted, "Noted. Your turn is over: stop.");
    },
  }),

  defineTool({
    name: "guard_move_stop",
    title: "Guard: tighten the stop",
    description:
      "For the team's position guard only. Move the stop loss of the case's own position closer to the price, to lock in profit or cut the possible loss. The app refuses a stop that is farther away than the one in place, on the wrong side of the price, or on any other position. It sends the change itself and writes your reason down as your note.",
    ...GUARD_ACTS,
    input: { sl: price, reason: sentence },
    // The guard gives no ticket: the desk gets the case id of its seat, the new stop and the
    // reason. sent is reached only if the desk doesn't throw, so executed is never told of a
    // failed change.
    run: async ({ sl, reason }, rt) =>
      sent(await rt.teamDesk.guardMoveStop(ownCase("guard"), sl, reason), "Done and noted. Your turn is over: stop."),
  }),

  defineTool({
    name: "guard_close_position",
    title: "Guard: close the position early",
    description:
      "For the team's position guard only. Close the case's own position now because the idea behind the plan no longer holds: its invalidation was hit, or the risk changed in a way the plan did not foresee. Not for taking a small profit early without a reason. The app closes it itself and writes your reason down as your note; the reviewer will judge the call.",
    ...GUARD_ACTS,
    input: { reason: sentence },
    // As with the stop, a failure at the desk rejects the call before executed can be claimed.
    run: async ({ reason }, rt) =>
      sent(await rt.teamDesk.guardClose(ownCase("guard"), reason), "Closed and noted. Your turn is over: stop."),
  }),

  defineTool({
    name: "submit_review",
    title: "Reviewer: write the case up",
    description:
      "For the team's reviewer only, after the case ended (the order closed, a veto, or the user took the position over): one sentence on what happened and why, an optional lesson, and for each role that worked a grade (right, partly or wrong) with a short reason. Judge each decision with what was known then, not only by the result.",
    ...HAND_IN,
    input: {
      summary: sentence,
      lesson: z.string().max(400).optional(),
      grades: z
        .array(
          z.object({
            role: z.enum(["analyst", "challenger", "risk", "executor", "guard"]),
            grade,
            why: z.string().max(240),
          }),
        )
        .max(5),
    },
    // The schema has no "reviewer" among the roles to grade, so the reviewer can't grade itself.
    // It caps the list at five but doesn't compare the entries, so the same role given twice gets
    // past it.
    run(input, rt) {
      const written = rt.team.move(ownCase("reviewer"), submitReview("reviewer", input));
      return answer(written, "Written. Your part is done: end the session.");
    },
  }),
];
