/*
 * Turns English error lines into Indonesian ones by matching them against an ordered table of
 * patterns. `humaniseError` takes a whole error text, splits a list of reasons where there is one,
 * and sends each line through `humaniseErrorLine` to `ruleText`, which runs the first matching
 * rule. Some rules hold reasons of their own and come back in through `reasonList` or
 * `humaniseErrorLine`, so these functions call each other; each round works on a shorter text,
 * which ends the recursion. A line without a rule stays in English and raises no error.
 */
import { getLang } from "../shared/i18n/t.ts";

/*
 * What the main process refuses or fails at reaches the window in English, as the AI clients read it. A reader of
 * Indonesian gets it in Indonesian here. The patterns are tied word for word to the messages of the core and of the
 * expert: a message that changes there has to change here.
 */

/** The pattern and the text made of its groups; a group that took no part in the match is undefined. */
type ErrorRule = readonly [pattern: RegExp, text: (whole: string, ...groups: string[]) => string];

/**
 * Swaps the first point alone, which is enough for one plain number: `0.05` becomes `0,05`, and
 * `12` stays as it is. The value remains text throughout, so trailing zeros survive and `1.10`
 * gives `1,10`, not `1,1`.
 */
const decimalComma = (value: string): string => value.replace(".", ",");

/** The login first: it is what a person knows the account by. */
function accountKeyText(key: string): string {
  // `none` has no colon, so without this test it would come back from the last line as the English
  // word.
  if (key === "none") return "tidak ada";
  // The split is at the last colon, so the part in front may hold colons itself. `Server-1:12345`
  // becomes `12345 @ Server-1`; a key without a colon has no parts to swap and is returned whole.
  const colon = key.lastIndexOf(":");
  return colon < 0 ? key : `${key.slice(colon + 1)} @ ${key.slice(0, colon)}`;
}

/**
 * For rules whose text takes nothing from the message: the returned function ignores the match and
 * its groups. This one and the three builders below are called while the table is being built, so
 * as constants they have to stand above `errorTextRules`, or loading the module would fail.
 */
const says = (text: string) => () => text;
/**
 * The rule supplies the fixed words, and the match supplies the price as its only group. `a BUY
 * LIMIT must be below the current bid 1.0850` becomes `Harga buy limit harus di bawah harga bid
 * sekarang (1,0850).`
 */
const pending = (order: string, bound: string) => (_: string, price: string) =>
  `${order} harus ${bound} sekarang (${decimalComma(price)}).`;
/**
 * Expects a pattern with two groups, the stop loss or take profit first and the price it is
 * compared with second; the other way round, the sentence would state the reverse. `SL 1.1 must be
 * below 1.09 for a BUY` gives `SL 1,1 harus di bawah 1,09 untuk buy.`
 */
const level = (name: string, bound: string, side: string) => (_: string, value: string, price: string) =>
  `${name} ${decimalComma(value)} harus ${bound} ${decimalComma(price)} untuk ${side}.`;
/**
 * Differs from `level` in naming the second number as the present price. The two sets of rules
 * can't take each other's lines, since `(\S+)` spans a single word and `the current price 1.21` is
 * four. `TP 1.2 must be above the current price 1.21 for a BUY` gives `TP 1,2 harus di atas harga
 * sekarang (1,21) untuk buy.`
 */
const levelNow = (name: string, bound: string, side: string) => (_: string, value: string, price: string) =>
  `${name} ${decimalComma(value)} harus ${bound} harga sekarang (${decimalComma(price)}) untuk ${side}.`;

