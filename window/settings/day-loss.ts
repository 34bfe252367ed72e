import { t } from "../../shared/i18n/t.ts";
import { zoneClockText, zoneDayStart } from "../base/clocks.ts";
import { studyEnv } from "../candles/study-env.ts";

const HOUR = 3_600_000;

/** What the limit on the day's loss counts. Its day is the broker's, unlike that of the figures above the screens. */
export function useDayLossNote(): string {
  const hours = studyEnv.use().serverOffsetHours;
  const counted = [
    t("Rugi harian menghitung posisi asisten: yang tertutup hari ini dan floating sekarang."),
    t("Batas ini menolak order baru, tetapi tidak menutup posisi yang sudah terbuka: ruginya bisa melewati batas."),
  ].join(" ");
  if (hours === undefined) return `${counted} ${t("Hari baru mulai tengah malam menurut jam broker.")}`;
  const midnight = zoneDayStart(Date.now(), "server", hours * HOUR);
  const time = zoneClockText(midnight, "wib", hours * HOUR);
  return `${counted} ${t("Hari baru mulai pukul {time} WIB, tengah malam menurut jam broker.", { time })}`;
}
