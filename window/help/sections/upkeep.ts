/*
 * Holds five sections of the bilingual user guide as plain data: what notifies the user, how to
 * update, how to move the data, what to do when something fails, and which parts act without the
 * user. Each text is a pair, Indonesian first and English second, and inLanguage in written.ts
 * later takes one side of it and puts names in square brackets through the window's translation
 * tables. The objects are built once, when the module loads, and the sections share no state
 * beyond the port number that one question quotes. A changed fact therefore has to be written
 * twice, once in each half of its pair.
 */
import { FIRST_SETTINGS } from "../../../shared/defaults.ts";
import type { WrittenSection } from "../written.ts";

/**
 * Taken from the shared defaults, so the question about a busy port follows when the default
 * changes, in both languages at once. It is read a single time as the module loads, and the number
 * is already part of the finished string before inLanguage sees it. It is the port of the first
 * settings, not one looked up while the guide is open. Other figures in these sections, such as
 * the 5 seconds between tries in the same answer, are typed out as words or digits and don't
 * follow any constant.
 */
const { bridgePort } = FIRST_SETTINGS;

/**
 * The bracketed path shows how names are rendered. "[Pengaturan > Notifikasi]" is matched as a
 * whole, split at " > " into "Pengaturan" and "Notifikasi", each part is translated by itself, and
 * the parts are joined again inside curly quotes. That is why the English half keeps the
 * Indonesian words: they are what the lookup starts from, and an English word there would not be
 * the key. The spaces around ">" belong to the separator, so without them the path would be looked
 * up as one name. The minute and the half hour are plain words in both halves, to be changed
 * together with the behaviour they describe.
 */
export const notifikasi: WrittenSection = {
  id: "notifikasi",
  title: ["Notifikasi", "Notifications"],
  points: [
    [
      "Notifikasi desktop muncul saat alert terpicu, saat posisi kena SL, TP, atau stop out, dan saat EA, atau MT5 dari brokernya, terputus lebih dari satu menit.",
      "A desktop notification appears when an alert fires, when a position hits its SL, its TP or a stop out, and when the EA has been disconnected, or MT5 has lost its broker, for more than a minute.",
    ],
    [
      "Pantauan dan tim juga memberi tahu saat order terkirim, ditolak, atau menunggu keputusan Anda. Penolakan yang sama dari satu pantauan hanya diberitahukan sekali dalam setengah jam.",
      "Watches and the team also tell you when an order was sent, was refused, or waits for your decision. The same refusal of one watch is told only once in half an hour.",
    ],
    ["Klik notifikasi untuk membuka layar yang terkait.", "Click a notification to open the screen it is about."],
    ["Matikan di [Pengaturan > Notifikasi].", "Switch them off in [Pengaturan > Notifikasi]."],
  ],
};

/**
 * The advice to replace the whole application folder holds only as long as settings, journal and
 * history are stored outside it. If any of them moved inside, following this text would delete
 * them, so such a change has to reach this section too. The same goes for the statement that the
 * app announces a version but doesn't install it. A bracketed name without " > ", such as [Lokasi
 * rilis], goes through the same split as a path, gives a list of one name, and comes out as that
 * one translated name in quotes.
 */
export const versi: WrittenSection = {
  id: "versi",
  title: ["Versi baru", "New versions"],
  points: [
    ["Versi yang Anda pakai tertulis di [Pengaturan > Aplikasi].", "Your version is shown in [Pengaturan > Aplikasi]."],
    [
      "Bila Anda diberi alamat atau folder rilis, isikan di [Lokasi rilis]. Aplikasi lalu memberi tahu saat ada versi baru, tetapi tidak pernah memasangnya sendiri.",
      "If you were given an address or a folder for releases, enter it under [Lokasi rilis]. The app then announces a newer version, but never installs it by itself.",
    ],
    [
      "Untuk memperbarui, tutup aplikasi, ganti foldernya dengan yang baru, lalu mulai lagi seperti sebelumnya. Pengaturan, jurnal, dan riwayat tetap ada, karena tersimpan terpisah di [Folder data].",
      "To update, quit the app, replace its folder with the new one, and start it again as before. Settings, journal and history stay, since they are kept apart in the [Folder data].",
    ],
  ],
};

/**
 * The order of actions inside these paragraphs matters and should survive rewording. Quitting
 * comes before copying, because a copy of a running app may lack the newest notes, and the app at
 * the destination is quit before the folder is replaced, because it would overwrite the copy. For
 * an old copy, Algo Trading goes off before ZUV is opened. Say an order was cancelled on Tuesday
 * and Monday's copy is put back: the order is waiting again, and with the price at its level it
 * could be sent at once, before the user reaches [Otomasi] to cancel it.
 */