/** The first that matches the whole line is taken. */
export const errorTextRules: readonly ErrorRule[] = [
  // Accounts
  [
    /^the MT5 account changed since the preview \((\S+) -> (\S+)\); run the preview again$/,
    (_, before, now) =>
      `Akun MT5 berganti sejak preview dibuat (${accountKeyText(before)} menjadi ${accountKeyText(now)}). Tidak ada order yang dikirim; buat preview baru.`,
  ],
  [
    /^the EA of account (\S+) is not connected; reconnect it and run the preview again$/,
    (_, account) =>
      `EA akun ${accountKeyText(account)} tidak terhubung. Tidak ada order yang dikirim; sambungkan lagi EA akun itu, lalu buat preview baru.`,
  ],
  [
    /^More than one MT5 account is connected and none is active\. Name one with "account": (.*)\.$/,
    (_, accounts) =>
      `Ada lebih dari satu akun MT5 yang terhubung dan belum ada akun aktif. Pilih akun dulu di pojok kiri atas (${accounts}).`,
  ],
  [
    /^No MT5 account is connected and none is active\. Name one with "account": (.*)\.$/,
    (_, accounts) =>
      `Tidak ada akun MT5 yang terhubung dan belum ada akun aktif. Pilih akun dulu di pojok kiri atas (${accounts}).`,
  ],
  [
    /^Unknown account "(.*?)"\. Known accounts: (.*)\.$/,
    (_, account, known) => `Akun "${account}" tidak dikenal. Akun yang dikenal: ${known}.`,
  ],
  [
    /^Unknown account "(.*?)": no MT5 account has connected yet\.$/,
    (_, account) => `Akun "${account}" tidak dikenal: belum ada akun MT5 yang pernah terhubung.`,
  ],
  [
    /^(\S+) works on one account at a time: name the account.*$/,
    says("Tindakan ini hanya untuk satu akun, tidak bisa untuk semua akun sekaligus."),
  ],
  [
    /^MT5 bridge is not connected for account (\S+)\..*$/,
    (_, account) =>
      `EA akun ${accountKeyText(account)} belum terhubung. Pastikan MT5 akun itu terbuka dan EA ZUV terpasang di chart.`,
  ],

  // New orders
  [
    /^(\S+) is not in the allowed symbols \((.*)\)$/,
    (_, symbol, allowed) => `${symbol} tidak termasuk simbol yang diizinkan (${allowed}).`,
  ],
  [
    /^volume (\S+) is above the limit of (\S+) lot per order$/,
    (_, lot, limit) => `Lot ${decimalComma(lot)} melebihi batas ${decimalComma(limit)} lot per order.`,
  ],
  [
    /^the assistant (?:already|now) has (\d+) entries; the limit is (\d+)$/,
    (_, entries, limit) => `Asisten sudah punya ${entries} entry; batasnya ${limit}.`,
  ],
  [/^(\S+) is not open for trading$/, (_, symbol) => `${symbol} sedang tidak bisa ditradingkan.`],
  [
    /^volume (\S+) is below the symbol minimum (\S+)$/,
    (_, lot, minimum) => `Lot ${decimalComma(lot)} di bawah minimum simbol ini (${decimalComma(minimum)}).`,
  ],
  [/^volume must be a multiple of (\S+)$/, (_, step) => `Lot harus kelipatan ${decimalComma(step)}.`],
  [/^price is required for a pending order$/, says("Order pending butuh harga order.")],
  [/^limit_price is required for a stop-limit order$/, says("Order stop limit butuh harga limit.")],
  [/^stoplimit price is required for a stop-limit order$/, says("Order stop limit butuh harga limit.")],
  [/^expires_in_minutes only applies to pending orders$/, says("Masa berlaku hanya untuk order pending.")],
  [
    /^spread is (\d+) points; the limit is (\d+)$/,
    (_, spread, limit) => `Spread sedang ${spread} point; batasnya ${limit} point. Tunggu spread mengecil.`,
  ],
  [/^a BUY LIMIT must be below the current bid (\S+)$/, pending("Harga buy limit", "di bawah harga bid")],
  [/^a SELL LIMIT must be above the current ask (\S+)$/, pending("Harga sell limit", "di atas harga ask")],
  [/^a BUY STOP trigger must be above the current ask (\S+)$/, pending("Harga buy stop", "di atas harga ask")],
  [/^a SELL STOP trigger must be below the current bid (\S+)$/, pending("Harga sell stop", "di bawah harga bid")],
  [
    /^a BUY STOP LIMIT needs limit_price at or below the trigger price$/,
    says("Harga limit dari buy stop limit tidak boleh di atas harga stop-nya."),
  ],
  [
    /^a SELL STOP LIMIT needs limit_price at or above the trigger price$/,
    says("Harga limit dari sell stop limit tidak boleh di bawah harga stop-nya."),
  ],

  // Money limits
  [
    /^max_risk_per_trade_usd is set but (\S+) cannot be converted to USD$/,
    (_, currency) => `Batas risiko per order terpasang, tetapi ${currency} tidak bisa dihitung ke USD.`,
  ],
  [
    /^a stop loss is required: the limit is (\S+) USD of risk per order$/,
    (_, limit) => `Order ini wajib memakai stop loss: batas risiko ${decimalComma(limit)} USD per order.`,
  ],
  [
    /^loss at the stop is (\S+) USD; the limit is (\S+) USD per order$/,
    (_, loss, limit) => `Rugi di stop loss ${decimalComma(loss)} USD; batasnya ${decimalComma(limit)} USD per order.`,
  ],
  [
    /^max_daily_loss_usd is set but (\S+) cannot be converted to USD$/,
    (_, currency) => `Batas rugi harian terpasang, tetapi ${currency} tidak bisa dihitung ke USD.`,
  ],
  [
    /^the assistant is (\S+) USD down today \(closed (\S+), floating (\S+)\); the daily limit is (\S+) USD$/,
    (_, loss, closed, floating, limit) =>
      `Hasil asisten hari ini −${decimalComma(loss)} USD (tertutup ${decimalComma(closed)}, floating ${decimalComma(floating)}); batas rugi harian ${decimalComma(limit)} USD. Order baru diblokir sampai besok.`,
  ],
  [
    /^no stop loss: the loss on this position is not limited$/,
    says("Tanpa stop loss: rugi posisi ini tidak terbatas."),
  ],

  // Reasons of one step among several
  [/^order (\d+) of the grid: (.*)$/, (_, n, reasons) => `Order ke-${n} grid: ${reasonList(reasons)}`],
  [
    /^(order|position|positions) ([\d, ]+): (.*)$/,
    (_, what, tickets, reasons) =>
      `${what === "order" ? "Order" : "Posisi"} #${tickets.replaceAll(", ", ", #")}: ${reasonList(reasons)}`,
  ],

  // Grids
  [/^a grid has (\d+) to (\d+) orders$/, (_, least, most) => `Grid berisi ${least} sampai ${most} order.`],
  [/^the distance between orders must be above 0$/, says("Jarak antar order harus di atas 0.")],
  [/^the lot must be above 0$/, says("Lot harus di atas 0.")],
  [/^lot_add is needed for lot_mode add$/, says("Lot bertambah butuh tambahan lot tiap order.")],
  [
    /^lot_multiplier of 1 or more is needed for lot_mode multiply$/,
    says("Lot berlipat butuh angka pengali 1 atau lebih."),
  ],
  [/^the stop loss price is missing$/, says("Harga stop loss belum diisi.")],
  [/^the stop loss distance is missing$/, says("Jarak stop loss belum diisi.")],
  [/^the take profit price is missing$/, says("Harga take profit belum diisi.")],
  [/^the take profit distance is missing$/, says("Jarak take profit belum diisi.")],
  [/^the profit target of the grid is missing$/, says("Target total untung belum diisi.")],
  [/^the price of the first order must be above 0$/, says("Harga order pertama harus di atas 0.")],
  [
    /^the grid reaches a price of 0 or below; use fewer orders or a smaller distance$/,
    says("Harga order terakhir grid menjadi 0 atau kurang. Kurangi jumlah order atau perkecil jaraknya."),
  ],
  [
    /^the grid's first (BUY|SELL) (LIMIT|STOP) at (\S+) must be (below|above) the (bid|ask) (\S+)$/,
    (_, side, kind, at, bound, quote, price) =>
      `${side === "BUY" ? "Buy" : "Sell"} ${kind.toLowerCase()} pertama grid (${decimalComma(at)}) harus ${bound === "below" ? "di bawah" : "di atas"} harga ${quote} sekarang (${decimalComma(price)}).`,
  ],
  [
    /^the stop loss (\S+) is on the wrong side of (\d+) order\(s\).*$/,
    (_, price, n) =>
      `Stop loss ${decimalComma(price)} ada di sisi yang salah dari ${n} order. Untuk grid buy harus di bawah semua order, untuk grid sell di atasnya.`,
  ],
  [
    /^the take profit (\S+) is on the wrong side of (\d+) order\(s\).*$/,
    (_, price, n) =>
      `Take profit ${decimalComma(price)} ada di sisi yang salah dari ${n} order. Untuk grid buy harus di atas semua order, untuk grid sell di bawahnya.`,
  ],
  [
    /^a grid of (\d+) orders needs \d+ entries; the assistant has (\d+) of (\d+)$/,
    (_, n, used, limit) => `Grid ${n} order butuh ${n} slot entry; asisten sudah memakai ${used} dari ${limit}.`,
  ],
  [
    /^a grid of (\d+) orders is \d+ orders; (\d+) were sent in the last hour and the limit is (\d+)$/,
    (_, n, sent, limit) => `Grid ini ${n} order; satu jam terakhir sudah terkirim ${sent} dan batasnya ${limit}.`,
  ],
  [
    /^a profit target for the whole grid needs ZUV EA 1\.27 or later.*$/,
    says("Target total butuh EA ZUV 1.27 atau lebih baru. Pasang EA terbaru di MetaTrader."),
  ],
  [
    /^a stop loss on every order is required: the limit is (\S+) USD of risk per trade, and a grid counts as one trade$/,
    (_, limit) =>
      `Semua order grid wajib memakai stop loss: batas risiko ${decimalComma(limit)} USD per trade, dan satu grid dihitung satu trade.`,
  ],
  [
    /^the grid loses (\S+) USD if every order hits its stop; the limit is (\S+) USD per trade, and a grid counts as one trade$/,
    (_, loss, limit) =>
      `Grid ini rugi ${decimalComma(loss)} USD kalau semua order kena stop loss; batasnya ${decimalComma(limit)} USD per trade, dan satu grid dihitung satu trade.`,
  ],
  [
    /^grid (\d+) has no open position or waiting order$/,
    (_, id) => `Grid ${id} tidak punya posisi terbuka atau order menunggu.`,
  ],
  [/^grid (\d+) has no waiting order$/, (_, id) => `Grid ${id} tidak punya order menunggu.`],
  [/^grid (\d+) has no open position$/, (_, id) => `Grid ${id} tidak punya posisi terbuka.`],
  [
    /^no stop loss on every order: the loss of this grid is not limited$/,
    says("Ada order tanpa stop loss: rugi grid ini tidak terbatas."),
  ],
  [
    /^multiplied lots \(martingale\).*$/,
    says("Lot berlipat (martingale): total lot naik cepat, begitu juga rugi saat semua order terisi."),
  ],
  [
    /^(\d+) of (\d+) did not go through\..*$/,
    (_, failed, total) => `${failed} dari ${total} tidak berhasil. Periksa tab Posisi sebelum melakukan hal lain.`,
  ],
  [
    /^the profit target was not set: (.*)$/,
    (_, reason) => `Target total tidak terpasang: ${humaniseErrorLine(reason)}`,
  ],
  [
    /^DRY_RUN: no order exists, so no profit target was set$/,
    says("Simulasi: tidak ada order yang dibuat, jadi target total tidak terpasang."),
  ],
  [/^no order of the grid was sent$/, says("Tidak ada order grid yang terkirim.")],

  // Stop loss and take profit
  [/^SL (\S+) must be below (\S+) for a BUY$/, level("SL", "di bawah", "buy")],
  [/^SL (\S+) must be above (\S+) for a SELL$/, level("SL", "di atas", "sell")],
  [/^TP (\S+) must be above (\S+) for a BUY$/, level("TP", "di atas", "buy")],
  [/^TP (\S+) must be below (\S+) for a SELL$/, level("TP", "di bawah", "sell")],
  [/^SL (\S+) must be below the current price (\S+) for a BUY$/, levelNow("SL", "di bawah", "buy")],
  [/^SL (\S+) must be above the current price (\S+) for a SELL$/, levelNow("SL", "di atas", "sell")],
  [/^TP (\S+) must be above the current price (\S+) for a BUY$/, levelNow("TP", "di atas", "buy")],
  [/^TP (\S+) must be below the current price (\S+) for a SELL$/, levelNow("TP", "di bawah", "sell")],
  [
    /^(SL|TP) is closer than the broker minimum distance \((\d+) points\)$/,
    (_, name, points) => `${name} terlalu dekat dengan harga; jarak minimum broker ${points} point.`,
  ],

  // Open positions and pending orders
  [
    /^volume (\S+) is larger than the position \((\S+)\)$/,
    (_, lot, held) => `Lot ${decimalComma(lot)} lebih besar dari posisinya (${decimalComma(held)}).`,
  ],
  [/^give sl, tp or both \(0 removes the level\)$/, says("Isi SL, TP, atau keduanya (0 menghapus level itu).")],
  [
    /^be_offset must not be larger than be_trigger$/,
    says("Jarak kunci break-even tidak boleh lebih besar dari jarak pemicunya."),
  ],
  [/^be_offset needs be_trigger$/, says("Jarak kunci break-even butuh jarak pemicu.")],
  [
    /^trail is closer than the broker minimum stop distance \((\S+)\)$/,
    (_, distance) => `Jarak trailing terlalu dekat; jarak stop minimum broker ${decimalComma(distance)}.`,
  ],
  [
    /^be_trigger - be_offset is closer than the broker minimum stop distance \((\S+)\)$/,
    (_, distance) =>
      `Jarak pemicu dan kunci break-even terlalu rapat; jarak stop minimum broker ${decimalComma(distance)}.`,
  ],
  [/^distances must not be negative$/, says("Jarak tidak boleh negatif.")],
  [
    /^(?:pending order (\d+) not found|pending order not found: (\d+))$/,
    (_, core, expert) => `Order pending #${core ?? expert} tidak ditemukan (mungkin sudah terpicu atau dibatalkan).`,
  ],
  [
    /^(?:position (\d+) not found|position not found: (\d+))$/,
    (_, core, expert) => `Posisi #${core ?? expert} tidak ditemukan (mungkin sudah tertutup).`,
  ],
  [
    /^(position|order) (\d+) was not (?:opened|placed) by the assistant \(magic (\d+)\);.*$/,
    (_, what, ticket) =>
      `${what === "order" ? "Order" : "Posisi"} #${ticket} bukan milik asisten (dibuka manual atau oleh EA lain). Nyalakan "Kelola juga entry manual dan milik EA lain" di Pengaturan kalau ingin mengubahnya.`,
  ],

  // Confirming
  [
    /^unknown or already used confirm token; run the preview again$/,
    says("Preview ini sudah dipakai atau tidak berlaku lagi. Buat preview baru."),
  ],
  [
    /^trading by AI is paused since .*$/,
    says(
      "Order dari AI sedang dijeda. Tidak ada order yang dikirim; buat preview baru kalau order ini tetap diinginkan.",
    ),
  ],
  [
    /^ZUV is locked with a PIN and .*$/,
    says(
      "Order dari AI ditahan selama ZUV terkunci. Tidak ada order yang dikirim; buat preview baru kalau order ini tetap diinginkan.",
    ),
  ],
  [
    /^confirm token expired after (\d+) s; run the preview again$/,
    (_, seconds) => `Preview kedaluwarsa (berlaku ${seconds} detik). Buat preview baru.`,
  ],
  [
    /^magic number mismatch: server MAGIC_NUMBER=(\d+), EA InpMagic=(\d+)\..*$/,
    (_, own, expert) =>
      `Magic number tidak sama: aplikasi ${own}, EA ${expert}. Samakan InpMagic di EA dengan magic number aplikasi sebelum trading.`,
  ],
  [
    /^No answer from MT5 \((.*)\)\. The order MAY have been executed.*$/,
    says(
      "MT5 tidak menjawab. Order MUNGKIN sudah terkirim: periksa posisi dan order pending di Ringkasan sebelum mencoba lagi.",
    ),
  ],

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
  [/^MT5 bridge disconnected$/, says("Koneksi ke EA terputus.")],
];

