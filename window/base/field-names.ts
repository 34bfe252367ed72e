import type { Phrase } from "../../shared/i18n/t.ts";

/** What people type, by the names that tools and settings have for it: as the forms label it. */
const FIELD_NAMES = {
  // The order form, its grid and its lot from a risk
  symbol: "Simbol",
  volume: "Lot",
  price: "Harga order",
  limit_price: "Harga limit",
  sl: "Stop loss",
  tp: "Take profit",
  expires_in_minutes: "Hapus otomatis setelah",
  orders: "Jumlah order",
  step: "Jarak antar order",
  first_price: "Harga order pertama",
  lot_add: "Tambah tiap order",
  lot_multiplier: "Pengali",
  basket_profit: "Target total untung",
  risk_usd: "Risiko maksimal (USD)",
  sl_price: "Stop loss",
  entry_price: "Harga order",

  // Alerts, routines and the journal
  value: "Nilai alert",
  name: "Nama",
  prompt: "Permintaan untuk AI",
  note: "Catatan",
  ticket: "Ticket",
  tags: "Tag",

  // The settings
  alias: "Nama tampilan",
  maxAccounts: "Akun yang boleh terhubung sekaligus",
  beastLimit: "Batas antrean",
  beastAgeSec: "Umur antrean",
  stepsPerMinute: "Batas langkah per menit",
  stepsPerSession: "Batas langkah per sesi",
  usdIdrRate: "Kurs rupiah per 1 USD",
  updateSource: "Lokasi rilis",
} as const satisfies Record<string, Phrase | "Lot" | "Stop loss" | "Take profit" | "Ticket" | "Tag">;

/** The label of "sl", "tags.2" or "aiUiPermissions.stepsPerMinute"; none for what no form asks for. */
export function fieldName(path: string): string | undefined {
  const field = path.split(".").findLast((part) => !/^\d+$/.test(part)) ?? "";
  return Object.hasOwn(FIELD_NAMES, field) ? FIELD_NAMES[field as keyof typeof FIELD_NAMES] : undefined;
}
