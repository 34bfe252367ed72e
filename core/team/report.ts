/*
 * Turns a list of team cases into figures: a small tally for the current day and a larger record
 * over a span of days. Both first narrow the list by creation time. The larger one then builds a
 * row per report role and adds up the rows for its token and cost totals, while vetoes, results
 * and outcomes are counted from the cases themselves. Nothing is stored or changed.
 */
import { REPORT_ROLES, type ReportRole, type TeamCase, type TeamOutcome } from "../../shared/team.ts";
import { sum } from "../analysis/sum.ts";
import { fixed } from "../risk/volume.ts";

/**
 * A creation time that can't be parsed gives NaN, which fails the comparison, so such a case is
 * left out.
 */
const since = (cases: readonly TeamCase[], time: number) => cases.filter((one) => Date.parse(one.created_at) >= time);
const gradeOf = ({ review }: TeamCase, role: ReportRole) => review?.grades.find((given) => given.role === role)?.grade;

/** The cases opened since the computer's own midnight, and the tool calls of their roles. */
export function today(newest: readonly TeamCase[], now = Date.now()): { cases: number; calls: number } {
  const cases = since(newest, new Date(now).setHours(0, 0, 0, 0));
  const used = cases.flatMap(({ usage }) => Object.values(usage));
  return { cases: cases.length, calls: sum(used, ({ calls }) => calls) };
}

function roleRow(cases: readonly TeamCase[], role: ReportRole) {
  const isProgram = role === "executor";
  // The executor is counted by what became of the case, an execution or a simulated outcome, and
  // other roles by their recorded usage.
  const worked = cases.filter((one) => (isProgram ? one.execution || one.outcome === "simulated" : one.usage[role]));
  const used = worked.flatMap(({ usage }) => usage[role] ?? []);
  // A reviewer may grade a role that had nothing to do, too.
  const graded = (grade: string) => worked.filter((one) => gradeOf(one, role) === grade).length;
  return {
    role,
    cases: worked.length,
    sessions: sum(used, ({ sessions }) => sessions),
    tokens: sum(used, ({ tokens }) => tokens),
    cost_usd: fixed(
      sum(used, ({ cost_usd = 0 }) => cost_usd),
      4,
    ),
    right: graded("right"),
    partly: graded("partly"),
    wrong: graded("wrong"),
  };
}

/** The record of the cases of the last days. */
export function teamReport(newest: readonly TeamCase[], days = 30, now = Date.now()) {
  // A rolling window back from `now`, not from midnight: 30 days are 2,592,000,000 ms.
  const cases = since(newest, now - days * 86_400_000);
  const vetoes = cases.filter(({ outcome }) => outcome === "rejected");
  // Ungraded vetoes drop out here, so `veto_right` is to be read against `veto_graded`, not
  // `vetoed`.
  const vetoGrades = vetoes.flatMap((one) => gradeOf(one, "risk") ?? []);
  // Closed cases without an `r` are skipped, but an `r` of 0 stays: it counts as closed and not as
  // a win.
  const results = cases.flatMap(({ execution }) => (execution?.closed_at ? (execution.r ?? []) : []));
  const totalR = sum(results, (r) => r);
  const outcomes: Partial<Record<TeamOutcome, number>> = {};
  for (const { outcome } of cases) if (outcome) outcomes[outcome] = (outcomes[outcome] ?? 0) + 1;
  const roles = REPORT_ROLES.map((role) => roleRow(cases, role));
  // Adds the costs already rounded per role, so the total can differ slightly from the unrounded
  // sum.
  const cost = sum(roles, ({ cost_usd }) => cost_usd);
  return {
    days,
    cases: cases.length,
    executed: cases.filter(({ execution }) => execution?.tickets.length).length,
    vetoed: vetoes.length,
    veto_graded: vetoGrades.length,
    veto_right: vetoGrades.filter((grade) => grade === "right").length,
    closed: results.length,
    /** The team doesn't follow these to their end, so their results are in none of these figures. */
    taken_over: outcomes.taken_over ?? 0,
    total_r: results.length > 0 ? fixed(totalR, 2) : null,
    wins: results.filter((r) => r > 0).length,
    outcomes,
    roles,
    tokens: sum(roles, ({ tokens }) => tokens),
    cost_usd: fixed(cost, 4),
  };
}
