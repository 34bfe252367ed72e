import { NOISE } from "../../core/analysis/round.ts";
import type { TradeReply } from "../../core/bridge/records.ts";
import { t } from "../../shared/i18n/t.ts";
import type { ConfirmResult, TradePreview } from "../../shared/orders.ts";
import { isFor, toUser } from "../../shared/refusals/refusals.ts";
import type { Reason } from "../../shared/refusals/wording.ts";
import type { IpcResult } from "../../shared/result.ts";
import type { ExecutionMode } from "../../shared/status.ts";
import { windowApi } from "../base/api.ts";
import { callTool } from "../base/data/call-tool.ts";
import type { CallTool } from "../base/data/tools.ts";
import { problemLine } from "../base/errors.ts";
import { lotText } from "../base/format.ts";
import { executionMode } from "../base/state/execution-mode.ts";
import { store } from "../base/state/store.ts";
import { awaitAnswer } from "../base/widgets/single-press.ts";
import { closedPosition, turnedRound } from "../slip/preview.ts";
import { ask, confirm } from "../slip/without-slip.ts";
import { gridRestNotes } from "./grid-rest.ts";
import { noteOwnClose } from "./moved-rows.ts";
import {
  closedAt,
  closeKindText,
  type FactsOf,
  type ListedPosition,
  receiptRowOf,
  withSwap,
} from "./position-rules.ts";
import { closingBegins, correctNote, pushCloseReceipt, type ReceiptRow } from "./receipts.ts";
import { reopeningNotes, stillWaitingOn } from "./still-waiting.ts";

/** What came of a close action. */
export interface CloseOutcome {
  /** Of each position that closed. */
  rows: ReceiptRow[];
  /** How many closes the broker only checked, in simulation. */
  validated: number;
  /** What was skipped, refused or left open. */
  notes: string[];
  /** Those that should have closed and haven't, as far as is known. */
  open: number[];
  /** Those among them whose close was surely not sent. */
  refused?: readonly number[];
}

export interface CloseOutside {
  call: CallTool;
  now(): number;
  sleep(ms: number): Promise<void>;
  /** Tells what a press is to close. If the page or the program ends meanwhile, the next one says what is still open. */
  underWay: typeof windowApi.closing;
  /** Hears what became of the closes whose answers were lost. */
  onKnown: typeof windowApi.onSlipAnswered;
}

export const PAGE: CloseOutside = {
  call: callTool,
  now: Date.now,
  sleep: (ms) => new Promise((done) => setTimeout(done, ms)),
  underWay: (...press) => windowApi.closing(...press),
  onKnown: (listener) => windowApi.onSlipAnswered(listener),
};

interface Closed {
  ok: true;
  /** False when the broker only checked it, in simulation. */
  executed: boolean;
  price: number | undefined;
  /** How many lots were to be closed, and how many were; nothing when it can't be told. */
  asked: number | undefined;
  lots: number | undefined;
  /** The price that its lots were opened at. */
  opened: number | undefined;
  deal: number | undefined;
  text: string;
  /** It went through, but could not be written down. */
  unwritten: string | undefined;
  /** What else it closes. */
  alsoCloses: readonly string[];
  /** What may open it again. */
  mayReopen: readonly string[];
  /** Where it went out in parts, and one was refused; or where more of its order has filled since. */
  restStays: readonly string[];
}

/** `sent` and `skipped`: where the expert has looked at the profit itself. */
interface Reply extends Pick<TradeReply, "fill_price" | "filled_volume" | "deal" | "why"> {
  price?: number;
  sent?: unknown;
  skipped?: unknown;
}

/** One of those that the expert has closed together. */
export interface Sent {
  ticket: number;
  /** Of what was closed, without its swap. */
  profit?: number;
  price?: number;
  /** Where the broker has closed only a part of it: its lots, and one of the deals. */
  filled_volume?: number;
  deal?: number;
  /** Where its order has filled further since: the lots that are open now. */
  filled_again?: number;
}

const LOOK_MS = 400;
/** An answer usually comes sooner. */
export const LATE_MS = 2000;
/** How long to look on after an answer was lost: the terminal may be back in a moment. */
const LOST_MS = 6000;

