/*
 * Holds the rows and presets of the AI permission settings as data, with two questions about the
 * saved settings. The two row lists decide under which heading a kind is shown. Which preset is in
 * use is stored nowhere: `matchingPreset` works it out by comparing the permissions with each
 * preset's values.
 */
import { AI_UI_PRESETS } from "../../../shared/ai-presets.ts";
import type { Phrase } from "../../../shared/i18n/t.ts";
import type { EditableSettings, UiPermissionKind, UiPermissions } from "../../../shared/settings.ts";

/**
 * The texts are phrases and not yet translated. These lists are built once, when the module loads,
 * so whoever shows a row must pass them through `t`.
 */
export interface KindRow {
  kind: UiPermissionKind;
  name: Phrase;
  about?: Phrase;
}

const DELETES = "Menghapus yang mungkin Anda buat sendiri selalu ditanyakan dulu.";

export const PRESET_KINDS: KindRow[] = [
  {
    kind: "look",
    name: "Tampilan: tema, kepadatan, suara, notifikasi",
    about: "Mematikan notifikasi selalu ditanyakan dulu.",
  },
  { kind: "chart", name: "Chart: tata letak, simbol, timeframe, indikator, workspace, rutinitas saya", about: DELETES },
  { kind: "drawing", name: "Ubah atau hapus gambar chart milik saya" },
  { kind: "watchlist", name: "Watchlist: buat, ubah, hapus", about: DELETES },
  { kind: "alert", name: "Alert: buat, ubah, hapus" },
  { kind: "journal", name: "Jurnal: tulis, hapus catatan", about: DELETES },
  { kind: "export", name: "Ekspor berkas (PDF, CSV, report)" },
  { kind: "language", name: "Ganti bahasa" },
  {
    kind: "scheduled",
    name: "Sesi yang dimulai tugas terjadwal",
    about:
      "Mengoperasikan jendela ZUV dari tugas terjadwal. Tugasnya sendiri tetap berjalan: jeda atau batalkan di Otomasi.",
  },
];

/** No preset touches these. */
export const RISKY_KINDS: KindRow[] = [
  {
    kind: "order",
    name: "Tombol order",
    about:
      "Layar Order, tombol Sell dan Buy di chart, slip (kecuali slip AI Chat), dan membuka peluang tim. Batas risiko tetap memeriksa setiap order.",
  },
  {
    kind: "position",
    name: "Posisi dan order menunggu",
    about: "Tutup posisi, ubah SL dan TP, TAKE CUAN, batalkan order atau rencana.",
  },
  { kind: "risk", name: "Batas risiko", about: "AI bisa melonggarkan pagar yang menahannya sendiri." },
  {
    kind: "terminalInput",
    name: "Masukan Terminal",
    about: "Mengetik perintah ke Terminal, memulai AI, membuka dan menutup sesi.",
  },
];

type PresetId = keyof typeof AI_UI_PRESETS;

/**
 * The order is that of the buttons, and also the one in which `matchingPreset` tries them. Each id
 * must be a key of `AI_UI_PRESETS`, which the type enforces.
 */
export const PRESETS: { id: PresetId; name: Phrase; about: Phrase }[] = [
  { id: "full", name: "Otomasi penuh", about: "AI bekerja tanpa bertanya" },
  { id: "balanced", name: "Seimbang", about: "Bertanya sebelum menulis atau menghapus" },
  { id: "careful", name: "Hati-hati", about: "Bertanya untuk hampir semua, pelan" },
];

/**
 * Compares only the keys that a preset itself has. Changing another one, such as `order`,
 * therefore leaves the preset chosen, while a single different value among its own keys rules it
 * out. Undefined means that the user has a mix of their own.
 */
export function matchingPreset(permissions: UiPermissions): PresetId | undefined {
  const now = new Map(Object.entries(permissions));
  return PRESETS.find(({ id }) => Object.entries(AI_UI_PRESETS[id]).every(([key, value]) => now.get(key) === value))
    ?.id;
}

/** Whether the slip's review keeps the terminal's AI from pressing buttons that its permissions allow. */
export function slipOverrules(
  settings: Pick<EditableSettings, "aiUiControl" | "aiUiPermissions" | "terminalOrders">,
): boolean {
  // With `order` "never" and `position` "ask" there is still something to overrule, so the answer
  // can be true. With both on "never" it is false: those buttons are out of reach anyway.
  const { order, position } = settings.aiUiPermissions;
  return (
    settings.aiUiControl.terminal === "act" &&
    settings.terminalOrders !== "auto" &&
    (order !== "never" || position !== "never")
  );
}