/** Short phrases for what brokers write beside their code; the first that is found anywhere is taken. */
export const brokerCommentTexts: readonly (readonly [RegExp, string])[] = [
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
 * Without a hit, or with an empty comment, the broker's own words pass through unchanged. `Market
 * closed` after retcode 10018 ends as `Order ditolak broker (kode 10018): pasar sedang tutup`.
 * This constant may stand below `errorTextRules` although rules use it, because they name it
 * inside functions that run only when a line matches; handing its result to `says` in the table
 * would read it too early.
 */
export const brokerCommentText = (comment: string): string =>
  brokerCommentTexts.find(([pattern]) => pattern.test(comment))?.[1] ?? comment;

/**
 * Returns `undefined`, not the line itself, when no rule fits: `reasonList` needs that difference
 * to tell a complete reason from a fragment, and `humaniseErrorLine` needs it to fall back on the
 * original. A match may lead into `reasonList` and back here, as for `order 3 of the grid: the lot
 * must be above 0`, which gives `Order ke-3 grid: Lot harus di atas 0.`
 */
function ruleText(line: string): string | undefined {
  for (const [pattern, text] of errorTextRules) {
    // The patterns live as long as the module and are used again for later lines. They carry no
    // `g` or `y` flag, so `exec` starts at the beginning each time; with such a flag it would go
    // on from the end of the last match and could miss the same message the next time.
    const match = pattern.exec(line);
    // Spreads the whole match first and the groups after it, which is why the rule functions skip
    // their first parameter as `_`. The cast hides that a group may be `undefined`: `position not
    // found: 77` fills the second group and not the first, so that rule reads `core ?? expert` and
    // gets 77. A rule whose groups sit in alternatives needs the same care, as the type check
    // won't ask for it.
    if (match) return text(...(match as unknown as [string, ...string[]]));
  }
  return undefined;
}

