import { replaceEqualDeep } from "@tanstack/react-query";
import { useEffect, useMemo, useState } from "react";
import type { AiRun } from "../../shared/ai-activity.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { windowApi } from "../base/api.ts";

const CLOCK_MS = 5000;

/** With all that people read of it as `asShown` answers that. */
const readable = (run: AiRun, asShown: (text: string) => string): AiRun => ({
  ...run,
  title: asShown(run.title),
  result: asShown(run.result),
  reason: run.reason && asShown(run.reason),
  steps: run.steps.map((step) => ({ ...step, what: asShown(step.what), more: asShown(step.more) })),
});

/** The AI jobs, newest first, and the time, which decides how long the last one is shown. */
export function useAiRuns(): { runs: AiRun[]; now: number } {
  const asShown = useAsShown();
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
  return useMemo(() => ({ ...held, runs: held.runs.map((run) => readable(run, asShown)) }), [held, asShown]);
}
