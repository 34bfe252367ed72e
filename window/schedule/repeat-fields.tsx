/*
 * Draws the fields of a repeating schedule: its days, its times and an optional repetition after
 * them. The three rows share nothing but the value and change they are given. A time being typed
 * is part of that value too, as typedTime, so that repeatProblem can point out one that was never
 * added.
 */
import { HHMM, MAX_TIMES, MIN_EVERY_MIN } from "../../core/automation/schedule.ts";
import { t } from "../../shared/i18n/t.ts";
import { clockDigits } from "../base/format.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { MomentInput } from "../base/widgets/moment-input.tsx";
import { NumberInput } from "../base/widgets/number-input.tsx";
import { DayButtons } from "./day-buttons.tsx";
import { WEEK_ORDER, WORK_DAYS } from "./editable.ts";
import { type PartProps, Row } from "./row.tsx";
import { zoneLabel } from "./zones.ts";

/**
 * Shown in the disabled field while the repetition is off, and stored when it is turned on.
 */
const USUAL_EVERY_MIN = 60;

function Days({ value: { days }, change }: PartProps) {
  // Both links replace the whole selection with a shared constant, so code that reorders days must
  // copy them first, as fieldsOfKind does with toSorted.
  return (
    <Row label={t("Hari")}>
      <DayButtons days={days} onChange={(days) => change({ days })} />
      <button type="button" className="link" onClick={() => change({ days: WORK_DAYS })}>
        {t("Hari kerja")}
      </button>
      <button type="button" className="link" onClick={() => change({ days: WEEK_ORDER })}>
        {t("Tiap hari")}
      </button>
    </Row>
  );
}

/**
 * The suggested 16:00 is only shown, not stored, so leaving it alone raises no problem. Once a
 * time is typed, repeatProblem asks for it to be added or cleared.
 */
function Times({ value: { times, typedTime: fresh = "16:00", tz }, change }: PartProps) {
  const full = times.length >= MAX_TIMES;
  const add = () => {
    // The limit is tested here as well as on the button, because Enter calls this directly.
    if (!HHMM.test(fresh) || full) return;
    // A time that is already there isn't added twice. Sorting as text is right for HH:MM: 08:00
    // comes before 14:00. Clearing typedTime in the same call brings the suggestion back.
    change({ times: [...new Set([...times, fresh])].sort(), typedTime: undefined });
  };
  // Stored times may be unsorted or doubled, so they are put in order for showing. Removing one
  // goes by its text and takes all its doubles along.
  return (
    <Row label={t("Jam ({zone})", { zone: zoneLabel(tz) })}>
      {[...new Set(times)].sort().map((time) => (
        <span key={time} className="schedule-time">
          {clockDigits(time)}
          <IconButton
            small
            label={t("Hapus jam {time}", { time: clockDigits(time) })}
            onClick={() => change({ times: times.filter((one) => one !== time) })}
          >
            <Icon name="t-no" size={14} />
          </IconButton>
        </span>
      ))}
      <span className="schedule-together">
        <MomentInput
          type="time"
          aria-label={t("Jam baru")}
          value={fresh}
          onChange={({ target }) => change({ typedTime: target.value })}
          onKeyDown={(event) => {
            if (event.key !== "Enter") return;
            // Otherwise Enter would also submit a form that the picker stands in.
            event.preventDefault();
            add();
          }}
        />
        <Button disabled={full} onClick={add}>
          {t("Tambah jam")}
        </Button>
      </span>
    </Row>
  );
}

/**
 * Ticking stores until together with every_min, since repeatProblem wants both. Unticking clears
 * every_min only, so the end time is still there when it is ticked again; without every_min,
 * fieldsOfKind sends neither.
 */
function Repetition({ value: { every_min: every, until = "22:00" }, change }: PartProps) {
  const off = every === undefined;
  // Zero becomes MIN_EVERY_MIN. Other values that are too small, such as 15, get through the field
  // and are reported by repeatProblem.
  return (
    <Row>
      <label className="schedule-together">
        <input
          type="checkbox"
          checked={!off}
          onChange={() => change(off ? { every_min: USUAL_EVERY_MIN, until } : { every_min: undefined })}
        />
        {t("Ulangi tiap")}
      </label>
      <NumberInput
        className="schedule-number"
        aria-label={t("Menit{@minute}")}
        int
        empty
        min={0}
        max={720}
        step={15}
        disabled={off}
        value={every ?? USUAL_EVERY_MIN}
        onValue={(minutes) => change({ every_min: minutes || MIN_EVERY_MIN })}
      />
      {t("menit sampai")}
      <MomentInput
        type="time"
        aria-label={t("Sampai jam")}
        disabled={off}
        value={until}
        onChange={({ target }) => change({ until: target.value })}
      />
    </Row>
  );
}

export const RepeatFields = (part: PartProps) => (
  <>
    <Days {...part} />
    <Times {...part} />
    <Repetition {...part} />
  </>
);
