/*
 * Holds the help texts about placing orders, from the confirmation slip and the chart's quick
 * buttons to simulation, LIVE and the risk limits. Nothing here runs an order: the objects are
 * built once, when the module loads, and index.ts puts them into its list, which sets their order
 * in the contents. Each text is a pair with Indonesian first and English second, so a changed rule
 * has to be changed in both halves. Labels in square brackets stay Indonesian in the English half
 * too. Figures that come from the shared defaults are worked out first and then placed into the
 * sentences, while other numbers and named defaults are typed by hand.
 */
import { FIRST_LIMITS, FIRST_SETTINGS } from "../../../shared/defaults.ts";
import type { WrittenSection } from "../written.ts";

/**
 * These are starting values, so the help describes the limits a user begins with and not those
 * saved later. The lot is written per language: 0.5 becomes "0,5" through the id-ID locale in the
 * Indonesian sentence and stays "0.5" in the English one. The symbols are joined with "dan" or
 * "and" between neighbours, so two names read "A and B", three read "A and B and C", and a single
 * name stands without a joining word. An empty list would leave a gap in the sentence.
 */
const { max_lot_per_order: lot, max_assistant_entries: entries, allowed_symbols: symbols } = FIRST_LIMITS;
/**
 * The default is kept in seconds, but the slip text speaks of minutes. 120 seconds give 2 and 180
 * give 3. The quotient is not rounded and goes into both languages as it is, so 90 seconds would
 * print 1.5, with a decimal point in the Indonesian sentence as well. A whole number of minutes
 * above one fits the wording best, since the English half has a fixed plural.
 */
const SLIP_MINUTES = FIRST_LIMITS.confirm_ttl_seconds / 60;
/**
 * Both values feed the sentence about the Beast queue: how many clicks it holds, and after how
 * many seconds a waiting click is dropped. The age goes into the text without conversion, so it
 * has to stay in seconds. Like the limits above, they are first settings; a user who changes the
 * queue still reads the default here, which is why the sentence says "by default".
 */
const { beastLimit, beastAgeSec } = FIRST_SETTINGS;

/**
 * This section uses steps where the others here use points, because the sequence matters: the
 * preview checks the order and opens the slip, and only the button on the slip sends it. The price
 * rule in the second step, with the price at 100: a Buy Limit or Sell Stop belongs at 95, say, a
 * Sell Limit or Buy Stop at 105. The last step is a template literal in both languages because it
 * carries SLIP_MINUTES; in a plain string the placeholder would be printed as text. That step also
 * names a different button for simulation, as nothing is sent there.
 */
export const slip: WrittenSection = {
  id: "slip",
  title: ["Membuat order dan slip", "Creating an order and the slip"],
  steps: [
    [
      "Buka layar [Order] dan pilih simbol. Atau, di [Pasar], tekan [Buka panel analisis], pilih tab [Analisis], lalu tekan [Pakai di order] pada sebuah zona entry supaya formnya terisi sendiri.",
      "Open the [Order] screen and choose a symbol. Or, on [Pasar], press [Buka panel analisis], choose the tab [Analisis], and press [Pakai di order] on an entry zone to have the form filled in.",
    ],
    [
      "Pilih jenis order. Market langsung masuk di harga sekarang. Buy Limit dan Sell Stop menunggu di bawah harga sekarang; Sell Limit dan Buy Stop menunggu di atasnya.",
      "Choose the order type. A market order enters at the current price. Buy Limit and Sell Stop wait below the current price; Sell Limit and Buy Stop wait above it.",
    ],
    [
      "Isi lot, stop loss (SL, harga tempat rugi dihentikan), dan take profit (TP, harga tempat untung diambil). [Hitung lot dari risiko] mencarikan lot untuk rugi yang siap Anda tanggung.",
      "Enter the lot, the stop loss (SL, the price at which a loss is cut) and the take profit (TP, the price at which a profit is taken). [Hitung lot dari risiko] finds the lot for the loss you are ready to bear.",
    ],
    [
      "Tekan tombol [Preview] di bawah form. Order diperiksa ke batas risiko Anda dan ke broker, lalu slip terbuka. Belum ada yang dikirim.",
      "Press the [Preview] button below the form. The order is checked against your risk limits and with the broker, and the slip opens. Nothing has been sent yet.",
    ],
    [
      "Baca slipnya: akun, arah, lot, [Rugi jika kena SL], [Untung jika kena TP], dan peringatan, misalnya tanpa SL atau ada berita besar yang dekat. Komisi tidak termasuk di angka itu. Setelah Anda pernah menutup posisi di simbol yang sama, slip menyebut berapa komisi terakhir kali.",
      "Read the slip: account, direction, lot, [Rugi jika kena SL], [Untung jika kena TP], and any warning, such as a missing SL or big news close by. Those figures leave out the commission. Once you have closed a position on the same symbol, the slip tells what it was the last time.",
    ],
    [
      `Tekan [Kirim order] (di simulasi: [Validasi order]) sebelum hitung mundurnya habis, bawaannya ${SLIP_MINUTES} menit. Atau tekan [Batal]. Bila ada beberapa akun, tombolnya menyebut nama akun.`,
      `Press [Kirim order] (in simulation: [Validasi order]) before the countdown ends, after ${SLIP_MINUTES} minutes by default. Or press [Batal]. With several accounts, the button names the account.`,
    ],
  ],
};

