import { t } from "../../shared/i18n/t.ts";
import { zoneClockText, zoneDayStart } from "../base/clocks.ts";
import { studyEnv } from "../candles/study-env.ts";

const HOUR = 3_600_000;

/**
 * What the limit on the day's loss counts. Its day is the broker's, unlike that of the figures above the screens. `ofSeveral`:
 * of accounts whose brokers' clocks may differ; only the active one's is known here.
 */
export function useDayLossNote(ofSeveral = false): string {
  const hours = studyEnv.use().serverOffsetHours;
  const counted = [
    t("Rugi harian menghitung posisi asisten: yang tertutup hari ini dan floating sekarang."),
    t("Batas ini menolak order baru, tetapi tidak menutup posisi yang sudah terbuka: ruginya bisa melewati batas."),
  ].join(" ");
  const begins = t(
    ofSeveral
      ? "Hari baru tiap akun mulai tengah malam menurut jam brokernya sendiri."
      : "Hari baru mulai tengah malam menurut jam broker.",
  );
  if (hours === undefined) return `${counted} ${begins}`;
  const midnight = zoneDayStart(Date.now(), "server", hours * HOUR);
  const time = zoneClockText(midnight, "wib", hours * HOUR);
  if (ofSeveral) return `${counted} ${begins} ${t("Di akun aktif itu pukul {time} WIB.", { time })}`;
  return `${counted} ${t("Hari baru mulai pukul {time} WIB, tengah malam menurut jam broker.", { time })}`;
}
