/*
 * Holds the written help on the chart: moving it, drawing, the right-click menu, timeframes, chart
 * types and settings. Like the AI sections it is data, with Indonesian first and English second in
 * each pair, and bracketed window labels left untranslated. The candle limit, the starred
 * timeframes and the number of standard ones are read from the chart's own constants when the
 * module loads, so those sentences follow the code. Other figures are typed by hand and have to be
 * kept in step in both halves.
 */
import { DEFAULT_STARRED_TIMEFRAMES, STANDARD_TIMEFRAMES } from "../../base/chart/timeframes.ts";
import { MAX_CANDLES } from "../../candles/candle-history.ts";
import type { WrittenSection } from "../written.ts";

/**
 * The candle limit is one number written in two notations, so each half formats it for its own
 * locale: 5000 would read 5.000 in Indonesian and 5,000 in English. Using one locale for both
 * would mislead, as a point marks decimals in English. The limit of 1,000 for an old EA is typed
 * by hand, again once in each notation. Two different double clicks are described and should stay
 * apart: on the price axis it restores the scale, on the chart it returns to the starting view.
 */
export const chart: WrittenSection = {
  id: "chart",
  title: ["Membaca dan menggeser chart", "Reading and moving the chart"],
  points: [
    [
      "Tarik chart untuk menggeser, putar roda mouse untuk zoom. Tarik sumbu harga untuk meregangkan skalanya; klik dua kali di sumbu itu, atau tekan [Auto], untuk mengembalikannya.",
      "Drag the chart to pan, and turn the mouse wheel to zoom. Drag the price axis to stretch the scale; double-click that axis, or press [Auto], to put it back.",
    ],
    [
      "Setelah chart diklik, panah kiri dan kanan menggeser, panah atas dan bawah zoom. Home, Alt+R, klik dua kali, atau [Ke terbaru] kembali ke tampilan awal.",
      "Once you have clicked the chart, the left and right arrows pan, and the up and down arrows zoom. Home, Alt+R, a double click or [Ke terbaru] returns to the starting view.",
    ],
    [
      "Baris di bawah chart punya rentang waktu, [Ke tanggal], dan jam server broker. Bawaannya waktu di chart mengikuti jam itu.",
      "The row below the chart has ranges of time, [Ke tanggal], and the broker's server clock. By default the chart's times follow that clock.",
    ],
    [
      `Riwayat lama dimuat bertahap saat Anda sampai di candle tertua, sampai ${MAX_CANDLES.toLocaleString("id-ID")} candle. Dengan EA yang terlalu lama, riwayat berhenti di 1.000 candle.`,
      `Older history loads in stages as you reach the oldest candle, up to ${MAX_CANDLES.toLocaleString("en-US")} candles. With an EA that is too old, it stops at 1,000.`,
    ],
    [
      "Tombol di kanan atas mengatur tata letak, menyimpan atau menyalin gambar chart, membagikannya, menyembunyikan semua selain chart (Esc mengembalikannya), dan melipat panel.",
      "The buttons at the top right set the layout, save or copy a picture of the chart, share it, hide everything but the chart (Esc brings it back), and fold the panel.",
    ],
    [
      "Klik kanan di tempat kosong, atau tekan tombol plus di sumbu harga, untuk menu cepat di harga itu.",
      "Right-click empty space, or press the plus button on the price axis, for a quick menu at that price.",
    ],
  ],
};

/**
 * The range of 2 to 12 Fibonacci levels is plain text here, unlike the candle limit above, so a
 * change to it means editing both halves. The point on alerts keeps two cases apart: a horizontal
 * line's price level can also be left with the EA, while a trend line is watched only as long as
 * the app is open. Shortcuts are written with a plus and no spaces, which the search handles:
 * "alt+h" is found as one piece, and "alt h" as two, since the plus before the h does not count as
 * part of a word.
 */