/**
 * The three button modes come first because the queue rules after them concern Beast alone. An
 * example of the age rule: with a limit of 3 seconds, a click that waits 4 seconds behind a slow
 * order is cancelled, even if the queue has room. That Beast is the default is typed by hand, as
 * are the EA versions: 1.12 for moving pending orders, 1.16 in the note for positions opened by
 * hand or by another EA. The note stands apart since it limits only the dragging of lines. In a
 * grid whose lots double from 0.01, three orders take 0.01, 0.02 and 0.04, together 0.07.
 */
export const orderChart: WrittenSection = {
  id: "order-chart",
  title: ["Order dari chart", "Orders from the chart"],
  points: [
    [
      "Tombol Sell dan Buy di atas chart membuat order market tanpa SL dan TP. Lot di antara keduanya diingat per akun dan simbol.",
      "The Sell and Buy buttons above the chart make a market order without SL and TP. The lot between them is remembered per account and symbol.",
    ],
    [
      "Tombol itu punya tiga mode, di [Pengaturan > Order dan risiko > Order cepat dari chart]. [Slip konfirmasi] bertanya dulu. [One-click] langsung mengirim, dan terkunci sampai order itu selesai. [Beast] langsung mengirim dan boleh diklik berkali-kali. Kalau order itu membuat akun hampir margin call, slip terbuka dulu.",
      "The buttons have three modes, in [Pengaturan > Order dan risiko > Order cepat dari chart]. [Slip konfirmasi] asks first. [One-click] sends at once, and locks until that order is done. [Beast] sends at once and may be clicked again and again. If the order would bring the account close to a margin call, the slip opens first.",
    ],
    [
      "Mode itu diingat per akun. Bawaannya [Beast]. Klik pertama di sebuah akun belum mengirim apa pun: Anda diminta memilih [Pakai Beast] atau [Pakai slip konfirmasi]. Bila Anda baru mulai, pilih slip.",
      "The mode is remembered per account. The default is [Beast]. The very first click on an account sends nothing: you are asked to choose [Pakai Beast] or [Pakai slip konfirmasi]. If you are just starting, choose the slip.",
    ],
    [
      `Di mode Beast klik masuk antrean dan dikirim satu per satu, masing-masing diperiksa batas risiko. Bawaannya antrean memuat ${beastLimit} klik, dan klik yang menunggu lebih dari ${beastAgeSec} detik dibatalkan. Begitu salah satu posisinya ditutup, di ZUV atau di MT5, klik yang masih antre di simbol itu ikut dibatalkan, kecuali kalau SL atau TP yang menutupnya. Hasilnya tampil di bawah chart. Kalau jawaban MT5 untuk satu order hilang, klik berikutnya yang sama membuka slip dulu.`,
      `In Beast mode clicks join a queue and are sent one after another, each checked against the risk limits. By default the queue holds ${beastLimit} clicks, and a click that waits longer than ${beastAgeSec} seconds is cancelled. Once one of their positions is closed, in ZUV or in MT5, the clicks that still wait on that symbol are cancelled, too, unless its SL or TP has closed it. The results appear below the chart. If MT5's answer to an order is lost, the next click like it opens the slip first.`,
    ],
    [
      "Sisa antrean dibatalkan setelah tiga penolakan berturut-turut, saat trading tidak diizinkan atau sambungan putus, saat sebuah order terlalu lama atau belum pasti terkirim, saat Anda menekan [TUTUP SEMUA] tanpa filter, dan saat akun, mode, atau layar berganti.",
      "The rest of the queue is cancelled after three refusals in a row, when trading is not allowed or the connection is lost, when an order takes too long or it is unsure whether it went out, when you press [TUTUP SEMUA] without a filter, and when the account, the mode or the screen changes.",
    ],
    [
      "Tombol [Grid] memasang beberapa order sekaligus: tarik di chart sepanjang rentang harganya, isi kartunya, lalu periksa slipnya. Order pertama selalu yang terdekat dengan harga. Dengan lot berganda, order terjauh mendapat lot terbesar, dan total lot serta ruginya cepat membesar.",
      "The [Grid] button places several orders at once: drag over the price range on the chart, fill in its card, then check the slip. The first order is always the one nearest the price. With multiplied lots, the farthest order has the largest lot, and the total lot and its loss grow fast.",
    ],
    [
      "Tarik garis SL, TP, atau order pending ke harga baru. Bila SL atau TP belum ada, tarik pegangannya dari garis posisi. Memindahkan order pending butuh EA 1.12 atau lebih baru. Harga order stop limit tidak bisa digeser: batalkan, lalu buat yang baru.",
      "Drag an SL, TP or pending-order line to a new price. Where there is no SL or TP yet, drag its handle out of the position's line. Moving a pending order needs EA 1.12 or newer. A stop-limit order's price can't be moved: cancel it, then make a new one.",
    ],
    [
      "Dengan keyboard: tekan Tab sampai garisnya terpilih, geser dengan panah atas dan bawah, lalu Enter. Setiap geseran membuka slip, apa pun mode tombol Sell dan Buy.",
      "With the keyboard: press Tab until the line has the focus, move it with the up and down arrows, then press Enter. Every move opens a slip, whatever the mode of the Sell and Buy buttons.",
    ],
  ],
  note: [
    "Garis posisi manual atau milik EA lain hanya bisa digeser selama [Kelola juga entry manual dan milik EA lain] menyala (bawaannya menyala) dan EA Anda versi 1.16 atau lebih baru.",
    "Lines of positions opened by hand or by another EA can be moved only while [Kelola juga entry manual dan milik EA lain] is on (it is by default) and your EA is version 1.16 or newer.",
  ],
};

