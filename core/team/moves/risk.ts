import type { RiskCheck, TeamCase, TeamPlan, TeamRole } from "../../../shared/team.ts";
import { NOISE } from "../../analysis/round.ts";
import { flat } from "../../desks/flat.ts";
import { leftByAi } from "../../desks/own-words.ts";
import { iso } from "../../iso.ts";
import { sentences } from "../../report/page/format.ts";
import { MOST_PERCENT } from "../../risk/share-lost.ts";
import { fitLegs, floorToStep, splitLot } from "../../risk/volume.ts";
import { ct } from "../../text/ct.ts";
import { lockHash } from "../plan.ts";
import { elsewhere, type Move, type NewNote, SENTENCE, turn, unfit } from "./move.ts";

const DEFAULT_APPROVAL_MINUTES = 15;

/** The plan with only its nearest targets, and the note that says so. */
function trimTargets(plan: TeamPlan, keep: number, why: string): { plan: TeamPlan; notes: NewNote[] } {
  const from = plan.tps.length;
  if (keep >= from) return { plan, notes: [] };
  const note = { role: "app", kind: "trimmed", text: flat(why, SENTENCE), data: { from, to: keep } } as const;
  return { plan: { ...plan, tps: plan.tps.slice(0, keep) }, notes: [note] };
}

export interface RiskFigures {
  checks: RiskCheck[];
  lot: number;
  min_lot: number;
  lot_step: number;
  max_leg: number;
  asked_lot?: number;
  most_lot: number;
  left?: string;
  /** How many targets the risk pays for. */
  targets: number;
  /** The user's own limit in US dollars, where that pays for less than the plan's risk would. */
  tighter?: { limit: "trade" | "day"; usd: number };
}

/** Why a plan keeps so many of its targets. */
function fewerTargets(risk: number, { targets: m, tighter }: RiskFigures, n: number): string {
  if (tighter?.limit === "trade") {
    return ct(
      "Batas risiko per order Anda ({usd} USD) hanya cukup untuk {m} posisi lot terkecil, jadi dari {n} target dipakai {m} yang terdekat.",
      { usd: tighter.usd, m, n },
    );
  }
  if (tighter) {
    return ct(
      "Sisa batas rugi harian ({usd} USD) hanya cukup untuk {m} posisi lot terkecil, jadi dari {n} target dipakai {m} yang terdekat.",
      { usd: tighter.usd, m, n },
    );
  }
  return ct(
    "Risiko {risk}% hanya cukup untuk {m} posisi lot terkecil, jadi dari {n} target dipakai {m} yang terdekat.",
    { risk, m, n },
  );
}

export const setRiskChecks =
  (figures: RiskFigures): Move =>
  (now) => {
    turn(now, "risk", "risk_review");
    if (now.risk.decision) throw unfit("the risk review is already decided");
    if (!now.plan) throw elsewhere(now, "is not waiting for its risk checks");
    const why = fewerTargets(now.plan.risk_percent, figures, now.plan.tps.length);
    const { targets, tighter: _, ...kept } = figures;
    return { ...trimTargets(now.plan, targets, why), risk: { ...now.risk, ...kept } };
  };

export const failedHard = ({ risk }: TeamCase): RiskCheck[] => risk.checks.filter(({ hard, ok }) => hard && !ok);

interface RiskDecision {
  decision: NonNullable<TeamCase["risk"]["decision"]>;
  max_lot?: number;
  reason: string;
  /** Why its user is to be asked before the order, as the role has read it out of their words. */
  ask_first?: string;
}