export async function openPositions(account: string, outside: CloseOutside) {
  const answer = await ask(outside.call("get_positions", { account }));
  return answer.ok
    ? new Map(answer.data.positions.map((position) => [position.ticket, withSwap(position)]))
    : undefined;
}

/**
 * Sends a close. When the broker's answer is late or lost, it is enough that none of the positions is open, unless a part of one
 * was left: another close may have taken that. `closing`: with the lots that they held right before. `mode`: as its user pressed.
 */
export async function confirmOrGone<Reply extends object>(
  preview: TradePreview,
  closing: readonly { ticket: number; volume?: number }[],
  { account, mode }: { account: string; mode?: ExecutionMode },
  outside: CloseOutside,
  onLook?: (open: ReadonlyMap<number, ListedPosition>) => void,
) {
  let end = Number.POSITIVE_INFINITY;
  const answered = confirm<Partial<Reply>>(outside, preview, mode).then((answer) => {
    end = !answer.ok && answer.unsure ? outside.now() + LOST_MS : Number.NEGATIVE_INFINITY;
    return answer;
  });
  if (preview.mode !== "LIVE") return answered;
  const gone = async (): ReturnType<typeof confirm<Partial<Reply>>> => {
    await outside.sleep(LATE_MS);
    let hadRest = false;
    while (outside.now() < end) {
      const open = await openPositions(account, outside);
      if (open && !closing.some(({ ticket }) => open.has(ticket))) {
        return hadRest ? answered : { ok: true, data: { mode: "LIVE", executed: true, result: {} } };
      }
      hadRest ||= closing.some(({ ticket, volume = 0 }) => (open?.get(ticket)?.volume ?? volume) < volume - NOISE);
      if (open) onLook?.(open);
      await outside.sleep(LOOK_MS);
    }
    return answered;
  };
  const looked = gone();
  return Promise.race([answered.then((answer) => (!answer.ok && answer.unsure ? looked : answer)), looked]);
}

/** Its stop, its target or somebody in MT5 was faster: nothing has failed. */
const isGone = ({ why }: { why?: readonly Reason[] }): boolean =>
  isFor(why, "position_gone", "ea_position_gone", "positions_gone");

/**
 * Nothing was closed, since others have added to a position or turned it round right after its preview. A new preview tells
 * which: one closes with all that it holds by then, the other stays open.
 */
export const hasChanged = ({ why }: { why?: readonly Reason[] }): boolean =>
  isFor(why, "position_turned", "position_grown");

const alreadyClosed = (ticket: number) =>
  ({ ok: false, gone: true, text: t("Sudah tertutup sebelumnya: {tickets}.", { tickets: `#${ticket}` }) }) as const;

/**
 * The program looks what became of a close whose answer was lost: what a receipt says of that gives way to what it finds.
 * `told`: in words, and the positions that those tell as closed.
 */
export function correctOnceKnown(
  { confirm_token }: TradePreview,
  unsure: string,
  told: (known: IpcResult) => readonly [text: string, closed?: readonly number[]],
  outside: CloseOutside,
): void {
  const stop = outside.onKnown((token, known) => {
    if (token !== confirm_token) return;
    stop();
    const [text, closed] = told(known);
    void correctNote(unsure, text, known.ok, closed);
  });
}

const profitless = (ticket: number) => ({
  ok: false as const,
  text: t("Posisi #{ticket} masih terbuka: sudah tidak untung. Tekan TUTUP kalau tetap mau ditutup.", { ticket }),
});

/**
 * Of a profit that is to be taken the expert makes sure itself, in the moment in which it closes: the price may turn while the
 * request is on its way. None where it can't. It goes by the price alone, and would pass over a gain that is all swap.
 */
async function previewTake({ ticket, profit, countedSwap = 0 }: SeenPosition, account: string, { call }: CloseOutside) {
  if (profit <= countedSwap) return undefined;
  const preview = await ask(call("preview_close_positions", { tickets: [ticket], only_profit: true, account }));
  return !preview.ok && isFor(preview.why, "closing_many_needs_ea") ? undefined : preview;
}

/** What the expert has answered of the one position whose profit it was to take. */
function takenOf({ sent, skipped }: Reply): Partial<Sent> & { reason?: string } {
  const [one] = [sent, skipped].flatMap((list) => (Array.isArray(list) ? list : []));
  return one ?? {};
}

