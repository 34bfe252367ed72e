import { AUTHOR_NAME_EXAMPLE } from "../passages.ts";

export const analysis = {
  // Share dialog
  "Bagikan analisa chart ini: gambar, link, dan halaman Analisa":
    "Share an analysis of this chart: picture, link, and the Analyses page",
  "Bagikan analisa": "Share an analysis",
  Bagikan: "Share",
  "Bukan saran keuangan.": "Not financial advice.",
  "Entry = harga sekarang {p}": "Entry = current price {p}",
  "Gambar chart {pair} {tf} yang akan dibagikan": "The {pair} {tf} chart picture to share",
  "Gambar diambil dari chart seperti yang tampil sekarang, tanpa posisi dan order Anda. Nomor akun dan saldo juga tidak ikut. Atur dulu chart, lalu buka lagi lembar ini bila perlu.":
    "The picture is taken from the chart as it looks now, without your positions and orders. Your account number and balance are left out too. Set up the chart first, then open this sheet again if needed.",
  "Gambar disalin. Tempel di chat atau grup.": "Image copied. Paste it into a chat or group.",
  "Gambar disimpan.": "Picture saved.",
  "Hanya yang punya link": "Only people with the link",
  Judul: "Title",
  "Level (opsional)": "Levels (optional)",
  "Membagikan…": "Sharing…",
  "Nama penulis": "Author name",
  Pair: "Pair",
  "Penjelasan (opsional)": "Explanation (optional)",
  "Risk : reward 1 : {rr}": "Risk : reward 1 : {rr}",
  "Semua pengguna ZUV": "All ZUV users",
  "Setelah dibagikan, level dikunci. Aplikasi pembaca menghitung sendiri dari harga MT5 apakah entry tersentuh, lalu TP atau SL yang kena lebih dulu.":
    "Levels are locked once shared. The reader's app works out from MT5 prices whether the entry was reached, and then whether TP or SL was hit first.",
  "Siapa yang bisa melihat": "Who can see it",
  "Simpan gambar": "Save picture",
  "Sisa hari ini: {n} dari {max}. ": "Left today: {n} of {max}. ",
  "Tampil di setiap analisa Anda. Nomor akun MT5 tidak pernah ditampilkan.":
    "Shown on each of your analyses. Your MT5 account number is never shown.",
  "Tanpa arah": "No direction",
  "Tanpa arah: tanpa level, tidak dinilai.": "No direction: no levels, not rated.",
  "Time frame": "Time frame",
  "mis. Pullback ke demand H1, lanjut naik": "e.g. Pullback to H1 demand, then up",
  [AUTHOR_NAME_EXAMPLE]: "e.g. Budi Trader",

  // Checks of the share form
  "Analisa tanpa arah tidak memakai level. Pilih Buy atau Sell, atau kosongkan level.":
    "An analysis without a direction has no levels. Choose Buy or Sell, or empty the levels.",
  "Isi entry, stop loss, dan take profit sekaligus, atau kosongkan ketiganya.":
    "Enter entry, stop loss and take profit together, or leave all three empty.",
  "Judul 3–80 karakter.": "Title of 3–80 characters.",
  "Untuk Buy: stop loss di bawah entry, take profit di atas entry.":
    "For a Buy: stop loss below the entry, take profit above it.",
  "Untuk Sell: take profit di bawah entry, stop loss di atas entry.":
    "For a Sell: take profit below the entry, stop loss above it.",

  // Done view after sharing
  "Analisa dibagikan": "Analysis shared",
  "Buka di browser": "Open in browser",
  "Lihat di Analisa": "View in Analyses",
  "Link analisa": "Analysis link",
  "Link disalin.": "Link copied.",
  "Salin link": "Copy link",
  "Tampil di halaman Analisa untuk semua pengguna ZUV, dan bisa dibuka siapa pun lewat link ini.":
    "Shown on the Analyses page to all ZUV users, and anyone can open it with this link.",
  "Tidak tampil di daftar. Hanya yang punya link ini yang bisa membukanya.":
    "Not shown in the list. Only people with this link can open it.",

  // Analisa screen
  "Analisa chart yang dibagikan pengguna ZUV. Bukan saran keuangan.":
    "Chart analyses shared by ZUV users. Not financial advice.",
  "Analisa pengguna ZUV": "Analyses by ZUV users",
  "Analisa saya": "My analyses",
  "Analisa yang Anda bagikan dari chart.": "Analyses that you shared from the chart.",
  "Belum ada analisa {pair} dalam 30 hari terakhir.": "No analyses of {pair} in the last 30 days.",
  "Belum ada analisa. Jadilah yang pertama: tekan Bagikan di bilah atas chart Pasar.":
    "No analyses yet. Be the first: press Share in the bar above the Market chart.",
  "Belum ada. Buka Pasar, atur chart, lalu tekan Bagikan di bilah atas chart.":
    "None yet. Open Market, set up the chart, then press Share in the bar above it.",
  "Daftar analisa": "List of analyses",
  Dibagikan: "Shared",
  "Gambar tidak tersedia": "Picture not available",
  "Hanya link": "Link only",
  "Muat lagi": "Load more",
  Publik: "Public",
  "Risk : reward": "Risk : reward",
  "Saring per pair": "Filter by pair",
  "Semua pengguna": "All users",
  "Sisa hari ini dari {n}": "Left today of {n}",
  "Sisa hari ini": "Left today",
  "Tanpa level": "No levels",
  "hanya link": "link only",

  // One analysis and its picture
  "Analisa dihapus.": "Analysis deleted.",
  "Chart {pair} {tf} dari {name}": "{pair} {tf} chart by {name}",
  "Hapus analisa ini? Link dan gambarnya tidak bisa dibuka lagi.":
    "Delete this analysis? Its link and picture can no longer be opened.",
  "Keluar layar penuh": "Leave full screen",
  "Klik untuk memperbesar di titik itu, seret untuk menggeser. Tombol + dan − memperbesar atau memperkecil, 0 kembali utuh.":
    "Click to zoom in at that point, drag to move. The + and − keys zoom in or out, 0 shows it whole again.",
  Laporkan: "Report",
  "Layar penuh": "Full screen",
  "Lihat utuh": "Fit",
  "Memuat gambar…": "Loading picture…",
  Penjelasan: "Explanation",
  Perbesar: "Zoom in",
  Perkecil: "Zoom out",
  "Terima kasih. Analisa ini dilaporkan dan akan diperiksa.":
    "Thank you. This analysis has been reported and will be checked.",
  "Ukuran gambar": "Picture size",

  // Status from MT5 prices: outcome words and notes
  ", mulai harga {p} saat diposting": ", starting from the price {p} at posting",
  "Entry tidak tersentuh {n} hari": "Entry not reached in {n} day{+s}",
  "Hubungkan MT5 untuk melihat status dari harga.": "Connect MT5 to see the status from prices.",
  "Level dikunci saat diposting. Status dihitung aplikasi ini dari harga MT5 akun Anda{price}.":
    "Levels are locked at posting. The status is computed by this app from your MT5 account's prices{price}.",
  "Riwayat {pair} di MT5 tidak sampai ke waktu posting, jadi statusnya tidak bisa dihitung.":
    "The history of {pair} in MT5 does not reach back to the posting, so the status cannot be worked out.",
  "Lewat: TP lebih dulu": "Missed: TP came first",
  "Menghitung status…": "Working out the status…",
  "SL dan TP tersentuh di candle yang sama: dihitung SL.": "SL and TP were reached in the same candle: counted as SL.",
  "SL kena": "SL hit",
  "TP tercapai": "TP reached",
  "{pair} tidak ada di akun MT5 ini, jadi statusnya tidak bisa dihitung.":
    "{pair} is not on this MT5 account, so the status cannot be worked out.",

  // Posting times
  "baru saja": "just now",
  "{n} hari lalu": "{n} day{+s} ago",
  "{n} jam lalu": "{n} hour{+s} ago",
  "{n} menit lalu": "{n} minute{+s} ago",

  // Messages of picture capture and of the shared-analyses service
  "Ambil gambar chart dulu.": "Take a picture of the chart first.",
  "Analisa ini sudah tidak ada.": "This analysis no longer exists.",
  "Area chart tidak terbaca.": "The chart area could not be read.",
  "Batas analisa per hari sudah tercapai. Coba lagi besok.":
    "The daily limit of analyses has been reached. Try again tomorrow.",
  "Berbagi analisa sedang tidak tersedia. Coba lagi nanti.":
    "Sharing analyses is not available right now. Try again later.",
  "Gambar chart kosong. Coba lagi.": "The chart picture is empty. Try again.",
  "Gambar chart terlalu besar.": "The chart picture is too large.",
  "Gambar chart tidak bisa dibaca.": "The chart picture could not be read.",
  "Hanya penulisnya yang bisa menghapus analisa ini.": "Only its author can delete this analysis.",
  "Jawaban server analisa tidak dikenali. Perbarui aplikasi.":
    "The analysis server's answer was not recognized. Update the app.",
  "Nama 2–24 karakter: huruf, angka, spasi, titik, minus, garis bawah.":
    "Name of 2–24 characters: letters, digits, space, dot, dash, underscore.",
  "Nama itu sudah dipakai. Pilih nama lain.": "That name is already taken. Choose another one.",
  "Pilih nama penulis dulu.": "Choose an author name first.",
  "Server analisa belum diatur di build ini.": "The analysis server is not set up in this build.",
  "Server analisa menolak permintaan ini.": "The analysis server refused this request.",
  "Server analisa tidak menjawab. Coba lagi.": "The analysis server did not answer. Try again.",
  'Server analisa tidak menjawab. Analisa ini mungkin sudah terbit: periksa dulu di "Analisa saya".':
    'The analysis server did not answer. This analysis may have been published: look under "My analyses" first.',
  "Server analisa tidak terjangkau. Periksa internet Anda.":
    "The analysis server cannot be reached. Check your internet connection.",
  "Terlalu banyak permintaan. Coba lagi sebentar.": "Too many requests. Try again in a moment.",
};
