/*
 * Pairs Indonesian interface text with its English wording, for screens from the AI activity pill
 * and settings through analytics and journal to reports. The Indonesian text itself is the key, so
 * there are no separate identifiers: changing a source sentence means changing its key here too,
 * or the two no longer match. Two long hints take their keys from constants in passages.ts, which
 * keeps those keys equal to the shared text without copying it. The object holds plain strings and
 * no logic; filling in the placeholders in braces is left to whatever code reads it.
 */
import { CHAT_COST_HINT, RELEASE_LOCATION_HINT } from "../passages.ts";

/**
 * Keys must match to the character, including punctuation, the "…" sign and outer spaces: "
 * ditambah " and "; sekarang {n}" are fragments meant to be joined to other text. Placeholder
 * names such as {n} or {limits} must stay the same in the English, though their order may change.
 * Markers like {+s} and {+ies} stand only in English values, since Indonesian nouns keep one form:
 * "{n} minggu lalu" becomes "{n} week{+s} ago". A key has one translation, so Minggu, which can
 * also mean Sunday, is always "Week" here. If a key occurs twice, the later entry wins at run
 * time.
 */
export const screensFigures = {
  // AI activity pill and panel
  "AI bertanya di Terminal. Klik untuk membukanya.": "The AI asks in the Terminal. Click to open it.",
  "AI menunggu jawaban Anda": "The AI is waiting for your answer",
  "AI bertanya": "AI asks",
  "Menunggu jawaban Anda di Terminal": "Waiting for your answer in the Terminal",
  "AI sedang berpikir": "The AI is thinking",
  "AI bertanya dan menunggu jawaban Anda di Terminal.":
    "The AI asks a question and waits for your answer in the Terminal.",
  "Jawab di Terminal": "Answer in the Terminal",

  // Period, expiry and account words
  Bulanan: "Monthly",
  "1 hari": "1 day",
  Akun: "Account",

  // Settings: execution mode and close sound
  "Mode eksekusi": "Execution mode",
  "LIVE: setiap order dikirim sungguhan ke broker, dari slip maupun dari One-click, Beast, otomasi, dan AI.":
    "LIVE: every order really goes to the broker, from the slip as well as from One-click, Beast, automations and AIs.",
  "Simulasi: setiap order hanya divalidasi broker, tidak ada yang dikirim. Cocok untuk latihan.":
    "Simulation: every order is only validated by the broker, nothing is sent. Good for practice.",
  "Suara tutup posisi": "Position close sound",
  Nyala: "On",
  Mati: "Off",
  "Bunyikan suara saat posisi ditutup dari aplikasi: dua nada naik untuk untung, satu nada rendah untuk rugi":
    "Play a sound when a position is closed from the app: two rising notes for a profit, one low note for a loss",
  "Kuitansi di kiri bawah tetap muncul, dengan atau tanpa suara.":
    "The receipt at the bottom left still appears, with or without sound.",
  "Coba suara untung": "Try the profit sound",
  "Coba suara rugi": "Try the loss sound",
  "Order akan dikirim sungguhan ke broker, dengan uang asli.":
    "Orders will really be sent to the broker, with real money.",
  "Berlaku untuk semua akun, juga akun real yang baru terhubung nanti.":
    "This holds for every account, also for a real one that connects later.",
  "Bisa dikembalikan ke simulasi kapan saja.": "You can go back to simulation at any time.",
  "Yang dimulai di LIVE tetap berjalan di MT5: posisi yang terbuka terus untung atau rugi sungguhan, order pending masih bisa terisi, dan EA tetap menggeser stop otomatis yang dipasang AI dan menutup grid yang mencapai target totalnya. Di simulasi aplikasi tidak bisa menutup atau membatalkannya; lakukan di MT5.":
    "What began in LIVE goes on in MT5: open positions go on winning or losing for real, pending orders can still fill, and the EA still moves automatic stops that an AI set and closes a grid that reaches its total target. In simulation the app can't close or cancel any of it; do that in MT5.",
  "Aktifkan LIVE": "Enable LIVE",
  "Batas risiko tetap berlaku di LIVE, tetapi tidak semua order menunggu konfirmasi: One-click, Beast, otomasi, dan AI bisa mengirim tanpa slip.":
    "Risk limits still apply in LIVE, but not every order waits for a confirmation: One-click, Beast, automations and AIs can send without a slip.",
  "Kembali ke simulasi": "Back to simulation",

  // Settings: notifications, reports and application facts
  Notifikasi: "Notifications",
  "Tampilkan notifikasi desktop untuk alert, posisi yang kena SL atau TP, dan EA yang terputus":
    "Show desktop notifications for alerts, positions that hit their SL or TP, and an EA that disconnects",
  "Dimatikan oleh AI ({from}), dengan izin Anda.": "Switched off by an AI ({from}), with your permission.",
  "Buka lagi panduan mulai": "Open the getting started guide again",
  "Kurs rupiah per 1 USD": "Rupiah rate per 1 USD",
  "Otomatis dari broker": "Automatic from the broker",
  "Dipakai hanya kalau broker tidak punya harga USD/IDR. Kosongkan untuk tidak menampilkan rupiah.":
    "Only used when the broker has no USD/IDR price. Leave empty to show no rupiah.",
  "Folder report:": "Report folder:",
  "Perubahan tersimpan. Mulai ulang aplikasi untuk menerapkannya.": "Changes saved. Restart the app to apply them.",
  "Mulai ulang sekarang": "Restart now",
  Aplikasi: "App",
  Versi: "Version",
  "{v} (pengembangan)": "{v} (development)",
  "File EA": "EA file",
  "Buka folder EA": "Open the EA folder",
  "Buka panduan setup bergambar (PDF)": "Open the illustrated setup guide (PDF)",
  "Langkah demi langkah dari pasang aplikasi sampai order pertama, dengan gambar.":
    "Step by step from installing the app to your first order, with pictures.",
  "Port EA": "EA port",
  "Folder data": "Data folder",

  // Settings: AI Chat
  "Tersimpan.": "Saved.",
  "API key Anthropic": "Anthropic API key",
  "Tersimpan, berakhiran {last4}": "Saved, ending in {last4}",
  "Belum diisi. Buka panel AI Chat untuk mengisinya.": "Not set yet. Open the AI Chat panel to enter it.",
  "Hapus key": "Delete key",
  "Memuat…": "Loading…",
  "Muat ulang": "Reload",
  "Daftar ini diambil dari akun Anthropic Anda, jadi model baru langsung muncul. Harga per juta token input / output.":
    "This list comes from your Anthropic account, so new models appear by themselves. Prices per million tokens, input / output.",
  "Pilihan bawaan aplikasi. Simpan API key supaya daftar model diambil dari akun Anthropic Anda.":
    "The app's default choices. Save an API key to get the model list from your Anthropic account.",
  "Analisa entry dan review: Sonnet. Pertanyaan ringan seperti saldo atau posisi: Haiku sudah cukup. Model juga bisa diganti dari bawah kotak pesan asisten.":
    "Entry analysis and reviews: Sonnet. Light questions such as balance or positions: Haiku is enough. You can also switch the model below the assistant's message box.",
  Ketelitian: "Thoroughness",
  "Ketelitian asisten": "Assistant thoroughness",
  Teliti: "Thorough",
  "Teliti berpikir lebih lama dan biasanya lebih mahal per pertanyaan.":
    "Thorough thinks longer and usually costs more per question.",
  "Batas per hari (USD)": "Limit per day (USD)",
  "Batas per bulan (USD)": "Limit per month (USD)",
  "Tanpa batas": "No limit",
  "Riwayat yang ikut dikirim": "History sent along",
  "{n} pertanyaan terakhir": "Last {n} questions",
  "Seluruh percakapan": "Whole conversation",
  [CHAT_COST_HINT]:
    "The cost is an estimate from the token count. A warning shows when usage reaches 80% of a limit, and the assistant stops at 100%. Sending less history costs less, but the assistant forgets older parts of the conversation. That number of questions is the most: in a long conversation, only half of them may be sent.",

  // Risk-limit field names
  "Lot per order": "Lot per order",
  "Entry asisten maksimal": "Maximum assistant entries",
  "Simbol diizinkan": "Allowed symbols",
  "{field}: nilai tidak valid ({allowed})": "{field}: not a valid value ({allowed})",
  "pilih minimal satu": "choose at least one",
  "isi dua jam yang berbeda": "fill in two different times",
  "bilangan bulat, minimal {n}": "a whole number, at least {n}",
  "minimal {n}": "at least {n}",
  "di atas 0": "above 0",
  "Tulis angka tanpa pemisah ribuan, misalnya 1000.":
    "Write numbers without separators for thousands, for example 1000.",

  // Settings: default risk limits
  "Batas risiko": "Risk limits",
  "Batas risiko bawaan": "Default risk limits",
  "Akun yang tersambung nanti juga memakai batas ini.": "An account that connects later has these limits too.",
  "Berlaku di tiap akun, kecuali batas yang diatur sendiri di akun itu (di bagian Akun MT5). Dihitung per akun, tidak ada batas gabungan.":
    "Used by every account, except for the limits that it sets itself (in the MT5 accounts section). Counted per account; there is no combined limit.",
  "Berlaku untuk setiap order dari aplikasi, AI Chat, dan Claude. Kosongkan kolom opsional untuk tanpa batas. Perubahan berlaku begitu disimpan.":
    "Applies to every order from the app, AI Chat and Claude. Leave optional fields empty for no limit. Changes take effect once saved.",
  "Waktu konfirmasi (detik)": "Confirmation time (seconds)",
  "Rugi harian maks. (USD)": "Max daily loss (USD)",
  "Risiko per order maks. (USD)": "Max risk per order (USD)",
  "Spread maks. (point)": "Max spread (points)",
  "Deviasi harga (point)": "Price deviation (points)",
  "Bila harga memburuk lebih dari deviasi ini sejak Anda mengklik, order tidak dikirim. Sejak order berangkat dari MT5, brokerlah yang menjaganya. Di harga dengan dua desimal, 100 point adalah 1,00.":
    "Once the price is worse than at your click by more than this deviation, the order is not sent. From the moment it leaves MT5, the broker keeps to it. In a price with two decimals, 100 points are 1.00.",
  "Simbol yang boleh ditradingkan asisten": "Symbols the assistant may trade",
  "Hubungkan EA untuk melihat simbol lain dari Market Watch.": "Connect the EA to see more symbols from Market Watch.",
  "Simpan batas risiko": "Save risk limits",
  "Batas yang lama hilang: order baru menunggu sampai Anda menyimpan ini.":
    "Your own limits were lost: new orders wait until you have saved these.",
  "Belum disimpan, belum berlaku.": "Not saved, not in force yet.",
  "Yang berlaku: {value}.": "In force: {value}.",
  "Perubahan ini belum disimpan dan belum berlaku.": "These changes are not saved and not in force yet.",
  "Tersimpan dan langsung berlaku.": "Saved and in effect.",
  "Order pending yang sudah menunggu masih bisa terisi.": "Pending orders that already wait can still fill.",
  "Yang terbuka atau menunggu pada saat yang sama, bukan per hari.": "Open or waiting at the same time, not per day.",
  "Tersimpan. Akun aktif tetap memakai batasnya sendiri.": "Saved. The active account keeps its own limits.",
  "Yang punya batas sendiri tetap memakainya: {accounts}.": "Accounts with limits of their own keep those: {accounts}.",
  "Tersimpan. Akun aktif tetap memakai batasnya sendiri, tetapi ini berubah juga di sana: {limits}":
    "Saved. The active account keeps its own limits, but this has changed there too: {limits}",
  "Akun aktif punya batas sendiri: {text}": "The active account has its own limit: {text}",

  // Settings: updates
  "Belum ada lokasi rilis, jadi tidak dicek.": "There is no release location yet, so nothing is checked.",
  "Sudah versi terbaru ({v}).": "This is the latest version ({v}).",
  "Versi {latest} tersedia. Anda memakai {current}.": "Version {latest} is available. You are using {current}.",
  "Tidak bisa membaca lokasi rilis: {error}": "The release location could not be read: {error}",
  Pembaruan: "Updates",
  "Lokasi rilis": "Release location",
  "mis. /Volumes/Kelas/Zuvara atau https://…": "e.g. /Volumes/Kelas/Zuvara or https://…",
  "Memeriksa…": "Checking…",
  "Periksa sekarang": "Check now",
  "Sebelum memasang, cocokkan SHA-256 berkas {name} yang Anda unduh dengan nilai ini:":
    "Before installing, compare the SHA-256 of the file {name} that you downloaded with this value:",
  "Cara menghitungnya: {cmd}": "How to work it out: {cmd}",
  [RELEASE_LOCATION_HINT]:
    "A shared folder, a path to latest.json, or an https address where Zuvara puts new installers. The app checks when it opens and every 6 hours, and tells you when a newer version exists. You still install it yourself.",

  // Settings: Claude Desktop and other AI clients
  "Claude Desktop belum terpasang di komputer ini.": "Claude Desktop is not installed on this computer.",
  "Belum terhubung.": "Not connected yet.",
  "Terhubung. Tutup lalu buka lagi Claude Desktop kalau tool Zuvara belum muncul.":
    "Connected. Close and reopen Claude Desktop if Zuvara's tools do not show up yet.",
  "Perlu diperbaiki: aplikasi dipindah atau diperbarui sejak terakhir dihubungkan.":
    "Needs repair: the app was moved or updated since it was last connected.",
  "File konfigurasi Claude Desktop rusak, jadi tidak diubah.":
    "Claude Desktop's configuration file is damaged, so it was not changed.",
  "Hubungkan ke Claude": "Connect to Claude",
  "Hubungkan ke AI lain": "Connect to other AIs",
  "{n} AI tersambung": "{n} AI connected",
  "AI lain yang mendukung MCP memakai tool, data, dan batas risiko yang sama dengan Claude. Aplikasi harus terbuka saat AI dipakai.":
    "Other AIs that support MCP use the same tools, data and risk limits as Claude. The app must be open while an AI is used.",
  "Salin isi": "Copy content",
  "Tempel satu baris ini di Terminal, lalu buka ulang {name}:":
    "Paste this one line in a terminal, then restart {name}:",
  "Tambahkan baris berikut ke berkas konfigurasi {name}. Path di dalamnya sudah sesuai komputer ini.":
    "Add these lines to the configuration file of {name}. The path in them already fits this computer.",
  "Gabungkan isi berikut ke bagian mcpServers di berkas konfigurasi {name}. Path di dalamnya sudah sesuai komputer ini.":
    "Merge this content into the mcpServers part of the configuration file of {name}. The path in it already fits this computer.",
  "Gabungkan isi berikut ke bagian mcpServers di berkas ini, lalu buka ulang {name}. Buat berkasnya kalau belum ada.":
    "Merge this content into the mcpServers part of this file, then restart {name}. Create the file if it does not exist.",
  "Untuk AI lain yang mendukung MCP: gabungkan isi berikut ke bagian mcpServers di berkas konfigurasinya. Letak berkasnya ada di dokumentasi AI tersebut.":
    "For other AIs that support MCP: merge this content into the mcpServers part of their configuration file. Their documentation says where that file is.",
  "Codex dan Gemini juga bisa langsung dipakai dari panel Terminal AI tanpa langkah ini.":
    "Codex and Gemini can also be used straight from the AI Terminal panel without this step.",
  "Claude Desktop dan Claude Code bisa memakai koneksi EA aplikasi ini: tool yang sama, data yang sama, batas risiko yang sama. Aplikasi harus terbuka saat Claude dipakai.":
    "Claude Desktop and Claude Code can use this app's EA connection: the same tools, the same data, the same risk limits. The app must be open while Claude is used.",
  "Hubungkan ke Claude Desktop": "Connect to Claude Desktop",
  Perbaiki: "Repair",
  Putuskan: "Disconnect",
  "Kalau Claude Desktop masih terbuka, tutup sekarang: sampai ditutup ia masih bisa bekerja di akun Anda, juga mengirim order.":
    "If Claude Desktop is still open, close it now: until then it can still work on your account, and send orders.",
  "Lihat file konfigurasi": "Show the configuration file",
  "Tempel satu baris ini di Terminal:": "Paste this one line into Terminal:",
  "Salin perintah": "Copy command",
  "Salin JSON": "Copy JSON",
  "Cara manual": "By hand",
  "Buka file konfigurasi Claude Desktop, lalu gabungkan isi berikut ke bagian mcpServers. Path di dalamnya sudah sesuai komputer ini.":
    "Open Claude Desktop's configuration file, then merge this content into its mcpServers part. The path in it already fits this computer.",

  // Account colours
  Emas: "Gold",
  "Merah muda": "Pink",
  Jingga: "Orange",
  Hijau: "Green",
  Anggur: "Wine",

  // Settings: MT5 accounts and account cards
  "Akun MT5": "MT5 accounts",
  "Akun MT5 yang pernah terhubung lewat EA ZUV.": "The MT5 accounts that have connected through the ZUV EA.",
  "{online} dari {total} online": "{online} of {total} online",
  "Akun muncul di sini setelah EA-nya terhubung. Nama dan warna hanya mengubah cara akun ditampilkan di aplikasi.":
    "An account appears here once its EA has connected. Names and colours only change how accounts are shown in the app.",
  "Belum ada akun. Pasang EA ZUV di MetaTrader 5 untuk menambah akun pertama.":
    "No accounts yet. Attach the ZUV EA in MetaTrader 5 to add the first one.",
  "Akun yang boleh terhubung sekaligus": "Accounts that may be connected at once",
  "{n} akun sedang terhubung, lebih dari batas ini. Semuanya tetap terhubung, dan tersambung lagi bila terputus: batas ini menahan akun lain. Setelah ZUV dibuka ulang, akun dengan posisi terbuka atau order dari ZUV tetap bisa tersambung; yang lain hanya selama ada slot.":
    "{n} accounts are connected, more than this limit. They all stay connected, and connect again after a break: the limit keeps other accounts out. Once ZUV is opened anew, accounts with open positions or orders from ZUV can connect all the same; the others only while there are free slots.",
  "1 sampai 10. Bila sudah penuh, terminal MT5 berikutnya ditolak":
    "1 to 10. Once full, a further MT5 terminal is refused",
  "; sekarang {n}": "; now {n}",
  "Lot per order maks.": "Max lot per order",
  "Entry asisten maks.": "Max assistant entries",
  "{field}: wajib diisi.": "{field}: required.",
  "{field}: isi dengan angka.": "{field}: enter a number.",
  "{field}: tulis lengkap, misalnya 16500.": "{field}: write it in full, for example 16500.",
  "Batas risiko: {error}": "Risk limits: {error}",
  Aktif: "Active",
  "Nama tampilan": "Display name",
  "Kosong = {login}": "Empty = {login}",
  "Warna akun": "Account colour",
  "Akun ini punya batas risiko sendiri": "This account has risk limits of its own",
  "Mengikuti bawaan": "Follows the default",
  "Pakai bawaan lagi": "Use the default again",
  "Yang Anda isi di sini tetap milik akun ini, juga saat batas bawaan berubah. Batas di EA (Max lot per order, Max open entries) bawaannya 0, artinya tanpa batas; bila diisi, yang lebih ketat yang menang.":
    "What you fill in here stays this account's own, also when the default limits change. The limits in the EA (Max lot per order, Max open entries) are 0 by default, which means no limit; if they are set, the stricter one wins.",
  "Selebihnya mengikuti batas bawaan di Order dan risiko: {limits}":
    "The rest follows the default limits in Orders and risk: {limits}",
  "Memakai batas bawaan di bagian Batas risiko:": "Uses the default limits in the Risk limits section:",
  "lot {lot}, {n} entry": "lot {lot}, {n} entr{+ies}",
  "memuat…": "loading…",
  "Jadikan aktif": "Make active",
  "Jurnal dan riwayatnya tetap tersimpan.": "Its journal and history are kept.",
  "Ya, hapus dari daftar": "Yes, remove from the list",
  "Hapus dari daftar": "Remove from the list",
  "Simpan perubahan": "Save changes",

  // Account overview screen
  "Ringkasan akun": "Account overview",
  "Hasil ditutup": "Closed results",
  "Hari ini": "Today",
  "Minggu ini": "This week",
  Dipakai: "Used",
  Bebas: "Free",
  "Tak terbatas": "Unlimited",
  "Perjalanan equity": "Equity curve",
  "Menyusun kurva dari riwayat…": "Building the curve from history…",
  "Posisi terbuka": "Open positions",
  "{n} posisi, {lots} lot": "{n} open, {lots} lot",
  "Tidak ada posisi terbuka.": "No open positions.",
  "Tidak ada order pending.": "No pending orders.",
  "Belum ada kejadian tercatat.": "No events recorded yet.",
  "Trade yang lebih lama bisa dilihat di tab History MT5.": "Look for older trades in the History tab of MT5.",
  "Tidak ada floating": "No floating",
  "Floating rugi {share}% dari balance": "Floating loss, {share}% of balance",
  "Floating untung {share}% dari balance": "Floating profit, {share}% of balance",
  "{share}% dari balance": "{share}% of balance",

  // Positions and pending orders
  "Hanya lihat": "View only",
  "Harga buka": "Open price",
  Sekarang: "Now",
  "Tutup langsung": "Close now",
  "Ubah SL/TP #{ticket}": "Edit SL/TP #{ticket}",
  "Kosong = hapus": "Empty = remove",
  "Preview perubahan": "Preview changes",
  "Ubah order #{ticket}": "Change order #{ticket}",
  Jenis: "Type",
  Harga: "Price",
  Kedaluwarsa: "Expired",
  "Sampai dibatalkan": "Until cancelled",
  "Batalkan order #{ticket}": "Cancel order #{ticket}",
  Batalkan: "Cancel",

  "Dibalik oleh": "Turned round by",

  // Deal close reasons
  "kena TP": "hit TP",
  "kena SL": "hit SL",
  "ditutup manual di MT5": "closed manually in MT5",
  "manual di MT5": "manually in MT5",
  "ditutup EA": "closed by EA",
  "lewat EA": "via EA",
  "ditutup ZUV": "closed by ZUV",
  "Anda tutup di ZUV": "closed by you in ZUV",
  "lewat ZUV": "via ZUV",
  "dari {ai}": "from {ai}",
  "{order} dipasang di {price}": "{order} placed at {price}",
  "Order dibatalkan": "Order cancelled",
  "lewat order bersyarat #{id}": "via conditional order #{id}",
  "lewat EA lain": "via another EA",
  "ditutup dari HP": "closed from phone",
  "dari HP": "from phone",
  "ditutup dari web": "closed from web",
  "dari web": "from web",

  // Event rows
  di: "at",
  "Alert terpicu:": "Alert triggered:",
  "{grid} mencapai target total {target} dan ditutup": "{grid} reached its total target {target} and was closed",
  "{grid} mencapai target total {target}. Yang sudah ditutup sejauh ini:":
    "{grid} reached its total target {target}. Closed so far:",
  "Hasil seluruh grid, dengan posisi yang ditutup lebih dulu dan biaya:":
    "Result of the whole grid, with positions closed earlier and costs:",
  "Order bersyarat #{id} tidak dikirim": "Conditional order #{id} was not sent",
  "Order bersyarat #{id}: lihat statusnya di Otomasi": "Conditional order #{id}: see its status in Automation",
  "Stop otomatis dipindah:": "Auto stop moved:",
  ke: "to",

  // Analytics periods and groupings
  "Larut malam": "Late night",
  "30 hari": "30 days",
  "90 hari": "90 days",
  "Tahun ini": "This year",
  Sesi: "Session",

  // Analytics screen
  Analytic: "Analytics",
  "Memuat Analytic…": "Loading Analytics…",
  "Menyiapkan PDF…": "Preparing the PDF…",
  "Memperbarui…": "Refreshing…",
  "Diperbarui {time}": "Updated {time}",
  "PDF tersimpan: {file}": "PDF saved: {file}",
  "Unduh PDF": "Download PDF",
  "Analytic, {range}": "Analytics, {range}",
  "Angka utama": "Key figures",
  "Profit bersih": "Net profit",
  "belum termasuk floating": "not counting floating",
  "{wins} menang, {losses} kalah": "{wins} won, {losses} lost",
  "Drawdown maks.": "Max drawdown",
  "{amount}, hanya trade tertutup": "{amount}, closed trades only",
  "Trade tertutup": "Closed trades",
  "rata-rata +{win} / {loss}": "average +{win} / {loss}",
  "Profit per hari": "Profit per day",
  "Profit per minggu": "Profit per week",
  "Profit per bulan": "Profit per month",
  "Belum ada trade tertutup di periode ini.": "No closed trades in this period.",
  "Lihat sebagai tabel": "View as table",
  "Untung di {up} dari {n} hari.": "In profit on {up} of {n} day{+s}.",
  "Untung di {up} dari {n} minggu.": "In profit in {up} of {n} week{+s}.",
  "Untung di {up} dari {n} bulan.": "In profit in {up} of {n} month{+s}.",
  "Gunakan panah kiri dan kanan untuk membaca tiap batang.": "Use the left and right arrows to read each bar.",
  "Menyusun kurva…": "Building the curve…",
  "Drawdown trade tertutup lebih besar, karena di sana rugi baru dihitung saat posisinya ditutup.":
    "The drawdown of closed trades is larger, since a loss counts there only once its position is closed.",
  "Rincian hasil": "Results breakdown",
  "per {by}": "by {by}",
  "Kelompokkan per": "Group by",
  "Jam saat posisi dibuka, diurutkan menurut WIB. WITA satu jam dan WIT dua jam lebih dulu.":
    "The hour in which the position was opened, sorted by WIB. WITA is one hour ahead and WIT two.",
  " Trade sebelum pergantian terakhir waktu musim panas di jam broker bisa meleset satu jam.":
    " Trades from before the broker's clock last changed for summer time may be an hour off.",
  "Jumlahnya berbeda dari profit periode ini: di sana tiap biaya dihitung saat dibebankan, di sini semua biaya trade dihitung saat ditutup.":
    "The total differs from the period's profit: that counts each cost when it was charged, a trade counts all of its costs when it closes.",
  "Sesi dihitung dari jam posisi dibuka. Jam tiap sesi ditulis dalam WIB, WITA, dan WIT.":
    "Sessions are taken from the hour in which the position was opened. Each session's hours are given in WIB, WITA and WIT.",
  "Hari saat posisi dibuka, menurut tanggal di server broker, yang bisa berbeda beberapa jam dari tanggal di Indonesia.":
    "The day on which the position was opened, by the date on the broker's server, which can differ by a few hours from the date in Indonesia.",
  "Jam saat posisi dibuka, menurut jam server broker.":
    "The hour in which the position was opened, on the broker's server clock.",
  "waktu server": "server time",
  "Hari menurut jam server MT5.": "Days by MT5 server time.",

  // Account comparison table
  "Perbandingan akun": "Account comparison",
  "Hanya akun yang EA-nya terhubung. Selain floating, angkanya menghitung trade tertutup, dan biaya sejak dikenakan.":
    "Only accounts whose EA is connected. Except for floating, the figures count closed trades, and each cost from when it was charged.",
  "Dalam USD": "In USD",
  "Tidak ada data.": "No data.",
  "Grafik dan rincian per simbol ada di tiap akun: pilih akunnya di atas.":
    "Charts and the breakdown by symbol are on each account: choose the account above.",

  // Economic calendar
  "Hari ini + 24 jam": "Today + 24 hours",
  "3 hari": "3 days",
  "7 hari": "7 days",
  "7 hari terakhir": "Last 7 days",
  Tinggi: "High",
  Sedang: "Medium",
  Rendah: "Low",
  "Kalender ekonomi": "Economic calendar",
  "Sumber: kalender MT5.": "Source: MT5 calendar.",
  Dampak: "Impact",
  "Sedang ke atas": "Medium and up",
  "Mata uang": "Currencies",
  "Semua mata uang": "All currencies",
  "XAUUSD dan BTCUSD digerakkan berita USD.": "XAUUSD and BTCUSD are moved by USD news.",
  "Membaca kalender…": "Reading the calendar…",
  "Tidak ada rilis yang cocok dengan filter ini.": "No releases match this filter.",
  "Rilis berikutnya": "Next release",
  "Rilis berikutnya {when}": "Next release {when}",
  "Tidak ada rilis mendatang dengan filter ini.": "No upcoming releases with this filter.",
  "Jam sekarang": "Current time",
  "Jam {zone}": "{zone} time",
  Berita: "News",
  "{t} lagi": "in {t}",
  Segera: "Soon",
  "di atas perkiraan": "above forecast",
  "di bawah perkiraan": "below forecast",
  "▲ / ▼: angka aktual di atas / di bawah perkiraan. Naik belum tentu baik; tergantung beritanya.":
    "▲ / ▼: the actual figure is above / below forecast. Higher is not always good; it depends on the release.",

  // Margin level and all-accounts screen
  "di bawah batas margin call": "below the margin call level",
  "mendekati margin call": "close to a margin call",
  "Margin level {word} (batas broker {n}%)": "Margin level {word} (broker's limit {n}%)",
  "Equity {word} (batas broker {amount})": "Equity {word} (broker's limit {amount})",
  "belum ada kurs USD dari MT5": "no USD rate from MT5 yet",
  "Gabungan akun real": "Real accounts combined",
  "Equity akun real": "Equity of real accounts",
  "Belum ada akun real yang terhubung.": "No real accounts are connected yet.",
  " ditambah ": " plus ",
  "Tidak dihitung: {list}.": "Not counted: {list}.",
  "Floating gabungan": "Combined floating",
  "Margin level terendah": "Lowest margin level",
  "di {n} akun": "across {n} account{+s}",
  "{n} lagi di akun offline": "{n} more on offline accounts",
  "Entry asisten": "Assistant entries",
  "di {n} akun, batas per akun": "across {n} account{+s}, limits per account",
  "Per akun": "Per account",
  "Pilih akun untuk membukanya. Order selalu ke satu akun.":
    "Choose an account to open it. An order always goes to one account.",
  Posisi: "Positions",
  "Buka akun {label}": "Open account {label}",
  "tidak dihitung": "not counted",
  "data {time}": "as of {time}",
  sampai: "to",
  "Akun cent (USC) dibagi 100 untuk kolom USD. Akun demo dan akun yang offline tetap tampil, tapi tidak masuk total dalam USD. Posisi dan entry asisten dihitung di semua akun yang online, termasuk demo.":
    "Cent accounts (USC) are divided by 100 for the USD column. Demo accounts and accounts that are offline are still shown, but are not part of the totals in USD. Positions and assistant entries are counted on all accounts that are online, demo ones too.",

  // Journal screen
  "Ticket hanya boleh berisi angka.": "A ticket has only digits.",
  "Paling banyak 10 tag, masing-masing sampai 30 karakter.": "At most 10 tags, of up to 30 characters each.",
  "Tulis catatannya dulu.": "Write the note first.",
  "Catatan baru": "New note",
  "Catatan dihapus.": "Note deleted.",
  "Catatan tidak bisa dikembalikan.": "The note can't be put back.",
  "Tampilkan catatan lebih lama": "Show older notes",
  "Kenapa masuk, apa rencananya, apa yang dipelajari.": "Why you entered, what the plan is, what you learned.",
  Opsional: "Optional",
  "Simpan catatan": "Save note",
  "Disimpan untuk akun {label}.": "Will be saved for account {label}.",
  "Tersimpan di akun {label}, karena ticketnya dari sana.": "Saved for account {label}, where its ticket is from.",
  "Jurnal tersimpan di laptop ini, tidak butuh EA.": "The journal is kept on this laptop and does not need the EA.",
  Jurnal: "Journal",
  "Tidak ada catatan dengan tag {tag}.": "There are no notes with the tag {tag}.",
  "Belum ada catatan. Jurnal yang rutin diisi adalah bahan review mingguan.":
    "No notes yet. A journal kept regularly is what weekly reviews are made of.",

  // Reports screen
  "Review mingguan": "Weekly review",
  "Statement bulanan": "Monthly statement",
  Performa: "Performance",
  "Risiko akun": "Account risk",
  "Analisa grid": "Grid analysis",
  "Profit per hari, per simbol dan per sesi, trade terbaik dan terburuk, plus catatan jurnal minggu itu.":
    "Profit per day, by symbol and by session, the best and worst trades, plus that week's journal notes.",
  "Saldo awal dan akhir, deposit, penarikan, profit per hari, dan hasil per simbol dalam satu bulan.":
    "Opening and closing balance, deposits, withdrawals, profit per day, and results by symbol for one month.",
  "Grafik profit per bulan sejak akun dibuka, win rate, dan drawdown.":
    "A chart of profit per month since the account was opened, win rate, and drawdown.",
  "Hasil dipecah per simbol, arah, sesi, hari, dan jam.": "Results broken down by symbol, side, session, day and hour.",
  "Kurva equity, stress test kalau harga bergerak melawan posisi, dan jarak ke stop out.":
    "The equity curve, a stress test for prices moving against your positions, and the distance to the stop out.",
  "Posisi bertumpuk pada satu simbol: rata-rata harga, break even, dan level berbahaya.":
    "Positions stacked on one symbol: average price, break-even, and dangerous levels.",
  "Setiap report adalah satu file HTML yang dibuka di browser. File tetap bisa dibuka tanpa internet dan disimpan di":
    "Every report is one HTML file that opens in the browser. The file also opens without internet and is saved in",
  Minggu: "Week",
  "Minggu lalu": "Last week",
  "{n} minggu lalu": "{n} week{+s} ago",
  Bulan: "Month",
  "Bulan ini": "This month",
  "Bulan lalu": "Last month",
  "{n} bulan lalu": "{n} month{+s} ago",
  "Membuat…": "Making it…",
  "Buat dan buka": "Make and open",
  "Dibuat di sesi ini": "Created this session",
  "Buka lagi": "Open again",
};
