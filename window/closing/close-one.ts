import { t } from "../../shared/i18n/t.ts";
import { callTool } from "../base/data/call-tool.ts";
import type { CallTool } from "../base/data/tools.ts";
import { currentAccountKey } from "../base/state/account-key.ts";
import { ask, confirm } from "../slip/without-slip.ts";
import { closeKindText, type FactsOf, type ListedPosition, receiptRowOf } from "./position-rules.ts";
import { pushCloseReceipt, type ReceiptRow } from "./receipts.ts";

/** What came of a close action. */
export interface CloseOutcome {
  /** Of each position that closed. */
  rows: ReceiptRow[];
  /** How many closes the broker only checked, in simulation. */
  validated: number;
  /** What was skipped, refused or left open. */
  notes: string[];
}

export interface CloseOutside {
  call: CallTool;
  activeAccount(): string | undefined;
  now(): number;
  sleep(ms: number): Promise<void>;
}

export const PAGE: CloseOutside = {
  call: callTool,
  activeAccount: currentAccountKey,
  now: Date.now,
  sleep: (ms) => new Promise((done) => setTimeout(done, ms)),
};

interface Closed {
  ok: true;
  /** False when the broker only checked it, in simulation. */
  executed: boolean;
  price: number | undefined;
  text: string;
  /** It went through, but could not be written down. */
  unwritten: string | undefined;
}

/** Closes one position of this account without asking. */
export async function closePositionNow(
  ticket: number,
  account: string,
  outside = PAGE,
): Promise<Closed | { ok: false; text: string }> {
  const preview = await ask(outside.call("preview_close_position", { ticket, account }));
  if (!preview.ok) return { ok: false, text: `${t("Posisi #{ticket} tidak ditutup.", { ticket })} ${preview.reason}` };
  const answer = await confirm<{ price?: number; fill_price?: number }>(outside, preview.data);
  if (!answer.ok) {
    const what = answer.unsure ? "Posisi #{ticket} mungkin sudah ditutup." : "Posisi #{ticket} gagal ditutup.";
    return { ok: false, text: `${t(what, { ticket })} ${answer.reason}` };
  }
  const { executed, result, audit_error: unwritten } = answer.data;
  const what = executed
    ? "Posisi #{ticket} ditutup."
    : "Mode simulasi: penutupan posisi #{ticket} divalidasi broker, tidak dikirim.";
  return { ok: true, executed, price: result.price ?? result.fill_price, text: t(what, { ticket }), unwritten };
}

export async function closeOneForReceipt(
  position: ListedPosition,
  factsOf: FactsOf,
  account: string,
  outside = PAGE,
): Promise<CloseOutcome> {
  const answer = await closePositionNow(position.ticket, account, outside);
  if (!answer.ok) return { rows: [], validated: 0, notes: [answer.text] };
  const notes = answer.unwritten ? [answer.unwritten] : [];
  if (!answer.executed) return { rows: [], validated: 1, notes };
  return { rows: [receiptRowOf(position, factsOf, answer.price)], validated: 0, notes };
}

/** Closes one position and shows its receipt. Answers whether it is closed. */
export async function closeWithReceipt(position: ListedPosition, factsOf: FactsOf, account: string): Promise<boolean> {
  const begun = Date.now();
  const outcome = await closeOneForReceipt(position, factsOf, account);
  pushCloseReceipt({ kind: closeKindText(position), account, begun, asked: 1, ...outcome });
  return outcome.rows.length > 0;
}
