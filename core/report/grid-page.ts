/*
 * Renders the page about the grid of one symbol: a headline with the net lots and floating result,
 * sentences on break-even and stop-out, then the sections. `ladderOf` runs once, and its price
 * bands feed the chart, the key figures and the folded table, so these agree with each other. The
 * sentences and tables read the analysis directly. Parts that don't apply are passed on as `false`
 * instead of text, which is how a page without open positions loses its position tables but keeps
 * the ladder and key figures.
 */
import { ct } from "../text/ct.ts";
import { type Ladder, ladderOf, stopOutOf } from "./ladder.ts";
import { bandLabel, ladderChart } from "./ladder-chart.ts";
import { moneyFigures } from "./money-figures.ts";
import { figs, folded, result, section, table } from "./page/blocks.ts";
import { convSentence } from "./page/currency.ts";
import { fmt, lots, movement, NONE, sentences, signed } from "./page/format.ts";
import type { Html } from "./page/html.ts";
import { legend } from "./page/marks.ts";
import { page } from "./page/page.ts";
import type { GridReportData } from "./records.ts";
import { nettingNote, protectionNote, unknownMarginNote } from "./stress-section.ts";

export function renderGridHtml(data: GridReportData): string {
  const { account, analysis, currency, warnings } = data;
  const { symbol, net_lots: net } = analysis;
  const ladder = ladderOf(data);
  // A net of 0 has two meanings, told apart by whether positions exist: BUY and SELL cancel out,
  // or nothing is open. Otherwise the sign becomes the side, so -0.3 is told as 0.3 lots SELL.
  const held =
    net === 0
      ? data.positions.length > 0
        ? ct("{symbol}: BUY dan SELL seimbang", { symbol })
        : ct("{symbol}: belum ada posisi", { symbol })
      : ct("{lots} lot {side} di {symbol}", { lots: lots(Math.abs(net)), side: net > 0 ? "BUY" : "SELL", symbol });
  return page({
    title: `Grid ${symbol} ${account}`,
    data,
    acct: ct("Analisa grid, akun {account}", { account }),
    headline: `${held}, floating ${signed(analysis.floating_total)} ${currency}`,
    lede: sentences(
      convSentence(data.fx, analysis.floating_total, (amount) => ct("Floating setara {amount}.", { amount }), true),
      breakevenSentence(data),
      stopOutSentence(data),
    ),
    warnings,
    body: [
      ladderSection(ladder, data),
      keyFigures(ladder, data),
      data.positions.length > 0 && [byMagic(data), largest(data)],
      allLevels(ladder),
    ],
  });
}

/**
 * Says nothing when the analysis has no break-even price or no distance to it.
 */
function breakevenSentence({ analysis, digits }: GridReportData): string | false {
  const { breakeven_price_all: price, distance_to_breakeven: distance } = analysis;
  if (price === null || distance === null) return false;
  // Must come before the sign test below, where a distance of 0 would fall through to the sentence
  // about a move still needed.
  if (distance === 0) return ct("Harga sekarang tepat di titik impas.");
  const { dir, amount: move } = movement(distance, digits);
  const way = { dir, move, price: fmt(price, digits) };
  // The distance is signed, and so are the net lots. With 0.5 lots BUY and a distance of -3, price
  // has to fall to reach break-even, so the positions are in profit now and the sentence tells
  // when that is used up. With +3 the product is positive and the move is one they still need. For
  // net SELL both signs turn around.
  return distance * analysis.net_lots < 0
    ? ct("Untung semua posisi habis bila harga {dir}{move} ke {price}.", way)
    : ct("Harga perlu {dir}{move} ke {price} agar semua posisi impas.", way);
}

function stopOutSentence(data: GridReportData): string | false {
  // An unknown margin is told first, so that no estimate is given beside it.
  if (data.stress?.stop_out_unknown) return unknownMarginNote([data.analysis.symbol]);
  const stopOut = stopOutOf(data);
  if (!stopOut) return false;
  // An estimate without a price means that stop-out isn't reached, which is worth a sentence; no
  // estimate at all, handled above, stays silent. `keyFigures` keeps the same distinction.
  if (!stopOut.price) return ct("Pada margin sekarang, akun tidak terkena stop-out oleh simbol ini.");
  return ct(
    "Perkiraan kasar stop-out di {price}, {move} dari harga sekarang, bila SL tidak menutup posisi lebih dulu.",
    {
      price: fmt(stopOut.price, data.digits),
      move: fmt(stopOut.move, data.digits),
    },
  );
}

function ladderSection(ladder: Ladder, data: GridReportData): Html {
  const { bands, step, bandDigits, stopOut, stopOutDrawn } = ladder;
  // A floating of 0 counts as a gain in the legend, so bands without an open position are taken
  // out first. Otherwise a band of pending orders could bring in a colour that the chart has no
  // use for.
  const open = bands.filter(({ count }) => count > 0);
  // A known stop-out that the ladder leaves undrawn is told in words, so that its absence from the
  // chart isn't read as no risk.
  const tooFar = stopOut !== null && !stopOutDrawn;
  return section(
    "lad",
    ct("Lot per level harga"),
    [
      ct("Tiap batang menjumlahkan lot yang dibuka dalam rentang harga {step}.", { step: fmt(step, bandDigits) }),
      tooFar && ct(" Perkiraan stop-out ({price}) terlalu jauh untuk digambar.", { price: fmt(stopOut, data.digits) }),
    ],
    ladderChart(ladder, data),
    legend(
      open.some(({ floating }) => floating >= 0) && ["gain", ct("Posisi terbuka, sedang untung")],
      open.some(({ floating }) => floating < 0) && ["loss", ct("Posisi terbuka, sedang rugi")],
      data.pending.length > 0 && ["hollow", ct("Pending order")],
    ),
  );
}

