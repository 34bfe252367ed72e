/*
 * Draws the schedule editor: the choice of kind, the time zone, the fields of that kind, a summary
 * in words and the advanced settings. The value belongs to the host. Every part gets the same
 * value and change, and a change travels up through onChange and comes back as a new value. The
 * summary shows either the first problem or the coming runs, worked out from a copy that also
 * carries the broker's clock offset.
 */
import { useState } from "react";
import { CANDLE_TFS, nextRuns, SCHEDULE_KINDS, SESSION_IDS } from "../../core/automation/schedule.ts";
import { t } from "../../shared/i18n/t.ts";
import { useNow } from "../base/clocks.ts";
import { MomentInput } from "../base/widgets/moment-input.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { Select } from "../base/widgets/select.tsx";
import { Advanced } from "./advanced.tsx";
import { type EditableSchedule, runsPerWeek, validateSchedule } from "./editable.ts";
import { RepeatFields } from "./repeat-fields.tsx";
import { type PartProps, Row } from "./row.tsx";
import {
  runTimeText,
  scheduleEndText,
  scheduleKindLabel,
  scheduleText,
  sessionName,
  sessionOffsetLabel,
} from "./texts.ts";
import { useServerOffset } from "./use-server-offset.ts";
import { dateInZone, SCHEDULE_ZONES, timeZoneList, zoneLabel } from "./zones.ts";
import "./picker.css";

/**
 * Minutes from the session's opening; negative ones are before it.
 */
const SESSION_OFFSETS = [-60, -30, -15, 0, 15, 30, 60];
/**
 * Stands for the last option of the select only. It must not reach tz, so onChange swaps it for a
 * real zone.
 */
const OTHER_ZONE = "other";
const NEAREST_OTHER_ZONE = "Asia/Singapore";

function Zone({ value: { tz }, change }: PartProps) {
  // The function itself is passed, so the list is built when the part mounts and not at every
  // render.
  const [all] = useState(timeZoneList);
  // Derived from tz rather than remembered, so the second select appears whenever the zone isn't
  // one of SCHEDULE_ZONES, also for a stored schedule.
  const isOther = !SCHEDULE_ZONES.some(({ zone }) => zone === tz);
  const firstOther = all.includes(NEAREST_OTHER_ZONE) ? NEAREST_OTHER_ZONE : all[0];
  // A tz that the list lacks gets an option of its own; otherwise the select would have none that
  // matches its value. Underscores are replaced in the label only.
  return (
    <Row label={t("Zona waktu")}>
      <Select
        label={t("Zona waktu")}
        value={isOther ? OTHER_ZONE : tz}
        options={[
          ...SCHEDULE_ZONES.map(({ zone, label }) => ({ value: zone, label })),
          { value: OTHER_ZONE, label: t("Lainnya…") },
        ]}
        onChange={(zone) => change({ tz: zone === OTHER_ZONE ? firstOther : zone })}
      />
      {isOther && (
        <Select
          label={t("Zona waktu lain")}
          className="schedule-zones"
          value={tz}
          options={[
            ...(all.includes(tz) ? [] : [{ value: tz, label: tz }]),
            ...all.map((zone) => ({ value: zone, label: zone.replaceAll("_", " ") })),
          ]}
          onChange={(zone) => change({ tz: zone })}
        />
      )}
    </Row>
  );
}

/**
 * The earliest date is today in the chosen zone, which may differ from the computer's date. Typing
 * isn't held to it: validateSchedule reports a moment that has passed.
 */
const OnceFields = ({ value: { date, time, tz }, change }: PartProps) => (
  <Row label={t("Tanggal")}>
    <MomentInput
      type="date"
      aria-label={t("Tanggal")}
      min={dateInZone(tz)}
      value={date}
      onChange={({ target }) => change({ date: target.value })}
    />
    <MomentInput
      type="time"
      aria-label={t("Jam{@time}")}
      value={time}
      onChange={({ target }) => change({ time: target.value })}
    />
    <span className="muted">{zoneLabel(tz)}</span>
  </Row>
);

/**
 * A stored offset outside the usual ones is added to the options: -45 lands between -60 and -30,
 * and the Set keeps -15 from showing twice. The sort needs its comparison, as numbers would
 * otherwise be ordered as text.
 */
