/*
 * Checks the words in which a refusal or failure is told, in Indonesian and English. The first
 * half feeds hand-made problems to the functions that word them and compares the result. The
 * second half provokes real refusals: every attempt gets a guard over a paper account of its own
 * and must be rejected, and the rejection goes through `problemOf` into `problemText`. Those rows
 * name no expected sentence; they fail if no reason is given or if the guard's own English shows
 * through. The language is shared state, which is why it is set before each test.
 */
import { beforeEach, expect, test } from "vitest";
import { reasonOf } from "../../core/bridge/expert-words.ts";
import type { CalendarEvent } from "../../core/bridge/records.ts";
import { BridgeNotConnectedError } from "../../core/bridge/server.ts";
import { begin, callerNamed } from "../../core/call/call.ts";
import type { GridRequest } from "../../core/risk/bundles/grid-legs.ts";
import type { TradeGuard } from "../../core/risk/guard.ts";
import { aiStopReason } from "../../core/risk/halt.ts";
import { PAPER_RULES, type PaperAccount, paperGuard } from "../../core/risk/paper-account.ts";
import type { NewOrder } from "../../core/risk/previews/new-order.ts";
import { setLang } from "../../shared/i18n/t.ts";
import { because } from "../../shared/refusals/refusals.ts";
import { problemOf } from "../../shared/result.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { problemLine, problemList, problemText } from "./errors.ts";
import "../../test/owners-call.ts";

// Some tests below end with English set. Without this reset, the expected Indonesian sentences
// would depend on the order in which tests run.
beforeEach(() => setLang("id"));

/**
 * Used both on its own level and nested inside a grid's refusal, where its sentence must come out
 * the same: 45 measured against 30.
 */
const spread = because("spread_above_limit", { limit: "max_spread_points", spread: 45, most: 30 });
const lot = because("volume_above_limit", { limit: "max_lot_per_order", volume: 0.5, most: 0.2 });

// One reason is told as a plain sentence, several as a heading with a bullet each, and those
// nested in a grid's order run on in one line after its number. A code without words is shown as
// the code itself. Rows without `why` test how the bare `error` text is read: known patterns are
// translated, other text is only trimmed, and an empty problem gives an empty string.
test.each([
  [{ error: "", why: [lot] }, "Lot 0,5 melebihi batas 0,2 lot per order."],
  [
    { error: "", why: [spread, because("no_stop_loss")] },
    "Tidak bisa diproses:\n• Spread sedang 45 point; batasnya 30 point. Tunggu spread mengecil.\n• Tanpa stop loss: rugi posisi ini tidak terbatas.",
  ],
  [
    { error: "", why: [because("grid_order_refused", { n: 3, why: [spread, because("grid_lot_missing")] })] },
    "Order ke-3 grid: Spread sedang 45 point; batasnya 30 point. Tunggu spread mengecil. Lot harus di atas 0.",
  ],
  [
    { error: "", why: [because("account_relogged", { before: "Broker-Demo:5501234", now: "Live:7" })] },
    "Akun MT5 berganti sejak preview dibuat (5501234 @ Broker-Demo menjadi 7 @ Live). Tidak ada order yang dikirim; buat preview baru.",
  ],
  [
    { error: "", why: [reasonOf("order rejected by the broker: retcode 10019 No money")] },
    "Order ditolak broker (kode 10019): margin tidak cukup",
  ],
  [{ error: "", why: [reasonOf("a sentence that nobody knows")] }, "a sentence that nobody knows"],
  [{ error: "", why: [{ code: "of_a_later_version", facts: {} }] }, "of_a_later_version"],
  [
    {
      error:
        'MCP error -32602: Input validation error: Invalid arguments for tool add_journal_note: Too big: expected array to have <=10 items at tags\nToo small: expected number to be >0 at ticket\nToo big: expected number to be <=100 at sl\nToo small: expected number to be >=2 at expires_in_minutes\nno such day at from\nUnrecognized key: "id"',
    },
    'Tag: paling banyak 10 isian.\nTicket: harus lebih dari 0.\nStop loss: paling besar 100.\nHapus otomatis setelah: paling kecil 2.\nfrom: no such day\nIsian tidak dikenal: "id".',
  ],
  [
    { error: "maxAccounts: Too big: expected number to be <=10; theme: Invalid option: expected one of dark|light" },
    "Akun yang boleh terhubung sekaligus: paling besar 10.\ntheme: nilainya tidak bisa dipakai.",
  ],
  [
    { error: "EPERM: operation not permitted, rename '/data/draft' -> '/data/settings.json'" },
    "Gagal mengakses berkas: tidak ada izin untuk berkas atau folder itu (/data/settings.json).",
  ],
  [{ error: "ENOSPC: no space left on device, write" }, "Gagal mengakses berkas: disk penuh."],
  [{ error: "database or disk is full" }, "Gagal mengakses berkas: disk penuh."],
  [
    { error: "", why: [because("sent_without_log", { cause: "database or disk is full" })] },
    "Permintaan ini terkirim, tetapi log audit tidak bisa ditulis (disk penuh).",
  ],
  [{ error: " words of another system " }, "words of another system"],
  [{}, ""],
])("%j is told as %j", (problem, told) => expect(problemText(problem)).toBe(told));

