/*
 * Builds the stress-test section of the risk page and lends its notes to other pages. Warnings
 * that concern the whole account come first, each written once however many symbols it touches;
 * then every test gets a block with its key figures and a table of scenarios. Prices and moves use
 * the decimals of the test's own symbol, and amounts stay in the account's currency but for one
 * converted equity column.
 */
import type { StressRow, StressTestResult } from "../analysis/stress.ts";
import { ct } from "../text/ct.ts";
import { moneyFigures } from "./money-figures.ts";
import { type Column, empty, figs, section, status, subHeading, table } from "./page/blocks.ts";
import { otherCurrencies, rupiah } from "./page/currency.ts";
import { fmt, lots, NONE, share, signed } from "./page/format.ts";
import { type Html, html } from "./page/html.ts";
import type { RiskReportData } from "./records.ts";

export function stressSection(data: RiskReportData): Html {
  const { stress, now } = data;
  // No used margin alone proves little, since an account without positions has none either. The
  // note therefore also needs a test whose symbol takes no margin per lot.
  const withoutMargin = !(now.margin > 0) && stress.some((test) => test.margin_per_lot === 0);
  // Gathers the symbols so that one note names them together.
  const untold = stress.filter((test) => test.stop_out_unknown).map(({ symbol }) => symbol);
  // Conditions that fail leave false among the parts, which the section skips. The text about
  // having nothing to test needs both positions and waiting orders to be absent. A symbol's name
  // heads its block only when there are several blocks.
  return section(
    "st",
    ct("Uji tekanan"),
    ct(
      "Jika harga bergerak sejauh ini, berapa equity dan margin level? Pending order dan order bersyarat yang tersentuh ikut dihitung terisi, kecuali yang baru memasang order limit, seperti Stop Limit. Posisi yang mencapai take profit, atau yang gridnya mencapai target total, dihitung tertutup; stop loss tidak diterapkan. Simbol lain dianggap diam; swap dan pelebaran spread tidak dihitung.",
    ),
    now.positions + data.pending === 0 && empty(ct("Tidak ada posisi terbuka, jadi tidak ada yang perlu diuji.")),
    withoutMargin &&
      html`<p class="note">${ct(
        "Margin terpakai di akun saat ini 0 (misalnya leverage tak terbatas di akun kecil Exness), jadi margin level tidak bisa dihitung dan stop-out dianggap terjadi saat equity habis. Kalau broker menaikkan kebutuhan margin, misalnya akhir pekan atau saat berita, stop-out bisa datang jauh lebih awal.",
      )}</p>`,
    untold.length > 0 && html`<p class="note">${unknownMarginNote(untold)}</p>`,
    stress.some((test) => test.protection_left_out) && html`<p class="note">${protectionNote()}</p>`,
    stress.some((test) => test.joins_left_out) && html`<p class="note">${nettingNote()}</p>`,
    stress.map(
      (test) =>
        html`<div class="stack">${stress.length > 1 && subHeading(test.symbol)}${keyFigures(test, data)}${scenarios(test, data)}</div>`,
    ),
  );
}

export const protectionNote = (): string =>
  ct(
    "Pending order yang melindungi posisi belum tentu terisi, atau bisa kena stop loss lebih dulu. Yang dihitung di sini adalah hasil terburuk, dengan atau tanpa order itu; rugi di stop loss order itu sendiri tidak dihitung.",
  );

export const nettingNote = (): string =>
  ct(
    "Ini akun netting: order yang terisi menambah, mengurangi, atau membalik posisi yang ada, dan bisa mengganti SL dan TP-nya. Di sini tiap order dihitung sebagai posisi sendiri, jadi setelah ada yang terisi, hasilnya bisa berbeda.",
  );

/**
 * Takes a list because the section names several symbols at once; the lede of the risk page passes
 * just the one it speaks about.
 */
export const unknownMarginNote = (symbols: readonly string[]): string =>
  ct(
    "MT5 tidak memberi tahu margin untuk pending order {symbols}. Setelah order itu terisi, margin level tidak diketahui, dan stop-out bisa datang kapan saja.",
    { symbols: symbols.join(", ") },
  );

function keyFigures(test: StressTestResult, data: RiskReportData): Html {
  const digits = data.digits[test.symbol];
  // The unknown case is decided before price and move are read, so neither is shown then.
  // Otherwise a null price means that no stop-out was reached. The move is signed and shown as a
  // distance: from 2400 down to 2250 it is -150 and reads 150.
  const { stop_out_price: price, stop_out_move: move } = test;
  // `unit` is set again after the spread below, so this figure names the account's currency
  // whatever `amount` gives.
  const perLot = moneyFigures(data).amount(ct("Nilai tiap 1,00 gerak per lot"), test.value_per_point_per_lot);
  return figs([
    { label: ct("Harga sekarang"), value: fmt(test.price_now, digits) },
    {
      label: ct("Perkiraan stop-out"),
      ...(test.stop_out_unknown
        ? { value: ct("tidak diketahui") }
        : {
            value: price === null ? ct("tidak tercapai") : `≈ ${fmt(price, digits)}`,
            line: move !== null && ct("{move} dari harga sekarang", { move: fmt(Math.abs(move), digits) }),
          }),
    },
    { ...perLot, unit: data.currency },
  ]);
}

function scenarios({ symbol, rows }: StressTestResult, data: RiskReportData): Html {
  const digits = data.digits[symbol];
  return table(rows, [
    { head: ct("Gerak harga"), cell: (row) => signed(row.move, digits) },
    { head: ct("Harga"), cell: (row) => fmt(row.price, digits) },
    {
      head: ct("Order terisi"),
      // Three filled orders of 0.1 lot each show the count 3 with their 0.3 lot in brackets. A
      // scenario that fills none gets the placeholder instead of a zero.
      cell: (row) => (row.filled_orders > 0 ? `${row.filled_orders} (${lots(row.filled_lots)} lot)` : NONE),
    },
    { head: ct("Lot bersih"), cell: (row) => lots(row.net_lots) },
    { head: "Floating", cell: (row) => signed(row.floating) },
    { head: "Equity", cell: (row) => fmt(row.equity) },
    convertedEquity(data),
    { head: "Margin level", cell: (row) => share(row.margin_level_pct, 0) },
    { head: "Status", cell: statusOf, kind: "word" },
  ]);
}

/**
 * Adds one column at most, to keep the table narrow enough to read: rupiah when its rate is known,
 * else dollars. With neither rate it gives false and the table goes without.
 */
function convertedEquity({ fx }: RiskReportData): Column<StressRow> | false {
  const { usd, idr } = otherCurrencies(fx);
  if (idr !== null) return { head: "Equity (Rp)", cell: (row) => rupiah(row.equity * idr) };
  return usd !== null && { head: "Equity (USD)", cell: (row) => fmt(row.equity * usd) };
}

/**
 * Whatever isn't ok, unknown or a margin call falls through to "Stop-out". A new state in
 * `StressRow` therefore needs its own line here, or it will be shown as a stop-out.
 */
function statusOf({ status: state }: StressRow): Html {
  if (state === "ok") return status(ct("Aman"), "gain");
  if (state === "unknown") return status(ct("Tidak diketahui"));
  return state === "margin_call" ? status("Margin call") : status("Stop-out", "loss");
}
