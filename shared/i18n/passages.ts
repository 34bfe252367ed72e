/**
 * Texts of more than a sentence or two. Each is written here once: its table uses it as the key of its English, its
 * screen or message passes it to `t`.
 */

/** How to read a study, by the study's id. */
export const HOW_TO_READ = {
  vp: "Batang menunjukkan berapa banyak tick terjadi di tiap harga. POC adalah harga teramai dan sering menarik harga kembali. VAH dan VAL membatasi area tempat sebagian besar perdagangan terjadi: harga yang ditolak di tepinya cenderung balik ke POC, harga yang bertahan di luarnya menunjukkan pasar menerima harga baru.",
  vwapb:
    "VWAP adalah harga rata-rata yang dibobot dengan tick volume sejak awal periode. Di atasnya pembeli lebih kuat, di bawahnya penjual. Pita menunjukkan seberapa jauh harga dari rata-rata itu: di pasar mendatar harga sering kembali dari pita luar ke VWAP, di pasar yang sedang tren harga bisa terus menempel di pita.",
  squeeze:
    'Titik "Menyempit" muncul saat pita Bollinger masuk ke dalam kanal Keltner: pasar sedang tenang dan mengumpulkan tenaga. Saat titiknya berganti menjadi "Lepas", gerakan besar sering dimulai. Arahnya dibaca dari histogram: di atas nol ke atas, di bawah nol ke bawah.',
  wavetrend:
    "WT1 memotong WT2 ke atas berarti momentum berbalik naik, ke bawah berarti berbalik turun. Titik silang paling berarti di luar batas jenuh: silang naik di bawah batas jenuh jual, silang turun di atas batas jenuh beli. Saat tren kuat, garisnya bisa lama berada di area jenuh.",
  atrts:
    "Garis stop mengikuti harga dengan jarak ATR dan tidak pernah mundur selama tren berjalan. Bila candle ditutup di seberang garis, arahnya berbalik dan muncul sinyal Buy atau Sell. Pengali yang lebih besar memberi sinyal lebih sedikit dan stop lebih longgar.",
  halftrend:
    "Garis di bawah harga berarti tren naik, garis di atas harga berarti tren turun. Garisnya tidak ikut berbalik karena koreksi kecil, sehingga cocok untuk bertahan searah tren. Panah menandai candle tempat tren berganti.",
  ssl: "Saat garis Atas berada di atas garis Bawah, tren naik; saat keduanya bertukar tempat, tren turun. Keduanya bertukar ketika harga menutup di luar rata-rata high atau low. Di pasar mendatar pertukarannya sering terjadi dan kurang berarti.",
  qqe: "RSI halus yang memotong garis jejak ke atas menandakan momentum naik, ke bawah menandakan momentum turun. Posisi terhadap angka 50 menunjukkan arah yang lebih besar: pilih silang naik di atas 50 dan silang turun di bawah 50 untuk sinyal yang searah tren.",
  vixfix:
    "Batang yang tinggi berarti harga jatuh jauh dari penutupan tertingginya, seperti VIX yang melonjak saat pasar takut. Lonjakan (diberi latar warna) sering muncul di dekat dasar. Indikator ini hanya mencari dasar, bukan puncak; sebaiknya tunggu sampai lonjakannya mereda.",
  tdi: "Bila garis harga memotong garis sinyal ke atas, arahnya condong ke buy; ke bawah, condong ke sell. Market base menunjukkan arah yang lebih besar: di atas 50 naik, di bawah 50 turun. Pita yang melebar berarti pasar aktif, pita yang menyempit berarti pasar tenang dan sinyalnya lemah.",
  chandelier:
    'Garis "Stop buy" (stop loss posisi buy) ada di bawah harga saat tren naik; "Stop sell" (stop loss posisi sell) ada di atas harga saat tren turun. Pakai garisnya sebagai stop loss yang mengikuti harga. Bila candle ditutup di seberang garis, arahnya berbalik dan muncul sinyal Buy atau Sell.',
} as const;

