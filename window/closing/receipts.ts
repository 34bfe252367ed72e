import { closedByBroker, filledWith } from "../../core/analysis/deals.ts";
import { round } from "../../core/analysis/round.ts";
import { sum } from "../../core/analysis/sum.ts";
import { t } from "../../shared/i18n/t.ts";
import { type HistoryDeal, isClosing } from "../account/closed-profit.ts";
import { emit } from "../base/state/events.ts";
import { store } from "../base/state/store.ts";

export interface ReceiptRow {
  ticket: number;
  symbol: string;
  /** The symbol as the screen names it. */
  name: string;
  side: "BUY" | "SELL";
  volume: number;
  open: number;
  /** What the trade returned, else the last price until the history tells. */
  close: number;
  digits: number;
  /** The broker's time. */
  openedAt: string;
  /** The floating profit when it was closed. */
  profit: number;
  /** What of that is swap. */
  swap: number;
  /** One of those that closed it; none where several positions were closed at once. */
  deal?: number;
}

/** What one close action did, or what went wrong with an order whose screen its user has left. */
export interface CloseReport {
  kind: "TAKE CUAN" | "TUTUP" | "TAKE CUANS" | "TUTUP SEMUA" | "ORDER";
  /** The key of the account whose positions they were. */
  account: string;
  /** When the closing began, on this computer's clock: an earlier deal of the same position is none of it. */
  begun: number;
  /** How many positions were meant to be closed. */
  asked: number;
  rows: ReceiptRow[];
  /** How many the broker only checked, in simulation. */
  validated: number;
  /** What went wrong or was left out. */
  notes: string[];
  /** Those that should have closed and haven't: the receipt stays for as long as one of them is open. */
  open?: readonly number[];
  /** Those among them whose close was surely not sent: the card counts those that are open still. */
  refused?: readonly number[];
  /** Where nobody knows yet whether anything has closed: what else its reader must know once it has. */
  onceClosed?: () => Promise<readonly string[]>;
}

export interface CloseReceiptRecord extends CloseReport {
  id: number;
  at: number;
}

/** What the reader calls it; taking a profit has one name in every language. */
export const closeName = (kind: CloseReport["kind"]): string =>
  kind === "TUTUP" || kind === "TUTUP SEMUA" ? t(kind) : kind;

/** How many positions have closed. One of which a part is left hasn't. */
export function closedText({ rows, open = [], asked }: Pick<CloseReport, "rows" | "open" | "asked">): string {
  const n = rows.filter(({ ticket }) => !open.includes(ticket)).length;
  return n === asked ? t("{n} posisi ditutup", { n }) : t("{n} dari {total} posisi ditutup", { n, total: asked });
}

const MOST = 3;

/** Oldest first. */
export const closeReceipts = store<readonly CloseReceiptRecord[]>([]);
let lastId = 0;
/** The last ones that have gone: what one of them said that nobody knew may be known yet. */
let gone: readonly CloseReceiptRecord[] = [];

/** Whether a later report tells of all that this one left open. */
const isOvertaken = (
  { account, open = [] }: CloseReport,
  by: Pick<CloseReport, "account" | "rows" | "open">,
): boolean => {
  const told = [...by.rows.map(({ ticket }) => ticket), ...(by.open ?? [])];
  return open.length > 0 && account === by.account && open.every((ticket) => told.includes(ticket));
};

/** The newest ones. What went wrong gives way after what didn't, and what was left open last. */
function mostRecent(receipts: readonly CloseReceiptRecord[]): readonly CloseReceiptRecord[] {
  if (receipts.length <= MOST) return receipts;
  const settled = receipts.slice(0, -1).filter(({ open = [] }) => open.length === 0);
  const first = settled.find(({ notes }) => notes.length === 0) ?? settled[0] ?? receipts[0];
  return receipts.filter((receipt) => receipt !== first);
}

/** Of what is left open, the later of two closes tells. */
function dropOvertaken(
  by: Pick<CloseReport, "account" | "rows" | "open">,
  isMeant: (earlier: CloseReport) => boolean = () => true,
): void {
  const stays = (earlier: CloseReport) => !isMeant(earlier) || !isOvertaken(earlier, by);
  gone = gone.filter(stays);
  if (!closeReceipts.get().every(stays)) closeReceipts.update((all) => all.filter(stays));
}

/** These are being closed: what went wrong with an earlier try would read as if it were of this one. */
export const closingBegins = (account: string, tickets: readonly number[]): void =>
  dropOvertaken({ account, rows: [], open: tickets });

