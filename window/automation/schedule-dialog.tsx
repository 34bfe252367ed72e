import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { wantsNoOrder } from "../../shared/no-order.ts";
import { failed } from "../../shared/result.ts";
import { AccountLine } from "../account/widgets.tsx";
import { callTool } from "../base/data/call-tool.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Dialog } from "../base/widgets/dialog.tsx";
import { enterAlone } from "../base/widgets/enter-alone.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { SegmentedChoice } from "../base/widgets/segmented-choice.tsx";
import { defaultSchedule, type EditableSchedule, scheduleRequest, validateSchedule } from "../schedule/editable.ts";
import { SchedulePicker } from "../schedule/picker.tsx";
import { Row } from "../schedule/row.tsx";
import { NoOrderWanted } from "../team/no-order-wanted.tsx";
import { OnlySimulates } from "../team/only-simulates.tsx";
import { modeOptions } from "../team/texts.ts";
import { startMark } from "./start-mark.ts";
import { type Task, taskText } from "./texts.ts";

export function TaskScheduleDialog({ task, onClose }: { task: Task; onClose(): void }) {
  const { id, team, runs } = task;
  const isTeam = team !== undefined;
  // Not the defaults of a team case: their rules for skipping runs would be added to a stored schedule that has none.
  const [draft, setDraft] = useState<EditableSchedule>(() => ({
    ...defaultSchedule(),
    ...(task.schedule ?? { kind: "once" }),
  }));
  const [mode, setMode] = useState(team?.mode);
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState<string>();

  async function save(): Promise<void> {
    const becomesAuto = mode === "auto" && team?.mode !== "auto";
    const problem = validateSchedule(draft) ?? (becomesAuto ? enterAlone(t("Simpan")) : undefined);
    setError(problem);
    if (problem) return;
    setSaving(true);
    const schedule = scheduleRequest(draft, isTeam);
    const answer = await callTool("update_task", {
      id,
      schedule,
      ...(mode !== team?.mode && { mode }),
    }).catch(failed);
    setSaving(false);
    if (answer.ok) onClose();
    else setError(answer.error);
  }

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
        value={draft}
        team={isTeam}
        ran={runs}
        onChange={(changed) => {
          setDraft(changed);
          setError(undefined);
        }}
      />
      {mode && !wantsNoOrder(team?.request ?? "") && (
        <Row label={t("Mode")}>
          <SegmentedChoice label={t("Mode")} value={mode} options={modeOptions()} onChange={setMode} ai={AI_DENY} />
        </Row>
      )}
      {team && <NoOrderWanted request={team.request} />}
      {isTeam && <OnlySimulates account={task.account} />}
      {error && <ErrorText>{error}</ErrorText>}
    </Dialog>
  );
}
