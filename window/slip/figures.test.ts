/*
 * Pins the exact Indonesian text of a slip's heading and of its figure rows. Each test builds a
 * preview with just the fields it needs, runs it through `orderLine` or one of the three figure
 * builders, and compares plain strings. Row order, number format and tone are therefore part of
 * what is checked, and a field left out of a preview is as much a part of the case as one given.
 */
import { expect, test } from "vitest";
import { bulkFigures, gridFigures, orderFigures, type SlipFigure } from "./figures.ts";
import { orderLine } from "./order-line.ts";
import type { SlipPreview } from "./preview.ts";

/**
 * The cast lets a test give a few fields only. A preview with `value_per_1_price_move` still needs
 * `about`, because the pip lookup reads its symbol.
 */
const preview = (figures: object) => figures as SlipPreview;
const units = { digits: 2, currency: "USD", unlimitedLeverage: false };
/**
 * Joins a row as term, value, tone; a missing tone leaves no trailing colon. `below` is not part
 * of the text, so these comparisons don't show on which side of the cautions a row stands.
 */
const text = (rows: SlipFigure[]) =>
  rows.map(({ term, value, tone }) => [term, value, tone].filter(Boolean).join(": "));

// A partial close keeps both volumes (0,05 dari 0,10), while closing 0.001 of 0.001 names the
// volume once. Legs override the type in the order text, and 2 positions with 1 pending order are
// counted together as 3.
test.each([
  [{ order: "BUY LIMIT 0.1 XAUUSD" }, "BUY LIMIT 0,10 XAUUSD"],
  [{ order: "GRID SELL STOP 5 orders XAUUSD.m" }, "Grid Sell Stop, 5 order, XAUUSD.m"],
  [{ order: "CLOSE 0.05 of BUY 0.1 XAUUSD (ticket 9)" }, "Tutup 0,05 dari BUY 0,10 lot XAUUSD"],
  [{ order: "CLOSE 0.001 of SELL 0.001 BTCUSD (ticket 9)" }, "Tutup SELL 0,001 lot BTCUSD"],
  [{ order: "MODIFY BUY 0.1 EURUSD (ticket 9)" }, "Ubah BUY 0,10 lot EURUSD"],
  [{ order: "MODIFY SELL STOP LIMIT 0.1 EURUSD (order 9)" }, "Ubah SELL STOP LIMIT 0,10 lot EURUSD"],
  [{ order: "CANCEL BUY_LIMIT 0.05 XAUUSD at 4800.5 (ticket 9)" }, "Batalkan BUY LIMIT 0,05 lot XAUUSD di 4.800,50"],
  [{ order: "AUTOMATIC STOP for SELL 1 XAUUSD (ticket 9)" }, "Stop otomatis untuk SELL 1,00 lot XAUUSD"],
  [{ order: "CLOSE 3 positions: XAUUSD, EURUSD" }, "Tutup 3 posisi: XAUUSD, EURUSD"],
  [{ order: "CLOSE 3 positions (only those in profit): XAUUSD" }, "Tutup yang untung dari 3 posisi: XAUUSD"],
  [{ order: "CLOSE grid 31 XAUUSD" }, "Tutup grid 31, XAUUSD"],
  [
    { order: "GRID BUY LIMIT 3 orders XAUUSD", legs: [{ type: "market" }, { type: "limit" }] },
    "Grid Buy Market + Limit, 3 order, XAUUSD",
  ],
  [{ order: "CANCEL 3 pending order(s) (BUY_LIMIT, BUY_STOP) on BUY XAUUSD" }, "Batalkan 3 order pending, BUY XAUUSD"],
  [
    { order: "REMOVE THE STOP LOSS of 2 position(s) and 1 pending order(s) on every symbol" },
    "Hapus SL dari 3 posisi/order, semua simbol",
  ],
])("%o is headed %s", (figures, line) => {
  expect(orderLine(preview(figures))).toBe(line);
});

test("a new order shows its price, its levels, and what they cost", () => {
  // `tp` is null and still gets a row saying that none is set, but the null `profit_if_tp` gets
  // none, since only numbers pass there. Gold with two decimals has no pip, and 0.003 keeps three
  // decimals because rounding to two would show zero.
  const order = preview({
    about: { symbol: "XAUUSD" },
    entry_price: 2350.42,
    sl: 2341.5,
    tp: null,
    loss_if_sl: -89.2,
    profit_if_tp: null,
    spread_cost: 2.1,
    commission: 0.7,
    value_per_1_price_move: 0.003,
    broker_check: { margin: 11.74 },
    entries_after: "3 of 10",
  });
  // The rows from the spread cost on are collected separately in `orderFigures` and always follow
  // the levels and results.
  expect(text(orderFigures(order, units))).toEqual([
    "Harga masuk: 2.350,42",
    "Stop loss: 2.341,50",
    "Take profit: Tidak dipasang",
    "Rugi jika kena SL: −89,20 USD: down",
    "Biaya spread: 2,10 USD",
    "Komisi, seperti terakhir kali: 0,70 USD",
    "Nilai per 1,00 gerak harga: 0,003 USD",
    "Margin dipakai: 11,74 USD",
    "Entry asisten sesudahnya: 3 dari 10",
  ]);
});

