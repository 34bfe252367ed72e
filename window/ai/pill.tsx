/*
 * Shows one job on a button and, when opened, the panel beside it. `runToShow` chooses the
 * button's job from the runs, the time and the newest failure already seen; a press records that
 * failure, which in turn changes the next choice. The panel may show a different job, since a
 * picked one goes first there.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useNameElsewhere } from "../account/name-elsewhere.ts";
import { useWindowEvent } from "../base/state/events.ts";
import { showTerminal } from "../panels/open-terminal.ts";
import { AiPanel } from "./panel.tsx";
import { newestFailure, PHASES, phaseMark, pillText, runToShow } from "./runs.ts";
import { useAiRuns } from "./use-ai-runs.ts";
import "./pill.css";

/** What an AI is doing now, or how its last job ended; opens the steps of its work. */
export function AiActivityPill() {
  const { runs, now } = useAiRuns();
  const nameElsewhere = useNameElsewhere();
  const [open, setOpen] = useState(false);
  const [picked, setPicked] = useState<number>();
  // An id, not a count: failed and unknown jobs up to it are no longer news.
  const [seenFailure, setSeenFailure] = useState(0);

  useWindowEvent("zuv:ai-activity-open", (id) => {
    setPicked(id);
    setOpen(true);
  });

  // Stands below the hooks, which React must meet in the same order at each render.
  if (runs.length === 0) return null;
  const current = runToShow(runs, now, seenFailure);
  // A picked job that has left the list falls back to the button's job, then to the newest, which
  // exists after the check above.
  const shown = runs.find((run) => run.id === picked) ?? current ?? runs[0];
  const [text, short] = pillText(current, nameElsewhere(current?.account));
  const asksInTerminal = current?.waiting === true;
  // With a question open in the terminal, a press goes there and leaves the panel and the seen
  // mark alone, unless the panel is open: then it closes it.
  const press = () => {
    if (asksInTerminal && !open) return showTerminal();
    setOpen(!open);
    // Once seen, newer work would take its place in the panel.
    setPicked(current?.state === "unknown" ? current.id : undefined);
    // Never goes back: with 7 seen and 5 the newest failure still listed, it stays 7.
    setSeenFailure((seen) => Math.max(seen, newestFailure(runs)));
  };
  return (
    <div className="ai-pill-place">
      <button
        type="button"
        className="bar-pill ai-pill"
        data-state={current?.waiting ? "waiting" : (current?.state ?? "idle")}
        data-ai-echo
        aria-expanded={open}
        title={
          asksInTerminal
            ? t("AI bertanya di Terminal. Klik untuk membukanya.")
            : t("Aktivitas AI: lihat langkah demi langkah")
        }
        onClick={press}
      >
        {current?.state === "running" && <span className="ai-pill-dot" />}
        <span className="ai-pill-text">{text}</span>
        <span className="ai-pill-short">{short}</span>
        {current && (
          <span className="ai-pill-path" aria-hidden="true">
            {PHASES.map((phase) => (
              <i key={phase} data-mark={phaseMark(current, phase)} />
            ))}
          </span>
        )}
      </button>
      {open && <AiPanel runs={runs} run={shown} now={now} onPick={setPicked} onClose={() => setOpen(false)} />}
    </div>
  );
}
