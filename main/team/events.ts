/*
 * Turns the change in a team's case between two looks into a desktop note. eventKind compares the
 * earlier case with the present one and names a single kind of news, or undefined when there is
 * nothing to tell. teamNote takes such a kind with its case and builds title and body, plus a date
 * in the broker's time where the event has a time of its own. Nothing is kept between calls, so
 * the caller must hold the earlier case.
 */
import type { AccountBook } from "../../core/accounts/book.ts";
import type { BridgeServer } from "../../core/bridge/server.ts";
import type { Phrase } from "../../shared/i18n/t.ts";
import { getLang, t } from "../../shared/i18n/t.ts";
import { senderText } from "../../shared/refusals/permissions.ts";
import { because, toUser } from "../../shared/refusals/refusals.ts";
import type { TeamCase } from "../../shared/team.ts";
import { type DesktopNote, dated, figure } from "../notices/notifier.ts";

const TITLES = {
  veto: "Tim: {symbol} ditolak manajer risiko",
  sent: "Tim: posisi {symbol} dibuka",
  guard: "Tim: penjaga bertindak di posisi {symbol}",
  unruled: "Tim: SL {symbol} belum sesuai rencana",
  still_void: "Tim: order {symbol} belum bisa dibatalkan",
  filled: "Tim: entry {symbol} terisi",
  filled_on: "Tim: entry {symbol} terisi",
  closed: "Tim: posisi {symbol} ditutup",
  failed: "Tim: peluang {symbol} gagal",
  unsure: "Tim: order {symbol} mungkin sudah terkirim",
  expired: "Tim: peluang {symbol} kedaluwarsa",
  taken_over: "Tim: Anda mengambil alih {symbol}",
  simulated: "Tim: simulasi {symbol} selesai",
  no_setup: "Tim: tidak ada setup di {symbol}",
  approved: "Tim: {symbol} disetujui, menunggu Eksekusi Anda",
} as const satisfies Record<string, Phrase>;

/**
 * Drawn from the titles, so a kind can't exist without one.
 */
type Kind = keyof typeof TITLES;
/** An order that went out has a summary if its protection rule was refused at once. */
const WITH_SUMMARY: readonly Kind[] = [
  "veto",
  "sent",
  "filled",
  "filled_on",
  "unruled",
  "still_void",
  "failed",
  "unsure",
  "expired",
  "taken_over",
  "no_setup",
];

export interface TeamEvent {
  kind: Kind;
  case: TeamCase;
  /** The guard's reason. */
  text?: string;
}

/**
 * The sending flag counts too: a case still approved after its sending stops is waiting anew, and
 * is told again.
 */
const waitsForUser = (one: TeamCase | undefined) =>
  one?.status === "approved" && one.mode === "advisor" && !one.hand.sending;

/** What the user is to be told of a case's change between two looks. */
export function eventKind(before: TeamCase | undefined, now: TeamCase): Kind | undefined {
  const { status, outcome } = now;
  // An outcome goes before all other news and is told at the look where it differs. Without an
  // earlier case, one that has already ended is told as well.
  if (outcome && outcome !== before?.outcome) {
    if (outcome === "cancelled") return undefined;
    if (outcome === "executed") return "closed";
    return outcome === "rejected" ? "veto" : outcome;
  }
  // While an order is being sent, a new summary is the one thing told; the same summary seen again
  // stays silent.
  if (now.hand.sending) return now.summary && now.summary !== before?.summary ? "unsure" : undefined;
  if (waitsForUser(now) && !waitsForUser(before)) return "approved";
  // Equal statuses also prove that there is an earlier case, which the lines below rely on.
  if (status === before?.status) {
    if (status === "waiting_entry") return now.summary && !before.summary ? "still_void" : undefined;
    // More of a partly filled order has opened: from 0.1 open with 0.2 waiting to 0.3 open. This
    // goes before "unruled", and its note carries the summary anyway.
    if (status === "active" && before.hand.waiting && (now.hand.opened ?? 0) > (before.hand.opened ?? 0)) {
      return "filled_on";
    }
    const isTold = status === "active" ? now.summary && !before.summary : now.hand.unruled && !before.hand.unruled;
    return isTold ? "unruled" : undefined;
  }
  if (status === "active" && before?.status === "waiting_entry") return "filled";
  // Reached by a change of status that isn't a fill, such as from approved to active.
  return status === "active" || status === "waiting_entry" ? "sent" : undefined;
}

