import { useState } from "react";
import { isLineFault } from "../../shared/refusals/refusals.ts";
import { failed, type IpcResult, type Problem } from "../../shared/result.ts";
import { asksForAccount } from "../account/choice.ts";
import { useApp } from "../base/app-context.ts";
import { callTool } from "../base/data/call-tool.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { whyHeld } from "../base/state/held-presses.ts";
import type { ShownCase } from "./cases.ts";
import { reloadTeam } from "./use-team-board.ts";

export interface CaseActions {
  busy: boolean;
  /** Why the last action failed; one for each case of a run of cancels. */
  errors: readonly string[];
  execute(id: number): void;
  cancel(ids: readonly number[]): void;
  retry(one: ShownCase): void;
}

type Step = () => Promise<IpcResult<unknown>>;

/**
 * What the user does to cases. A failure is told until the next action, or until another case, or its next status, is shown;
 * one of the line to MT5 only until that is back.
 */
export function useCaseActions(shown: ShownCase | undefined, select: (id: number) => void): CaseActions {
  const { mode, connected } = useApp();
  const live = mode === "LIVE";
  const account = useAccountKey();
  const [busy, setBusy] = useState(false);
  const [errors, setErrors] = useState<readonly Problem[]>([]);
  const of = shown && `${shown.id} ${shown.status}`;
  const [errorsOf, setErrorsOf] = useState(of);
  if (errorsOf !== of) {
    setErrorsOf(of);
    setErrors([]);
  }
  const [wasConnected, setWasConnected] = useState(connected);
  if (wasConnected !== connected) {
    setWasConnected(connected);
    if (connected) setErrors((before) => before.filter(({ why }) => !isLineFault(why)));
  }

  async function inTurn(steps: readonly Step[]): Promise<void> {
    const held = whyHeld();
    if (held !== undefined) return setErrors([{ error: held }]);
    setBusy(true);
    setErrors([]);
    for (const step of steps) {
      const answer = await step().catch(failed);
      if (!answer.ok) setErrors((before) => [...before, answer]);
      reloadTeam();
    }
    setBusy(false);
  }

  const opening = (steps: readonly Step[]) => asksForAccount() || inTurn(steps);

  async function openAgain({ symbol, request, mode, simulated }: ShownCase): Promise<IpcResult<unknown>> {
    // Outside LIVE the main process simulates every new case by itself.
    const again = { symbol, request, account, ...(simulated && live && { simulated }) };
    // This press chooses no mode. If the case was automatic, the setting of now decides.
    const answer = await callTool("open_team_case", mode === "advisor" ? { ...again, mode } : again);
    if (answer.ok && answer.data && "id" in answer.data) select(answer.data.id);
    return answer;
  }

  return {
    busy,
    errors: [...new Set(errors.map(({ error }) => error))],
    execute: (id) => void opening([() => callTool("execute_team_case", { id })]),
    cancel: (ids) => void inTurn(ids.map((id) => () => callTool("cancel_team_case", { id }))),
    retry: (one) => void opening([() => openAgain(one)]),
  };
}