export const salinan: WrittenSection = {
  id: "salinan",
  title: ["Salinan data dan pindah komputer", "Keeping a copy and moving to another computer"],
  points: [
    [
      "Tutup aplikasi dulu, lalu salin seluruh [Folder data]; tempatnya tertulis di [Pengaturan > Aplikasi]. Salinan yang dibuat selagi aplikasi berjalan bisa kehilangan catatan terbaru. Sebelum salinan itu ditaruh di komputer lain atau dikembalikan, tutup juga aplikasi di sana, lalu ganti seluruh foldernya: aplikasi yang masih berjalan menimpa salinan itu. Di komputer lain, API key perlu diisi lagi.",
      "Quit the app first, then copy the whole [Folder data]; [Pengaturan > Aplikasi] shows where it is. A copy made while the app runs may lack the newest notes. Before you put the copy on another computer, or back, quit the app there as well, then replace the whole folder: an app that still runs overwrites the copy. On another computer, API keys have to be entered again.",
    ],
    [
      "Order bersyarat, stop otomatis, target grid, dan alert EA juga tersimpan di EA pada MT5 lama, yang terus mengirim dan menutup selama MT5 itu berjalan. Batalkan order bersyarat sebelum pindah, lalu pasang lagi di sana: ZUV tidak memberikan order itu ke MT5 baru selama yang lama masih bisa mengirimnya.",
      "Conditional orders, automatic stops, grid targets and EA alerts are also kept by the EA in the old MT5, which goes on sending and closing while that MT5 runs. Cancel conditional orders before you move, and set them again there: ZUV doesn't give them to the new MT5 while the old one can still send them.",
    ],
    [
      "Salinan lama yang dikembalikan juga membawa kembali mode saat itu, simulasi atau LIVE, batas risiko saat itu, dan yang sudah Anda batalkan sejak itu, dan tidak mengenal [Jeda order AI] yang Anda tekan sejak itu. Order bersyarat di antaranya bisa terkirim begitu ZUV dibuka, bila harga sudah di levelnya. Matikan dulu Algo Trading di MT5, buka ZUV, lalu batalkan di [Otomasi] yang tidak Anda inginkan lagi.",
      "An old copy that is put back also brings back its mode, simulation or LIVE, its risk limits, and what you have cancelled since, and doesn't know of a [Jeda order AI] that you have pressed since. A conditional order among it can be sent as soon as ZUV opens, if the price is at its level by then. Switch off Algo Trading in MT5 first, open ZUV, and cancel in [Otomasi] what you no longer want.",
    ],
    [
      "Alert, jadwal, dan pantauan di salinan lama tidak tahu apa yang sudah mereka kirim sejak itu. Bila MT5 punya order Pantau atau Tim Trading AI yang tidak dikenal salinan itu, ZUV menjeda order AI begitu akunnya terhubung, dan menyebut posisi yang tidak dijaga lagi. Periksa yang masih aktif, lalu tekan [Lanjutkan order AI]. Di MT5 lain, misalnya di komputer baru, ZUV tidak bisa mengenalinya: pakai salinan terbaru di sana.",
      "Alerts, schedules and watches of an old copy don't know what they have sent since. If MT5 has orders of the watches or the AI Trading Team that the copy doesn't know, ZUV pauses AI orders as soon as their account connects, and names the positions that are no longer looked after. Check what is still active, then press [Lanjutkan order AI]. In another MT5, such as on a new computer, ZUV can't recognise this: use the newest copy there.",
    ],
  ],
};

/**
 * Entries nest two levels deep: the outer pair is question and answer, and each of those is again
 * Indonesian and English. Swapping the levels still type-checks, since all four are strings, but
 * would show a translation as the answer. Curly quotes typed by hand, as around “Disconnected”,
 * mark words that stay the same in both languages, while square brackets mark names that get
 * translated; once rendered, both look alike. In the last answer, checking positions comes before
 * trying again, because the unanswered order may already be in the market and a repeat would open
 * a second one.
 */
