/*
 * Explains to the user how several AIs handle one trading case, from the first plan to the graded
 * review, and what the user still controls. The points follow the life of a case: starting it,
 * planning and approval, sending the order, guarding the position, then scheduling, limits and the
 * summary. The questions after them cover quota, failures, closing the app and the risk manager's
 * approval. One number, how many cases may run at once, is read from TEAM_DEFAULT at load. The
 * rest is fixed bilingual text, so a change in the team's behaviour has to be carried over here by
 * hand.
 */
import { TEAM_DEFAULT } from "../../../shared/settings.ts";
import type { WrittenSection } from "../written.ts";

/**
 * Role names in brackets are labels, so the English half also says [Analis] or [Penjaga posisi]
 * and explains each by its duty. The running limit is worded "by default" because it quotes the
 * default, which keeps the sentence true for a user who chose another value. That [Otomatis] is
 * the default mode is typed by hand, however, and needs editing in both languages if it changes.
 * The takeover point has an exception that is easy to lose: moving the SL of one position ends the
 * team's care for the whole case, yet a planned break-even or trailing stop still applies.
 */
export const tim: WrittenSection = {
  id: "tim",
  title: ["Tim Trading AI: beberapa AI mengerjakan satu peluang", "AI Trading Team: several AIs work on one case"],
  intro: [
    "Di layar [Tim Trading AI], beberapa AI dengan tugas terpisah mengerjakan satu peluang, dari analisa sampai ulasan, dan Anda melihat tiap langkahnya. Tim memakai Claude Code, yang harus sudah terpasang dan login di komputer ini.",
    "On the [Tim Trading AI] screen, several AIs with separate duties work on one case, from analysis to review, and you see every step. The team uses Claude Code, which must be installed and signed in on this computer.",
  ],
  points: [
    [
      "Untuk pertama kali, tekan [Coba dalam simulasi]: tidak ada order yang dikirim. [Peluang baru] bisa mengirim order di mode LIVE. Pilih simbol, dan tulis apa yang dicari.",
      "The first time, press [Coba dalam simulasi]: no order is sent. [Peluang baru] can send orders in LIVE mode. Choose a symbol, and write what to look for.",
    ],
    [
      "[Analis] menulis rencana. [Penentang], bila dinyalakan, mencari kelemahannya. [Manajer risiko] menyetujui, mengecilkan lot, atau menolak. Setelah selesai, [Reviewer] menilai tiap peran.",
      "The [Analis] writes a plan. The [Penentang], if switched on, looks for its weaknesses. The [Manajer risiko] approves, reduces the lot or refuses. When it is over, the [Reviewer] grades each role.",
    ],
    [
      "Order dikirim aplikasi, bukan AI, persis seperti rencana yang disetujui dan selalu dengan stop loss.",
      "The app, not an AI, sends the order, exactly as approved and always with a stop loss.",
    ],
    [
      "Di mode [Otomatis] (bawaan) order berangkat begitu disetujui, tanpa slip. Di mode [Penasihat] tim berhenti sampai Anda menekan [Eksekusi]; peluang yang berjalan dan terjadwal saat Anda beralih ke sana ikut berhenti. Bila kata-kata permintaan terbaca tidak menginginkan order, misalnya “hanya analisa”, formulirnya memilih [Penasihat]. Tidak semua kata-kata dikenali, dan yang berlaku adalah mode di formulir: lihat dulu sebelum memulai.",
      "In [Otomatis] mode (the default) the order leaves as soon as it is approved, without a slip. In [Penasihat] mode the team stops until you press [Eksekusi]; so do the cases that run or are scheduled when you switch to it. Where the words of a request read as wanting no order, such as “analysis only”, the form chooses [Penasihat]. Not all wordings are known, and the mode in the form is what counts: look at it before you start.",
    ],
    [
      "[Penjaga posisi] dipanggil saat harga mendekati stop atau berita besar sudah dekat. Ia bisa menahan, merapatkan stop, atau menutup posisi, tetapi tidak pernah melebarkan stop.",
      "The [Penjaga posisi] is called when the price nears the stop or big news is close. It can hold, tighten the stop or close the position, but never widens the stop.",
    ],
    [
      "Peluang juga bisa dijadwalkan, atau dibuka oleh alert yang mencentang [Buka peluang Tim Trading AI].",
      "A case can also be scheduled, or opened by an alert with [Buka peluang Tim Trading AI] ticked.",
    ],
    [
      `Tiap simbol hanya punya satu peluang yang berjalan, dan bawaannya paling banyak ${TEAM_DEFAULT.maxRunning} peluang berjalan sekaligus.`,
      `Each symbol has only one running case, and by default at most ${TEAM_DEFAULT.maxRunning} cases run at once.`,
    ],
    [
      "Bila Anda atau AI lain mengubah order tim, atau SL atau TP posisinya, seluruh peluang itu dianggap diambil alih dan tim berhenti menjaganya. Break-even dan trailing stop dalam rencananya tetap berlaku.",
      "If you or another AI change an order of the team, or the SL or TP of one of its positions, the whole case is taken over, and the team stops looking after it. A break-even or trailing stop in its plan still applies.",
    ],
    [
      "Di akun real, peluang berjalan sebagai simulasi sampai Anda mengizinkan akun itu di [Pengaturan > AI > Tim Trading AI]. Model tiap peran dan batas harian tim juga diatur di sana.",
      "On a real account, cases run as simulations until you allow that account in [Pengaturan > AI > Tim Trading AI]. Each role's model and the team's daily limits are set there too.",
    ],
    [
      "[Rapor tim] merangkum 30 hari terakhir: peluang, order, penolakan, hasil, dan penilaian tiap peran.",
      "[Rapor tim] sums up the last 30 days: cases, orders, refusals, results, and each role's grades.",
    ],
  ],
  qa: [
    [
      ["Apakah tim memakai kuota Claude saya?", "Does the team use my Claude quota?"],
      [
        "Ya, tiap giliran peran memakai kuota langganan Anda, atau penyedia lain bila Anda memilihnya. Pemakaiannya tampil di samping tiap peluang.",
        "Yes, each role's turn uses your subscription's quota, or another provider if you chose one. The usage is shown beside each case.",
      ],
    ],
    [
      ["Kenapa peluang saya gagal?", "Why did my case fail?"],
      [
        "Sebabnya tertulis di peluang itu, dan [Lihat sesi] membuka rinciannya. Yang umum: Claude Code belum terpasang atau belum login, kuota habis, atau order ditolak.",
        "The case says why, and [Lihat sesi] opens the details. Common reasons: Claude Code is not installed or not signed in, the quota is used up, or the order was refused.",
      ],
    ],
    [
      ["Bagaimana bila aplikasi ditutup saat tim bekerja?", "What if the app closes while the team works?"],
      [
        "Peluang yang belum sampai ke order tidak dilanjutkan. Order dan posisi yang sudah ada tetap di broker dengan SL dan TP-nya, dan diikuti lagi saat aplikasi dibuka.",
        "A case that has not reached its order is not continued. Orders and positions that exist stay at the broker with their SL and TP, and are followed again when the app opens.",
      ],
    ],
    [
      ["Bisakah manajer risiko dilewati?", "Can the risk manager be bypassed?"],
      [
        "Tidak. Aplikasi tidak mengirim order tim tanpa persetujuannya.",
        "No. The app sends no order of the team without its approval.",
      ],
    ],
  ],
  note: [
    "Tim adalah alat bantu, bukan jaminan untung. Batas risiko Anda selalu berlaku di atas keputusannya.",
    "The team is an aid, not a promise of profit. Your risk limits always stand above its decisions.",
  ],
};
