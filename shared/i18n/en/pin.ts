export const pin = {
  // Texts outside the window and the padlock: the reason of the fingerprint prompt, the body of a hidden notification, the padlock's label when a PIN is set, the tray menu's lock item, and the padlock's label when no PIN is set
  "membuka Zuvara": "unlock Zuvara",
  "Ada pemberitahuan baru. Buka ZUV untuk melihatnya.": "There is a new notification. Open ZUV to see it.",
  "Kunci ZUV ({key})": "Lock ZUV ({key})",
  "Kunci ZUV": null,
  "Atur PIN untuk mengunci ZUV": null,

  // Lock screen: messages, account line, title, keypad, the link for a forgotten PIN, and the list of what keeps running
  "PIN salah. Sisa {n} kali sebelum ditahan.": "Wrong PIN. {n} tries left before a hold.",
  "PIN salah.": null,
  "Sidik jari tidak dikenali. Masukkan PIN.": null,
  "akun demo": null,
  "akun real": null,
  "Terlalu banyak salah. Papan angka ditahan {time}.": "Too many wrong tries. The keypad is held for {time}.",
  "ZUV terkunci": null,
  "Masukkan PIN untuk membuka ZUV": null,
  "Papan angka PIN": null,
  "Buka dengan Touch ID": "Unlock with Touch ID",
  "Hapus angka terakhir": null,
  "Lupa PIN?": null,
  "Tetap berjalan": null,
  "{n} posisi dijaga": null,
  "Pantau, Tim AI, dan alert tetap berjalan": "Pantau, Tim AI and alerts keep running",
  "Order AI ditahan sampai dibuka": null,

  // Forgotten-PIN view and the PIN prompt of guarded places
  "Atur ulang PIN": null,
  "Kembali ke PIN": null,
  "Masukkan PIN": null,
  Lanjut: null,

  // Security settings, lock rows: the PIN, fingerprint unlock, automatic lock, lock on sleep or when minimised, lock now
  "Masukkan PIN untuk mengubah pengaturan keamanan.": null,
  "Buka dengan Windows Hello": null,
  "Sidik jari di Mac. Di Windows memakai Windows Hello. PIN tetap bisa dipakai.": null,
  "Windows Hello belum bisa dipakai dari ZUV di versi ini. Buka dengan PIN.": null,
  "Komputer ini tidak punya Touch ID yang bisa dipakai. Buka dengan PIN.": null,
  "Kunci aplikasi": null,
  "PIN aktif": null,
  "PIN belum diatur": null,
  "6 angka. Diminta saat membuka ZUV dan saat ZUV terkunci.": null,
  "Atur PIN 6 angka untuk mengunci ZUV.": null,
  "Ubah PIN": null,
  "Kunci otomatis saat tidak dipakai": null,
  "Dihitung dari klik atau ketikan terakhir di ZUV.": null,
  "Kunci saat komputer tidur atau layar dikunci": null,
  "Kunci saat ZUV diperkecil": null,
  "Kunci sekarang": null,
  "Bisa juga dari tombol gembok di bilah atas.": null,
  PIN: null,

  // Security settings, what happens while locked, where the PIN is asked again, and the closing note on what the lock protects
  "Selama terkunci": null,
  "Order oleh AI": null,
  "Pantau dan Tim AI tetap menganalisis. Pilih apakah order dari AI tetap dikirim selama ZUV terkunci.": null,
  "Tetap dikirim": null,
  "Ditahan sampai dibuka": null,
  "Tampilkan nama akun di layar kunci": null,
  "Saldo dan posisi tidak pernah ditampilkan di layar kunci.": null,
  "Sembunyikan isi notifikasi desktop": null,
  'Notifikasi hanya bertuliskan "Ada pemberitahuan baru" sampai ZUV dibuka.':
    'Notifications only say "There is a new notification" until ZUV is unlocked.',
  "Minta PIN lagi untuk": null,
  "Walau ZUV sedang terbuka, bagian ini tetap meminta PIN. Bawaannya mati supaya tidak memperlambat saat genting.":
    null,
  "Membuka Order dan risiko": null,
  "Lot maksimal, batas rugi harian, mode Sell/Buy": null,
  "Membuka pengaturan AI": null,
  "Terminal AI, Pantau entry otomatis, Tim AI": "Terminal AI, Pantau automatic entries, Tim AI",
  "Membuka bagian Keamanan ini": null,
  "Selalu, tidak bisa dimatikan": null,
  "Kunci PIN menutup tampilan ZUV. Ini tidak menggantikan kata sandi akun komputer atau enkripsi disk: orang yang membuka berkas data ZUV langsung tetap bisa membacanya.":
    "The PIN lock covers the ZUV window. It does not replace your computer account password or disk encryption: someone who opens ZUV's data files directly can still read them.",

  // Dialog to set, change or turn off the PIN: fields, titles, lines, buttons, the hint on weak PINs and the confirmations
  "PIN baru": null,
  "Ulangi PIN baru": null,
  "Atur PIN": null,
  "Simpan PIN": null,
  "Masukkan PIN baru dua kali.": null,
  "Simpan PIN baru": null,
  "Matikan PIN": null,
  "ZUV tidak akan terkunci lagi, termasuk kunci otomatis dan Touch ID.": null,
  "PIN dimatikan": null,
  "PIN disimpan": null,
  "PIN baru disimpan": null,
  "PIN sekarang": null,
  "Bukan angka sama semua (111111) dan bukan berurutan (123456).":
    "Not all the same digit (111111) and not in a row (123456).",

  // Answers of the PIN operations and the durations of a hold
  "PIN harus 6 angka.": null,
  "PIN tidak boleh angka yang sama semua.": null,
  "PIN tidak boleh angka berurutan seperti 123456.": null,
  "Terlalu banyak salah. Coba lagi dalam {time}.": null,
  "Masukkan PIN dulu untuk mengubah pengaturan keamanan.": null,
  "Kedua PIN tidak sama.": null,
  "Tidak bisa diproses. Coba lagi.": null,
  "{n} detik": "{n} seconds",
  "{n} menit": null,

  // The Security category of the settings, its guard prompts and the choices of the automatic lock
  Keamanan: "Security",
  "PIN, kunci otomatis, sidik jari": null,
  "Kunci ZUV saat Anda meninggalkan komputer. Yang dikunci hanya tampilan; order, EA, Pantau, dan alert tetap berjalan.":
    null,
  "Masukkan PIN untuk membuka pengaturan Keamanan.": null,
  "Masukkan PIN untuk membuka bagian ini.": null,
  "5 menit": null,
  "15 menit": null,
  "30 menit": null,
  "1 jam": null,
};