test.each([
  "declined",
  "declined_late",
  "withdrawn_by_pause",
  "slip_replaced",
  "slip_cut",
  "preview_over",
  "ai_paused",
])("what its user never sent isn't told as an order that is cancelled by now: %s", (code) => {
  // Its slip may have asked to cancel one, and that still waits.
  for (const lang of ["id", "en"] as const) {
    setLang(lang);
    // One pattern serves both languages. It ignores case and also matches inside longer words, so
    // "dibatalkan" and "cancelled" fail as well.
    expect(problemText({ why: [{ code, facts: {} }] })).not.toMatch(/batal|cancel|order ini|this order/i);
  }
});

test("an AI's order that was held back is told in the reader's language", () => {
  const pause = { paused: true, by: "user", reason: "", at: "2024-06-03T03:45:00Z" } as const;
  // Two different states hold an AI's orders back, a pause and `holdsOrders`. Either must lead to
  // a sentence that says whose order it was and that nothing was sent.
  for (const now of [{ pause }, { holdsOrders: true }]) {
    // `now` is spread last, so it wins over the same fields of `PAPER_RULES`.
    const { guard } = paperGuard({}, { rules: () => ({ ...PAPER_RULES, ...now }) });
    // The check runs inside a call begun for the caller "mcp", so that it is judged as an AI's and
    // not as the user's own.
    const reason = begin(callerNamed("mcp"), () => aiStopReason(guard, true));
    expect(problemLine({ why: reason && [reason] })).toMatch(/^Order dari AI .* Tidak ada yang dikirim/);
  }
});

test("each reader has their own words", () => {
  setLang("en");
  // Where there are reasons, they are told and the `error` text is not. The same fact of 0.5 that
  // gives "0,5" in Indonesian is written with a point here.
  expect(problemText({ error: "for an AI", why: [lot] })).toBe("0.5 lot is above the limit of 0.2 lot per order.");
  // The dot in the pattern matches no line break, so this also proves that both reasons stand on
  // one line; the list below must break between them.
  expect(problemLine({ why: [lot, because("no_deals")] })).toMatch(/^0\.5 lot .* There are no deals\.$/);
  expect(problemList({ why: [lot, because("no_deals")] })).toMatch(/^• 0\.5 lot .*\n• There are no deals\.$/);
});

// What the core really refuses: whatever has no code there is read in English.
const buy: NewOrder = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1 };
const grid: GridRequest = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 1, volume: 0.1 };
/**
 * Must end in a rejection. What it resolves with is of no use, hence `unknown`.
 */
type Attempt = (guard: TradeGuard, paper: PaperAccount) => Promise<unknown>;

/** Confirms an order after the world has changed since its preview. */
const confirmAfter =
  (change: (paper: PaperAccount) => unknown): Attempt =>
  async (guard, paper) => {
    // This preview has to pass under the row's limits: if it were refused, the change would never
    // happen and `confirm` would go untested. With a spread limit of 60, for instance, the preview
    // passes, the spread then jumps to 90, and `confirm` has to refuse.
    const { confirm_token } = await guard.previewOpen({ ...buy, sl: 1990 });
    change(paper);
    return guard.confirm(confirm_token);
  };

async function sendTwice(guard: TradeGuard): Promise<unknown> {
  // The first order has to be confirmed before the second preview begins. Only then has it used up
  // the one order per hour that the row allows, and the second preview is what gets refused.
  await guard.confirm((await guard.previewOpen(buy)).confirm_token);
  return guard.previewOpen(buy);
}