export const gambar: WrittenSection = {
  id: "gambar",
  title: ["Menggambar di chart", "Drawing on the chart"],
  intro: [
    "Alat gambar ada di tepi kiri chart. Pilih alat, lalu klik atau tarik di chart. Gambar disimpan per akun dan simbol, dan tampil di semua timeframe kecuali Anda membatasinya.",
    "The drawing tools are at the chart's left edge. Pick a tool, then click or drag on the chart. Drawings are stored per account and symbol, and show on all timeframes unless you restrict them.",
  ],
  points: [
    [
      "Alatnya dikelompokkan: garis, kanal, Fibonacci, VWAP, pola, bentuk, posisi dan ukur, serta teks. Klik lagi, tahan, atau klik kanan tombol kelompok untuk alat lainnya.",
      "The tools come in groups: lines, channels, Fibonacci, VWAP, patterns, shapes, positions and measuring, and text. Click a group's button again, hold it or right-click it for its other tools.",
    ],
    [
      "Nyalakan [Gambar terus] supaya alatnya tetap terpilih setelah satu gambar selesai.",
      "Switch on [Gambar terus] to keep the tool in hand after a drawing is finished.",
    ],
    [
      "Klik sebuah gambar untuk memilihnya. Bilah yang muncul mengatur warna, tebal, gaya garis, teks, dan kuncinya.",
      "Click a drawing to select it. The bar that appears sets its colour, width, line style, text and lock.",
    ],
    [
      "Di Fibonacci, [Level] menerima 2 sampai 12 angka yang dipisah spasi. [Pola XABCD] menuliskan rasio tiap kakinya sendiri.",
      "On a Fibonacci drawing, [Level] takes 2 to 12 numbers separated by spaces. The [Pola XABCD] writes the ratios of its legs by itself.",
    ],
    [
      "Garis horizontal bisa dijadikan alert harga. Trend line bisa dijadikan alert yang berbunyi saat candle tutup di seberangnya. Keduanya dipantau selama aplikasi terbuka; hanya level harga yang bisa dititipkan juga ke EA.",
      "A horizontal line can become a price alert. A trend line can become an alert that sounds when a candle closes beyond it. Both are watched while the app is open; only a price level can also be left with the EA.",
    ],
    [
      "Alat posisi long dan short menggambar entry, SL, dan TP. Isi [Risiko USD] untuk melihat lotnya, lalu [Pakai di order] membawanya ke form order.",
      "The long and short position tools draw entry, SL and TP. Enter [Risiko USD] to see the lot, then [Pakai di order] takes it to the order form.",
    ],
    [
      "Pintasan: Alt+T trend line, Alt+H garis horizontal, Alt+V garis vertikal, Alt+F Fibonacci, Delete menghapus, Ctrl+D menggandakan, Ctrl+Z membatalkan (di Mac: Cmd). Tab [Gambar] di tepi kanan memuat daftar semua gambar.",
      "Shortcuts: Alt+T trend line, Alt+H horizontal line, Alt+V vertical line, Alt+F Fibonacci, Delete removes, Ctrl+D duplicates, Ctrl+Z undoes (Cmd on a Mac). The [Gambar] tab at the right edge lists all drawings.",
    ],
  ],
};

/**
 * The points go by what lies under the pointer, because the menu differs for empty space, a
 * candle, a drawing, a position or order line, an alert line and the axes. The ellipsis in labels
 * such as [Tutup posisi…] belongs to the label. Brackets don't hide a label from the search:
 * "jeda" finds [Jeda], since a bracket is no letter or digit and the word therefore begins after
 * it. The note calls a switch the first one under [Eksekusi cepat], so moving that switch would
 * make the sentence wrong. The id has a hyphen, which makes the element's id help-klik-kanan.
 */
export const klikKanan: WrittenSection = {
  id: "klik-kanan",
  title: ["Menu klik kanan di chart", "The right-click menu on the chart"],
  points: [
    [
      "Di tempat kosong: reset tampilan, salin harga, pasang alert, order limit atau stop di harga itu, kunci garis kursor, hapus gambar atau indikator, dan setelan chart.",
      "On empty space: reset the view, copy the price, set an alert, a limit or stop order at that price, lock the crosshair, delete drawings or indicators, and the chart settings.",
    ],
    [
      "Di candle: alert, order baru, salin harga, dan [Catatan teks di sini].",
      "On a candle: an alert, a new order, copy the price, and [Catatan teks di sini].",
    ],
    [
      "Di gambar: urutan depan dan belakang, timeframe tempat ia tampil, gandakan, kunci, sembunyikan, dan hapus. Tergantung jenisnya, juga alert, order, atau [Simpan ke jurnal].",
      "On a drawing: front or back, the timeframes it shows on, duplicate, lock, hide and delete. Depending on its kind, also an alert, an order or [Simpan ke jurnal].",
    ],
    [
      "Di garis posisi atau order: [Ubah SL / TP…], lalu [Tutup posisi…] atau [Batalkan order…].",
      "On a position or order line: [Ubah SL / TP…], and [Tutup posisi…] or [Batalkan order…].",
    ],
    ["Di garis alert: [Jeda], [Ubah], dan [Hapus].", "On an alert line: [Jeda], [Ubah] and [Hapus]."],
    [
      "Di sumbu harga: skala otomatis, terbalik, persen, atau logaritmik. Di sumbu waktu: jam server atau jam komputer ini, dan garis batas hari.",
      "On the price axis: an automatic, inverted, percent or logarithmic scale. On the time axis: the server's clock or this computer's, and the lines between days.",
    ],
  ],
  note: [
    "Pintasan keyboard tertulis di samping tiap item. Order dari menu ini selalu lewat slip. Menutup posisi bertanya dulu, kecuali sakelar pertama di [Eksekusi cepat] menyala: itemnya lalu berbunyi [Tutup langsung].",
    "Keyboard shortcuts stand beside the items. Orders from this menu always go through the slip. Closing a position asks first, unless the first switch under [Eksekusi cepat] is on: the item then reads [Tutup langsung].",
  ],
};

