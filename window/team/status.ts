/*
 * Words the state of a case in two forms: teamShortStatus gives a role, a tone and a few words,
 * teamCaseStatusLine a full sentence with an optional small addition. In both, troubles such as an
 * order whose fate is unknown go before the ordinary wording or are added to it. The long form
 * switches on the status and leaves cases under review or done to endingLine, which switches on
 * the outcome. For an open position, what is really open is preferred over what was planned or
 * recorded.
 */
import { lotsOf } from "../../core/analysis/positions.ts";
import type { TeamBoardCase } from "../../shared/desks.ts";
import { getLang, type Phrase, t } from "../../shared/i18n/t.ts";
import { senderText } from "../../shared/refusals/permissions.ts";
import { because, toUser } from "../../shared/refusals/refusals.ts";
import { CASE_ENDED, endedPhrase, type ReportRole } from "../../shared/team.ts";
import { stripSymbolSuffix } from "../account/account.ts";
import type { ToolAnswer } from "../base/data/tools.ts";
import { dayClockText } from "../base/format.ts";
import { hasUnknownFate, isStillVoid, lacksRule, type ShownCase, waitsForUser } from "./cases.ts";
import { stageRole } from "./roles.ts";
import { levelValues, numberText, orderText, positionText, resultValues, signedText } from "./texts.ts";

interface ShortStatus {
  role: ReportRole;
  tone: "run" | "ok" | "no" | "you" | "plain";
  text: string;
}

/**
 * Lacks "reviewing" and "done" on purpose: teamShortStatus rules both out before it looks here.
 * Because `satisfies` keeps the exact keys, a lookup with a status that has no entry fails to
 * type-check.
 */
const AT_WORK = {
  new: "Mulai",
  analysing: "Analis bekerja",
  challenging: "Penentang memeriksa",
  risk_review: "Risiko meninjau",
  approved: "Mengirim order",
  waiting_entry: "Menunggu entry",
  active: "Posisi dijaga",
} as const satisfies Record<string, Phrase>;

/**
 * Keyed by CASE_ENDED, so an ending added there must get a role and a tone here before this
 * compiles. "executed" has no entry because it is worded from its result.
 */
const ENDED: Record<keyof typeof CASE_ENDED, Omit<ShortStatus, "text">> = {
  rejected: { role: "risk", tone: "no" },
  no_setup: { role: "analyst", tone: "plain" },
  simulated: { role: "executor", tone: "ok" },
  expired: { role: "executor", tone: "plain" },
  taken_over: { role: "guard", tone: "you" },
  failed: { role: "analyst", tone: "no" },
  cancelled: { role: "analyst", tone: "plain" },
};

/** Not every case that was taken from the team is its user's doing. */
export const takenOverText = ({ taken_by: ai }: Pick<TeamBoardCase, "taken_by">): string =>
  ai ? t("Diambil alih {ai}", { ai: senderText(ai, getLang()) }) : t(CASE_ENDED.taken_over);

/** Where a case stands, in two or three words; `held` is why no open position is guarded now. */
export function teamShortStatus(
  one: Pick<TeamBoardCase, "status" | "outcome" | "summary" | "mode" | "sent" | "sending" | "taken_by" | "r">,
  held?: string,
): ShortStatus {
  const { status, outcome, r } = one;
  // The order of these tests is the order of urgency: the three troubles win over any status, so a
  // case that is done can still show one. `held` comes after them, so a stop that isn't as planned
  // isn't covered up by the reason why guarding pauses.
  if (hasUnknownFate(one)) return { role: "executor", tone: "no", text: t("Order mungkin sudah terkirim") };
  if (isStillVoid(one)) return { role: "executor", tone: "no", text: t("Order belum bisa dibatalkan") };
  if (lacksRule(one)) return { role: "guard", tone: "no", text: t("SL belum sesuai rencana") };
  if (status === "active" && held) return { role: "guard", tone: "run", text: held };
  if (status !== "done" && status !== "reviewing") {
    const text = t(waitsForUser(one) ? "Menunggu Eksekusi Anda" : AT_WORK[status]);
    return { role: stageRole(status), tone: "run", text };
  }
  // Taken separately because its text can name who took the case, which the general phrase below
  // doesn't do.
  if (outcome === "taken_over") return { ...ENDED.taken_over, text: takenOverText(one) };
  if (outcome && outcome !== "executed") return { ...ENDED[outcome], text: t(endedPhrase(outcome, one.sent)) };
  // Reached by executed cases and by those without an outcome. The test is for null, so a result
  // of 0 is still printed with its R.
  const result = r === null ? t("Selesai") : t("Selesai, {r}R", { r: signedText(r) });
  return { role: "reviewer", tone: "ok", text: status === "reviewing" ? t("Reviewer menulis") : result };
}