/**
 * Some rows break several rules at once to cover several reasons: 0.1 lot of XAUUSD is outside
 * `allowed_symbols` and also above the 0.01 of `max_lot_per_order`. Where `paper.hold` or
 * `paper.wait` stands in an argument, it runs before the preview, so the guard finds the position
 * or order already there. Keep each attempt's work inside its function: a promise rejected while
 * the table is built would have no handler yet.
 */
const attempts: [Partial<RiskLimits>, Attempt][] = [
  [{ allowed_symbols: ["EURUSD"], max_lot_per_order: 0.01 }, (guard) => guard.previewOpen(buy)],
  [{ max_assistant_entries: 1 }, (guard, paper) => guard.previewOpen({ ...buy, sl: paper.hold({}).sl })],
  [{}, (guard) => guard.previewOpen({ ...buy, volume: 0.005, expires_in_minutes: 5 })],
  [{}, (guard) => guard.previewOpen({ ...buy, type: "stop_limit" })],
  [{}, (guard) => guard.previewOpen({ ...buy, type: "limit", price: 2100 })],
  [{}, (guard) => guard.previewOpen({ ...buy, side: "SELL", type: "limit", price: 1900 })],
  [{}, (guard) => guard.previewOpen({ ...buy, type: "stop", price: 1900 })],
  [{}, (guard) => guard.previewOpen({ ...buy, side: "SELL", type: "stop", price: 2100 })],
  [{}, (guard) => guard.previewOpen({ ...buy, type: "stop_limit", price: 2010, limit_price: 2011 })],
  [{}, (guard) => guard.previewOpen({ ...buy, sl: 2000.6, tp: 2000.4 })],
  [{}, (guard) => guard.previewOpen({ ...buy, side: "SELL", sl: 1999.95, tp: 2000.05 })],
  [{ max_spread_points: 10, max_risk_per_trade_usd: 5 }, (guard) => guard.previewOpen(buy)],
  [{ max_risk_per_trade_usd: 5 }, (guard) => guard.previewOpen({ ...buy, sl: 1900 })],
  [{ max_daily_loss_usd: 5 }, (guard, paper) => guard.previewOpen({ ...buy, sl: paper.hold({ profit: -9.5 }).sl })],
  [{}, (guard) => guard.previewClose(7)],
  [{}, (guard) => guard.previewCancel(7)],
  [{}, (guard, paper) => guard.previewClose(paper.hold({}).ticket, 3)],
  [{}, (guard, paper) => guard.previewModify(paper.hold({}).ticket)],
  [{}, (guard, paper) => guard.previewModify(paper.hold({}).ticket, 2001, 1999)],
  [{ manage_foreign_positions: false }, (guard, paper) => guard.previewClose(paper.hold({ own: false }).ticket)],
  [{ manage_foreign_positions: false }, (guard, paper) => guard.previewCancel(paper.wait({ own: false }).ticket)],
  [{}, (guard, paper) => guard.previewAuto(paper.hold({}).ticket, { be_offset: 1, trail: 0.01 })],
  [{}, (guard, paper) => guard.previewAuto(paper.hold({}).ticket, { be_trigger: 1, be_offset: 2 })],
  [{}, (guard) => guard.confirm("0123")],
  [{}, (guard) => guard.previewGrid({ ...grid, orders: 1, step: 0, volume: 0, sl_mode: "price", tp_mode: "basket" })],
  [{}, (guard) => guard.previewGrid({ ...grid, lot_mode: "add", sl_mode: "distance", tp_mode: "distance" })],
  [{}, (guard) => guard.previewGrid({ ...grid, lot_mode: "multiply", tp_mode: "price", first_price: -1 })],
  [
    {},
    (guard) => guard.previewGrid({ ...grid, first_price: 3000, sl_mode: "price", sl: 3001, tp_mode: "price", tp: 9 }),
  ],
  [{}, (guard) => guard.previewGrid({ ...grid, step: 1500 })],
  [{ max_assistant_entries: 2, max_orders_per_hour: 2, max_risk_per_trade_usd: 5 }, (guard) => guard.previewGrid(grid)],
  [{ max_risk_per_trade_usd: 5 }, (guard) => guard.previewGrid({ ...grid, sl_mode: "price", sl: 1900 })],
  [{ max_lot_per_order: 0.05 }, (guard) => guard.previewGrid(grid)],
  [{}, (guard) => guard.previewGridAction(7, "close")],
  [{ trading_hours_wib: "01:00-02:00" }, (guard) => guard.previewOpen(buy)],
  [
    { news_block_minutes: 30 },
    (guard, paper) => {
      // Counted from the paper account's own clock: 600 seconds are 10 minutes, well within the 30
      // that this row blocks.
      const time = paper.account.server_time + 600;
      paper.news = [{ time, currency: "USD", event: "Core CPI (m/m)" } as CalendarEvent];
      return guard.previewOpen(buy);
    },
  ],
  [{ max_orders_per_hour: 1 }, async (guard) => sendTwice(guard)],
  [{ max_risk_per_trade_usd: 5 }, (guard, paper) => guard.previewModify(paper.hold({ sl: 1999 }).ticket, 0)],
  [
    { max_risk_per_trade_usd: 5 },
    (guard, paper) => guard.previewModify(paper.hold({ volume: 1, sl: 1999 }).ticket, 1990, undefined),
  ],
  [
    { max_risk_per_trade_usd: 5 },
    (guard, paper) => {
      // Without a tick value, the distance to the stop loss can't be turned into money, so there
      // is nothing to hold against the limit of 5. Here that is so from the start; a later row
      // lets it happen between preview and confirmation.
      paper.gold.tick_value = 0;
      return guard.previewOpen({ ...buy, sl: 1990 });
    },
  ],
  [{}, (guard, paper) => guard.previewModifyOrder(paper.wait({}).ticket, {})],
  [{}, (guard, paper) => guard.previewModifyOrder(paper.wait({}).ticket, { price: -1 })],
  [{}, (guard) => guard.previewCloseMany([7], false)],
  [
    { manage_foreign_positions: false },
    (guard, paper) => guard.previewCloseMany([paper.hold({ own: false }).ticket], false),
  ],
  [{}, (guard) => guard.previewBulkAction({ action: "clear_sl" })],
  [
    { manage_foreign_positions: false },
    (guard, paper) => {
      // The only pending order isn't the guard's own, and the row forbids touching such orders, so
      // the bulk action has nothing left to cancel.
      paper.wait({ own: false });
      return guard.previewBulkAction({ action: "cancel_pending", symbol: "XAUUSD", side: "BUY" });
    },
  ],
  [{ max_spread_points: 60 }, confirmAfter((paper) => Object.assign(paper.gold, { spread: 90 }))],
  [{ max_risk_per_trade_usd: 150 }, confirmAfter((paper) => Object.assign(paper.gold, { bid: 2010, ask: 2010.5 }))],
  [{ max_risk_per_trade_usd: 150 }, confirmAfter((paper) => Object.assign(paper.gold, { tick_value: 0 }))],
  [{ max_daily_loss_usd: 5 }, confirmAfter((paper) => paper.hold({ profit: -9.5 }))],
  [{ max_assistant_entries: 1 }, confirmAfter((paper) => paper.hold({}))],
  [{}, async () => Promise.reject(new BridgeNotConnectedError())],
  [{}, async () => Promise.reject(new BridgeNotConnectedError("Live:7"))],
];

test.each(attempts)("limits %o, attempt %#: no reason stays in English", async (limits, attempt) => {
  // Made anew for each attempt, so positions, prices and news that one row changes don't reach the
  // next.
  const { guard, paper } = paperGuard(limits);
  // Both handlers belong to one `then` on purpose: the error thrown by `expect.unreachable` passes
  // by the second one and fails the test. In a `catch` chained after it, that error would be taken
  // for the refusal.
  const error: Error = await attempt(guard, paper).then(
    () => expect.unreachable("nothing was refused"),
    (refusal) => refusal,
  );
  const { error: english, why = [] } = problemOf(error);
  // Has to be checked first, since an empty list would pass the next check without proving
  // anything.
  expect(why).not.toEqual([]);
  // Searched as text so that reasons nested in the facts of another, as in a refused grid order,
  // are covered too.
  expect(JSON.stringify(why)).not.toContain("as_it_came");
  // Every string contains the empty one, so this also fails for a refusal whose English text is
  // empty.
  expect(problemText({ error: english, why })).not.toContain(english);
});
