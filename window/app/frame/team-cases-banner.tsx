/*
 * Sums up the open cases of the AI team in a pill that leads to the team's screen. The component
 * passes the board's cases and the guard's text to openCasesText, which drops finished cases and
 * either counts the rest or has statusText describe the single one left. The text part is free of
 * hooks, so it can be tested alone.
 */
import type { TeamBoardCase } from "../../../shared/desks.ts";
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { stripSymbolSuffix } from "../../account/account.ts";
import { useApp } from "../../base/app-context.ts";
import { Icon } from "../../base/widgets/icons.tsx";
import { hasUnknownFate } from "../../team/cases.ts";
import { selectedCase } from "../../team/selection.ts";
import { useGuardHeld } from "../../team/use-guard-held.ts";
import { useTeamBoard } from "../../team/use-team-board.ts";
import "./team-cases-banner.css";

/**
 * The status is a plain string and the rest is optional, so a status that is not in the table
 * below still fits.
 */
type Case = { symbol: string; status: string } & Partial<Pick<TeamBoardCase, "mode" | "sending" | "summary">>;

const STATUS = {
  new: "mulai",
  analysing: "analis bekerja",
  challenging: "penentang memeriksa",
  risk_review: "risiko meninjau",
  approved: "mengirim order",
  waiting_entry: "menunggu entry",
  active: "posisi dijaga",
  reviewing: "reviewer menulis",
} as const satisfies Record<string, Phrase>;

/**
 * The order of the checks sets the priority. An order that may have been sent comes before all
 * else, and for an active case a summary outranks held. The phrases in STATUS are reached only
 * when no special case applies, so "approved" reads as sending an order unless an advisor waits
 * for the user.
 */
function statusText({ status, mode, sending = false, summary = null }: Case, held?: string): string {
  if (hasUnknownFate({ sending, summary })) return t("order mungkin sudah terkirim");
  if (status === "active" && summary) return t("SL belum sesuai rencana");
  if (status === "active" && held) return held;
  if (status === "approved" && mode === "advisor" && !sending) return t("menunggu Eksekusi Anda");
  // hasOwn keeps a status that equals an inherited name, such as "toString", from being looked up
  // as a phrase.
  return Object.hasOwn(STATUS, status) ? t(STATUS[status as keyof typeof STATUS]) : status;
}

/** What the AI team works on, in one line; none when no case is open. `held` is why no open position is guarded now. */
export function openCasesText(cases: readonly Case[], held?: string): string | undefined {
  // Finished cases do not count: one new, one active and one done give the text for 2.
  const open = cases.filter((one) => one.status !== "done");
  if (open.length === 0) return undefined;
  if (open.length > 1) return t("Tim: {n} peluang berjalan", { n: open.length });
  const symbol = stripSymbolSuffix(open[0].symbol);
  return t("Tim: {symbol}, {what}", { symbol, what: statusText(open[0], held) });
}

export function TeamCasesBanner() {
  const { go } = useApp();
  // Until the board has loaded, the empty list gives no text and so no pill.
  const text = openCasesText(useTeamBoard()?.cases ?? [], useGuardHeld());
  if (!text) return null;
  // The selection is cleared before the move, so that a case picked earlier is not still selected
  // on arrival.
  const show = () => {
    selectedCase.clear();
    go("tim");
  };
  return (
    <button type="button" className="bar-pill team-cases-banner" title={text} onClick={show}>
      <Icon name="tim" size={18} />
      <span>{text}</span>
      <b>{t("Lihat")}</b>
    </button>
  );
}
