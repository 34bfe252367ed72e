/*
 * Shows one toggle button per weekday and hands the whole changed list to onChange, keeping no
 * state itself. The list's own order doesn't matter here: the buttons follow WEEK_ORDER, and
 * fieldsOfKind sorts the days before they are sent.
 */
import { t } from "../../shared/i18n/t.ts";
import { weekdayLong, weekdayShort } from "../base/format.ts";
import { toggled } from "../base/widgets/toggled.ts";
import { WEEK_ORDER } from "./editable.ts";
import "./day-buttons.css";

/** The days of the week, Monday first; 0 is Sunday. */
export function DayButtons({ days, onChange }: { days: readonly number[]; onChange(days: number[]): void }) {
  return (
    <fieldset className="schedule-days" aria-label={t("Hari")}>
      {WEEK_ORDER.map((day) => (
        <button
          key={day}
          type="button"
          title={weekdayLong(day)}
          aria-pressed={days.includes(day)}
          onClick={() => onChange(toggled(days, day))}
        >
          {weekdayShort(day)}
        </button>
      ))}
    </fieldset>
  );
}
