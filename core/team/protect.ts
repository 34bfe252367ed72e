import { isPausing } from "../../shared/pause.ts";
import { isFor, refusedFor, toUser, userWords } from "../../shared/refusals/refusals.ts";
import type { TeamPlan } from "../../shared/team.ts";
import type { EaAutoRule } from "../bridge/records.ts";
import { lineBroke } from "../broker/line.ts";
import { inNameOf, PROGRAM } from "../call/call.ts";
import { flat } from "../desks/flat.ts";
import { knownRules, wantedStop } from "../risk/auto-stops.ts";
import { moveOverdueStops } from "../risk/overdue-stops.ts";
import { ct } from "../text/ct.ts";
import { carryOut, type Job } from "./job.ts";
import { remember, ruleNote, unruled } from "./moves/order.ts";
import { notice } from "./moves/turns.ts";
import { hasRule, type PlannedCase, stopSetBy } from "./readings.ts";
import { isTakenSince, type Opened } from "./taken-over.ts";

/** Between two tries of what the broker refuses: the first and the longest. */
export const PAUSES_MS = [10_000, 120_000] as const;

/** The order brought its break-even along, and the plan's whole rule replaces that. One with other distances is its user's. */
const isUsers = ({ be_trigger, be_offset, trail }: EaAutoRule, { breakeven_at = 0, trail_distance = 0 }: TeamPlan) =>
  be_offset > 0 || ![0, breakeven_at].includes(be_trigger) || ![0, trail_distance].includes(trail);

/**
 * Whether the expert would at once move a stop that somebody has set since the order was sent. Once the price has turned, the
 * rule is for what comes.
 */
function undoesUsers(one: PlannedCase, position: Opened): boolean {
  if (position.sl === undefined || stopSetBy(one, position) === "team") return false;
  const { breakeven_at = 0, trail_distance = 0 } = one.plan;
  const rule = { be_trigger: breakeven_at, be_offset: 0, trail: trail_distance };
  return wantedStop(rule, position, position.price_current, position.sl) !== undefined;
}

/** What the expert is to do by the plan. */
const ruleOf = ({ breakeven_at, trail_distance }: TeamPlan) => ({
  ...(breakeven_at && { be_trigger: breakeven_at, be_offset: 0 }),
  ...(trail_distance && { trail: trail_distance }),
});

/** Tells that positions have the plan's rule. */
export function tellRuled(job: Job, plan: TeamPlan): void {
  const { breakeven_at, trail_distance } = plan;
  const parts = [
    ct("Aturan pengaman dipasang di EA"),
    breakeven_at ? ct(": SL ke entry di +{x}", { x: breakeven_at }) : "",
    trail_distance ? ct(", trailing {x}", { x: trail_distance }) : "",
  ];
  job.move(ruleNote(`${parts.join("")}.`, { rule: ruleOf(plan), failed: 0 }));
}

/**
 * Gives the plan's break-even and trailing rule to each position that lacks it. The expert applies it by itself. A rule that
 * is refused is tried again, after longer and longer pauses, for as long as its position is open.
 */
export async function protectIn(job: Job, positions: readonly Opened[]): Promise<void> {
  const one = job.read();
  const { plan, hand } = one;
  if (!plan || !hasRule(plan)) return;
  const ruled = [...(hand.ruled ?? [])];
  const bare = positions.filter(({ ticket }) => !ruled.includes(ticket));
  const { tries = 0, at = 0 } = hand.unruled ?? {};
  if (bare.length === 0) {
    if (tries > 0) job.move(unruled(null, { unruled: undefined }));
    return;
  }
  if (isPausing(tries, job.now() - at, PAUSES_MS)) return;

  const rule = ruleOf(plan);
  const held = await knownRules(job.guard);
  const set: number[] = [];
  const failures: string[] = [];
  for (const position of bare) {
    const { ticket } = position;
    const own = held.find((each) => each.ticket === ticket);
    if (own ? isUsers(own, plan) : job.guard.audit.hasRemovedRule(one.account, ticket)) {
      ruled.push(ticket);
      continue;
    }
    if (!own && undoesUsers({ ...one, plan }, position)) continue;
    const isTaken = () => isTakenSince(job, { ...one, plan }, position);
    try {
      await inNameOf(PROGRAM, () => carryOut(job, () => job.guard.previewAuto(ticket, rule, own ?? {}), isTaken));
      set.push(ticket);
    } catch (error) {
      if (refusedFor(error, "case_taken_over")) ruled.push(ticket);
      // What only couldn't be sent, or isn't listed yet, is tried at the next look. What has closed again needs no rule.
      else if (!refusedFor(error, "position_gone") && !(await lineBroke(job.broker, error)))
        failures.push(`${ticket}: ${userWords(error)}`);
    }
  }
  ruled.push(...set);
  const overdue = await moveOverdueStops(job.guard, set, rule);

  const failed = { n: failures.length, why: failures[0] ?? "" };
  const refusal = flat(ct("Aturan pengaman tidak terpasang di {n} posisi: {why}", failed), 300);
  const standing = ct("SL belum digeser sesuai rencana; aplikasi terus mencoba. {refusal}", { refusal });
  if (failed.n) job.move(unruled(standing, { ruled, unruled: { tries: tries + 1, at: job.now() } }));
  else if (ruled.length > (hand.ruled?.length ?? 0)) job.move(unruled(null, { ruled, unruled: undefined }));

  if (failed.n && tries === 0) job.move(ruleNote(refusal, { rule, failed: failed.n }));
  if (!failed.n && set.length > 0) tellRuled(job, plan);
  for (const { reason } of overdue) job.move(notice(toUser(reason)));
  const missed = overdue.filter(({ reason }) => isFor([reason], "auto_stop_missed"));
  if (missed.length === 0) return;
  const tickets = [...(hand.late?.tickets ?? []), ...missed.flatMap(({ tickets }) => tickets)];
  job.move(remember({ late: { tickets, why: toUser(missed[0].reason) } }));
}
