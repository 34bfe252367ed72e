/**
 * Maps Indonesian sentences about a watch, from sending an order to cancelling it, to their
 * English wording. The Indonesian sentence is itself the key, so changing even its punctuation
 * makes a different key, and a lookup by the old wording no longer finds the entry. Names in
 * braces are the same on both sides but may change place: "order {side} {symbol}" becomes "{side}
 * order of {symbol}". Marks such as {+ies} and {+s} stand only in the English, right after a word
 * that follows {n}. Where {why} is followed directly by another sentence, no full stop separates
 * them, so the inserted reason has to bring its own.
 */
export const watch = {
  // Sending a finding
  "Pantauan ini sudah dihapus.": "This watch was deleted.",
  "Pantauan ini mati, jadi ordernya tidak dikirim.": "The watch is off, so the order was not sent.",
  'Pilihan "Saat peluang ditemukan" di pantauan ini sudah diubah.':
    'The choice "When an opportunity is found" of this watch has been changed.',
  "Akun pantauan ini tidak terhubung ke MT5.": "This watch's account is not connected to MT5.",
  "Masa berlaku peluang ini sudah habis.": "This finding is no longer valid.",
  "Saat putaran ini dimulai, order {side} {symbol} dari putaran sebelumnya belum selesai dikirim. Agar tidak dobel, yang ini tidak dikirim.":
    "When this round began, an earlier round's {side} order of {symbol} was still being sent. To avoid doubling it, this one was not sent.",
  "Batas {n} entry sehari untuk pantauan ini sudah tercapai. Hari baru mulai pukul 00.00 WIB.":
    "This watch's limit of {n} entr{+ies} a day is reached. A new day begins at 00:00 WIB.",
  "Tanpa stop loss, lot tidak bisa dihitung dari persen risiko. Pakai lot tetap di pengaturan pantauan.":
    "Without a stop loss a lot cannot be sized from a risk percent. Use a fixed lot in the watch settings.",
  "Harga sudah menyentuh SL peluang ini ({sl}).": "The price has already reached this setup's stop loss ({sl}).",
  "Harga sudah melewati batas batal peluang ini ({level}).":
    "The price has gone past this finding's void level ({level}).",
  "Harga sudah bergerak sejak AI melihatnya, order tidak lagi sesuai: {why}":
    "The price moved since the AI looked, the order no longer fits: {why}",
  "Harga atau akun tidak bisa dibaca: {why}": "The price or the account could not be read: {why}",
  "Simulasi (DRY_RUN): {what} tidak dikirim.": "Simulation (DRY_RUN): {what} was not sent.",
  "Broker menjawab tanpa nomor order dan ordernya tidak terlihat di MT5: {what}.":
    "The broker answered without an order number and the order is not visible in MT5: {what}.",
  "Sambungan ke MT5 putus saat order dikirim dan belum pulih. Periksa MT5: bila ada order berkomentar {mark}, ia tanpa SL dan tidak dicatat pantauan.":
    "The link to MT5 broke while the order was sent and has not come back. Check MT5: an order with the comment {mark} has no SL and is not tracked by the watch.",
  "Sambungan ke MT5 putus saat order dikirim dan belum pulih. Periksa MT5: bila ada order berkomentar {mark}, ia punya SL tetapi tidak diurus pantauan.":
    "The connection to MT5 dropped while the order was being sent and has not come back. Check MT5: an order with the comment {mark} has its SL but is not looked after by the watch.",
  "Komputer tidur saat order ini diproses, jadi order tidak dikirim.":
    "The computer slept while this order was under way, so it was not sent.",
  "MT5 tidak menjawab, dan ordernya tidak ada di MT5: {what}.":
    "MT5 did not answer, and the order is not in MT5: {what}.",
  "Tidak dikirim, ditolak penjaga risiko: {why} Batas ini diatur di Pengaturan > Order dan risiko.":
    "Not sent, refused by the risk guard: {why} This limit is set in Settings > Orders and risk.",
  'Tidak dikirim: broker tidak menerima masa berlaku pada order {symbol}. Tanpa masa berlaku, order bisa tertinggal di broker saat aplikasi tertutup. Minta entry di harga pasar di kolom "Yang dicari", atau pasang order ini sendiri.':
    "Not sent: the broker takes no expiry on {symbol} orders. Without one, an order could be left at the broker while the app is closed. Ask for entries at the market price under What to look for, or place this order yourself.",
  "{what} dibuka, SL {sl}.": "{what} opened, SL {sl}.",
  "{what} dibuka.": "{what} opened.",
  "{what} terisi di {price}.": "{what} filled at {price}.",
  "{what} terisi {part} lot di {price}.": "{what}: {part} lot filled at {price}.",
  "{what} baru terisi {part} lot di {price}; {rest} lot masih menunggu.":
    "{what}: only {part} lot filled at {price} so far; {rest} lot still waiting.",
  "{what} terpasang di {price} tanpa SL.": "{what} placed at {price} without SL.",
  "{what} terpasang di {price}, SL {sl}.": "{what} placed at {price}, SL {sl}.",
  "{what} dibuka tanpa SL dan TP (keluar manual).": "{what} opened without SL or TP (manual exit).",
  "{what} terpasang di {price} tanpa SL dan TP (keluar manual).":
    "{what} placed at {price} without SL or TP (manual exit).",

  // Sizing
  "Lot {lot} di bawah lot terkecil simbol ini ({min}).": "Lot {lot} is below this symbol's smallest lot ({min}).",
  "Broker belum memberi nilai per poin simbol ini, jadi lot tidak bisa dihitung.":
    "The broker gave no value per point for this symbol yet, so the lot cannot be worked out.",
  "Batas lot akun ({max}) di bawah lot terkecil simbol ini ({min}).":
    "The account's lot limit ({max}) is below this symbol's smallest lot ({min}).",
  "Stop loss {sl} terlalu dekat ke harga entry ({entry}): jaraknya di bawah spread atau jarak minimum broker ({least}), jadi lot tidak bisa dihitung.":
    "The stop loss {sl} is too close to the entry ({entry}): nearer than the spread or the broker's smallest distance ({least}), so no lot can be worked out.",
  "Lot dipotong dari {wanted} karena batas lot akun {max}.":
    "Lot cut from {wanted} by the account's lot limit of {max}.",
  "Risiko {p}% meminta {wanted} lot; dipotong batas lot akun {max}.":
    "Risk {p}% asked for {wanted} lot; cut by the account's lot limit of {max}.",
  "Risiko {p}% meminta {wanted} lot; dipotong batas risiko per order.":
    "Risk {p}% asked for {wanted} lot; cut by the risk limit per order.",
  "Dipakai lot terkecil simbol; risiko sebenarnya {real}% dari ekuitas, bukan {p}%.":
    "The symbol's smallest lot was used; the real risk is {real}% of equity, not {p}%.",

  // Handing a finding to the team
  "Tidak diserahkan ke Tim: {why}": "Not handed to the team: {why}",
  "Pantauan ini mati, jadi peluangnya tidak diserahkan.": "The watch is off, so the finding was not handed over.",
  "Dalam 24 jam terakhir Anda menolak peluang serupa dari pantauan ini. Buka sendiri di Tim bila kini cocok.":
    "Within the last 24 hours you said no to a finding like this one of this watch. Open it in the team yourself if it fits now.",
  "Tim Trading AI tidak tersedia di sini.": "The AI Trading Team is not available here.",
  "Batas {n} peluang sehari untuk pantauan ini sudah tercapai. Hari baru mulai pukul 00.00 WIB.":
    "This watch's limit of {n} finding{+s} a day is reached. A new day begins at 00:00 WIB.",
  "entry {v}": "entry {v}",
  'Pantau "{name}" menemukan {order} {symbol} ({tf}): {levels}. Periksa ulang dan eksekusi bila layak. Alasan:':
    'Watcher "{name}" found {order} {symbol} ({tf}): {levels}. Check it again and execute if it holds. Reason:',
  "Diserahkan ke Tim sebagai peluang #{id} (simulasi, tanpa order sungguhan).":
    "Handed to the team as case #{id} (simulation, no real order).",
  "Diserahkan ke Tim sebagai peluang #{id}.": "Handed to the team as case #{id}.",
  "Anda melewatkannya.": "You passed on it.",
  "Diganti peluang lebih baru dari pantauan yang sama.": "Replaced by a newer finding of the same watch.",

  // The AI's actions on the watch's own tickets
  "Tindakan AI atas tiket {ticket} tidak dijalankan: {why}":
    "The AI's action on ticket {ticket} was not carried out: {why}",
  "Pantauan ini mati.": "This watch is off.",
  "Pantauan ini tidak diizinkan mengurus posisi.": "This watch is not allowed to look after positions.",
  "Pantauan ini keluar manual: Anda sendiri yang menutup posisinya.":
    "This watch exits manually: you close its positions yourself.",
  "Tiket ini bukan milik pantauan ini atau sudah tertutup.":
    "This ticket is not this watch's own, or it is closed already.",
  "Tiket ini tidak ada lagi di MT5.": "This ticket is no longer in MT5.",
  "Order ini sudah terisi dan menjadi posisi; yang bisa dilakukan adalah menggeser SL atau menutupnya.":
    "This order has filled and is a position now; what can be done is moving its SL or closing it.",
  "Stop loss tidak boleh melewati posisi awalnya ({sl}).": "The stop loss may not go past where it started ({sl}).",
  "Stop loss hanya boleh digeser ke arah untung, dan sekarang ada di {from}.":
    "The stop loss may only be moved towards profit, and it is at {from} now.",
  "SL posisi {ticket} ({symbol}) digeser dari {from} ke {to}: {reason}":
    "SL of position {ticket} ({symbol}) moved from {from} to {to}: {reason}",
  "Order ini menunggu Anda, karena kata-kata Anda menyebut akun demo dan akun ini real.":
    "This order waits for you, since your words speak of a demo account and this one is real.",
  "Order ini menunggu Anda, karena kata-kata Anda tidak menginginkannya.":
    "This order waits for you, because your words don't want it.",
  'Order ini menunggu Anda, karena preferensi Anda di Pengaturan > AI: "{text}"':
    'This order waits for you, because of your preference in Settings > AI: "{text}"',
  'Order ini menunggu Anda, karena catatan Anda di Pengaturan > AI: "{text}"':
    'This order waits for you, because of your note in Settings > AI: "{text}"',
  "Order ini menunggu Anda. Kata AI-nya: {why}": "This order waits for you. Its AI says: {why}",
  "Kata-kata pemilik akun untuk pantauan ini:": "The account owner's words to this watch:",
  'Kata-kata Anda untuk pantauan ini terlalu panjang untuk tim. Persingkat "Yang dicari" atau koreksinya.':
    'Your words to this watch are too long for the team. Shorten "What to look for" or its corrections.',
  "Anda menulis bahwa Anda sendiri yang menutup posisi. SL-nya tetap.":
    "You wrote that you close positions yourself. Its SL stays.",
  "Pantauan ini bertanya dulu, karena dalam 24 jam terakhir Anda menolak peluang serupa darinya.":
    "This watch asks first, since you said no to a finding like this one within the last 24 hours.",
  "Pantauan ini bertanya dulu, karena yang serupa (simbol dan arah sama) dibuka atau dipasang di luar pantauan ini selagi AI-nya memeriksa.":
    "This watch asks first, since one like it (same symbol and direction) was opened or placed outside this watch while its AI was looking.",
  "Pantauan ini bertanya dulu, karena dengan lot terkecil simbol pun risikonya {real}% dari ekuitas, bukan {p}%.":
    "This watch asks first, since even the symbol's smallest lot risks {real}% of equity, not {p}%.",
  "Pantauan ini bertanya dulu, karena AI-nya melaporkan entry yang sama dua kali. Tiap entry dikirim dengan ukuran penuh dan satu target, jadi yang ini menambah risikonya.":
    "This watch asks first, since its AI reported the same entry twice. Each entry is sent at full size with one target, so this one adds to the risk.",
  'Pantauan ini bertanya dulu, karena {lot} lot bisa lebih besar dari yang Anda tulis di "Yang dicari", koreksi, atau preferensi. Ukurannya hanya diatur di "Ukuran tiap entry".':
    'This watch asks first, since {lot} lot may be more than you wrote in "What to look for", a correction or a preference. Only "Size of each entry" sets the size.',
  "Harga atau batas waktu order ini diubah di luar pantauan ini, jadi pantauan membiarkannya.":
    "The price or the end of this order was changed outside this watch, so the watch leaves it where it is.",
  "Harga order diubah di luar pantauan ini, jadi pantauan membiarkannya.":
    "The order's price was changed outside this watch, so the watch leaves it where it is.",
  "SL diubah di luar pantauan ini, jadi pantauan membiarkannya.":
    "The SL was changed outside this watch, so the watch leaves it where it is.",
  "TP diubah di luar pantauan ini, jadi pantauan membiarkannya.":
    "The TP was changed outside this watch, so the watch leaves it where it is.",
  "Posisi {ticket} ({symbol}) ditutup lebih awal{result}: {reason}":
    "Position {ticket} ({symbol}) closed early{result}: {reason}",
  "Posisi {ticket} ({symbol}) baru ditutup {filled} dari {volume} lot{result}, sisanya masih terbuka. {reason}":
    "Only {filled} of {volume} lots of position {ticket} ({symbol}) were closed{result}, the rest is still open. {reason}",
  "Order {ticket} ({symbol}) dibatalkan AI: {reason}": "Order {ticket} ({symbol}) cancelled by the AI: {reason}",
  "Order ini harus tetap punya stop loss.": "This order has to keep a stop loss.",
  "Jarak stop loss dari harga order tidak boleh lebih lebar dari semula ({was}).":
    "The stop loss may not be further from the order's price than it was ({was}).",
  "Tidak ada yang berubah dari order ini.": "Nothing about this order would change.",
  "Order {ticket} ({symbol}) diubah ({what}): {reason}": "Order {ticket} ({symbol}) changed ({what}): {reason}",
  "MT5 tidak menjawab, dan tindakan itu tidak terlihat di MT5.": "MT5 did not answer, and MT5 shows nothing of it.",
  "Tidak diketahui apakah tindakan AI atas tiket {ticket} sampai di broker. Periksa MT5.":
    "It is not known whether the AI's action on ticket {ticket} reached the broker. Check MT5.",
  harga: "price",
  "Simulasi (DRY_RUN), tidak dijalankan: {what}": "Simulation (DRY_RUN), not carried out: {what}",
  "ditolak penjaga risiko: {why}": "refused by the risk guard: {why}",

  // Looking after waiting orders
  "Masa berlaku peluang ini habis sebelum ada keputusan.": "This finding ran out of time before a decision was made.",
  "Masa berlakunya habis sebelum harga sampai.": "Its time ran out before the price got there.",
  "Harga melewati batas batal ({level}).": "The price went past the void level ({level}).",
  "Order {ticket} dibatalkan.": "Order {ticket} was cancelled.",
  "Order {ticket} dibatalkan aplikasi: {why}": "Order {ticket} was cancelled by the app: {why}",
  "Sisa order {ticket} yang belum terisi dibatalkan aplikasi: {why}":
    "The unfilled rest of order {ticket} was cancelled by the app: {why}",
  "Sisa order {ticket} ({symbol}) yang belum terisi dibatalkan AI: {reason}":
    "The unfilled rest of order {ticket} ({symbol}) was cancelled by the AI: {reason}",
  "Bagian yang sudah terisi telah ditutup.": "The part that had filled is closed.",
  "Order {ticket} semestinya dibatalkan: {why} Simulasi tidak menyentuhnya: batalkan di MT5, atau aktifkan LIVE.":
    "Order {ticket} should be cancelled: {why} The simulation doesn't touch it: cancel it in MT5, or enable LIVE.",
  "Order {ticket} sudah gugur, tetapi belum bisa dibatalkan dan masih bisa terisi; aplikasi terus mencobanya. {why} {refusal}":
    "Order {ticket} is void, but could not be cancelled yet and may still fill; the app keeps trying. {why} {refusal}",
  "Masa berlaku order {ticket} sudah habis.": "The time of order {ticket} has run out.",
  "Order {ticket} tidak lagi ada di broker.": "Order {ticket} is no longer at the broker.",
  "Order itu tidak pernah terisi.": "It was never filled.",
  "Tidak ada yang terbuka darinya.": "Nothing of it is open.",
  "Order terkirim tepat sebelum aplikasi ditutup (tiket {ticket}).":
    "The order went out just before the app was closed (ticket {ticket}).",
  "Aplikasi ditutup saat peluang ini diproses. Order untuk peluang ini tidak ada di MT5.":
    "The app was closed while this finding was being worked on. MT5 holds no order for it.",
  "Aplikasi ditutup saat order ini dikirim; ordernya tidak ada di MT5.":
    "The app was closed while this order was being sent; the order is not in MT5.",
};
