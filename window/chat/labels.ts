import { locale, type Phrase, t } from "../../shared/i18n/t.ts";
import { labelOf } from "../../shared/tool-labels.ts";
import { formatNumber, isToday, localClock } from "../base/format.ts";

/** What an empty conversation offers to ask. */
export const CHAT_STARTERS: readonly Phrase[] = [
  "Analisa XAUUSD hari ini dan cari zona buy yang masuk akal",
  "Review trading saya minggu ini",
  "Cek risiko akun saya sekarang",
  "Bandingkan kondisi BTCUSD dan XAUUSD di H1",
];

/** What the chat calls its own steps, with the fields of their input that are told after it. Others read as in the AI's log. */
const STEPS = new Map<string, [Phrase, ...fields: string[]]>([
  ["bridge_status", ["Memeriksa koneksi EA"]],
  ["get_account_summary", ["Membaca akun"]],
  ["get_positions", ["Membaca posisi terbuka"]],
  ["get_pending_orders", ["Membaca order pending"]],
  ["get_symbol_info", ["Membaca harga", "symbol"]],
  ["list_symbols", ["Membaca daftar simbol"]],
  ["get_candles", ["Membaca candle", "symbol", "timeframe"]],
  ["get_trade_history", ["Membaca riwayat trade"]],
  ["get_market_regime", ["Membaca arah pasar", "symbol"]],
  ["find_entry_zones", ["Mencari zona entry", "symbol"]],
  ["get_indicators", ["Menghitung indikator", "symbol", "timeframe"]],
  ["get_performance", ["Menghitung performa"]],
  ["get_performance_breakdown", ["Merinci hasil trading"]],
  ["get_trade_limits", ["Membaca batas risiko"]],
  ["calc_lot_size", ["Menghitung lot", "symbol"]],
  ["analyze_grid", ["Menganalisa grid", "symbol"]],
  ["get_exposure", ["Menghitung eksposur"]],
  ["get_correlation", ["Menghitung korelasi"]],
  ["get_stress_test", ["Menjalankan stress test"]],
  ["get_equity_curve", ["Membaca kurva equity"]],
  ["get_weekly_review", ["Menyusun review mingguan"]],
  ["get_events", ["Membaca kejadian"]],
  ["get_journal", ["Membaca jurnal"]],
  ["add_journal_note", ["Menulis catatan jurnal"]],
  ["list_alerts", ["Membaca alert"]],
  ["set_alert", ["Memasang alert"]],
  ["preview_order", ["Membuat preview order", "symbol"]],
  ["preview_close_position", ["Membuat preview tutup posisi"]],
  ["preview_modify_position", ["Membuat preview ubah SL/TP"]],
  ["preview_cancel_order", ["Membuat preview batal order"]],
  ["confirm_trade", ["Mencoba mengirim order"]],
]);

export function toolStepLabel(name: string, input: Record<string, unknown>): string {
  const step = STEPS.get(name);
  if (!step) return name.startsWith("render_") ? t("Membuat report") : labelOf(name, input);
  const [label, ...fields] = step;
  return [t(label), ...fields.map((field) => input[field]).filter((value) => typeof value === "string")].join(" ");
}

export const formatDollars = (amount: number): string => `$${formatNumber(amount, 2)}`;

/** When a conversation was last added to: the time of day today, else its date. */
export function chatTimeLabel(isoTime: string, now = Date.now()): string {
  const date = new Date(isoTime);
  if (Number.isNaN(date.getTime())) return "";
  if (isToday(isoTime, now)) return localClock(date.getTime());
  const year = date.getFullYear() === new Date(now).getFullYear() ? undefined : "numeric";
  return date.toLocaleDateString(locale(), { day: "numeric", month: "short", year });
}