/** Reasons that were joined with "; ". Some hold that sign themselves, so each takes as many pieces as it needs. */
function reasonList(text: string): string {
  // Cuts at each separator, even one inside a reason; the loop below puts such a reason together
  // again. An empty text still gives one empty piece, so the result is then an empty string.
  const pieces = text.split("; ");
  const reasons: string[] = [];
  while (pieces.length > 0) {
    // Tries the first piece, then the first two and so on, until a rule knows the joined text.
    // With `the grid reaches a price of 0 or below; use fewer orders or a smaller distance; the
    // lot must be above 0`, one piece fits no rule and two do, so `end` is 1 and the third piece
    // is left for the next turn. The shortest fit has to win: rules that end in `.*`, such as the
    // one for multiplied lots, would otherwise take the reasons after them as their own tail.
    const end = pieces.findIndex((_, last) => ruleText(pieces.slice(0, last + 1).join("; ")) !== undefined);
    // `findIndex` gives -1 when no join fits, and `-1 + 1 || 1` then takes a single piece, which
    // goes out untranslated. Removing at least one piece per turn is what ends the loop, and
    // giving up just one leaves the reasons behind it their chance: `foo; the lot must be above 0`
    // becomes `foo; Lot harus di atas 0.`
    reasons.push(humaniseErrorLine(pieces.splice(0, end + 1 || 1).join("; ")));
  }
  return reasons.join("; ");
}

