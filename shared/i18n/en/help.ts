export const help = {
  "Daftar isi panduan": "Guide contents",
  "Cari di panduan": "Search the guide",
  "mis. token, port, LIVE": "e.g. token, port, LIVE",
  "Tidak ada bagian yang cocok dengan “{q}”.": "No section matches “{q}”.",
  "Untuk peserta kelas. Versi aplikasi {version}, {date}.": "For class participants. App version {version}, {date}.",
  Isi: "Contents",
};
