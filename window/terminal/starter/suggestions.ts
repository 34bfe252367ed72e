/*
 * Holds the ready-made requests as translatable phrases and turns them into plain text for one
 * chart symbol. `terminalSuggestions` goes through the table in order, translates each phrase and
 * puts the symbol in place of `{symbol}`. The table itself is never changed, so another symbol or
 * language needs only another call. The hints card shows the title and the description, and sends
 * the prompt when its button is clicked.
 */
import { type Phrase, t } from "../../../shared/i18n/t.ts";

/**
 * `Text` is `Phrase` in the table, where the words still have to be translated, and `string` in
 * what `terminalSuggestions` returns. The type thus keeps an untranslated entry from passing for a
 * finished one.
 */
interface Suggestion<Text> {
  /**
   * Copied as it is, without translation. The card uses it as the React key and as `data-starter`,
   * so it has to be different for each entry.
   */
  id: string;
  /**
   * Translated without any values, unlike the two fields below. A `{symbol}` belongs in those, not
   * here.
   */
  title: Text;
  /**
   * Only shown to the user, never sent. A condition that the AI must keep has to be in the prompt
   * as well.
   */
  about: Text;
  /** What the AI is asked. */
  prompt: Text;
}

/**
 * The order here is the order on the card. With the symbol EURUSD, the description of "levels"
 * reads in Indonesian "Support, resistance, dan pivot EURUSD digambar di chart." Entries without
 * the placeholder, such as "scan", are given the symbol too and come out without it. The prompt is
 * all that the AI gets from an entry, so it must make sense without the title. That is why
 * "order", "manage" and "alert" say in the prompt itself that the user is to see or approve the
 * result first; keep that wording when changing them.
 */
