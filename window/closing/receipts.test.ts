/*
 * Checks which close receipts stay listed, which replace one another, and how their estimates give
 * way to the history's figures. The first half pushes reports into a list that outlives a test, so
 * it is emptied before each one, and within a test later pushes build on earlier ones. The second
 * half hands rows and deals straight to receiptFigures, with the broker's clock about three hours
 * ahead, to see which deals count.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { HistoryDeal } from "../account/closed-profit.ts";
import { listen } from "../base/state/events.ts";
import {
  type CloseReport,
  closedText,
  closeReceipts,
  closingBegins,
  correctNote,
  dismissCloseReceipt,
  heldTimeText,
  pushCloseReceipt,
  type ReceiptRow,
  receiptFigures,
} from "./receipts.ts";

const HOUR = 3_600_000;
/**
 * The 400 ms matter: the deals below are stamped in whole seconds, so one may seem slightly older
 * than the close that made it.
 */
const begun = Date.parse("2024-06-03T08:00:00.400Z");
const row = (ticket: number, profit: number) => ({ ticket, profit, volume: 0.1, swap: -1 }) as ReceiptRow;
const report = (more: Partial<CloseReport>): CloseReport => ({
  kind: "TUTUP",
  account: "A",
  begun,
  asked: 1,
  rows: [],
  validated: 0,
  notes: [],
  ...more,
});

const closed = vi.fn();
listen("zuv:closed", closed);
// mockClear forgets the calls only; the listener stays registered, as `listen` runs just once.
beforeEach(() => {
  for (const { id } of closeReceipts.get()) dismissCloseReceipt(id);
  closed.mockClear();
});

test("the three newest receipts, of which one that tells of a failure stays; only a real close has the figures read again", () => {
  pushCloseReceipt(report({}));
  expect(closeReceipts.get()).toEqual([]);
  pushCloseReceipt(report({ notes: ["refused"] }));
  pushCloseReceipt(report({ validated: 1 }));
  expect([closeReceipts.get().length, closed.mock.calls.length]).toEqual([2, 0]);
  pushCloseReceipt(report({ rows: [row(1, 5)] }));
  pushCloseReceipt(report({ rows: [row(2, 5)] }));
  expect(closed).toHaveBeenCalledTimes(2);
  // Four receipts are one too many, and the validated one goes, although the refused one is older.
  const left = closeReceipts.get();
  expect(left.map(({ notes, rows }) => [notes[0], rows[0]?.ticket])).toEqual([
    ["refused", undefined],
    [undefined, 1],
    [undefined, 2],
  ]);
  dismissCloseReceipt(left[1].id);
  expect(closeReceipts.get()).toEqual([left[0], left[2]]);
});

test("a position of which a part is left open isn't told as closed", () => {
  const rows = [row(1, 5), row(2, 5)];
  expect(closedText(report({ rows, asked: 2 }))).toBe("2 posisi ditutup");
  expect(closedText(report({ rows, asked: 2, open: [1] }))).toBe("1 dari 2 posisi ditutup");
});

test("what was left open gives way to no newer receipt but the one that tells of the same positions", () => {
  pushCloseReceipt(report({ notes: ["refused"], open: [1, 2] }));
  for (const ticket of [3, 4, 5]) pushCloseReceipt(report({ rows: [row(ticket, 5)] }));
  const shown = () => closeReceipts.get().map(({ open, rows }) => open ?? rows.map(({ ticket }) => ticket));
  expect(shown()).toEqual([[1, 2], [4], [5]]);
  // Tickets count only within their account: B's 1 and 2 settle nothing of A's, so the receipt of
  // 4 makes room instead.
  pushCloseReceipt(report({ account: "B", rows: [row(1, 5), row(2, 5)] }));
  expect(shown()).toEqual([[1, 2], [5], [1, 2]]);
  // This covers both leftovers, 1 as closed and 2 as still open, and so takes the older receipt's
  // place.
  pushCloseReceipt(report({ rows: [row(1, 5)], open: [2] }));
  expect(shown()).toEqual([[5], [1, 2], [2]]);
});

