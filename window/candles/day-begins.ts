import { t } from "../../shared/i18n/t.ts";
import { zoneClockText, zoneDayStart } from "../base/clocks.ts";
import { studyEnv } from "./study-env.ts";

const HOUR = 3_600_000;

/** When the active account's next day begins by its broker's clock; none while that isn't known. */
export function useBrokerMidnight(): string | undefined {
  const hours = studyEnv.use().serverOffsetHours;
  return hours === undefined
    ? undefined
    : zoneClockText(zoneDayStart(Date.now(), "server", hours * HOUR), "wib", hours * HOUR);
}

/** Unlike that of the figures above the screens, the day of the limit on its loss is the broker's. */
export function useDayBegins(): string {
  const time = useBrokerMidnight();
  return time === undefined
    ? t("Hari baru mulai tengah malam menurut jam broker.")
    : t("Hari baru mulai pukul {time} WIB, tengah malam menurut jam broker.", { time });
}
