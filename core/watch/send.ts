import { errorText } from "../../shared/error-text.ts";
import {
  because,
  isFor,
  isOfLimits,
  reasonsOf,
  refuse,
  refusedFor,
  toUser,
  userWords,
} from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { Watch, WatchFinding } from "../../shared/watch.ts";
import { RETCODE_INVALID_EXPIRATION, retcodeOf } from "../bridge/no-answer.ts";
import { LineError, persistence } from "../broker/line.ts";
import { going, sleptSince } from "../call/call.ts";
import { daysSince, findOrder, foundTickets } from "../desks/find-order.ts";
import { sendNoted } from "../desks/send-noted.ts";
import { priceText } from "../report/page/format.ts";
import type { ConfirmResult } from "../risk/confirm.ts";
import { answerLost } from "../risk/fate.ts";
import { addWarnings, noteFilled } from "../risk/filled.ts";
import { noteFound } from "../risk/found-again.ts";
import { ownMagics } from "../risk/magic.ts";
import { ct } from "../text/ct.ts";
import { endedByPrice } from "./care.ts";
import {
  asWatch,
  type Books,
  changedMeanwhile,
  type Ending,
  endFinding,
  isFoundAgain,
  isOverdue,
  type Job,
  limitReached,
  type Yes,
} from "./job.ts";
import { leftByPrice, orderComment, orderFor, orderText, placedText, type SizedOrder } from "./order.ts";

const refused = (text: string): Ending => ({ status: "refused", text });
const skipped = (text: string): Ending => ({ status: "skipped", text });

/** For the gate. */
const ended = (ending: Ending | undefined) => ending && because("finding_refused", { why: ending.text });

export const unreadable = (error: unknown) => ct("Harga atau akun tidak bisa dibaca: {why}", { why: userWords(error) });

/**
 * The watch, if it still sends what it finds, or has the team send it (`entry`). What the user decided to send is sent
 * however the watch is set by now.
 */
export function sender(
  { watches }: Books,
  finding: WatchFinding,
  byUser: boolean,
  entry: "auto" | "team" = "auto",
): Watch | Ending {
  const watch = watches.get(finding.watch_id);
  if (!watch) return skipped(ct("Pantauan ini sudah dihapus."));
  if (byUser) return watch;
  if (!watch.enabled) return skipped(ct("Pantauan ini mati, jadi ordernya tidak dikirim."));
  if (watches.isOutdated(finding)) return skipped(changedMeanwhile());
  return watch.config.entry === entry
    ? watch
    : skipped(ct('Pilihan "Saat peluang ditemukan" di pantauan ini sudah diubah.'));
}

export function dayIsFull(job: Job, { watch_id }: WatchFinding): Ending | undefined {
  const watch = job.watches.get(watch_id);
  const n = watch && limitReached(job, watch, job.guard.mode);
  return n
    ? skipped(ct("Batas {n} entry sehari untuk pantauan ini sudah tercapai. Hari baru mulai pukul 00.00 WIB.", { n }))
    : undefined;
}

/** Throws when the prices or the account can't be read. */
export async function prepare(job: Job, finding: WatchFinding, byUser: boolean): Promise<SizedOrder | Ending> {
  const watch = sender(job, finding, byUser);
  if ("text" in watch) return watch;
  if (isOverdue(job, finding)) return { status: "expired", text: ct("Masa berlaku peluang ini sudah habis.") };
  const full = dayIsFull(job, finding);
  if (full) return full;
  if (!byUser && isFoundAgain(job, finding)) {
    const text = ct(
      "Saat putaran ini dimulai, order {side} {symbol} dari putaran sebelumnya belum selesai dikirim. Agar tidak dobel, yang ini tidak dikirim.",
      { side: finding.side.toUpperCase(), symbol: finding.symbol },
    );
    return skipped(text);
  }
  if (watch.config.exits === "manual" && watch.config.sizing.mode !== "lot") {
    return refused(
      ct("Tanpa stop loss, lot tidak bisa dihitung dari persen risiko. Pakai lot tetap di pengaturan pantauan."),
    );
  }
  const sized = await orderFor(job, watch, finding, byUser);
  // The reads took time, and the user may have stopped the watch meanwhile.
  const still = sender(job, finding, byUser);
  return "text" in still ? still : sized;
}

/**
 * Sends a finding that was claimed as "sending", once. After its order may have left, the finding keeps that status
 * until it is known what the broker did.
 */