interface StatusLine {
  text: string;
  tone: "wait" | "bad" | "you" | "plain";
  small?: string;
}

type OpenPosition = ToolAnswer<"get_positions">["positions"][number];

/** A target that was hit, or a stop that was moved, is no longer as planned: what is open tells it, once it is known. */
function openText(one: ShownCase, open: readonly OpenPosition[]): string {
  const { plan, execution } = one;
  const price = execution?.price ? numberText(execution.price) : "";
  // A level of 0 means that the position has none, so it is worded as empty and not as a price.
  const levelText = (level: number) => (level === 0 ? t("kosong") : numberText(level));
  // Duplicates are removed after formatting: three positions with stops at 1.1, 1.1 and 1.2 give
  // two values joined by " / ", and stops that print alike count as one.
  const levels = (of: "sl" | "tp") => [...new Set(open.map((position) => levelText(position[of])))].join(" / ");
  // Without a known open position, the levels of the plan stand in.
  const now = open.length > 0 ? { sl: levels("sl"), tp: levels("tp") } : levelValues(plan);
  // `||` is meant here: a total of 0 from the open positions falls back to the lot last seen open,
  // and only then to the lot of the order.
  const lot = lotsOf(open) || (one.last_open_lot ?? execution?.lot ?? 0);
  const text = t("{order} terbuka di {price}. SL {sl}, TP {tp}.", { order: positionText(one, lot), price, ...now });
  const rest = one.still_waiting_lot;
  return rest ? `${text} ${toUser(because("case_rest_waits", { lot: rest }))}` : text;
}

