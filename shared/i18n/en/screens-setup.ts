/*
 * Maps Indonesian interface text to its English wording, for screens such as routines, schedules,
 * calendar sharing, MT5 settings, AI context and AI provider setup. The Indonesian text itself is
 * the property name, so an entry is found only by the exact same string, including punctuation,
 * letter case and placeholders. For ten longer passages the key is a constant imported from
 * passages.ts, used as a computed property name, so the passage's wording is kept there and only
 * its English is written here. The module holds plain data: it formats nothing, and names in
 * braces stay in the text to be filled in elsewhere.
 */
import {
  CALENDAR_SHARE_CLOSING,
  CALENDAR_SHARE_LEGEND,
  CONTEXT_INTRO,
  NO_ROUTINES_HINT,
  PROVIDER_CODING_HINT,
  PROVIDER_INTRO,
  PROVIDER_LOCAL_HINT,
  PROVIDER_TEST_HINT,
  PROVIDER_TOOLS_HINT,
  PROVIDER_WORKSPACE_HINT,
} from "../passages.ts";

/**
 * Rewording a key makes it a different entry, so change it together with the text it is looked up
 * by. Keep each placeholder's name in the English even when word order shifts. {+s} appears only
 * in values, where English needs a plural ending that Indonesian lacks: "{n} langkah" becomes "{n}
 * step{+s}". Keys differing only in case, like "akun ini saja" and "Akun ini saja", are separate
 * entries. Some values are sentence fragments, so ", then press Enter." must keep its leading
 * comma. Limits such as 30 minutes are literal text and follow no setting. If a computed key
 * equals another key, the later entry silently wins.
 */
