import { t } from "../../../shared/i18n/t.ts";
import { type BeastJob, beastJobText, isGood, JOB_GROUPS, latestProblem, orderName } from "./job.ts";
import { type QueueRules, type QueueState, type Tally, tally } from "./queue.ts";

const COUNTED = {
  sent: "{n} terkirim",
  partial: "{n} terisi sebagian",
  validated: "{n} divalidasi",
  unsure: "{n} belum pasti",
  checked: "{n} diperiksa",
  bad: "{n} gagal",
  cancelled: "{n} dibatalkan",
} as const;
const ENDS = ["sent", "partial", "validated", "unsure", "checked", "bad", "cancelled"] as const;

const joined = (parts: readonly (string | false | undefined)[]) => parts.filter(Boolean).join(", ");
const counted = (counts: Tally, end: keyof typeof COUNTED) => counts[end] > 0 && t(COUNTED[end], { n: counts[end] });

function problemText({ st, why = "" }: BeastJob): string {
  return st === "full" ? t("antrean penuh") : st === "hold" && !why ? t("jeda sesudah penolakan") : why;
}

function statusText({ jobs, note }: QueueState, counts: Tally, { limit, ageSec }: QueueRules): string {
  const last = jobs.at(-1);
  // A click during the pause isn't queued, and only this text tells the user so.
  if (note && last?.st === "hold") return `${note} ${beastJobText(last, limit, ageSec)}`;
  if (note) return note;
  const problem = latestProblem(jobs);
  if (problem?.st === "unknown") return problemText(problem);
  if (problem && !isGood(problem)) {
    const text = problemText(problem);
    const n = jobs.filter((job) => JOB_GROUPS[job.st] === "bad" && problemText(job) === text).length;
    const earlier = counts.bad - n;
    if (earlier === 0) return text;
    const ended = text.replace(/[.\s]*$/, ".");
    return `${t(COUNTED.bad, { n })}: ${ended} ${t("{n} gagal sebelumnya", { n: earlier })}`;
  }
  const good = jobs.findLast(isGood);
  if (!good) return counts.waiting + counts.flying > 0 ? t("Menunggu jawaban MT5") : "";
  // What came of it goes first: the strip may have no room for all.
  return `${beastJobText(good, limit, ageSec)} · ${orderName(good)} ${good.symbol} #${good.id}`;
}

/** What the strip under the chart says of the queue. */
export function queueSummary(state: QueueState, rules: QueueRules) {
  const counts = tally(state.jobs, state.earlier);
  const ends = ENDS.map((end) => counted(counts, end));
  const underWay = joined([
    counts.waiting > 0 && t("{n} antre", { n: counts.waiting }),
    counts.flying > 0 && t("1 dikirim"),
  ]);
  const first = underWay || ends.find(Boolean);
  // Beside orders that went well, always name those that were filled in part or whose fate is unknown, and the clicks of which
  // no order came: the strip may have no room for the status, or tell of a later one there.
  const others = (["partial", "unsure", "checked", "bad", "cancelled"] as const).map((end) => counted(counts, end));
  const headline = joined([first, ...others.filter((other) => other !== first)]);
  return {
    counts,
    headline,
    status: statusText(state, counts, rules),
    bad: state.note !== undefined || latestProblem(state.jobs) !== undefined,
    detailHead: joined(ends) || headline,
  };
}

/** Read out once every click has its answer; a word for each would be noise. */
export function spokenSummary(state: QueueState, rules: QueueRules): string {
  const { counts, headline, status } = queueSummary(state, rules);
  return counts.waiting + counts.flying > 0 ? "" : [headline, status].filter(Boolean).join(". ");
}
