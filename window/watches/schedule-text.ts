/*
 * Puts a watch's schedule into a short text. A simple schedule is told in full, by its interval,
 * days and hours, while a weekly one is told only by its number of rounds.
 */
import { t } from "../../shared/i18n/t.ts";
import type { WatchConfig } from "../../shared/watch.ts";
import { roundsPerWeek, type WatchSlot } from "../../shared/watch-schedule.ts";
import { clockDigits, weekdayShort } from "../base/format.ts";
import { WEEK_ORDER } from "../schedule/editable.ts";

/**
 * A slot is either one time, known by its `at`, or a span with `from` and `to`.
 */
export const watchSlotText = (slot: WatchSlot): string =>
  "at" in slot
    ? clockDigits(slot.at)
    : t("{from} sampai {to}", { from: clockDigits(slot.from), to: clockDigits(slot.to) });

function watchDaysText(days: readonly number[]): string {
  // Filtering the week rather than `days` puts the days in the week's order and drops duplicates:
  // 5, 1, 2, 3, 4 becomes 1 to 5 and matches the working days below.
  const chosen = WEEK_ORDER.filter((day) => days.includes(day));
  if (chosen.length === 7) return t("setiap hari");
  if (chosen.join("") === "12345") return t("hari kerja");
  // Saturday is 6 and Sunday 0, and the week ends with Sunday, hence "60" and not "06".
  if (chosen.join("") === "60") return t("Sabtu dan Minggu");
  return chosen.map(weekdayShort).join(", ");
}

export function watchScheduleText({ schedule, every_min: n }: Pick<WatchConfig, "schedule" | "every_min">): string {
  if (schedule.kind === "weekly") {
    return t("Jam diatur per hari, {n} putaran seminggu", { n: roundsPerWeek(schedule, n) });
  }
  // The hours are read only if the schedule doesn't cover the whole day.
  const { all_day, from = "", to = "" } = schedule;
  const days = watchDaysText(schedule.days);
  return all_day
    ? t("Tiap {n} menit, {days}, sepanjang hari", { n, days })
    : t("Tiap {n} menit, {days} {from} sampai {to} WIB", { n, days, from: clockDigits(from), to: clockDigits(to) });
}
