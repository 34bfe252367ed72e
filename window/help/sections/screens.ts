/*
 * Gives the tour of the app's screens as one section of text pairs, Indonesian first and English
 * second. The points move from what is visible on each screen, the icon menu and the top bar,
 * through the chart screen and the handling of positions, to the remaining screens. Rules about
 * money sit among the descriptions, such as what a result includes and what a closing button takes
 * along, so the points are more than a list of places. Only the number of charts shown at once
 * comes from shared code; other figures and defaults are typed into both languages.
 */
import { MAX_CHARTS } from "../../../shared/chart-layouts.ts";
import type { WrittenSection } from "../written.ts";

/**
 * The day in the top bar starts at 00:00 WIB, which is 17:00 UTC the day before, while the daily
 * loss limit in risiko counts from the broker's midnight, so the two figures can differ. Results
 * at an SL or TP include swap but no commission: -100 with -3 swap shows as -103. Closing a 0.20
 * sell that held a 0.20 buy leaves 0.20 lots open alone, which is the number the hedge question
 * names. A position closed in two halves counts as two trades in [Report] and [Analytic]. The
 * chart point needs template literals for MAX_CHARTS.
 */
export const layar: WrittenSection = {
  id: "layar",
  title: ["Mengenal layar", "Getting to know the screens"],
  points: [
    [
      "Menu ikon di kiri membuka tiap layar; arahkan kursor untuk melihat namanya. Titik pada ikon berarti ada yang baru, misalnya alert yang terpicu. Tombol tema terang dan gelap ada di bawahnya. [Otomasi] dan [Tim Trading AI] ada di tepi kanan.",
      "The icon menu on the left opens each screen; point at an icon to see its name. A dot on an icon means something new, such as an alert that fired. The switch between the light and dark theme is at its foot. [Otomasi] and [Tim Trading AI] are at the right edge.",
    ],
    [
      "Bilah atas menunjukkan akun aktif, status EA, mode simulasi atau LIVE, serta profit yang sudah ditutup hari ini dan minggu ini. Hari dihitung sejak 00.00 WIB, minggu sejak Senin.",
      "The top bar shows the active account, the EA's status, simulation or LIVE, and the profit closed today and this week. The day counts from 00:00 WIB (UTC+7), the week from Monday.",
    ],
    [
      "[Ringkasan] memperlihatkan akun sekilas: equity, margin, posisi, order pending, dan kejadian terakhir. Untuk akun yang bukan USD, angka ditulis dalam mata uang akun, disertai nilai USD menurut kurs broker.",
      "[Ringkasan] shows the account at a glance: equity, margin, positions, pending orders and the latest events. For an account in another currency than USD, figures are in the account's currency, with their USD value at the broker's rate.",
    ],
    [
      "[Pasar] adalah layar chart. Panel di kanannya, yang dibuka dengan tombol [Buka panel analisis] di ujung kanan atas, punya tab [Posisi], [Analisis] (arah pasar dan zona entry), [Berita], [Data], dan [Watchlist]. Berita besar juga ditandai di chart; arahkan kursor ke tandanya untuk melihat rinciannya.",
      "[Pasar] is the chart screen. The panel on its right, opened by the button [Buka panel analisis] at the far top right, has the tabs [Posisi], [Analisis] (market direction and entry zones), [Berita], [Data] and [Watchlist]. Big news is marked on the chart too; point at a mark for its details.",
    ],
    [
      "Klik nama simbol untuk menggantinya. Mulai dua huruf, pencarian mencakup semua simbol broker, juga yang belum ada di Market Watch.",
      "Click the symbol's name to change it. From two letters on, the search covers all of the broker's symbols, also those that are not in Market Watch.",
    ],
    [
      "Tab [Posisi] bisa disaring menurut untung atau rugi, Buy atau Sell, dan satu atau semua simbol. Urutan bawaannya [P/L tertinggi dulu], dan order pending punya daftar sendiri. Meter empat tingkat menunjukkan besar floating dibanding saldo.",
      "The [Posisi] tab can be filtered by profit or loss, Buy or Sell, and one symbol or all. Its default order is [P/L tertinggi dulu], and pending orders have a list of their own. A four-step meter shows how large a floating result is against the balance.",
    ],
    [
      "[Jika semua SL kena] dan [Jika semua TP kena] menjumlahkan hasil posisi yang tampil. Seperti hasil di setiap SL dan TP, di chart dan di slip, swap yang sudah dikenakan ikut dihitung; swap malam-malam berikutnya dan komisi tidak. Posisi tanpa SL tidak ikut dihitung, padahal ruginya tidak terbatas.",
      "[Jika semua SL kena] and [Jika semua TP kena] add up the positions shown. As in every result at an SL or TP, on the chart and in slips, the swap charged so far is counted; that of the nights to come and the commission are not. A position without an SL is not counted, although its loss has no limit.",
    ],
    [
      "Tanda silang pada sebuah posisi, di Toolbox [TAKE CUAN] atau [TUTUP], menutup posisi itu saja. [TAKE CUAN] tidak menutup posisi yang saat akan ditutup sudah tidak untung. [TAKE CUANS] menutup semua posisi untung yang tampil, [TUTUP SEMUA] semua yang tampil. Keduanya mengikuti filter, dan melewati posisi bergembok yang hanya bisa dilihat. Hasil posisi sudah termasuk swap, tetapi belum komisi: untung yang kecil bisa menjadi rugi setelah ditutup.",
      "The cross of a position, in the Toolbox [TAKE CUAN] (take the profit) or [TUTUP], closes that one alone. [TAKE CUAN] leaves open what is no longer in profit as it is to close. [TAKE CUANS] closes every profitable position shown, [TUTUP SEMUA] every position shown. Both follow the filters, and skip padlocked positions, which are view only. A position's result includes its swap, but not the commission: a small profit can turn out a loss once it is closed.",
    ],
    [
      "Kalau yang ditutup menahan posisi di sisi sebaliknya (hedge), pertanyaannya dan kuitansinya menyebut berapa lot yang lalu terbuka sendirian, dan apakah tanpa SL.",
      "Where what you close was holding a position on the other side (a hedge), the question and the receipt say how many lots then stand open by themselves, and whether without a stop loss.",
    ],
    [
      "Menutup dari chart atau dari daftar selalu bertanya dulu, kecuali Anda menyalakan salah satu dari tiga sakelar di [Pengaturan > Order dan risiko > Eksekusi cepat]. Bawaannya ketiganya mati, dan setiap akun punya sakelarnya sendiri.",
      "Closing from the chart or from a list always asks first, unless you turn on one of the three switches in [Pengaturan > Order dan risiko > Eksekusi cepat]. All three are off by default, and each account has its own.",
    ],
    [
      "Setelah posisi ditutup, kuitansi kecil menunjukkan hasilnya, disertai suara. Suaranya bisa dimatikan di [Pengaturan > Notifikasi].",
      "After a close, a small receipt shows the result, with a sound. The sound can be switched off in [Pengaturan > Notifikasi].",
    ],
    [
      "[Toolbox] adalah tabel posisi dan order pending bergaya klasik. Seperti [Terminal AI], ia bisa ditempel di bawah, kiri, atau kanan chart, atau dibuat melayang, lewat menu di judulnya.",
      "The [Toolbox] is a classic table of positions and pending orders. Like the [Terminal AI], it can be docked below, left or right of the chart, or float; use the menu in its title.",
    ],
    [
      `[Tata letak chart] menampilkan sampai ${MAX_CHARTS} chart sekaligus; tarik pembatasnya untuk mengubah ukuran. [Sinkron] menyamakan simbol, timeframe, waktu, garis kursor, atau gambar antar chart, dan [Workspace] menyimpan susunannya dengan sebuah nama.`,
      `[Tata letak chart] shows up to ${MAX_CHARTS} charts at once; drag the dividers to resize them. [Sinkron] keeps symbol, timeframe, time, crosshair or drawings the same across charts, and [Workspace] saves the arrangement under a name.`,
    ],
    [
      "[Kalender ekonomi] memuat jadwal berita dari MT5. [Bagikan] menjadikannya gambar atau teks untuk grup chat.",
      "[Kalender ekonomi] lists the releases that MT5 knows. [Bagikan] turns them into a picture or a text for a chat group.",
    ],
    [
      "[Order] adalah form order, [Alert] memuat semua alert, dan [Jurnal] catatan Anda. [Report] membuat laporan HTML, dan [Analytic] merinci kinerja trading Anda. Di keduanya tiap penutupan dihitung satu trade, juga bila hanya sebagian posisi yang ditutup.",
      "[Order] is the order form, [Alert] holds all alerts, and [Jurnal] your notes. [Report] makes HTML reports, and [Analytic] breaks down your trading performance. Both count every close as a trade, even when only part of a position was closed.",
    ],
  ],
};
