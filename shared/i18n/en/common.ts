export const common = {
  Bahasa: "Language",
  "Bahasa aplikasi. Mengganti bahasa memuat ulang jendela.": "The app's language. Changing it reloads the window.",
  Batal: "Cancel",
  Simpan: "Save",
  Tutup: "Close",
  Hapus: "Delete",
  Ubah: "Edit",
  "Coba lagi": "Try again",
  Ya: "Yes",
  Tidak: "No",
  "Tim Trading AI": "AI Trading Team",
  'Ini bisa mengirim order sendiri, jadi Enter saja tidak cukup. Tekan "{button}".':
    'This may send orders by itself, so Enter alone is not enough. Press "{button}".',
  "Terlalu panjang: {n} karakter, paling banyak {most}.": "Too long: {n} characters, at most {most}.",
  "Yang belum Anda simpan sudah dipulihkan.": "What you had not saved is back.",
  "Ini sudah berjalan sejak Anda membuka jadwalnya, dan dengan jadwal baru akan berjalan lagi: {time}. Simpan lagi kalau memang mau dijalankan lagi.":
    "This has run since you opened its schedule, and with the new one it runs again: {time}. Save again if you want it to run again.",
  "Yang Anda ubah di sini juga sudah diubah di tempat lain, mungkin oleh AI. Simpan lagi untuk menimpanya.":
    "What you changed here has also been changed elsewhere, perhaps by an AI. Save again to overwrite it.",
  "sisa {time}": "{time} left",
  Disalin: "Copied",
  "Akun aktif berganti saat Anda mengklik. Periksa dulu, lalu klik sekali lagi.":
    "The active account changed as you clicked. Check first, then click once more.",
  "Layar berubah saat Anda mengklik. Periksa dulu, lalu klik sekali lagi.":
    "The screen changed as you clicked. Check first, then click once more.",
  "Tombol keyboard itu mungkin untuk hal lain, jadi tidak ada yang dikirim. Klik tombolnya, atau pilih lagi dengan Tab.":
    "That key may have been meant for something else, so nothing was sent. Click the button, or go to it again with Tab.",
};