export async function sendClaimed(job: Job, finding: WatchFinding): Promise<void> {
  let whyNot = unreadable;
  const revoked = () => {
    const watch = sender(job, finding, false);
    return "text" in watch ? ended(watch) : undefined;
  };
  /** The terminal may have taken long to check the order. */
  const takenOver = async () => ended(leftByPrice(finding, await job.broker.checked.getSymbolInfo(finding.symbol)));
  const attempt = async () => {
    whyNot = unreadable;
    const sized = await prepare(job, finding, false);
    if ("text" in sized) return sized;
    if (sized.asksFirst) return { asksFirst: sized.asksFirst };
    whyNot = (error) => refusalText(error, finding);
    // What its user sends by themselves doesn't wait for this.
    await job.guard.opts.pauseIfOlder?.();
    const order = { ...sized.order, unread: sized.order.volume, wrong_at: finding.sl };
    const send = () => sendSized(job, finding, sized, () => job.guard.previewOpen(order));
    return { sized, answer: await going({ revoked, takenOver }, send) };
  };
  /** While the terminal checked it, the price may have left the one from which its lot was worked out. */
  const resized = () =>
    attempt().catch((error) => {
      if (!refusedFor(error, "price_left_risk")) throw error;
      return attempt();
    });
  const persist = persistence(job.broker, job.lostMs);
  const sent = await persist(resized).catch((error) => refused(sleptSince() ? slept() : whyNot(error).slice(0, 380)));
  if ("text" in sent) endFinding(job, finding, "sending", sent);
  else if (sent.asksFirst !== undefined) job.watches.findings.askFirst(finding.id, "sending", sent.asksFirst);
  else await conclude(job, finding, sent.sized, sent.answer);
}

/**
 * Sends the order of a finding that was claimed as "sending", as its user was shown it. If nothing has left it throws, and
 * the finding waits again: its user can mend what was in the way.
 */
export async function sendShown(job: Job, finding: WatchFinding, shown: SizedOrder, yes: Yes) {
  const { findings } = job.watches;
  const { id } = finding;
  /** It may have been void for some seconds, or for as long as its user read the slip. */
  const takenOver = async () => ended(await endedByPrice(job, finding));
  const send = () => sendSized(job, finding, shown, async () => yes);
  const answer = await going({ takenOver }, send).catch((error) => {
    findings.claimFinding(id, "sending", "waiting");
    job.changed();
    throw error;
  });
  await conclude(job, finding, shown, answer);
  const { status, status_note, ticket } = findings.get(id) ?? finding;
  if (status === "refused") throw refuse("finding_refused", { why: status_note ?? "" });
  if (answer) return answer;
  if (!ticket) throw answerLost(new LineError(), job.guard.opts.accountAmongOthers?.());
  return { mode: job.guard.mode, executed: true, fate: "sent", result: { order: ticket } } satisfies ConfirmResult;
}

function sendSized(
  job: Job,
  { id, watch_id }: WatchFinding,
  { order, size, serverTime }: SizedOrder,
  preview: () => Promise<Yes>,
) {
  const note = (left?: Parameters<typeof job.watches.findings.setFindingSize>[1]) => {
    job.watches.findings.setFindingSize(id, left);
    // The finding's card tells by this whether its order may have left.
    job.changed();
  };
  const books = {
    leaving: () => note({ lot: order.volume, size, serverTime, now: job.now() }),
    stayed: () => note(),
  };
  return sendNoted(books, () => asWatch(job, watch_id, preview));
}

/** Notes what became of an order that may have left. Without an answer the broker is asked. */
async function conclude(job: Job, finding: WatchFinding, { order, size, cutNote }: SizedOrder, answer?: ConfirmResult) {
  const { watches, tell } = job;
  const { id, watch_id } = finding;
  const what = orderText(finding, order.volume);
  if (answer?.executed === false) {
    const note = `${ct("Simulasi (DRY_RUN): {what} tidak dikirim.", { what })} ${cutNote}`.trim();
    watches.findings.claimFinding(id, "sending", "dry_run", { note });
    return tell("simulated", { watch_id, finding: id }, note);
  }
  const manual = size === null;
  const ticket = answer?.result.order;
  const found = ticket
    ? { ticket, why: await noteFilled(job.guard, [{ reply: answer.result, order }]) }
    : await lookFor(job, finding, manual, order.worst_price);
  if (!found) return;
  if (!found.ticket) {
    const unnumbered = ct("Broker menjawab tanpa nomor order dan ordernya tidak terlihat di MT5: {what}.", { what });
    return notSent(job, finding, answer ? unnumbered : lostAndAbsent(what));
  }
  if (answer) addWarnings(answer.result, found.why);
  const text = sentText(finding, what, manual, found.why, cutNote);
  book(job, finding, found.ticket, text);
  tell("sent", { watch_id, finding: id }, text);
}

