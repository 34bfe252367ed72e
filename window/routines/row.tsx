/*
 * Renders one routine as a table row: its name with status marks, a short account of its first
 * steps, its step count and its buttons. The row changes nothing itself; playing, editing and
 * deleting go to the callbacks of the list. Its only own state is whether it is asking to confirm
 * a deletion, and that answer swaps the play and edit buttons for the question.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { AccountTag } from "../account/widgets.tsx";
import { useApp } from "../base/app-context.ts";
import { Button } from "../base/widgets/button.tsx";
import { StatusChip } from "../base/widgets/status-chip.tsx";
import { scheduleText } from "../schedule/texts.ts";
import { automationTimeText } from "../schedule/time-text.ts";
import { playMark } from "./play.ts";
import { byAiText, type RoutineView, unreadText } from "./saved.ts";
import { routineStepText } from "./steps.ts";

/**
 * A routine of six steps shows the first four and then an ellipsis; one of four or fewer is told
 * in full.
 */
const STEPS_TOLD = 4;

const lastPlayedText = (at: string | null) =>
  at ? t("Terakhir diputar {time}", { time: automationTimeText(at) }) : t("Belum pernah selesai diputar");

/** What an AI is asked may end with a full stop of its own. */
const stepSentence = (step: RoutineView["steps"][number]) => routineStepText(step).replace(/\.$/, "");

/**
 * A missing inner schedule stands for a routine that is due once, so it gets a fixed word instead
 * of a schedule text. A pause is added in brackets to either.
 */
function routineScheduleTag({ schedule, paused }: NonNullable<RoutineView["schedule"]>): string {
  const text = schedule ? scheduleText(schedule) : t("Sekali");
  return paused ? `${text} (${t("dijeda")})` : text;
}

interface RoutineRowProps {
  routine: RoutineView;
  /** The name of the one that was started from this list and still plays. */
  playing: string | undefined;
  onPlay(): void;
  onEdit(): void;
  onDelete(): void;
}

/**
 * While `playing` is set, the play button is disabled in this row whichever routine it names, and
 * only the row with that name shows the playing text. The comparison uses the stored
 * `routine.name`, not `name`, because what `asShown` returns is meant for display.
 */
export function RoutineRow({ routine, playing, onPlay, onEdit, onDelete }: RoutineRowProps) {
  const { steps, schedule } = routine;
  const asShown = useAsShown();
  const name = asShown(routine.name);
  const [asking, setAsking] = useState(false);
  const { accounts } = useApp();
  // Stays undefined with a single account, without a schedule, or when the schedule's account
  // isn't in the list. The delete question then leaves out the account, even if a schedule exists.
  const scheduledOn = accounts.length > 1 ? accounts.find(({ key }) => key === schedule?.account) : undefined;
  // Marks that don't apply are falsy here and are skipped when rendering. The text also serves as
  // the React key, so two marks must not share one.
  const marks = [routine.pinned && t("tersemat"), routine.rules && t("ada aturan"), byAiText(routine)];
  return (
    <tr>
      <td className="automation-what">
        <div className="routine-name">
          <b>{name}</b>
          {marks.map((text) => text && <StatusChip key={text} tone="off" text={text} />)}
          {schedule && <StatusChip tone={schedule.paused ? "off" : "waiting"} text={routineScheduleTag(schedule)} />}
          <AccountTag a={scheduledOn} />
        </div>
        <small>
          {asShown(steps.slice(0, STEPS_TOLD).map(stepSentence).join(". "))}
          {steps.length > STEPS_TOLD ? " … " : ". "}
          {lastPlayedText(routine.last_run)}
        </small>
        {schedule?.to_be_read && !schedule.paused && <small className="warn">{unreadText()}</small>}
      </td>
      <td>{t("{n} langkah", { n: steps.length })}</td>
      <td>
        {/* "Batal" takes the place of "Hapus", and its focus: a double click deletes nothing. */}
        <div className="routine-actions">
          {asking ? (
            <>
              {scheduledOn
                ? t("Hapus rutinitas ini, juga jadwalnya di {label}?", { label: scheduledOn.label })
                : t("Hapus rutinitas ini?")}
              <Button
                key="delete"
                small
                kind="danger"
                onClick={() => {
                  // Closes the question without waiting for the outcome, so a row that survives a
                  // failed deletion shows its usual buttons again.
                  setAsking(false);
                  onDelete();
                }}
              >
                {t("Hapus")}
              </Button>
            </>
          ) : (
            <>
              <Button small disabled={playing !== undefined} onClick={onPlay} {...playMark(routine)}>
                {playing === routine.name ? t("Memutar…") : t("Putar")}
              </Button>
              <Button small kind="quiet" onClick={onEdit}>
                {t("Sunting")}
              </Button>
            </>
          )}
          <Button small kind="quiet" onClick={() => setAsking(!asking)}>
            {asking ? t("Batal") : t("Hapus")}
          </Button>
        </div>
      </td>
    </tr>
  );
}