/** Why the broker has closed none of some that it was to close together. */
export const refusalsIn = ({ why = [] }: Pick<Reply, "why">): string[] =>
  why.filter((one) => isFor([one], "closes_refused")).map(toUser);

function untaken(ticket: number, reason: string, result: Reply) {
  if (reason === "refused") return { ok: false, text: refusalsIn(result).join(" ") } as const;
  if (reason === "gone") return alreadyClosed(ticket);
  if (reason === "not_profit") return profitless(ticket);
  const why =
    reason === "open"
      ? t("{n} belum tertutup: broker belum menjawab atau menolak. Lihat tab Posisi.", { n: 1 })
      : reason;
  return { ok: false, text: why } as const;
}

/** The mode isn't that of the press any more. */
const OTHER_MODE = ["mode_changed", "simulation_ended", "simulation_began"] as const;

/** What its user has pressed, for each of the positions that it closes. */
interface ClosePress {
  onlyProfit?: boolean;
  /** As they pressed: what was begun in one mode never goes on in the other. */
  mode?: ExecutionMode;
}

type SeenPosition = Pick<ListedPosition, "ticket" | "type" | "profit" | "countedSwap">;

/**
 * Closes one position of this account without asking, with all that it holds by now. One that was turned round since its user
 * has `seen` it stays open, and so does one that is no longer in profit, where they have pressed to take that.
 */
export async function closePositionNow(
  seen: SeenPosition,
  account: string,
  outside = PAGE,
  press: ClosePress = {},
): Promise<Closed | { ok: false; text: string; gone?: true; otherMode?: boolean; mayReopen?: readonly string[] }> {
  const { ticket } = seen;
  const { onlyProfit = false, mode } = press;
  noteOwnClose(ticket);
  const preview =
    (onlyProfit && (await previewTake(seen, account, outside))) ||
    (await ask(outside.call("preview_close_position", { ticket, account })));
  if (!preview.ok && isGone(preview)) return alreadyClosed(ticket);
  if (!preview.ok && isFor(preview.why, "positions_without_profit")) return profitless(ticket);
  if (!preview.ok) return { ok: false, text: `${t("Posisi #{ticket} tidak ditutup.", { ticket })} ${preview.reason}` };
  const { data } = preview;
  const held = "held" in data ? data.held[0] : closedPosition(data);
  const turned = held && turnedRound(ticket, seen.type, held.side);
  if (turned) return { ok: false, text: toUser(turned) };
  if (onlyProfit && data.estimated_result <= 0) return profitless(ticket);
  const answer = await confirmOrGone<Reply>(data, [{ ...held, ticket }], { account, mode }, outside);
  if (!answer.ok && isGone(answer)) return alreadyClosed(ticket);
  if (!answer.ok && isFor(answer.why, "positions_without_profit")) return profitless(ticket);
  if (!answer.ok && hasChanged(answer)) return closePositionNow(seen, account, outside, press);
  if (!answer.ok && answer.unsure) {
    const text = t("MT5 tidak menjawab. Posisi #{ticket} MUNGKIN sudah ditutup: periksa daftar posisi.", { ticket });
    const told = (known: IpcResult): [string, number[]?] => {
      if (!known.ok) return [problemLine(known)];
      const { result } = known.data as ConfirmResult<Reply>;
      const { reason } = takenOf(result);
      if (reason) return [untaken(ticket, reason, result).text];
      const part = result.why?.find(({ code }) => code === "closed_in_part");
      return part ? [toUser(part)] : [t("Posisi #{ticket} ditutup.", { ticket }), [ticket]];
    };
    correctOnceKnown(data, text, told, outside);
    return { ok: false, text, mayReopen: reopeningNotes(data) };
  }
  if (!answer.ok) {
    const text = `${t("Posisi #{ticket} gagal ditutup.", { ticket })} ${answer.reason}`;
    return { ok: false, text, otherMode: isFor(answer.why, ...OTHER_MODE) };
  }
  const { executed, result, audit_error: unwritten } = answer.data;
  const what = executed
    ? "Posisi #{ticket} ditutup."
    : "Mode simulasi: penutupan posisi #{ticket} divalidasi broker, tidak dikirim.";
  const { reason, ...taken } = takenOf(result);
  if (reason) return untaken(ticket, reason, result);
  const { price = result.fill_price, filled_volume: lots, deal } = { ...result, ...taken };
  return {
    ok: true,
    executed,
    price,
    asked: "held" in data ? data.held[0]?.volume : data.volume,
    opened: "held" in data ? undefined : data.opened_at,
    lots,
    deal,
    text: t(what, { ticket }),
    unwritten,
    alsoCloses: executed ? gridRestNotes(data) : [],
    mayReopen: reopeningNotes(data),
    restStays: (result.why ?? []).filter((one) => isFor([one], "rest_not_closed", "filled_again")).map(toUser),
  };
}