test("a receipt that was put away before it could tell what came of the close comes back with that", async () => {
  pushCloseReceipt(report({ notes: ["may have closed"], open: [1] }));
  dismissCloseReceipt(closeReceipts.get()[0].id);
  await correctNote("may have closed", "still open", false);
  expect(closeReceipts.get().map(({ notes }) => notes)).toEqual([["still open"]]);
});

test("what went wrong with a close goes once another of the same position begins, also if it was put away", async () => {
  for (const ticket of [1, 2, 3]) pushCloseReceipt(report({ notes: [`may have closed ${ticket}`], open: [ticket] }));
  dismissCloseReceipt(closeReceipts.get()[2].id);
  closingBegins("B", [1]);
  // This clears 1 from the list and also the 3 that was put away, so correcting its note below has
  // nothing to bring back. The call for B must change nothing.
  closingBegins("A", [1, 3]);
  await correctNote("may have closed 3", "still open", false);
  expect(closeReceipts.get().map(({ open }) => open)).toEqual([[2]]);
});

/**
 * A SELL that ends a buy. Its swap of -3 differs from the row's -1, which shows whether a figure
 * came from the history or the estimate.
 */
const closing = (ticket: number, net: number, time: string) =>
  ({
    position_id: ticket,
    entry: "OUT",
    type: "SELL",
    volume: 0.1,
    price: 2000 + net,
    net,
    swap: -3,
    time,
  }) as HistoryDeal;

test("of two closes of the same position that end at once, one receipt has its money", () => {
  const sent = Date.now() - 1000;
  // 1 is closed entirely but 2 only in part, so the next report loses its row for 1 and keeps the
  // one for 2.
  pushCloseReceipt(report({ begun: sent, rows: [row(1, 5), row(2, 5)], open: [2, 9] }));
  pushCloseReceipt(report({ begun: sent, rows: [row(1, 5), row(2, 5), row(3, 5)] }));
  const shown = () => closeReceipts.get().map(({ rows }) => rows.map(({ ticket }) => ticket));
  expect(shown()).toEqual([
    [1, 2],
    [2, 3],
  ]);
  dismissCloseReceipt(closeReceipts.get()[0].id);
  pushCloseReceipt(report({ begun: sent, account: "B", rows: [row(1, 5)] }));
  // The first had closed only a part of it.
  pushCloseReceipt(report({ begun: sent, account: "B", rows: [{ ...row(1, 4), volume: 0.2 }] }));
  // 0.2 lot is more than the 0.1 that the first told of, so both receipts keep their row.
  expect(shown()).toEqual([[2, 3], [1], [1]]);
  // Here the rest was closed while the first was still waited for.
  pushCloseReceipt(report({ begun: sent, account: "C", rows: [row(1, 5)], open: [1] }));
  pushCloseReceipt(report({ begun: sent, account: "C", rows: [row(1, 5)] }));
  expect(shown().slice(1)).toEqual([[1], [1]]);
  expect(closeReceipts.get().slice(1)).toMatchObject([{ account: "C" }, { account: "C" }]);
});

test("estimates until the history has every close, and no deal older than the close itself", () => {
  const closed = { begun, at: begun + 5000, rows: [row(1, 10), row(2, -4)] };
  const ofTheMorning = closing(1, 1000, "2024-06-03T10:15:00Z");
  const first = closing(1, 8, "2024-06-03T11:00:00Z");
  const second = closing(2, -6.2, "2024-06-03T11:00:03Z");
  const byHand = closing(2, 500, "2024-06-03T11:00:00Z");
  // On the broker's clock the close begins at 11:00:00.100, yet the deal stamped 11:00:00 must
  // count, and the one of 10:15 must not.
  const figures = (deals: HistoryDeal[] | undefined) => receiptFigures(closed, deals, 3 * HOUR - 300);

  expect(figures(undefined)).toMatchObject({ settled: false, total: 6, swap: -2 });
  // Position 1 has its deal, 8 with swap -3, while 2 still brings its estimate, -4 with swap -1.
  expect(figures([ofTheMorning, first])).toMatchObject({ settled: false, total: 4, swap: -4 });
  // Position 2 has two deals within the close, and the one at 11:00:03 counts, not the 500: 8 -
  // 6.2 is 1.8.
  expect(figures([ofTheMorning, first, byHand, second])).toEqual({
    settled: true,
    total: expect.closeTo(1.8),
    swap: -6,
    gains: { count: 1, sum: 8 },
    losses: { count: 1, sum: -6.2 },
    byBroker: [],
  });
  const byStop = { ...second, comment: "[sl 1990]" };
  expect(figures([first, byStop]).byBroker).toEqual([2]);
  // The broker had closed only a part of it, and the rest met its stop later.
  const later = closing(2, -80, "2024-06-03T11:01:00Z");
  expect(figures([first, second, later])).toMatchObject({ total: expect.closeTo(1.8) });
  // Without rows no deal is missing, but that must not pass as settled.
  expect(receiptFigures({ begun, at: begun, rows: [] }, [first], 0).settled).toBe(false);
});

