/*
 * Renders the active-hours part of the watch form: the choice among all day, one range and hours
 * per day, the inputs that the choice needs, and a summary of what the schedule yields. None of
 * the form's values are kept here; every edit goes up through change as a partial form, and the
 * weekly count and next rounds are worked out again from the form at each render.
 */
import { t } from "../../../shared/i18n/t.ts";
import { useNow } from "../../base/clocks.ts";
import { formatNumber } from "../../base/format.ts";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { DayButtons } from "../../schedule/day-buttons.tsx";
import { dayAndClockText } from "../texts.ts";
import { type FormProps, nextRounds, weeklyRounds } from "./form.ts";
import { Group } from "./group.tsx";
import { TimeFields, WeeklyHoursEditor } from "./weekly-hours.tsx";

const SHOWN_ROUNDS = 3;

export function HoursFields({ form, change }: FormProps) {
  const { hours, days } = form;
  const now = useNow(30_000);
  // Search and wording get the same now, so a time can't be found by one clock and described by
  // another. An empty result leaves the line below out.
  const next = nextRounds(form, now, SHOWN_ROUNDS).map((at) => dayAndClockText(at, now));
  return (
    <Group label={t("Jam aktif (WIB)")}>
      <div className="watch-row">
        <SegmentedChoice
          label={t("Cara mengatur jam")}
          value={hours}
          options={[
            { value: "all_day", label: t("Sepanjang hari") },
            { value: "range", label: t("Jam tertentu") },
            { value: "weekly", label: t("Atur per hari") },
          ]}
          onChange={(hours) => change({ hours })}
        />
        {hours === "range" && <TimeFields from={form.from} to={form.to} onChange={change} />}
      </div>
      {hours === "weekly" ? (
        <WeeklyHoursEditor form={form} change={change} />
      ) : (
        <DayButtons days={days} onChange={(days) => change({ days })} />
      )}
      <div className="watch-small">
        <p>
          {t(
            "{n} putaran seminggu. Di luar jam ini AI tidak menganalisa; posisi terbuka hanya dijaga stop loss dan take profit.",
            { n: formatNumber(weeklyRounds(form), 0) },
          )}
        </p>
        {next.length > 0 && <p>{t("Berikutnya, menurut jam komputer ini: {times}", { times: next.join(" · ") })}</p>}
      </div>
    </Group>
  );
}