/** Two closes of the same positions may end at once, as where MT5 was late to answer the first: one receipt has each. */
function withoutTold(report: CloseReport): CloseReport {
  const meanwhile = closeReceipts.get().filter(({ account, at }) => account === report.account && at >= report.begun);
  // Where one of them has closed only a part, the other has closed the rest.
  const isTold = ({ ticket, volume }: ReceiptRow) =>
    !report.open?.includes(ticket) &&
    meanwhile.some(
      ({ rows, open = [] }) =>
        !open.includes(ticket) && rows.some((row) => row.ticket === ticket && row.volume === volume),
    );
  const told = report.rows.filter(isTold);
  if (told.length === 0) return report;
  const tickets = told.map(({ ticket }) => `#${ticket}`).join(", ");
  const notes = [...report.notes, t("Sudah tertutup sebelumnya: {tickets}.", { tickets })];
  return { ...report, rows: report.rows.filter((row) => !told.includes(row)), notes };
}

/** Shows the person what a close did, and has everything that tells closed profit read it again. */
export function pushCloseReceipt(done: CloseReport): void {
  const report = withoutTold(done);
  if (report.rows.length === 0 && report.validated === 0 && report.notes.length === 0) return;
  lastId += 1;
  // The part that one has closed while this was under way is told nowhere else.
  dropOvertaken(report, ({ rows }) => rows.length === 0);
  closeReceipts.set(mostRecent([...closeReceipts.get(), { ...report, id: lastId, at: Date.now() }]));
  if (report.rows.length > 0) emit("zuv:closed");
}

/**
 * What a receipt says that nobody knows gives way to what is known by now. One that its user has put away comes back with
 * that. `hasClosed`: something has closed after all; `closed`: those of which the new note tells that.
 */
export async function correctNote(
  unsure: string,
  known: string,
  hasClosed: boolean,
  closed: readonly number[] = [],
): Promise<void> {
  const isMeant = ({ notes }: CloseReport) => notes.includes(unsure);
  const back = gone.filter(isMeant);
  gone = gone.filter((receipt) => !isMeant(receipt));
  if (back.length > 0) closeReceipts.update((all) => mostRecent([...all, ...back]));
  const corrected = closeReceipts.get().filter(isMeant);
  const correct = (note: string) => (note === unsure ? known : note);
  const isLeft = (ticket: number) => !closed.includes(ticket);
  closeReceipts.update((all) =>
    all.map((receipt) =>
      isMeant(receipt)
        ? { ...receipt, notes: receipt.notes.map(correct), open: receipt.open?.filter(isLeft) }
        : receipt,
    ),
  );
  if (!hasClosed) return;
  for (const { id, onceClosed } of corrected) {
    const more = (await onceClosed?.()) ?? [];
    const withMore = (notes: string[]) => [...new Set([...notes, ...more])];
    closeReceipts.update((all) => all.map((one) => (one.id === id ? { ...one, notes: withMore(one.notes) } : one)));
  }
}

export function dismissCloseReceipt(id: number): void {
  const put = closeReceipts.get().find((receipt) => receipt.id === id);
  if (!put) return;
  gone = mostRecent([...gone, put]);
  closeReceipts.update((all) => all.filter((receipt) => receipt !== put));
}

/**
 * The deals that closed so many lots of a position; none until the history has them. `since` and `until`: broker's time. The
 * latest count: its user may have closed a part in MT5 a moment before.
 */
function closedWith(
  deals: readonly HistoryDeal[],
  { ticket, volume, deal: named }: ReceiptRow,
  [since, until]: readonly [since: number, until: number],
): HistoryDeal[] {
  // What is left of the position may have been closed since.
  if (named) return filledWith(deals, named);
  const own = deals.filter((deal) => {
    const time = Date.parse(deal.time);
    return deal.position_id === ticket && isClosing(deal) && time >= since && time <= until;
  });
  const whole = own.findLast((deal) => Math.abs(deal.volume - volume) < 1e-9);
  if (whole) return [whole];
  const latest: HistoryDeal[] = [];
  let left = volume;
  for (const deal of own.toReversed()) {
    if (left < 1e-9) break;
    left -= deal.volume;
    latest.push(deal);
  }
  return latest;
}

/**
 * Where the broker has given a position another ticket, its deals may have the first one still: the close of as many lots that
 * brought the same, if none of the others is told by it.
 */
