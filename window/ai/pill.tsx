import { replaceEqualDeep } from "@tanstack/react-query";
import { useEffect, useState } from "react";
import type { AiRun } from "../../shared/ai-activity.ts";
import { t } from "../../shared/i18n/t.ts";
import { windowApi } from "../api.ts";
import { showTerminal } from "../frame/open-terminal.ts";
import { hasPlace } from "../routes.ts";
import { useWindowEvent } from "../state/events.ts";
import { AiPanel } from "./panel.tsx";
import { newestFailure, PHASES, phaseMark, pillText, runToShow } from "./runs.ts";
import "./pill.css";

const CLOCK_MS = 5000;

/** The AI jobs, newest first, and the time by which the last one ages. */
function useAiRuns(): { runs: AiRun[]; now: number } {
  const [held, setHeld] = useState<{ runs: AiRun[]; now: number }>({ runs: [], now: 0 });
  const some = held.runs.length > 0;
  useEffect(() => {
    const take = (runs: AiRun[]) =>
      setHeld((before) => ({ runs: replaceEqualDeep(before.runs, runs), now: Date.now() }));
    const stop = windowApi.onAiActivity(take);
    windowApi.aiActivity().then(
      (answer) => answer.ok && answer.data && take(answer.data),
      () => {}, // The next push brings them.
    );
    return stop;
  }, []);
  useEffect(() => {
    if (!some) return;
    const timer = setInterval(() => setHeld((before) => ({ ...before, now: Date.now() })), CLOCK_MS);
    return () => clearInterval(timer);
  }, [some]);
  return held;
}

/** What an AI is doing now, or how its last job ended; opens the steps of its work. */
export function AiActivityPill() {
  const { runs, now } = useAiRuns();
  const [open, setOpen] = useState(false);
  const [picked, setPicked] = useState<number>();
  const [seenFailure, setSeenFailure] = useState(0);

  useWindowEvent("zuv:ai-activity-open", (id) => {
    setPicked(id);
    setOpen(true);
  });

  if (runs.length === 0) return null;
  const current = runToShow(runs, now, seenFailure);
  const shown = runs.find((run) => run.id === picked) ?? current ?? runs[0];
  const [text, short] = pillText(current);
  const asksInTerminal = current?.waiting === true && hasPlace("terminal");
  const press = () => {
    if (asksInTerminal && !open) return showTerminal();
    setOpen(!open);
    setPicked(undefined);
    setSeenFailure((seen) => Math.max(seen, newestFailure(runs)));
  };
  return (
    <div className="ai-pill-place">
      <button
        type="button"
        className="bar-pill ai-pill"
        data-state={current?.waiting ? "waiting" : (current?.state ?? "idle")}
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