export const masalah: WrittenSection = {
  id: "masalah",
  title: ["Masalah umum", "Common problems"],
  qa: [
    [
      ["Statusnya tetap “Disconnected” atau [Menunggu EA].", "The status stays on “Disconnected” or [Menunggu EA]."],
      [
        "Pastikan MT5 terbuka dan sudah login, EA ZUV terpasang di sebuah chart, dan 127.0.0.1 ada di daftar alamat di Tools > Options > Experts. Setelah mengubah daftar itu, pasang ulang EA-nya.",
        "Check that MT5 is open and logged in, that the ZUV EA is on a chart, and that 127.0.0.1 is in the list of addresses in Tools > Options > Experts. After changing that list, attach the EA again.",
      ],
    ],
    [
      [`Port ${bridgePort} sedang dipakai program lain.`, `Port ${bridgePort} is in use by another program.`],
      [
        "EA menghubungi aplikasi lewat port itu. Tutup program yang memakainya; aplikasi mencoba lagi tiap 5 detik dan tersambung sendiri.",
        "The EA reaches the app through that port. Close the program that holds it; the app tries again every 5 seconds and connects by itself.",
      ],
    ],
    [
      ["Kalender ekonomi kosong.", "The economic calendar is empty."],
      [
        "Buka tab Calendar di Toolbox MT5 dan tunggu datanya terunduh. Bila EA Anda belum mendukung kalender, pasang EA terbaru.",
        "Open the Calendar tab in MT5's Toolbox and wait for its data. If your EA has no calendar support, install the newest EA.",
      ],
    ],
    [
      [
        "AI Chat bilang kredit habis atau key tidak valid.",
        "AI Chat says the credit is used up or the key is invalid.",
      ],
      [
        "Isi ulang kredit di console.anthropic.com. Untuk key yang tidak valid, buat key baru di sana, tekan [Hapus key] di [Pengaturan > AI > AI Chat], lalu tempel yang baru di panel AI Chat.",
        "Add credit at console.anthropic.com. For an invalid key, create a new one there, press [Hapus key] in [Pengaturan > AI > AI Chat], and paste the new one into the AI Chat panel.",
      ],
    ],
    [
      ["Order saya ditolak.", "My order was refused."],
      [
        "Pesannya menyebut sebabnya. Yang paling sering: lot di atas batas, simbol belum diizinkan, SL terlalu dekat, pasar tutup, margin kurang, atau tombol Algo Trading di MT5 mati.",
        "The message says why. Most often: the lot is above your limit, the symbol is not allowed, the SL is too close, the market is closed, margin is short, or MT5's Algo Trading button is off.",
      ],
    ],
    [
      ["Order saya belum pasti terkirim.", "It is unsure whether my order was sent."],
      [
        "MT5 tidak menjawab, jadi order itu mungkin sudah masuk. Aplikasi tidak pernah mengirimnya ulang. Periksa posisi dan order pending Anda sebelum mencoba lagi.",
        "MT5 did not answer, so the order may have gone through. The app never sends it a second time. Check your positions and pending orders before you try again.",
      ],
    ],
  ],
};

/**
 * Several paragraphs list exceptions and depend on one another, so a new way to send or close an
 * order has to be weighed against more than one. For instance, the pause stops AI orders, yet
 * another paragraph says that the EA still moves automatic stops and closes grids during it; the
 * PIN, too, lets some AI actions through. Leaving one out would make the others promise too much.
 * Indonesian suffixes stand outside the brackets, as in "[Target total]-nya", so that only "Target
 * total" is looked up and the ending is kept behind the closing quote. Labels used twice, such as
 * [Saya tinjau di slip], must be spelled alike.
 */
