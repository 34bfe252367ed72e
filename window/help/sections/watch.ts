/*
 * Holds the guide's section on watches, which have an AI check the market at intervals, as
 * Indonesian and English pairs. Limits that the program also works with are imported and written
 * into both halves when the module loads, so the two languages can't show different numbers. The
 * finished object is plain data: inLanguage in written.ts picks one half of each pair and then
 * replaces the bracketed names, after the numbers are already in place. It fills the introduction,
 * steps, points, questions and closing note, and leaves out the optional table, which inLanguage
 * passes on as undefined.
 */
import { FIRST_SETTINGS } from "../../../shared/defaults.ts";
import { MAX_CORRECTIONS, MAX_WATCH_SYMBOLS, MAX_WATCHES, MIN_EVERY_MIN } from "../../../shared/watch.ts";
import type { WrittenSection } from "../written.ts";

/**
 * Only the interpolated limits follow the code. The 30 minutes after a usage limit, the 24 hours
 * after closing by hand and the "more than twice" rule are typed into both halves and need editing
 * by hand. By that rule, with 1% chosen, a smallest lot that really risks 1.8% is not a reason to
 * ask, while 2.5% is. Round brackets inside a label, as in [Tanpa SL dan TP (saya tutup sendiri)],
 * are harmless, since a name runs to the next "]"; a label containing " > " would be split in two.
 * Steps are in the order the user takes them.
 */
