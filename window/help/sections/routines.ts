/*
 * Explains routines, the chart and screen preparations that a user records or builds and then
 * plays by hand or on a schedule. It is one section object of Indonesian and English text pairs,
 * with an intro for the idea and points that go from making a routine to playing, AI requests and
 * scheduling. The two maximums are imported from the shared routines module and placed into the
 * last point, so the help follows when those constants change. The waiting time of 30 minutes and
 * the shortcut keys are typed into the sentences and have to be kept up by hand in both languages.
 */
import { MAX_ROUTINE_STEPS, MAX_ROUTINES } from "../../../shared/routines.ts";
import type { WrittenSection } from "../written.ts";

/**
 * The third point refers to [Minta AI di Terminal] "below", so the point that explains it has to
 * stay further down. Together they draw the line that matters most here: a routine has no order
 * step of its own, yet its closing AI request can lead to orders. A request written by an AI is
 * therefore shown at the first play and again per account once real money is used, and the
 * schedule waits for that. A chart routine due at 08:00 waits until 08:30 at the latest for its
 * account to be on screen and the app to be free.
 */
export const rutinitas: WrittenSection = {
  id: "rutinitas",
  title: ["Rutinitas: persiapan yang diputar dengan satu klik", "Routines: a preparation played with one click"],
  intro: [
    "Rutinitas adalah urutan langkah yang Anda ulang tiap hari, misalnya membuka XAUUSD H4, memasang EMA, lalu membuka kalender. Kelola di [Otomasi > Rutinitas].",
    "A routine is a series of steps that you repeat every day, such as opening XAUUSD H4, adding an EMA, then opening the calendar. Manage them in [Otomasi > Rutinitas].",
  ],
  points: [
    [
      "Tekan [Rutinitas baru], lalu susun dengan [Tambah langkah] atau [Ambil dari chart terakhir].",
      "Press [Rutinitas baru], then build it with [Tambah langkah] or [Ambil dari chart terakhir].",
    ],
    [
      "Lebih cepat: tekan [Rekam] (Ctrl+Shift+M, di Mac Cmd+Shift+M), kerjakan persiapan Anda seperti biasa, lalu tekan [Selesai].",
      "Quicker: press [Rekam] (Ctrl+Shift+M, on a Mac Cmd+Shift+M), prepare as you always do, then press [Selesai].",
    ],
    [
      "Tidak ada langkah untuk order, perubahan posisi, atau batas risiko. Permintaan ke AI bisa berujung ke sana: lihat [Minta AI di Terminal] di bawah.",
      "There are no steps for orders, changes to positions, or risk limits. A request to the AI can lead to them: see [Minta AI di Terminal] below.",
    ],
    [
      "Tekan [Putar] di daftar. Dengan [Sematkan], rutinitas juga bisa diputar dari tombol [Rutinitas] di atas chart.",
      "Press [Putar] in the list. With [Sematkan], a routine can also be played from the [Rutinitas] button above the chart.",
    ],
    [
      "Selama diputar, sebuah bilah menunjukkan langkahnya. [Hentikan] berhenti setelah langkah itu. Bila Anda memutarnya dari tombol di atas chart, [Kembalikan] lalu memulihkan chart seperti sebelumnya, tetapi bukan temanya. Langkah yang gagal menghentikan rutinitas dan menyebut sebabnya.",
      "While it plays, a bar shows the step. [Hentikan] stops after that step. If you played it from the button above the chart, [Kembalikan] then restores the chart as it was, but not the theme. A step that fails stops the routine and says why.",
    ],
    [
      "Dengan [Pakai simbol yang sedang dibuka], satu rutinitas berlaku untuk simbol apa pun.",
      "With [Pakai simbol yang sedang dibuka], one routine serves any symbol.",
    ],
    [
      "Aturan yang Anda tulis di rutinitas dibaca AI sebagai daftar periksa sebelum mengusulkan entry. Langkah terakhir boleh [Minta AI di Terminal]; AI itu lalu bekerja dengan izinnya yang biasa, termasuk untuk order. Permintaan yang ditulis AI ditunjukkan dulu saat Anda pertama kali memutarnya, dan sekali lagi di setiap akun begitu ordernya memakai uang asli. Sebelum itu, jadwalnya tidak memutarnya di sana.",
      "Rules that you write into a routine are read by the AI as a checklist before it proposes an entry. The last step may be [Minta AI di Terminal]; that AI then works with its usual rights, orders included. A request that an AI wrote is shown to you first when you first play it, and once more on each account as soon as its orders use real money. Until then its schedule does not play it there.",
    ],
    [
      "Jadwalnya bisa [Sekali], [Berulang], [Sesi pasar], atau [Candle tutup], dalam zona waktu pilihan Anda. Jadwal tampil di [Tugas terjadwal] dan hanya berjalan selama aplikasi terbuka, juga saat ZUV terkunci PIN. Rutinitas yang mengatur chart atau layar menunggu sampai akun jadwalnya tampil di layar dan Anda, atau AI lain, selesai memakai aplikasi, paling lama 30 menit. Yang dibuat atau diubah AI dilewati selama terkunci, kecuali yang hanya meminta AI di Terminal.",
      "Its schedule can be [Sekali], [Berulang], [Sesi pasar] or [Candle tutup], in a time zone of your choice. Schedules are listed under [Tugas terjadwal] and run only while the app is open, also while ZUV is locked with a PIN. A routine that sets up charts or screens waits until the account of its schedule is on the screen and you, or another AI, have finished using the app, for 30 minutes at most. Those that an AI made or changed are left out while it is locked, unless they only ask the AI in the Terminal.",
    ],
    [
      `Anda bisa menyimpan ${MAX_ROUTINES} rutinitas, masing-masing sampai ${MAX_ROUTINE_STEPS} langkah.`,
      `You can keep ${MAX_ROUTINES} routines of up to ${MAX_ROUTINE_STEPS} steps each.`,
    ],
  ],
};