function keyFigures({ now, stopOut }: Ladder, data: GridReportData): Html {
  const { analysis, digits, currency } = data;
  const { buy, sell, stop_out_estimate: estimate, pending_orders: pending } = analysis;
  const { amount, change } = moneyFigures(data);
  const isUnknown = data.stress?.stop_out_unknown;
  // What stands in place of a price: unknown margin, an estimate that finds no stop-out, or no
  // estimate at all. The unknown case is tested first, as in `stopOutSentence`.
  const noStopOut = isUnknown ? ct("tidak diketahui") : stopOutOf(data) ? ct("tidak tercapai") : NONE;
  // For the value of a price move, `unit` is set after the spread so that the account's currency
  // replaces any unit that `change` brings. A missing estimate gives its equity cushion as null.
  const list = [
    { label: ct("Harga sekarang"), value: fmt(now, digits) },
    { label: ct("Titik impas"), value: fmt(analysis.breakeven_price_all, digits) },
    { label: ct("Perkiraan stop-out"), value: stopOut ? `≈ ${fmt(stopOut, digits)}` : noStopOut },
    { ...change(ct("Nilai tiap 1,00 gerak harga"), analysis.value_per_1_price_move), unit: currency },
    { label: ct("Lot BUY"), value: lots(buy.lots), unit: ct("{n} posisi", { n: buy.positions }) },
    { label: ct("Rata-rata BUY"), value: fmt(buy.average_price, digits) },
    { label: ct("Lot SELL"), value: lots(sell.lots), unit: ct("{n} posisi", { n: sell.positions }) },
    { label: ct("Rata-rata SELL"), value: fmt(sell.average_price, digits) },
    amount(ct("Bantalan equity"), estimate?.equity_cushion ?? null),
    { label: ct("Pending order"), value: fmt(pending.count, 0), unit: `${lots(pending.lots)} lot` },
  ];
  // The caveat depends on how the estimate was made: with stress data, pending orders that price
  // touches count as filled; without it, margin is held fixed. A change to either calculation
  // needs its sentence changed too.
  const note = data.stress
    ? ct(
        "Perkiraan stop-out kasar: pending order yang tersentuh ikut dihitung terisi, SL tidak dihitung, simbol lain diam.",
      )
    : ct(
        "Perkiraan stop-out kasar: margin dianggap tetap, tidak ada posisi baru, SL tidak dihitung, simbol lain diam.",
      );
  // The added notes begin with their own space, as does the one in `ladderSection`, to keep them
  // apart from the sentence before.
  const notes = [
    note,
    data.stress?.protection_left_out && ` ${protectionNote()}`,
    data.stress?.joins_left_out && ` ${nettingNote()}`,
  ];
  return section("key", ct("Angka penting"), notes, figs(list, "summary"));
}

/**
 * Magic 0 is falsy, so `||` swaps it for the text that marks a manual position. Other numbers are
 * shown as they are.
 */
const byMagic = ({ analysis }: GridReportData): Html =>
  section(
    "mag",
    ct("Per magic number"),
    ct(
      "0 berarti tanpa nomor, seperti posisi yang dibuka manual di MT5. Posisi dari ZUV memakai nomor yang sama, baik Anda maupun AI yang membukanya.",
    ),
    table(
      analysis.by_magic,
      [
        { head: "Magic", cell: (row) => row.magic || "0 (manual)" },
        { head: ct("Posisi"), cell: (row) => row.positions },
        { head: ct("Lot"), cell: (row) => lots(row.lots) },
        { head: "Floating", cell: (row) => result(row.floating) },
      ],
      "magic",
    ),
  );

/**
 * Nothing is sorted or cut here: the rows come as the analysis lists them, and the "five" in the
 * caption has to match the number that it picks.
 */
const largest = ({ analysis, digits }: GridReportData): Html =>
  section(
    "big",
    ct("Posisi terbesar"),
    ct("Lima posisi dengan lot terbesar."),
    table(
      analysis.largest_positions,
      [
        { head: ct("Tiket"), cell: (row) => row.ticket },
        { head: ct("Arah"), cell: (row) => row.type, kind: "word" },
        { head: ct("Lot"), cell: (row) => lots(row.volume) },
        { head: ct("Harga buka"), cell: (row) => fmt(row.price_open, digits) },
        { head: "Floating", cell: (row) => result(row.floating) },
        { head: "Magic", cell: (row) => row.magic },
      ],
      "largest",
    ),
  );

/**
 * Takes the bands unfiltered, so those with nothing but pending orders are listed too. `bandLabel`
 * gets the ladder along with the row, since a band's label depends on both.
 */
function allLevels(ladder: Ladder): Html {
  const levels = table(
    ladder.bands,
    [
      { head: ct("Rentang harga"), cell: (row) => bandLabel(row, ladder) },
      { head: ct("Posisi"), cell: (row) => row.count },
      { head: ct("Lot terbuka"), cell: (row) => lots(row.open) },
      { head: "Floating", cell: (row) => result(row.floating) },
      { head: ct("Pending order"), cell: (row) => row.pendCount },
      { head: ct("Lot pending"), cell: (row) => lots(row.pend) },
    ],
    "levels",
  );
  return section("lv", ct("Semua level"), "", folded(ct("Tampilkan tabel lot per level harga"), levels));
}