/** What a user's chart script may use, in aligned columns. */
export const SCRIPT_HELP_TEXT = `Script ditulis dalam JavaScript. Ia hanya melihat data candle dan hanya bisa menggambar: tidak ada akses ke file, jaringan, atau order. Batas waktunya 1 detik.

open, high, low, close, volume, time           array, yang terlama di depan; time dalam detik unix, jam server broker
bars                                           jumlah candle; close[bars - 1] adalah candle yang masih berjalan
input("Nama", 20)                              angka yang bisa diubah di pengaturan indikator
sma(v, n)  ema(v, n)  rsi(v, n)  atr(n)  stdev(v, n)  highest(v, n)  lowest(v, n)
                                               v array, n periode; hasilnya array, null bila datanya belum cukup

pane()                                         pane sendiri di bawah harga (bawaan: di atas candle)
plot("Nama", nilai, { color, width, style })   satu nilai per candle; width 1 sampai 4; style "line", "hist", "dots"
level(nilai)                                   garis batas putus-putus di pane
bg(nilai)                                      latar tiap candle: array nomor warna atau null
label(i, harga, "teks", { color })             teks di candle ke-i
box(i1, harga1, i2, harga2, { color })         kotak di antara dua sudut
table([["teks", "teks"]])                      tabel kecil, tiap baris array teks; sampai 8 baris dan 4 kolom

Warna: 0 biru, 1 jingga, 2 ungu, 3 zaitun, 4 toska. Paling banyak 12 plot, 12 input, 10 level, 200 label, dan 100 kotak.
Nama-nama di atas sudah terpakai: beri variabel Anda nama lain.`;

/** The code that a new chart script starts with. */
export const SCRIPT_EXAMPLE = `const n = input("Periode", 20);
const cepat = ema(close, n), lambat = ema(close, n * 2);
plot("Cepat", cepat, { color: 0 });
plot("Lambat", lambat, { color: 1 });
const naik = cepat.map((v, i) => (v === null || lambat[i] === null ? null : v > lambat[i]));
bg(naik.map((v) => (v === null ? null : v ? 3 : 1)));
table([["Tren", naik[bars - 1] ? "naik" : "turun"]]);`;

export const TELEGRAM_TOKEN_FORMAT =
  "Format token tidak dikenali. Token bot berbentuk angka, titik dua, lalu deretan huruf, contoh 123456789:ZA…";
export const TELEGRAM_BOT_HELP =
  "Alert dikirim lewat bot Telegram Anda sendiri. Buat bot di @BotFather, kirim satu pesan ke bot itu, lalu isi token dan chat ID-nya di sini. Token disimpan terenkripsi oleh sistem operasi dan hanya dipakai untuk mengirim pesan ke Telegram.";

export const ANTHROPIC_KEY_REFUSED =
  "API key tidak valid atau sudah dicabut. Periksa key Anda di console.anthropic.com/settings/keys, lalu simpan lagi di Pengaturan.";
export const ANTHROPIC_NO_CREDIT =
  "Saldo kredit akun Anthropic Anda habis. Isi ulang di console.anthropic.com/settings/billing, lalu coba lagi.";
export const ANTHROPIC_KEY_FORMAT = "Format key tidak dikenali. API key Anthropic selalu diawali sk-ant-.";
export const ANTHROPIC_KEY_STEP = "Buat API key baru lalu salin (diawali sk-ant-).";

export const PROVIDER_ADDRESS_FORMAT =
  "Alamat endpoint harus diawali https://, misalnya https://api.deepseek.com/anthropic.";
export const PROVIDER_INTRO =
  "Model yang menjawab di AI Chat, Tim Trading AI, Pantau, dan Claude Code di Terminal. Bawaannya Claude. Model lain bisa dipakai lewat layanan yang mendukung protokol Anthropic atau OpenAI, misalnya Qwen, DeepSeek, Kimi, GLM, MiniMax, GPT, Gemini, OpenRouter, serta model lokal di Ollama dan LM Studio.";
export const PROVIDER_WORKSPACE_HINT =
  "Bila Model Studio memberi workspace Anda alamat sendiri, pakai alamat itu (bentuknya https://ID-WORKSPACE.ap-southeast-1.maas.aliyuncs.com/apps/anthropic).";
