import { existsSync, readdirSync } from "node:fs";
import { basename, join } from "node:path";
import { readJsonFile } from "../core/read-json-file.ts";
import type { MessageBox } from "../desktop/dialogs.ts";
import { type Phrase, t } from "../shared/i18n/t.ts";
import { recordOf } from "../shared/is-record.ts";

/** What a folder that was in use always has, and what its user must know when it is gone. */
const FILES = {
  "risk.json":
    "risk.json, batas risiko Anda, juga batas sendiri tiap akun: batas awal dipakai, dan order baru menunggu sampai Anda memeriksa lalu menyimpan batas risiko.",
  "settings.json": "settings.json, pengaturan Anda: semuanya kembali ke awal, termasuk mode order dan izin untuk AI.",
  "data/store.sqlite":
    "store.sqlite, data Anda: jurnal, gambar di chart, rencana, dan otomasi yang disimpan ZUV mulai kosong. Order bersyarat yang dijaga EA di MT5 baru ditarik saat MT5 itu tersambung lagi, dan bisa terkirim sebelum itu. Posisi dari Pantau dan Tim Trading AI tidak dijaga lagi.",
  "data/audit.sqlite":
    "audit.sqlite, catatan order: catatannya mulai kosong. Yang sedang dikirim atau diubah saat ZUV terakhir tertutup tidak diketahui lagi, begitu juga target total grid yang belum diterima EA: periksa posisi, order, dan grid Anda.",
  "data/chat.sqlite": "chat.sqlite, percakapan dengan AI Chat dan biayanya: mulai kosong.",
  "window.json":
    "window.json, yang diingat jendela ZUV: alert harga yang dipantau ZUV, susunan chart, dan isian yang belum disimpan mulai kosong. Alert yang dijaga EA di MT5 tetap berbunyi.",
} as const satisfies Record<string, Phrase>;

export type LostFile = keyof typeof FILES;

/** What begins anew with this file. */
export function lossOf(path: string): string {
  const name = (Object.keys(FILES) as LostFile[]).find((file) => basename(file) === basename(path));
  return name ? t(FILES[name]) : "";
}

/** Files that every run leaves in its folder. A folder that was prepared for a first start has none of them. */
const TRACES = ["data/audit.sqlite", "window.json"];

/** Stands in the name of a file that was set aside. */
export const DAMAGED = ".damaged-";

/** Settings that name an account have served one: on their own, they were copied from a folder that was in use. */
function nameAnAccount(settings: string): boolean {
  try {
    return Boolean(recordOf(readJsonFile(settings)).activeAccount);
  } catch {
    // The start reads them again, and tells what is wrong.
    return false;
  }
}

function hasTexts(userData: string): boolean {
  try {
    return Object.keys(recordOf(readJsonFile(join(userData, "window.json")))).length > 0;
  } catch {
    return false;
  }
}

/** Read before the start makes anew what isn't there. A window that isn't new has its texts in its browser, too. */
export function lostFiles(userData: string, isNewWindow: boolean): LostFile[] {
  const present = (file: string) =>
    file === "window.json" ? !isNewWindow || hasTexts(userData) : existsSync(join(userData, file));
  const used =
    TRACES.some((file) => existsSync(join(userData, file))) ||
    readdirSync(userData).some((name) => name.includes(DAMAGED)) ||
    nameAnAccount(join(userData, "settings.json"));
  return used ? (Object.keys(FILES) as LostFile[]).filter((file) => !present(file)) : [];
}

/** How to go on with copies of these files. */
export const putBack = (files: readonly string[]): string =>
  t("Jika Anda punya salinannya, tutup ZUV, kembalikan ke tempatnya, lalu buka lagi:\n{files}", {
    files: files.join("\n"),
  });

/** Its first button leads to the limits when those were lost. */
export function lostQuestion(lost: readonly LostFile[], folder: string): MessageBox {
  return {
    kind: "warning",
    message: t("Ada file yang hilang dari folder data"),
    detail: [...lost.map((file) => t(FILES[file])), putBack(lost.map((file) => join(folder, file)))].join("\n\n"),
    buttons: lost.includes("risk.json") ? [t("Periksa batas risiko"), t("Nanti")] : [t("Mengerti")],
  };
}

export const liveHeldNotice = (): MessageBox => ({
  kind: "warning",
  message: t("ZUV mulai dalam simulasi"),
  detail: t(
    "settings.json meminta mode LIVE, tetapi folder data ini terakhir dipakai dalam simulasi. Batas risiko tidak ikut di file itu: periksa dulu sebelum mengaktifkan LIVE.",
  ),
  buttons: [t("Mengerti")],
});

export const lostPinNotice = (): MessageBox => ({
  kind: "warning",
  message: t("ZUV terbuka tanpa PIN"),
  detail: t(
    'pin.json, kunci PIN Anda, tidak bisa dibaca. Pengaturan kunci kembali ke bawaan: "Order oleh AI" menjadi "Tetap dikirim". Pasang PIN lagi di Pengaturan > Keamanan, lalu periksa pengaturannya.',
  ),
  buttons: [t("Mengerti")],
});
