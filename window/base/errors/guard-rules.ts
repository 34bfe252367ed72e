/*
 * Turns English refusals and warnings about accounts, new orders, money limits, grids, stops and
 * confirmation into Indonesian sentences, as a table of patterns paired with text functions. A
 * text function gets the whole match first and then the groups in the order of their brackets, so
 * a bracket added to or taken from a pattern shifts the parameters beside it. The patterns run
 * from ^ to $: their fixed words must match to the letter, and an unbracketed .* before the $ lets
 * the tail vary. Prices, lots and amounts go through decimalComma, while counts go in as they
 * came. No state is kept between matches.
 */
import { accountKeyText, decimalComma, type ErrorRule, says } from "./rule.ts";

/**
 * Makes the text function for a pending order on the wrong side of the market. Both arguments are
 * fixed when the table is built and the price comes with the match, so a pattern that uses it
 * needs the price as its first group. The first argument is the whole subject, the second the
 * direction plus the quote, since buy limits and sell stops are held against different sides than
 * their opposites. "sekarang" is already in the template. From "a BUY LIMIT must be below the
 * current bid 1.0850" comes "Harga buy limit harus di bawah harga bid sekarang (1,0850)."
 */
const pending = (order: string, bound: string) => (_: string, price: string) =>
  `${order} harus ${bound} sekarang (${decimalComma(price)}).`;
/**
 * Serves the SL and TP rules that compare a level with a plain price. The pattern must capture the
 * refused level first and the price it is held against second; swapped groups would still give a
 * fluent sentence, but a false one. Name, direction and side are not captured, so they have to be
 * repeated by hand beside each pattern: SL goes below for a buy and above for a sell, TP the other
 * way round. "SL 1.0950 must be below 1.0900 for a BUY" becomes "SL 1,0950 harus di bawah 1,0900
 * untuk buy."
 */
const level = (name: string, bound: string, side: string) => (_: string, value: string, price: string) =>
  `${name} ${decimalComma(value)} harus ${bound} ${decimalComma(price)} untuk ${side}.`;
/**
 * Differs from the helper above in telling the reader that the second figure is the market price
 * of the moment, not a price belonging to the order. The two sets of patterns cannot take each
 * other's texts: the plain ones allow a single word between the direction and "for a", and "the
 * current price 1.0900" is four. Their order in the table therefore doesn't matter. "TP 1.0800
 * must be above the current price 1.0900 for a BUY" becomes "TP 1,0800 harus di atas harga
 * sekarang (1,0900) untuk buy."
 */
const levelNow = (name: string, bound: string, side: string) => (_: string, value: string, price: string) =>
  `${name} ${decimalComma(value)} harus ${bound} harga sekarang (${decimalComma(price)}) untuk ${side}.`;