export const PROVIDER_CODING_HINT =
  "Paket ini dijual untuk pekerjaan coding dan hanya menerima model yang ada di daftarnya. Tim Trading AI dan Pantau berjalan lewat Claude Code; AI Chat memanggil layanannya langsung dan bisa ditolak oleh penyedia.";
export const PROVIDER_TEST_HINT =
  "Uji sambungan mengirim satu permintaan kecil ke tiap model. Pengaturan baru disimpan bila berhasil. Model cepat menangani tugas ringan (pilihan Haiku di Tim Trading AI dan Pantau), model utama menangani sisanya. Tim Trading AI dan Pantau tetap butuh Claude Code terpasang di komputer ini, tanpa login Anthropic.";
export const PROVIDER_TOOLS_HINT =
  'Pilihan "Inti saja" memberi AI Chat sekitar 40 tool utama (akun, pasar, preview order, jurnal, alert). Model kecil dan lokal lebih tepat memilih tool dari daftar pendek. Tim Trading AI dan Pantau sudah memakai daftar tool sendiri untuk tiap tugas.';
export const PROVIDER_LOCAL_HINT =
  'Berjalan di komputer ini, tanpa API key dan tanpa biaya. Aplikasinya harus terbuka, modelnya sudah diunduh dan bisa memanggil tool, dan panjang konteksnya paling sedikit 32.000 token (bawaan Ollama 4.096 memotong daftar tool, sehingga model mengarang nama tool). Model lokal lebih lambat; sebaiknya pilih "Inti saja".';

export const CHAT_COST_HINT =
  "Biaya adalah perkiraan dari jumlah token. Peringatan muncul saat pemakaian mencapai 80% dari batas, dan asisten berhenti di 100%. Mengirim lebih sedikit riwayat lebih hemat, tetapi asisten melupakan bagian percakapan yang lebih lama. Jumlah pertanyaan itu paling banyak: dalam percakapan panjang, yang terkirim bisa tinggal separuhnya.";
export const RELEASE_LOCATION_HINT =
  "Isi folder bersama, path ke latest.json, atau alamat https yang memuat installer Zuvara terbaru. Aplikasi mengecek saat dibuka dan tiap 6 jam, lalu memberi tahu bila ada versi baru. Pemasangannya tetap Anda lakukan sendiri.";
export const FOREIGN_POSITIONS_HINT =
  "Mati: posisi yang dibuka manual atau oleh EA lain hanya bisa dilihat, tetapi stop otomatis yang sudah dipasang padanya tetap digeser EA sampai Anda menghapusnya. Nyala: aplikasi juga boleh menutup dan mengubahnya (butuh EA 1.16 atau lebih baru). Entry itu tidak ikut dihitung dalam batas entry dan rugi harian asisten.";

export const NO_ROUTINES_HINT =
  'Simpan persiapan yang Anda ulang tiap hari, misalnya membuka XAUUSD H4, memasang EMA, lalu membuka Kalender. Setelah itu cukup satu klik. Anda juga bisa meminta AI di Terminal: "buatkan rutinitas persiapan sesi London".';
export const CONTEXT_INTRO =
  "AI membaca ini di awal setiap sesi, supaya AI atau model lain melanjutkan dari tempat yang sama: preferensi Anda, strategi, catatan serah terima, dan ringkasan sesi. Isinya ditulis oleh Anda atau AI, dan bisa Anda ubah atau hapus di sini. Yang ditulis AI baru berlaku sebagai keinginan Anda setelah Anda sahkan di sini.";

/** The last line of a calendar shared as text; `site` is the product's web address. */
export const CALENDAR_SHARE_CLOSING = "Sumber: kalender MT5. Dibuat dengan ZUV, {site}";
export const CALENDAR_SHARE_LEGEND = "🔴 tinggi  🟠 sedang  ⚪ rendah";

export const AUTHOR_NAME_EXAMPLE = "mis. Budi Trader";

/** While the program can't start. */
export const EA_GOES_ON =
  "EA di MT5 tetap menjalankan yang sudah diterimanya: order bersyarat, stop otomatis, dan target grid. Order sungguhan masih bisa terkirim. Untuk menghentikannya, matikan Algo Trading di MT5.";