/** The risk role can only tighten: it never approves over a failed hard check, nor more than the program worked out. */
export const submitRiskReview =
  (role: TeamRole, given: RiskDecision, approvalMinutes = DEFAULT_APPROVAL_MINUTES): Move =>
  (now, { time }) => {
    turn(now, role, "risk_review");
    if (!now.plan) throw unfit("there is no plan to review");
    const { risk } = now;
    let { decision } = given;
    const reason = flat(given.reason, 500);
    if (!reason) throw unfit("give the reason in a sentence");
    if (decision === "reject") {
      return {
        status: "reviewing",
        outcome: "rejected",
        summary: reason,
        risk: { ...risk, decision, reason, lock: null },
        notes: [{ role, kind: "veto", text: reason, data: { checks: risk.checks } }],
      };
    }
    if (risk.checks.length === 0 || risk.lot === null) {
      throw unfit("the app's risk checks are not in yet: read the case again in a moment");
    }
    const failed = failedHard(now).map(({ id }) => id);
    if (failed.length > 0) {
      throw unfit(`cannot approve: ${failed.join(", ")} failed. Reject, with the reason.`);
    }

    const wanted = approvedLot(now, risk.lot, given);
    // Its user has read of the earlier lot, and whoever saw no order go presses again for that one.
    const allowed = Math.min(wanted, risk.approved_before ?? wanted);
    const n = now.plan.tps.length;
    const m = risk.min_lot ? Math.min(n, Math.floor(allowed / risk.min_lot + NOISE)) : n;
    // Fit the lot again: the first order takes what doesn't divide, and can be larger with a smaller total.
    const lot = risk.lot_step && risk.max_leg ? fitLegs(allowed, m, risk.lot_step, risk.max_leg) : allowed;
    const why = ct(
      "Lot yang dikecilkan ({lot}) hanya cukup untuk {m} posisi lot terkecil, jadi dari {n} target dipakai {m} yang terdekat.",
      { lot, m, n },
    );
    const { plan, notes } = trimTargets(now.plan, m, why);
    if (allowed < wanted) {
      decision = "approve_reduced";
      const text = ct("Lotnya tetap {lot} seperti disetujui sebelumnya, bukan {was}.", { lot, was: wanted });
      notes.push({ role: "app", kind: "notice", text });
    }
    const expires_at = iso(time + approvalMinutes * 60_000);
    const lock = { hash: lockHash(now.symbol, plan, lot), lot, approved_at: iso(time), expires_at };
    const asked = leftByAi(given.ask_first);
    const waits = now.mode === "auto" && sentences(asked, risk.left ?? whyItWaits(risk, lot));
    const split = risk.lot_step ? splitLot(lot, plan.tps.length, risk.lot_step) : [];
    const data = { decision, lot, was: risk.lot, expires_at, ...(split.length > 1 && { split }) };
    return {
      status: "approved",
      // Another session may not read in its user's words that they want to be asked.
      ...(waits && { mode: "advisor", hand: { ...now.hand, was_auto: !asked } }),
      plan,
      risk: { ...risk, decision, reason, lock },
      notes: [
        ...notes,
        { role, kind: "approved", text: reason, data },
        ...(waits ? [{ role: "app", kind: "notice", text: flat(waits, SENTENCE) } as const] : []),
      ],
    };
  };

/** Why the program doesn't send such a lot by itself. */
function whyItWaits({ asked_lot = Infinity, most_lot = Infinity }: TeamCase["risk"], lot: number): string | undefined {
  if (lot > most_lot + NOISE) {
    return ct("Rugi di stop loss-nya lebih dari {most}% ekuitas, jadi order ini menunggu Eksekusi Anda.", {
      most: MOST_PERCENT,
    });
  }
  if (lot <= asked_lot + NOISE) return undefined;
  return ct(
    "Ukurannya bisa lebih besar dari yang disebut permintaan atau preferensi Anda, jadi order ini menunggu Eksekusi Anda.",
  );
}

function approvedLot({ symbol, risk }: TeamCase, lot: number, { decision, max_lot = 0 }: RiskDecision): number {
  if (decision === "approve") {
    if (max_lot > lot) throw unfit(`the lot cannot be raised above ${lot}`);
    return lot;
  }
  if (!(max_lot > 0 && max_lot < lot)) {
    throw unfit(`approve_reduced needs max_lot above 0 and below ${lot}`);
  }
  const { min_lot, lot_step } = risk;
  if (!min_lot || !lot_step) return max_lot;
  const reduced = floorToStep(max_lot, lot_step);
  if (reduced >= min_lot - NOISE) return reduced;
  throw unfit(
    `max_lot ${max_lot} is below the smallest lot of ${symbol} (${min_lot}). Approve with max_lot ${min_lot} or more, or reject.`,
  );
}

/** An approval that can't be used goes back to the risk role once; the second time the case has expired. */
export const reReview =
  (why: string): Move =>
  (now, { notes }) => {
    turn(now, "app", "approved");
    const text = flat(why, SENTENCE);
    const risk = { ...now.risk, lock: null, approved_before: now.risk.lock?.lot };
    if (notes().some(({ kind }) => kind === "re_review")) {
      return {
        status: "done",
        outcome: "expired",
        summary: text,
        risk,
        notes: [{ role: "app", kind: "expired", text }],
      };
    }
    return {
      status: "risk_review",
      risk: { ...risk, decision: null, reason: null },
      notes: [{ role: "app", kind: "re_review", text }],
    };
  };