const SessionFields = ({ value: { session, offset_min: offset }, change }: PartProps) => (
  <Row
    label={t("Sesi")}
    hint={t("Jamnya dihitung aplikasi dan bergeser sendiri saat kota itu berganti ke waktu musim panas.")}
  >
    <Select
      label={t("Sesi")}
      value={session}
      options={SESSION_IDS.map((id) => ({ value: id, label: sessionName(id) }))}
      onChange={(id) => change({ session: id })}
    />
    <Select
      label={t("Kapan terhadap pembukaan")}
      value={offset}
      options={[...new Set([...SESSION_OFFSETS, offset])]
        .sort((a, b) => a - b)
        .map((minutes) => ({ value: minutes, label: sessionOffsetLabel(minutes) }))}
      onChange={(minutes) => change({ offset_min: minutes })}
    />
  </Row>
);

const CandleFields = ({ value, change }: PartProps) => (
  <Row label="Timeframe" hint={t("Mengikuti jam server broker.")}>
    <Select
      label="Timeframe"
      value={value.timeframe}
      options={CANDLE_TFS.map((id) => ({ value: id, label: id }))}
      onChange={(timeframe) => change({ timeframe })}
    />
  </Row>
);

/**
 * Keyed by kind, so a new kind of schedule needs an entry here. All four take the same PartProps.
 */
const FIELDS = { once: OnceFields, repeat: RepeatFields, session: SessionFields, candle: CandleFields };

interface SummaryProps {
  value: EditableSchedule;
  /**
   * The same value with the broker's offset filled in, for working out runs and the sentence.
   */
  preview: EditableSchedule;
  ran: number;
}

function Summary({ value, preview, ran }: SummaryProps) {
  // One moment serves the check, the run list and the sentence, so they can't disagree within a
  // render.
  const now = useNow(10_000);
  const problem = validateSchedule(value, now);
  // While something is wrong no runs are shown, only the first problem.
  if (problem) return <p className="loss">{problem}</p>;
  // nextRuns doesn't apply the count, so it is done here: with a count of 10 and 8 runs done, 2
  // are listed. Without a count it is 3.
  const left = preview.end?.count ? preview.end.count - ran : 3;
  const runs = nextRuns(preview, now, Math.min(3, left)).map((run) => runTimeText(value.tz, run));
  // A single run has no weekly rate; the false or empty parts are filtered out before joining.
  const sentences = [
    t("Berikutnya: {list}.", { list: runs.join(" · ") || "–" }),
    value.kind !== "once" && t("Sekitar {n} kali per minggu.", { n: runsPerWeek(value) }),
    scheduleEndText(value),
  ];
  return (
    <>
      <b>{scheduleText(preview, now)}</b>
      <p className="muted">{sentences.filter(Boolean).join(" ")}</p>
    </>
  );
}

interface SchedulePickerProps {
  value: EditableSchedule;
  /** `fields`: what of it was changed. */
  onChange(value: EditableSchedule, fields: Partial<EditableSchedule>): void;
  /** For a team case, which has rules for leaving a run out. */
  team?: boolean;
  /** How often it has run already: that counts towards its end. */
  ran?: number;
  /** Whose broker's candles it follows; without it the active account's. */
  account?: string | null;
}

/** Edits when something runs, and says at once what that means. Its host checks and sends. */
export function SchedulePicker({ value, onChange, team = false, ran = 0, account }: SchedulePickerProps) {
  // Each call starts from the value of this render, so a second call in the same event would undo
  // the first. Fields that change together must go into one call, as Times does with times and
  // typedTime.
  const part: PartProps = { value, change: (fields) => onChange({ ...value, ...fields }, fields) };
  // Hooks must run at every render, so the kind is passed as a condition instead of being tested
  // around the call.
  const offset = useServerOffset(value.kind === "candle", account ?? undefined);
  const Fields = FIELDS[value.kind];
  // Choosing a kind writes only kind, so what was entered under the others is kept. Until an
  // offset is known, the preview uses the one stored in the value, if there is one.
  return (
    <div className="schedule-picker">
      <div className="schedule-controls">
        <SegmentedChoice
          label={t("Jenis jadwal")}
          value={value.kind}
          options={SCHEDULE_KINDS.map((kind) => ({ value: kind, label: scheduleKindLabel(kind) }))}
          onChange={(kind) => part.change({ kind })}
        />
      </div>
      <Zone {...part} />
      <Fields {...part} />
      {value.kind === "candle" && offset === null && (
        <p className="warn">
          {t(
            "MT5 belum tersambung: jam di bawah perkiraan untuk broker UTC+2, dan jadwal ini baru bisa disimpan setelah MT5 tersambung.",
          )}
        </p>
      )}
      <div className="schedule-summary" aria-live="polite">
        <Summary ran={ran} value={value} preview={{ ...value, server_offset_min: offset ?? value.server_offset_min }} />
      </div>
      <Advanced team={team} {...part} />
    </div>
  );
}
