import { useEffect, useState } from "react";
import { failed, type IpcResult } from "../../shared/result.ts";

/** How long the experts may take to come back. */
const RESTART_WAIT_MS = 120_000;
/** An answer this soon after the terminal was closed comes from an old status. */
const EARLIEST_MS = 20_000;
const LOOK_MS = 1000;

export type Mt5RestartStep =
  | { at: "idle" | "ask" | "closing" | "done" | "late" }
  | { at: "waiting"; since: number; sawDown: boolean }
  | { at: "failed"; error: string };

export interface ExpertState {
  connected: boolean;
  healthy: boolean;
}

/** Where a restart stands, seen from the active account's expert. */
export function followRestart(step: Mt5RestartStep, expert: ExpertState, now: number): Mt5RestartStep {
  if (step.at !== "waiting") return step;
  const passed = now - step.since;
  if (expert.connected && expert.healthy && (step.sawDown || passed > EARLIEST_MS)) return { at: "done" };
  if (passed >= RESTART_WAIT_MS) return { at: "late" };
  return expert.connected || step.sawDown ? step : { ...step, sawDown: true };
}

/** The course of a request that closes MetaTrader 5 and opens it again, until the active account's expert is back. */
export function useMt5Restart({ connected, healthy }: ExpertState) {
  const [step, setStep] = useState<Mt5RestartStep>({ at: "idle" });

  useEffect(() => {
    if (step.at !== "waiting") return;
    const follow = () => setStep((held) => followRestart(held, { connected, healthy }, Date.now()));
    follow();
    const timer = setInterval(follow, LOOK_MS);
    return () => clearInterval(timer);
  }, [step, connected, healthy]);

  const restart = async (request: () => Promise<IpcResult>) => {
    setStep({ at: "closing" });
    const answer = await request().catch(failed);
    setStep(answer.ok ? { at: "waiting", since: Date.now(), sawDown: false } : { at: "failed", error: answer.error });
  };
  const busy = step.at === "closing" || step.at === "waiting";
  return { step, busy, restart, ask: () => setStep({ at: "ask" }), forget: () => setStep({ at: "idle" }) };
}