/**
 * The points build on each other: the compact view is named as the default first, and the later
 * ones on merged labels and nearby levels tell what it does differently from the full view. Two
 * kinds of grouping must not be confused. Orders of one kind merge only in the compact view, while
 * an SL or TP that is exactly the same on several positions of one side shares a label in either
 * view. With “SL ×3”, dragging the label changes one position and the other two keep their level,
 * so the text sends the reader to the slip for which one it is.
 */
export const garisTransaksi: WrittenSection = {
  id: "garis-transaksi",
  title: ["Garis posisi dan order di chart", "Position and order lines on the chart"],
  points: [
    [
      "Tombol [Garis posisi dan order di chart] punya tiga pilihan: [Semua] (selebar chart), [Ringkas] (bawaan), dan [Sembunyikan]. Pilihannya diingat per simbol.",
      "The [Garis posisi dan order di chart] button has three choices: [Semua] (full width), [Ringkas] (the default) and [Sembunyikan]. The choice is remembered per symbol.",
    ],
    [
      "Garis ringkas hanya sepotong pendek di dekat sumbu harga, dan memanjang saat disentuh atau ditarik.",
      "A compact line is a short piece near the price axis, and stretches when you point at it or drag it.",
    ],
    [
      "Di tampilan ringkas, order sejenis yang berdekatan digabung menjadi satu label. Klik labelnya lalu [Tampilkan] untuk mengeluarkan satu order; [Gabungkan lagi ke kelompok] mengembalikannya.",
      "In the compact view, nearby orders of one kind merge into one label. Click the label, then [Tampilkan] to take one order out; [Gabungkan lagi ke kelompok] puts it back.",
    ],
    [
      "Garis posisi di chart punya tombol tutup, dan pegangan SL dan TP bila levelnya belum dipasang. Entry yang terlalu berdekatan diberi lencana angka; klik untuk memilih satu.",
      "A position's line on the chart has a close button, and SL and TP handles while those levels are not set. Entries too close together get a badge with a number; click it to choose one.",
    ],
    [
      "Nomor tiket muncul saat kursor berada di atas garisnya.",
      "The ticket number appears when you point at the line.",
    ],
    [
      "Dua posisi atau lebih di sisi yang sama mendapat garis harga rata-rata, dengan total lot dan hasilnya.",
      "Two or more positions on the same side get an average-price line, with their total lot and result.",
    ],
    [
      "SL atau TP yang sama pada beberapa posisi searah punya satu label, misalnya “SL ×3”, dengan hasil gabungannya; di tampilan ringkas juga yang berdekatan. Menggesernya hanya memindahkan milik satu posisi, yang disebut di slip.",
      "An SL or TP that several positions of one side share has one label, such as “SL ×3”, with what they come to together; in the compact view, so do those close to each other. Dragging it moves that of one position only, which the slip names.",
    ],
  ],
};

