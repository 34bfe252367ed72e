/*
 * Puts into Indonesian what comes back from MT5: the fate of conditional orders, refusals by the
 * EA and the broker, warnings about the performance figures, and failures of the bridge. Most
 * rules need the English text to match from start to end, and where a text is fixed, says ignores
 * the captured groups, as with the milliseconds of a bridge timeout. Broker refusals take a second
 * step: the rule splits the text into code and comment, and the comment is looked up in a table of
 * phrases. Where an order may already have been sent, the sentence asks for a check before placing
 * it again.
 */
import { decimalComma, type ErrorRule, says } from "./rule.ts";

/** Short phrases for what brokers write beside their code; the first that is found anywhere is taken. */
const brokerCommentTexts: readonly (readonly [RegExp, string])[] = [
  [/market (is )?closed/i, "pasar sedang tutup"],
  [/no money|not enough money/i, "margin tidak cukup"],
  [/invalid stops/i, "SL atau TP tidak valid (terlalu dekat atau salah sisi)"],
  [/invalid volume/i, "lot tidak valid"],
  [/invalid price/i, "harga tidak valid"],
  [/requote/i, "harga berubah (requote), coba lagi"],
  [/off quotes|no prices/i, "tidak ada harga dari broker saat ini"],
  [/trade (is )?disabled/i, "trading dinonaktifkan untuk simbol ini"],
  [/autotrading disabled/i, "Algo Trading mati"],
  [/too many requests/i, "terlalu banyak permintaan, tunggu sebentar"],
  [/^done$/i, "berhasil"],
];

/**
 * Gives the reader's phrase for a broker comment, or the comment itself when no pattern fits, so
 * an unfamiliar reason still gets through in the broker's own words. The order of the table
 * decides when a comment fits several patterns: "Invalid stops, requote" gets the text about SL
 * and TP. "done" is tied to the whole comment, so that a longer remark with that word in it isn't
 * reported as a success. In "order rejected by the broker: retcode 10019 No money" the comment is
 * "No money", and the rule ends up with "Order ditolak broker (kode 10019): margin tidak cukup".
 * The code stays visible either way.
 */
const brokerCommentText = (comment: string): string =>
  brokerCommentTexts.find(([pattern]) => pattern.test(comment))?.[1] ?? comment;