// Five decimals make a pip of 0.0001, so 46,851.88 becomes 4.685188 and shows as 4,69; three
// decimals make 0.01. XAGUSD has three as well but is excluded by its name, and two decimals never
// give a pip.
test.each([
  ["EURUSD", 5, 46_851.88, "Nilai per pip (0,0001): 4,69 USD"],
  ["USDJPY.m", 3, 64.1, "Nilai per pip (0,01): 0,64 USD"],
  ["XAGUSD", 3, 500, "Nilai per 1,00 gerak harga: 500,00 USD"],
  ["US30", 2, 1, "Nilai per 1,00 gerak harga: 1,00 USD"],
])("a price move of %s, quoted with %i decimals, is worth what its traders count in", (symbol, digits, value, row) => {
  const order = preview({ about: { symbol }, value_per_1_price_move: value });
  expect(text(orderFigures(order, { ...units, digits }))).toEqual([row]);
});

test("no margin is told apart from no limit on the leverage", () => {
  // `entry_price` is there because the margin row is left out without it. Only a margin of exactly
  // 0 together with the unlimited flag gets the other wording.
  const free = preview({ entry_price: 1, broker_check: { margin: 0 } });
  expect(text(orderFigures(free, units)).at(-1)).toBe("Margin dipakai: 0,00 USD");
  expect(text(orderFigures(free, { ...units, unlimitedLeverage: true })).at(-1)).toBe(
    "Margin dipakai: 0 (leverage tak terbatas)",
  );
});

test("a close shows its result so far, and no margin", () => {
  // The margin is given yet makes no row, as a close has no `entry_price`. The empty currency must
  // leave no space after the amount.
  const close = preview({ opened_at: 2338.1, price_now: 2350.2, estimated_result: -3, broker_check: { margin: 0 } });
  expect(text(orderFigures(close, { ...units, currency: "" }))).toEqual([
    "Harga buka: 2.338,10",
    "Harga sekarang: 2.350,20",
    "Rugi saat ini: −3,00: down",
  ]);
});

test("a close of several names each with its result, losers first, and whose it is", () => {
  // Without `open` there is nothing to describe the positions by, so their bare numbers are
  // listed.
  const close = preview({ positions: 2, tickets: [7, 8] });
  expect(text(orderFigures(close, units))).toEqual(["Posisi: 2", "Ticket: #7, #8"]);
  // The result is profit plus swap: ticket 8 comes to 1 − 3 = −2 and moves ahead of ticket 7 with
  // 34, though it is listed second.
  const open = [
    { ticket: 7, type: "BUY", volume: 0.1, symbol: "XAUUSD", own: true, profit: 34, swap: 0 },
    { ticket: 8, type: "SELL", volume: 0.05, symbol: "EURUSD", own: false, profit: 1, swap: -3 },
  ];
  expect(text(orderFigures(preview({ ...close, open }), units)).slice(1)).toEqual([
    "#8\u00a0SELL\u00a00,05\u00a0EURUSD: −2,00 USD: down",
    "#7\u00a0BUY\u00a00,10\u00a0XAUUSD: +34,00 USD: up",
    "Bukan milik asisten: #8",
  ]);
  const [winner, loser] = open;
  // Ticket 8 now has a profit of 2 but a swap of −3, so it counts as not in profit and is left
  // open. The slice below stops before the row on whose positions they are.
  const mixed = [
    { ...winner, profit: 3 },
    { ...loser, profit: 2 },
  ];
  expect(text(orderFigures(preview({ ...close, only_profit: true, open: mixed }), units)).slice(1, 3)).toEqual([
    "Sedang untung, akan ditutup: #7\u00a0BUY\u00a00,10\u00a0XAUUSD",
    "Tidak untung, dibiarkan: #8\u00a0SELL\u00a00,05\u00a0EURUSD",
  ]);
});

test("a moved stop shows what it would bring, and not the whole account's margin", () => {
  const sl = { from: 2341.5, to: 2345 };
  // The swap row appears because a result at a level is given. The margin of 531.24 stays out for
  // want of an `entry_price`.
  const change = preview({ sl, result_at_sl: -50, swap_included: -14.6, broker_check: { margin: 531.24 } });
  expect(text(orderFigures(change, units))).toEqual([
    "Stop loss: 2.341,50 menjadi 2.345,00",
    "Hasil jika kena SL: −50,00 USD: down",
    "Termasuk swap: −14,60 USD",
  ]);
});