/** One message for the reader, or as it came when no rule knows it. */
export function humaniseErrorLine(line: string): string {
  // The patterns are anchored at both ends, so a stray space or line break around the message
  // would defeat them. The language isn't looked at here: a caller that comes straight to this
  // function gets Indonesian in an English window as well, while `humaniseError` tests it first.
  const trimmed = line.trim();
  return ruleText(trimmed) ?? trimmed;
}

/**
 * Includes the first dash, so cutting this off leaves the bare first reason and `split` gives no
 * empty entry at the front. It has to stay equal, character for character, to the head that a
 * refusal arrives with; otherwise the whole list is tried as a single message.
 */
const REASONS = "Not allowed:\n- ";

/** An error text of the main process for the reader of the window's language. */
export function humaniseError(text: string | null | undefined): string {
  // `null`, `undefined` and an empty text all become an empty string, so the result can be shown
  // without another test.
  if (!text) return "";
  // Comes before the trimming, so an English reader gets the text exactly as it arrived, with its
  // line breaks and dashes. The language is asked for on each call, so a text made after a switch
  // follows it.
  if (getLang() === "en") return text;
  const trimmed = text.trim();
  // A text without the head is tried as one message, even if it holds a semicolon. Cutting at
  // semicolons is left to the rules that pass a group on to `reasonList`.
  if (!trimmed.startsWith(REASONS)) return humaniseErrorLine(trimmed);
  const reasons = trimmed.slice(REASONS.length).split("\n- ");
  // Reasons are looked up separately, so known and unknown ones may mix in one list. The reasons
  // `the lot must be above 0` and `spread is 30 points; the limit is 20` become `• Lot harus di
  // atas 0.` and `• Spread sedang 30 point; batasnya 20 point. Tunggu spread mengecil.`, on two
  // lines under the new head.
  return ["Tidak bisa diproses:", ...reasons.map((reason) => `• ${humaniseErrorLine(reason)}`)].join("\n");
}
