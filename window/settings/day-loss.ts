import { t } from "../../shared/i18n/t.ts";
import { useBrokerMidnight, useDayBegins } from "../candles/day-begins.ts";

/** What the limit on the day's loss counts. `ofSeveral`: of accounts whose brokers' clocks may differ; only the active one's is known here. */
export function useDayLossNote(ofSeveral = false): string {
  const [begins, time] = [useDayBegins(), useBrokerMidnight()];
  const counted = [
    t("Rugi harian menghitung posisi asisten: yang tertutup hari ini dan floating sekarang."),
    t("Batas ini menolak order baru, tetapi tidak menutup posisi yang sudah terbuka: ruginya bisa melewati batas."),
  ].join(" ");
  if (!ofSeveral) return `${counted} ${begins}`;
  const each = t("Hari baru tiap akun mulai tengah malam menurut jam brokernya sendiri.");
  return [counted, each, time && t("Di akun aktif itu pukul {time} WIB.", { time })].filter(Boolean).join(" ");
}