test("a break-even shows what its stop would bring", () => {
  const rule = { break_even: { when_price_reaches: 2350, stop_moves_to: 2341 }, result_at_break_even: -1.2 };
  expect(text(orderFigures(preview(rule), units))).toEqual([
    "Break-even: SL pindah ke 2.341,00 saat harga mencapai 2.350,00",
    "Hasil jika kena SL break-even: −1,20 USD: down",
  ]);
});

test("the removal of an automatic stop shows what it was", () => {
  // Only a rule that differs from its replacement gets the arrow: break-even goes from a price to
  // off, while trailing was off before and shows one value.
  const was = { break_even: { when_price_reaches: 2350, stop_moves_to: 2341 }, trailing: "off" } as const;
  const removal = preview({ break_even: "off", trailing: "off", replaces: was });
  expect(text(orderFigures(removal, units))).toEqual([
    "Break-even: SL pindah ke 2.341,00 saat harga mencapai 2.350,00 → Mati",
    "Trailing stop: Mati",
  ]);
});

test("a grid with an order without a stop loss says that its loss has no limit", () => {
  // A null loss means no limit here, not an unknown one, and is toned down. The basket target of
  // 50 takes precedence, so the 90 of all take profits gets no row.
  const grid = preview({ total_volume: 0.4, loss_if_all_sl: null, basket_profit: 50, profit_if_all_tp: 90 });
  expect(text(gridFigures(grid, units))).toEqual([
    "Total lot bila semua terisi: 0,40",
    "Rugi bila semua kena SL: Tidak terbatas (ada order tanpa SL): down",
    "Target total: +50,00 USD: up",
  ]);
  const inCents = preview({ basket_profit: 50, basket_profit_usd: 0.5 });
  expect(text(gridFigures(inCents, { ...units, currency: "USC" }))).toContain(
    "Target total: +50,00 USC ≈ 0,50 USD: up",
  );
});

test("a grid says when its waiting orders are removed, or that they never are", () => {
  // The pattern leaves the date open and accepts a dot or a colon in the time. The row is last
  // only because neither `entries_after` nor a comment is given.
  const grid = preview({ loss_if_all_sl: -9, margin: 3, expires_at_server_time: "2026-01-06T15:05:09Z" });
  expect(text(gridFigures(grid, units)).at(-1)).toMatch(/^Hapus otomatis setelah: .*15[.:]05/);
  const endless = preview({ ...grid, expires_at_server_time: "GTC" });
  expect(text(gridFigures(endless, units)).at(-1)).toBe("Hapus otomatis setelah: Tidak");
});

test("an action on many tells removed levels from those that stay", () => {
  // For a new level 0 means removed, null means unchanged, and a missing field gives no row. A
  // count of 0 gives no row either, hence no line for orders.
  const action = preview({ grid_action: "modify", positions: 2, orders: 0, new_sl: 0, new_tp: null });
  expect(text(bulkFigures(action, units))).toEqual(["Posisi: 2", "Stop loss: Dihapus", "Take profit: Tidak diubah"]);
  const bulk = preview({ bulk_action: "cancel_pending", orders: 2, steps: ["order 5120441", "order 5120442"] });
  expect(text(bulkFigures(bulk, units))).toEqual(["Order menunggu: 2", "Ticket: #5120441, #5120442"]);
  // Only one of the two tickets has an entry, so the other stays a bare number. The presence of
  // the `time_setup` key, even with an empty value, marks a pending order and brings in its price.
  const order = {
    ticket: 5120442,
    type: "SELL_STOP_LIMIT",
    volume: 0.1,
    symbol: "GOLD_i",
    price_open: 2344.5,
    time_setup: "",
  };
  expect(text(bulkFigures(preview({ ...bulk, entries: [order] }), units))[1].replaceAll("\u00a0", " ")).toBe(
    "Ticket: #5120441, #5120442 SELL STOP LIMIT 0,10 GOLD_i @ 2.344,50",
  );
  // Without `time_setup` this is a position, so no opening price follows; `clear_sl` adds the stop
  // of 2365 that is to be removed.
  const position = { ticket: 5120441, type: "BUY", volume: 0.1, symbol: "GOLD_i", sl: 2365, tp: 0, time: "" };
  const clear = preview({ bulk_action: "clear_sl", steps: ["position 5120441"], entries: [position] });
  expect(text(bulkFigures(clear, units))[0].replaceAll("\u00a0", " ")).toBe(
    "Ticket: #5120441 BUY 0,10 GOLD_i SL 2.365,00",
  );
});
