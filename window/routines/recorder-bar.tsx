/*
 * Shows what a recording has caught so far, with buttons to finish or cancel it, and listens for
 * the shortcut that starts and finishes one. The listener is set up before the check for a running
 * recording, so the shortcut works while the bar is hidden. Steps and state come from
 * recorderState; the recorder's functions change it.
 */
import { useEffect } from "react";
import { t } from "../../shared/i18n/t.ts";
import { MAX_ROUTINE_STEPS } from "../../shared/routines.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { WorkBar, WorkDot } from "../base/widgets/work-bars.tsx";
import {
  beginRecording,
  cancelRecording,
  finishAndOpenRoutines,
  type RecorderState,
  recorderState,
  recordShortcutText,
} from "./recorder.ts";
import { routineStepText } from "./steps.ts";

/** Not a command, so that it also works in a dialog or a terminal. Only real keys count, and none behind the lock. */
function onKey(event: KeyboardEvent): void {
  const { isTrusted, code, ctrlKey, metaKey, shiftKey, altKey, repeat } = event;
  // Ctrl or Cmd with Shift and M, without Alt. The code names the key's position, so the keyboard
  // layout doesn't matter.
  if (!isTrusted || code !== "KeyM" || !(ctrlKey || metaKey) || !shiftKey || altKey) return;
  // Comes before the next check, so that the repeats of a held key don't reach the browser's own
  // shortcut either.
  event.preventDefault();
  // Without this, holding the keys would start and finish recordings in turn.
  if (repeat || document.getElementById("content")?.closest("[inert]")) return;
  if (recorderState.get().on) finishAndOpenRoutines();
  else void beginRecording();
}

function lineOf({ full, steps }: RecorderState): string {
  const last = steps.at(-1);
  // Comes first, because a full recording also has a last step, which would hide the limit.
  if (full) return t("Batas {n} langkah tercapai. Tekan Selesai.", { n: MAX_ROUTINE_STEPS });
  if (last) return t("Terakhir: {step}", { step: routineStepText(last) });
  return t("Kerjakan seperti biasa. Perubahan chart, indikator, dan layar dicatat.");
}

/** Shown while a recording runs; its shortcut works also while it isn't. */
export function RecorderBar() {
  const recording = recorderState.use();
  useEffect(() => {
    // Listens in the capture phase, before the focused element gets the key. Removal must pass the
    // same flag, or the listener would stay.
    addEventListener("keydown", onKey, true);
    return () => removeEventListener("keydown", onKey, true);
  }, []);
  const { on, steps, skipped } = recording;
  if (!on) return null;
  return (
    <WorkBar className="routine-bar" tone="recording" data-state="recording" {...AI_DENY}>
      <b>
        <WorkDot /> {t("Merekam")}
      </b>
      <span>{t("{n} langkah", { n: steps.length })}</span>
      <p aria-live="polite">{lineOf(recording)}</p>
      <Button small kind="main" onClick={finishAndOpenRoutines}>
        {t("Selesai")}
      </Button>
      <Button small onClick={cancelRecording}>
        {t("Batal")}
      </Button>
      <kbd>{recordShortcutText()}</kbd>
      {skipped && (
        <footer className="warn">
          {skipped === "risk" ? t("Batas risiko tidak direkam") : t("Order dan posisi tidak direkam")}
        </footer>
      )}
    </WorkBar>
  );
}
