// biome-ignore-all lint/suspicious/noTemplateCurlyInString: the $ is a dollar sign before an amount
import {
  ANTHROPIC_KEY_FORMAT,
  ANTHROPIC_KEY_REFUSED,
  ANTHROPIC_NO_CREDIT,
  TELEGRAM_TOKEN_FORMAT,
} from "../passages.ts";

export const main = {
  // Team and position-guard notices, and the label of the one-step market order
  "Mengirim order market satu langkah": "Sending a one-step market order",
  "Peluang tim {symbol} tidak dibuka: {why}": "The team case for {symbol} was not opened: {why}",
  "Tim: penjaga bertindak di posisi {symbol}": null,
  "Penjaga posisi tidak bisa dimintai keputusan: {why}. Posisi tetap dijaga SL dan aturan di EA.":
    "The position guard could not be asked for a decision: {why}. The position stays protected by its SL and the rules in the EA.",

  // Start-up, bridge and request-handler messages
  "{text} Akun {label}.": null,
  "Port {port} sedang dipakai program lain, biasanya Claude Desktop atau Claude Code dengan server rizod-ivava. Tutup program itu; aplikasi tersambung sendiri begitu port kosong.":
    null,
  "Bridge gagal berjalan: {error}": null,
  "Aplikasi belum siap.": "The app is not ready yet.",
  "Settings belum termuat.": "The settings are not loaded yet.",
  "Pesan terlalu panjang.": null,
  "Format key tidak dikenali.": null,
  "Telegram segera hadir; belum tersedia di versi ini.": null,
  "Token atau chat ID tidak dikenali.": null,
  "Pesan Telegram tidak bisa dikirim.": null,
  "Belum ada lokasi rilis.": null,
  "Buka alamat ini di browser: {url}": null,
  "Simpan Analytic sebagai PDF": "Save Analytic as PDF",
  "Dibatalkan.": "Cancelled.",
  "File konfigurasi belum ada. Klik Hubungkan dulu, atau buka Claude Desktop sekali.": null,
  "Akun tidak dikenal.": null,
  "Nama akun harus berupa teks.": null,
  "Akun ini sedang terhubung. Lepas EA-nya dari chart di MT5 dulu, baru hapus dari daftar.": null,
  "Hanya file di folder report yang bisa dibuka.": null,
  "Panduan setup PDF tidak ditemukan di instalasi ini.": "The setup guide PDF was not found in this installation.",
  "Nama itu sudah dipakai akun lain (atau sama dengan login akun lain).": null,
  'Nama "all" dan "semua" tidak bisa dipakai.': 'The names "all" and "semua" cannot be used.',
  "Nama akun: 1 sampai 24 karakter (huruf, angka, spasi, titik, strip), diawali huruf atau angka.": null,
  "EA belum terhubung.": "The EA is not connected yet.",
  "EA versi lama belum bisa mengirim harga setiap tick. Pasang EA terbaru (1.11).":
    "This older EA cannot send prices on every tick. Install the latest EA (1.11).",

  // Desktop notifications: alert reasons, close reasons and connection notices
  "harga naik ke atas": "price rose above",
  "harga turun ke bawah": null,
  "margin level di bawah": null,
  "floating di bawah": null,
  "equity di bawah": null,
  "kena stop loss": null,
  "kena take profit": null,
  "terkena stop out": null,
  "{what} {threshold} (sekarang {value}).": null,
  "{symbol} {reason}, akun {label}": null,
  "{side} {volume} lot ditutup di {price}. Hasil {sign}{profit} {currency}.":
    "{side} {volume} lot closed at {price}. Result {sign}{profit} {currency}.",
  "Alert terpicu, akun {label}": null,
  "EA terputus, akun {label}": null,
  "Aplikasi tidak lagi terhubung ke MetaTrader 5 akun {label}. Periksa apakah MT5 masih terbuka dan EA ZUV masih terpasang.":
    null,
  "EA tersambung kembali, akun {label}": null,
  "Koneksi ke MetaTrader 5 sudah pulih.": null,

  // Settings file, release feed, outside AI client configuration and tool calls
  "settings.json tidak bisa dibaca ({error}): {file}": null,
  "settings.json tidak valid: {issues}": null,
  "latest.json tidak ditemukan di {dir}": null,
  "latest.json tidak berisi versi yang valid": null,
  "alamat http:// tidak diterima, pakai https://": null,
  "File konfigurasi Claude Desktop rusak (bukan JSON yang valid), jadi tidak diubah. Perbaiki atau hapus file itu dulu.":
    null,
  "Tool tidak dikenal: {name}": null,
  "Argumen tool harus berupa objek.": null,
  "Tool gagal.": "The tool failed.",

  // Telegram notifications: setup and sending
  "Token bot ditolak Telegram. Salin ulang token dari @BotFather.": null,
  "Chat ID tidak ditemukan. Kirim pesan apa saja ke bot Anda dulu, lalu periksa chat ID-nya.": null,
  "Bot belum boleh mengirim ke chat itu. Buka bot di Telegram dan tekan Start.": null,
  "Telegram menolak: {why}": null,
  "Telegram tidak bisa dihubungi. Periksa koneksi internet.": null,
  [TELEGRAM_TOKEN_FORMAT]:
    "The token format was not recognized. A bot token is digits, a colon, then a run of letters, for example 123456789:ZA…",
  "Chat ID berupa angka (boleh diawali minus untuk grup) atau @namakanal.":
    "A chat ID is a number (it may start with a minus for groups) or @channelname.",
  "Sistem operasi ini tidak menyediakan penyimpanan terenkripsi, jadi token tidak disimpan.": null,
  "Telegram belum diatur. Isi token bot dan chat ID di Pengaturan.": null,
  "Terlalu banyak pesan Telegram dalam satu menit; pesan ini tidak dikirim.": null,

  // AI chat: conversations, cost limits, the model provider's errors, key storage and the model list
  "Percakapan tidak ditemukan.": "Conversation not found.",
  "Asisten masih menjawab. Tunggu atau tekan Hentikan.": "The assistant is still answering. Wait or press Stop.",
  "Belum ada API key. Isi API key Anthropic Anda dulu.": "There is no API key yet. Enter your Anthropic API key first.",
  "Pesan kosong.": "The message is empty.",
  "Dihentikan.": "Stopped.",
  "Berhenti. {why}": "Stopped. {why}",
  "Jawaban terpotong karena terlalu panjang. Coba minta bagian yang lebih kecil.": null,
  "Asisten tidak melanjutkan permintaan ini.": null,
  "Dihentikan oleh pengguna.": null,
  "Batas biaya harian ${limit} sudah tercapai. Ubah batasnya di Pengaturan atau lanjutkan besok.":
    "The daily cost limit of ${limit} has been reached. Change the limit in Settings or continue tomorrow.",
  "Batas biaya bulanan ${limit} sudah tercapai. Ubah batasnya di Pengaturan atau lanjutkan bulan depan.": null,
  "hari ini {pct}% dari batas harian ${limit}": null,
  "bulan ini {pct}% dari batas bulanan ${limit}": null,
  "Pemakaian {parts}. Asisten berhenti saat batas tercapai.":
    "Usage: {parts}. The assistant stops when a limit is reached.",
  "Tidak diizinkan: order hanya bisa dikirim oleh pengguna lewat tombol di slip.": null,
  "[dipotong: hasil terlalu panjang, minta data yang lebih sedikit]":
    "[cut: the result is too long, ask for less data]",
  [ANTHROPIC_KEY_REFUSED]:
    "The API key is not valid or has been revoked. Check your key at console.anthropic.com/settings/keys, then save it again in Settings.",
  "API key ini tidak punya izin untuk model yang dipakai. Periksa pengaturan akun Anthropic Anda.": null,
  "Model yang dipilih tidak ditemukan atau tidak tersedia untuk akun Anda. Pilih model lain di bawah kotak pesan.":
    null,
  "Terlalu banyak permintaan atau batas akun Anthropic tercapai. Tunggu sebentar lalu coba lagi.": null,
  "Tidak bisa terhubung ke Anthropic. Periksa koneksi internet lalu coba lagi.": null,
  [ANTHROPIC_NO_CREDIT]:
    "Your Anthropic account is out of credit. Top it up at console.anthropic.com/settings/billing, then try again.",
  "Permintaan ditolak oleh Anthropic: {error}": null,
  "Server Anthropic sedang bermasalah atau sibuk. Coba lagi beberapa saat lagi.": null,
  "Anthropic mengembalikan error {status}: {error}": null,
  "Terjadi kesalahan: {error}": null,
  [ANTHROPIC_KEY_FORMAT]: "The key format was not recognized. An Anthropic API key always begins with sk-ant-.",
  "Sistem operasi ini tidak menyediakan penyimpanan terenkripsi, jadi key tidak disimpan.": null,
  "Anthropic tidak mengembalikan model yang cocok untuk asisten. Menampilkan pilihan bawaan.": null,
  "Daftar model dari Anthropic belum bisa dimuat. {why}": null,
  "Percakapan baru": "New conversation",

  // Menu-bar item and the update dialogs
  "EA belum terhubung": "EA not connected",
  "Buka ZUV": null,
  Keluar: "Quit",
  Terhubung: null,
  "Belum terhubung": null,
  "Akun {label}": null,
  "Equity {amount}": null,
  "{n} posisi terbuka": null,
  "Tidak ada posisi terbuka": null,
  "{positions}, P/L {amount}": null,
  Demo: null,
  "Belum tersambung": null,
  "Tampilkan P/L": null,
  "Cek pembaruan…": "Check for updates…",
  "ZUV {version} sudah versi terbaru.": null,
  "ZUV {latest} tersedia": null,
  "Versi Anda {current}.": "You have {current}.",
  "Buka halaman unduh": null,
  "Pembaruan belum bisa diperiksa": null,
  "Pemeriksaan pembaruan mati di versi ini.": "Update checks are off in this build.",

  // Terminal panel and opening MT5
  "Terminal tidak bisa dibuka di komputer ini: {error}": "The terminal cannot open on this computer: {error}",
  "Sesi terminal ini sudah ditutup. Buka tab baru.": "This terminal session has ended. Open a new tab.",
  "MetaTrader 5 tidak ditemukan di komputer ini. Buka MT5 sendiri.": null,

  // Scheduled tasks
  "Tugas terjadwal #{id}": "Scheduled task #{id}",
  "Dilewati karena AI sedang dijeda: {prompt}": null,
  "Terlewat: tidak ada AI yang terpasang atau berjalan di terminal. {prompt}": null,
  "Sudah waktunya, tetapi belum ada AI terpasang di terminal. Pasang dan mulai AI dalam 10 menit agar tugas ini berjalan: {prompt}":
    null,
};