/** What the expert, the broker and the connection to them answer, and what their history lacks. */
export const terminalRules: readonly ErrorRule[] = [
  // A conditional order that was left to the expert
  [
    /^the app ended before the EA had taken the conditional order; .*$/,
    says(
      "Aplikasi ditutup sebelum EA menerima order bersyarat ini, jadi order tidak dikirim. Buat lagi kalau masih diinginkan.",
    ),
  ],
  [
    /^the EA does not know it any more, and an order like it was opened since: it may have been sent\. .*$/,
    says(
      "EA tidak lagi mengenalnya, dan ada order serupa yang dibuka sesudahnya. Order MUNGKIN sudah terkirim: periksa posisi dan order pending sebelum memasangnya lagi.",
    ),
  ],
  [
    /^the EA does not know it any more, and MT5 cannot tell now whether it was sent before\. .*$/,
    says(
      "EA tidak lagi mengenalnya, dan MT5 sekarang tidak bisa memastikan apakah order sudah terkirim. Periksa posisi dan order pending sebelum memasangnya lagi.",
    ),
  ],
  [/^the EA did not send the order$/, says("EA tidak mengirim order ini.")],
  // The expert's own refusals
  [
    /^volume (\S+) exceeds the EA limit InpMaxLot = (\S+)$/,
    (_, lot, limit) => `Lot ${decimalComma(lot)} melebihi batas di EA (Max lot per order ${decimalComma(limit)}).`,
  ],
  [
    /^the assistant already has (\d+) entries; EA limit InpMaxEntries = (\d+)$/,
    (_, entries, limit) => `Asisten sudah punya ${entries} entry; batas di EA ${limit} (Max open entries).`,
  ],
  [
    /^managing other entries needs ZUV EA 1\.16 or later$/,
    says("Mengelola entry manual dan milik EA lain butuh EA ZUV 1.16 atau lebih baru."),
  ],
  [
    /^the order magic number is set in the app, which needs ZUV EA 1\.16 or later$/,
    says(
      'Magic number order diatur di aplikasi, dan itu butuh EA ZUV 1.16 atau lebih baru. Pasang EA terbaru, atau pilih "Dari EA" di Pengaturan.',
    ),
  ],
  [
    /^trading is disabled in the EA inputs \(InpAllowTrading = false\)$/,
    says("Trading dimatikan di input EA (InpAllowTrading = false)."),
  ],
  [
    /^Algo Trading is switched off in the terminal toolbar$/,
    says("Algo Trading mati. Nyalakan tombol Algo Trading di toolbar MetaTrader."),
  ],
  [
    /^Algo Trading is not allowed for this EA \(EA properties > Common\)$/,
    says("Algo Trading belum diizinkan untuk EA ini (properti EA, tab Common)."),
  ],
  [/^MT5 is not connected to the broker's server$/, says("MT5 tidak terhubung ke server broker.")],
  [/^trading is not allowed on this account$/, says("Akun ini tidak diizinkan trading.")],
  [
    /^the broker does not allow Expert Advisors to trade on this account$/,
    says("Broker tidak mengizinkan EA trading di akun ini."),
  ],
  [/^unknown symbol: (\S+)$/, (_, symbol) => `Simbol ${symbol} tidak dikenal.`],
  [/^no tick data for (\S+)$/, (_, symbol) => `Belum ada harga untuk ${symbol}.`],
  [
    /^unknown trade action: modify_order$/,
    says("EA yang terpasang belum bisa mengubah order pending. Pasang EA terbaru."),
  ],
  [
    /^the price of a stop-limit order cannot be moved here; cancel it and place a new one$/,
    says("Harga order stop limit tidak bisa digeser. Batalkan order itu, lalu buat yang baru."),
  ],
  [/^unknown command: calendar$/, says("EA yang terpasang belum punya kalender ekonomi. Pasang EA terbaru.")],
  [
    /^order rejected by the broker: retcode (\d+) (.*)$/,
    (_, code, comment) => `Order ditolak broker (kode ${code}): ${brokerCommentText(comment)}`,
  ],
  [
    /^broker check failed: retcode (\d+) (.*)$/,
    (_, code, comment) => `Pemeriksaan broker gagal (kode ${code}): ${brokerCommentText(comment)}`,
  ],

  // Warnings of the performance figures
  [
    /^Balance rebuilt from the history does not match the account balance.*$/,
    says(
      "Saldo hasil hitungan history tidak sama dengan saldo akun. History di terminal mungkin belum lengkap (MT5: tab History, klik kanan, All History), jadi persentase bisa meleset.",
    ),
  ],
  [
    /^Only part of the history was requested.*$/,
    says("Hanya sebagian history yang dihitung, jadi persentase memakai saldo di awal rentang ini."),
  ],
  [
    /^Left out of the percentages \(capital under 5% of the average\).*$/,
    says("Masa saat modal di bawah 5% dari rata-rata tidak ikut dihitung dalam persentase."),
  ],
  [
    /^The broker archived older deals: (\S+) is the balance carried over.*$/,
    (_, balance) =>
      `Broker sudah mengarsipkan deal lama: saldo ${decimalComma(balance)} dari periode itu dianggap modal awal, dan trade sebelum arsip tidak ikut dihitung.`,
  ],
  [
    /^The account holds (\S+) of broker credit.*$/,
    (_, credit) => `Akun ini memegang kredit broker ${decimalComma(credit)}, yang bukan uang Anda sendiri.`,
  ],
  [/^No deals found\.$/, says("Tidak ada deal.")],

  // The bridge
  [
    /^MT5 bridge is not connected\..*$/,
    says("EA belum terhubung. Pastikan MT5 terbuka dan EA ZUV terpasang di chart."),
  ],
  [/^Bridge timeout after (\d+) ms for '(\S+)'$/, says("MT5 tidak menjawab tepat waktu. Coba lagi sebentar lagi.")],
  [
    /^Bridge timeout: the EA (?:was busy|did not answer) .*$/,
    says("MT5 sedang sibuk, jadi permintaan ini tidak dikirim. Coba lagi sebentar lagi."),
  ],
  [
    /^(?:Invalid JSON from bridge for|The EA answered) '(\S+)'.*$/,
    says("Jawaban MT5 tidak terbaca. Coba lagi sebentar lagi."),
  ],
  [/^bridge error for '(\S+)'$/, says("EA menolak permintaan ini tanpa menyebut alasannya.")],
  [/^MT5 bridge disconnected$/, says("Koneksi ke EA terputus.")],
];