/** Where a case stands, or how it ended, in one sentence. `currency` is that of its account, `linked`: that has its broker. */
export function teamCaseStatusLine(
  one: ShownCase,
  currency: string,
  positions?: readonly OpenPosition[],
  linked = true,
): StatusLine {
  const { plan, risk, execution } = one;
  // Uses the firmest lot known: that of the order, else the approved one, else the one worked out,
  // else 0.
  const order = orderText(one, execution?.lot ?? risk.approved_lot ?? risk.lot ?? 0);
  const why = one.summary ?? "";
  const waiting = (text: string, small?: string): StatusLine => ({ text, tone: "wait", small });
  switch (one.status) {
    case "new":
    case "analysing":
      return waiting(t("Analis sedang membaca pasar {symbol}.", { symbol: stripSymbolSuffix(one.symbol) }));
    case "challenging":
      return waiting(t("Penentang mencari kelemahan rencana."));
    case "risk_review":
      return waiting(t("Manajer risiko menimbang rencana."));
    case "approved": {
      // Tested first, because if the order may already have gone out, neither "sending" nor
      // "waiting for you" would be true.
      if (hasUnknownFate(one)) return { tone: "bad", text: why };
      // Without a linked broker the line says that the order waits for MT5, unless it is already
      // being sent.
      if (!waitsForUser(one)) {
        return waiting(
          linked || one.sending
            ? t("Disetujui: {order}. Aplikasi mengirim order.", { order })
            : t("Disetujui: {order}. Belum dikirim: menunggu MT5 terhubung.", { order }),
        );
      }
      const until = risk.approval_expires_at;
      return waiting(
        t("Disetujui: {order}. Menunggu Eksekusi Anda.", { order }),
        until ? t("berlaku sampai {time}", { time: dayClockText(until) }) : undefined,
      );
    }
    case "waiting_entry": {
      if (isStillVoid(one)) return { tone: "bad", text: why };
      const price = plan ? numberText(plan.entry_from) : "";
      // The sending time plus the plan's validity in milliseconds: sent at 10:00 and valid for 90
      // minutes gives 11:30. If the plan or the execution is missing, this is falsy and the small
      // line is left out.
      const until = plan && execution && Date.parse(execution.sent_at) + plan.valid_minutes * 60_000;
      return waiting(
        t("{order} di {price} terpasang. Menunggu harga.", { order, price }),
        until ? t("batal sendiri {time}", { time: dayClockText(until) }) : undefined,
      );
    }
    case "active": {
      // Stays undefined when the positions aren't known, which differs from an empty list: only a
      // known empty list may lead to "closed" below.
      const open = positions?.filter(({ ticket }) => execution?.tickets.includes(ticket));
      const { last_open_lot: last } = one;
      // The team looks less often than the window. What it hasn't seen open yet may only be listed late.
      if (last && open?.length === 0) {
        return waiting(t("Posisi {order} ditutup. Hasilnya sedang dibaca.", { order: positionText(one, last) }));
      }
      const text = openText(one, open ?? []);
      // With a missing rule the open position is still described, and the reason is added after it
      // in the bad tone.
      return lacksRule(one) ? { tone: "bad", text: `${text} ${why}` } : waiting(text);
    }
    // Takes "reviewing" and "done": both are worded by their outcome.
    default:
      return endingLine(one, { order, why, currency });
  }
}

interface EndingWords {
  order: string;
  why: string;
  currency: string;
}

/**
 * Expects `why` as a string that may be empty, since the caller replaces a missing summary. An
 * outcome without a case of its own, such as expired or cancelled, shows that summary alone.
 */
function endingLine(one: ShownCase, { order, why, currency }: EndingWords): StatusLine {
  const { outcome, risk, execution } = one;
  switch (outcome) {
    case "simulated":
      return { tone: "plain", text: t("Simulasi: {order} akan dikirim. Tidak ada order sungguhan.", { order }) };
    case "executed": {
      const position = positionText(one, execution?.lot ?? 0);
      // Testing for a number leaves out null and undefined alike but keeps a profit of 0, which is
      // still worded as a result.
      const text =
        typeof execution?.profit === "number"
          ? t("Posisi {order} ditutup. Hasil {profit}{r}.", {
              order: position,
              ...resultValues(execution.profit, currency, execution.r),
            })
          : t("Posisi {order} ditutup.", { order: position });
      return { tone: "plain", text };
    }
    case "rejected":
      // The reason recorded with the risk decision goes before the general summary.
      return { tone: "bad", text: t("Ditolak risiko: {why}", { why: risk.reason ?? why }) };
    case "no_setup":
      return { tone: "plain", text: t("Tidak ada setup: {why}", { why }) };
    case "taken_over":
      // `||` and not `??`, because a missing summary arrives here as an empty string.
      return { tone: "you", text: why || t(CASE_ENDED.taken_over) };
    case "failed":
      // If the case has an order, don't say that none was sent.
      if (execution) return { tone: "bad", text: why };
      // Another sentence follows the reason, so it must end in punctuation: "Timeout" becomes
      // "Timeout.", while "Timeout!" stays as it is.
      return {
        tone: "bad",
        text: t("Gagal: {why} Tidak ada order yang dikirim.", { why: /[.!?]$/.test(why) ? why : `${why}.` }),
      };
    default:
      return { tone: "plain", text: why };
  }
}
