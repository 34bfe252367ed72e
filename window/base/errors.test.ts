import { beforeEach, expect, test } from "vitest";
import type { KnownAccount } from "../../core/accounts/book.ts";
import { resolveAccount } from "../../core/accounts/resolve.ts";
import type { CalendarEvent } from "../../core/bridge/records.ts";
import { BridgeNotConnectedError } from "../../core/bridge/server.ts";
import { begin, callerNamed } from "../../core/call/call.ts";
import type { GridRequest } from "../../core/risk/bundles/grid-legs.ts";
import type { TradeGuard } from "../../core/risk/guard.ts";
import { aiStopReason } from "../../core/risk/halt.ts";
import { PAPER_RULES, type PaperAccount, paperGuard } from "../../core/risk/paper-account.ts";
import type { NewOrder } from "../../core/risk/previews/new-order.ts";
import { setLang } from "../../shared/i18n/t.ts";
import type { RiskLimits } from "../../shared/risk.ts";
import { humaniseError, humaniseErrorLine } from "./errors.ts";
import "../../test/owners-call.ts";

beforeEach(() => setLang("id"));

test.each([
  ["volume 0.5 is above the limit of 0.2 lot per order", "Lot 0,5 melebihi batas 0,2 lot per order."],
  [
    "Not allowed:\n- spread is 45 points; the limit is 30\n- no stop loss: the loss on this position is not limited",
    "Tidak bisa diproses:\n• Spread sedang 45 point; batasnya 30 point. Tunggu spread mengecil.\n• Tanpa stop loss: rugi posisi ini tidak terbatas.",
  ],
  [
    "order 3 of the grid: spread is 45 points; the limit is 30; the lot must be above 0",
    "Order ke-3 grid: Spread sedang 45 point; batasnya 30 point. Tunggu spread mengecil.; Lot harus di atas 0.",
  ],
  [
    "position 123, 456: something new; position 123 not found",
    "Posisi #123, #456: something new; Posisi #123 tidak ditemukan (mungkin sudah tertutup).",
  ],
  ["this finding is not waiting for a decision (it is expired)", "Peluang ini tidak lagi menunggu keputusan Anda."],
  [
    "the news calendar of MT5 cannot be read, so the pause of 30 min around news is not kept",
    "Kalender berita MT5 tidak terbaca, jadi jeda 30 menit sekitar berita besar tidak dijaga.",
  ],
  ["order rejected by the broker: retcode 10019 No money", "Order ditolak broker (kode 10019): margin tidak cukup"],
  ["order rejected by the broker: retcode 10006 Nobody knows", "Order ditolak broker (kode 10006): Nobody knows"],
  [
    "the EA of account none is not connected; reconnect it and run the preview again",
    "EA akun tidak ada tidak terhubung. Tidak ada order yang dikirim; sambungkan lagi EA akun itu, lalu buat preview baru.",
  ],
  [
    "the MT5 account changed since the preview (Broker-Demo:5501234 -> Live:7); run the preview again",
    "Akun MT5 berganti sejak preview dibuat (5501234 @ Broker-Demo menjadi 7 @ Live). Tidak ada order yang dikirim; buat preview baru.",
  ],
  [
    "the grid's first SELL STOP at 1.25 must be below the bid 1.2",
    "Sell stop pertama grid (1,25) harus di bawah harga bid sekarang (1,2).",
  ],
  ["  MT5 bridge disconnected\n", "Koneksi ke EA terputus."],
  [
    "Bridge timeout: the EA did not answer 'history', so 'candles' was not sent",
    "MT5 sedang sibuk, jadi permintaan ini tidak dikirim. Coba lagi sebentar lagi.",
  ],
  [
    "XAUUSD is not in the allowed symbols any more (EURUSD)",
    "XAUUSD tidak lagi termasuk simbol yang diizinkan (EURUSD).",
  ],
  [
    "7 left out by the risk limits: position 1: position 1 not found | order 2: something new | …",
    "7 dilewati karena batas risiko: Posisi #1: Posisi #1 tidak ditemukan (mungkin sudah tertutup). | Order #2: something new | …",
  ],
  [
    "MCP error -32602: Input validation error: Invalid arguments for tool add_journal_note: Too big: expected array to have <=10 items at tags\nToo small: expected number to be >0 at ticket\nToo small: expected number to be >=2 at expires_in_minutes\nno such day at from",
    "tags: paling banyak 10 isian.\nticket: harus lebih dari 0.\nHapus otomatis setelah: paling kecil 2.\nfrom: no such day",
  ],
  [
    "risk.maxLot: Too big: expected number to be <=100; theme: Invalid option: expected one of dark|light",
    "risk.maxLot: paling besar 100.\ntheme: nilainya tidak bisa dipakai.",
  ],
  [
    "EPERM: operation not permitted, rename '/data/draft' -> '/data/settings.json'",
    "Gagal mengakses berkas: tidak ada izin untuk berkas atau folder itu (/data/settings.json).",
  ],
  ["ENOSPC: no space left on device, write", "Gagal mengakses berkas: disk penuh."],
  ["The system could not open /reports/weekly.html", "Sistem tidak bisa membuka /reports/weekly.html"],
  ["C:\\reports\\weekly.html does not exist", "C:\\reports\\weekly.html tidak ada"],
  ["a message that no rule knows", "a message that no rule knows"],
  [undefined, ""],
])("%j is told as %j", (text, told) => expect(humaniseError(text)).toBe(told));