function resultText({ execution }: TeamCase, currency = ""): string {
  const { profit = null, r = null } = execution ?? {};
  if (profit === null) return "";
  // The sign is written here, so the figure gets the absolute value. Zero counts as a gain: "+".
  const signed = (value: number, decimals = 2) => `${value < 0 ? "−" : "+"}${figure(Math.abs(value), 2, decimals)}`;
  return t("Posisi ditutup. Hasil {profit}{r}.", {
    profit: `${signed(profit)} ${currency}`.trimEnd(),
    r: r === null ? "" : ` (${signed(r, 0)}R)`,
  });
}

/** What was sent, or is open by now. */
function orderText({ plan, execution, hand }: TeamCase, kind: Kind): string {
  if (!plan || !execution) return "";
  const isSent = kind === "sent";
  // A sent order tells its whole lot, a later fill what has opened so far.
  const lot = isSent ? execution.lot : (hand.opened ?? execution.lot);
  const price = figure(execution.price ?? plan.entry_from, 8);
  const text = t("{side} {lot} lot di {price}", { side: plan.side, lot: figure(lot, 8), price });
  // What has filled may have lost its stop on the way: the case says so as soon as that is known.
  const stop = isSent && !hand.unset?.length ? `, SL ${figure(plan.sl, 8)}` : "";
  const rest = isSent ? undefined : hand.waiting;
  return `${text}${stop}.${rest ? ` ${toUser(because("case_rest_waits", { lot: rest }))}` : ""}`;
}

/** When what the event tells of happened, where its terminal may have told it late. */
function happenedAt({ kind, case: { execution } }: TeamEvent): string | null | undefined {
  if (kind === "closed") return execution?.closed_at;
  // A "filled_on" gets no time: filled_at isn't used for a later part.
  return kind === "filled" || kind === "sent" ? execution?.filled_at : undefined;
}

interface Accounts {
  book: Pick<AccountBook, "noteName" | "get">;
  bridge: Pick<BridgeServer, "brokerTimeAt">;
}

function titleOf(kind: Kind, { status, hand }: TeamCase): Phrase {
  if (kind === "sent" && status === "waiting_entry") return "Tim: order {symbol} terpasang, menunggu harga";
  // Holds the waiting lot, so zero or none left means the entry is full.
  const isPart = (kind === "filled" || kind === "filled_on") && hand.waiting;
  return isPart ? "Tim: entry {symbol} terisi sebagian" : TITLES[kind];
}

export function teamNote(event: TeamEvent, { book, bridge }: Accounts): DesktopNote {
  const { kind, case: about } = event;
  const { summary } = about;
  const account = book.noteName(about.account);
  const text = kind === "closed" ? resultText(about, book.get(about.account)?.last?.currency) : (event.text ?? "");
  const symbol = account ? `${about.symbol} (${account})` : about.symbol;
  const hasOrder = kind === "sent" || kind === "filled" || kind === "filled_on";
  const ai = kind === "taken_over" && about.hand.taken_by;
  const title = ai
    ? t("Tim: {ai} mengambil alih {symbol}", { ai: senderText(ai, getLang()), symbol })
    : t(titleOf(kind, about), { symbol });
  // Kinds in WITH_SUMMARY ignore the event's own text, even when the case has no summary.
  const told = WITH_SUMMARY.includes(kind) ? (summary ?? "") : text;
  const body = hasOrder ? `${orderText(about, kind)} ${told}`.trim() : told;
  const note = { title, body, route: `tim:${about.id}`, account: about.account };
  const at = happenedAt(event);
  const brokerTime = (ms: number) => bridge.brokerTimeAt(about.account, ms);
  // Both times go through the same account's broker clock, so they can be compared.
  return at ? dated(note, [{ time: brokerTime(Date.parse(at)) }], { brokerTime: brokerTime(Date.now()) }) : note;
}
