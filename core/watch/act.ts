import { because, isFor, isOfLimits, reasonsOf, userWords } from "../../shared/refusals/refusals.ts";
import { fateOf } from "../../shared/result.ts";
import type { WatchAction, WatchTicket } from "../../shared/watch.ts";
import type { TradeReply } from "../bridge/records.ts";
import { persistence } from "../broker/line.ts";
import { going } from "../call/call.ts";
import { lookUntil } from "../desks/looks.ts";
import { sentences, signed } from "../report/page/format.ts";
import { noteFilled } from "../risk/filled.ts";
import { ct } from "../text/ct.ts";
import { type Looks, lookAfter, noteShown, settle, withRuledStop } from "./care.ts";
import { asWatch, type Books, changedMeanwhile, holds, type Job, readHeld, type WatchEvent } from "./job.ts";
import { unreadable } from "./send.ts";
import { type Step, stepFor } from "./steps.ts";

function end(books: Books, row: WatchAction, status: WatchAction["status"], kind: WatchEvent["kind"], text: string) {
  if (books.watches.actions.claimAction(row.id, status, text)) books.tell(kind, row, text);
}

export function refuseAction(books: Books, row: WatchAction, why: string): void {
  const text = ct("Tindakan AI atas tiket {ticket} tidak dijalankan: {why}", { ticket: row.action.ticket, why });
  end(books, row, "refused", "action_refused", text);
}

export function unsureAction(books: Books, row: WatchAction): void {
  const { ticket } = row.action;
  const text = ct("Tidak diketahui apakah tindakan AI atas tiket {ticket} sampai di broker. Periksa MT5.", { ticket });
  end(books, row, "unknown", "unsure", text);
}

/** The ticket, if the action's watch may touch it; otherwise why not. */
export function ownTicket({ watches }: Books, row: WatchAction): WatchTicket | string {
  const { watch_id, action } = row;
  const watch = watches.get(watch_id);
  if (!watch) return ct("Pantauan ini sudah dihapus.");
  if (!watch.enabled) return ct("Pantauan ini mati.");
  if (watches.isOutdated(row)) return changedMeanwhile();
  if (!watch.config.manage) return ct("Pantauan ini tidak diizinkan mengurus posisi.");
  if (watch.config.exits === "manual") return ct("Pantauan ini keluar manual: Anda sendiri yang menutup posisinya.");
  const own = watches.tickets.openOf(watch_id).find(({ ticket }) => ticket === action.ticket);
  return own ?? ct("Tiket ini bukan milik pantauan ini atau sudah tertutup.");
}

/** What the terminal or the broker refuses is no limit of the user's. */
function refusalText(error: unknown): string {
  const why = userWords(error);
  return isOfLimits(reasonsOf(error)) ? ct("ditolak penjaga risiko: {why}", { why }) : why;
}

/** The step that the action comes to as things stand now; otherwise why it isn't done. */
async function stepNow(job: Job, row: WatchAction): Promise<Step | string> {
  const own = ownTicket(job, row);
  if (typeof own === "string") return own;
  const held = await readHeld(job.broker);
  return stepFor(job, await withRuledStop(job, own, held), row.action, held);
}

/** Carries out one action, once. */
export async function act(job: Job, row: WatchAction, looks: Looks): Promise<void> {
  let whyNot = unreadable;
  /** The checks take time, in which the user may switch the watch off or move the stop. */
  const takenOver = async () => {
    const step = await stepNow(job, row);
    return typeof step === "string" ? because("action_refused", { why: step }) : undefined;
  };
  const attempt = async () => {
    whyNot = unreadable;
    const step = await stepNow(job, row);
    if (typeof step === "string") return step;
    whyNot = refusalText;
    const answer = await going({ takenOver }, () => asWatch(job, row.watch_id, step.preview)).catch((error) => {
      if (fateOf(error) === "refused") throw error;
    });
    return { step, answer };
  };
  const persist = persistence(job.broker, job.lostMs);
  const sent = await persist(attempt).catch((error) => whyNot(error).slice(0, 320));
  if (typeof sent === "string") return refuseAction(job, row, sent);

  const { step, answer } = sent;
  if (answer?.executed === false) {
    const text = ct("Simulasi (DRY_RUN), tidak dijalankan: {what}", { what: step.text });
    return end(job, row, "dry_run", "action_simulated", text);
  }
  const done = answer ? true : await wasDone(job, step);
  if (done === undefined) return unsureAction(job, row);
  if (!done) return refuseAction(job, row, ct("MT5 tidak menjawab, dan tindakan itu tidak terlihat di MT5."));
  const { closes, closed } = step;
  const why = answer && closes ? await noteFilled(job.guard, [{ reply: answer.result, closes }]) : [];
  const result = await resultText(job, answer?.result);
  if (closed && isFor(why, "closed_in_part")) {
    end(job, row, "done", "closed_in_part", closed(result, answer?.result.filled_volume ?? 0));
  } else {
    step.after?.();
    end(job, row, "done", step.kind, closed?.(result) ?? step.text);
  }
  // Update the ticket's card now: the next regular look would come too late for its reader.
  const own = ownTicket(job, row);
  const update = async () => {
    if (typeof own === "string") return settle(job);
    const held = await readHeld(job.broker);
    // It may have closed before anybody could see it changed.
    if (step.leaves && !holds(held, own.ticket)) noteShown(job, own, step.leaves);
    else await lookAfter(job, own, held, looks);
  };
  await update().catch(() => {});
}

/** What a close has brought after all costs, if its deals tell. */
async function resultText({ broker }: Job, { realized_result: net }: TradeReply = {}): Promise<string> {
  if (net === undefined) return "";
  const account = await broker.getAccount().catch(() => undefined);
  return ` (${sentences(signed(net), account?.currency)})`;
}

/** Whether the broker shows the step done, after its answer was lost; nothing if the last look failed too, or can't tell. */
const wasDone = ({ broker, lostMs }: Job, { shows }: Step): Promise<boolean | undefined> =>
  lookUntil(() => readHeld(broker).then(shows), Boolean, lostMs);