function closedAlike(
  deals: readonly HistoryDeal[],
  { symbol, side, volume, profit }: ReceiptRow,
  [since, until]: readonly [since: number, until: number],
  told: ReadonlySet<HistoryDeal>,
): HistoryDeal[] {
  const alike = deals.find((deal) => {
    const time = Date.parse(deal.time);
    const isOfSide = deal.symbol === symbol && deal.type !== side && Math.abs(deal.volume - volume) < 1e-9;
    const isSame = isOfSide && Math.abs(deal.profit + deal.swap - profit) < 0.005;
    return isSame && isClosing(deal) && time >= since && time <= until && !told.has(deal);
  });
  return alike ? [alike] : [];
}

/**
 * What the deals brought in the end, with swap and costs, and what they closed at which price: while the close was on its way,
 * the position's order may have filled further, or on a netting account others may have turned it round.
 */
function settledBy(deals: readonly HistoryDeal[]) {
  if (deals.length === 0) return undefined;
  const volume = sum(deals, (deal) => deal.volume);
  const close = sum(deals, ({ price, volume }) => price * volume) / volume;
  const side = deals[0].type === "BUY" ? "SELL" : "BUY";
  const byBroker = deals.every((deal) => closedByBroker(deal));
  const [profit, swap] = [round(sum(deals, ({ net }) => net)), sum(deals, (deal) => deal.swap)];
  return { profit, swap, volume, close, side, byBroker } as const;
}

interface Share {
  count: number;
  sum: number;
}

export interface ReceiptFigures {
  /** Every row's final result is known; until then the last floating profit stands for it. */
  settled: boolean;
  total: number;
  /** What of the total is swap. */
  swap: number;
  /** The lots of a single position that were closed, at which price, and its side by then. */
  volume?: number;
  close?: number;
  side?: ReceiptRow["side"];
  gains: Share;
  losses: Share;
  /** The positions that had closed at their stop or target before the user's close came. */
  byBroker: readonly number[];
}

/** Deals are told to the second, and the broker's clock is known a little less exactly. */
export const CLOCK_ERROR_MS = 2000;

export function receiptFigures(
  { rows, begun, at }: Pick<CloseReceiptRecord, "rows" | "begun" | "at">,
  deals: readonly HistoryDeal[] | undefined,
  offset: number | undefined,
): ReceiptFigures {
  const during = [begun + (offset ?? 0) - CLOCK_ERROR_MS, at + (offset ?? 0) + CLOCK_ERROR_MS] as const;
  const history = offset === undefined ? [] : (deals ?? []);
  const own = rows.map((row) => closedWith(history, row, during));
  const told = new Set(own.flat());
  const known = rows.map((row, i) => {
    const closes = own[i].length > 0 || row.deal ? own[i] : closedAlike(history, row, during, told);
    for (const deal of closes) told.add(deal);
    return settledBy(closes);
  });
  const values = rows.map(({ profit }, i) => known[i]?.profit ?? profit);
  const share = (part: number[]): Share => ({ count: part.length, sum: part.reduce((sum, value) => sum + value, 0) });
  return {
    settled: rows.length > 0 && known.every((value) => value !== undefined),
    total: share(values).sum,
    swap: rows.reduce((sum, { swap }, i) => sum + (known[i]?.swap ?? swap), 0),
    ...(known.length === 1 && { volume: known[0]?.volume, close: known[0]?.close, side: known[0]?.side }),
    gains: share(values.filter((value) => value > 0)),
    losses: share(values.filter((value) => value <= 0)),
    byBroker: rows.flatMap(({ ticket }, i) => (known[i]?.byBroker ? ticket : [])),
  };
}

function durationParts(ms: number) {
  const all = Math.max(0, Math.floor(ms / 1000));
  return {
    days: Math.floor(all / 86_400),
    hours: Math.floor((all % 86_400) / 3600),
    minutes: Math.floor((all % 3600) / 60),
    seconds: all % 60,
  };
}

/** How long a position was held, in its two largest units at most. */
export function heldTimeText(ms: number): string {
  const { days, hours, minutes, seconds } = durationParts(ms);
  if (days > 0) return t("{d} h {h} j", { d: days, h: hours });
  if (hours > 0) return t("{h} j {m} m", { h: hours, m: minutes });
  return minutes > 0 ? t("{m} m", { m: minutes }) : t("{s} dtk", { s: seconds });
}
