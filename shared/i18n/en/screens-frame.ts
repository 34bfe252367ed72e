import { ANTHROPIC_KEY_STEP, EA_GOES_ON, FOREIGN_POSITIONS_HINT } from "../passages.ts";

export const screensFrame = {
  // Screen names and main rail
  Ringkasan: "Overview",
  Pasar: "Market",
  "Bridge berhenti": "Bridge stopped",
  "{online} dari {total} akun terhubung": "{online} of {total} accounts connected",
  "EA terhubung": "EA connected",
  "EA tidak merespons": "EA not responding",
  "Menunggu EA": "Waiting for the EA",
  "Terpicu: {text}": "Triggered: {text}",
  "{n} alert terpicu, terakhir: {text}": "{n} alert{+s} triggered, the latest: {text}",
  "{n} berita berdampak besar dalam 3 jam": "{n} high-impact news release{+s} within 3 hours",
  "Versi {v} tersedia": "Version {v} is available",
  "Menu utama": "Main menu",
  "Langsung ke isi layar": "Skip to the content",
  "Otomasi dan tim AI": "Automation and AI team",
  "Ganti ke tema terang": "Switch to the light theme",
  "Ganti ke tema gelap": "Switch to the dark theme",
  "Tema terang": "Light theme",
  "Tema gelap": "Dark theme",
  Bantuan: "Help",
  "tidak merespons": "not responding",
  ", aktif": ", active",
  "Akun {login}": "Account {login}",

  // Account switcher
  "Semua akun, ganti akun": "All accounts, switch account",
  "Akun {label}, ganti akun": "Account {label}, switch account",
  "Pilih akun": "Choose an account",
  "Semua akun": "All accounts",
  "{online} dari {total} online, hanya untuk dibaca": "{online} of {total} online, read-only",
  "{n} akun online": "{n} online",
  "Ganti akun": "Switch account",
  "order bersyarat": "conditional orders",
  pantauan: "watches",
  "tugas terjadwal": "scheduled tasks",
  alert: "alerts",
  "peluang Tim": "Team cases",
  "peluang yang menunggu keputusan Anda": "opportunities waiting for your decision",
  "stop otomatis yang dijaga EA": "automatic stops kept by the EA",
  "target grid yang dijaga EA": "grid targets kept by the EA",
  "stop otomatis yang mungkin masih dijaga EA": "automatic stops that the EA may still keep",
  "target grid yang mungkin masih dijaga EA": "grid targets that the EA may still keep",
  "order bersyarat yang tidak dipantau": "conditional orders that nobody watches",
  "stop otomatis yang tidak berjalan": "automatic stops that are not running",
  "target grid yang tidak berjalan": "grid targets that are not running",
  "alert EA yang tidak dipantau": "EA alerts that nobody watches",
  "Otomasi di akun lain": "Automation on other accounts",
  "Di akun {label}: {what}.": "On account {label}: {what}.",
  "Lihat akun {label}": "Show account {label}",
  "Yang masih menunggu di akun ini ikut berakhir: {what}.": "What still waits on this account ends with it: {what}.",
  "Peluang Tim dengan posisi terbuka ({n}) berjalan lagi saat akun ini tersambung; tutup posisinya untuk mengakhirinya.":
    "Team cases with an open position ({n}) go on when this account connects again; close the position to end them.",
  "Order bersyarat yang dijaga EA di MT5 baru ditarik saat MT5 itu tersambung lagi, dan bisa terkirim sebelum itu.":
    "Conditional orders kept by the EA in MT5 are withdrawn only when that MT5 connects again, and may be sent before that.",
  "Posisi dan order pending tetap ada di broker. Stop otomatis dan target grid berjalan terus selama MT5 login ke akun ini.":
    "Positions and pending orders stay at the broker. Automatic stops and grid targets go on while MT5 is logged in to this account.",
  "Akun aktif sekarang {label}.": "The active account is now {label}.",
  "Akun {chosen} tidak terhubung saat {now} tersambung.": "Account {chosen} was not connected when {now} came online.",
  "Akun ini aktif sendiri karena belum ada akun yang Anda pilih.":
    "This account became active by itself because you have not chosen one.",
  "Batas risiko khusus {label} tidak berlaku di sini.": "The risk limits of {label}'s own don't hold here.",
  "Login-nya sama, tapi servernya lain, jadi yang berlaku batas bawaan. Atur batas akun ini, atau hapus {label} dari daftar:":
    "The login is the same, but the server is another, so the default limits hold. Set limits for this account, or remove {label} from the list:",
  "Order cepat bertanya dulu sampai Anda menjawab.": "Quick orders ask first until you answer.",
  "Kembali ke {label}": "Back to {label}",
  "Pakai {label}": "Use {label}",
  "Akun mana yang mau Anda lihat?": "Which account do you want to look at?",
  "Belum ada akun aktif. Order dan layar mengikuti akun yang dipilih.":
    "No account is active. Orders and screens follow the chosen account.",
  "Kirim order ke akun {label}?": "Send orders to account {label}?",
  "Klik tadi belum mengirim apa pun.": "That click has not sent anything yet.",
  "Order dan layar mengikuti akun yang dipilih": "Orders and screens follow the chosen account",
  "EA akun ini belum terhubung": "This account's EA is not connected",
  "Ringkasan gabungan, hanya untuk dibaca": "Combined overview, read-only",
  "1 akun real online": "1 real account online",
  "{n} akun real online": "{n} real accounts online",
  "{online} dari {total} akun online, maksimal {max}": "{online} of {total} accounts online, at most {max}",
  "Kelola akun": "Manage accounts",
  "{label} (aktif)": "{label} (active)",
  "{label} (tidak terhubung)": "{label} (not connected)",
  "Akun aktif": "Active account",

  // Top bar
  "Belum ada trade yang ditutup": "No closed trades yet",
  "{n} trade ditutup, sudah termasuk swap dan komisi": "{n} trade{+s} closed, swap and commission included",
  "sejak {time}": "since {time}",
  "Hari ini sejak 00.00 WIB.": "Today since 00:00 WIB.",
  "Profit yang sudah ditutup hari ini (WIB)": "Profit closed today (WIB)",
  "Minggu ini sejak Senin 00.00 WIB.": "This week since Monday 00:00 WIB.",
  "Profit yang sudah ditutup minggu ini (WIB)": "Profit closed this week (WIB)",
  "Membaca akun…": "Reading accounts…",
  "EA akun {label} belum terhubung.": "The EA of account {label} is not connected.",
  "Belum ada EA yang terhubung.": "No EA is connected yet.",
  "EA ZUV akun ini terhubung ke MT5.": "This account's ZUV EA is connected to MT5.",
  "EA terhubung tetapi tidak merespons. Periksa MT5.": "The EA is connected but does not respond. Check MT5.",
  "EA ZUV akun ini belum terhubung. Buka MT5 dan pasang EA di chart.":
    "This account's ZUV EA is not connected. Open MT5 and attach the EA to a chart.",
  "Mode LIVE: order dikirim ke broker. Klik untuk mengubah.":
    "LIVE mode: orders are sent to the broker. Click to change.",
  "Mode simulasi: order hanya divalidasi, tidak dikirim. Klik untuk mengubah.":
    "Simulation mode: orders are only validated, not sent. Click to change.",
  "Tidak ada margin bebas tersisa": "No free margin left",
  "tidak ada margin bebas tersisa": "no free margin left",

  // Equity chart and time spans
  "Belum ada riwayat untuk digambar.": "No history to draw yet.",
  "Simbol tanpa data harga, tidak ikut dihitung di kurva equity: {symbols}.":
    "Symbols without price data, not included in the equity curve: {symbols}.",
  "Sembunyikan tabel": "Hide table",
  "Grafik equity dan balance, {n} titik. Terakhir equity {equity}, balance {balance} {currency}. Gunakan panah kiri dan kanan untuk membaca tiap titik.":
    "Chart of equity and balance, {n} points. Latest equity {equity}, balance {balance} {currency}. Use the left and right arrows to read each point.",
  "Drawdown terdalam": "Deepest drawdown",
  ", equity terendah {v}": ", lowest equity {v}",
  ". Kurva disusun ulang dari riwayat deal dan candle, jadi angkanya perkiraan.":
    ". The curve is rebuilt from deal history and candles, so the figures are estimates.",
  " Harga terburuk tiap simbol dihitung seolah terjadi bersamaan, jadi drawdown bisa tampak lebih dalam dari yang terjadi. Rugi sementara yang berlangsung hingga {n} jam, juga karena spread melebar, bisa terlewat, kecuali sempat terekam.":
    " Each symbol's worst price counts as if all came at once, so a drawdown may look deeper than it was. A passing loss that lasted up to {n} hour{+s}, also from a wider spread, may be missing, unless it was recorded.",
  "{h} jam {m} menit": "{h} h {m} min",
  "{h} jam": "{h} h",
  "{m} menit": "{m} min",
  "{t} lalu": "{t} ago",

  // News banner and news table
  "Berita besar {cur} {when}:": "High-impact {cur} news {when}:",
  "baru rilis {t}": "released {t}",
  "Spread bisa melebar dan harga bergerak cepat. Pertimbangkan menunggu atau memperkecil lot.":
    "Spread can widen and the price can move fast. Consider waiting or using a smaller lot.",
  "(+{n} berita besar lain)": "(+{n} more high-impact release{+s})",
  "Lihat kalender": "See calendar",
  "Kalender MT5 masih kosong. Buka tab Calendar di Toolbox MT5 satu kali supaya datanya terunduh.":
    "MT5's calendar is still empty. Open the Calendar tab in MT5's Toolbox once to load it.",
  "Tidak ada berita sedang atau tinggi untuk {what} dalam 24 jam ke depan.":
    "No medium or high-impact news for {what} in the next 24 hours.",
  "simbol ini": "this symbol",

  // First-run dialog
  "Mulai pakai Zuvara": "Get started with Zuvara",
  "Sekali saja. Status tiap langkah berubah sendiri saat sudah beres.":
    "Just once. Each step's status changes by itself when it is done.",
  "Pasang EA ZUV di MetaTrader 5": "Install the ZUV EA in MetaTrader 5",
  "Buka folder EA, salin": "Open the EA folder, copy",
  "Terhubung ke akun {login} di {server}.": "Connected to account {login} on {server}.",
  "Menunggu EA. Pastikan MT5 terbuka dan tombol Algo Trading di toolbar menyala.":
    "Waiting for the EA. Make sure that MT5 is open and the Algo Trading button on its toolbar is on.",
  "(boleh dilewati)": "(may be skipped)",
  "Untuk bertanya ke Claude, isi API key Anthropic milik Anda di panel AI Chat. Biayanya ditagih Anthropic langsung ke akun Anda.":
    "To ask Claude, enter your own Anthropic API key in the AI Chat panel. Anthropic bills the cost directly to your account.",
  "Buka panel AI Chat": "Open the AI Chat panel",
  "Lewati dulu": "Skip for now",
  Belum: "Not yet",

  // Account-slot banner
  "Bahasa berganti setelah yang sedang terbuka atau diketik selesai dan Anda berhenti sejenak.":
    "The language changes once you have finished with what is open or being typed, and paused for a moment.",
  "Perubahan terakhir di jendela ini belum tersimpan.": "The latest changes in this window are not saved yet.",
  "Folder data tidak bisa ditulis, mungkin karena disk penuh. Kosongkan ruang di disk: ZUV terus mencoba menyimpannya. Sebelum itu, perubahan hilang saat ZUV ditutup, dan alert baru tidak dipasang.":
    "The data folder can't be written, perhaps because the disk is full. Free some disk space: ZUV keeps trying to save them. Until then, changes are lost when ZUV closes, and new alerts are not set.",
  "Jeda order AI belum tersimpan.": "The pause of AI orders is not saved yet.",
  "Mode simulasi belum tersimpan.": "The simulation is not saved yet.",
  "Folder data tidak bisa ditulis, mungkin karena disk penuh. Kosongkan ruang di disk: ZUV terus mencoba menyimpannya.":
    "The data folder can't be written, perhaps because the disk is full. Free some disk space: ZUV keeps trying to save it.",
  "Kalau ZUV ditutup sebelum itu, AI bisa mengirim order lagi saat ZUV dibuka.":
    "If ZUV closes before that, AIs can send orders again once it is opened.",
  "Kalau ZUV ditutup sebelum itu, modenya LIVE lagi saat ZUV dibuka.":
    "If ZUV closes before that, it is LIVE again once it is opened.",
  "Ruang simpan ZUV penuh. Hapus alert, template, atau tata letak yang tidak dipakai, lalu ulangi perubahan itu.":
    "ZUV's storage is full. Delete alerts, templates or layouts that you don't use, then make the change again.",
  "EA ZUV akun {login} ({server}) terpasang dua kali.": "The ZUV EA of account {login} ({server}) is attached twice.",
  "Keduanya terus saling memutus, jadi angka dan order akun ini tidak bisa diandalkan. Lepas EA dari salah satu chart atau MT5.":
    "The two keep cutting each other off, so this account's figures and orders can't be relied on. Remove the EA from one of the charts or terminals.",
  "Dua program mengaku sebagai akun {login} ({server}).": "Two programs claim to be account {login} ({server}).",
  "Yang terhubung lebih dulu tetap dipakai: angka dan order akun ini lewat program itu, yang kedua ditolak. SL otomatis, target grid, dan alert yang dijaga EA kedua tetap berjalan di MT5-nya. Kalau EA ZUV terpasang di dua chart atau dua MT5, lepas salah satu. Kalau tidak, jangan kirim order di akun ini: tutup program yang tidak Anda kenal di komputer ini, lalu buka ulang Zuvara.":
    "The one that connected first stays in use: this account's figures and orders go through it, and the second is refused. The automatic stops, grid targets and alerts that the second EA keeps go on in its MT5. If the ZUV EA is on two charts or in two MT5s, remove one of them. If not, send no orders on this account: close the program on this computer that you don't know, then reopen Zuvara.",
  "Terminal MT5 ditolak: slot akun penuh.": "MT5 terminal refused: the account slots are full.",
  "Akun {login} ({server}) mencoba terhubung, tapi sudah ada {n} akun yang terhubung dan batasnya {max}.":
    "Account {login} ({server}) tried to connect, but the limit is {max}, with {n} account{+s} already connected.",
  "Lepas EA ZUV dari salah satu akun lain": "Remove the ZUV EA from one of the other accounts",
  "Lepas EA ZUV dari {n} akun lain": "Remove the ZUV EA from {n} of the other accounts",
  ", atau naikkan batas akun di": ", or raise the account limit in",
  ". Order ke akun yang sudah terhubung tidak terpengaruh.": ". Orders on accounts already connected are not affected.",

  // Settings: theme
  Tampilan: "Appearance",
  Tema: "Theme",
  Terang: "Light",
  Gelap: "Dark",
  "Ikuti sistem": "Follow the system",
  "Berlaku langsung. Tombol cepat (ikon bulan/matahari) juga ada di bawah menu kiri.":
    "Takes effect at once. The quick button (moon/sun icon) is also at the bottom of the left menu.",

  // Update banner
  "Anda memakai {v}": "You are using {v}",
  ", rilis {date}": ", released {date}",
  "Butuh EA ZUV {v} atau lebih baru.": "Needs EA ZUV {v} or newer.",
  "Buka lokasi installer": "Open the installer's location",
  Nanti: "Later",

  // Waiting for the EA
  "ZUV tidak bisa mulai": "ZUV can't start",
  "Tutup ZUV, perbaiki penyebabnya, lalu buka lagi. Sampai saat itu, ZUV sendiri tidak menjalankan apa pun.":
    "Close ZUV, mend the cause, then open it again. Until then ZUV itself runs nothing.",
  [EA_GOES_ON]:
    "The EA in MT5 goes on with what it was given: conditional orders, automatic stops and grid targets. Real orders may still be sent. To stop that, switch Algo Trading off in MT5.",
  "{what} muncul setelah EA terhubung": "{what} appears once the EA is connected",
  "Login yang sama sekarang terhubung di server lain: {now}. Kalau broker mengganti nama servernya, pilih akun itu di bilah atas.":
    "The same login is connected on another server now: {now}. If your broker has renamed its server, choose that account in the top bar.",
  "EA akun {label} belum terhubung lagi sejak {time}. Buka MetaTrader 5 akun itu, dan EA tersambung sendiri.":
    "The EA of account {label} has been away since {time}. Open that account's MetaTrader 5, and the EA connects by itself.",
  "EA terputus. Data dari {time}; tidak ada yang bisa dikirim sampai EA terhubung lagi.":
    "The EA is disconnected. Data as of {time}; nothing can be sent until the EA is connected again.",
  "Buka MetaTrader 5 dan login ke akun trading Anda.": "Open MetaTrader 5 and log in to your trading account.",
  "Di MT5, buka Tools, Options, Experts, lalu izinkan alamat":
    "In MT5, open Tools, Options, Experts, then allow the address",
  "Pasang EA": "Attach the EA",
  "ke salah satu chart.": "to one of the charts.",
  "Nyalakan tombol Algo Trading di toolbar MT5.": "Switch on the Algo Trading button in MT5's toolbar.",
  "Status di bilah atas berubah menjadi “Connected” saat semuanya siap.":
    "The status in the top bar changes to “Connected” when everything is ready.",

  // Assistant model list and chat starters
  "harga belum dikenal, ≤": "price not known yet, ≤",
  "Model asisten": "Assistant model",
  "Memuat daftar model…": "Loading the model list…",
  "{model} (tidak ada di daftar)": "{model} (not in the list)",
  "Analisa XAUUSD hari ini dan cari zona buy yang masuk akal": "Analyze XAUUSD today and find sensible buy zones",
  "Review trading saya minggu ini": "Review my trading this week",
  "Cek risiko akun saya sekarang": "Check my account risk now",
  "Bandingkan kondisi BTCUSD dan XAUUSD di H1": "Compare BTCUSD and XAUUSD conditions on H1",

  // Chat tool steps
  "Aplikasi menahannya, jadi tidak ada yang dikirim atau diubah.":
    "The app held this back, so nothing was sent or changed.",
  "Tidak ada yang dihapus.": "Nothing was deleted.",
  "Langkah ini sendiri tidak mengirim atau menutup apa pun.": "This step itself sent or closed nothing.",
  "Membaca akun": "Reading the account",
  "Membaca posisi terbuka": "Reading open positions",
  "Membaca daftar simbol": "Reading the list of symbols",
  "Membaca riwayat trade": "Reading the trade history",
  "Membaca batas risiko": "Reading the risk limits",
  "Membaca kurva equity": "Reading the equity curve",
  "Membaca jurnal": "Reading the journal",
  "Menulis catatan jurnal": "Writing a journal note",
  "Memasang alert": "Setting an alert",
  "Memeriksa koneksi EA": "Checking the EA connection",
  "Membaca order pending": "Reading pending orders",
  "Menghitung performa": "Working out performance",
  "Merinci hasil trading": "Breaking down trading results",
  "Menghitung eksposur": "Working out exposure",
  "Menghitung korelasi": "Working out correlations",
  "Menjalankan stress test": "Running a stress test",
  "Menyusun review mingguan": "Putting together the weekly review",
  "Membaca kejadian": "Reading events",
  "Membaca alert": "Reading alerts",
  "Membuat preview tutup posisi": "Creating a preview to close a position",
  "Membuat preview ubah SL/TP": "Creating a preview to change SL/TP",
  "Membuat preview batal order": "Creating a preview to cancel an order",
  "Mencoba mengirim order": "Trying to send an order",
  "Membuat report": "Creating report",
  "Membaca harga": "Reading prices",
  "Membaca candle": "Reading candles",
  "Membaca arah pasar": "Reading the market's direction",
  "Mencari zona entry": "Looking for entry zones",
  "Menghitung indikator": "Working out indicators",
  "Menghitung lot": "Working out the lot",
  "Menganalisa grid": "Analyzing the grid",
  "Membuat preview order": "Creating an order preview",

  // AI Chat panel
  "Tutup panel asisten": "Close assistant panel",
  Percakapan: "Conversation",
  "Kelola AI Chat": "Manage AI Chat",
  "Kelola AI Chat: riwayat, model, biaya": "Manage AI Chat: history, model, cost",
  "tanpa batas": "no limit",
  SELESAI: "DONE",
  "Riwayat percakapan": "Conversation history",
  "Cari judul percakapan": "Search conversation titles",
  "Belum ada percakapan tersimpan.": "No saved conversations yet.",
  "Tidak ada judul yang cocok.": "No title matches.",
  "Judul percakapan": "Conversation title",
  "Hapus percakapan ini?": "Delete this conversation?",
  "Hapus percakapan ini? Tidak bisa dikembalikan.": "Delete this conversation? This cannot be undone.",
  HAPUS: "DELETE",
  "Buka percakapan ini": "Open this conversation",
  "sedang dibuka": "open now",
  "Ganti judul: {title}": "Rename: {title}",
  "Ganti judul": "Rename",
  "Hapus percakapan: {title}": "Delete conversation: {title}",
  "Hapus percakapan": "Delete conversation",
  "Hapus semua percakapan?": "Delete all conversations?",
  "Hapus semua {n} percakapan? Tidak bisa dikembalikan.": "Delete all {n} conversation{+s}? This cannot be undone.",
  "HAPUS SEMUA": "DELETE ALL",
  "Hapus semua riwayat": "Delete all history",
  Model: "Model",
  "Harga per satu juta token, masuk / keluar. Berlaku untuk pertanyaan berikutnya.":
    "Price per million tokens, input / output. Applies to the next question.",
  Biaya: "Cost",
  "Percakapan ini": "This conversation",
  "Batas harian": "Daily limit",
  "Batas bulanan": "Monthly limit",
  "Tersimpan, berakhiran {last4}.": "Saved, ending in {last4}.",
  "Batas biaya, panjang riwayat yang dikirim, dan API key diatur di Pengaturan.":
    "Cost limits, how much history is sent, and the API key are set in Settings.",
  "Buka Pengaturan": "Open Settings",
  "Belum ada percakapan": "No conversations yet",
  Baru: "New",
  "Gagal mengakses berkas: {reason}.": "A file could not be accessed: {reason}.",
  "tidak ada izin untuk berkas atau folder itu": "no permission for that file or folder",
  "disk hanya bisa dibaca": "the disk is read-only",
  "disk penuh": "the disk is full",
  "berkas sedang dipakai program lain": "another program is using it",
  "berkas atau folder itu tidak ada": "that file or folder does not exist",
  "yang ada di sana folder, bukan berkas": "a folder is in its place",
  "{field}: paling banyak {n} karakter.": "{field}: at most {n} character{+s}.",
  "{field}: paling sedikit {n} karakter.": "{field}: at least {n} character{+s}.",
  "{field}: paling banyak {n} isian.": "{field}: at most {n} item{+s}.",
  "{field}: paling besar {n}.": "{field}: at most {n}.",
  "{field}: paling kecil {n}.": "{field}: at least {n}.",
  "{field}: harus kurang dari {n}.": "{field}: must be less than {n}.",
  "{field}: harus lebih dari {n}.": "{field}: must be more than {n}.",
  "{field}: harus diisi.": "{field}: must be filled in.",
  "{field}: harus bilangan bulat.": "{field}: must be a whole number.",
  "{field}: harus berupa angka.": "{field}: must be a number.",
  "{field}: nilainya tidak bisa dipakai.": "{field}: this value cannot be used.",
  "Isian tidak dikenal: {names}.": "Unknown field: {names}.",
  "Tanya apa saja tentang akun dan pasar Anda. Asisten membaca data langsung dari MT5.":
    "Ask anything about your account and the market. The assistant reads data straight from MT5.",
  "Order yang disiapkan asisten menunggu persetujuan Anda di slip. Asisten juga bisa menekan tombol order sendiri, kecuali Anda melarangnya di Pengaturan > AI.":
    "An order that the assistant prepares waits for your approval on the slip. It can also press the order buttons itself, unless you forbid that in Settings > AI.",
  "Asisten sedang menganalisa…": "The assistant is analyzing…",
  "Pesan untuk asisten": "Message to the assistant",
  "Tulis pertanyaan…": "Type a question…",
  Hentikan: "Stop",
  Kirim: "Send",
  "Percakapan ini ≈ {conv}, hari ini ≈ {today}": "This conversation ≈ {conv}, today ≈ {today}",
  "Biaya dihitung dari API key Anda": "Cost is billed to your API key",
  "Buka report": "Open report",
  "Lihat slip": "View slip",
  "Belum dikirim.": "Not sent yet.",
  "di akun {label}: {what}": "on account {label}: {what}",
  "Tetap berjalan sendiri: {what}.": "Goes on by itself: {what}.",
  "“{title}” masih dijawab.": "“{title}” is still being answered.",
  "“{title}” menunggu jawaban Anda: {orders}.": "“{title}” waits for your answer: {orders}.",
  "Belum terkirim: asisten masih bekerja. Tekan Hentikan untuk menghentikannya, atau Enter lagi setelah selesai.":
    "Not sent yet: the assistant is still at work. Press Stop to stop it, or Enter again once it has finished.",

  // API key setup
  "Pakai API key Anthropic Anda": "Use your Anthropic API key",
  "Key yang tersimpan tidak bisa dibaca di komputer ini. Isi lagi: percakapan lama Anda masih ada.":
    "The stored key can't be read on this computer. Enter it again: your old conversations are still there.",
  "AI Chat berjalan dengan akun Anthropic milik Anda sendiri. Biayanya ditagih langsung oleh Anthropic sesuai pemakaian, biasanya beberapa sen dolar per pertanyaan analisa.":
    "AI Chat runs on your own Anthropic account. Anthropic bills you directly by usage, usually a few cents per analysis question.",
  "dan login.": "and log in.",
  "Isi saldo kredit di menu Billing.": "Add credit in the Billing menu.",
  "Tempel di bawah.": "Paste it below.",
  "Mengecek key…": "Checking the key…",
  "Simpan dan tes": "Save and test",
  "Key disimpan terenkripsi oleh sistem operasi di laptop ini dan hanya dipakai untuk menghubungi Anthropic.":
    "The key is stored encrypted by the operating system on this laptop and is only used to contact Anthropic.",
  [ANTHROPIC_KEY_STEP]: "Create a new API key and copy it (it begins with sk-ant-).",

  // Month abbreviations and account tags
  Mei: "May",
  Des: "Dec",
  "Tidak merespons": "Not responding",
  Kontes: "Contest",
  "Sembunyikan login dan broker": "Hide login and broker",
  "Tampilkan login dan broker": "Show login and broker",

  // Settings: foreign positions and magic number
  "Kelola juga entry manual dan milik EA lain": "Also manage manual entries and those of other EAs",
  "EA juga punya batasnya sendiri (Max lot per order, Max open entries); yang lebih ketat yang berlaku.":
    "The EA has limits of its own too (Max lot per order, Max open entries); the stricter one applies.",
  "Magic number harus angka bulat 1 sampai 2147483647.":
    "The magic number must be a whole number from 1 to 2147483647.",
  "Tersimpan. Berlaku untuk order berikutnya.": "Saved. Applies from the next order on.",
  "Dari EA": "From the EA",
  Tetap: "Fixed",
  Acak: "Random",
  Kosong: "Empty",
  "Order memakai magic number yang diisi di input EA.": "Orders use the magic number entered in the EA's inputs.",
  "Semua order memakai satu angka di bawah ini.": "All orders use the one number below.",
  "Tiap entry mendapat angka acak baru.": "Each entry gets a new random number.",
  "Order dikirim tanpa magic number (0), seperti order manual.":
    "Orders are sent without a magic number (0), like manual orders.",
  "Butuh EA 1.16 atau lebih baru. Aplikasi tetap mengenali entry-nya sendiri.":
    "Needs EA 1.16 or newer. The app still recognizes its own entries.",
  "Magic number order": "Order magic number",
  "Magic number": "Magic number",
  [FOREIGN_POSITIONS_HINT]:
    "Off: positions opened manually or by other EAs can only be viewed, but the EA goes on moving an automatic stop that was set on one before, until you remove it. On: the app may close and change them too (needs EA 1.16 or newer), and those entries do not count towards the assistant's limits on entries and daily loss.",

  // Settings: search and categories
  "Cari pengaturan, mis. lot, tema, token": "Search settings, e.g. lot, theme, token",
  "Cari pengaturan": "Search settings",
  "Kategori pengaturan": "Settings categories",
  "Tidak ada pengaturan yang cocok": "No settings match",
  '{n} bagian cocok dengan "{q}"': 'Sections that match "{q}": {n}',
  'Coba kata lain, misalnya "lot" atau "tema".': 'Try another word, such as "lot" or "theme".',
  "Dicari di semua kategori.": "Searched in all categories.",
  "Order dan risiko": "Orders and risk",
  "Mode, batas, one-click, magic": "Mode, limits, one-click, magic",
  "Apa yang boleh dikirim ke broker, seberapa besar, dan dengan berapa klik.":
    "What may be sent to the broker, how large, and with how many clicks.",
  "Tema, bahasa, harga, penanda": "Theme, language, prices, markers",
  "Cara aplikasi terlihat dan seberapa sering angka diperbarui.":
    "How the app looks and how often figures are refreshed.",
  "Desktop, Telegram": "Desktop, Telegram",
  "Ke mana aplikasi memberi tahu Anda.": "Where the app notifies you.",
  "Asisten di dalam aplikasi dan sambungan ke Claude di luar aplikasi.":
    "The assistant inside the app and the connection to Claude outside it.",
  Laporan: "Reports",
  "Kurs rupiah, folder report": "Rupiah rate, report folder",
  "Setelan untuk report dan padanan rupiah.": "Settings for reports and rupiah equivalents.",
  "Versi yang terpasang, pembaruan, dan berkas aplikasi.": "The installed version, updates, and the app's files.",
  "Notifikasi desktop": "Desktop notifications",
  "Panduan mulai": "Getting started guide",

  // Mode, owner, level and category words
  Kejadian: "Events",
  "Ubah {what}": "Change {what}",
  "Kosong: memakai {url}": "Empty: uses {url}",
  "Pasang {what}": "Set {what}",
  "AI Chat, Claude, Terminal": "AI Chat, Claude, Terminal",

  // Settings: Terminal look
  "Latar putih, warna gelap yang tegas": "White background, firm dark colours",
  "Latar hitam kebiruan": "Blue-black background",
  Redup: "Dim",
  "Hangat dan tidak silau, untuk malam hari": "Warm and low in glare, for the night",
  "Kontras tinggi": "High contrast",
  "Hitam pekat, teks putih": "Pure black, white text",
  "Tampilan panel Terminal di bawah chart. Perubahan langsung terlihat di sesi yang sedang terbuka.":
    "How the Terminal panel under the chart looks. Changes show at once in open sessions.",
  "Skema warna": "Colour scheme",
  "Warna teks": "Text colour",
  "Ikut skema": "Use the scheme's",
  "Warna latar": "Background colour",
  "Teks dan latar ini terlalu mirip (kontras {n}:1). Pilih warna yang lebih berbeda supaya mudah dibaca.":
    "This text and background are too alike (contrast {n}:1). Pick colours further apart so it is easy to read.",
  "Kontras teks berwarna": "Contrast of coloured text",
  "Apa adanya": "As it is",
  Nyaman: "Comfortable",
  'Warna yang dipilih program AI bisa terlalu pucat, misalnya kuning di latar putih. "Nyaman" menggelapkan atau menerangkannya otomatis sampai terbaca.':
    'Colours chosen by an AI program can be too pale, such as yellow on a white background. "Comfortable" darkens or lightens them by itself until they can be read.',
  "Jenis huruf": "Font",
  "Bawaan sistem": "System default",
  "Ukuran huruf": "Font size",
  "Jarak baris": "Line spacing",
  "Riwayat gulir": "Scrollback",
  "{n} baris": "{n} line{+s}",
  "Huruf sedikit lebih tebal": "Slightly bolder text",
  "Bentuk kursor": "Cursor shape",
  Blok: "Block",
  "Garis bawah": "Underline",
  "Kursor berkedip": "Blinking cursor",
  "Contoh tampilan terminal": "Terminal preview",
  "Analisis top-down XAUUSD": "XAUUSD top-down analysis",
  "tren naik, demand 3.240 – 3.252": "uptrend, demand 3,240 – 3,252",
  "supply 3.298 – 3.305": "supply 3,298 – 3,305",
  "⚠ NFP 19.30, dampak tinggi": "⚠ NFP 19:30, high impact",
  "BUY 0,05 lot, SL 3.238, risiko 1%": "BUY 0.05 lot, SL 3,238, 1% risk",

  // Settings: orders from the AI in the Terminal
  "rugi harian maksimal": "maximum daily loss",
  "risiko per order maksimal": "maximum risk per order",
  "Order dari AI di Terminal": "Orders from the AI in the Terminal",
  "Tinjau di slip": "Review in the slip",
  "AI mengirim sendiri": "The AI sends them",
  "Siapa yang mengirim order yang dibuat AI di panel Terminal. Batas risiko diperiksa di kedua pilihan.":
    "Who sends the orders that an AI in the Terminal panel makes. Risk limits are checked either way.",
  "AI membuka, menutup, dan mengubah order tanpa klik dari Anda, selama masih di dalam batas risiko. Cocok untuk agent yang berjalan sendiri.":
    "The AI opens, closes and changes orders without a click from you, as long as they stay within the risk limits. Suits an agent that runs on its own.",
  "Saya tinjau di slip": "I review on the slip",
  "Ini tidak menahan AI yang dengan sengaja menyambung sebagai AI luar.":
    "This does not hold an AI that connects as an outside AI on purpose.",
  "AI hanya menyiapkan. Slip muncul di jendela ZUV dan order baru terkirim setelah Anda menekan kirim.":
    "The AI only prepares. The slip appears in the ZUV window, and the order is only sent after you press send.",
  "Mode LIVE: order dari AI langsung ke broker dengan uang sungguhan.":
    "LIVE mode: orders from the AI go straight to the broker with real money.",
  "Mode simulasi: order dari AI hanya divalidasi, tidak dikirim ke broker.":
    "Simulation mode: orders from the AI are only validated, not sent to the broker.",
  "AI tetap bisa mengubah alert, watchlist, gambar, dan jurnal lewat tool-nya, juga bila disetel “Mati”: izinnya diatur di bawah ini.":
    "An AI can still change alerts, watchlists, drawings and the journal through its tools, also when set to “Off”: what it may do there is set below.",
  "Ini batas akun {name}; akun lain bisa punya batas sendiri.":
    "These are the limits of account {name}; other accounts may have their own.",
  "Batas yang menahan AI: lot maksimal {lot} per order, paling banyak {n} entry":
    "Limits that hold the AI back: at most {lot} lot per order, at most {n} entr{+ies}",
  ", risiko per order {v}": ", risk per order {v}",
  ", rugi harian {v}": ", daily loss {v}",
  "Belum diatur: {what}.": "Not set yet: {what}.",
  "Belum diatur: {what}. Tanpa batas itu, AI hanya ditahan oleh lot dan jumlah entry.":
    "Not set yet: {what}. Without that limit, the AI is only held back by lot and number of entries.",
  "Atur batas risiko": "Set risk limits",
  "Rugi harian menghitung posisi asisten: yang tertutup hari ini dan floating sekarang.":
    "The daily loss counts the assistant's positions: those closed today and what floats now.",
  "Batas ini menolak order baru, tetapi tidak menutup posisi yang sudah terbuka: ruginya bisa melewati batas.":
    "This limit refuses new orders but doesn't close open positions: their loss can go beyond it.",
  "Hari baru mulai tengah malam menurut jam broker.": "A new day begins at midnight on the broker's clock.",
  "Hari baru tiap akun mulai tengah malam menurut jam brokernya sendiri.":
    "Each account's new day begins at midnight on its own broker's clock.",
  "Di akun aktif itu pukul {time} WIB.": "On the active account that is {time} WIB.",
  "Hari baru mulai pukul {time} WIB, tengah malam menurut jam broker.":
    "A new day begins at {time} WIB, midnight on the broker's clock.",
  "Berlaku seketika. AI yang sedang berjalan di Terminal perlu dimulai ulang supaya membaca petunjuk barunya.":
    "Takes effect at once. An AI already running in the Terminal has to be restarted to read its new instructions.",

  // Risk limits: trading hours, news pause and order rate
  "Jam order baru (WIB)": "New order hours (WIB)",
  "Di komputer ini: {from}–{to}.": "On this computer: {from}–{to}.",
  "Dua jam yang sama berarti sepanjang hari: tidak ada jam yang ditutup.":
    "Two equal times mean the whole day: no hour is closed.",
  "Isi dua jam yang berbeda, atau kosongkan keduanya untuk sepanjang hari.":
    "Fill in two different times, or empty both for the whole day.",
  "Jam order baru: dari": "New order hours: from",
  "Jam order baru: sampai": "New order hours: to",
  "Jeda sekitar berita besar (menit)": "Pause around high-impact news (minutes)",
  "Order baru per jam maks.": "Max new orders per hour",
  "Risiko per order dihitung dari jarak ke SL. Komisi di luar itu.":
    "The risk per order is worked out from the distance to the SL. Commission comes on top.",
  "Order yang sudah menunggu di broker tetap bisa terisi di luar jam order baru dan selama jeda berita.":
    "Orders that already wait at the broker can still fill outside the new order hours and during a news pause.",

  // AI order pause
  "Order dari AI sedang dijeda": "Orders from AI are paused",
  "Tombol darurat": "Emergency stop",
  "MT5 akun {account} tidak terjangkau. {n} order bersyarat di sana masih bisa terkirim: matikan Algo Trading di MT5 itu.":
    "MT5 of account {account} can't be reached. {n} conditional order{+s} there may still be sent: switch Algo Trading off in that MT5.",
  "MT5 akun {account} tidak terjangkau. {n} order bersyarat di sana masih memakai batas risiko yang lama: matikan Algo Trading di MT5 itu.":
    "MT5 of account {account} can't be reached. The old risk limits still hold for {n} conditional order{+s} there: switch Algo Trading off in that MT5.",
  "MT5 akun {account} tidak terjangkau. {n} order bersyarat di sana belum bisa terkirim sampai MT5 itu tersambung lagi.":
    "MT5 of account {account} can't be reached. {n} conditional order{+s} there can't be sent until that MT5 is connected again.",
  "Di akun {label}, satu klik Sell atau Buy langsung mengirim order tanpa slip ({mode}).":
    "On account {label}, one click on Sell or Buy sends an order at once, without a slip ({mode}).",
  "Di akun {label}, satu klik langsung menutup posisi, tanpa popup ({buttons}).":
    "On account {label}, one click closes positions at once, without a question ({buttons}).",
  "Yang sudah disetel di akun {label} ikut bisa mengirim order sungguhan: {what}.":
    "What is already set up on account {label} can send real orders too: {what}.",
  "Di akun {label} Tim melanjutkan peluang yang dimulai di LIVE ({cases}): ordernya bisa terkirim, dan posisi yang dijaganya bisa langsung ditutup.":
    "On account {label} the team goes on with the cases that began in LIVE ({cases}): it can send their orders, and close the positions that it guards at once.",
  "Simulasi berlaku untuk semua akun sekaligus, bukan hanya akun aktif.":
    "Simulation holds for all accounts at once, not only for the active one.",
  "Selama simulasi, yang disetel di akun {label} tidak mengirim order sungguhan: {what}.":
    "During simulation, what is set up on account {label} sends no real orders: {what}.",
  "Posisi {tickets} di akun {label} TANPA stop loss: broker belum menerimanya. ZUV hanya terus mencoba di LIVE; selama simulasi, pasang sendiri di MT5.":
    "WITHOUT a stop loss on account {label}: {tickets}. The broker has not taken it yet. ZUV keeps trying in LIVE only; during simulation, set it yourself in MT5.",
  "Order bersyarat yang terpicu selama simulasi habis terpakai: tidak dikirim, juga tidak setelah LIVE lagi.":
    "A conditional order that triggers during simulation is used up: it is not sent, not even once LIVE is back.",
  "Akun {accounts} jadi lebih longgar: {limits}.": "Looser limits on {accounts}: {limits}.",
  "Yang diisi sebelumnya dan belum disimpan ikut berlaku.":
    "What was typed earlier and not saved comes into force as well.",
  "Yang sudah disetel di akun {label} ikut bisa mengirim order sampai batas ini: {what}.":
    "What is already set up on account {label} can send orders up to these limits too: {what}.",
  "Dengan batas bawaan, akun ini jadi lebih longgar: {limits}.":
    "With the default limits, this account gets looser ones: {limits}.",
  "Simpan untuk semua akun itu": "Save for all these accounts",
  "Atur batas untuk satu akun saja": "Set limits for one account only",
  "Dijeda oleh AI": "Paused by an AI",
  "Dijeda oleh {ai}": "Paused by {ai}",
  "Dibatalkan oleh {ai}": "Cancelled by {ai}",
  "Dijeda oleh Anda": "Paused by you",
  "Dijeda oleh ZUV": "Paused by ZUV",
  "AI di Terminal, Claude, dan AI Chat tidak bisa mengirim order, juga tidak bisa menutup atau mengubah posisi dan order, sampai dilanjutkan. Klik Anda sendiri tetap berjalan.":
    "The AI in the Terminal, Claude and AI Chat cannot send orders, nor close or change positions and orders, until they are resumed. Your own clicks still work.",
  "Menghentikan semua order baru dari AI (Terminal, Claude, AI Chat, Pantau, Tim) seketika, di semua akun. Posisi yang terbuka dan order yang sudah menunggu di broker tidak disentuh: AI juga tidak bisa menutup atau mengubahnya.":
    "Stops all new orders from AI (Terminal, Claude, AI Chat, Watcher, Team) at once, on all accounts. Open positions, and orders that already wait at the broker, are not touched: an AI can't close or change them either.",
  "Order bersyarat yang terpicu selama jeda habis terpakai.":
    "A conditional order that triggers during the pause is used up.",
  "Tugas AI yang waktunya tiba dilewati.": "AI tasks that come due are skipped.",
  "Dilewati bila waktunya tiba selama order AI dijeda": "Skipped if it comes due while AI orders are paused",
  "Waktunya sudah lewat selama dijeda. Beri jadwal baru, atau batalkan.":
    "Its time passed while it was paused. Give it a new schedule, or cancel it.",
  "AI yang menjeda bisa melanjutkannya sendiri sampai sesinya berakhir, kecuali Anda mengambil alih jeda ini.":
    "The AI that paused them can resume them itself until its session ends, unless you take this pause over.",
  "AI yang menjeda bisa melanjutkannya sendiri sampai Anda menulis lagi kepadanya atau sesinya berakhir, kecuali Anda mengambil alih jeda ini.":
    "The AI that paused them can resume them itself until you write to it again or its session ends, unless you take this pause over.",
  "Ambil alih jeda": "Take over the pause",
  "Tugas terjadwal yang waktunya tiba selama jeda dilewati, tidak disusulkan: {tasks}":
    "Scheduled tasks that come due during the pause are skipped and not made up for: {tasks}",
  "Tugas terjadwal ini dilewati selama jeda. Periksa apa yang masih perlu dikerjakan: {tasks}":
    "These scheduled tasks were skipped during the pause. Check what still needs doing: {tasks}",
  "Lanjutkan order AI": "Resume AI orders",
  "Ke jeda order AI": "Go to pausing AI orders",
  "Jeda order AI": "Pause AI orders",
  "Jeda order AI di semua akun": "Pause AI orders on all accounts",
};
