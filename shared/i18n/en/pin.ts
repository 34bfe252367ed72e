/**
 * Maps Indonesian interface text about the PIN lock to its English wording, with the full
 * Indonesian sentence as the key. A lookup by that text finds an entry only if it matches
 * character for character, so rewording a sentence or changing its punctuation means changing the
 * key with it. Placeholders such as {n}, {time} and {key} have the same names on both sides,
 * because a renamed one would no longer match the value supplied for it. Markers such as {+s} and
 * {+ies} stand only in the English values, at word endings that vary with the count, as in "{n}
 * second{+s}"; the Indonesian nouns keep one form.
 */
export const pin = {
  // Padlock, fingerprint prompt and hidden notifications
  "membuka Zuvara": "unlock Zuvara",
  "Ada pemberitahuan baru. Buka ZUV untuk melihatnya.": "There is a new notification. Open ZUV to see it.",
  "Kunci ZUV ({key})": "Lock ZUV ({key})",
  "Kunci ZUV": "Lock ZUV",
  "Atur PIN untuk mengunci ZUV": "Set a PIN to lock ZUV",

  // Lock screen
  "PIN salah. Sisa {n} kali sebelum ditahan.": "Wrong PIN. {n} tr{+ies} left before a hold.",
  "PIN salah.": "Wrong PIN.",
  "Sidik jari tidak dikenali. Masukkan PIN.": "Fingerprint not recognized. Enter the PIN.",
  "akun demo": "demo account",
  "akun real": "real account",
  "Terlalu banyak salah. Papan angka ditahan {time}.": "Too many wrong tries. The keypad is held for {time}.",
  "ZUV terkunci": "ZUV is locked",
  "Masukkan PIN untuk membuka ZUV": "Enter the PIN to unlock ZUV",
  "Papan angka PIN": "PIN keypad",
  "Buka dengan Touch ID": "Unlock with Touch ID",
  "Hapus angka terakhir": "Delete the last digit",
  "Lupa PIN?": "Forgot the PIN?",
  "Tetap berjalan": "Still running",
  "ZUV tidak bisa mulai: Pantau, Tim Trading AI, dan alert tidak berjalan":
    "ZUV can't start: the Watcher, the AI Trading Team and alerts aren't running",
  "Pantau, Tim Trading AI, dan alert tetap berjalan": "The Watcher, the AI Trading Team and alerts keep running",
  "Order baru dari AI ditahan sampai dibuka; menutup, membatalkan, mengubah TP, dan merapatkan stop tetap bisa":
    "New orders by AI held until unlocked; AI can still close, cancel, change take profits and tighten stops",

  // Forgotten-PIN view and the PIN prompt of guarded places
  "Atur ulang PIN": "Reset PIN",
  "Lupa PIN? PIN hanya bisa dihapus dari luar ZUV: tutup ZUV, lalu hapus berkas di bawah ini. Setelah itu ZUV terbuka tanpa PIN, dan pengaturan kunci kembali ke bawaan.":
    "A forgotten PIN can only be removed from outside ZUV: close ZUV, then delete the file below. ZUV then opens without a PIN, and its lock settings start over.",
  "Kembali ke PIN": "Back to the PIN",
  "Masukkan PIN": "Enter PIN",
  Lanjut: "Continue",

  // Security settings: when ZUV locks
  "Masukkan PIN untuk mengubah pengaturan keamanan.": "Enter the PIN to change the security settings.",
  "Masukkan PIN untuk mengubah izin AI.": "Enter the PIN to change what AI may do.",
  "Masukkan PIN untuk pantauan dengan entry otomatis.": "Enter the PIN for a watch with automatic entries.",
  "Masukkan PIN untuk memulai peluang Tim Trading AI.": "Enter the PIN to start an opportunity of the AI Trading Team.",
  "Masukkan PIN untuk alert yang membuka peluang Tim Trading AI.":
    "Enter the PIN for an alert that opens an opportunity of the AI Trading Team.",
  "Terminal AI beberapa menit tidak dipakai. AI di dalamnya tetap bekerja.":
    "The AI Terminal has not been used for a while. The AI in it goes on working.",
  "Masukkan PIN untuk memberi tugas ke AI di Terminal.": "Enter the PIN to give the AI in the Terminal a task.",
  "MT5 terputus dari broker": "MT5 has lost its broker",
  "Masukkan PIN untuk membuka Terminal AI.": "Enter the PIN to open the AI Terminal.",
  "Buka dengan Windows Hello": "Unlock with Windows Hello",
  "Sidik jari di Mac. Di Windows memakai Windows Hello. PIN tetap bisa dipakai.":
    "Fingerprint on a Mac, Windows Hello on Windows. The PIN still works.",
  "Windows Hello belum bisa dipakai dari ZUV di versi ini. Buka dengan PIN.":
    "Windows Hello cannot be used from ZUV in this version yet. Unlock with the PIN.",
  "Komputer ini tidak punya Touch ID yang bisa dipakai. Buka dengan PIN.":
    "This computer has no Touch ID that can be used. Unlock with the PIN.",
  "Kunci aplikasi": "App lock",
  "PIN aktif": "PIN is on",
  "PIN belum diatur": "No PIN set",
  "6 angka. Diminta saat membuka ZUV dan saat ZUV terkunci.":
    "6 digits. Asked for when ZUV opens and when it is locked.",
  "Atur PIN 6 angka untuk mengunci ZUV.": "Set a 6-digit PIN to lock ZUV.",
  "Ubah PIN": "Change PIN",
  "Kunci otomatis saat tidak dipakai": "Lock automatically when not in use",
  "Dihitung dari klik atau ketikan terakhir di ZUV.": "Counted from the last click or key press in ZUV.",
  "Kunci saat komputer tidur atau layar dikunci": "Lock when the computer sleeps or its screen is locked",
  "Kunci saat ZUV diperkecil": "Lock when ZUV is minimized",
  "Kunci sekarang": "Lock now",
  "Bisa juga dari tombol gembok di bilah atas. Selagi Anda mengetik di Terminal AI, Ctrl+L tidak mengunci.":
    "Also on the padlock button in the top bar. While you type in the AI Terminal, Ctrl+L does not lock.",
  "Bisa juga dari tombol gembok di bilah atas.": "Also on the padlock button in the top bar.",
  PIN: "PIN",

  // Security settings: while locked, and where the PIN is asked again
  "Selama terkunci": "While locked",
  "Order oleh AI": "Orders by AI",
  "Pantau dan Tim Trading AI tetap menganalisis. Pilih apakah order dari AI tetap dikirim selama ZUV terkunci. Yang ditahan tidak dikirim belakangan. AI tetap bisa menutup posisi, membatalkan order, mengubah TP, dan merapatkan stop, dan order bersyarat yang sudah menunggu tetap dikirim.":
    "The Watcher and the AI Trading Team keep analyzing. Choose whether orders by AI are still sent while ZUV is locked. What is held is not sent later. AI can still close positions, cancel orders, change take profits and tighten stops, and conditional orders that already wait are still sent.",
  "Tetap dikirim": "Still sent",
  "Ditahan sampai dibuka": "Held until unlocked",
  "Tampilkan nama akun di layar kunci": "Show the account name on the lock screen",
  "Layar kunci tidak pernah menampilkan saldo atau isi posisi, hanya jumlah posisinya.":
    "The lock screen never shows the balance or the positions themselves, only how many there are.",
  "Sembunyikan isi notifikasi desktop": "Hide the content of desktop notifications",
  'Notifikasi hanya bertuliskan "Ada pemberitahuan baru" sampai ZUV dibuka.':
    'Notifications only say "There is a new notification" until ZUV is unlocked.',
  "Minta PIN lagi untuk": "Ask for the PIN again to",
  "Walau ZUV sedang terbuka, bagian ini tetap meminta PIN, paling sering sekali dalam 10 menit. Bawaannya mati supaya tidak memperlambat saat genting.":
    "Even while ZUV is unlocked, these places ask for the PIN, at most once in 10 minutes. Off by default, so that nothing slows you down in a critical moment.",
  "Membuka Order dan risiko": "Open Orders and risk",
  "Lot maksimal, batas rugi harian, mode Sell/Buy": "Maximum lot, daily loss limit, Sell/Buy mode",
  "Membuka pengaturan AI": "Open the AI settings",
  "Juga membuka Terminal AI atau memberinya tugas, menyalakan pantauan dengan entry otomatis, dan memulai peluang Tim Trading AI yang otomatis, juga lewat alert":
    "Also to open the AI Terminal or give it a task, switch on a watch with automatic entries, and start an automatic opportunity of the AI Trading Team, by an alert too",
  "Membuka bagian Keamanan ini": "Open this Security section",
  "Selalu, tidak bisa dimatikan": "Always, cannot be turned off",
  "Kunci PIN menutup tampilan ZUV. Ini tidak menggantikan kata sandi akun komputer atau enkripsi disk: orang yang membuka berkas data ZUV langsung tetap bisa membacanya.":
    "The PIN lock covers the ZUV window. It does not replace your computer account password or disk encryption: someone who opens ZUV's data files directly can still read them.",

  // Dialog to set, change or turn off the PIN
  "PIN baru": "New PIN",
  "Ulangi PIN baru": "Repeat the new PIN",
  "Atur PIN": "Set PIN",
  "PIN 6 angka untuk mengunci ZUV. Ingat baik-baik.": "A 6-digit PIN that locks ZUV. Remember it well.",
  "Simpan PIN": "Save PIN",
  "Masukkan PIN baru dua kali.": "Enter the new PIN twice.",
  "Simpan PIN baru": "Save new PIN",
  "Matikan PIN": "Turn off PIN",
  "ZUV tidak akan terkunci lagi, termasuk kunci otomatis dan Touch ID.":
    "ZUV will no longer lock, neither automatically nor with Touch ID.",
  "PIN dimatikan": "PIN turned off",
  "PIN disimpan": "PIN saved",
  "PIN baru disimpan": "New PIN saved",
  "PIN sekarang": "Current PIN",
  "Bukan angka sama semua (111111) dan bukan berurutan (123456).":
    "Not all the same digit (111111) and not in a row (123456).",

  // Answers of the PIN operations and the durations of a hold
  "PIN harus 6 angka.": "The PIN must have 6 digits.",
  "PIN tidak boleh angka yang sama semua.": "The PIN cannot be all the same digit.",
  "PIN tidak boleh angka berurutan seperti 123456.": "The PIN cannot be digits in a row such as 123456.",
  "Terlalu banyak salah. Coba lagi dalam {time}.": "Too many wrong tries. Try again in {time}.",
  "Masukkan PIN dulu untuk mengubah pengaturan keamanan.": "Enter the PIN first to change the security settings.",
  "Kedua PIN tidak sama.": "The two PINs are not the same.",
  "Tidak bisa diproses. Coba lagi.": "This could not be done. Try again.",
  "{n} detik": "{n} second{+s}",
  "{n} menit": "{n} minute{+s}",

  // Security category, guard prompts and lock times
  Keamanan: "Security",
  "PIN, kunci otomatis, sidik jari": "PIN, automatic lock, fingerprint",
  "Kunci ZUV saat Anda meninggalkan komputer. Yang dikunci hanya tampilan; order, EA, Pantau, dan alert tetap berjalan.":
    "Lock ZUV when you leave the computer. Only the window is locked; orders, the EA, the Watcher and alerts keep running.",
  "Masukkan PIN untuk membuka pengaturan Keamanan.": "Enter the PIN to open the Security settings.",
  "Masukkan PIN untuk membuka bagian ini.": "Enter the PIN to open this section.",
  "PIN terakhir dimasukkan lebih dari 10 menit yang lalu. Yang sudah Anda ketik di sini masih ada.":
    "The PIN was last entered more than 10 minutes ago. What you have typed here is still there.",
  "Masukkan PIN untuk mengubah batas risiko.": "Enter the PIN to change the risk limits.",
  "Masukkan PIN untuk mengubah Order dan risiko.": "Enter the PIN to change Orders and risk.",
  "5 menit": "5 minutes",
  "15 menit": "15 minutes",
  "30 menit": "30 minutes",
  "1 jam": "1 hour",
};
