/*
 * Maps Indonesian interface text to its English wording for the trading screens: quick orders,
 * closing positions, the order slip and form, symbol search, technical ratings, seasonal patterns
 * and price alerts. The Indonesian sentence itself is the key, so a lookup succeeds only when the
 * text matches character for character, including case, punctuation and placeholder names. Names
 * in braces stand for runtime values and appear again in the English, sometimes in another
 * position. The table holds no logic: nothing here fills a placeholder or checks that both sides
 * agree. One long Telegram passage takes its key from an imported constant, so that wording is
 * kept in one place.
 */
import { TELEGRAM_BOT_HELP } from "../passages.ts";

/**
 * Rewording a key breaks its link with the text that is looked up, while rewording a value is
 * harmless as long as its placeholders keep their names. Placeholder names are not unit letters:
 * with d = 2 and h = 3, "{d} h {h} j" reads "2 h 3 j" and its English "2d 3h", so the literal h in
 * the key means days. The {+s} marker stands where an English plural ending goes and occurs in
 * values only. Keys differing just in case are separate entries, such as untung for "profit" and
 * Untung for "Profit". Number examples are localised too: 4823,15 becomes 4823.15.
 */
export const marketTrading = {
  // Quick-order queue of Beast mode
  "Order terakhir baru selesai setelah {n} detik.": "The last order took {n} seconds.",
  "{n} klik dibatalkan.": "{n} click{+s} cancelled.",
  "{n} klik dibatalkan: {why}.": "{n} click{+s} cancelled: {why}.",
  "{n} klik Beast yang antre dibatalkan: akun atau layar berganti.":
    "{n} queued Beast click{+s} cancelled: the account or the screen was changed.",
  "Broker menolak {n} order berturut-turut.": "The broker refused {n} orders in a row.",
  Antre: "Waiting",
  "Dikirim ke MT5": "Being sent to MT5",
  Terkirim: "Sent",
  "Terkirim, order #{order}": "Sent, order #{order}",
  "Terisi {price}, sama dengan harga klik": "Filled at {price}, the price at the click",
  "Terisi {price}, {gap}": "Filled at {price}, {gap}",
  "Ini tidak menutup {name} {lots} lot Anda: keduanya terbuka sekarang.":
    "This did not close your {name} {lots} lot: both are open now.",
  "lebih baik {gap}": "{gap} better",
  "lebih buruk {gap}": "{gap} worse",
  "Mode simulasi: divalidasi, tidak dikirim": "Simulation mode: validated, not sent",
  "Belum pasti: {why}": "Not certain: {why}",
  "{name} {lot} lot {symbol} MUNGKIN SUDAH terkirim.": "{name} {lot} lot {symbol} may have been sent.",
  "{name} {lot} lot {symbol} ternyata sudah terkirim: #{ticket}.":
    "{name} {lot} lot {symbol} did go through: #{ticket}.",
  "{name} {lot} lot {symbol} ternyata tidak terkirim.": "{name} {lot} lot {symbol} did not go through.",
  ", {n} hilang": ", {n} gone",
  "{type} {lot} lot {symbol} di {price} hilang dan TIDAK membuka posisi.":
    "{type} {lot} lots {symbol} at {price} is gone and opened NOTHING.",
  "Harganya tercapai. Bila bukan dibatalkan di MT5, broker menolaknya, biasanya karena margin bebas kurang.":
    "Its price was reached. Unless it was cancelled in MT5, the broker refused it, mostly because too little margin was free.",
  "Garis itu berubah saat Anda menggesernya, jadi tidak ada yang dikirim.":
    "That line changed while you were moving it, so nothing was sent.",
  "Sudah saya periksa": "I have checked",
  "Gagal: {why}": "Failed: {why}",
  "Tidak diantrekan: antrean penuh ({n})": "Not queued: the queue is full ({n})",
  "Tidak diantrekan: jeda sesudah penolakan": "Not queued: pause after a refusal",
  "Dibatalkan: AI tidak bisa menunggu lebih lama": "Cancelled: the AI could wait no longer",
  "Dibatalkan: antre lebih dari {n} detik": "Cancelled: waited more than {n} seconds",
  "Dibatalkan: antrean dihentikan": "Cancelled: the queue was stopped",
  "Dibatalkan: {why}": "Cancelled: {why}",
  "akun atau layar berganti": "the account or the screen was changed",
  "mode Sell/Buy berganti": "the Sell/Buy mode has changed",
  "mode LIVE atau simulasi berganti": "LIVE or simulation mode was changed",
  "TUTUP SEMUA ditekan": "CLOSE ALL was pressed",
  "posisi ditutup sementara itu": "positions were closed meanwhile",
  "Semua posisi ditutup sementara itu": "All positions were closed meanwhile",
  "Dibatalkan oleh Anda": "Cancelled by you",
  "Tanpa jawaban MT5, sudah Anda periksa": "No answer from MT5, checked by you",
  "{n} antre": "{n} waiting",
  "1 dikirim": "1 being sent",
  "{n} divalidasi": "{n} validated",
  "{n} terkirim": "{n} sent",
  "{n} terisi sebagian": "{n} filled in part",
  "{n} gagal": "{n} failed",
  "antrean penuh": "queue full",
  "jeda sesudah penolakan": "pause after a refusal",
  "order sebelumnya belum terjawab": "the order before it had no answer yet",
  "Tidak diantrekan: {why}": "Not queued: {why}",
  "{n} dibatalkan": "{n} cancelled",
  "Menunggu jawaban MT5": "Waiting for MT5",
  "Buka rincian order Beast": "Open the Beast order details",
  "Antrean {n} dari {max}": "Queue {n} of {max}",
  "Rincian order Beast": "Beast order details",
  Bersihkan: "Clear",
  "Order cepat memakai mode Beast": "Quick orders use Beast mode",
  "Setiap klik Sell atau Buy langsung mengirim order market, tanpa slip konfirmasi. Anda boleh mengklik berkali-kali.":
    "Every click on Sell or Buy sends a market order at once, without the confirmation slip. You may click again and again.",
  "stop otomatis": "automatic stop",
  "hanya sampai order yang menunggu terisi": "only until a waiting order fills",
  "Stop otomatis: EA bisa menggeser SL ini, tetapi hanya ke arah untung.":
    "Automatic stop: the EA may move this SL, but only in your favour.",
  "Stop otomatis: EA tidak bisa memindahkan SL ini ke {price}, tempat seharusnya. SL tetap di sini.":
    "Automatic stop: the EA can't move this SL to {price}, where it belongs. The SL stays here.",
  "seharusnya di {price}": "should be at {price}",
  "Klik untuk menghapusnya.": "Click to remove it.",
  "Hapus stop otomatis": "Remove automatic stop",
  "Hapus stop otomatis #{ticket}": "Remove automatic stop #{ticket}",
  "Di mode LIVE itu order sungguhan dengan uang asli; salah klik pun terkirim.":
    "In LIVE mode that is a real order with real money; a misclick is sent too.",
  "Order dikirim tanpa SL dan TP.": "Orders are sent without SL and TP.",
  "Batas risiko Anda tetap diperiksa di setiap klik.": "Your risk limits are still checked at every click.",
  "Klik yang antre lebih dari {n} detik dibatalkan sendiri.":
    "A click that waits more than {n} seconds is cancelled by itself.",
  "Klik tadi belum mengirim apa pun. Beast berlaku untuk akun ini saja. Pilihan Anda bisa diubah di Setelan chart, tab Trading.":
    "That click has not sent anything yet. Beast holds for this account only. You can change your choice in Chart settings, Trading tab.",
  "Pakai slip konfirmasi": "Use the confirmation slip",
  "Pakai Beast": "Use Beast",
  "Saat Sell atau Buy diklik": "When Sell or Buy is clicked",
  "Slip: konfirmasi dulu. One-click: langsung mengirim, tombol terkunci sampai selesai. Beast: langsung mengirim dan boleh diklik berkali-kali, order dikirim bergiliran. Batas risiko tetap diperiksa. Geseran garis tetap lewat slip. Diingat per akun.":
    "Slip: confirm first. One-click: sends at once, the buttons are locked until it is done. Beast: sends at once and can be clicked again and again, orders are sent one after the other. Risk limits are still checked. Dragging a line still goes through the slip. Remembered per account.",
  "Beast: batas antrean": "Beast: queue limit",
  klik: "clicks",
  "Klik di luar batas ini ditolak.": "Clicks beyond this limit are refused.",
  "Beast: umur antrean": "Beast: queue age",
  "Klik yang menunggu lebih lama dibatalkan.": "A click that waits longer is cancelled.",
  "Slip konfirmasi": "Confirmation slip",
  "Membuka slip konfirmasi dulu. Order baru dikirim setelah Anda menyetujuinya.":
    "Opens the confirmation slip first. The order is sent only after you approve it.",
  "Satu klik langsung mengirim. Tombol terkunci sampai order itu selesai.":
    "One click sends at once. The buttons are locked until that order is done.",
  "Satu klik langsung mengirim, dan Anda bisa terus mengklik. Order dikirim bergiliran; hasilnya menyusul di baris bawah chart.":
    "One click sends at once, and you can keep clicking. Orders are sent one after the other; their results follow in the row under the chart.",
  "Yang terjadi saat tombol Sell atau Buy di layar Pasar diklik.":
    "What happens when Sell or Buy on the Market screen is clicked.",
  "Berlaku untuk akun aktif saja.": "Holds for the active account only.",
  "Setiap klik langsung mengirim order market, dan klik berikutnya tidak menunggu.":
    "Every click sends a market order at once, and the next click does not wait.",
  "Aktifkan Beast": "Turn on Beast",
  "Batas antrean": "Queue limit",
  "Umur antrean": "Queue age",
  "Klik di luar batas antrean ditolak. Klik yang menunggu lebih lama dari umur antrean dibatalkan, tidak dikirim di harga yang sudah berubah. Kedua angka ini berlaku untuk semua akun.":
    "Clicks beyond the queue limit are refused. A click that waits longer than the queue age is cancelled, not sent at a price that has moved on. Both numbers hold for all accounts.",
  "Menggeser garis SL, TP, dan pending order di chart selalu lewat slip. AI yang Anda izinkan menekan tombol order bisa mengirim order tanpa persetujuan Anda. Atur di Pengaturan > AI > Kendali aplikasi oleh AI.":
    "Dragging SL, TP and pending order lines on the chart always goes through the slip. An AI that you let press the order buttons can send orders without your approval. Set that in Settings > AI > App control by AI.",
  "Beast aktif. Tombol Sell dan Buy di layar Pasar bertanda dua petir.":
    "Beast is on. The Sell and Buy buttons on the Market screen show two flashes of lightning.",
  "Beast aktif: tiap klik langsung mengirim Sell market, boleh berkali-kali":
    "Beast is on: every click sends a market Sell at once, as often as you like",
  "Beast aktif: tiap klik langsung mengirim Buy market, boleh berkali-kali":
    "Beast is on: every click sends a market Buy at once, as often as you like",

  // Profit and loss words, the USD rate note and a day count
  untung: "profit",
  rugi: "loss",
  "Kurs broker, dari {source}": "Broker rate, from {source}",
  "{d} hari {clock}": "{d}d {clock}",

  // Positions tab, close receipts, the Toolbox and closing every shown position
  "{d} h {h} j": "{d}d {h}h",
  "{h} j {m} m": "{h}h {m}m",
  "{m} m": "{m}m",
  "{s} dtk": "{s}s",
  "{n} posisi ditutup": "{n} closed",
  "{n} dari {total} posisi ditutup": "{n} of {total} positions closed",
  "Tutup kuitansi": "Close receipt",
  "Klik tadi tidak dihitung: tombolnya baru saja sampai di bawah kursor. Tunggu sebentar, lalu klik lagi.":
    "That click did nothing: the button had only just come under the pointer. Wait a moment, then click again.",
  "Hasil akhir, sudah termasuk swap dan komisi.": "Final result, swap and commission included.",
  "Perkiraan dari floating terakhir; angka akhir menyusul dari riwayat.":
    "An estimate from the last floating; the final figure follows from the history.",
  "Dipegang {held}": "Held {held}",
  "Simulasi: tidak dikirim": "Simulation: not sent",
  "{n} posisi divalidasi broker.": "{n} position{+s} validated by the broker.",
  "Hari ini jadi": "Today is now",
  "Posisi #{ticket} tidak ditutup: daftar posisi tidak terbaca.":
    "Position #{ticket} was not closed: the position list could not be read.",
  "{n} dilewati: sudah tidak untung.": "{n} skipped: no longer in profit.",
  "{n} dilewati: sudah tidak rugi.": "{n} skipped: no longer at a loss.",
  "Menutup semua posisi yang tampil, untung maupun rugi. Angkanya perkiraan dari floating saat ini.":
    "Closes every position shown, in profit or not. Figures are estimates from the current floating.",
  "{n} rugi": "{n} in loss",
  Tipe: "Type",
  "Harga kini": "Current price",
  menunggu: "waiting",
  Saldo: "Balance",
  "Kiri atas": "Top left",
  "Kiri bawah": "Left bottom",
  "Bawah kiri": "Bottom left",
  "Bawah kanan": "Bottom right",
  "Kanan bawah": "Right bottom",
  "Kanan atas": "Top right",
  Tempel: "Docked",
  Melayang: "Floating",
  "Sembunyikan Toolbox": "Hide Toolbox",
  "Tampilkan Toolbox": "Show Toolbox",
  "Sembunyikan tabel posisi dan pending": "Hide the table of positions and pending orders",
  "Tabel posisi dan pending bergaya klasik": "Table of positions and pending orders in the classic style",
  "Menu Toolbox": "Toolbox menu",
  "Mode tampilan": "View mode",
  "Pindah ke": "Move to",
  "Ubah {name}": "Change {name}",
  "Ubah harga order": "Change order price",
  "1 posisi": "1 position",
  "TUTUP SEMUA": "CLOSE ALL",
  "UBAH BATAS": "CHANGE LIMITS",
  "Isi stop loss": "Set a stop loss",
  Wajib: "Required",
  "Batas risiko per order: {usd}": "Limit on risk per order: {usd}",
  "{n} dibatalkan, masih terbuka.": "{n} cancelled, still open.",
  "{side} entry dari": "{side} entry from",
  "{side} entry sampai": "{side} entry to",
  "Sudah tertutup sebelumnya: {tickets}.": "Already closed before: {tickets}.",
  "Sekarang sudah tertutup: {tickets}.": "Closed by now: {tickets}.",
  "Kena SL atau TP sebelum penutupan Anda sampai: {tickets}.": "Hit the SL or TP before your close arrived: {tickets}.",
  "Ditutup EA, misalnya di target total, sebelum penutupan Anda sampai: {tickets}.":
    "Closed by the EA, such as at the total target, before your close arrived: {tickets}.",
  "Tidak diubah.": "Not changed.",
  "Bila batas ini diubah, akun lain ikut berubah, kecuali yang mengatur batas ini sendiri.":
    "Changing this limit also changes it for your other accounts, except those that set this limit for themselves.",
  Kembali: "Back",
  "{n} dilewati: sudah tertutup.": "{n} skipped: already closed.",
  "hasil sejauh ini": "result so far",
  Ditutup: "Closed",
  "Yang sudah ditutup tidak bisa dibatalkan.": "What is already closed cannot be undone.",
  "MENGHENTIKAN…": "STOPPING…",
  HENTIKAN: "STOP",
  Untung: "Profit",
  "Perkiraan. Semua ditutup sekaligus di harga pasar.": "An estimate. All closed at once at the market price.",
  "Semua penutupan dikirim sekaligus; menunggu jawaban broker.":
    "Every close was sent at once; waiting for the broker.",
  "{n} dilewati: bukan milik asisten.": "{n} skipped: not opened by the assistant.",
  "{n} belum tertutup: broker belum menjawab atau menolak. Lihat tab Posisi.":
    "{n} not closed yet: the broker has not answered or refused. See the Positions tab.",
  "order pending": "pending orders",
  "{n} posisi terbuka sementara itu.": "{n} position{+s} opened meanwhile.",
  "Masih menunggu dan bisa membuka posisi: {what}.": "Still waiting, and may open positions: {what}.",
  "Masih menunggu di {symbol} dan bisa membuka posisi: {what}.":
    "Still waiting on {symbol}, and may open positions: {what}.",
  "{n} posisi bergembok dilewati.": "{n} locked position{+s} skipped.",
  "{n} posisi bergembok tetap terbuka.": "Still open: {n} locked position{+s}.",
  "Order bersyarat dibatalkan di Otomasi.": "Conditional orders are cancelled in Automation.",
  "TAKE CUANS masih berjalan saat TUTUP SEMUA ditekan. Tekan sekali lagi untuk menutup sisanya.":
    "TAKE CUANS was still under way when CLOSE ALL was pressed. Press it once more to close the rest.",
  "Gagal: {n} posisi masih terbuka.": "Failed: {n} position{+s} still open.",
  "Popup hilang sebelum dijawab, jadi tidak ada yang ditutup. Masih terbuka: {n} posisi.":
    "The popup went before it was answered, so nothing was closed. Still open: {n} position{+s}.",
  "Posisi di akun lain tidak ikut ditutup: {n} menurut data terakhir.":
    "Positions on other accounts stay open: {n} when last read.",
  "Di akun lain masih menunggu menurut data terakhir: {what}.":
    "Still waiting on other accounts when last read: {what}.",
  "{n} posisi lain tetap terbuka.": "Still open after this: {n} other position{+s}.",
  "{n} posisi": "{n} position{+s}",
  "Di simbol lain: {what}.": "On other symbols: {what}.",
  "Belum ada posisi {symbol}.": "No {symbol} positions yet.",
  "posisi untung": "in profit",
  "Tiket #{ticket}": "Ticket #{ticket}",
  TUTUP: "CLOSE",
  "Posisi yang berbalik rugi dilewati.": "Positions that turn to a loss are skipped.",
  "Posisi yang sudah untung saat Anda menekan dilewati; yang baru berbalik untung sesudahnya bisa ikut tertutup.":
    "Positions already in profit as you press are skipped; one that turns to a profit after that may still close.",
  BATAL: "CANCEL",
  "MENUTUP…": "CLOSING…",

  // Settings for chart quick orders, One-click and quick execution of closes
  "Order cepat dari chart": "Quick orders from the chart",
  "Satu klik langsung mengirim order market.": "One click sends a market order at once.",
  "Tidak ada slip dan tidak ada kesempatan membatalkan. Di mode LIVE itu order sungguhan dengan uang asli; salah klik pun terkirim. Batas risiko (lot, simbol, rugi harian) tetap diperiksa.":
    "There is no slip and no chance to cancel. In LIVE mode that is a real order with real money; a misclick is sent too. The risk limits (lot, symbol, daily loss) are still checked.",
  "Aktifkan One-click": "Turn on One-click",
  "One-click aktif. Tombol Sell dan Buy di layar Pasar bertanda petir.":
    "One-click is on. The Sell and Buy buttons on the Market screen show a flash of lightning.",
  "Posisi #{ticket} tidak ditutup.": "Position #{ticket} was not closed.",
  "Tidak ditutup karena tidak untung: {tickets}.": "Not closed, as not in profit: {tickets}.",
  "Sedang untung, akan ditutup": "In profit now, will close",
  "Tidak untung, dibiarkan": "Not in profit, stays open",
  "Posisi #{ticket} masih terbuka: sudah tidak untung. Tekan TUTUP kalau tetap mau ditutup.":
    "Position #{ticket} is still open: it is no longer in profit. Press CLOSE if you want it closed all the same.",
  "Posisi #{ticket} gagal ditutup.": "Position #{ticket} failed to close.",
  "MT5 tidak menjawab. Posisi #{ticket} MUNGKIN sudah ditutup: periksa daftar posisi.":
    "MT5 did not answer. Position #{ticket} MAY have been closed: check the list of positions.",
  "Posisi #{ticket} ditutup.": "Position #{ticket} closed.",
  "Posisi #{ticket} hanya ditutup {lots} dari {volume} lot.":
    "Only {lots} of {volume} lots of position #{ticket} were closed.",
  "Mode simulasi: penutupan posisi #{ticket} divalidasi broker, tidak dikirim.":
    "Simulation mode: closing position #{ticket} was validated by the broker, not sent.",
  "Tidak ada popup dan tidak bisa dibatalkan. Di mode LIVE itu penutupan sungguhan dengan uang asli.":
    "There is no popup and it cannot be undone. In LIVE mode that is a real close with real money.",
  Aktifkan: "Turn on",
  "Eksekusi cepat": "Quick execution",
  "Tombol tutup bekerja dengan satu klik, tanpa popup konfirmasi. Bawaan mati.":
    "The close buttons work with one click, without the confirmation popup. Off by default.",
  "Tanda silang di satu posisi: di tab Posisi, di garis posisi chart, dan di Ringkasan.":
    "The cross of one position: in the Positions tab, on a position line of the chart, and in Overview.",
  "Satu klik langsung menutup posisi itu, untung maupun rugi.":
    "One click closes that position at once, in profit or not.",
  "Semua posisi untung yang sedang tampil.": "Every position in profit that is shown.",
  "Satu klik langsung menutup semua posisi untung yang sedang tampil.":
    "One click closes every shown position in profit at once.",
  "Semua posisi yang sedang tampil, untung maupun rugi.": "Every position shown, in profit or not.",
  "Aktif: langsung dijalankan, tanpa popup.": "On: runs at the click, no popup.",
  "Mati: popup konfirmasi muncul dulu.": "Off: the confirmation popup comes first.",
  "Satu klik akan menutup semua posisi yang tampil": "One click will close every position shown",
  "Posisi rugi ikut ditutup, jadi ruginya langsung menjadi rugi nyata.":
    "Losing positions are closed too, so their loss becomes real at once.",
  "Tidak ada popup dan tidak ada jeda. Salah klik tidak bisa dibatalkan.":
    "There is no popup and no delay. A misclick cannot be undone.",
  'Yang ditutup mengikuti filter daftar saat itu. Dengan filter "Semua", semua posisi yang boleh dikelola aplikasi tertutup.':
    'What is closed follows the list\'s filter at that moment. With the filter "All", every position that the app may manage is closed.',
  "Di mode LIVE ini penutupan sungguhan dengan uang asli.": "In LIVE mode these are real closes with real money.",
  "Saat ini: {n} posisi terbuka, floating {amount}.": "Right now: {n} open positions, floating {amount}.",
  "Saya paham: TUTUP SEMUA akan langsung menutup semua posisi yang tampil tanpa konfirmasi.":
    "I understand: CLOSE ALL will close every shown position at once, without a confirmation.",
  "Penutupan yang disiapkan AI Chat menunggu persetujuan Anda di slip. AI yang Anda izinkan menekan tombol posisi bisa menutup posisi tanpa persetujuan Anda. Atur di Pengaturan > AI > Kendali aplikasi oleh AI.":
    "A close that AI Chat prepares waits for your approval on the slip. An AI that you let press the position buttons can close positions without your approval. Set that in Settings > AI > App control by AI.",
  "Eksekusi cepat aktif: satu klik, tanpa popup. Ubah di Pengaturan.":
    "Quick execution is on: one click, no popup. Change it in Settings.",
  "Mode simulasi: posisi tidak sungguhan ditutup.": "Simulation mode: no position is really closed.",
  "Mau tanpa popup ini?": "Want to skip this popup?",
  "Atur di Eksekusi cepat": "Set it in Quick execution",
  "Eksekusi cepat aktif. Kali ini ditanya dulu, karena tombolnya baru saja muncul di bawah kursor.":
    "Quick execution is on. It asks this time because the button had only just appeared under the pointer.",
  "Eksekusi cepat aktif. Kali ini ditanya dulu, karena tombol, layar, daftar, chart, atau akun baru berubah.":
    "Quick execution is on. It asks this time because the button, screen, list, chart or account has just changed.",

  // The slip: rows, states and buttons
  "Tidak dipasang": "Not set",
  "{from} menjadi {to}": "{from} changed to {to}",
  "Preview dari {name}": "Preview from {name}",
  "Dari sebelum jendela dimuat ulang": "From before the window was loaded anew",
  "{from} dihapus": "{from} removed",
  "{to}, sebelumnya tidak ada": "{to}, none before",
  "Tidak dijawab sampai preview-nya kedaluwarsa. Tidak ada yang dikirim; minta lagi kalau masih perlu.":
    "Not answered before its preview expired. Nothing was sent; ask for it again if you still need it.",
  "EA akun {label} terputus sebelum permintaan ini dikirim. Permintaan ini tidak dikirim; sambungkan lagi lalu buat preview baru.":
    "The EA of account {label} disconnected before this request was sent. This request was not sent; reconnect it, then make a new preview.",
  "Mode LIVE": "LIVE mode",
  "Mode simulasi": "Simulation mode",
  Simulasi: "Simulation",
  "Order untuk akun ini": "Order for this account",
  "Bukan untuk akun di layar Anda, {name}.": "Not for the account on your screen, {name}.",
  "Memeriksa ke batas risiko dan broker…": "Checking the risk limits and the broker…",
  "Tidak bisa diproses": "Cannot be processed",
  "Tidak bisa diproses:": "Cannot be processed:",
  "Harga sekarang": "Current price",
  "Rugi saat ini": "Current loss",
  "Untung saat ini": "Current profit",
  "Harga masuk": "Entry price",
  "Harga order": "Order price",
  "Hasil jika kena SL": "Result if SL is hit",
  "Hasil jika kena SL break-even": "Result if the break-even SL is hit",
  "Hasil jika kena TP": "Result if TP is hit",
  "Rugi jika kena SL": "Loss if SL is hit",
  "Untung jika kena TP": "Profit if TP is hit",
  "Biaya spread": "Spread cost",
  "Komisi, seperti terakhir kali": "Commission, as last charged",
  "belum diketahui untuk {symbols}": "not known yet for {symbols}",
  "Termasuk swap": "Swap included",
  "Belum dipotong komisi, seperti terakhir kali": "Before commission, as last charged",
  "Nilai per 1,00 gerak harga": "Value per 1.00 price move",
  "Nilai per pip ({pip})": "Value per pip ({pip})",
  "Margin dipakai": "Margin used",
  "0 (leverage tak terbatas)": "0 (unlimited leverage)",
  "Entry asisten sesudahnya": "Assistant entries afterwards",
  "Sudah ditutup lagi": "Closed again since",
  "Tekanan tadi tertahan terlalu lama, jadi belum ada yang dikirim. Kalau masih diinginkan, tekan sekali lagi.":
    "That press was held up for too long, so nothing has been sent yet. If you still want it, press once more.",
  "Tekanan tadi belum mengirim apa pun, karena order dari AI baru saja terkirim. Kalau yang ini masih diinginkan juga, tekan sekali lagi.":
    "That press sent nothing yet, because an AI's order had just gone out. If you still want this one as well, press once more.",
  "Belum ada yang ditutup: posisinya berubah tepat sebelum Anda menekan.":
    "Nothing has been closed: the position changed right before you pressed.",
  "Posisi ini sementara itu sudah diubah di tempat lain: {from} → {to} lot.":
    "This position has meanwhile been changed elsewhere: {from} → {to} lot.",
  "Sementara itu sudah diubah di tempat lain: {changes}.": "Changed elsewhere meanwhile: {changes}.",
  "Tombol di bawah menutup {volume} lot lagi.": "The button below closes another {volume} lot.",
  "Tombol di bawah menutup semuanya.": "The button below closes all of it.",
  "{what} sementara itu sudah diubah di tempat lain: {change}. Perubahan Anda ini membatalkannya.":
    "{what} has meanwhile been changed elsewhere: {change}. Your change takes that back.",
  "Harga sudah di {price}, melewati {level} order ini. Broker akan menolaknya.":
    "The price is at {price}, beyond this order's {level}. The broker will refuse it.",
  "Harga sudah di {price}, melewati {level} order pertama. Broker akan menolak order itu.":
    "The price is at {price}, beyond the first order's {level}. The broker will refuse that order.",
  "Harga sudah melewati order ini. Broker akan menolaknya.":
    "The price has passed this order. The broker will refuse it.",
  "Harga sudah melewati {price}. Broker akan menolak perubahan ini.":
    "The price has passed {price}. The broker will refuse this change.",
  "Harga sudah melewati order ke-{list}. Broker akan menolaknya, sisanya tetap dikirim.":
    "The price has passed these orders of the grid: {list}. The broker will refuse them; the rest are still sent.",
  "{what} sementara itu sudah diubah di tempat lain: {change}. Perubahan ini tidak bisa dikirim lagi; siapkan lagi kalau tetap diinginkan.":
    "{what} has meanwhile been changed elsewhere: {change}. This change can't be sent any more; prepare it again if it is still wanted.",
  "Belum ada yang dikirim.": "Nothing has been sent yet.",
  "Anda menekan tepat saat slip ini muncul. AI tidak bisa mengirimnya sampai Anda menjawab sekali lagi.":
    "You pressed just as this slip appeared. The AI can't send it until you answer once more.",
  "Klik tadi tidak dihitung: slip ini baru saja muncul di atasnya. Kalau masih diinginkan, klik lagi setelah slip ini.":
    "That click did nothing: this slip had only just come over it. If you still want it, click again after this slip.",
  "Siapkan lagi": "Prepare again",
  "Sudah terisi dan sekarang posisi terbuka: {tickets}. Ini tidak ikut dibatalkan.":
    "Filled meanwhile, and open positions now: {tickets}. These are not cancelled.",
  "Tidak menunggu lagi (mungkin sudah terpicu atau dibatalkan): {tickets}.":
    "No longer waiting (may have been triggered or cancelled): {tickets}.",
  "Harga sudah bergerak ke {price}. Order ini akan terisi di sekitar harga itu.":
    "The price has moved to {price}. This order will be filled near there.",
  "Harga sudah bergerak ke {price}. Bila terisi di sana, hasil {results}.":
    "The price has moved to {price}. Filled there, the result is {results}.",
  "jika kena SL {result}": "{result} at the SL",
  "jika kena TP {result}": "{result} at the TP",
  "Spread melebar sejak preview ini. Biayanya sekarang {cost}.":
    "The spread has widened since this preview. It now costs {cost}.",
  "Berita besar {currency} {when}: {event}. Spread bisa melebar dan harga bergerak cepat.":
    "High-impact news {currency} {when}: {event}. The spread may widen and the price may move fast.",
  "Preview kedaluwarsa, buat ulang": "Preview expired, make a new one",
  "Disiapkan sebelum permintaan yang baru saja terkirim. Margin dan jumlah entry di sini belum menghitungnya.":
    "Prepared before what has just gone out. The margin and the number of entries here don't count it yet.",
  "MUNGKIN, MT5 tidak menjawab": "MAYBE: MT5 did not answer",
  "Sementara itu {order} sudah dikirim ke broker, juga dari {sender}. Kirim yang ini hanya kalau Anda mau keduanya.":
    "Meanwhile {order} has gone to the broker, also from {sender}. Send this one only if you want both.",
  "Sementara itu {orders} sudah dikirim ke broker, juga dari {sender}. Kirim yang ini hanya kalau Anda mau semuanya.":
    "Meanwhile {orders} have gone to the broker, also from {sender}. Send this one only if you want all of them.",
  "Sementara itu sudah dikirim ke broker, dari {sender}: {orders}. Kirim yang ini hanya kalau Anda mau menambahnya.":
    "Meanwhile sent to the broker, from {sender}: {orders}. Send this one only if you want it as well.",
  "Sementara itu dipasang order bersyarat, dari {sender}: {orders}. Kirim yang ini hanya kalau Anda mau menambahnya.":
    "Meanwhile a conditional order was set, from {sender}: {orders}. Send this one only if you want it as well.",
  "Sebelum ini, dari {sender}: {order}. {outcome}": "Before this, from {sender}: {order}. {outcome}",
  "Sebelum ini masih ada {n} hasil lain. Periksa tab Posisi dan tab Pending.":
    "Before this, there were {n} more result{+s}. Check the Positions and Pending tabs.",
  "Sesudah ini, dari {sender}: {order}. {outcome}": "After this, from {sender}: {order}. {outcome}",
  "Sesudah itu masih ada {n} hasil lain. Periksa tab Posisi dan tab Pending.":
    "After that, {n} more result{+s}. Check the Positions and Pending tabs.",
  "AI menunggu jawaban Anda: {orders}. Slipnya tampil setelah yang sedang terbuka selesai dan Anda berhenti sejenak.":
    "An AI waits for your answer: {orders}. Its slip opens once you have finished with what is open, and paused for a moment.",
  "Sesudah slip ini masih ada {n} slip AI yang menunggu jawaban Anda: {orders}.":
    "After this one, you have {n} more slip{+s} from AIs to answer: {orders}.",
  "Sesudah slip ini {sender} juga menyiapkan {orders}, mungkin sebagai penggantinya. Setujui yang ini hanya kalau Anda mau ini juga.":
    "After this slip, {sender} has also prepared {orders}, perhaps to replace it. Approve this one only if you want it as well.",
  "Anda menulis lagi ke AI Chat setelah slip ini disiapkan. Setujui hanya kalau Anda masih menginginkannya.":
    "You have written to AI Chat again since this slip was prepared. Approve it only if you still want it.",
  "Slip ini menggantikan yang sebelumnya dari {sender}: {changes}.":
    "This slip replaces the earlier one from {sender}: {changes}.",
  "Slip ini menggantikan yang sebelumnya dari {sender}.": "This slip replaces the earlier one from {sender}.",
  "Slip ini muncul di tempat slip lain. Tombol untuk menyetujuinya menyusul.":
    "This slip has come where another stood. The button that approves it comes next.",
  "Sudah saya baca": "I have read it",
  "Berlaku {n} detik lagi": "Valid for {n} more second{+s}",
  "Menekan tombol di bawah mengirim order sungguhan ke broker dengan uang asli.":
    "Pressing the button below sends a real order to the broker with real money.",
  "Mode simulasi: broker hanya memvalidasi, tidak ada order yang dikirim.":
    "Simulation mode: the broker only validates, no order is sent.",
  "Mengirim…": "Sending…",
  "Kirim ke {account}": "Send to {account}",
  "Order ini sudah terisi. Yang Anda ketik di atas belum dikirim.":
    "This order has filled. What you have typed above has not been sent yet.",
  "Order ini sudah terisi. Yang Anda ketik di atas mungkin sudah terkirim.":
    "This order has filled. What you have typed above may have been sent.",
  "Order ini sudah terisi. SL dan TP di atas milik posisinya.":
    "This order has filled. The SL and TP above are its position's.",
  "Order ini tidak menunggu lagi.": "This order no longer waits.",
  "Posisi ini sudah ditutup.": "This position has closed.",
  "Yang Anda ketik di atas tidak dikirim.": "What you have typed above was not sent.",
  "Yang Anda ketik di atas mungkin sudah terkirim.": "What you have typed above may have been sent.",
  "Ya, batalkan": "Yes, cancel it",
  "Ya, batalkan di {account}": "Yes, cancel on {account}",
  "Menekan tombol di bawah membatalkan order di broker.": "Pressing the button below cancels at the broker.",
  "Ya, tutup": "Yes, close it",
  "Ya, tutup di {account}": "Yes, close on {account}",
  "Menekan tombol di bawah langsung menutupnya di broker. Tidak ada order baru.":
    "Pressing the button below closes this at the broker at once. No new order is sent.",
  "Selama MT5 memblokir trading, tombol di bawah tidak bisa mengirim apa pun ke broker.":
    "While MT5 blocks trading, the button below can't send anything to the broker.",
  "Ya, ubah": "Yes, change it",
  Diubah: "Changed",
  "Ya, ubah di {account}": "Yes, change on {account}",
  "Menekan tombol di bawah mengubah yang sudah ada di broker. Tidak ada order baru.":
    "Pressing the button below changes what is at the broker already. No new order is sent.",
  "Menekan tombol di bawah mengubah aturan stop otomatis di EA. Aturan itu hanya berjalan selama MT5 terbuka dan EA terpasang di chart. Tidak ada order baru.":
    "Pressing the button below changes the automatic stop rule in the EA. The rule works only while MT5 is open and the EA is on the chart. No new order is sent.",
  "Mode simulasi: tidak ada yang sungguhan dibatalkan. Order tetap menunggu di broker.":
    "Simulation mode: nothing is really cancelled. The order still waits at the broker.",
  "Mode simulasi: tidak ada yang sungguhan diubah. Di broker semua tetap seperti semula.":
    "Simulation mode: nothing is really changed. At the broker all stays as it was.",
  "Validasi di {account}": "Validate on {account}",
  "Kirim order": "Send order",
  "Validasi order": "Validate order",
  "Terkirim ke broker": "Sent to the broker",
  "Dikonfirmasi oleh {name}, bukan oleh Anda.": "Confirmed by {name}, not by you.",
  "Divalidasi broker, tidak dikirim": "Validated by the broker, not sent",
  "Mode berganti sejak preview dibuat. Permintaan ini tidak dikirim; buat preview baru.":
    "The mode changed since the preview was made. This request was not sent; make a new preview.",
  "{n} belum pasti": "{n} not certain",
  "{n} diperiksa": "{n} checked",
  "MT5 belum menjawab. Kembali tidak menghentikan penutupan; hasilnya tampil begitu dijawab.":
    "MT5 has not answered yet. Going back does not stop the closing; the result appears as soon as it answers.",
  "MT5 belum menjawab. Menutup slip ini tidak menghentikan pengirimannya; hasilnya tampil begitu dijawab.":
    "MT5 hasn't answered yet. Closing this slip doesn't stop the sending; the outcome shows once there is an answer.",
  "Menekan tombol di bawah mengirim order ke broker. Ini akun demo: bukan uang asli.":
    "Pressing the button below sends the order to the broker. This is a demo account: no real money.",
  "SL pindah ke {to} saat harga mencapai {at}": "SL moves to {to} once the price reaches {at}",
  "{distance} di belakang harga, mulai di {at}": "{distance} behind the price, from {at}",
  "Tutup {part} dari {side} {lot} lot {symbol}": "Close {part} of {side} {lot} lot {symbol}",
  "Tutup {side} {lot} lot {symbol}": "Close {side} {lot} lot {symbol}",

  // The order form screen and its risk summary
  "Beli sekarang di harga ask {ask}.": "Buy now at the ask price {ask}.",
  "Jual sekarang di harga bid {bid}.": "Sell now at the bid price {bid}.",
  "Harga order di bawah bid {bid}: menunggu harga turun lalu beli.":
    "Order price below the bid {bid}: waits for the price to fall, then buys.",
  "Harga order di atas ask {ask}: menunggu harga naik lalu jual.":
    "Order price above the ask {ask}: waits for the price to rise, then sells.",
  "Harga order di atas ask {ask}: beli saat harga menembus ke atas.":
    "Order price above the ask {ask}: buys when the price breaks upwards.",
  "Harga order di bawah bid {bid}: jual saat harga menembus ke bawah.":
    "Order price below the bid {bid}: sells when the price breaks downwards.",
  "Trigger di atas ask {ask}; setelah tersentuh, buy limit dipasang di harga limit (sama dengan atau di bawah trigger).":
    "Trigger above the ask {ask}; once touched, a buy limit is placed at the limit price (at or below the trigger).",
  "Trigger di bawah bid {bid}; setelah tersentuh, sell limit dipasang di harga limit (sama dengan atau di atas trigger).":
    "Trigger below the bid {bid}; once touched, a sell limit is placed at the limit price (at or above the trigger).",
  "Isi harga order.": "Enter the order price.",
  "Buy Limit harus di bawah harga bid sekarang.": "A Buy Limit must be below the current bid price.",
  "Sell Limit harus di atas harga ask sekarang.": "A Sell Limit must be above the current ask price.",
  "Harga Buy Stop harus di atas harga ask sekarang.": "A Buy Stop price must be above the current ask price.",
  "Harga Sell Stop harus di bawah harga bid sekarang.": "A Sell Stop price must be below the current bid price.",
  "Isi harga limit.": "Enter the limit price.",
  "Diisi dari gambar chart Anda yang telah diubah {ai}.":
    "Filled in from a chart drawing of yours that {ai} has changed.",
  "Harga {price} terlalu dekat dengan harga sekarang untuk order pending, jadi ini order di harga pasar.":
    "{price} is too close to the current price for a pending order, so this is an order at the market price.",
  "Lotnya dihitung ulang untuk risiko {usd}.": "Its lot was worked out anew for a risk of {usd}.",
  "Untuk Buy Stop Limit, harga limit harus sama dengan atau di bawah trigger.":
    "For a Buy Stop Limit, the limit price must be at or below the trigger.",
  "Untuk Sell Stop Limit, harga limit harus sama dengan atau di atas trigger.":
    "For a Sell Stop Limit, the limit price must be at or above the trigger.",
  "Form order": "Order form",
  "Angka ini tidak terbaca. Tulis tanpa pemisah ribuan, misalnya 4823,15.":
    "This number cannot be read. Write it without a thousands separator, for example 4823.15.",
  "Isi risiko sebagai jumlah USD, misalnya 25 atau 1500.":
    "Enter the risk as an amount in USD, for example 25 or 1500.",
  "Isi stop loss dan besar risiko dulu.": "Enter the stop loss and the amount at risk first.",
  "Risiko terlalu kecil untuk stop ini.": "The risk is too small for this stop.",
  "{lot} lot, rugi {loss} {currency} jika kena SL.": "{lot} lot, loss {loss} {currency} if SL is hit.",
  "Order baru": "New order",
  "spread {n} point": "spread {n} point{+s}",
  "Jenis order": "Order type",
  "Lainnya: Buy/Sell Stop Limit": "More: Buy/Sell Stop Limit",
  "Batas per order: {lot} lot": "Limit per order: {lot} lot",
  "Harga trigger": "Trigger price",
  "Harga limit": "Limit price",
  "tidak diketahui": "not known",
  "Hapus otomatis setelah": "Remove automatically after",
  "Mode simulasi: order hanya divalidasi broker, tidak dikirim.":
    "Simulation mode: orders are only validated by the broker, not sent.",
  "Hitung lot dari risiko": "Lot size from risk",
  "Berapa lot supaya rugi saat kena stop loss sebesar jumlah ini. Stop loss diambil dari form.":
    "The lot for which the loss at the stop equals this amount. The stop loss is taken from the form.",
  "Risiko maksimal (USD)": "Maximum risk (USD)",
  "Lebih dari seluruh isi akun ({equity}).": "More than the whole account ({equity}).",
  Hitung: "Work out",
  "Pakai {lot} lot": "Use {lot} lot",
  "Rugi harian maks.": "Max daily loss",
  "Sisa rugi harian: dari posisi lewat aplikasi ini saja, dengan seluruh floating-nya, juga yang dibawa dari kemarin.":
    "Daily loss left: of positions through this app only, with all of their floating result, also that carried over from yesterday.",
  "Tidak dibatasi": "Not limited",
  "Risiko per order maks.": "Max risk per order",
  "Trading di EA": "Trading in the EA",
  Diizinkan: "Allowed",
  "Diblokir: {reason}": "Blocked: {reason}",
  "Otomasi sedang terhenti: {reason}": "Automations are held up for now: {reason}",

  // Choosing a symbol: groups, search and permission
  Logam: "Metals",
  Kripto: "Crypto",
  Indeks: "Indices",
  Energi: "Energy",
  Saham: "Stocks",
  Lainnya: "Others",
  "belum diizinkan": "not allowed yet",
  "Simbol cepat": "Quick symbols",
  "Pilih simbol": "Choose a symbol",
  "Cari simbol, mis. EUR, gold, BTC": "Search a symbol, e.g. EUR, gold, BTC",
  "Tidak ada di Market Watch. Ketik minimal 2 huruf untuk mencari di semua simbol broker.":
    "Not in Market Watch. Type at least 2 letters to search all the broker's symbols.",
  "Mencari di semua simbol broker…": "Searching all the broker's symbols…",
  "Tidak ada simbol yang cocok di broker ini.": "No symbol matches at this broker.",
  "Simbol lain di broker": "Other symbols at the broker",
  "Dipilih = ditambahkan ke Market Watch MT5": "Picking one adds it to MT5 Market Watch",
  "tidak bisa ditradingkan": "cannot be traded",
  "Masih ada lagi. Ketik lebih spesifik untuk menyaring.":
    "There are more. Type something more specific to narrow the list.",
  "Berbintang dan terakhir": "Starred and recent",
  "Bintangi {symbol}": "Star {symbol}",
  "{symbol} belum diizinkan": "{symbol} is not allowed yet",
  "di batas risiko, jadi order akan ditolak.": "in the risk limits, so the order will be refused.",
  "Menyimpan…": "Saving…",
  "Izinkan simbol ini": "Allow this symbol",

  // The technical rating panel
  "Jual kuat": "Strong sell",
  Jual: "Sell",
  Netral: "Neutral",
  Beli: "Buy",
  "Beli kuat": "Strong buy",
  Klasik: "Classic",
  "{word}, ruas {n} dari 5": "{word}, segment {n} of 5",
  "{sell} jual, {neutral} netral, {buy} beli": "{sell} sell, {neutral} neutral, {buy} buy",
  "Ringkasan teknikal": "Technical summary",
  "Timeframe ringkasan": "Summary timeframe",
  "Riwayat candle belum cukup untuk dihitung.": "Not enough candle history to work it out.",
  "Menghitung indikator…": "Working out indicators…",
  Osilator: "Oscillators",
  "Sinyal EMA": "EMA signals",
  "Sinyal SMA": "SMA signals",
  "Jenis pivot": "Pivot type",
  "Dihitung dari {n} candle {tf} yang sudah tutup": "Worked out from {n} closed {tf} candles",
  "pivot dari minggu sebelumnya": "pivots from last week",
  "pivot dari hari sebelumnya": "pivots from the day before",
  "Hitungan indikator, bukan saran.": "Figures from indicators, not advice.",

  // The seasonal pattern dialog
  Jan: "Jan",
  Feb: "Feb",
  Mar: "Mar",
  Apr: "Apr",
  Jun: "Jun",
  Jul: "Jul",
  Sep: "Sep",
  Nov: "Nov",
  Januari: "January",
  Februari: "February",
  Maret: "March",
  April: "April",
  Juni: "June",
  Juli: "July",
  Agustus: "August",
  September: "September",
  Oktober: "October",
  November: "November",
  Desember: "December",
  "{n} tahun": "{n} year{+s}",
  "Riwayat yang lebih lama gagal dibaca: {error}": "Older history could not be read: {error}",
  "Pola musiman": "Seasonal pattern",
  "Pola musiman {symbol}": "{symbol} seasonal pattern",
  "Kenaikan kumulatif tiap tahun sejak 1 Januari, dari candle harian broker.":
    "Cumulative rise of each year since 1 January, from the broker's daily candles.",
  "Jumlah tahun": "Number of years",
  "Tutup pola musiman": "Close seasonal pattern",
  "Mengambil candle harian…": "Fetching daily candles…",
  "Riwayat harian simbol ini belum cukup untuk dibandingkan per tahun.":
    "This symbol's daily history is too short to compare years.",
  berjalan: "so far",
  "Rata-rata {range}": "Average {range}",
  "rata-rata": "averaged",
  "dan naik di {n} dari {total} tahun terakhir.": "and rose in {n} of the last {total} years.",
  "Tahun ini sejauh ini": "This year so far",
  "Persen per bulan": "Percent per month",
  Tahun: "Year",
  Setahun: "Full year",
  "Rata-rata": "Average",
  "Bulan naik": "Months up",
  "Kinerja masa lalu tidak menjamin hasil berikutnya.": "Past performance does not guarantee future results.",
  "1 tahun data terlalu sedikit untuk disebut pola yang pasti.":
    "1 year of data is too little to call it a sure pattern.",
  "{n} tahun data terlalu sedikit untuk disebut pola yang pasti.":
    "{n} year{+s} of data is too little to call it a sure pattern.",
  "Broker hanya memberi riwayat 1 tahun penuh untuk simbol ini.":
    "The broker only gives 1 full year of history for this symbol.",
  "Broker hanya memberi riwayat {n} tahun penuh untuk simbol ini.":
    "The broker only gives {n} full years of history for this symbol.",
  "Kenaikan kumulatif per tahun sejak 1 Januari; angkanya ada di tabel di bawah":
    "Cumulative rise per year since 1 January; the figures are in the table below",
  "Gerak tiap tahun sejak Januari dan persen per bulan.": "Each year's move since January, and the percent per month.",

  // Price alerts: condition, expiry, sound and placeholder words
  Melintas: "Crossing",
  "Melintas naik": "Crossing up",
  "Melintas turun": "Crossing down",
  "Lebih besar dari": "Greater than",
  "Lebih kecil dari": "Less than",
  "Masuk kanal": "Entering channel",
  "Keluar kanal": "Exiting channel",
  "Di dalam kanal": "Inside channel",
  "Di luar kanal": "Outside channel",
  "Bergerak naik": "Moving up",
  "Bergerak turun": "Moving down",
  "Akhir hari ini": "End of today",
  "1 minggu": "1 week",
  "1 bulan": "1 month",
  "Tanggal tertentu": "A certain date",
  "Tanpa suara": "No sound",
  Lonceng: "Bell",
  Bip: "Beep",
  "10 detik": "10 seconds",
  "30 detik": "30 seconds",
  "Harga saat terpicu": "Price when triggered",
  "Level alert": "Alert level",
  Waktu: "Time",
  "{what} {op} {distance} dalam {bars} bar": "{what} {op} {distance} within {bars} bars",
  Terpicu: "Triggered",

  // Creating and editing a price alert, the alerts panel and Telegram delivery
  "Telegram tidak bisa dihubungi.": "Telegram could not be reached.",
  "Telegram tidak terkirim: {error}": "Not sent to Telegram: {error}",
  "Tutup pemberitahuan": "Close notification",
  "{name} (indikator tidak dikenal)": "{name} (unknown indicator)",
  "Perubahan alert tidak tersimpan: disk atau ruang simpan ZUV penuh. Kosongkan ruang di disk atau hapus alert lama, lalu coba lagi.":
    "The change to the alert was not saved: the disk or ZUV's storage is full. Free some disk space or delete old alerts, then try again.",
  "Harga {symbol}": "{symbol} price",
  "Yang dipantau": "Watched",
  "Jenis kondisi": "Condition type",
  "Batas bawah kanal": "Lower channel limit",
  "Batas atas kanal": "Upper channel limit",
  "Jarak gerakan": "Distance of the move",
  Jarak: "Distance",
  dalam: "within",
  "Jumlah bar": "Number of bars",
  "bar {tf}": "{tf} bars",
  "Harga tertentu": "A certain price",
  "sudah dihapus": "deleted",
  "Harga alert": "Alert price",
  "Nilai alert": "Alert value",
  "Garisnya sudah dihapus. Pilih garis lain, atau pilih Harga tertentu dan isi harganya.":
    "Its line has been deleted. Choose another line, or choose A certain price and enter the price.",
  "Isi nilai alert dengan angka.": "Enter the alert value as a number.",
  "Isi jarak gerakan alert dengan angka di atas nol.": "Enter the distance of the move as a number above zero.",
  "Isi harga alert dengan angka di atas nol.": "Enter the alert price as a number above zero.",
  "Harga sudah melewati syarat ini sejak Anda mengisinya, dan sekarang {price}. Tekan sekali lagi kalau alert tetap mau dipasang.":
    "The price has passed this condition since you typed it, and is now {price}. Press once more to set the alert all the same.",
  "{symbol} sekarang {is}, jauh dari {level}. Periksa simbolnya. Kalau memang benar, tekan sekali lagi.":
    "{symbol} is now {is}, far from {level}. Check the symbol. If it is right, press once more.",
  "Sekarang {is}, jauh dari {level}. Periksa angka dan mata uangnya. Kalau memang benar, tekan sekali lagi.":
    "It is now {is}, far from {level}. Check the figure and its currency. If it is right, press once more.",
  "{name} bergerak antara {least} dan {most}. Periksa nilainya. Kalau memang benar, tekan sekali lagi.":
    "{name} moves between {least} and {most}. Check the value. If it is right, press once more.",
  "Jarak {distance} besar sekali: {symbol} sekarang {is}. Isi jaraknya sebagai selisih harga, bukan pips. Kalau memang benar, tekan sekali lagi.":
    "A distance of {distance} is very large: {symbol} is now {is}. Enter it as a difference in price, not in pips. If it is right, press once more.",
  "Isi batas bawah kanal dengan angka yang lebih kecil dari batas atasnya.":
    "Enter a lower channel limit that is smaller than the upper one.",
  "Isi jumlah bar dengan angka 1 sampai 100.": "Enter the number of bars from 1 to 100.",
  "Syarat tambahan: {problem}": "Extra condition: {problem}",
  "Pilih tanggal berakhirnya alert.": "Choose the date on which the alert ends.",
  "Tanggal berakhir sudah lewat.": "The end date has already passed.",
  "Pilih paling sedikit satu cara pemberitahuan; tanpa itu alert hanya tercatat di Log.":
    "Choose at least one way to be notified; without one the alert is only kept in the Log.",
  "Juga dipasang di EA MetaTrader.": "Also set in the MetaTrader EA.",
  "Di EA MetaTrader baru dipasang setelah harga kembali melewati levelnya.":
    "It will be set in the MetaTrader EA once the price is back across its level.",
  "Di EA gagal dipasang: {error}": "Could not be set in the EA: {error}",
  "Belum terpasang di EA, ZUV terus mencoba: {error}": "Not set in the EA yet, ZUV keeps trying: {error}",
  "Belum terpasang di EA MetaTrader: saat ZUV ditutup, alert ini tidak berbunyi.":
    "Not set in the MetaTrader EA yet: while ZUV is closed, this alert does not fire.",
  "ZUV sedang ditutup": "ZUV is closing",
  "Menunggu MT5 menerima perubahan alert.": "Waiting for MT5 to take the changed alerts.",
  "EA masih menyimpan alert di {price} dan bisa membunyikannya.":
    "The EA still keeps the alert at {price} and may fire it.",
  "ZUV terus mencoba selama terbuka. Jawaban EA: {error}":
    "ZUV keeps trying while it is open. The EA's answer: {error}",
  "EA di MT5 belum mendapat perubahan ini. ZUV baru bisa memasangnya bila terbuka saat MT5 itu tersambung lagi.":
    "The EA in MT5 doesn't have this change yet. ZUV can only set it there if it is open when that MT5 is connected again.",
  "Alert diubah: {title}.": "Alert changed: {title}.",
  "Alert diubah: {title}. Masih dijeda.": "Alert changed: {title}. Still paused.",
  "Setelah disimpan, alert ini aktif lagi.": "Once saved, this alert is active again.",
  "Alert dipasang: {title}.": "Alert set: {title}.",
  "Dipantau selama aplikasi berjalan.": "Watched while the app is running.",
  "Belum dipantau: MT5 belum terhubung.": "Not watched yet: MT5 is not connected.",
  "Ubah alert di {symbol}": "Edit the alert on {symbol}",
  "Buat alert di {symbol}": "Create an alert on {symbol}",
  Kondisi: "Condition",
  "Hapus syarat ini": "Delete this condition",
  "Tambah syarat": "Add condition",
  "Garis dibandingkan dengan harga penutupan candle {tf} yang sudah tutup, paling banyak sekali per candle. Kalau garisnya digeser, alert ikut pindah.":
    "The line is compared with the close of closed {tf} candles, at most once per candle. If the line is moved, the alert moves with it.",
  "Garis tren dihitung terus ke kanan, juga setelah ujungnya di chart.":
    "A trend line counts on to the right, also past its end on the chart.",
  "Indikator dibaca dari candle {tf} yang sudah tutup, dan gerakan dihitung dari penutupan candle {tf}. Hanya aktif saat aplikasi berjalan.":
    "The indicator is read from closed {tf} candles, and moves are measured from {tf} closes. Only active while the app is running.",
  Pemicu: "Trigger",
  Sekali: "Once",
  "Setiap kali": "Every time",
  "Berbunyi satu kali, lalu berhenti.": "Fires once, then stops.",
  "Berbunyi tiap kali kondisi terpenuhi, paling sering sekali per menit.":
    "Fires every time the condition is met, at most once a minute.",
  "Kalau kondisinya sudah terpenuhi saat disimpan, alert menunggu sampai sempat tidak terpenuhi.":
    "If its condition is true already when you save, the alert waits until it has been false.",
  "Kondisinya sudah terpenuhi sekarang. Alert baru berbunyi dan memulai tim setelah kondisi itu sempat tidak terpenuhi.":
    "Its condition is true now. The alert fires and starts the team only once it has been false.",
  "Setelah peluangnya punya order, yang berikutnya dibuka hanya bila kondisinya sempat tidak terpenuhi.":
    "After a case that had an order, the next one opens only once the condition has been false.",
  "Masa berlaku": "Expiry",
  "Tanggal berakhir": "End date",
  Pesan: "Message",
  "Nama alert": "Alert name",
  "Isi pesan": "Message text",
  "Sisipkan placeholder": "Insert a placeholder",
  "Sisipkan {ph}: {label}": "Insert {ph}: {label}",
  "Pemberitahuan di dalam aplikasi": "Notification inside the app",
  Suara: "Sound",
  "Pilihan suara": "Sound choice",
  "Lama suara": "Sound length",
  Coba: "Try it",
  "Notifikasi sistem (macOS / Windows)": "System notification (macOS / Windows)",
  "Segera hadir": "Coming soon",
  "Atur bot Telegram di Pengaturan": "Set up the Telegram bot in Settings",
  "Pasang juga di EA MetaTrader, supaya tetap berbunyi saat aplikasi ditutup (hanya level harga, sekali)":
    "Also set it in the MetaTrader EA, so that it fires while the app is closed (price levels only, once)",
  "EA tidak mengenal masa berlaku: saat aplikasi ditutup, alert di sana berbunyi juga sesudahnya.":
    "The EA knows no expiry: while the app is closed, its alert also fires after that.",
  "Akun {label} tidak terhubung: sampai terhubung lagi, hanya EA MetaTrader yang memantau.":
    "Account {label} isn't connected: until it is again, only the MetaTrader EA watches.",
  "Dipantau oleh aplikasi ini, dan oleh EA MetaTrader juga saat aplikasi ditutup, selama MT5 terbuka.":
    "Watched by this app, and by the MetaTrader EA also while the app is closed, as long as MT5 is open.",
  "Dipantau oleh aplikasi ini: hanya aktif saat aplikasi berjalan.":
    "Watched by this app: only active while the app is running.",
  "Buat alert": "Create alert",
  "Garisnya sudah dihapus: alert ini tidak berbunyi. Ubah untuk memilih garis lain, atau hapus.":
    "Its line has been deleted: this alert does not fire. Edit it to choose another line, or delete it.",
  "Garisnya diubah {ai}": "Its line was changed by {ai}",
  "Garisnya tidak sampai ke candle berikutnya: alert ini tidak berbunyi. Tarik garisnya ke kanan, atau hapus alertnya.":
    "Its line doesn't reach the next candles: this alert does not fire. Draw the line to the right, or delete the alert.",
  "Tim Trading AI tidak bekerja untuk alert ini: akun tempat permintaannya dibuat tidak diketahui. Pilih akunnya, tekan Ubah di sini, lalu simpan.":
    "The AI Trading Team does not work for this alert: the account on which it was asked is not known. Choose the account, press Edit here, then save.",
  "Akun {label} tidak terhubung: alert ini tidak dipantau sampai MT5-nya terhubung lagi.":
    "Account {label} is not connected: this alert is not watched until its MT5 is connected again.",
  "Alert EA milik {label} tidak dipantau sejak MT5 pindah akun: {alerts}. ZUV memasangnya lagi begitu MT5 login ke {label}. Bila broker hanya mengganti nama servernya, pasang lagi di akun yang baru.":
    "Nobody has watched the EA alerts of {label} since MT5 changed accounts: {alerts}. ZUV sets them again once MT5 logs in to {label}. If the broker has only renamed its server, set them again on the new account.",
  "{symbol} tidak punya harga di akun {label}: alert ini tidak dipantau.":
    "{symbol} has no price on account {label}: this alert is not watched.",
  Daftar: "List",
  "{n} belum dibaca": "{n} unread",
  "Alert baru": "New alert",
  "Cari alert": "Search alerts",
  Urutkan: "Sort",
  Terbaru: "Newest",
  "{n} dari {total}": "{n} of {total}",
  "Belum ada alert. Tekan Alt+A di chart, atau klik kanan pada harga yang ingin dipantau.":
    "No alerts yet. Press Alt+A on the chart, or right-click the price you want to watch.",
  sekali: "once",
  "setiap kali": "every time",
  "sampai {when}": "until {when}",
  "terakhir {when}": "last {when}",
  "Tidak jalan": "Not running",
  "Aktifkan lagi": "Reactivate",
  Jeda: "Pause",
  Lanjutkan: "Resume",
  "{condition} (harga {price})": "{condition} (price {price})",
  "Terpicu {time}, tepat sebelum jendela ZUV tertutup.": "Triggered {time}, just before the ZUV window closed.",
  "Terpicu {time}, saat ZUV tidak memantau.": "Triggered {time}, while ZUV was not watching.",
  "Terpicu antara {from} dan {to}, saat ZUV tidak memantau.":
    "Triggered between {from} and {to}, while ZUV was not watching.",
  "Antara {from} dan {to} ZUV tidak memantau, dan sesudahnya hanya {n} candle {tf} terakhir yang bisa diperiksa. Alert ini mungkin melewatkan kejadian sebelum itu: lihat chart-nya.":
    "ZUV was not watching between {from} and {to}, and could only check the last {n} {tf} candles afterwards. This alert may have missed what happened before those: look at the chart.",
  "Alert dari AI: {condition}": "Alert from an AI: {condition}",
  "juga di EA MetaTrader": "also in the MetaTrader EA",
  "belum di EA MetaTrader": "not in the MetaTrader EA yet",
  "Yang juga dipasang di EA MetaTrader tetap berbunyi di sana saat aplikasi ditutup, selama MT5 terbuka.":
    "Those also set in the MetaTrader EA still ring there while the app is closed, as long as MT5 is open.",
  "Alert di daftar ini dipantau oleh aplikasi: hanya aktif saat aplikasi berjalan.":
    "The alerts in this list are watched by the app: only active while the app is running.",
  "Belum ada alert yang terpicu.": "No alerts have triggered yet.",
  "Kosongkan log": "Clear the log",
  "Tersimpan. Kirim pesan uji untuk memastikan pesannya sampai.": "Saved. Send a test message to make sure it arrives.",
  "Pesan uji dari Zuvara. Alert yang mencentang Telegram akan masuk ke chat ini.":
    "Test message from Zuvara. Alerts with Telegram ticked will arrive in this chat.",
  "Pesan uji terkirim. Periksa Telegram Anda.": "Test message sent. Check your Telegram.",
  "Alert ke Telegram belum tersedia di versi ini dan akan hadir di pembaruan berikutnya. Untuk sekarang, alert memberi tahu lewat aplikasi, suara, dan notifikasi sistem.":
    "Alerts to Telegram are not available in this version and will come in the next update. For now, alerts notify you through the app, sound and system notifications.",
  "Bot yang sudah Anda simpan tetap tersimpan dan belum dipakai.":
    "The bot you have saved is kept and is not used yet.",
  [TELEGRAM_BOT_HELP]:
    "Alerts are sent through your own Telegram bot. Create a bot with @BotFather, send that bot one message, then enter its token and the chat ID here. The token is stored encrypted by the operating system and is used only to send messages to Telegram.",
  "Token tersimpan, berakhiran {last4}": "Token saved, ending in {last4}",
  "Kirim pesan uji": "Send a test message",
  "Hapus token": "Delete token",
  "Token bot": "Bot token",
  "mis. 123456789": "e.g. 123456789",
  "Sistem operasi ini tidak menyediakan penyimpanan terenkripsi, jadi token tidak bisa disimpan.":
    "This operating system offers no encrypted storage, so a token cannot be saved.",

  // The alerts screen and the EA's own alerts
  "Harga naik ke atas": "Price rises above",
  "Harga turun ke bawah": "Price falls below",
  "Margin level di bawah": "Margin level below",
  "Floating di bawah": "Floating below",
  "{condition} {level} sudah terjadi: sekarang {is}. Alert ini akan langsung terpicu.":
    "{condition} {level} is true already: it is {is} now. This alert would go off at once.",
  "Rugi ditulis dengan minus, misalnya -200.": "Write a loss with a minus, such as -200.",
  "Equity di bawah": "Equity below",
  Alert: "Alerts",
  "Alert dari chart": "Alerts from the chart",
  "Dibuat dari layar Pasar (Alt+A, klik kanan, atau tombol plus di sumbu harga), dengan pilihan kondisi, pesan, dan suara. Dipantau oleh aplikasi ini, jadi hanya aktif saat aplikasi berjalan.":
    "Made on the Market screen (Alt+A, right-click, or the plus button on the price axis), with a choice of conditions, message and sound. Watched by this app, so only active while the app is running.",
  "Alert di EA MetaTrader": "Alerts in the MetaTrader EA",
  "Alert diperiksa oleh EA di MetaTrader, jadi tetap jalan walau aplikasi ini ditutup, selama MT5 terbuka. Notifikasi muncul di MT5 dan di HP jika push notification MT5 aktif.":
    "These alerts are checked by the EA in MetaTrader, so they keep running when this app is closed, as long as MT5 is open. Notifications appear in MT5, and on your phone if MT5 push notifications are on.",
  "mata uang akun": "account currency",
  harga: "price",
  "Pasang di {account}": "Set on {account}",
  "Daftar alert EA": "List of EA alerts",
  "Hapus yang sudah terpicu": "Delete triggered ones",
  "Belum ada alert. Pasang satu di atas, misalnya saat harga emas menyentuh level penting.":
    "No alerts yet. Set one above, for example for when gold reaches an important level.",
};
