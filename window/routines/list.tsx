/*
 * Shows the saved routines as a table from which they are played, edited and deleted, with buttons
 * to record or write a new one. The outcome of a play or deletion goes into a store outside the
 * component, so it outlives the tab. A finished recording arrives through recordingDraft: an
 * effect takes it once, shows its note and opens the editor on it if it has steps. At the limit on
 * routines both buttons are disabled and a warning is shown.
 */
import { useEffect, useState } from "react";
import { NO_ROUTINES_HINT } from "../../shared/i18n/passages.ts";
import { t } from "../../shared/i18n/t.ts";
import { failed } from "../../shared/result.ts";
import { MAX_ROUTINES } from "../../shared/routines.ts";
import { callTool } from "../base/data/call-tool.ts";
import { store } from "../base/state/store.ts";
import { aiConfirm } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { EmptyState } from "../base/widgets/empty-state.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { useChartScripts } from "../studies/scripts/use-chart-scripts.ts";
import { type Edited, keepRecording, RoutineEditor } from "./editor.tsx";
import { leftText, playRoutine } from "./play.ts";
import { beginRecording, recorderState, recordingDraft, recordShortcutText } from "./recorder.ts";
import { RoutineRow } from "./row.tsx";
import { isFull, type RoutineView, useRoutineList } from "./saved.ts";
import "./list.css";

/** What came of the last play. A play leads away from this tab, so this is kept until the user comes back. */
const told = store<{ error?: string; note?: string }>({});
/**
 * Name of the routine under way, passed to every row. It is outside the component because a play
 * may outlast the tab.
 */
const playing = store<string | undefined>(undefined);

/**
 * Clears the old message, plays, then turns the answer into a note or an error. A play that was
 * declined, refused, stopped early or completed each ends differently below.
 */
async function play(routine: RoutineView): Promise<void> {
  const { name } = routine;
  told.set({});
  // The callback runs only once any question before the play is answered with yes, so no row is
  // marked as playing while the user still decides.
  const answer = await playRoutine(routine, () => playing.set(name));
  // Another routine may have started meanwhile. If Pagi returns while Sore is marked, the mark
  // stays with Sore.
  if (playing.get() === name) playing.set(undefined);
  // No answer means that the user declined. The message is already empty, and nothing needs
  // telling.
  if (!answer) return;
  if (!answer.ok) return told.set({ error: answer.error });
  // Here the call itself worked, but the routine may still have stopped at a step. The defaults
  // keep the message complete if the answer lacks the step or the reason.
  const { completed, steps, stopped_at: n = 0, error: why = "" } = answer.data;
  if (completed) {
    const note = t("{name} selesai: {n} langkah dijalankan.", { name, n: steps.length });
    // A routine that ends with a request to the AI gets a second sentence. For other endings
    // leftText is empty, and filter drops it so that no stray space is left.
    told.set({ note: [note, leftText(routine.steps.at(-1))].filter(Boolean).join(" ") });
  } else told.set({ error: t("{name} berhenti di langkah {n}: {why}", { name, n, why }) });
}

async function remove({ name, schedule }: RoutineView): Promise<void> {
  // Its row has named the account on which it is scheduled.
  const answer = await callTool("delete_routine", { name, account: schedule?.account ?? undefined }).catch(failed);
  // Success also clears an earlier message, which may have been about the routine that is now
  // gone.
  told.set(answer.ok ? {} : { error: answer.error });
}

function Head({ full, onNew }: { full: boolean; onNew(): void }) {
  const recording = recorderState.usePart(({ on }) => on);
  return (
    <header>
      <p className="muted">
        {t(
          "Urutan langkah yang mengatur chart, indikator, dan layar, diputar dengan satu klik. Tidak ada langkah order, tetapi permintaan ke AI bisa berujung order.",
        )}
      </p>
      <Button
        disabled={recording || full}
        title={t("Rekam langkah Anda di ZUV menjadi rutinitas ({keys})", { keys: recordShortcutText() })}
        onClick={() => void beginRecording()}
      >
        <i className="record-dot" />
        {recording ? t("Sedang merekam…") : t("Rekam")}
      </Button>
      <Button
        kind="main"
        disabled={full}
        title={full ? t("Batas {n} rutinitas tercapai", { n: MAX_ROUTINES }) : undefined}
        onClick={onNew}
      >
        {t("Rutinitas baru")}
      </Button>
    </header>
  );
}

/** The automation screen's tab of the routines. */
export function RoutinesList() {
  const { routines, loading, error: unread } = useRoutineList();
  // An error from a play or deletion hides the one from reading the list, which shows again once
  // the former is cleared.
  const { error = unread, note } = told.use();
  const played = playing.use();
  const handed = recordingDraft.use();
  // Undefined means closed, an empty object a new routine, initial an existing one, and recorded
  // the steps of a recording.
  const [edited, setEdited] = useState<Edited>();
  const full = isFull(routines);
  // Steps are told by the names of their scripts.
  useChartScripts(true);

  // Emptying the draft runs this effect again, and the first check ends that run. The note is
  // shown even when there are no steps to edit.
  useEffect(() => {
    if (!handed) return;
    recordingDraft.set(undefined);
    told.set({ note: handed.note });
    if (!handed.steps) return;
    keepRecording(handed.steps);
    setEdited({ recorded: true });
  }, [handed]);

  // The editor gets the current routine of the same name, or the copy it was opened with once the
  // list has none. Its key changes when a recording arrives, so an editor that is already open is
  // mounted afresh.
  return (
    <div className="routines">
      <Head full={full} onNew={() => setEdited({})} />
      {full && (
        <p className="warn">
          {t("{n} dari {max} rutinitas terpakai. Hapus satu untuk membuat yang baru.", {
            n: routines.length,
            max: MAX_ROUTINES,
          })}
        </p>
      )}
      {error && <ErrorText>{error}</ErrorText>}
      {note && <p role="status">{note}</p>}
      {routines.length === 0 && !loading ? (
        <EmptyState
          title={t("Belum ada rutinitas")}
          action={<p>{t("Cara tercepat: tekan Rekam, kerjakan persiapan Anda seperti biasa, lalu Selesai.")}</p>}
        >
          {t(NO_ROUTINES_HINT)}
        </EmptyState>
      ) : (
        <table className="automation-table">
          <thead>
            <tr>
              <th>{t("Rutinitas")}</th>
              <th>{t("Isi")}</th>
              <th>
                <span className="unseen">{t("Tindakan")}</span>
              </th>
            </tr>
          </thead>
          <tbody {...aiConfirm("position")}>
            {routines.map((routine) => (
              <RoutineRow
                key={routine.name}
                routine={routine}
                playing={played}
                onPlay={() => void play(routine)}
                onEdit={() => setEdited({ initial: routine })}
                onDelete={() => void remove(routine)}
              />
            ))}
          </tbody>
        </table>
      )}
      {edited && (
        <RoutineEditor
          key={edited.recorded ? "recorded" : ""}
          {...edited}
          initial={routines.find(({ name }) => name === edited.initial?.name) ?? edited.initial}
          onClose={() => setEdited(undefined)}
        />
      )}
    </div>
  );
}
