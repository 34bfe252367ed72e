import { t } from "../../shared/i18n/t.ts";
import { weekdayClock } from "../base/format.ts";

const isMidnight = (time: Date) => time.getHours() === 0 && time.getMinutes() === 0;

/** The days and weeks of closed results don't begin at every reader's own midnight: where they don't, this tells when. */
export const countedSince = (start: number): string =>
  isMidnight(new Date(start)) ? "" : t("sejak {time}", { time: weekdayClock(start) });