/** What the core refuses before anything reaches the terminal. */
export const guardRules: readonly ErrorRule[] = [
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
    /^(\S+) is not in the allowed symbols( any more)? \((.*)\)$/,
    (_, symbol, dropped, allowed) =>
      `${symbol} tidak ${dropped ? "lagi " : ""}termasuk simbol yang diizinkan (${allowed}).`,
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
    /^spread is (?:now )?(\d+) points; the limit is (\d+)$/,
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

  // The time of new orders
  [
    /^the file of the risk limits was lost, so new orders wait until .*$/,
    says(
      "File batas risiko hilang, jadi order baru menunggu. Periksa batasnya di Pengaturan, bagian Batas risiko, lalu simpan.",
    ),
  ],
  [/^new orders are only allowed (\S+) WIB$/, (_, hours) => `Order baru hanya boleh pukul ${hours} WIB.`],
  [
    /^(\d+) orders were sent in the last hour; the limit is (\d+) per hour$/,
    (_, sent, limit) => `Satu jam terakhir sudah terkirim ${sent} order; batasnya ${limit} per jam.`,
  ],
  [
    /^high-impact news for (\S+) \((.*)\) is (\d+) min (away|ago); no new orders within (\d+) min of it$/,
    (_, currency, event, minutes, when, pause) =>
      `Berita besar ${currency} (${event}) ${minutes} menit ${when === "ago" ? "lalu" : "lagi"}. Order baru dijeda ${pause} menit sebelum dan sesudahnya.`,
  ],

  [
    /^the news calendar of MT5 cannot be read, so the pause of (\d+) min around news is not kept$/,
    (_, pause) => `Kalender berita MT5 tidak terbaca, jadi jeda ${pause} menit sekitar berita besar tidak dijaga.`,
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
    /^max_risk_per_trade_usd is set but the account currency cannot be converted to USD$/,
    says("Batas risiko per order terpasang, tetapi mata uang akun ini tidak bisa dihitung ke USD."),
  ],
  [
    /^the price moved: loss at the stop is now (\S+) USD; the limit is (\S+) USD per order$/,
    (_, loss, limit) =>
      `Harga sudah bergerak: rugi di stop loss sekarang ${decimalComma(loss)} USD; batasnya ${decimalComma(limit)} USD per order.`,
  ],
  [
    /^the stop loss cannot be removed: the limit is (\S+) USD of risk per order$/,
    (_, limit) => `Stop loss tidak boleh dihapus: batas risiko ${decimalComma(limit)} USD per order.`,
  ],
  [
    /^loss at the new stop would be (\S+) USD; the limit is (\S+) USD per order$/,
    (_, loss, limit) =>
      `Rugi di stop loss yang baru menjadi ${decimalComma(loss)} USD; batasnya ${decimalComma(limit)} USD per order.`,
  ],
  [
    /^the broker gave no tick value for (\S+), so the risk of this (order|change) cannot be worked out; try again in a moment$/,
    (_, symbol, what) =>
      `Broker belum memberi nilai tick ${symbol}, jadi risiko ${what === "order" ? "order" : "perubahan"} ini belum bisa dihitung. Coba lagi sebentar lagi.`,
  ],
  [
    /^the risk of this order cannot be worked out any more; run the preview again$/,
    says("Risiko order ini tidak bisa dihitung lagi. Buat preview baru."),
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
    /^the assistant is now (\S+) USD down today; the daily limit is (\S+) USD$/,
    (_, loss, limit) =>
      `Hasil asisten hari ini sekarang −${decimalComma(loss)} USD; batas rugi harian ${decimalComma(limit)} USD. Order baru diblokir sampai besok.`,
  ],
  [
    /^no stop loss: the loss on this position is not limited$/,
    says("Tanpa stop loss: rugi posisi ini tidak terbatas."),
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
    /^(\d+) of (\d+) MAY have gone through(?:, and (\d+) did not)?\..*$/,
    (_, unknown, total, failed) =>
      `${unknown} dari ${total} MUNGKIN sudah terkirim${failed ? `, dan ${failed} tidak berhasil` : ""}. Periksa tab Posisi sebelum melakukan hal lain.`,
  ],
  [
    /^(\d+) of (\d+) did not go through\..*$/,
    (_, failed, total) => `${failed} dari ${total} tidak berhasil. Periksa tab Posisi sebelum melakukan hal lain.`,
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
    /^give price, sl, tp or several of them \(0 removes sl \/ tp\)$/,
    says("Isi harga, SL, atau TP (0 menghapus SL atau TP)."),
  ],
  [/^price must be above 0$/, says("Harga harus di atas 0.")],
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
  [/^none of these positions is open$/, says("Posisi-posisi ini sudah tertutup.")],
  [
    /^none of these positions was opened by the assistant; managing other entries is switched off$/,
    says(
      'Posisi-posisi ini bukan milik asisten. Nyalakan "Kelola juga entry manual dan milik EA lain" di Pengaturan kalau ingin menutupnya.',
    ),
  ],
  [
    /^no (position or pending order with a stop loss|position or pending order with a take profit|pending order)(?: of kind .*)? on (?:(BUY|SELL) )?(every symbol|\S+?)(?: that the assistant may manage \((\d+) left out: .*\))?$/,
    (_, what, side, symbol, others) => {
      // The first group can hold just three phrases, and the two about a level end in "stop loss"
      // or "take profit", so testing the last word is enough to tell them apart. The third phrase,
      // "pending order", also lands on "take profit" here; that does no harm because the next line
      // doesn't use the level for it. A new phrase in the pattern would fall into the same branch,
      // so it needs its own case here. Inside this function the name hides the helper `level` that
      // the SL and TP rules call.
      const level = what.endsWith("loss") ? "stop loss" : "take profit";
      // Compares the whole phrase, since the two longer ones contain "pending order" as well and a
      // search for those words would match all three. A kind, as in "no pending order of kind BUY
      // LIMIT on EURUSD", is matched outside the groups, so the reader gets "order pending"
      // without it. With "position or pending order with a stop loss" the level found above is
      // filled in and gives "posisi atau order pending dengan stop loss".
      const found = what === "pending order" ? "order pending" : `posisi atau order pending dengan ${level}`;
      // The side is undefined when the text names none, although its type says string, so it is
      // tested before use. It brings its own trailing space; otherwise a text without a side would
      // show two spaces after "di". "every symbol" stands as an alternative of its own in the
      // pattern because \S+ cannot cross the space in it, and here it is the one value that is
      // translated. "SELL every symbol" gives "SELL semua simbol", "BUY EURUSD" stays as it is,
      // and "EURUSD" alone gives "EURUSD".
      const where = `${side ? `${side} ` : ""}${symbol === "every symbol" ? "semua simbol" : symbol}`;
      // The last group is the number of entries left out, and it is undefined when the text has no
      // such clause; the sentence then ends right after the symbol. It is a string, so even "0"
      // would count as present. The explanation after "left out:" is matched but not shown. "no
      // position or pending order with a stop loss on BUY EURUSD that the assistant may manage (3
      // left out: manual)" becomes "Tidak ada posisi atau order pending dengan stop loss di BUY
      // EURUSD yang boleh dikelola (3 bukan milik asisten)."
      return `Tidak ada ${found} di ${where}${others ? ` yang boleh dikelola (${others} bukan milik asisten)` : ""}.`;
    },
  ],

  // Confirming
  [
    /^unknown or already used confirm token; run the preview again$/,
    says("Preview ini sudah dipakai atau tidak berlaku lagi. Buat preview baru."),
  ],
  [
    /^unknown or already used confirm token; run the preview again only if .*$/,
    says(
      "Preview ini sudah dikonfirmasi dan order-nya mungkin sudah terkirim. Periksa posisi dan order pending sebelum membuat preview baru.",
    ),
  ],
  [
    /^the limits or the mode changed during the preview; run the preview again$/,
    says("Batas risiko atau mode berganti saat preview dibuat. Buat preview baru."),
  ],
  [
    /^the computer slept while this order was under way, so it was not sent; .*$/,
    says("Komputer tidur saat order ini diproses, jadi order tidak dikirim. Buat lagi kalau masih diinginkan."),
  ],
  [/^DRY_RUN was switched on meanwhile$/, says("Mode simulasi dinyalakan sementara itu.")],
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
    /^the user declined this order in the slip; .*$/,
    says("Order ini Anda batalkan di slip. Tidak ada order yang dikirim."),
  ],
  [
    /^the terminal's figure (\S+)(?: of (.+?))? cannot be read .*$/,
    (_, figure, which) =>
      `Angka ${figure}${which ? ` (${which})` : ""} dari MT5 tidak terbaca, jadi batas risiko tidak bisa diperiksa. Menutup, membatalkan, dan merapatkan stop tetap bisa.`,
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
    /^No answer from MT5 \((.*)\)\. The profit target MAY have been set.*$/,
    says("MT5 tidak menjawab. Target total MUNGKIN sudah terpasang: periksa grid ini di MT5 sebelum memasangnya lagi."),
  ],
  [
    /^No answer from MT5 \((.*)\)\. The order MAY have been executed.*$/,
    says(
      "MT5 tidak menjawab. Order MUNGKIN sudah terkirim: periksa posisi dan order pending di Ringkasan sebelum mencoba lagi.",
    ),
  ],

  // Notes on a lot for a risk
  [
    /^The risk is too small for this stop: even the minimum lot (\S+) loses (\S+) USD\.$/,
    (_, lot, loss) =>
      `Risiko terlalu kecil untuk stop ini: lot terkecil ${decimalComma(lot)} pun rugi ${decimalComma(loss)} USD.`,
  ],
  [
    /^The assistant itself may only open (\S+) lot per order \(loss at that size: (\S+) USD\)\.$/,
    (_, lot, loss) =>
      `Batas di Pengaturan hanya ${decimalComma(lot)} lot per order (rugi pada lot itu: ${decimalComma(loss)} USD).`,
  ],
];
