/*
 * Shows the bar of the routine under way: its step and a stop button while it plays, then how it
 * ended, with undo where that is possible. Everything comes from playState, and the buttons call
 * play.ts, which changes that state and so redraws the bar. The bar steps aside for the AI's own
 * bar unless this window started the play.
 */
import { useEffect, useRef } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { userJustStopped } from "../ai-control/guide/guide.ts";
import { guide, isBarShown } from "../ai-control/guide/state.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { useLayer } from "../base/widgets/layers.ts";
import { WorkBar } from "../base/widgets/work-bars.tsx";
import { closePlay, isPlaying, playState, type RoutinePlayState, stopPlay, undoPlay } from "./play.ts";

const LOOKS = {
  playing: { icon: "play", head: "Memutar: {name}" },
  done: { icon: "t-ok", head: "Selesai: {name}" },
  failed: { icon: "t-warn", head: "Berhenti: {name}" },
} as const;

/**
 * A failure is told first, since a stopped play also ends with failed set. With stop on, it reads
 * as stopped at that step and the reason is left out.
 */
function lineOf({ failed, stop, done, at, of, text }: RoutinePlayState): string {
  if (failed === null) {
    // The text of a finished play is empty unless its last step asks the AI; filter then drops it.
    if (done) return [t("{n} langkah dijalankan.", { n: of }), text].filter(Boolean).join(" ");
    return stop ? t("Berhenti setelah langkah ini…") : text;
  }
  // The routine was refused as a whole: no step is to blame.
  if (at === 0) return failed;
  return stop ? t("Dihentikan di langkah {n}.", { n: at }) : t("Langkah {n} gagal: {why}", { n: at, why: failed });
}

/** Follows a routine while it plays, and tells how it ended. */
export function RoutinePlayerBar() {
  const play = playState.use();
  const asShown = useAsShown();
  const bar = useRef<HTMLDivElement>(null);
  const playing = isPlaying(play);
  // While an AI plays a routine, the AI's own bar tells the steps.
  const givesWay = guide.usePart(isBarShown) && !play.mine;
  // The layer is active only while there is something to stop and this bar is the one on screen.
  useLayer("beside", bar, stopPlay, playing && !givesWay);
  useEffect(() => {
    // The AI's bar stands in for this one, so its stop button also stops the routine.
    if (givesWay) return () => void (userJustStopped() && stopPlay());
  }, [givesWay]);
  // Stands below the hooks, which must run in the same order on each render.
  if (!play.on || givesWay) return null;
  const { name, at, of, failed } = play;
  const state = playing ? "playing" : failed === null ? "done" : "failed";
  // Also names the progress element, which counts finished steps only: during step 3 of 4 it
  // stands at 50, and it isn't full while the last step runs.
  const count = t("{n} dari {of}", { n: at, of });
  return (
    <WorkBar
      ref={bar}
      className="routine-bar"
      tone={state === "failed" ? "waiting" : "working"}
      data-state={state}
      {...AI_DENY}
    >
      <b>
        <Icon name={LOOKS[state].icon} size={15} /> {t(LOOKS[state].head, { name })}
      </b>
      {playing && of > 0 && (
        <>
          <progress aria-label={count} max={100} value={Math.round(((at - 1) / of) * 100)} />
          <span>{count}</span>
        </>
      )}
      <p aria-live="polite" data-brief={playing || undefined} title={failed === null ? undefined : asShown(failed)}>
        {asShown(lineOf(play))}
      </p>
      {playing && (
        <>
          <Button small disabled={play.stop} onClick={stopPlay}>
            {t("Hentikan")}
          </Button>
          <kbd>Esc</kbd>
        </>
      )}
      {!playing && play.mine && play.canUndo && (
        <Button
          small
          title={t("Kembalikan chart dan layar seperti sebelum rutinitas diputar.")}
          onClick={() => void undoPlay()}
        >
          {t("Kembalikan")}
        </Button>
      )}
      {!playing && (
        <Button small onClick={closePlay}>
          {t("Tutup")}
        </Button>
      )}
    </WorkBar>
  );
}