export const pantau: WrittenSection = {
  id: "pantau",
  title: ["Pantau: AI menganalisa berkala dan entry otomatis", "Watcher: periodic AI analysis and automatic entry"],
  intro: [
    "Sebuah pantauan meminta AI memeriksa pasar secara berkala menurut kriteria Anda. AI hanya melapor; aplikasi yang menghitung lot dan mengirim order, dalam batas risiko Anda. Seperti tim, ia memakai Claude Code di komputer ini.",
    "A watch has an AI check the market at intervals, by your criteria. The AI only reports; the app works out the lot and sends the order, within your risk limits. Like the team, it uses Claude Code on this computer.",
  ],
  steps: [
    ["Buka [Otomasi > Pantau] dan tekan [Pantauan baru].", "Open [Otomasi > Pantau] and press [Pantauan baru]."],
    [
      `Beri nama, lalu pilih sampai ${MAX_WATCH_SYMBOLS} simbol, timeframe, jarak antar putaran (paling cepat ${MIN_EVERY_MIN} menit), dan jam aktif dalam WIB.`,
      `Name it, then choose up to ${MAX_WATCH_SYMBOLS} symbols, the timeframe, the time between rounds (${MIN_EVERY_MIN} minutes at least), and the active hours in WIB (UTC+7).`,
    ],
    [
      "Di [Yang dicari], tulis kriterianya dengan kata-kata Anda sendiri.",
      "Under [Yang dicari], write the criteria in your own words.",
    ],
    [
      "Pilih yang terjadi saat peluang ditemukan: [Entry otomatis] (bawaan) langsung mengirim, [Tanya saya dulu] menunggu Anda, dan [Serahkan ke Tim] meminta tim memeriksanya ulang. Bila kriteria Anda tidak menginginkan order otomatis, misalnya “kabari saya saja”, [Entry otomatis] diganti [Tanya saya dulu]; Anda bisa memilihnya kembali.",
      "Choose what happens when an opportunity is found: [Entry otomatis] (the default) sends at once, [Tanya saya dulu] waits for you, and [Serahkan ke Tim] has the team check it again. If your criteria want no automatic orders, as in “only tell me”, [Entry otomatis] gives way to [Tanya saya dulu]; you can choose it again.",
    ],
    [
      "Tentukan [Ukuran tiap entry] dan, sebaiknya, [Batas entry sehari]. Harinya dimulai pukul 00.00 WIB.",
      "Set the [Ukuran tiap entry] and, better still, [Batas entry sehari]. Its day begins at 00:00 WIB (UTC+7).",
    ],
    [
      "Tekan [Mulai pantauan], atau [Simpan dulu] untuk menyimpannya dalam keadaan mati.",
      "Press [Mulai pantauan], or [Simpan dulu] to keep it switched off.",
    ],
  ],
  points: [
    [
      "Entry bisa berupa order market atau pending. Order pending dibatalkan saat masa berlakunya habis, atau saat harga melewati level yang menggugurkan setup-nya. Order yang harganya Anda pindahkan hanya dibatalkan saat waktunya habis, dan yang batas waktunya Anda ubah tetap menunggu.",
      "An entry can be a market or a pending order. A pending order is cancelled when its time is up, or when the price passes the level that voids the setup. One whose price you have moved is only cancelled when its time is up, and one whose end you have changed goes on waiting.",
    ],
    [
      "Bawaannya AI ikut mengurus yang dibuka pantauan itu: menggeser stop ke arah untung, menutup lebih awal, mengubah atau membatalkan order. SL, TP, dan harga order yang sudah Anda ubah sendiri tidak dipindahkannya lagi. Posisi lain tidak disentuhnya.",
      "By default the AI also looks after what that watch opened: it moves the stop towards profit, closes early, changes or cancels orders. It no longer moves an SL, a TP or an order's price that you have changed yourself. It touches no other position.",
    ],
    [
      "Di luar jam aktif, saat pantauan mati, dan saat aplikasi ditutup tidak ada analisa. Posisi yang terbuka lalu hanya dijaga SL dan TP-nya; yang dikirim dengan pilihan [Tanpa SL dan TP (saya tutup sendiri)] tidak dijaga apa pun.",
      "Outside its hours, while it is switched off and while the app is closed, nothing is analysed. Open positions are then guarded only by their SL and TP; those sent with the choice [Tanpa SL dan TP (saya tutup sendiri)] are guarded by nothing.",
    ],
    [
      "[Periksa sekarang] menjalankan satu putaran di luar jadwal, dan sakelar di kartunya mematikan pantauan. [Pemeriksaan hari ini] memuat tiap putaran dengan token dan biayanya.",
      "[Periksa sekarang] runs one round outside the schedule, and the switch on its card turns a watch off. [Pemeriksaan hari ini] lists every round with its tokens and cost.",
    ],
    [
      "Pantauan yang dibuat AI disimpan dalam keadaan mati, sampai Anda menyalakannya. Apa yang ditulis atau diubah AI di sebuah pantauan ditunjukkan dulu saat Anda menyalakannya.",
      "A watch that an AI makes is saved switched off, until you turn it on. What an AI has written or changed in a watch is shown first when you turn it on.",
    ],
    [
      `Tiap pantauan punya [Model AI] sendiri. Bawaannya paling banyak ${FIRST_SETTINGS.watchParallel} putaran berjalan bersamaan; ubah di [Pengaturan > AI > Pantau].`,
      `Each watch has its own [Model AI]. By default at most ${FIRST_SETTINGS.watchParallel} rounds run at once; change that in [Pengaturan > AI > Pantau].`,
    ],
    [
      "Dengan [Risiko %], lot dihitung dari jarak stop loss. Lot dipotong ke batas lot akun, dan tidak pernah di bawah lot terkecil simbol, jadi risiko sebenarnya bisa berbeda. Kalau lebih dari dua kali persen itu, pantauan bertanya dulu.",
      "With [Risiko %], the lot follows from the distance to the stop loss. It is cut to the account's lot limit, and is never below the symbol's smallest lot, so the real risk can differ. Where it is more than twice that percentage, the watch asks first.",
    ],
    [
      "Di mode simulasi peluang dihitung dan diperiksa, tetapi ordernya tidak dikirim.",
      "In simulation, opportunities are worked out and checked, but no order is sent.",
    ],
    [
      `Tiap entry menunjukkan bagaimana ia berakhir. Nilai keputusan AI [Bagus] atau [Buruk]; yang buruk bisa dijadikan aturan, sampai ${MAX_CORRECTIONS} per pantauan. [Lihat brief lengkap] menampilkan persis apa yang diterima AI.`,
      `Each entry shows how it ended. Rate the AI's call [Bagus] or [Buruk]; a bad one can become a rule, up to ${MAX_CORRECTIONS} per watch. [Lihat brief lengkap] shows exactly what the AI is told.`,
    ],
  ],
  qa: [
    [
      ["Apakah pantauan memakai kuota Claude saya?", "Does a watch use my Claude quota?"],
      [
        "Ya, di tiap putaran yang memanggil AI. Dengan langganan Claude, angka dolarnya hanya padanan harga API, bukan tagihan. Perjarang putaran, atau nyalakan [Lewati putaran saat pasar tutup], untuk berhemat.",
        "Yes, in every round that calls the AI. With a Claude subscription, the dollar figure is only the equivalent at API prices, not a bill. To save, make rounds less frequent, or switch on [Lewati putaran saat pasar tutup].",
      ],
    ],
    [
      ["Bagaimana bila batas pemakaian tercapai?", "What happens at the usage limit?"],
      [
        "Putaran dijeda dan dicoba lagi 30 menit kemudian. Order dan posisi yang ada tetap di broker, dengan SL dan TP yang dipunyainya.",
        "Rounds pause, and are tried again 30 minutes later. Orders and positions stay at the broker, with the SL and TP that they have.",
      ],
    ],
    [
      ["Kenapa sebuah peluang tidak dikirim?", "Why was an opportunity not sent?"],
      [
        "Kartunya menyebut sebabnya: misalnya mode simulasi, batas risiko, batas entry sehari, order AI sedang dijeda, harga sudah lewat, atau yang serupa Anda buka sendiri selagi AI memeriksa.",
        "Its card says why: simulation, a risk limit, the limit on entries a day, AI orders being paused, a price that has moved on, or one like it that you opened yourself while the AI was looking.",
      ],
    ],
    [
      ["Bolehkah saya menutup posisinya sendiri?", "May I close its position myself?"],
      [
        "Boleh, kapan saja, di aplikasi atau di MT5. Hasilnya tetap dicatat di pantauan itu. Selama 24 jam setelah Anda menutup posisi, membatalkan order, atau melewati peluangnya, yang serupa (simbol dan arah sama) tidak dikirim tanpa bertanya, dan tidak diserahkan ke Tim.",
        "Yes, at any time, in the app or in MT5. The watch still records the result. For 24 hours after you have closed a position, cancelled an order or skipped an opportunity of it, one like it (same symbol and direction) isn't sent without asking, nor handed to the team.",
      ],
    ],
    [
      ["Berapa pantauan yang bisa dibuat?", "How many watches can I have?"],
      [`Sampai ${MAX_WATCHES} per akun.`, `Up to ${MAX_WATCHES} per account.`],
    ],
  ],
  note: [
    "Di mode LIVE, [Entry otomatis] mengirim order sungguhan tanpa bertanya. Mulailah di simulasi, atau dengan [Tanya saya dulu].",
    "In LIVE mode, [Entry otomatis] sends real orders without asking. Start in simulation, or with [Tanya saya dulu].",
  ],
};
