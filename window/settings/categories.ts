import { type Phrase, t } from "../../shared/i18n/t.ts";
import type { PinView } from "../../shared/pin.ts";
import { AI_DENY, type AiMark, aiAllow } from "../base/widgets/ai-marks.ts";

export interface SettingsCategory {
  name(): string;
  sub: Phrase;
  about: Phrase;
  /** Lines on a grid of 20 units. */
  icon: string;
  /** What an AI may do in it. Without one each of its sections says it. */
  ai?: AiMark;
}

/** In the order of the list and of the boxes. */
export const SETTINGS_CATEGORIES = {
  akun: {
    name: () => t("Akun"),
    sub: "Akun MT5",
    about: "Akun MT5 yang pernah terhubung lewat EA ZUV.",
    icon: "M10 9.5a3 3 0 1 0 0-6 3 3 0 0 0 0 6M4 16.5a6 6 0 0 1 12 0",
    ai: AI_DENY,
  },
  order: {
    name: () => t("Order dan risiko"),
    sub: "Mode, batas, one-click, magic",
    about: "Apa yang boleh dikirim ke broker, seberapa besar, dan dengan berapa klik.",
    icon: "M10 2.5l6 2.2v4.6c0 4-2.6 6.7-6 8.2-3.4-1.5-6-4.2-6-8.2V4.7zM7.4 9.9l1.9 1.9 3.4-3.6",
  },
  tampil: {
    name: () => t("Tampilan"),
    sub: "Tema, bahasa, harga, penanda",
    about: "Cara aplikasi terlihat dan seberapa sering angka diperbarui.",
    icon: "M3 4h14v9.5H3zM10 13.5v3M7 16.5h6",
    ai: aiAllow("look"),
  },
  notif: {
    name: () => t("Notifikasi"),
    sub: "Desktop, Telegram",
    about: "Ke mana aplikasi memberi tahu Anda.",
    icon: "M5.5 8.8a4.5 4.5 0 0 1 9 0c0 3.6 1.6 4.9 1.6 4.9H3.9s1.6-1.3 1.6-4.9M8.6 16.3a1.7 1.7 0 0 0 2.8 0",
    ai: aiAllow("look"),
  },
  ai: {
    name: () => "AI",
    sub: "AI Chat, Claude, Terminal",
    about: "Asisten di dalam aplikasi dan sambungan ke Claude di luar aplikasi.",
    icon: "M4.5 3.5h11A1.5 1.5 0 0 1 17 5v7a1.5 1.5 0 0 1-1.5 1.5H9l-3.5 3v-3h-1A1.5 1.5 0 0 1 3 12V5a1.5 1.5 0 0 1 1.5-1.5M6.5 7h7M6.5 10h4.5",
    ai: AI_DENY,
  },
  aman: {
    name: () => t("Keamanan"),
    sub: "PIN, kunci otomatis, sidik jari",
    about:
      "Kunci ZUV saat Anda meninggalkan komputer. Yang dikunci hanya tampilan; order, EA, Pantau, dan alert tetap berjalan.",
    icon: "M5 9h10v7.5H5zM7 9V6.5a3 3 0 0 1 6 0V9",
    ai: AI_DENY,
  },
  lapor: {
    name: () => t("Laporan"),
    sub: "Kurs rupiah, folder report",
    about: "Setelan untuk report dan padanan rupiah.",
    icon: "M11.5 2.5H6A1.5 1.5 0 0 0 4.5 4v12A1.5 1.5 0 0 0 6 17.5h8a1.5 1.5 0 0 0 1.5-1.5V6.5zM11.5 2.5v4h4M7.5 10.5h5M7.5 13.5h5",
    ai: AI_DENY,
  },
  app: {
    name: () => t("Aplikasi"),
    sub: "Versi, pembaruan, EA, MT5, data",
    about: "Versi yang terpasang, pembaruan, dan berkas aplikasi.",
    icon: "M10 13a3 3 0 1 0 0-6 3 3 0 0 0 0 6M10 2.5v2M10 15.5v2M2.5 10h2M15.5 10h2M4.7 4.7l1.4 1.4M13.9 13.9l1.4 1.4M4.7 15.3l1.4-1.4M13.9 6.1l1.4-1.4",
    ai: AI_DENY,
  },
} as const satisfies Record<string, SettingsCategory>;

export type CategoryId = keyof typeof SETTINGS_CATEGORIES;

const isCategory = (id: string | null | undefined): id is CategoryId =>
  typeof id === "string" && Object.hasOwn(SETTINGS_CATEGORIES, id);

const segmentsOf = (hash: string) => hash.replace(/^#\/?/, "").split("/");

/** "#/pengaturan/order" names its second segment. */
export function categoryFromHash(hash: string): CategoryId | undefined {
  const id = segmentsOf(hash)[1];
  return isCategory(id) ? id : undefined;
}

/** "#/pengaturan/ai/tim" leads to the element of that category whose id is "tim". */
export const placeFromHash = (hash: string): string | undefined =>
  (categoryFromHash(hash) && segmentsOf(hash)[2]) || undefined;

/** Whether the PIN guards a category. Until the PIN's state is known, all that it may guard count as guarded. */
export function isPinGuarded(id: CategoryId, pin: PinView | undefined): boolean {
  if (pin && !pin.set) return false;
  return id === "aman" || (id === "order" && pin?.cfg.ask.risk !== false) || (id === "ai" && pin?.cfg.ask.ai !== false);
}

/** Guarded, and no good PIN was given lately. */
export const isPinClosed = (id: CategoryId, pin: PinView | undefined): boolean =>
  isPinGuarded(id, pin) && !pin?.granted;
