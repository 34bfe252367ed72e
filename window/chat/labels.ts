import { locale, type Phrase } from "../../shared/i18n/t.ts";
import { formatNumber, isToday, localClock } from "../base/format.ts";

/** What an empty conversation offers to ask. */
export const CHAT_STARTERS: readonly Phrase[] = [
  "Analisa XAUUSD hari ini dan cari zona buy yang masuk akal",
  "Review trading saya minggu ini",
  "Cek risiko akun saya sekarang",
  "Bandingkan kondisi BTCUSD dan XAUUSD di H1",
];

export const formatDollars = (amount: number): string => `$${formatNumber(amount, 2)}`;

/** When a conversation was last added to: the time of day today, else its date. */
export function chatTimeLabel(isoTime: string, now = Date.now()): string {
  const date = new Date(isoTime);
  if (Number.isNaN(date.getTime())) return "";
  if (isToday(isoTime, now)) return localClock(date.getTime());
  const year = date.getFullYear() === new Date(now).getFullYear() ? undefined : "numeric";
  return date.toLocaleDateString(locale(), { day: "numeric", month: "short", year });
}
