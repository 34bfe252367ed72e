import { type Phrase, t } from "./i18n/t.ts";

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

const find = (result: string) => LEFT_OUT.find(([start]) => result.startsWith(start)) ?? [];

/** Why a run was left out. `reasons` are what is known of one whose result begins with no cause. */
export function whyLeftOut(result: string, reasons = ""): string {
  const [start = "", note] = find(result);
  if (!note || start.startsWith("stopped: ")) return "";
  const [, why = reasons] = /: (.+)/.exec(t(note)) ?? [];
  return why;
}

/** What a task's last run is called that was left out or broken off, and why; nothing when it was neither. */
export function leftOut(result: string, reasons?: string): string | undefined {
  const [, note] = find(result);
  if (!note) return undefined;
  const called = t(note);
  return called.includes(": ") || !reasons ? called : `${called}: ${reasons}`;
}

/** What the result itself holds of an error, in an AI's words. */
export const errorIn = (result: string): string | undefined =>
  /^(?:skipped|stopped at step \d+): (.+)/s.exec(result)?.[1];
