/*
 * Lets a user change the schedule of a stored task, and the mode too where a team runs it. What is
 * shown is the stored task with the typed edits laid over it, so a field that wasn't touched
 * follows the `task` prop. Saving validates the form, reads the tasks anew and then sends one
 * `update_task`. It stops with an error text when the edits were overtaken or when the task has
 * run in the meantime and that matters; the dialog then stays open, and a second press goes on
 * from what is known by then.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { wantsNoOrder } from "../../shared/no-order.ts";
import { failed } from "../../shared/result.ts";
import { taskText } from "../../shared/task-text.ts";
import { AccountLine } from "../account/widgets.tsx";
import { callTool } from "../base/data/call-tool.ts";
import { type Edits, isOvertaken, NO_EDITS, overtakenText, withTyped } from "../base/state/edits.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { enterAlone } from "../base/widgets/enter-alone.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { defaultSchedule, type EditableSchedule, scheduleRequest, validateSchedule } from "../schedule/editable.ts";
import { SchedulePicker } from "../schedule/picker.tsx";
import { Row } from "../schedule/row.tsx";
import { runsAgainText } from "../schedule/texts.ts";
import { OnlySimulates } from "../team/only-simulates.tsx";
import { OrdersWait } from "../team/orders-wait.tsx";
import { modeOptions } from "../team/texts.ts";
import { WordsHeeded } from "../team/words-heeded.tsx";
import { startMark } from "./start-mark.ts";
import type { Task } from "./texts.ts";

/**
 * `mode` is optional because a task without a team has none; its row in the dialog is then left
 * out.
 */
type TaskForm = EditableSchedule & Partial<Pick<NonNullable<Task["team"]>, "mode">>;

// Not the defaults of a team case: their rules for skipping runs would be added to a stored schedule that has none.
const firstForm = ({ schedule, team }: Task): TaskForm => ({
  ...defaultSchedule(),
  ...(schedule ?? { kind: "once" }),
  mode: team?.mode,
});

/** Its time goes as a whole: a day that is chosen here isn't meant for an hour that was set elsewhere. */
const changedPart = (
  { missed, skip, end, ...time }: EditableSchedule,
  fields: Partial<EditableSchedule>,
): Partial<EditableSchedule> => ("missed" in fields || "skip" in fields || "end" in fields ? fields : time);

/** `task`: as it is by now. */
export function TaskScheduleDialog({ task, onClose }: { task: Task; onClose(): void }) {
  const { id, team, runs } = task;
  const isTeam = team !== undefined;
  const stored = firstForm(task);
  const [edits, setEdits] = useState<Edits<TaskForm>>(NO_EDITS);
  const form = { ...stored, ...edits.typed };
  // Split because the picker and the validation take a schedule without a mode.
  const { mode, ...schedule } = form;
  /** How many runs its user knows of. */
  const [known, setKnown] = useState(runs);
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState<string>();

  function change(fields: Partial<TaskForm>): void {
    // Built on the latest edits and not on those of this render, so that two changes in a row
    // don't lose the first.
    setEdits((now) => withTyped(now, stored, fields));
    setError(undefined);
  }

  async function save(): Promise<void> {
    // Only the switch to "auto" counts: a task that is "auto" already can be rescheduled without
    // this check. A problem in the schedule is told first, and `enterAlone` isn't called then.
    const becomesAuto = mode === "auto" && team?.mode !== "auto";
    const problem = validateSchedule(schedule) ?? (becomesAuto ? enterAlone(t("Simpan")) : undefined);
    setError(problem);
    if (problem) return;
    setSaving(true);
    // A rejected call becomes an answer like any refusal, so `saving` is reset and the button can
    // be pressed again.
    const answer = await send().catch(failed);
    setSaving(false);
    if (answer.ok) onClose();
    else setError(answer.error);
  }

  /** The task is read anew, so that only what was changed here is laid over it. */
  async function send() {
    const read = await callTool("list_automations", { kind: "task" });
    if (!read.ok) return read;
    // If the list no longer has the task, the copy from the prop stands in and `update_task` gives
    // the final answer.
    const now = read.data.scheduled_tasks.find((one) => one.id === id) ?? task;
    const latest = firstForm(now);
    if (isOvertaken(latest, edits)) {
      // What was typed is kept, but now set against the latest task, so that the user can look at
      // it and save again.
      setEdits(withTyped(NO_EDITS, latest, edits.typed));
      return failed(overtakenText());
    }
    const whole = { ...latest, ...edits.typed };
    // With `known` at 2 and 3 runs read, the text is worked out for the new schedule. If there is
    // one, it is shown once and `known` becomes 3, so the next press passes unless the task has
    // run yet again.
    const again = now.runs === known ? undefined : runsAgainText(whole, now.next_run);
    if (again) {
      setKnown(now.runs);
      return failed(again);
    }
    // `mode` goes along only where it differs from the one just read; without a team both are
    // undefined and the key is left out.
    return callTool("update_task", {
      id,
      schedule: scheduleRequest(whole, isTeam),
      ...(whole.mode !== now.team?.mode && { mode: whole.mode }),
    });
  }

  // The picker reports the whole schedule and the changed fields, and `changedPart` decides which
  // become edits: a change of `skip` is kept as that field alone, while a new day takes the other
  // time fields with it.
  return (
    <Dialog
      title={t("Ubah jadwal")}
      className="task-schedule-dialog"
      light
      closeButton
      onClose={onClose}
      onSubmit={() => void save()}
      actions={
        <>
          <Button onClick={onClose}>{t("Batal")}</Button>
          <Button kind="main" type="submit" disabled={saving}>
            {t("Simpan")}
          </Button>
        </>
      }
      ai={startMark(task)}
    >
      <AccountLine of={task.account} />
      <b>{team ? `${team.symbol}: ${team.request}` : taskText(task)}</b>
      <SchedulePicker
        value={schedule}
        team={isTeam}
        ran={runs}
        account={task.account}
        onChange={(changed, fields) => change(changedPart(changed, fields))}
      />
      {mode && !wantsNoOrder(team?.request ?? "") && (
        <Row label={t("Mode")}>
          <SegmentedChoice
            label={t("Mode")}
            value={mode}
            options={modeOptions()}
            onChange={(mode) => change({ mode })}
            ai={AI_DENY}
          />
        </Row>
      )}
      {team && <OrdersWait request={team.request} />}
      {team && <WordsHeeded said={[team.request]} account={task.account} />}
      {isTeam && <OnlySimulates account={task.account} />}
      {error && <ErrorText>{error}</ErrorText>}
    </Dialog>
  );
}