test("an AI's order that was held back is told in the reader's language", () => {
  const pause = { paused: true, by: "user", reason: "", at: "2024-06-03T03:45:00Z" } as const;
  for (const now of [{ pause }, { holdsOrders: true }]) {
    const { guard } = paperGuard({}, { rules: () => ({ ...PAPER_RULES, ...now }) });
    const reason = begin(callerNamed("mcp"), () => aiStopReason(guard, true));
    expect(humaniseError(reason)).toMatch(/^Order dari AI .* Tidak ada order yang dikirim/);
  }
});

test("in English every text stays as it came", () => {
  setLang("en");
  expect(humaniseError(" volume 0.5 is above the limit of 0.2 lot per order")).toBe(
    " volume 0.5 is above the limit of 0.2 lot per order",
  );
});

// What the core really says: a message that changes there falls through its rule here, and the person reads English.
const buy: NewOrder = { symbol: "XAUUSD", side: "BUY", type: "market", volume: 0.1 };
const grid: GridRequest = { symbol: "XAUUSD", side: "BUY", kind: "limit", orders: 3, step: 1, volume: 0.1 };
type Attempt = (guard: TradeGuard, paper: PaperAccount) => Promise<unknown>;

/** Confirms an order after the world has changed since its preview. */
const confirmAfter =
  (change: (paper: PaperAccount) => unknown): Attempt =>
  async (guard, paper) => {
    const { confirm_token } = await guard.previewOpen({ ...buy, sl: 1990 });
    change(paper);
    return guard.confirm(confirm_token);
  };

async function sendTwice(guard: TradeGuard): Promise<unknown> {
  await guard.confirm((await guard.previewOpen(buy)).confirm_token);
  return guard.previewOpen(buy);
}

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
  [{}, async () => resolveAccount("8", [], () => false)],
  [{}, async () => resolveAccount("8", [{ key: "Live:7", login: "7" } as KnownAccount], () => false)],
];

test.each(attempts)("limits %o, attempt %#: no reason stays in English", async (limits, attempt) => {
  const { guard, paper } = paperGuard(limits);
  const error: Error = await attempt(guard, paper).then(
    () => expect.unreachable("nothing was refused"),
    (refusal) => refusal,
  );
  const reasons = error.message.replace(/^Not allowed:\n- /, "").split("\n- ");
  for (const reason of reasons) expect(humaniseErrorLine(reason), reason).not.toBe(reason);
});