/**
 * The starred list is joined as it stands, so M15 and H1 would read "M15, H1" in both languages;
 * timeframe names need no translation. The sentence says "at first" because the reader can change
 * the stars, and the constant gives only the starting set. The example of a built timeframe is
 * plain arithmetic: three candles of 15 minutes make one of 45. Seconds and ticks are the
 * exception throughout: the EA builds them from tick history, their indicator figures come from
 * M1, and they can't load older history, so a change to how they work touches both a point and the
 * note.
 */
export const timeframe: WrittenSection = {
  id: "timeframe",
  title: ["Timeframe", "Timeframes"],
  points: [
    [
      `Timeframe berbintang menjadi tombol cepat di atas chart. Awalnya ${DEFAULT_STARRED_TIMEFRAMES.join(", ")}.`,
      `Starred timeframes become quick buttons above the chart. At first they are ${DEFAULT_STARRED_TIMEFRAMES.join(", ")}.`,
    ],
    [
      `[Semua timeframe] membuka daftar lengkap dalam kelompok tick, detik, menit, jam, dan hari. Seluruh ${STANDARD_TIMEFRAMES.length} timeframe MT5 ada di sana.`,
      `[Semua timeframe] opens the full list, in groups of ticks, seconds, minutes, hours and days. All ${STANDARD_TIMEFRAMES.length} timeframes of MT5 are there.`,
    ],
    [
      "Yang tidak ada di MT5 dirangkai aplikasi dari candle yang lebih kecil, misalnya M45 dari tiga candle M15. Buat milik Anda lewat [Tambah interval sendiri].",
      "Those that MT5 lacks are built by the app from smaller candles, such as M45 from three M15 candles. Make your own with [Tambah interval sendiri].",
    ],
    [
      "Ketik angka di chart lalu Enter untuk berganti cepat: 15 menjadi M15, 4h menjadi H4, 1d menjadi D1.",
      "Type a number on the chart and press Enter to switch quickly: 15 is M15, 4h is H4, 1d is D1.",
    ],
    [
      "Timeframe detik dan tick dibuat EA dari riwayat tick broker, dan butuh EA 1.15 atau lebih baru.",
      "Second and tick timeframes are built by the EA from the broker's tick history, and need EA 1.15 or newer.",
    ],
  ],
  note: [
    "Di timeframe rangkaian, angka indikator di tab [Analisis] dihitung dari timeframe MT5 penyusunnya; di detik dan tick, dari M1. Chart detik dan tick tidak bisa memuat riwayat yang lebih lama.",
    "On a built timeframe, the indicator figures of the [Analisis] tab come from the MT5 timeframe it is made of; on seconds and ticks, from M1. Second and tick charts cannot load older history.",
  ],
};

/**
 * The points hold the types that keep one bar per candle, and the note those that follow price
 * instead of time. With a Renko box of 5, a rise from 100 to 112 gives two bricks, whether it took
 * a minute or a day. That is why the note says what indicators are computed from and which things
 * keep the real price. The warning on Heikin Ashi has a like reason: its close is the average of
 * the four prices, so a candle with open 10, high 14, low 8 and close 12 is drawn with a close of
 * 11.
 */