export const keamanan: WrittenSection = {
  id: "keamanan",
  title: ["Keamanan", "Safety"],
  points: [
    [
      "Order lewat slip baru berangkat setelah dikonfirmasi. Slip hanya berlaku sekali dan hanya sampai hitung mundurnya habis.",
      "An order on a slip leaves only once it is confirmed. A slip works once, and only until its countdown ends.",
    ],
    [
      "Di mode LIVE, ini bisa mengirim order tanpa Anda menyetujui slip: Sell dan Buy di mode One-click atau Beast; AI di Terminal, kecuali Anda memilih [Saya tinjau di slip]; AI luar; AI yang boleh menekan [Tombol order]; order bersyarat; tim di mode [Otomatis]; dan pantauan dengan [Entry otomatis].",
      "In LIVE mode, these can send an order without your yes on a slip: Sell and Buy in One-click or Beast mode; the AI in the Terminal, unless you choose [Saya tinjau di slip]; an outside AI; an AI that may press the [Tombol order]; conditional orders; the team in [Otomatis] mode; and a watch with [Entry otomatis].",
    ],
    [
      "Semuanya tetap diperiksa batas risiko di aplikasi, lalu batas EA sendiri. Yang berjalan tanpa Anda bisa dilihat dan dihentikan di [Otomasi] dan [Tim Trading AI].",
      "All of them are still checked by the app's risk limits, and then by the EA's own. What runs without you can be seen and stopped in [Otomasi] and [Tim Trading AI].",
    ],
    [
      "Menutup aplikasi tidak menghentikan semuanya: order pending tetap di broker, dan order bersyarat yang dijaga EA di MT5 masih bisa terkirim. EA juga tetap menggeser stop otomatis yang dipasang AI dan menutup grid yang mencapai [Target total]-nya, bahkan selama order AI dijeda. Batalkan dulu yang tidak Anda inginkan.",
      "Closing the app does not stop everything: pending orders stay at the broker, and conditional orders guarded by the EA in MT5 can still be sent. The EA also goes on moving automatic stops that an AI set and closing a grid that reaches its [Target total], even while AI orders are paused. Cancel first what you do not want.",
    ],
    [
      "[Rencana trade] yang ditulis AI di [Otomasi] hanya catatan: ZUV tidak mengirim, membatalkan, atau menutup apa pun karenanya. Supaya entry terjadi sendiri, minta AI luar atau AI di Terminal memasang order bersyarat. AI Chat tidak bisa memasangnya, begitu juga AI di Terminal bila Anda memilih [Saya tinjau di slip].",
      "A trade plan that an AI writes under [Rencana trade] in [Otomasi] is only a note: ZUV sends, cancels and closes nothing because of it. For an entry that happens by itself, ask an outside AI or the AI in the Terminal for a conditional order. AI Chat cannot set one, nor can the AI in the Terminal if you chose [Saya tinjau di slip].",
    ],
    [
      "[Otomasi] menyebut berapa stop otomatis (break-even atau trailing) dan target grid yang dijaga EA. Stop otomatis hanya merapat ke harga, dan berakhir bersama posisinya atau saat Anda menghapusnya: klik [otomatis] di samping SL posisi itu. Hapus stop otomatisnya dulu sebelum melonggarkan atau menghapus SL di MT5; kalau tidak, EA mengembalikan SL itu. Selama MT5 login ke akun lain, stop otomatis dan target grid tidak berjalan; setelah MT5 kembali, keduanya baru berjalan lagi bila ZUV terbuka. ZUV lalu memasangnya lagi, atau memberi tahu apa yang hilang bila MT5 pindah akun dan kembali selama ZUV tertutup.",
      "[Otomasi] tells how many automatic stops (break-even or trailing) and grid targets the EA keeps. An automatic stop only moves towards the price, and ends with its position or when you remove it: click [otomatis] beside that position's SL. Remove the automatic stop before you loosen or delete the SL in MT5, or the EA puts that SL back. While MT5 is logged in to another account, automatic stops and grid targets do not work; once it is back, they work again only when ZUV is open. ZUV then sets them again, or tells you what is lost if MT5 left the account and came back while ZUV was closed.",
    ],
    [
      "Bila ragu, tekan [Jeda order AI] di [Pengaturan > AI]. Order dari semua AI berhenti seketika, di semua akun, termasuk dari tim, pantauan, dan order bersyarat. AI juga tidak bisa lagi menutup posisi. Posisi yang terbuka tidak ditutup, order yang sudah menunggu di broker masih bisa terisi, dan klik Anda sendiri tetap berjalan.",
      "When in doubt, press [Jeda order AI] in [Pengaturan > AI]. Orders from every AI stop at once, on all accounts, the team's, the watches' and conditional orders included. An AI can no longer close a position either. Open positions are not closed, orders that already wait at the broker can still fill, and your own clicks still work.",
    ],
    [
      "Bawaannya aplikasi, dan AI di dalamnya, juga boleh menutup dan mengubah posisi manual dan milik EA lain. Matikan [Kelola juga entry manual dan milik EA lain] di [Pengaturan > Order dan risiko] supaya ia hanya menyentuh yang dibukanya sendiri. Stop otomatis yang sudah dipasang pada posisi lain tetap berjalan sampai Anda menghapusnya.",
      "By default the app, and an AI in it, may also close and change positions opened by hand or by another EA. Switch off [Kelola juga entry manual dan milik EA lain] in [Pengaturan > Order dan risiko] to have it touch only what it opened itself. An automatic stop that was already set on another position goes on until you remove it.",
    ],
    [
      "PIN di [Pengaturan > Keamanan] mengunci jendela saat Anda pergi. Otomasi tetap berjalan di belakangnya, dan bawaannya order AI juga. [Ditahan sampai dibuka] menahan order AI yang baru, dan AI tidak bisa melonggarkan atau menghapus stop. AI tetap bisa menutup posisi, membatalkan order, mengubah TP, dan merapatkan stop, dan order bersyarat yang sudah menunggu tetap dikirim. Selama jendela terbuka, batas risiko hanya ikut dijaga PIN bila [Minta PIN lagi untuk] dinyalakan.",
      "A PIN, set in [Pengaturan > Keamanan], locks the window while you are away. Automations go on behind it, and by default so do AI orders. [Ditahan sampai dibuka] holds new orders by AI, and keeps an AI from loosening or removing stops. An AI can still close positions, cancel orders, change take profits and tighten stops, and conditional orders that already wait are still sent. While the window is unlocked, the PIN guards the risk limits only with [Minta PIN lagi untuk] switched on.",
    ],
    [
      "Jangan pernah memberikan API key, token, atau kata sandi MT5 Anda kepada siapa pun, dan jangan menuliskannya di percakapan dengan AI.",
      "Never give anyone your API key, a token or your MT5 password, and never write them into a conversation with an AI.",
    ],
  ],
};