const SUGGESTIONS: Suggestion<Phrase>[] = [
  {
    id: "topdown",
    title: "Analisis top-down langsung di chart",
    about: "AI membuka D1, H4, H1, lalu M15 di chart Anda dan menggambar zona supply dan demand {symbol}.",
    prompt:
      "Lakukan analisis top-down {symbol} dari D1, H4, H1 sampai M15 langsung di chart saya: pindahkan chart ke tiap timeframe, gambar zona supply dan demand-nya, lalu tutup dengan rencana entry, SL, dan TP beserta ukuran lot untuk risiko 1%.",
  },
  {
    id: "scan",
    title: "Cari peluang terbaik di Market Watch",
    about: "Semua simbol Anda dipindai dan diurutkan; tiga yang terbaik dijelaskan.",
    prompt:
      "Pindai semua simbol di Market Watch saya pada H1, urutkan dari yang paling kuat sampai paling lemah, lalu jelaskan tiga peluang terbaik dan gambar level pentingnya di chart.",
  },
  {
    id: "risk",
    title: "Periksa risiko akun saya sekarang",
    about: "Posisi, eksposur, uji stres, dan berita besar 24 jam ke depan dalam satu jawaban.",
    prompt:
      "Periksa akun saya sekarang: posisi terbuka, eksposur per mata uang, uji stres jika harga bergerak melawan saya, dan berita berdampak besar 24 jam ke depan. Katakan apa yang paling berisiko dan apa yang sebaiknya saya lakukan.",
  },
  {
    id: "order",
    title: "Siapkan order dari zona terbaik",
    about: "Zona entry, lot untuk risiko 1%, SL dan TP, lalu ordernya disiapkan.",
    prompt:
      "Cari zona entry terbaik {symbol} saat ini, hitung lot untuk risiko 1% dari balance, gambar posisinya di chart, lalu siapkan ordernya dan tunjukkan dulu ke saya sebelum dikirim.",
  },
  {
    id: "review",
    title: "Rapor trading minggu ini",
    about: "Pola dari riwayat dan jurnal Anda, dua aturan untuk minggu depan, dan laporan HTML.",
    prompt:
      "Buat rapor trading saya minggu ini dari riwayat dan jurnal: pola kesalahan, sesi terbaik dan terburuk, lalu buat laporan HTML-nya dan beri dua aturan konkret untuk minggu depan.",
  },
  {
    id: "levels",
    title: "Tandai level penting hari ini",
    about: "Support, resistance, dan pivot {symbol} digambar di chart.",
    prompt:
      "Temukan level penting {symbol} hari ini (support, resistance, pivot, high dan low kemarin), gambar di chart saya, lalu jelaskan level mana yang paling perlu diperhatikan.",
  },
  {
    id: "brief",
    title: "Briefing pasar pagi ini",
    about: "Tren, berita hari ini, dan apa yang perlu diwaspadai, dalam satu ringkasan.",
    prompt:
      "Beri saya briefing pasar pagi ini: kondisi tren {symbol} di D1, H4, dan H1, berita berdampak besar hari ini, dan hal yang perlu saya waspadai sebelum membuka posisi.",
  },
  {
    id: "manage",
    title: "Bantu kelola posisi terbuka",
    about: "Saran SL, TP, dan posisi mana yang sebaiknya dikurangi.",
    prompt:
      "Lihat semua posisi terbuka saya dan beri saran untuk tiap posisi: di mana SL dan TP yang wajar, mana yang sebaiknya diamankan ke break-even, dan mana yang sebaiknya dikurangi. Siapkan perubahannya di slip bila saya setuju.",
  },
  {
    id: "news",
    title: "Berita besar minggu ini",
    about: "Jadwal berita berdampak tinggi dan pengaruhnya ke simbol Anda.",
    prompt:
      "Tampilkan berita ekonomi berdampak besar minggu ini, urut waktu, dan jelaskan pengaruhnya terhadap {symbol} serta jam berapa sebaiknya saya tidak membuka posisi.",
  },
  {
    id: "oversold",
    title: "Cari simbol jenuh jual dan jenuh beli",
    about: "Screener RSI di semua simbol Market Watch.",
    prompt:
      "Jalankan screener di Market Watch saya: simbol mana yang RSI H1-nya di bawah 30 atau di atas 70? Jelaskan mana yang layak dipantau untuk pembalikan arah.",
  },
  {
    id: "alert",
    title: "Pasang alert di level kunci",
    about: "AI mengusulkan level, Anda menyetujui alertnya.",
    prompt:
      "Temukan dua atau tiga level kunci {symbol} dan usulkan alert harga di level itu. Buat alertnya setelah saya setuju.",
  },
  {
    id: "lot",
    title: "Hitung lot untuk risiko saya",
    about: "Ukuran lot dari jarak SL dan persen risiko.",
    prompt:
      "Saya mau entry {symbol} sekarang dengan SL di swing terdekat. Hitung ukuran lot untuk risiko 1% dari balance dan tunjukkan nilai rugi bila SL kena.",
  },
  {
    id: "losses",
    title: "Kenapa trade saya rugi?",
    about: "Pola di balik trade rugi bulan ini.",
    prompt:
      "Periksa trade rugi saya 30 hari terakhir dan cari polanya: jam, simbol, ukuran lot, dekat berita atau tidak. Katakan tiga penyebab terbesar dan cara menghindarinya.",
  },
  {
    id: "season",
    title: "Musiman bulan ini",
    about: "Bagaimana {symbol} biasanya bergerak di bulan ini.",
    prompt:
      "Tunjukkan pola musiman {symbol}: bagaimana bulan ini berjalan di tahun-tahun sebelumnya, dan apa artinya untuk bias saya bulan ini.",
  },
  {
    id: "corr",
    title: "Cek korelasi posisi saya",
    about: "Apakah posisi Anda sebenarnya satu taruhan yang sama.",
    prompt:
      "Periksa korelasi antar simbol yang sedang saya pegang dan yang ada di Market Watch. Apakah posisi saya saling menggandakan risiko?",
  },
];

/** The ready-made requests, for the chart's symbol. */
export const terminalSuggestions = (symbol: string): Suggestion<string>[] =>
  SUGGESTIONS.map(({ id, title, about, prompt }) => ({
    id,
    title: t(title),
    about: t(about, { symbol }),
    prompt: t(prompt, { symbol }),
  }));