test("positions that their broker has renumbered are told with their commission as well", () => {
  const rowOf = (ticket: number, volume: number, profit: number) =>
    ({ ticket, volume, profit, symbol: "XAUUSD", side: "BUY" }) as ReceiptRow;
  const deal = (position: number, volume: number, profit: number) => ({
    ...closing(position, profit - 7, "2024-06-03T11:00:00Z"),
    ...{ symbol: "XAUUSD", volume, profit, swap: 0 },
  });
  const total = (rows: ReceiptRow[], deals: HistoryDeal[]) =>
    receiptFigures({ begun, at: begun, rows }, deals, 3 * HOUR).total;
  const twins = [rowOf(3, 0.1, 5), rowOf(4, 0.1, 5)];
  // No deal names ticket 3 or 4, so the rows are matched by what else they share with the deals:
  // twice 5 - 7 is -4.
  expect(total(twins, [deal(1, 0.1, 5), deal(2, 0.1, 5)])).toBe(-4);
  // The rest of the order has the first ticket.
  const parts = [rowOf(3, 0.1, -10), rowOf(1, 0.3, -6)];
  // Both deals name position 1, which is also a row's ticket. In either order the nets are -17 and
  // -13.
  for (const deals of [
    [deal(1, 0.1, -10), deal(1, 0.3, -6)],
    [deal(1, 0.3, -6), deal(1, 0.1, -10)],
  ]) {
    expect(total(parts, deals)).toBe(-30);
  }
  // Somebody else's.
  expect(total([rowOf(3, 0.1, 5)], [deal(1, 0.1, 9)])).toBe(5);
});

test("a part that was closed keeps its figure when the rest is closed after it", () => {
  const deal = (ticket: number, order: number, net: number) => ({
    ...closing(1, net, "2024-06-03T11:00:00Z"),
    ...{ ticket, order },
  });
  const first = { begun, at: begun, rows: [{ ...row(1, -30), deal: 71 }] };
  const figures = (deals: HistoryDeal[]) => receiptFigures(first, deals, 3 * HOUR);
  expect(figures([deal(60, 6, -5)])).toMatchObject({ settled: false, total: -30 });
  // The row names deal 71, and 72 shares its order: -20 - 14.35 is -34.35, for 0.2 lot at the mean
  // of 1980 and 1985.65. Order 8 closed the rest later and stays out.
  const both = figures([deal(71, 7, -20), deal(72, 7, -14.35), deal(80, 8, -16.9)]);
  expect(both).toMatchObject({ total: -34.35, volume: 0.2, close: expect.closeTo(1982.825), side: "BUY" });
  // Turned round while the close was on its way.
  expect(figures([{ ...deal(71, 7, -20), type: "BUY" }])).toMatchObject({ side: "SELL" });
});

test("how long a position was held", () => {
  const [minute, day] = [60_000, 24 * HOUR];
  // At most two units are told, a zero one is left out, and a negative span counts as none. Here
  // "j" is hours and "h" is days.
  expect([45_000, 5 * minute, 3 * HOUR + 7 * minute, 2 * day + 3 * HOUR, -1].map(heldTimeText)).toEqual([
    "45 dtk",
    "5 m",
    "3 j 7 m",
    "2 h 3 j",
    "0 dtk",
  ]);
});
