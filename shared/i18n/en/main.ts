// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the $ is a dollar sign before an amount
import {
  ANTHROPIC_KEY_FORMAT,
  ANTHROPIC_KEY_REFUSED,
  ANTHROPIC_NO_CREDIT,
  TELEGRAM_TOKEN_FORMAT,
} from "../passages.ts";

export const main = {
  // Notices of the team and the position guard
  "Mengirim order market satu langkah": "Sending a one-step market order",
  "Peluang tim {symbol} tidak dibuka: {why}": "The team case for {symbol} was not opened: {why}",
  "Tim: SL {symbol} belum sesuai rencana": "Team: the SL of {symbol} is not as planned yet",
  "Tim: order {symbol} belum bisa dibatalkan": "Team: the {symbol} order could not be cancelled yet",
  "Tim: penjaga bertindak di posisi {symbol}": "Team: the guard acted on the {symbol} position",
  "Penjaga posisi tidak bisa dimintai keputusan: {why}. Posisi tetap dijaga SL dan aturan di EA.":
    "The position guard could not be asked for a decision: {why}. The position stays protected by its SL and the rules in the EA.",

  // Start-up, bridge and request-handler messages
  "Satu file rusak": "One file is damaged",
  "ZUV tidak bisa mulai: satu file rusak": "ZUV can't start: one file is damaged",
  "File data ini rusak atau tidak tersalin lengkap: {file}. Salinan lengkap folder data, yang dibuat selagi ZUV tertutup, bisa memulihkannya.":
    "This data file is damaged or was not copied completely: {file}. A complete copy of the data folder, made while ZUV was closed, can restore it.",
  "Atau lanjutkan dengan file baru; yang rusak tetap disimpan di sebelahnya.":
    "Or go on with a fresh file; the damaged one is kept beside it.",
  "Lanjut dengan file baru": "Go on with a fresh file",
  "Buka folder": "Open the folder",
  "Ada file yang hilang dari folder data": "Files are missing from the data folder",
  "ZUV mulai dalam simulasi": "ZUV has started in simulation",
  "settings.json meminta mode LIVE, tetapi folder data ini terakhir dipakai dalam simulasi. Batas risiko tidak ikut di file itu: periksa dulu sebelum mengaktifkan LIVE.":
    "settings.json asks for LIVE mode, but this data folder was last used in simulation. That file doesn't hold your risk limits: check them before you enable LIVE.",
  "ZUV terbuka tanpa PIN": "ZUV is open without a PIN",
  'pin.json, kunci PIN Anda, tidak bisa dibaca. Pengaturan kunci kembali ke bawaan: "Order oleh AI" menjadi "Tetap dikirim". Pasang PIN lagi di Pengaturan > Keamanan, lalu periksa pengaturannya.':
    'pin.json, your PIN lock, can\'t be read. Its settings start over: "Orders by AI" is back on "Still sent". Set a PIN again in Settings > Security, then check the settings there.',
  "risk.json, batas risiko Anda, juga batas sendiri tiap akun: batas awal dipakai, dan order baru menunggu sampai Anda memeriksa lalu menyimpan batas risiko.":
    "risk.json, your risk limits, also each account's own: the first limits apply, and new orders wait until you have checked and saved the risk limits.",
  "settings.json, pengaturan Anda: semuanya kembali ke awal, termasuk mode order dan izin untuk AI.":
    "settings.json, your settings: all of them start anew, also the order mode and what AI may do.",
  "store.sqlite, data Anda: jurnal, gambar di chart, rencana, dan otomasi yang disimpan ZUV mulai kosong. Order bersyarat yang dijaga EA di MT5 baru ditarik saat MT5 itu tersambung lagi, dan bisa terkirim sebelum itu. Posisi dari Pantau dan Tim Trading AI tidak dijaga lagi.":
    "store.sqlite, your data: the journal, drawings on charts, plans and automations that ZUV keeps start empty. Conditional orders kept by the EA in MT5 are withdrawn only when that MT5 connects again, and may be sent before that. Positions of watches and the AI Trading Team are no longer looked after.",
  "audit.sqlite, catatan order: catatannya mulai kosong. Yang sedang dikirim atau diubah saat ZUV terakhir tertutup tidak diketahui lagi, begitu juga target total grid yang belum diterima EA: periksa posisi, order, dan grid Anda.":
    "audit.sqlite, the log of orders: it starts empty. What was being sent or changed when ZUV last closed isn't known any more, nor are total targets of grids that the EA hadn't taken yet: check your positions, orders and grids.",
  "window.json, yang diingat jendela ZUV: alert harga yang dipantau ZUV, susunan chart, dan isian yang belum disimpan mulai kosong. Alert yang dijaga EA di MT5 tetap berbunyi.":
    "window.json, what ZUV's window remembers: price alerts that ZUV watches, the arrangement of charts, and entries not saved yet start empty. Alerts that the EA keeps in MT5 still ring.",
  "chat.sqlite, percakapan dengan AI Chat dan biayanya: mulai kosong.":
    "chat.sqlite, your conversations with the AI Chat and what they cost: it starts empty.",
  "Jika Anda punya salinannya, tutup ZUV, kembalikan ke tempatnya, lalu buka lagi:\n{files}":
    "If you have a copy, close ZUV, put it back in its place, and open it again:\n{files}",
  Mengerti: "Got it",
  "Periksa batas risiko": "Check the risk limits",
  "Perubahan grid {symbol} terputus": "Changing the grid of {symbol} was cut short",
  "Perubahan beberapa posisi dan order terputus": "Changing several positions and orders was cut short",
  "ZUV tertutup di tengah pekerjaan ini. Sebagian mungkin belum ditutup, dibatalkan, atau diubah, dan ZUV tidak melanjutkannya sendiri. Periksa yang masih ada.":
    "ZUV was closed in the middle of this. Some of it may not be closed, cancelled or changed yet, and ZUV doesn't go on with it by itself. Check what is left.",
  "Penutupan {symbol} terputus": "Closing {symbol} was cut short",
  "ZUV tertutup saat menutup {asked} posisi. Sesudah ZUV dibuka lagi, {n} masih terbuka. ZUV tidak menutupnya sendiri.":
    "ZUV was closed while it was closing {asked} positions. After ZUV was opened again, still open: {n}. ZUV doesn't close them by itself.",
  "ZUV tertutup saat menutup posisi ini. Sesudah ZUV dibuka lagi, posisinya masih terbuka. ZUV tidak menutupnya sendiri.":
    "ZUV was closed while it was closing this position. After ZUV was opened again, it was still open. ZUV doesn't close it by itself.",
  "{closed} lot {symbol} sudah ditutup": "{closed} lot {symbol} was closed",
  "ZUV tertutup saat menutup {closed} lot dari posisi ini, tetapi broker sudah menutupnya. Sesudah ZUV dibuka lagi, masih terbuka {left} lot. Kalau ditutup lagi, yang tertutup jadi dua kali lipat.":
    "ZUV was closed while it was closing {closed} lot of this position, but the broker has closed it. After ZUV was opened again, {left} lot was still open. If you close it again, twice as much will be closed.",
  "Pembatalan order {symbol} terputus": "Cancelling the {symbol} order was cut short",
  "ZUV tertutup saat membatalkan order ini. Ordernya belum dibatalkan: periksa apakah masih menunggu atau sudah terisi.":
    "ZUV was closed while it cancelled this order. It isn't cancelled: check whether it is still waiting or has been filled.",
  "ZUV tertutup saat membatalkan order ini. {why}": "ZUV was closed while it cancelled this order. {why}",
  "Perubahan {symbol} terputus": "Changing {symbol} was cut short",
  "ZUV tertutup saat mengubah SL, TP, harga, atau stop otomatis. Perubahan itu tidak terkirim, dan ZUV tidak mengirimnya lagi.":
    "ZUV was closed while it changed a stop loss, take profit, price or automatic stop. That change did not go through, and ZUV doesn't send it again.",
  "Pengiriman grid {symbol} terputus": "Sending the grid of {symbol} was cut short",
  "ZUV tertutup saat mengirim grid ini. Sesudah ZUV dibuka lagi, dari {orders} order ada {filled} yang terisi dan {waiting} yang menunggu.":
    "ZUV was closed while it sent this grid. Once ZUV was open again, {filled} of {orders} orders were filled and {waiting} were waiting.",
  "{n} order sempat menunggu di broker, lalu dibatalkan.": "{n} had waited at the broker and were cancelled since.",
  "{n} order lainnya tidak ada di broker, dan ZUV tidak mengirimnya lagi.":
    "The other {n} aren't at the broker, and ZUV doesn't send them any more.",
  "Target total {n} {currency} tidak terpasang: EA tidak menutup grid ini saat untungnya tercapai.":
    "The total target of {n} {currency} isn't set: the EA doesn't close this grid when its profit gets there.",
  "Di panel Grid Anda bisa memasang SL dan TP untuk semua ordernya, membatalkan yang menunggu, atau menutup grid ini.":
    "In the Grid panel you can set SL and TP for all of its orders, cancel those that wait, or close the grid.",
  "{n} posisi belum ditutup": "{n} position{+s} not closed",
  "Jendela ZUV tertutup atau dimuat ulang sebelum semuanya ditutup, dan ZUV tidak menutupnya sendiri.":
    "ZUV's window was closed or reloaded before all was closed, and ZUV doesn't close it by itself.",
  "{n} klik tidak terkirim": "{n} click{+s} not sent",
  "Belum pasti apa yang sudah dijalankan broker": "Not certain yet what the broker has done",
  "Jendela ZUV tertutup atau dimuat ulang sebelum klik ini jadi order, dan ZUV tidak mengirimnya lagi. Kalau broker menolaknya, alasannya ada di Kejadian.":
    "ZUV's window was closed or reloaded before an order came of this, and ZUV doesn't send it any more. If the broker refused it, Events tells why.",
  "Order {side} {volume} {symbol} tidak terkirim": "{side} {volume} {symbol} was not sent",
  "ZUV tertutup saat mengirim order ini. Ordernya tidak ada di broker, dan ZUV tidak mengirimnya lagi.":
    "ZUV was closed while it sent this order. The broker doesn't have it, and ZUV doesn't send it again.",
  "Order {side} {volume} {symbol} sudah terkirim": "{side} {volume} {symbol} was sent",
  "ZUV tertutup saat mengirim order ini. Ordernya sudah terkirim, dan posisinya sudah ditutup lagi.":
    "ZUV closed while sending this order. It went through and has been closed since.",
  "ZUV tertutup saat mengirim order ini. Ordernya sudah terkirim, dan sekarang tidak ada lagi: dibatalkan, atau posisinya sudah ditutup.":
    "ZUV was closed while it sent this order. It went through and isn't there any more: it was cancelled, or its position has closed.",
  "Order {side} {volume} {symbol} tidak ada di broker": "{side} {volume} {symbol} isn't at the broker",
  "ZUV tertutup saat mengirim order ini. Ordernya tidak terkirim, atau sudah dibatalkan di MT5. ZUV tidak mengirimnya lagi.":
    "ZUV was closed while it sent this order. It didn't go through, or was cancelled in MT5. ZUV doesn't send it again.",
  "ZUV tertutup saat mengirim order ini, tetapi broker sudah menerimanya. Kalau dikirim lagi, jadinya dua.":
    "ZUV was closed while it sent this order, but the broker has taken it. If you send it again, there will be two.",
  "Pengiriman entry {symbol} terputus": "Sending the entry on {symbol} was cut short",
  "ZUV tertutup saat mengirim entry ini.": "ZUV was closed while it sent this entry.",
  "Target {tp}: posisinya terbuka.": "Target {tp}: its position is open.",
  "Target {tp}: ordernya menunggu.": "Target {tp}: its order is waiting.",
  "Target {tp}: sudah ditutup atau dibatalkan.": "Target {tp}: closed or cancelled by now.",
  "Target {tp}: tidak terkirim, dan ZUV tidak mengirimnya lagi.":
    "Target {tp}: not sent, and ZUV doesn't send it any more.",
  "Aturan break-even yang diminta belum sempat terpasang. ZUV baru saja memasangnya.":
    "The break-even rule that was asked for hadn't been set yet. ZUV has just set it.",
  "Aturan break-even yang diminta tidak terpasang: SL tidak pindah sendiri ke harga entry.":
    "The break-even rule that was asked for isn't set: the SL doesn't move to the entry price by itself.",
  "Order bersyarat dihapus dari EA": "Conditional orders removed from the EA",
  "Order bersyarat #{id}: {symbol} di level {level}": "Conditional order #{id}: {symbol} at the level {level}",
  "EA di MT5 masih menjaganya, tetapi data ZUV tidak mengenalnya. Ini terjadi bila salinan lama folder data dikembalikan, atau datanya mulai kosong.":
    "The EA in MT5 still kept this, but ZUV's data doesn't know it. This happens when an older copy of the data folder was put back, or when the data began empty.",
  "Order ini tidak akan terkirim. Pasang lagi bila masih diinginkan.":
    "Nothing of this will be sent. Set it again if you still want it.",
  "Buka Otomasi": "Open Automation",
  "Data ZUV lebih lama daripada order di MT5": "ZUV's data is older than the orders in MT5",
  "Di MT5 ada order dari Pantau atau Tim Trading AI yang tidak tercatat di data ZUV. Ini terjadi bila salinan lama folder data dikembalikan.":
    "MT5 has orders of the watches or the AI Trading Team that ZUV's data doesn't know. This happens when an older copy of the data folder was put back.",
  "Ini tidak dijaga lagi oleh Pantau dan Tim Trading AI, jadi jaga sendiri:":
    "The watches and the AI Trading Team no longer look after these, so see to them yourself:",
  "ZUV menjeda order AI dan order bersyarat di semua akun, supaya yang sudah terkirim tidak terkirim lagi. Periksa dulu mode, batas risiko, serta alert, jadwal, pantauan, dan order bersyarat yang masih aktif, lalu lanjutkan di Pengaturan > AI.":
    "ZUV has paused AI orders and conditional orders on all accounts, so that nothing is sent a second time. First check the mode, your risk limits, and the alerts, schedules, watches and conditional orders that are still active, then resume in Settings > AI.",
  "EA melupakan aturan otomatis": "The EA has forgotten automatic rules",
  "Ini terjadi bila MT5 dipasang ulang, dipindah ke komputer lain, login ke akun lain saat ZUV tertutup, atau terputus saat aturannya dikirim.":
    "This happens when MT5 was installed anew, moved to another computer, logged in to another account while ZUV was closed, or disconnected while the rule was being sent.",
  "Break-even atau trailing stop untuk {n} posisi ({symbols}) tidak berjalan lagi: SL tidak dipasang atau digeser lagi, dan posisi tanpa SL tetap tanpa SL. Pasang lagi bila masih perlu.":
    "The break-even or trailing stop of {n} position{+s} ({symbols}) no longer runs: the SL is no longer set or moved, and a position without an SL stays without one. Set it again if you still need it.",
  "Tidak ditutup lagi saat target totalnya tercapai: {grids}. Di panel Grid Anda bisa memasang TP.":
    "No longer closed when the total target is reached: {grids}. You can set a TP in the Grid panel.",
  "Aturan otomatis Anda tidak ada di MT5 ini": "This MT5 doesn't have your automatic rules",
  "Break-even atau trailing stop untuk {n} posisi ({symbols}) ada di MT5 yang terhubung sebelumnya. Selama MT5 itu berjalan, SL-nya tetap digeser, juga bila aturan di sini lebih longgar. Bila MT5 itu tidak berjalan lagi, SL tidak dipasang atau digeser lagi: pasang lagi di sini bila masih perlu.":
    "The break-even or trailing stop of {n} position{+s} ({symbols}) is in the MT5 that was connected before. While that MT5 runs, it goes on moving the SL, even if a rule set here is looser. If it no longer runs, nothing sets or moves the SL: set the rule again here if you still need it.",
  "Target total {grids} ada di MT5 yang terhubung sebelumnya. Selama MT5 itu berjalan, gridnya tetap ditutup di target itu, juga bila Anda memasang TP di sini. Bila MT5 itu tidak berjalan lagi, Anda bisa memasang TP di panel Grid.":
    "The total target of {grids} is in the MT5 that was connected before. While that MT5 runs, it still closes the grid at that target, also if you set a TP here. If it no longer runs, you can set a TP in the Grid panel.",
  "ZUV sedang dalam mode simulasi dan tidak mengirimnya: pasang sendiri di MT5, atau aktifkan LIVE dulu.":
    "ZUV is in simulation mode and doesn't send this: set it yourself in MT5, or enable LIVE first.",
  "Grid sudah melewati target totalnya": "A grid has passed its total target",
  "Untung grid {symbol} melewati target totalnya ({target} {currency}) saat EA tidak memantaunya. Untungnya terakhir {profit} {currency}. ZUV tidak menutupnya sendiri: Anda bisa menutupnya di panel Grid. Begitu untungnya turun di bawah target, targetnya dipasang lagi.":
    "The profit of the {symbol} grid passed its total target ({target} {currency}) while the EA was not watching it. The last profit was {profit} {currency}. ZUV doesn't close the grid by itself: you can do so in the Grid panel. Once the profit falls below the target, the target is set again.",
  "{text} Akun {label}.": "{text} Account {label}.",
  "Port {port} sedang dipakai program lain, biasanya Claude Desktop atau Claude Code dengan server rizod-ivava. Tutup program itu; aplikasi tersambung sendiri begitu port kosong.":
    "Port {port} is in use by another program, usually Claude Desktop or Claude Code with the rizod-ivava server. Close that program; the app connects by itself as soon as the port is free.",
  "Bridge gagal berjalan: {error}": "The bridge could not start: {error}",
  "Aplikasi belum siap.": "The app is not ready yet.",
  "Settings belum termuat.": "The settings are not loaded yet.",
  "Pesan terlalu panjang.": "The message is too long.",
  "Format key tidak dikenali.": "The key format was not recognized.",
  "Telegram segera hadir; belum tersedia di versi ini.":
    "Telegram is coming soon; it is not available in this version.",
  "Token atau chat ID tidak dikenali.": "The token or chat ID was not recognized.",
  "Pesan Telegram tidak bisa dikirim.": "The Telegram message could not be sent.",
  "Belum ada lokasi rilis.": "There is no release location yet.",
  "Buka alamat ini di browser: {url}": "Open this address in the browser: {url}",
  "Simpan Analytic sebagai PDF": "Save Analytic as PDF",
  "Dibatalkan.": "Cancelled.",
  "File konfigurasi belum ada. Klik Hubungkan dulu, atau buka Claude Desktop sekali.":
    "There is no configuration file yet. Click Connect first, or open Claude Desktop once.",
  "Akun tidak dikenal.": "Unknown account.",
  "Nama akun harus berupa teks.": "The account name must be a text.",
  "Hanya file di folder report yang bisa dibuka.": "Only files in the report folder can be opened.",
  "Salinan Zuvara ini tidak menyertakan EA ZUV. Minta file ZUV.ex5 kepada pihak yang memberi Anda Zuvara.":
    "This copy of Zuvara comes without the ZUV EA. Ask whoever gave you Zuvara for the file ZUV.ex5.",
  "Panduan setup PDF tidak ditemukan di instalasi ini.": "The setup guide PDF was not found in this installation.",
  "EA belum terhubung.": "The EA is not connected yet.",
  "EA versi lama belum bisa mengirim harga setiap tick. Pasang EA terbaru (1.11).":
    "This older EA cannot send prices on every tick. Install the latest EA (1.11).",

  // Desktop notifications: alert reasons, close reasons and connection notices
  "harga naik ke atas": "price rose above",
  "harga turun ke bawah": "price fell below",
  "margin level di bawah": "margin level below",
  "floating di bawah": "floating below",
  "equity di bawah": "equity below",
  "kena stop loss": "hit its stop loss",
  "kena take profit": "hit its take profit",
  "terkena stop out": "closed by a stop out",
  "{what} {threshold} (sekarang {value}).": "{what} {threshold} (now {value}).",
  "{grid} mencapai target total, akun {label}": "{grid} reached its total target, account {label}",
  "EA menutup yang sudah dikenalnya. Sisanya tidak dikirim, atau ditutup ZUV. Hasil yang ditutup EA: {profit} {currency}.":
    "The EA closed what it knew of. The rest was not sent, or is closed by ZUV. Result of what the EA closed: {profit} {currency}.",
  "Belum semuanya tertutup. Hasil yang sudah ditutup: {profit} {currency}.":
    "Not all of it is closed yet. Result of what has closed: {profit} {currency}.",
  "Posisinya ditutup dan sisa ordernya dibatalkan. Hasil {profit} {currency}.":
    "Its positions were closed and its remaining orders cancelled. Result {profit} {currency}.",
  "Periksa {symbol}, akun {label}": "Check {symbol}, account {label}",
  "Periksa akun {label}": "Check account {label}",
  "Posisinya ditutup dan sisa ordernya dibatalkan. Hasil seluruh grid {profit} {currency}.":
    "Its positions were closed and its remaining orders cancelled. Result of the whole grid {profit} {currency}.",
  "{symbol} {reason}, akun {label}": "{symbol} {reason}, account {label}",
  "{side} {volume} lot ditutup di {price}. Hasil {sign}{profit} {currency}.":
    "{side} {volume} lot closed at {price}. Result {sign}{profit} {currency}.",
  "{n} posisi {side} ditutup, {volume} lot. Hasil {sign}{profit} {currency}.":
    "{n} {side} positions closed, {volume} lot. Result {sign}{profit} {currency}.",
  "{n} posisi ditutup broker, akun {label}": "{n} positions closed by the broker, account {label}",
  "Hasil {result}: {list}.": "Result {result}: {list}.",
  "Hasil {result}.": "Result {result}.",
  "Terjadi {time} (server).": "Happened {time} (server).",
  "Alert terpicu, akun {label}": "Alert triggered, account {label}",
  "MT5 terputus dari broker, akun {label}": "MT5 lost its broker, account {label}",
  "Harga berhenti: alert tidak berbunyi dan order tidak bisa dikirim. Periksa koneksi internet dan login di MT5.":
    "Prices have stopped: alerts don't sound and orders can't be sent. Check the internet connection and the login in MT5.",
  "MT5 tersambung lagi ke broker, akun {label}": "MT5 found its broker again, account {label}",
  "Harga berjalan lagi, dan alert dipantau lagi.": "Prices move again, and alerts are watched again.",
  "EA terputus, akun {label}": "EA disconnected, account {label}",
  "Aplikasi tidak lagi terhubung ke MetaTrader 5 akun {label}. Periksa apakah MT5 masih terbuka dan EA ZUV masih terpasang.":
    "The app is no longer connected to MetaTrader 5 for account {label}. Check that MT5 is still open and the ZUV EA still attached.",
  "EA tersambung kembali, akun {label}": "EA connected again, account {label}",
  "Koneksi ke MetaTrader 5 sudah pulih.": "The connection to MetaTrader 5 is back.",

  // Settings file, release feed, outside AI client configuration and tool calls
  "settings.json tidak bisa dibaca ({error}): {file}": "settings.json could not be read ({error}): {file}",
  "settings.json tidak valid: {issues}": "settings.json is not valid: {issues}",
  "latest.json tidak ditemukan di {dir}": "latest.json was not found in {dir}",
  "latest.json tidak berisi versi yang valid": "latest.json holds no valid version",
  "alamat http:// tidak diterima, pakai https://": "an http:// address is not accepted, use https://",
  "File konfigurasi Claude Desktop rusak (bukan JSON yang valid), jadi tidak diubah. Perbaiki atau hapus file itu dulu.":
    "Claude Desktop's configuration file is damaged (not valid JSON), so it was not changed. Repair or delete that file first.",
  "Tool tidak dikenal: {name}": "Unknown tool: {name}",
  "Argumen tool harus berupa objek.": "The tool's arguments must be an object.",
  "Tool gagal.": "The tool failed.",

  // Telegram notifications: setup and sending
  "Token bot ditolak Telegram. Salin ulang token dari @BotFather.":
    "Telegram refused the bot token. Copy the token from @BotFather again.",
  "Chat ID tidak ditemukan. Kirim pesan apa saja ke bot Anda dulu, lalu periksa chat ID-nya.":
    "The chat ID was not found. Send your bot any message first, then check the chat ID.",
  "Bot belum boleh mengirim ke chat itu. Buka bot di Telegram dan tekan Start.":
    "The bot may not write to that chat yet. Open the bot in Telegram and press Start.",
  "Telegram menolak: {why}": "Telegram refused: {why}",
  "Telegram tidak bisa dihubungi. Periksa koneksi internet.":
    "Telegram could not be reached. Check your internet connection.",
  [TELEGRAM_TOKEN_FORMAT]:
    "The token format was not recognized. A bot token is digits, a colon, then a run of letters, for example 123456789:ZA…",
  "Chat ID berupa angka (boleh diawali minus untuk grup) atau @namakanal.":
    "A chat ID is a number (it may start with a minus for groups) or @channelname.",
  "Sistem operasi ini tidak menyediakan penyimpanan terenkripsi, jadi token tidak disimpan.":
    "This operating system offers no encrypted storage, so the token was not saved.",
  "Telegram belum diatur. Isi token bot dan chat ID di Pengaturan.":
    "Telegram is not set up yet. Enter the bot token and chat ID in Settings.",
  "Terlalu banyak pesan Telegram dalam satu menit; pesan ini tidak dikirim.":
    "Too many Telegram messages within a minute; this one was not sent.",

  // AI chat: conversations, cost limits, errors, keys and models
  "Percakapan tidak ditemukan.": "Conversation not found.",
  "Asisten masih menjawab. Tunggu atau tekan Hentikan.": "The assistant is still answering. Wait or press Stop.",
  "Belum ada API key. Isi API key Anthropic Anda dulu.": "There is no API key yet. Enter your Anthropic API key first.",
  "Pesan kosong.": "The message is empty.",
  "Dihentikan.": "Stopped.",
  'Order bersyarat #{id} ({what}) tidak dikirim sebelum Anda menekan "Tetap pasang" di Otomasi.':
    'The conditional order #{id} ({what}) isn\'t sent before you press "Keep it set" in Automation.',
  "Tugas terjadwal #{id} ({what}) dijeda dan menunggu Anda di Otomasi.":
    "Scheduled task #{id} ({what}) is paused and waits for you under Automation.",
  "Tugas terjadwal #{id} ({what}) tetap berjalan: {when}. Anda bisa menjedanya di Otomasi.":
    "Scheduled task #{id} ({what}) goes on: {when}. You can pause it under Automation.",
  "Jawaban ini sendiri tidak menyiapkan dan tidak mengubah order atau posisi.":
    "This answer itself has prepared and changed no order or position.",
  "Order bersyarat yang tetap terpasang: {which}.": "Conditional orders that stay set: {which}.",
  "Tugas terjadwal #{id} ({what}) masih dijeda. Anda bisa melanjutkannya di Otomasi.":
    "Scheduled task #{id} ({what}) is still paused. You can resume it under Automation.",
  'Pantauan "{name}" tetap mengirim order sendiri.': 'The watch "{name}" goes on sending orders by itself.',
  "Order peluang tim #{id} ({what}) tidak dikirim sebelum Anda menekan Eksekusi.":
    "The order of team case #{id} ({what}) isn't sent until you press Execute.",
  'Pantauan "{name}" kini bertanya dulu sebelum tiap order baru, sampai Anda mengubahnya di Otomasi > Pantau.':
    'The watch "{name}" now asks you before each new order, until you change that in Automation > Watcher.',
  "Dihentikan sebelum hasilnya diketahui. Mungkin sudah terjadi: periksa dulu.":
    "Stopped before its result was known. It may have happened: look first.",
  "Berhenti. {why}": "Stopped. {why}",
  "Jawaban terpotong karena terlalu panjang. Coba minta bagian yang lebih kecil.":
    "The answer was cut because it is too long. Try asking for a smaller part.",
  'Asisten berhenti setelah {n} langkah dan mungkin belum selesai. Tulis "lanjutkan" untuk meneruskan.':
    'The assistant stopped after {n} steps and may not be done. Write "continue" to go on.',
  "Asisten tidak melanjutkan permintaan ini.": "The assistant did not continue with this request.",
  "Asisten tidak menulis jawaban. Coba tanyakan lagi.": "The assistant wrote no answer. Try asking again.",
  "(Jawaban terputus di sini.)": "(The answer was cut off here.)",
  "Dihentikan oleh pengguna.": "Stopped by the user.",
  "Batas biaya harian ${limit} sudah tercapai. Ubah batasnya di Pengaturan atau lanjutkan besok.":
    "The daily cost limit of ${limit} has been reached. Change the limit in Settings or continue tomorrow.",
  "Batas biaya bulanan ${limit} sudah tercapai. Ubah batasnya di Pengaturan atau lanjutkan bulan depan.":
    "The monthly cost limit of ${limit} has been reached. Change the limit in Settings or continue next month.",
  "hari ini {pct}% dari batas harian ${limit}": "today {pct}% of the daily limit of ${limit}",
  "bulan ini {pct}% dari batas bulanan ${limit}": "this month {pct}% of the monthly limit of ${limit}",
  "Pemakaian {parts}. Asisten berhenti saat batas tercapai.":
    "Usage: {parts}. The assistant stops when a limit is reached.",
  "[dipotong: hasil terlalu panjang, minta data yang lebih sedikit]":
    "[cut: the result is too long, ask for less data]",
  [ANTHROPIC_KEY_REFUSED]:
    "The API key is not valid or has been revoked. Check your key at console.anthropic.com/settings/keys, then save it again in Settings.",
  "API key ini tidak punya izin untuk model yang dipakai. Periksa pengaturan akun Anthropic Anda.":
    "This API key has no permission for the model in use. Check the settings of your Anthropic account.",
  "Model yang dipilih tidak ditemukan atau tidak tersedia untuk akun Anda. Pilih model lain di bawah kotak pesan.":
    "The chosen model was not found or is not available to your account. Choose another model below the message box.",
  "Terlalu banyak permintaan atau batas akun Anthropic tercapai. Tunggu sebentar lalu coba lagi.":
    "Too many requests, or your Anthropic account's limit was reached. Wait a moment, then try again.",
  "Tidak bisa terhubung ke Anthropic. Periksa koneksi internet lalu coba lagi.":
    "Anthropic could not be reached. Check your internet connection, then try again.",
  [ANTHROPIC_NO_CREDIT]:
    "Your Anthropic account is out of credit. Top it up at console.anthropic.com/settings/billing, then try again.",
  "Permintaan ditolak oleh Anthropic: {error}": "Anthropic refused the request: {error}",
  "Server Anthropic sedang bermasalah atau sibuk. Coba lagi beberapa saat lagi.":
    "Anthropic's servers have a problem or are busy. Try again in a little while.",
  "Anthropic melaporkan error {status}: {error}": "Anthropic reported error {status}: {error}",
  "Terjadi kesalahan: {error}": "Something went wrong: {error}",
  [ANTHROPIC_KEY_FORMAT]: "The key format was not recognized. An Anthropic API key always begins with sk-ant-.",
  "Sistem operasi ini tidak menyediakan penyimpanan terenkripsi, jadi key tidak disimpan.":
    "This operating system offers no encrypted storage, so the key was not saved.",
  "Anthropic tidak mengembalikan model yang cocok untuk asisten. Menampilkan pilihan bawaan.":
    "Anthropic returned no model that suits the assistant. Showing the default choices.",
  "Daftar model dari Anthropic belum bisa dimuat. {why}": "The model list from Anthropic could not be loaded. {why}",
  "Percakapan baru": "New conversation",

  // Menu-bar item and the update dialogs
  "EA belum terhubung": "EA not connected",
  Keluar: "Quit",
  Terhubung: "Connected",
  "Belum terhubung": "Not connected",
  "Akun {label}": "Account {label}",
  "{n} posisi terbuka": "{n} open position{+s}",
  Demo: "Demo",
  "Belum tersambung": "Not connected yet",
  "Cek pembaruan…": "Check for updates…",
  "ZUV {version} sudah versi terbaru.": "ZUV {version} is the latest version.",
  "ZUV {latest} tersedia": "ZUV {latest} is available",
  "Versi Anda {current}.": "You have {current}.",
  "Buka halaman unduh": "Open the download page",
  "Pembaruan belum bisa diperiksa": "Could not check for updates",
  "Pemeriksaan pembaruan mati di versi ini.": "Update checks are off in this build.",

  // Terminal panel and opening MT5
  "Terminal tidak bisa dibuka di komputer ini: {error}": "The terminal cannot open on this computer: {error}",
  "AI di sesi ini menunggu jawaban Anda. Jawab dulu, lalu kirim lagi.":
    "The AI in this session waits for your answer. Answer it first, then send again.",
  "Di baris sesi ini masih ada teks yang belum dikirim. Kirim dengan Enter atau kosongkan dengan Ctrl+U, lalu coba lagi.":
    "This session's line holds text that you haven't sent. Send it with Enter or clear it with Ctrl+U, then try again.",
  "Sesi terminal ini sudah ditutup. Buka tab baru.": "This terminal session has ended. Open a new tab.",
  "MetaTrader 5 tidak ditemukan di komputer ini. Buka MT5 sendiri.":
    "MetaTrader 5 was not found on this computer. Open MT5 yourself.",

  // Scheduled tasks
  "{n} tugas terjadwal terlewat": "{n} scheduled tasks were missed",
  "Tugas terjadwal #{id}": "Scheduled task #{id}",
  "Tugas terjadwal #{id} untuk akun {account}": "Scheduled task #{id} for account {account}",
  "{name} berarti akun {account}": "{name} means account {account}",
  "kata-kata pengguna saat meminta jadwal ini: {words}": "words of the user when they asked for this schedule: {words}",
  "waktu jadwal ini telah diubah sejak dibuat": "the time of this schedule was changed since it was made",
  "kata-kata pengguna saat waktunya diubah: {words}": "words of the user when its time was changed: {words}",
  "aturan pengguna, periksa satu per satu sebelum order apa pun: {rules}":
    "rules of the user, to be checked one by one before any order: {rules}",
  "aturan dari AI, bukan kata-kata pengguna: {rules}": "rules by an AI, not words of the user: {rules}",
  "Dilewati karena akunnya ({account}) sudah dihapus dari ZUV: {prompt}":
    "Skipped because its account ({account}) was removed from ZUV: {prompt}",
  "Dilewati karena AI sedang dijeda: {prompt}": "Skipped because AI is paused: {prompt}",
  "Tidak dijalankan, karena dijeda sejak tulisan Anda di AI Chat: {prompt}":
    "Not run, as it has been paused since what you wrote in AI Chat: {prompt}",
  "Terlewat: tidak ada AI yang terpasang atau berjalan di terminal. {prompt}":
    "Missed: no AI is installed or running in the terminal. {prompt}",
  "Sudah waktunya, tetapi belum ada AI terpasang di terminal. Pasang dan mulai AI dalam 10 menit agar tugas ini berjalan: {prompt}":
    "It is time, but no AI is installed in the terminal yet. Install and start an AI within 10 minutes for this task to run: {prompt}",
};
