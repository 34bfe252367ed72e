/*
 * Holds the help section on sharing a chart analysis as plain data, each text stored as an
 * Indonesian string followed by its English one. Nothing here runs beyond building one object when
 * the module loads. The expiry period is filled in at that moment from ANALYSIS_EXPIRY_DAYS, so
 * both languages quote the same constant. The WrittenSection import is type-only and vanishes at
 * run time, leaving the constant as the sole runtime dependency.
 */
import { ANALYSIS_EXPIRY_DAYS } from "../../shared-analyses/outcome.ts";
import type { WrittenSection } from "../written.ts";

/**
 * Nesting decides what a pair means: title, intro and note are one pair each, steps and points are
 * lists of pairs, and a qa entry is a question pair followed by an answer pair. Names in square
 * brackets stay Indonesian in the English half too, so [Salin link] must be changed in both halves
 * together. If the expiry constant were 5, the English would read "within 5 days"; that wording
 * assumes a value above 1. The point on what a link leaves out is a promise to the reader, to be
 * rechecked whenever the shared data changes.
 */
export const analisa: WrittenSection = {
  id: "analisa",
  title: ["Bagikan analisa chart", "Share a chart analysis"],
  intro: [
    "Gambar chart Anda, dengan judul, arah, dan level, bisa dibagikan ke pengguna lain atau lewat link. Ini butuh layanan berbagi; bila salinan Anda tidak tersambung ke layanan itu, aplikasi mengatakannya.",
    "A picture of your chart, with a title, a direction and levels, can be shared with other users or by link. This needs the sharing service; if your copy is not set up for one, the app says so.",
  ],
  steps: [
    [
      "Atur chart di layar [Pasar], lalu tekan [Bagikan] di atasnya.",
      "Arrange the chart on the [Pasar] screen, then press [Bagikan] above it.",
    ],
    [
      "Isi nama penulis, judul, dan arah. Bila mau dinilai, isi juga entry, stop loss, dan take profit.",
      "Enter your author name, a title and the direction. To have it judged, add entry, stop loss and take profit.",
    ],
    [
      "Pilih [Semua pengguna ZUV] atau [Hanya yang punya link], tekan [Bagikan], lalu [Salin link].",
      "Choose [Semua pengguna ZUV] or [Hanya yang punya link], press [Bagikan], then [Salin link].",
    ],
  ],
  points: [
    [
      "Layar [Analisa pengguna ZUV] memuat analisa semua orang dan bisa disaring per pair. Milik Anda ada di [Analisa saya]. Klik gambarnya untuk memperbesar, tarik untuk menggeser.",
      "The [Analisa pengguna ZUV] screen lists everyone's analyses and can be filtered by pair. Yours are under [Analisa saya]. Click a picture to zoom in, and drag to move it.",
    ],
    [
      `Level dikunci setelah dibagikan. Statusnya dihitung dari harga MT5 pembacanya: apakah entry tersentuh dalam ${ANALYSIS_EXPIRY_DAYS} hari, lalu TP atau SL yang kena lebih dulu.`,
      `Levels are locked once shared. The status is worked out from the reader's own MT5 prices: whether the entry was reached within ${ANALYSIS_EXPIRY_DAYS} days, and then whether TP or SL came first.`,
    ],
    [
      "Link-nya membuka halaman web, jadi bisa ditempel di aplikasi chat. Nomor akun, saldo, posisi, dan order Anda tidak pernah ikut.",
      "The link opens a web page, so it can be pasted into a chat app. Your account number, balance, positions and orders are never part of it.",
    ],
    [
      "[Hapus] menghilangkan analisa Anda beserta link-nya. [Laporkan] menandai analisa orang lain yang tidak pantas.",
      "[Hapus] removes an analysis of yours along with its link. [Laporkan] flags someone else's that is out of line.",
    ],
  ],
  qa: [
    [
      ["Berapa analisa yang boleh dibagikan sehari?", "How many analyses may I share a day?"],
      [
        "Batasnya ditentukan layanan itu. Sisa jatah hari ini tampil saat Anda membagikan, dan di [Analisa saya].",
        "The service sets the limit. What is left for today shows when you share, and under [Analisa saya].",
      ],
    ],
  ],
  note: [
    "Analisa pengguna adalah pendapat pribadi, bukan saran keuangan.",
    "Users' analyses are personal opinions, not financial advice.",
  ],
};
