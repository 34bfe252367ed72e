/*
 * Renders the hours per day: a row for each weekday with its slots as chips, an adder that is open
 * on one day at a time, a legend for the two kinds of slot, and a tool that copies one day onto
 * another. The week and the day being added to live in the form, so an edit sends up a whole new
 * week built by the functions of week.ts. Only the adder's draft and the copier's choices are
 * local state.
 */
import { type KeyboardEvent, useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import type { WatchSlot } from "../../../shared/watch-schedule.ts";
import { weekdayShort } from "../../base/format.ts";
import { Button, IconButton } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { MomentInput } from "../../base/widgets/moment-input.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { WEEK_ORDER } from "../../schedule/editable.ts";
import { watchSlotText } from "../schedule-text.ts";
import { countedEvery, type FormProps, weekOf } from "./form.ts";
import { onEnter, RemovableChip } from "./group.tsx";
import { MAX_SLOTS, slotsOf, type Week, withCopiedDay, withoutSlot, withSlot } from "./week.ts";

interface WeekProps {
  week: Week;
  /**
   * Takes the whole week, not just the day that changed.
   */
  onChange(week: Week): void;
}

/** What the adder holds; it stays from one day to the next. */
interface SlotDraft {
  /**
   * When false, from holds the single time; to keeps its value unused, so switching back to a
   * range brings it back.
   */
  range: boolean;
  from: string;
  to: string;
}

export function WeeklyHoursEditor({ form, change }: FormProps) {
  // One field serves the whole week, so opening the adder on one day closes it on another.
  // Undefined means that none is open.
  const { addingTo: adding } = form;
  const week = weekOf(form);
  const onChange = (week: Week) => change({ week });
  // Held here because SlotAdder unmounts whenever its day closes and would lose it.
  const [draft, setDraft] = useState<SlotDraft>({ range: false, from: "08:00", to: "12:00" });
  const add = (day: number, slot: WatchSlot) => {
    // One patch both stores the slot and closes the adder.
    change({ week: withSlot(week, day, slot), addingTo: undefined });
  };
  return (
    <div className="watch-week">
      {WEEK_ORDER.map((day) => {
        // The chips must follow this order unfiltered, because withoutSlot removes by the index in
        // the same array.
        const slots = slotsOf(week, day);
        const name = weekdayShort(day);
        return (
          <div key={day} className="watch-week-day">
            <b>{name}</b>
            <div className="watch-chips">
              {slots.length === 0 && adding !== day && <span className="watch-small">{t("tidak berjalan")}</span>}
              {slots.map((slot, index) => (
                <RemovableChip
                  // biome-ignore lint/suspicious/noArrayIndexKey: the same time may stand twice
                  key={index}
                  text={watchSlotText(slot)}
                  label={t("Hapus {time} dari {day}", { time: watchSlotText(slot), day: name })}
                  range={"from" in slot}
                  onRemove={() => onChange(withoutSlot(week, day, index))}
                />
              ))}
              <IconButton
                small
                label={t("Tambah jam untuk {day}", { day: name })}
                disabled={slots.length >= MAX_SLOTS}
                onClick={() => change({ addingTo: day })}
              >
                <Icon name="plus" size={16} />
              </IconButton>
              {adding === day && (
                <SlotAdder
                  draft={draft}
                  onChange={(fields) => setDraft({ ...draft, ...fields })}
                  onAdd={(slot) => add(day, slot)}
                  onClose={() => change({ addingTo: undefined })}
                />
              )}
            </div>
          </div>
        );
      })}
      <div className="watch-row watch-small">
        <span className="watch-chip">{watchSlotText({ at: "14:00" })}</span>
        {t("sekali pada jam itu")}
        <span className="watch-chip" data-range>
          {watchSlotText({ from: "13:00", to: "17:00" })}
        </span>
        {t("tiap {n} menit", { n: countedEvery(form) })}
      </div>
      <DayCopier week={week} onChange={onChange} />
    </div>
  );
}

interface SlotAdderProps {
  draft: SlotDraft;
  onChange(fields: Partial<SlotDraft>): void;
  onAdd(slot: WatchSlot): void;
  onClose(): void;
}

/**
 * Holds nothing itself: edits go up as parts of the draft, and a finished slot goes up through
 * onAdd. With from 08:00 and to 12:00, a single time gives { at: "08:00" } and a range gives {
 * from: "08:00", to: "12:00" }. Code elsewhere tells the two apart by which key is present, so a
 * slot must not carry both.
 */
function SlotAdder({ draft: { range, from, to }, onChange, onAdd, onClose }: SlotAdderProps) {
  // A cleared time input reports empty text. An empty end matters only for a range.
  const complete = from !== "" && (!range || to !== "");
  // Checks again because Enter in a time input comes straight here, where the button's disabled
  // state has no effect.
  const add = () => complete && onAdd(range ? { from, to } : { at: from });
  return (
    <div className="watch-row watch-adder">
      <select
        aria-label={t("Jenis jam")}
        value={range ? "range" : "at"}
        onChange={(event) => onChange({ range: event.target.value === "range" })}
      >
        <option value="at">{t("Satu jam")}</option>
        <option value="range">{t("Rentang")}</option>
      </select>
      <TimeFields from={from} to={range ? to : undefined} onChange={onChange} onKeyDown={onEnter(add)} />
      <Button disabled={!complete} onClick={add}>
        {t("Tambah")}
      </Button>
      <Button kind="quiet" onClick={onClose}>
        {t("Batal")}
      </Button>
    </div>
  );
}

interface TimeFieldsProps {
  from: string;
  /** None for a single time. */
  to: string | undefined;
  /**
   * Sends one changed field at a time, which suits both the form's change and the merge into the
   * draft.
   */
  onChange(time: { from: string } | { to: string }): void;
  /**
   * Left out for the form's own range, where Enter isn't intercepted.
   */
  onKeyDown?(event: KeyboardEvent): void;
}

/**
 * Whether to is undefined decides between one input and two. Empty text still shows both, so an
 * end time that was cleared can be filled in again.
 */
export function TimeFields({ from, to, onChange, onKeyDown }: TimeFieldsProps) {
  return (
    <>
      <MomentInput
        type="time"
        aria-label={t(to === undefined ? "Jam{@time}" : "Mulai{@time}")}
        value={from}
        onChange={(event) => onChange({ from: event.target.value })}
        onKeyDown={onKeyDown}
      />
      {to !== undefined && (
        <>
          <span className="muted">{t("sampai")}</span>
          <MomentInput
            type="time"
            aria-label={t("Selesai{@time}")}
            value={to}
            onChange={(event) => onChange({ to: event.target.value })}
            onKeyDown={onKeyDown}
          />
        </>
      )}
    </>
  );
}

/**
 * The chosen days outlast closing, since the component stays mounted and only its output shrinks
 * to a link. They start as 1 and 2, Monday and Tuesday in a week where 0 is Sunday.
 */
function DayCopier({ week, onChange }: WeekProps) {
  const [open, setOpen] = useState(false);
  const [from, setFrom] = useState(1);
  const [to, setTo] = useState(2);
  if (!open) {
    return (
      <button type="button" className="link" onClick={() => setOpen(true)}>
        {t("Salin satu hari ke hari lain")}
      </button>
    );
  }
  // Replaces the target's slots and doesn't merge them: if Monday has 08:00 and Tuesday 14:00,
  // copying Monday to Tuesday leaves Tuesday with 08:00 only. An empty source day therefore
  // empties the target, and copying a day onto itself changes nothing.
  const copy = () => {
    onChange(withCopiedDay(week, from, to));
    setOpen(false);
  };
  return (
    <div className="watch-row">
      {t("Salin")}
      <DaySelect label={t("Salin dari hari")} value={from} onChange={setFrom} />
      {t("ke")}
      <DaySelect label={t("Salin ke hari")} value={to} onChange={setTo} />
      <Button onClick={copy}>{t("Salin")}</Button>
      <Button kind="quiet" onClick={() => setOpen(false)}>
        {t("Batal")}
      </Button>
    </div>
  );
}

/**
 * The values are day numbers as Week uses them; WEEK_ORDER only sets the order in which they are
 * listed.
 */
function DaySelect(props: { label: string; value: number; onChange(day: number): void }) {
  const options = WEEK_ORDER.map((day) => ({ value: day, label: weekdayShort(day) }));
  return <Select {...props} options={options} />;
}
