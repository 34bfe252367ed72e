export const help = {
  "Daftar isi panduan": "Guide contents",
  "Panduan setup Zuvara": "Zuvara setup guide",
  "Layar Pasar: menu di kiri, akun dan mode di atas, chart di tengah.":
    "The Market screen: the menu on the left, account and mode at the top, the chart in the middle.",
  "Langkah 3 di MT5: tab Experts, kedua centang, 127.0.0.1 di daftar, lalu OK.":
    "Step 3 in MT5: the Experts tab, both ticks, 127.0.0.1 in the list, then OK.",
  "Contoh slip di mode simulasi. Baca ruginya sebelum menekan tombol.":
    "An example slip in simulation. Read the loss before you press the button.",
  "Cari di panduan": "Search the guide",
  "mis. token, port, LIVE": "e.g. token, port, LIVE",
  "Tidak ada bagian yang cocok dengan “{q}”.": "No section matches “{q}”.",
  "Untuk peserta kelas. Versi aplikasi {version}, {date}.": "For class participants. App version {version}, {date}.",
  Isi: "Contents",
};