export const screensSetup = {
  // Routine steps
  "Buka chart": "Open a chart",
  "Pasang indikator": "Add an indicator",
  "Tata letak": "Layout",
  "Buka layar": "Open a screen",
  "Muat workspace": "Load a workspace",
  "Minta AI di Terminal": "Ask the AI in the Terminal",
  "Buka chart {what}": "Open chart {what}",
  "simbol yang dibuka": "the open symbol",
  "Pasang indikator {what}": "Add indicator {what}",
  "Tata letak {n} chart": "Layout with {n} chart{+s}",
  "Jenis chart {what}": "Chart type {what}",
  "Buka layar {what}": "Open screen {what}",
  "Muat workspace {what}": "Load workspace {what}",
  "Tema {what}": "Theme {what}",
  "Minta AI di Terminal: {what}": "Ask the AI in the Terminal: {what}",
  "Simbol (kosong: tetap)": "Symbol (empty: keep)",
  "TF tetap": "Keep TF",
  "Jumlah chart": "Number of charts",
  Layar: "Screen",
  "Ikut sistem": "Follow the system",
  "Permintaan untuk AI": "Request to the AI",
  "Misalnya: buat briefing sesi London untuk simbol ini": "For example: make a London session briefing for this symbol",

  // Routine editor
  "Beri nama rutinitas ini.": "Name this routine.",
  "Tambahkan paling sedikit satu langkah.": "Add at least one step.",
  "Sunting rutinitas": "Edit routine",
  "Rutinitas baru": "New routine",
  "Langkah, dijalankan dari atas ke bawah": "Steps, run from top to bottom",
  "Belum ada langkah. Ambil dari chart terakhir Anda, atau tambahkan satu per satu.":
    "No steps yet. Take them from your latest chart, or add them one by one.",
  "Naikkan langkah {n}": "Move step {n} up",
  "Turunkan langkah {n}": "Move step {n} down",
  "Hapus langkah {n}": "Delete step {n}",
  "Jenis langkah": "Step type",
  "Tambah langkah": "Add step",
  "Ambil dari chart terakhir": "Take from the latest chart",
  "Aturan untuk AI (opsional): dibaca AI sebagai daftar periksa sebelum mengusulkan entry":
    "Rules for the AI (optional): read by the AI as a checklist before it suggests an entry",
  "Misalnya: entry BUY hanya bila H4 di atas EMA 200. Risiko maksimal 1% per order.":
    "For example: BUY entries only when H4 is above the EMA 200. Risk at most 1% per order.",
  "Pakai simbol yang sedang dibuka": "Use the open symbol",
  "Mati: selalu membuka simbol yang tertulis. Nyala: langkah chart berlaku untuk simbol di chart saat diputar.":
    "Off: always opens the symbol written here. On: the chart steps apply to the symbol on the chart when played.",
  Sematkan: "Pin",
  "Rutinitas tersemat tampil paling atas.": "Pinned routines are shown at the top.",
  "{n} langkah. Tidak ada langkah order, tetapi permintaan ke AI bisa berujung order.":
    "{n} step{+s}. No step places an order, but a request to the AI can lead to orders.",

  // Routine list
  "Belum pernah selesai diputar": "Never played to the end",
  "Terakhir diputar {time}": "Last played {time}",
  "{name} berhenti di langkah {n}: {why}": "{name} stopped at step {n}: {why}",
  "{name} selesai: {n} langkah dijalankan.": "{name} done: {n} step{+s} run.",
  "Urutan langkah yang mengatur chart, indikator, dan layar, diputar dengan satu klik. Tidak ada langkah order, tetapi permintaan ke AI bisa berujung order.":
    "Steps that set up charts, indicators and screens, played with one click. No step places an order, but a request to the AI can lead to orders.",
  "Batas {n} rutinitas tercapai": "The limit of {n} routines is reached",
  "Belum ada rutinitas": "No routines yet",
  [NO_ROUTINES_HINT]:
    'Save a preparation that you repeat every day, for example opening XAUUSD on H4, adding an EMA, then opening the Calendar. After that it takes one click. You can also ask the AI in the Terminal: "make a routine that prepares the London session".',
  Rutinitas: "Routines",
  tersemat: "pinned",
  "ada aturan": "has rules",
  "dibuat AI": "made by AI",
  "dibuat {ai}": "made by {ai}",
  "diubah {ai}": "changed by {ai}",
  "{n} langkah": "{n} step{+s}",
  "Hapus rutinitas ini?": "Delete this routine?",
  "Hapus rutinitas ini, juga jadwalnya di {label}?": "Delete this routine, and its schedule on {label}?",
  "Simpan juga untuk akun {label}?": "Save for account {label} too?",
  "Simpan untuk {label}": "Save for {label}",
  "Rutinitas ini terjadwal di akun itu, bukan di akun yang sedang Anda buka. Perubahannya berlaku di sana.":
    "This routine is scheduled on that account, not on the one you have open. Your changes count there.",
  "Tidak diputar pada waktunya sebelum Anda membaca permintaan AI di dalamnya: buka akun ini, lalu tekan Putar di Rutinitas.":
    "Not played at its time until you have read the AI's request in it: open this account, then press Play in Routines.",
  "Putar juga di akun {label}?": "Play on account {label} too?",
  "Putar di {label}": "Play on {label}",
  "Putar {name}?": "Play {name}?",
  "Rutinitas ini berakhir dengan permintaan ke AI di Terminal. AI yang menulisnya, bukan Anda:":
    "This routine ends with a request to the AI in the Terminal. An AI wrote it, not you:",
  "Rutinitas ini terjadwal di akun {label}, bukan di akun ini.":
    "This routine is scheduled on account {label}, not on this one.",
  "Order yang dikirim AI dari sini memakai uang asli.": "Orders that the AI sends here use real money.",
  "Memutar…": "Playing…",
  Putar: "Play",
  Sunting: "Edit",

  // Routine player bar and pinned-routine menu
  "Berhenti: {name}": "Stopped: {name}",
  "Selesai: {name}": "Done: {name}",
  "Memutar: {name}": "Playing: {name}",
  "{n} dari {of}": "{n} of {of}",
  "Dihentikan di langkah {n}.": "Stopped at step {n}.",
  "Langkah {n} gagal: {why}": "Step {n} failed: {why}",
  "{n} langkah dijalankan.": "{n} step{+s} run.",
  "AI di Terminal mendapat permintaannya begitu siap.":
    "The AI in the Terminal gets its request as soon as it is ready.",
  "Berhenti setelah langkah ini…": "Stopping after this step…",
  "Kembalikan chart dan layar seperti sebelum rutinitas diputar.":
    "Put the chart and screens back as they were before the routine was played.",
  "Putar rutinitas tersemat": "Play a pinned routine",
  "Belum ada rutinitas tersemat. Sematkan di Otomasi agar bisa diputar dari sini.":
    "No pinned routines yet. Pin one in Automation to play it from here.",
  "Kelola di Otomasi": "Manage in Automations",

  // Scheduled routines and the routine limit
  "berhenti di langkah {n}: {why}": "stopped at step {n}: {why}",
  "Rutinitas {name} tidak selesai: {why}": "Routine {name} did not finish: {why}",
  Jadwal: "Schedule",
  "Tidak dijadwalkan": "Not scheduled",
  "Hari kerja": "Weekdays",
  "Setiap hari": "Every day",
  "{n} dari {max} rutinitas terpakai. Hapus satu untuk membuat yang baru.":
    "{n} of {max} routines used. Delete one to make a new one.",
  "Putar rutinitas {name}": "Play routine {name}",
  "Dari rutinitas {name}": "From routine {name}",

  // Routine recorder
  "Tidak ada perubahan yang terekam. Ubah chart, indikator, atau layar saat merekam.":
    "No changes were recorded. Change the chart, indicators or screen while recording.",
  Merekam: "Recording",
  "Batas {n} langkah tercapai. Tekan Selesai.": "The limit of {n} steps is reached. Press Done.",
  "Terakhir: {step}": "Last: {step}",
  "Kerjakan seperti biasa. Perubahan chart, indikator, dan layar dicatat.":
    "Work as usual. Changes to charts, indicators and screens are noted.",
  "Batas risiko tidak direkam": "Risk limits are not recorded",
  "Order dan posisi tidak direkam": "Orders and positions are not recorded",
  "Rekam rutinitas baru": "Record a new routine",
  "Simpan rekaman": "Save the recording",
  "Rekam langkah Anda di ZUV menjadi rutinitas ({keys})": "Record your steps in ZUV as a routine ({keys})",
  "Sedang merekam…": "Recording…",
  Rekam: "Record",
  "Cara tercepat: tekan Rekam, kerjakan persiapan Anda seperti biasa, lalu Selesai.":
    "The quickest way: press Record, do your preparation as usual, then press Done.",

  // Watchlist quick actions
  "Watchlist saya": "My watchlist",
  "{symbol} sudah ada di {name}.": "{symbol} is already in {name}.",
  "{symbol} ditambahkan ke {name}.": "{symbol} added to {name}.",
  "Tambah {symbol} ke watchlist": "Add {symbol} to the watchlist",
  "Tambah ke watchlist": "Add to watchlist",
  "Buka {symbol} di chart": "Open {symbol} on the chart",
  "Buka di chart kedua": "Open on the second chart",
  "Pasang alert harga {symbol}": "Set a price alert on {symbol}",
  "Lepas dari favorit": "Remove from favourites",
  "Jadikan favorit": "Make favourite",

  // Error screens
  "Aplikasi mengalami kesalahan": "The app ran into an error",
  "Layar ini mengalami kesalahan": "This screen ran into an error",
  "Order dan posisi Anda di MT5 tidak terpengaruh. Muat ulang untuk melanjutkan.":
    "Your orders and positions in MT5 are not affected. Reload to continue.",
  "Muat ulang aplikasi": "Reload the app",
  "Muat ulang layar": "Reload the screen",

  // Waiting note and scheduled-task words
  "Mohon tunggu sebentar…": "One moment please…",
  "Mengubah tugas terjadwal": "Changing a scheduled task",
  "Terlewat: pada waktunya aplikasi tidak terbuka, atau komputer tidur. {prompt}":
    "Missed: the app was not open, or the computer was asleep, at the time. {prompt}",
  "Jam komputer sempat salah. Tugas ini belum terlewat dan tetap berjalan pada waktunya: {prompt}":
    "The computer's clock was wrong for a while. This task was not missed and still runs at its time: {prompt}",
  dijeda: "paused",

  // More step fields and step checks
  "Parameter bawaan": "Default inputs",
  "{n} chart": "{n} chart{+s}",
  "Pilih jenis": "Choose a type",
  "tidak dikenal": "unknown",
  "Tab panel": "Panel tab",
  "Tab tetap": "Keep the tab",
  "Pilih workspace": "Choose a workspace",
  "Belum ada workspace tersimpan": "No saved workspaces yet",
  "tidak ditemukan": "not found",
  "Simpan workspace dulu dari menu tata letak di layar Pasar.":
    "Save a workspace first, from the layout menu on the Market screen.",
  "Langkah {n}: pilih workspace yang tersimpan.": "Step {n}: choose a saved workspace.",
  "Langkah {n}: pilih jenis chart.": "Step {n}: choose a chart type.",
  "Langkah {n}: layar itu tidak ada.": "Step {n}: there is no such screen.",
  "Langkah {n}: tab panel itu tidak ada.": "Step {n}: there is no such panel tab.",
  "Langkah {n}: indikator itu tidak ada di aplikasi.": "Step {n}: the app has no such indicator.",
  "Langkah {n}: tulis permintaan untuk AI.": "Step {n}: write a request to the AI.",
  "Jadwal: diputar sendiri pada waktunya selama ZUV terbuka":
    "Schedule: played by itself at its time while ZUV is open",

  // Schedule picker
  Berulang: "Repeating",
  "Sesi pasar": "Market session",
  "Candle tutup": "Candle close",
  "saat buka": "at the open",
  "{n} menit sebelum buka": "{n} minute{+s} before the open",
  "{n} menit sesudah buka": "{n} minute{+s} after the open",
  "Jenis jadwal": "Schedule type",
  "Lainnya…": "Other…",
  "Zona waktu lain": "Another time zone",
  Tanggal: "Date",
  "Jam ({zone})": "Time ({zone})",
  "Hapus jam {time}": "Remove {time}",
  "Jam baru": "New time",
  "Tambah jam": "Add time",
  "Ulangi tiap": "Repeat every",
  "menit sampai": "minutes until",
  "Sampai jam": "Until",
  "Kapan terhadap pembukaan": "When, relative to the open",
  "Jamnya dihitung aplikasi dan bergeser sendiri saat kota itu berganti ke waktu musim panas.":
    "The app works out the time and moves it by itself when that city changes to summer time.",
  "Mengikuti jam server broker.": "Follows the broker's server time.",
  "MT5 belum tersambung: jam di bawah perkiraan untuk broker UTC+2, dan jadwal ini baru bisa disimpan setelah MT5 tersambung.":
    "MT5 is not connected yet: the times below are an estimate for a UTC+2 broker, and this schedule can only be saved once MT5 is connected.",
  "Berikutnya: {list}.": "Next: {list}.",
  "Sekitar {n} kali per minggu.": "About {n} time{+s} a week.",
  Lanjutan: "Advanced",
  Berakhir: "Ends",
  "Tidak pernah": "Never",
  "Pada tanggal": "On a date",
  "Setelah sekian kali": "After a number of times",
  "Jumlah kali": "Number of times",
  kali: "times",
  "Lewati bila": "Skip when",
  "masih ada posisi di simbol ini": "a position on this symbol is still open",
  "peluang sebelumnya belum selesai": "the case before it has not finished",
  "Bila terlewat": "If missed",
  "Susulkan dalam 30 menit": "Catch up within 30 minutes",
  "Aplikasi tertutup atau MT5 terputus pada waktunya.": "The app was closed or MT5 disconnected at the time.",
  "Yang terlambat sampai 2 menit tetap dijalankan.": "Up to 2 minutes late, it still runs.",

  // Schedule checks, summaries and last results
  "Isi tanggal dan jamnya.": "Enter the date and time.",
  "Tanggal dan jam itu sudah lewat.": "That date and time have already passed.",
  "Pilih paling sedikit satu hari.": "Choose at least one day.",
  "Tambahkan paling sedikit satu jam.": "Add at least one time.",
  "Tekan Tambah jam untuk memakai {time}, atau kosongkan isiannya.":
    "Press Add time to use {time}, or empty the field.",
  "Pengulangan: paling cepat tiap 30 menit, dan jam akhirnya harus setelah jam pertama.":
    "Repeats: at most every 30 minutes, and the last time must be after the first.",
  "Tanggal berakhirnya sudah lewat.": "The end date has already passed.",
  "Sekali, {when} {zone}": "Once, {when} {zone}",
  "Saat sesi {name} buka": "When the {name} session opens",
  "{n} menit sebelum sesi {name} buka": "{n} minute{+s} before the {name} session opens",
  "{n} menit sesudah sesi {name} buka": "{n} minute{+s} after the {name} session opens",
  "yaitu {time} {zone}": "that is {time} {zone}",
  "Tiap candle {tf} tutup": "At every {tf} candle close",
  "pukul {time} {zone}": "at {time} {zone}",
  "lalu tiap {n} menit sampai {until}": "then every {n} minutes until {until}",
  "Berakhir {date}.": "Ends {date}.",
  "Berakhir {date}, atau sebelumnya bila sudah {n} kali.": "Ends {date}, or sooner after {n} time{+s}.",
  "Berakhir setelah {n} kali.": "Ends after {n} time{+s}.",
  "Terakhir dilewati: masih ada posisi di simbol ini": "Last one skipped: a position was still open on this symbol",
  "Terakhir dilewati: peluang sebelumnya belum selesai": "Last one skipped: the case before it had not finished",
  "Jadwal dibatalkan.": "Schedule cancelled.",
  "Order bersyarat dibatalkan.": "Conditional order cancelled.",
  "Tetap pasang": "Keep it set",
  "Tetap pasang semua": "Keep all set",
  "Menunggu persetujuan Anda: {n} order bersyarat yang dipasang AI sebelum Anda menulis ini.":
    "Waiting for your yes: {n} conditional order{+s} set by AIs before you wrote this.",
  "Order bersyarat yang menunggu di akun lain: {n} ({names}).":
    "Conditional orders waiting on other accounts: {n} ({names}).",
  "Terakhir terlewat: pada waktunya aplikasi tidak terbuka, atau komputer tidur":
    "Last one missed: the app was not open, or the computer was asleep, at the time",

  // Scheduled tasks and scheduled team cases
  "Terakhir dilewati: ada peluang lain yang masih berjalan di simbol ini":
    "Last one skipped: another case on this symbol was still running",
  "Terakhir: peluangnya gagal. Lihat di Tim": "Last time: its case failed. See it in Team",
  "Jalankan sekarang, bukan nanti?": "Run now instead of later?",
  "Tugas ini hanya berjalan sekali. Setelah dijalankan sekarang, tugas ini tidak berjalan lagi pada {time}.":
    "This task runs only once. If it runs now, it won't run again at {time}.",
  "Jalankan dua kali?": "Run it twice?",
  "Tugas ini akan berjalan sendiri pada {time}. Bila dijalankan sekarang juga, tugas ini berjalan dua kali.":
    "This task is about to run by itself at {time}. If you run it now as well, it runs twice.",
  "Segera dimulai": "Starting now",
  "Sudah dimulai": "Started",
  "Jalankan lagi?": "Run it again?",
  "AI di Terminal sudah mengirim {n} order sejak tugas ini dimulai. Periksa dulu: bila dijalankan lagi, order yang sama bisa terkirim dua kali.":
    "The AI in the terminal has sent {n} order{+s} since this task began. Check first: if the task runs again, the same order may be sent twice.",
  "Peluang {symbol} masih berjalan": "The case on {symbol} is still running",
  "Peluang {symbol} sudah selesai": "The case on {symbol} has ended",
  "Biarkan berjalan": "Let it go on",
  "Biarkan berhenti": "Leave it stopped",
  "Jadwalnya sudah berhenti. Posisi dari peluang #{id} tetap terbuka dan dijaga tim sampai Anda menutupnya.":
    "The schedule has stopped. The position of case #{id} stays open, and the team guards it until you close it.",
  "Jadwalnya sudah berhenti, tetapi peluang #{id} yang sudah dimulainya masih berjalan dan bisa mengirim order.":
    "The schedule has stopped, but case #{id}, which it had started, is still running and may send orders.",
  "Jadwalnya sudah berhenti, dan peluang #{id} yang sudah dimulainya juga sudah selesai.":
    "The schedule has stopped, and case #{id}, which it had started, has ended too.",
  "AI di Terminal mungkin masih bekerja": "The AI in the Terminal may still be at work",
  "Jadwalnya sudah berhenti. AI mungkin masih mengerjakan tugas ini, tetapi tidak lagi mengirim, menutup, atau mengubah apa pun, kecuali Anda membiarkannya berjalan. Yang sudah terkirim tetap ada. Order bersyarat dan tugas yang sudah dipasangnya tetap menunggu, dan bisa mengirim order.":
    "The schedule has stopped. The AI may still be at work on this task, but it no longer sends, closes or changes anything unless you let it go on. What has been sent stays. Conditional orders and tasks that it has set still wait, and can send orders.",
  "AI sudah membaca bahwa tugas ini dihentikan. Bila tetap ingin dikerjakan, minta lagi di Terminal.":
    "The AI has already read that this task was stopped. If you still want it done, ask again in the Terminal.",
  "Terakhir dilewati": "Last one skipped",
  "Terakhir dilewati: AI sedang dijeda": "Last one skipped: the AI was paused",
  "Terakhir dilewati: akunnya sudah dihapus": "Last one skipped: its account was removed",
  "Akunnya sudah dihapus": "Its account was removed",
  "Terakhir terlewat: tidak ada AI yang berjalan di Terminal": "Last one missed: no AI was running in the Terminal",
  "Sudah waktunya: menunggu AI di Terminal": "Due now: waiting for an AI in the Terminal",
  "Sudah waktunya: menunggu peluang Tim yang lain selesai": "Due now: waiting for another team case to end",
  "Sudah waktunya: menunggu MT5 terhubung": "Due now: waiting for MT5 to connect",
  "Sudah waktunya: beralih ke akun ini agar berjalan": "Due now: switch to this account for it to run",
  "Sudah waktunya, tetapi layar menampilkan akun lain. Beralih ke akunnya agar berjalan: {prompt}":
    "It is time, but the screen shows another account. Switch to its account for it to run: {prompt}",
  "Sudah waktunya, tetapi MT5 tidak terhubung ke akunnya. Hubungkan agar berjalan: {prompt}":
    "It is time, but MT5 is not connected to its account. Connect it for the task to run: {prompt}",
  "Terakhir terlewat: layar menampilkan akun lain pada waktunya":
    "Last one missed: the screen showed another account at the time",
  "Terlewat: layar menampilkan akun lain pada waktunya. {prompt}":
    "Missed: the screen showed another account at the time. {prompt}",
  "Terakhir berhenti sebelum selesai": "Last one stopped before its end",
  "Terakhir ada yang belum terlaksana: {list}": "Something was not done last time: {list}",
  "Ada yang belum terlaksana: {list}": "Something was not done: {list}",
  "Hanya disiapkan, belum dikirim": "Only prepared, not sent",
  "Hanya disiapkan di slip, belum dikirim": "Only prepared in the slip, not sent",
  "Slip-nya menunggu klik Anda, paling lama {n} menit: {prompt}":
    "Its slip waits for your click, {n} minutes at most: {prompt}",
  "Terakhir terputus: periksa apa yang belum dikerjakan": "Last one cut short: check what is left undone",
  "Mungkin belum selesai": "May be unfinished",
  "Terputus dan mungkin belum selesai: ZUV atau AI-nya berhenti lebih dulu. Periksa apa yang belum dikerjakan. Anda bisa menjalankannya lagi di Otomasi: {prompt}":
    "Cut short and maybe unfinished: ZUV or its AI ended first. Check what is left undone. You can run it again in Automation: {prompt}",
  "Terakhir dilewati: ZUV sedang terkunci": "Last one skipped: ZUV was locked",
  "Terakhir terlewat: pada waktunya AI sudah membatalkan atau mengubahnya":
    "Last one missed: an AI had cancelled or changed it at the time",
  "Terakhir terlewat: ZUV terbuka pada waktunya, tetapi belum bisa memulainya":
    "Last one missed: ZUV was open at the time, but could not start it yet",
  "Terlewat: ZUV terbuka pada waktunya, tetapi belum bisa memulainya. {prompt}":
    "Missed: ZUV was open at the time, but could not start it yet. {prompt}",
  "Terakhir terlewat: jumlah peluang Tim yang berjalan sekaligus sudah penuh":
    "Last one missed: as many team cases were running as may run at once",
  "Terlewat: jumlah peluang Tim yang berjalan sekaligus sudah penuh. {prompt}":
    "Missed: as many team cases were running as may run at once. {prompt}",
  "Terakhir diserahkan ke AI tanpa MT5: lihat apa yang belum dikerjakan":
    "Last one was given to the AI without MT5: see what is left to do",
  "Terakhir terlewat: MT5 tidak terhubung pada waktunya": "Last one missed: MT5 was not connected at the time",
  "Terlewat: MT5 tidak terhubung pada waktunya. {prompt}": "Missed: MT5 was not connected at the time. {prompt}",
  "Belum pasti: periksa di MT5": "Not certain: check in MT5",
  "MT5 tidak terhubung: mungkin sudah terkirim": "MT5 not connected: it may have been sent",
  "Dibatalkan, tetapi belum dihapus dari EA: mungkin terkirim":
    "Cancelled, but not yet removed from the EA: it may be sent",
  "Ubah jadwal": "Change schedule",
  "Jalankan sekarang": "Run now",
  "tercatat {time}": "recorded {time}",
  "terisi {time}": "filled {time}",
  "Tugas yang meminta AI dikerjakan AI di Terminal. Bila belum ada yang siap, ZUV memulai satu. Jawabannya muncul di sana.":
    "A task that asks the AI is done by an AI in the Terminal. If none is ready, ZUV starts one. Its answer appears there.",
  "Order barunya menunggu klik Anda di slip, {why}. Penutupan posisi tidak menunggu.":
    "Its new orders wait for your click in the slip, {why}. Closing positions doesn't wait.",
  "AI di Terminal hanya menyiapkan order. Order dari tugas itu, juga untuk menutup posisi, menunggu klik Anda di slip dan tidak terkirim selama Anda pergi.":
    "The AI in the Terminal only prepares orders. Those of such a task, also to close a position, wait for your click in the slip and aren't sent while you are away.",
  "Tugas yang dijeda tidak berjalan sampai Anda menekan Lanjutkan.":
    "A paused task does not run until you press Resume.",
  "Peluang {symbol} dijadwalkan: {when}.": "Case on {symbol} scheduled: {when}.",
  "Peluang dibuka sendiri pada waktunya, selama aplikasi terbuka dan akun ini terhubung. Daftarnya ada di Otomasi.":
    "The case opens by itself at its time, while the app is open and this account is connected. It is listed under Automation.",

  // Terminal colours
  "Warna untuk tema aplikasi": "Colours for the app theme",
  "Sedang dipakai. Terminal berganti sendiri ke warna tema lainnya saat tema aplikasi berganti.":
    "In use now. The terminal switches to the other theme's colours by itself when the app theme changes.",
  "Dipakai saat aplikasi memakai tema {theme}.": "Used when the app is in the {theme} theme.",
  gelap: "dark",
  terang: "light",

  // Broker link and closed-market skips
  "MT5 terputus dari server broker. Harga berhenti dan order tidak bisa dikirim sampai MT5 tersambung lagi. Ini biasa terjadi sesaat setelah VPN atau jaringan berganti.":
    "MT5 has lost its broker's server. Prices stand still and orders cannot be sent until MT5 is connected again. This often happens for a moment after a VPN or network change.",
  "pasar simbol ini sedang tutup": "this symbol's market is closed",
  "Lewati putaran saat pasar tutup": "Skip rounds while the market is closed",
  "Nyala: saat tidak ada harga masuk (akhir pekan, jeda harian, hari libur) AI tidak dipanggil, jadi kuota AI tidak terpakai. Dibaca langsung dari pasar, tanpa mengatur jam.":
    "On: while no prices come in (weekends, daily breaks, holidays) the AI is not called, so no AI quota is used. Read directly from the market, without setting any hours.",
  "Terakhir dilewati: pasar sedang tutup": "Last one skipped: the market was closed",

  // Calendar sharing
  "Jadwal berita hari ini": "Today's news releases",
  "Jadwal berita besok": "Tomorrow's news releases",
  "Jadwal berita minggu depan": "Next week's news releases",
  "Jadwal berita minggu ini": "This week's news releases",
  "Jadwal berita pilihan": "Selected news releases",
  "semua mata uang": "all currencies",
  "Dampak tinggi": "High impact",
  "Dampak sedang ke atas": "Medium impact and up",
  "Semua dampak": "All impacts",
  "{a} sampai {b}": "{a} to {b}",
  "Gambar {n} dari {of} disalin. Pakai Simpan atau Bagikan… untuk semua gambar.":
    "Picture {n} of {of} copied. Use Save or Share… for all pictures.",
  "{n} gambar disimpan.": "{n} picture{+s} saved.",
  "Teks disalin. Tempel di chat atau grup.": "Text copied. Paste it into a chat or group.",
  "Bagikan rilis": "Share release",
  "Bagikan kalender": "Share calendar",
  "Menyiapkan gambar…": "Preparing pictures…",
  "Gambar yang akan dibagikan, {w} x {h} piksel": "The picture to share, {w} x {h} pixels",
  "Gambar sebelumnya": "Previous picture",
  "1 gambar": "1 picture",
  "Gambar {n} dari {of}, berisi {r} rilis": "Picture {n} of {of}, {r} releases in all",
  "Gambar berikutnya": "Next picture",
  Besok: "Tomorrow",
  "Minggu depan": "Next week",
  "Pilih sendiri": "Pick releases",
  "Rilis yang dibagikan ({n})": "Releases to share ({n})",
  Ukuran: "Size",
  "Feed 4:5": "Feed 4:5",
  "WhatsApp, Telegram, Instagram": "WhatsApp, Telegram, Instagram",
  "Story 9:16": "Story 9:16",
  "Status WA, story Instagram": "WhatsApp status, Instagram story",
  "Lebar 16:9": "Wide 16:9",
  "X, Discord, presentasi": "X, Discord, presentations",
  "Jam di gambar": "Times on the picture",
  Ketiganya: "All three",
  "Jam server broker belum terbaca: gambar memakai jam server.":
    "The broker's server time has not been read yet: the picture uses server time.",
  "Tampilkan perkiraan dan angka sebelumnya": "Show the forecast and previous figures",
  "Rilis yang sudah keluar menampilkan angka aktual dengan ▲ / ▼ terhadap perkiraan.":
    "Releases already out show the actual figure with ▲ / ▼ against the forecast.",
  "Centang rilis yang mau dibagikan.": "Tick the releases to share.",
  "Gambar {w} x {h} px, PNG. Tidak ada yang dikirim ke server ZUV.":
    "Picture {w} x {h} px, PNG. Nothing is sent to the ZUV server.",
  "Paling banyak {n} gambar sekaligus. Persempit dampak atau mata uangnya.":
    "At most {n} pictures at a time. Narrow the impact or the currencies.",
  "Salin teks": "Copy text",
  "Bagikan…": "Share…",
  server: "server",
  "Hasil rilis": "Release result",
  "Rilis mendatang": "Upcoming release",
  "per {time} {zone}": "as of {time} {zone}",
  "perk.": "fcst.",
  "seb.": "prev.",
  [CALENDAR_SHARE_CLOSING]: "Source: MT5 calendar. Made with ZUV, {site}",
  [CALENDAR_SHARE_LEGEND]: "🔴 high  🟠 medium  ⚪ low",
  "Dibuat dengan ZUV": "Made with ZUV",
  "Sumber: kalender MT5": "Source: MT5 calendar",
  "{n} rilis": "{n} release{+s}",
  "Tidak ada rilis yang cocok dengan pilihan ini.": "No releases match these choices.",
  "Dampak {imp}": "{imp} impact",
  "Angka di atas atau di bawah perkiraan belum tentu baik atau buruk untuk mata uangnya; tergantung beritanya.":
    "A figure above or below the forecast is not always good or bad for its currency; that depends on the news.",
  "Bagikan rilis ini": "Share this release",
  "Bagikan {event}": "Share {event}",

  // MT5 settings check
  "Versi, pembaruan, EA, MT5, data": "Version, updates, EA, MT5, data",
  "Periksa pengaturan MT5": "Check the MT5 settings",
  "Berkas pengaturan MT5 tidak ditemukan di komputer ini, jadi hanya yang dilaporkan EA yang bisa ditampilkan.":
    "The MT5 settings file was not found on this computer, so only what the EA reports can be shown.",
  "Lebih dari satu MT5 sedang berjalan. Pengaturan di bawah milik MT5 yang pertama dan belum bisa diubah dari sini.":
    "More than one MT5 is running. The settings below belong to the first one and cannot be changed from here yet.",
  "Algo Trading dibaca dari EA yang sedang berjalan; yang lain dari berkas pengaturan MT5.":
    "Algo Trading is read from the running EA; the rest from the MT5 settings file.",
  "EA belum terhubung, jadi ini dibaca dari berkas pengaturan MT5 dan bisa tertinggal dari keadaan sebenarnya.":
    "The EA is not connected, so this is read from the MT5 settings file and may be out of date.",
  "EA boleh mengirim order.": "The EA may send orders.",
  "EA tidak bisa mengirim order. Klik tombol Algo Trading di toolbar MT5, atau biarkan ZUV menyalakannya lewat mulai ulang.":
    "The EA cannot send orders. Click the Algo Trading button on the MT5 toolbar, or let ZUV turn it on with a restart.",
  Menyala: "On",
  "Dinyalakan saat mulai ulang": "Turned on with the restart",
  "Tetap menyala saat ganti akun atau profil": "Stays on when the account or profile changes",
  "Bawaan MT5 mematikan Algo Trading tiap kali akun atau profil diganti.":
    "By default MT5 turns Algo Trading off whenever the account or profile changes.",
  "Algo Trading tetap menyala saat ganti akun atau profil": "Algo Trading stays on when the account or profile changes",
  "Algo Trading mati saat ganti akun atau profil": "Algo Trading turns off when the account or profile changes",
  "Algo Trading: dinyalakan": "Algo Trading: switched on",
  "Sambungan EA ke ZUV": "EA connection to ZUV",
  "Alamat 127.0.0.1 ada di daftar yang diizinkan MT5.": "The address 127.0.0.1 is on MT5's list of allowed addresses.",
  "Daftar alamat yang diizinkan MT5 kosong atau dimatikan, jadi EA tidak bisa menghubungi ZUV.":
    "MT5's list of allowed addresses is empty or turned off, so the EA cannot reach ZUV.",
  "MT5 punya daftar alamat yang diizinkan, tetapi isinya tidak bisa dibaca dari luar. Pastikan 127.0.0.1 ada di dalamnya.":
    "MT5 has a list of allowed addresses, but it cannot be read from outside. Make sure that 127.0.0.1 is on it.",
  "Belum diizinkan": "Not allowed yet",
  "Tidak bisa dipastikan": "Cannot be verified",
  "Cara mengizinkan": "How to allow it",
  "Notifikasi ke ponsel": "Notifications to your phone",
  "Alert dan hasil order ikut dikirim ke aplikasi MT5 di ponsel.":
    "Alerts and order results are also sent to the MT5 app on your phone.",
  "Alert dan hasil order bisa ikut dikirim ke aplikasi MT5 di ponsel.":
    "Alerts and order results can also be sent to the MT5 app on your phone.",
  "Belum aktif": "Not active yet",
  "Cara mengaktifkan": "How to turn it on",
  "Di aplikasi MT5 ponsel buka Settings, Messages, lalu salin MetaQuotes ID.":
    "In the MT5 phone app open Settings, Messages, then copy the MetaQuotes ID.",
  "Di MT5 desktop buka Tools, Options, tab Notifications.":
    "In MT5 on the desktop open Tools, Options, the Notifications tab.",
  'Centang "Enable Push Notifications", tempel ID, lalu tekan OK.':
    'Tick "Enable Push Notifications", paste the ID, then press OK.',
  "Riwayat candle per chart": "Candle history per chart",
  "Makin besar, makin jauh backtest dan indikator bisa melihat ke belakang, dan makin banyak memori yang dipakai MT5.":
    "The larger it is, the further back backtests and indicators can look, and the more memory MT5 uses.",
  "Riwayat candle per chart: {from} menjadi {to}": "Candle history per chart: {from} to {to}",
  "Memulai ulang MT5…": "Restarting MT5…",
  "MT5 dimulai ulang. {n} perubahan berlaku.": "MT5 was restarted. {n} change{+s} now in effect.",
  "Pengaturan sudah diubah dan MT5 dibuka lagi, tetapi EA belum tersambung setelah dua menit. Periksa jendela MT5.":
    "The settings were changed and MT5 was opened again, but the EA has not connected after two minutes. Check the MT5 window.",
  "{n} perubahan menunggu.": "{n} change{+s} waiting.",
  "Berlaku setelah MT5 dimulai ulang.": "Takes effect after MT5 restarts.",
  "Terapkan dan mulai ulang MT5": "Apply and restart MT5",
  "Mulai ulang MT5?": "Restart MT5?",
  "MT5 tertutup sekitar 10 detik. Selama itu semua EA di MT5 berhenti, termasuk EA selain ZUV.":
    "MT5 closes for about 10 seconds. Meanwhile every EA in MT5 stops, including those other than ZUV's.",
  "{n} order pending": "{n} pending order{+s}",
  "{n} pantauan aktif": "{n} active watches",
  "Akun ini punya {what}. Posisi dan order tetap ada di broker, tetapi tidak ada yang menjaganya selama MT5 tertutup.":
    "This account has {what}. Positions and orders stay at the broker, but nothing guards them while MT5 is closed.",
  "Posisi dan order akun ini tidak terbaca. Bila ada, semuanya tetap di broker, tetapi tidak dijaga selama MT5 tertutup.":
    "This account's positions and orders cannot be read. If there are any, they stay at the broker, but nothing guards them while MT5 is closed.",
  "Pantauan akun ini tidak bisa dibaca. Yang aktif berhenti selama MT5 tertutup.":
    "This account's watches cannot be read. Those that are active stop while MT5 is closed.",
  "Saya mengerti, mulai ulang sekarang": "I understand, restart now",

  // AI context
  "Konteks AI": "AI context",
  [CONTEXT_INTRO]:
    "An AI reads this at the start of every session, so that another AI or model carries on from the same place: your preferences, strategies, handoff notes and session summaries. You or an AI write it, and you can change or delete it here. What an AI wrote counts as your wish only once you confirm it here.",
  "ditulis Anda": "written by you",
  "belum Anda sahkan": "not confirmed by you yet",
  "Ini keinginan saya": "This is my wish",
  "AI mengubah isi ini selagi layar ini terbuka. Baca dulu.":
    "An AI has changed this while this screen was open. Read it first.",
  "Ini sudah tidak ada di daftar, mungkin dihapus AI. Tekan Simpan kalau masih Anda perlukan.":
    "This is no longer in the list; an AI may have deleted it. Press Save if you still need it.",
  "Catatan ini diubah saat Anda menyuntingnya, mungkin oleh AI. Periksa isinya, lalu simpan lagi.":
    "This note was changed while you edited it, perhaps by an AI. Check what it says, then save again.",
  "ditulis AI ({from})": "written by AI ({from})",
  "ditulis {ai}": "written by {ai}",
  "sudah Anda sunting": "edited by you",
  Draf: "Draft",
  Disetujui: "Approved",
  "Yakin hapus?": "Really delete?",
  "Hapus juga versi {n} yang Anda setujui?": "Also delete version {n}, which you approved?",
  "Tentang sesi ini": "About this session",
  Tujuan: "Goal",
  "Yang dikerjakan (satu per baris)": "What was done (one per line)",
  "Keputusan yang sudah diambil (satu per baris)": "Decisions made (one per line)",
  "Status terakhir": "Latest status",
  "Langkah berikutnya (satu per baris)": "Next steps (one per line)",
  "Belum diputuskan (satu per baris)": "Undecided (one per line)",
  "Yang dikerjakan": "What was done",
  Keputusan: "Decisions",
  "Langkah berikutnya": "Next steps",
  "Belum diputuskan": "Undecided",
  "versi {n}": "version {n}",
  "disetujui {at}": "approved {at}",
  "ditandai disetujui oleh AI, belum Anda setujui": "marked as approved by an AI, not approved by you yet",
  Aturan: "Rules",
  Asumsi: "Assumptions",
  "Hasil uji": "Test results",
  "Catatan persetujuan": "Approval note",
  Lampiran: "Attachments",
  "{n} karakter": "{n} character{+s}",
  "(dipotong; sisanya bisa dibaca AI)": "(cut; the AI can read the rest)",
  "Disetujui pengguna di aplikasi (versi {n})": "Approved by the user in the app (version {n})",
  "Setujui versi ini": "Approve this version",
  "draf versi {n} menunggu persetujuan Anda": "draft version {n} waits for your approval",
  "Draf versi {n}, belum berlaku": "Draft version {n}, not in force yet",
  "Hapus draf ini": "Delete this draft",
  "Hapus beserta draf versi {n}?": "Delete with draft version {n}?",
  "Tandai berjalan": "Mark as running",
  "Berhenti dipakai": "Retire",
  "Status di sini adalah catatan untuk AI. Mengubahnya tidak mengirim, menjeda, atau menutup order.":
    "The status here is a note for the AI. Changing it does not send, pause or close any order.",
  Preferensi: "Preferences",
  'Belum ada. Contoh: "Order tanpa SL/TP kecuali saya minta."':
    'None yet. Example: "Orders without SL/TP unless I ask for them."',
  "Isi preferensi": "Preference text",
  "semua akun": "all accounts",
  "akun ini saja": "this account only",
  "Preferensi baru": "New preference",
  "Tulis satu preferensi, misalnya cara order yang Anda mau":
    "Write one preference, for example how you want your orders",
  "Berlaku untuk": "Applies to",
  "Akun ini saja": "This account only",
  Strategi: "Strategies",
  "Strategi, catatan, dan ringkasan tersimpan per akun. Hubungkan akun MT5 untuk melihatnya.":
    "Strategies, notes and summaries are kept per account. Connect an MT5 account to see them.",
  "Belum ada. AI menyimpannya saat Anda menyepakati cara trading yang dipakai berulang, misalnya grid.":
    "None yet. The AI saves one when you agree on a way of trading that is used again and again, for example a grid.",
  "Catatan serah terima": "Handoff notes",
  "Belum ada. AI menulisnya saat pekerjaan berhenti atau berpindah ke sesi lain.":
    "None yet. The AI writes them when work stops or moves to another session.",
  "Ringkasan sesi": "Session summaries",
  "Belum ada. AI menulisnya di akhir sesi.": "None yet. The AI writes them at the end of a session.",

  // AI provider
  "Tersambung. AI Chat, Tim Trading AI, dan Pantau sekarang memakai {name}.":
    "Connected. AI Chat, AI Trading Team and Watcher now use {name}.",
  "Kembali ke Claude. Key penyedia lain sudah dihapus.": "Back to Claude. The other provider's key was deleted.",
  "Kembali ke Claude. Isian penyedia lain tetap tersimpan.":
    "Back to Claude. What you entered for the other provider is kept.",
  "Penyedia AI": "AI provider",
  [PROVIDER_INTRO]:
    "The model that answers in AI Chat, the AI Trading Team, the Watcher, and Claude Code in the Terminal. The default is Claude. Other models can be used through a service that speaks the Anthropic or the OpenAI protocol, for example Qwen, DeepSeek, Kimi, GLM, MiniMax, GPT, Gemini, OpenRouter, and local models in Ollama and LM Studio.",
  "AI lain": "Other AI",
  "Kembali ke Claude": "Back to Claude",
  "Kembali ke Claude dan hapus key": "Back to Claude and delete the key",
  "AI Chat memakai API key Anthropic Anda. Tim Trading AI dan Pantau memakai Claude Code yang sudah login di komputer ini.":
    "AI Chat uses your Anthropic API key. The AI Trading Team and Watcher use the Claude Code that is signed in on this computer.",
  Layanan: "Service",
  "bayar per token": "pay per token",
  "Alamat endpoint": "Endpoint address",
  "Model utama": "Main model",
  "Model cepat": "Fast model",
  "Sama dengan model utama": "Same as the main model",
  "Harga input, USD per juta token": "Input price, USD per million tokens",
  "Tidak dihitung": "Not counted",
  "Harga output, USD per juta token": "Output price, USD per million tokens",
  "Menguji sambungan…": "Testing the connection…",
  "Simpan dan uji": "Save and test",
  [PROVIDER_WORKSPACE_HINT]:
    "If Model Studio gives your workspace an address of its own, use that one (its form is https://WORKSPACE-ID.ap-southeast-1.maas.aliyuncs.com/apps/anthropic).",
  [PROVIDER_CODING_HINT]:
    "This plan is sold for coding tools and accepts only the models on its list. The AI Trading Team and the Watcher run through Claude Code; AI Chat calls the service directly and may be refused by the provider.",
  [PROVIDER_TEST_HINT]:
    "The connection test sends one very small request to each model and saves only when it succeeds. The fast model takes the light turns (the Haiku choice of the AI Trading Team and the Watcher), the main model the rest. The AI Trading Team and the Watcher still need Claude Code installed on this computer, with no Anthropic login.",
  "Masih eksperimental: model selain Claude belum diuji dengan seluruh tool ZUV. Coba dulu di Mode eksekusi Simulasi sebelum membiarkannya mengirim order ke akun sungguhan. Batas biaya AI Chat hanya bekerja kalau harga di atas diisi.":
    "Still experimental: models other than Claude have not been tested with all ZUV tools. Try them in the Simulation execution mode before letting them send orders to a real account. The AI Chat cost limits only work when the prices above are filled in.",
  "Memakai model selain Claude, misalnya Qwen? Atur di Pengaturan > AI > Penyedia AI.":
    "Using a model other than Claude, such as Qwen? Set it up in Settings > AI > AI provider.",
  "Memakai penyedia lain. Key dan model diatur di bagian Penyedia AI di atas.":
    "Another provider is in use. Its key and models are set in the AI provider section above.",
  "Dua model dari bagian Penyedia AI. Model juga bisa diganti dari bawah kotak pesan asisten.":
    "The two models from the AI provider section. You can also switch the model below the assistant's message box.",
  "(lokal)": "(local)",
  Protokol: "Protocol",
  "Tidak perlu untuk layanan lokal": "Not needed for local services",
  "Key yang tersimpan hanya dikirim ke {host}. Isi key untuk alamat ini.":
    "The saved key is only sent to {host}. Enter a key for this address.",
  "Isi angka dari 0 sampai {max}.": "Enter a number from 0 to {max}.",
  "Tool untuk AI Chat": "Tools for AI Chat",
  "Semua tool": "All tools",
  "Inti saja": "Core only",
  [PROVIDER_TOOLS_HINT]:
    "Core only gives AI Chat about 40 main tools (account, market, order previews, journal, alerts). Small and local models pick tools better from a short list. The AI Trading Team and the Watcher already use a tool list of their own for each task.",
  "Layanan ini berbicara protokol OpenAI. ZUV menerjemahkannya di komputer ini; key Anda hanya dikirim ke layanan itu.":
    "This service speaks the OpenAI protocol. ZUV translates it on this computer; your key is only sent to that service.",
  "Pakai model yang mendukung pemanggilan tool lewat Chat Completions. Menurut dokumen OpenAI, sebagian model GPT-6 hanya mendukungnya lewat Responses API, yang belum didukung di sini.":
    "Use a model that supports tool calls through Chat Completions. According to OpenAI's documents, some GPT-6 models only support them through the Responses API, which is not supported here yet.",
  "Isi nama model persis seperti di OpenRouter, dengan bentuk pembuat/model.":
    "Enter the model name exactly as on OpenRouter, in the form maker/model.",
  [PROVIDER_LOCAL_HINT]:
    "Runs on this computer, with no API key and no cost. Its app must be open, the model downloaded and able to call tools, and the context length at least 32,000 tokens (Ollama's default of 4,096 cuts the tool list short, so that the model makes tool names up). Local models are slower; Core only is advised.",

  // MT5 set-up guide
  "ke MT5: menu File, Open Data Folder, lalu folder MQL5, Experts.":
    "to MT5: menu File, Open Data Folder, then the folder MQL5, Experts.",
  "Lalu izinkan EA terhubung ke ZUV. Langkah ini yang paling sering terlewat:":
    "Then allow the EA to connect to ZUV. This is the step most often missed:",
  "Di Navigator MT5, klik kanan Expert Advisors dan pilih Refresh, supaya ZUV muncul.":
    "In MT5's Navigator, right-click Expert Advisors and choose Refresh, so that ZUV appears.",
  "Terakhir, tarik EA ZUV dari Navigator ke chart mana saja.":
    "Finally, drag the ZUV EA from the Navigator onto any chart.",
  "Jendela Options MetaTrader 5, tab Experts: Allow algorithmic trading dan Allow WebRequest for listed URL dicentang, 127.0.0.1 ada di daftar alamat.":
    "The Options window of MetaTrader 5, Experts tab: Allow algorithmic trading and Allow WebRequest for listed URL are ticked, 127.0.0.1 is on the address list.",
  "Perbesar contoh pengaturan MT5": "Enlarge the example of the MT5 settings",
  "Klik untuk memperbesar": "Click to enlarge",
  "Di MT5 buka menu Tools, Options, lalu tab": "In MT5 open the Tools menu, Options, then the tab",
  "(di MT5 lama: Expert Advisors)": "(in older MT5: Expert Advisors)",
  Centang: "Tick",
  'Klik "add new URL", ketik': 'Click "add new URL", type',
  ", lalu tekan Enter.": ", then press Enter.",
  "Salin 127.0.0.1": "Copy 127.0.0.1",
  "Tidak bisa disalin, ketik saja.": "Could not be copied, just type it.",
  "Contoh pengaturan WebRequest di MT5": "Example of the WebRequest settings in MT5",
  "Nomor di gambar sama dengan nomor langkah. Yang wajib: tab Experts, kedua centang, 127.0.0.1 di daftar, lalu OK. Allow DLL imports dan alamat lain di daftar tidak dibutuhkan ZUV.":
    "The numbers on the picture match the steps. Required: the Experts tab, both ticks, 127.0.0.1 on the list, then OK. ZUV does not need Allow DLL imports or the other addresses on the list.",
  "Allow DLL imports tidak perlu dicentang.": "Allow DLL imports does not need a tick.",
};
