/*
 * Works out a card for each role from a single case. The role that stageRole names for the current
 * status gets its words from atWork; the others get theirs from their entry in AT_REST. Those
 * entries look first at what a role has left behind, such as a plan, a decision or a review, and
 * only then at the status, so finished work keeps showing as the case moves on. For a done case
 * stageRole gives undefined, so every card is at rest.
 */
import { t } from "../../shared/i18n/t.ts";
import { REPORT_ROLES, type ReportRole, type TeamRole } from "../../shared/team.ts";
import { type ShownCase, waitsForUser } from "./cases.ts";
import { stageRole } from "./roles.ts";
import { takenOverText } from "./status.ts";
import { orderTypeSuffix } from "./texts.ts";

interface Stage {
  state: "now" | "ok" | "no" | "skip" | "pending";
  sub: string;
}

const ok = (sub: string): Stage => ({ state: "ok", sub });

/** A stage that did no work: the case has gone past it, or hasn't reached it yet. */
const unworked = (passed: boolean, toCome: string): Stage =>
  passed ? { state: "skip", sub: t("Dilewati") } : { state: "pending", sub: toCome };

/** An AI role that has handed in nothing: it may have tried. */
const silent = ({ usage }: ShownCase, role: TeamRole, passed: boolean, toCome: string): Stage =>
  passed && usage[role]?.sessions ? { state: "no", sub: t("Tidak selesai") } : unworked(passed, toCome);

/**
 * Under review counts as over for the executor and the guard, whose part has passed by then. The
 * AI roles test for "done" alone.
 */
const isOver = ({ status }: ShownCase) => status === "done" || status === "reviewing";

/** What each role's card shows while it isn't that role's turn. */
const AT_REST: Record<ReportRole, (one: ShownCase) => Stage> = {
  analyst({ plan, outcome, status }) {
    if (plan) return ok(t("Rencana {side}{type}", { side: plan.side, type: orderTypeSuffix(plan) }));
    // Finding no setup is a finished piece of work, so it counts as ok although there is no plan.
    if (outcome === "no_setup") return ok(t("Tidak ada setup"));
    // Without a plan, only a failed or cancelled case marks the analyst as "no"; the text is added
    // once the case is done.
    const state = outcome === "failed" || outcome === "cancelled" ? "no" : "pending";
    return { state, sub: status === "done" ? t("Tidak selesai") : "" };
  },
  challenger(one) {
    const { challenger, challenge, notes, status } = one;
    if (!challenger) return { state: "skip", sub: t("Tidak dipakai") };
    if (challenge) return ok(t("{n} keberatan", { n: challenge.objections.length }));
    // A `no_challenge` note means that the case went on without objections being handed in, so the
    // stage is passed before the case is done. If usage shows a session, the card then says "Tidak
    // selesai"; without one it says "Dilewati".
    const passed = status === "done" || notes.some(({ kind }) => kind === "no_challenge");
    return silent(one, "challenger", passed, t("Setelah analis"));
  },
  risk(one) {
    const { decision } = one.risk;
    if (decision === "reject") return { state: "no", sub: t("Menolak") };
    // Rejection was handled above, so any decision left here is an approval, with or without a
    // smaller lot.
    if (decision) return ok(decision === "approve_reduced" ? t("Setuju, lot dikecilkan") : t("Setuju"));
    return silent(one, "risk", one.status === "done", t("Setelah rencana"));
  },
  executor(one) {
    if (one.execution) return ok(t("Order {ticket}", { ticket: one.execution.tickets.join(", ") }));
    if (one.outcome === "simulated") return ok(t("Simulasi, tidak dikirim"));
    return unworked(isOver(one), t("Setelah disetujui"));
  },
  guard(one) {
    if (one.execution?.closed_at) return ok(t("Posisi tutup"));
    // Has to come before the general test: a case that was taken over and is done would otherwise
    // read as merely skipped, without saying who took it.
    if (one.outcome === "taken_over") return { state: "skip", sub: takenOverText(one) };
    return unworked(isOver(one), t("Mulai saat terisi"));
  },
  reviewer: (one) =>
    one.review ? ok(t("Ulasan ditulis")) : silent(one, "reviewer", one.status === "done", t("Setelah selesai")),
};

function atWork(one: ShownCase): Stage {
  // The executor's turn, but only the price is awaited, so neither "working" nor "waiting for you"
  // would fit.
  if (one.status === "waiting_entry") return { state: "now", sub: t("Order menunggu harga") };
  return { state: "now", sub: waitsForUser(one) ? t("Menunggu Anda") : t("Sedang bekerja") };
}

/** The six roles in the order in which they work. */
export const teamStageCards = (one: ShownCase): (Stage & { role: ReportRole })[] =>
  REPORT_ROLES.map((role) => ({ role, ...(role === stageRole(one.status) ? atWork(one) : AT_REST[role](one)) }));
