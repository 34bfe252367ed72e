import type { Phrase } from "./i18n/t.ts";

/** Why a run was left out, by how the task runner's result begins. The first match counts. */
const LEFT_OUT: [start: string, note: Phrase][] = [
  ["skipped: the market", "Terakhir dilewati: pasar sedang tutup"],
  ["skipped: a position", "Terakhir dilewati: masih ada posisi di simbol ini"],
  ["skipped: the case", "Terakhir dilewati: peluang sebelumnya belum selesai"],
  ["skipped: another case", "Terakhir dilewati: ada peluang lain yang masih berjalan di simbol ini"],
  ["skipped: its account", "Terakhir dilewati: akunnya sudah dihapus"],
  ["skipped: trading by AI", "Terakhir dilewati: AI sedang dijeda"],
  ["skipped: ZUV is locked", "Terakhir dilewati: ZUV sedang terkunci"],
  ["skipped", "Terakhir dilewati"],
  ["stopped: ZUV", "Terakhir terputus: periksa apa yang belum dikerjakan"],
  ["stopped", "Terakhir berhenti sebelum selesai"],
  ["missed: no AI", "Terakhir terlewat: tidak ada AI yang berjalan di Terminal"],
  ["missed: MT5", "Terakhir terlewat: MT5 tidak terhubung pada waktunya"],
  ["missed: the team", "Terakhir terlewat: jumlah peluang Tim yang berjalan sekaligus sudah penuh"],
  ["missed: the app window", "Terakhir terlewat: layar menampilkan akun lain pada waktunya"],
  ["missed: an AI", "Terakhir terlewat: pada waktunya AI sudah membatalkan atau mengubahnya"],
  ["missed: the app was open", "Terakhir terlewat: ZUV terbuka pada waktunya, tetapi belum bisa memulainya"],
  ["missed", "Terakhir terlewat: pada waktunya aplikasi tidak terbuka, atau komputer tidur"],
];

/** What a run that was left out or broken off is called; `needsReason`: its note doesn't tell why. */
export function leftOut(result: string): { note: Phrase; needsReason: boolean } | undefined {
  const known = LEFT_OUT.find(([start]) => result.startsWith(start));
  return known && { note: known[1], needsReason: !known[0].includes(":") };
}