/**
 * The last points cover the two directions of the switch, and they are not mirror images. Going to
 * LIVE wakes what was prepared in simulation: a conditional order set up for practice can then
 * send a real order. Going back leaves running what already reached the broker or the EA: a
 * pending order can still fill, although the app itself sends nothing more. Team cases are the
 * exception, as they keep the mode in which they began. Keep both warnings when shortening the
 * text, since a reader who knows only one direction would expect the other to clean up by itself.
 */
export const mode: WrittenSection = {
  id: "mode",
  title: ["Simulasi dan LIVE", "Simulation and LIVE"],
  points: [
    [
      "[Simulasi] adalah mode awal. Broker memeriksa apakah order bisa diterima, tetapi tidak ada yang dikirim, jadi aplikasi tidak membuka, mengubah, atau menutup posisi. Untuk berlatih dengan posisi yang berjalan, pakai LIVE di akun demo.",
      "[Simulasi] is the starting mode. The broker checks whether an order would be accepted, but nothing is sent, so the app opens, changes and closes no position. To practise with running positions, use LIVE on a demo account.",
    ],
    [
      "Di mode LIVE order sungguh dikirim ke broker; di akun real, dengan uang asli. Mode ini berlaku untuk semua akun, juga yang baru terhubung nanti, dan selalu terlihat di bilah atas dan di slip. Setelah berlatih di akun demo, kembalilah ke simulasi sebelum menghubungkan akun real.",
      "In LIVE mode orders really go to the broker; on a real account, with real money. The mode holds for every account, also for one that connects later, and always shows in the top bar and on the slip. After practising on a demo account, go back to simulation before you connect a real one.",
    ],
    [
      "Untuk beralih, buka [Pengaturan > Order dan risiko], tekan [Aktifkan LIVE], baca peringatannya, lalu tekan sekali lagi. Perubahan langsung berlaku. [Kembali ke simulasi] cukup satu klik.",
      "To switch, open [Pengaturan > Order dan risiko], press [Aktifkan LIVE], read the warning, and press it once more. It takes effect at once. [Kembali ke simulasi] takes a single click.",
    ],
    [
      "Yang disetel di simulasi tetap menunggu di LIVE dan lalu bisa mengirim order sungguhan: order bersyarat, pantauan, tugas terjadwal, dan alert yang memanggil tim. Pertanyaan sebelum LIVE menyebut jumlahnya. Batalkan di [Otomasi] yang hanya untuk latihan. Peluang tim yang dimulai di simulasi tetap simulasi; yang dimulai di LIVE dilanjutkan, dan tim lalu bisa menutup posisi yang dijaganya.",
      "What was set up in simulation still waits in LIVE and can then send real orders: conditional orders, watches, scheduled tasks, and alerts that call the team. The question before LIVE tells how many there are. Cancel in [Otomasi] what was only for practice. Team cases that began in simulation stay one; those that began in LIVE go on, and the team can then close the positions that it guards.",
    ],
    [
      "Kembali ke simulasi tidak menghentikan yang sudah dimulai di LIVE: order pending di broker masih bisa terisi, dan EA tetap menggeser stop otomatis yang dipasang AI dan menutup grid yang mencapai [Target total]-nya. Batalkan atau tutup yang tidak Anda inginkan sebelum kembali ke simulasi.",
      "Going back to simulation does not stop what began in LIVE: pending orders at the broker can still fill, and the EA still moves automatic stops that an AI set and closes a grid that reaches its [Target total]. Cancel or close what you do not want before you go back.",
    ],
    [
      "Aplikasi, bukan EA, yang menentukan apakah order dikirim. EA hanya menjaga batas lot dan jumlah entry-nya sendiri. AI tidak pernah bisa mengaktifkan LIVE.",
      "The app, not the EA, decides whether orders are sent. The EA only keeps its own limits on lot and entries. An AI can never switch LIVE on.",
    ],
  ],
};