/** Settles a finding that was left under way, by a line that didn't come back in time or by the program's end. */
export async function resume(job: Job, finding: WatchFinding): Promise<void> {
  const { id, watch_id, status, lot, size, status_note } = finding;
  if (status === "new" && !job.watches.findings.claimFinding(id, "new", "sending")) return;
  const manual = lot !== null && size === null;
  const found = await lookFor(job, finding, manual);
  if (!found) return;
  const { ticket, why } = found;
  // The user was told that the order's fate is unknown: now tell what became of it.
  if (status_note !== null && lot !== null) {
    const what = orderText(finding, lot);
    if (!ticket) return notSent(job, finding, lostAndAbsent(what));
    const text = sentText(finding, what, manual, why);
    book(job, finding, ticket, text);
    return job.tell("sent", { watch_id, finding: id }, text);
  }
  if (ticket) {
    const text = ct("Order terkirim tepat sebelum aplikasi ditutup (tiket {ticket}).", { ticket });
    book(job, finding, ticket, [text, ...why.map(toUser)].join(" "));
  } else {
    const note =
      lot === null
        ? ct("Aplikasi ditutup saat peluang ini diproses. Order untuk peluang ini tidak ada di MT5.")
        : ct("Aplikasi ditutup saat order ini dikirim; ordernya tidak ada di MT5.");
    job.watches.findings.setFindingSize(id);
    job.watches.findings.claimFinding(id, "sending", "refused", { note });
  }
  job.changed();
}

/** Answers nothing while the broker can't be asked; the finding then says so, once. `why`: what its user must know. */
async function lookFor(
  job: Job,
  finding: WatchFinding,
  manual: boolean,
  worst?: number,
): Promise<{ ticket?: number; why: readonly Reason[] } | undefined> {
  const { id, watch_id, symbol, created_at } = finding;
  const { findings } = job.watches;
  const mark = orderComment(finding);
  const days = daysSince(created_at, job.now());
  const found = await findOrder(job.broker, {
    symbol,
    comment: mark,
    magics: () => ownMagics(job.guard),
    days,
    since: findings.leftAfter(id),
    pauseMs: job.lostMs,
  });
  if (found) return { ticket: foundTickets(found).at(0), why: await noteFound(job.guard, found, worst) };
  if (finding.status_note !== null) return undefined;
  const text = ct(
    manual
      ? "Sambungan ke MT5 putus saat order dikirim dan belum pulih. Periksa MT5: bila ada order berkomentar {mark}, ia tanpa SL dan tidak dicatat pantauan."
      : "Sambungan ke MT5 putus saat order dikirim dan belum pulih. Periksa MT5: bila ada order berkomentar {mark}, ia punya SL tetapi tidak diurus pantauan.",
    { mark },
  );
  findings.noteFinding(id, text);
  job.tell("unsure", { watch_id, finding: id }, text);
  return undefined;
}

function book({ watches, now }: Job, finding: WatchFinding, ticket: number, note: string): void {
  watches.together(() => {
    // As it left: with its size, if it has a stop.
    watches.tickets.addTicket(watches.findings.get(finding.id) ?? finding, ticket, now());
    watches.findings.claimFinding(finding.id, "sending", "sent", { note, ticket });
  });
}

function notSent(job: Job, finding: WatchFinding, text: string): void {
  job.watches.findings.setFindingSize(finding.id);
  endFinding(job, finding, "sending", refused(text));
}

/** What the terminal or the broker refuses is no limit of the user's. */
function refusalText(error: unknown, { symbol }: WatchFinding): string {
  if (retcodeOf(errorText(error)) === RETCODE_INVALID_EXPIRATION) {
    return ct(
      'Tidak dikirim: broker tidak menerima masa berlaku pada order {symbol}. Tanpa masa berlaku, order bisa tertinggal di broker saat aplikasi tertutup. Minta entry di harga pasar di kolom "Yang dicari", atau pasang order ini sendiri.',
      { symbol },
    );
  }
  const why = userWords(error);
  return isOfLimits(reasonsOf(error))
    ? ct("Tidak dikirim, ditolak penjaga risiko: {why} Batas ini diatur di Pengaturan > Order dan risiko.", { why })
    : ct("Order tidak terkirim: {why}", { why });
}

const slept = () => ct("Komputer tidur saat order ini diproses, jadi order tidak dikirim.");
const lostAndAbsent = (what: string) => ct("MT5 tidak menjawab, dan ordernya tidak ada di MT5: {what}.", { what });

/** `why`: what its user must know of the position. */
function sentText(finding: WatchFinding, what: string, manual: boolean, why: readonly Reason[], cutNote = ""): string {
  const { order_type, entry: price = 0, sl } = finding;
  const opened = () => {
    if (manual) return ct("{what} dibuka tanpa SL dan TP (keluar manual).", { what });
    return isFor(why, "opened_without_stop", "closed_past_level")
      ? ct("{what} dibuka.", { what })
      : ct("{what} dibuka, SL {sl}.", { what, sl: priceText(sl) });
  };
  const text = order_type === "market" ? opened() : placedText(what, manual, { filled: false, price, sl });
  return [text, cutNote, ...why.map(toUser)].filter(Boolean).join(" ");
}
