/*
 * Builds the moves that carry a case from its start through analysis, challenge and closing
 * review, or end it early. A move doesn't alter the case it is handed: it returns the fields to
 * change and the notes to add, or throws. A plan leads to challenging or straight to risk_review,
 * and a finished or skipped challenge leads to risk_review too. The review moves later take a case
 * from reviewing to done.
 */
import { because, Refusal, refuse } from "../../../shared/refusals/refusals.ts";
import {
  lotWaiting,
  type TeamCase,
  type TeamNote,
  type TeamPlan,
  type TeamReview,
  type TeamRole,
  type TeamUsage,
} from "../../../shared/team.ts";
import { flat } from "../../desks/flat.ts";
import { fixed } from "../../risk/volume.ts";
import { planProblem } from "../plan.ts";
import { deadlineAt, elsewhere, type Move, roleAt, SENTENCE, turn, unfit } from "./move.ts";

/**
 * With attempts at 0 or 1 another try is counted; at 2 the attempt move throws.
 */
export const TRIES = 2;

export const start = (): Move => (now) => {
  turn(now, "app", "new");
  return { status: "analysing", summary: null };
};

/** Counts one more try of the current turn. */
export const attempt =
  (): Move =>
  (now, { time }) => {
    const role = roleAt(now.status);
    if (!role) throw elsewhere(now, "is not waiting for a role");
    if (now.attempts >= TRIES) throw unfit(`the ${role} already had two tries`);
    // The deadline is worked out again from the time of this try, so a second try doesn't run on
    // what the first one left.
    return { attempts: now.attempts + 1, deadline: deadlineAt(now.status, time) };
  };

export const submitAnalysis =
  (role: TeamRole, result: { no_setup: string } | { plan: TeamPlan }): Move =>
  (now) => {
    turn(now, role, "analysing");
    if ("no_setup" in result) {
      const text = flat(result.no_setup, SENTENCE);
      if (!text) throw unfit("say why there is no setup");
      return { status: "done", outcome: "no_setup", summary: text, notes: [{ role, kind: "no_setup", text }] };
    }
    // A problem throws before anything is returned, so a refused plan leaves no trace in the case
    // and its role can hand in another.
    const problem = planProblem(result.plan);
    if (problem) throw unfit(problem);
    const reasoning = result.plan.reasoning.trim().slice(0, 800);
    const invalidation = result.plan.invalidation?.trim().slice(0, 300);
    const { side, order_type, entry_from, entry_to, sl, tps, confidence } = result.plan;
    const data = { side, order_type, entry_from, entry_to, sl, tps, confidence, invalidation: invalidation ?? null };
    return {
      status: now.challenger ? "challenging" : "risk_review",
      plan: { ...result.plan, reasoning, invalidation },
      notes: [{ role, kind: "plan", text: reasoning, data }],
    };
  };

export const submitChallenge =
  (role: TeamRole, given: NonNullable<TeamCase["challenge"]>): Move =>
  (now) => {
    turn(now, role, "challenging");
    // Blank objections are dropped before the cut to five, so they don't take the place of real
    // ones. If none is left, the note still gets a text.
    const objections = given.objections.map((text) => flat(text, 300)).filter(Boolean);
    const challenge = { severity: given.severity, objections: objections.slice(0, 5) };
    const text = challenge.objections.join(" ") || "No objection.";
    return { status: "risk_review", challenge, notes: [{ role, kind: "challenge", text, data: challenge }] };
  };

export const skipChallenge =
  (why: string): Move =>
  (now) => {
    if (now.status !== "challenging") throw elsewhere(now, "is not waiting for the challenger");
    return { status: "risk_review", notes: [{ role: "app", kind: "no_challenge", text: flat(why, SENTENCE) }] };
  };

export const submitReview =
  (role: TeamRole, given: Omit<TeamReview, "lesson"> & { lesson?: string }): Move =>
  (now) => {
    turn(now, role, "reviewing");
    const summary = flat(given.summary, SENTENCE);
    if (!summary) throw unfit("give the summary in a sentence");
    const lesson = given.lesson?.trim().slice(0, SENTENCE) || null;
    const grades = given.grades.slice(0, 7).map((grade) => ({ ...grade, why: flat(grade.why, 240) }));
    // A summary the case already has stays, such as the reason of a rejected plan; the reviewer's
    // own is then found under review.
    return {
      status: "done",
      summary: now.summary ?? summary,
      review: { summary, lesson, grades },
      notes: [{ role, kind: "review", text: summary, data: { lesson, grades } }],
    };
  };

export const skipReview =
  (why: string): Move =>
  (now) => {
    if (now.status !== "reviewing") throw elsewhere(now, "is not waiting for a review");
    return { status: "done", notes: [{ role: "app", kind: "no_review", text: why }] };
  };

/**
 * Ending a case that is done changes nothing, so it may be asked for twice. While an order is
 * being sent no outcome is accepted, and a cancel is also refused once the case is active or under
 * review.
 */
export const end =
  (outcome: "failed" | "cancelled" | "expired" | "taken_over", why: string, by: "app" | "user" = "app"): Move =>
  (now) => {
    if (now.status === "done") return undefined;
    if (now.hand.sending) throw refuse("case_sending", { number: now.id });
    if (outcome === "cancelled" && (now.status === "active" || now.status === "reviewing")) {
      const lot = lotWaiting(now);
      throw new Refusal([because("case_holds_position"), ...(lot ? [because("case_rest_waits", { lot })] : [])]);
    }
    const text = flat(why, SENTENCE);
    // A case that was taken over after its order filled still has a trade to review; the other
    // endings go straight to done. Clearing the lock means that checkOrder can't pass an order on
    // the old approval.
    return {
      status: outcome === "taken_over" && now.execution?.filled_at ? "reviewing" : "done",
      outcome,
      summary: text,
      risk: { ...now.risk, lock: null },
      notes: [{ role: by, kind: outcome, text }],
    };
  };

/**
 * Has no check of the status and returns nothing but a note, so it can be used at any point of a
 * case without moving it on.
 */
export const notice =
  (text: string, data?: TeamNote["data"]): Move =>
  () => ({ notes: [{ role: "app", kind: "notice", text: flat(text, SENTENCE), data }] });

/** At any status: a session tells what it used after its turn is over. */
export const addUsage =
  (role: TeamRole, { calls = 0, tokens = 0, sessions = 0, cost_usd = 0, service }: Partial<TeamUsage>): Move =>
  ({ usage }) => {
    const old: TeamUsage = usage[role] ?? { calls: 0, tokens: 0, sessions: 0 };
    const cost = fixed((old.cost_usd ?? 0) + cost_usd, 6);
    const sum = { calls: old.calls + calls, tokens: old.tokens + tokens, sessions: old.sessions + sessions };
    // A call is counted before its session tells who answered it.
    const payee = sessions > 0 ? service : old.service;
    // The role's entry is built anew while those of other roles are kept, so a field of it that
    // isn't carried over here is lost. A cost of zero leaves cost_usd out.
    return {
      usage: { ...usage, [role]: { ...sum, ...(cost > 0 && { cost_usd: cost }), ...(payee && { service: payee }) } },
    };
  };