/**
 * Some sentences rest on order or on other sections. "The first two" means daily loss and risk per
 * order, so the three labels before it must keep their sequence. A risk per order blocks the
 * chart's Sell and Buy because orderChart describes those orders as having no SL. Worked numbers:
 * from +30 USD down to a limit of -20 USD is a loss of 50; 500 points of 0.01 are 5.00. An empty
 * limit in the app and a 0 in the EA both mean none, so 0.5 lot in the app with 0 in the EA leaves
 * 0.5 as the stricter one.
 */
export const risiko: WrittenSection = {
  id: "risiko",
  title: ["Batas risiko", "Risk limits"],
  points: [
    [
      "Batas risiko adalah pagar untuk setiap order baru dari aplikasi ini, siapa pun yang memintanya. Atur di [Pengaturan > Order dan risiko], lalu tekan [Simpan batas risiko]; yang tersimpan langsung berlaku. Batas yang lebih longgar dan juga berlaku di akun real lain, atau yang sudah diisi sebelumnya, baru tersimpan setelah pertanyaan tentang itu dijawab. Batas khusus satu akun diatur di [Pengaturan > Akun].",
      "The risk limits are the fence around every new order from this app, whoever asks for it. Set them in [Pengaturan > Order dan risiko] and press [Simpan batas risiko]; what is saved applies at once. A looser limit that also holds on other real accounts, or that was typed earlier, is only saved once you have answered the question about it. One account's own limits are set in [Pengaturan > Akun].",
    ],
    [
      `Awalnya [Lot per order] ${lot.toLocaleString("id-ID")}, [Entry asisten maksimal] ${entries} (posisi dan order pending yang dibuka lewat aplikasi ini), dan simbol yang diizinkan hanya ${symbols.join(" dan ")}.`,
      `At first [Lot per order] is ${lot}, [Entry asisten maksimal] is ${entries} (positions and pending orders opened through this app), and only ${symbols.join(" and ")} are allowed.`,
    ],
    [
      "[Rugi harian maks. (USD)], [Risiko per order maks. (USD)], dan [Spread maks. (point)] awalnya kosong, dan kosong berarti tanpa batas. Isi dua yang pertama, dan turunkan jumlah entry, sebelum AI trading di mode LIVE.",
      "[Rugi harian maks. (USD)], [Risiko per order maks. (USD)] and [Spread maks. (point)] start empty, and empty means no limit. Fill in the first two, and lower the number of entries, before an AI trades in LIVE mode.",
    ],
    [
      "Batas rugi harian menghitung posisi yang dibuka lewat aplikasi ini, sejak tengah malam menurut jam broker. Posisi yang dibawa dari kemarin dihitung dengan seluruh floating-nya, seperti bila diukur dari saldo, bukan equity, tengah malam. Untung hari itu ikut dihitung: setelah untung 30 USD, batas 20 USD baru tercapai bila 50 USD hilang lagi. Ia menolak order baru; ia tidak menutup posisi yang sudah terbuka, dan order yang sudah menunggu di broker masih bisa terisi: batalkan yang tidak Anda inginkan. Bila hari itu bisa berakhir di luar batas setelah semua SL kena, dengan komisi seperti terakhir kali, slip order memperingatkan Anda, sedangkan pantauan dan tim AI tidak masuk, dan AI lain tidak bisa mengirimnya sendiri. Order AI tanpa SL, juga dari pantauan, terkirim selama batas itu masih bersisa bila semua SL kena, dan satu order saja bisa melewatinya. Hanya Anda, bukan AI, yang bisa menghapus SL atau menjauhkannya sampai rugi hari itu bisa melewati batas. Begitu risiko per order diisi, setiap order wajib punya SL, jadi tombol Sell dan Buy di chart ikut ditolak. Risiko per order dihitung dari jarak ke SL; komisi dan slippage di luar itu.",
      "The daily loss limit counts positions opened through this app, since midnight on the broker's clock. Positions carried over from the day before count with their whole floating result, as when measured from the balance at midnight, not the equity. The day's profits count too: after a gain of 30 USD, a limit of 20 USD is only reached once 50 USD are lost again. It refuses new orders; it does not close positions that are already open, and orders that already wait at the broker can still fill: cancel those that you do not want. If the day could end beyond the limit once every SL is hit, with the commission as it last was, the order slip warns you, while watches and the AI team do not enter, and other AIs can't send the order by themselves. An AI's order without SL, also that of a watch, goes out as long as something of the limit is left once every SL is hit, and a single one can go beyond the limit. Only you, not an AI, can remove an SL or move it so far away that the day's loss could pass the limit. Once a risk per order is set, every order needs an SL, so the chart's Sell and Buy buttons are refused too. The risk per order is worked out from the distance to the SL; commission and slippage come on top.",
    ],
    [
      "[Deviasi harga (point)] berlaku sejak Anda mengklik Sell atau Buy di chart, atau tombol kirim di slip: bila harga memburuk lebih dari itu sebelum order berangkat, order tidak dikirim. Sejak berangkat dari MT5, brokerlah yang menjaganya, dan tidak semua broker melakukannya. Satu point adalah satu angka di desimal terakhir harga: di emas dengan dua desimal, 500 point adalah 5,00 dalam harga.",
      "[Deviasi harga (point)] holds from your click on the chart's Sell or Buy, or on the slip's button that sends: once the price is worse by more than that before the order leaves, it is not sent. From MT5 on the broker keeps to it, and not every broker does. One point is 1 in the last decimal of the price: on gold with two decimals, 500 points are 5.00 in price.",
    ],
    [
      "Anda juga bisa membatasi jam order baru, jumlah order per jam, dan memberi jeda di sekitar berita besar. Jam dan jumlah per jam dihitung menurut jam komputer. Order yang sudah menunggu di broker tetap bisa terisi saat itu: batalkan yang tidak Anda inginkan.",
      "You can also limit the hours for new orders and the orders per hour, and set a pause around big news. The hours and the orders per hour go by the computer's clock. Orders that already wait at the broker can still fill then: cancel those that you do not want.",
    ],
    [
      "Jeda berita memakai kalender MT5. Selama kalender itu kosong, jedanya tidak dijaga, dan slip, pengaturannya, serta Otomasi mengatakan itu: buka tab Calendar di Toolbox MT5 satu kali.",
      "The news pause goes by MT5's calendar. While that is empty the pause is not kept, and the slip, the settings and Automation say so: open the Calendar tab in MT5's Toolbox once.",
    ],
    [
      "Order pending yang digeser mendekati harga diperiksa seperti order baru. Mengetatkan SL-nya dan membatalkannya selalu bisa, begitu juga menjauhkannya, kecuali rugi di SL-nya jadi melebihi batas risiko.",
      "A pending order that is moved nearer to the price is checked like a new one. Tightening its SL and cancelling it always work, and so does moving it away, unless that takes the loss at its SL above the risk limit.",
    ],
    [
      "Order bersyarat yang dijaga EA di MT5 diperiksa dengan batas yang sama. EA bekerja juga saat Zuvara tertutup, jadi ia hanya menjaga yang pasti muat di batas rugi harian, walau semua SL kena; yang lain dijaga Zuvara dan hanya terkirim selama Zuvara terbuka. Bila harga melompati levelnya, order yang SL-nya jadi terlalu mahal untuk batas itu ditolak. Begitu juga bila hari itu sudah rugi lebih dari yang direncanakan, misalnya oleh posisi tanpa SL, sehingga order itu tidak muat lagi. Jumlah order per jam dihitung Zuvara, jadi batas itu bisa terlewati oleh order bersyarat yang terpenuhi bersamaan, atau selama Zuvara tertutup.",
      "Conditional orders that the EA in MT5 keeps are checked against the same limits. The EA also works while Zuvara is closed, so it keeps only those that surely fit into the daily loss limit, even if every SL is hit; Zuvara watches the others, which are sent only while it is open. If the price jumps over the level, an order whose SL would then cost too much for that limit is refused. So is one that no longer fits because the day has lost more than planned by then, such as through a position without SL. The orders per hour are counted by Zuvara, so conditional orders that come true at the same moment, or while Zuvara is closed, can pass that limit.",
    ],
    [
      "Order di simbol yang belum diizinkan ditolak. Centang simbolnya di batas risiko, atau tekan [Izinkan simbol ini] pada peringatan yang muncul.",
      "An order on a symbol that is not allowed is refused. Tick the symbol in the risk limits, or press [Izinkan simbol ini] on the warning that appears.",
    ],
    [
      "EA punya batas sendiri di isiannya, Max lot per order dan Max open entries; 0 berarti tanpa batas. Yang lebih ketat yang berlaku.",
      "The EA has limits of its own among its inputs, Max lot per order and Max open entries; 0 means no limit. The stricter of the two applies.",
    ],
  ],
};