/** The broker has closed only so many lots of it. */
export const partText = ({ ticket, volume }: Pick<ListedPosition, "ticket" | "volume">, lots: number): string =>
  t("Posisi #{ticket} hanya ditutup {lots} dari {volume} lot.", {
    ticket,
    lots: lotText(lots),
    volume: lotText(volume),
  });

export async function closeOneForReceipt(
  position: ListedPosition,
  factsOf: FactsOf,
  account: string,
  outside = PAGE,
  seen = position,
  press: ClosePress = {},
): Promise<CloseOutcome & { closed: boolean; mayReopen?: readonly string[]; otherMode?: boolean }> {
  const answer = await closePositionNow(seen, account, outside, press);
  const { ticket } = position;
  if (!answer.ok) {
    const { text, gone, otherMode, mayReopen } = answer;
    const open = gone ? [] : [ticket];
    return { closed: false, rows: [], validated: 0, notes: [text], open, otherMode, mayReopen };
  }
  const notes = [...answer.alsoCloses, ...(answer.unwritten ? [answer.unwritten] : [])];
  if (!answer.executed) return { closed: false, rows: [], validated: 1, notes, open: [] };
  // The list may not know yet that a part was closed in MT5 a moment ago, or that something was added.
  const { price, deal, asked: volume = position.volume, lots = volume, opened: open = position.price_open } = answer;
  const closed = lots >= volume;
  if (!closed) notes.push(partText({ ticket, volume }, lots));
  notes.push(...answer.restStays);
  return {
    closed,
    mayReopen: answer.mayReopen,
    rows: [
      {
        ...receiptRowOf(closedAt(price, position), factsOf, price, lots === position.volume ? undefined : lots),
        open,
        deal,
      },
    ],
    validated: 0,
    notes,
    open: closed ? [] : [ticket],
  };
}

/** For the beginning of a press; answers what to call once all of it is through. */
export function noteCloses(account: string, tickets: readonly number[], { underWay }: CloseOutside): () => void {
  const press = crypto.randomUUID();
  closingBegins(account, tickets);
  underWay(account, press, tickets);
  return () => underWay(account, press, []);
}

/** The positions whose own close is out, wherever it was pressed. Each waits for its answer alone. */
export const closingNow = store<ReadonlySet<string>>(new Set());

export const closingKey = (account: string | undefined, ticket: number): string => `${account} ${ticket}`;

/**
 * Closes one position and shows its receipt. Answers whether it is closed; not for a press while its close is out.
 * `onlyProfit`: the pressed button read TAKE CUAN.
 */
export async function closeWithReceipt(
  position: ListedPosition,
  factsOf: FactsOf,
  account: string,
  onlyProfit = false,
  outside = PAGE,
): Promise<boolean> {
  const key = closingKey(account, position.ticket);
  if (closingNow.get().has(key)) return false;
  closingNow.update((keys) => new Set(keys).add(key));
  const answered = awaitAnswer();
  const begun = outside.now();
  const press = { onlyProfit, mode: executionMode() };
  const isThrough = noteCloses(account, [position.ticket], outside);
  try {
    const {
      closed,
      mayReopen = [],
      ...outcome
    } = await closeOneForReceipt(position, factsOf, account, outside, position, press);
    const onceClosed = async () => [...mayReopen, ...(await stillWaitingOn([position], account, outside))];
    if (closed) outcome.notes.push(...(await onceClosed()));
    pushCloseReceipt({ kind: closeKindText(position), account, begun, asked: 1, ...outcome, onceClosed });
    return closed;
  } finally {
    answered();
    isThrough();
    closingNow.update((keys) => new Set([...keys].filter((one) => one !== key)));
  }
}