export const jenisChart: WrittenSection = {
  id: "jenis-chart",
  title: ["Jenis chart", "Chart types"],
  points: [
    [
      "Menu jenis chart ada di sebelah timeframe. Pilihannya diingat per simbol.",
      "The chart-type menu is next to the timeframes. Your choice is remembered per symbol.",
    ],
    [
      "Bar dan candle: [Bar], [Candle], [Candle berongga], dan [Candle volume], yang lebarnya mengikuti tick volume.",
      "Bars and candles: [Bar], [Candle], [Candle berongga] and [Candle volume], whose width follows the tick volume.",
    ],
    [
      "Garis dan area: [Garis], [Garis dengan titik], [Garis tangga], [Area], [Area HLC], dan [Garis dasar], yang garis pembandingnya bisa digeser.",
      "Lines and areas: [Garis], [Garis dengan titik], [Garis tangga], [Area], [Area HLC] and [Garis dasar], whose reference line can be dragged.",
    ],
    [
      "[Kolom] dan [Tertinggi-terendah] menggambar satu batang per candle. Heikin Ashi menghaluskan candle, jadi badannya bukan harga asli.",
      "[Kolom] and [Tertinggi-terendah] draw one column per candle. Heikin Ashi smooths the candles, so their bodies are not real prices.",
    ],
  ],
  note: [
    "Renko, Line break, Kagi, Point & figure, dan Range mengikuti gerak harga, bukan waktu. Atur [Ukuran kotak] (kosong: mengikuti ATR 14) atau [Jumlah garis] di menu yang sama. Indikator dihitung dari bar hasilnya; garis harga, order, dan alert harga tetap memakai harga asli.",
    "Renko, Line break, Kagi, Point & figure and Range follow the price's movement, not time. Set [Ukuran kotak] (empty: follows ATR 14) or [Jumlah garis] in the same menu. Indicators are computed from the resulting bars; the price line, orders and price alerts still use the real price.",
  ],
};

/**
 * After the first point, which explains [Ok] and [Batal], the points name the parts of the
 * settings window by their labels, so a setting moved to another part has to move here too.
 * [Batal] here takes back changes to the settings, whereas in the ai section the same word cancels
 * an order. The note guards against reading precision as rounding: a price of 1.08567 shown with
 * three decimals reads 1.086, but an order still uses 1.08567. It also lists what is not shared by
 * all symbols, so a setting that becomes specific to one symbol belongs in that sentence.
 */
export const setelanChart: WrittenSection = {
  id: "setelan-chart",
  title: ["Setelan chart", "Chart settings"],
  points: [
    [
      "Buka [Setelan chart] dari tombolnya di atas chart atau dari menu klik kanan. Perubahan langsung terlihat; [Ok] menyimpannya, [Batal] mengembalikannya.",
      "Open [Setelan chart] from its button above the chart or from the right-click menu. Changes show at once; [Ok] keeps them, [Batal] takes them back.",
    ],
    [
      "[Simbol] mengatur warna candle, presisi, dan zona waktu. [Baris status] mengatur isi legenda dan tampilnya tombol Sell dan Buy.",
      "[Simbol] sets candle colours, precision and time zone. [Baris status] sets what the legend holds and whether the Sell and Buy buttons show.",
    ],
    [
      "[Skala dan garis] mengatur hitung mundur candle, garis harga, dan format tanggal. [Kanvas] mengatur latar, grid, margin, dan apakah AI boleh memindahkan chart.",
      "[Skala dan garis] sets the candle countdown, price lines and date format. [Kanvas] sets background, grid, margins, and whether an AI may move the chart.",
    ],
    [
      "[Trading] mengatur mode tombol Sell dan Buy, rupa garis posisi, dan [Tanda eksekusi di candle]: panah di tempat order Anda terisi.",
      "[Trading] sets the mode of the Sell and Buy buttons, the look of position lines, and [Tanda eksekusi di candle]: arrows where your orders were filled.",
    ],
    [
      "[Alert] mengatur garis dan suara alert. [Peristiwa] mengatur batas hari dan penanda berita. [Template] menyimpan setelan dengan sebuah nama, atau mengembalikan bawaan.",
      "[Alert] sets alert lines and sounds. [Peristiwa] sets day breaks and news marks. [Template] saves the settings under a name, or restores the defaults.",
    ],
  ],
  note: [
    "Presisi hanya mengubah tampilan; order tetap memakai harga penuh. Setelan berlaku untuk semua simbol, kecuali lot tombol Sell dan Buy dan cara garis posisi ditampilkan.",
    "Precision changes only the display; orders keep the full price. The settings apply to all symbols, except the lot of the Sell and Buy buttons and how position lines are shown.",
  ],
};
